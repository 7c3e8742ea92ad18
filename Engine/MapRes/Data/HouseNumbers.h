// The house numbers along a road link, as its record tells them.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/IO/ByteCursor.h"

enum class EHouseParity : uint8_t { Mixed, Odd, Even };

// One side. The numbers run from the first to the last along the link's points, up or down.
struct THouseSide {
    int32_t first = -1;  // -1: no houses
    int32_t last = -1;
    EHouseParity parity = EHouseParity::Mixed;
    uint32_t pattern = UINT32_MAX;  // how the map writes them: a place among the names of the tile, or none

    bool IsEmpty() const { return first < 0; }
    int32_t GetStep() const { return parity == EHouseParity::Mixed ? 1 : 2; }
};

struct THouseNumbers {
    THouseSide left;
    THouseSide right;
};

// Fails the cursor when the record is damaged.
THouseNumbers ReadHouseNumbers(z48PByteCursor& from);
