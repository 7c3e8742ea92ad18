/*
 * Checks the links of a road tile from their geometry to their drawing: walking the points,
 * finding the nearest one, splitting stored names, reading house numbers, culling, outlines and
 * one-way arrows. The geometry tests set points by hand, while those for names, houses and culling
 * build a sample map, open it and load a CRoaTileData from it. LinkHouses also adds a special
 * block of house data to the town's tile. The arrow tests draw through the renderer and count the
 * places taken.
 */
#include "Engine/MapRes/Link.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "Engine/MapRes/RoaTileData.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using z48PGeometry2D::ELineSide;
using TOutline = CLink::TOutline;

class Link : public PlatformTest {
protected:
    CLink m_link;
};

TEST_F(Link, IsWalkedFromBothEnds) {
    const vec2i points[] = {{0, 0}, {10, 0}, {10, 10}};
    m_link.SetPoints(points);
    // Position -1 stands before the start in both directions, so the first step gives point 0
    // forwards and point 2, the last, backwards.
    EXPECT_EQ(m_link.GetForwardPos(-1), 0);
    EXPECT_EQ(m_link.GetBackwardPos(-1), 2);
    EXPECT_EQ(m_link.GetForwardVector(1), vec2i(0, 10));
    EXPECT_EQ(m_link.GetBackwardVector(1), vec2i(-10, 0));
    // A position without a point, or without a next point, gives a zero vector and one assertion
    // in the log instead of a read past the points.
    EXPECT_EQ(m_link.GetPoint(3), vec2i());
    EXPECT_EQ(m_link.GetForwardVector(2), vec2i());
    EXPECT_EQ(m_log.Count("Assert - \"nPosID < GetNumPoints()\""), 1u);
    EXPECT_EQ(m_log.Count("Assert - \"CanGetForwardPos(nPosID)\""), 1u);
}

TEST_F(Link, OfARouteHasPointsOfItsOwn) {
    ASSERT_TRUE(m_link.SetMidVerticesBuffer(3));
    // The point is written before Create, which must keep what the buffer holds. Four points do
    // not fit into the buffer of three, so the first Create fails. The second uses two points, (0,
    // 0) and (7, 8), which give the envelope.
    m_link.GetOwnPoints()[1] = {7, 8};
    EXPECT_FALSE(m_link.Create(5, 4));
    ASSERT_TRUE(m_link.Create(5, 2));
    EXPECT_EQ(m_link.record, 5u);
    EXPECT_EQ(m_link.GetNumPoints(), 2u);
    EXPECT_EQ(m_link.GetEnvelope(), recti(0, 0, 7, 8));
}

TEST_F(Link, TellsItsNearestPoint) {
    const vec2i points[] = {{0, 0}, {100, 0}, {100, 100}};
    m_link.SetPoints(points);
    EXPECT_EQ(m_link.GetNearestPoint({90, 40}, false).point, vec2i(100, 40));
    EXPECT_EQ(m_link.GetNearestPoint({90, 40}, false).segment, 1u);
    EXPECT_EQ(m_link.GetNearestPoint({90, 10}, false).segment, 0u);  // both are as near
    // With true, the point goes in and comes out in units 32 times finer: (1601, 64) is about (50,
    // 2) on the line's own scale, and the nearest point keeps the fraction.
    EXPECT_EQ(m_link.GetNearestPoint({1601, 64}, true).point, vec2i(1601, 0));
    EXPECT_EQ(CLink().GetNearestPoint({}, false).distance, INT32_MAX);

    // The factors for x and y are fixed-point numbers with 24 fraction bits. The chord from (0, 0)
    // to (100, 100) becomes (300, 400), whose length is 500. The tolerance of 25 leaves room for
    // an approximate root.
    constexpr int32_t kOne = 1 << 24;
    EXPECT_NEAR(m_link.GetChordLength({3 * kOne, 4 * kOne}), 500, 25);
}

TEST_F(Link, TakesSymbolsAtEqualDistances) {
    const vec2i points[] = {{0, 0}, {60, 0}, {60, 40}};
    m_link.SetPoints(points);
    m_link.flags = CLink::OneWayForward;
    z48std::vector<vec2i> places;
    m_link.GetEvenlySpacedPoints(20, 1, places);
    // The line is 60 + 40 = 100 long. Symbols start half a distance in, at 10, 30, 50, 70 and 90,
    // and the last two lie round the corner. The places are 32 times finer, so 10 becomes 320. A
    // distance of 101 exceeds the line and gives none.
    const z48std::vector<vec2i> expected = {{320, 0}, {960, 0}, {1600, 0}, {1920, 320}, {1920, 960}};
    EXPECT_EQ(places, expected);
    places.clear();
    m_link.GetEvenlySpacedPoints(101, 1, places);
    EXPECT_TRUE(places.empty());
}

// The names of streets as maps write them.
TEST_F(Link, HasNamesOfSeveralKinds) {
    struct TName {
        int32_t kind;
        const char16_t* text;
    };
    // A stored text is a list split at commas, where a leading digit other than 0 gives the kind
    // and a plain name has kind -1. Leading 0 and 0x are dropped, as is the text between two \b.
    // The literal with \x7 is in two pieces because a hex escape would otherwise take in the 0
    // after it. The expected names end in #, which the stored texts do not contain.
    const struct {
        const char16_t* text;
        std::vector<TName> names;
    } cases[] = {
        {u"1A24,Autobahn A24", {{1, u"A24#"}, {-1, u"Autobahn A24#"}}},
        {u"1A1,2E25", {{1, u"A1#"}, {2, u"E25#"}}},
        {u"04. Mai", {{-1, u"4. Mai#"}}},
        {u"\x7"
         u"0,Ringstrasse,0xGasse,3N10",
         {{-1, u"Ringstrasse#"}, {-1, u"Gasse#"}, {3, u"N10#"}}},
        {u"\bkurz\b1A24,lang", {{1, u"A24#"}, {-1, u"lang#"}}},
    };
    const TTileId names(14, 13, 5);
    std::vector<uint32_t> places;
    const SampleMap files(GetSampleRegion(), [&](SampleMap& map) {
        // The list starts empty on each run of this callback, so places[i] belongs to cases[i]
        // even if the map is built more than once.
        places.clear();
        for (const auto& test : cases) places.push_back(map.AddName(map.tiles[names], {test.text}));
    });
    OpenedMap map(files);
    CRoaTileData tile;
    ASSERT_TRUE(tile.LoadUpperLevelsStreets(
        map.database, {map.GetHeader(names), files.GetTileRect(names), false, 1, map.GetHeader(names)}, {}, {}));
    for (size_t i = 0; i < std::size(cases); ++i) {
        CLink link;
        link.name = tile.GetStringPosition(places[i]);
        ASSERT_TRUE(link.FillValidNames(map.database, tile));
        ASSERT_EQ(link.GetValidNames().size(), cases[i].names.size()) << i;
        for (size_t j = 0; j < cases[i].names.size(); ++j) {
            EXPECT_EQ(link.GetValidNames()[j].kind, cases[i].names[j].kind) << i;
            EXPECT_EQ(ToText(link.GetValidNames()[j].name), cases[i].names[j].text);
        }
    }
    // A link whose name was not set is no error: the call succeeds and leaves the list empty.
    ASSERT_TRUE(m_link.FillValidNames(map.database, tile));
    EXPECT_TRUE(m_link.GetValidNames().empty());
}

// In the town, and in a street whose houses are called "N5" and so on.
class LinkHouses : public PlatformTest {
protected:
    static constexpr uint32_t kLevel = SampleMap::kFinestLevel;

    std::string GetNumber(const CRoaTileData& tile, const CLink& link, const vec2i& foot, uint32_t segment, bool left) {
        // The way is turned by 90 degrees to get a point beside the foot: for (100, 0) the left
        // one is (0, 100) away and the right one (0, -100). A link without an address has no
        // sides, so On is expected.
        const vec2i way = link.GetForwardVector(static_cast<int32_t>(segment));
        const vec2i aside = left ? vec2i(-way.y, way.x) : vec2i(way.y, -way.x);
        z48PWString text;
        ELineSide side;
        EXPECT_TRUE(link.GetLinkHouseNo(m_map.database, tile, {foot + aside, foot, segment}, text, side));
        EXPECT_EQ(side, link.address == CLink::kNone ? ELineSide::On : left ? ELineSide::Left : ELineSide::Right);
        return std::string(z48PAString(z48PWTextRef(text)).View());
    }
    bool Load(CRoaTileData& tile, TTileId id) {
        const std::string& section = m_files.tiles.at(id).roads;
        const TTileContext context{m_map.GetHeader(id), m_files.GetTileRect(id), true, 0,
                                   m_map.GetHeader(id.GetParent())};
        return tile.LoadDetailedLevelStreets(m_map.database, context, {section.data(), section.size()},
                                             CRoaTileData::TClasses().set());
    }

    // The order of these members matters. The callback that builds m_files reads m_town and writes
    // m_special, so both must be initialized before it. If m_special came later, its own
    // initializer would reset it to 0.
    const TTileId m_town{29, 26, kLevel};
    uint32_t m_special = 0;  // where the houses of the special street are told
    const SampleMap m_files{GetSampleRegion(), [this](SampleMap& map) {
                                std::string& roads = map.tiles[m_town].roads;
                                // The size before the block is appended is the block's offset in
                                // the town's section.
                                m_special = static_cast<uint32_t>(roads.size());
                                const uint32_t pattern = map.AddName(map.GetNameTile(m_town), {u"N%d%s"});
                                // To the left only, odd, with a pattern.
                                roads += ByteWriter().Write<uint8_t>(0x14).WriteCompact(pattern).WriteCompact(2).bytes;
                                roads += '\0';
                            }};
    OpenedMap m_map{m_files};
};

TEST_F(LinkHouses, NumbersRunFromEndToEnd) {
    // Finds the sample link for a loaded one by its tile and its record within the tile. This
    // relies on linkPlaces and region.links having the same order.
    std::map<std::pair<TTileId, uint32_t>, const SampleLink*> records;
    for (size_t i = 0; i < m_files.linkPlaces.size(); ++i) {
        records[{m_files.linkPlaces[i].tile, m_files.linkPlaces[i].record}] = &m_files.region.links[i];
    }
    for (const auto& [id, stored] : m_files.tiles) {
        if (id.GetLevel() != kLevel) continue;
        // Shifts bind tighter than &, so this takes bits 2 to 6 of roadInfo, a value from 0 to 31:
        // 44 gives 11. The records of loaded links count from the start of the map's data, hence
        // the subtraction below.
        const uint32_t firstRecord = m_map.GetHeader(id).roads.position + (stored.roadInfo >> 2 & 0x1F);
        CRoaTileData tile;
        ASSERT_TRUE(Load(tile, id));
        for (const CLink& link : tile.GetLinks(SampleLink::LocalRoad)) {
            // The lookup with at() throws for an unknown record, where [] would insert a null
            // pointer that is then dereferenced.
            const SampleLink& expected = *records.at({id, link.record - firstRecord});
            for (const bool left : {true, false}) {
                const SampleHouses& houses = left ? expected.left : expected.right;
                // There are three outcomes: no text for a link without an address, a question mark
                // for a side without houses, and otherwise the number, as in "<12> " with its
                // closing space.
                const auto getText = [&](int32_t number) {
                    if (link.address == CLink::kNone) return std::string();
                    return houses.IsEmpty() ? "<?> " : '<' + std::to_string(number) + "> ";
                };
                // The start of the link must give the first number and its end the last. With n
                // points the last segment is n - 2.
                EXPECT_EQ(GetNumber(tile, link, link.GetPoints().front(), 0, left), getText(houses.first));
                EXPECT_EQ(GetNumber(tile, link, link.GetPoints().back(), link.GetNumPoints() - 2, left),
                          getText(houses.last));
            }
        }
    }
}

TEST_F(LinkHouses, NumbersAreWrittenAsTheMapWantsThem) {
    CRoaTileData tile;
    ASSERT_TRUE(Load(tile, m_town));
    const vec2i points[] = {{0, 0}, {100, 0}};
    CLink link;
    link.SetPoints(points);
    // Addresses count from the start of the map's data, so the block's offset is added to the
    // position of the town's roads. The block tells of houses on the left only, so the right side
    // gives a question mark. A number with a pattern has no closing space.
    link.address = m_map.GetHeader(m_town).roads.position + m_special;
    EXPECT_EQ(GetNumber(tile, link, {50, 0}, 0, true), "<N5>");
    EXPECT_EQ(GetNumber(tile, link, {50, 0}, 0, false), "<?> ");
}

TEST_F(Link, IsCulledWithItsTile) {
    OpenedMap map;
    const TTileId town(29, 26, SampleMap::kFinestLevel);
    const std::string& section = map.files.tiles.at(town).roads;
    const recti rect = map.files.GetTileRect(town);
    CRoaTileData tile;
    ASSERT_TRUE(tile.LoadDetailedLevelStreets(map.database,
                                              {map.GetHeader(town), rect, true, 0, map.GetHeader(town.GetParent())},
                                              {section.data(), section.size()}, CRoaTileData::TClasses().set()));
    TestMapView view;
    // Culls into new lists on each call and counts the links of all classes. The settings of the
    // view stay in force from one check to the next, so the order of the checks matters.
    const auto count = [&](bool tileInView, ETileRelation relation) {
        TVisibleLinks visible;
        tile.Culling(view, tileInView, relation, visible);
        size_t links = 0;
        for (const TVisibleLinks::TList& list : visible.all) links += list.size();
        return links;
    };
    const size_t all = count(true, ETileRelation::Outside);
    EXPECT_GT(all, 20u);
    EXPECT_EQ(count(true, ETileRelation::Inside), 0u);
    view.visible = {rect.GetMin(), rect.GetCenter()};
    // With tileInView false the links are tested one by one, and a quarter of the tile holds just
    // some of them. With true that test is skipped, so the same small view lists all of them again
    // below.
    const size_t inView = count(false, ETileRelation::Outside);
    EXPECT_TRUE(inView > 0 && inView < all);
    EXPECT_EQ(count(true, ETileRelation::Outside), all);
    view.farFrom = rect.GetCenter().y;
    // Here the limit at half the tile's height counts, as the tile lies partly beyond it. With
    // Outside, farFrom has no effect.
    const size_t near = count(true, ETileRelation::Partly);
    EXPECT_TRUE(near > 0 && near < all);
    view.lastClass = SampleLink::LocalRoad;
    const size_t important = count(true, ETileRelation::Outside);
    EXPECT_TRUE(important > 0 && important < all);
    // A link of a class that the view leaves out must not carry Visible after the pass.
    EXPECT_FALSE(tile.GetLinks(SampleLink::Street)[0].flags & CLink::Visible);
    view.worldView = true;
    EXPECT_EQ(count(true, ETileRelation::Outside), 0u);
}

TEST(LinkOutlines, FollowTheLine) {
    CLineOffsets offsets;
    offsets.SetLongitudeScale(1);
    offsets.SetWidths(10, 5);
    const vec2i line[] = {{0, 0}, {100, 0}, {200, 50}, {200, -50}};
    const std::span points(line);
    // One outline serves all cases, so each call must replace the points of the one before.
    // Straight gives four points for the line of four, as it leaves out the bends.
    const struct {
        TOutlineForm form;
        size_t length;
        size_t count;  // of the outline's points
    } cases[] = {
        {{}, 2, 6},
        {{ELineDetail::Full, true}, 2, 5},
        {{ELineDetail::Reduced}, 2, 4},
        {{ELineDetail::Straight}, 4, 4},
        {{ELineDetail::Straight, true}, 4, 5},
        {{}, 4, 12},  // the sharp turn has four
    };
    TOutline outline;
    for (const auto& test : cases) {
        ASSERT_TRUE(
            CLink::ComputeMrgnPoints(offsets, CLineOffsets::First, test.form, points.first(test.length), outline));
        EXPECT_EQ(outline.size(), test.count);
    }
    // A straight outline has no second edge. That counts as success with no points, while a line
    // of a single point is an error.
    EXPECT_TRUE(CLink::ComputeMrgnPoints(offsets, CLineOffsets::Second, {ELineDetail::Straight}, points, outline));
    EXPECT_TRUE(outline.empty());
    EXPECT_FALSE(CLink::ComputeMrgnPoints(offsets, CLineOffsets::First, {}, points.first(1), outline));
}

TEST(LinkOutlines, ExactOnesGoOnceAround) {
    const vec2i line[] = {{0, 0}, {100, 0}, {200, 0}};
    TOutline outline;
    ASSERT_TRUE(CLink::ComputeMrgnPointsDontShift(std::span(line).first(2), 10, 1, outline));
    // The outline stays in the line's own units and ends on its first point. The round ends have
    // corners at 45 degrees: 10 * 0.707 gives 7, hence (107, -7).
    const TOutline expected = {{0, -10}, {100, -10}, {107, -7}, {110, 0}, {107, 7}, {100, 10},
                               {0, 10},  {-7, 7},    {-10, 0},  {-7, -7}, {0, -10}};
    EXPECT_EQ(outline, expected);
    ASSERT_TRUE(CLink::ComputeMrgnPointsDontShift(line, 10, 1, outline));
    // The middle point of a straight line appears once on each side: as point 1 on the way out
    // and, after the round end, as point 7 on the way back.
    EXPECT_EQ(outline[1], vec2i(100, -10));
    EXPECT_EQ(outline[7], vec2i(100, 10));

    // However it turns, the edge stays near to the line.
    CLink link;
    // A pointed corner grows with the turn: at 140 degrees it would stand 100 / cos 70 = 292 away
    // from the bend. The limit of 290 thus demands that sharp corners are cut off. Dividing by
    // 57.3 turns degrees into radians.
    for (int32_t angle = 0; angle < 360; angle += 7) {
        const vec2i bent[] = {
            {0, 0}, {1000, 0}, vec2i(1000, 0) + vec2i(vec2d(std::cos(angle / 57.3), std::sin(angle / 57.3)) * 1000)};
        ASSERT_TRUE(CLink::ComputeMrgnPointsDontShift(bent, 100, 1, outline));
        link.SetPoints(bent);
        for (const vec2i& point : outline) EXPECT_LT(link.GetNearestPoint(point, false).distance, 290) << angle;
    }
}

class LinkArrows : public RendererTest {
protected:
    // Of a straight road that is so many arrows long.
    size_t Count(float arrows, uint8_t flags, z48std::vector<recti>& used, int32_t y = 100) {
        CLink::TArrows style;
        style.lineWidth = 3;
        // One arrow is 3 * 4382 / 2048 = 6.42 long, so a road of 40 arrows runs over 257 units
        // from x = 10.
        const float length = 3 * (1986 + 2396) / 2048.0f;
        const vec2i points[] = {{10, y}, {10 + z48Round<int32_t>(arrows * length), y}};
        CLink link;
        link.SetPoints(points);
        link.flags = flags;
        const size_t before = used.size();
        Draw([&] {
            m_renderer.SetColor(z48MakeRgba(255, 255, 255));
            // The arrows are added to an open batch of triangles, so Begin and End must enclose
            // the call.
            m_renderer.GetBuffer().Begin(EBatch::Triangles, true);
            link.RenderStreetDirections(m_view, style, used);
            m_renderer.GetBuffer().End();
        });
        // The list grows by one rectangle per arrow, and earlier rectangles stay in it. Only the
        // growth is counted, so a test can pass the same list again.
        return used.size() - before;
    }

    TestMapView m_view{&m_renderer};
};

TEST_F(LinkArrows, StandAlongTheRoad) {
    const struct {
        float length;
        size_t arrows;
    } cases[] = {{1.4f, 0}, {5, 0}, {7, 1}, {40, 2}};
    for (const auto& [length, arrows] : cases) {
        z48std::vector<recti> used;
        EXPECT_EQ(Count(length, CLink::OneWayForward, used), arrows) << length;
    }
    z48std::vector<recti> used;
    EXPECT_EQ(Count(40, 0, used), 0u);
    EXPECT_EQ(Count(40, CLink::OneWayBackward, used), 2u);
    // The rectangles of the call before still lie on this road, so both arrows are left out. A
    // road 20 units further up is free again.
    EXPECT_EQ(Count(40, CLink::OneWayBackward, used), 0u);  // there is no room
    EXPECT_EQ(Count(40, CLink::OneWayBackward, used, 120), 2u);
}

}  // namespace
