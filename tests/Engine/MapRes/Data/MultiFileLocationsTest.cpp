/*
 * Writes small location files into the region file of an opened map and checks how they are
 * listed, selected and read. The fixture itself plays the source of regions: AddRegion writes the
 * bytes and records their bounds, and Load then builds the list of files from them. Select picks
 * one of these by its index, after which FindPart tells where its sections lie. A test therefore
 * adds its regions before loading, and loads before selecting.
 */
#include "Engine/MapRes/Data/MultiFileLocations.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// A location file that covers a tile and has places of some countries.
struct File {
    TTileId tile;
    recti box;
    std::string countries;
    uint32_t ranges = 0;  // where its share of them begins

    std::string Write() const {
        // The size field is followed by 19 numbers: 2 at the start, 6 positions, 6 kinds, the
        // ranges and 4 edges. That makes 2 + 76 = 78 bytes, so a change to the fields must change
        // the 19 here and below.
        constexpr uint32_t kHeader = sizeof(uint16_t) + 19 * sizeof(uint32_t);
        const std::string sections[] = {countries, "index", "words", "locations", "lists", "strings"};
        ByteWriter to;
        to.Write<uint16_t>(19 * sizeof(uint32_t)).Write<uint32_t>(5).Write<uint32_t>(tile.GetWord());
        auto begin = kHeader;
        for (const std::string& section : sections) {
            // Positions count from the start of the file. With countries "ab", these begin at 78,
            // the index at 80 and the words at 85.
            to.Write<uint32_t>(begin);
            begin += static_cast<uint32_t>(section.size());
        }
        for (const uint32_t kind : {1, 2, 3, 4, 5, 6}) to.Write<uint32_t>(kind);
        to.Write<uint32_t>(ranges);
        // The edges go left, maxY, right, minY, which is not the order of the members of a box.
        for (const int32_t edge : {box.minX, box.maxY, box.maxX, box.minY}) to.Write<int32_t>(edge);
        for (const std::string& section : sections) to.WriteBytes(section);
        return to.bytes;
    }
};

class MultiFileLocations : public PlatformTest, public ILocationRegions {
protected:
    bool HasRegions() override { return !m_regionList.empty(); }
    z48std::vector<TLocationRegion> GetRegions() override { return m_regionList; }
    int32_t GetRegionAt(const vec2i&) override { return 0; }
    recti GetTileRect(TTileId tile) override { return m_map.files.GetTileRect(tile); }

    // Writes them into the region file of the map.
    void AddRegion(const std::vector<File>& files, const std::string& ranges) {
        // The table is needed only for its size: one number for the count and one for each file.
        // Positions have to be known before the table can be written.
        std::string table(sizeof(uint32_t) * (files.size() + 1), 0), bytes;
        // An empty part tells where the next bytes will land, since the table holds positions
        // within the whole region file.
        m_map.AddRegionPart(TMapDataTypes::Region, "");
        const int64_t begin = m_map.regionParts[TMapDataTypes::Region].begin;
        ByteWriter head;
        head.Write<uint32_t>(static_cast<uint32_t>(files.size()));
        for (const File& file : files) {
            head.Write<uint32_t>(static_cast<uint32_t>(begin + static_cast<int64_t>(table.size() + bytes.size())));
            bytes += "....";  // nobody reads these
            if (file.tile.IsValid()) bytes += file.Write();
            // Takes the four dots away again, so an invalid tile leaves an entry of no length: its
            // position equals that of the next file.
            if (!file.tile.IsValid()) bytes.resize(bytes.size() - 4);
        }
        const std::string all = head.bytes + bytes + ranges;
        m_map.AddRegionPart(TMapDataTypes::Region, all);
        const int64_t end = begin + static_cast<int64_t>(all.size());
        // The files end where the ranges begin, and the ranges reach to the end of the region.
        m_regionList.push_back({0, begin, end - static_cast<int64_t>(ranges.size()), end, end});
    }
    std::string ReadSelected(TMapDataTypes kind) {
        TRegionPart part;
        if (!m_locations.FindPart(kind, part)) return "none";
        std::string bytes(static_cast<size_t>(part.size), 0);
        m_map.database.ReadRegionData(part.region, part.begin, {reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()},
                                      kind);
        return bytes;
    }
    std::vector<uint32_t> ListTiles() {
        std::vector<uint32_t> tiles;
        for (int32_t i = 0; i < m_locations.GetCount(); ++i)
            tiles.push_back(m_locations.GetSections(i).tile.GetColumn());
        return tiles;
    }

    OpenedMap m_map;
    z48std::vector<TLocationRegion> m_regionList;
    // Refers to the database of m_map, so it has to be declared after it.
    CMultiFileLocations m_locations{m_map.database, *this};
};

constexpr recti kNear(100, 100, 200, 200), kFar(10000, 100, 10100, 200);

TEST_F(MultiFileLocations, ListsTheNearestFilesFirst) {
    // Having no regions at all is no failure, the list is just empty.
    EXPECT_TRUE(m_locations.Load(-1, nullptr));
    EXPECT_FALSE(m_locations.HasRegions());
    AddRegion({{{1, 0, 1}, kFar, "ab"}, {{}, {}, ""}, {{0, 0, 1}, kNear, "bc", 5}}, "12345678");
    using Tiles = std::vector<uint32_t>;
    ASSERT_TRUE(m_locations.Load(-1, nullptr));
    // Without a place the files keep the order of the table, and the empty entry between them is
    // left out.
    EXPECT_EQ(ListTiles(), (Tiles{1, 0}));
    const vec2i place(150, 150);
    ASSERT_TRUE(m_locations.Load(-1, &place));
    EXPECT_EQ(ListTiles(), (Tiles{0, 1}));
    EXPECT_EQ(m_locations.GetSections(0).distance, 0);
    // Only the file with countries "ab" has an 'a', so it stays although it is the farther one.
    // 300 fits no country, which gives an empty list but still succeeds.
    ASSERT_TRUE(m_locations.Load('a', &place));
    EXPECT_EQ(ListTiles(), Tiles{1});
    ASSERT_TRUE(m_locations.Load(300, &place));
    EXPECT_EQ(ListTiles(), Tiles{});
}

TEST_F(MultiFileLocations, GivesTheSectionsOfTheSelectedFile) {
    AddRegion({{{1, 0, 1}, kFar, "ab"}, {{0, 0, 1}, kNear, "bc", 5}}, "12345678");
    ASSERT_TRUE(m_locations.Load(-1, nullptr));
    EXPECT_EQ(ReadSelected(TMapDataTypes::Locations), "none");
    // Index -1 means the selected file, and as long as there is none its tile is the invalid one.
    EXPECT_EQ(m_locations.GetSections(-1).tile, TTileId());
    EXPECT_FALSE(m_locations.Select(2));
    ASSERT_TRUE(m_locations.Select(1));
    // -1 cannot be selected, and the refusal leaves file 1 selected, as the reads below show.
    EXPECT_FALSE(m_locations.Select(-1));
    EXPECT_EQ(ReadSelected(TMapDataTypes::Locations), "locations");
    EXPECT_EQ(ReadSelected(TMapDataTypes::LocationIndex), "index");
    EXPECT_EQ(ReadSelected(TMapDataTypes::LocationStrings), "strings");
    EXPECT_EQ(ReadSelected(TMapDataTypes::Roads), "none");
    const TLocationFile& file = m_locations.GetSections(-1);
    // The part holds the ranges of the whole region, and the file says which of them are its own.
    // Its share begins at 5 and runs to the end, so 8 - 5 = 3 bytes remain.
    EXPECT_EQ(ReadSelected(TMapDataTypes::LocationRanges).substr(file.ranges.begin, file.ranges.size), "678");
    EXPECT_EQ(file.box, kNear);
    EXPECT_EQ(std::tuple(file.group, file.streets, file.simplePois), std::tuple(5u, 3u, 6u));
    EXPECT_TRUE(m_locations.HasRangedFiles());
    EXPECT_EQ(m_locations.GetStringIdBase(), 1u << 24);
    EXPECT_EQ(m_locations.GetMemoryEstimate(), 10500u);  // 1000 points and 30 signs
}

TEST_F(MultiFileLocations, TellsWhereTheFilesAre) {
    AddRegion({{{0, 0, 6}, kNear, ""}, {{1, 0, 6}, kFar, ""}}, "");
    ASSERT_TRUE(m_locations.Load(-1, nullptr));
    const vec2i corner = m_map.files.region.area.GetMin();
    // A height of 1000 still fits into the tiles, while one of 1024 reaches beyond them.
    EXPECT_TRUE(m_locations.IsInsideLocationsArea({corner.x, corner.y, corner.x + 1500, corner.y + 1000}));
    EXPECT_FALSE(m_locations.IsInsideLocationsArea({corner.x, corner.y, corner.x + 1500, corner.y + 1024}));
    EXPECT_TRUE(m_locations.IsNearFile(0, {200, 200}, 0));
    // The point is 3 and 4 away from the corner (200, 200), which makes a distance of 5. A limit
    // of 6 includes it and a limit of 5 does not, yet the corner itself is near even with a limit
    // of 0.
    EXPECT_TRUE(m_locations.IsNearFile(0, {203, 204}, 6));
    EXPECT_FALSE(m_locations.IsNearFile(0, {203, 204}, 5));
    EXPECT_FALSE(m_locations.IsNearFile(2, {200, 200}, 5));
}

TEST_F(MultiFileLocations, RefusesDamagedRegions) {
    AddRegion({{{0, 0, 1}, kNear, ""}}, "");
    const TLocationRegion sound = m_regionList[0];
    using Region = TLocationRegion;
    // This region has 121 bytes: 8 of table, 4 dots and a file of 109. Moving the start of the
    // ranges back by 70 leaves 39 bytes for the file, less than its header of 78.
    static constexpr std::pair<int64_t Region::*, int64_t> kDamages[] = {
        {&Region::tableBegin, -100000000}, {&Region::tableBegin, 100000000}, {&Region::rangesBegin, -70},
        {&Region::rangesBegin, 70},        {&Region::rangesEnd, -70},        {&Region::rangesEnd, 70}};
    for (const auto& [place, by] : kDamages) {
        // Each round starts from the sound region, so that only one bound is wrong at a time.
        m_regionList[0] = sound;
        m_regionList[0].*place += by;
        EXPECT_FALSE(m_locations.Load(-1, nullptr)) << by;
    }
}

}  // namespace
