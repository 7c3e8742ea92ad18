/*
 * Puts the compass and the cursor over plain sea and finds them by comparing pixels with one sea
 * pixel that is read while both are off. Each test then switches on what it checks. The helper
 * that reads the surface first lets the map settle, then returns the box of what differs from the
 * sea, so an invalid box means that nothing was drawn.
 */
#include <gtest/gtest.h>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Overlays/CompassRenderer.h"
#include "Engine/Graphics/Overlays/CursorOverlay.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;

namespace {

// Over the open sea, where nothing else is drawn.
class Overlays : public testing::Test {
protected:
    Overlays() {
        m_preferences.EnableMapRenderingFeature(IMapPreferences::EMRF_Compass, false);
        m_preferences.SetCursorVisible(false);
        m_map.Show(30, -40, TestMap::kTownLevel);
        m_sea = m_map.surface.GetPixel(0, 0);
    }

    // Around all that is not sea, or only around what is red.
    recti FindDrawn(bool onlyRed = false) {
        m_map.Settle();
        const std::vector<uint32_t> pixels = m_map.surface.Read();
        const int32_t width = m_map.surface.Viewport().width;
        recti box;
        for (int32_t i = 0; i < std::ssize(pixels); ++i) {
            const uint32_t pixel = pixels[static_cast<size_t>(i)];
            // Red is the lowest byte and green the next; blue is not looked at.
            const bool isRed = (pixel & 0xFF) > 180 && (pixel >> 8 & 0xFF) < 90;
            if (onlyRed ? isRed : pixel != m_sea) box.ExtendByPoint(vec2i(i % width, i / width));
        }
        return box;
    }

    TestMap m_map;
    IMapPreferences& m_preferences = m_map.GetPreferences();
    IMapPreferences2& m_look = *m_map->GetExtension<IMapPreferences2>();
    uint32_t m_sea = 0;
};

TEST_F(Overlays, TheNeedlePointsNorthInItsBox) {
    const vec2i middle(140, 90);
    m_preferences.SetMapRenderingFeatureRect(IMapPreferences::EMRF_Compass, {100, 50, 80, 80});
    EXPECT_FALSE(FindDrawn().IsValid());
    m_preferences.EnableMapRenderingFeature(IMapPreferences::EMRF_Compass, true);
    EXPECT_TRUE(recti(100, 50, 180, 130).Contains(FindDrawn().GetCenter()));

    // The rose of the sample card has red of its own; a flag without any takes its place.
    constexpr int32_t kSomalia = 899, kNeedle = 127;
    m_look.SetCompassIcons(IconImpl(kSomalia), IconImpl(kNeedle));
    for (const int32_t heading : {0, 90, 200}) {
        m_map->Rotate(m_map.GetCentre(), heading, 0);
        // The needle's red lies to one side of the middle (140, 90), which is 100 + 80 / 2 and 50
        // + 80 / 2, so the vector from there to the centre of the red gives its direction.
        const vec2d tip(FindDrawn(true).GetCenter() - middle);
        auto north = m_map.GetPlace(m_map.GetCentre());
        north.SetLatitude(north.GetLatitude() + 0.005);
        const vec2d way(m_map.GetPixel(north) - m_map.GetCentre());
        // The cosine between needle and north, the dot product over both lengths; 0.9 allows about
        // 26 degrees.
        EXPECT_GT((tip.x * way.x + tip.y * way.y) / std::hypot(tip.x, tip.y) / std::hypot(way.x, way.y), 0.9)
            << heading;
    }

    const std::vector<uint32_t> before = m_map.surface.Read();
    z48GetSceneMgr()->ResetContext(m_map.surface);
    m_map->RenderFrame();
    EXPECT_EQ(m_map.CountChangedPixels(before), 0);
    // Sides become powers of two, but not always the larger one: 100 goes up to 128, 40 down to
    // 32.
    EXPECT_EQ(CCompassRenderer::GetTextureSize({0, 0, 100, 40}), vec2i(128, 32));
}

TEST_F(Overlays, TheCursorIsACrossUntilItGetsAnIcon) {
    const vec2i at(200, 100);
    m_preferences.SetCursorIconEnabled(true);
    m_preferences.SetCursorVisible(true);
    m_map->SetCursorPosition(at, false);
    CCursorOverlay& cursor = z48GetSceneMgr()->GetScreenOverlay();
    EXPECT_EQ(cursor.GetBounds(at).maxX - at.x, std::lround(20 * z48GetRenderer()->GetScale()));
    // Arms of 20 at a scale of 1.5 reach 30 pixels: 200 - 30 = 170 and 100 + 30 = 130.
    cursor.Layout(1.5f, 1.5f);
    EXPECT_EQ(cursor.GetBounds(at), recti(170, 70, 230, 130));
    EXPECT_EQ(FindDrawn(), cursor.GetBounds(at));
    // The cross is open in its middle: at this scale the left arm ends 8 pixels from the position.
    EXPECT_NE(m_map.surface.GetPixel(at.x - 8, at.y), m_sea);
    EXPECT_EQ(m_map.surface.GetPixel(at.x - 7, at.y), m_sea);

    // A round icon, in a picture that does not fill its texture.
    m_look.SetCursorIcon(IconImpl(126), {48, 48});
    const recti icon = FindDrawn();
    EXPECT_NEAR(icon.GetWidth(), 97, 4);
    EXPECT_NEAR(icon.GetCenter().x, at.x, 1);
    EXPECT_NEAR(icon.GetCenter().y, at.y, 1);

    // The cursor is still visible here, yet the cross does not return once the icon is off.
    m_preferences.SetCursorIconEnabled(false);
    EXPECT_FALSE(FindDrawn().IsValid());
}

}  // namespace
