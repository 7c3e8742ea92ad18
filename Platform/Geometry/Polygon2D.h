// Measures of polygons, and points against polygons, sets of points, circles and ellipses. See Geometry2D.h for what
// holds for every kind.
//
// A polygon is closed by the edge from its last point to the first one; it may repeat the first point at its end.
#pragma once

#include <span>
#include <type_traits>

#include "Platform/Geometry/Geometry2D.h"

namespace z48PGeometry2D {

// Points as an argument beside another one that tells their kind: any container of them will do.
template <class T>
using TPoints = std::type_identity_t<std::span<const z48PVec2<T>>>;
// The same for an array that is written to.
template <class T>
using TPointArray = std::type_identity_t<std::span<z48PVec2<T>>>;

// Even-odd rule. Of the border, the left and lower edges count as inside: polygons that share an edge share no point.
template <class T>
constexpr bool IsPointInPolygon(TPoints<T> points, const z48PVec2<T>& p) {
    if (points.empty()) return false;
    bool inside = false;
    const z48PVec2<T>* from = &points.back();
    for (const z48PVec2<T>& to : points) {
        const bool rises = to.y > p.y;
        if (rises != (from->y > p.y)) {
            // The edge passes the height of p: on its right when p lies to the left of the rising direction.
            const auto cross = Between(*from, to).Cross(Between(*from, p));
            if (rises ? cross > 0 : cross < 0) inside = !inside;
        }
        from = &to;
    }
    return inside;
}

// Positive for a counter-clockwise polygon, y growing upward; 0 for less than three points.
template <class Points>
constexpr double GetPolygonArea(const Points& polygon) {
    const std::span points(polygon);
    double doubled = 0;
    for (size_t i = 2; i < points.size(); ++i) {
        doubled += static_cast<double>(Between(points[0], points[i - 1]).Cross(Between(points[0], points[i])));
    }
    return doubled / 2;
}

template <class Points>
constexpr double GetPolygonAreaAbs(const Points& polygon) {
    return std::abs(GetPolygonArea(polygon));
}

template <class Points>
constexpr bool IsPolygonCounterClockwise(const Points& polygon) {
    return GetPolygonArea(polygon) >= 0;
}

// False, with the point left alone, for a polygon without area. Integers are cut toward zero.
template <class T>
constexpr bool GetPolygonCentroid(TPoints<T> points, z48PVec2<T>& centroid) {
    double area = 0;
    vec2d sum;
    for (size_t i = 2; i < points.size(); ++i) {
        const auto a = Between(points[0], points[i - 1]), b = Between(points[0], points[i]);
        const auto cross = static_cast<double>(a.Cross(b));
        area += cross;
        sum += vec2d(a + b) * cross;
    }
    if (area == 0) return false;
    centroid = z48PVec2<T>(vec2d(points[0]) + sum / (3 * area));
    return true;
}

// The mean of the points themselves; false for less than three. Integers are cut toward zero.
template <class T>
constexpr bool GetPolygonVertexMean(TPoints<T> points, z48PVec2<T>& mean) {
    if (points.size() < 3) return false;
    vec2d sum;
    for (const z48PVec2<T>& p : points) sum += vec2d(p);
    mean = z48PVec2<T>(sum / static_cast<double>(points.size()));
    return true;
}

// The first one of the nearest points; (0, 0), with the index left alone, when there are none.
template <class T>
constexpr z48PVec2<T> GetNearestPointInSet(TPoints<T> points, const z48PVec2<T>& p, size_t* index = nullptr) {
    if (points.empty()) return {};
    const auto nearest = std::min_element(points.begin(), points.end(), [&](const auto& a, const auto& b) {
        return GetSquaredDistance(a, p) < GetSquaredDistance(b, p);
    });
    if (index) *index = static_cast<size_t>(nearest - points.begin());
    return *nearest;
}

template <class T>
constexpr bool IsAnyPointWithin(TPoints<T> points, const z48PVec2<T>& p, TNumber<T> radius) {
    return std::any_of(points.begin(), points.end(),
                       [&](const auto& point) { return IsWithinDistance(point, p, radius); });
}

// ---- Circles and ellipses

template <class T>
bool IsPointInCircle(const z48PVec2<T>& center, TNumber<T> radius, const z48PVec2<T>& p) {
    return GetDistance(p, center) <= radius;
}

template <class T>
bool IsPointNearCircle(const z48PVec2<T>& center, TNumber<T> radius, const z48PVec2<T>& p, TNumber<T> tolerance) {
    return std::abs(GetDistance(p, center) - radius) <= tolerance;
}

// The point of the ellipse inside the box in the direction in which p lies from its centre.
template <class T>
z48PVec2<T> GetEllipsePointToward(const z48PEnvelope<T>& box, const z48PVec2<T>& p) {
    const z48PEnvelope<double> exact(box);
    const vec2d center = exact.GetCenter(), half = exact.GetSize() / 2, d = vec2d(p) - center;
    if (d.x == 0) return {p.x, d.y >= 0 ? box.maxY : box.minY};
    const double reach = std::hypot(d.x * half.y, d.y * half.x);
    const vec2d point = reach != 0 ? center + d * (half.x * half.y / reach) : center;
    return {Round<T>(point.x), Round<T>(point.y)};
}

template <class T>
bool IsPointNearEllipse(const z48PEnvelope<T>& box, const z48PVec2<T>& p, TNumber<T> tolerance) {
    return IsWithinDistance(p, GetEllipsePointToward(box, p), tolerance);
}

template <class T>
constexpr bool IsPointInEllipse(const z48PEnvelope<T>& box, const z48PVec2<T>& p) {
    // Seen in a frame in which the ellipse is a circle.
    const z48PEnvelope<double> exact(box);
    const vec2d half = exact.GetSize() / 2, d = vec2d(p) - exact.GetCenter();
    const double limit = half.x * half.y;
    return box.Contains(z48PEnvelope<T>(p, p)) && vec2d(d.x * half.y, d.y * half.x).GetSquaredLength() <= limit * limit;
}

// Whether the corners of the box do not all lie on the same side of the line.
template <class T>
constexpr bool IsBoxCutByLine(const z48PEnvelope<T>& box, const z48PVec2<T>& vec1, const z48PVec2<T>& vec2) {
    const ELineSide side = GetPointSideOfLine(vec1, vec2, box.GetCorner(0));
    for (int32_t i = 1; i < 4; ++i) {
        if (GetPointSideOfLine(vec1, vec2, box.GetCorner(i)) != side) return true;
    }
    return false;
}

}  // namespace z48PGeometry2D
