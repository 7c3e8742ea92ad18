/*
 * Checks the string classes: fixed ones that live in their own or the caller's array, and dynamic
 * ones that use the heap. Beside the results of editing, searching, comparing, number reading,
 * formatting and splitting, the tests pin down what happens at the edges: a text that does not
 * fit, memory that runs out, or an argument that points into the very text being changed. Long
 * lists of small cases name the failing one by its number.
 */
#include <gtest/gtest.h>

#include <functional>

#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/SString.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"

TEST(Strings, FixedStringsCutAssignmentsAndRefuseEverythingElse) {
    // Five units hold four characters and the end. Assign keeps what fits and returns false; an
    // operation that would make the text longer leaves it as it was.
    z48PWText<5> text;
    EXPECT_FALSE(text.Assign(u"0123456789"));
    EXPECT_EQ(text, u"0123");
    text.Append(u"x");
    EXPECT_FALSE(text.Insert(u"x", 0));
    EXPECT_EQ(text.Replace(u"1", u"ab"), -1);
    EXPECT_FALSE(text.SetLength(5));
    EXPECT_EQ(text, u"0123");
    EXPECT_FALSE(text.AssignA("01234")) << "a converted text is kept whole or not at all";
    EXPECT_TRUE(text.IsEmpty());
}

TEST(Strings, WorkOnTheTextInTheCallersArray) {
    char16_t array[8] = u"abc";
    z48PWSString text(array, 8);
    text.Append(u"def");
    EXPECT_EQ(std::u16string_view(array), u"abcdef");
    // A string over a null array stays empty and ignores what is added, whatever length is
    // claimed.
    z48PWSString none(nullptr, 8);
    none.Append(u"x");
    EXPECT_EQ(none, u"");
}

TEST(Strings, MayBeTheirOwnArguments) {
    z48PWString text(u"abc");
    // The second argument is taken after the first Append has run, as C++17 orders it, so it
    // points at the "bc" at the end of "abcabc". It also points into the buffer that is about to
    // grow.
    text.Append(text).Append(text.c_str() + 4);
    EXPECT_EQ(text, u"abcabcbc");
    // Both arguments lie in the text itself: three times "bc" becomes the old "abcabcbc", which
    // gives 1 + 8 + 1 + 8 + 8 = 26 units. The next step keeps those from 24 on.
    EXPECT_EQ(text.ReplaceAll(text.c_str() + 6, text), 3);
    EXPECT_EQ(text, u"aabcabcbcaabcabcbcabcabcbc");
    text.Assign(text.c_str() + 24);
    EXPECT_EQ(text, u"bc");
    text.Format(u"%s/%s", text, text.c_str());
    EXPECT_EQ(text, u"bc/bc");
}

// A translated text can ask for any width.
TEST(Strings, RefuseAFormatOfGigabytes) {
    z48PWString text(u"abc");
    // A width of 3000000000 is beyond a signed 32-bit number; the call fails without touching the
    // text.
    EXPECT_FALSE(text.Format(u"%3000000000d", 1));
    EXPECT_EQ(text, u"abc");
}

TEST(Strings, ThrowWithoutMemoryAndStayAsTheyWere) {
    // Static, so that the lambdas below can use it without a capture and turn into plain function
    // pointers, and built before the heap starts to refuse.
    static const z48PWString kLonger(40, u'x');
    constexpr struct {
        const char* what;
        void (*change)(z48PWString& text);
    } cases[] = {
        {"assigned", [](z48PWString& text) { text = kLonger; }},
        {"from UTF-8", [](z48PWString& text) { text.AssignA("The bytes of a text that needs more room"); }},
        {"appended", [](z48PWString& text) { text.Append(kLonger); }},
        {"inserted", [](z48PWString& text) { text.Insert(kLonger, 1); }},
        {"formatted", [](z48PWString& text) { text.Format(u"%s", kLonger); }},
        {"filled", [](z48PWString& text) { text.Resize(40, u'x'); }},
        {"a sum", [](z48PWString& text) { text = text + u"/name"; }},
        {"longer than any text", [](z48PWString& text) { text.Resize(z48PWString::kMaxCapacity, u'x'); }},
    };
    for (const auto& c : cases) {
        z48PWString text(u"folder");
        // The text must exist before this, as its own memory comes from the same heap.
        const HeapRefusal refusal;
        EXPECT_THROW(c.change(text), std::bad_alloc) << c.what;
        // The old text must survive, so a change has to get its memory before it gives up or
        // overwrites anything.
        EXPECT_EQ(text, u"folder") << c.what;
    }
}

// Every editing operation on "banana", or on the text named.
TEST(Strings, Edit) {
    using TEdit = std::function<void(z48PWString&)>;
    // Operations that look for something return the place, or -1 and leave the text alone. For
    // example, ReplaceUpToChar(1, 'n', "lue") takes out what lies from 1 up to the first "n" at 2,
    // the single "a", and gives "b" + "lue" + "nana".
    const struct {
        const char16_t* before;
        TEdit edit;
        // Some results are not what the names suggest: TrimRight leaves the first character even
        // if it is a space, ExpandTabs writes four spaces wherever the tab stands, and
        // TrimLeftToCharSet cuts through the last separator but ignores one at the very start.
        const char16_t* after;
    } cases[] = {
        {u"banana", [](auto& s) { s.Insert(u"xy", 6); }, u"bananaxy"},
        {u"banana", [](auto& s) { EXPECT_FALSE(s.Insert(u"xy", 7)); }, u"banana"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.InsertAfterChar(u"-", u'n'), 3); }, u"ban-ana"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.InsertAfterLastChar(u"-", u'n'), 5); }, u"banan-a"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.InsertAfterChar(u"-", u'x'), -1); }, u"banana"},
        {u"banana", [](auto& s) { s.Overwrite(u"xyz", 4); }, u"banaxyz"},
        {u"banana", [](auto& s) { s.Overwrite(u"xyz", 1, 2); }, u"bxyana"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.OverwriteAfterChar(u"xyz", u'n'), 3); }, u"banxyz"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.OverwriteAfterLastChar(u"xyz", u'n'), 5); }, u"bananxyz"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.Replace(u"an", u"", 2), 3); }, u"bana"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.Replace(u"", u"x"), -1); }, u"banana"},
        {u"aaa", [](auto& s) { EXPECT_EQ(s.ReplaceAll(u"a", u"aa"), 3); }, u"aaaaaa"},
        {u"banana", [](auto& s) { EXPECT_EQ(s.ReplaceUpToChar(1, u'n', u"lue"), 1); }, u"bluenana"},
        {u"banana", [](auto& s) { s.ReplaceChars(u"bn", u'_'); }, u"_a_a_a"},
        {u"banana", [](auto& s) { s.Delete(2, 100); }, u"ba"},
        {u"banana", [](auto& s) { s.Delete(1, 4); }, u"ba"},
        {u"banana", [](auto& s) { s.Resize(8, u'.'); }, u"banana.."},
        {u"banana", [](auto& s) { s.Resize(2, u'.'); }, u"ba"},
        {u"banana", [](auto& s) { s.Truncate(3); }, u"ban"},
        {u"a\tb\t", [](auto& s) { s.ExpandTabs(4, u' '); }, u"a    b    "},
        {u"élan", [](auto& s) { s.MakeUpper(0, 2); }, u"ÉLan"},
        {u"ΑΒΓ Žižka", [](auto& s) { s.MakeLower(); }, u"αβγ žižka"},
        {u"banana", [](auto& s) { s.Reverse(); }, u"ananab"},
        {u" \t\u200Ea \r\n\u200F", [](auto& s) { s.Trim(); }, u"a"},
        {u"   ", [](auto& s) { s.TrimRight(); }, u" "},
        {u"   ", [](auto& s) { s.TrimLeft(); }, u""},
        {u"banana", [](auto& s) { s.TrimRightChar(u'a'); }, u"banan"},
        {u"banana", [](auto& s) { s.TrimLeftCharSet(u"ab"); }, u"nana"},
        {u"a/b/c", [](auto& s) { s.TrimLeftToCharSet(u"/\\"); }, u"c"},
        {u"/bc", [](auto& s) { s.TrimLeftToCharSet(u"/"); }, u"/bc"},
        {u"a?b#c", [](auto& s) { s.CutAtCharSet(u"#?"); }, u"a"},
    };
    for (const auto& test : cases) {
        z48PWString text(test.before);
        test.edit(text);
        EXPECT_EQ(text, test.after) << "case " << (&test - cases);
        // The end must stand right behind the text after an edit, whether it grew or shrank.
        EXPECT_EQ(text.c_str()[text.GetLength()], 0);
    }
}

TEST(Strings, Search) {
    const z48PWString text(u"Banana");
    // A start also limits the reverse searches from the left: they give the last place at or
    // behind it. The "an" at 3 is found from 1 but not from 4.
    const struct {
        int32_t found, expected;
    } cases[] = {
        {text.Find(u"an"), 1},
        {text.Find(u"an", 2), 3},
        {text.Find(u"an", 4), -1},
        {text.FindNoCase(u"BAN"), 0},
        {text.ReverseFind(u"an"), 3},
        {text.ReverseFind(u"an", 4), -1},
        {text.ReverseFindNoCase(u"AN", 1), 3},
        {text.FindChar(u'a', 2), 3},
        {text.FindCharNoCase(u'b'), 0},
        {text.ReverseFindChar(u'B'), 0},
        {text.ReverseFindCharNoCase(u'b', 0), -1},  // the start itself is not looked at
        {text.ReverseFindCharNoCase(u'A', 0), 5},
        {text.FindLastChar(u'n'), 4},
        {text.FindOneOf(u"xn"), 2},
        {text.FindOneOf(u""), -1},
        {text.Find(nullptr), -1},
    };
    for (const auto& test : cases) EXPECT_EQ(test.found, test.expected) << "case " << (&test - cases);
}

TEST(Strings, Compare) {
    EXPECT_EQ(z48PWString(u"abc").Compare(u"abd"), -1);
    EXPECT_EQ(z48PWString(u"abc").Compare(u"ab"), 1);
    EXPECT_EQ(z48PWString(u"ÄBC").CompareNoCase(u"äbc"), 0);
    EXPECT_EQ(z48PAString("ABC").CompareNoCase("abd"), -1);
    EXPECT_EQ(z48PAString("\xC3\x84").CompareNoCase("a"), -1) << "bytes beyond ASCII come first";
    // The hash is 31 times the value so far plus the next unit: 97 * 31 + 98 = 3105. The narrow
    // one below counts "a" as 65, the code of "A", so hashes of the two kinds do not go together.
    EXPECT_EQ(z48PWString(u"ab").Hash(), 3105u);
    EXPECT_EQ(z48PAString("a").Hash(), 65u);
}

TEST(Strings, ReadNumbers) {
    // The places used below are 2 for the "1", 10 for "ff" and 13 for the long number.
    const z48PWString text(u" -12.5e1x ff 99999999999");
    EXPECT_EQ(text.ToInt(), -12);
    EXPECT_DOUBLE_EQ(text.ToDouble(), -125);
    // The two characters from 2 on are "12"; the point and the exponent are out of reach.
    EXPECT_DOUBLE_EQ(text.ToDouble(2, 2), 12);
    EXPECT_EQ(text.HexToInt(10), 0xFFu);
    EXPECT_EQ(text.ParseDecimal(2, 1), 1u);
    // Too large a number is clamped to the largest one; the 64-bit read below still gets it whole.
    EXPECT_EQ(text.ToInt(13), INT32_MAX);
    EXPECT_EQ(text.ToInt64(13), 99999999999);
    EXPECT_EQ(z48PAString("-9223372036854775809").ToInt64(), INT64_MIN);
    // A sign alone passes, so a true result does not promise any digits.
    EXPECT_TRUE(z48PWString(u"-").IsInteger());
    EXPECT_TRUE(z48PWString(u"+12").IsInteger());
    EXPECT_FALSE(z48PWString(u"").IsInteger());
    EXPECT_FALSE(z48PWString(u"1.2").IsInteger());
    EXPECT_TRUE(z48PWString(u"Žižka").IsAlpha());
    EXPECT_FALSE(z48PAString("a1").IsAlpha());
}

TEST(Strings, NarrowRanges) {
    z48PAString text("abcd");
    // Puts "xyz" in place of the two characters from 1 on; here the length -1 means the rest of
    // the source.
    text.ReplaceRange(1, 2, "xyz", 0, -1);
    EXPECT_EQ(text, "axyzd");
    text.AppendSub("12345", 1, 3);
    EXPECT_EQ(text, "axyzd234");
    text.DeleteRange(5);
    text.MakeUpper();
    EXPECT_EQ(text, "AXYZD");
    // In Mid a negative length gives nothing, other than in ReplaceRange.
    EXPECT_EQ(text.Mid(1, -1), "");
    EXPECT_EQ(text.Right(2), "ZD");
    // The expected bytes are split because the "e" would otherwise be read as another digit of the
    // hexadecimal escape.
    EXPECT_EQ(z48PAString(u"Größe €"),
              "Gr\xC3\xB6\xC3\x9F"
              "e \xE2\x82\xAC");
}

TEST(Strings, FormatLocalizedAndSizes) {
    const TLanguageCode german{.language = TLanguageCode::Pack("deu")};
    z48PWString wide;
    // The comma goes into the numbers filled in, while the point in the text of the format stays.
    EXPECT_TRUE(wide.FormatLocalized(german, u"%.1f km. %d", 2.5, 7));
    EXPECT_EQ(wide, u"2,5 km. 7");
    wide.FormatLocalized({}, u"%.1f km", 2.5);
    EXPECT_EQ(wide, u"2.5 km");
    z48PAString narrow;
    EXPECT_TRUE(narrow.FormatLocalized(german, "1.0 %5.1f km, %d %%, %.2f", 2.5, 7, 0.25));
    EXPECT_EQ(narrow, "1.0   2,5 km, 7 %, 0,25");

    // Three digits are shown and the rest is cut, not rounded: 1075 / 1024 is 1.0498 and gives
    // 1.04. Units step by 1024 either way; the flag changes just their names.
    const struct {
        uint64_t bytes;
        bool binary;
        const char16_t* text;
    } sizes[] = {{1023, false, u"1023B"},          {1536, true, u"1.50KiB"},      {1024 + 51, false, u"1.04KB"},
                 {10752u << 10, false, u"10.5MB"}, {999u << 20, true, u"999MiB"}, {UINT64_MAX, true, u"15.9EiB"}};
    for (const auto& size : sizes) {
        wide.FormatSize(size.bytes, size.binary);
        EXPECT_EQ(wide, size.text);
    }
}

TEST(Strings, SplitWithAndWithoutEmptyParts) {
    z48std::deque<z48PWString> parts;
    // An empty part before or between separators counts, but none follows the last separator, so
    // there are four parts and not five.
    EXPECT_TRUE(z48PWString(u",a,,b;").Split(&parts, u",;", false));
    EXPECT_EQ(parts, (z48std::deque<z48PWString>{u"", u"a", u"", u"b"}));
    parts.clear();
    EXPECT_TRUE(z48PWString(u",a,,b;").Split(&parts, u",;", true));
    EXPECT_EQ(parts, (z48std::deque<z48PWString>{u"a", u"b"}));
    EXPECT_FALSE(z48PWString(u"a").Split(&parts, nullptr, true));
}
