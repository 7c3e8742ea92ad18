/*
 * Draws each shape and each way of showing a texture into a box and compares a few telling pixels
 * with a table of what they should be. The picture test uses a texture of four colours, one for
 * each corner, so a flip, a turn or a wrong part shows up as colours in the wrong corners. The
 * shapes rely on the red that the fixture sets.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "tests/support/Engine/TestRenderer.h"

namespace {

constexpr TRgba kBlue = z48MakeRgba(0, 0, 255);
constexpr TRgba kWhite = z48MakeRgba(255, 255, 255);

class RendererShapes : public RendererTest {
protected:
    RendererShapes() { m_renderer.SetColor(kRed); }

    // Red and green above blue and white.
    uint32_t MakeTexture() {
        const TRgba pixels[] = {kRed, kGreen, kBlue, kWhite};
        TTextureParam param;
        param.width = param.height = 2;
        // Without mixing between the four texels, each quarter of a large box has one plain
        // colour.
        param.minFilter = param.magFilter = ETextureFilter::Nearest;
        return m_renderer.CreateTexture(param, pixels, ETextureOwner{});
    }
    // The colours at the corners of a box: top left, top right, bottom left, bottom right.
    std::array<TRgba, 4> GetCorners(const recti& box) const {
        // Max values are exclusive, so maxX - 3 is as far inside as minX + 2: columns 22 and 57
        // for a box from 20 to 60.
        return {m_surface.GetPixel(box.minX + 2, box.minY + 2), m_surface.GetPixel(box.maxX - 3, box.minY + 2),
                m_surface.GetPixel(box.minX + 2, box.maxY - 3), m_surface.GetPixel(box.maxX - 3, box.maxY - 3)};
    }
};

}  // namespace

TEST_F(RendererShapes, CoverTheirPixels) {
    const recti box(20, 30, 60, 50);
    const struct {
        const char* name;
        std::function<void()> draw;
        bool corner, edge, centre;
    } cases[] = {
        {"FillRect", [&] { EXPECT_TRUE(m_renderer.FillRect(box)); }, true, true, true},
        {"DrawRect", [&] { m_renderer.DrawRect(box); }, true, true, false},
        {"FillEllipse", [&] { m_renderer.FillEllipse(box); }, false, true, true},
        {"DrawEllipse", [&] { m_renderer.DrawEllipse(box); }, false, true, false},
    };
    for (const auto& test : cases) {
        DrawOnScreen(test.draw);
        EXPECT_EQ(m_surface.GetPixel(20, 30) == kRed, test.corner) << test.name;
        // (59, 49) is the last pixel inside, as the box ends before 60 and 50.
        EXPECT_EQ(m_surface.GetPixel(59, 49) == kRed, test.corner) << test.name;
        EXPECT_EQ(m_surface.GetPixel(40, 30) == kRed, test.edge) << test.name;
        EXPECT_EQ(m_surface.GetPixel(40, 40) == kRed, test.centre) << test.name;
        EXPECT_EQ(m_surface.GetPixel(62, 40), m_scene.background) << test.name;
        EXPECT_EQ(m_surface.GetPixel(40, 52), m_scene.background) << test.name;
    }
    DrawOnScreen([&] {
        // The line runs from the draw offset to the given point, which is not shifted: it ends at
        // x = 50, so 55 stays empty.
        m_renderer.SetDrawOffset(10, 10);
        m_renderer.SetPenWidth(3);
        m_renderer.DrawLine(50, 10);
    });
    EXPECT_EQ(m_surface.GetPixel(30, 10), kRed);
    EXPECT_EQ(m_surface.GetPixel(55, 10), m_scene.background);
}

TEST_F(RendererShapes, ShowPicturesUpright) {
    const recti box(20, 30, 60, 70);
    uint32_t texture = MakeTexture();
    m_renderer.SetColor(kWhite);
    // Lower left first, then around by the right, as y grows downwards; without texture
    // coordinates the picture still has to stand upright.
    const vec2i corners[] = {{20, 70}, {60, 70}, {60, 30}, {20, 30}};
    const z48PVec2<float> exact[] = {{20, 70}, {60, 70}, {60, 30}, {20, 30}};
    const std::array<TRgba, 4> upright = {kRed, kGreen, kBlue, kWhite};
    const struct {
        const char* name;
        std::function<void()> draw;
        // In the order of GetCorners. A turn to the left brings the upper right colour, green, to
        // the upper left. DrawRotatedTexture with two numbers takes the sine first: 0, 1 is no
        // turn and 1, 0 a quarter.
        std::array<TRgba, 4> shown;
    } cases[] = {
        {"quad", [&] { m_renderer.DrawTexturedQuad(exact, texture, nullptr, false, false); }, upright},
        {"integer quad", [&] { m_renderer.DrawTexturedQuadI(corners, texture, nullptr, true); }, upright},
        {"rectangle", [&] { m_renderer.DrawTextureRect(box, texture, true); }, upright},
        {"upper half",
         [&] { m_renderer.DrawTextureScaled(box, texture, 1, 0.5, false); },
         {kRed, kGreen, kRed, kGreen}},
        {"right half",
         [&] {
             m_renderer.DrawTextureInRect(box, texture, {0.5f, 0, 1, 1});
         },
         {kGreen, kGreen, kWhite, kWhite}},
        {"not turned", [&] { m_renderer.DrawRotatedTexture(box, texture, 0, 1); }, upright},
        {"turned to the left",
         [&] { m_renderer.DrawRotatedTexture(box, texture, 1, 0); },
         {kGreen, kWhite, kRed, kBlue}},
        {"turned to the left by an angle",
         [&] { m_renderer.DrawRotatedTexture(box, texture, std::numbers::pi_v<float> / 2); },
         {kGreen, kWhite, kRed, kBlue}},
        {"no texture",
         [&] { m_renderer.DrawTextureRect(box, kNoDeviceObject, true); },
         {kWhite, kWhite, kWhite, kWhite}},
    };
    for (const auto& test : cases) {
        DrawOnScreen([&] {
            test.draw();
            // Asked within the frame, right after the call: each way of drawing must leave both
            // states off for what is drawn next.
            EXPECT_FALSE(m_renderer.IsStateEnabled(RS_TEXTURE)) << test.name;
            EXPECT_FALSE(m_renderer.IsStateEnabled(RS_BLEND)) << test.name;
        });
        EXPECT_EQ(GetCorners(box), test.shown) << test.name;
    }
    m_renderer.FreeTexture(texture);
}
