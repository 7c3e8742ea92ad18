// What the decoders of a tile's sections are told about it.
//
// A decoder reads its section through a z48PByteCursor. Counts are bounded by the bytes that remain before anything is
// allocated for them. A damaged record is logged and left out, the rest of the tile stays; where its end cannot be
// told, the section ends there.
#pragma once

#include "Engine/QTMap/Data/TileHeader.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/IO/ByteCursor.h"

struct TTileContext {
    const TTileHeader& header;
    recti rect;
    bool finestLevel = false;
    uint8_t levelsBelow = 0;  // down to the finest one
    // The tile whose strings and administrative areas the sections refer to: itself, or its parent on the finest level.
    const TTileHeader& names;
};

// How a tile lies to the part of the view in which it is drawn by others, far away.
enum class ETileRelation : uint8_t { Inside = 0, Outside = 1, Partly = 2 };
