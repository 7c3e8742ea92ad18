/*
 * Reads ordinary buildings into parts, each a ground plan with a height and a roof, and readies
 * them for drawing. Load takes all ground plans before the roofs, as they are stored, and
 * PlaceParts then moves every point to count from the envelope's corner. PrepareGeometry later
 * replaces the roof triangles by strips. Skip goes through the same layout and must keep in step
 * with Load.
 */
#include "Engine/MapRes/Buildings/BuildingShape.h"

#include <new>

#include "Platform/IO/CompactInt.h"

namespace {

// Of things that take so many bytes at least. 0, and the cursor fails, when they can't all follow.
size_t ReadShapeCount(z48PByteCursor& from, size_t bytesEach) {
    const size_t count = z48PDecodeCompactInt16(from);
    if (!from.Fits(count, bytesEach)) from.Fail();
    return from.Ok() ? count : 0;
}

// Answers where the first point lies; the points count from there.
z48PVec2<int64_t> ReadGroundPlan(z48PByteCursor& from, TBuildingPart& part) {
    part.points.resize(ReadShapeCount(from, 2));
    if (part.points.empty()) return {};
    const int64_t x = DecodeCompactInt(from), y = DecodeCompactInt(from);
    for (size_t i = 1; i < part.points.size(); ++i) {
        // Steps add up: (5, 0) and then (0, 7) give the points (0, 0), (5, 0) and (5, 7).
        part.points[i].x = static_cast<int16_t>(part.points[i - 1].x + z48PDecodeCompactInt16Signed(from));
        part.points[i].y = static_cast<int16_t>(part.points[i - 1].y + z48PDecodeCompactInt16Signed(from));
    }
    return {x, y};
}

// False when it is not made of triangles between the part's points.
bool ReadRoof(z48PByteCursor& from, TBuildingPart& part) {
    part.indices.resize(ReadShapeCount(from, 1));
    bool isSound = part.indices.size() % 3 == 0;
    for (uint16_t& index : part.indices) {
        const uint16_t point = z48PDecodeCompactInt16(from);
        isSound &= point < part.points.size();
        // Roofs use odd numbers only: point 3 becomes 7.
        index = static_cast<uint16_t>(2 * point + 1);
    }
    return isSound;
}

}  // namespace

EBuildingRecord CBuildingShape::Load(z48PByteCursor& from, const vec2i& origin) {
    DecodeCompactIntSigned(from);
    // A part takes at least three bytes: its count of points, its height and its count of roof
    // indices.
    m_parts.resize(ReadShapeCount(from, 3));
    z48std::vector<z48PVec2<int64_t>> starts;
    starts.reserve(m_parts.size());
    for (TBuildingPart& part : m_parts) {
        // Kept in 64 bits, as the start and the origin together may leave the range of 32 until
        // PlaceParts has checked them.
        starts.push_back(ReadGroundPlan(from, part) + z48PVec2<int64_t>(origin));
        part.height = static_cast<uint16_t>(ScaleHeight(z48PDecodeCompactInt16(from)));
    }
    bool hasRoofs = true;
    for (TBuildingPart& part : m_parts) hasRoofs &= ReadRoof(from, part);
    if (!from.Ok()) return EBuildingRecord::Cut;
    return hasRoofs && PlaceParts(starts) ? EBuildingRecord::Sound : EBuildingRecord::Senseless;
}

void CBuildingShape::Skip(z48PByteCursor& from) {
    const auto skip = [&](size_t numbers) {
        while (numbers-- > 0) z48PDecodeCompactInt16(from);
    };
    DecodeCompactIntSigned(from);
    const size_t parts = ReadShapeCount(from, 3);
    for (size_t i = 0; i < parts; ++i) {
        // Without points there is no start to pass over either. Otherwise all but the first have
        // two steps, so 4 points make 6 numbers.
        if (const size_t points = ReadShapeCount(from, 2)) {
            DecodeCompactInt(from);
            DecodeCompactInt(from);
            skip(2 * (points - 1));
        }
        skip(1);
    }
    for (size_t i = 0; i < parts; ++i) skip(ReadShapeCount(from, 1));
}

// Finds the envelope and lets the points count from its corner. False when they can't.
bool CBuildingShape::PlaceParts(std::span<const z48PVec2<int64_t>> starts) {
    // Inside out, so that the first point sets all four sides. If no part has points it stays so,
    // and the building is accepted with its envelope untouched.
    recti box(INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN);
    for (size_t i = 0; i < m_parts.size(); ++i) {
        // Clears the height and the roof along with the single point.
        if (m_parts[i].points.size() < 2) m_parts[i] = {};
        for (const TBuildingPart::TPoint& point : m_parts[i].points) {
            if (!IsOnEarth(starts[i].x + point.x, starts[i].y + point.y)) return false;
            const vec2i place = vec2i(starts[i]) + vec2i(point.x, point.y);
            box = {std::min(box.minX, place.x), std::min(box.minY, place.y), std::max(box.maxX, place.x),
                   std::max(box.maxY, place.y)};
        }
    }
    if (box.minX > box.maxX) return true;
    // The points are 16-bit and count from the corner, so neither side may exceed 32767.
    if (box.GetWidth() > INT16_MAX || box.GetHeight() > INT16_MAX) return false;
    m_envelope = box;
    for (size_t i = 0; i < m_parts.size(); ++i) {
        for (TBuildingPart::TPoint& point : m_parts[i].points) {
            // With a part that starts at 1000, a point at -20 and an envelope from 950, the point
            // becomes 30.
            point = {static_cast<int16_t>(starts[i].x + point.x - box.minX),
                     static_cast<int16_t>(starts[i].y + point.y - box.minY)};
        }
    }
    return true;
}

void CBuildingShape::Cull(const TBuildingSight& sight) {
    C3DEntity::Cull(sight, sight.showsShapes, LimitsDistance(sight) ? DistanceToCentre(sight) : INT32_MIN);
}

bool CBuildingShape::PrepareGeometry() {
    try {
        // The count moves on only after a part's strip is in place. If memory runs out, that part
        // still has its triangles, and finished parts aren't taken for triangles a second time.
        for (; m_preparedParts < m_parts.size(); ++m_preparedParts) {
            TBuildingPart& part = m_parts[m_preparedParts];
            part.indices = BuildStrip(part.points.size(), part.indices);
        }
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}
