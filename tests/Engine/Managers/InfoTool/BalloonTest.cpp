#include "Icon/Icon_Impl.h"
#include "tests/support/Engine/TestRenderer.h"

class Balloons : public RendererTest {};

TEST_F(Balloons, APointBalloonStandsAboveItsPoint) {
    const z48Api::IconImpl camera(1), sign(2);
    DrawOnScreen([&] { m_renderer.DrawPointBalloon({160, 150}, &camera, &sign, 0); });
    EXPECT_EQ(m_scene.icons, (std::vector<recti>{{123, 84, 155, 116}, {159, 84, 191, 116}}));
    const auto background = m_surface.GetPixel(1, 1);
    EXPECT_NE(m_surface.GetPixel(120, 100), background);
    EXPECT_NE(m_surface.GetPixel(162, 132), background) << "the tail";
    EXPECT_EQ(m_surface.GetPixel(150, 132), background);
}

TEST_F(Balloons, TheLastRectangleIsGivenUpFirstAndLinesWithoutRoomAreDropped) {
    const recti avoid[] = {{0, 0, 200, 240}, {200, 0, 320, 240}};
    recti box;
    DrawOnScreen([&] {
        box = m_renderer.DrawInfoToolBalloon({50, 50}, nullptr, avoid, TTextLines(600, u"line"), true);
    });
    EXPECT_TRUE(recti(200, 5, 315, 230).Contains(box));
}
