/*
 * Checks the pixel storage of z48POffscreen: row layout, creation, colour tables, conversion,
 * moving pixels in place, alpha and the bitmap header. Pictures come from MakePicture or direct
 * writes, go through an operation and are read back with GetBytes, which returns the pixels
 * without row padding. Refusals are checked by the false return, at times together with the last
 * error or with what is left in the target.
 */
#include "Platform/Image/Offscreen.h"

#include <gtest/gtest.h>

#include <cstring>

#include "Platform/Core/System.h"
#include "Platform/Graphics/SimpleDC.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/Pictures.h"
#include "tests/support/TestPlatform.h"

namespace {

using Offscreen = PlatformTest;

constexpr auto kMemory = z48POffscreen::typeMemory;
constexpr auto kSystem = z48POffscreen::typeSystem;

int32_t GetErrorType() {
    return z48PSystem::GetLastError() ? z48PSystem::GetLastError()->type : 0;
}

}  // namespace

TEST_F(Offscreen, PadsRowsToTheAlignment) {
    const struct {
        int32_t width, depth, alignment, byteWidth, lineSize;
    } cases[] = {
        {10, 1, 4, 2, 4}, {10, 1, 0, 2, 2}, {3, 24, 4, 9, 12}, {3, 24, 2, 9, 10}, {4, 24, 4, 12, 12}, {3, 4, 1, 2, 2},
    };
    // Rows are rounded up to whole bytes first and to the alignment after that: 10 pixels of 1 bit
    // need 2 bytes, and alignment 4 makes them 4. Alignment 0 adds no padding.
    for (const auto& test : cases) {
        const z48POffscreen::TInfo info{test.width, 1, Depth(test.depth), kBGR, test.alignment};
        EXPECT_EQ(info.GetByteWidth(), test.byteWidth);
        EXPECT_EQ(info.GetLineSize(), test.lineSize);
        EXPECT_EQ(info.GetLinePadding(), test.lineSize - test.byteWidth);
    }
}

TEST_F(Offscreen, KeepsThePixelsOfTheSameFormat) {
    z48POffscreen offscreen;
    ASSERT_TRUE(offscreen.Create(4, 4, Depth(32), kBGR, 1));
    uint8_t* bits = offscreen.GetBits();
    bits[0] = 7;
    // Asking for the format it already has keeps the same block and its contents, so pixels are
    // not cleared.
    EXPECT_TRUE(offscreen.Create(4, 4, Depth(32), kBGR, 1));
    EXPECT_EQ(offscreen.GetBits(), bits);
    EXPECT_EQ(bits[0], 7);
    EXPECT_TRUE(offscreen.Resize(5, 5));
    EXPECT_EQ(offscreen.GetInfo().GetSize(), 100u);

    HeapRefusal refusal;
    // The new format needs new memory, which is refused. The offscreen ends up empty and does not
    // fall back to its 5 x 5 picture.
    EXPECT_FALSE(offscreen.Create(4, 4, Depth(32), kRGB, 1));
    EXPECT_TRUE(offscreen.IsEmpty());
}

TEST_F(Offscreen, RefusesImpossibleFormats) {
    // 65536 * 65536 is 2^32, which wraps to 0 in 32 bits, so an unchecked size would look tiny
    // instead of impossible.
    const z48POffscreen::TInfo formats[] = {
        {1, 1, Depth(2)},  {1, 1, Depth(0)},          {-1, 1, Depth(8)},
        {1, -1, Depth(8)}, {65536, 65536, Depth(32)}, {INT32_MAX, INT32_MAX, Depth(32)},
    };
    for (const z48POffscreen::TInfo& info : formats) {
        // Cleared each time so that an error left by the format before cannot pass for this one's.
        z48PSystem::ClearLastError();
        EXPECT_FALSE(z48POffscreen().Create(kMemory, info));
        EXPECT_EQ(GetErrorType(), z48PException::excInvalidValue);
    }
    EXPECT_FALSE(z48POffscreen().CreateSys(1, 1, Depth(4)));
}

TEST_F(Offscreen, SystemPixelsAreTouchedUnderALock) {
    const size_t before = z48PMemMgr::Get().GetCurrent();
    z48POffscreen offscreen;
    ASSERT_TRUE(offscreen.CreateSys(10, 10, Depth(16)));
    // The 200 bytes of pixels count in the memory manager while the offscreen lives, and the
    // Destroy calls below must bring the total back.
    EXPECT_GE(z48PMemMgr::Get().GetCurrent(), before + 200);
    EXPECT_EQ(GetBytes(offscreen), Bytes(200, 0xFF));
    EXPECT_EQ(m_log.Count("IsLocked()"), 0u);
    // Without a lock GetBits still returns the pointer but logs one assertion; GetBytes above
    // logged none.
    EXPECT_TRUE(offscreen.GetBits());
    EXPECT_EQ(m_log.Count("Assert - \"!IsSysOffscreen() || IsLocked()\""), 1u);

    z48POffscreen copy(offscreen);
    EXPECT_TRUE(copy.IsSysOffscreen());
    EXPECT_EQ(GetBytes(copy), GetBytes(offscreen));
    copy.Destroy();
    offscreen.Destroy();
    EXPECT_EQ(z48PMemMgr::Get().GetCurrent(), before);
}

TEST_F(Offscreen, FindsColorsInItsTable) {
    for (const auto type : {kRGB, kBGR}) {
        z48POffscreen offscreen(1, 1, Depth(8), kMemory, type, 1);
        EXPECT_EQ(offscreen.FindColorIndex(0x808080, true), 128);
        EXPECT_EQ(offscreen.FindColorIndex(0xFFFFFF, true), 255);
        offscreen.SetColorTableEntry(5, 0x0A141E);
        // The table itself is stored in the order of the colour type, so red and blue change
        // places for kBGR, while setter, getter and search use one order for both types.
        EXPECT_EQ(offscreen.GetColorTable()[5], type == kRGB ? 0x0A141Eu : 0x1E140Au);
        EXPECT_EQ(offscreen.GetColorTableEntry(5), 0x0A141Eu);
        EXPECT_EQ(offscreen.FindColorIndex(0x0A141E, true), 5);
        // The grey found is 41, although plain squared distances to 16, 32 and 64 would choose 37,
        // so the channels are not measured that way.
        EXPECT_EQ(offscreen.GetNearestColor(0x102040), 0x292929u);

        z48POffscreen other(1, 1, Depth(8), kMemory, kBGR, 1);
        other.CopyColorTable(offscreen);
        EXPECT_EQ(other.GetColorTableEntry(5), 0x0A141Eu);
    }
}

TEST_F(Offscreen, ConvertsBetweenDepths) {
    const struct {
        const char* what;
        int32_t from;
        int32_t width;
        Bytes source;
        int32_t to;
        z48POffscreen::PColorTypes type;
        Bytes result;
    } cases[] = {
        {"opaque alpha", 24, 1, {1, 2, 3}, 32, kBGR, {1, 2, 3, 255}},
        {"kept alpha", 32, 1, {1, 2, 3, 4}, 32, kRGB, {3, 2, 1, 4}},
        {"white of 16 bits", 16, 1, {0xFF, 0xFF}, 24, kBGR, {248, 252, 248}},
        {"16 bits", 24, 1, {8, 4, 16}, 16, kBGR, {0x21, 0x10}},
        {"16 bits exchanged", 16, 1, {0x21, 0x10}, 16, kRGB, {0x22, 0x08}},
        {"alpha alone", 32, 2, {1, 2, 3, 4, 5, 6, 7, 8}, 8, kBGR, {4, 8}},
        {"palette", 8, 2, {9, 200}, 24, kBGR, {9, 9, 9, 200, 200, 200}},
        {"nibbles", 4, 3, {0x12, 0x30}, 24, kBGR, {64, 64, 64, 128, 128, 128, 255, 255, 255}},
        {"bits", 1, 3, {0x40}, 24, kBGR, {0, 0, 0, 255, 255, 255, 0, 0, 0}},
    };
    // From 24 to 16 bits the low bits are dropped: 8, 4, 16 become 1, 1, 2, packed as 2 << 11 | 1
    // << 5 | 1 = 0x1021, low byte first. For kRGB the outer fields change places, giving 0x0822.
    // Going back up leaves the low bits zero, hence 248 and 252 for white. Indices are read from
    // the high end of a byte, so 0x40 holds 0, 1, 0.
    for (const auto& test : cases) {
        const z48POffscreen source = MakePicture(test.from, test.width, kBGR, test.source);
        z48POffscreen target;
        EXPECT_TRUE(target.Convert(source, kMemory, Depth(test.to), false, nullptr, test.type, 1)) << test.what;
        EXPECT_EQ(GetBytes(target), test.result) << test.what;
    }
    z48POffscreen target;
    EXPECT_FALSE(target.Convert(MakePicture(24, 1, kBGR, {1, 2, 3}), kMemory, Depth(8), false, nullptr, kBGR, 1));
    EXPECT_EQ(GetErrorType(), z48PException::excInvalidValue);
}

TEST_F(Offscreen, ConvertsRectanglesAndFlipsThem) {
    z48POffscreen source(3, 3, Depth(8), kMemory, kBGR, 4);
    for (int32_t y = 0; y < 3; ++y) {
        for (int32_t x = 0; x < 3; ++x) source.GetRow(y)[x] = static_cast<uint8_t>(10 * y + x);
    }
    z48POffscreen target;
    const recti rect(1, 1, 3, 3);
    EXPECT_TRUE(target.Convert(source, kSystem, Depth(8), true, &rect, kRGB, 4));
    EXPECT_EQ(GetBytes(target), (Bytes{21, 22, 11, 12}));
    const recti outside(1, 1, 4, 3);
    // Column 4 is past the width of 3. The refusal leaves the target with the width of 2 it had.
    EXPECT_FALSE(target.Convert(source, kMemory, Depth(8), false, &outside, kRGB, 1));
    EXPECT_EQ(target.GetWidth(), 2);

    z48POffscreen bits = MakePicture(1, 10, kBGR, {0x01, 0x40});
    const recti pixels(7, 0, 10, 1);
    // Source and target are the same object, so the old bits must outlive the making of the new
    // picture. Pixels 7 to 9 cross a byte boundary and read 1, 0, 1.
    EXPECT_TRUE(bits.Convert(bits, kMemory, Depth(16), false, &pixels, kBGR, 1));
    EXPECT_EQ(GetBytes(bits), (Bytes{0xFF, 0xFF, 0, 0, 0xFF, 0xFF}));

    EXPECT_TRUE(source.FlipVertical());
    EXPECT_EQ(source.GetRow(0)[1], 21);
    EXPECT_EQ(source.GetRow(2)[1], 1);

    z48POffscreen copy(3, 3, Depth(8), kMemory, kBGR, 4);
    EXPECT_TRUE(copy.CopyScreen(source));
    EXPECT_EQ(GetBytes(copy), GetBytes(source));
    EXPECT_FALSE(target.CopyScreen(source)) << "of another size";
}

TEST_F(Offscreen, ShiftsThePicture) {
    z48POffscreen row = MakePicture(8, 5, kBGR, {1, 2, 3, 4, 5});
    // Pixels that nothing moves into keep their old values, here the first two. The ranges
    // overlap, so copying pixel by pixel from the left would reread its own output and end in 1,
    // 2, 1, 2, 1.
    EXPECT_TRUE(row.ShiftRight(2));
    EXPECT_EQ(GetBytes(row), (Bytes{1, 2, 1, 2, 3}));
    EXPECT_TRUE(row.ShiftLeft(3));
    EXPECT_EQ(GetBytes(row), (Bytes{2, 3, 1, 2, 3}));
    EXPECT_TRUE(row.ShiftLeft(5));
    EXPECT_EQ(GetBytes(row), (Bytes{2, 3, 1, 2, 3}));

    z48POffscreen column(1, 3, Depth(8), kMemory, kBGR, 1);
    std::memcpy(column.GetBits(), "abc", 3);
    EXPECT_TRUE(column.ShiftDown(1));
    EXPECT_EQ(GetBytes(column), (Bytes{'a', 'a', 'b'}));
    EXPECT_TRUE(column.ShiftUp(2));
    EXPECT_EQ(GetBytes(column), (Bytes{'b', 'a', 'b'}));
}

TEST_F(Offscreen, SplitsAndJoinsAlpha) {
    const z48POffscreen source = MakePicture(32, 2, kBGR, {8, 4, 16, 0, 255, 255, 255, 200});
    z48POffscreen colors;
    z48POffscreen alpha;
    // The last argument inverts the alpha: 0 becomes 255 and 200 becomes 55.
    EXPECT_TRUE(source.SplitAlpha(colors, alpha, kMemory, true));
    EXPECT_EQ(GetBytes(colors), (Bytes{0x21, 0x10, 0xFF, 0xFF}));
    EXPECT_EQ(GetBytes(alpha), (Bytes{255, 55}));

    const z48POffscreen mask = MakePicture(8, 2, kBGR, {0, 1});
    z48POffscreen joined;
    // A mask value of 0 comes out as alpha 255, while 1 stays 1. With the last argument true, that
    // 0 comes out as 128.
    EXPECT_TRUE(joined.ApplyAlphaMask(colors, mask, kMemory, false));
    EXPECT_EQ(GetBytes(joined), (Bytes{8, 4, 16, 255, 248, 252, 248, 1}));
    EXPECT_TRUE(joined.ApplyAlphaMask(colors, mask, kMemory, true));
    EXPECT_EQ(GetBytes(joined)[3], 128);
    EXPECT_FALSE(joined.ApplyAlphaMask(colors, source, kMemory, true));
}

TEST_F(Offscreen, MakesOneColorTransparent) {
    z48POffscreen copy;
    // The colour has red in its low byte, so 0x030201 means blue 3, green 2, red 1 and matches the
    // first pixel, which gets alpha 0. The copy reports the colour in its own order, as 0x010203.
    EXPECT_TRUE(copy.CreateTransparentCopy(MakePicture(24, 2, kBGR, {3, 2, 1, 1, 2, 3}), 0x030201, kMemory));
    EXPECT_EQ(GetBytes(copy), (Bytes{3, 2, 1, 0, 1, 2, 3, 255}));
    EXPECT_EQ(copy.GetTransparentColor(), 0x010203u);

    z48POffscreen words(1, 1, Depth(16), kMemory, kRGB, 1);
    words.SetTransparentColor(0x0000FF, true);  // red
    EXPECT_EQ(words.GetTransparentColor(), 0x001Fu);
}

TEST_F(Offscreen, DescribesItselfAsABitmapFileDoes) {
    const z48POffscreen words(3, 2, Depth(16), kMemory, kBGR, 4);
    z48std::vector<uint8_t> info;
    EXPECT_TRUE(words.GetBitmapInfo(info));
    ASSERT_EQ(info.size(), 52u);
    int32_t fields[13];
    std::memcpy(fields, info.data(), sizeof fields);
    // 40 header bytes are followed by three channel masks of 4 bytes each, 52 in all. The height
    // is negative because the rows run from the top, and compression 3 announces the masks.
    const int32_t expected[13] = {40, 3, -2, 1 | 16 << 16, 3, 0, 0, 0, 3, 3, 0xF800, 0x07E0, 0x001F};
    EXPECT_TRUE(std::equal(fields, fields + 13, expected));
}
