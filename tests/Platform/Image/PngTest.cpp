/*
 * Checks reading and writing PNG images through z48Platform. MakePng builds files with libpng
 * directly, so loading is tested apart from the engine's own writer; Load sends them into an
 * offscreen and Pixels copies the result out under a lock. Saved images are loaded again and
 * compared with a direct Convert of the original to the same depth. Failed loads and saves are
 * checked for what they leave behind.
 */
#include <gtest/gtest.h>
#include <png.h>
#include <zlib.h>

#include "Platform/Core/System.h"
#include "Platform/Image/pngp.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

using O = z48POffscreen;

namespace {

struct TImage {
    int colorType;
    int bits;
    int interlace = PNG_INTERLACE_NONE;
    std::vector<png_color> palette = {};
};

// An image of 3 x 2 pixels whose samples count up from 10, made without the engine.
std::string MakePng(const TImage& image) {
    std::string bytes;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_check_for_invalid_index(png, 0);  // palettes may be too short
    png_set_write_fn(
        png, &bytes,
        [](png_structp writer, png_bytep data, size_t size) {
            static_cast<std::string*>(png_get_io_ptr(writer))->append(reinterpret_cast<char*>(data), size);
        },
        nullptr);
    png_set_IHDR(png, info, 3, 2, image.bits, image.colorType, image.interlace, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    if (!image.palette.empty()) png_set_PLTE(png, info, image.palette.data(), static_cast<int>(image.palette.size()));
    png_write_info(png, info);
    const size_t rowSize = png_get_rowbytes(png, info);
    std::vector<png_byte> pixels(2 * rowSize);
    // The bytes count on across both rows. With 16 bits a sample takes two of them, high byte
    // first, so the first is 0x0A0B and loads as 10, the next as 12.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<png_byte>(10 + i);
    png_bytep rows[] = {pixels.data(), pixels.data() + rowSize};
    // Takes whole rows even for an interlaced image and splits them into passes itself.
    png_write_image(png, rows);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return bytes;
}

// Depth 0 leaves the choice to the image: 24 for colours and grey, 32 with alpha, 8 for a palette.
// Alignment 1 keeps padding out of what Pixels returns.
bool Load(const std::string& png, O& offscreen, int32_t depth = 0, O::PTypes kind = O::typeMemory) {
    return z48Platform::PngLoadFromMemory(png.data(), static_cast<uint32_t>(png.size()), offscreen, kind, depth,
                                          O::clrTypeRGB, 1);
}

std::vector<int> Pixels(const O& offscreen) {
    offscreen.Lock();
    const uint8_t* bits = offscreen.GetBits();
    std::vector<int> bytes(bits, bits + offscreen.GetInfo().GetSize());
    offscreen.Unlock();
    return bytes;
}

using Png = PlatformTest;

}  // namespace

TEST_F(Png, EveryKindOfImageIsRead) {
    const struct {
        const char* what;
        TImage image;
        int32_t depth;
        std::vector<int> firstPixels;
    } cases[] = {
        {"colours", {PNG_COLOR_TYPE_RGB, 8}, 24, {10, 11, 12, 13, 14, 15}},
        {"colours in passes", {PNG_COLOR_TYPE_RGB, 8, PNG_INTERLACE_ADAM7}, 24, {10, 11, 12, 13, 14, 15}},
        {"with alpha", {PNG_COLOR_TYPE_RGB_ALPHA, 8}, 32, {10, 11, 12, 13}},
        {"16 bits", {PNG_COLOR_TYPE_RGB, 16}, 24, {10, 12, 14, 16, 18, 20}},
        {"grey", {PNG_COLOR_TYPE_GRAY, 8}, 24, {10, 10, 10, 11, 11, 11}},
        {"grey with alpha", {PNG_COLOR_TYPE_GRAY_ALPHA, 8}, 32, {10, 10, 10, 11, 12, 12, 12, 13}},
    };
    for (const auto& c : cases) {
        O offscreen;
        ASSERT_TRUE(Load(MakePng(c.image), offscreen)) << c.what;
        EXPECT_EQ(offscreen.GetWidth(), 3) << c.what;
        EXPECT_EQ(offscreen.GetHeight(), 2) << c.what;
        EXPECT_EQ(offscreen.GetColorDepth(), c.depth) << c.what;
        std::vector<int> pixels = Pixels(offscreen);
        pixels.resize(c.firstPixels.size());
        EXPECT_EQ(pixels, c.firstPixels) << c.what;
    }
}

TEST_F(Png, PalettesMayBeShort) {
    // The samples 10 to 15 are indices here, and 12 to 15 have no entry in this palette of 12.
    // Loaded at 8 bits they are kept as they are.
    std::vector<png_color> palette(12);
    palette[10] = {1, 2, 3};
    palette[11] = {4, 5, 6};
    const std::string png = MakePng({PNG_COLOR_TYPE_PALETTE, 8, PNG_INTERLACE_NONE, palette});
    O offscreen;
    ASSERT_TRUE(Load(png, offscreen));
    EXPECT_EQ(offscreen.GetColorDepth(), 8);
    EXPECT_EQ(Pixels(offscreen), (std::vector<int>{10, 11, 12, 13, 14, 15}));
    EXPECT_EQ(offscreen.GetColorTableEntry(11), 0x060504u);

    // At 32 bits an index without an entry becomes opaque black. The system offscreen comes out
    // blue first although Load asks for RGB.
    ASSERT_TRUE(Load(png, offscreen, 32, O::typeSystem));
    std::vector<int> pixels = Pixels(offscreen);
    pixels.resize(12);
    EXPECT_EQ(pixels, (std::vector<int>{3, 2, 1, 255, 6, 5, 4, 255, 0, 0, 0, 255})) << "blue first";
}

TEST_F(Png, WhatIsNoImageLeavesNothing) {
    const std::string good = MakePng({PNG_COLOR_TYPE_RGB, 8});
    std::string huge = good;
    // In a PNG the header chunk has its type at byte 12, width and height at 16 and 20, and its
    // checksum at 29. Both sizes become 0x000F4240, a million. The checksum covers the 17 bytes of
    // type and data and must be made anew, or the file would be refused for that and not for its
    // size.
    huge.replace(16, 8, std::string("\x00\x0f\x42\x40\x00\x0f\x42\x40", 8));
    const uint32_t crc = static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(huge.data()) + 12, 17));
    for (int i = 0; i < 4; ++i) huge[29 + i] = static_cast<char>(crc >> (24 - 8 * i));
    const struct {
        const char* what;
        std::string png;
        z48PException::PTypes error;
    } cases[] = {
        {"4 bits a pixel", MakePng({PNG_COLOR_TYPE_PALETTE, 4, PNG_INTERLACE_NONE, std::vector<png_color>(16)}),
         z48PException::excInvalidValue},
        {"too short", good.substr(0, 5), z48PException::excFileRead},
        {"something else", "GIF89a and more", z48PException::excInvalidValue},
        {"cut", good.substr(0, good.size() - 20), z48PException::excFileRead},
        {"a million by a million pixels", huge, z48PException::excInvalidValue},
    };
    // The cut of 20 bytes takes the 12 of the end chunk, the 4 of the checksum before it and the
    // last 4 of the pixel data, so reading runs out inside the picture.
    for (const auto& c : cases) {
        // Starts with a picture of its own, so that being empty afterwards shows that a failed
        // load drops it.
        O offscreen(5, 5, O::clrDepthRGB, O::typeMemory, O::clrTypeRGB, 1);
        EXPECT_FALSE(Load(c.png, offscreen)) << c.what;
        EXPECT_TRUE(offscreen.IsEmpty()) << c.what;
        EXPECT_EQ(z48PSystem::GetLastError()->type, c.error) << c.what;
    }
}

TEST_F(Png, SavedImagesComeBack) {
    TempFolder folder;
    const z48PWString path(folder / "image.png");
    const struct {
        O::PColorDepth depth;
        int32_t saved;
    } cases[] = {{O::clrDepth2, 24},   {O::clrDepth16, 24},  {O::clrDepth256, 8},
                 {O::clrDepth64k, 24}, {O::clrDepthRGB, 24}, {O::clrDepthRGBA, 32}};
    for (const auto& c : cases) {
        for (O::PColorTypes type : {O::clrTypeRGB, O::clrTypeBGR}) {
            O original(17, 9, c.depth, O::typeMemory, type, 4);
            // Fills the padding as well: at 24 bits a row has 51 bytes of pixels and 1 of padding.
            // That byte must not show up in the loaded image, which has alignment 1.
            for (size_t i = 0; i < original.GetInfo().GetSize(); ++i) {
                original.GetBits()[i] = static_cast<uint8_t>(i * 37);
            }
            if (c.depth <= 8) original.SetColorTableEntry(1, 0x112233);
            ASSERT_TRUE(z48Platform::PngSaveToFile(path, original));
            O loaded, expected;
            ASSERT_TRUE(z48Platform::PngLoadFromFile(path, loaded, O::typeMemory, 0, type, 1));
            EXPECT_EQ(loaded.GetColorDepth(), c.saved);
            // Depths of 1, 4 and 16 bits come back as 24, so the original is converted likewise
            // before comparing.
            ASSERT_TRUE(expected.Convert(original, O::typeMemory, O::PColorDepth(c.saved), false, nullptr, type, 1));
            EXPECT_EQ(Pixels(loaded), Pixels(expected)) << c.depth;
            if (c.saved == 8) {
                EXPECT_EQ(loaded.GetColorTableEntry(1), 0x112233u);
            }

            std::string memory(10'000, '\0');
            uint32_t size = static_cast<uint32_t>(memory.size());
            // size goes in as the room available and comes back as the length written. One byte
            // less than that length must fail.
            ASSERT_TRUE(z48Platform::PngSaveToMemory(memory.data(), size, original));
            EXPECT_EQ(memory.substr(0, size), ReadFile(folder / "image.png"));
            --size;
            EXPECT_FALSE(z48Platform::PngSaveToMemory(memory.data(), size, original)) << "no room";
        }
    }
}

TEST_F(Png, AFullVolumeKeepsTheOldImage) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    WriteFile(volume / "image.png", "old");
    // The old file has to be written before this takes up the remaining space. A save that emptied
    // image.png before its new bytes were stored would then lose the old picture.
    volume.Fill();
    const O offscreen(50, 50, O::clrDepthRGB, O::typeMemory, O::clrTypeRGB, 1);
    EXPECT_FALSE(z48Platform::PngSaveToFile(z48PWString(volume / "image.png"), offscreen));
    EXPECT_EQ(ReadFile(volume / "image.png"), "old");
}
