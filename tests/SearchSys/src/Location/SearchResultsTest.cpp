/*
 * Checks the list of found locations: how it sorts, loses duplicates, survives a heap that
 * refuses, and moves important towns and streets forward. The tests fill m_results through Fill or
 * Place and compare it with List, which prints the items in their present order, so one string
 * covers both order and content. Place has to keep its sequence of adding, taking the slot items,
 * sorting, placing and cutting, as the later steps work on what the earlier ones left in the list.
 */
#include "SearchSys/src/Location/SearchResults.h"

#include <gmock/gmock.h>

#include "SearchSys/src/Location/Text/ImportantLocations.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

class SearchResults : public PlatformTest {
protected:
    void Fill(std::initializer_list<TLocationData> items) {
        m_results.Clear();
        for (const TLocationData& item : items) ASSERT_TRUE(m_results.AddItem(item));
    }
    // "name:distance" of each.
    std::string List() {
        std::string text;
        for (const TLocationData& item : m_results.GetItems()) {
            // In a name without areas find gives npos, and substr then takes the whole name.
            text += z48PAString(z48PWTextRef(item.name.View().substr(0, item.name.View().find(u" [")))).c_str();
            text += ":" + std::to_string(item.distance) + " ";
        }
        return text;
    }
    // As a search for the words does in the editions other than the phone's.
    bool Place(std::initializer_list<TLocationData> items, std::initializer_list<const char16_t*> words,
               int32_t wanted) {
        z48std::vector<TLocationSearchToken> tokens;
        for (const char16_t* word : words) tokens.emplace_back().text = word;
        m_results.Clear();
        CImportantLocations important(m_results, tokens, false);
        for (const TLocationData& item : items) {
            EXPECT_TRUE(m_results.AddItem(item));
            // Called once for each item, after AddItem has put it into the list.
            important.AddLocation(1);
        }
        important.TakeSlotItems();
        m_results.Sort(CSearchResults::EOrder::Nearest);
        const bool isMoved = important.PlaceImportantLocations(wanted);
        // The cut comes last: made earlier, it could drop a far street before that is placed among
        // the wanted items.
        m_results.CutItems(wanted);
        return isMoved;
    }
    static TLocationData Make(const char16_t* name, uint8_t kind, int32_t distance) {
        return {.position = {distance, 0}, .name = name, .distance = distance, .kind = kind};
    }

    CSearchResults m_results;
};

TEST_F(SearchResults, AreSortedAndLoseTheirDuplicates) {
    using enum CSearchResults::EOrder;
    // b:2 and Ä:2 are equally far: Nearest puts b first, Distance puts Ä first. Rank begins with
    // the highest, and Ä sorts before b, as an A would.
    const std::pair<CSearchResults::EOrder, const char*> cases[] = {
        {Nearest, "c:1 b:2 Ä:2 b:3 "}, {Distance, "c:1 Ä:2 b:2 b:3 "}, {Rank, "b:3 Ä:2 b:2 c:1 "},
        {Name, "Ä:2 b:2 b:3 c:1 "},    {Mark, "Ä:2 c:1 b:2 b:3 "},     {RankAndDistance, "b:3 c:1 Ä:2 b:2 "},
    };
    for (const auto& [order, expected] : cases) {
        // Filled anew for each order, so that no result depends on the sort before it.
        Fill({{.name = u"b", .distance = 3, .rank = 1},
              {.locationRecord = 9, .name = u"b", .distance = 2},
              {.name = u"c", .distance = 1},
              {.name = u"Ä", .distance = 2, .mark = 0}});
        m_results.Sort(order);
        EXPECT_EQ(List(), expected);
    }
    Fill({{.name = u"a", .distance = 5},
          {.name = u"a", .distance = 4},
          Make(u"a", 0, 3),
          {.name = u"b", .distance = 9, .rank = 1},
          {.name = u"b", .distance = 1}});
    // a:5 gives way to the nearer a:4, while a:3, to which Make gave a position of its own, stays.
    // b:9 wins over the nearer b:1 by its rank.
    m_results.RemoveDuplicates(false);
    EXPECT_EQ(List(), "a:4 a:3 b:9 ");
    // Now a:3 counts as the same as a:4, and the nearer one is left.
    m_results.RemoveDuplicates(true);
    EXPECT_EQ(List(), "a:3 b:9 ");
}

TEST_F(SearchResults, StayAsTheyAreWhenMemoryRunsOut) {
    Fill({Make(u"a", 0, 1)});
    {
        const HeapRefusal refusal;
        bool isAdded = true;
        // The list may still have room, so some adds can succeed before the first refusal ends the
        // loop.
        for (int32_t i = 0; i < 1000 && isAdded; ++i) isAdded = m_results.AddItem({});
        EXPECT_FALSE(isAdded);
    }
    EXPECT_EQ(m_results.GetItem(0).GetName().View(), u"a");
    EXPECT_TRUE(m_results.AddItem(Make(u"b", 0, 2), true));
    // The true above puts b in front. Empty items that still got in follow a, so just the
    // beginning is compared.
    EXPECT_THAT(List(), testing::StartsWith("b:2 a:1 "));
}

TEST_F(SearchResults, TheBestTownsLeadAndTheBestStreetStaysInSight) {
    // The largest, then the best fit, then the nearest smaller one that fits as well.
    EXPECT_FALSE(Place({Make(u"Berneck", 1, 90), Make(u"Bern", 1, 99), Make(u"Bernau", 5, 50), Make(u"Bernina", 7, 40),
                        Make(u"Hub", 7, 1)},
                       {u"bern"}, 9));
    EXPECT_EQ(List(), "Bern:99 Berneck:90 Bernina:40 Hub:1 Bernau:50 ");

    // By distance alone the four would be those at 1, 2, 3 and 4. Am See and See have the whole
    // word and take the last two places from 8000 and 9000.
    EXPECT_FALSE(Place({Make(u"Seeblick", 12, 1), Make(u"Seehof", 12, 2), Make(u"Seegarten", 12, 3),
                        Make(u"See", 12, 9000), Make(u"Seeweg", 255, 4), Make(u"Am See", 255, 8000)},
                       {u"see"}, 4));
    EXPECT_EQ(List(), "Seeblick:1 Seehof:2 Am See:8000 See:9000 ");

    // The garage's address names the street, so Seeweg is moved there: its distance becomes 100
    // instead of 3000, and Place returns true.
    EXPECT_TRUE(Place({Make(u"Garage Seeweg [Wallern]\rSeeweg 4", 12, 100), Make(u"Seeweg [Wallern]", 255, 3000)},
                      {u"seeweg"}, 9));
    EXPECT_EQ(List(), "Garage Seeweg:100 Seeweg:100 ");
    EXPECT_EQ(m_results.GetItem(1).GetMark(), TLocationData::StreetAtPoi);
    EXPECT_EQ(m_results.GetItem(0).GetCategoryCode(), m_results.GetItem(0).GetCategory()) << "a point of interest";
    EXPECT_EQ(m_results.GetItem(1).GetCategoryCode(), 82) << "a street";
    EXPECT_TRUE(!m_results.GetItem(0).IsAddress() && m_results.GetItem(1).IsAddress());
}

}  // namespace
