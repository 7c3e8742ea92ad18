// Points of the plane turned, scaled and moved, and what lies at a distance beside a line. See Geometry2D.h for what
// holds for every kind.
#pragma once

#include "Platform/Geometry/Geometry2D.h"

namespace z48PGeometry2D {

// Counter-clockwise about the centre, y growing upward.
template <class T>
constexpr void RotatePoint(z48PVec2<T>& p, double sine, double cosine, const z48PVec2<T>& center) {
    const vec2d d(Between(center, p));
    p = center + z48PVec2<T>(Round<T>(d.x * cosine - d.y * sine), Round<T>(d.x * sine + d.y * cosine));
}
template <class T>
void RotatePointByAngle(z48PVec2<T>& p, double radians, const z48PVec2<T>& center) {
    RotatePoint(p, std::sin(radians), std::cos(radians), center);
}

// The box around a box that is turned about its centre.
template <class T>
z48PEnvelope<T> GetRotatedBounds(const z48PEnvelope<T>& box, double radians) {
    z48PVec2<T> corners[4];
    for (int32_t i = 0; i < 4; ++i) {
        corners[i] = box.GetCorner(i);
        RotatePointByAngle(corners[i], radians, box.GetCenter());
    }
    z48PEnvelope<T> bounds;
    bounds.SetFromPoints(corners);
    return bounds;
}

// Away from the centre, by a factor for each axis.
template <class T>
constexpr void ScalePoint(z48PVec2<T>& p, const vec2d& factors, const z48PVec2<T>& center) {
    const vec2d d = vec2d(Between(center, p)) * factors;
    p = center + z48PVec2<T>(Round<T>(d.x), Round<T>(d.y));
}
template <class T>
constexpr void ScalePointX(z48PVec2<T>& p, double factor, const z48PVec2<T>& center) {
    ScalePoint(p, {factor, 1}, center);
}
template <class T>
constexpr void ScalePointY(z48PVec2<T>& p, double factor, const z48PVec2<T>& center) {
    ScalePoint(p, {1, factor}, center);
}

template <class T>
constexpr void OffsetPoint(z48PVec2<T>& p, const vec2d& v) {
    p += z48PVec2<T>(Round<T>(v.x), Round<T>(v.y));
}

// The direction from a to b turned by a right angle, to its left or right with y growing upward. An integer one is zero
// unless the line runs along an axis.
template <class T>
z48PVec2<T> GetPerpendicular(const z48PVec2<T>& a, const z48PVec2<T>& b, bool right) {
    z48PVec2<T> u = b - a;
    u.Normalize();
    return right ? z48PVec2<T>(u.y, -u.x) : z48PVec2<T>(-u.y, u.x);
}

// The point moved by the distance at right angles to the line, toward greater y. From a vertical line it moves to the
// right when b is above a, otherwise to the left. Who knows the length of the line passes it; 0 has it computed.
template <class T>
z48PVec2<T> OffsetPointAboveLine(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p, double distance,
                                 double length = 0) {
    const vec2d v(Between(a, b));
    constexpr const char* kCondition = std::integral<T> ? "vx != 0 || vy != 0" : "v.x != 0 || v.y != 0";
    if (!Z48_ASSERT_AS(v.x != 0 || v.y != 0, kCondition)) return p;
    const double share = distance / (length != 0 ? length : v.GetLength());
    const vec2d up = v.x > 0 ? vec2d(-v.y, v.x) : v.x < 0 ? vec2d(v.y, -v.x) : vec2d(v.y, 0);
    return {Round<T>(p.x + up.x * share), Round<T>(p.y + up.y * share)};
}
template <class T>
z48PVec2<T> OffsetPointBelowLine(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p, double distance,
                                 double length = 0) {
    return OffsetPointAboveLine(a, b, p, -distance, length);
}

// The segment moved by the distance at right angles to itself, toward greater y; a vertical one moves to the left.
template <class T>
std::pair<z48PVec2<T>, z48PVec2<T>> OffsetSegmentAbove(const z48PVec2<T>& a, const z48PVec2<T>& b, double distance,
                                                       double length = 0) {
    const vec2d v(Between(a, b));
    if (length == 0) length = v.GetLength();
    if (length == 0) return {a, b};
    const bool rises = v.x * v.y >= 0;
    const vec2d up = vec2d(rises ? -std::abs(v.y) : std::abs(v.y), std::abs(v.x)) * (distance / length);
    const auto moved = [&](const z48PVec2<T>& p) { return z48PVec2<T>(Round<T>(p.x + up.x), Round<T>(p.y + up.y)); };
    return {moved(a), moved(b)};
}
template <class T>
std::pair<z48PVec2<T>, z48PVec2<T>> OffsetSegmentBelow(const z48PVec2<T>& a, const z48PVec2<T>& b, double distance,
                                                       double length = 0) {
    return OffsetSegmentAbove(a, b, -distance, length);
}

}  // namespace z48PGeometry2D
