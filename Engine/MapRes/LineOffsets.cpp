/*
 * Computes the edge offsets of lines for 16 directions and for the joins between them.
 * SetLongitudeScale builds tables for a line of width 1, and ScaleEnds multiplies sides and ends
 * by both widths whenever scale or widths change. Joins are multiplied only when asked for. The
 * scale has to be set before directions or offsets are used.
 */
#include "Engine/MapRes/LineOffsets.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

#include "Platform/Geometry/MapUnits.h"

namespace {

vec2i ToFixed(const vec2d& offset) {
    return vec2i(offset * kFineUnits);
}

}  // namespace

void CLineOffsets::SetLongitudeScale(float scale) {
    if (scale == m_scale) return;
    m_scale = scale;
    const double wider = scale > 0 ? 1.0 / scale : 1.0;
    std::array<vec2d, kDirections> ways;
    for (uint32_t i = 0; i < kDirections; ++i) {
        // The middle of the sector stands for all of it: direction 0 is drawn at 11.25 degrees.
        const double angle = (i + 0.5) * 2 * std::numbers::pi / kDirections;
        ways[i] = {std::cos(angle), std::sin(angle)};
        // The y part is kept with its sign turned: the right edge lies at (x, -y), the left one at
        // (-x, y).
        m_normals[i] = ToFixed({ways[i].y * wider, ways[i].x});
        m_alongs[i] = ToFixed({ways[i].x * wider, ways[i].y});
    }
    for (uint32_t i = 0; i < kDirections; ++i) {
        for (uint32_t j = 0; j < kDirections; ++j) {
            const vec2i atFirst(m_normals[i].x, -m_normals[i].y), atSecond(m_normals[j].x, -m_normals[j].y);
            // The unsigned difference wraps correctly because 16 divides 2^32: from 15 to 1 is a
            // turn of 2.
            const uint32_t turn = (j - i) % kDirections;
            // Sharp means a turn of 90 degrees or more to either side, 4 to 12 steps.
            const bool isSharp = turn >= kDirections / 4 && turn <= kDirections - kDirections / 4;
            m_joins[i][j] = {atFirst, atSecond, isSharp};
            // Without a turn the cross product is 0 and would be divided by; the plain side offset
            // already fits.
            if (turn == 0 || isSharp) continue;
            const vec2d corner = (ways[i] - ways[j]) / ways[i].Cross(ways[j]);
            m_joins[i][j].offset = ToFixed({corner.x * wider, corner.y});
        }
    }
    ScaleEnds();
}

void CLineOffsets::SetWidths(float first, float more) {
    m_widths = {first, first + more};
    ScaleEnds();
}

void CLineOffsets::ScaleEnds() {
    for (const EWidth width : {First, Second}) {
        for (uint32_t i = 0; i < kDirections; ++i) {
            m_sides[width][i] = Scale(m_normals[i], width);
            m_ends[width][i] = Scale(m_alongs[i], width);
        }
    }
}

uint32_t CLineOffsets::GetDirectionSector(int32_t dx, int32_t dy) {
    // 64 bits keep both the absolute value of INT32_MIN and the doubling below from overflowing.
    const int64_t x = std::abs(int64_t{dx}), y = std::abs(int64_t{dy});
    // Steps from the x axis within the quadrant. A way on a border belongs to the sector that follows clockwise.
    uint32_t step = 0;
    // The borders are slopes of 1/2, 1 and 2. For (3, 2), 3 is below 4 only, so the step is 1;
    // (-3, 2) gives 7 - 1 = 6.
    for (const int64_t border : {2 * y, y, y / 2}) step += dx < 0 ? x <= border : x < border;
    if (dx >= 0) return dy >= 0 ? step : 15 - step;
    return dy >= 0 ? 7 - step : 8 + step;
}

uint32_t CLineOffsets::GetDirection(const vec2i& way) const {
    return GetDirectionSector(z48Convert<int32_t>(static_cast<float>(way.x) * m_scale), way.y);
}

CLineOffsets::TJoin CLineOffsets::GetJoinOffset(EWidth width, uint32_t from, uint32_t to) const {
    const TJoin& join = m_joins[from][to];
    return {Scale(join.offset, width), Scale(join.second, width), join.hasSecond};
}

CLineOffsets::TSides CLineOffsets::GetRoadSidePoints(EWidth width, const vec2i& p1, const vec2i& p2) const {
    const uint32_t direction = GetDirection(p2 - p1);
    const vec2i place = p1 * kFineUnits;
    const vec2i side = GetSideOffset(width, direction);
    // The end lies behind p1, away from p2, by the line's width.
    return {{place.x - side.x, place.y + side.y},
            {place.x + side.x, place.y - side.y},
            place - GetEndOffset(width, direction)};
}
