// Steps a pair of texture coordinates along the rows of an edge or the pixels of a span, correct in perspective: what
// changes evenly is not the pair but the pair divided by its weight, which is the depth of the point.
//
// Rows are asked for in increasing order; some may be left out.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"

class z48PEdgeStepper {
public:
    // Computes only one row in 1 << shift exactly, and those between along straight lines; 0 makes every row exact.
    void SetSubdivision(uint32_t shift) { m_run = 1 << shift; }

    // From the value a0 with the weight w0 in row y0 to a1 with w1 in row y1.
    void Setup(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const vec2i& a0, const vec2i& a1);
    void SetupFloat(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const z48PVec2<float>& a0,
                    const z48PVec2<float>& a1);

    vec2i GetValue(int32_t y);

private:
    using Wide = z48PVec2<int64_t>;
    // Fraction bits of the numerators while the weights are equal.
    static constexpr int kFractionBits = 20;

    void Prepare(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const vec2d& a0, const vec2d& a1);
    void AdvanceTo(int32_t y);
    vec2i GetExact() const;
    vec2i GetSubdivided(int32_t y);

    // The exact value in a row is numerator / denominator, and both change evenly from row to row.
    int32_t m_row = 0;
    Wide m_numerator;
    Wide m_numeratorStep;
    int64_t m_denominator = 1;
    int64_t m_denominatorStep = 0;
    bool m_isAffine = false;

    int32_t m_endRow = 0;
    vec2i m_endValue;

    // The current run ends with the exact value in m_row; it began m_run rows earlier.
    int32_t m_run = 1;
    vec2i m_runEnd;
    vec2i m_runStart;
    vec2i m_runStep;
};
