/*
 * Finds gaps for a box on a bit raster and moves the box into one of them. FindFreeRuns slides a
 * window of rows down the raster and reports runs of free columns in cells. MoveToNearestRegion
 * scales such regions to pixels, picks the one the box overshoots least, and leaves the move to
 * ShiftRectInto. Nothing is kept between calls.
 */
#include "Engine/Managers/Labels/Geometry/FreeRegions.h"

#include <optional>

namespace {

bool IsColumnFree(const TCellRaster& raster, int32_t column, int32_t firstRow, int32_t lastRow) {
    for (int32_t row = firstRow; row <= lastRow; ++row) {
        if (!raster.IsFree(column, row)) return false;
    }
    return true;
}

int32_t GetOvershoot(const recti& box, const recti& region) {
    return std::max(region.minX - box.minX, 0) + std::max(box.maxX - region.maxX, 0) +
           std::max(region.minY - box.minY, 0) + std::max(box.maxY - region.maxY, 0);
}

}  // namespace

bool TCellRaster::IsFree(int32_t column, int32_t row) const {
    // The product is taken in 64 bits, and a negative index turns into a huge one that the size
    // check refuses. With a width of 7, column 2 of row 1 is cell 10: byte 1, mask 0x20.
    const auto cell = static_cast<size_t>(int64_t{row} * (width + 1) + column);
    return cell / 8 < bits.size() && (bits[cell / 8] & (0x80 >> (cell % 8)));
}

void FindFreeRuns(const TCellRaster& raster, int32_t leastWidth, int32_t height, z48std::vector<recti>& regions) {
    for (int32_t row = 0; row <= raster.rows - height; ++row) {
        int32_t first = 0;
        // One step past the last column closes a run that reaches the right edge.
        for (int32_t column = 0; column <= raster.width; ++column) {
            if (column < raster.width && IsColumnFree(raster, column, row, row + height)) continue;
            if (column > first && (column - first) * raster.cellSize >= leastWidth) {
                regions.emplace_back(first, row, column, row + height);
            }
            first = column + 1;
        }
    }
}

void MoveToNearestRegion(recti& box, std::span<const recti> regions, int32_t cellSize, const recti& target) {
    const recti measured = box + target.GetSize() / 2;
    std::optional<recti> nearest;
    for (const recti& cells : regions) {
        const recti region(cells.GetMin() * cellSize, cells.GetMax() * cellSize);
        if (region.Contains(measured)) return;
        // On a tie the earlier region stays.
        if (!nearest || GetOvershoot(measured, region) < GetOvershoot(measured, *nearest)) nearest = region;
    }
    if (nearest) ShiftRectInto(box, *nearest);
}

void ShiftRectInto(recti& rect, const recti& bounds) {
    // A rect that ends at 120 in bounds that end at 100 gets -20 and moves up.
    const int32_t down = rect.maxY > bounds.maxY ? bounds.maxY - rect.maxY : std::max(bounds.minY - rect.minY, 0);
    const int32_t right = rect.minX < bounds.minX ? bounds.minX - rect.minX : std::min(bounds.maxX - rect.maxX, 0);
    rect.Offset(right, down);
}
