/*
 * Draws the sky over a red ground through a tilted camera and judges it by the pixels. Show does
 * the whole round: it places the camera, updates the sky from it, draws the sky and then its band
 * of haze, and keeps the picture in m_pixels for At. The tests change m_view, m_night or the
 * resource path before they call Show, and compare the picture with the horizon and band that the
 * sky reports.
 */
#include "Engine/Graphics/Sky.h"

#include <gtest/gtest.h>

#include "Platform/Core/System.h"
#include "tests/support/Engine/TestCamera.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"
#include "tests/support/card/ReadyCard.h"

namespace {

constexpr vec2i kScreen(320, 240);
constexpr TRgba kGround = z48MakeRgba(255, 0, 0);

int32_t GetRed(TRgba color) {
    return color & 0xFF;
}
int32_t GetBlue(TRgba color) {
    return color >> 16 & 0xFF;
}

// All that is not sky is red.
class Sky : public RendererTest {
protected:
    Sky() : RendererTest(kScreen.x, kScreen.y) {
        // The sky's picture comes from the resource path, so the path has to be set before the
        // first Show.
        UseCard(GetSampleCardPath());
        m_scene.background = kGround;
        m_camera.SetRenderer(&m_renderer);
    }

    static void UseCard(const std::string& folder) {
        const z48PWString path{z48PATextRef(folder)};
        EXPECT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(path, path));
    }
    void Show(double height, double pitch, double heading = 0) {
        LookAt(m_camera, kScreen, {720000, 4686000}, height, pitch, heading);
        m_scene.camera = m_camera.GetOrigin();
        // Update comes before both draws, as it is what hands the camera and the view to the sky;
        // drawing takes only the night flag and a last value of 255.
        m_sky.Update(m_camera, m_view);
        Draw([&] {
            m_sky.Draw(m_night, 255);
            m_sky.DrawBand(m_night, 255);
        });
        m_pixels = m_surface.Read();
    }
    // Alpha is forced to full, so that a pixel equals kGround by its colour alone, whatever alpha
    // the surface gives back.
    TRgba At(int32_t x, int32_t y) const { return m_pixels[y * kScreen.x + x] | 0xFF000000; }

    C3DCamera m_camera{true};
    CSky m_sky{m_renderer};
    CSky::TView m_view{.isTilted = true};
    bool m_night = false;
    std::vector<uint32_t> m_pixels;
};

TEST_F(Sky, FillsTheScreenDownToTheHorizonAndFadesBelowIt) {
    for (const double height : {3, 20, 300, 5000, 500000}) {
        for (const double heading : {0, 130, 300}) {
            SCOPED_TRACE(testing::Message() << height << ", " << heading);
            Show(height, 15, heading);
            const int32_t horizon = m_sky.GetSkyHeight();
            EXPECT_GT(horizon, 40);
            EXPECT_LT(horizon, kScreen.y / 2);
            for (const int32_t x : {0, kScreen.x / 2, kScreen.x - 1}) {
                // The ground has no blue at all, so a single gap between the sky and the horizon
                // fails here.
                for (int32_t y = 0; y < horizon; ++y) ASSERT_GT(GetBlue(At(x, y)), 180) << x << ", " << y;
                // Halfway down, the haze must have faded out completely.
                EXPECT_EQ(At(x, kScreen.y / 2), kGround);
            }
            // Labels may reach into the haze but not into its upper fifth: with a band of 50 rows
            // they begin 10 rows below the horizon.
            EXPECT_EQ(m_sky.GetLabelArea(), recti(0, horizon + m_sky.GetBandHeight() / 5, kScreen.x, kScreen.y));
        }
    }
}

TEST_F(Sky, HidesLittleWhenTheHorizonIsOutOfView) {
    for (const double height : {12, 100, 5000}) {
        // At a pitch of 60 the horizon lies above the screen, so only haze may show, and only in
        // the top sixth, 40 of 240 rows.
        Show(height, 60);
        EXPECT_EQ(m_sky.GetSkyHeight(), 0);
        EXPECT_EQ(At(kScreen.x / 2, kScreen.y / 6), kGround) << height;
        for (int32_t y = 0; y < kScreen.y / 6; ++y) {
            EXPECT_NEAR(GetRed(At(0, y)), GetRed(At(kScreen.x - 1, y)), 8) << "the haze is level, at " << height;
        }
    }
}

TEST_F(Sky, EndsAtTheHorizonWithoutHazeToo) {
    m_view.hasHaze = false;
    Show(300, 15);
    EXPECT_GT(GetBlue(At(10, m_sky.GetSkyHeight() - 1)), 180);
    // Without haze nothing fades: the last row above the horizon is sky, and five rows below it
    // the ground is plain red.
    EXPECT_EQ(At(10, m_sky.GetSkyHeight() + 5), kGround);
}

TEST_F(Sky, IsOnlyThereInATiltedViewThatWantsIt) {
    for (const bool isTilted : {false, true}) {
        m_view.isTilted = isTilted;
        // First the view is flat with the sky enabled, then tilted with the sky disabled; either
        // one is enough to leave the whole screen to the ground and the labels.
        m_sky.SetEnabled(!isTilted);
        Show(300, 15);
        EXPECT_EQ(std::ranges::count(m_pixels, kGround), kScreen.x * kScreen.y);
        EXPECT_EQ(m_sky.GetLabelArea(), recti({0, 0}, kScreen));
    }
}

TEST_F(Sky, TurnsWithTheCamera) {
    Show(300, 15, 0);
    const std::vector<uint32_t> north = m_pixels;
    Show(300, 15, 90);
    int32_t changed = 0;
    // Red differing by more than 20 counts as changed, so slight differences in shading don't.
    for (size_t i = 0; i < north.size(); ++i) changed += std::abs(GetRed(north[i]) - GetRed(m_pixels[i])) > 20;
    EXPECT_GT(changed, 1000);
}

TEST_F(Sky, TheHazeHasTheColourOfDayOrNight) {
    const auto getHaze = [&] {
        Show(5000, 30);
        // Green in the middle of the band, where the haze covers about half. The ground has no
        // green, so a haze of full green gives about 255 / 2 = 128.
        return At(kScreen.x / 2, m_sky.GetSkyHeight() + m_sky.GetBandHeight() / 2) >> 8 & 0xFF;
    };
    // One frame is drawn before the colour is set, so the new colour has to reach a sky that
    // already has its textures.
    getHaze();
    m_sky.SetDayBandColour(z48MakeRgba(0, 255, 0, 0));
    EXPECT_NEAR(getHaze(), 128, 50);
    m_night = true;
    // The day's green must not show at night, until the night gets a green of its own.
    EXPECT_LT(getHaze(), 20u);
    EXPECT_LT(GetBlue(At(10, 2)), 80);
    m_sky.SetNightBandColour(z48MakeRgba(0, 255, 0, 0));
    EXPECT_NEAR(getHaze(), 128, 50);
}

TEST_F(Sky, KeepsItsTexturesUntilTheContextIsLost) {
    Show(300, 15);
    const std::vector<uint32_t> first = m_pixels;
    {
        // While the heap refuses, the same view must still come out the same, which it can't if
        // the textures have to be made again.
        const HeapRefusal refusal;
        Show(300, 15);
    }
    EXPECT_TRUE(m_pixels == first);
    m_surface.Lose();
    // The old textures went with the context. The renderer has to forget them and start again
    // before the sky can be drawn.
    m_renderer.ResetContext();
    ASSERT_TRUE(m_renderer.InitRenderingAPI());
    Show(300, 15);
    EXPECT_TRUE(m_pixels == first);
}

TEST_F(Sky, IsPlainWhileItsPictureIsOutOfReach) {
    const TestClock clock;
    // No picture is found from this folder, so the sky is one plain light blue. The failure isn't
    // remembered: the next Show after the path is right has the picture.
    UseCard(GetSampleCardPath("Data"));
    Show(300, 15);
    EXPECT_EQ(At(10, 2), 0xFFFFA968);
    UseCard(GetSampleCardPath());
    Show(300, 15);
    EXPECT_NE(At(10, 2), 0xFFFFA968);
}

}  // namespace
