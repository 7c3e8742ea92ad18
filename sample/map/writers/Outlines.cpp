/*
 * Brings lines and areas onto the raster of a tile: they are thinned, then rounded to whole steps
 * from the tile's corner, and areas are split where they now cross or touch themselves. The
 * splitting works on steps, and its results are turned back into map units at the end. An area may
 * fall apart into several rings or vanish, so the result is a list.
 */
#include "sample/map/writers/Outlines.h"

#include <algorithm>
#include <optional>

#include "Platform/Geometry/Polygon2D.h"
#include "Platform/Geometry/Polyline2D.h"

namespace {

using Points = std::vector<vec2i>;

// Points on the edges of the tile stay: the neighbour has them too.
Points ThinInTile(const Points& line, const recti& tile, int32_t tolerance) {
    Points thinned = {line[0]}, stretch;
    for (const vec2i& point : line) {
        stretch.push_back(point);
        const bool isAtEdge =
            point.x == tile.minX || point.x == tile.maxX || point.y == tile.minY || point.y == tile.maxY;
        if (!isAtEdge && &point != &line.back()) continue;
        const Points left = Thin(stretch, tolerance);
        // A stretch begins with the point that ended the one before, so that point is left out
        // here. This relies on Thin keeping both ends.
        thinned.insert(thinned.end(), left.begin() + 1, left.end());
        stretch = {point};
    }
    return thinned;
}

// In steps from the corner.
Points ToSteps(const Points& line, const Raster& raster) {
    Points steps;
    for (const vec2i& point : line) {
        // Half a step is added to round to the nearest: with a step of 4, 5 units become 1 step
        // and 6 become 2. The point must not lie below the tile's minimum.
        const vec2i place = (point - raster.tile.GetMin() + vec2i(raster.step, raster.step) / 2) / raster.step;
        if (steps.empty() || place != steps.back()) steps.push_back(place);
    }
    return steps;
}

Points FromSteps(Points points, const Raster& raster) {
    for (vec2i& point : points) point = raster.tile.GetMin() + point * raster.step;
    return points;
}

// Takes out the corners that enclose nothing: on a straight line, or at the tip of a spike.
void DropFlatCorners(Points& ring) {
    // Ends once a full round of corners has passed in a row. Removing a corner changes what its
    // neighbours are measured against, so the count starts again.
    for (size_t at = 0, sound = 0; ring.size() > 2 && sound < ring.size(); at %= ring.size()) {
        const vec2i &before = ring[(at + ring.size() - 1) % ring.size()], &behind = ring[(at + 1) % ring.size()];
        if ((ring[at] - before).Cross(behind - before) != 0) {
            ++at, ++sound;
            continue;
        }
        ring.erase(ring.begin() + static_cast<std::ptrdiff_t>(at));
        sound = 0;
    }
}

// The point of the raster at which two sides cross or touch. Of sides that lie along each other, a neighbour tells.
std::optional<vec2i> FindMeeting(const vec2i& a, const vec2i& b, const vec2i& c, const vec2i& d) {
    const int64_t whole = (b - a).Cross(d - c), sign = whole < 0 ? -1 : 1;
    // With the sign taken out, both values must lie between 0 and the positive whole for the sides
    // to meet, which needs no division.
    const int64_t along = (c - a).Cross(d - c) * sign, across = (c - a).Cross(b - a) * sign;
    if (whole == 0 || std::min(along, across) < 0 || std::max(along, across) > whole * sign) return std::nullopt;
    const vec2d way = vec2d(b - a) * (static_cast<double>(along) / static_cast<double>(whole * sign));
    return a + vec2i(z48Round<int32_t>(way.x), z48Round<int32_t>(way.y));
}

// Parts an outline into two shorter ones wherever it meets itself. Those that run the wrong way round are twists.
void AddSimpleRings(Points ring, bool isAnticlockwise, std::vector<Points>& rings) {
    DropFlatCorners(ring);
    const size_t count = ring.size();
    if (count < 3) return;
    for (size_t i = 0; i < count; ++i) {
        // Adjoining sides share a corner and are skipped, the last and the first included. Both
        // parts thus have fewer corners than the ring, and the recursion ends.
        for (size_t j = i + 2; j < count - (i == 0); ++j) {
            const std::optional<vec2i> meeting = FindMeeting(ring[i], ring[i + 1], ring[j], ring[(j + 1) % count]);
            if (!meeting) continue;
            const auto first = ring.begin() + static_cast<std::ptrdiff_t>(i + 1);
            const auto last = ring.begin() + static_cast<std::ptrdiff_t>(j + 1);
            // The ring (0,0), (4,4), (4,0), (0,4) meets itself at (2,2). The loop becomes (4,4),
            // (4,0), (2,2) and the rest (0,0), (2,2), (0,4); they turn opposite ways, so one is
            // kept.
            Points loop(first, last);
            loop.push_back(*meeting);
            *first = *meeting;
            ring.erase(first + 1, last);
            AddSimpleRings(std::move(loop), isAnticlockwise, rings);
            return AddSimpleRings(std::move(ring), isAnticlockwise, rings);
        }
    }
    if (z48PGeometry2D::IsPolygonCounterClockwise(ring) == isAnticlockwise) rings.push_back(std::move(ring));
}

}  // namespace

Points Thin(const Points& line, int32_t tolerance) {
    z48std::vector<uint32_t> kept;
    if (tolerance == 0 || line.size() < 3 || !z48PGeometry2D::SimplifyPolyline(line, tolerance, kept)) return line;
    Points thinned;
    for (const uint32_t i : kept) thinned.push_back(line[i]);
    return thinned;
}

std::vector<Points> FitLine(const Points& line, const Raster& raster, int32_t tolerance) {
    const Points steps = ToSteps(Thin(line, tolerance), raster);
    if (steps.size() < 2) return {};
    return {FromSteps(steps, raster)};
}

std::vector<Points> FitRing(const Points& ring, const Raster& raster, int32_t tolerance) {
    Points closed = ring;
    // Closing the ring lets its last side be thinned too. DropFlatCorners later takes the repeated
    // point out.
    closed.push_back(ring[0]);
    std::vector<Points> rings;
    AddSimpleRings(ToSteps(ThinInTile(closed, raster.tile, tolerance), raster),
                   z48PGeometry2D::IsPolygonCounterClockwise(ring), rings);
    for (Points& part : rings) part = FromSteps(std::move(part), raster);
    return rings;
}
