// Points, segments and simple bodies in space, for vec3, vec3i and vec3d alike. The integer kind cuts every result and
// every position along a line toward zero, so that its projections land on an end of the segment.
#pragma once

#include <array>
#include <numbers>
#include <optional>
#include <span>

#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Geometry/Plane.h"

namespace z48PGeometry3D {

using z48PGeometry2D::EBoxPos;

// Points as an argument beside another one that tells their kind: any container of them will do.
template <class T>
using TPoints = std::type_identity_t<std::span<const z48PVector3<T>>>;

// What counts as zero.
template <class T>
constexpr T kEpsilon = static_cast<T>(std::integral<T>         ? 1
                                      : std::same_as<T, float> ? 1e-5
                                                               : 1e-9);

template <class T>
constexpr z48PProduct<T> GetSquaredDistance(const z48PVector3<T>& a, const z48PVector3<T>& b) {
    return a.SquaredDistance(b);
}

template <class T>
T GetDistance(const z48PVector3<T>& a, const z48PVector3<T>& b) {
    return a.Distance(b);
}

template <class T>
constexpr T GetManhattanDistance(const z48PVector3<T>& a, const z48PVector3<T>& b) {
    z48PVector3<T> difference = b - a;
    difference.Abs();
    return difference.x + difference.y + difference.z;
}

template <class T>
constexpr bool IsWithinDistance(const z48PVector3<T>& a, const z48PVector3<T>& b, std::type_identity_t<T> radius) {
    return z48PProduct<T>{radius} * radius >= a.SquaredDistance(b);
}

template <class T>
constexpr z48PVector3<T> GetPointAtRatio(const z48PVector3<T>& a, const z48PVector3<T>& b, double t) {
    return a + z48PVector3<T>::Each([t](T length) { return z48Convert<T>(length * t); }, b - a);
}

template <class T>
constexpr z48PVector3<T> GetPointAtFraction(const z48PVector3<T>& a, const z48PVector3<T>& b,
                                            std::type_identity_t<T> numerator, std::type_identity_t<T> denominator) {
    const z48PProduct<T> part = numerator, whole = denominator;
    return a + z48PVector3<T>::Each([=](T length) { return static_cast<T>(z48Divide(length * part, whole)); }, b - a);
}

// Where p lies in the box of the segment, whose sides belong to it.
template <class T>
constexpr EBoxPos LocatePointInSegmentBox(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p) {
    const auto holds = [](T first, T second, T value) {
        return std::min(first, second) <= value && value <= std::max(first, second);
    };
    if (!z48PVector3<T>::All(holds, a, b, p)) return EBoxPos::Outside;
    return p == a ? EBoxPos::AtA : p == b ? EBoxPos::AtB : EBoxPos::Inside;
}

template <class T>
constexpr bool AreCollinear(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& c,
                            std::type_identity_t<T> tolerance) {
    z48PVector3<T> upright = (b - a).Cross(c - a);
    upright.Abs();
    return z48PVector3<T>::All([tolerance](T part) { return part <= tolerance; }, upright);
}

// Of the polygon's shadow on a plane of the axes.
enum class EShadow { OnXY, OnXZ };

template <class Points>
constexpr bool IsPolygonConvex(const Points& points, EShadow shadow) {
    const std::span polygon(points);
    using T = decltype(polygon[0].x);
    const size_t count = polygon.size();
    if (count <= 3) return true;
    const auto second = [shadow](const z48PVector3<T>& v) { return shadow == EShadow::OnXY ? v.y : v.z; };
    bool left = false, right = false;
    for (size_t i = 0; i < count; ++i) {
        const z48PVector3<T> in = polygon[(i + 1) % count] - polygon[i];
        const z48PVector3<T> out = polygon[(i + 2) % count] - polygon[(i + 1) % count];
        const z48PProduct<T> inX = in.x, inY = second(in);
        const z48PProduct<T> turn = inX * second(out) - inY * out.x;
        left = left || turn > kEpsilon<T>;
        right = right || turn < -kEpsilon<T>;
    }
    return !(left && right);
}

// From a point to a box; the nearest point of the box is written when it is asked for.
template <class T>
constexpr z48PProduct<T> GetSquaredDistanceToBox(const z48PVector3<T>& p, const z48PVector3<T>& min,
                                                 const z48PVector3<T>& max, z48PVector3<T>* nearest = nullptr) {
    const auto clamp = [](T value, T low, T high) { return std::max(low, std::min(value, high)); };
    const z48PVector3<T> onBox = z48PVector3<T>::Each(clamp, p, min, max);
    if (nearest) *nearest = onBox;
    return p.SquaredDistance(onBox);
}

template <class T>
T GetDistanceToBox(const z48PVector3<T>& p, const z48PVector3<T>& min, const z48PVector3<T>& max,
                   z48PVector3<T>* nearest = nullptr) {
    return z48Convert<T>(std::sqrt(static_cast<double>(GetSquaredDistanceToBox(p, min, max, nearest))));
}

template <class T>
constexpr z48PVector3<T> GetCubicBezierPoint(const std::array<z48PVector3<T>, 4>& p, double t) {
    const double s = 1 - t;
    const auto mix = [=](T a, T b, T c, T d) {
        return z48Convert<T>(s * s * s * a + 3 * t * s * s * b + 3 * t * t * s * c + t * t * t * d);
    };
    return z48PVector3<T>::Each(mix, p[0], p[1], p[2], p[3]);
}

// Of a curve with one to six control points; any other number gives zero.
template <class Points>
constexpr auto GetBezierPoint(const Points& curve, double t) {
    const std::span controls(curve);
    using T = decltype(controls[0].x);
    std::array<z48PVector3<T>, 6> points;
    if (controls.empty() || !Z48_ASSERT_AS(controls.size() <= points.size(), "nPoints <= 6")) return z48PVector3<T>();
    std::copy(controls.begin(), controls.end(), points.begin());
    const auto mix = [t](T a, T b) { return z48Convert<T>((1 - t) * a + t * b); };
    for (size_t level = controls.size() - 1; level > 0; --level)
        for (size_t i = 0; i < level; ++i) points[i] = z48PVector3<T>::Each(mix, points[i], points[i + 1]);
    return points[0];
}

// Spheres that touch intersect.
template <class T>
constexpr bool SpheresIntersect(const z48PVector3<T>& centerA, std::type_identity_t<T> radiusA,
                                const z48PVector3<T>& centerB, std::type_identity_t<T> radiusB) {
    const z48PProduct<T> reach = z48PProduct<T>{radiusA} + radiusB;
    return reach * reach >= centerA.SquaredDistance(centerB);
}

// For a point in the polygon's plane: from inside, the sides together fill the whole view. The corners belong to it.
template <class T>
bool IsPointInPolygon(TPoints<T> polygon, const z48PVector3<T>& p) {
    double sum = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const z48PVector3<T> a = polygon[i] - p, b = polygon[(i + 1) % polygon.size()] - p;
        const double lengths =
            std::sqrt(static_cast<double>(a.SquaredLength())) * std::sqrt(static_cast<double>(b.SquaredLength()));
        if (lengths <= kEpsilon<T>) return true;
        sum += std::acos(std::clamp(static_cast<double>(a.Dot(b)) / lengths, -1.0, 1.0));
    }
    return std::abs(sum - 2 * std::numbers::pi) < 0.01;
}

// Where a ray enters a box. From inside the box the answer is true and the point zero.
template <class T>
constexpr bool IntersectRayBox(const z48PVector3<T>& origin, const z48PVector3<T>& direction, const z48PVector3<T>& min,
                               const z48PVector3<T>& max, z48PVector3<T>& point) {
    point = {};
    if (min < origin && origin < max) return true;

    const std::array<T, 3> o = origin.ToArray(), d = direction.ToArray(), low = min.ToArray(), high = max.ToArray();
    std::optional<T> nearest;
    for (size_t i = 0; i < 3; ++i) {
        // Only the side that faces the origin can be the entrance.
        T side;
        if (o[i] < low[i] && d[i] > T(0)) {
            side = low[i];
        } else if (o[i] > high[i] && d[i] < T(0)) {
            side = high[i];
        } else {
            continue;
        }
        const T t = z48Divide(side - o[i], d[i]);
        if (t <= T(0) || (nearest && t >= *nearest)) continue;
        const z48PVector3<T> hit = origin + direction * t;
        const std::array<T, 3> h = hit.ToArray();
        const auto isWithin = [&](size_t axis) { return low[axis] <= h[axis] && h[axis] <= high[axis]; };
        if (!isWithin((i + 1) % 3) || !isWithin((i + 2) % 3)) continue;
        nearest = t;
        point = hit;
    }
    return nearest.has_value();
}

// How many points a ray and a sphere have in common. The nearer one is written first.
template <class T>
int32_t IntersectRaySphere(const z48PVector3<T>& origin, const z48PVector3<T>& direction, const z48PVector3<T>& center,
                           std::type_identity_t<T> radius, std::array<z48PVector3<T>, 2>& points) {
    const z48PVector3<T> offset = origin - center;
    const auto a = static_cast<double>(direction.SquaredLength()), b = static_cast<double>(offset.Dot(direction));
    const double c = static_cast<double>(offset.SquaredLength()) - static_cast<double>(radius) * radius;
    const double discriminant = b * b - a * c;
    if (a == 0 || !(discriminant >= 0)) return 0;

    const auto at = [&](double t) {
        return z48PVector3<T>::Each([t](T from, T along) { return z48Convert<T>(from + along * t); }, origin,
                                    direction);
    };
    const double root = std::sqrt(discriminant), first = (-b - root) / a, second = (-b + root) / a;
    int32_t count = 0;
    if (first >= 0) points[count++] = at(first);
    if (second >= 0 && root > 0) points[count++] = at(second);
    return count;
}

// The foot of the perpendicular on the line through a and b; a when both are the same.
template <class T>
constexpr z48PVector3<T> ProjectPointOnLine(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p) {
    const z48PVector3<T> line = b - a;
    if (line == z48PVector3<T>()) return a;
    return a + line * static_cast<T>(z48Divide((p - a).Dot(line), line.SquaredLength()));
}

template <class T>
constexpr z48PVector3<T> GetNearestPointOnSegment(const z48PVector3<T>& a, const z48PVector3<T>& b,
                                                  const z48PVector3<T>& p) {
    const z48PVector3<T> line = b - a;
    const z48PProduct<T> along = (p - a).Dot(line), whole = line.SquaredLength();
    if (along <= 0) return a;
    if (along >= whole) return b;
    return a + line * static_cast<T>(z48Divide(along, whole));
}

template <class T>
T GetDistanceToLine(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p) {
    return p.Distance(ProjectPointOnLine(a, b, p));
}

template <class T>
T GetDistanceToSegment(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p) {
    return p.Distance(GetNearestPointOnSegment(a, b, p));
}

template <class T>
bool IsPointNearLine(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p,
                     std::type_identity_t<T> tolerance) {
    return GetDistanceToLine(a, b, p) <= tolerance;
}

// Near to the line, and inside the box that the segment spans.
template <class T>
bool IsPointNearSegment(const z48PVector3<T>& a, const z48PVector3<T>& b, const z48PVector3<T>& p,
                        std::type_identity_t<T> tolerance) {
    return LocatePointInSegmentBox(a, b, p) != EBoxPos::Outside && IsPointNearLine(a, b, p, tolerance);
}

enum class EPlaneSide : int32_t { On, Front, Behind };

template <class T>
constexpr EPlaneSide GetPlaneSide(const z48PPlane<T>& plane, const z48PVector3<T>& p) {
    const z48PProduct<T> distance = plane.GetDistance(p);
    return distance > 0 ? EPlaneSide::Front : distance < 0 ? EPlaneSide::Behind : EPlaneSide::On;
}

// Where the line through a and b meets the plane. False, and nothing written, when the line runs beside it.
template <class T>
constexpr bool PlaneIntersectLine(const z48PPlane<T>& plane, const z48PVector3<T>& a, const z48PVector3<T>& b,
                                  z48PVector3<T>& point) {
    const z48PVector3<T> line = b - a;
    const z48PProduct<T> approach = plane.normal.Dot(line);
    if (!(approach >= kEpsilon<T> || approach <= -kEpsilon<T>)) return false;
    point = a + line * static_cast<T>(z48Divide(-plane.GetDistance(a), approach));
    return true;
}

// The same, but true only when the segment itself meets the plane.
template <class T>
constexpr bool IntersectSegmentPlane(const z48PPlane<T>& plane, const z48PVector3<T>& a, const z48PVector3<T>& b,
                                     z48PVector3<T>& point) {
    return PlaneIntersectLine(plane, a, b, point) && GetPlaneSide(plane, a) != GetPlaneSide(plane, b);
}

// Takes out the points that lie within the tolerance of the line between their neighbours. The ends stay. Answers how
// many points are left.
template <class T>
size_t RemoveNearCollinearPoints(std::span<z48PVector3<T>> points, std::type_identity_t<T> tolerance) {
    if (points.size() <= 2) return points.size();
    size_t last = 0;
    for (size_t i = 1; i + 1 < points.size(); ++i) {
        if (GetDistanceToSegment(points[last], points[i + 1], points[i]) > tolerance) points[++last] = points[i];
    }
    points[++last] = points.back();
    return last + 1;
}

}  // namespace z48PGeometry3D
