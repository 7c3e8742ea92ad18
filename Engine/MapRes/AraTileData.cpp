#include "Engine/MapRes/AraTileData.h"

#include <algorithm>

#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/Layer.h"
#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/Link.h"
#include "Engine/MapRes/MapView.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/CompactInt.h"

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

// Reads the records one after another.
class CAreaReader {
public:
    CAreaReader(const CMapBaseValues& map, const TTileContext& tile, CPointStore& points,
                TListStore<uint16_t>& triangles)
        : m_tile(tile),
          m_maxPoints(map.maxAreaPoints),
          m_step(1 << std::min(tile.levelsBelow, uint8_t{16})),
          m_points(points),
          m_triangles(triangles) {}

    // False for a damaged record. The cursor has failed when its end is not known either.
    bool Read(z48PByteCursor& from, CBORAraData& border) {
        const TAreaHead head(from);
        const bool hasName = ReadName(from, head, border);
        return ReadPoints(from, head, 0, border) && hasName && from.Ok();
    }
    bool Read(z48PByteCursor& from, CSMPAraData& area) {
        const TAreaHead head(from);
        const bool hasName = ReadName(from, head, area);
        if (head.count == 0) return SetTileRing(area) && AddFan(area) && hasName && from.Ok();
        const bool hasPoints = ReadPoints(from, head, 1, area);
        const bool hasTriangles = head.isConvex ? AddFan(area) : ReadTriangles(from, head.count + 3, area);
        return hasPoints && hasTriangles && hasName && from.Ok();
    }

private:
    TPen ReadPlace(z48PByteCursor& from) {
        const int64_t x = DecodeCompactIntSigned(from);
        return {m_tile.rect.minX + x, int64_t{m_tile.rect.maxY} - DecodeCompactIntSigned(from)};
    }

    bool ReadName(z48PByteCursor& from, const TAreaHead& head, CAraData& area) {
        if (!head.isNamed) return true;
        area.nameTile = m_tile.names.id;
        area.nameId = DecodeCompactInt(from) + m_tile.names.strings.position;
        const TPen place = ReadPlace(from);
        if (place.IsOnMap()) area.envelope.SetCenter(place.Get(), kNameMargin, kNameMargin);
        return place.IsOnMap();
    }

    // Of a filled area the first point comes once more.
    bool ReadPoints(z48PByteCursor& from, const TAreaHead& head, size_t repeated, CAraData& area) {
        const size_t count = head.count + 2, steps = head.count + 1;
        TPen pen = ReadPlace(from);
        const std::span<vec2i> points = from.Fits(2 * steps) ? m_points.Take(count + repeated) : std::span<vec2i>();
        if (points.empty()) {
            from.Fail();
            return false;
        }
        bool isOnMap = pen.IsOnMap();
        points[0] = pen.Get();
        const auto draw = [&](auto&& readStep) {
            for (size_t i = 1; i < count; ++i) {
                pen.x += readStep() * m_step;
                pen.y += readStep() * m_step;
                isOnMap &= pen.IsOnMap();
                points[i] = pen.Get();
            }
        };
        if (head.hasByteSteps) {
            const uint8_t* step = from.ReadBytes(2 * steps).data();
            draw([&]() -> int64_t { return static_cast<int8_t>(*step++); });
        } else {
            draw([&]() -> int64_t { return z48PDecodeCompactInt16Signed(from); });
        }
        if (repeated) points[count] = points[0];
        area.points = points;
        area.envelope.ExtendByPoints(points);
        return isOnMap && count <= m_maxPoints;
    }

    bool SetTileRing(CAraData& area) {
        const recti& rect = m_tile.rect;
        const vec2i start = rect.GetMinXMaxY();
        const std::span<vec2i> points = m_points.Take(5);
        if (points.empty()) return false;
        std::ranges::copy(std::array{start, rect.GetMin(), rect.GetMaxXMinY(), rect.GetMax(), start}, points.begin());
        area.points = points;
        area.envelope.Union(rect);
        return true;
    }

    // Triangles round the first point.
    bool AddFan(CSMPAraData& area) {
        if (area.points.size() < 4) return true;
        const size_t count = area.points.size() - 3;
        const std::span<uint16_t> corners = m_triangles.Take(3 * count);
        for (size_t i = 0; i < corners.size(); i += 3) {
            corners[i] = 0;
            corners[i + 1] = static_cast<uint16_t>(i / 3 + 1);
            corners[i + 2] = static_cast<uint16_t>(i / 3 + 2);
        }
        area.triangles = corners;
        return !corners.empty();
    }

    bool ReadTriangles(z48PByteCursor& from, size_t points, CSMPAraData& area) {
        const size_t count = size_t{3} * z48PDecodeCompactInt16(from);
        if (count == 0) return true;
        const std::span<uint16_t> corners = from.Fits(count) ? m_triangles.Take(count) : std::span<uint16_t>();
        if (corners.empty()) {
            from.Fail();
            return false;
        }
        area.triangles = corners;
        if (points < 256) {
            const std::span<const uint8_t> bytes = from.ReadBytes(count);
            std::ranges::copy(bytes, corners.begin());
            return Z48_ASSERT_AS(std::ranges::max(bytes) < points, "uByte <= nVerticesCount");
        }
        bool isSound = true;
        uint32_t last = 0;  // a step below 0 makes it a large one
        for (uint16_t& corner : corners) {
            last += static_cast<uint32_t>(int32_t{z48PDecodeCompactInt16Signed(from)});
            isSound &= last < points;
            corner = static_cast<uint16_t>(last);
        }
        return Z48_ASSERT_AS(isSound, "nCurrent >= 0 && nCurrent < nVerticesCount");
    }

    const TTileContext& m_tile;
    const size_t m_maxPoints;
    const int64_t m_step;  // map units of one that is stored
    CPointStore& m_points;
    TListStore<uint16_t>& m_triangles;
};

}  // namespace

z48PWTextRef CAraData::GetName(CMapDB& map) {
    if (!Z48_ASSERT_AS(nameId != kNoName, "uint32( ~0) != m_uiNameID")) {
        Z48_LOG(Error, "Invalid name ID!");
        return {};
    }
    m_naming.Settle([&] {
        m_name = map.ReadString_Offbrd(nameId, nameTile, CMapDB::EMarkedPart::Drop);
        return !m_name.IsEmpty();
    });
    return m_name;
}

void CAraData::ReleaseName() {
    m_name.Truncate(0);
    m_naming = {};
}

void CSMPAraData::Culling(IMapView& view, bool tileInView) {
    visible = tileInView || view.IsRectVisible(envelope);
    if (visible && triangles.empty() && !m_isTesselated) Tesselate(view.GetRenderer());
}

void CSMPAraData::Tesselate(CRenderer& renderer) {
    m_isTesselated = true;
    if (renderer.Tesselate(points, m_ownTriangles)) triangles = m_ownTriangles;
}

bool CSMPAraData::Render(IMapView& view) const {
    return triangles.empty() || view.GetRenderer().DrawAreaOGL(points, triangles, true);
}

void CBORAraData::Culling(const IMapView& view, uint32_t type, bool tileInView) {
    visible = (tileInView || view.IsRectVisible(envelope)) && !view.IsRectFar(envelope);
    if (!visible || type != eRailway) return;
    constexpr float kLeast = 6;
    const float period = std::max(kLeast, view.GetDashLength());
    if (std::abs(m_period - period) < 1) return;
    m_period = period;
    ComputeStippleLineSegments(points, period, m_dashes);
}

bool CBORAraData::Render(IMapView& view, uint32_t type) const {
    CLineOffsets& offsets = view.GetLineOffsets();
    offsets.SetWidths(0, view.GetBorderWidth(type));
    CLink::TOutline& outline = view.GetOutlineBuffer();
    if (!CLink::ComputeMrgnPoints(offsets, CLineOffsets::Second, {}, points, outline)) return false;
    return outline.empty() || view.GetRenderer().DrawAreaOGL(outline, TDrawAraType::Strip, true, true);
}

bool CBORAraData::ComputeStippleLineSegments(std::span<const vec2i> points, float period,
                                             z48std::vector<vec2i>& dashes) {
    constexpr double kShortest = 3, kMostPeriods = 2000;
    dashes.clear();
    const double length = period * kFineUnits;
    if (points.size() < 2 || length < kShortest) return false;
    bool isDash = true;
    double left = length;  // of the dash or gap
    for (size_t i = 1; i < points.size(); ++i) {
        const vec2d from = vec2d(points[i - 1]) * kFineUnits, way = vec2d(points[i]) * kFineUnits - from;
        const double end = way.GetLength();
        const auto add = [&](double at) {
            const vec2d place = from + way * (at / end);
            dashes.push_back({z48Round<int32_t>(place.x), z48Round<int32_t>(place.y)});
        };
        if (end > kMostPeriods * length) {
            add(0);
            add(end);
            continue;
        }
        for (double at = 0; end - at >= kShortest;) {
            const double next = std::min(at + left, end);
            if (isDash) {
                add(at);
                add(next);
            }
            left -= next - at;
            at = next;
            if (left >= kShortest) continue;
            isDash = !isDash;
            left = length;
        }
    }
    return true;
}

bool CAraTileData::Load(const CMapBaseValues& map, const TTileContext& tile, z48PByteCursor section) {
    CAreaReader reader(map, tile, m_points, m_triangles);
    bool isSound = true;
    const auto read = [&](auto& areas, uint32_t count, TPart& part) {
        part.begin = static_cast<uint32_t>(areas.size());
        for (; count > 0 && section.Ok(); --count) {
            if (reader.Read(section, areas.emplace_back())) continue;
            areas.pop_back();
            isSound = false;
        }
        part.count = static_cast<uint32_t>(areas.size()) - part.begin;
    };
    for (uint32_t type = 0; type < kAREA_NUM_TYPES; ++type) {
        const uint32_t count = z48PDecodeCompactInt16(section);
        if (IsBorder(type)) {
            read(m_borders, count, m_parts[type]);
        } else {
            read(m_areas, count, m_parts[type]);
        }
    }
    if (isSound && section.Ok() && section.AtEnd() && !(m_areas.empty() && m_borders.empty())) return true;
    Z48_LOG(Error, "Error parsing area for tile : %d", tile.header.id.GetWord());
    return false;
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

void CAraTileData::Culling(IMapView& view, bool tileInView) {
    for (uint32_t type = 0; type < kAREA_NUM_TYPES; ++type) {
        const bool isTypeVisible = view.IsAreaTypeVisible(type);
        for (CSMPAraData& area : IsBorder(type) ? std::span<CSMPAraData>() : GetAreas(type)) {
            area.visible = false;
            if (isTypeVisible) area.Culling(view, tileInView);
        }
        for (CBORAraData& border : IsBorder(type) ? GetBorders(type) : std::span<CBORAraData>()) {
            border.visible = false;
            if (isTypeVisible) border.Culling(view, type, tileInView);
        }
    }
}
