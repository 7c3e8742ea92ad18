/*
 * Checks the static country table in both directions: from a code or name to its row, and from a
 * row to its codes, colour, centre and box. The row number is the country id; rows 0 to 248 exist,
 * and the ids up to 255 must be answered too. The last test asks for display names before and
 * after a phone has started, as the answer depends on its texts.
 */
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Text/Folding.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"

using Countries = CZ48WwmReader;

class CountryTable : public PlatformTest {};

TEST_F(CountryTable, FindsByCodeAndName) {
    // Case is ignored, but all three letters are needed. The empty text must give -1, although row
    // 0 has an empty code that it would match.
    const std::pair<const char*, int32_t> codes[] = {{"isr", 105}, {"RUS", 178}, {"WWW", 248}, {"DEU", 82},
                                                     {"DE", -1},   {"XYZ", -1},  {"", -1}};
    for (const auto& [code, row] : codes) EXPECT_EQ(Countries::FindCountryByIso3(code), row) << code;
    // Text behind the name is allowed, so "germany, Berlin" gives row 82, but a mere beginning
    // such as "Fr" isn't enough.
    const std::pair<const char*, int32_t> names[] = {
        {"France Metropolitan", 73}, {"germany, Berlin", 82}, {"Fr", -1}, {"Atlantis", -1}};
    for (const auto& [name, row] : names) EXPECT_EQ(Countries::FindCountryByName(name), row) << name;
}

TEST_F(CountryTable, AnswersForEveryCountryAndForNone) {
    vec2i centre;
    recti box;
    for (int country = 0; country < 256; ++country) {
        const auto id = static_cast<uint8_t>(country);
        // Row 0 has neither codes nor a native name; row 248 has codes (WWW) but no native name.
        const bool exists = country < 249, isPlace = exists && country != 0 && country != 248;
        EXPECT_EQ(strlen(Countries::GetCountryIso3(id)), exists && country != 0 ? 3 : 0);
        EXPECT_EQ(strlen(Countries::GetCountryIso2(id)), exists && country != 0 ? 2 : 0);
        EXPECT_EQ(CZ48WWmInfo::GetCountry(id).nativeName[0] != 0, isPlace) << country;
        EXPECT_EQ(Countries::GetCountryColor(id) >> 24, 0xFFu);
        const bool hasCentre = Countries::GetCountryCentre(id, centre);
        // The box is asked for only if there is a centre, since a country may have a box alone.
        EXPECT_TRUE(!hasCentre || (Countries::GetCountryBoundingBox(id, box) && box.Contains(centre))) << country;
    }
    EXPECT_STREQ(Countries::GetCountryName(255), "None");
    EXPECT_EQ(m_log.Count("unCountry < CZ48WWmInfo::eID_LastCountry"), 6 * 5u) << "249 to 254 are reported by all five";
}

TEST_F(CountryTable, KnowsWhatIsTold) {
    vec2i centre;
    recti box;
    EXPECT_FALSE(Countries::GetCountryCentre(0, centre));
    EXPECT_FALSE(Countries::GetCountryCentre(189, centre));
    EXPECT_TRUE(Countries::GetCountryCentre(82, centre));
    EXPECT_EQ(centre, vec2i(1005981, 5108696));
    EXPECT_TRUE(Countries::GetCountryBoundingBox(74, box)) << "though it has no centre";
    EXPECT_FALSE(Countries::GetCountryBoundingBox(248, box));
    EXPECT_EQ(Countries::GetCountryColor(8), 0xFFFFFFFFu);

    // Arabic stands as it is read and as it is drawn: from the left, each letter in the form that its place asks for.
    z48PWString written(z48PATextRef(CZ48WWmInfo::GetCountry(63).nativeName)), drawn(written);
    // Both copies start with the same marked text: this call leaves the form for reading, the next
    // one the form for drawing.
    StrOps::StripMarkers(written);
    StrOps::RemoveMarkedPart(drawn);
    EXPECT_EQ(written, u"مصر");
    // The reverse of the reading order: final reh, medial sad, initial meem.
    EXPECT_EQ(drawn, u"\uFEAE\uFEBC\uFEE3");
}

TEST(CountryTableOnPhone, NamesCountriesInTheLanguageOfTheUser) {
    z48PWText<50> name;
    // Has to come before the phone starts: without texts the answer is the native name.
    Countries::GetCountryDisplayName(30, name);
    EXPECT_EQ(name, u"Brasil") << "no texts yet";
    TestPhone phone;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    const std::pair<uint8_t, const char16_t*> cases[] = {
        {30, u"Brazil"}, {153, u"Netherlands Antilles"}, {248, u"Worldwide"}, {255, u"None"}};
    for (const auto& [country, expected] : cases) {
        Countries::GetCountryDisplayName(country, name);
        EXPECT_EQ(name, expected);
    }
}
