/*
 * Reads country outlines from a stream of compact integers into nested vectors: countries, their
 * levels, polygons, points. Counts are checked against the remaining bytes before memory is taken,
 * and the first failure ends the whole load.
 */
#include "Engine/QTMap/Data/MapPolygons.h"

#include <algorithm>

#include "Platform/IO/CompactInt.h"

namespace {

// The first point, then the way from each to the next.
bool LoadPoints(z48PByteCursor& from, CMapPolygons::TPolygon& polygon) {
    const uint32_t count = DecodeCompactInt(from);
    constexpr size_t kSmallestPoint = 2;
    if (!from.Fits(count, kSmallestPoint)) return false;
    polygon.resize(count);
    vec2i last;
    for (vec2i& point : polygon) {
        const int32_t x = CMapPolygons::ReadSigned(from);
        // Ways add up: 100, 50 followed by -3, 4 gives the points 100, 50 and 97, 54. x is read in
        // a statement of its own because the order in which arguments are evaluated isn't fixed.
        point = last += vec2i(x, CMapPolygons::ReadSigned(from));
    }
    return from.Ok();
}

// The lowest bit of the count is a flag.
bool LoadPolygonSet(z48PByteCursor& from, CMapPolygons::TPolygonSet& polygons, bool& flag) {
    const uint32_t count = DecodeCompactInt(from);
    // A stored 7 means three polygons with the flag set, a 6 three without.
    flag = count & 1;
    if (!from.Ok() || !from.Fits(count >> 1)) return false;
    polygons.resize(count >> 1);
    return std::ranges::all_of(polygons, [&](CMapPolygons::TPolygon& polygon) { return LoadPoints(from, polygon); });
}

}  // namespace

int32_t CMapPolygons::ReadSigned(z48PByteCursor& from) {
    const uint32_t value = DecodeCompactInt(from);
    // The sign is in the lowest bit: 6 is 3, and 7 is -3.
    const auto magnitude = static_cast<int32_t>(value >> 1);
    return value & 1 ? -magnitude : magnitude;
}

bool CMapPolygons::LoadPolygons(z48PByteCursor& from, uint8_t countryCount) {
    m_countries.clear();
    m_countries.resize(countryCount);
    return std::ranges::all_of(m_countries, [&](TMapCountry& country) {
        country.id = from.Read<uint8_t>();
        // The flag of the last level counts.
        return std::ranges::all_of(country.levels,
                                   [&](TPolygonSet& level) { return LoadPolygonSet(from, level, country.flag); });
    });
}

size_t CMapPolygons::GetMaxPointCount() const {
    size_t most = 0;
    for (const TMapCountry& country : m_countries) {
        for (const TPolygonSet& level : country.levels) {
            for (const TPolygon& polygon : level) most = std::max(most, polygon.size());
        }
    }
    return most;
}
