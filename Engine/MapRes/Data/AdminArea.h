// Administrative areas: which quarter, town and country a place belongs to.
//
// There are five levels: 0 is the country, 1 the state, 2 the county, 3 the town and 4 the quarter or village. An area
// need not lie in one of each.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/IO/ByteCursor.h"
#include "Platform/Text/DString.h"

constexpr size_t kAdminLevels = 5;

// As a tile stores an area: with the places of its name and of those above it.
struct TAdminArea {
    static constexpr uint32_t kNone = UINT32_MAX;
    static constexpr size_t kMaxSize = 31;

    uint8_t country = 0;  // row of the world map's country table
    // In the strings of the tile, by level.
    std::array<uint32_t, kAdminLevels> names = {kNone, kNone, kNone, kNone, kNone};
    uint32_t treeOffset = kNone;  // the area in the map's administrative tree
    uint8_t treeType = 0;         // the level of the area above it, counted from 1; 0 when there is none

    // False when the record is damaged. The next one begins behind it.
    bool Read(z48PByteCursor& from);
};

// The names of an area, by level.
struct TAdminNames {
    uint8_t country = 0;
    uint8_t present = 0;  // bit n: level n has a name
    std::array<z48PWString, kAdminLevels> names;
    uint32_t treeOffset = TAdminArea::kNone;
};

// How the names of an area are put into one text, from the smallest to the country.
struct TAdminTextForm {
    enum EStyle : uint8_t {
        Fields,  // "\rquarter\rtown\r", with an empty one for each that is missing
        List,    // "[quarter; town]"
    };

    EStyle style = Fields;
    uint8_t levels = 0x1F;      // bit n: with level n; 0 for the country's name alone
    bool dropRepeated = false;  // and missing ones
    bool dropMarkedPart = false;
    z48PWTextRef searchText{};  // in the wording that it fits
    int32_t language = 0;
};

// What such a text has been made of.
struct TAdminTextSource {
    uint8_t levels = 0;  // that it names
    uint8_t country = 0;
    uint32_t treeOffset = TAdminArea::kNone;  // the same for all that lies in one area
};
