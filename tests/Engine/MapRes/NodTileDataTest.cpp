/*
 * Loads the point tables of map tiles and compares them with the sample region they were made
 * from: positions, names in two languages, districts, search texts and visibility. Load reads a
 * table out of an opened map, Find looks up the node of a sample point, and CheckPoints walks
 * through the region with a getNodes that loads on first need. One test writes a table byte by
 * byte instead, for forms of a record that the region lacks. Tables are kept between passes, so
 * names read in one language have to be cleared before the next.
 */
#include "Engine/MapRes/NodTileData.h"

#include <gtest/gtest.h>

#include "tests/support/Engine/TestMapView.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

class NodTileData : public PlatformTest {
protected:
    static std::unique_ptr<CNodTileData> Load(OpenedMap& map, TTileId id) {
        auto nodes = std::make_unique<CNodTileData>();
        // EXPECT and not ASSERT, which would need a function that returns nothing.
        EXPECT_TRUE(
            nodes->Load(map.GetContext(id), z48PByteCursor(map.database.ReadSection(id, map.GetHeader(id).nodes))));
        return nodes;
    }
};

// The point of the table that a node stands for.
CNodData* Find(CNodTileData& nodes, const SamplePoint& point, int32_t tolerance) {
    for (CNodData& node : nodes.GetNodes(point.type)) {
        const vec2i way = node.position - point.position;
        // The larger of the two offsets counts. With a tolerance of 4 a node at (4, -4) from the
        // point matches, and one at (5, 0) does not.
        if (std::max(std::abs(way.x), std::abs(way.y)) <= tolerance && node.category == point.category) return &node;
    }
    return nullptr;
}

template <class GetNodes>
void CheckPoints(OpenedMap& map, uint32_t level, GetNodes&& getNodes) {
    for (const char* language : {"deu", "fra"}) {
        map.userLanguage = TLanguageCode::FromString(language);
        // Where the sample has no French name, the German one is expected for French users too.
        const auto choose = [&](const SampleName& name) {
            return language[0] == 'f' && !name.french.empty() ? name.french : name.german;
        };
        for (const SamplePoint& point : map.files.region.points) {
            // Simple points are looked for on the finest level only.
            if (point.type == SamplePoint::Simple && level < SampleMap::kFinestLevel) continue;
            CNodTileData& nodes = getNodes(map.files.GetTileAt(point.position, level));
            // The table may come from an earlier pass and still keep its names in the other
            // language.
            nodes.ClearNames();
            // Coarser levels store positions less exactly. One level above the finest allows 2 <<
            // 1 = 4 map units, and the finest allows none.
            const int32_t tolerance = level == SampleMap::kFinestLevel ? 0 : 2 << (SampleMap::kFinestLevel - level);
            CNodData* const node = Find(nodes, point, tolerance);
            ASSERT_TRUE(node) << point.position.x << ", " << point.position.y;
            EXPECT_EQ(ToText(node->GetName(map.database)), choose(point.name));
            EXPECT_EQ(node->GetName(map.database).data(), node->GetName(map.database).data());  // kept
            if (level < SampleMap::kFinestLevel) {
                // Points of coarser tiles carry no area, so the district checks below are left to
                // the finest level.
                EXPECT_EQ(node->adminArea, CNodData::kNone);
                continue;
            }
            TAdminNames area;
            ASSERT_TRUE(map.database.GetAdminAreaNames(node->adminArea, node->stringTile, area));
            EXPECT_EQ(area.country, map.files.region.country);
            EXPECT_EQ(ToText(area.names[0]), map.files.region.countryNames[language[0] == 'f' ? 2 : 1]);
            // Climbs from the point's own district through its parents until an index is negative.
            for (int32_t i = point.district; i >= 0; i = map.files.region.districts[i].parent) {
                const SampleDistrict& district = map.files.region.districts[i];
                // Entry 0 is the country, so districts start one higher, and what lies deeper than
                // level 3 shares the last entry. A district of level 2 is found at 3, one of level
                // 5 at 4.
                const size_t adminLevel = std::min(4, district.level + 1);
                EXPECT_EQ(ToText(area.names[adminLevel]), choose(district.name));
                // The shift binds tighter than the mask, so this tests the bit of that level.
                EXPECT_TRUE(area.present >> adminLevel & 1);
            }
        }
    }
}

TEST_F(NodTileData, TellsWhatTheTableTells) {
    // 0 takes the ordinary sample region, and 1000 a large one made with that many links.
    for (const size_t links : {0, 1000}) {
        const SampleRegion region = links ? MakeLargeRegion(links) : GetSampleRegion();
        const SampleMap files(region);
        OpenedMap map(files);
        std::map<TTileId, std::unique_ptr<CNodTileData>> tiles;
        const auto getNodes = [&](TTileId id) -> CNodTileData& {
            std::unique_ptr<CNodTileData>& nodes = tiles[id];
            // The lookup above leaves a null pointer for a new tile. Later calls get the same
            // table, with the names it has kept.
            if (!nodes) nodes = Load(map, id);
            return *nodes;
        };
        CheckPoints(map, SampleMap::kFinestLevel, getNodes);
        CheckPoints(map, SampleMap::kFinestLevel - 1, getNodes);
    }
}

// What the sample region has none of.
TEST_F(NodTileData, ReadsEveryFormOfARecord) {
    ByteWriter section;
    // The section holds one list per type, in the order of the types, each led by its count. These
    // zeros are the empty lists before Unused.
    section.bytes.append(CNodTileData::Unused, 0);
    section.WriteCompact16(1).WriteCompact16(20).WriteCompact16(20).WriteCompact(4).WriteCompact16(0);  // passed over
    // One less than the difference, because the count of Unused has been written already.
    section.bytes.append(CNodTileData::Information - CNodTileData::Unused - 1, 0);
    section.WriteCompact16(4);
    const auto add = [&](uint32_t x, uint32_t y, uint8_t subCategory, const std::string& code) {
        // The low bit of y is set here, and a sub-category byte follows. The record passed over
        // above has it clear and goes straight on to its name.
        section.WriteCompact16(x << 1).WriteCompact16(y << 1 | 1).Write<uint8_t>(subCategory).WriteBytes(code);
        // The low two bits tell how many names follow the first, so 7 << 2 | 3 is name 7 with 8, 9
        // and 10 behind it. The node keeps three of the four, but the last must still be read to
        // reach the area, 5.
        section.WriteCompact(7 << 2 | 3).WriteCompact(8).WriteCompact(9).WriteCompact(10).WriteCompact16(5);
    };
    add(1024, 0, 0x02, "");  // on the edges
    // The first byte tells the length as well: 0x41 adds only 0x01 to the code and two bytes
    // follow, which makes 0x010203. The single byte 5 further down is a whole code.
    add(10, 20, 0x11, "\x41\x02\x03");
    add(10, 20, 0x20, "");
    add(10, 20, 0x10, std::string(1, 5));
    section.WriteCompact16(3);  // of the type that is only counted

    TTileHeader header, parent;
    header.id = {0, 0, 6};
    parent.id = {0, 0, 5};
    // Names and areas are found from the header given as names, here the parent's. Name 7 becomes
    // 100 + 7 = 107, and area 5 becomes 1000 + 5 = 1005.
    parent.strings = {.position = 100, .offset = 0, .size = 50};
    parent.administrative = {.position = 1000, .offset = 0, .size = 50};
    const TTileContext tile = {.header = header, .rect = {0, 0, 1024, 1024}, .finestLevel = true, .names = parent};
    CNodTileData nodes;
    ASSERT_TRUE(nodes.Load(tile, {section.bytes.data(), section.bytes.size()}));
    const std::span<CNodData> read = nodes.GetNodes(CNodTileData::Information);
    ASSERT_EQ(read.size(), 4u);
    // Written as x 1024 and y 0. Both end up at 1023, the last place inside a tile that ends at
    // 1024, and y counts against the direction of the map.
    EXPECT_EQ(read[0].position, vec2i(1023, 1023));
    EXPECT_EQ(read[0].category, CNodData::Article);
    EXPECT_EQ(read[1].category, CNodData::WeatherStation);
    EXPECT_EQ(read[1].stationCode, 0x010203u);
    EXPECT_EQ(read[2].category, 0);
    EXPECT_EQ(read[3].stationCode, 5u);
    EXPECT_EQ(read[3].names, (std::array<uint32_t, 3>{107, 108, 109}));
    EXPECT_EQ(read[3].adminArea, 1005u);
    EXPECT_TRUE(nodes.GetNodes(CNodTileData::Unused).empty());

    CNodTileData cut;
    // Four bytes less end the section within the last record. Load fails, but the three nodes read
    // before it stay.
    EXPECT_FALSE(cut.Load(tile, {section.bytes.data(), section.bytes.size() - 4}));
    EXPECT_EQ(cut.GetNodes(CNodTileData::Information).size(), 3u);
    EXPECT_EQ(m_log.Count("Error parsing area for tile"), 1u);
}

TEST_F(NodTileData, BehindLocalNamesTheTranslatedOnesAreFound) {
    OpenedMap map;
    const auto& points = map.files.region.points;
    const SamplePoint& town = *std::ranges::find(points, u"Vallorne", [](const auto& at) { return at.name.french; });
    const auto nodes = Load(map, map.files.GetTileAt(town.position, SampleMap::kFinestLevel));
    CNodData& node = *Find(*nodes, town, 0);
    map.userLanguage = TLanguageCode::FromString("qaa");
    // Reading the label first makes the node keep its local name, so the search below has to look
    // beyond it to find the French one. The searched text is in lower case.
    ASSERT_EQ(ToText(node.GetName(map.database)), town.name.german);
    EXPECT_TRUE(node.HasText(map.database, u"vallorne"));
    EXPECT_FALSE(node.HasText(map.database, u"valais"));
}

TEST_F(NodTileData, MarksWhatIsVisible) {
    OpenedMap map;
    const TTileId id(29, 26, 6);
    const std::unique_ptr<CNodTileData> nodes = Load(map, id);
    using enum ETileRelation;
    const auto count = [&](const TestMapView& view, bool tileInView, ETileRelation relation) {
        // Culling sets the marks anew each time, so the counts do not depend on the order of the
        // calls.
        nodes->Culling(view, map.database, tileInView, relation);
        size_t visible = 0;
        for (uint32_t type = 0; type < CNodTileData::m_nbNodeTypes; ++type) {
            visible += static_cast<size_t>(std::ranges::count(nodes->GetNodes(type), true, &CNodData::visible));
        }
        return visible;
    };
    const TestMapView all;
    const size_t places = nodes->GetNodes(SamplePoint::Town).size(), pois = nodes->GetNodes(SamplePoint::Simple).size();
    const size_t important = nodes->GetNodes(SamplePoint::Important).size();
    ASSERT_GT(pois, 5u);
    // The relation decides here: the same view shows all points for Outside and none for Inside.
    EXPECT_EQ(count(all, true, Outside), places + pois + important);
    EXPECT_EQ(count(all, true, Inside), 0u);
    TestMapView view;
    view.farFrom = INT32_MIN;
    EXPECT_EQ(count(view, true, Outside), places + pois + important);
    // The distance limit touches only the points of a tile that is Partly covered, as Outside has
    // just shown them all.
    EXPECT_EQ(count(view, true, Partly), 0u);
    view = TestMapView();
    view.visible = {0, 0, 1, 1};
    // With tileInView false and a view of one map unit at the origin, no point is left.
    EXPECT_EQ(count(view, false, Outside), 0u);
    view = TestMapView();
    view.hiddenType = SamplePoint::Town;
    view.route = 0;
    // Towns go by the hidden type and simple points by the route, which leaves the important ones.
    EXPECT_EQ(count(view, true, Outside), important);
    view = TestMapView();
    for (const char16_t* text : {u"krone", u"marktgasse<"}) {
        view.poiFilter = text;
        // Towns are not filtered, so one match on top of them is the least, and fewer than all
        // simple points may pass.
        EXPECT_GE(count(view, true, Outside), places + 1);
        EXPECT_LT(count(view, true, Outside), places + pois);
    }
    nodes->GetNodes(SamplePoint::Important).front().category = CNodData::WeatherStation;
    EXPECT_TRUE(nodes->CullingPOIs(all, map.database, true, Outside));
}

}  // namespace
