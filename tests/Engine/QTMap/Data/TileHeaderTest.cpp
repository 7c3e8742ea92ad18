/*
 * Builds tile headers byte by byte and checks how offsets and positions become sections. A
 * section's size follows from where the next one begins, and the last one ends at the tile's total
 * size. MakeHeader gives the bytes, and Read hands them over with the level, on which the meaning
 * of the second slot depends.
 */
#include "Engine/QTMap/Data/TileHeader.h"

#include <gtest/gtest.h>

#include "sample/Bytes.h"

namespace {

struct Section {
    uint32_t offset;
    uint32_t position;
};

// Names, areas or buildings, upper roads, nodes, administrative data, roads.
std::string MakeHeader(uint32_t total, const std::vector<Section>& sections) {
    ByteWriter to;
    to.Write<uint32_t>(total).Write<uint32_t>(5 | 3 << 16).Write<uint8_t>(6).Write<uint32_t>(77).Write<uint32_t>(88);
    for (const auto& [offset, position] : sections) to.Write<uint32_t>(offset).Write<uint32_t>(position);
    to.bytes.resize(TTileHeader::kSize);
    return to.bytes;
}

bool Read(TTileHeader& header, const std::string& bytes, bool finestLevel) {
    return header.Read({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, finestLevel);
}

constexpr uint32_t kNone = UINT32_MAX;
// With a total of 150 the sizes are differences: names 80 - 73 = 7, nodes 95 - 90 = 5, roads 150 -
// 100 = 50. The areas are there with no bytes, while the upper roads have an offset but no
// position and so are absent.
const std::vector<Section> kSections = {{73, 100}, {80, 200}, {80, kNone}, {90, 300}, {95, 400}, {100, 500}};

TEST(TileHeader, TellsWhereTheSectionsLie) {
    TTileHeader header;
    ASSERT_TRUE(Read(header, MakeHeader(150, kSections), false));
    EXPECT_EQ(header.id, TTileId(5, 3, 6));
    EXPECT_EQ(header.roadInfo, 88u);
    EXPECT_EQ(header.areas.position, 200u);
    EXPECT_EQ(header.areas.size, 0u);
    EXPECT_FALSE(header.upperRoads.IsPresent());
    EXPECT_EQ(header.nodes.size, 5u);
    EXPECT_EQ(header.GetSection(TMapDataTypes::Roads)->size, 50u);
    EXPECT_FALSE(header.buildings.IsPresent());

    // Nine bytes end after the level, which is enough for a tile without sections.
    ASSERT_TRUE(Read(header, MakeHeader(9, {}).substr(0, 9), false));
    EXPECT_TRUE(header.empty);
    EXPECT_FALSE(header.areas.IsPresent());
}

// They come later than the tile and are added behind it.
TEST(TileHeader, BuildingsMayLieBehindTheTile) {
    std::vector<Section> sections = kSections;
    // At the finest level the second slot means buildings; the names then end at the third offset,
    // 80, and not at 5000.
    sections[1].offset = 5000;
    TTileHeader header;
    ASSERT_TRUE(Read(header, MakeHeader(150, sections), true));
    EXPECT_EQ(header.buildings.offset, 5000u);
    EXPECT_EQ(header.strings.size, 7u);
    EXPECT_FALSE(Read(header, MakeHeader(150, sections), false));
}

TEST(TileHeader, RefusesSectionsThatCannotBe) {
    TTileHeader header;
    ASSERT_TRUE(Read(header, MakeHeader(150, kSections), false));
    const auto change = [](size_t section, uint32_t offset) {
        std::vector<Section> sections = kSections;
        sections[section].offset = offset;
        return MakeHeader(150, sections);
    };
    // In turn: names that begin too early, upper roads behind the nodes although absent, roads
    // past the end, totals that are too small, and bytes cut off.
    for (const std::string& bytes : {change(0, 72), change(2, 91), change(5, 151), MakeHeader(72, kSections),
                                     MakeHeader(8, kSections), MakeHeader(150, kSections).substr(0, 60)}) {
        EXPECT_FALSE(Read(header, bytes, false));
        EXPECT_EQ(header.nodes.size, 5u);  // as it was
    }
}

}  // namespace
