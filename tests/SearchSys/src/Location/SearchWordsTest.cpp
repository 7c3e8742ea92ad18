/*
 * Checks what happens to a typed text before anything is looked up. SplitSearchTokens cuts free
 * text into flagged tokens, CSearchWords does so for the words compared with names in tiles, and
 * CSearchPatterns first rewrites postcodes and takes out a country tag. Describe turns tokens into
 * one string, so a table of texts and expected strings covers words, order and flags together.
 */
#include <gmock/gmock.h>

#include "SearchSys/src/Location/Nearby/SearchWords.h"
#include "SearchSys/src/Location/Words/SearchTokens.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/TestSearch.h"

namespace {

using SearchWords = PlatformTest;

// "text/flags", the flags in hexadecimal and only where there are any.
std::string Describe(std::span<const TLocationSearchToken> tokens) {
    z48PAString text;
    for (const TLocationSearchToken& token : tokens) {
        // Declared inside the loop, so a token without flags doesn't get those of the one before.
        z48PAString flags;
        if (token.flags) flags.Format("/%x", token.flags);
        text.Append(text.IsEmpty() ? "" : " ").AppendW(token.text).Append(flags);
    }
    return text.c_str();
}

TEST_F(SearchWords, AFreeTextFallsIntoTokens) {
    const std::u16string longWord(70, u'x');
    // Flags add up: in "12/3/7" the 3 has 5, which is 1 as a number and 4 as joined to what
    // precedes it. A lone "12a" gives 12 without the 1. Ten tokens are the most, and a word of 70
    // letters falls into 59 and 11.
    const std::pair<TTokenSource, std::string> cases[] = {
        {{u"12-14 Main"}, "12-14/11 Main"},
        {{u" <Main;Street>"}, "Main Street/4"},
        {{u"a-b"}, "a b/4"},
        {{u"12a Main"}, "12/1 Main"},
        {{u"12a"}, "12"},
        {{u"Main 12/3/7, Side 8/b"}, "Main 12/1 3/5 7/5 Side 8/1 b/4"},
        {{u"12 1/2 Main a/b"}, "12/1 Main a/b"},
        {{u"a5 Main 1st"}, "a5/3 Main 1st"},
        {{u"Baden baden Baden"}, "Baden Baden"},
        {{u"a a b b"}, "a b"},
        {{u"Bellevue-bell"}, "Bellevue bell/c"},
        {{u"a b c d e f g h i j k l"}, "a b c d e f g h i j"},
        {{longWord}, std::string(59, 'x') + " " + std::string(11, 'x')},
        {{u";,() -"}, ""},
        {{u"台北 \b中山 5"}, "台北/100 中山/104 5/1"},
        {{u"台北 \b中山", u"台台x北"}, "台/40 台/40 台北/100 中山/100"},
        {{u"x", u"一二三四五六七八九十百千"}, "一/40 二/40 三/40 四/40 五/40 六/40 七/40 八/40 九/40 十/40"},
    };
    for (const auto& [source, expected] : cases) {
        const TSearchTokens tokens = SplitSearchTokens(source);
        EXPECT_EQ(Describe(tokens.list), expected);
        // hasNumber has to agree with bit 1 of the tokens, also where the list is empty.
        EXPECT_EQ(tokens.hasNumber,
                  std::ranges::any_of(tokens.list, [](const auto& token) { return token.flags & 1; }));
    }
}

TEST_F(SearchWords, ThoseForTilesAreInTheFormOfNames) {
    TestSearch search;
    // Here words lose capitals and accents, a9 leaves just its 9, and Chinese text falls into
    // single characters, while road stays whole.
    const std::pair<const char16_t*, std::string> cases[] = {
        {u"Mühle-Weg (12)", "muhle weg 12/1"},
        {u"12-14 - a9 ab12 12a", "12-14/3 9/1 ab12 12a/3"},
        {u"中山road", "中 山 road"},
    };
    for (const auto& [text, expected] : cases) {
        TestSearchContext run(search, {.text = text});
        EXPECT_EQ(Describe(CSearchWords(run.context).Get()), expected);
    }
}

TEST_F(SearchWords, APatternIsFoundAnywhereOrFromTheStartOn) {
    CRegExpMatcher digit("(\\d)");
    // The size counts the matches: 1, 2 and 3 are found anywhere, but from the start on the a ends
    // the row after 1 and 2.
    EXPECT_EQ(digit.FindAndConsume(u"12a3").size(), 3u);
    EXPECT_EQ(digit.Consume(u"12a3").size(), 2u);
    EXPECT_TRUE(digit.PartialMatch(u"12a3") && !digit.FullMatch(u"12a3") && digit.FullMatch(u"3"));
}

TEST_F(SearchWords, PostcodesAndTheCountryAreTakenCareOfFirst) {
    TestSearch search;
    constexpr uint8_t kSectors = TSearchInput::PostcodeSectors;
    const struct {
        TSearchInput input;
        std::u16string expected;
        std::u16string country{};
    } cases[] = {
        {{.text = u" SW1A1AA\t"}, u"SW1A 1AA"},
        {{.text = u"M11AE, B33 8TH \U0001F600"}, u"M1 1AE, B33 8TH \U0001F600"},
        {{.text = u"ASW1A1AA"}, u"ASW1A1AA"},
        {{.text = u"SW1A 1AA", .options = kSectors}, u"SW1A 1"},
        {{.text = u"London SW1A 1AA", .options = kSectors}, u"London SW1A 1AA"},
        {{.type = TSearchInput::Step, .text = u"London SW1A1AA", .options = kSectors}, u"London SW1A 1"},
        {{.text = u"Paris<ISO>FRA<\\ISO>"}, u"Paris", u"FRA"},
        {{.text = u"Paris<ISO>fra<\\ISO>"}, u"Paris<ISO>fra<\\ISO>"},
    };
    CSearchPatterns patterns;
    IMapLocationFiles& files = *search.map.reader.GetLocationFiles();
    // Copied, not bound by reference, because PrepareSearchString changes the text of its input
    // and the cases are const.
    for (auto [input, expected, country] : cases) {
        const TCountryFilter filter = patterns.PrepareSearchString(input, files);
        EXPECT_EQ(input.text.View(), expected);
        EXPECT_EQ(filter.code.View(), country);
        // Where no country was taken from the text, the filter's id has to lead to an empty code.
        EXPECT_STREQ(files.GetCountryCode(filter.id), country.empty() ? "" : "FRA");
    }
    // The area in brackets doesn't count. Without the option even a whole postcode gives false, as
    // the last line shows.
    EXPECT_TRUE(patterns.IsFullPostcodeRecord({.options = kSectors}, LocationKind::kPostcode, u"SW1A 1AA [London]"));
    EXPECT_FALSE(patterns.IsFullPostcodeRecord({.options = kSectors}, LocationKind::kPostcode, u"SW1A 1 [London]"));
    EXPECT_FALSE(patterns.IsFullPostcodeRecord({}, LocationKind::kPostcode, u"SW1A 1AA"));
}

}  // namespace
