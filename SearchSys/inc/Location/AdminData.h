// An administrative area as the search for locations finds it: a country, a town, or one of the levels between.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/SString.h"

struct TAdminData {
    static constexpr uint8_t kListed = 0x01;  // of nBits: otherwise a level that addresses pass through
    static constexpr uint8_t kListingLevel = 0x0F;
    static constexpr uint8_t kRecordFlags = 0x30;
    static constexpr uint32_t kNoCountry = UINT32_MAX;
    static constexpr uint8_t kMatch = 255;  // of nParentLevels in a list of results: otherwise it only lies above one

    static TAdminData MakeNone() {
        TAdminData area;
        area.nCountry = kNoCountry;
        return area;
    }
    // Its row in the table of the world map.
    uint8_t GetCountryRow() const { return static_cast<uint8_t>(nCountry); }
    uint32_t GetMapId() const { return nCountry >> 8; }

    z48PWText<128> strName;
    z48PWText<512> strName2;  // only when asked for
    uint32_t nTag = 0;

    // An area is known by its country and by where its record lies in the country's tree. Those of its parts follow
    // it, up to nAreaOffset + nAreaSize.
    int32_t nAreaOffset = 0;
    uint32_t nAreaSize = 0;
    // As read from the map it is the area's entry in the table of ranges. The search puts the parent's offset here.
    uint32_t nParentOffset = 0;
    uint32_t nLevel = 0;  // 0 for a country
    // From the parent's record to this one. In results that are a tree it is the place of the parent, or -1.
    int32_t nRecordRef = 0;
    // The map's id times 256, and the country's row in the table of the world map: whoever has chosen an area keeps it
    // while maps come and go.
    uint32_t nCountry = 0;

    uint8_t nAreaKind = 0;  // not 0 for a country that is listed
    uint8_t nAreaFlags = 0;
    uint8_t nBits = 0;
    uint8_t nParentLevels = 0;
    vec2i ptPos;

    // The search's own.
    int32_t nDistance = 0;
};
