/*
 * Checks how a font is loaded with a file of character ranges and how texts are measured, shaped
 * and drawn, often by holding one result against another. The fixture writes a range file, loads
 * DejaVu Sans and selects size 20, so a test starts with a usable font. Drawing goes onto white
 * paper, from which the ink is read back as a box or byte by byte. Shaping is tested on the
 * renderer's own shaper.
 */
#include "Platform/Image/GlyphsEx.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <numeric>

#include "Platform/Image/HBString.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

constexpr uint32_t kBlack = 0xFF000000;

// The box of all pixels that are not white.
recti FindInk(const z48POffscreen& picture) {
    // The box starts inside out, so the first pixel with ink sets all four sides; a blank picture
    // returns it that way. The maxima lie one past the last pixel. The steps of 4 bytes below need
    // a picture of 32 bits.
    recti ink(picture.GetWidth(), picture.GetHeight(), 0, 0);
    for (int32_t y = 0; y < picture.GetHeight(); ++y) {
        const uint8_t* row = picture.GetRow(y);
        for (int32_t x = 0; x < picture.GetWidth(); ++x) {
            if (row[x * 4] == 0xFF && row[x * 4 + 1] == 0xFF && row[x * 4 + 2] == 0xFF) continue;
            ink = {std::min(ink.minX, x), std::min(ink.minY, y), std::max(ink.maxX, x + 1), std::max(ink.maxY, y + 1)};
        }
    }
    return ink;
}

class FontRenderer : public PlatformTest {
protected:
    void SetUp() override {
        PlatformTest::SetUp();
        // Two ranges, each a first character and an end that is not included: 0x21 to 0x7E, then
        // 0x7F to 0xFF.
        ASSERT_TRUE(Load({u'!', 0x7F, 0x7F, 0x100}));
        ASSERT_TRUE(m_font.SelectFont(20));
    }
    // Writes four bytes of magic, a version, the number of pairs and the pairs, then loads that
    // file with the font. The temporary stream closes at the end of its statement, so the file is
    // complete before z48PBinFile opens it.
    bool Load(const std::vector<uint16_t>& ranges, uint16_t version = 4, const std::string& magic = "CHFF") {
        const std::string path = m_folder / "ranges";
        const uint16_t head[] = {version, static_cast<uint16_t>(ranges.size() / 2)};
        std::ofstream(path, std::ios::binary)
            .write(magic.data(), 4)
            .write(reinterpret_cast<const char*>(head), sizeof head)
            .write(reinterpret_cast<const char*>(ranges.data()), static_cast<std::streamsize>(ranges.size() * 2));
        z48PBinFile file(z48PWString{path}, z48PBinFile::ReadOnly);
        return m_font.LoadFont(file, u"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", 1);
    }
    static z48POffscreen MakePaper(int32_t width, int32_t height, int32_t depth = 32) {
        z48POffscreen paper(width, height, static_cast<z48POffscreen::PColorDepth>(depth), z48POffscreen::typeMemory,
                            z48POffscreen::clrTypeRGB, 1);
        std::fill_n(paper.GetBits(), paper.GetInfo().GetSize(), 0xFF);
        return paper;
    }

    TempFolder m_folder;
    z48PFontRenderer m_font;
};

}  // namespace

TEST_F(FontRenderer, RefusesOtherRangeFiles) {
    EXPECT_FALSE(Load({}, 3));
    EXPECT_FALSE(Load({}, 4, "CHFX"));
    // SetUp had loaded a good font and selected this size. A refused load does not fall back to
    // it, so selecting fails and a text measures 0.
    EXPECT_FALSE(m_font.SelectFont(20));
    EXPECT_EQ(m_font.MeasureText(u"a"), 0);
}

TEST_F(FontRenderer, NumbersTheCharactersOfItsRanges) {
    const struct {
        char16_t character;
        // The numbering runs on across ranges: 0x7E has index 93, and 0x7F, the first of the
        // second range, has 94. Characters outside get -1.
        int32_t index;
    } cases[] = {{u' ', -1}, {u'!', 0}, {0x7E, 0x7E - u'!'}, {0x7F, 0x7F - u'!'}, {0xFF, 0xFF - u'!'}, {0x100, -1}};
    for (const auto& c : cases) EXPECT_EQ(m_font.GetGlyphIndex(c.character), c.index) << int{c.character};
}

TEST_F(FontRenderer, TextsAreAsWideAsTheyAreDrawn) {
    const std::u16string thousand(1000, u'W');
    // Latin, letters that are wider than 63 pixels, a character that the font lacks, Hebrew with marks.
    for (const std::u16string& text : {std::u16string(u"Hill Street 12"), thousand, std::u16string(u"a\u4E2Db"),
                                       std::u16string(u"\u05B8\u05E9\u05DC")}) {
        for (const uint32_t size : {12, 90}) {
            ASSERT_TRUE(m_font.SelectFont(size));
            const int32_t width = m_font.MeasureText(text);
            z48POffscreen paper = MakePaper(width + 60, 130);
            // A bar behind the text shows where the pen stands.
            ASSERT_TRUE(m_font.RenderText(text + u"|", {10, 100}, {.color = kBlack}, paper));
            z48POffscreen bar = MakePaper(60, 130);
            ASSERT_TRUE(m_font.RenderText(u"|", {10, 100}, {.color = kBlack}, bar));
            const recti ink = FindInk(paper);
            // The text pushes the bar to the right by its measured width, so the right edges of
            // the two pictures differ by just that.
            EXPECT_EQ(ink.maxX, FindInk(bar).maxX + width) << size;
        }
    }
}

TEST_F(FontRenderer, TellsHowMuchFits) {
    int32_t advances[4];
    int32_t fitting = 0;
    const int32_t width = m_font.MeasureText(u"mill", 1000, &fitting, advances);
    EXPECT_EQ(fitting, 4);
    EXPECT_EQ(width, std::accumulate(advances, advances + 4, 0));
    // The limit equals the width of the first two letters: a letter that ends exactly on it still
    // fits.
    m_font.MeasureText(u"mill", advances[0] + advances[1], &fitting);
    EXPECT_EQ(fitting, 2);
    EXPECT_EQ(m_font.MeasureText("mill"), width);
}

TEST_F(FontRenderer, DrawsInsideTheClipOnly) {
    for (const int32_t depth : {16, 24, 32}) {
        z48POffscreen paper = MakePaper(40, 30, depth);
        const z48POffscreen before = paper;
        z48PFontRenderer::TStyle style{.color = kBlack, .outlineWidth = 2};
        // Two starts put the text partly off the paper, the third lies near the limits of 32 bits.
        // Drawing must still report success.
        for (const vec2i& start : {vec2i(-15, 20), vec2i(35, 40), vec2i(2'000'000'000, -2'000'000'000)}) {
            ASSERT_TRUE(m_font.RenderText(u"Wagg", start, style, paper));
        }
        // Back to white, as the columns beside the clip, 0 to 9 and 20 to 39, are checked for
        // white below.
        paper = before;
        style.clip = {10, 5, 20, 25};
        ASSERT_TRUE(m_font.RenderText(u"WWWWW", {-5, 20}, style, paper));
        for (int32_t y = 0; y < 30; ++y) {
            const int32_t bytes = depth / 8;
            const uint8_t* row = paper.GetRow(y);
            const auto isWhite = [](uint8_t byte) { return byte == 0xFF; };
            EXPECT_TRUE(std::all_of(row, row + 10 * bytes, isWhite) &&
                        std::all_of(row + 20 * bytes, row + 40 * bytes, isWhite));
        }
        // A renderer that drew nothing would pass the check for white, so some byte has to differ.
        EXPECT_NE(std::memcmp(paper.GetBits(), before.GetBits(), before.GetInfo().GetSize()), 0);
    }
    z48POffscreen indexed = MakePaper(40, 30, 8);
    EXPECT_FALSE(m_font.RenderText(u"W", {0, 20}, {}, indexed));
}

TEST_F(FontRenderer, TurnsTheLine) {
    z48POffscreen paper = MakePaper(200, 200);
    // A quarter turn: the line climbs from row 190 and its letters stand to the left of column
    // 100. Hence the height of the ink is compared with the measured width.
    ASSERT_TRUE(m_font.RenderText(u"Hill Street", {100, 190}, {.color = kBlack, .cosine = 0, .sine = 1}, paper));
    const recti ink = FindInk(paper);
    EXPECT_NEAR(ink.maxY - ink.minY, m_font.MeasureText(u"Hill Street"), 4);
    EXPECT_LE(ink.maxX, 101);
    EXPECT_GE(ink.minX, 100 - 20);
}

TEST_F(FontRenderer, ShapesEachRunInItsDirection) {
    CHBString& shaper = *m_font.GetShaper();
    // Spells the glyphs in the order they are drawn, from left to right, by the characters they
    // came from.
    const auto order = [&](const std::u16string& text) {
        EXPECT_TRUE(shaper.SetText(m_font.GetFace(), text));
        std::u16string drawn;
        for (const CHBString::TGlyph& glyph : shaper.GetGlyphs()) drawn += text[glyph.character];
        return drawn;
    };
    const struct {
        // A Hebrew or Arabic word makes the runs follow each other from right to left, even where
        // the text begins with Latin. Latin and numbers keep their order inside a run, so 3.5
        // stays whole.
        std::u16string text, drawn;
    } cases[] = {
        {u"", u""},
        {u"Hill 12", u"Hill 12"},
        {u"\u05D0\u05D1\u05D2", u"\u05D2\u05D1\u05D0"},
        {u"ab \u0634\u0627\u0631 cd", u"cd \u0631\u0627\u0634 ab"},
        {u"\u0634\u0627\u0631 26", u"26 \u0631\u0627\u0634"},
        {u"\u05D0 3.5 \u05D1", u"\u05D1 3.5 \u05D0"},
    };
    for (const auto& c : cases) EXPECT_EQ(order(c.text), c.drawn);
    // Arabic letters join: in the middle of a word they have another picture than alone.
    order(u"\u0628");
    // Kept as a number, because the next text replaces the glyphs of the shaper.
    const uint32_t alone = shaper.GetGlyphs()[0].index;
    order(u"\u0628\u0628\u0628");
    EXPECT_NE(shaper.GetGlyphs()[1].index, alone);
    // What the font lacks, and half a pair.
    order(std::u16string(1000, 0x4E2D) + char16_t{0xD83D});
    EXPECT_EQ(shaper.GetGlyphs().size(), 1001u);
}
