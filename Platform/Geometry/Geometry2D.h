// Points and segments of the plane.
//
// Every operation of this family (here, and in Intersection2D, Polygon2D, Clipping2D and Polyline2D) serves points over
// int32_t, float and double with one body: integer products are exact in 64 bits, everything else is computed in
// double, and a result becomes an integer point by rounding half away from zero. Nothing here allocates or locks.
//
// A quantity counts as zero when it is below the tolerance of the kind, so integers are exact.
#pragma once

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "Platform/Geometry/Envelope.h"

namespace z48PGeometry2D {

// ---- What the kinds of points differ in

template <class T>
constexpr double kTolerance = std::integral<T>         ? 0
                              : std::same_as<T, float> ? 1e-5
                                                       : 1e-9;

// Whether a length, a denominator or a cross product counts as zero.
template <class T>
constexpr bool IsZero(double value) {
    return std::integral<T> ? value == 0 : std::abs(value) < kTolerance<T>;
}

// Whether a parameter lies on the segment that it runs along.
template <class T>
constexpr bool IsOnSegment(double t) {
    return 0 <= t + kTolerance<T> && t - kTolerance<T> <= 1;
}

// A number beside points, which alone tell the kind.
template <class T>
using TNumber = std::type_identity_t<T>;

template <class T>
constexpr T Round(double value) {
    if constexpr (std::integral<T>) {
        return z48Round<T>(value);
    } else {
        return static_cast<T>(value);
    }
}

// The way from a to b in a type that its products fit in.
template <class T>
using TWide = std::conditional_t<std::integral<T>, int64_t, double>;
template <class T>
constexpr z48PVec2<TWide<T>> Between(const z48PVec2<T>& a, const z48PVec2<T>& b) {
    return {TWide<T>{b.x} - a.x, TWide<T>{b.y} - a.y};
}

// ---- Distances between points

template <class T>
constexpr z48PProduct<T> GetSquaredDistance(const z48PVec2<T>& a, const z48PVec2<T>& b) {
    return a.GetSquaredDistance(b);
}

template <class T>
constexpr T GetManhattanDistance(const z48PVec2<T>& a, const z48PVec2<T>& b) {
    const z48PVec2<T> size = z48PEnvelope<T>(a, b).GetSize();
    return size.x + size.y;
}

template <class T>
constexpr bool IsWithinDistance(const z48PVec2<T>& a, const z48PVec2<T>& b, TNumber<T> radius) {
    const z48PProduct<T> r = radius;
    return r * r >= GetSquaredDistance(a, b);
}

// Rounded for integers, where z48PVec2::GetDistance cuts.
template <class T>
T GetDistance(const z48PVec2<T>& a, const z48PVec2<T>& b) {
    return Round<T>(std::sqrt(static_cast<double>(Between(a, b).GetSquaredLength())));
}

// ---- Points on a line

template <class T>
constexpr z48PVec2<T> GetPointAtRatio(const z48PVec2<T>& a, const z48PVec2<T>& b, double t) {
    const auto d = Between(a, b);
    return {Round<T>(a.x + d.x * t), Round<T>(a.y + d.y * t)};
}

// The point at num / den of the way from a to b; a when den is 0.
template <class T>
constexpr z48PVec2<T> GetPointAtFraction(const z48PVec2<T>& a, const z48PVec2<T>& b, double num, double den) {
    if (den == 0) return a;
    const auto d = Between(a, b);
    return {Round<T>(a.x + d.x * num / den), Round<T>(a.y + d.y * num / den)};
}

enum class EBoxPos : int32_t { Outside, Inside, AtA, AtB };

// Where p lies in the box of the segment, whose edges belong to it.
template <class T>
constexpr EBoxPos LocatePointInSegmentBox(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    if (!z48PEnvelope<T>(a, b).Contains(z48PEnvelope<T>(p, p))) return EBoxPos::Outside;
    return p == a ? EBoxPos::AtA : p == b ? EBoxPos::AtB : EBoxPos::Inside;
}

// The foot of the perpendicular from p on the whole line; a when a == b.
template <class T>
constexpr z48PVec2<T> ProjectPointOnLine(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    const auto d = Between(a, b);
    return GetPointAtFraction(a, b, static_cast<double>(Between(a, p).Dot(d)),
                              static_cast<double>(d.GetSquaredLength()));
}

// How far along the segment its point nearest to p lies, from 0 to 1.
template <class T>
constexpr double GetProjectionParameter(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    const auto d = Between(a, b);
    const auto squaredLength = static_cast<double>(d.GetSquaredLength());
    return squaredLength != 0 ? std::clamp(static_cast<double>(Between(a, p).Dot(d)) / squaredLength, 0.0, 1.0) : 0;
}

// The flag tells whether the perpendicular from p meets the segment; it is left alone when a == b.
template <class T>
constexpr z48PVec2<T> GetNearestPointOnSegment(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p,
                                               bool* inside = nullptr) {
    const auto d = Between(a, b);
    const auto squaredLength = d.GetSquaredLength();
    if (squaredLength == 0) return a;
    const auto along = Between(a, p).Dot(d);
    if (inside) *inside = along >= 0 && along <= squaredLength;
    if (along <= 0) return a;
    if (along >= squaredLength) return b;
    return GetPointAtFraction(a, b, static_cast<double>(along), static_cast<double>(squaredLength));
}

// ---- From a point to a line

template <class T>
constexpr z48PProduct<T> GetSquaredDistanceToSegment(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    return GetSquaredDistance(p, GetNearestPointOnSegment(a, b, p));
}

template <class T>
T GetDistanceToSegment(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    return GetDistance(p, GetNearestPointOnSegment(a, b, p));
}

template <class T>
T GetDistanceToLine(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p) {
    return GetDistance(p, ProjectPointOnLine(a, b, p));
}

template <class T>
bool IsPointNearLine(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p, TNumber<T> tolerance) {
    return GetDistanceToLine(a, b, p) <= tolerance;
}

// Near to the segment and inside its box: points beside the ends are never near.
template <class T>
constexpr bool IsPointNearSegment(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& p,
                                  TNumber<T> tolerance) {
    return LocatePointInSegmentBox(a, b, p) != EBoxPos::Outside &&
           IsWithinDistance(p, ProjectPointOnLine(a, b, p), tolerance);
}

// Seen along the line, y growing upward.
enum class ELineSide : int32_t { On, Left, Right };

template <class T>
constexpr ELineSide GetPointSideOfLine(const z48PVec2<T>& vec1, const z48PVec2<T>& vec2, const z48PVec2<T>& p) {
    Z48_ASSERT(vec1 != vec2);
    const auto cross = static_cast<double>(Between(vec1, vec2).Cross(Between(vec1, p)));
    return IsZero<T>(cross) ? ELineSide::On : cross > 0 ? ELineSide::Left : ELineSide::Right;
}

// ---- Angles, in radians

// Of the way from a to b, counter-clockwise from the x axis.
template <class T>
double GetAngle(const z48PVec2<T>& a, const z48PVec2<T>& b) {
    const vec2d d(Between(a, b));
    return std::atan2(d.y, d.x);
}

// Of the angle at b, from a to c. Not a number when a or c equals b.
template <class T>
double GetAngleCos(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c) {
    const vec2d ba(Between(b, a)), bc(Between(b, c));
    return ba.Dot(bc) / std::sqrt(ba.GetSquaredLength() * bc.GetSquaredLength());
}
template <class T>
double GetAngleSin(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c) {
    const vec2d ba(Between(b, a)), bc(Between(b, c));
    return ba.Cross(bc) / std::sqrt(ba.GetSquaredLength() * bc.GetSquaredLength());
}

}  // namespace z48PGeometry2D
