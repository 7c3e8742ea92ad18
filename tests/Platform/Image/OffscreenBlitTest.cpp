/*
 * Checks copying, blending and recolouring on small offscreens whose bytes are written out in the
 * tests. MakePicture builds a picture from depth, width, channel order and bytes, an operation
 * runs on it, and GetBytes hands back the bytes to compare. Colours are passed with red in the
 * lowest byte, then green, blue and alpha, whatever the order in the picture. Where formats do not
 * suit an operation it returns false and leaves an error that IsRefused looks for.
 */
#include <gtest/gtest.h>

#include "Platform/Core/System.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/Pictures.h"
#include "tests/support/TestPlatform.h"

namespace {

using O = z48POffscreen;
using OffscreenBlit = PlatformTest;

bool IsRefused() {
    return z48PSystem::GetLastError() && z48PSystem::GetLastError()->type == z48PException::excInvalidValue;
}

}  // namespace

TEST_F(OffscreenBlit, CopiesPixels) {
    const struct {
        const char* what;
        O source;
        O target;
        Bytes copied;
        // In words of 16 bits red and blue change places between the two orders: 0x0001, the
        // lowest red bit of an RGB word, becomes 0x0800 in BGR. The key loses its low bits there
        // and turns into the word 0.
        Bytes keyed;  // without the pixels of the colour 0x030201
    } cases[] = {
        {"indices", MakePicture(8, 2, kRGB, {0, 9}), MakePicture(8, 2, kBGR, {5, 5}), {0, 9}, {5, 9}},
        {"words",
         MakePicture(16, 2, kRGB, {0, 0, 1, 0}),
         MakePicture(16, 2, kBGR, {7, 7, 7, 7}),
         {0, 0, 0, 8},
         {7, 7, 0, 8}},
        {"colours",
         MakePicture(24, 2, kRGB, {1, 2, 3, 4, 5, 6}),
         MakePicture(24, 2, kBGR, {7, 7, 7, 8, 8, 8}),
         {3, 2, 1, 6, 5, 4},
         {7, 7, 7, 6, 5, 4}},
        {"kept alpha",
         MakePicture(24, 2, kBGR, {3, 2, 1, 4, 5, 6}),
         MakePicture(32, 2, kBGR, {7, 7, 7, 7, 8, 8, 8, 8}),
         {3, 2, 1, 7, 4, 5, 6, 8},
         {7, 7, 7, 7, 4, 5, 6, 8}},
        {"alpha",
         MakePicture(32, 2, kRGB, {1, 2, 3, 0, 4, 5, 6, 9}),
         MakePicture(32, 2, kBGR, {7, 7, 7, 7, 8, 8, 8, 8}),
         {3, 2, 1, 0, 6, 5, 4, 9},
         {7, 7, 7, 7, 6, 5, 4, 9}},
        {"lost alpha",
         MakePicture(32, 2, kRGB, {1, 2, 3, 0, 4, 5, 6, 9}),
         MakePicture(24, 2, kRGB, {7, 7, 7, 8, 8, 8}),
         {1, 2, 3, 4, 5, 6},
         {7, 7, 7, 4, 5, 6}},
    };
    for (const auto& test : cases) {
        O source(test.source), copied(test.target), keyed(test.target);
        // The key is set before both blits, but the plain one copies pixels of that colour all the
        // same.
        source.SetTransparentColor(0x030201, true);
        EXPECT_TRUE(copied.Blit({0, 0, 2, 1}, source, {0, 0})) << test.what;
        EXPECT_EQ(GetBytes(copied), test.copied) << test.what;
        EXPECT_TRUE(keyed.Blit({0, 0, 2, 1}, source, {0, 0}, O::EBlit::Keyed)) << test.what;
        EXPECT_EQ(GetBytes(keyed), test.keyed) << test.what;
    }
    // Blit mixes 24 and 32 bits, as above, but does not turn 24 bits into 16.
    O words = MakePicture(16, 1, kBGR, {0, 0});
    EXPECT_FALSE(words.Blit({0, 0, 1, 1}, MakePicture(24, 1, kBGR, {1, 2, 3}), {0, 0}));
    EXPECT_TRUE(IsRefused());
}

TEST_F(OffscreenBlit, StaysInBothOffscreens) {
    const O source = MakePicture(8, 4, kBGR, {1, 2, 3, 4});
    const struct {
        // Cutting the target on the left or top moves the start in the source by as much: for
        // columns -2 to 2, target column 0 gets the third source pixel. The last rectangle is 2^32
        // - 1 wide, more than an int32_t holds.
        recti to;
        vec2i from;
        Bytes result;  // empty when nothing is left to copy
    } cases[] = {
        {{-2, 0, 2, 1}, {0, 0}, {3, 4, 0, 0}},
        {{1, 0, 9, 1}, {1, 0}, {0, 2, 3, 4}},
        {{0, -1, 4, 1}, {-1, -1}, {0, 1, 2, 3}},
        {{0, 0, 4, 1}, {3, 0}, {4, 0, 0, 0}},
        {{4, 0, 8, 1}, {0, 0}, {}},
        {{0, 1, 4, 2}, {0, 0}, {}},
        {{-4, 0, 0, 1}, {0, 0}, {}},
        {{INT32_MIN, 0, INT32_MAX, 1}, {INT32_MAX, 0}, {}},
    };
    for (const auto& test : cases) {
        O target = MakePicture(8, 4, kBGR, {0, 0, 0, 0});
        EXPECT_EQ(target.Blit(test.to, source, test.from), !test.result.empty());
        EXPECT_EQ(GetBytes(target), test.result.empty() ? Bytes(4) : test.result) << test.to.minX;
    }
}

TEST_F(OffscreenBlit, BlendsByAlpha) {
    // Alphas of 255, 128 and 0 act in 256ths: 200 * 255 / 256 gives 199 and 200 * 128 / 256 gives
    // 100. A factor of 0.5 turns 255 into 127, and so 200 into 99. In words 200 is first cut to
    // 25, which ends as 24 or 12. Alpha 0 leaves the target as it was.
    const O source = MakePicture(32, 3, kRGB, {200, 100, 0, 255, 200, 100, 0, 128, 200, 100, 0, 0});
    const struct {
        O target;
        float alpha;
        Bytes result;
    } cases[] = {
        {MakePicture(32, 3, kRGB, {0, 0, 64, 0, 0, 0, 64, 255, 1, 2, 3, 4}),
         1,
         {199, 99, 0, 255, 100, 50, 32, 191, 1, 2, 3, 4}},
        {MakePicture(24, 3, kBGR, {0, 0, 64, 0, 0, 64, 1, 2, 3}), 0.5f, {99, 49, 32, 50, 25, 48, 1, 2, 3}},
        {MakePicture(16, 3, kRGB, {0, 0, 0, 0, 0x34, 0x12}), 1, {24 | 0 << 5, 3, 12 | 0x80, 1, 0x34, 0x12}},
    };
    for (const auto& test : cases) {
        O target(test.target);
        EXPECT_TRUE(target.AlphaBlit({0, 0, 3, 1}, source, {0, 0}, test.alpha));
        EXPECT_EQ(GetBytes(target), test.result) << target.GetColorDepth();
    }
    O target = MakePicture(24, 1, kRGB, {1, 2, 3});
    EXPECT_FALSE(target.AlphaBlit({0, 0, 1, 1}, target, {0, 0}, 1));
    EXPECT_TRUE(IsRefused());
}

TEST_F(OffscreenBlit, ReplacesColors) {
    O alpha = MakePicture(32, 3, kBGR, {3, 2, 1, 255, 3, 2, 1, 9, 0, 0, 0, 9});
    // With false the alpha must match too and is replaced: the pixel with alpha 9 stays. With
    // true, below, alpha is left out of the comparison and the pixel keeps its own 9.
    EXPECT_TRUE(alpha.ReplaceColor({0, 0, 3, 1}, 0xFF030201, 0x04050607, false));
    EXPECT_EQ(GetBytes(alpha), (Bytes{5, 6, 7, 4, 3, 2, 1, 9, 0, 0, 0, 9}));
    EXPECT_TRUE(alpha.ReplaceColor({0, 0, 3, 1}, 0xFF030201, 0x04050607, true));
    EXPECT_EQ(GetBytes(alpha), (Bytes{5, 6, 7, 4, 5, 6, 7, 9, 0, 0, 0, 9}));

    O words = MakePicture(16, 2, kRGB, {0x1F, 0, 0, 0});
    // The rectangle reaches beyond the picture on all sides and is cut to it.
    EXPECT_TRUE(words.ReplaceColor({-5, -5, 9, 9}, 0x0000FF, 0xFF0000, false));
    EXPECT_EQ(GetBytes(words), (Bytes{0, 0xF8, 0, 0}));
    O indices = MakePicture(8, 2, kBGR, {8, 9});
    EXPECT_TRUE(indices.ReplaceColor({0, 0, 2, 1}, 0x080808, 0xFFFFFF, false));
    EXPECT_EQ(GetBytes(indices), (Bytes{255, 9}));
}

TEST_F(OffscreenBlit, FillsGradients) {
    const Bytes old(16, 7);
    O alpha = MakePicture(32, 1, kBGR, old, 4);
    EXPECT_TRUE(alpha.GradientFill({0, 0, 1, 4}, 0x000000, 0x0080FF));
    // Row i of 4 gets i / 4 of the way, so the end colour itself is not reached: red ends at 255 *
    // 3 / 4 = 191. The alpha bytes stay 7.
    EXPECT_EQ(GetBytes(alpha), (Bytes{0, 0, 0, 7, 0, 32, 63, 7, 0, 64, 127, 7, 0, 96, 191, 7}));
    O indices = MakePicture(8, 1, kRGB, Bytes(4), 4);
    EXPECT_TRUE(indices.GradientFill({0, 0, 1, 4}, 0x000000, 0xFFFFFF));
    for (int32_t i = 0; i < 4; ++i) EXPECT_NEAR(indices.GetRow(i)[0], 255 * i / 4, 7);
    EXPECT_TRUE(indices.GradientFill({0, 0, 1, 4}, 0x858585, 0x858585));
    EXPECT_EQ(GetBytes(indices), Bytes(4, 0x85));

    O mixed = MakePicture(24, 1, kRGB, Bytes(6, 100), 2);
    // The two rows are mixed at 0.5 and 0.75, so red in the second is 200 * 0.75 + 100 * 0.25 =
    // 175.
    EXPECT_TRUE(mixed.AlphaGradient({0, 0, 1, 2}, 0.5f, 1, 0x0000C8));
    EXPECT_EQ(GetBytes(mixed), (Bytes{150, 50, 50, 175, 25, 25}));
    EXPECT_EQ(m_log.Count("startAlpha <= 1.1"), 0u);
    // An alpha above 1.1 is logged once, yet the fill goes ahead at full strength.
    EXPECT_TRUE(mixed.AlphaGradient({0, 0, 1, 2}, 1.2f, 1.2f, 0x0000C8));
    EXPECT_EQ(GetBytes(mixed), (Bytes{200, 0, 0, 200, 0, 0}));
    EXPECT_EQ(m_log.Count("startAlpha <= 1.1"), 1u);
}

TEST_F(OffscreenBlit, ColorizesByBrightness) {
    O picture = MakePicture(32, 3, kBGR, {0, 128, 9, 1, 0, 64, 100, 2, 50, 0, 0, 3});
    // Green alone counts as brightness, relative to the largest green in the picture: 64 of 128
    // gives half of the colour, and the pixel with nothing but blue turns black. Alpha stays.
    EXPECT_TRUE(picture.Colorize(0x0040C8));
    EXPECT_EQ(GetBytes(picture), (Bytes{0, 64, 200, 1, 0, 32, 100, 2, 0, 0, 0, 3}));
    O words = MakePicture(16, 2, kBGR, {0xFF, 0xFF, 0, 0});
    EXPECT_TRUE(words.Colorize(0x0000FF));
    EXPECT_EQ(GetBytes(words), (Bytes{0, 0xF8, 0, 0}));
    // The largest green is 0 here, so there is nothing to scale by and the picture stays black.
    O black = MakePicture(24, 1, kBGR, {0, 0, 0});
    EXPECT_TRUE(black.Colorize(0xFFFFFF));
    EXPECT_EQ(GetBytes(black), Bytes(3));
}

TEST_F(OffscreenBlit, DrawsACheckerboardOnce) {
    O board(10, 10, O::clrDepth64k, O::typeMemory, kBGR, 1);
    EXPECT_TRUE(board.Checkerboard({0, 0, 10, 10}, false, {0, 0}));
    const auto pixel = [&](int32_t x, int32_t y) { return board.GetRow(y)[2 * x] | board.GetRow(y)[2 * x + 1] << 8; };
    for (const auto& [x, y, color] : {std::tuple(0, 0, 0xFFFF), {5, 4, 0xDEDB}, {4, 5, 0xDEDB}, {9, 9, 0xFFFF}}) {
        EXPECT_EQ(pixel(x, y), color) << x << " " << y;
    }
    // One flag a pixel. The first call darkens and marks columns 0 to 6. The second covers the
    // whole board but passes over marked pixels, so column 6 keeps its value and column 7, of the
    // same square, reaches the same one.
    z48std::vector<bool> visited(100);
    EXPECT_TRUE(board.Checkerboard({0, 0, 7, 10}, true, {0, 0}, &visited));
    const int32_t once = pixel(6, 0);
    EXPECT_LT(once, 0xDEDB);
    EXPECT_TRUE(board.Checkerboard({0, 0, 10, 10}, true, {0, 0}, &visited));
    EXPECT_EQ(pixel(6, 0), once);
    EXPECT_EQ(pixel(7, 0), once);
}
