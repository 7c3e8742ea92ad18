/*
 * Writes the areas and lines of the region into the tiles of each level above the finest. Each
 * outline is cut at the tile edges, each part is fitted to the raster of its tile, and what is
 * left becomes one or more records. Records are gathered by tile and type while the areas are
 * walked, and joined into sections only after the whole level is done. The cutting must come
 * first, since the fitting works from the corner of a single tile.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "Engine/Graphics/Tessellation.h"
#include "Engine/MapRes/AraTileData.h"
#include "Platform/Geometry/Polygon2D.h"
#include "sample/card/RingCutter.h"
#include "sample/map/SampleMap.h"
#include "sample/map/writers/Outlines.h"

namespace {

using Polyline = std::vector<vec2i>;

// Hands out the parts of a line that lie in one tile each.
void CutLine(const SampleMap& map, const Polyline& line, uint32_t level,
             const std::function<void(TTileId, const Polyline&)>& visit) {
    const vec2i corner = map.region.area.GetMin();
    const int32_t size = SampleRegion::kTileSize << map.GetLevelsBelow(level);
    Polyline part = {line[0]};
    TTileId tile;
    for (size_t i = 1; i < line.size(); ++i) {
        const vec2i from = line[i - 1], way = line[i] - from;
        std::set<double> cuts = {1.0};
        for (int32_t vec2i::*axis : {&vec2i::x, &vec2i::y}) {
            const int32_t a = from.*axis - corner.*axis, b = line[i].*axis - corner.*axis;
            // Finds the tile edges strictly between the two ends. With tiles of 256, a way from
            // 100 to 612 crosses 256 and 512, at 156/512 and 412/512 of its length. The set puts
            // the crossings of both axes in order along the way.
            for (int32_t edge = std::min(a, b) / size + 1; edge * size < std::max(a, b); ++edge) {
                cuts.insert(static_cast<double>(edge * size - a) / way.*axis);
            }
        }
        for (const double cut : cuts) {
            const vec2i next = from + vec2i(static_cast<int32_t>(std::lround(way.x * cut)),
                                            static_cast<int32_t>(std::lround(way.y * cut)));
            const TTileId at = map.GetTileBetween(part.back(), next, level);
            // The next part starts with the point on the edge, so the line has no gap between
            // tiles. A line needs at least two points, or the last call hands out a tile that was
            // never set.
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

int64_t GetTurn(const vec2i& a, const vec2i& b, const vec2i& c) {
    return (b - a).Cross(c - a);
}

// Straight corners do not count, and a ring without any turn is not convex. Turning one way is
// proof enough only for a ring that does not cross itself, which FitRing sees to.
bool IsConvex(const Polyline& ring) {
    bool turnsLeft = false, turnsRight = false;
    for (size_t i = 0; i < ring.size(); ++i) {
        const int64_t turn = GetTurn(ring[i], ring[(i + 1) % ring.size()], ring[(i + 2) % ring.size()]);
        turnsLeft |= turn > 0;
        turnsRight |= turn < 0;
    }
    return turnsLeft != turnsRight;
}

// In the middle of the widest stretch of its middle row.
vec2i FindPlaceOfName(const SampleArea& area, const Polyline& points) {
    vec2i place = points[points.size() / 2];
    if (area.IsLine()) return place;
    recti box;
    box.SetFromPoints(points);
    const int32_t y = box.minY + box.GetHeight() / 2;
    // Half a unit up, the row passes between the whole-numbered corners and hits none of them. The
    // crossings are taken in pairs, in and out: 0, 10, 20, 50 gives widths of 10 and 30, and the
    // name goes to 35.
    const std::vector<double> edges = CrossRing(points, y + 0.5);
    double widest = 0;
    for (size_t i = 1; i < edges.size(); i += 2) {
        const double width = edges[i] - edges[i - 1];
        if (width <= widest) continue;
        widest = width;
        place = {static_cast<int32_t>(std::floor(edges[i - 1] + width / 2)), y};
    }
    return place;
}

// The record of a part of an area, whose points lie on the raster of the tile.
std::string WriteArea(SampleMap& map, TTileId id, const SampleArea& area, const Polyline& points) {
    const recti rect = map.GetTileRect(id);
    const int32_t step = 1 << map.GetLevelsBelow(id.GetLevel());
    const double size = area.IsLine() ? 0 : z48PGeometry2D::GetPolygonAreaAbs(points);
    map.limits.areaPoints = std::max(map.limits.areaPoints, points.size() + 1);

    // The part lies inside the tile, so an equal area means that it fills it. Such a record ends
    // after the header and the name.
    const bool isWholeTile = size == static_cast<double>(rect.GetArea());
    const bool isConvex = area.IsLine() || isWholeTile || IsConvex(points);
    const bool isNamed = !area.name.IsEmpty();
    // Does not fall below zero, as FitLine returns at least 2 points and FitRing at least 3.
    const auto count = static_cast<uint32_t>(isWholeTile ? 0 : points.size() - 2);
    bool hasByteSteps = true;
    for (size_t i = 1; i < points.size(); ++i) {
        const vec2i way = (points[i] - points[i - 1]) / step;
        hasByteSteps &= std::max(std::abs(way.x), std::abs(way.y)) < 128;
    }

    ByteWriter to;
    // The short header has no bit for the name, so areas without one take two bytes even when
    // small. A convex part of 6 points with byte steps is 4 | 4 << 3 = 36 when named, and 4 | 1 |
    // 4 << 5 = 133 when not. From a count of 2048 on, bit 4 is set and the count follows by
    // itself.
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
        writePlace(FindPlaceOfName(area, points));
    }
    if (isWholeTile) return to.bytes;

    writePlace(points[0]);
    for (size_t i = 1; i < points.size(); ++i) {
        // The points lie on the raster, so this division leaves no remainder.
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
        // Up to 254 points a corner fits a byte. Beyond that, differences are written: corners 0,
        // 299, 1 become 0, 299, -298.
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
    for (uint32_t level = 0; level < map.region.finestLevel; ++level) {
        std::map<TTileId, std::array<Records, CAraTileData::kAREA_NUM_TYPES>> tiles;
        const int32_t step = 1 << map.GetLevelsBelow(level);
        const bool isFinest = level + 1 == map.region.finestLevel;
        for (const SampleArea& area : map.region.areas) {
            const auto add = [&](TTileId tile, const Polyline& part) {
                const Raster raster{map.GetTileRect(tile), step};
                // Nothing is nearer than the finest, and it keeps every corner that it can.
                const int32_t tolerance = isFinest ? 0 : step / 2;
                for (const Polyline& points :
                     area.IsLine() ? FitLine(part, raster, tolerance) : FitRing(part, raster, tolerance)) {
                    Records& records = tiles[tile][area.type];
                    ++records.count;
                    records.bytes += WriteArea(map, tile, area, points);
                }
            };
            if (area.IsLine()) {
                CutLine(map, area.outline, level, add);
                continue;
            }
            // What would be a speck is left out.
            if (!isFinest && z48PGeometry2D::GetPolygonAreaAbs(area.outline) < 16.0 * step * step) continue;
            // The squares start at the region's corner and are as large as a tile of this level,
            // so each one is exactly a tile.
            const int32_t size = SampleRegion::kTileSize * step;
            CutIntoSquares(area.outline, map.region.area.GetMin(), size,
                           [&](const vec2i& corner, const TRing& part) { add(map.GetTileAt(corner, level), part); });
        }
        for (const auto& [tile, types] : tiles) {
            ByteWriter section;
            // Every type writes its count, even 0, because its place in the section is all that
            // tells which type it is.
            for (const Records& records : types) section.WriteCompact16(records.count).WriteBytes(records.bytes);
            map.tiles[tile].areas = section.bytes;
        }
    }
}
