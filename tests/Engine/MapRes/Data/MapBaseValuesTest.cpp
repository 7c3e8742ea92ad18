/*
 * Parses sections of base values and checks the fields, the fallback values and the refusal of
 * damaged bytes. The sample map supplies a complete section, while the smaller ones are built by
 * hand and go through SetCheck after their last edit. Reading succeeds here only if the parser
 * also consumes the section to its last byte.
 */
#include "Engine/MapRes/Data/MapBaseValues.h"

#include <gtest/gtest.h>

#include "sample/map/SampleMap.h"
#include "tests/support/TestPlatform.h"

namespace {

using MapBaseValues = PlatformTest;

bool Read(CMapBaseValues& values, const std::string& bytes) {
    z48PByteCursor from(bytes.data(), bytes.size());
    return values.Read(from) && from.AtEnd();
}

// The last byte becomes the XOR of those before it, so 1, 2 are followed by 3 and the whole
// section XORs to 0. Needs at least one byte.
void SetCheck(std::string& bytes) {
    bytes.back() = 0;
    for (size_t i = 0; i + 1 < bytes.size(); ++i) bytes.back() = static_cast<char>(bytes.back() ^ bytes[i]);
}

TEST_F(MapBaseValues, ReadsTheMap) {
    const SampleMap map(GetSampleRegion());
    CMapBaseValues values;
    ASSERT_TRUE(Read(values, map.GetBaseValues()));
    EXPECT_EQ(values.version, 105);
    EXPECT_EQ(values.levelCount, SampleMap::kFinestLevel);
    EXPECT_EQ(values.gridBox, map.region.area);
    EXPECT_EQ(values.GetMapFrame(), map.region.area);
    EXPECT_DOUBLE_EQ(values.distanceFactor, 1);
    EXPECT_EQ(values.roadPresets[2][1], 7);
    EXPECT_EQ(values.maxSigns, 30);
    EXPECT_EQ(values.maxShapePoints, 1000u);
    EXPECT_EQ(values.GetLevelOf(TMapDataTypes::Strings), 5u);
    EXPECT_EQ(values.GetLevelOf(TMapDataTypes::Nodes), CMapBaseValues::kNotGiven);
    EXPECT_EQ(values.GetLargestSection(), 0x10000u);
    EXPECT_EQ(values.trafficCountryCount, 1);
}

TEST_F(MapBaseValues, NoticesEveryDamagedBit) {
    std::string bytes = SampleMap(GetSampleRegion()).GetBaseValues();
    CMapBaseValues values;
    // 11 shares no factor with 8, so the steps hit bits 0, 3, 6, 1, 4, 7, 2 and 5 of the bytes in
    // turn without trying each bit.
    for (size_t bit = 0; bit < 8 * bytes.size(); bit += 11) {
        bytes[bit / 8] = static_cast<char>(bytes[bit / 8] ^ 1 << bit % 8);
        EXPECT_FALSE(Read(values, bytes)) << bit;
        // The same flip again restores the byte, so that each round has a single damaged bit.
        bytes[bit / 8] = static_cast<char>(bytes[bit / 8] ^ 1 << bit % 8);
    }
    EXPECT_TRUE(Read(values, bytes));
    EXPECT_GT(m_log.Count("CRC check failed! Map base values section is corupted!"), 0u);
}

// The smallest section: no kinds, so that all sizes are those of the larger records.
TEST_F(MapBaseValues, TakesWhatTheMapDoesNotTellFromElsewhere) {
    std::string bytes(343, 0);
    const uint16_t recordSize = 1234;
    std::memcpy(&bytes[184 + 103], &recordSize, sizeof recordSize);
    SetCheck(bytes);
    CMapBaseValues values;
    ASSERT_TRUE(Read(values, bytes));
    EXPECT_EQ(values.routingPartSize, recordSize);
    EXPECT_EQ(values.composedConnectionBlockSize, recordSize);
    EXPECT_EQ(values.maxShapePoints, 5000u);  // 0 is no size
    EXPECT_EQ(values.GetLargestSection(), 1024u);
}

TEST_F(MapBaseValues, KeepsWhatItHasForTheLocationSearch) {
    const std::string kinds("\1\0\x08\0\0\0\0\0\0\0\0\x10\x12\0\0\0", 16);
    // One kind makes the list 16 bytes instead of 2, which moves the tail of 159 bytes from 184 to
    // 198.
    std::string bytes = std::string(182, 0) + kinds + std::string(159, 0);
    bytes[182 + kinds.size() + 107] = 0x34;
    SetCheck(bytes);
    CMapBaseValues values;
    ASSERT_TRUE(Read(values, bytes));
    EXPECT_EQ(values.locationValue1, 0x12u);
    EXPECT_EQ(values.locationValue2, 0x34u);
}

}  // namespace
