/*
 * Measures and draws a text with the font of the sample card and compares the extent with the
 * columns that have ink. The font is loaded only after the renderer exists, so one object is
 * tested both without a font and with it. An image that is too narrow has to show the text
 * shortened with dots.
 */
#include "Engine/ApiImpl/TextImageRendererImpl.h"

#include <gtest/gtest.h>

#include "Platform/Image/GlyphsEx.h"
#include "Platform/Text/StringImpl.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/card/ReadyCard.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

// Behind the last column with ink.
int32_t GetInkEnd(const TestBitmap& image) {
    // Searches from the right edge inwards. Ink in column 9 gives 10, and an image without ink
    // gives 0.
    for (int32_t x = image.Size().width; x > 0; --x) {
        for (int32_t y = 0; y < image.Size().height; ++y) {
            if (image.Get(x - 1, y) != 0) return x;
        }
    }
    return 0;
}

}  // namespace

TEST(TextImageRenderer, DrawsWhatFitsTheImage) {
    const TestPlatform platform;
    // Static, so that the lambda can reach it without a capture, and null until the font is set
    // below. The renderer has to ask again later instead of remembering the null.
    static z48PFontRenderer* font;
    z48ApiImpl::CTextImageRenderer texts([] { return font; });
    const CStringImpl text(z48PWString(u"Hill Street"));
    TScreenSize extent;
    ASSERT_EQ(texts.GetTextExtent(text, 20, extent), KNotAvailable);
    z48PFontRenderer loaded;
    z48PBinFile ranges(z48PWString(z48PATextRef(GetSampleCardPath("Data/Res/Fonts.chf"))), z48PBinFile::ReadOnly);
    ASSERT_TRUE(loaded.LoadFont(ranges, z48PWString(z48PATextRef(GetSampleCardPath("Data/Res/Font.sys"))), 1));
    font = &loaded;
    ASSERT_EQ(texts.GetTextExtent(text, 20, extent), KNoError);
    EXPECT_EQ(extent.height, 20);
    EXPECT_GT(extent.width, 60);

    const ITextImageRenderer::TStyle style{.size = 20, .colour = 0xFF0000FF};
    // The 40 spare columns would reveal ink beyond the measured width.
    TestBitmap whole(extent.width + 40, 30, TestBitmap::EEncoding::Rgba32);
    ASSERT_EQ(texts.DrawText(whole, text, {0, 0}, style), KNoError);
    EXPECT_NEAR(GetInkEnd(whole), extent.width, 2);

    // The same picture as that of the shortened text.
    TestBitmap narrow(extent.width - 1, 30, TestBitmap::EEncoding::Rgba32);
    TestBitmap shortened(extent.width + 40, 30, TestBitmap::EEncoding::Rgba32);
    ASSERT_EQ(texts.DrawText(narrow, text, {0, 0}, style), KNoError);
    ASSERT_EQ(texts.DrawText(shortened, CStringImpl(z48PWString(u"Hill St...")), {0, 0}, style), KNoError);
    // One column too few is enough to replace "reet" with three dots. Only the ends of the ink are
    // compared, not the pixels.
    EXPECT_EQ(GetInkEnd(narrow), GetInkEnd(shortened));
}
