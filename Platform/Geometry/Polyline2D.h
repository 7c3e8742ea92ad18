// Polylines: fewer points for the same course, and how near a point is to them. See Geometry2D.h for what holds for
// every kind.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Polygon2D.h"

namespace z48PGeometry2D {

// Tells many points their distance from one segment, exactly, where GetSquaredDistanceToSegment rounds.
template <class T>
class TChord {
public:
    constexpr TChord(const z48PVec2<T>& a, const z48PVec2<T>& b)
        : m_a(a), m_way(Between(a, b)), m_squaredLength(m_way.GetSquaredLength()) {}

    constexpr double GetSquaredDistance(const z48PVec2<T>& p) const {
        const auto fromA = Between(m_a, p);
        const TWide<T> along = fromA.Dot(m_way);
        if (along <= 0) return static_cast<double>(fromA.GetSquaredLength());
        if (along >= m_squaredLength) return static_cast<double>((fromA - m_way).GetSquaredLength());
        const auto cross = static_cast<double>(m_way.Cross(fromA));
        return cross * cross / static_cast<double>(m_squaredLength);
    }

private:
    z48PVec2<T> m_a;
    z48PVec2<TWide<T>> m_way;
    TWide<T> m_squaredLength;
};

// Adds the indices of the points that matter to those that are kept in any case, and sorts them. False when all points
// are kept.
//
// A first pass drops every point that lies within the tolerance of the last one before it that was not dropped, corners
// included. Of the rest, a stretch keeps the point farthest from its chord when that is beyond the tolerance, and is
// cut in two there.
template <class Points>
bool SimplifyPolyline(const Points& polyline, double tolerance, z48std::vector<uint32_t>& kept) {
    const std::span points(polyline);
    if (points.empty()) return false;
    const double limit = tolerance * tolerance;
    const auto last = static_cast<uint32_t>(points.size() - 1);
    kept.insert(kept.end(), {0, last});

    z48std::vector<uint32_t> candidates = {0};
    candidates.reserve(points.size());
    for (uint32_t i = 1; i <= last; ++i) {
        const auto distance = static_cast<double>(GetSquaredDistance(points[candidates.back()], points[i]));
        if (distance > limit) candidates.push_back(i);
    }
    if (candidates.back() != last) candidates.push_back(last);

    z48std::vector<std::pair<size_t, size_t>> stretches = {{0, candidates.size() - 1}};
    while (!stretches.empty()) {
        const auto [from, to] = stretches.back();
        stretches.pop_back();
        const TChord chord(points[candidates[from]], points[candidates[to]]);
        double farthestDistance = limit;
        size_t farthest = from;
        for (size_t i = from + 1; i < to; ++i) {
            const double distance = chord.GetSquaredDistance(points[candidates[i]]);
            if (distance <= farthestDistance) continue;
            farthestDistance = distance;
            farthest = i;
        }
        if (farthest == from) continue;
        kept.push_back(candidates[farthest]);
        stretches.push_back({from, farthest});
        stretches.push_back({farthest, to});
    }

    std::sort(kept.begin(), kept.end());
    kept.erase(std::unique(kept.begin(), kept.end()), kept.end());
    return kept.size() != points.size();
}

// Takes out each middle one of three points that lies within the tolerance of the line through the other two. Answers
// the number of points that remain, at the start of the array.
template <class Points, class T>
size_t RemoveNearCollinearPoints(Points&& polyline, T tolerance) {
    const std::span points(polyline);
    if (points.size() < 3) return points.size();
    size_t count = 1;
    for (size_t i = 1; i + 1 < points.size(); ++i) {
        if (!IsPointNearLine(points[count - 1], points[i + 1], points[i], tolerance)) points[count++] = points[i];
    }
    points[count++] = points.back();
    return count;
}

// The segment is told by the index of its first point; of several that are equally near it is the first one.
template <class T>
constexpr z48PVec2<T> GetNearestPointOnPolyline(TPoints<T> points, const z48PVec2<T>& p, size_t* segment = nullptr,
                                                bool closed = false) {
    if (points.empty()) return {};
    const auto end = [&](size_t i) { return points[i + 1 < points.size() ? i + 1 : 0]; };
    const size_t count = closed ? points.size() : points.size() - 1;
    size_t nearest = 0;
    double nearestDistance = std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < count; ++i) {
        const double distance = TChord(points[i], end(i)).GetSquaredDistance(p);
        if (distance >= nearestDistance) continue;
        nearestDistance = distance;
        nearest = i;
    }
    if (segment) *segment = nearest;
    return GetNearestPointOnSegment(points[nearest], end(nearest), p);
}

template <class T>
constexpr bool IsPointNearPolyline(TPoints<T> points, const z48PVec2<T>& p, TNumber<T> tolerance) {
    for (size_t i = 1; i < points.size(); ++i) {
        const z48PVec2<T>&a = points[i - 1], &b = points[i];
        if (!z48PEnvelope<T>(a, b).Contains(p, tolerance)) continue;
        if (IsWithinDistance(p, GetNearestPointOnSegment(a, b, p), tolerance)) return true;
    }
    return false;
}

}  // namespace z48PGeometry2D
