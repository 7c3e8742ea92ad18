/*
 * Checks the texts made for web links: a station's code from its number, and an article's address
 * from its title.
 */
#include "Engine/MapRes/WebLinks.h"

#include "Platform/Text/DString.h"
#include "tests/support/TestPlatform.h"

namespace {

using WebLinks = PlatformTest;

TEST_F(WebLinks, NameWeatherStationsAndArticles) {
    const struct {
        uint64_t number;
        // Digits count in 64s: 65 is 1 * 64 + 1, hence "11", and 2^60 is 64^10, a 1 with ten
        // zeros. Zero leaves an empty text.
        const char16_t* code;
    } cases[] = {{0, u""}, {10, u"K"}, {65, u"11"}, {63, u"\u0080"}, {uint64_t{1} << 60, u"10000000000"}};
    z48PWString text(u"before");
    for (const auto& test : cases) {
        MakeWeatherStationCode(test.number, text);
        EXPECT_EQ(text, test.code) << test.number;
    }
    text = u"New York City";
    MakeEncyclopediaLink(text, u"https://encyclopedia.example/");
    EXPECT_EQ(text, u"https://encyclopedia.example/New_York_City");
}

}  // namespace
