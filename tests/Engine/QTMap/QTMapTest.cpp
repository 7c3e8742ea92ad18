/*
 * Checks how a map rectangle is split into a grid of columns and rows whose tiles are halved at
 * each deeper level. The tests call InitMap, which refuses what it can't divide, and then look
 * tiles up by number, point or rectangle. A tile is written as column, row and level.
 */
#include "Engine/QTMap/QTMap.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

using TileGrid = PlatformTest;

TEST_F(TileGrid, TellsWhereTilesLie) {
    CQTMap map;
    ASSERT_TRUE(map.InitMap({-100, 1000, 603, 1703}, 2, 2, 3));  // tiles of 351, 175, 87 and 43
    // 703 / 2 gives tiles of 351, so the second column would end at 602; it is stretched to 603 to
    // cover the remainder.
    EXPECT_EQ(map.GetTileRect({1, 0, 0}), recti(251, 1000, 603, 1351)) << "up to the edge";
    EXPECT_EQ(map.GetTileRect({3, 1, 2}), recti(161, 1087, 248, 1174));
    EXPECT_EQ(map.GetTileIdAt({161, 1173}, 2), TTileId(3, 1, 2));
    EXPECT_FALSE(map.GetTileIdAt({603, 1000}, 0).IsValid()) << "outside";
    EXPECT_FALSE(map.GetTileIdAt({0, 1000}, 4).IsValid());
    EXPECT_TRUE(map.HasTile({15, 15, 3}));
    EXPECT_FALSE(map.HasTile({16, 0, 3}));
    EXPECT_FALSE(map.HasTile({}));
}

TEST_F(TileGrid, FindsTheTilesThatMeetARectangle) {
    CQTMap map;
    ASSERT_TRUE(map.InitMap({0, 0, 800, 400}, 2, 1, 2));
    const auto find = [&](const recti& rect) {
        std::vector<TTileId> tiles;
        map.ForEachTile(rect, 2, [&](TTileId tile) { tiles.push_back(tile); });
        return tiles;
    };
    EXPECT_EQ(find({110, 10, 190, 90}), std::vector{TTileId(1, 0, 2)});
    EXPECT_EQ(find({100, 10, 200, 90}), (std::vector<TTileId>{{0, 0, 2}, {1, 0, 2}, {2, 0, 2}})) << "it touches two";
    // 800 x 400 in tiles of 100 makes 8 * 4 = 32, however far the rectangle reaches beyond.
    EXPECT_EQ(find({-500, -500, 5000, 5000}).size(), 32u);
    EXPECT_TRUE(find({801, 0, 900, 100}).empty());
}

// Beyond the date line and the poles there is nothing, though the grid goes on.
TEST_F(TileGrid, EndsWithTheWorld) {
    CQTMap map;
    ASSERT_TRUE(map.InitMap({-18000000, -9000000, 22000000, 11000000}, 2, 1, 4));
    EXPECT_TRUE(map.HasTile({1, 0, 0}));
    EXPECT_TRUE(map.HasTile({28, 0, 4}));
    // Tiles of level 4 are 1250000 wide, so column 29 begins at 18250000, past 18000000; column 28
    // begins at 17000000.
    EXPECT_FALSE(map.HasTile({29, 0, 4}));
    EXPECT_FALSE(map.HasTile({0, 15, 4}));
}

TEST_F(TileGrid, RefusesWhatCannotBeDivided) {
    struct Case {
        recti rect;
        uint32_t columns, rows, depth;
    };
    constexpr recti kRect(0, 0, 100000, 100000);
    // 8193 columns would still be 12 units wide, so their number is limited too; 100 units at
    // depth 7 leave 100 / 128 = 0.
    for (const Case& at : {Case{kRect, 0, 1, 1}, Case{kRect, 1, 0, 1}, Case{kRect, 8193, 1, 0}, Case{kRect, 2, 2, 13},
                           Case{kRect, 1, 1, 64}, Case{{0, 0, 100, 100}, 1, 1, 7}, Case{{0, 0, -100, 100}, 1, 1, 0},
                           Case{{INT32_MIN, 0, INT32_MAX, 1}, 1, 1, 0}}) {
        CQTMap map;
        EXPECT_FALSE(map.InitMap(at.rect, at.columns, at.rows, at.depth));
    }
    EXPECT_EQ(m_log.Count("Domain is too small!"), 8u);
}

}  // namespace
