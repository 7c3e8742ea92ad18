// A search for cities in the world map: what is wanted, and where the cities go that are found.
#pragma once

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

struct TWorldCityItem {
    static constexpr vec2i kNowhere{INT32_MIN + 1, INT32_MIN + 1};

    z48PWString text;  // the name with the code of the country
    vec2i position = kNowhere;
};

class IWorldCitySearch {
public:
    struct TSettings {
        int32_t radius = 0;  // in map units
        bool wholeWords = false;
        bool skipInstalledCountries = false;  // those that an installed map holds
        int32_t mapId = -1;                   // tells which of the installed maps count
    };

    virtual TSettings GetSettings() const = 0;
    virtual void ReleaseCityList() = 0;
    virtual void AddCity(const TWorldCityItem& city) = 0;

protected:
    ~IWorldCitySearch() = default;
};
