// The records of the places, points of interest and other points of a tile. They lie in groups by type, each of which
// begins with their number.
#pragma once

#include "Platform/IO/ByteCursor.h"
#include "SearchSys/src/Common/MapRecords.h"

constexpr uint8_t kLastTownNode = 7;  // towns and villages, by size
constexpr uint8_t kDistrictNode = 8;  // named after the district that it belongs to
constexpr uint8_t kImportantPoi = 11;
constexpr uint8_t kSimplePoi = 12;
constexpr uint8_t kNumberedNode = 14;  // has no name

// The position counts from the origin, the names and the district from the sections of the name tile. Fails the cursor
// when the record ends early.
TNodeAllData ReadNodeRecord(z48PByteCursor& from, uint8_t type, const vec2i& origin);
