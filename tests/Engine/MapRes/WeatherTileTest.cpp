/*
 * Covers the numbering of the cells that divide the world, and the tile that holds the weather of
 * a cell's stations. Keys and rectangles are converted both ways; a tile is written to memory,
 * read back and asked for icons at set times of day. Damaged streams and the moment of expiry
 * follow.
 */
#include "Engine/MapRes/WeatherTile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

using WeatherTile = PlatformTest;

TEST_F(WeatherTile, HasItsPlaceInTheWorld) {
    EXPECT_EQ(WeatherTileKey({0, 0}), 16512u);
    const vec2i berlin(1340000, 5250000);
    const uint32_t key = WeatherTileKey(berlin);
    // A cell is 140625 wide and counted from (-18000000, -9000000): 19340000 / 140625 gives column
    // 137, 14250000 / 140625 gives row 101.
    EXPECT_EQ(key, 137u + 101 * 256);
    const z48PEnvelopei cell = WeatherTileRect(key);
    EXPECT_TRUE(cell.Contains(berlin));
    EXPECT_EQ(cell.GetSize(), vec2i(140625, 140625));
    // The eastern end would be column 256, which wraps round to column 0 of the same row.
    EXPECT_EQ(WeatherTileKey({18000000, 0}), 64u << 8);

    EXPECT_THAT(WeatherTileKeysInRect(cell), testing::ElementsAre(key));
    // One unit more to the west and north adds a column and a row, so four cells are met, listed
    // row by row.
    const z48PEnvelopei more(cell.minX - 1, cell.minY, cell.maxX, cell.maxY + 1);
    EXPECT_THAT(WeatherTileKeysInRect(more), testing::ElementsAre(key - 1, key, key + 255, key + 256));
    EXPECT_EQ(WeatherTileKeysInRect({-40000000, -40000000, 40000000, 40000000}).size(), 256u * 128);
}

TEST_F(WeatherTile, KeepsTheWeatherOfStations) {
    TWeatherTile tile;
    tile.key = 16512;
    tile.expiry = z48PTime(5);
    tile.stamp = z48PTime(6);
    tile.nodes = {{-7, false, {620}}, {8, true, {621, 622, 623, 624}}};
    z48PBinMem stream(0u);
    ASSERT_TRUE(tile.WriteToStream(stream));
    // The header takes 24 bytes. A node takes 9 and 4 more for each icon: 13 with one, 25 with
    // four.
    EXPECT_EQ(stream.GetSize(), 24 + 13 + 25);

    TWeatherTile read;
    ASSERT_TRUE(stream.SeekToBegin() && read.ReadFromStream(stream));
    EXPECT_EQ(read.key, tile.key);
    EXPECT_EQ(read.expiry.GetMicroseconds(), 5);
    EXPECT_EQ(read.stamp.GetMicroseconds(), 6);
    EXPECT_EQ(read.FindNode(0), nullptr);
    ASSERT_TRUE(read.FindNode(-7) && read.FindNode(8));

    TestClock clock;
    const int64_t midnight = TestClock::kStart - z48PTime::GetTimeOfDay(true);
    constexpr int64_t kMinute = 60 * z48PTime::kPerSecond;
    // Four icons share the day in steps of 360 minutes, so minute 359 still has the first and 360
    // the second. A single icon holds all day.
    for (const auto& [minute, icon] : {std::pair(0, 621), {359, 621}, {360, 622}, {720, 623}, {1439, 624}}) {
        clock.SetWall(midnight + minute * kMinute);
        EXPECT_EQ(read.FindNode(8)->GetCurrentIcon(), icon) << minute;
        EXPECT_EQ(read.FindNode(-7)->GetCurrentIcon(), 620);
    }

    // Neither half a file nor a count that the file can't hold.
    ASSERT_TRUE(stream.SetSize(24 + 13 + 20) && stream.SeekToBegin());
    EXPECT_FALSE(read.ReadFromStream(stream));
    // Byte 20 is where the count of nodes stands, the last field of the header.
    ASSERT_TRUE(stream.Seek(20, z48PStream::Begin) && stream.Write(UINT32_MAX) && stream.SeekToBegin());
    EXPECT_FALSE(read.ReadFromStream(stream));
}

TEST_F(WeatherTile, ExpiresAMillisecondAfterItsTime) {
    TestClock clock;
    TWeatherTile tile;
    tile.expiry = z48PTime(TestClock::kStart);
    EXPECT_FALSE(tile.IsExpired());
    clock.Advance(999);
    EXPECT_FALSE(tile.IsExpired());
    clock.Advance(1);
    EXPECT_TRUE(tile.IsExpired());
}

}  // namespace
