// Animations on the test clock, following the vehicle, and what no sequence of operations may do to the camera.
#include <random>

#include "tests/Engine/Camera/MapControllerFixture.h"

namespace {

using MapControllerAnimations = MapControllerTest;
using MapControllerFollowing = MapControllerTest;

// Each pair of views is travelled twice from the same start. The jump yields the pose that the
// flight then has to reach exactly, so the two ways of moving cannot drift apart in where they put
// a place.
TEST_F(MapControllerAnimations, FlightsEndWhereAJumpWouldAndGetThereSmoothly) {
    const std::vector<TView> views = GetViews();
    for (const TView& from : views) {
        for (const TView& to : views) {
            SCOPED_TRACE(testing::Message() << from << " to " << to);
            const auto go = [&](EMoveMode mode) {
                Look(from);
                return m_view.CentreOnMapPoint(to.place + vec2i(50, 4000), kFinger, mode, to.altitude,
                                               TCameraAngles{ToRadians(to.pitch), ToRadians(to.heading)});
            };
            go(EMoveMode::Jump);
            const TCameraPose wanted = m_view.GetCameraPose();
            ASSERT_TRUE(go(EMoveMode::Fly));
            TCameraPose last = m_view.GetCameraPose();
            // Across the date line the same place has an x that differs by the width of the world.
            // GetCopyNear takes the copy closest to the other pose, so that a short hop does not
            // measure as a trip round the globe.
            const double way = wanted.GetCopyNear(last).position.Distance(last.position);
            const int32_t time = Play([&] {
                const TCameraPose pose = m_view.GetCameraPose();
                // Smooth means here that no frame covers a quarter of the way or more. Very high
                // up the rule is not applied, as sideways steps are large there by nature.
                if (m_view.IsBelowAltitudeLimit() && last.position.y < 6000000) {
                    EXPECT_LT(pose.GetCopyNear(last).position.Distance(last.position), way / 4);
                }
                last = pose;
            });
            EXPECT_GE(time, 1200);
            EXPECT_LE(time, 8000);
            EXPECT_TRUE(last.position == wanted.position);
            EXPECT_EQ(m_view.GetPitch(), to.pitch);
            // Headings wrap at 360, so 359.9999 and 0 have to count as equal; the remainder gives
            // the difference the short way round.
            EXPECT_NEAR(std::remainder(m_view.GetHeading() - to.heading, 360), 0, 0.001);
            EXPECT_EQ(m_view.IsTopDown(), to.pitch == 90);
        }
    }
    // Jumps tell of no end. With seven views there are 7 × 7 = 49 entries, one for each flight,
    // and all of them completed.
    EXPECT_EQ(m_scene.ends, std::vector<bool>(views.size() * views.size(), true));
}

// The two places are 100000 apart over the date line and 35900000 the other way. If the centre
// ever came closer to zero than 17950000, the move would have taken the long way.
TEST_F(MapControllerAnimations, AFlightRisesASlideDoesNotAndBothTakeTheShorterWay) {
    for (const EMoveMode mode : {EMoveMode::Fly, EMoveMode::Slide}) {
        Look({1000, 90, 0, {17950000, 0}});
        m_view.CentreOnMapPoint({-17950000, 0}, kMiddle, mode, 2000);
        float highest = 0;
        Play([&] {
            highest = std::max(highest, m_view.GetCameraAltitude());
            EXPECT_GE(std::abs(m_view.GetCentre().x), 17950000);
        });
        // The tolerance of 1000 lets the slide get to the 2000 that it was asked for, but no
        // higher. The flight climbs to about 46500 to cover the same distance.
        EXPECT_NEAR(highest, mode == EMoveMode::Fly ? 46500 : 1000, 1000);
    }
}

TEST_F(MapControllerAnimations, ThePlaceUnderTheFingerStaysThereAllTheWay) {
    struct TCase {
        std::function<void()> start;
        int32_t time;
        std::function<bool()> hasArrived;
    };
    const TCase cases[] = {
        {[&] { m_view.SetZoomLevel(95, true); }, 1200, [&] { return m_view.GetZoomLevel() == 95; }},
        {[&] { m_view.SetZoomLevelAt(kFinger, 62, 500); }, 500, [&] { return m_view.GetZoomLevel() == 62; }},
        {[&] { m_view.RotateAroundScreenPoint(kFinger, 170, 200); }, 200,
         [&] { return std::abs(m_view.GetHeading() - 170) < 0.001; }},
        {[&] { m_view.SetPitch(50, true, true); }, 1200, [&] { return m_view.GetDefault3DPitch() == 50; }},
        {[&] { m_view.SwitchView(m_view.IsTopDown(), true, true); }, 1000, [&] { return true; }},
    };
    // Three of the animations are given no pixel. They hold the place at the scene's cursor, so
    // the cursor has to be the same pixel that is checked below.
    m_scene.cursor = kFinger;
    for (const TView& view : GetViews()) {
        for (const TCase& animation : cases) {
            SCOPED_TRACE(testing::Message() << &animation - cases << ", " << view);
            Look(view);
            const vec2i place = m_view.GetGroundPoint(kFinger);
            animation.start();
            // Starting an animation leaves the camera where it is; the first frame is what moves
            // it.
            EXPECT_EQ(m_view.GetCameraAltitude(), view.altitude);
            // Play counts whole frames of 25 ms, so the durations in the table have to be
            // multiples of that to match exactly.
            EXPECT_EQ(Play([&] { EXPECT_LE(ProjectFine(place).GetDistance(kFinger), 1); }), animation.time);
            EXPECT_TRUE(animation.hasArrived());
        }
    }
}

TEST_F(MapControllerAnimations, AZoomLooksEvenlyFast) {
    m_view.SetZoomLevel(105, false);
    m_view.SetZoomLevel(93, true);  // 16 times as high
    for (int32_t frame = 0; frame < 24; ++frame) Frame();
    // Three levels double the altitude, so 12 levels make 2^4 = 16. Half of the 1200 ms gives the
    // square root of that, 4 times the start. A zoom that added equal amounts would already be at
    // 8.5 times and would seem to rush at the beginning.
    EXPECT_NEAR(m_view.GetCameraAltitude(), 4 * 488.3, 10);
    EXPECT_EQ(m_view.GetAnimationPercent(), 50);
}

TEST_F(MapControllerAnimations, A3DViewZoomsOutToTheGlobeAndBackWithoutAJolt) {
    // This stands in for what the scene does when the controller asks for the globe or gives it
    // up. No globe projection is set, so the map itself stays flat and the pitch can be watched
    // all the way.
    m_scene.onGlobe = [&](bool entering) { entering ? m_view.ForceOrtho() : m_view.ReturnTo3DFromGlobe(); };
    Look({1000, 30});
    for (const int32_t level : {25, 100}) {
        m_view.SetZoomLevelAt(kFinger, level, 5000);
        float pitch = m_view.GetPitch();
        // The exchange hands back the pitch of the previous frame while it stores the present one,
        // so the limit of 4 degrees is on the change from frame to frame.
        Play([&] { EXPECT_NEAR(m_view.GetPitch(), std::exchange(pitch, m_view.GetPitch()), 4); });
        EXPECT_EQ(m_view.IsTopDown(), level == 25);
    }
    EXPECT_EQ(m_view.GetPitch(), 30);
}

TEST_F(MapControllerAnimations, SwitchingTo3DAndBackReturnsToTheAltitude) {
    for (const int32_t level : {100, 121}) {
        m_view.SetZoomLevel(level, false);
        const float altitude = m_view.GetCameraAltitude();
        EXPECT_TRUE(m_view.SwitchTo3D(true, true));
        EXPECT_TRUE(m_view.IsViewSwitchActive());
        Play();
        EXPECT_EQ(m_view.GetPitch(), 30);
        // The distance to the place looked at stays the same, so a pitch of 30 degrees halves the
        // altitude: sin 30° = 0.5. Close to the ground the minimum altitude wins over the half.
        EXPECT_NEAR(m_view.GetCameraAltitude(), std::max(altitude / 2, m_view.GetMinAltitude()), 0.05);
        // A view that is already 3-D answers true but starts nothing.
        EXPECT_TRUE(m_view.SwitchTo3D(true, true));
        EXPECT_FALSE(m_view.IsAnimationActive());
        m_view.SwitchTo2D(true);
        Play();
        EXPECT_TRUE(m_view.IsTopDown());
        // The altitude has to come back exactly, also where the minimum kept the 3-D view higher
        // than half. Doubling the present altitude would not do then.
        EXPECT_EQ(m_view.GetCameraAltitude(), altitude);
    }

    // A later zoom does not bring back the pitch of that switch.
    m_view.SwitchTo3D(true, true);
    Play();
    m_view.TiltTo(50);
    m_view.SetZoomLevel(100, true);
    Play();
    EXPECT_EQ(m_view.GetDefault3DPitch(), 50);
}

TEST_F(MapControllerAnimations, AFitInATiltedViewFliesFromWhereTheViewIs) {
    Look({1000, 30});
    const recti rect(kTown + vec2i(50000, 0), 2000, 2000);
    EXPECT_TRUE(m_view.ZoomToRect(rect, EMoveMode::Fly));
    // Shows draws a frame without moving the clock, so this is the flight at its very start.
    EXPECT_TRUE(Shows(kTown, kMiddle));
    Play();
    EXPECT_TRUE(m_view.IsRectInside(rect));
}

TEST_F(MapControllerAnimations, AFlickGlidesOnAndSlowsDownWithItsLabels) {
    const vec2i start(17999800, 0);
    Look({2000, 90, 0, start});
    EXPECT_TRUE(m_view.StartFlick(-30, 10));
    EXPECT_TRUE(m_view.IsAnimationKind2Active());
    Frame();
    // The flick is given in pixels for the first frame; later frames shift the map by less and
    // less.
    EXPECT_TRUE(Project(start) == kMiddle + vec2i(-30, 10));
    int32_t column = Project(start).x, lastStep = 30;
    Play([&] {
        // The map moves to the left, so the old column minus the new one is positive. One pixel
        // more than the last step is allowed because columns are rounded.
        const int32_t step = std::exchange(column, Project(start).x) - Project(start).x;
        EXPECT_LE(step, lastStep + 1);
        lastStep = step;
    });
    EXPECT_LE(lastStep, 2);
    // The glide starts 200 units before the date line and crosses it, which turns x negative. The
    // projection takes the nearest copy of the start, so the columns above go on without a break.
    EXPECT_LT(m_view.GetCentre().x, 0);
    // The shifts told to the labels have to add up to the whole way of the map, or the labels
    // would end beside their places.
    EXPECT_TRUE(Shows(start, kMiddle + m_scene.labelShift));
}

TEST_F(MapControllerAnimations, OneAtATimeAndItsEndIsTold) {
    const vec2i there = kTown + vec2i(3000, 0);
    const auto fly = [&] { return m_view.CentreOnMapPoint(there, kMiddle, EMoveMode::Fly); };
    EXPECT_TRUE(fly());
    EXPECT_FALSE(m_scene.fullDetail);
    // While a flight is under way, other moves are refused and answer false; they neither replace
    // it nor wait for their turn.
    EXPECT_FALSE(fly() || m_view.SwitchTo3D(true, true) || m_view.StartFlick(9, 9));
    m_view.SetZoomLevel(50, true);
    m_view.FollowAfterAnimation(100);
    Frame(300);
    const TCameraPose onTheWay = m_view.GetCameraPose();
    m_view.StopAnimation();
    Frame();
    // Stopping leaves the camera where it was on the way, and the next frame must not carry it any
    // further.
    EXPECT_TRUE(m_view.GetCameraPose() == onTheWay);
    EXPECT_TRUE(m_scene.fullDetail);
    // The wish to follow the vehicle afterwards is honoured even though the flight was broken off.
    EXPECT_EQ(m_scene.followLevel, 83);

    fly();
    // Finishing takes the camera to the destination at once, unlike stopping. Without an animation
    // it answers false.
    EXPECT_TRUE(m_view.FinishAnimation());
    EXPECT_TRUE(Shows(there, kMiddle));
    EXPECT_FALSE(m_view.FinishAnimation());

    // Whoever hears of the end may start the next one.
    m_scene.onEnd = [&] { m_view.SetZoomLevel(90, true); };
    fly();
    // Play does not pause between the two: the zoom begins inside the report of the flight's end,
    // so the animation still counts as active when the loop looks again.
    Play();
    EXPECT_EQ(m_view.GetZoomLevel(), 90);
    // In order: the stopped flight, the flight cut short by FinishAnimation, which is told as not
    // completed although the camera arrives, the flight that played out, and the zoom started from
    // its end.
    EXPECT_EQ(m_scene.ends, std::vector({false, false, true, true}));
}

TEST_F(MapControllerAnimations, SlowFramesStillShowTheWay) {
    EXPECT_TRUE(m_view.StartUpFlight({-9000000, 58000000, 9000000}, {720000, 1000, 4686000}));
    EXPECT_TRUE(m_view.IsStartUpFlightActive());
    int32_t frames = 0;
    for (float altitude = m_view.GetCameraAltitude(); m_view.IsAnimationActive(); ++frames) {
        // A minute passes in each frame, far more than the flight lasts. The time that a single
        // frame may use up is limited, so the flight is still spread over 10 frames instead of
        // being over in one.
        Frame(60000);
        EXPECT_LE(m_view.GetCameraAltitude(), std::exchange(altitude, m_view.GetCameraAltitude()));
    }
    EXPECT_EQ(frames, 10);
    EXPECT_TRUE(Shows(kTown, kMiddle));

    // Only time passes for the drawing of a route.
    EXPECT_TRUE(m_view.StartRouteAnimation(7, 1000, 4));
    EXPECT_TRUE(m_view.IsRouteAnimationActive(7));
    EXPECT_FALSE(m_view.IsRouteAnimationActive(8) || m_view.IsAnimationActive());
    // The same limit holds here: with 4 as the last argument a frame advances by a quarter at
    // most, however late it comes. At 100 percent it stays.
    for (const int32_t percent : {25, 50, 75, 100, 100}) {
        Frame(5000);
        EXPECT_EQ(m_view.GetAnimationPercent(), percent);
    }
    EXPECT_TRUE(m_view.CentreOnMapPoint(kTown + vec2i(5000, 0), kMiddle, EMoveMode::Fly)) << "nobody waits for that";
    Play();
    EXPECT_TRUE(Shows(kTown + vec2i(5000, 0), kMiddle));
}

TEST_F(MapControllerAnimations, AFlyOverGoesAlongTheRouteAndLooksWhereItGoes) {
    std::vector<vec2d> route;  // north, then east
    for (int32_t i = 0; i <= 40; ++i) route.push_back(vec2d(kTown) + vec2d(std::max(i - 20, 0), std::min(i, 20)) * 500);
    const TCameraAngles east = {ToRadians(40), ToRadians(90)};
    Look({500, 30});
    // A single point gives no way to go along, so the fly-over is refused and nothing starts.
    EXPECT_FALSE(m_view.StartRouteFlyOver(std::span(route).first(1), 0, 300, east));
    EXPECT_TRUE(m_view.StartRouteFlyOver(route, 17000, 300, east));

    const vec2i bend = kTown + vec2i(0, 10000);
    int32_t nearest = INT32_MAX;
    float highest = 0, pitch = 30;
    Play([&] {
        const vec2i place = m_view.GetCentre();
        // One leg has the x of the bend and the other its y, so the smaller of the two differences
        // is the distance from the nearer leg's line. The 400 leaves room for rounding the corner.
        EXPECT_LT(std::min(std::abs(place.x - bend.x), std::abs(place.y - bend.y)), 400);
        EXPECT_NEAR(std::remainder(m_view.GetHeading() - 45, 360), 0, 46);
        // The pitch goes from 30 to the 40 asked for and may not dip in between.
        EXPECT_GE(m_view.GetPitch(), std::exchange(pitch, m_view.GetPitch()));
        nearest = std::min(nearest, place.GetDistance(bend));
        highest = std::max(highest, m_view.GetCameraAltitude());
    });
    EXPECT_LT(nearest, 700);
    EXPECT_GT(highest, 3000);
    EXPECT_TRUE(Shows(vec2i(route.back()), kMiddle));
    EXPECT_EQ(m_view.GetCameraAltitude(), 300);
    EXPECT_NEAR(m_view.GetHeading(), 90, 0.001);

    // A route without length, shown at another pixel.
    m_view.SetRectFlight(true, {}, kFinger);
    // The points are gone when this statement ends, before the first frame, so the controller must
    // have taken over what it needs from them. Without length they also give no direction.
    EXPECT_TRUE(m_view.StartRouteFlyOver(std::vector(3, vec2d(kTown)), 0, 300, east));
    Play();
    EXPECT_TRUE(Shows(kTown, kFinger));
}

// The animation is driven directly here, without a controller: Prepare, then the kind of movement,
// then Start, and from there a Step for each moment on the clock.
TEST_F(MapControllerAnimations, AnOrbitKeepsItsTarget) {
    const TCameraPose from = {{1000, 500, 2000}, {ToRadians(30), 1}};
    CCameraAnimation orbit;
    orbit.Prepare({.keyCount = 40}, 0.5);
    orbit.Orbit(from, 2 * std::numbers::pi, true);
    EXPECT_EQ(orbit.GetDuration(), 8000);
    orbit.Start();
    for (int32_t second = 1; second <= 8; ++second) {
        m_clock.AdvanceMs(1000);
        const CCameraAnimation::TStep step = orbit.Step(0.5, false).value();
        EXPECT_LT(step.pose.GetTarget(0.5).Distance(from.GetTarget(0.5)), 40);
        EXPECT_EQ(step.finished, second == 8);
        // After a full circle the camera is back at its start, and before the eighth second it
        // must not be.
        EXPECT_EQ(step.pose.position.Distance(from.position) < 0.01, second == 8);
    }
    // Once the finished step has been handed out there are no more, so an empty answer is the sign
    // that nothing is running.
    EXPECT_FALSE(orbit.Step(0.5, false));
}

// ---- Following

TEST_F(MapControllerFollowing, TheVehicleStaysAtTheCursorPointAndDrivesUpTheScreen) {
    // The scene does not follow the position yet, so this update must leave the view alone.
    m_view.FollowGpsUpdate({0, 0}, 1, 10);
    EXPECT_TRUE(Shows(kTown, kMiddle));

    m_scene.following = true;
    for (const TView& view : GetViews()) {
        Look(view);
        m_view.FollowGpsUpdate(vec2d(view.place), 2, 10);
        EXPECT_TRUE(Shows(view.place, {240, 600})) << view;
        // From high up, as at 700000, the map stays north up; turning with the vehicle is for the
        // lower views.
        EXPECT_NEAR(m_view.GetHeading(), view.altitude < 60000 ? ToDegrees(2) : 0, 0.001) << view;
    }

    // Also while it zooms or tilts.
    m_view.SetDefault3DPitch(30, false);
    Look({});
    m_scene.vehicle.heading = 2;
    vec2i vehicle = kTown;
    m_view.FollowGpsUpdate(vec2d(vehicle), 2, 10);
    for (const bool zoom : {true, false}) {
        zoom ? m_view.SetZoomLevel(98, true) : static_cast<void>(m_view.SwitchTo3D(true, true));
        while (m_view.IsAnimationActive()) {
            // The position changes in each frame of the animation, so the two have to be combined:
            // the animation sets altitude and pitch, the vehicle the place. Shows draws the frame
            // itself, so moving the clock is enough.
            m_view.FollowGpsUpdate(vec2d(vehicle += vec2i(9, -4)), 2, 10);
            m_clock.AdvanceMs(kFrameTime);
            EXPECT_TRUE(Shows(vehicle, {240, 600}));
        }
    }
    EXPECT_EQ(m_view.GetPitch(), 30);
    EXPECT_NEAR(m_view.GetHeading(), ToDegrees(2), 0.001);
}

TEST_F(MapControllerFollowing, LeftAloneTheAltitudeFollowsTheSpeed) {
    OpenMap();
    m_scene.following = m_scene.autoZoom = m_scene.vehicle.hasUsableSpeed = true;
    const auto drive = [&](int32_t time, float speed) {
        m_clock.AdvanceMs(time);
        m_view.FollowGpsUpdate(vec2d(kTown), 0, speed);
        return m_view.GetCameraAltitude();
    };
    m_view.ZoomIn(100);
    // A zoom by the user holds off the automatic one. After exactly ten seconds the 900 still
    // stands, and one millisecond later the speed of 600 sets the altitude.
    EXPECT_EQ(drive(10000, 600), 900);
    EXPECT_EQ(drive(1, 600), 600);
    EXPECT_EQ(m_scene.levelChanges, 1);
    // Standing still must not pull the camera down to the ground, so a speed of 0 leaves the
    // altitude as it is.
    EXPECT_EQ(drive(1000, 0), 600);
    m_view.SetPitch(20, false, true);
    EXPECT_EQ(drive(1000, 600), 50);
    drive(1000, 1);
    EXPECT_TRUE(m_view.IsAtMinAltitude());
    m_scene.vehicle.hasUsableSpeed = false;
    // Without a usable speed the given 600 is ignored and a fixed altitude takes its place.
    EXPECT_EQ(drive(1000, 600), 93750);

    m_scene.vehicle.hasUsableSpeed = true;
    m_scene.autoZoom = false;
    EXPECT_EQ(drive(1000, 600), 93750);
}

TEST_F(MapControllerFollowing, AFlightToTheVehicleCatchesUpWithIt) {
    Look({5000, 30, 0, kTown + vec2i(20000, 0)});
    vec2i vehicle = kTown;
    m_view.FollowPosition(vehicle, 0, 1, true, true);
    Play([&] {
        // The callback also runs after the last frame. Without the check the vehicle would move
        // once more with no flight left to take the view along.
        if (m_view.IsAnimationActive()) m_view.FollowGpsUpdate(vec2d(vehicle += vec2i(3, 2)), 1.5f, 10);
    });
    EXPECT_TRUE(Shows(vehicle, {240, 600}));
    EXPECT_EQ(m_view.GetZoomLevel(), 105);
    EXPECT_NEAR(m_view.GetHeading(), ToDegrees(1.5), 0.001);
}

TEST_F(MapControllerFollowing, InTheFirstPersonTheEyesAreOnTheVehicle) {
    m_scene.following = m_scene.firstPerson = true;
    m_view.SetFirstPersonView(5, 90);
    m_view.FollowGpsUpdate({720000.01, 4686000}, 0.5f, 10);
    Frame();
    // The pose gives the x as 720000, and the remaining 0.01 is kept in the origin's offset: at 32
    // parts to the unit that is 0.32. Without it the eyes would move in jerks.
    EXPECT_TRUE(m_view.GetCameraPose().position == vec3d(720000, 1.25, 4686000));
    EXPECT_NEAR(m_view.GetCamera().GetOrigin().offsetX, 0.32, 0.001);
    EXPECT_EQ(m_view.GetPitch(), 5);
    EXPECT_NEAR(m_view.GetHeading(), 90 + ToDegrees(0.5), 0.001);
    // The eyes look 90 degrees to the right of the vehicle's 28.6, at about 119, which is east and
    // a little south, and so is this point.
    EXPECT_TRUE(m_view.IsPointVisible(kTown + vec2i(100, -40)));
}

// ---- Whatever happens

class MapControllerAbuse : public MapControllerTest {
protected:
    template <class T>
    T Pick(std::initializer_list<T> values) {
        return values.begin()[m_random() % values.size()];
    }
    bool Flag() { return m_random() % 2; }
    bool IsWild() { return m_random() % 5 == 0; }
    // One call in five gives an extreme; the others give 0 to most - 1, so most must be above
    // zero.
    int32_t Int(int32_t most) {
        return IsWild() ? Pick({0, -1, -most, INT32_MAX, INT32_MIN}) : static_cast<int32_t>(m_random() % most);
    }
    // The ordinary branch goes through Int, which can be wild itself. That makes 0.2 + 0.8 × 0.2 =
    // 36 percent extremes, among them integer limits turned into floats.
    float Float(int32_t most) {
        return IsWild() ? Pick({NAN, INFINITY, -INFINITY, 3e38f, -3e38f, 1e-30f}) : static_cast<float>(Int(most));
    }
    vec2i Pixel() { return {Int(480), Int(800)}; }
    vec2i Place() { return {Int(36000000) - 18000000, Int(18000000) - 9000000}; }
    vec3d Point() { return {Float(18000000), Float(100000), Float(9000000)}; }
    TCameraAngles Angles() { return {ToRadians(Float(91)), Float(7)}; }
    EMoveMode Mode() { return static_cast<EMoveMode>(Int(3)); }

    // The fixed seed makes a build repeat the same sequence on each run, so the step named by a
    // failure can be reached again.
    std::mt19937 m_random{6};
};

TEST_F(MapControllerAbuse, NoSequenceOfOperationsAndNumbersHurtsTheCamera) {
    CMapController& view = m_view;
    const std::function<void()> operations[] = {
        [&] { view.SetScreenSize(Int(2000), Int(2000)); },
        [&] {
            view.SetScreenSize(480, 800, TViewAngles{Float(60), Float(60), Float(60), Float(60)});
        },
        [&] { Flag() ? view.SetForcedFovAngle(Float(100)) : view.SetHorizontalViewAngle(Float(100)); },
        [&] { view.SetPerspective(Int(9) != 0, Flag()); },
        [&] { view.SetHorizonLimit(Int(800)), view.SetCursorPoint(Pixel()), m_scene.cursor = Pixel(); },
        [&] {
            m_scene.zoomRange = Flag() ? TZoomRange{} : TZoomRange{Int(105), Int(105)};
        },
        [&] { m_scene.following = Flag(), m_scene.autoZoom = Flag(), m_scene.firstPerson = Int(5) == 1; },
        [&] {
            m_scene.vehicle = {Float(7), Float(900), Flag()}, view.ClearAutoZoom();
        },
        [&] { view.Init(Flag()), view.SetFirstPersonView(Float(20), Float(20)); },
        [&] { Flag() ? view.SetViewpoint(Point(), Float(91), Float(360)) : view.MoveCamera(Point()); },
        [&] {
            // The text is given broken on purpose: numbers far out of range, nan and inf, nothing
            // but a blank, and no numbers at all.
            view.SetCameraState(Pick({"99999999999 -5 -99999999999 nan inf", "1 2 3 1e308 -1e308", " ", "x y z"}));
        },
        [&] { Flag() ? view.ZoomIn(Float(1000)) : view.ZoomOut(Float(100000)); },
        [&] { Flag() ? view.SetAltitude(Float(1000000), Flag()) : view.SetZoomLevel(Int(122), Flag()); },
        [&] { view.SetZoomLevelAt(Pixel(), Int(122), Int(300)); },
        [&] { view.PinchZoomScreen(Pixel(), Pixel(), Pixel(), Pixel(), Flag()); },
        [&] { view.CentreOnMapPoint(Place(), Pixel(), Mode(), Float(100000), Angles(), Flag()); },
        [&] { view.PanStep(Int(5)), view.MoveAlongDirection(Point(), Int(3)), view.StartFlick(Int(50), Int(50)); },
        [&] {
            view.ZoomToRect({Place(), Place()}, Mode(), Float(1000000));
        },
        [&] {
            view.ZoomToRectInScreenRect({Place(), Int(900), Int(900)}, {Pixel(), Pixel()}, Mode());
        },
        [&] { view.RotationAround(Flag() ? C3DCamera::TAxe::X : C3DCamera::TAxe::Y, Float(3) - 1); },
        [&] { view.SetHeading(Float(360), Flag(), Flag()), view.RotateAroundScreenPoint(Pixel(), Float(360), Int(9)); },
        [&] { view.SetPitch(Float(91), Flag(), Flag()); },
        [&] { view.TiltTo(Float(91)), view.TiltDownStep(), view.PitchStepDown(), view.TiltUpStep(); },
        [&] { view.SwitchView(Flag(), Flag(), Flag()); },
        [&] { view.SetDefault3DPitch(Float(91), Flag(), Flag(), Flag()), view.SetMinimum3DPitch(Float(40)); },
        [&] {
            view.FollowGpsUpdate({Float(18000000), Float(9000000)}, Float(7), Float(900));
        },
        [&] { view.FollowPosition(Place(), Float(9000), Float(7), Flag(), Flag()); },
        [&] {
            Flag() ? view.FlyTo({Point(), Angles()}, Flag(), Flag()) : view.StartUpFlight(Point(), Point());
        },
        [&] {
            view.SetRectFlight(Flag(), {Place(), Place()}, Pixel()), view.StartRouteAnimation(1, Int(99), Int(9));
        },
        [&] {
            // The last point may be NaN or infinite, while the two before it are whole numbers.
            // The array lives only as long as this operation, although the fly-over goes on in
            // later steps.
            const vec2d route[] = {vec2d(Place()), vec2d(Place()), {Float(9000), Float(9000)}};
            view.StartRouteFlyOver(route, Int(9000000), Float(9000), Angles());
        },
        [&] { view.StopAnimation(); },
        [&] { view.FinishAnimation(); },
    };
    OpenMap();
    for (int32_t i = 0; i < 30000; ++i) {
        const size_t operation = m_random() % std::size(operations);
        SCOPED_TRACE(testing::Message() << "step " << i << ", operation " << operation);
        operations[operation]();
        // About half of the operations are followed by a frame. The others pile up, so that the
        // next one meets a changed state which has not been drawn yet.
        if (Flag()) Frame(static_cast<int32_t>(m_random() % 700));

        const TCameraPose pose = view.GetCameraPose();
        ASSERT_TRUE(pose.angles.IsFinite());
        ASSERT_LE(std::abs(pose.position.x), 18000000);
        // A tilted camera stands back from the place that it looks at and may therefore be past
        // the pole; looking straight down it may not.
        ASSERT_LE(std::abs(pose.position.z), view.IsTopDown() ? 9000000 : 10800000);
        ASSERT_GT(pose.position.y, 0);
        ASSERT_TRUE(!view.IsTopDown() || view.GetPitch() == 90);
        ASSERT_EQ(view.GetCamera().GetAngles().z, 0);
        ASSERT_GE(view.GetCamera().GetLongitudeScale(), 0.3);
        // A NaN or an infinity in one term carries over into the sum, so a single check covers
        // them all.
        ASSERT_TRUE(std::isfinite(view.GetDefault3DPitch() + view.GetFieldOfView() + view.GetBottomScreenScale() +
                                  view.GetTopScreenScale() + view.GetHorizonAngle()));
        // As an unsigned number a negative percentage becomes huge, so one comparison checks both
        // ends of the range.
        ASSERT_LE(static_cast<uint32_t>(view.GetAnimationPercent()), 100u);
        // The answers do not matter here; these calls only have to cope with the rectangle and the
        // state that the camera is in.
        view.IsRectVisible({Place(), Place()});
        view.GetTileDisplay().IsRectBeyondBand(Int(9), {Place(), Place()});
    }

    // Settings that would still bend the result are put back by hand, since the controller stays
    // the same one. A plain view must then work again, which shows that nothing harmful was left
    // behind in it.
    m_scene = {};
    view.StopAnimation();
    view.SetPerspective(true, false);
    view.SetForcedFovAngle(0);
    view.SetScreenSize(kScreen.x, kScreen.y);
    Look({});
    EXPECT_TRUE(Shows(kTown, kMiddle));
    EXPECT_TRUE(view.IsPointVisible(kTown));
    EXPECT_EQ(m_log.Count("Assert"), 0u);
}

}  // namespace
