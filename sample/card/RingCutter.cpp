/*
 * Cuts rings with straight lines along the axes, in whole map units. CutIntoSquares slices a ring
 * into columns and each column into squares, and every slice is two calls of CutRing, one for each
 * border. CrossRing stands apart: it cuts nothing and only finds where a level line meets the
 * outline.
 */
#include "sample/card/RingCutter.h"

#include <algorithm>

#include "Platform/Geometry/Polygon2D.h"

namespace {

// Where an edge meets the line, the same whichever way it runs.
vec2i Cross(vec2i a, vec2i b, int32_t vec2i::*axis, int32_t limit) {
    // The division drops the fraction, so the direction would change the result: from (0, 0) to
    // (3, 10) the line y = 5 is met at x = 1, but backwards at x = 2. Neighbours that share the
    // edge would then no longer fit together.
    if (std::pair(b.x, b.y) < std::pair(a.x, a.y)) std::swap(a, b);
    const auto cross = [&](int32_t from, int32_t to) {
        return static_cast<int32_t>(from + int64_t{limit - a.*axis} * (to - from) / (b.*axis - a.*axis));
    };
    vec2i point(cross(a.x, b.x), cross(a.y, b.y));
    point.*axis = limit;
    return point;
}

std::vector<TRing> CutToBand(const TRing& ring, int32_t vec2i::*axis, int32_t from, int32_t to) {
    std::vector<TRing> parts;
    for (const TRing& upper : CutRing(ring, axis, from, true)) {
        for (TRing& part : CutRing(upper, axis, to, false)) parts.push_back(std::move(part));
    }
    return parts;
}

}  // namespace

std::vector<TRing> CutRing(const TRing& ring, int32_t vec2i::*axis, int32_t limit, bool upper) {
    const auto isKept = [&](const vec2i& p) { return (p.*axis >= limit) == upper; };
    const auto first = std::find_if_not(ring.begin(), ring.end(), isKept);
    if (first == ring.end()) return {ring};

    // The chains of points that are kept, each from the line to the line.
    std::vector<TRing> chains;
    // The ring is turned to begin and end at the same point that is not kept. So no chain is split
    // at the seam, and each one is opened before anything is added to it.
    TRing points(first, ring.end());
    points.insert(points.end(), ring.begin(), first + 1);
    for (size_t i = 1; i < points.size(); ++i) {
        const bool wasKept = isKept(points[i - 1]), keeps = isKept(points[i]);
        if (!wasKept && keeps) chains.emplace_back();
        if (wasKept != keeps) chains.back().push_back(Cross(points[i - 1], points[i], axis, limit));
        if (keeps) chains.back().push_back(points[i]);
    }

    // Along the line the area lies between the first and the second end, the third and the fourth, and so on. There the
    // chains are joined.
    const auto along = axis == &vec2i::x ? &vec2i::y : &vec2i::x;
    std::vector<std::pair<int32_t, size_t>> ends;  // twice the number of the chain, and one more for its last point
    for (size_t i = 0; i < chains.size(); ++i) {
        ends.emplace_back(chains[i].front().*along, 2 * i);
        ends.emplace_back(chains[i].back().*along, 2 * i + 1);
    }
    // Take a U whose arms meet the line at 0, 10, 20 and 30. Below the line, the outer chain from
    // 0 to 30 and the inner one from 20 to 10 are joined into one part. Above it, each arm's chain
    // is its own partner, which makes two parts.
    std::sort(ends.begin(), ends.end());
    std::vector<size_t> partner(ends.size());
    for (size_t i = 0; i < ends.size(); i += 2) {
        partner[ends[i].second] = ends[i + 1].second;
        partner[ends[i + 1].second] = ends[i].second;
    }

    std::vector<TRing> parts;
    for (size_t start = 0; start < chains.size(); ++start) {
        TRing part;
        for (size_t chain = start; !chains[chain].empty(); chain = partner[2 * chain + 1] / 2) {
            part.insert(part.end(), chains[chain].begin(), chains[chain].end());
            // An emptied chain counts as used: it ends the round when the part closes, and later
            // starts add nothing from it.
            chains[chain].clear();
        }
        part.erase(std::unique(part.begin(), part.end()), part.end());
        if (part.size() > 1 && part.front() == part.back()) part.pop_back();
        // Drops what has no area, such as a corner that only touches the line.
        if (z48PGeometry2D::GetPolygonArea(part) != 0) parts.push_back(std::move(part));
    }
    return parts;
}

std::vector<double> CrossRing(std::span<const vec2i> ring, double y) {
    std::vector<double> places;
    for (size_t i = 0; i < ring.size(); ++i) {
        const vec2i &a = ring[i], &b = ring[(i + 1) % ring.size()];
        // A point on the line counts as below it. So an outline passing through a corner is
        // counted once, level edges are left out, and the number of places is even.
        if ((a.y > y) != (b.y > y)) places.push_back(a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y));
    }
    std::sort(places.begin(), places.end());
    return places;
}

void CutIntoSquares(const TRing& ring, const vec2i& start, int32_t side, const TPartVisitor& visit) {
    recti box;
    box.SetFromPoints(ring);
    const vec2i first = start + (box.GetMin() - start) / side * side;
    for (int32_t x = first.x; x < box.maxX; x += side) {
        // Later cuts work on the column alone, not on the whole ring. A square gets one visit for
        // each part in it, and none if it is empty.
        for (const TRing& column : CutToBand(ring, &vec2i::x, x, x + side)) {
            for (int32_t y = first.y; y < box.maxY; y += side) {
                for (const TRing& part : CutToBand(column, &vec2i::y, y, y + side)) visit({x, y}, part);
            }
        }
    }
}
