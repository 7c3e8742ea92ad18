// The screen, the zoom levels, and what is in view.
#include <random>

#include "Platform/Core/Platform.h"
#include "tests/Engine/Camera/MapControllerFixture.h"
#include "tests/support/HeapRefusal.h"

namespace {

using MapControllerView = MapControllerTest;

// Levels past the nearest one are held at 121, so 500 gives the same altitude. Looking a level up
// by altitude stops sooner at the far end: 2e8 gives 17, although level 0 lies at 192000000.
// Altitudes under the last level, even negative ones, give 121.
TEST_F(MapControllerView, ZoomLevelsAndAltitudes) {
    for (const auto& [level, altitude] : {std::pair{0, 192000000.0f},
                                          {17, 58666668.0f},
                                          {80, 93750.0f},
                                          {83, 58593.75f},
                                          {90, 15625.0f},
                                          {107, 305.17578125f},
                                          {121, 11.444091796875f},
                                          {500, 11.444091796875f}}) {
        EXPECT_FLOAT_EQ(m_view.GetZoomLevelValue(level), altitude) << level;
    }
    for (const auto& [altitude, level] :
         {std::pair{2e8f, 17}, {11.0f, 121}, {-5.0f, 121}, {93750.0f, 80}, {87890.625f, 81}, {87891.0f, 80}}) {
        EXPECT_EQ(m_view.GetZoomLevelForAltitude(altitude), level) << altitude;
    }
    for (int32_t level = ZoomLevels::kFarthest; level <= ZoomLevels::kNearest; ++level) {
        m_view.SetZoomLevel(level, false);
        EXPECT_EQ(m_view.GetZoomLevel(), level);
        // Whichever way the altitude of a level is rounded, a held key finds its end there.
        m_scene.zoomRange = {level - ZoomLevels::kFarthest, level - ZoomLevels::kFarthest};
        // The range counts from kFarthest and both its ends are the current level, so the view is
        // at its lowest and its highest at once.
        EXPECT_TRUE(m_view.IsAtMinAltitude() && m_view.IsAtMaxAltitude()) << level;
        m_scene.zoomRange = {};
    }
}

TEST_F(MapControllerView, FieldOfViewFollowsTheRealSizeOfTheScreen) {
    // Held by reference, so the checks below read the angles as the latest call left them.
    const TFrustumParams& frustum = m_view.GetCamera().GetFrustum().GetParams();
    m_view.SetScreenSize(2880, 1440);  // six inches high
    EXPECT_NEAR(m_view.GetFieldOfView(), 60, 0.001);
    // The screen is twice as wide as high, so the left side opens to atan(2 * tan 30) = 49.107
    // degrees.
    EXPECT_NEAR(frustum.left, 49.107, 0.001);
    EXPECT_TRUE(m_view.GetCursorPoint() == vec2i(1440, 1080));
    m_scene.dpi = 0;
    m_view.SetScreenSize(2880, 1440);
    EXPECT_NEAR(m_view.GetFieldOfView(), 90, 0.001);

    m_view.SetHorizontalViewAngle(90);
    // 45 degrees to each side at 2880 by 1440 leave 2 * atan(tan 45 / 2) = 53.13 from top to
    // bottom.
    EXPECT_NEAR(m_view.GetForcedFovAngle(), 53.13, 0.001);
    EXPECT_NEAR(frustum.right, 45, 0.001);
    m_view.SetScreenSize(100, 100, TViewAngles{10, 20, 30, 40});
    EXPECT_EQ(std::tie(frustum.top, frustum.bottom, frustum.left, frustum.right), std::tuple(10, 20, 30, 40));

    m_view.SetScreenSize(0, 480);
    EXPECT_TRUE(m_view.GetCamera().GetViewport() == vec2i(1, 1));
    m_view.SetCursorPoint({7, 8});
    m_view.SetScreenSize(480, 800);
    EXPECT_TRUE(m_view.GetCursorPoint() == vec2i(7, 8));
}

TEST_F(MapControllerView, TheGlobeBeginsAtItsAltitude) {
    m_view.SetAltitude(5999999, false);
    Frame();
    EXPECT_FALSE(m_scene.globeWanted);
    m_view.SetAltitude(6000000, false);
    Frame();
    EXPECT_TRUE(m_scene.globeWanted);

    const uint32_t variant = z48Platform::GetAppVariant();
    // The variant outlives the test, so the old one is put back. The altitude is asked of a
    // controller made after the change.
    z48Platform::SetAppVariant(48);
    EXPECT_EQ(CMapController(m_scene).GetGlobeAltitude(), 9000000);
    z48Platform::SetAppVariant(variant);
}

TEST_F(MapControllerView, KnowsHowHighItIs) {
    using T = CMapController;
    // The three answers are for one unit below the altitude, at it and one above. They fix which
    // side owns the boundary: 800500 is not yet above the far overview, while 2000000 already
    // counts as above 3-D detail.
    const struct {
        bool (T::*isSo)() const;
        float altitude;
        bool below, at, above;
    } cases[] = {
        {&T::IsBelowNearOverviewAltitude, 70000, true, true, false},
        {&T::IsAtOverviewAltitude, 187500, false, true, true},
        {&T::IsAboveFarOverviewAltitude, 800500, false, false, true},
        {&T::IsAbove3DDetailAltitude, 2000000, false, true, true},
        {&T::IsBelowUpperMapAltitude, 6000000, true, true, false},
    };
    for (const auto& [isSo, altitude, below, at, above] : cases) {
        for (const auto& [difference, expected] : {std::pair{-1, below}, {0, at}, {1, above}}) {
            // A float holds whole numbers exactly up to 16777216, so a step of 1 still counts at
            // 6000000.
            m_view.SetAltitude(altitude + static_cast<float>(difference), false);
            EXPECT_EQ((m_view.*isSo)(), expected) << altitude << ' ' << difference;
        }
    }
}

TEST_F(MapControllerView, AMapIsShownFromWhereItFillsTheScreen) {
    EXPECT_FALSE(m_view.IsZoomedPastMapFit());
    EXPECT_FALSE(m_view.ZoomToMap(EMoveMode::Jump));
    const TCameraPose before = m_view.GetCameraPose();
    OpenMap();
    // Opening a map leaves the camera where it was. ZoomToMap does the moving, and it fails above,
    // where no map is open.
    EXPECT_TRUE(m_view.GetCameraPose() == before);
    EXPECT_FLOAT_EQ(m_view.GetMetresPerMapUnit(), 1.11f);
    const int32_t height = m_view.GetGroundPoint({240, 0}).y - m_view.GetGroundPoint({240, 800}).y;
    EXPECT_NEAR(m_view.GetScreenUnitsPerMetre(), height * 1.11 / kFineUnits, 0.1);

    EXPECT_TRUE(m_view.ZoomToMap(EMoveMode::Jump));
    EXPECT_TRUE(Shows({700000, 4686000}, {0, 400}));
    EXPECT_TRUE(m_view.IsZoomedPastMapFit());
    m_view.SetZoomLevel(m_view.GetZoomLevel() - 1, false);
    EXPECT_FALSE(m_view.IsZoomedPastMapFit());
}

TEST_F(MapControllerView, StateTextBringsTheViewBack) {
    std::array<char, 64> text;
    m_view.SetViewpoint({234345, 1000000, 4885460}, 90, 0);
    m_view.GetCameraState(text);
    // Position in fine units, 32 to a map unit, as x, altitude and y, then pitch and heading in
    // radians: 234345 * 32 = 7499040, and 90 degrees are 1.570796.
    EXPECT_STREQ(text.data(), "7499040 32000000 156334720 1.570796 0.000000");

    std::vector<TView> views = GetViews();
    // At a pitch of 30 the camera stands 500000 / tan 30 = 866025 units behind the place. Facing
    // south, that is at 9766025, past the 9000000 of the pole.
    views.push_back({500000, 30, 180, {0, 8900000}});  // the camera stands beyond the pole
    for (const TView& view : views) {
        Look(view);
        m_view.GetCameraState(text);
        // Look elsewhere first, and tilted just when the saved view was not, so place and pitch
        // must both come from the text.
        Look({5000, view.pitch == 90 ? 40.0f : 90.0f, 10, {}});
        m_view.SetCameraState({text.data(), text.size()});
        EXPECT_TRUE(Shows(view.place, kMiddle)) << view;
        EXPECT_EQ(m_view.IsTopDown(), view.pitch == 90) << view;
    }

    Look({});
    // Two numbers are too few and move nothing. Four set the position, 32 / 32 = 1, 6400 / 32 =
    // 200 and 64 / 32 = 2, while the angles come out as the default ones in spite of the 0.5.
    m_view.SetCameraState("32 6400");
    EXPECT_TRUE(Shows(kTown, kMiddle));
    m_view.SetCameraState("32 6400 64 0.5");
    EXPECT_TRUE(m_view.GetCameraPose() == (TCameraPose{{1, 200, 2}, {}}));
}

TEST_F(MapControllerView, WhatIsOnTheScreenIsVisibleAndWhatIsFarFromItIsNot) {
    EXPECT_FALSE(CMapController(m_scene).IsRectVisible({-1000, -1000, 1000, 1000}));
    // Near its edge, a map unit may lie on both sides.
    constexpr int32_t kNear = 50;
    const recti screen({}, kScreen), inner({kNear, kNear}, kScreen - vec2i(kNear, kNear));
    std::mt19937 random(1);
    for (const TView& view : GetViews()) {
        Look(view);
        const auto getPlace = [&](const vec2i& pixel) { return m_view.GetGroundPoint(pixel) / kFineUnits; };
        for (int32_t i = 0; i < 300; ++i) {
            // Columns from -360 to 839 and rows from 0 to 1099, so many pixels lie off the screen.
            // The fixed seed draws the same ones in each run.
            const vec2i pixel{static_cast<int32_t>(random() % 1200) - 360, static_cast<int32_t>(random() % 1100)};
            const bool inside = inner.Contains(pixel);
            // Pixels less than kNear from the edge, on either side of it, are left out.
            if (!inside && screen.GetDistance(pixel) < kNear) continue;
            const vec2i place = getPlace(pixel);
            EXPECT_EQ(m_view.IsPointVisible(place), inside) << view;
            EXPECT_EQ(m_view.IsRectVisible({place, 1, 1}), inside) << view;
            EXPECT_EQ(m_view.IsRectInside({place, 1, 1}), inside) << view;
        }
        // Without a corner or an end in view.
        const recti around(m_view.GetCentre(), 5000000, 5000000);
        EXPECT_TRUE(m_view.IsRectVisible(around) && m_view.IsRectTouchingArea(around)) << view;
        EXPECT_FALSE(m_view.IsRectInside(around)) << view;
        EXPECT_TRUE(m_view.IsSegmentVisible(getPlace({-300, 500}), getPlace({800, 600}))) << view;
        EXPECT_FALSE(m_view.IsSegmentVisible(getPlace({-300, 500}), getPlace({-200, 700}))) << view;
    }
}

TEST_F(MapControllerView, KnowsWhereTheDriverLooksAndWhereTheMapBegins) {
    Look({1000, 90});
    EXPECT_NEAR(m_view.GetFocusDistance(), 1000, 1);
    const recti box = m_view.GetVisibleRect();
    const TGroundEdge near = m_view.GetVisibleArea().GetNearLine();
    // The near line runs from east to west, a whole width beyond the box at each end and a
    // hundredth of its height below it.
    EXPECT_EQ(near.from, vec2i(box.maxX + box.GetWidth(), box.minY - z48Round<int32_t>(box.GetHeight() * 0.01)));
    EXPECT_EQ(near.to, vec2i(box.minX - box.GetWidth(), near.from.y));

    // Near the ground he looks farther up the screen.
    for (const auto& [altitude, row] : {std::pair(1000.0f, 560), {200.0f, 520}}) {
        Look({altitude, 45});
        const vec2i focus = m_view.GetGroundPoint({240, row});
        // The distance is measured along the line of sight, not along the ray to the row: ahead *
        // cos 45 + altitude * sin 45, which is the sum times sqrt(0.5).
        const double away = (focus.y / 32.0 - m_view.GetCameraPose().position.z + altitude) * std::sqrt(0.5);
        EXPECT_NEAR(m_view.GetFocusDistance(), away, 2) << altitude;
    }
}

TEST_F(MapControllerView, WhatStandsBetweenTheCameraAndTheScreenTouchesTheArea) {
    Look({1000, 30});
    const vec3d eye = m_view.GetCameraPose().position;
    const recti house(vec2i(vec2d(eye.x, eye.z + 400)), 10, 10);
    EXPECT_FALSE(m_view.IsRectVisible(house));
    EXPECT_TRUE(m_view.IsRectTouchingArea(house));
    EXPECT_FALSE(m_view.IsRectTouchingArea(house + vec2i(700, 0)));
    const vec3i foot(house.minX * 32, 0, house.minY * 32);
    // The upper corner goes first and the lower one second. One unit high, the box stays below the
    // view; 800 units high, it reaches up into it.
    EXPECT_FALSE(m_view.IsBoxInFrustum(foot + vec3i(640, 32, 640), foot));
    EXPECT_TRUE(m_view.IsBoxInFrustum(foot + vec3i(640, 800 * 32, 640), foot));
    EXPECT_FALSE(m_view.IsSphereInFrustum(foot, 20 * 32));
    EXPECT_TRUE(m_view.IsSphereInFrustum(foot, 800 * 32));
}

TEST_F(MapControllerView, TilesBeyondTheDateLineAreVisible) {
    const recti east(17900000, 0, 18000000, 100000);
    // The view is 100 units east of the date line and reaches across it, where x jumps by
    // 36000000. At -17990000 below it is 10000 units away, too far at this altitude.
    Look({3000, 90, 0, {-17999900, 50000}});
    EXPECT_TRUE(m_view.IsRectVisible(east));
    EXPECT_TRUE(m_view.GetCamera().GetOrigin().wraps);
    Look({3000, 90, 0, {17999900, 50000}});
    EXPECT_TRUE(m_view.IsRectVisible({-18000000, 0, -17900000, 100000}));
    Look({3000, 90, 0, {-17990000, 50000}});
    EXPECT_FALSE(m_view.IsRectVisible(east));

    Look({58000000, 90, 0, {}});
    EXPECT_GT(m_view.GetVisibleRect().maxY, 9000000);
    EXPECT_EQ(m_view.GetClippedVisibleRect().maxY, 9000000);
}

TEST_F(MapControllerView, TheSkyComesIntoViewAndMayFillIt) {
    Look({1000, 45});
    EXPECT_FALSE(m_view.IsSkyVisible());
    EXPECT_GT(m_view.GetBottomScreenScale(), 2 * m_view.GetTopScreenScale());
    Look({1000, 20});
    EXPECT_TRUE(m_view.IsSkyVisible());
    EXPECT_EQ(m_scene.skyChanges, 1);
    const auto getTopRow = [&] { return Project(m_view.GetVisibleArea().GetTrapezium()[CVisibleArea::FarLeft]).y; };
    // The far edge of the area lies below the sky, and a horizon limit pulls it further down, to
    // row 300.
    EXPECT_GT(getTopRow(), 100);
    m_view.SetHorizonLimit(300);
    Frame();
    EXPECT_NEAR(getTopRow(), 300, 1);

    m_view.SetPitch(-60, false, false);
    Frame();
    EXPECT_FALSE(m_view.IsRectVisible({kTown, 100000, 100000}));
    // Looking up finds no ground, but that is no invalid area and is not logged as one. The flat,
    // narrow view below is logged once.
    EXPECT_EQ(m_log.Count("Invalid trapezium"), 0u);
    m_view.SetForcedFovAngle(5);
    m_view.SetPitch(1, false, false);
    Frame();
    EXPECT_FALSE(m_view.IsRectVisible({kTown, 100000, 100000}));
    EXPECT_EQ(m_log.Count("Invalid trapezium"), 1u);
}

TEST_F(MapControllerView, TileLevelByAltitudeAndPitch) {
    EXPECT_EQ(m_view.GetTileLevel(), 0u);
    OpenMap();
    // 8 turns to 7 between 11718 and 11719, and 4 to 3 at 100000. Tilting to 29 costs a level at
    // the same altitude.
    for (const auto& [view, level] : {std::pair<TView, uint32_t>{{11718, 90}, 8},
                                      {{11719, 90}, 7},
                                      {{11718, 29}, 7},
                                      {{99999, 90}, 4},
                                      {{100000, 90}, 3},
                                      {{2000000, 90}, 0}}) {
        Look(view);
        EXPECT_EQ(m_view.GetTileLevel(), level) << view;
    }
    // The usual 3-D view lies just on a threshold. Turning it must not change the tiles.
    for (float heading = 0; heading < 360; heading += 7) {
        Look({11718, 30, heading});
        EXPECT_EQ(m_view.GetTileLevel(), 8u) << heading;
    }
}

TEST_F(MapControllerView, BandsGetCoarserTowardTheHorizon) {
    OpenMap();
    const CTileDisplayController& bands = m_view.GetTileDisplay();
    for (const float heading : {0.0f, 100.0f, 225.0f}) {
        Look({2000, 30, heading});
        ASSERT_EQ(m_view.GetTileBandCount(), 3u);  // at 1000, 3000 and 7000 units
        const vec2d near = vec2d(m_view.GetGroundPoint({240, 800})) / kFineUnits;
        const auto getRect = [&](double ahead, int32_t half = 10) {
            // East is stretched by the longitude scale, so that a distance ahead has the same
            // length on the ground for each heading.
            const vec2d way(std::sin(ToRadians(heading)) / m_view.GetCamera().GetLongitudeScale(),
                            std::cos(ToRadians(heading)));
            return recti(vec2i(near + way * ahead), half, half);
        };
        for (const auto& [ahead, coarser] : {std::pair{900, 0u}, {1100, 1u}, {2900, 1u}, {3100, 2u}, {7100, 3u}}) {
            // A rect at 3100 has passed the starts of bands 1 and 2, at 1000 and 3000. There are
            // three bands, so even 7100 is not beyond a fourth.
            for (uint32_t band = 1; band <= 4; ++band) {
                EXPECT_EQ(bands.IsRectBeyondBand(band, getRect(ahead)), band <= coarser) << heading << " " << ahead;
            }
        }
        EXPECT_FALSE(bands.IsRectBeyondBand(1, getRect(1100, 300)));  // reaches into the nearer one
        EXPECT_FALSE(bands.IsRectBeyondNear(getRect(6000)));
        EXPECT_TRUE(bands.IsRectBeyondNear(getRect(9500)));
        EXPECT_TRUE(bands.IsRectBeyondFarCut(getRect(4000), 1));
        EXPECT_FALSE(bands.IsRectBeyondFarCut(getRect(4000), 0));

        // Without the selection mode a rect at 900 already counts as beyond band 1, so the mode is
        // set back before the next heading.
        m_view.SetTileSelectionMode(false);
        EXPECT_TRUE(bands.IsRectBeyondBand(1, getRect(900)));
        m_view.SetTileSelectionMode(true);
    }
    Look({2000, 60});
    EXPECT_EQ(m_view.GetTileBandCount(), 0u);
    EXPECT_FALSE(bands.IsRectBeyondNear({kTown + vec2i(0, 50000), 1, 1}));
}

TEST_F(MapControllerView, FramesTakeNoMemoryAndAStillOneChangesNothing) {
    OpenMap();
    // OpenMap stays before the guard, which lasts to the end of the test.
    const HeapRefusal refusal;
    Look({2000, 30, 50});
    m_view.CentreOnMapPoint(kTown + vec2i(9000, 0), kMiddle, EMoveMode::Fly);
    Play();
    const int32_t changes = m_scene.viewChanges;
    Frame();
    // The jump goes where the flight has ended, so no change is told. SetDirty below forces one
    // although nothing moved.
    m_view.CentreOnMapPoint(kTown + vec2i(9000, 0), kMiddle, EMoveMode::Jump);
    Frame();
    EXPECT_EQ(m_scene.viewChanges, changes);
    m_view.SetDirty();
    Frame();
    EXPECT_EQ(m_scene.viewChanges, changes + 1);
}

}  // namespace
