/*
 * Draws texts with sample fonts and judges them by pixels: the box of their ink, or a whole frame
 * compared with an earlier one. Fonts are written into a temporary folder and loaded from there,
 * so tests can switch fonts, take the card away or lose a sector. The first tests cover place,
 * measure, halo and clipping; the later ones batches, glyphs that give way to others, and recovery
 * after lost contexts and failed reads. Text is placed by the draw offset, which stays set for
 * calls that give no position.
 */
#include <filesystem>
#include <numeric>
#include <set>

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Platform/Core/System.h"
#include "Platform/Time/Time.h"
#include "sample/card/SampleCard.h"
#include "tests/support/CardAway.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"

namespace {

constexpr char16_t kArabic[] = u"شارع الملك فهد";

class Texts : public RendererTest {
protected:
    Texts() {
        UseFont(kSampleFont);
        m_renderer.SetFont({.size = 20, .color = kRed});
    }

    void UseFont(const char* file) {
        // The renderer lets go of the old font before its file is replaced, and InitRenderingAPI
        // has to come last, when the folder is known; until then texts measure 0.
        m_renderer.ReleaseFonts();
        EXPECT_TRUE(WriteFont(m_folder.Path(), file));
        const z48PWString folder{z48PATextRef(m_folder.Path())};
        z48Platform::GetSystem()->SetAppResBasePaths(folder, folder);
        EXPECT_TRUE(m_renderer.InitRenderingAPI());
    }
    void Put(z48PWTextRef text, const vec2i& at, const z48PVec2<float>& direction = {1, 0}, int32_t halo = 0) {
        // The offset is the anchor, and direction holds the cosine and sine of the turn, so (1, 0)
        // is level and (0, 1) runs down the screen.
        m_renderer.SetDrawOffset(at.x, at.y);
        m_renderer.DrawRotatedText(text, direction, {halo, kGreen}, true);
    }
    void InBatch(const std::function<void()>& draw) {
        m_renderer.GetFontManager()->BeginGlyphBatch();
        draw();
        m_renderer.GetFontManager()->EndGlyphBatch();
    }
    // Without the alpha, which blending changes too.
    std::vector<uint32_t> Read() const {
        std::vector<uint32_t> pixels = m_surface.Read();
        for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
        return pixels;
    }
    // The box of all that a frame shows.
    recti FindInk(z48PWTextRef text, const vec2i& at, const z48PVec2<float>& direction = {1, 0}, int32_t halo = 0) {
        return FindInk([&] { Put(text, at, direction, halo); });
    }
    recti FindInk(const std::function<void()>& draw) {
        DrawOnScreen(draw);
        const std::vector<uint32_t> pixels = Read();
        recti ink;
        for (int32_t i = 0; i < 320 * 240; ++i) {
            // Each pixel adds a box of its own, so the maxima are exclusive, and a frame without
            // ink gives recti().
            if (pixels[i] != m_scene.background) ink.Union(recti(0, 0, 1, 1) + vec2i(i % 320, i / 320));
        }
        return ink;
    }

    TempFolder m_folder;
};

TEST_F(Texts, StandAtTheirAnchorAsTheyAreAligned) {
    const recti plain = FindInk(u"HELL", {100, 100});
    EXPECT_EQ(plain.maxY, 99);
    EXPECT_NEAR(plain.minX, 101, 1);
    EXPECT_EQ(Read()[90 * 320 + 102] & 0xF0F0F0, kRed & 0xF0F0F0);

    const int32_t width = m_renderer.MeasureText(u"HELL"), ascent = m_renderer.GetFontAscent();
    using A = TRenderAttributes;
    // Right moves the text left by its width, Top moves it down by the ascent, and the centred
    // case moves it by half of each.
    const struct {
        int32_t horizontal, vertical;
        vec2i shift;
    } cases[] = {{A::Right, A::Top, {-width, ascent}}, {A::Centre, A::Middle, {-width / 2, ascent / 2}}, {0, 16, {}}};
    for (const auto& c : cases) {
        m_renderer.SetTextAlign(c.horizontal, c.vertical);
        EXPECT_EQ(FindInk(u"HELL", {100, 100}), plain + c.shift) << c.horizontal;
    }

    // Down the screen, the letters' heads to the right.
    m_renderer.SetTextAlign(A::Centre, A::Middle);
    // The box relative to the anchor. A quarter turn takes (x, y) to (-y, x), for example (10, -4)
    // to (4, 10), so the old maxY becomes the new left edge with its sign changed.
    const recti box = plain + vec2i(-width / 2 - 100, ascent / 2 - 100);
    EXPECT_EQ(FindInk(u"HELL", {100, 100}, {0, 1}), recti(-box.maxY, box.minX, -box.minY, box.maxX) + vec2i(100, 100));

    const std::vector<uint32_t> wide = Read();
    // The call gives no place, so it depends on the offset and alignment left from before.
    DrawOnScreen([&] { m_renderer.DrawText("HELL", {0, 1}); });
    EXPECT_EQ(Read(), wide);
}

TEST_F(Texts, AreAsWideAsTheyAreMeasured) {
    const struct {
        const char* font;
        std::u16string text;
    } cases[] = {
        {kSampleFont, u"Ærøskøbing Straße"}, {kSampleFont, u"lacks 北京\uFFFF"}, {kSampleFont, kArabic},
        {kSampleFont, u"A12 طريق 40 רחוב"},  {kThaiFont, u"ถนนสุขุมวิท ที่นี่"},        {kKhmerFont, u"ផ្លូវព្រះសីហនុ"},
        {kChineseFont, u"北京市长安街"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(z48PAString(z48PWTextRef(c.text)).c_str());
        UseFont(c.font);
        std::vector<int32_t> advances(c.text.size());
        int32_t fitting = 0;
        // There is one advance for each UTF-16 unit, and together they make the width. The fitting
        // count is the largest that stays within 50, as one more unit passes it; the texts must be
        // wider than 50 for that.
        const int32_t width = m_renderer.MeasureText(c.text, 50, &fitting, advances.data());
        EXPECT_EQ(std::accumulate(advances.begin(), advances.end(), 0), width);
        EXPECT_LE(std::accumulate(advances.begin(), advances.begin() + fitting, 0), 50);
        EXPECT_GT(std::accumulate(advances.begin(), advances.begin() + fitting + 1, 0), 50);

        m_renderer.SetTextAlign(TRenderAttributes::Right, TRenderAttributes::Baseline);
        const recti ink = FindInk(c.text, {300, 100});
        EXPECT_NEAR(ink.minX, 300 - width, 3);
        EXPECT_NEAR(ink.maxX, 300, 3);
    }
}

TEST_F(Texts, HaveTheirHaloBelowAllLetters) {
    const recti plain = FindInk(kArabic, {50, 100});
    const std::vector<uint32_t> letters = Read();
    recti grown = plain;
    grown.Inflate(2, 2);
    EXPECT_EQ(FindInk(kArabic, {50, 100}, {1, 0}, 2), grown);
    const std::vector<uint32_t> outlined = Read();
    EXPECT_GT(std::count(outlined.begin(), outlined.end(), kGreen), 100);
    // A halo drawn together with its own letter could cover the letter before it; here each pixel
    // that was fully red has to stay red.
    for (size_t i = 0; i < letters.size(); ++i) ASSERT_TRUE(letters[i] != kRed || outlined[i] == kRed) << i;

    EXPECT_EQ(m_renderer.GetColor(), kRed);
    EXPECT_FALSE(m_renderer.IsStateEnabled(RS_BLEND) || m_renderer.IsStateEnabled(RS_TEXTURE));
}

// Texts that the map brings in the order of drawing.
TEST_F(Texts, WithoutShapingHaveTheirMarksOnTheNextLetter) {
    const auto findInk = [&](const char16_t* text) {
        return FindInk([&] {
            m_renderer.SetDrawOffset(100, 100);
            m_renderer.DrawTextRotatedW(text, {1, 0}, false);
        });
    };
    // The mark U+064E stands before its letter, raises the ink by more than 3 rows and takes no
    // width. At the end, with no letter after it, it is not drawn.
    const recti letter = findInk(u"  \u0633"), marked = findInk(u"  \u064E\u0633");
    EXPECT_LT(marked.minY, letter.minY - 3);
    EXPECT_EQ(marked, recti(letter.minX, marked.minY, letter.maxX, letter.maxY));
    EXPECT_EQ(findInk(u"  \u0633\u064E"), letter);
}

TEST_F(Texts, AreLeftOutOnlyWhenTheyMissTheScreen) {
    const int32_t width = m_renderer.MeasureText(u"WW");
    // Text that only touches an edge, at -width or at 320, is still drawn. At INT32_MAX, adding
    // the width would overflow, and the text still has to be left out.
    for (const auto& [x, calls] : {std::pair{-width - 1, 0u}, {-width, 1u}, {320, 1u}, {321, 0u}, {INT32_MAX, 0u}}) {
        DrawOnScreen([&, left = x] { Put(u"WW", {left, 100}); });
        EXPECT_EQ(m_renderer.GetFrameCounts().drawCalls, calls) << x;
    }
}

TEST_F(Texts, OfAThousandCharactersReachTheirEnd) {
    m_renderer.SetTextAlign(TRenderAttributes::Right, TRenderAttributes::Baseline);
    for (const std::u16string word : {u"Main St ", u"ab شَرع 1\xD800"}) {
        std::u16string text;
        while (text.size() < 1000) text += word;
        const recti ink = FindInk(text, {300, 100}, {1, 0}, 1);
        // The text is far wider than the screen and ends at 300, so its ink must run from the left
        // edge up to there.
        EXPECT_LT(ink.minX, 8);
        EXPECT_NEAR(ink.maxX, 298, 6);
    }
    // Too large for the texture.
    m_renderer.SetFontSize(30000, true);
    EXPECT_EQ(FindInk(u"H", {300, 200}), recti());
}

TEST_F(Texts, LookTheSameInABatchWhichTakesFewCallsAndNoMemory) {
    const auto draw = [&] {
        for (int32_t i = 0; i < 200; ++i) {
            m_renderer.SetFont({.size = 10 + i % 3, .color = z48MakeRgba(i, 0, 255)});
            Put(i % 2 ? u"Bahnhofstrasse" : kArabic, {i % 10 * 30, i}, {0.8f, 0.6f}, 1);
        }
        m_renderer.DrawText("200 m");
    };
    DrawOnScreen(draw);
    const std::vector<uint32_t> single = Read();
    const std::function<void()> batched = [&] { InBatch(draw); };
    // The first batched frame may still grow buffers; only the second one is counted.
    DrawOnScreen(batched);
    const HeapRequests requests;
    DrawOnScreen(batched);
    EXPECT_EQ(requests.GetCount(), 0);
    EXPECT_EQ(Read(), single);
    const TFrameCounts& counts = m_renderer.GetFrameCounts();
    // Only a full buffer may start another call, so the vertices of the frame set the limit.
    EXPECT_LE(counts.drawCalls, counts.vertices / COpenGLBuffer::kMaxVertices + 1);
    EXPECT_EQ(counts.textureBinds, 1u);
}

TEST_F(Texts, StayWhenTheirGlyphsMakeRoomForOthers) {
    UseFont(kChineseFont);
    const auto drawFirst = [&] {
        m_renderer.SetFontSize(20, true);
        Put(u"北京", {10, 30});
    };
    DrawOnScreen(drawFirst);
    const std::vector<uint32_t> first = Read();

    // Large ones fill the texture first, tiny ones the table. They begin at the right edge.
    for (const auto& [size, count] : {std::pair{100, 60}, {2, 4500}}) {
        std::u16string others(count, 0);
        std::iota(others.begin(), others.end(), u'\x4E00');
        DrawOnScreen([&, fontSize = size] {
            // The first text is still waiting in the batch when the others need its room, so it
            // has to be drawn before its glyphs are given up.
            InBatch([&] {
                drawFirst();
                m_renderer.SetFontSize(fontSize, true);
                // At 320 the text still counts as on the screen, so its glyphs are made, and the
                // space helps to keep them out of sight.
                Put(u" " + others, {320, 200});
            });
        });
        EXPECT_EQ(Read(), first) << size;
        DrawOnScreen(drawFirst);
        EXPECT_EQ(Read(), first) << size;
    }
}

TEST_F(Texts, LieAboveTheIconsOfTheirBatch) {
    FindInk(u"H", {100, 100});
    const uint32_t letter = Read()[90 * 320 + 102];
    DrawOnScreen([&] {
        m_renderer.GetSecondBuffer().Begin(EBatch::Triangles, true, false,
                                           [](COpenGLBuffer& icons) { icons.GetRenderer().DisableState(RS_TEXTURE); });
        m_renderer.UseSecondBuffer(true);
        InBatch([&] {
            m_renderer.SetColor(m_scene.background);
            // The icon has the colour of the background and covers the letter's place; drawn after
            // the text, it would hide the H. Its buffer is ended only after the glyph batch, so
            // the order cannot come from the two ends alone.
            m_renderer.DrawTexture({90, 70, 130, 110}, kNoDeviceObject, {}, false, true);
            m_renderer.SetColor(kRed);
            Put(u"H", {100, 100});
        });
        m_renderer.GetSecondBuffer().End();
    });
    EXPECT_EQ(Read()[90 * 320 + 102], letter);
    EXPECT_EQ(Read()[88 * 320 + 107], m_scene.background);
}

TEST_F(Texts, ComeBackAfterALostContextAndAnotherScreen) {
    FindInk(u"Wallern", {50, 100}, {1, 0}, 1);
    const std::vector<uint32_t> before = Read();
    m_surface.Lose();
    ASSERT_TRUE(m_surface.Initialize(nullptr));
    m_renderer.ResetContext();
    FindInk(u"Wallern", {50, 100}, {1, 0}, 1);
    EXPECT_EQ(Read(), before);

    m_scene.dpi = {220, 220};
    m_renderer.RequestScreenAdjust();
    FindInk(u"Wallern", {50, 100}, {1, 0}, 1);
    EXPECT_EQ(Read(), before);
    m_renderer.SetFontSize(10, false);
    EXPECT_EQ(m_renderer.GetFontRenderer()->GetLineHeight(), 17);
}

TEST_F(Texts, AreWholeAgainOnceTheCardIsBack) {
    TestClock clock;
    const auto draw = [&](z48PWTextRef text) { return FindInk(text, {50, 100}), Read(); };
    const std::vector<uint32_t> empty = draw(u" ");
    for (const char16_t* text : {u"Wallern", kArabic}) {
        const std::vector<uint32_t> whole = draw(text);
        m_renderer.RequestScreenAdjust();  // loads the font anew
        // The font is opened while the card is there, but the text's own glyphs are not read yet.
        draw(u" ");
        {
            const CardAway away(m_folder / "Data");
            EXPECT_EQ(draw(text), empty);
        }
        // A failed read must not leave blank letters for good: after a second on the test clock
        // they are read again.
        clock.AdvanceMs(1000);
        EXPECT_EQ(draw(text), whole);
    }
}

TEST_F(Texts, LackOnlyTheLettersOfALostSector) {
    constexpr char16_t kLetters[] = {u'W', u'Ж'};
    constexpr int64_t kWait = 1000;
    TestClock clock;
    const std::string font = m_folder / "Data/Res/Font.sys";
    const auto size = static_cast<int64_t>(std::filesystem::file_size(font));
    std::set<std::u16string> seen;
    // The search goes on until one sector has cost just the Ж and another just the W; the set
    // holds what was still shown.
    const auto hasSeenBoth = [&] { return seen.contains(u"W") && seen.contains(u"Ж"); };
    for (int64_t sector = 0; sector < size && !hasSeenBoth(); sector += LostSector::kSize) {
        m_renderer.RequestScreenAdjust();  // loads the font anew
        DrawOnScreen([] {});
        LostSector lost(font, sector);
        lost.MakeSlow(clock, kWait);
        const int64_t start = clock.GetSteady();
        std::u16string shown;
        // Three frames ask for both letters, yet the time may be at most two waits of 1000 ms, one
        // for each half of the sector, so a failed read must not be repeated in each frame.
        for (int32_t frame = 0; frame < 3; ++frame) {
            shown.clear();
            for (const char16_t letter : kLetters) {
                if (!FindInk(z48PWTextRef(&letter, 1), {50, 100}).IsEmpty()) shown += letter;
            }
        }
        seen.insert(shown);
        // The font is read in half sectors.
        EXPECT_LE(clock.GetSteady() - start, 2 * kWait * z48PTime::kPerMillisecond) << sector;
    }
    EXPECT_TRUE(hasSeenBoth());
}

TEST_F(Texts, AreLeftOutWithoutAFont) {
    m_renderer.ReleaseFonts();
    EXPECT_EQ(FindInk(kArabic, {50, 100}), recti());
    EXPECT_EQ(m_renderer.MeasureText(kArabic), 0);
    EXPECT_EQ(m_renderer.GetTextHeight(), 0);
}

}  // namespace
