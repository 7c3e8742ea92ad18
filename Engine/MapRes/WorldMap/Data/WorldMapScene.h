// What the world map asks of the scene that it belongs to.
#pragma once

#include <optional>
#include <span>

#include "Platform/Geometry/Envelope.h"
#include "Platform/Geometry/Vector3.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

class CRenderer;
class CZ48MapInfo;
struct TWorldView;

// All that searches for cities need.
class IWorldCityScene {
public:
    // Whether the map that is shown holds the country. False without a map.
    virtual bool IsCountryShown(uint8_t country) const = 0;
    // Whether an installed map does.
    virtual bool IsCountryInstalled(uint8_t country, int32_t mapId) const = 0;

    virtual float GetDotsPerInch() const = 0;
    virtual vec2i MapToScreen(const vec2i& point) const = 0;
    virtual vec2i ScreenToMap(const vec2i& pixel) const = 0;

protected:
    ~IWorldCityScene() = default;
};

// How the active view looks at the world. Heights are in map units.
struct TWorldSight {
    recti bounds;  // of the ground in view; may reach beyond the date line
    double height = 0;
    bool isTopDown = true;
    bool isAtRest = true;  // no finger, key or animation moves it

    // Heights at which the picture changes.
    double waterNamesAbove = 0;
    double texturesFrom = 0;
    double finestLevelUpTo = 0;
    double coarsestLevelFrom = 0;
    double globeFrom = 0;
};

// The same for the globe.
struct TGlobeSight {
    vec2d place;         // below the camera
    double heading = 0;  // radians
    double height = 0;
    double globeFrom = 0;
    double maxHeight = 0;
    double viewAngle = 0;  // degrees from top to bottom
    vec2i screen;
    vec3 sunlight;  // the way that it goes there: eastward, upward and northward
};

// Colours have red in the lowest byte.
struct TWorldStyle {
    uint32_t land = 0;
    uint32_t water = 0;
    uint32_t border = 0;
    uint8_t alpha = 255;       // below 255 it takes the place of theirs
    bool deviceLines = false;  // borders are the device's own lines in place of strips of triangles
};

// The name of a city or a water. Square and element tell CWorldData which one is meant.
struct TWorldLabel {
    enum class EKind : uint8_t { City = 103, Water = 105, Capital = 106 };
    enum class EMode : uint8_t { Plain = 0, TaipeiWithMap = 2, TaipeiWithoutMap = 3 };

    EKind kind = EKind::City;
    vec2i position;  // of a capital on the globe its pixel
    uint32_t square = 0;
    uint32_t element = 0;
    z48PWString name = {};
    bool isCapital = false;
    uint8_t populationClass = 0;
    EMode mode = EMode::Plain;
};

class IWorldMapScene : public IWorldCityScene {
public:
    // The world map's share of the active view; null without one. The next five are not asked then.
    virtual TWorldView* GetView() const = 0;
    virtual TWorldSight GetSight() const = 0;
    virtual TGlobeSight GetGlobeSight() const = 0;
    virtual TWorldStyle GetStyle() const = 0;
    virtual bool IsPointVisible(const vec2i& point) const = 0;
    virtual CRenderer& GetRenderer() const = 0;
    virtual bool IsSatelliteShown() const = 0;

    // Null without a current map.
    virtual const CZ48MapInfo* GetCurrentMapInfo() const = 0;
    // The data that it brings for the world map; empty when it has none.
    virtual std::span<const uint8_t> GetCurrentMapOverlay() const = 0;
    virtual bool AreMapAreasShown() const = 0;

    // Where the user is, or else where the view looks: at its cursor while it follows the user.
    virtual std::optional<vec2i> GetPlaceOfInterest(bool usersPosition) const = 0;
    virtual bool IsPositionInCurrentMap(const vec2i& position) const = 0;
    // Its place in the list of installed maps, -1 for none.
    virtual int32_t FindMapAt(const vec2i& position) const = 0;

    virtual TLanguageCode GetLanguage() const = 0;  // of names on the map
    virtual void AddLabel(const TWorldLabel& label) = 0;
    virtual void RemoveWorldLabels() = 0;
    virtual void ClearLabels() = 0;  // those of all others, too

protected:
    ~IWorldMapScene() = default;
};
