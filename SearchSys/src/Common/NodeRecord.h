// The records of the places, points of interest and other points of a tile. They lie in groups by type, each of which
// begins with their number.
#pragma once

#include "Platform/ByteCursor.h"
#include "SearchSys/src/Common/MapRecords.h"

constexpr uint8_t kNodeTypes = 15;

enum ENodeType : uint8_t {
    kLastTownNode = 7,  // towns and villages, by size
    kDistrictNode = 8,  // named after the district that it belongs to
    kImportantPoi = 11,
    kSimplePoi = 12,
    kNumberedNode = 14,  // has no name
};

// The position counts from the origin, the names and the district from the sections of the name tile. Fails the cursor
// when the record ends early.
TNodeAllData ReadNodeRecord(z48PByteCursor& from, uint8_t type, const vec2i& origin);
