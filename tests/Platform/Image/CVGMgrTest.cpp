/*
 * Checks CCVGMgr, which loads vector icons from CVG bytes, draws them into an offscreen and picks
 * single icons out of MVG collections. IconSketch turns drawing calls into such bytes; they pass
 * through Load into m_icons, a render call puts them into m_picture, and At reads single pixels
 * back. Colours go in as 0xRRGGBB and come out with their opacity in front, so red is 0xFFFF0000,
 * and 0 is a pixel that nothing touched. The later tests damage headers, which loading must
 * refuse, and records, which must end the drawing with a logged error.
 */
#include "Platform/Image/CVGMgr.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"
#include "sample/icons/IconSketch.h"
#include "tests/support/Pictures.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using namespace z48Cvg;
using O = z48POffscreen;

constexpr EStorage kStorages[] = {EStorage::Plain, EStorage::Packed, EStorage::Compressed};

// Just a view: the string has to outlive the span.
std::span<const uint8_t> Span(const std::string& bytes) {
    return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

class VectorIcons : public PlatformTest {
protected:
    bool Load(const std::string& cvg) {
        // The stream ends with this function, and callers often pass a temporary string, so
        // m_icons has to keep for itself what it draws from later.
        z48PBinMem stream(Span(cvg));
        return m_icons.LoadCvgStream(stream);
    }
    // In its own size.
    bool Draw(const std::string& cvg) {
        return Load(cvg) && m_icons.RenderRotated(m_picture, O::typeMemory, {1, 1}, 0);
    }
    // 0xAARRGGBB
    uint32_t At(int32_t x, int32_t y) const {
        const z48POffscreenLock lock(m_picture);
        const uint8_t* pixel = m_picture.GetRow(y) + 4 * x;
        // The bytes lie as red, green, blue, alpha. Alpha is widened first, since 0xFF << 24 does
        // not fit into an int.
        return uint32_t{pixel[3]} << 24 | pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    }

    CCVGMgr m_icons;
    O m_picture;
};

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

}  // namespace

TEST_F(VectorIcons, ARedSquareFromBytes) {
    // Numbers stand lowest byte first: 00 00 80 40 is the float 0x40800000, which is 4. The
    // leading 0x0A is the length of the ten characters after it, and 0x15 is 21, the operation
    // type that the error messages further down give for a rectangle.
    constexpr char kBytes[] =
        "\x0A\0\0\0Brisel.cvg\2\0\0\0\0\0\0\0\0"    // header: plain numbers
        "\0\0\x80\x40\0\0\x80\x40"                  // 4 by 4
        "\x15\xEC\x03"                              // a rectangle, filled with a colour, not stroked
        "\0\0\0\0\0\0\0\0\0\0\x80\x40\0\0\x80\x40"  // all over it
        "\0\0\xFF\0"                                // 0x00FF0000
        "\x1F";
    // The bytes contain zeros, so the length is passed along, without the terminator that the
    // literal adds.
    ASSERT_TRUE(Draw(std::string(kBytes, sizeof kBytes - 1)));
    EXPECT_EQ(At(1, 1), kRed);
}

TEST_F(VectorIcons, EveryKindOfRecordIsDrawn) {
    using Icon = IconSketch;
    struct TPixel {
        int32_t x, y;
        uint32_t color;
    };
    // A pixel is named by its upper left corner. Rect takes x, y, width and height, so (2, 4, 6,
    // 8) fills columns 2 to 7 and rows 4 to 11. A stroke lies half on each side of its line: 4
    // wide at y = 10 it covers rows 8 to 11, and square ends add 2 at each end, so a line from 4
    // to 16 reaches from 2 to 18.
    const struct {
        const char* what;
        void (*draw)(Icon& icon);
        std::vector<TPixel> pixels;
    } cases[] = {
        {"rectangle",
         [](Icon& i) { i.Fill(0xFF0000).Rect(2, 4, 6, 8); },
         {{2, 4, kRed}, {7, 11, kRed}, {8, 4, 0}, {2, 12, 0}}},
        {"circle", [](Icon& i) { i.Fill(0x00FF00).Circle(10, 10, 8); }, {{10, 3, kGreen}, {10, 16, kGreen}, {3, 3, 0}}},
        {"ellipse",
         [](Icon& i) { i.Fill(0x0000FF).Ellipse(10, 10, 9, 3); },
         {{2, 10, kBlue}, {10, 6, 0}, {10, 11, kBlue}}},
        {"line",
         [](Icon& i) { i.Stroke(0xFF0000, 4).Line(0, 10, 16, 10); },
         {{0, 8, kRed}, {15, 11, kRed}, {16, 10, 0}}},
        {"square ends",
         [](Icon& i) { i.Stroke(0xFF0000, 4).Ends(Icon::ECap::Square, Icon::EJoin::Bevel).Line(4, 10, 16, 10); },
         {{2, 8, kRed}, {17, 11, kRed}, {18, 10, 0}}},
        {"polygon",
         [](Icon& i) {
             // The outline closes itself, so the left side from (2, 18) back to (2, 2) is drawn,
             // in columns 1 and 2.
             i.NoFill().Stroke(0x00FF00, 2).Polygon({{2, 2}, {18, 2}, {18, 18}, {2, 18}});
         },
         {{1, 10, kGreen}, {10, 10, 0}}},
        {"polyline",
         [](Icon& i) {
             // The same points without the closing side, so column 1 stays empty.
             i.NoFill().Stroke(0x00FF00, 2).Polyline({{2, 2}, {18, 2}, {18, 18}, {2, 18}});
         },
         {{1, 10, 0}, {17, 10, kGreen}}},
        {"nothing", [](Icon& i) { i.NoFill().NoStroke().Rect(0, 0, 20, 20); }, {{10, 10, 0}}},
        {"hole",
         [](Icon& i) { i.Fill(0xFF0000).Holes(true).Path("M0 0H20V20H0z M5 5H15V15H5z"); },
         {{2, 2, kRed}, {10, 10, 0}}},
        {"no hole",
         [](Icon& i) { i.Fill(0xFF0000).Path("M0 0H20V20H0z M5 5H15V15H5z"); },
         {{2, 2, kRed}, {10, 10, kRed}}},
        {"steps",
         [](Icon& i) { i.Fill(0xFF0000).Path("m2 2 h4 v4 h-4 z m8 8 l4 0 0 4 -4 0 z"); },
         {{3, 3, kRed}, {8, 8, 0}, {11, 11, kRed}, {15, 15, 0}}},
        {"curves",
         [](Icon& i) { i.Fill(0xFF0000).Path("M0 10 C0 0 10 0 10 10 S20 20 20 10 z"); },
         {{5, 5, kRed}, {15, 15, kRed}, {5, 15, 0}, {15, 5, 0}}},
        {"relative curves",
         [](Icon& i) { i.Fill(0xFF0000).Path("M0 10 c0 -10 10 -10 10 0 s10 10 10 0 z"); },
         {{5, 5, kRed}, {15, 15, kRed}, {5, 15, 0}, {15, 5, 0}}},
        {"opacity", [](Icon& i) { i.Fill(0xFF0000, 0.5f).Rect(0, 0, 20, 20); }, {{10, 10, 0x80FF0000}}},
        {"shared colour", [](Icon& i) { i.Fill(i.Color(0xFF0000, 0.5f)).Rect(0, 0, 20, 20); }, {{10, 10, 0x80FF0000}}},
        {"transforms",
         [](Icon& i) {
             // The transform given last acts first. The turn takes x 0 to 5 and y -4 to -2 to x 2
             // to 4 and y 0 to 5, the scale makes x 4 to 8, and the move makes it 14 to 18.
             i.Move(10, 0).Scale(2, 1).Turn(static_cast<float>(M_PI / 2), 0, 0).Fill(0xFF0000).Rect(0, -4, 5, 2);
         },
         {{14, 0, kRed}, {17, 4, kRed}, {13, 0, 0}, {14, 5, 0}}},
        {"matrix",
         [](Icon& i) {
             // This matrix swaps the axes and adds 3 to x, so the flat 9 by 1 bar stands upright
             // in column 3.
             i.Record(Matrix, {0, 1, 1, 0, 3, 0}).Fill(0xFF0000).Rect(0, 0, 9, 1);
         },
         {{3, 8, kRed}, {4, 0, 0}}},
        {"ignored",
         [](Icon& i) { i.Record(Nop).Record(Ignored1, {7}).Record(Ignored2, {7}).Fill(0xFF0000).Rect(0, 0, 9, 9); },
         {{0, 0, kRed}}},
        {"gradient",
         [](Icon& i) {
             // Two stops at 0.5 make a sharp edge, halfway from 5 to 15, so at x = 10. Outside
             // that span the end colours go on.
             i.Fill(i.Linear(5, 0, 15, 0, {{0, 0xFF0000}, {0.5f, 0xFF0000}, {0.5f, 0x0000FF}, {1, 0x0000FF}}))
                 .Rect(0, 0, 20, 20);
         },
         {{0, 0, kRed}, {9, 0, kRed}, {10, 0, kBlue}, {19, 0, kBlue}}},
        {"gradient of a stroke in a box",
         [](Icon& i) {
             // With the box the gradient runs over the shape's own extent. The points go from y =
             // 10 to 20, so the edge lies at 15; counting the stroke's width, which reaches down
             // to 22, would move it to 16.
             i.NoFill()
                 .Stroke(i.Linear(0, 0, 0, 1, {{0.5f, 0xFF0000}, {0.5f, 0x0000FF}}, true), 4)
                 .Polyline({{2, 10}, {2, 20}, {18, 20}});
         },
         {{2, 14, kRed}, {2, 15, kBlue}}},
        {"turned gradient",
         [](Icon& i) {
             // The turn makes the gradient run downwards and the move puts its middle at y = 10,
             // between rows 9 and 10.
             i.Fill(i.Linear(-1, 0, 1, 0, {{0.5f, 0xFF0000}, {0.5f, 0x0000FF}}, false,
                             {{Translate, {0, 10}}, {Rotate, {static_cast<float>(M_PI / 2), 0, 0}}}))
                 .Rect(0, 0, 20, 20);
         },
         {{0, 9, kRed}, {19, 9, kRed}, {0, 10, kBlue}}},
        {"radial gradient",
         [](Icon& i) {
             // In the box of 20 by 20 the radius is 10, so the edge is a circle 5 pixels from the
             // centre. The corners lie beyond the radius and keep the last colour.
             i.Fill(i.Radial(0.5f, 0.5f, 0.5f, {{0.5f, 0xFF0000}, {0.5f, 0x0000FF}}, true)).Rect(0, 0, 20, 20);
         },
         {{10, 10, kRed}, {10, 6, kRed}, {10, 3, kBlue}, {0, 0, kBlue}}},
    };
    for (const auto& test : cases) {
        // The way the records are stored must not change the picture, so each case is drawn from
        // all three.
        for (const EStorage storage : kStorages) {
            SCOPED_TRACE(testing::Message() << test.what << " in storage " << static_cast<int>(storage));
            Icon icon(20, 20, storage);
            test.draw(icon);
            ASSERT_TRUE(Draw(icon.MakeCvg()));
            for (const TPixel& pixel : test.pixels) {
                EXPECT_EQ(At(pixel.x, pixel.y), pixel.color)
                    << pixel.x << " " << pixel.y << std::hex << " " << At(pixel.x, pixel.y);
            }
        }
    }
}

TEST_F(VectorIcons, OffscreensFitThePicture) {
    ASSERT_TRUE(Load(IconSketch(48, 48).Fill(0xFF0000).Rect(24, 24, 24, 24).MakeCvg()));
    // Sizes go to the nearest whole pixel: 32.5 by 20.4 becomes 33 by 20, and the 0.4 below leaves
    // no column, so that call fails. Width and height are scaled separately, which puts the middle
    // of the square icon at (16.5, 10).
    ASSERT_TRUE(m_icons.RenderFitted(m_picture, O::typeMemory, {32.5f, 20.4f}));
    EXPECT_EQ(m_picture.GetInfo(), (O::TInfo{33, 20, O::clrDepthRGBA, O::clrTypeRGB, 1}));
    EXPECT_EQ(At(31, 19), kRed);
    EXPECT_EQ(At(15, 9), 0u);
    EXPECT_FALSE(m_icons.RenderFitted(m_picture, O::typeMemory, {0.4f, 20}));

    ASSERT_TRUE(Load(IconSketch(10, 20).Fill(0x00FF00).Rect(0, 0, 10, 10).MakeCvg()));
    // A quarter turn swaps width and height, and y from 0 to 10 lands at x from 20 down to 10.
    ASSERT_TRUE(m_icons.RenderRotated(m_picture, O::typeMemory, {1, 1}, M_PI / 2));
    EXPECT_EQ(m_picture.GetWidth(), 20);
    EXPECT_EQ(m_picture.GetHeight(), 10);
    EXPECT_EQ(At(0, 0), 0u);
    EXPECT_EQ(At(19, 9), kGreen) << "the upper half goes to the right, whole";

    // Into pixels that belong to someone else, and into a system offscreen with its other order.
    Bytes pixels(4 * 10 * 20);
    // The attached format has the very size and depth that is drawn next, so the result goes into
    // the vector itself and can be read from there.
    ASSERT_TRUE(m_picture.Attach(pixels.data(), {10, 20, O::clrDepthRGBA, O::clrTypeRGB, 1}));
    ASSERT_TRUE(m_icons.RenderFitted(m_picture, O::typeMemory, {10, 20}));
    EXPECT_EQ(Bytes(pixels.begin(), pixels.begin() + 4), (Bytes{0, 255, 0, 255}));
    // This changes the icon that is already loaded; the next drawing shows it without another
    // load.
    m_icons.ReplaceColor(0x00FF00, 0xFF0000);
    ASSERT_TRUE(m_icons.RenderFitted(m_picture, O::typeSystem, {10, 20}));
    // The system offscreen stores blue first, while At takes the first byte for red, so red reads
    // as blue.
    EXPECT_EQ(At(0, 0), kBlue) << "red, which comes last there";
}

TEST_F(VectorIcons, CollectionsHoldSeveral) {
    std::vector<std::string> images;
    for (const uint32_t color : {0xFF0000, 0x00FF00, 0x0000FF}) {
        // The number of images so far picks the storage, so each of the three gets a different
        // one.
        images.push_back(IconSketch(4, 4, kStorages[images.size()]).Fill(color).Rect(0, 0, 4, 4).MakeCvg());
    }
    // The older form of a header has no room for the storage.
    images[1].replace(0, 23, std::string("\x10\0\0\0", 4) + std::string(kCvgSignature));
    const std::string mvg = IconSketch::MakeMvg(images);
    std::string packed(1000, '\0');
    uint32_t packedSize = 1000;
    ASSERT_TRUE(
        z48PZip::CompressBuffer(mvg.data(), static_cast<uint32_t>(mvg.size()), packed.data(), packedSize, 3, false));

    z48PBinMem stream(Span(mvg));
    uint16_t count = 0;
    EXPECT_TRUE(CCVGMgr::GetMvgImageCount(stream, count));
    EXPECT_EQ(count, 3);
    const TempFolder folder;
    const z48PWString path(folder / "icon.cvg");
    for (uint32_t i = 0; i < 3; ++i) {
        // The shift binds before the OR, so this gives red, green and blue for 0, 1 and 2.
        const uint32_t color = 0xFF000000 | 0xFF0000 >> 8 * i;
        // The stream is not rewound between these calls, so the loader has to find the
        // collection's start itself.
        EXPECT_TRUE(m_icons.LoadMvgImage(stream, i) && m_icons.RenderFitted(m_picture, O::typeMemory, {4, 4}));
        EXPECT_EQ(At(0, 0), color);
        EXPECT_TRUE(m_icons.ExtractImage(path));
        // For 0 and 2 this loads another colour, so a right pixel afterwards must come from the
        // extracted file. It also reads the compressed collection straight from memory.
        EXPECT_TRUE(m_icons.LoadMvgImage(Span(packed).first(packedSize), 2 - i));
        EXPECT_TRUE(m_icons.LoadCvgFile(path) && m_icons.RenderFitted(m_picture, O::typeMemory, {4, 4}));
        EXPECT_EQ(At(0, 0), color);
    }
    EXPECT_FALSE(m_icons.LoadMvgImage(stream, 3));
    EXPECT_FALSE(m_icons.LoadMvgImage(Span(packed).first(packedSize / 2), 0));
    const O sheet = DrawIconSheet(images, 8);
    EXPECT_EQ(GetBytes(sheet).size(), 3u * 24 * 8);
    // Three cells of 8 pixels with three bytes each: column 20 lies in the third cell, and byte 2
    // is blue.
    EXPECT_GT(sheet.GetRow(4)[3 * 20 + 2], 250) << "the third one is blue";
}

TEST_F(VectorIcons, DamagedHeadersAreRefused) {
    const std::string good = IconSketch(4, 4).MakeCvg();
    ASSERT_TRUE(Load(good));
    // The signature starts at 4 and the version at 14; the storage is at 22 and the size of the
    // records from 23 to 26, lowest byte first. A 0x7F at 26 therefore claims about two gigabytes.
    const struct {
        const char* what;
        size_t at;
        std::string bytes;
    } cases[] = {
        {"length of the signature", 0, "\xFF"},
        {"signature", 4, "b"},
        {"version", 14, "\x03"},
        {"storage", 22, "\x03"},
        {"size of the records", 23, "\x01"},
        {"huge size", 26, "\x7F"},
        {"records", 30, "?"},
    };
    for (const auto& test : cases) {
        // Each case damages a fresh copy in one place.
        EXPECT_FALSE(Load(std::string(good).replace(test.at, test.bytes.size(), test.bytes))) << test.what;
        // A failed load must not leave an earlier icon in place, so there is nothing to draw
        // either.
        EXPECT_FALSE(m_icons.RenderFitted(m_picture, O::typeMemory, {4, 4})) << test.what;
    }
    // NAN fails every comparison, so a check that merely looks for widths of 0 or less would let
    // it through.
    for (const float width : {0.0f, -1.0f, NAN, INFINITY}) {
        EXPECT_FALSE(Load(IconSketch(width, 4, EStorage::Plain).MakeCvg())) << width;
    }
}

TEST_F(VectorIcons, DamagedRecordsEndThePicture) {
    using Icon = IconSketch;
    // An empty text in the last column means that no message is demanded. In the last case the
    // four bytes of 255 form a count of 4294967295 points, with hardly any data behind it.
    const struct {
        const char* what;
        void (*draw)(Icon& icon);
        const char* logged;
    } cases[] = {
        {"path command outside a path", [](Icon& i) { i.Record(12); }, "Error handling operation type 12"},
        {"no operation", [](Icon& i) { i.Record(32); }, "Error reading (handeling )operation type 32"},
        {"shape in a path", [](Icon& i) { i.Record(Path).Record(0).Record(0).Record(Rect); },
         "Error handling operation type 21"},
        {"shape as a paint",
         [](Icon& i) {
             Icon::TPaint paint = i.Color(0);
             i.Rect(0, 0, 1, 1);
             // The value is the paint's place among the records; nine bytes further on begins the
             // rectangle that was added after it.
             paint.value += 9;
             i.Fill(paint).Rect(0, 0, 1, 1);
         },
         "Error handling operation type 21"},
        {"paint beyond the end",
         [](Icon& i) {
             Icon::TPaint paint = i.Color(0);
             paint.value += 999;
             i.Fill(paint).Rect(0, 0, 1, 1);
         },
         "Error parsing operation type: 21"},
        {"flat gradient",
         [](Icon& i) {
             // A scale of 0 presses the gradient flat, and such a matrix has no inverse. The error
             // names type 21, the rectangle that uses the paint.
             i.Fill(i.Linear(0, 0, 1, 1, {}, false, {{Scale, {0, 1}}})).Rect(0, 0, 1, 1);
         },
         "Error parsing operation type: 21"},
        {"ignored transform of a gradient",
         [](Icon& i) {
             // The same operation is skipped among ordinary records, as the "ignored" case above
             // shows, but is an error in a gradient's list of transforms.
             i.Linear(0, 0, 1, 1, {}, false, {{Ignored1, {0}}});
         },
         "Error handling operation type 5"},
        {"flat picture", [](Icon& i) { i.Scale(0, 0).Rect(0, 0, 1, 1); }, ""},
        {"giant stroke", [](Icon& i) { i.Scale(1e4f, 1e4f).Stroke(0, 10).Line(0, 0, 1, 1); },
         "Error parsing operation type: 24"},
        {"a tangle that would take a minute",
         [](Icon& i) {
             std::vector<Icon::TPoint> points;
             // The points jump between y = 0 and y = 4, so nearly every one of the 100,000 edges
             // crosses the whole height and each row of pixels has to deal with all of them.
             for (int32_t at = 0; at < 100'000; ++at)
                 points.push_back({static_cast<float>(at * 37 % 4), static_cast<float>(at % 2 * 4)});
             i.Fill(0).Polygon(points);
         },
         "Error parsing operation type: 25"},
        {"more layers than anyone sees",
         [](Icon& i) {
             // Each square is cheap and valid by itself, so the limit has to apply to the
             // picture's total work.
             for (int32_t at = 0; at < 50'000; ++at) i.Fill(0).Rect(0, 0, 4, 4);
         },
         "Error parsing operation type: 21"},
        {"more points than there are bytes",
         [](Icon& i) { i.Record(Polygon).Record(0).Record(0).Record(255).Record(255).Record(255).Record(255); },
         "Error parsing operation type: 25"},
    };
    for (const auto& test : cases) {
        Icon icon(4, 4, EStorage::Plain);
        test.draw(icon);
        m_log.Clear();
        // A sound square follows the fault, and still the drawing has to report failure: a bad
        // record is not skipped.
        EXPECT_FALSE(Draw(icon.Fill(0xFF0000).Rect(0, 0, 4, 4).MakeCvg())) << test.what;
        EXPECT_GE(m_log.Count(test.logged), *test.logged ? 1u : 0u) << test.what;
    }
    std::string endless = Icon(4, 4, EStorage::Plain).Fill(0xFF0000).Rect(0, 0, 4, 4).MakeCvg();
    // The last byte is the end mark. Without it the records stop right after a complete square,
    // which counts as a fault, logged with the last type read, though the square remains in the
    // picture.
    endless.pop_back();
    EXPECT_FALSE(Draw(endless));
    EXPECT_EQ(m_log.Count("Error parsing operation type: 21"), 1u);
    EXPECT_EQ(At(0, 0), kRed) << "keeps what was drawn";
}
