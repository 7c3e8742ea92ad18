// What the world map asks of the scene that it belongs to.
#pragma once

#include "Platform/Vector2.h"

class IWorldMapScene {
public:
    // Whether the map that is shown holds the country. False without a map.
    virtual bool IsCountryShown(uint8_t country) const = 0;
    // Whether an installed map does.
    virtual bool IsCountryInstalled(uint8_t country, int32_t mapId) const = 0;

    virtual float GetDotsPerInch() const = 0;
    virtual vec2i MapToScreen(const vec2i& point) const = 0;
    virtual vec2i ScreenToMap(const vec2i& pixel) const = 0;

protected:
    ~IWorldMapScene() = default;
};
