/*
 * Interpolates a pair of coordinates by stepping a numerator and a denominator, which change by
 * fixed amounts per row, and dividing only when a value is needed. Setup or SetupFloat must come
 * first; GetValue then moves forward, exactly or through GetSubdivided, which divides once per run
 * and fills the rows between with whole-number steps. Only the latest run is remembered, so rows
 * can't be asked for backwards.
 */
#include "Platform/Image/EdgeStepper.h"

void z48PEdgeStepper::Setup(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const vec2i& a0, const vec2i& a1) {
    Prepare(y0, y1, w0, w1, vec2d(a0), vec2d(a1));
}

void z48PEdgeStepper::SetupFloat(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const z48PVec2<float>& a0,
                                 const z48PVec2<float>& a1) {
    Prepare(y0, y1, w0, w1, vec2d(a0), vec2d(a1));
}

// Doubles hold every product of texture coordinates, row counts and depths exactly.
void z48PEdgeStepper::Prepare(int32_t y0, int32_t y1, int32_t w0, int32_t w1, const vec2d& a0, const vec2d& a1) {
    const double rows = static_cast<double>(y1) - y0;
    m_row = y0;
    m_endRow = y1;
    m_endValue = vec2i(rows == 0 ? a0 : a1);
    m_isAffine = rows != 0 && w0 == w1;
    m_runStart = m_runEnd = vec2i(a0);
    m_runStep = {};

    m_denominator = 1;
    m_denominatorStep = 0;
    if (rows == 0) {
        m_numerator = Wide(a0);
        m_numeratorStep = {};
    } else if (m_isAffine) {
        constexpr double kOne = 1 << kFractionBits;
        m_numerator = Wide(a0 * kOne);
        m_numeratorStep = Wide((a1 - a0) * kOne / vec2d(rows, rows));
    } else {
        // For values 0 to 100, weights 1 and 3 and four rows, the denominator starts at 12 and
        // changes by -2, while the numerator grows by 100. Row 2 gives 200 / 8 = 25, not 50.
        const double denominator = rows * w1;
        m_denominator = static_cast<int64_t>(denominator);
        m_denominatorStep = int64_t{w0} - w1;
        m_numerator = Wide(a0 * denominator);
        m_numeratorStep = Wide(a1 * double(w0) - a0 * double(w1));
    }
}

vec2i z48PEdgeStepper::GetValue(int32_t y) {
    // Steps are cut to whole units and may fall short: from 0 to 1 in three rows they reach
    // 1048575 of 1048576, which would give 0.
    if (y == m_endRow) return m_endValue;
    if (m_run > 1 && !m_isAffine) return GetSubdivided(y);
    AdvanceTo(y);
    return GetExact();
}

void z48PEdgeStepper::AdvanceTo(int32_t y) {
    const int64_t rows = int64_t{y} - m_row;
    m_numerator += m_numeratorStep * rows;
    m_denominator += m_denominatorStep * rows;
    m_row = y;
}

vec2i z48PEdgeStepper::GetExact() const {
    if (m_isAffine) {
        return {static_cast<int32_t>(m_numerator.x >> kFractionBits),
                static_cast<int32_t>(m_numerator.y >> kFractionBits)};
    }
    return {static_cast<int32_t>(z48Divide(m_numerator.x, m_denominator)),
            static_cast<int32_t>(z48Divide(m_numerator.y, m_denominator))};
}

vec2i z48PEdgeStepper::GetSubdivided(int32_t y) {
    if (y == m_row) return m_runEnd;
    if (y < m_row) return m_runStart + m_runStep * (y - (m_row - m_run));

    const int32_t remaining = m_endRow - m_row;
    // A full run would pass the end row, where the denominator can reach zero. With runs of 8 in
    // rows 0 to 10, row 9 lies halfway between row 8 and the end value.
    if (y < m_endRow && m_endRow - y < m_run - 1 && remaining <= m_run) {
        // The last, shorter run ends with the end value, which is known.
        return m_runEnd + (m_endValue - m_runEnd) * (y - m_row) / remaining;
    }
    if (y > m_row + 1) {
        // Rows were left out: the next run begins here.
        AdvanceTo(y);
        return m_runEnd = GetExact();
    }
    m_runStart = m_runEnd;
    AdvanceTo(m_row + m_run);
    m_runEnd = GetExact();
    m_runStep = (m_runEnd - m_runStart) / m_run;
    return m_runStart + m_runStep;
}
