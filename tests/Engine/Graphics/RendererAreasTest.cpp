/*
 * Draws areas and wide lines with the camera straight above or tilted, and tests single pixels for
 * the expected colour. In the fixture one map unit is one pixel, so expected places can be read
 * off the map coordinates. Areas are filled from a fan worked out from the outline, from a ready
 * list of triangles, or from points taken as a given primitive. The last test needs no screen and
 * checks the points that MakeThickOutline puts along a line.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Engine/Graphics/ThickLine.h"
#include "Platform/Core/Numbers.h"
#include "tests/support/Engine/TestRenderer.h"

namespace {

// The camera stands 120 map units above (0, 0): a pixel is one map unit.
class RendererAreas : public RendererTest {
protected:
    RendererAreas() : RendererTest(240, 240) {
        Look({0, 0}, 120);
        m_renderer.SetColor(kRed);
    }
    // Map y grows upwards and surface y downwards, with (0, 0) in the middle of 240 pixels: (10,
    // -39) is pixel (130, 159).
    bool IsRed(int32_t x, int32_t y) const { return m_surface.GetPixel(120 + x, 120 - y) == kRed; }
};

}  // namespace

TEST_F(RendererAreas, FillsWhatAFanCovers) {
    const vec2i tile[] = {{-50, -40}, {0, -40}, {50, -40}, {50, 40}, {-50, 40}, {-50, -40}};
    z48std::vector<uint16_t> triangles;
    Draw([&] { EXPECT_TRUE(m_renderer.DrawAreaOGL(tile, TDrawAraType::Area, false, false, true, &triangles)); });
    // Six points make 6 - 2 = 4 triangles, so those without an area, from the point in the middle
    // of a side and the repeated first corner, stay in the list.
    EXPECT_EQ(triangles.size(), 12u);
    for (const vec2i& inside : {vec2i(-48, -38), vec2i(48, -38), vec2i(48, 38), vec2i(-48, 38), vec2i(0, 0)}) {
        EXPECT_TRUE(IsRed(inside.x, inside.y)) << inside.x << ' ' << inside.y;
    }
    EXPECT_FALSE(IsRed(53, 0));
    EXPECT_FALSE(IsRed(0, 43));

    // From its second corner a fan would fill the notch.
    const vec2i notched[] = {{-50, -40}, {50, -40}, {0, 0}, {50, 40}, {-50, 40}};
    const vec2i notchedAtFirst[] = {{50, -40}, {0, 0}, {50, 40}, {-50, 40}, {-50, -40}};
    triangles.clear();
    Draw([&] { EXPECT_TRUE(m_renderer.DrawAreaOGL(notched, TDrawAraType::Area, false, false, true, &triangles)); });
    EXPECT_FALSE(IsRed(30, 0));
    EXPECT_TRUE(IsRed(-30, 0));
    triangles.clear();
    Draw([&] {
        // An outline that cannot be a fan from its first point is refused as a whole: false comes
        // back and even the solid part stays empty.
        EXPECT_FALSE(m_renderer.DrawAreaOGL(notchedAtFirst, TDrawAraType::Area, false, false, true, &triangles));
    });
    EXPECT_FALSE(IsRed(-30, 0));
}

// An island's hole is left open by the map's own triangles.
TEST_F(RendererAreas, DrawsTheTrianglesOfTheMap) {
    const vec2i ring[] = {{-60, -60}, {60, -60}, {60, 60}, {-60, 60}, {-20, -20}, {20, -20}, {20, 20}, {-20, 20}};
    // Points 0 to 3 are the outer corners and 4 to 7 those of the hole; each side of the frame
    // takes two triangles, the lower one 0, 1, 4 and 1, 5, 4.
    const uint16_t triangles[] = {0, 1, 4, 1, 5, 4, 1, 2, 5, 2, 6, 5, 2, 3, 6, 3, 7, 6, 3, 0, 7, 0, 4, 7};
    Draw([&] { EXPECT_TRUE(m_renderer.DrawAreaOGL(ring, triangles, false)); });
    EXPECT_FALSE(IsRed(0, 0));
    EXPECT_FALSE(IsRed(-17, 17));
    for (const vec2i& inside : {vec2i(-40, 0), vec2i(40, 0), vec2i(0, 40), vec2i(0, -40)}) {
        EXPECT_TRUE(IsRed(inside.x, inside.y)) << inside.x << ' ' << inside.y;
    }
    const uint16_t beyond[] = {0, 1, 8};
    Draw([&] { EXPECT_FALSE(m_renderer.DrawAreaOGL(ring, beyond, false)); });
}

TEST_F(RendererAreas, DrawsPointsAsEachPrimitive) {
    // The order is lower left, lower right, upper left, upper right. A strip fills the square this
    // way; a fan covers the triangles 0, 1, 2 and 0, 2, 3 and leaves out the right; a line strip
    // crosses the centre on its way from point 1 to point 2.
    const vec2i square[] = {{-40, -40}, {40, -40}, {-40, 40}, {40, 40}};
    const struct {
        TDrawAraType type;
        bool bottom, right, centre;
    } cases[] = {
        {TDrawAraType::LineStrip, true, false, true}, {TDrawAraType::Lines, true, false, false},
        {TDrawAraType::Strip, true, true, true},      {TDrawAraType::Points, false, false, false},
        {TDrawAraType::Fan, true, false, true},
    };
    m_renderer.SetPenWidth(5);
    for (const auto& test : cases) {
        Draw([&] { EXPECT_TRUE(m_renderer.DrawAreaOGL(square, test.type, false, false)); });
        const int32_t type = static_cast<int32_t>(test.type);
        EXPECT_TRUE(IsRed(-39, -39)) << type;
        EXPECT_EQ(IsRed(10, -39), test.bottom) << type;
        EXPECT_EQ(IsRed(39, 10), test.right) << type;
        EXPECT_EQ(IsRed(-1, -1), test.centre) << type;
    }
    m_log.Clear();
    Draw([&] {
        // Too few points are no failure: both calls return true and draw nothing, and the area
        // leaves a line in the log.
        EXPECT_TRUE(m_renderer.DrawAreaOGL(std::span(square).first(2), TDrawAraType::Area, false, false));
        EXPECT_TRUE(m_renderer.DrawAreaOGL(std::span(square).first(1), TDrawAraType::LineStrip, false, false));
    });
    EXPECT_FALSE(IsRed(-39, -39));
    EXPECT_EQ(m_log.Count("CRenderer::DrawAreaOGL() - [A] Number of points: 2"), 1u);
}

TEST_F(RendererAreas, WidensLinesByThePen) {
    const vec2i line[] = {{-80, 0}, {-80, 0}, {40, 0}, {40, 80}};
    m_renderer.SetPenWidth(10);
    Draw([&] { EXPECT_TRUE(m_renderer.DrawThickPolyline(line, false, false)); });
    for (const vec2i& inside : {vec2i(-78, 8), vec2i(-78, -8), vec2i(0, 8), vec2i(32, 60), vec2i(48, 60), vec2i(40, 0)})
        EXPECT_TRUE(IsRed(inside.x, inside.y)) << inside.x << ' ' << inside.y;
    for (const vec2i& outside : {vec2i(0, 13), vec2i(0, -13), vec2i(27, 60), vec2i(53, 60), vec2i(-84, 0)})
        EXPECT_FALSE(IsRed(outside.x, outside.y)) << outside.x << ' ' << outside.y;
}

// A lake with an island, half transparent and wider than the screen, lies over a line that bends on the island.
TEST_F(RendererAreas, LookAlikeFlatAndTiltedAndAfterALostContext) {
    const vec2i lake[] = {{-900, -45}, {900, -45}, {900, 45}, {-900, 45}, {-25, -25}, {25, -25}, {25, 25}, {-25, 25}};
    const uint16_t triangles[] = {0, 1, 4, 1, 5, 4, 1, 2, 5, 2, 6, 5, 2, 3, 6, 3, 7, 6, 3, 0, 7, 0, 4, 7};
    const vec2i line[] = {{0, -70}, {0, 0}, {60, 0}};
    const auto draw = [&] {
        m_renderer.SetColor(kRed);
        m_renderer.SetPenWidth(8);
        m_renderer.DrawThickPolyline(line, false, false);
        m_renderer.SetColor(z48MakeRgba(0, 255, 0, 128));
        m_renderer.SetBlending(true);
        m_renderer.DrawAreaOGL(lake, triangles, false);
        m_renderer.SetBlending(false);
    };
    // An alpha of 128 leaves 127 / 255 of what lies below: red 255 becomes 127 and the green adds
    // 128.
    constexpr TRgba kWater = z48MakeRgba(0, 128, 32), kLineBelowWater = z48MakeRgba(127, 128, 0);
    const std::pair<vec2i, TRgba> samples[] = {{{0, -60}, kRed},
                                               {{0, -35}, kLineBelowWater},
                                               {{12, 0}, kRed},
                                               {{45, 0}, kLineBelowWater},
                                               {{75, 0}, kWater},
                                               {{-16, 16}, m_scene.background},
                                               {{0, 60}, m_scene.background}};
    for (const double pitch : {90, 45}) {
        // It looks at (0, 0) from a distance of 120.
        const double sine = std::sin(pitch * std::numbers::pi / 180), cosine = std::cos(pitch * std::numbers::pi / 180);
        // The camera moves south as it sinks, to keep the distance: at 45 degrees it stands at (0,
        // -85) and a height of about 85.
        Look({0, z48Round<int32_t>(-120 * cosine)}, static_cast<float>(120 * sine), pitch);
        Draw(draw);
        const std::vector<uint32_t> pixels = m_surface.Read();
        const auto expect = [&](const vec2i& pixel, TRgba color) {
            for (const int32_t shift : {0, 8, 16}) {
                EXPECT_NEAR(pixels[240 * pixel.y + pixel.x] >> shift & 0xFF, color >> shift & 0xFF, 1)
                    << pitch << ": " << pixel.x << ' ' << pixel.y;
            }
        };
        for (const auto& [place, color] : samples) {
            // Places farther north are farther from the tilted camera and shrink: at 45 degrees y
            // = 60 gives a scale of 120 / 162.4 = 0.74, so it shows about 31 pixels above the
            // centre instead of 60.
            const double scale = 120 / (120 + place.y * cosine);
            expect(vec2i(120, 120) + vec2i(vec2d(place.x, -place.y * sine) * scale), color);
        }
        expect({0, 120}, kWater);
        expect({239, 120}, kWater);

        m_surface.Lose();
        ASSERT_TRUE(m_surface.Initialize(nullptr));
        m_renderer.ResetContext();
        Draw(draw);
        EXPECT_EQ(m_surface.Read(), pixels);
    }
}

TEST(ThickLine, HasTwoPointsForEachAndSixAtSharpTurns) {
    // Equal neighbours count once. An ordinary point gives two and a sharp turn six: 2 + 6 + 2 =
    // 10 for a right angle, while the bend of about 42 degrees in the last case still gives 6 in
    // all.
    const struct {
        z48std::vector<vec2i> line;
        size_t count;
    } cases[] = {
        {{}, 0},
        {{{5, 5}}, 0},
        {{{5, 5}, {5, 5}, {5, 5}}, 0},
        {{{0, 0}, {10, 0}, {10, 0}, {20, 0}}, 6},
        {{{0, 0}, {10, 0}, {0, 0}}, 10},   // back again
        {{{0, 0}, {10, 0}, {10, 9}}, 10},  // a right angle
        {{{0, 0}, {10, 0}, {20, 9}}, 6},
    };
    z48std::vector<vec2i> outline;
    for (const auto& test : cases) {
        MakeThickOutline(test.line, false, {32, 1}, outline);
        EXPECT_EQ(outline.size(), test.count);
    }
    // As wide on the ground in each direction.
    const vec2i east[] = {{0, 0}, {320, 0}}, north[] = {{0, 0}, {0, 320}};
    // The factor 0.5 shortens only distances from north to south: the line to the east reaches 32
    // * 0.5 = 16 to each side, the line to the north 32.
    MakeThickOutline(east, true, {32, 0.5f}, outline);
    EXPECT_EQ(outline, (z48std::vector<vec2i>{{0, 16}, {0, -16}, {320, 16}, {320, -16}}));
    MakeThickOutline(north, true, {32, 0.5f}, outline);
    EXPECT_EQ(outline, (z48std::vector<vec2i>{{-32, 0}, {32, 0}, {-32, 320}, {32, 320}}));
    MakeThickOutline(north, true, {32, 0}, outline);
    EXPECT_TRUE(outline.empty());
}
