/*
 * Checks the text functions behind the search: joining names, country codes in brackets,
 * continents, Chinese queries and the matching of local names. Most tests walk through a table of
 * inputs and expected texts. They call the functions directly and need neither engine nor phone.
 */
#include <gtest/gtest.h>

#include "native/Search/DisplayTexts.h"
#include "native/Search/Kinds/FreeTextSearch.h"
#include "native/Search/Kinds/LocalSearches.h"

namespace {

using z48Api::ToUtf8;
using z48Api::TString;

// An empty second name takes the comma with it, but an empty first one leaves ", B". The HK
// variant drops the comma in both cases and names equal texts once.
TEST(DisplayTexts, JoinTwoNames) {
    const struct {
        const char *a, *b, *plain, *withoutRepeats;
    } cases[] = {{"A", "B", "A, B", "A, B"}, {"A", "A", "A, A", "A"}, {"A", "", "A", "A"}, {"", "B", ", B", "B"}};
    for (const auto& [a, b, plain, withoutRepeats] : cases) {
        EXPECT_EQ(ToUtf8(merge2IStr(TString(a), TString(b))), plain);
        EXPECT_EQ(ToUtf8(merge2IStrHK(TString(a), TString(b))), withoutRepeats);
    }
}

TEST(DisplayTexts, ACountryWithItsCodeAndBack) {
    EXPECT_EQ(ToUtf8(mergeCountryCode(TString("USA"), TString("United States"))), "[USA]United States");
    // A code in small letters is not taken, yet the brackets stay.
    EXPECT_EQ(ToUtf8(mergeCountryCode(TString("usa"), TString("X"))), "[]X");

    // The code runs from the first "[" to the next "]". What stands before is dropped, as are the
    // blanks behind, and a later "]" belongs to the name.
    const std::pair<const char*, const char*> cases[] = {
        {"[USA]United States", "USA|United States"}, {"x[CH]  A ]", "CH|A ]"}, {"none", "|"}, {"[open", "open|"}};
    for (const auto& [text, parts] : cases) {
        const TCodedCountry country = parserIstring2Country(TString(text));
        EXPECT_EQ(ToUtf8(country.code) + '|' + ToUtf8(country.name), parts);
    }
}

// Codes count in capitals only, and whatever is unknown falls to OC.
TEST(DisplayTexts, Continents) {
    const std::pair<const char16_t*, const char*> cases[] = {{u"AGO", "AF"}, {u"ZWE", "AF"}, {u"USA", "AM"},
                                                             {u"YEM", "AS"}, {u"FRA", "EU"}, {u"NZL", "OC"},
                                                             {u"XYZ", "OC"}, {u"usa", "OC"}, {u"", "OC"}};
    for (const auto& [country, continent] : cases) EXPECT_EQ(ToUtf8(GetContinentCode(country)), continent);
}

TEST(ChineseQuery, SplitsBehindTheNamesOfAreas) {
    EXPECT_EQ(getChineseQuery(TString(u"台北市大安區和平東路")), TString(u"台北市 大安區 和平東路"));
    // With nothing behind the area's name there is nothing to split, and the result is empty.
    EXPECT_FALSE(getChineseQuery(TString(u"台北市")));
    EXPECT_FALSE(getChineseQuery(TString(u"Rosenweg")));
}

// Other letters may lie between, and case and accents don't count. Each letter of the name serves
// once, so "aa" is not in "a". A blank in the keyword needs a further character: "ax" has one, "a"
// has not.
TEST(LocalNames, MatchTheLettersOfAKeywordInTheirOrder) {
    const struct {
        const char16_t *keyword, *name;
        bool matches;
    } cases[] = {{u"ab", u"Xa1b", true}, {u"ab", u"ÄBC", true}, {u"ab", u"ba", false}, {u"a ", u"a", false},
                 {u"a ", u"ax", true},   {u"aa", u"a", false},  {u"", u"", true}};
    for (const auto& [keyword, name, matches] : cases) {
        EXPECT_EQ(matchRule1(keyword, name), matches) << ToUtf8(keyword) << " in " << ToUtf8(name);
    }
}

}  // namespace
