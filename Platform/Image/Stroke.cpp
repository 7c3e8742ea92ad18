#include "Platform/Image/Stroke.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

// To the left of a direction, x growing to the right and y down.
vec2d TurnedLeft(const vec2d& v) {
    return {v.y, -v.x};
}

}  // namespace

void z48PStroke::AddPoint(const vec2d& point) {
    if (m_begun != EBegun::Nothing && point == m_point) return;
    if (m_begun != EBegun::Nothing) {
        vec2d direction = point - m_point;
        direction.Normalize();
        Add([&] {
            const bool isFirst = m_begun == EBegun::Point;
            return (isFirst ? AddCap(m_point, -direction) : AddCorner(m_point, m_direction, direction)) &&
                   AddSegment(m_point, point, direction);
        });
        m_direction = direction;
    }
    m_begun = m_begun == EBegun::Nothing ? EBegun::Point : EBegun::Segment;
    m_point = point;
}

void z48PStroke::Finish() {
    if (m_begun == EBegun::Segment) Add([&] { return AddCap(m_point, m_direction); });
    m_rasterizer.Flush(m_sink);
}

template <class F>
void z48PStroke::Add(F addShapes) {
    const size_t complete = m_rasterizer.GetCellCount();
    if (addShapes()) return;
    m_rasterizer.GoBackTo(complete);
    m_rasterizer.Flush(m_sink);
    if (!addShapes()) m_rasterizer.GoBackTo(0);
}

// All outlines run round the same way, so that they can overlap.
bool z48PStroke::AddSegment(const vec2d& from, const vec2d& to, const vec2d& direction) {
    const vec2d side = TurnedLeft(direction) * m_halfWidth;
    const vec2d outline[] = {from + side, to + side, to - side, from - side};
    return m_rasterizer.AddOutline(outline);
}

// The segments leave a wedge open on the outer side. Only that is filled: where shapes overlap, their smooth edges
// would add up to dark ones.
bool z48PStroke::AddCorner(const vec2d& corner, const vec2d& in, const vec2d& out) {
    if (!m_hasCaps) return true;
    const vec2d before = TurnedLeft(in) * m_halfWidth, after = TurnedLeft(out) * m_halfWidth;
    const bool turnsLeft = in.Cross(out) < 0;
    const vec2d first = turnsLeft ? -after : before, last = turnsLeft ? -before : after;
    const double cosine = in.Dot(out);
    if (cosine < 0.5) return AddArc(corner, first, std::acos(std::max(cosine, -1.0)));

    // To where the borders of the segments meet.
    const vec2d outline[] = {corner, corner + first, corner + (first + last) / (1 + cosine), corner + last};
    return m_rasterizer.AddOutline(outline);
}

bool z48PStroke::AddCap(const vec2d& end, const vec2d& direction) {
    return !m_hasCaps || AddArc(end, TurnedLeft(direction) * m_halfWidth, std::numbers::pi);
}

// A piece of a disc, clockwise from the given radius, with a corner every 22.5 degrees at least.
bool z48PStroke::AddArc(const vec2d& center, vec2d radius, double angle) {
    const auto pieces = static_cast<size_t>(std::ceil(angle / (std::numbers::pi / 8) - 1e-9));
    const double cosine = std::cos(angle / pieces), sine = std::sin(angle / pieces);
    std::array<vec2d, 10> outline = {center};
    for (size_t i = 0; i <= pieces; ++i) {
        outline[i + 1] = center + radius;
        radius = {radius.x * cosine - radius.y * sine, radius.x * sine + radius.y * cosine};
    }
    return m_rasterizer.AddOutline(std::span(outline).first(pieces + 2));
}
