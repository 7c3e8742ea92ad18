// A grid of values, of which few differ, as map records hold it.
#pragma once

#include <optional>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/ByteCursor.h"

struct TPaletteGrid {
    uint16_t width = 0;
    uint16_t height = 0;
    z48std::vector<uint32_t> cells;  // row by row

    // None when the bytes are damaged.
    static std::optional<TPaletteGrid> Read(z48PByteCursor from);
};
