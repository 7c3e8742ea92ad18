// Bezier curves, splines, circles and ellipses. See Geometry2D.h for what holds for every kind.
#pragma once

#include <array>
#include <limits>
#include <numbers>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Polygon2D.h"

namespace z48PGeometry2D {

// ---- Bezier curves. A cubic one has the points start, handle, handle, end.

template <class T>
using TCubic = std::array<z48PVec2<T>, 4>;

// The point at t of a curve with up to six control points, and the control points of its halves before and after t.
// Integers are cut at every step of the construction.
template <class T>
constexpr z48PVec2<T> EvaluateBezier(const z48PVec2<T>* controls, size_t degree, double t,
                                     z48PVec2<T>* before = nullptr, z48PVec2<T>* after = nullptr) {
    std::array<z48PVec2<T>, 6> points;
    if (degree >= points.size()) return {};
    std::copy_n(controls, degree + 1, points.begin());
    for (size_t last = degree;; --last) {
        if (before) before[degree - last] = points[0];
        if (after) after[last] = points[last];
        if (last == 0) return points[0];
        for (size_t i = 0; i < last; ++i)
            points[i] = z48PVec2<T>(vec2d(points[i]) * (1 - t) + vec2d(points[i + 1]) * t);
    }
}

template <class T>
constexpr z48PVec2<T> GetCubicBezierPoint(const TCubic<T>& curve, double t) {
    return EvaluateBezier(curve.data(), 3, t);
}

// Where a curve comes nearest to a point, and how near.
struct TCurvePlace {
    double t = 0;
    vec2d point;
    double squaredDistance = std::numeric_limits<double>::infinity();
    size_t curve = 0;  // which one of several
};
TCurvePlace FindNearestOnBezier(const TCubic<double>& curve, const vec2d& p);

// The same on the first one of the nearest curves.
template <class F>
TCurvePlace FindNearestOnCurves(size_t count, F getCurve, const vec2d& p) {
    TCurvePlace nearest;
    for (size_t i = 0; i < count; ++i) {
        const TCurvePlace place = FindNearestOnBezier(getCurve(i), p);
        if (place.squaredDistance >= nearest.squaredDistance) continue;
        nearest = place;
        nearest.curve = i;
    }
    return nearest;
}

template <class T>
z48PVec2<T> GetNearestPointOnBezier(const TCubic<T>& curve, const z48PVec2<T>& p) {
    const TCubic<double> exact = {vec2d(curve[0]), vec2d(curve[1]), vec2d(curve[2]), vec2d(curve[3])};
    const vec2d point = FindNearestOnBezier(exact, vec2d(p)).point;
    return {Round<T>(point.x), Round<T>(point.y)};
}

// ---- Paths of cubic curves: knot, handle, handle, knot, handle, handle, knot and so on

template <class T>
TCurvePlace FindNearestOnBezierPath(TPoints<T> path, const z48PVec2<T>& p) {
    const auto getCurve = [&](size_t i) {
        const z48PVec2<T>* knot = &path[3 * i];
        return TCubic<double>{vec2d(knot[0]), vec2d(knot[1]), vec2d(knot[2]), vec2d(knot[3])};
    };
    return FindNearestOnCurves(path.empty() ? 0 : (path.size() - 1) / 3, getCurve, vec2d(p));
}

// The index is that of the knot at which the nearest curve begins. (0, 0) for a path without a curve.
template <class T>
z48PVec2<T> GetNearestPointOnBezierPath(TPoints<T> path, const z48PVec2<T>& p, size_t* index = nullptr) {
    const TCurvePlace place = FindNearestOnBezierPath(path, p);
    if (index) *index = 3 * place.curve;
    return {Round<T>(place.point.x), Round<T>(place.point.y)};
}

template <class T>
bool IsPointNearBezierPath(TPoints<T> path, const z48PVec2<T>& p, double tolerance) {
    return FindNearestOnBezierPath(path, p).squaredDistance <= tolerance * tolerance;
}

// The handles of a knot that make the path smooth there: they lie along the line between its neighbours, at a share of
// 1 / divisor of the way to each of them, or of the mean of both ways.
template <class T>
void GetBezierHandles(const z48PVec2<T>& previous, const z48PVec2<T>& next, const z48PVec2<T>& knot,
                      z48PVec2<T>& handleBefore, z48PVec2<T>& handleAfter, bool symmetric, uint32_t divisor) {
    const vec2d along(Between(previous, next)), k(knot);
    const double length = along.GetLength() * divisor;
    if (length == 0) {
        handleBefore = handleAfter = knot;
        return;
    }
    double before = vec2d(Between(previous, knot)).GetLength() / length;
    double after = vec2d(Between(knot, next)).GetLength() / length;
    if (symmetric) before = after = (before + after) / 2;
    handleBefore = z48PVec2<T>(k - along * before);
    handleAfter = z48PVec2<T>(k + along * after);
}

// Gives new handles to every knot that has a curve on both sides and is followed by more than one.
template <class Points>
void SmoothBezierPath(Points& path) {
    for (size_t j = 3; j + 3 < std::size(path); j += 3)
        GetBezierHandles(path[j - 3], path[j + 3], path[j], path[j - 1], path[j + 1], false, 3);
}

// ---- Splines: smooth curves through all their knots

// From one knot to the next: a + b * t + c * t^2 + d * t^3.
struct TSplineSegment {
    vec2d a, b, c, d;
};

inline vec2d EvaluateSplineSegment(const TSplineSegment& segment, double t) {
    return segment.a + (segment.b + (segment.c + segment.d * t) * t) * t;
}

// The curve that does not bend at its two ends. False, with no segments, when memory runs out; less than two knots have
// no segments either.
bool BuildNaturalSpline(std::span<const vec2d> knots, z48std::vector<TSplineSegment>& segments);

// (0, 0) without segments.
vec2d GetNearestPointOnSpline(std::span<const TSplineSegment> spline, const vec2d& p, size_t* index = nullptr);
bool IsPointNearSpline(std::span<const TSplineSegment> spline, const vec2d& p, double tolerance);

// ---- Circles and ellipses

template <class T>
z48PVec2<T> GetCirclePoint(const z48PVec2<T>& center, T radius, double angle) {
    return {Round<T>(center.x + radius * std::cos(angle)), Round<T>(center.y + radius * std::sin(angle))};
}

// On the ellipse that the box encloses. The angle grows from the y axis toward the x axis.
template <class T>
z48PVec2<T> GetEllipsePoint(const z48PEnvelope<T>& box, double angle) {
    const vec2d min(box.GetMin()), max(box.GetMax()), center = (min + max) * 0.5;
    vec2d half = (max - min) * 0.5;
    half.Abs();
    return {Round<T>(center.x + half.x * std::sin(angle)), Round<T>(center.y + half.y * std::cos(angle))};
}

// Fills the array with a closed outline; its last point is the first one again.
template <class Points, class F>
void FillClosedOutline(Points& points, F getPoint) {
    const size_t count = std::size(points);
    if (count == 0) return;
    for (size_t i = 0; i + 1 < count; ++i)
        points[i] = getPoint(2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(count - 1));
    points[count - 1] = count > 1 ? points[0] : getPoint(0.0);
}

template <class T>
void GetCirclePoints(const z48PVec2<T>& center, T radius, TPointArray<T> points) {
    FillClosedOutline(points, [&](double angle) { return GetCirclePoint(center, radius, angle); });
}
template <class T>
void GetEllipsePoints(const z48PEnvelope<T>& box, TPointArray<T> points) {
    FillClosedOutline(points, [&](double angle) { return GetEllipsePoint(box, angle); });
}

// The same ellipse as a path of four curves, from the middle of the side at the first corner's x.
template <class T>
std::array<z48PVec2<T>, 13> GetEllipseBezier(const z48PVec2<T>& corner, const z48PVec2<T>& opposite) {
    // How far the handles of a quarter circle reach, in diameters.
    constexpr double kReach = 0.2761423749154;
    const T x0 = corner.x, y0 = corner.y, x1 = opposite.x, y1 = opposite.y;
    const T cx = (x0 + x1) / 2, cy = (y0 + y1) / 2;
    const double kx = (x1 - x0) * kReach, ky = (y1 - y0) * kReach;
    const T left = z48Convert<T>(cx - kx), right = z48Convert<T>(cx + kx);
    const T low = z48Convert<T>(cy - ky), high = z48Convert<T>(cy + ky);
    return {{{x0, cy},
             {x0, high},
             {left, y1},
             {cx, y1},
             {right, y1},
             {x1, high},
             {x1, cy},
             {x1, low},
             {right, y0},
             {cx, y0},
             {left, y0},
             {x0, low},
             {x0, cy}}};
}

}  // namespace z48PGeometry2D
