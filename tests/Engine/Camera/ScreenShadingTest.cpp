/*
 * Checks the shade, from 0 to 64, that is added to dark colours and taken from bright ones
 * according to where on the screen they lie. MakeShading sets the size and the gradient before it
 * prepares the shading, and the tests then ask for the colours of pixels or of vertices seen
 * through a camera. The fade line is tested apart, as it depends on the size of the screen alone
 * until it is set.
 */
#include "Engine/Camera/ScreenShading.h"

#include <gtest/gtest.h>

#include "tests/support/Engine/TestCamera.h"

namespace {

using TLine = CScreenShading::TLine;

CScreenShading MakeShading(const TLine& gradient) {
    CScreenShading shading;
    shading.SetScreenSize({100, 60});
    shading.SetScreenGradient(CScreenShading::EFeature::Roads, gradient);
    shading.PrepareRoadShading();
    return shading;
}

TEST(ScreenShading, RunsAcrossTheWholeScreenAlongTheGradient) {
    // The length of the gradient does not matter. For 30, 40 the corners lie 0, 60, 48 and 108
    // pixels along it, and 60 * 64 / 108 gives 35.
    const struct {
        TLine gradient;
        std::array<int32_t, 4> shades;  // top left, top right, bottom left, bottom right
    } cases[] = {
        {{{0, 0}, {0, 5}}, {0, 0, 64, 64}},    {{{0, 5}, {0, 0}}, {0, 0, 64, 64}},
        {{{7, 7}, {7, 7}}, {0, 0, 64, 64}},    {{{5, 0}, {0, 0}}, {0, 64, 0, 64}},
        {{{0, 0}, {30, 40}}, {0, 35, 28, 64}}, {{{30, 0}, {0, 40}}, {35, 0, 64, 28}},
        {{{30, 40}, {0, 0}}, {64, 28, 35, 0}}, {{{0, 40}, {30, 0}}, {28, 64, 0, 35}},
    };
    for (const auto& [gradient, shades] : cases) {
        const CScreenShading shading = MakeShading(gradient);
        for (int32_t corner = 0; corner < 4; ++corner) {
            EXPECT_NEAR(shading.GetShadedColor(0, {corner % 2 * 100, corner / 2 * 60}) & 0xFF, shades[corner], 1)
                << gradient.to.x << ", " << gradient.to.y << " at " << corner;
        }
    }
}

TEST(ScreenShading, DarkensBrightColoursAndLightensOthers) {
    const CScreenShading shading = MakeShading({{0, 0}, {0, 5}});
    // One channel of 192 is enough to darken. Channels stop at 0, and alpha stays.
    EXPECT_EQ(shading.GetShadedColor(z48MakeRgba(191, 0, 10, 7), {50, 500}), z48MakeRgba(255, 64, 74, 7));
    EXPECT_EQ(shading.GetShadedColor(z48MakeRgba(100, 192, 10, 7), {50, 500}), z48MakeRgba(36, 128, 0, 7));
    EXPECT_EQ(shading.GetShadedColor(z48MakeRgba(100, 192, 10, 7), {50, 30}), z48MakeRgba(68, 160, 0, 7));
    for (const int32_t above : {-10, -500}) EXPECT_EQ(shading.GetShadedColor(0xFF102030, {50, above}), 0xFF102030);
}

TEST(ScreenShading, VerticesAreShadedWhereTheCameraSeesThem) {
    const CScreenShading shading = MakeShading({{0, 0}, {0, 5}});
    C3DCamera camera(true);
    LookAt(camera, {100, 60}, {720000, 4686000}, 1000);
    const float unit = kFineUnits * camera.GetOrigin().scale, edge = 30 * camera.GetOrigin().unitsPerPixel;
    // Half way to the lower edge: on the ground, and so high that it is seen at the edge.
    const float vertices[] = {0, 0, -edge / 2 * unit, 0, 500 * unit, -edge / 2 * unit};
    for (const bool onGround : {true, false}) {
        TRgba colors[2];
        shading.ShadeVertices(camera, 0, onGround, vertices, 2, colors);
        // Three quarters down the screen: 64 * 45 / 60 = 48. At half the camera's height a point
        // is seen twice as far out, which is at the edge.
        EXPECT_NEAR(colors[0] & 0xFF, 48, 1);
        EXPECT_NEAR(colors[1] & 0xFF, onGround ? 48 : 64, 1);
    }
}

TEST(ScreenShading, TheFadeLineFollowsTheScreenUntilItIsSet) {
    CScreenShading shading;
    shading.SetScreenSize({100, 300});
    EXPECT_EQ(shading.GetFadeLine(), (TLine{{0, 300}, {0, 200}}));
    shading.SetScreenSize({100, 600});
    shading.SetFadeLine({{4, 4}, {4, 4}});
    shading.SetScreenSize({100, 900});
    // The line without length is not taken, yet it ends the following, so the one for a height of
    // 600 stays.
    EXPECT_EQ(shading.GetFadeLine(), (TLine{{0, 600}, {0, 400}}));
}

}  // namespace
