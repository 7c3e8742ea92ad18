/*
 * Checks codes made of language, region, script and variant: how they are read, completed,
 * compared and scored. Two helpers go from text to code and back, so that the lists of cases can
 * name codes as text, and a failure prints something like "deu-AUT-Latn-0" instead of packed
 * numbers.
 */
#include "Platform/Text/LanguageCode.h"

#include <gtest/gtest.h>

#include "Platform/Text/SString.h"
#include "tests/support/PrintText.h"

namespace {

TLanguageCode Code(std::string_view language, std::string_view region = "", std::string_view script = "",
                   int32_t variant = 0) {
    return {TLanguageCode::Pack(language), TLanguageCode::Pack(region), TLanguageCode::Pack(script), variant};
}

z48PAText<32> Text(const TLanguageCode& code) {
    z48PAText<32> text;
    code.ToString(text);
    return text;
}

}  // namespace

TEST(LanguageCode, FromText) {
    // A script needs a variant behind it, and the variant 3 is refused. The region may be left out
    // and then reads "ZZZ". Whatever breaks the form, such as a region in small letters or a
    // hyphen at the end, gives an empty code, not the part read so far.
    const struct {
        const char* text;
        const char* code;
    } cases[] = {
        {"eng", "eng"},
        {"eng-USA", "eng-USA"},
        {"zho-CHN-Hans-0", "cmn-CHN-Hans-0"},
        {"srp-ZZZ-Latn-2", "srp-ZZZ-Cyrl-2"},  // the script is that of the language, the variant tells of the letters
        {"deu-Latn-0", "deu-ZZZ-Latn-0"},
        {"eng-usa", ""},
        {"en", ""},
        {"engl", ""},
        {"eng-USA-Latn", ""},
        {"eng-USA-Latn-3", ""},
        {"eng-", ""},
    };
    for (const auto& test : cases) EXPECT_EQ(Text(TLanguageCode::FromString(test.text)), test.code) << test.text;
    EXPECT_EQ(TLanguageCode::FromString("en"), TLanguageCode());
}

TEST(LanguageCode, Normalize) {
    TLanguageCode fixedScript = Code("srp", "SRB");
    // A negative script is one that Normalize must keep: the result has "Latn" with variant 0,
    // where Serbian otherwise counts as Cyrillic.
    fixedScript.script = -TLanguageCode::Pack("Latn");
    const struct {
        TLanguageCode code;
        // Chooses the defaults: "eng" alone becomes British in mode 1 and American in mode 0, and
        // in mode 3 no script or variant is added.
        int32_t mode;
        const char* normal;
    } cases[] = {
        {Code("rux"), 1, "rus-ZZZ-Latn-2"},
        {Code("eng"), 1, "eng-GBR-Latn-0"},
        {Code("mox", "ROU"), 1, "ron-MDA-Latn-2"},
        {Code("ukt", "UKR"), 1, "ukr-UKR-Latn-1"},
        {Code("deu", "AUT"), 1, "deu-AUT-Latn-0"},
        {Code("eng"), 0, "eng-USA-Latn-0"},
        {Code("eng", "ZZZ"), 0, "eng-ZZZ-Latn-0"},
        {Code("zho"), 0, "cmn-CHN-Hans-0"},
        {Code("zho", "AAC"), 0, "yue-HKG-Hant-0"},
        {Code("zho", "", "Hant"), 0, "cmn-TWN-Hant-0"},
        {Code("zho", "", "Latn"), 0, "cmn-CHN-Latn-2"},
        {Code("ary", "MAR", "Latn"), 0, "ary-MAR-Arab-0"},
        {fixedScript, 0, "srp-SRB-Latn-0"},
        {Code("msa"), 2, "zsm-MYS-Latn-0"},
        {Code("cmd"), 3, "cmn-CHN"},
        {Code("qaa"), 3, "qaa"},
    };
    for (const auto& test : cases) {
        // Normalize works in place, and the cases are constant.
        TLanguageCode code = test.code;
        code.Normalize(test.mode);
        EXPECT_EQ(Text(code), test.normal) << "case " << (&test - cases);
    }
}

TEST(LanguageCode, Kinship) {
    const auto pack = TLanguageCode::Pack;
    EXPECT_TRUE(TLanguageCode::IsSameMacroLanguage(pack("arz"), pack("ara")));
    EXPECT_FALSE(TLanguageCode::IsSameMacroLanguage(pack("eng"), pack("deu"))) << "neither belongs to one";
    EXPECT_TRUE(TLanguageCode::RegionsMatch(pack("AAA"), pack("JPN")));
    EXPECT_FALSE(TLanguageCode::RegionsMatch(pack("XAA"), pack("CAN")));
    // Two missing regions do not match, though they are equal.
    EXPECT_FALSE(TLanguageCode::RegionsMatch(0, 0));
    // Japanese writing mixes Han characters with both kana, so "Hani" matches "Jpan"; the two kana
    // remain different scripts.
    EXPECT_TRUE(TLanguageCode::ScriptsMatch(pack("Hani"), pack("Jpan")));
    EXPECT_FALSE(TLanguageCode::ScriptsMatch(pack("Kana"), pack("Hira")));
    EXPECT_TRUE(Code("heb", "ISR", "Hebr").IsRightToLeft());
}

TEST(LanguageCode, Scores) {
    const TLanguageCode german = Code("deu", "DEU", "Latn"), russian = Code("rus", "RUS", "Cyrl");
    EXPECT_EQ(TLanguageCode::SimilarityScore(german, german), 12);
    // Another region costs two of the twelve points.
    EXPECT_EQ(TLanguageCode::SimilarityScore(german, Code("deu", "AUT", "Latn")), 10);
    EXPECT_EQ(TLanguageCode::SimilarityScore(german, russian), 0);
    EXPECT_EQ(TLanguageCode::SimilarityScore(Code("nno"), Code("nob")), 11);

    // The order matters: a German reader gets nothing from Russian, a Russian reader one point
    // from German. A German reader prefers English to French, and American English to British. The
    // variant 512 lifts the Russian candidate from 0 to 2.
    const struct {
        TLanguageCode wanted, candidate;
        int32_t score;
    } cases[] = {
        {Code("qaa"), german, 0},
        {german, Code("eng", "USA", "Latn"), 5},
        {german, Code("eng", "GBR", "Latn"), 4},
        {german, Code("fra", "FRA", "Latn"), 3},
        {russian, Code("eng", "GBR", "Latn"), 4},
        {german, Code("rus", "RUS", "Cyrl", 512), 2},
        {german, russian, 0},
        {russian, german, 1},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(TLanguageCode::MatchScore(test.wanted, test.candidate), test.score) << "case " << (&test - cases);
    }
}
