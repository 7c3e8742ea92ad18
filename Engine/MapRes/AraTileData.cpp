#include "Engine/MapRes/AraTileData.h"

#include <algorithm>

#include "Engine/MapRes/MapDB.h"
#include "Platform/Assert.h"
#include "Platform/CompactInt.h"
#include "Platform/Log.h"
#include "Platform/Polygon2D.h"
#include "Platform/Unbuilt.h"

namespace {

constexpr int32_t kNameMargin = 10;     // map units that a name takes to each side of its place
constexpr int32_t kFarthest = 1 << 26;  // no place on earth lies so far out

// How a record goes on.
struct TAreaHead {
    bool isConvex;
    bool hasByteSteps;
    bool isNamed;
    uint32_t count;  // points beyond the first two; a filled area without any covers the tile

    explicit TAreaHead(z48PByteCursor& from) {
        uint32_t flags = from.Read<uint8_t>();
        const bool isLong = flags & 1;
        if (isLong) flags |= from.Read<uint8_t>() << 8;
        isConvex = !(flags & 2);
        hasByteSteps = flags & 4;
        isNamed = !isLong || flags & 8;
        count = !isLong ? flags >> 3 : flags & 16 ? from.Read<uint16_t>() : flags >> 5;
    }
};

// A place while it is added up: sums of damaged steps may leave the map.
struct TPen {
    int64_t x = 0;
    int64_t y = 0;

    bool IsOnMap() const { return std::max(std::abs(x), std::abs(y)) < kFarthest; }
    vec2i Get() const { return {static_cast<int32_t>(x), static_cast<int32_t>(y)}; }
};

}  // namespace

z48PWTextRef CAraData::GetName(CMapDB& map) {
    if (!Z48_ASSERT_AS(nameId != kNoName, "uint32( ~0) != m_uiNameID")) {
        Z48_LOG(Error, "Invalid name ID!");
        return {};
    }
    if (!m_hasName) m_name = map.ReadString_Offbrd(nameId, nameTile, CMapDB::EMarkedPart::Drop);
    m_hasName = true;
    return m_name;
}

void CAraData::ReleaseName() {
    m_name.Truncate(0);
    m_hasName = false;
}

// Reads the records one after another. What has been read of a refused one is taken back.
class CAraTileData::CReader {
public:
    CReader(CAraTileData& to, const CMapBaseValues& map, const TTileContext& tile, z48PByteCursor& from)
        : m_to(to),
          m_tile(tile),
          m_from(from),
          m_maxPoints(map.maxAreaPoints),
          m_step(1 << std::min(tile.levelsBelow, uint8_t{16})) {}

    template <class Area>
    bool Read(z48std::vector<Area>& areas) {
        constexpr bool isFilled = std::is_same_v<Area, CSMPAraData>;
        const size_t points = m_to.m_points.size(), triangles = m_to.m_triangles.size();
        const TAreaHead head(m_from);
        Area area;
        area.nameTile = m_tile.names.id;
        bool isSound = !head.isNamed || ReadName(area);
        if (isFilled && head.count == 0) {
            AddTileRing();
        } else {
            isSound &= ReadPoints(head, isFilled);
        }
        area.points = std::span(m_to.m_points).subspan(points);
        if constexpr (isFilled) {
            if (head.isConvex || head.count == 0) {
                AddFan(area.points.size());
            } else {
                isSound &= ReadTriangles(area.points.size());
            }
            area.triangles = std::span(m_to.m_triangles).subspan(triangles);
        }
        if (isSound && m_from.Ok()) {
            area.envelope.ExtendByPoints(area.points);
            areas.push_back(std::move(area));
            return true;
        }
        m_to.m_points.resize(points);
        m_to.m_triangles.resize(triangles);
        return false;
    }

private:
    TPen ReadPlace() {
        const int64_t x = DecodeCompactIntSigned(m_from);
        return {m_tile.rect.minX + x, int64_t{m_tile.rect.maxY} - DecodeCompactIntSigned(m_from)};
    }

    bool ReadName(CAraData& area) {
        area.nameId = DecodeCompactInt(m_from) + m_tile.names.strings.position;
        const TPen place = ReadPlace();
        if (!place.IsOnMap()) return false;
        area.envelope.SetCenter(place.Get(), kNameMargin, kNameMargin);
        return true;
    }

    bool ReadPoints(const TAreaHead& head, bool isFilled) {
        const size_t count = head.count + 2;
        TPen pen = ReadPlace();
        if (!m_from.Fits(2 * (count - 1))) {
            m_from.Fail();
            return false;
        }
        const size_t begin = m_to.m_points.size();
        m_to.m_points.resize(begin + count + isFilled);
        const std::span to = std::span(m_to.m_points).subspan(begin);
        bool isOnMap = pen.IsOnMap();
        to[0] = pen.Get();
        const auto draw = [&](auto&& readStep) {
            for (size_t i = 1; i < count; ++i) {
                pen.x += readStep() * m_step;
                pen.y += readStep() * m_step;
                isOnMap &= pen.IsOnMap();
                to[i] = pen.Get();
            }
        };
        if (head.hasByteSteps) {
            const uint8_t* step = m_from.ReadBytes(2 * (count - 1)).data();
            draw([&]() -> int64_t { return static_cast<int8_t>(*step++); });
        } else {
            draw([&]() -> int64_t { return z48PDecodeCompactInt16Signed(m_from); });
        }
        if (isFilled) to[count] = to[0];
        return isOnMap && count <= m_maxPoints;
    }

    void AddTileRing() {
        const recti& rect = m_tile.rect;
        const vec2i start = rect.GetMinXMaxY();
        for (const vec2i& corner : {start, rect.GetMin(), rect.GetMaxXMinY(), rect.GetMax(), start}) {
            m_to.m_points.push_back(corner);
        }
    }

    // Triangles round the first of so many points, the last of which repeats it.
    void AddFan(size_t points) {
        for (size_t i = 1; i + 2 < points; ++i) {
            for (const size_t corner : {size_t{0}, i, i + 1}) m_to.m_triangles.push_back(static_cast<uint16_t>(corner));
        }
    }

    bool ReadTriangles(size_t points) {
        const size_t count = size_t{3} * z48PDecodeCompactInt16(m_from);
        if (!m_from.Fits(count)) {
            m_from.Fail();
            return false;
        }
        const size_t begin = m_to.m_triangles.size();
        m_to.m_triangles.resize(begin + count);
        uint16_t* to = m_to.m_triangles.data() + begin;
        if (points < 256) {
            uint8_t last = 0;
            for (const uint8_t corner : m_from.ReadBytes(count)) {
                last = std::max(last, corner);
                *to++ = corner;
            }
            return Z48_ASSERT_AS(last < points, "uByte <= nVerticesCount");
        }
        bool isSound = true;
        uint32_t corner = 0;  // a step below 0 makes it a large one
        for (size_t i = 0; i < count; ++i) {
            corner += static_cast<uint32_t>(int32_t{z48PDecodeCompactInt16Signed(m_from)});
            isSound &= corner < points;
            *to++ = static_cast<uint16_t>(corner);
        }
        return Z48_ASSERT_AS(isSound, "nCurrent >= 0 && nCurrent < nVerticesCount");
    }

    CAraTileData& m_to;
    const TTileContext& m_tile;
    z48PByteCursor& m_from;
    const size_t m_maxPoints;
    const int64_t m_step;  // map units of one that is stored
};

bool CAraTileData::Load(const CMapBaseValues& map, const TTileContext& tile, z48PByteCursor section) {
    m_areas.clear();
    m_borders.clear();
    m_points.clear();
    m_triangles.clear();
    // Most points take two bytes, and so do most of the triangles that they are corners of.
    m_points.reserve(section.Remaining() / 4);
    m_triangles.reserve(section.Remaining() / 2);

    CReader reader(*this, map, tile, section);
    bool isSound = true;
    for (uint32_t type = 0; type < kAREA_NUM_TYPES; ++type) {
        const bool isBorder = IsBorder(type);
        const auto countAll = [&] { return static_cast<uint32_t>(isBorder ? m_borders.size() : m_areas.size()); };
        m_parts[type].begin = countAll();
        for (uint32_t left = z48PDecodeCompactInt16(section); left > 0 && section.Ok(); --left) {
            isSound &= isBorder ? reader.Read(m_borders) : reader.Read(m_areas);
        }
        m_parts[type].count = countAll() - m_parts[type].begin;
    }
    FindPoints();
    if (isSound && section.Ok() && section.AtEnd() && !(m_areas.empty() && m_borders.empty())) return true;
    Z48_LOG(Error, "Error parsing area for tile : %d", tile.header.id.GetWord());
    return false;
}

// While they were read, the lists have moved as they grew: of what refers to them only the sizes still hold.
void CAraTileData::FindPoints() {
    const vec2i* points = m_points.data();
    const uint16_t* triangles = m_triangles.data();
    const auto find = [](auto& part, auto& from) {
        part = {from, part.size()};
        from += part.size();
    };
    for (uint32_t type = 0; type < kAREA_NUM_TYPES; ++type) {
        if (IsBorder(type)) {
            for (CBORAraData& border : GetBorders(type)) find(border.points, points);
            continue;
        }
        for (CSMPAraData& area : GetAreas(type)) {
            find(area.points, points);
            find(area.triangles, triangles);
        }
    }
}

bool CAraTileData::IsPointInArea(uint32_t type, const vec2i& point) const {
    if (IsBorder(type)) return false;
    return std::ranges::any_of(GetAreas(type), [&](const CSMPAraData& area) {
        return area.envelope.Contains(point) && z48PGeometry2D::IsPointInPolygon(area.points, point);
    });
}

void CAraTileData::ReleaseNames() {
    for (CSMPAraData& area : m_areas) area.ReleaseName();
    for (CBORAraData& border : m_borders) border.ReleaseName();
}

bool CAraTileData::Culling(CSceneMgr&, bool) {
    Z48_UNBUILT(true);
}
