/*
 * Checks how a TString is built from UTF-8, compared, and assigned from its own characters.
 */
#include "native/Jni/TString.h"

#include <gtest/gtest.h>

using z48Api::TString;

// A count of 0 reads up to the terminator. Another count is a limit in bytes, but a terminator
// still ends the text before it, so "a\0b" with 3 gives "a".
TEST(TString, ReadsUtf8AndGetsOverWhatIsNone) {
    const struct {
        const char* utf8;
        int32_t count;
        std::u16string_view units;
    } kCases[] = {
        {nullptr, 0, u""},
        {"abc", 0, u"abc"},
        {"abc", 2, u"ab"},
        {"a\0b", 3, u"a"},
        {"\xC3\xA9\xE2\x82\xAC", 0, u"é€"},
        {"\xF0\x9F\x98\x80", 0, u"\U0001F600"},
        {"ab\xC3", 0, u"ab"},
        {"\x80", 0, u""},
        {"\xC3"
         "A\xA9",
         0, u"A\x29"},
        {"\xE2\x82\xC3z", 0, u"\x82z"},
    };
    for (const auto& [utf8, count, units] : kCases) {
        const TString text(utf8, count);
        EXPECT_TRUE(std::u16string_view(text.GetData(), text.GetLength()) == units) << (utf8 ? utf8 : "null");
    }
}

TEST(TString, ComparesWithAndWithoutCase) {
    EXPECT_EQ(TString(u"Abc").CompareCaseInsensitive(TString(u"aBC")), 0);
    EXPECT_EQ(TString(u"ab").CompareCaseInsensitive(TString(u"abc")), -1);
    EXPECT_EQ(TString(u"abD").CompareCaseInsensitive(TString(u"abc")), 1);
    // These two are not folded: é is U+00E9 and É is U+00C9, so é is the greater.
    EXPECT_EQ(TString(u"é").CompareCaseInsensitive(TString(u"É")), 1);
    EXPECT_FALSE(TString(u"Abc") == TString(u"abc"));
    EXPECT_TRUE(TString() == TString(u""));
}

TEST(TString, TakesAPartOfItself) {
    TString text(u"a text too long to lie in the object");
    // The source lies in the text's own buffer, which must not be given up before the four units
    // are copied.
    EXPECT_EQ(text.Assign(text.GetData() + 2, 4), z48Api::KNoError);
    EXPECT_EQ(ToUtf8(text), "text");
}
