/*
 * Draws small shapes in memory and compares the surface with pictures written as text, one
 * character a pixel. A drawing is a function applied to a fresh canvas for each color depth, so
 * one expected picture serves several pixel formats. Other tests look at raw bytes, at pattern
 * brushes with their saved state, and at random points far outside the surface, which must not
 * mark anything beyond the clip.
 */
#include "Platform/Graphics/SoftDrawContext.h"

#include <functional>
#include <random>
#include <string>

#include "tests/support/Pictures.h"
#include "tests/support/TestPlatform.h"

namespace {

constexpr uint32_t kInk = 0xFFFFFFFF, kPaper = 0xFF000000;
using TPoints = std::vector<vec2i>;
using TDraw = std::function<void(z48PSoftDrawContext&)>;

// Black, with a white pen of width 0 and a white brush.
struct TCanvas : z48PSoftDrawContext {
    TCanvas(int32_t depth, const vec2i& size, bool memory = true) : z48PSoftDrawContext(Depth(depth)) {
        EXPECT_TRUE(Create(size.x, size.y, memory));
        if (depth == 8) {
            // Index i shows as the grey of brightness i, so GetPicture can treat an 8-bit surface
            // like the others.
            for (int32_t i = 0; i < 256; ++i) GetSurface().SetColorTableEntry(i, static_cast<uint32_t>(i) * 0x010101);
        }
        FillRectColor({}, kPaper);
        SetPen(psSolid, 0, kInk);
    }

    // A character a pixel: '.' black, '#' white, between them the tenths of white.
    std::string GetPicture() {
        std::string text;
        for (int32_t y = 0; y < GetSurface().GetHeight(); ++y) {
            if (y > 0) text += ' ';
            for (int32_t x = 0; x < GetSurface().GetWidth(); ++x) {
                // Takes the green channel, which is enough for greys, and rounds it to tenths: 128
                // gives (1280 + 127) / 255 = 5, and 255 gives 10, the '#'.
                text += ".123456789#"[((GetPixel({x, y}) >> 8 & 0xFF) * 10 + 127) / 255];
            }
        }
        return text;
    }
};

// One case for ExpectPictures; the name appears only in the message of a failure.
struct TDrawing {
    const char* name;
    TDraw draw;
    std::string picture;  // rows, with blanks between them
};

// The canvas takes its size from the expected picture, so a picture must have rows of equal
// length. "#.... .##.. ...##" has 17 characters and its first blank at 5, which makes it 5 wide
// and (17 + 1) / 6 = 3 high.
void ExpectPictures(std::initializer_list<int32_t> depths, std::initializer_list<TDrawing> drawings) {
    for (const auto& [name, draw, picture] : drawings) {
        // A picture of one row has no blank; find then returns npos, and the minimum picks the
        // whole length.
        const auto width = static_cast<int32_t>(std::min(picture.find(' '), picture.size()));
        for (const int32_t depth : depths) {
            TCanvas canvas(depth, {width, static_cast<int32_t>(picture.size() + 1) / (width + 1)});
            draw(canvas);
            EXPECT_EQ(canvas.GetPicture(), picture) << name << " in " << depth << " bits";
        }
    }
}

// Returns a drawing that shows the fill alone, since the null pen leaves no outline. The arguments
// are captured by value because the drawing runs after this call has returned.
TDraw Filled(TPoints points, PFillMode mode = fmWinding, EAntiAliasMode edges = EAntiAliasMode::Off) {
    return [=](z48PSoftDrawContext& context) {
        context.SetPen(psNull, 0, 0);
        context.SetFillMode(mode);
        context.SetAntiAliasMode(edges);
        context.Polygon(points);
    };
}

// Draws the path with the pen alone; the points are not joined into a closed shape unless the last
// repeats the first.
TDraw Stroked(TPoints points, int32_t width, EAntiAliasMode edges = EAntiAliasMode::Off, PPenStyle style = psSolid) {
    return [=](z48PSoftDrawContext& context) {
        context.SetPen(style, width, kInk);
        context.SetAntiAliasMode(edges);
        context.Polyline(points);
    };
}

class SoftDrawContextTest : public PlatformTest {};

TEST_F(SoftDrawContextTest, ShapesCoverTheSamePixelsInEveryDepth) {
    // The path goes round its middle twice. Winding fills that part, while alternating counts two
    // crossings as outside, which turns the third row from "####." into "#..#.".
    const TPoints twice = {{0, 0}, {4, 0}, {4, 4}, {1, 4}, {1, 1}, {3, 1}, {3, 3}, {0, 3}, {0, 0}};
    ExpectPictures(
        {8, 16, 24, 32},
        {
            {"a thin line", Stroked({{0, 0}, {4, 2}}, 1), "#.... .##.. ...##"},
            {"along the border", Stroked({{-9, 0}, {3, 0}, {3, 9}}, 0), "#### ...# ...#"},
            {"a thick line", Stroked({{0, 1}, {5, 2}}, 2), "###... ###### ###### ...###"},
            {"a wide one has diamonds at its ends", Stroked({{3, 3}, {4, 3}}, 6),
             "...##... ..###... .#####.. #######. .#####.. ..###... ...##..."},
            {"a triangle", Filled({{0, 0}, {4, 0}, {0, 4}, {0, 0}}), "##### ###.. ##... #.... ....."},
            {"from above the surface", Filled({{0, -4}, {8, 4}, {0, 4}, {0, -4}}), "####... #####.. ######."},
            {"twice round", Filled(twice), "##### ####. ####. ####. ....."},
            {"twice round, alternating", Filled(twice, fmAlternate), "##### ####. #..#. ####. ....."},
            {"a hole",
             [](z48PSoftDrawContext& context) {
                 // The inner ring runs the opposite way round from the outer one. Its winding sum
                 // is therefore zero and its crossing count even, so it is a hole under either
                 // fill mode.
                 const TPoints points = {{0, 0}, {5, 0}, {5, 5}, {0, 5}, {0, 0},
                                         {1, 1}, {1, 4}, {4, 4}, {4, 1}, {1, 1}};
                 // Splits the one list of points into rings of five, each of which repeats its
                 // first point at the end.
                 const int32_t counts[] = {5, 5};
                 context.FillPolygon({points, counts});
             },
             "##### ##### #...# #...# #####"},
            {"an outline beside its fill",
             [](z48PSoftDrawContext& context) {
                 context.SetBrush(bsSolid, 0xFF808080);
                 // Both corners belong to the rectangle, so 0 to 3 covers four pixels; the white
                 // pen takes the border and the grey brush what is left inside.
                 context.Rectangle({0, 0, 3, 2});
             },
             "####. #55#. ####."},
            {"lines touch the edge of the clip, rectangles don't",
             [](z48PSoftDrawContext& context) {
                 context.SetClipRect(recti(1, 0, 3, 9));
                 // The corners are given in reverse and still fill. The top row stops at x = 2,
                 // one short of the clip's edge at 3, which the line below does reach.
                 context.FillRect({9, 1, -9, 0});
                 context.DrawLine({-5, 1}, {9, 1});
                 // A single pixel ignores the clip: x = 4 lies to the right of it and still turns
                 // white.
                 context.SetPixel({4, 2}, kInk);
             },
             ".##.. .###. ....#"},
            {"clips without anything in common",
             [](z48PSoftDrawContext& context) {
                 context.SetClipRect(recti(0, 0, 1, 1));
                 // The intersection is empty. It must then stop all drawing and not be mistaken
                 // for having no clip.
                 context.IntersectClipRect({2, 0, 3, 1});
                 context.Rectangle({0, 0, 3, 1});
             },
             "... ..."},
            {"a fan",
             [](z48PSoftDrawContext& context) {
                 // The triangles share the diagonal from the first point to the third. Only their
                 // edges are drawn, and the white brush leaves the inside black.
                 context.DrawTriangleFan(TPoints{{0, 0}, {3, 0}, {3, 3}, {0, 3}});
             },
             "#### ##.# #.## ####"},
            {"a strip",
             [](z48PSoftDrawContext& context) {
                 // Here the second and third points form the shared edge, so the diagonal runs the
                 // other way than in the fan.
                 context.DrawTriangleStrip(TPoints{{0, 0}, {3, 0}, {0, 3}, {3, 3}});
             },
             "#### #.## ##.# ####"},
            {"a hole between outlines",
             [](z48PSoftDrawContext& context) {
                 const TPoints points = {{0, 0}, {6, 0}, {6, 6}, {0, 6}, {0, 0},
                                         {2, 2}, {2, 4}, {4, 4}, {4, 2}, {2, 2}};
                 const int32_t counts[] = {5, 5};
                 context.SetBrush(bsSolid, 0xFF808080);
                 context.PolyPolygon({points, counts});
             },
             "####### #55555# #5###5# #5#.#5# #5###5# #55555# #######"},
        });
}

// Smooth edges divide the brightness between neighbouring pixels. The line from (0, 0) to (4, 1)
// has dropped a quarter of a pixel at x = 1, so the upper pixel shows 7 tenths and the lower one
// 2.
TEST_F(SoftDrawContextTest, SmoothEdgesShareTheirPixels) {
    constexpr EAntiAliasMode kSmooth = EAntiAliasMode::Smooth, kShifted = EAntiAliasMode::Shifted;
    ExpectPictures(
        {16, 24, 32},
        {
            {"a thin line", Stroked({{0, 0}, {4, 1}}, 0, kSmooth), "#752. .257#"},
            {"leaning right", Filled({{0, 0}, {5, 0}, {7, 1}, {2, 1}, {0, 0}}, fmWinding, kSmooth), "27###72."},
            {"leaning left", Filled({{4, 0}, {8, 0}, {4, 2}, {0, 2}, {4, 0}}, fmWinding, kSmooth),
             "..25##75. 25##75..."},
        });
    ExpectPictures({16}, {
                             {"dashes", Stroked({{0, 0}, {3, 0}, {8, 0}}, 1, EAntiAliasMode::Off, psDash), "###..###."},
                             {"smooth dashes", Stroked({{0, 0}, {6, 0}}, 0, kSmooth, psDash), "###..##"},
                             {"shifted", Stroked({{0, 1}, {2, 2}}, 2, kShifted), "#5. ### ### .5#"},
                         });
    // An 8-bit pixel is an index into the color table, so a mixture of two indices would not be a
    // mixture of their colors.
    ExpectPictures({8}, {{"indices are never smooth", Stroked({{0, 0}, {4, 1}}, 0, kSmooth), "##... ..###"}});
    // A dashed pen draws nothing at all in these depths, not even a solid line.
    ExpectPictures({8, 24}, {{"no dashes", Stroked({{0, 0}, {3, 0}}, 1, EAntiAliasMode::Off, psDash), "...."}});
}

// Each case paints a surface of one pixel, once as a rectangle and once as a line, and compares
// the stored bytes. An alpha of 0 does not mean invisible: such a color is written as it stands,
// and only the values between are blended, as with 0x80, where white over black gives 127.
TEST_F(SoftDrawContextTest, ColorsBecomeTheBytesOfTheirFormat) {
    const struct {
        int32_t depth;
        z48POffscreen::PColorTypes type;
        Bytes before;
        uint32_t color;
        // In 32 bits, a rectangle of unblended color also writes the alpha byte, whereas a line
        // keeps the 9 that was there.
        Bytes afterRectangle;
        Bytes afterLine;
    } cases[] = {
        {16, kBGR, {0, 0}, 0xFF0080FF, {0x00, 0xFC}, {0x00, 0xFC}},
        {16, kRGB, {0, 0}, 0x000080FF, {0x1F, 0x04}, {0x1F, 0x04}},
        {16, kBGR, {0xFF, 0xFF}, 0x800000FF, {0xEF, 0xF3}, {0xEF, 0xF3}},
        {24, kBGR, {0, 0, 0}, 0xFF102030, {0x10, 0x20, 0x30}, {0x10, 0x20, 0x30}},
        {32, kRGB, {1, 1, 1, 9}, 0xFF102030, {0x30, 0x20, 0x10, 0xFF}, {0x30, 0x20, 0x10, 9}},
        {32, kBGR, {1, 1, 1, 9}, 0, {0, 0, 0, 0}, {0, 0, 0, 9}},
        {32, kBGR, {0, 0, 0, 9}, 0x80FFFFFF, {127, 127, 127, 9}, {127, 127, 127, 9}},
    };
    for (const auto& c : cases) {
        z48PSoftDrawContext context(Depth(c.depth));
        for (const bool isLine : {false, true}) {
            context.GetSurface() = MakePicture(c.depth, 1, c.type, c.before);
            // The picture has been replaced behind the context's back, so the context has to take
            // up the new surface before it draws.
            ASSERT_TRUE(context.ResetSurface());
            context.SetPen(psSolid, 0, c.color);
            // The line runs past the only pixel and relies on being clipped to the surface.
            isLine ? context.DrawLine({0, 0}, {5, 0}) : context.FillRectColor({}, c.color);
            EXPECT_EQ(GetBytes(context.GetSurface()), isLine ? c.afterLine : c.afterRectangle) << std::hex << c.color;
        }
    }
}

TEST_F(SoftDrawContextTest, PatternsRepeatOrLieOnTheirPolygon) {
    using EKind = z48PPatternBrush::EKind;
    // Makes a pattern of 2 by 2 pixels in the context's own depth, white only at its top left, and
    // fills the polygon with it. The drawing happens inside the function, while the pattern still
    // exists.
    const auto fill = [](EKind kind, const TPoints& points, const z48PPatternBrush::TOptions& options = {}) -> TDraw {
        return [=](z48PSoftDrawContext& context) {
            TCanvas pattern(context.GetSurface().GetColorDepth(), {2, 2});
            pattern.SetPixel({0, 0}, kInk);
            ASSERT_TRUE(context.SetPatternBrushEx(pattern.GetSurface(), kind, options));
            Filled(points)(context);
        };
    };
    // Both lists describe the same square, but a projected pattern puts its top left at the first
    // point. Starting at (4, 0) therefore moves the white part to the upper right.
    const TPoints square = {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}, turned = {{4, 0}, {4, 4}, {0, 4}, {0, 0}, {4, 0}};
    ExpectPictures({8, 16, 24, 32}, {{"tiled", fill(EKind::Tiled, square), "#.#. .... #.#. ...."}});
    ExpectPictures({8, 16},
                   {
                       {"stretched", fill(EKind::Projective, square), "##.. ##.. .... ...."},
                       {"no quad", fill(EKind::Projective, {{0, 0}, {4, 4}, {4, 4}, {0, 4}, {0, 0}}), "... ..."},
                   });
    ExpectPictures({8}, {{"turned", fill(EKind::Projective, turned), "...# ...# .... ...."}});
    ExpectPictures({16}, {
                             {"dimmed", fill(EKind::Tiled, square, {.intensity = 128}), "5.5."},
                             {"filtered", fill(EKind::Projective, square, {.isFiltered = true}), "#5.. 52.."},
                         });

    TCanvas canvas(16, {2, 1});
    // This canvas accepts the 16-bit kBGR pattern below, but neither another order of colors nor
    // another depth.
    EXPECT_FALSE(canvas.SetPatternBrush(MakePicture(16, 1, kRGB, {0, 0})));
    EXPECT_FALSE(canvas.SetPatternBrush(MakePicture(8, 1, kBGR, {0})));
    const z48POffscreen keyed = MakePicture(16, 2, kBGR, {0xFF, 0xFF, 0xFE, 0xFF});
    ASSERT_TRUE(canvas.SetPatternBrushEx(keyed, EKind::Tiled, {.isKeyed = true}));
    // From here to RestoreState, Filled changes the pen to null and finds no pattern to fill with.
    // Restoring must bring back both the solid pen and the pattern for the last fill.
    canvas.SaveState();
    Filled(square)(canvas);
    EXPECT_EQ(canvas.GetPicture(), "..") << "the pattern stays with the saved state";
    canvas.RestoreState();
    EXPECT_EQ(canvas.GetPenStyle(), psSolid);
    canvas.FillPolygon({square});
    // The first pixel, 0xFFFF, arrives as 0xFFDF, with the lowest bit of green cleared. The
    // second, 0xFFFE, is left out because of isKeyed, so the black beneath it stays.
    EXPECT_EQ(GetBytes(canvas.GetSurface()), (Bytes{0xDF, 0xFF, 0, 0}));
}

TEST_F(SoftDrawContextTest, NothingIsDrawnOutsideTheClipWhereverThePointsLie) {
    // The fixed seed gives the same shapes in each run, so a failure can be repeated.
    std::mt19937 random(7);
    // About one coordinate in six is extreme, to provoke overflow in the drawing code. The others
    // run from -10 to 29 and so fall on both sides of the 16 by 12 surface.
    const auto getNumber = [&] {
        constexpr int32_t kFar[] = {INT32_MIN, INT32_MAX, -100000, 100000};
        return random() % 6 == 0 ? kFar[random() % 4] : static_cast<int32_t>(random() % 40) - 10;
    };
    const recti clip(4, 3, 12, 9);
    for (const int32_t depth : {8, 16, 32}) {
        TCanvas canvas(depth, {16, 12}, false);
        canvas.SetClipRect(clip);
        for (int32_t round = 0; round < 300; ++round) {
            TPoints points(5);
            for (vec2i& point : points) point = {getNumber(), getNumber()};
            // Repeats the first point, which closes the ring for the polygon calls.
            points.push_back(points.front());
            // The third mode, Shifted, is tried only in 16 bits.
            canvas.SetAntiAliasMode(static_cast<EAntiAliasMode>(random() % (depth == 16 ? 3 : 2)));
            // Most rounds use a solid pen. Multiples of five alternate between dashes and none:
            // round 5 is dashed, round 10 has no pen.
            canvas.SetPen(round % 5 ? psSolid : round % 2 ? psDash : psNull, static_cast<int32_t>(random() % 9), kInk);
            canvas.Polygon(points);
            canvas.DrawPolygon({points});
            canvas.Polyline(points);
            canvas.DrawLine(points[0], points[1]);
            canvas.Rectangle({points[1], points[2]});
            canvas.Circle(points[3], points[4].x);
        }
        for (int32_t i = 0; i < 16 * 12; ++i) {
            const vec2i pixel(i % 16, i / 16);
            // Checks both directions: pixels outside the clip are untouched, and by the end each
            // one inside has been painted. A rectangle with equal corners covers exactly one
            // pixel.
            EXPECT_EQ(canvas.GetPixel(pixel) != kPaper, clip.Contains(recti(pixel, pixel))) << i << " of " << depth;
        }
        EXPECT_FALSE(canvas.GetSurface().IsLocked());
    }
    EXPECT_EQ(m_log.Count("Assert"), 0u);
}

}  // namespace
