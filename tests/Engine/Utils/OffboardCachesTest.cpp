/*
 * Checks that a tile maps to its zone and its place there, and back again, and how many tiles a
 * zone may hold for a given finest level.
 */
#include "Engine/Utils/OffboardCaches.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

using TPlace = TZoneLayout::TPlace;

TEST(ZoneLayout, PutsEachTileIntoItsZone) {
    TZoneLayout layout;
    ASSERT_TRUE(layout.Init(14));
    const struct {
        TTileId tile;
        TPlace place;
    } cases[] = {
        {{0, 0, 0}, {{0, 0, 0}, 20}},          {{3, 1, 2}, {{0, 0, 0}, 7}},
        {{5, 3, 2}, {{1, 0, 0}, 13}},          {{2, 1, 1}, {{1, 0, 0}, 18}},
        {{9, 4, 3}, {{9, 4, 3}, 20}},          {{1000, 2000, 10}, {{62, 125, 6}, 87048}},
        {{62, 125, 6}, {{62, 125, 6}, 87380}}, {{8191, 8191, 14}, {{31, 31, 6}, 65535}},
    };
    // A zone numbers its finest level first, row by row, and then the coarser ones. With 16 + 4 +
    // 1 tiles, {3, 1, 2} gets 1 * 4 + 3 = 7, {2, 1, 1} gets 16 + 1 * 2 + 0 = 18, and the top tile
    // gets 20, so that 21 is no place any more.
    for (const auto& [tile, place] : cases) {
        EXPECT_EQ(layout.GetZone(tile), place) << std::hex << tile.GetWord();
        EXPECT_EQ(layout.GetTileId(place.zone, place.index), tile) << std::hex << tile.GetWord();
    }
    EXPECT_FALSE(layout.GetTileId({0, 0, 0}, 21).IsValid());
    EXPECT_FALSE(layout.GetTileId({}, 0).IsValid());
    EXPECT_FALSE(layout.GetZone({}).zone.IsValid());
    EXPECT_FALSE(layout.GetZone({0, 0, 15}).zone.IsValid());
}

TEST(ZoneLayout, KnowsItsLargestZoneForEachDepth) {
    TestPlatform platform;
    const struct {
        uint32_t finestLevel;
        uint32_t tiles;  // 0: no layout
    } cases[] = {{5, 0}, {6, 21}, {8, 21}, {10, 341}, {14, 87381}, {15, 0}};
    for (const auto& [finestLevel, tiles] : cases) {
        TZoneLayout layout;
        EXPECT_EQ(layout.Init(finestLevel), tiles != 0) << finestLevel;
        EXPECT_EQ(layout.GetMaxTilesPerZone(), tiles) << finestLevel;
    }
}

}  // namespace
