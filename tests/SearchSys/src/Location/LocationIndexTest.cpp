/*
 * Checks how lists of locations and the ranges of areas are decoded, with files whose bytes are
 * written by hand. Open builds a file from a header, a list and ranges, puts it into a small map
 * and selects it in a search context. ReadItems then walks through the list and turns the items
 * into plain numbers, while the last test reads the ranges directly. Both work on the context that
 * Open made, so Open has to come first.
 */
#include <gmock/gmock.h>

#include "SearchSys/src/Location/Index/AreaRanges.h"
#include "sample/map/StoredMap.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/TestSearch.h"

namespace {

using namespace std::string_literals;

// A location file that is put together by hand: the bytes of one list, and of the ranges of one area.
class HandMadeIndex : public PlatformTest {
protected:
    void Open(const std::string& list, const std::string& ranges = "") {
        const SampleRegion region = MakeLondon();
        SampleMap map(region);
        // A length of two bytes and the 19 words it covers: 2, 6 and 11 of them are written below.
        // The list begins right behind, at byte 78.
        constexpr uint32_t kHeader = 2 + 19 * 4;
        const uint32_t end = kHeader + static_cast<uint32_t>(list.size());
        ByteWriter file;
        file.Write<uint16_t>(19 * 4).Write<uint32_t>(0).Write<uint32_t>(0);
        for (const uint32_t word : {kHeader, kHeader, kHeader, end, end, end}) file.Write<uint32_t>(word);
        // Where the classes behind that of the areas begin.
        for (const uint32_t word : {10, 20, 30, 40, 50, 60, 0, 0, 0, 0, 0}) file.Write<uint32_t>(word);
        map.locationFiles = {{file.bytes + list, ranges}};
        // The context refers to the search, so it has to go first.
        m_run.reset();
        m_search.reset();
        m_run.emplace(m_search.emplace(std::vector{MakeRegionFile(map)}));
        ASSERT_TRUE(m_run->context.SelectFile(0));
        m_size = static_cast<uint32_t>(list.size());
    }

    // Offset, cell, base name, class, trait and position of each item.
    std::vector<std::array<uint32_t, 6>> ReadItems() {
        std::vector<std::array<uint32_t, 6>> items;
        COffsetList list(m_run->context, {.nSize = m_size});
        while (list.Next()) {
            const TOffsetItem& item = list.Get();
            items.push_back({item.offset, item.cell, item.isBaseName, static_cast<uint32_t>(item.locationClass),
                             item.trait, item.wordPosition});
        }
        EXPECT_EQ(list.HasFailed(), m_run->status.nError == TAlgErrors::SearchFailed);
        return items;
    }

    std::optional<TestSearch> m_search;
    std::optional<TestSearchContext> m_run;
    uint32_t m_size = 0;
};

TEST_F(HandMadeIndex, AListTellsLocationsCellsAndTraits) {
    Open(
        "\x18\x3C\x60"          // offset 3, the base names of cell 7, a town of kind 3
        "\x48"                  // 9 further
        "\xAC\x14"              // offset 21, two cells on
        "\x50\x04"              // a numbered street
        "\x50"                  // one with links
        "\xA5\x01\x20\x13\xFF"  // offset 52, the other blocks of cell 4: category 9, at the position 0
        "\x50\x04"s);
    // The value 255 means that no position was stored. An item has one only if the low bit of its
    // trait is set, as in 0x13 but not in 0x60 or 4.
    const std::vector<std::array<uint32_t, 6>> expected = {
        {3, 7, 1, 0, 0x60, 255}, {12, 7, 1, 1, 0, 255},  {21, 9, 1, 2, 0, 255}, {31, 9, 1, 3, 4, 255},
        {41, 9, 1, 4, 0, 255},   {52, 4, 0, 5, 0x13, 0}, {62, 4, 0, 6, 4, 255},
    };
    EXPECT_EQ(ReadItems(), expected);
    EXPECT_EQ(m_run->status.nError, TAlgErrors::None);

    // The last item loses its trait, so six are read and the seventh fails.
    --m_size;
    EXPECT_EQ(ReadItems().size(), expected.size() - 1);
    EXPECT_EQ(m_run->status.nError, TAlgErrors::SearchFailed) << "the last item is cut";
}

TEST_F(HandMadeIndex, ItemsOfTheLargestSizeMayLieAcrossAnyWindow) {
    constexpr uint32_t kCount = 2000;
    ByteWriter list;
    for (uint32_t i = 1; i <= kCount; ++i) {
        // The low bit of the first number says that a cell follows and that the offset is a full
        // one, not a step. Large and small cell steps alternate, so the items differ in length and
        // begin at shifting places.
        list.WriteCompact((i + (1 << 24)) << 1 | 1).WriteCompact((i % 2 ? 1 << 22 : 1) << 1).WriteBytes("\x03\x07");
    }
    Open(list.bytes);
    const auto items = ReadItems();
    ASSERT_EQ(items.size(), kCount);
    // Adds offset and position: item 0 has the offset 1 + 2^24 and the position 7.
    for (uint32_t i = 0; i < kCount; ++i) ASSERT_EQ(items[i][0] + items[i][5], i + 1 + (1 << 24) + 7);
}

TEST_F(HandMadeIndex, RangesCountOnFromClassToClass) {
    ByteWriter table;
    // The ranges of an area lie between its word and the next: area 0 has the nine bytes behind
    // the table, and area 1 has none.
    for (const uint32_t begin : {0, 9, 9, 9, 9}) table.Write<uint32_t>(begin);
    Open("", table.bytes +
                 "\x44"
                 "\x50\x14\x04\x08"
                 "\xA0\x28\x08\x0C"s);
    TAdminData area;
    ASSERT_TRUE(m_run->context.reader.ReadRegionCountry(0, area, false, nullptr));
    TAreaRanges ranges;
    ASSERT_EQ(ReadAreaRanges(m_run->context, area, ranges), IReader::Success);
    const TLsdRange& pois = ranges[ELocationClass::SimplePoi];
    // 0x44 has bits 2 and 6, for the two classes that follow with four numbers each. Their begins
    // add up: 20 + 40 is 60, and 1 + 2 is 3 in the list. The sizes stand alone.
    EXPECT_THAT((std::array{pois.begin, pois.size, pois.listBegin, pois.listSize}), testing::ElementsAre(60, 10, 3, 3));
    for (const uint32_t offset : {20, 24, 60, 69}) EXPECT_TRUE(ranges.Contains(offset));
    for (const uint32_t offset : {0, 19, 25, 70}) EXPECT_FALSE(ranges.Contains(offset));

    area.parentOffset = 1;
    EXPECT_EQ(ReadAreaRanges(m_run->context, area, ranges), IReader::Success);
    // An area without ranges is no failure, but it must clear what the last read left.
    EXPECT_FALSE(ranges.Contains(20));
    // There are only five words, so area 5 lies beyond the table.
    area.parentOffset = 5;
    EXPECT_EQ(ReadAreaRanges(m_run->context, area, ranges), IReader::Failure);
}

}  // namespace
