// An administrative area as the search for locations finds it: a country, a town, or one of the levels between.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/SString.h"

struct TAdminData {
    // Of the flags.
    static constexpr uint8_t kListed = 0x01;  // otherwise a level that addresses pass through
    static constexpr uint8_t kListingLevel = 0x0F;
    static constexpr uint8_t kRecordFlags = 0x30;
    static constexpr uint32_t kNoCountry = UINT32_MAX;
    static constexpr uint8_t kMatch = 255;  // the mark of a result that is not only listed for what lies in it

    static TAdminData MakeNone() {
        TAdminData area;
        area.country = kNoCountry;
        return area;
    }
    // Its row in the table of the world map.
    uint8_t GetCountryRow() const { return static_cast<uint8_t>(country); }
    uint32_t GetMapId() const { return country >> 8; }

    z48PWText<128> name;
    z48PWText<512> secondText;  // of a town the areas above it, when asked for
    uint32_t countryCode = 0;   // a packed TLanguageCode

    // An area is known by its country and by where its record lies in the country's tree. Those of its parts follow
    // it, up to offset + size.
    int32_t offset = 0;
    uint32_t size = 0;
    // As read from the map it is the area's entry in the table of ranges. The search puts the parent's offset here.
    uint32_t parentOffset = 0;
    uint32_t level = 0;  // 0 for a country
    // From the parent's record to this one. In results that are a tree it is the place of the parent, or -1.
    int32_t parentRef = 0;
    // The map's id times 256, and the country's row in the table of the world map: whoever has chosen an area keeps it
    // while maps come and go.
    uint32_t country = 0;

    uint8_t kind = 0;  // not 0 for a country that is listed
    uint8_t flags = 0;
    uint8_t mark = 0;
    uint8_t areaFlags = 0;  // a byte that the map may have for it
    vec2i position;

    // The search's own.
    int32_t distance = 0;
};
