/*
 * Checks how text is folded for comparison, how marked parts are taken out, how the script of a
 * text is found and how a file replaces the built-in tables. The cases are mostly lists of a text
 * and its expected result. The last test writes the tables in use to a file, changes single bytes
 * and loads it; as loaded tables stay in force, it must end by dropping them.
 */
#include "Platform/Text/Folding.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Text/CharTables.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/Script.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

TEST(Folding, Normalize) {
    // Different spellings of a name must meet in one text: "ue" and "ü" both give "u", "ss" and
    // "ß" both give "s", and a hyphen becomes a space. Pairs are taken from the left and not
    // folded again, so "sss" is a pair and a single letter and gives "ss".
    const struct {
        const char16_t* text;
        const char16_t* folded;
    } cases[] = {
        {u"Mueller Strasse", u"muller strase"},
        {u"Müller-Straße", u"muller strase"},
        {u"sss ssss", u"ss ss"},
        {u"ÅÇÐĐÞÆØİıŁẤ", u"acddtaoiila"},
        {u"ΆάςἀЀЁѐЙҐԱႠ", u"αασαеееигաა"},
        {u"\u0623\u0624\u0626\u0958", u"\u0627\u0648\u064A\u0915"},
        {u"٣०๙Œ²", u"309  "},
        {u"שלום 北京", u"שלום 北京"},
    };
    for (const auto& test : cases) {
        z48PWString text(test.text);
        StrOps::Normalize(text, false);
        EXPECT_EQ(text, test.folded);
    }
    z48PWString text(u"Mueller");
    // With true, "ue" stays as it is, and the case is still folded.
    StrOps::Normalize(text, true);
    EXPECT_EQ(text, u"mueller");
    z48PAString narrow("Strasse 7");
    StrOps::NormalizeA(narrow, false);
    EXPECT_EQ(narrow, "strase 7");
}

TEST(Folding, Compare) {
    EXPECT_EQ(StrOps::MapChar(u'-'), u'-');
    EXPECT_EQ(StrOps::MapChar(u'Ä'), u'a');
    EXPECT_EQ(StrOps::CompareMapped(u"ŽIŽKA", u"zizka"), 0);
    // The hyphen compares as a space here, though MapChar leaves it alone. So "a-b" is the
    // beginning of "a b c" and comes first; as itself it would come behind the space.
    EXPECT_EQ(StrOps::CompareMapped(u"a-b", u"a b c"), -1);
    EXPECT_EQ(StrOps::CompareMappedN(u"abcd", u"ABCe", 3), 0);
    EXPECT_EQ(StrOps::CompareMapped(u"Ａ", u"ａ"), -1) << "beyond the table";
    EXPECT_EQ(StrOps::CompareMappedNoCase(u"Ａ", u"ａ"), 0);
    // By their codes "B" would come before "a"; folded, it comes behind.
    EXPECT_EQ(StrOps::CompareMappedA("B", "a"), 1);
}

TEST(Folding, MarkedParts) {
    const auto apply = [](void (*operation)(z48PWStringBase&), const char16_t* text) {
        z48PWString result(text);
        operation(result);
        return result;
    };
    // The marked part must open the text and be closed by a second marker. One operation keeps
    // what lies between the markers, the other what follows them.
    EXPECT_EQ(apply(StrOps::StripMarkers, u"\bRing\bRingstraße"), u"Ring");
    EXPECT_EQ(apply(StrOps::RemoveMarkedPart, u"\bRing\bRingstraße"), u"Ringstraße");
    EXPECT_EQ(apply(StrOps::StripMarkers, u"\b\bRing"), u"");
    EXPECT_EQ(apply(StrOps::StripMarkers, u"\bRing"), u"\bRing") << "the closing marker is missing";
    EXPECT_EQ(apply(StrOps::RemoveMarkedPart, u"Ring\bstraße"), u"Ring\bstraße");
}

TEST(Script, OfTheFirstLetter) {
    // Digits and spaces are passed over, so "12a" is Latin; a text without letters gives "Zyyy".
    const struct {
        const char16_t* text;
        const char* script;
    } cases[] = {{u"12a Main Street", "Latn"}, {u"12", "Zyyy"}, {u"\u05D0", "Hebr"}, {u"\uAC00", "Hang"},
                 {u"\u30A2", "Kana"},          {u"", "Zyyy"},   {u"北京", "Hani"},   {u"\uFF9D", "Kana"}};
    for (const auto& test : cases) {
        EXPECT_EQ(StrOps::GetScript(test.text), TLanguageCode::Pack(test.script)) << test.script;
    }
}

TEST(Script, DirectionAndDigits) {
    EXPECT_TRUE(HasRTLChar(u"Cafe \u0627"));
    EXPECT_FALSE(HasRTLChar(u"Café北"));
    // The right-to-left mark is invisible, but is enough to make a text complex.
    EXPECT_TRUE(StrOps::HasComplexScript(u"a\u200F"));
    EXPECT_FALSE(StrOps::HasComplexScript(u"Москва"));
    EXPECT_TRUE(IsRTLCombiningChar(0x5BF));
    EXPECT_FALSE(IsRTLCombiningChar(0x5BE));
    z48PWString text(u"Route 66");
    StrOps::LocalizeDigits(text, TLanguageCode::Pack("Latn"));
    EXPECT_EQ(text, u"Route 66");
    StrOps::LocalizeDigits(text, TLanguageCode::Pack("Arab"));
    EXPECT_EQ(text, u"Route ٦٦");
}

// A file made from the built-in tables, with one entry changed.
TEST(CharTables, AFileReplacesThem) {
    std::string file;
    // Writes the low byte first, whatever the byte order of the machine.
    const auto put = [&file](uint64_t value, size_t width) {
        for (size_t i = 0; i < width; ++i) file.push_back(static_cast<char>(value >> 8 * i));
    };
    const z48PCharTables& tables = z48PCharTables::Get();
    for (const auto& range : tables.scripts) {
        // The cast to unsigned leaves the upper two of the six bytes zero.
        put(static_cast<uint32_t>(range.script), 6);
        put(range.first, 2);
        put(range.last, 2);
    }
    for (char16_t unit : tables.folded) put(unit, 2);
    // That is 283 ranges of 6 + 2 + 2 bytes, then 8192 folded units of two bytes.
    ASSERT_EQ(file.size(), 2830u + 16384u);

    TestPlatform platform;
    const TempFolder card;
    std::filesystem::create_directories(card / "Data/Res");
    z48Platform::GetSystem()->SetAppResBasePaths(nullptr, z48PWString(z48PATextRef(card.Path())));
    EXPECT_FALSE(StrOps::Load()) << "there is none";

    // The units follow the ranges, indexed by character. This is the low byte of the entry for
    // "q"; its high byte is zero already.
    file[2830 + 2 * 'q'] = 'k';
    WriteFile(card / "Data/Res/StrOps.dat", file);
    EXPECT_TRUE(StrOps::Load());
    EXPECT_EQ(StrOps::MapChar(u'q'), u'k');
    EXPECT_EQ(StrOps::GetScript(u"ж"), TLanguageCode::Pack("Cyrl"));

    file[6] = '\xFF';  // the first range now begins behind the second
    WriteFile(card / "Data/Res/StrOps.dat", file);
    EXPECT_FALSE(StrOps::Load());
    EXPECT_EQ(StrOps::MapChar(u'q'), u'k') << "the tables in use stay";
    // Without this the changed entry would stay for later tests in the same process.
    StrOps::Done();
    EXPECT_EQ(StrOps::MapChar(u'q'), u'q');
}
