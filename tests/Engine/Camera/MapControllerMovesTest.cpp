// Zooming, centring, fitting, turning and tilting, all at once.
#include "Engine/Camera/OrthoGlobeProjection.h"
#include "tests/Engine/Camera/MapControllerFixture.h"

namespace {

using MapControllerMoves = MapControllerTest;
using TAxe = C3DCamera::TAxe;

TEST_F(MapControllerMoves, APlaceComesUnderItsPixel) {
    for (const TView& view : GetViews()) {
        // Starting far away, turned and tilted makes sure that nothing right is left over from the
        // view before.
        Look({40000, 50, 20, {-5000000, 0}});
        EXPECT_TRUE(m_view.CentreOnMapPoint(view.place, kFinger, EMoveMode::Jump, view.altitude,
                                            TCameraAngles{ToRadians(view.pitch), ToRadians(view.heading)}));
        EXPECT_TRUE(Shows(view.place, kFinger)) << view;
        EXPECT_EQ(m_view.GetCameraAltitude(), view.altitude) << view;
        EXPECT_EQ(m_view.GetPitch(), view.pitch) << view;
        EXPECT_EQ(m_view.IsTopDown(), view.pitch == 90) << view;
        m_scene.cursor = kMiddle;
        // Without an altitude or angles only the place changes; the pixel now comes from the
        // scene's cursor.
        EXPECT_TRUE(m_view.CentreOnMapPointAtCursor(kTown, EMoveMode::Jump));
        EXPECT_TRUE(Shows(kTown, kMiddle)) << view;
    }
}

TEST_F(MapControllerMoves, ThePlaceAtTheCursorStaysThere) {
    const std::pair<const char*, std::function<void()>> moves[] = {
        {"in", [&] { m_view.ZoomIn(); }},
        {"out", [&] { m_view.ZoomOut(); }},
        {"level", [&] { m_view.SetZoomLevel(60, false); }},
        {"level at", [&] { m_view.SetZoomLevelAt(kFinger, 101, 0); }},
        {"heading", [&] { m_view.SetHeading(200, false, true); }},
        {"rotate", [&] { m_view.RotateAroundScreenPoint(kFinger, -77, 0); }},
        {"heading step", [&] { m_view.HeadingStepMinus(); }},
        {"pitch", [&] { m_view.SetPitch(50, false, true); }},
        {"tilt", [&] { m_view.TiltTo(25); }},
        {"2-D", [&] { m_view.SwitchTo2D(false); }},
        {"3-D", [&] { m_view.SwitchTo3D(false, true); }},
    };
    // Moves that take no pixel keep the place at this cursor, and the others are given the same
    // pixel, so one check fits them all.
    m_scene.cursor = kFinger;
    for (const TView& view : GetViews()) {
        for (const auto& [name, move] : moves) {
            Look(view);
            // Ground points come in fine units, hence ShowsFine. In whole units, rounding the
            // place could cost more than the one pixel allowed when the camera is near.
            const vec2i place = m_view.GetGroundPoint(kFinger);
            move();
            EXPECT_TRUE(ShowsFine(place, kFinger)) << name << ", " << view;
        }
    }
}

TEST_F(MapControllerMoves, ZoomingOutAndInAgainDoesNotCreep) {
    m_scene.cursor = kFinger;
    Look({30, 30, 33});
    const vec2i place = m_view.GetGroundPoint(kFinger);
    // Errors of a tenth of a pixel would be invisible in one step but add up to 35 pixels over
    // these 355. The place therefore has to be held as such and not read anew from the screen each
    // time.
    for (int32_t step = 0; step < 55; ++step, Frame()) m_view.ZoomOut();
    for (int32_t step = 0; step < 300; ++step, Frame()) m_view.HeadingStepPlus();
    while (m_view.GetCameraAltitude() > 30) m_view.ZoomIn();
    EXPECT_TRUE(ShowsFine(place, kFinger));
    EXPECT_EQ(m_view.GetPitch(), 30);
}

TEST_F(MapControllerMoves, KeyStepsGrowAndEndAtTheLimits) {
    EXPECT_FALSE(m_view.IsAccelerating());
    m_view.ZoomIn();
    EXPECT_EQ(m_view.GetCameraAltitude(), 749);
    EXPECT_TRUE(m_view.IsAccelerating());
    m_scene.zoomRange = {80, 90};
    m_view.ZoomIn(1e9f);
    // The scene's range is shifted by 17 levels: its 90 ends the zooming in at 107, and its 80
    // ends the zooming out at 97.
    EXPECT_EQ(m_view.GetZoomLevel(), 107);
    m_view.ZoomOut(1e9f);
    EXPECT_EQ(m_view.GetZoomLevel(), 97);
    m_scene.zoomRange = {};

    Look({10000, 90, 90});
    // Repeated steps grow by about 150 until they reach 750, which is 7.5 percent of the altitude,
    // and then stay the same.
    for (const double step : {151, 301, 451, 601, 750, 750}) {
        const double north = m_view.GetCameraPose().position.z;
        m_view.PanStep(2);  // looking east, the north is to the left
        EXPECT_NEAR(m_view.GetCameraPose().position.z - north, step, 0.1);
    }
    m_view.PanStep(0);
    m_view.PanStep(4);
    Frame();
    EXPECT_GT(m_scene.labelShift.y, 50);
    // The labels are shifted along with each pan, so their sum must lead from the middle to where
    // the town is now.
    EXPECT_TRUE(Shows(kTown, kMiddle + m_scene.labelShift));

    for (int32_t step = 0; step < 17; ++step) m_view.TurnStepPlus();
    const float heading = m_view.GetHeading();
    m_view.TurnStepMinus();
    EXPECT_NEAR(heading - m_view.GetHeading(), ToDegrees(0.1), 0.001);

    for (int32_t step = 0; step < 50; ++step) m_view.TiltDownStep();
    EXPECT_EQ(m_view.GetPitch(), 15);
    EXPECT_FALSE(m_view.IsTopDown());
    for (int32_t step = 0; step < 50; ++step) m_view.TiltUpStep();
    EXPECT_TRUE(m_view.IsTopDown());
    // Tilting keeps the distance to the place in view, so going down to 15 degrees and up again
    // has to give back the old altitude as well.
    EXPECT_NEAR(m_view.GetCameraAltitude(), 10000, 1);
}

TEST_F(MapControllerMoves, TwoFingersKeepTheirPlaces) {
    struct TCase {
        vec2i toA, toB;
        bool rotate;
    };
    const vec2i a(200, 450), b(300, 550);
    // Two places under two pixels settle the position, the altitude and the heading at once. The
    // first target spreads the fingers from 100 to 300 pixels in each direction, the second brings
    // them together to 40, the third turns them and the last only shifts them.
    for (const TView& view : GetViews()) {
        for (const auto& [toA, toB, rotate] : {TCase{{100, 350}, {400, 650}, true},
                                               {{230, 480}, {270, 520}, true},
                                               {{300, 450}, {170, 600}, true},
                                               {{150, 500}, {250, 600}, false}}) {
            if (!rotate && view.pitch != 90) continue;  // aslant, the same way on the screen is another on the map
            Look(view);
            const vec2i placeA = m_view.GetGroundPoint(a), placeB = m_view.GetGroundPoint(b);
            // The first round lets the controller find the places under the fingers. The second
            // hands them over and needs a fresh view, as the first has moved the map.
            for (const bool knowsPlaces : {false, true}) {
                if (knowsPlaces) {
                    Look(view);
                    m_view.PinchZoom(placeA, placeB, toA, toB, rotate);
                } else {
                    m_view.PinchZoomScreen(a, b, toA, toB, rotate);
                }
                EXPECT_TRUE(ShowsFine(placeA, toA)) << view << " to " << toA.x;
                EXPECT_TRUE(ShowsFine(placeB, toB)) << view << " to " << toA.x;
            }
        }
    }

    // At the limit the map still goes with the first finger; after the vehicle it only zooms.
    Look({12});
    const vec2i place = m_view.GetGroundPoint(a);
    // The fingers go four times as far apart, which would take the altitude from 12 to 3. The
    // minimum stops that, so both places can no longer be held and the first one goes before the
    // second.
    m_view.PinchZoomScreen(a, b, {0, 0}, {400, 400}, false);
    EXPECT_TRUE(m_view.IsAtMinAltitude());
    EXPECT_TRUE(ShowsFine(place, {0, 0}));

    Look({});
    m_scene.following = true;
    const vec2i vehicle = m_view.GetGroundPoint(m_view.GetCursorPoint());
    // The distance between the fingers doubles from 141 to 283 pixels, which halves the altitude.
    // Their turning and shifting is ignored, since heading and place belong to the vehicle.
    m_view.PinchZoomScreen(a, b, {300, 100}, {100, 300}, true);
    EXPECT_NEAR(m_view.GetCameraAltitude(), 500, 1);
    EXPECT_EQ(m_view.GetHeading(), 0);
    EXPECT_TRUE(ShowsFine(vehicle, m_view.GetCursorPoint()));
}

TEST_F(MapControllerMoves, RectanglesFitAndAreNotLostInTheScreen) {
    for (const recti& screen : {recti({}, kScreen), recti(20, 400, 300, 780), recti(200, 250, 470, 420)}) {
        for (const recti& rect : {recti(kTown, 3000, 200), recti(kTown, 100, 900), recti(kTown, 250000, 150000),
                                  recti(vec2i(17990000, -7000000), 9000, 4000)}) {
            for (const float pitch : {90.0f, 60.0f, 30.0f}) {
                SCOPED_TRACE(testing::Message() << screen.minX << " " << rect.GetWidth() << " " << pitch);
                // The heading of 70 has to be undone: a fit always ends with the north up.
                Look({500, pitch, 70});
                EXPECT_TRUE(m_view.ZoomToRectInScreenRect(rect, screen, EMoveMode::Jump));
                EXPECT_TRUE(Shows(rect.GetCenter(), screen.GetCenter()));
                EXPECT_TRUE(m_view.GetCamera().IsHeadingZero());
                recti shown;
                for (int32_t corner = 0; corner < 4; ++corner) shown.ExtendByPoint(Project(rect.GetCorner(corner)));
                // The smallest and the largest corner of the outline are enough. If both are
                // within the screen rectangle, give or take a pixel, so is the rest.
                EXPECT_LE(std::max(screen.GetDistance(shown.GetMin()), screen.GetDistance(shown.GetMax())), 1);
                const int32_t percent =
                    std::max(100 * shown.GetWidth() / screen.GetWidth(), 100 * shown.GetHeight() / screen.GetHeight());
                // Looking straight down, one of the two directions must be filled. A tilted view
                // shortens and narrows the rectangle with distance, so a good deal of room may
                // stay empty there; this bound only rules out a tiny picture.
                EXPECT_GE(percent, pitch == 90 ? 99 : 15);
            }
        }
    }
}

TEST_F(MapControllerMoves, FitsHaveTheirLimits) {
    // The width of this rectangle, 4294967295, does not fit into an int32_t. The fit has to
    // survive that and stop at its highest altitude.
    m_view.ZoomToRect({INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, EMoveMode::Jump);
    EXPECT_EQ(m_view.GetZoomLevel(), m_view.GetZoomLevelForAltitude(6000000) + 1);
    // A rectangle without size would ask for an altitude of zero, so the minimum applies.
    m_view.ZoomToRect({kTown, kTown}, EMoveMode::Jump);
    EXPECT_TRUE(m_view.IsAtMinAltitude());
    const recti rect(kTown, 3000, 200);
    m_view.ZoomToRect(rect, EMoveMode::Jump, 700);
    EXPECT_EQ(m_view.GetCameraAltitude(), 700);

    // The screen rectangle has no height to fit anything into. The altitude is then that for the
    // whole screen, but the centre of the rectangle is still used.
    m_view.ZoomToRectInScreenRect(rect, {0, 100, 200, 100}, EMoveMode::Jump);
    EXPECT_NEAR(m_view.GetCameraAltitude(), m_view.GetAltitudeForRect(rect), 0.1);
    EXPECT_TRUE(Shows(kTown, {100, 100}));
    // After a quarter turn the long side of 3000 lies along the 800 pixels instead of the 480, so
    // the camera can be lower by 480 / 800 = 0.6.
    EXPECT_NEAR(m_view.GetAltitudeForRotatedRect(rect, 1.5707964f), m_view.GetAltitudeForRect(rect) * 480 / 800, 1);
}

TEST_F(MapControllerMoves, TiltingKeepsTheDistanceAndThenLooksUp) {
    m_view.TiltTo(30);
    // The distance of 1000 becomes the slanted side: 1000 × sin 30° = 500.
    EXPECT_NEAR(m_view.GetCameraAltitude(), 500, 0.1);
    m_view.TiltTo(15);
    const vec3d lowest = m_view.GetCameraPose().position;
    m_view.TiltTo(-5);
    EXPECT_EQ(m_view.GetPitch(), -5);
    // Below 15 degrees the camera no longer sinks. It stays in its place and only raises its eyes,
    // even above the horizon.
    EXPECT_TRUE(m_view.GetCameraPose().position == lowest);
    m_view.TiltTo(90);
    EXPECT_TRUE(m_view.IsTopDown());
    EXPECT_NEAR(m_view.GetCameraAltitude(), 1000, 0.1);
    EXPECT_TRUE(Shows(kTown, kMiddle));

    m_view.SetPitch(80, false, true);
    m_view.RotationAround(TAxe::X, 1);
    // One radian is 57.3 degrees, and 80 + 57.3 is held at 90 so that the view cannot tip over.
    EXPECT_EQ(m_view.GetPitch(), 90);
    m_view.RotationAround(TAxe::Y, -0.2f);
    // Turning left from the north gives about 348.5 and not -11.5.
    EXPECT_NEAR(m_view.GetHeading(), 360 - ToDegrees(0.2), 0.001);
    m_view.RotationAround(TAxe::Z, 1);
    EXPECT_EQ(m_log.Count("by Z axis is not supported"), 1u);
}

TEST_F(MapControllerMoves, The3DViewComesBackWithTheLastPitch) {
    m_view.SwitchTo3D(false, true);
    EXPECT_EQ(m_view.GetPitch(), 30);
    m_view.SetPitch(55, false, true);
    m_view.SetPitch(89.995f, false, true);
    EXPECT_TRUE(m_view.IsTopDown());
    // A pitch this close to 90 is taken as exactly 90 and makes the view 2-D. It is not
    // remembered, so the 55 from before comes back.
    EXPECT_EQ(m_view.GetPitch(), 90);
    m_view.SwitchTo3D(false, true);
    EXPECT_EQ(m_view.GetPitch(), 55);
    EXPECT_FALSE(m_view.IsTopDown());

    m_view.SetPitch(5, false, true);
    m_view.SwitchTo2D(false);
    m_view.SwitchTo3D(false, true);
    // A 3-D view may be lowered to 5 by hand, but it does not come back flatter than 15.
    EXPECT_EQ(m_view.GetPitch(), 15);
}

TEST_F(MapControllerMoves, FromHighUpA3DViewLooksDownAndThenTiltsAgain) {
    Look({1000, 30});
    m_view.SetAltitude(547723, true);
    // The rise steepens the view step by step: 60 is halfway from the chosen 30 to straight down.
    EXPECT_NEAR(m_view.GetPitch(), 60, 0.001);
    m_view.SetAltitude(4000000, true);
    EXPECT_EQ(m_view.GetPitch(), 90);
    // Neither a drag nor a glide up there makes it 2-D.
    m_view.CentreOnMapPoint(kTown, kFinger, EMoveMode::Jump);
    m_view.StartFlick(5, 5);
    Play();
    m_view.SetAltitude(1000, true);
    // At 4000000 the pitch was 90 without the view becoming 2-D, so coming down brings the chosen
    // 30 back.
    EXPECT_EQ(m_view.GetPitch(), 30);

    // A pitch that the user chooses on the way holds until he zooms out.
    m_view.SetAltitude(500000, true);
    m_view.SetPitch(40, false, true);
    m_view.ZoomIn();
    EXPECT_EQ(m_view.GetPitch(), 40);
}

TEST_F(MapControllerMoves, OnTheGlobeItsProjectionCounts) {
    // A ball of 200 pixels.
    m_scene.globe = [](const vec2i& pixel, const vec2i& centre) -> std::optional<vec2i> {
        TOrthoGlobeProjection ball(false, true, 100000);
        ball.SetCenter(kMiddle, 200, centre);
        vec2i place;
        // A pixel beside the ball has no place, and the empty answer says so.
        return ball.ScreenToGeo(pixel - kMiddle, place) ? std::optional(place) : std::nullopt;
    };
    m_scene.was2D = false;
    Look({20000000, 90, 0, {}});
    m_scene.cursor = {300, 330};
    // The cursor is 60 and 70 pixels off the middle, about 92 in all, and so well within the 200
    // of the ball.
    m_view.PutWorldPointUnderScreenPoint(kTown * kFineUnits, *m_scene.cursor);
    Frame();
    EXPECT_LE(m_scene.globe(*m_scene.cursor, m_view.GetCentre())->GetDistance(kTown), 2);

    m_view.SetZoomLevel(90, false);
    // Zooming in leaves the globe. The flat map has to take over with the same place at the
    // cursor, and since the view was not 2-D before, its pitch returns too.
    EXPECT_TRUE(Shows(kTown, *m_scene.cursor));
    EXPECT_EQ(m_view.GetPitch(), 30);
}

TEST_F(MapControllerMoves, TheWorldGoesOnAtTheDateLineAndEndsAtThePoles) {
    Look({100000, 90, 0, {17990000, 8950000}});
    for (int32_t step = 0; step < 30; ++step) {
        m_view.PanStep(3);
        m_view.PanStep(0);
    }
    Frame();
    // About 610000 to the east of 17990000 would be 18600000; less the 36000000 of the whole world
    // that is -17400000.
    EXPECT_NEAR(m_view.GetCentre().x, -17400000, 100000);
    // The pole is 50000 away and the steps would lead past it, but y does not wrap like x: it
    // stops at the edge.
    EXPECT_EQ(m_view.GetCentre().y, 9000000);
}

}  // namespace
