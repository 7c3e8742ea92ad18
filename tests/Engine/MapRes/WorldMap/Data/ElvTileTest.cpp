/*
 * Tests the packing of elevation tiles from the bottom up: first the bit codes of CElvPacker for
 * steps and runs, then whole tiles that go through Pack and Unpack, and last the packing report
 * and the levels by distance. A packed tile without errors is a header word, a 16-bit size and the
 * bit stream of its samples. Some tests compare exact bytes or build records by hand, so a change
 * of the format shows even if packing and unpacking still agree.
 */
#include "Engine/MapRes/WorldMap/Data/ElvTile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Engine/MapRes/WorldMap/Data/ElvBaseStats.h"
#include "Engine/MapRes/WorldMap/Data/ElvPacker.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/TempFolder.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes ToBytes(const z48PBinMem& memory) {
    return {memory.GetBytes().begin(), memory.GetBytes().end()};
}

// The callback gets column and row in this order, and its result is cut to 16 bits. Heights lie
// row by row: sample i is in column i % side and row i / side.
CElvTile MakeTile(uint32_t side, uint32_t errorCount, uint8_t level, auto height) {
    CElvTile tile;
    EXPECT_TRUE(tile.SetSize(side, errorCount));
    tile.level = level;
    for (uint32_t i = 0; i < side * side; ++i) {
        tile.m_ElvData[i] =
            static_cast<int16_t>(height(static_cast<int32_t>(i % side), static_cast<int32_t>(i / side)));
    }
    return tile;
}

}  // namespace

TEST(ElvPacker, StepsTakeTheSmallestClass) {
    // Eight codes of n bits fill n bytes, so a size of 3 + bits means 3 + bits for one value: 15
    // takes 8 bits, 16 already takes 10.
    const std::pair<int16_t, uint32_t> cases[] = {{0, 2},  {1, 2},  {-1, 2},     {2, 3},
                                                  {15, 5}, {16, 7}, {-4095, 14}, {8191, 14}};
    for (const auto& [value, bits] : cases) {
        z48PBinMem memory;
        z48PBitStream out(memory, {}, z48PBitStream::Writing);
        // Eight times the same, so that the bytes tell the bits.
        for (int i = 0; i < 8; ++i) EXPECT_TRUE(CElvPacker::WriteBitStreamVal(value, out));
        EXPECT_TRUE(out.Flush());
        EXPECT_EQ(memory.GetSize(), 3 + bits) << value;
        memory.SeekToBegin();
        z48PBitStream in(memory);
        int16_t read;
        EXPECT_TRUE(CElvPacker::ReadBitStreamVal(read, in));
        EXPECT_EQ(read, value);
    }
    z48PBinMem memory;
    z48PBitStream out(memory, {}, z48PBitStream::Writing);
    EXPECT_FALSE(CElvPacker::WriteBitStreamVal(8192, out));
}

TEST(ElvPacker, FourEqualStepsMakeARun) {
    const int16_t samples[] = {100, 101, 102, 103, 104, 105};
    const std::pair<size_t, Bytes> cases[] = {
        // 100, then three times class 1 with the code of +1, which together are the five bits 10001.
        {4, {100, 0, 0x31, 0x46}},
        // 100, class 0, five steps, and in a byte of its own class 1 and the code of +1.
        {6, {100, 0, 0, 5 << 2, 0x11}},
    };
    // Bits fill a byte from the lowest upwards: 10001 three times and a zero give 0x31 and 0x46.
    for (const auto& [count, expected] : cases) {
        z48PBinMem memory;
        z48PBitStream out(memory, {}, z48PBitStream::Writing);
        EXPECT_TRUE(CElvPacker(false).PackDeltas(std::span(samples).first(count), out));
        EXPECT_EQ(ToBytes(memory), expected) << count;
    }
}

TEST(ElvPacker, RunsStayWithinTheData) {
    // 100, a run of 9 steps, +1; then the run 32767, 9, 1 of errors.
    const Bytes deltas = {100, 0, 0, 9 << 2, 0x11}, errors = {0xFF, 0xFF, 9 << 1, 1 << 1};
    for (const size_t count : {size_t{9}, size_t{10}}) {
        int16_t values[10];
        z48PBinMem deltaStream(deltas), errorStream(errors);
        z48PBitStream deltaBits(deltaStream), errorBits(errorStream);
        // The first value and nine steps make ten heights, so with room for nine the run must be
        // refused. The nine errors need one place less, hence count - 1 below.
        EXPECT_EQ(CElvPacker::UnpackDeltas(std::span(values).first(count), deltaBits), count == 10);
        EXPECT_EQ(CElvPacker::UnpackRLE(std::span(values).first(count - 1), errorBits), count == 10);
    }
    z48PBinMem memory;
    z48PBitStream out(memory, {}, z48PBitStream::Writing);
    // 32767 opens a run in the stream, so it can't be stored as a value.
    const int16_t reserved[] = {32767};
    EXPECT_FALSE(CElvPacker::PackRLE(reserved, out));
}

TEST(ElvTile, ComesBackAsItWent) {
    std::mt19937 random(1);
    for (uint8_t level = 0; level < 8; ++level) {
        CElvTile tile = MakeTile(129, 80, level, [&](int32_t x, int32_t y) {
            return 800 * std::sin(x / 40.0) + 9 * y + static_cast<int32_t>(random() % 7) - 300;
        });
        // About two thirds of the errors are 7 and the others 300, which mixes runs with single
        // values.
        for (int16_t& error : tile.m_Errs) error = random() % 3 ? 7 : 300;
        z48PBinMem memory;
        ASSERT_TRUE(tile.Pack(memory));

        CElvTile read;
        ASSERT_TRUE(read.SetSize(129, 80));
        memory.SeekToBegin();
        ASSERT_TRUE(read.Unpack(memory));
        EXPECT_TRUE(memory.IsEOF());
        EXPECT_EQ(std::tuple(read.min, read.max, read.level), std::tuple(tile.min, tile.max, level));
        EXPECT_EQ(read.m_Errs, tile.m_Errs);
        size_t kept = 0;
        for (size_t i = 0; i < read.m_ElvData.size(); ++i) {
            // Samples that the level leaves out are read as 0. A true height of 0 is skipped as
            // well, hence the tolerance of 30 below.
            if (read.m_ElvData[i] == 0) continue;
            EXPECT_EQ(read.m_ElvData[i], tile.m_ElvData[i]) << i;
            ++kept;
        }
        // The border is kept in full, 4 * 128 samples, and the inner part is thinned by the level.
        // Level 0 gives 512 + 127 * 127 = 16641, the whole tile; level 1 gives 512 + 63 * 63 =
        // 4481; level 7 leaves just the border.
        const size_t inner = 127 >> level;
        EXPECT_NEAR(static_cast<double>(kept), static_cast<double>(4 * 128 + inner * inner), 30) << +level;

        // However short the data is cut, reading ends.
        for (uint32_t size = 0; size < memory.GetSize(); size += 97) {
            z48PBinMem cut(static_cast<const void*>(memory.GetData()), size);
            EXPECT_FALSE(read.Unpack(cut));
        }
    }
}

// By rows a 5 x 5 tile of level 1 is read to the right in rows 0, 2 and 4, and from the last end to the first in rows
// 1 and 3.
TEST(ElvTile, SamplesLieInTurningRows) {
    // Rows 1 and 3 keep only their ends, and row 2 also keeps its middle, 12: 16 border samples
    // and one inner one make 17.
    const int16_t order[] = {0, 1, 2, 3, 4, 9, 5, 10, 12, 14, 19, 15, 20, 21, 22, 23, 24};
    z48PBinMem memory;
    z48PBitStream bits(memory, {}, z48PBitStream::Writing);
    int16_t heights[std::size(order)];
    // The steps 1, 3, 5 and so on all differ, so no run is made. The last height is 100 + 16 * 16
    // = 356, the maximum in the header below.
    for (size_t i = 0; i < std::size(order); ++i) heights[i] = static_cast<int16_t>(100 + i * i);
    ASSERT_TRUE(CElvPacker(false).PackDeltas(heights, bits));
    const Bytes data = ToBytes(memory);

    for (const uint32_t byColumns : {0u, 1u}) {
        z48PBinMem record;
        // The header holds the maximum from bit 1, the minimum from bit 15, the level from bit 28
        // and the reading direction in bit 31.
        record.Write(uint32_t{100 << 15 | 356 << 1 | 1 << 28 | byColumns << 31});
        record.Write(static_cast<uint16_t>(data.size()));
        record.Write(data.data(), static_cast<uint32_t>(data.size()));
        record.SeekToBegin();
        CElvTile tile;
        ASSERT_TRUE(tile.SetSize(5, 0));
        ASSERT_TRUE(tile.Unpack(record));
        EXPECT_EQ(tile.min, 100);
        EXPECT_EQ(tile.max, 356);
        for (size_t i = 0; i < std::size(order); ++i) {
            // By columns the place is mirrored at the diagonal: 9, which is row 1 and column 4,
            // becomes 4 * 5 + 1 = 21.
            const int16_t place = byColumns ? order[i] % 5 * 5 + order[i] / 5 : order[i];
            EXPECT_EQ(tile.m_ElvData[place], heights[i]) << byColumns << ' ' << i;
        }
    }
}

TEST(ElvTile, HeadersOfUnusualTiles) {
    // Higher than a header can tell; the samples keep their height.
    CElvTile peak = MakeTile(3, 0, 0, [](int32_t x, int32_t) { return 8840 + x; });
    z48PBinMem memory;
    ASSERT_TRUE(peak.Pack(memory));
    memory.SeekToBegin();
    ASSERT_TRUE(peak.Unpack(memory));
    EXPECT_EQ(peak.max, 8191);
    EXPECT_EQ(peak.m_ElvData[2], 8842);

    // The sea has no data to be read.
    const uint32_t sea = 0;
    z48PBinMem header(&sea, sizeof sea);
    // Index 2 still holds 8842 from above, so Unpack has to clear the samples itself.
    ASSERT_TRUE(peak.Unpack(header));
    EXPECT_EQ(peak.m_ElvData[2], 0);
}

TEST(ElvTile, Statistics) {
    const TempFolder folder;
    CElvBaseStats statistics;
    ASSERT_TRUE(statistics.Init(2, z48PWString((folder / "report.txt").c_str())));
    CElvTile tile = MakeTile(3, 0, 0, [](int32_t x, int32_t) { return 100 * x; });
    tile.statistics = &statistics;
    z48PBinMem memory;
    // Has to precede Pack, so that the size is counted for this tile: column 5, row 3 from bit 14,
    // level 1 from bit 27. The report takes the level from here, not from tile.level, which is 0.
    statistics.SetTile(1u << 27 | 3 << 14 | 5);
    ASSERT_TRUE(tile.Pack(memory));
    statistics.WriteReport(&memory);
    EXPECT_EQ(ReadFile(folder / "report.txt"),
              "(   5,   3)[ 1]=000015[46.88%]\r\n"
              "\r\n"
              "Level  0: Tiles no.         0, No data tiles no.         0, Compression: 00.00%\r\n"
              "Level  1: Tiles no.         1, No data tiles no.         0, Compression: 46.88%\r\n"
              "\r\n"
              "Total tiles         1, No data tiles         0, Compression = 46.88%\r\n"
              "\r\n"
              "Database size: 15, Elevation data size: 15\r\n");
}

TEST(ElvTile, TerrainIsRaisedWithTheDistance) {
    // Levels are rounded down: 9999 still gives 23, and 10000 gives 24. From 300000 on the level
    // stays at 184.
    const std::pair<uint32_t, uint32_t> cases[] = {{0, 16},       {4999, 16},     {5000, 16},       {9999, 23},
                                                   {10000, 24},   {50000, 48},    {150000, 108},    {299999, 183},
                                                   {300000, 184}, {1000000, 184}, {UINT32_MAX, 184}};
    uint32_t threshold;
    for (const auto& [distance, level] : cases) EXPECT_EQ(GetLevelForDistance(distance, &threshold, true), level);
    // Left by the last case: 160000 / 184 is 869 when rounded down. Level 16 gives 160000 / 16 =
    // 10000 below, so the threshold falls as the level rises.
    EXPECT_EQ(threshold, 869u);
    GetLevelForDistance(0, &threshold, true);
    EXPECT_EQ(threshold, 10000u);
    GetLevelForDistance(60000, &threshold, false);
    EXPECT_EQ(threshold, 2886u);
}
