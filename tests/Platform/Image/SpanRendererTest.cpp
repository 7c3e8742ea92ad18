/*
 * Draws lines into small bitmaps and compares raw rows of bytes with the expected ones, at 16, 24
 * and 32 bits a pixel. TSurface owns a bitmap and a renderer made for it; drawing goes through the
 * renderer, and GetRow then locks the bitmap and copies a row out. Row builds the bytes expected
 * after DrawBar, so the two must change together.
 */
#include "Platform/Image/SpanRenderer.h"

#include <cstring>
#include <memory>
#include <vector>

#include "tests/support/TestPlatform.h"

namespace {

// A bitmap whose bytes are all the same, and the renderer for its depth.
struct TSurface {
    TSurface(z48POffscreen::PTypes kind, z48POffscreen::PColorDepth depth, uint8_t background) {
        z48POffscreen::TInfo info;
        info.width = 21;
        info.height = 10;
        info.depth = depth;
        EXPECT_TRUE(bitmap.Create(kind, info));
        const z48POffscreenLock lock(bitmap);
        std::memset(bitmap.GetBits(), background, info.GetSize());
        if (depth == z48POffscreen::clrDepth64k) {
            renderer.reset(new z48PSpanRenderer16(bitmap));
        } else {
            renderer.reset(new z48PSpanRenderer24(bitmap));
        }
        EXPECT_TRUE(renderer->AttachRasterizer());
        // Both corners belong to the clip: columns 0 to 20 and rows 0 to 9 are the whole bitmap.
        renderer->SetClipRect({0, 0, 20, 9});
    }

    // A row of the line that DrawBar draws.
    std::vector<int> DrawBar(uint32_t color) {
        // At width 2 the line covers rows 4 and 5, and from x = 5 up to 8 the pixels 5, 6 and 7.
        const vec2i line[] = {{5, 5}, {8, 5}};
        renderer->DrawPolyline(line, 2, color);
        return GetRow(4);
    }
    std::vector<int> GetRow(int32_t y) {
        const z48POffscreenLock lock(bitmap);
        const uint8_t* row = bitmap.GetRow(y);
        return {row, row + bitmap.GetInfo().GetByteWidth()};
    }

    z48POffscreen bitmap;
    std::unique_ptr<z48PSpanRenderer> renderer;
};

// Rows have no padding: 21 pixels of 3 bytes are 63 bytes. An empty pixel leaves all of the row
// background, and one shorter than pixelBytes leaves the remaining bytes as they were.
std::vector<int> Row(int background, int pixelBytes, const std::vector<int>& pixel) {
    std::vector<int> row(21 * pixelBytes, background);
    for (size_t x = 5; x < 8; ++x) std::copy(pixel.begin(), pixel.end(), row.begin() + x * pixelBytes);
    return row;
}

class SpanRenderer : public PlatformTest {};

}  // namespace

TEST_F(SpanRenderer, PixelsOfEachFormat) {
    // The top byte is the alpha, and 0 there draws opaque like 0xFF. In between it mixes: 0x40 is
    // a quarter, so 0x90 over 0x10 gives 0x10 + 0x80 / 4 = 0x30.
    const struct {
        z48POffscreen::PColorDepth depth;
        uint32_t color;
        std::vector<int> pixel;
    } cases[] = {
        {z48POffscreen::clrDepth64k, 0x0000F81F, {0x1F, 0xF8}},
        {z48POffscreen::clrDepth64k, 0xFF00F81F, {0x1F, 0xF8}},
        // Half of 0xF81F over 0x1010, whose channels are 2, 0 and 16.
        {z48POffscreen::clrDepth64k, 0x8000F81F, {0x17, 0x80}},
        {z48POffscreen::clrDepthRGB, 0x00908070, {0x70, 0x80, 0x90}},
        {z48POffscreen::clrDepthRGB, 0x80908070, {0x40, 0x48, 0x50}},
        // The alpha stays.
        {z48POffscreen::clrDepthRGBA, 0xFF908070, {0x70, 0x80, 0x90}},
        {z48POffscreen::clrDepthRGBA, 0x40908070, {0x28, 0x2C, 0x30}},
    };
    for (const auto& c : cases) {
        for (const auto kind : {z48POffscreen::typeMemory, z48POffscreen::typeSystem}) {
            // A new surface for each case, since a translucent bar mixes with what is already
            // there.
            TSurface surface(kind, c.depth, 0x10);
            EXPECT_EQ(surface.DrawBar(c.color), Row(0x10, c.depth / 8, c.pixel)) << c.depth << " bits, " << c.color;
            EXPECT_EQ(surface.GetRow(6), Row(0x10, c.depth / 8, {}));
            EXPECT_FALSE(surface.bitmap.IsLocked());
        }
    }
    EXPECT_TRUE(m_log.GetLines().empty());
}

TEST_F(SpanRenderer, StaysInsideTheClipAndTheBitmap) {
    TSurface surface(z48POffscreen::typeMemory, z48POffscreen::clrDepth64k, 0);
    const vec2i line[] = {{-50, 5}, {50, 5}};
    // Pixels 3 to 6 are bytes 6 to 13, and row 4 is the last one inside. The line also covers row
    // 5, which must stay empty.
    surface.renderer->SetClipRect({3, 0, 6, 4});
    surface.renderer->DrawPolyline(line, 4, 0xFFFF);
    std::vector<int> expected(42);
    std::fill(expected.begin() + 6, expected.begin() + 14, 0xFF);
    EXPECT_EQ(surface.GetRow(4), expected);
    EXPECT_EQ(surface.GetRow(5), std::vector<int>(42));

    // Width 50 reaches from y = -20 to 30, so here only the bitmap's own edges hold the drawing
    // back.
    surface.renderer->SetClipRect({-1000, -1000, 1000, 1000});
    surface.renderer->DrawPolyline(line, 50, 0xFFFF);
    EXPECT_EQ(surface.GetRow(9), std::vector<int>(42, 0xFF));
    surface.renderer->SetClipRect({30, 0, 40, 9});
    surface.renderer->DrawPolyline(line, 4, 0);
    // The bitmap has become smaller, then another one.
    surface.renderer->SetClipRect({0, 0, 20, 9});
    // The clip still spans 21 by 10 pixels, so the renderer must go by the size the bitmap has at
    // the time of drawing.
    EXPECT_TRUE(surface.bitmap.Resize(5, 3));
    surface.renderer->DrawPolyline(line, 50, 0);
    EXPECT_EQ(surface.GetRow(2), std::vector<int>(10));
    EXPECT_TRUE(surface.bitmap.Create(20, 9, z48POffscreen::clrDepth256, z48POffscreen::clrTypeBGR, 1));
    surface.renderer->DrawPolyline(line, 50, 0xFFFF);
    surface.bitmap.Destroy();
    surface.renderer->DrawPolyline(line, 50, 0xFFFF);
}

TEST_F(SpanRenderer, PartsOfASegment) {
    const struct {
        // The share of the segment drawn from its start: 0.5 of the 8 pixels from 4 to 12 ends at
        // 8. Zero, negative and NaN draw nothing.
        float t;
        int32_t end;
    } cases[] = {{0.5f, 8}, {1, 12}, {0, 4}, {-0.1f, 4}, {std::nanf(""), 4}};
    for (const auto& c : cases) {
        TSurface surface(z48POffscreen::typeMemory, z48POffscreen::clrDepth64k, 0);
        surface.renderer->DrawSegmentPart({4, 5}, {12, 5}, c.t, 2, 0xFFFF);
        std::vector<int> expected(42);
        std::fill(expected.begin() + 8, expected.begin() + 2 * c.end, 0xFF);
        EXPECT_EQ(surface.GetRow(4), expected) << c.t;
    }
}
