/*
 * Completes a sparse grid of heights and measures how well coarser versions of it fit.
 * `CompleteHeights` writes into the caller's samples and has to run before the other two, which
 * read all of them. `ComputeMorphDeltas` then finds how far a sample lies from the surface of the
 * level that drops it, and `ComputeLevelErrors` the worst miss of each patch at each level. Both
 * take the cells as split along the same diagonal, from the first corner to the last.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationGrid.h"

#include <algorithm>
#include <cstdlib>

namespace {

// A row or a column of the grid.
struct TGridLine {
    int16_t* first;
    int32_t stride;

    int16_t& operator[](int32_t index) const { return first[index * stride]; }
};

enum class EFill { Replace, Average };

// The samples between `start` and `start + length`.
void FillSegment(const TGridLine& line, int32_t start, int32_t length, EFill fill) {
    // Fixed point with 16 bits of fraction, in 64 bits because a height difference times 65536
    // does not fit in 32. From 10 to 20 over 4 samples the step is 2.5, which gives 12, 15 and 17
    // in between.
    const int64_t step = (line[start + length] - line[start]) * int64_t{65536} / length;
    int64_t value = line[start] * int64_t{65536};
    for (int32_t i = start + 1; i < start + length; ++i) {
        value += step;
        const int64_t filled = fill == EFill::Replace ? value : (value + line[i] * int64_t{65536}) >> 1;
        line[i] = static_cast<int16_t>(filled >> 16);
    }
}

// The height that a cell of that size gives a place in it. Its diagonal runs from its first corner to its last.
int32_t InterpolateInCell(const TElevationGrid& grid, int32_t column, int32_t row, int32_t size) {
    const int32_t x = column % size, y = row % size;
    const int32_t left = column - x, top = row - y;
    // On the grid's far border there is no further corner, and none is needed.
    const int32_t right = std::min(left + size, grid.size - 1);
    const int32_t bottom = std::min(top + size, grid.size - 1);
    const int32_t first = grid.At(left, top), last = grid.At(right, bottom);
    const int32_t third = x >= y ? grid.At(right, top) : grid.At(left, bottom);
    // Goes from the first corner along an edge to the third one, then on to the last. With corners
    // 0, 8 and 16 in a cell of size 4, the place x = 3, y = 1 gets (8 * 3 + 8 * 1) / 4 = 8.
    return first + ((third - first) * std::max(x, y) + (last - third) * std::min(x, y)) / size;
}

}  // namespace

// The level takes the lowest 3 bits and the delta the 13 above them, hence the clamp: 4095 * 8 + 7
// is 32767, the largest value the word holds. The level must be 0 to 7.
TMorphDelta::TMorphDelta(int32_t lastLevel, int32_t delta)
    : m_word(static_cast<int16_t>(std::clamp(delta, -4096, 4095) * 8 + lastLevel)) {}

void CompleteHeights(const TElevationGrid& grid, int32_t shift) {
    const int32_t last = grid.size - 1, d = 1 << shift;
    if (shift <= 0 || d > last) return;
    const auto row = [&](int32_t index) { return TGridLine{&grid.At(0, index), 1}; };
    const auto column = [&](int32_t index) { return TGridLine{&grid.At(index, 0), grid.size}; };
    const auto inBand = [&](int32_t index) { return index < d || index >= last - d; };

    // The lines through the known samples come first, as the segments filled further down start
    // and end on them.
    for (int32_t i = d; i < last; i += d) {
        for (int32_t start = 0; start < last; start += d) {
            FillSegment(row(i), start, d, EFill::Replace);
            FillSegment(column(i), start, d, EFill::Replace);
        }
    }
    // Near the border the lines that end on it count most, as it is known in full.
    for (int32_t i = 1; i < last; ++i) {
        if (i % d == 0) continue;
        for (int32_t start = 0; start < last; start += d) {
            // Cells at the first and last rows, apart from the corners, are left to the columns,
            // which end on the border there.
            if (!inBand(i) || inBand(start)) FillSegment(row(i), start, d, EFill::Replace);
        }
    }
    for (int32_t i = 1; i < last; ++i) {
        if (i % d == 0) continue;
        for (int32_t start = 0; start < last; start += d) {
            if (inBand(i) && !inBand(start)) continue;
            // In the corner cells and in the interior both directions count, so the column is
            // averaged with what the row has left. Elsewhere in the outer bands a single direction
            // decides.
            FillSegment(column(i), start, d, !inBand(i) && inBand(start) ? EFill::Replace : EFill::Average);
        }
    }
}

void ComputeMorphDeltas(const TElevationGrid& grid, int32_t levels, std::span<TMorphDelta> deltas) {
    const int32_t last = grid.size - 1;
    std::fill(deltas.begin(), deltas.end(), TMorphDelta());
    for (int32_t level = 0; level < levels; ++level) {
        const int32_t half = 1 << level, step = 2 * half;
        const auto slide = [&](int32_t column, int32_t row, int32_t dx, int32_t dy) {
            if (column == last || row == last) return;
            // The two neighbours are the ends of the coarser edge on which the sample lies.
            // Between heights 10 and 20 a sample of 12 gets 15 - 12 = 3.
            const int32_t between = (grid.At(column - dx, row - dy) + grid.At(column + dx, row + dy)) >> 1;
            deltas[row * grid.size + column] = {level, between - grid.At(column, row)};
        };
        for (int32_t row = 0; row < last; row += step) {
            for (int32_t column = 0; column < last; column += step) {
                // The centre of a coarser cell, then the middles of its right and bottom edges.
                // The left and top ones belong to the neighbouring cells or to the border, so each
                // sample is written at most once.
                slide(column + half, row + half, half, half);
                slide(column + step, row + half, 0, half);
                slide(column + half, row + step, half, 0);
            }
        }
    }
}

void ComputeLevelErrors(const TElevationGrid& grid, int32_t levels, std::span<int16_t> errors) {
    const int32_t span = 1 << levels;
    const auto measure = [&](int32_t left, int32_t top, int32_t level) {
        int32_t worst = 0;
        // The far row and column are included, so samples that patches share count for each of
        // them.
        for (int32_t row = top; row <= top + span; ++row) {
            for (int32_t column = left; column <= left + span; ++column) {
                const int32_t error = grid.At(column, row) - InterpolateInCell(grid, column, row, 1 << level);
                worst = std::max(worst, std::abs(error));
            }
        }
        return static_cast<int16_t>(std::min<int32_t>(worst, INT16_MAX));
    };
    auto next = errors.begin();
    for (int32_t top = 0; top + 1 < grid.size; top += span) {
        for (int32_t left = 0; left + 1 < grid.size; left += span) {
            for (int32_t level = 1; level <= levels; ++level) *next++ = measure(left, top, level);
        }
    }
}
