/*
 * Loads the areas of map tiles and compares them with the table behind the sample map: which
 * places lie inside, how outlines are cut into triangles and what names they have in two
 * languages. Hand-made records then show how much of a damaged section survives, and the last
 * tests cover culling and dashed lines. Places near an edge are left out of the comparison, by a
 * margin that grows as the tile gets coarser.
 */
#include "Engine/MapRes/AraTileData.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "Platform/Geometry/Polyline2D.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using Z = CAraTileData;

class AraTileData : public PlatformTest {
protected:
    // The areas of a tile, read as the map reads them.
    static std::unique_ptr<CAraTileData> Load(OpenedMap& map, TTileId id) {
        // A tile need not have areas; null then tells the caller to skip it, while a failed load
        // is reported here but still returned.
        const TTileHeader& header = map.GetHeader(id);
        if (!header.areas.IsPresent()) return nullptr;
        auto areas = std::make_unique<CAraTileData>();
        EXPECT_TRUE(areas->Load(map.database.GetMapBaseValues(), map.GetContext(id),
                                z48PByteCursor(map.database.ReadSection(id, header.areas))));
        return areas;
    }
};

template <class Points>
double GetTrianglesArea(const Points& points, std::span<const uint16_t> triangles) {
    double sum = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) {
        const vec2i a = points[triangles[i]], b = points[triangles[i + 1]], c = points[triangles[i + 2]];
        // Each triangle counts with its absolute area, so the winding does not matter, while an
        // overlap or a gap makes the sum miss the area of the polygon.
        sum += static_cast<double>(std::abs((b - a).Cross(c - a))) / 2;
    }
    return sum;
}

// Whatever the table tells of a place, its tile tells too.
void CheckPlaces(const SampleRegion& region, const CAraTileData& areas, const recti& rect, int32_t step) {
    std::vector<const SampleArea*> near;
    for (const SampleArea& area : region.areas) {
        recti box;
        box.SetFromPoints(area.outline);
        if (!area.IsLine() && rect.Intersects(box)) near.push_back(&area);
    }
    std::mt19937 random(7);
    for (int32_t i = 0; i < 10; ++i) {
        const vec2i place = rect.GetMin() + vec2i(static_cast<int32_t>(random() % rect.GetWidth()),
                                                  static_cast<int32_t>(random() % rect.GetHeight()));
        std::array<bool, Z::kAREA_NUM_TYPES> isInside{}, isNearEdge{};
        for (const SampleArea* area : near) {
            std::vector<vec2i> ring = area->outline;
            ring.push_back(ring[0]);
            // Several areas may share a type, so the results are joined by type. The margin is two
            // steps: 2 units at the finest level, 8 at two levels above it.
            isNearEdge[area->type] |= z48PGeometry2D::IsPointNearPolyline<int32_t>(ring, place, 2 * step);
            isInside[area->type] |= z48PGeometry2D::IsPointInPolygon<int32_t>(ring, place);
        }
        for (uint32_t type = 0; type < Z::kAREA_NUM_TYPES; ++type) {
            if (isNearEdge[type]) continue;
            EXPECT_EQ(areas.IsPointInArea(type, place), isInside[type]) << type << ": " << place.x << ", " << place.y;
        }
    }
}

template <class Areas>
void CollectNames(OpenedMap& map, uint32_t type, Areas areas, std::set<std::pair<uint32_t, SampleName>>& names) {
    for (auto& area : areas) {
        SampleName name;
        if (area.nameId != CAraData::kNoName) {
            map.userLanguage = TLanguageCode::FromString("deu");
            name.german = ToText(area.GetName(map.database));
            EXPECT_EQ(area.GetName(map.database).data(), area.GetName(map.database).data());  // kept
            // The German name is kept once read, so it is released before the French one is asked
            // for.
            area.ReleaseName();
            map.userLanguage = TLanguageCode::FromString("fra");
            name.french = ToText(area.GetName(map.database));
        }
        // An area without a name goes in as an empty one; the set merges what is found again in
        // other tiles.
        names.emplace(type, name);
    }
}

TEST_F(AraTileData, TellsWhatTheTableTells) {
    for (const size_t links : {0, 1000}) {
        const SampleRegion region = links ? MakeLargeRegion(links) : GetSampleRegion();
        const SampleMap files(region);
        OpenedMap map(files);
        size_t tiles = 0;
        std::set<std::pair<uint32_t, SampleName>> names, namesInTable;
        for (const SampleArea& area : region.areas) {
            const SampleName& name = area.name;
            // Where the table has no French name, the map is expected to give the German one.
            namesInTable.emplace(area.type, SampleName{name.german, name.french.empty() ? name.german : name.french});
        }
        for (const auto& [id, stored] : files.tiles) {
            const std::unique_ptr<CAraTileData> areas = Load(map, id);
            if (!areas) continue;
            ++tiles;
            CheckPlaces(region, *areas, files.GetTileRect(id), 1 << (SampleMap::kFinestLevel - id.GetLevel()));
            for (uint32_t type = 0; type < Z::kAREA_NUM_TYPES; ++type) {
                if (Z::IsBorder(type)) {
                    CollectNames(map, type, areas->GetBorders(type), names);
                    continue;
                }
                CollectNames(map, type, areas->GetAreas(type), names);
                for (const CSMPAraData& area : areas->GetAreas(type)) {
                    // Equal without a tolerance: the corners are whole numbers, so areas are
                    // multiples of one half, which a double holds exactly.
                    EXPECT_EQ(GetTrianglesArea(area.points, area.triangles),
                              z48PGeometry2D::GetPolygonAreaAbs(area.points));
                }
            }
        }
        // Guards against a run that passes because its tiles were skipped for having no areas.
        EXPECT_GT(tiles, 30u);
        EXPECT_EQ(names, namesInTable);
    }
}

// A triangle that is stored with its corners as the map would store any area.
std::string MakeTriangle(uint32_t count, uint8_t lastCorner) {
    ByteWriter to;
    // The count sits from bit 5 up, above the flags: a count of 1 gives 7 | 32 = 39. The first
    // corner follows, 10, 10.
    to.Write<uint16_t>(static_cast<uint16_t>(1 | 2 | 4 | count << 5)).WriteCompactSigned(10).WriteCompactSigned(10);
    to.Write<int8_t>(20).Write<int8_t>(0).Write<int8_t>(0).Write<int8_t>(20);
    // One triangle by its corner numbers; three points are numbered 0 to 2, so a last corner of 4
    // names none of them.
    return to.WriteCompact16(1).Write<uint8_t>(0).Write<uint8_t>(1).Write<uint8_t>(lastCorner).bytes;
}

TEST_F(AraTileData, LeavesOutWhatIsDamaged) {
    const std::string sound = MakeTriangle(1, 2), badCorner = MakeTriangle(1, 4);
    const std::string wholeTile = ByteWriter().Write<uint16_t>(1).bytes;
    const std::string farAway = ByteWriter().Write<uint16_t>(1 | 1 << 5).WriteCompactSigned(1 << 28).bytes;
    // A bad corner costs only its own record, since the next one still begins where expected; a
    // record that ends too early stops the reading. A section without a single area counts as
    // damaged too.
    const struct {
        std::vector<std::string> records;
        size_t read;
        bool isSound;
    } cases[] = {
        {{sound, wholeTile, sound}, 3, true},
        {{sound, badCorner, sound}, 2, false},
        {{sound, MakeTriangle(1000, 2), sound}, 1, false},  // ends before its points do
        {{farAway}, 0, false},
        {{}, 0, false},
    };
    const TTileHeader header;
    const TTileContext tile = {.header = header, .rect = {0, 0, 1024, 1024}, .levelsBelow = 1, .names = header};
    for (const auto& [records, read, isSound] : cases) {
        ByteWriter section;
        section.WriteCompact16(static_cast<uint32_t>(records.size()));
        for (const std::string& record : records) section.WriteBytes(record);
        section.bytes.append(CAraTileData::kAREA_NUM_TYPES - 1, 0);
        m_log.Clear();
        CAraTileData areas;
        EXPECT_EQ(areas.Load({}, tile, {section.bytes.data(), section.bytes.size()}), isSound);
        EXPECT_EQ(areas.GetAreas(0).size(), read);
        EXPECT_EQ(m_log.Count("Error parsing area for tile"), isSound ? 0u : 1u);
        // The last area kept shows that reading stayed in step: x is 10 + 2 * 20 = 50, the step
        // being doubled for one level below, and y is 1024 - 10 = 1014, measured from the opposite
        // edge. Where nothing was read, last(0) leaves the loop empty.
        for (const CSMPAraData& area : areas.GetAreas(0).last(read > 0)) EXPECT_EQ(area.points[1], vec2i(50, 1014));
    }
}

TEST_F(AraTileData, MarksWhatIsVisible) {
    OpenedMap map;
    const TTileId id(14, 13, 5);
    const std::unique_ptr<CAraTileData> areas = Load(map, id);
    const auto count = [&](TestMapView& view, bool tileInView) {
        areas->Culling(view, tileInView);
        size_t visible = 0;
        for (uint32_t type = 0; type < Z::kAREA_NUM_TYPES; ++type) {
            if (Z::IsBorder(type)) continue;
            visible += static_cast<size_t>(std::ranges::count(areas->GetAreas(type), true, &CAraData::visible));
        }
        return visible;
    };
    TestMapView view;
    const size_t all = count(view, false);
    EXPECT_GT(all, 5u);
    view.hiddenType = SampleArea::Building;
    EXPECT_EQ(count(view, false), all - areas->GetAreas(SampleArea::Building).size());
    view.visible = {0, 0, 1, 1};
    EXPECT_EQ(count(view, false), 0u);
    // With the whole tile in view the rectangle no longer excludes areas, but the hidden type
    // stays hidden.
    EXPECT_EQ(count(view, true), all - areas->GetAreas(SampleArea::Building).size());
}

TEST_F(AraTileData, DashesAreAsLongAsTheirGaps) {
    static constexpr vec2i kLine[] = {{0, 0}, {15, 0}, {15, 20}};
    z48std::vector<vec2i> dashes;
    ASSERT_TRUE(CBORAraData::ComputeStippleLineSegments(kLine, 10, dashes));
    // Results are in 1/32 of a unit: 10 becomes 320. The gap takes 160 up to the corner and 160
    // after it, so the next dash runs from 480, 160 to 480, 480.
    EXPECT_EQ(dashes, (z48std::vector<vec2i>{{0, 0}, {320, 0}, {480, 160}, {480, 480}}));
    ASSERT_TRUE(CBORAraData::ComputeStippleLineSegments(kLine, 20, dashes));  // round the corner
    // A dash of 640 is longer than the 480 before the corner, so it is given as two pairs that
    // meet there.
    EXPECT_EQ(dashes, (z48std::vector<vec2i>{{0, 0}, {480, 0}, {480, 0}, {480, 160}}));
    static constexpr vec2i kSlanted[] = {{0, 0}, {3, 3}};
    ASSERT_TRUE(CBORAraData::ComputeStippleLineSegments(kSlanted, 3, dashes));
    EXPECT_EQ(dashes, (z48std::vector<vec2i>{{0, 0}, {68, 68}}));  // 67.9
    ASSERT_TRUE(CBORAraData::ComputeStippleLineSegments(kLine, 0.1f, dashes));
    EXPECT_GT(dashes.size(), 300u);
    static constexpr vec2i kLong[] = {{0, 0}, {20001, 0}};
    ASSERT_TRUE(CBORAraData::ComputeStippleLineSegments(kLong, 10, dashes));
    // One pair instead of about 1000 dashes: a line this long is left whole.
    EXPECT_EQ(dashes.size(), 2u);
    EXPECT_FALSE(CBORAraData::ComputeStippleLineSegments(kLine, 0.05f, dashes));
    // A refused length also empties what the call before left in the vector.
    EXPECT_TRUE(dashes.empty());
}

}  // namespace
