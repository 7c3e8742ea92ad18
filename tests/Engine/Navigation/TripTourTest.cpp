/*
 * Simulates a drive along a real route and checks the fixes that the tour gives out. StartFly puts
 * the vehicle at the first waypoint, where it waits; Init hands it the route, and from then on
 * each tick of the phone's clock moves it. Calling Init again starts the drive anew. Places are
 * compared in map units of 1/100000 degree, speeds are in metres per second.
 */
#include "Engine/Navigation/TripTour.h"

#include "Platform/Geometry/LocalProjection.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"

class TripTourTest : public RouteOnMap {
protected:
    // One tick of the simulation. The 0.95 in the expected distances below is this period in
    // seconds.
    static constexpr int64_t kPeriodMs = 950;

    void StartFly() {
        ShowRoute({TestRouting::kStation, TestRouting::kOberlorn});
        ASSERT_EQ(tour.StartFly(GetWaypoints(), 120), z48Api::KNoError);
    }
    const IWaypointsEng& GetWaypoints() const { return GetDrawing().GetRoutePathAdapter().GetWaypoints(); }
    const Z48::TAdvancedLocation& Next() {
        map.phone.Tick(kPeriodMs);
        return tour.GetLocation();
    }
    // Scaled by 1e5 to match the units of the route's points.
    vec2d GetPlace() const { return vec2d(tour.GetLocation().longitude, tour.GetLocation().latitude) * 1e5; }
    // Ticks up to the destination.
    int32_t Drive() {
        const vec2d destination(GetPoints().back());
        int32_t ticks = 0;
        // The place is checked before the first tick, so 0 comes back if the last fix already lies
        // at the destination. The limit of 3000 ends a drive that never arrives.
        while (ticks < 3000 && GetPlace().GetDistance(destination) > 1) {
            Next();
            ++ticks;
        }
        return ticks;
    }

    CTripTour tour;
};

TEST_F(TripTourTest, TheVehicleWaitsForItsRouteAndDrivesAlongIt) {
    StartFly();
    // A second start is refused while the first is under way, and the course of 120 stays as it
    // was.
    EXPECT_EQ(tour.StartFly(GetWaypoints(), 0), z48Api::KInUse);
    EXPECT_EQ(Next().speed, 0);
    EXPECT_EQ(Next().course, 120);
    EXPECT_TRUE(Next().isValid);
    EXPECT_LT(GetPlace().GetDistance(vec2d(GetWaypoints().GetWaypoint(0)->position)), 1);

    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    double metres = 0;
    vec2d last = vec2d(GetPoints().front());
    for (int32_t i = 0; i < 60; ++i) {
        const Z48::TAdvancedLocation& fix = Next();
        EXPECT_TRUE(GetDrawing().IsNearRoute(vec2i(GetPlace()), 2)) << "after " << i << " fixes";
        // In a bend the way is longer than the line.
        const double step = GetApproxDistanceM(vec2i(last), vec2i(GetPlace()));
        // A step may be up to three times what the speed allows, plus 2 m for places rounded to
        // whole units: at 20 m/s that is 20 * 0.95 * 3 + 2 = 59 m.
        EXPECT_LE(step, fix.speed * 0.95 * 3 + 2);
        metres += step;
        last = GetPlace();
    }
    // Sixty ticks are 57 seconds, so the bounds stand for an average of about 5 to 35 m/s.
    EXPECT_GT(metres, 300);
    EXPECT_LT(metres, 2000);
}

TEST_F(TripTourTest, TheVehicleStaysAtItsStartWhileThereIsNoRoadToDriveOn) {
    StartFly();
    const vec2d start(GetWaypoints().GetWaypoint(0)->position);
    // The path is dropped after the start, so Init succeeds without a road and the vehicle has to
    // stand still.
    GetDrawing().GetRoutePathAdapter().GetRoutingEngine().ClearPath(true, true);
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    EXPECT_EQ(Next().speed, 0);
    EXPECT_LT(GetPlace().GetDistance(start), 1);
}

TEST_F(TripTourTest, ItsSpeedFollowsTheRoadsTheFactorOrANumber) {
    StartFly();
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    const int32_t usual = Drive();
    tour.SetSpeedLevel(8);
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    // Moves the fix away from the destination reached before; otherwise Drive could stop at once.
    Next();
    // Level 8 takes a quarter of the ticks, give or take a tenth of that and 2: for 400 ticks, 100
    // with a margin of 12.
    EXPECT_NEAR(Drive(), usual / 4, usual / 40 + 2);

    EXPECT_EQ(tour.SetSpeed(-2), z48Api::KBadArgument);
    EXPECT_EQ(tour.SetSpeed(std::nan("")), z48Api::KBadArgument);
    // A fixed speed replaces the roads' speeds and is not multiplied by the level, which is still
    // 8 here.
    EXPECT_EQ(tour.SetSpeed(20), z48Api::KNoError);
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    EXPECT_EQ(Next().speed, 20);
    const double length = GetDrawing().GetGeometry().GetLength();
    // At 20 m/s a tick covers 19 m, so 1900 m would take 100 ticks, with a margin of 5 % and 2.
    EXPECT_NEAR(Drive(), length / 20 / 0.95, length / 20 / 0.95 / 20 + 2);

    tour.SetSpeedLevel(1);
    tour.Slower();
    EXPECT_EQ(tour.GetSpeedLevel(), 0);
    tour.Faster();
    EXPECT_EQ(tour.GetSpeedLevel(), 1);
}

TEST_F(TripTourTest, APauseLeavesItWhereItIs) {
    StartFly();
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    for (int32_t i = 0; i < 10; ++i) Next();
    const vec2d place = GetPlace();
    tour.Pause();
    EXPECT_EQ(Next().speed, 0);
    Next();
    // Compared exactly, as no tick may move the vehicle during a pause.
    EXPECT_EQ(GetPlace(), place);
    tour.Resume();
    // Resuming alone must not make up for the time that has passed; the next tick covers one
    // ordinary step.
    EXPECT_LT(GetPlace().GetDistance(place), 1);
    Next();
    EXPECT_LT(GetPlace().GetDistance(place), 40);
    EXPECT_GT(GetPlace().GetDistance(place), 1);

    // Near a waypoint it jumps there, so that nobody misses the arrival.
    tour.SetWaypointDistance(3);
    EXPECT_EQ(Next().dimension, Z48::TAdvancedLocation::EDimension::None);
    EXPECT_LT(GetPlace().GetDistance(vec2d(GetWaypoints().GetWaypoint(1)->position)), 1);
    EXPECT_FALSE(tour.WaypointReached());
}

TEST_F(TripTourTest, WithoutMemoryForAnotherWayItDrivesOn) {
    StartFly();
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    Next();
    {
        // Refuses memory only within this block, so the later attempt can succeed.
        const HeapRefusal refusal(1);
        EXPECT_FALSE(tour.RedoSimulation(GetWaypoints()));
    }
    EXPECT_GT(Next().speed, 0);
    EXPECT_TRUE(tour.RedoSimulation(GetWaypoints()));
    // A new simulation that succeeds has the vehicle stand again, whereas the failed one left it
    // driving.
    EXPECT_EQ(Next().speed, 0);
}

TEST_F(TripTourTest, ItsFixesCanBeWrittenDown) {
    // Switched on before the start, and the file is read only after Stop.
    tour.SetGpsLogEnabled(true);
    StartFly();
    ASSERT_TRUE(tour.Init(GetDrawing(), GetWaypoints()));
    for (int32_t i = 0; i < 3; ++i) Next();
    tour.Stop();
    std::string log;
    for (const auto& file : std::filesystem::directory_iterator(map.phone / "")) {
        if (file.path().filename().string().starts_with("TripTour_")) log = ReadFile(file.path());
    }
    EXPECT_TRUE(log.starts_with("$Z48LOG,generated by")) << log;
    // Two lines besides the fixes, and two for each of the three fixes.
    EXPECT_EQ(std::ranges::count(log, '\n'), 2 + 3 * 2) << log;
}
