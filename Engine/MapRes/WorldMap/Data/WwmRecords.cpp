/*
 * Decodes one record at a time from a byte cursor into points in map units. DecodeArea reads the
 * head, has DecodeRing build a closed ring from corners of the square and stored points, then
 * reads the triangles. DecodeBorder shares AddPoints but leaves its line open, and DecodeNode
 * needs no state. Points and triangles lie in two member vectors that later calls overwrite; the
 * records only refer to them.
 */
#include "Engine/MapRes/WorldMap/Data/WwmRecords.h"

#include "Platform/IO/CompactInt.h"

namespace {

// The head of an area is its number of points, and these.
constexpr uint32_t kHasCornerCode = 1;
constexpr uint32_t kHasNameId = 2;

// The corner code: how many corners of the square the ring begins with (0 means 4, unless all is 0) and from which on.
constexpr uint32_t kHasLabel = 0x80;
constexpr uint32_t kHasCorners = 0x7F;
constexpr uint32_t kFirstCornerIsEast = 4;
constexpr uint32_t kFirstCornerIsNorth = 8;
// Needed when all four corners are meant, starting in the south-west: the other bits are then
// zero, which alone would mean no corners.
constexpr uint32_t kFourCorners = 0x10;

uint8_t ReadCountry(z48PByteCursor& from) {
    const uint8_t country = from.Read<uint8_t>();
    return country < CZ48WWmInfo::eID_LastCountry ? country : uint8_t{CZ48WWmInfo::eID_NoCountry};
}

vec2i ReadPlace(z48PByteCursor& from) {
    const auto x = static_cast<int32_t>(DecodeCompactInt(from));
    return {x, static_cast<int32_t>(DecodeCompactInt(from))};
}

vec2i ReadStep(z48PByteCursor& from) {
    const int32_t x = ReadPackedInt(from);
    return {x, ReadPackedInt(from)};
}

}  // namespace

bool CWwmRecords::DecodeArea(z48PByteCursor& from, const TWwmSquare& square, TFields fields,
                             CZ48WWmInfo::TAreaRecord& area) {
    area = {};
    if (fields.key) area.country = ReadCountry(from);
    // The two flags sit below the count: a head of 22 means 5 points, a name id and no corner
    // code.
    const uint32_t head = DecodeCompactInt(from);
    const uint32_t cornerCode = head & kHasCornerCode ? from.Read<uint8_t>() : 0;
    if (cornerCode & kHasLabel) area.label = ReadStep(from);
    if (head & kHasNameId) area.nameId = static_cast<int32_t>(DecodeCompactInt(from));

    const uint32_t count = head >> 2;
    if (!DecodeRing(from, square, count, cornerCode)) return false;
    m_triangles.clear();
    if (fields.triangles && count > 3 && !DecodeTriangles(from, count)) return false;
    // The views are set last, because a vector that still grows may move its storage and leave
    // them dangling.
    area.points = m_points;
    area.triangles = m_triangles;
    return from.Ok();
}

bool CWwmRecords::DecodeRing(z48PByteCursor& from, const TWwmSquare& square, uint32_t count, uint32_t cornerCode) {
    m_points.clear();
    if (count == 0) {
        AddCorners(square, kFourCorners);  // the whole square
    } else {
        if (count > square.maxPoints) return false;
        if (cornerCode & kHasCorners) AddCorners(square, cornerCode);
        // The count includes the closing point, which is not stored: with 6 points and 2 corners,
        // 3 are read and the first is repeated. With as many corners as points the subtraction
        // below would wrap.
        if (m_points.size() >= count) return false;
        if (!AddPoints(from, square, count - 1 - static_cast<uint32_t>(m_points.size()))) return false;
    }
    if (m_points.empty()) return false;
    m_points.push_back(vec2i(m_points.front()));
    return true;
}

void CWwmRecords::AddCorners(const TWwmSquare& square, uint32_t cornerCode) {
    const vec2i& min = square.corner;
    const vec2i max = min + vec2i(square.side, square.side);
    // Counter-clockwise from the south-west. A code of 0x0B asks for three corners from the
    // north-west on: north-west, south-west, south-east.
    const vec2i ring[] = {min, {max.x, min.y}, max, {min.x, max.y}};
    const bool east = cornerCode & kFirstCornerIsEast, north = cornerCode & kFirstCornerIsNorth;
    const uint32_t first = north ? (east ? 2 : 3) : (east ? 1 : 0);
    const uint32_t count = cornerCode & 3 ? cornerCode & 3 : 4;
    for (uint32_t i = 0; i < count; ++i) m_points.push_back(ring[(first + i) % 4]);
}

bool CWwmRecords::AddPoints(z48PByteCursor& from, const TWwmSquare& square, uint32_t count) {
    // A point takes at least two bytes, so an impossible count fails before the vector grows.
    if (!from.Fits(count, 2)) return false;
    if (count == 0) return true;
    vec2i point = square.corner + ReadPlace(from);
    m_points.push_back(point);
    for (uint32_t i = 1; i < count; ++i) {
        point += ReadStep(from);
        m_points.push_back(point);
    }
    return from.Ok();
}

bool CWwmRecords::DecodeTriangles(z48PByteCursor& from, uint32_t ringCount) {
    const uint32_t corners = ringCount - 1;
    // A ring of n corners splits into n - 2 triangles: 6 points are 5 corners, 3 triangles and 9
    // indices. DecodeArea calls this for more than 3 points only, so nothing wraps.
    const uint64_t count = uint64_t{corners - 2} * 3;
    if (corners > 0x10000 || !from.Fits(count)) return false;
    m_triangles.reserve(count);
    for (uint64_t i = 0; i < count; ++i) {
        const uint32_t index = DecodeCompactInt(from);
        if (index >= ringCount) return false;
        m_triangles.push_back(static_cast<uint16_t>(index % corners));  // the last point is the first again
    }
    return from.Ok();
}

bool CWwmRecords::DecodeBorder(z48PByteCursor& from, const TWwmSquare& square, TFields fields,
                               CZ48WWmInfo::TAreaRecord& border) {
    border = {};
    if (fields.key) from.Skip(1);
    const uint32_t count = DecodeCompactInt(from);
    m_points.clear();
    // Unlike in a ring, all points are stored and none is repeated. A border of 0 points succeeds.
    if (count > square.maxPoints || !AddPoints(from, square, count)) return false;
    border.points = m_points;
    return from.Ok();
}

bool CWwmRecords::DecodeNode(z48PByteCursor& from, const vec2i& corner, CZ48WWmInfo::TNodeRecord& node) {
    node = {};
    node.country = ReadCountry(from);
    // x has its own statement because call arguments may be evaluated in any order, and both
    // numbers come from the same cursor.
    const auto x = static_cast<int32_t>(DecodePackedUInt(from, 2));
    node.position = corner + vec2i(x, static_cast<int32_t>(DecodePackedUInt(from, 2)));
    const uint32_t population = DecodePackedUInt(from, 2);
    // Bit 0 is clear for a capital: 2400000 is a capital of 1200000 people, 2400001 another city
    // of that size.
    node.isCapital = !(population & 1);
    node.population = population >> 1;
    node.nameId = DecodeCompactInt(from);
    return from.Ok();
}
