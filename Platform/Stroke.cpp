#include "Platform/Stroke.h"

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

bool z48PStroke::AddCorner(const vec2d& corner, const vec2d& in, const vec2d& out) {
    if (!m_hasCaps) return true;
    const double cosine = in.Dot(out);
    if (cosine < 0.5) return AddCap(corner, in) && AddCap(corner, -out);

    // The segments leave a wedge open on the outer side; it is filled up to where their borders meet.
    const bool turnsLeft = in.Cross(out) < 0;
    const vec2d before = TurnedLeft(in) * m_halfWidth, after = TurnedLeft(out) * m_halfWidth;
    const vec2d tip = (before + after) * (1 / (1 + cosine));
    const vec2d onRight[] = {corner, corner - after, corner - tip, corner - before};
    const vec2d onLeft[] = {corner, corner + before, corner + tip, corner + after};
    return m_rasterizer.AddOutline(turnsLeft ? onRight : onLeft);
}

// Half a disc beyond the end, in eight straight pieces.
bool z48PStroke::AddCap(const vec2d& end, const vec2d& direction) {
    if (!m_hasCaps) return true;
    constexpr double kCos45 = 0.70710678118654752, kCos22 = 0.92387953251128676, kCos67 = 0.38268343236508977;
    // How far along the direction and how far to its left the corners lie.
    constexpr vec2d kCorners[] = {{0, 1}, {kCos67, kCos22},  {kCos45, kCos45},  {kCos22, kCos67},
                                  {1, 0}, {kCos22, -kCos67}, {kCos45, -kCos45}, {kCos67, -kCos22},
                                  {0, -1}};
    const vec2d along = direction * m_halfWidth, side = TurnedLeft(along);
    vec2d outline[std::size(kCorners)];
    for (size_t i = 0; i < std::size(kCorners); ++i) outline[i] = end + along * kCorners[i].x + side * kCorners[i].y;
    return m_rasterizer.AddOutline(outline);
}
