// Where lines and segments of the plane meet each other and boxes. See Geometry2D.h for what holds for every kind.
#pragma once

#include "Platform/Geometry/Geometry2D.h"

namespace z48PGeometry2D {

// What GetSegmentIntersection answers: none of them when the lines meet outside both segments.
enum EIntersection : uint32_t {
    intersectFirst = 2,     // the first segment holds the point
    intersectSecond = 4,    // the second one does
    intersectParallel = 8,  // the lines have no single point in common
};

constexpr uint32_t GetIntersectionFlags(bool first, bool second) {
    return uint32_t{first} * intersectFirst + uint32_t{second} * intersectSecond;
}

// The lines through a and b and through c and d, and how far along each they meet.
struct TLineMeeting {
    bool parallel;
    double first = 0, second = 0;

    template <class T>
    constexpr TLineMeeting(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c, const z48PVec2<T>& d) {
        const auto ab = Between(a, b), cd = Between(c, d), ca = Between(c, a);
        const auto denominator = static_cast<double>(ab.Cross(cd));
        parallel = IsZero<T>(denominator);
        if (parallel) return;
        first = static_cast<double>(cd.Cross(ca)) / denominator;
        second = static_cast<double>(ab.Cross(ca)) / denominator;
    }
};

// False, with the point left alone, when the lines are parallel.
template <class T>
constexpr bool GetLineIntersection(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c,
                                   const z48PVec2<T>& d, z48PVec2<T>& point) {
    const TLineMeeting meeting(a, b, c, d);
    if (!meeting.parallel) point = GetPointAtRatio(a, b, meeting.first);
    return !meeting.parallel;
}

template <class T>
constexpr uint32_t GetSegmentIntersection(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c,
                                          const z48PVec2<T>& d) {
    const TLineMeeting meeting(a, b, c, d);
    if (meeting.parallel) return intersectParallel;
    return GetIntersectionFlags(IsOnSegment<T>(meeting.first), IsOnSegment<T>(meeting.second));
}

// With the point, integer segments hold what their boxes hold: the rounded point may lie just beyond their ends.
template <class T>
constexpr uint32_t GetSegmentIntersection(const z48PVec2<T>& a, const z48PVec2<T>& b, const z48PVec2<T>& c,
                                          const z48PVec2<T>& d, z48PVec2<T>& point) {
    if (!GetLineIntersection(a, b, c, d, point)) return intersectParallel;
    if constexpr (std::integral<T>) {
        const auto holds = [&](const z48PVec2<T>& from, const z48PVec2<T>& to) {
            return LocatePointInSegmentBox(from, to, point) != EBoxPos::Outside;
        };
        return GetIntersectionFlags(holds(a, b), holds(c, d));
    } else {
        return GetSegmentIntersection(a, b, c, d);
    }
}

// ---- With lines along an axis

// The point at which the segment meets the line at the given y. False without such a point, and, when a range is to be
// checked, for one outside of x1 to x2; that one is written all the same.
template <class T>
constexpr bool IntersectHorizontalLine(const z48PVec2<T>& a, const z48PVec2<T>& b, TNumber<T> y, TNumber<T> x1,
                                       TNumber<T> x2, z48PVec2<T>& point, bool check) {
    const auto [low, high] = std::minmax(a.y, b.y);
    const double rise = Between(a, b).y;
    if (y < low || y > high || IsZero<T>(rise)) return false;
    point = {GetPointAtFraction(a, b, static_cast<double>(y) - a.y, rise).x, y};
    return !check || (std::min(x1, x2) <= point.x && point.x <= std::max(x1, x2));
}

// The same for the line at the given x and the range of y1 to y2.
template <class T>
constexpr bool IntersectVerticalLine(const z48PVec2<T>& a, const z48PVec2<T>& b, TNumber<T> x, TNumber<T> y1,
                                     TNumber<T> y2, z48PVec2<T>& point, bool check) {
    const auto turned = [](const z48PVec2<T>& p) { return z48PVec2<T>(p.y, p.x); };
    z48PVec2<T> turnedPoint = turned(point);
    const bool met = IntersectHorizontalLine(turned(a), turned(b), x, y1, y2, turnedPoint, check);
    point = turned(turnedPoint);
    return met;
}

// ---- With boxes

// Finds the points, two at most, at which the segment crosses the border, ordered from a to b, and answers their
// number. An end counts as inside when it is off the border.
template <class T>
constexpr int32_t GetSegmentRectIntersections(const z48PEnvelope<T>& rect, const z48PVec2<T>& a, const z48PVec2<T>& b,
                                              z48PVec2<T> (&points)[2], bool& insideA, bool& insideB) {
    const auto isInside = [&](const z48PVec2<T>& p) { return p > rect.GetMin() && p < rect.GetMax(); };
    insideA = isInside(a);
    insideB = isInside(b);
    const z48PEnvelope<T> box(a, b);
    if ((insideA && insideB) || !box.Intersects(rect)) return 0;

    int32_t count = 0;
    const auto tryEdge = [&](bool reached, auto intersect, T line, T from, T to) {
        z48PVec2<T> point;
        if (count == 2 || !reached || !intersect(a, b, line, from, to, point, true)) return;
        const bool known =
            count == 1 && static_cast<double>(GetSquaredDistance(points[0], point)) <= kTolerance<T> * kTolerance<T>;
        if (!known) points[count++] = point;
    };
    tryEdge(box.minX <= rect.minX, IntersectVerticalLine<T>, rect.minX, rect.minY, rect.maxY);
    tryEdge(box.minY <= rect.minY, IntersectHorizontalLine<T>, rect.minY, rect.minX, rect.maxX);
    tryEdge(box.maxX >= rect.maxX, IntersectVerticalLine<T>, rect.maxX, rect.minY, rect.maxY);
    tryEdge(box.maxY >= rect.maxY, IntersectHorizontalLine<T>, rect.maxY, rect.minX, rect.maxX);
    if (count == 2 && Between(points[0], points[1]).Dot(Between(a, b)) < 0) std::swap(points[0], points[1]);
    return count;
}

// False when both ends lie inside, and for a segment that runs along an edge.
template <class T>
constexpr bool SegmentCrossesRectEdge(const z48PEnvelope<T>& rect, const z48PVec2<T>& a, const z48PVec2<T>& b) {
    if (!rect.Intersects(z48PEnvelope<T>(a, b)) || (rect.Contains(a) && rect.Contains(b))) return false;
    for (int32_t i = 0; i < 4; ++i) {
        const vec2d from(rect.GetCorner(i)), to(rect.GetCorner((i + 1) % 4));
        if (GetSegmentIntersection(vec2d(a), vec2d(b), from, to) == GetIntersectionFlags(true, true)) return true;
    }
    return false;
}

}  // namespace z48PGeometry2D
