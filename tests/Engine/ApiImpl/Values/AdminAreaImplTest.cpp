/*
 * Checks how areas are ordered by their two keys, how a joined text is split into five, and what
 * an area made from a country code holds.
 */
#include "Engine/ApiImpl/Values/AdminAreaImpl.h"

#include <gtest/gtest.h>

#include "tests/support/PrintText.h"

using namespace z48ApiImpl;

TEST(AdminArea, OrderOfTheKeys) {
    // keyB decides only if keyA is equal. The keys are compared without a sign, or else 0xFFFFFFFE
    // would be -2 and come before 5.
    const struct {
        uint32_t a[2], b[2];
        bool isLess;
    } cases[] = {
        {{1, 9}, {2, 0}, true}, {{2, 0}, {1, 9}, false}, {{1, 5}, {1, 0xFFFFFFFE}, true}, {{1, 5}, {1, 5}, false}};
    for (const auto& c : cases) {
        CAdminAreaImpl a, b;
        a.keyA = c.a[0], a.keyB = c.a[1];
        b.keyA = c.b[0], b.keyB = c.b[1];
        EXPECT_EQ(a.IsLess(b), c.isLess);
    }
}

TEST(AdminArea, SecondTexts) {
    // The character 7 separates the texts. Missing ones become empty and those after the fifth are
    // dropped. An empty string leaves the old texts, while a lone separator clears all five. The
    // octal escape takes up to three digits, so \0072 is a separator and then the digit 2.
    const struct {
        const char16_t* joined;
        const char16_t* expected[5];
    } cases[] = {
        {u"a\7\7c", {u"a", u"", u"c", u"", u""}},
        {u"1\0072\0073\0074\0075\0076\0077", {u"1", u"2", u"3", u"4", u"5"}},
        {u"", {u"old", u"old", u"old", u"old", u"old"}},
        {u"\7", {u"", u"", u"", u"", u""}},
    };
    for (const auto& c : cases) {
        CAdminAreaImpl area;
        area.SetSecondTexts(CStringImpl(u"old\7old\7old\7old\7old"));
        area.SetSecondTexts(CStringImpl(c.joined));
        for (int32_t i = 0; i < 5; ++i) EXPECT_EQ(area.GetSecondText(i).Text(), c.expected[i]);
        EXPECT_TRUE(area.GetSecondText(5).Text().IsEmpty());
    }
}

TEST(AdminArea, OfACountry) {
    CLanguageCodeImpl code;
    code.SetText("GBR", 3);
    CAdminAreaImpl area;
    area.Assign(CAdminAreaImpl(code));
    EXPECT_STREQ(area.GetCountryCode().GetTextA(), "GBR");
    EXPECT_EQ(area.codeNumber, static_cast<int32_t>(code.GetCode()));
    EXPECT_FALSE(area.IsLess(CAdminAreaImpl()));
    EXPECT_FALSE(area.GetCoordinates().GetCoordinates().IsValid());
}
