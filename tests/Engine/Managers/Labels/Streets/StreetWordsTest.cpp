/*
 * Checks how street names are split into words, broken into two lines, recognised as stored in the
 * order of reading or of drawing, shortened by the rules of a country and cut to a width. Most
 * tests compare tables of names with the exact texts expected. Widths are not written as numbers
 * but measured from the text that should remain, with the sample font that the base fixture loads.
 * That fixture also sets the resource path, beneath which the exported word table is written and
 * read back.
 */
#include "Engine/Managers/Labels/Words/StreetWords.h"

#include <filesystem>
#include <fstream>

#include "Engine/Graphics/TextFitting.h"
#include "tests/Engine/Managers/Labels/Streets/StreetFrame.h"

namespace {

class StreetWords : public StreetFrame {
protected:
    // Splits the text, lets BalanceTwoLines join the words within the same list, and gives the
    // first and the last entry as the two lines.
    TTexts Balance(z48PWTextRef text, ELineBreak lineBreak = ELineBreak::Balanced) {
        TTextList words;
        SplitWords(text, &words);
        BalanceTwoLines(m_renderer, GetWidth(text), words, lineBreak);
        return {words.First(), words.Last()};
    }
};

TEST_F(StreetWords, NamesBreakIntoTwoLinesInTheOrderOfReading) {
    // Without a list the words are only counted. The count is not that of the gaps: the first name
    // has a gap and gives 1, and blanks alone give 0.
    EXPECT_EQ(SplitWords(u" Am  Markt "), 1);
    EXPECT_EQ(SplitWords(u"Alter Markt"), 2);
    EXPECT_EQ(SplitWords(u"An der Ill"), 3);
    EXPECT_EQ(SplitWords(u"  "), 0);
    // Balanced puts two words on each line, BeforeLastWord three and one. The double spaces come
    // out as single ones.
    EXPECT_EQ(Balance(u"111  222  333  444"), (TTexts{u"111 222", u"333 444"}));
    EXPECT_EQ(Balance(u"111 222 333 444", ELineBreak::BeforeLastWord), (TTexts{u"111 222 333", u"444"}));
    // The hyphen that stands alone does not begin the second line.
    EXPECT_EQ(Balance(u"Pont Sainte - Dévote")[1], u"Dévote");
    // As it is read, and as a map stores it.
    EXPECT_EQ(Balance(u"شارع الملك"), (TTexts{u"شارع", u"الملك"}));
    // Stored in the order of drawing, the word that is read first stands last in the string, and
    // still has to become the first line.
    EXPECT_EQ(Balance(u"\uFEDA\uFEE0\uFEE4\uFEDF\uFE8D \uFEC9\uFEAD\uFE8E\uFEB7")[0], u"\uFEC9\uFEAD\uFE8E\uFEB7");
    EXPECT_EQ(Balance(u"\u05D3\u05E8\u05DA \u05D4\u05D9\u05DD")[0], u"\u05D3\u05E8\u05DA");
    // The same name as above, reversed: its letters for the end of a word now stand at the start
    // of each.
    EXPECT_EQ(Balance(u"\u05DD\u05D9\u05D4 \u05DA\u05E8\u05D3")[0], u"\u05DA\u05E8\u05D3");
}

TEST_F(StreetWords, HebrewShowsItsOrderOrIsInTheUsualOne) {
    using enum ETextOrder;
    // Some Hebrew letters have a form of their own for the end of a word. Such a form at the end
    // shows the order, and so does an ordinary form at the start, which would be out of place at
    // the end once reversed. The last three cases show nothing: no such letter, an ordinary one at
    // both ends, and an abbreviation that ends in an ordinary one.
    const std::pair<std::u16string, bool> cases[] = {
        {u"דרך הגדול", true}, {u"נתניה", true},  {u"כפר סבא", true}, {u"בת-ים", true},
        {u"תל אביב", false},  {u"פיליפ", false}, {u"בע\"מ", false},
    };
    for (const auto& [read, showsOrder] : cases) {
        const std::u16string drawn(read.rbegin(), read.rend());
        // With both usual orders, a name that shows its order has to win over the usual one, and
        // any other has to give it back.
        for (const ETextOrder usual : {Reading, Drawing}) {
            EXPECT_EQ(FindTextOrder(read, usual), showsOrder ? Reading : usual) << testing::PrintToString(read);
            EXPECT_EQ(FindTextOrder(drawn, usual), showsOrder ? Drawing : usual) << testing::PrintToString(read);
        }
    }
    // The letters alone do not tell, as in the table above; here a right-to-left mark follows
    // them.
    EXPECT_EQ(FindTextOrder(u"תל אביב\u200F"), Reading);
}

TEST_F(StreetWords, NamesAreShortenedAsTheirCountryDoes) {
    // Having no country does not mean having no forms: the rows with kNone still expect "Dom." and
    // "Domai.".
    constexpr uint8_t kAndorra = 1, kAustria = 3, kBelgium = 5, kFrance = 18, kPortugal = 40, kNone = 49;
    // Two spaces part the words of a name. A compound may first be parted and then shortened:
    // "Hauptstrasse" gives "Haupt  strasse", then "Hauptstr". "Zonneoord" is parted before "oord",
    // but "Ringnoord" is not, as that would leave "Ringn". An empty list means that the name has
    // no other form.
    const struct {
        TAbbreviationRules rules;
        const char16_t* name;
        TTexts forms;
    } cases[] = {
        {{kAustria}, u"Hauptstrasse", {u"Haupt  strasse", u"Hauptstr"}},
        {{kAustria}, u"Strasse", {u"Str"}},
        {{kAustria}, u"Berliner  Strasse", {u"Berliner  Str", u"Berli.  Str"}},
        {{kAustria}, u"Parkringstrasse", {u"Parkring  strasse", u"Parkringstr"}},
        {{kAustria},
         u"Güterweg  Oberer  Kirchplatz",
         {u"Güterweg  Oberer  Kirch  platz", u"Güterweg  Oberer  Kirchpl.", u"Gw  Oberer  Kirchplatz",
          u"Gw  Obe.  Kirch  platz", u"Gw  Obe.  Kirchpl."}},
        {{kAustria}, u"Lindenzeile", {u"Linden  zeile", u"Lind.  zeile"}},
        {{kAustria, true}, u"Lindenzeile", {}},
        {{kBelgium}, u"Zonneoord", {u"Zonne  oord"}},
        {{kBelgium}, u"Ringnoord", {}},
        {{kAndorra}, u"Avinguda  Diagonal", {u"Av  Diagonal", u"Av  Diago."}},
        {{kAndorra}, u"Avinguda  D'Enclar", {u"Av.D'Enclar"}},
        {{kFrance}, u"boulevard  Princesse  Charlotte", {u"Bd  Princesse  Charlotte", u"Bd  Pri.  Charl."}},
        {{kPortugal}, u"Rua  de  Sá  da  Bandeira", {u"R  de  Sá  da  Bandeira", u"R  de  Sá  da  Bande."}},
        {{kNone}, u"Domaine  Haut  Brion", {u"Dom.  Haut  Brion"}},
        {{kNone}, u"Triq  Il-Fortizza  Manoel", {u"Triq  Il-For.  Manoel"}},
        {{kNone}, u"Domaine  Brion", {u"Domai.  Brion"}},
        {{kFrance}, u"", {}},
    };
    for (const auto& [rules, name, expected] : cases) {
        TNameForms forms;
        MakeStreetNameAlternatives(name, rules, forms);
        TTexts texts;
        for (const z48PWString& form : forms) texts.push_back(ToText(form));
        // Order and number count too, so one form more than expected fails.
        EXPECT_EQ(texts, expected);
    }
}

TEST_F(StreetWords, KeptFormsAreThoseOfThePresentCountry) {
    // One object answers all four calls, so the forms kept for the first country must not come
    // back when the same name is asked for with another.
    CNameVariants variants;
    EXPECT_EQ(variants.Get(u"Hauptstrasse", {GetCountryStyle(14)}).size(), 2u);
    EXPECT_TRUE(variants.Get(u"Hauptstrasse", {GetCountryStyle(-1)}).empty());
    EXPECT_TRUE(variants.Get(u"Pennsylvania  Avenue", {GetCountryStyle(227)}).empty());
    EXPECT_TRUE(variants.Get(u"المنطقة  الصناعية", {GetCountryStyle(242)}).empty());
}

TEST_F(StreetWords, TheTableIsExported) {
    ASSERT_TRUE(WriteStreetWordFile());
    std::ifstream file(m_folder.Path() + "/Data/Res/SLabels.dat", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    // The file is the length of a text pool in four bytes, the pool itself, and then 2393 records
    // of 16 bytes.
    uint32_t pool = 0;
    std::memcpy(&pool, bytes.data(), sizeof pool);
    ASSERT_EQ(bytes.size(), 4 + pool + 2393 * 16);
    using namespace std::string_literals;
    // The suffix keeps the zeros inside the literal; without it the text would end at the first
    // one.
    EXPECT_EQ(bytes.substr(4, 15), " \0\0Avinguda\0Av\0"s);
    // The last letter is written as an escape too, since a plain "a" after \xE7 would be read as
    // one more hexadecimal digit.
    EXPECT_NE(bytes.find("\0Pla\xE7\x61\0"s), bytes.npos);
    EXPECT_EQ(bytes.substr(4 + pool, 48),
              "\0\0\0\0\2\0\0\0\xFF\xFF\xFF\x7F\1\0\0\0"
              "\0\0\0\0\2\0\0\0\xFF\xFF\xFF\x7F\1\1\0\0"
              "\3\0\0\0\x0C\0\0\0\x34\0\0\0\1\1\0\0"s);
}

TEST_F(StreetWords, TextsAreCutToAWidth) {
    // Ends inside "three", so a cut at this width has to go back to the hyphen, which stays. From
    // the other end, " two-three" remains: 10 characters with its space.
    const int32_t limit = GetWidth(u"one two-thr");
    EXPECT_EQ(FitTextToWidth(m_renderer, u"one two-three", limit).width, GetWidth(u"one two-"));
    EXPECT_EQ(FitTextToWidth(m_renderer, u"one two-three", limit, EKeptEnd::End).count, 10);
    // With no place to break, the cut falls between characters.
    EXPECT_EQ(FitTextToWidth(m_renderer, u"1111111", GetWidth(u"111")).count, 3);
    // A negative width sets no limit.
    EXPECT_EQ(FitTextToWidth(m_renderer, u"one two", -1).count, 7);

    // Takes the text by value, as truncating changes it, and checks that the width returned is
    // that of the shortened text.
    const auto truncate = [&](z48PWString text, int32_t width, EKeptEnd kept = EKeptEnd::Start) {
        const int32_t answer = TruncateWithEllipsis(m_renderer, text, width, kept);
        EXPECT_EQ(answer, m_renderer.MeasureText(text));
        return ToText(text);
    };
    EXPECT_EQ(truncate(u"1234567", GetWidth(u"123..."), EKeptEnd::End), u"123...");
    // One character stays before the dots, however narrow the width.
    EXPECT_EQ(truncate(u"1234567", 0), u"1...");
    EXPECT_EQ(truncate(u"1234567", 500), u"1234567");
    EXPECT_EQ(truncate(u"\u05D0\u05D1\u05D2", 1, EKeptEnd::End), u"...\u05D2");

    TWrappedText wrapped;
    WrapText(m_renderer, u"111 222 333 444 555 666", 10, GetWidth(u"111 222"), wrapped);
    // The third line takes all that is left, even beyond the width asked for. The size reported
    // follows it: its own width, and 3 lines of 10, which is 30.
    EXPECT_EQ(ToText(wrapped.lines[2]), u"333 444 555 666");
    EXPECT_EQ(vec2i(wrapped.width, wrapped.height), vec2i(GetWidth(u"333 444 555 666"), 30));
    // Uses the same object again, so nothing of the three lines may remain.
    WrapText(m_renderer, u"111 222", 10, 500, wrapped);
    EXPECT_EQ(wrapped.lineCount, 1);
}

}  // namespace
