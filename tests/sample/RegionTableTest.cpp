// Places that are not the sample town, through the writers and back through the engine's readers.
#include "sample/map/region/RegionTable.h"

#include <gtest/gtest.h>

#include "Engine/MapRes/AraTileData.h"
#include "Platform/Geometry/Polygon2D.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "sample/map/StoredMap.h"
#include "sample/map/writers/Outlines.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/MapReader.h"
#include "tests/support/map/RouteNet.h"

namespace {

// A high street of 1 km with a ring at its end, far to the south-west. The edge of a tile lies a unit before its end.
constexpr char kTinyTable[] = R"(# a comment
region|Cabo|CHL|Chile|Chili|-7091000,-5316000|-7089000,-5314000
district|0|Canton|-|Cabo|-|6200|-7090000,-5315000
street|0|0|Calle Mayor|Grand-Rue|-
street|1|0|-|-|-
junction|0|-7090500,-5315500
junction|1|-7089999,-5314600
link|0|0|MainRoad|Both|toll|89|0|1|-|1-99|-7090500,-5315500 -7090500,-5314600 -7089999,-5314600
link|1|1|Street|Forward|roundabout|30|1|1|-|-|-7089999,-5314600 -7089950,-5314620 -7089950,-5314580 -7089999,-5314600
sign|0|1|7|-|Puerto
turn|1|0|1
area|Building|Kiosko|-|3|-7090400,-5315400 -7090396,-5315400 -7090396,-5315396 -7090400,-5315396
point|Simple|7|Café|-|-7090490,-5315400|0|0|5|-|-
)";

// Writes a table into a temporary folder and loads it from there. A test that loads twice
// overwrites the first file, and m_error holds what the loader last said.
class RegionTable : public testing::Test {
protected:
    std::optional<SampleRegion> Load(std::string table) {
        // The loader wants tabs, while the tables here are written with bars to be legible. Each
        // bar is replaced, so no text in a table can contain one.
        std::ranges::replace(table, '|', '\t');
        WriteFile(m_folder / "place.tsv", table);
        return LoadRegion(m_folder / "place.tsv", &m_error);
    }

    // Declared first, so that it is set up before the other members and outlives them.
    TestPlatform m_platform;
    TempFolder m_folder;
    std::string m_error;
};

// The table has two links, but the region has six: the street is cut into three parts where it
// crosses tiles, and so is the ring, whose single link begins and ends at junction 1. The sums
// over the parts have to give what the table said of the whole.
TEST_F(RegionTable, ComesBackOutOfTheMap) {
    std::optional<SampleRegion> region = Load(kTinyTable);
    ASSERT_TRUE(region) << m_error;
    // Has to be set before SampleMap is made, which writes the tiles from the region.
    region->finestLevel = SampleRegion::kRealDepth;
    const SampleMap files(*region);
    MapReader reader(files);
    C3DFile file(reader.GetMapId());
    ASSERT_TRUE(file.Init(&reader, nullptr));

    uint32_t length = 0, parts = 0, ringParts = 0, signs = 0, manoeuvres = 0;
    int32_t houses = 0;
    for (size_t i = 0; i < region->links.size(); ++i) {
        // linkPlaces runs parallel to the links of the region and tells in which tile and record
        // each was written.
        const TLinkRef link{files.linkPlaces[i].record, files.linkPlaces[i].tile};
        TLinkRoutingData route;
        TLinkAllData drawn;
        TLocAddressRecord address;
        ASSERT_TRUE(file.ReadLinkRouteData(route, link));
        ASSERT_EQ(file.ReadLinkDraw(link, kRLT_POINTS | kRLT_SIGNS | kRLT_ADDRESS, drawn, &address), IReader::Success);
        signs += static_cast<uint32_t>(drawn.signs.size());
        manoeuvres += route.manoeuvreCount;
        if (region->links[i].roundabout) {
            ++ringParts;
            continue;
        }
        ++parts;
        length += route.length;
        // The table says 89, which comes back as 90.
        EXPECT_EQ(drawn.speedAlong, 90);
        EXPECT_TRUE(route.attributes & 0x0400) << "toll";
        if (!drawn.hasHouses) continue;
        // They stand on the right of the way to the north and east, and so on the left of the way back.
        const auto& [first, last] = std::pair(address.left.houses.first, address.left.houses.last);
        EXPECT_TRUE(address.right.houses.IsEmpty() && first >= last);
        EXPECT_TRUE(drawn.points.back().x < drawn.points.front().x || drawn.points.back().y > drawn.points.front().y);
        // One side of the street has every second number, so a part from 99 down to 51 would count
        // (99 - 51) / 2 + 1 = 25 houses. All parts together have to give the 50 odd numbers of
        // 1-99.
        houses += (first - last) / 2 + 1;
    }
    // In metres. The street runs 900 units of 1/100000 degree to the north, about 1002 m, and then
    // 501 to the east, which at 53 degrees south are only about 334 m.
    EXPECT_NEAR(length, 1002 + 334, 2);
    EXPECT_EQ(std::tuple(parts, ringParts, signs, manoeuvres, houses), std::tuple(3u, 3u, 1u, 2u, 50));

    // The middle of the kiosk, a square with sides of four units.
    const TTileId tile = files.GetTileAt({-7090398, -5315398}, SampleRegion::kRealDepth - 1);
    OpenedMap& map = reader.map;
    CAraTileData areas;
    ASSERT_TRUE(areas.Load(map.database.GetMapBaseValues(), map.GetContext(tile),
                           z48PByteCursor(map.database.ReadSection(tile, map.GetHeader(tile).areas))));
    EXPECT_TRUE(areas.IsPointInArea(SampleArea::Building, {-7090398, -5315398})) << "however small";
}

TEST_F(RegionTable, RoadsHaveTheirNamesAndTheSideThatPeopleDriveOn) {
    for (const auto& [country, isLeft] : {std::pair("CHL", false), std::pair("MLT", true)}) {
        std::string table = kTinyTable;
        table.replace(table.find("CHL"), 3, country);
        // The new name begins with a digit itself, and the street has the number 7 in its last
        // column. The number is expected in front of the name, and the second name, Grand-Rue, is
        // not part of the result.
        const std::string name = "Calle Mayor|Grand-Rue|-";
        const std::optional<SampleRegion> region =
            Load(table.replace(table.find(name), name.size(), "3rd Street|Grand-Rue|7"));
        ASSERT_TRUE(region) << m_error;
        const SampleMap files(*region);
        MapReader reader(files);
        C3DFile file(reader.GetMapId());
        ASSERT_TRUE(file.Init(&reader, nullptr));
        TLinkAllData road;
        const TLinkRef link{files.linkPlaces[0].record, files.linkPlaces[0].tile};
        ASSERT_EQ(file.ReadLinkDraw(link, kRLT_NAME | kRLT_NAMETEXT, road, nullptr), IReader::Success);
        EXPECT_EQ(road.leftHandTraffic != 0, isLeft) << country;
        EXPECT_EQ(CHelperFunctions::_ProcessLinkName(road.name), 1);
        EXPECT_EQ(ToText(road.name), u"7, 3rd Street");
    }
}

// The carriageways run at y 500 eastwards and at y 515 westwards, each split at x 200 where the
// side road crosses. Of the seven links only the sixth, the 15 units from one carriageway to the
// other, lies inside the junction. The letters follow the order in which the links were added.
TEST_F(RegionTable, WhoCrossesADividedRoadIsInsideTheJunctionBetweenItsCarriageways) {
    RouteNet net;
    const auto add = [&](const vec2d& from, const vec2d& to, bool isDivided) {
        SampleLink& link = net.Add({from, to});
        link.street = isDivided;
        link.carriageway = isDivided;
        if (isDivided) link.way = SampleLink::Forward;
    };
    add({100, 500}, {200, 500}, true);
    add({200, 500}, {300, 500}, true);
    add({300, 515}, {200, 515}, true);
    add({200, 515}, {100, 515}, true);
    add({200, 400}, {200, 500}, false);
    add({200, 500}, {200, 515}, false);
    add({200, 515}, {200, 535}, false);
    FinishRoads(net);
    const SampleMap files(net);
    MapReader reader(files);
    C3DFile file(reader.GetMapId());
    ASSERT_TRUE(file.Init(&reader, nullptr));
    std::string inside;
    for (const auto& place : files.linkPlaces) {
        TLinkAllData drawn;
        ASSERT_EQ(file.ReadLinkDraw({place.record, place.tile}, kRLT_POINTS, drawn, nullptr), IReader::Success);
        inside += drawn.traits & TRoadTraits::InJunction ? 'x' : '-';
    }
    EXPECT_EQ(inside, "-----x-");
}

TEST_F(RegionTable, TellsTheLineThatIsWrong) {
    const struct {
        std::string sound, wrong;
        int32_t line;
    } cases[] = {{"CHL", "XYZ", 2},
                 {"street|1|0", "street|2|0", 5},
                 {"junction|0|-7090500", "junction|0|-7190500", 6},
                 {"89|0|1", "89|0|2", 8},
                 {"1-99", "1-98", 8},
                 {"|-7090500,-5315500 ", "|-7090501,-5315500 ", 8},
                 {"turn|1|0|1", "turn|1|0|0", 11},
                 {"|0|0|5|-|-", "|0|0|5", 13}};
    for (const auto& [sound, wrong, line] : cases) {
        std::string table = kTinyTable;
        // Only the first match is replaced, so the sound text has to be long enough to occur first
        // in the line that is meant.
        EXPECT_FALSE(Load(table.replace(table.find(sound), sound.size(), wrong))) << wrong;
        EXPECT_EQ(m_error, m_folder / "place.tsv: line " + std::to_string(line) + " is wrong");
    }
    // A file that does not exist gives no region either, and the message may be left out.
    EXPECT_FALSE(LoadRegion(m_folder / "none.tsv"));
}

// Two squares of 40 by 40 are joined by a neck 20 long and 2 high. The parts have 1600 each, so
// the neck's own 40 belong to neither.
TEST_F(RegionTable, AnAreaWithANarrowNeckFallsApart) {
    const std::vector<vec2i> bone = {{0, 0},    {40, 0},  {40, 19}, {60, 19}, {60, 0},  {100, 0},
                                     {100, 40}, {60, 40}, {60, 21}, {40, 21}, {40, 40}, {0, 40}};
    const auto parts = FitRing(bone, {{vec2i(), vec2i(1000, 1000)}, 10}, 0);
    ASSERT_EQ(parts.size(), 2u);
    for (const std::vector<vec2i>& part : parts) EXPECT_EQ(z48PGeometry2D::GetPolygonAreaAbs(part), 1600);
}

TEST_F(RegionTable, TheMapAnnouncesItsLargestSection) {
    SampleRegion region = *Load(kTinyTable);
    // The copies all lie in one place and so swell the section of a single tile, which is found
    // below by a corner of the first. Its size has to exceed what 16 bits can hold, or the test
    // would not show that a larger one is announced in full.
    region.areas.resize(10000, region.areas[0]);
    const SampleMap files(region);
    const SampleTile& tile = files.tiles.at(files.GetTileAt(region.areas[0].outline[0], SampleMap::kFinestLevel - 1));
    ASSERT_GT(tile.areas.size(), 1u << 16);
    EXPECT_EQ(files.ReadBaseValues().GetLargestSection(), tile.areas.size());
}

// Works on its own copy. Junctions and the points of links have to move by the same way, since a
// link begins and ends exactly where its junctions are.
SampleRegion Move(SampleRegion region, const vec2i& way) {
    region.area = {region.area.GetMin() + way, region.area.GetMax() + way};
    for (SampleDistrict& district : region.districts) district.centre += way;
    for (SampleJunction& junction : region.junctions) junction.position += way;
    for (SamplePoint& point : region.points) point.position += way;
    for (SampleLink& link : region.links) {
        for (vec2i& point : link.points) point += way;
    }
    for (SampleArea& area : region.areas) {
        for (vec2i& point : area.outline) point += way;
    }
    return region;
}

// A place p moved by -2p lands on -p, as 5 - 10 gives -5. The town is shifted, not mirrored, and
// at the opposite latitude a degree of longitude is as long as before, so the pictures can be
// compared pixel by pixel.
TEST(MovedTown, LooksTheSameInTheSouthWestOfTheGlobe) {
    constexpr int32_t kLevels[] = {TestMap::kTownLevel, 90, 100};
    constexpr z48Api::TRect kScreen[] = {{0, 0, 320, 240}};  // names go by where tiles cut their streets
    std::vector<std::vector<uint32_t>> pictures;
    {
        TestMap map;
        map.GetPreferences().SetNoLabelsRectangles(kScreen);
        for (const int32_t level : kLevels) {
            map.ShowTown(level);
            pictures.push_back(map.surface.Read());
        }
    }
    TestPhone phone;
    {
        // Lives only while the region is written and is gone before the phone starts.
        const TestPlatform platform;
        ASSERT_TRUE(InstallRegion(phone / "", Move(GetSampleRegion(), GetTownPlace({}) * -2)));
    }
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    TestMap map(phone);
    map.GetPreferences().SetNoLabelsRectangles(kScreen);
    for (size_t i = 0; i < pictures.size(); ++i) {
        map.Show(-TestMap::kTownLatitude, -TestMap::kTownLongitude, kLevels[i]);
        // Allows for 767 of the 76800 pixels, just under one percent.
        EXPECT_LT(map.CountChangedPixels(pictures[i]), 320 * 240 / 100) << kLevels[i];
    }
}

TEST(InstalledRegion, IsFollowedByItsNextVersion) {
    const TestPhone phone;
    const TestPlatform platform;
    EXPECT_EQ(GetNextMapVersion(phone / "Data"), 1U) << "no map";
    ASSERT_TRUE(InstallRegion(phone / "", GetSampleRegion(), 7));
    EXPECT_EQ(GetNextMapVersion(phone / ""), 8U);
    // Leaves a damaged file, whose version need not be legible. The next one then has to be higher
    // than 8, which would do after version 7.
    std::filesystem::resize_file(phone / kInstalledRegion, 1000);
    EXPECT_GT(GetNextMapVersion(phone / ""), 8U) << "a phone may know any version of the damaged one";
}

}  // namespace
