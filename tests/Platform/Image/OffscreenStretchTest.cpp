/*
 * Checks how z48POffscreen scales, tiles and turns pictures. MakePicture builds a source from
 * given bytes, Stretch, StretchTiled or Rotate draws it into a target, and GetBytes reads the
 * target back for comparison with values worked out by hand. Further calls pass rectangles that
 * run over an edge, or formats that do not match, to fix what is clipped and what is refused.
 */
#include <gtest/gtest.h>

#include "Platform/Core/System.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/Pictures.h"
#include "tests/support/TestPlatform.h"

namespace {

using O = z48POffscreen;
using F = O::EFilter;
using OffscreenStretch = PlatformTest;

// The whole source into a new offscreen of that width.
Bytes Stretch(const O& source, int32_t depth, int32_t width, F filter) {
    O target(width, 1, Depth(depth), O::typeMemory, source.GetColorType(), 1);
    const bool done = target.Stretch({0, 0, width, 1}, source, {0, 0, source.GetWidth(), 1}, filter);
    return done ? GetBytes(target) : Bytes();
}

}  // namespace

TEST_F(OffscreenStretch, ScalesRows) {
    // Nearest takes the pixel at the left end of each step: 6 pixels to 2 step by 3, so pixels 0
    // and 3 give 1 and 4. Bilinear from 2 pixels to 4 reads at 0, 0.5, 1 and 1.5, the last held at
    // the end pixel. White halved in 16 bits is 15, 31, 15, or 0x7BEF.
    const struct {
        const char* what;
        O source;
        int32_t depth;
        int32_t width;
        F filter;
        Bytes result;
    } cases[] = {
        {"indices", MakePicture(8, 2, kRGB, {9, 4}), 8, 6, F::Nearest, {9, 9, 9, 4, 4, 4}},
        {"smaller", MakePicture(8, 6, kRGB, {1, 2, 3, 4, 5, 6}), 8, 2, F::Nearest, {1, 4}},
        {"alpha",
         MakePicture(32, 2, kRGB, {0, 0, 0, 0, 200, 100, 50, 240}),
         32,
         4,
         F::Bilinear,
         {0, 0, 0, 0, 100, 50, 25, 120, 200, 100, 50, 240, 200, 100, 50, 240}},
        {"opaque", MakePicture(24, 1, kBGR, {1, 2, 3}), 32, 2, F::Bilinear, {1, 2, 3, 255, 1, 2, 3, 255}},
        {"words",
         MakePicture(16, 2, kBGR, {0, 0, 0xFF, 0xFF}),
         16,
         4,
         F::Bilinear,
         {0, 0, 0xEF, 0x7B, 0xFF, 0xFF, 0xFF, 0xFF}},
        {"even",
         MakePicture(24, 2, kBGR, {200, 255, 1, 200, 255, 1}),
         24,
         3,
         F::Bicubic,
         {200, 255, 1, 200, 255, 1, 200, 255, 1}},
        {"smooth",
         MakePicture(24, 3, kBGR, {0, 0, 0, 240, 120, 60, 0, 0, 0}),
         24,
         3,
         F::Bicubic,
         {40, 20, 10, 160, 80, 40, 40, 20, 10}},
        {"no dark rim",
         MakePicture(32, 2, kBGR, {0, 0, 0, 0, 240, 120, 60, 240}),
         32,
         2,
         F::Bicubic,
         {240, 120, 60, 40, 240, 120, 60, 200}},
        {"mixed indices", MakePicture(8, 2, kBGR, {0, 132}), 8, 4, F::Bilinear, {0, 66, 132, 132}},
    };
    // Bicubic smooths even at unchanged size, with weights 1/6, 4/6 and 1/6: 240 between zeros
    // becomes 160 and leaves 40 on both sides. Colours are weighted by alpha, so beside a
    // transparent pixel only alpha falls, to 240 / 6 = 40 and, with the end pixel repeated, 240 *
    // 5 / 6 = 200.
    for (const auto& test : cases) {
        EXPECT_EQ(Stretch(test.source, test.depth, test.width, test.filter), test.result) << test.what;
    }
    // 49 pixels out of one of 49 must not slip by one.
    Bytes bytes(49);
    for (uint8_t i = 0; i < 49; ++i) bytes[i] = i;
    // In doubles 49 * (1.0 / 49) is just below 1, so cutting off a position built from the step
    // would give target pixel 49 source pixel 0 instead of 1.
    const Bytes large = Stretch(MakePicture(8, 49, kRGB, bytes), 8, 49 * 49, F::Nearest);
    for (size_t i = 0; i < large.size(); ++i) ASSERT_EQ(large[i], i / 49);
}

TEST_F(OffscreenStretch, KeepsTheScaleWhereTheTargetIsCut) {
    Bytes bytes(20);
    for (uint8_t i = 0; i < 20; ++i) bytes[i] = i;
    const O source = MakePicture(8, 20, kRGB, bytes);
    O target = MakePicture(8, 4, kRGB, {99, 99, 99, 99});
    // 40 target pixels cover 20 source pixels, a step of 0.5. Target pixel 0 lies 10 pixels in and
    // reads source 5; 5.5, 6 and 6.5 follow.
    EXPECT_TRUE(target.Stretch({-10, 0, 30, 1}, source, {0, 0, 20, 1}, F::Nearest));
    EXPECT_EQ(GetBytes(target), (Bytes{5, 5, 6, 6}));
    EXPECT_TRUE(target.Stretch({2, -3, 99, 1}, source, {-9, -9, 999, 999}, F::Bicubic)) << "beyond the source";
    EXPECT_FALSE(target.Stretch({4, 0, 8, 1}, source, {0, 0, 20, 1}, F::Nearest));
}

TEST_F(OffscreenStretch, RefusesWhatDoesNotGoTogether) {
    O words = MakePicture(16, 1, kBGR, {0, 0});
    O colors = MakePicture(24, 1, kBGR, {0, 0, 0});
    // Depth and, below, colour type must agree, because stretching does not convert.
    EXPECT_FALSE(words.Stretch({0, 0, 1, 1}, colors, {0, 0, 1, 1}, F::Nearest));
    EXPECT_FALSE(words.Stretch({0, 0, 1, 1}, words, {0, 0, 1, 1}, F(3)));
    EXPECT_FALSE(words.Stretch({0, 0, 1, 1}, MakePicture(16, 1, kRGB, {0, 0}), {0, 0, 1, 1}, F::Nearest));
    EXPECT_FALSE(words.Rotate({0, 0}, 0, O(), F::Nearest));
    const O thin(0, 1, O::clrDepth64k, O::typeMemory, kBGR, 1);
    EXPECT_FALSE(words.Stretch({0, 0, 1, 1}, thin, {0, 0, 1, 1}, F::Nearest));
    EXPECT_FALSE(words.StretchTiled({0, 0, 1, 1}, thin, {0, 0, 1, 1}, {0, 0}, F::Nearest));
    EXPECT_FALSE(colors.StretchTiled({0, 0, 1, 1}, colors, {0, 0, 1, 1}, {0, 0}, F::Bilinear));
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excInvalidValue);
}

TEST_F(OffscreenStretch, TilesGoOnFromTheBeginning) {
    const O source = MakePicture(16, 4, kBGR, {1, 0, 2, 0, 3, 0, 4, 0});
    O target(7, 1, O::clrDepth64k, O::typeMemory, kBGR, 1);
    // The offset counts in widths of the source rectangle: 0.5 of 4 pixels starts at the third,
    // giving 3, 4, 1, 2. Below, source positions 3, 4, 5 wrap to 3, 0, 1 and give 4, 1, 2.
    EXPECT_TRUE(target.StretchTiled({0, 0, 4, 1}, source, {0, 0, 4, 1}, {0.5f, 0}, F::Bilinear));
    EXPECT_TRUE(target.StretchTiled({4, 0, 7, 1}, source, {3, 0, 6, 1}, {0, 0}, F::Nearest));
    EXPECT_EQ(GetBytes(target), (Bytes{3, 0, 4, 0, 1, 0, 2, 0, 4, 0, 1, 0, 2, 0}));
}

TEST_F(OffscreenStretch, TurnsClockwise) {
    const O source = MakePicture(8, 4, kRGB, {1, 2, 3, 4, 5, 6, 7, 8}, 2);
    const struct {
        double angle;
        F filter;
        Bytes result;
    } cases[] = {
        {0, F::Nearest, {0, 0, 0, 0, 0, 1, 2, 3, 4, 0, 5, 6, 7, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {M_PI, F::Nearest, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8, 7, 6, 5, 0, 4, 3, 2, 1, 0, 0, 0, 0, 0}},
    };
    for (const auto& test : cases) {
        O target(5, 5, O::clrDepth256, O::typeMemory, kRGB, 1);
        std::memset(target.GetBits(), 0, 25);
        // The source's middle, pixel (2, 1), lands on the point (2, 2), so at angle 0 its top row
        // falls in row 1. Half a turn sends (x, y) to (4 - x, 4 - y).
        EXPECT_TRUE(target.Rotate({2, 2}, test.angle, source, test.filter));
        EXPECT_EQ(GetBytes(target), test.result) << test.angle;
    }
    // A row becomes a column.
    O column(5, 5, O::clrDepth256, O::typeMemory, kRGB, 1);
    std::memset(column.GetBits(), 0, 25);
    EXPECT_TRUE(column.Rotate({2, 2}, M_PI / 2, source, F::Nearest));
    // Clockwise, left to right becomes top to bottom, so values rise down the column; turned the
    // other way they would fall.
    EXPECT_LT(column.GetRow(1)[2], column.GetRow(2)[2]);
    EXPECT_LT(column.GetRow(2)[2], column.GetRow(3)[2]);

    O pixel = MakePicture(32, 2, kRGB, Bytes(16, 9), 2);
    EXPECT_TRUE(pixel.Rotate({1, 1}, 0, MakePicture(32, 2, kRGB, Bytes(16, 5), 2), F::Nearest));
    EXPECT_EQ(GetBytes(pixel), (Bytes{5, 5, 5, 9, 5, 5, 5, 9, 5, 5, 5, 9, 5, 5, 5, 9})) << "keeps the alpha";
    // Unlike the unturned Nearest call above, this one replaces the alpha too.
    EXPECT_TRUE(pixel.Rotate({1, 1}, 0.1, MakePicture(32, 2, kRGB, Bytes(16, 5), 2), F::Bicubic));
    EXPECT_EQ(GetBytes(pixel), Bytes(16, 5));
}
