/*
 * Cuts the areas and lines of a region into the tiles of the upper levels and writes the parts as
 * compact records. WriteAreas takes one level at a time; lines go through CutLine, rings through
 * CutIntoSquares, and both hand their parts to the same callback. WriteArea puts a part on the
 * raster of its level, which is twice as coarse with each level up, and turns it into bytes. Names
 * go into the tile while a record is made, but the records wait by tile and type until the level
 * is done.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "Engine/Graphics/Tessellation.h"
#include "Engine/MapRes/AraTileData.h"
#include "Platform/Geometry/Polygon2D.h"
#include "sample/card/RingCutter.h"
#include "sample/map/SampleMap.h"

namespace {

using Polyline = std::vector<vec2i>;

// Hands out the parts of a line that lie in one tile each.
void CutLine(const SampleMap& map, const Polyline& line, uint32_t level,
             const std::function<void(TTileId, const Polyline&)>& visit) {
    const vec2i corner = map.region.area.GetMin();
    const int32_t size = SampleRegion::kTileSize << (SampleMap::kFinestLevel - level);
    Polyline part = {line[0]};
    TTileId tile;
    for (size_t i = 1; i < line.size(); ++i) {
        const vec2i from = line[i - 1], way = line[i] - from;
        std::set<double> cuts = {1.0};
        for (int32_t vec2i::*axis : {&vec2i::x, &vec2i::y}) {
            const int32_t a = from.*axis - corner.*axis, b = line[i].*axis - corner.*axis;
            // Edges strictly between the two ends count. With a size of 256, a way from 100 to 600
            // crosses edges 1 and 2, which gives the cuts 156 / 500 = 0.312 and 412 / 500 = 0.824.
            for (int32_t edge = std::min(a, b) / size + 1; edge * size < std::max(a, b); ++edge) {
                cuts.insert(static_cast<double>(edge * size - a) / way.*axis);
            }
        }
        for (const double cut : cuts) {
            const vec2i next = from + vec2i(static_cast<int32_t>(std::lround(way.x * cut)),
                                            static_cast<int32_t>(std::lround(way.y * cut)));
            // The middle of the piece decides, since its ends may lie on an edge that two tiles
            // share.
            const TTileId at = map.GetTileAt((part.back() + next) / 2, level);
            // The next part starts with the last point of this one, so the line has no gap at the
            // edge. At the start the part has a single point, which keeps the unset tile from
            // being visited.
            if (at != tile && part.size() > 1) {
                visit(tile, part);
                part = {part.back()};
            }
            tile = at;
            part.push_back(next);
        }
    }
    visit(tile, part);
}

// Puts the points on a raster that begins at the corner, as neighbouring tiles do, so that their parts fit together.
Polyline Coarsen(const Polyline& points, const vec2i& corner, int32_t step, bool closed) {
    Polyline coarse;
    for (const vec2i& point : points) {
        // Half a step is added to round to the nearest place: with a step of 4, an offset of 5
        // gives 7 / 4 = 1, an offset of 6 gives 8 / 4 = 2.
        const vec2i steps = (point - corner + vec2i(step, step) / 2) / step;
        const vec2i place = corner + steps * step;
        if (coarse.empty() || place != coarse.back()) coarse.push_back(place);
    }
    if (closed && coarse.size() > 1 && coarse.front() == coarse.back()) coarse.pop_back();
    return coarse;
}

int64_t GetTurn(const vec2i& a, const vec2i& b, const vec2i& c) {
    return (b - a).Cross(c - a);
}

// Points on one straight line turn by 0 and count for neither side. A ring that does not turn at
// all gives false.
bool IsConvex(const Polyline& ring) {
    bool turnsLeft = false, turnsRight = false;
    for (size_t i = 0; i < ring.size(); ++i) {
        const int64_t turn = GetTurn(ring[i], ring[(i + 1) % ring.size()], ring[(i + 2) % ring.size()]);
        turnsLeft |= turn > 0;
        turnsRight |= turn < 0;
    }
    return turnsLeft != turnsRight;
}

// What of an area lies in a tile, as its record. Empty when it is too small for that level.
std::string WriteArea(SampleMap& map, TTileId id, const SampleArea& area, const Polyline& part) {
    const recti rect = map.GetTileRect(id);
    const int32_t step = 1 << (SampleMap::kFinestLevel - id.GetLevel());
    const Polyline points = Coarsen(part, rect.GetMin(), step, !area.IsLine());
    const double size = area.IsLine() ? 0 : z48PGeometry2D::GetPolygonAreaAbs(points);
    if (area.IsLine() ? points.size() < 2 : size == 0) return {};

    // The part lies within the tile, so equal sizes mean that it fills it.
    const bool isWholeTile = size == static_cast<double>(rect.GetArea());
    const bool isConvex = area.IsLine() || isWholeTile || IsConvex(points);
    const bool isNamed = !area.name.IsEmpty();
    // Other rings have at least three corners and so a count of 1 or more, which leaves 0 to tell
    // that a ring fills the tile.
    const auto count = static_cast<uint32_t>(isWholeTile ? 0 : points.size() - 2);
    bool hasByteSteps = true;
    for (size_t i = 1; i < points.size(); ++i) {
        const vec2i way = (points[i] - points[i - 1]) / step;
        hasByteSteps &= std::max(std::abs(way.x), std::abs(way.y)) < 128;
    }

    ByteWriter to;
    // A named convex ring of 6 points with byte steps has the count 4 and the single byte 4 | 4 <<
    // 3 = 36. Without a name it takes two bytes, 4 | 1 | 4 << 5 = 133, as bit 0 marks the longer
    // form and bit 3 the name.
    const uint32_t flags = (isConvex ? 0 : 2) | (hasByteSteps ? 4 : 0);
    if (isNamed && count < 32) {
        to.Write<uint8_t>(static_cast<uint8_t>(flags | count << 3));
    } else if (count < 2048) {
        to.Write<uint16_t>(static_cast<uint16_t>(flags | 1 | (isNamed ? 8 : 0) | count << 5));
    } else {
        to.Write<uint16_t>(static_cast<uint16_t>(flags | 1 | (isNamed ? 8 : 0) | 16));
        to.Write<uint16_t>(static_cast<uint16_t>(count));
    }
    const auto writePlace = [&](const vec2i& place) {
        to.WriteCompactSigned(place.x - rect.minX).WriteCompactSigned(rect.maxY - place.y);
    };
    if (isNamed) {
        to.WriteCompact(map.AddName(map.tiles[id], area.name));
        writePlace(points[points.size() / 2]);
    }
    if (isWholeTile) return to.bytes;

    writePlace(points[0]);
    for (size_t i = 1; i < points.size(); ++i) {
        // Both points are on the raster, so nothing is lost in the division. Unlike the first
        // place, which counts down from the upper edge, these steps count y upwards.
        const vec2i way = (points[i] - points[i - 1]) / step;
        for (const int32_t along : {way.x, way.y}) {
            if (hasByteSteps) {
                to.Write<int8_t>(static_cast<int8_t>(along));
            } else {
                to.WriteCompact16Signed(along);
            }
        }
    }
    if (isConvex) return to.bytes;
    z48std::vector<uint16_t> triangles;
    CTessellator::CutCorners(points, triangles);
    to.WriteCompact16(static_cast<uint32_t>(triangles.size() / 3));
    int32_t last = 0;
    for (const uint16_t corner : triangles) {
        // Up to 254 points a corner fits in a byte; beyond that the difference from the corner
        // before is written.
        if (points.size() + 1 < 256) {
            to.Write<uint8_t>(static_cast<uint8_t>(corner));
        } else {
            to.WriteCompact16Signed(corner - last);
            last = corner;
        }
    }
    return to.bytes;
}

}  // namespace

// On all levels but the finest, cut at the edges of tiles.
void WriteAreas(SampleMap& map) {
    struct Records {
        uint32_t count = 0;
        std::string bytes;
    };
    for (uint32_t level = 0; level < SampleMap::kFinestLevel; ++level) {
        std::map<TTileId, std::array<Records, CAraTileData::kAREA_NUM_TYPES>> tiles;
        for (const SampleArea& area : map.region.areas) {
            const auto add = [&](TTileId tile, const Polyline& part) {
                const std::string record = WriteArea(map, tile, area, part);
                // Returns before the tile is touched, so that the count always agrees with the
                // records behind it.
                if (record.empty()) return;
                Records& records = tiles[tile][area.type];
                ++records.count;
                records.bytes += record;
            };
            if (area.IsLine()) {
                CutLine(map, area.outline, level, add);
                continue;
            }
            // What would be a speck is left out.
            const int32_t step = 1 << (SampleMap::kFinestLevel - level);
            // Measured on the whole outline, before it is cut: with a step of 2, less than 64
            // square units are dropped.
            if (z48PGeometry2D::GetPolygonAreaAbs(area.outline) < 16 * step * step) continue;
            const int32_t size = SampleRegion::kTileSize * step;
            CutIntoSquares(area.outline, map.region.area.GetMin(), size,
                           [&](const vec2i& corner, const TRing& part) { add(map.GetTileAt(corner, level), part); });
        }
        for (const auto& [tile, types] : tiles) {
            ByteWriter section;
            // A type without records still writes its count of 0, because types are told apart by
            // their order alone.
            for (const Records& records : types) section.WriteCompact16(records.count).WriteBytes(records.bytes);
            map.tiles[tile].areas = section.bytes;
        }
    }
}
