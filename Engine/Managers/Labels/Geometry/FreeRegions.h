// Room for a box on a coarse grid of cells: where there is any, and how the box gets there.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

// One bit for each cell, set where it is free; the highest bit of a byte comes first. A row has one cell more than the
// width, and the next one follows without a gap. What lies beyond the bits is not free.
struct TCellRaster {
    std::span<const uint8_t> bits;
    int32_t width = 0;
    int32_t rows = 0;
    int32_t cellSize = 1;  // pixels

    bool IsFree(int32_t column, int32_t row) const;
};

// Appends, in cells, each stretch of columns that is free from a row to the one `height` rows below it and at least so
// many pixels wide.
void FindFreeRuns(const TCellRaster& raster, int32_t leastWidth, int32_t height, z48std::vector<recti>& regions);

// Moves the box into the region, given in cells, that it sticks out of least. It is measured as if it lay half the
// target's size farther right and down, and stays where it is when a region holds it then.
void MoveToNearestRegion(recti& box, std::span<const recti> regions, int32_t cellSize, const recti& target);

// By the shortest way. One that is too large meets the bottom and the left of the bounds.
void ShiftRectInto(recti& rect, const recti& bounds);
