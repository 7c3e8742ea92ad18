// The records of the places, points of interest and other points of a tile. They lie in groups by type (LocationKind),
// each of which begins with their number.
#pragma once

#include "Platform/IO/ByteCursor.h"
#include "SearchSys/src/Common/MapRecords.h"

// The position counts from the origin, the names and the district from the sections of the name tile. Fails the cursor
// when the record ends early.
TNodeAllData ReadNodeRecord(z48PByteCursor& from, uint8_t type, const vec2i& origin);
