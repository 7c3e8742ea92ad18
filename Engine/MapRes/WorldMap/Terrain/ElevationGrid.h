// What can be computed from a square grid of heights alone.
#pragma once

#include <cstdint>
#include <span>

// Looks at size * size heights, row by row. The size is one more than a power of two.
struct TElevationGrid {
    std::span<int16_t> heights;
    int32_t size = 0;

    int16_t& At(int32_t column, int32_t row) const { return heights[row * size + column]; }
};

// How a sample slides into the next coarser level, in which it is missing.
class TMorphDelta {
public:
    TMorphDelta() = default;  // never slides
    TMorphDelta(int32_t lastLevel, int32_t delta);

    int32_t GetLastLevel() const { return m_word & 7; }  // the coarsest that has the sample
    int32_t GetDelta() const { return m_word >> 3; }     // from its height to the surface of the next level

    bool operator==(const TMorphDelta&) const = default;

private:
    int16_t m_word = -1;
};

// Fills in a grid of which only the border and every 2^shift-th sample of every 2^shift-th row are known.
void CompleteHeights(const TElevationGrid& grid, int32_t shift);

// One for each sample. The border of the grid and the corners of its patches stay where they are.
void ComputeMorphDeltas(const TElevationGrid& grid, int32_t levels, std::span<TMorphDelta> deltas);

// By how much levels 1 to `levels` miss the heights at worst, for one patch after the other, row by row.
void ComputeLevelErrors(const TElevationGrid& grid, int32_t levels, std::span<int16_t> errors);
