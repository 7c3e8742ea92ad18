/*
 * Checks saving and loading of offscreens as BMP, GIF, JPEG and TGA files. Pictures of repeatable
 * noise or smooth colours are written to a temporary folder, loaded again and compared, exactly or
 * within a tolerance for JPEG. Files that the writers here do not produce are put together byte by
 * byte, sound ones as well as damaged ones. Failures must return 0 or false, and the tests also
 * look at the last error, the log, the emptied offscreen and, on a full volume, the old file.
 */
#include <gtest/gtest.h>

#include <cstdio>  // which jpeglib.h wants before it

#include <jpeglib.h>

#include <cstring>

#include "Platform/Core/System.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/Pictures.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

using O = z48POffscreen;

namespace {

class ImageFiles : public PlatformTest {
protected:
    z48PWString Path(const std::string& name) const { return z48PWString(m_folder / name); }

    // The bytes as a file of that name, loaded as the name says.
    int32_t Load(O& offscreen, const std::string& name, const std::string& bytes, O::PColorDepth depth = O::clrDepthRGB,
                 O::PColorTypes type = O::clrTypeBGR) {
        WriteFile(m_folder / name, bytes);
        // The result tells the format: in these tests 1 for BMP and GIF, 2 for JPEG, 5 for TGA,
        // and 0 for a failure.
        return offscreen.LoadImage(Path(name), O::typeMemory, depth, type, 1);
    }

    TempFolder m_folder;
};

O MakeNoise(int32_t width, int32_t height, int32_t depth, O::PColorTypes type, int32_t alignment) {
    O offscreen(width, height, O::PColorDepth(depth), O::typeMemory, type, alignment);
    // A fixed seed makes the same picture in each run, so results can be compared and heap
    // requests counted again.
    uint32_t random = 1;
    for (int32_t y = 0; y < height; ++y) {
        uint8_t* row = offscreen.GetRow(y);
        for (int32_t x = 0; x < offscreen.GetInfo().GetByteWidth(); ++x) {
            random = random * 1664525 + 1013904223;
            // Half of the picture repeats itself, as pictures do.
            row[x] = static_cast<uint8_t>(y % 2 ? x / 5 : random >> 24);
        }
    }
    // Entry 1 exists even with 1 bit a pixel. Its odd colour shows whether the table of the
    // picture itself was stored.
    if (depth <= 8) offscreen.SetColorTableEntry(1, 0x112233);
    return offscreen;
}

// Joins the bytes of the values in order and without gaps. The type of an argument decides its
// size, so a plain number takes 4 bytes and fields of 1 or 2 bytes need uint8_t or uint16_t. The
// bytes are in machine order, which the file formats here need to be little-endian.
template <class... Values>
std::string Pack(Values... values) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
}

// A TGA header of an image of 2 x 2 pixels.
std::string TgaHeader(uint8_t type, uint8_t depth, uint8_t descriptor = 0x20, uint16_t mapLength = 0,
                      uint8_t mapBits = 0) {
    // The header takes 18 bytes. Its first field announces an id of 3 bytes, the "id." that
    // follows, which a loader has to skip. Descriptor 0x20 means that the top row comes first.
    return Pack(uint8_t{3}, uint8_t{mapLength > 0}, type, uint16_t{0}, mapLength, mapBits, uint32_t{0}, uint16_t{2},
                uint16_t{2}, depth, descriptor) +
           "id.";
}

// The signature and a screen descriptor of 7 zero bytes, which announces no colour table. The
// length is given because the text would otherwise end at the first zero.
const std::string kGifStart("GIF87a\0\0\0\0\0\0\0", 13);

}  // namespace

TEST_F(ImageFiles, BmpComesBackEqual) {
    for (const int32_t depth : {1, 4, 8, 16, 24, 32}) {
        for (const O::PColorTypes type : {O::clrTypeBGR, O::clrTypeRGB}) {
            for (const int32_t alignment : {1, 4}) {
                SCOPED_TRACE(testing::Message() << depth << " bits, type " << type << ", rows of " << alignment);
                const O picture = MakeNoise(7, 5, depth, type, alignment);
                ASSERT_TRUE(picture.SaveBMP(Path("a.bmp")));
                O loaded;
                // Depth 0 asks for the depth that the file has.
                ASSERT_EQ(loaded.LoadImage(Path("a.bmp"), O::typeMemory, O::PColorDepth(0), type, 1), 1);
                EXPECT_EQ(loaded.GetColorDepth(), depth);
                EXPECT_EQ(GetBytes(loaded), GetBytes(picture));
                EXPECT_EQ(loaded.GetColorTable(), picture.GetColorTable());

                const std::string file = ReadFile(m_folder / "a.bmp");
                // Rows in the file are filled up to 4 bytes, whatever the alignment in memory: 7
                // pixels of 24 bits take 21 bytes and 3 of padding. The file ends with the padding
                // of its last row, which must be zeros.
                const O::TInfo stored{7, 5, O::PColorDepth(depth), type, 4};
                const auto padding = static_cast<size_t>(stored.GetLinePadding());
                EXPECT_EQ(file.substr(file.size() - padding), std::string(padding, '\0'));
            }
        }
    }
}

TEST_F(ImageFiles, GifComesBackEqual) {
    const O picture = MakeNoise(300, 219, 8, O::clrTypeBGR, 4);  // needs more codes than there are
    const O small = MakeNoise(2, 1, 8, O::clrTypeRGB, 1);
    O flat = MakeNoise(10, 10, 8, O::clrTypeRGB, 1);
    // The table has 256 entries but just three different colours.
    for (int32_t i = 0; i < 256; ++i) flat.SetColorTableEntry(i, i % 3);
    for (const O* original : {&picture, &small, static_cast<const O*>(&flat)}) {
        for (const bool interlaced : {false, true}) {
            // The comment is longer than the 255 bytes that a GIF data block can hold, so it has
            // to be split.
            ASSERT_TRUE(original->SaveGIF(Path("a.gif"), interlaced, std::string(300, 'c')));
            O loaded, expected;
            ASSERT_EQ(loaded.LoadImage(Path("a.gif"), O::typeSystem, O::clrDepthRGB, O::clrTypeRGB, 1), 1);
            // A system offscreen is expected in BGR order, although RGB was asked for above.
            expected.Convert(*original, O::typeMemory, O::clrDepthRGB, false, nullptr, O::clrTypeBGR, 1);
            EXPECT_EQ(GetBytes(loaded), GetBytes(expected)) << interlaced;
        }
    }
    // The flat picture was saved last. The low three bits of byte 10 hold n for a table of 2^(n +
    // 1) entries, so 1 means 4 entries: equal colours were merged.
    EXPECT_EQ(ReadFile(m_folder / "a.gif")[10] & 7, 1) << "3 colours take 2 bits";

    O indices;
    ASSERT_TRUE(picture.SaveGIF(Path("a.gif"), false));
    ASSERT_TRUE(indices.LoadGIF(Path("a.gif"), O::typeMemory, O::PColorDepth(0), O::clrTypeRGB, 1));
    EXPECT_EQ(indices.GetColorDepth(), 8);
    EXPECT_EQ(indices.GetColorTableEntry(1), 0x112233u);
}

TEST_F(ImageFiles, GifOfOtherWriters) {
    O offscreen;
    // Greys of 2 bits behind an extension and a stray byte: 0, 3, 3, 3 with the code that stands for itself.
    const std::string codes =
        Pack(uint8_t{2}, uint8_t{2}, uint16_t{4 | 0 << 3 | 3 << 6 | 7 << 9 | 5 << 12}, uint8_t{0});
    // In the codes above, 4 clears the table and 0 and 3 stand for themselves, which adds 6 as "0
    // 3". Code 7 is used before it is complete: it is the last string and its own first index, "3
    // 3". Code 5 ends the image, in the four bits that are left.
    const std::string image = Pack(uint8_t{0x2C}, uint32_t{0}, uint16_t{2}, uint16_t{2}, uint8_t{0}) + codes;
    // The data of the extension contains 0x2C, the byte that starts an image. A loader must skip
    // by the length of 2 and not search for that byte. The 7 at the end is the stray byte.
    const std::string extension("\x21\xF9\x02\x2C\x2C\x00\x07", 7);
    ASSERT_EQ(Load(offscreen, "a.gif", kGifStart + extension + image, O::clrDepth256), 1);
    EXPECT_EQ(GetBytes(offscreen), (Bytes{0, 3, 3, 3}));

    const struct {
        // Byte 12 of the start is the last of the screen descriptor, and byte 10 of the image is
        // the code size, where 9 is more than GIF allows.
        std::string file;
        const char* reason;
    } damaged[] = {
        {"GIF88a and so on", "error (3) not a GIF file"},
        {std::string(kGifStart).replace(12, 1, "x") + image, "error (3) corrupt GIF file (screen descriptor)"},
        {kGifStart + extension, "error (3) no image data found in GIF file"},
        {kGifStart + std::string(image).replace(10, 1, "\x09"), "error (4) GIF data read failed"},
    };
    for (const auto& test : damaged) {
        EXPECT_EQ(Load(offscreen, "a.gif", test.file), 0);
        EXPECT_EQ(z48PAString(z48PSystem::GetLastError()->message), test.reason);
        // The offscreen held the picture loaded above, so a failed load also takes away what was
        // there before.
        EXPECT_TRUE(offscreen.IsEmpty());
    }
}

TEST_F(ImageFiles, JpegComesBackAlike) {
    O picture(40, 30, O::clrDepthRGB, O::typeMemory, O::clrTypeRGB, 4);
    for (int32_t y = 0; y < 30; ++y) {
        for (int32_t x = 0; x < 40; ++x) {
            // The products stay at 234 and 232 or below, so no channel wraps round and the smooth
            // ramps survive the compression with small errors.
            const uint8_t pixel[] = {static_cast<uint8_t>(6 * x), 100, static_cast<uint8_t>(8 * y)};
            std::memcpy(picture.GetRow(y) + 3 * x, pixel, 3);
        }
    }
    ASSERT_TRUE(picture.SaveJPEG(Path("a.JPG"), 95));
    std::vector<uint8_t> memory(100'000);
    uint32_t size = 100'000;
    // On entry size is the room in the buffer, afterwards the number of bytes written.
    ASSERT_TRUE(picture.SaveJPEGToMemory(memory.data(), size, 95));
    memory.resize(size);
    const std::string file = ReadFile(m_folder / "a.JPG");
    EXPECT_EQ(std::string(memory.begin(), memory.end()), file);

    for (const int32_t depth : {0, 8, 16, 32}) {
        SCOPED_TRACE(depth);
        O loaded, colors;
        ASSERT_EQ(loaded.LoadImage(Path("a.JPG"), O::typeMemory, O::PColorDepth(depth), O::clrTypeBGR, 4), 2);
        EXPECT_EQ(loaded.GetColorDepth(), depth ? depth : 24);
        ASSERT_TRUE(colors.Convert(loaded, O::typeMemory, O::clrDepthRGB, false, nullptr, O::clrTypeRGB, 4));
        for (const auto& [x, y] : {std::pair(0, 0), std::pair(20, 15), std::pair(39, 29)}) {
            for (int32_t channel = 0; channel < 3; ++channel) {
                const int32_t at = 3 * x + channel;
                // With 8 bits the colours go through a table, hence the wider tolerance.
                EXPECT_NEAR(colors.GetRow(y)[at], picture.GetRow(y)[at], depth == 8 ? 30 : 12) << x << " " << y;
            }
        }
    }

    O loaded;
    // A single missing byte is enough for a refusal; a partly decoded image is not handed out.
    for (const uint32_t shorter : {size - 1, size / 2, 10u, 0u}) {
        EXPECT_FALSE(
            loaded.LoadJpegFromBuffer({memory.data(), shorter}, O::typeMemory, O::clrDepthRGB, O::clrTypeRGB, 1));
        EXPECT_TRUE(loaded.IsEmpty());
    }
    EXPECT_GE(m_log.Count("Invalid call of fill_input_buffer function"), 3u);
    std::vector<uint8_t> tooSmall(size - 1);
    // One byte too little: the call fails and reports 0 bytes instead of a part of the file.
    uint32_t capacity = size - 1;
    EXPECT_FALSE(picture.SaveJPEGToMemory(tooSmall.data(), capacity, 95));
    EXPECT_EQ(capacity, 0u);
}

// A few bytes a scan, each of which goes over the whole image.
TEST_F(ImageFiles, JpegOfEndlessScansIsRefused) {
    constexpr int32_t kSide = 2048;
    jpeg_compress_struct codec{};
    jpeg_error_mgr errors;
    codec.err = jpeg_std_error(&errors);
    jpeg_create_compress(&codec);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&codec, &bytes, &size);
    codec.image_width = codec.image_height = kSide;
    codec.input_components = 1;
    codec.in_color_space = JCS_GRAYSCALE;
    // This resets the list of scans, so it has to come before scan_info is set, and after the
    // colour space that it reads.
    jpeg_set_defaults(&codec);
    // Two progressive scans, one with the mean of the blocks and one with coefficients 1 to 63. In
    // an evenly grey image the second has next to nothing to store.
    const jpeg_scan_info scans[] = {{1, {0}, 0, 0, 0, 0}, {1, {0}, 1, 63, 0, 0}};
    codec.scan_info = scans;
    codec.num_scans = static_cast<int>(std::size(scans));
    jpeg_start_compress(&codec, TRUE);
    std::vector<JSAMPLE> grey(kSide, 128);
    for (JSAMPROW row = grey.data(); codec.next_scanline < codec.image_height;) jpeg_write_scanlines(&codec, &row, 1);
    jpeg_finish_compress(&codec);
    jpeg_destroy_compress(&codec);
    // Cuts off the end marker of 2 bytes, so that more scans can be added; it is put back for the
    // load. The string is a copy, and the buffer that jpeg_mem_dest allocated is freed after it.
    std::string file(reinterpret_cast<char*>(bytes), size - 2);  // without the end
    free(bytes);

    // From the last start-of-scan marker to the end: the second scan alone, ready to be repeated.
    const std::string scan = file.substr(file.rfind("\xFF\xDA"));
    const auto load = [&](const std::string& image) {
        const std::span memory(reinterpret_cast<const uint8_t*>(image.data()), image.size());
        return O().LoadJpegFromBuffer(memory, O::typeMemory, O::clrDepth64k, O::clrTypeRGB, 1);
    };
    EXPECT_TRUE(load(file + "\xFF\xD9"));
    // The same data with two scans was accepted just now; 300 more make it too much work for its
    // size.
    for (int32_t i = 0; i < 300; ++i) file += scan;
    EXPECT_FALSE(load(file + "\xFF\xD9"));
}

TEST_F(ImageFiles, Tga) {
    // Two entries of 4 bytes, stored as 1, 2, 3, 0 and 4, 5, 6, 0. An index of 2 lies outside this
    // map and is expected as black.
    const std::string map = Pack(uint32_t{0x030201}, uint32_t{0x060504});
    const struct {
        const char* what;
        std::string file;
        O::PColorDepth depth;
        // From 32 to 8 bits the fourth byte is taken, and the lower row, stored first, ends up
        // last: l, p, d, h. A word of 0xFFFF has 5 bits a channel and becomes 0xFFDF, since green
        // gains a sixth bit that is 0. In the runs, 0x81 repeats one index twice and 0x01
        // announces two single ones.
        Bytes pixels;
    } cases[] = {
        {"24 bits",
         TgaHeader(2, 24) + "abcdefghijkl",
         O::clrDepthRGB,
         {'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'k', 'l'}},
        {"from the bottom", TgaHeader(2, 32, 8) + "abcdefghijklmnop", O::clrDepth256, {'l', 'p', 'd', 'h'}},
        {"16 bits", TgaHeader(2, 16) + Pack(0x001Fu, 0xFFFF0000u), O::clrDepth64k, {0x1F, 0, 0, 0, 0, 0, 0xDF, 0xFF}},
        {"map",
         TgaHeader(1, 8, 0x20, 2, 32) + map + std::string("\0\1\1\2", 4),
         O::clrDepthRGB,
         {1, 2, 3, 4, 5, 6, 4, 5, 6, 0, 0, 0}},
        {"unused map",
         TgaHeader(2, 24, 0x20, 1, 24) + "mapabcabcabcabc",
         O::clrDepth64k,
         {0x0C, 0x63, 0x0C, 0x63, 0x0C, 0x63, 0x0C, 0x63}},
        {"runs", TgaHeader(9, 8, 0x20, 2, 32) + map + std::string("\x81\1\1\1\0", 5), O::clrDepth256, {1, 1, 1, 0}},
    };
    for (const auto& test : cases) {
        O offscreen;
        EXPECT_EQ(Load(offscreen, "a.tga", test.file, test.depth), 5) << test.what;
        EXPECT_EQ(GetBytes(offscreen), test.pixels) << test.what;
    }

    const struct {
        std::string file;
        // A run of 3 pixels is too many because a row has 2, though the image has 4. The last two
        // files break off inside a colour: 2 of 3 bytes for a run, and 5 of 6 for two single
        // pixels.
        const char* logged;
    } damaged[] = {
        {TgaHeader(3, 8) + "abcd", ""},
        {TgaHeader(2, 8) + "abcd", ""},
        {TgaHeader(2, 24) + "abcdefghijk", ""},
        {TgaHeader(2, 24).substr(0, 17), "Could not read file header"},
        {TgaHeader(10, 24), "Could not read RLE header"},
        {TgaHeader(10, 24) + "\x82"
                             "abc",
         "Too many pixels read"},
        {TgaHeader(10, 24) + "\x81"
                             "ab",
         "Could not read from file"},
        {TgaHeader(10, 24) + "\x01"
                             "abcde",
         "Could not open the image data"},
    };
    for (const auto& test : damaged) {
        const size_t before = m_log.Count(test.logged);
        O offscreen;
        EXPECT_EQ(Load(offscreen, "a.tga", test.file), 0);
        EXPECT_TRUE(offscreen.IsEmpty());
        // Counted against the state before the load, as the log goes on from one case to the next.
        EXPECT_EQ(m_log.Count(test.logged), before + (*test.logged ? 1 : 0)) << test.logged;
    }
}

TEST_F(ImageFiles, DamagedBmpIsRefused) {
    ASSERT_TRUE(MakeNoise(6, 6, 24, O::clrTypeBGR, 4).SaveBMP(Path("a.bmp")));
    const std::string good = ReadFile(m_folder / "a.bmp");
    const struct {
        const char* what;
        // The headers take 54 bytes, with the start of the pixels at 10, width at 18, height at
        // 22, bits at 28 and compression at 30. The pixels fill the file to its end, so a start of
        // 55 reaches one byte too far. INT32_MIN is a height that cannot be negated.
        size_t at;
        std::string bytes;
    } cases[] = {
        {"signature", 0, "BN"},
        {"pixels inside the header", 10, Pack(53)},
        {"pixels behind the end", 10, Pack(55)},
        {"huge width", 18, Pack(INT32_MAX)},
        {"negative width", 18, Pack(-6)},
        {"most negative height", 22, Pack(INT32_MIN)},
        {"no height", 22, Pack(0)},
        {"2 bits", 28, "\x02"},
        {"compressed", 30, "\x01"},
    };
    for (const auto& test : cases) {
        O offscreen;
        EXPECT_EQ(Load(offscreen, "a.bmp", std::string(good).replace(test.at, test.bytes.size(), test.bytes)), 0)
            << test.what;
        EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excInvalidValue) << test.what;
        EXPECT_TRUE(offscreen.IsEmpty());
    }

    // Rows from the bottom, of words with 5 bits a channel.
    const std::string words =
        std::string(good).replace(18, 14, Pack(1, 2, 16 << 16 | 1)).replace(54, 8, Pack(31u, 0x7C00u));
    O offscreen;
    ASSERT_EQ(Load(offscreen, "a.bmp", words), 1);
    // The row stored second comes out on top: 0x7C00 is full red, and 31 becomes 31 * 8 = 248. The
    // word 31 is blue and lands in the row below.
    EXPECT_EQ(GetBytes(offscreen), (Bytes{0, 0, 248, 248, 0, 0}));
}

TEST_F(ImageFiles, NamesTellTheFormat) {
    O picture = MakeNoise(2, 2, 8, O::clrTypeBGR, 1);
    // An extension without a name, an unknown one, an empty one, none, and a dot that belongs to
    // the folder: each must give 0.
    for (const char* name : {".bmp", "a.tiff", "a.", "a", "a.bmp/b"}) {
        EXPECT_EQ(picture.LoadImage(z48PWString(name), O::typeMemory, O::clrDepth256, O::clrTypeBGR, 1), 0) << name;
    }
}

TEST_F(ImageFiles, AnEmptyOffscreenIsNotSaved) {
    const O empty;
    uint32_t size = 0;
    // As long as the calls return false, || goes on to the next, so all four savers are tried. The
    // error checked below is that of the last.
    EXPECT_FALSE(empty.SaveBMP(Path("a.bmp")) || empty.SaveGIF(Path("a.gif"), false) ||
                 empty.SaveJPEG(Path("a.jpg"), 80) || empty.SaveJPEGToMemory(nullptr, size, 80));
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excNotInitialized);
    // GIF holds indices, so a picture of 24 bits is refused and not converted.
    EXPECT_FALSE(MakeNoise(2, 2, 24, O::clrTypeBGR, 1).SaveGIF(Path("a.gif"), false));
}

TEST_F(ImageFiles, TellsThatMemoryRanOut) {
    const O picture = MakeNoise(50, 50, 8, O::clrTypeBGR, 1);
    ASSERT_TRUE(picture.SaveBMP(Path("a.bmp")) && picture.SaveGIF(Path("a.gif"), false) &&
                picture.SaveJPEG(Path("a.jpg"), 80) && picture.SavePNG(Path("a.png")));
    WriteFile(m_folder / "a.tga", TgaHeader(10, 24) + "\x81rgb\x81rgb");
    for (const char* name : {"a.bmp", "a.gif", "a.jpg", "a.png", "a.tga"}) {
        // Made outside the load, so that the memory for the path is not counted.
        const z48PWString path = Path(name);
        const auto load = [&] { return O().LoadImage(path, O::typeMemory, O::clrDepthRGB, O::clrTypeBGR, 1) != 0; };
        const HeapRequests requests;
        ASSERT_TRUE(load()) << name;
        // The first load shows how many heap requests a success takes. The second is granted one
        // less, so the shortage comes as late as it can, and must be reported as excMemory by each
        // format.
        const int64_t count = requests.GetCount();
        // Otherwise an error left by something earlier could pass for that of the refused load.
        z48PSystem::ClearLastError();
        const HeapRefusal refusal(count - 1);
        EXPECT_FALSE(load()) << name;
        EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excMemory) << name;
    }
}

TEST_F(ImageFiles, AFullVolumeKeepsTheOldImage) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    // Written while there is still room; Fill then takes the rest of the volume.
    WriteFile(volume / "a", "old");
    volume.Fill();
    const z48PWString path(volume / "a");
    const O picture = MakeNoise(100, 100, 8, O::clrTypeBGR, 1);
    // The savers are called directly, so the name needs no extension. They must fail without
    // touching the old file, which rules out emptying it before the new image is completely
    // written.
    EXPECT_FALSE(picture.SaveBMP(path) || picture.SaveGIF(path, false) || picture.SaveJPEG(path, 80));
    EXPECT_EQ(ReadFile(volume / "a"), "old");
}
