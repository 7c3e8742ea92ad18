// What becomes of the fixes of a drive: the right road, and a position that glides along it.
#include "Platform/Core/Edition.h"
#include "tests/SearchSys/src/Navigation/Matching/FollowedDrive.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/RouteNet.h"
#include "tests/support/map/RouteOracle.h"

namespace {

using Moment = TestDrive::Moment;

// Reads the drive to its end, so Next() yields nothing afterwards. MakeFix still turns the stored
// moments into fixes, which lets a test skip, repeat or reorder them.
std::vector<Moment> GetMoments(TestDrive& drive) {
    std::vector<Moment> moments;
    while (const std::optional<Moment> moment = drive.Next()) moments.push_back(*moment);
    return moments;
}

// In the ticks of z48PTime, as the wall clock of the test is set in them.
constexpr int64_t kHour = 3600 * z48PTime::kPerSecond;

// Both places are brought to whole map units first, so the result is good to about a metre and no
// finer.
double GetMetres(const vec2d& a, const vec2d& b) {
    return GetLengthInMetres({vec2i(a), vec2i(b)});
}

// From degrees to map units, 100000 to a degree, in which the places of the drive and of the links
// are given too.
vec2d GetShown(const FollowedDrive& drive) {
    return vec2d(drive.shown.longitude, drive.shown.latitude) * 100000.0;
}

class Smoother : public PlatformTest {
protected:
    Smoother() { m_log.SetLevel(ELogLevel::Fatal); }
};

// Across the town, in percent of the fixes. Near a junction either road is right.
double GetShareOnRightRoad(bool withRoute) {
    // The first four fixes of each trip are not judged, as the matching starts there with nothing
    // to go by.
    constexpr int32_t kTrips = 4, kFirstSeconds = 4;
    constexpr double kNearJunction = 15;
    TestRoute route;
    const RouteOracle oracle(route);
    // The seed is fixed, so the draw of places begins alike with and without a route.
    std::mt19937 random(7);
    int32_t fixes = 0, right = 0;
    // The number rises where the drive is made. A pair of places that is too close or has no route
    // is drawn again and costs no trip.
    for (uint32_t trip = 1; trip <= kTrips;) {
        const vec2i from = route.GetPlaceOnLink(oracle.PickOpenLink(random));
        const vec2i to = route.GetPlaceOnLink(oracle.PickOpenLink(random));
        if (CWGS84Utils::GetExactDistM(from, to) < 1000 || route.Calculate({from, to}) != TAlgErrors::None) continue;
        TestDrive drive(route, {}, trip++);
        FollowedDrive followed(route, withRoute);
        for (int32_t second = 0; const auto now = drive.Next(); ++second) {
            followed.ShowSecond(drive.MakeFix(*now));
            if (second < kFirstSeconds) continue;
            ++fixes;
            // A fix without any match has the link -1 and counts as wrong.
            right += followed.GetLink() >= 0 && drive.PassesNear(*now, followed.GetLink(), kNearJunction);
        }
        const size_t left = route.engine->GetPathLinks().size();
        // Holds in both directions: a followed route must have shrunk to fewer than 15 links,
        // while one that is not followed must still have 15 or more.
        EXPECT_EQ(left < 15, withRoute) << "what lies behind is dropped, of " << left;
    }
    return 100.0 * right / fixes;
}

TEST_F(Smoother, FindsTheRightRoad) {
    // Without a route there is less to tell neighbouring roads apart, hence the lower limit for
    // the second run.
    EXPECT_GE(GetShareOnRightRoad(true), 99) << "along a route";
    EXPECT_GE(GetShareOnRightRoad(false), 95) << "without one";
}

// A road of 650 metres with a bend, and a second one beside it.
//
//     +---------1---------+
//     2                   3
//     +--0--+------5------+----4----
RouteNet MakeParallelNet(double gap, bool hasTunnel, SampleLink::EClass second) {
    RouteNet net;
    // The order of these calls gives the links their numbers in the drawing. The tests name links
    // by them, so a new road belongs at the end.
    net.Add({{50, 500}, {200, 500}});
    // It has the same bend as the road below, so the heading doesn't tell the two apart.
    net.Add({{50, 500 + gap}, {300, 500 + gap}, {600, 520 + gap}}).roadClass = second;
    net.Add({{50, 500}, {50, 500 + gap}});
    net.Add({{600, 520}, {600, 520 + gap}});
    net.Add({{600, 520}, {740, 520}});
    // The middle piece is a link of its own, so that a tunnel can begin and end between open
    // stretches.
    net.Add({{200, 500}, {300, 500}, {600, 520}}).tunnel = hasTunnel;
    return net;
}

// The members are built in the order of their declaration, each from the one before: net, map,
// route. Moving one of them breaks the others.
struct ParallelRoads {
    explicit ParallelRoads(double gap = 300, bool hasTunnel = false, SampleLink::EClass second = SampleLink::Street)
        : net(MakeParallelNet(gap, hasTunnel, second)) {
        const vec2i start = route.GetPlaceOnLink(0, 0.02), end = route.GetPlaceOnLink(4);
        // A constructor can't use the ASSERT macros, and no test makes sense without this route.
        if (route.Calculate({start, end}) != TAlgErrors::None) std::abort();
    }

    const RouteNet net;
    const SampleMap map{net};
    TestRoute route{map};
};

TEST_F(Smoother, StaysOnItsRoadBesideAnother) {
    for (const double gap : {20, 6}) {
        // At 6 metres the second road is a mere path, at 20 metres a street like the first. So the
        // closer neighbour differs by its class and the other one by its distance.
        ParallelRoads roads(gap, false, gap < 20 ? SampleLink::Path : SampleLink::Street);
        for (const bool withRoute : {true, false}) {
            TestDrive drive(roads.route, {.persistence = 0.9}, 3);
            FollowedDrive followed(roads.route, withRoute);
            int32_t onOther = 0;
            while (const auto now = drive.Next()) {
                followed.ShowSecond(drive.MakeFix(*now));
                onOther += followed.GetLink() == 1;
            }
            // One second on the wrong road is tolerated for each drive.
            EXPECT_LE(onOther, 1) << gap << " metres beside it, " << withRoute;
        }
    }
}

// Also when somebody sets the clock.
TEST_F(Smoother, GlidesFromPictureToPicture) {
    ParallelRoads roads;
    for (const bool withRoute : {true, false}) {
        TestDrive drive(roads.route);
        FollowedDrive followed(roads.route, withRoute);
        std::optional<vec2d> last;
        double farthest = 0, off = 0, fastest = 0, shownFastest = 0;
        for (int32_t second = 0; const auto now = drive.Next(); ++second) {
            const Z48::TAdvancedLocation fix = drive.MakeFix(*now);
            fastest = std::max<double>(fastest, fix.speed);
            // Twenty pictures, 50 ms apart, get the same fix. Nineteen of them have to be filled
            // by movement that no new fix tells of.
            for (int32_t picture = 0; picture < 20; ++picture) {
                followed.Process(fix);
                const vec2d shown = GetShown(followed);
                shownFastest = std::max<double>(shownFastest, followed.shown.speed);
                // The last picture is kept across the seconds, so the step on which a new fix
                // arrives is measured as well. The first eleven seconds are left out.
                if (second > 10 && last) farthest = std::max(farthest, GetMetres(*last, shown));
                // Measured at the first picture of a second, since now->place is where the vehicle
                // is at the fix; by the later ones it has driven on.
                if (second > 10 && picture == 0) off = std::max(off, GetMetres(shown, now->place));
                last = shown;
                followed.clock.AdvanceMs(50);
                // After the eighth picture of second 20 the wall clock goes back an hour, and in
                // second 30 it goes on by two. A movement computed from wall time would leap there
                // and exceed the limit for one picture.
                const int64_t jump = picture != 7 ? 0 : second == 20 ? -kHour : second == 30 ? 2 * kHour : 0;
                if (jump != 0) followed.clock.SetWall(followed.clock.GetWall() + jump);
            }
        }
        EXPECT_LT(farthest, 3) << "metres in a twentieth of a second, of which 0.7 are driven; " << withRoute;
        EXPECT_LT(off, 25) << "metres from where the vehicle is; " << withRoute;
        // Compared with the fastest fix so far in the whole drive, not with the fix at hand, as
        // the shown speed may lag behind while the vehicle slows down.
        EXPECT_LE(shownFastest, fastest) << "nobody is warned of a speed that he didn't have";
        EXPECT_EQ(followed.smoother.HasRouteSpline(), withRoute);
    }
}

TEST_F(Smoother, ShowsTheRouteNearTheVehicle) {
    ParallelRoads roads;
    TestDrive drive(roads.route);
    FollowedDrive followed(roads.route, true);
    // No fix has been processed yet, so there is no curve to take points from.
    EXPECT_FALSE(followed.smoother.GetSplinePts(0, {}));
    // Kept to see that the state changes once there is a curve.
    const uint32_t state = followed.smoother.GetSplineState();
    Moment now;
    // The last moment stays in now; its speed is needed for the distance at the end.
    for (int32_t i = 0; i < 30; ++i) followed.ShowSecond(drive.MakeFix(now = *drive.Next()));
    EXPECT_NE(followed.smoother.GetSplineState(), state);

    // One smooth line, link by link in the order of travel, in 1/32 map units.
    std::optional<vec2d> last;
    double widest = 0;
    // Links of the path are counted from the destination: 2 is the first one driven, 0 the last.
    // Counting down thus gives the order of travel.
    for (uint32_t link = 3; link-- > 0;) {
        ASSERT_TRUE(followed.smoother.IsPathLinkInSplineChain(link));
        const auto points = followed.smoother.GetSplinePts(link, {});
        ASSERT_TRUE(points && points->size() > 10);
        for (const vec2i& point : *points) {
            const vec2d place = vec2d(point) / 32.0;
            // The last point is carried over from link to link, so a gap where two links meet
            // would show up as well.
            widest = std::max(widest, last ? GetMetres(*last, place) : 0);
            last = place;
        }
    }
    EXPECT_LT(widest, 3);
    // The loop ended with link 0, so this is the final point of the whole curve.
    EXPECT_LT(GetMetres(*last, vec2d(roads.route.GetPlaceOnLink(4))), 3) << "up to the destination";
    // One point for each metre and both ends: 20 metres make 21 points.
    EXPECT_EQ(followed.smoother.GetSplinePts(0, {.metres = 20, .fromEnd = true})->size(), 21u);
    EXPECT_TRUE(followed.smoother.IsRouteStraightAhead(200));
    EXPECT_FALSE(followed.smoother.IsRouteStraightAhead(2000)) << "the route ends before";

    TFollowCar follow{.ahead = 2, .maximum = 1000};
    // The position is stored before the point ahead is computed. No fix is processed in the five
    // seconds that follow, so the shown place stays put while the point settles.
    followed.smoother.StoreSplinePosition();
    for (int32_t i = 0; i < 5; ++i) {
        followed.clock.AdvanceMs(1000);
        followed.smoother.ComputeFollowCarInfo(follow);
    }
    // The point lies as far ahead as the vehicle drives in two seconds: at 14 metres a second that
    // is 28 metres.
    EXPECT_NEAR(GetMetres(GetShown(followed), follow.position * 100000.0), 2 * now.speed, 4);
}

TEST_F(Smoother, GoesOnWithoutFixes) {
    struct {
        const char* what;
        bool inTunnel;
        bool withRoute;
        int32_t seconds;  // for which the vehicle goes on
    } const cases[] = {
        {"in a tunnel", true, false, 25}, {"on a route", false, true, 25}, {"on any road", false, false, 6}};
    for (const auto& test : cases) {
        ParallelRoads roads(300, test.inTunnel);
        TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0});
        FollowedDrive followed(roads.route, test.withRoute);
        const std::vector<Moment> moments = GetMoments(drive);
        constexpr size_t kLost = 18;  // the receiver has been trusted for some seconds by then
        // The fix that ends the loss is moment kLost + 25, so this index has to exist.
        ASSERT_GT(moments.size(), kLost + 25);
        for (size_t i = 0; i < kLost; ++i) followed.ShowSecond(drive.MakeFix(moments[i]));
        // Keeps isHeadingKnown true in FollowedDrive::Process, which would otherwise judge by the
        // speed of the empty fixes.
        followed.info.motion.isHeadingStable = true;
        const vec2d lost = GetShown(followed);
        // The loss lasts 25 seconds in all cases. The table tells for how many of them the
        // position is to move.
        for (int32_t i = 0; i < 25; ++i) followed.ShowSecond({});
        const double driven = GetMetres(lost, GetShown(followed));
        // The speed at the loss is taken as kept, with four seconds of driving as tolerance. On
        // any road at 14 metres a second that is 84 metres, give or take 56, although 25 seconds
        // would make 350.
        EXPECT_NEAR(driven, moments[kLost].speed * test.seconds, moments[kLost].speed * 4) << test.what;
        EXPECT_TRUE(followed.smoother.IsExtrapolating()) << test.what;
        // This fix is from where the vehicle is after the 25 seconds, and one second of it must
        // end the extrapolation.
        followed.ShowSecond(drive.MakeFix(moments[kLost + 25]));
        EXPECT_FALSE(followed.smoother.IsExtrapolating()) << test.what;
    }
}

// Where they are seldom, the last one is matched again with a route that has come.
TEST_F(Smoother, CountsEachFixOnce) {
    constexpr size_t kSeconds = 3;
    ParallelRoads roads;
    TestDrive drive(roads.route);
    FollowedDrive followed(roads.route, true);
    const std::vector<Moment> moments = GetMoments(drive);
    Z48::TAdvancedLocation fix;
    for (size_t i = 0; i < 10 * kSeconds; ++i) {
        // A new fix at seconds 0, 3, 6 and so on up to 27; in the two seconds between, the old one
        // is shown again.
        if (i % kSeconds == 0) fix = drive.MakeFix(moments[i]);
        followed.ShowSecond(fix);
    }
    // Copied, because the scores that the span points to may change with the next fix.
    const auto getScores = [&] {
        const std::span<const double> scores = followed.info.motion.scores.Get();
        return std::vector(scores.begin(), scores.end());
    };
    const std::vector<double> scores = getScores();
    followed.smoother.ResetMatching();
    // After the reset the old fix is reported as new, since it is matched again. Its score must
    // not enter the history a second time, or one fix would weigh double.
    EXPECT_TRUE(followed.Process(fix));
    EXPECT_EQ(getScores(), scores);
}

// A phone that sleeps shows nothing, and its vehicle may have braked, stopped or driven on since the last fix.
TEST_F(Smoother, WakesWhereTheVehicleIs) {
    enum class EWaking { FixAtOnce, LastFixAgain, NoSignal };
    using enum EWaking;
    for (const bool withRoute : {true, false}) {
        for (const EWaking waking : {FixAtOnce, LastFixAgain, NoSignal}) {
            // Seconds of sleep, and moments of the drive that pass meanwhile. With 600 and 8 the
            // vehicle has stood for most of the time.
            for (const auto& [seconds, driven] : {std::pair(10, 0), {10, 8}, {600, 0}, {600, 8}}) {
                SCOPED_TRACE(testing::Message() << withRoute << int(waking) << " " << seconds << " " << driven);
                ParallelRoads roads;
                // Small errors and no outliers, so that the 25 metres below are left to the
                // smoother.
                TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0});
                FollowedDrive followed(roads.route, withRoute);
                Moment now;
                Z48::TAdvancedLocation fix;
                for (int32_t i = 0; i < 20; ++i) {
                    fix = drive.MakeFix(now = *drive.Next());
                    // The reported speed grows by a percent each second and ends 19 percent too
                    // high. Whoever carries speed or acceleration on through the sleep gets far
                    // off.
                    fix.speed = static_cast<float>(now.speed * (1 + 0.01 * i));  // it is just speeding up
                    followed.ShowSecond(fix);
                }
                followed.clock.AdvanceMs(seconds * 1000);
                // Takes now by reference, so the same measure follows the vehicle to its new place
                // further down.
                const auto getError = [&] { return GetMetres(GetShown(followed), now.place); };
                for (int32_t i = 0; waking != FixAtOnce && i < 15; ++i) {
                    followed.Process(waking == NoSignal ? Z48::TAdvancedLocation() : fix);
                    // Until a new fix comes, the position must stay near the last known place. Ten
                    // slept seconds at 14 metres a second, driven on blindly, would be 140 metres
                    // off.
                    EXPECT_LT(getError(), 25) << i;
                    followed.clock.AdvanceMs(100);
                }
                for (int32_t i = 0; i < driven; ++i) now = *drive.Next();
                for (int32_t i = 0; i < 5; ++i) {
                    followed.Process(drive.MakeFix(now));
                    // Here the limit holds from the first picture on: the position has to leap to
                    // the vehicle, even over eight driven seconds, instead of gliding there.
                    EXPECT_LT(getError(), 25) << i;
                    followed.clock.AdvanceMs(100);
                }
            }
        }
    }
}

// That was on its way round a yard, away from all roads.
TEST_F(Smoother, WakesWithTheHeadingOfTheVehicle) {
    ParallelRoads roads;
    TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0, .degrees = 0});
    FollowedDrive followed(roads.route, false);
    Moment now;
    for (int32_t i = 0; i < 15; ++i) followed.ShowSecond(drive.MakeFix(now = *drive.Next()));
    // The yard is about 300 metres from the nearest road, so no road can lend its heading to the
    // vehicle.
    now.place = vec2d(roads.net.GetPlace({300, 200}));
    for (int32_t i = 0; i < 10; ++i) {
        // A steady turn of ten degrees a second. Carried on for the 50 seconds of sleep it would
        // make 500 degrees.
        now.course += 10;
        now.place.x += 10;
        followed.ShowSecond(drive.MakeFix(now));
    }
    const float course = followed.shown.course;
    followed.clock.AdvanceMs(50'000);
    followed.Process({});
    // The difference is folded, as the two headings may lie on either side of north.
    EXPECT_NEAR(FoldHeading(followed.shown.course - course), 0, 15);
}

TEST_F(Smoother, StandsAtATrafficLight) {
    ParallelRoads roads;
    for (const bool withRoute : {true, false}) {
        TestDrive drive(roads.route, {.metres = 3, .persistence = 0.9, .outlierMetres = 0});
        FollowedDrive followed(roads.route, withRoute);
        const std::vector<Moment> moments = GetMoments(drive);
        for (size_t i = 0; i < 20; ++i) followed.ShowSecond(drive.MakeFix(moments[i]));
        // Place, course and link are those of the moving vehicle; only the speed is taken away.
        // Each fix made from it still gets an error of its own.
        Moment light = moments[20];
        light.speed = 0;
        for (int32_t i = 0; i < 40; ++i) {
            followed.ShowSecond(drive.MakeFix(light));
            // Five seconds are granted for coming to rest.
            if (i < 5) continue;
            EXPECT_EQ(followed.GetLink(), light.link) << withRoute << i;
            EXPECT_LT(GetMetres(GetShown(followed), light.place), 15) << withRoute << i;
            // A plain difference is enough, as the road leads eastward and the course is far from
            // the leap at north.
            EXPECT_NEAR(followed.shown.course, light.course, 10) << withRoute << i;
        }
    }
}

// The receiver has no satellites any more and repeats its last fix, or the vehicle waits at a traffic light.
TEST_F(Smoother, AVehicleThatStandsDoesNotCreep) {
    for (const bool withRoute : {true, false}) {
        // Slow fixes that are new each second, the same ones repeated, and a faster one repeated.
        // A fix that really moved at 1 metre a second would have other coordinates.
        for (const auto& [speed, isRepeated] : {std::pair(0.3f, false), {0.3f, true}, {1.0f, true}}) {
            ParallelRoads roads;
            TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0});
            FollowedDrive followed(roads.route, withRoute);
            for (int32_t i = 0; i < 20; ++i) followed.ShowSecond(drive.MakeFix(*drive.Next()));
            Z48::TAdvancedLocation fix = drive.MakeFix(*drive.Next());
            fix.speed = speed;
            const auto stand = [&](int32_t seconds) {
                for (int32_t i = 0; i < seconds; ++i) {
                    // New times make it a new fix at the old place. Without them it is the last
                    // fix over again.
                    if (!isRepeated) fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
                    followed.ShowSecond(fix);
                }
                return std::pair(GetShown(followed), followed.shown.course);
            };
            const auto shown = stand(10);
            // Compared exactly, not nearly: after ten seconds of settling, three more may not
            // change place or course at all.
            EXPECT_TRUE(stand(3) == shown) << withRoute << isRepeated << speed;
        }
    }
}

TEST_F(Smoother, NoticesThatTheVehicleLeavesTheRoute) {
    // The route goes on eastward; the vehicle turns off to the south, or around.
    const RouteNet net = MakeBlockNet();
    const SampleMap map(net);
    for (const bool turnsAround : {false, true}) {
        TestRoute route(map);
        // This first route only shapes the drive. Its moments are read out before the route that
        // is to be followed replaces it.
        ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0, 0.1), route.GetPlaceOnLink(turnsAround ? 2 : 5)}),
                  TAlgErrors::None);
        TestDrive drive(route);
        std::vector<Moment> moments = GetMoments(drive);
        if (turnsAround) {
            moments.resize(moments.size() * 3 / 4);
            // The way back repeats the moments in reverse. The lower limit grows with the list: of
            // 40 moments 30 are kept, then 29 down to 12 are appended, where 48 / 4 ends the loop.
            // The vehicle thus stays clear of the start.
            for (size_t i = moments.size(); i-- > moments.size() / 4;) {
                // A copy, since push_back may move the elements of the vector.
                Moment back = moments[i];
                back.course = std::fmod(back.course + 180, 360);
                moments.push_back(back);
                if (moments.size() > 100) break;
            }
        }
        ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0, 0.1), route.GetPlaceOnLink(2, 0.9)}), TAlgErrors::None);
        FollowedDrive followed(route, true);
        bool wasOnRoute = false;
        for (const Moment& now : moments) {
            followed.ShowSecond(drive.MakeFix(now));
            wasOnRoute |= followed.info.match.current.pathLink != TLinkMapMatchInfo::kNoPathLink;
        }
        // Without this the next check would also pass for a vehicle that was not matched with the
        // route at any time.
        EXPECT_TRUE(wasOnRoute);
        EXPECT_EQ(followed.info.match.current.pathLink, TLinkMapMatchInfo::kNoPathLink) << turnsAround;
        // The remainder folds the difference across north: 350 against 5 degrees gives 15, not
        // 345.
        EXPECT_LT(std::abs(std::remainder(followed.shown.course - moments.back().course, 360)), 30) << turnsAround;
    }
}

// As the core does it when the vehicle is near.
void PassFirstWaypoint(CRoutingEngine& engine) {
    // The links name waypoints by number, so they have to be renumbered together with the list.
    // The order of the two tests matters: the other way round, a link just changed from 2 to 1
    // would lose its number as well.
    for (TLinkPathData& link : EditRoute(engine).links) {
        if (link.waypoint == 1) link.waypoint = TWaypointMatchData::kNoNumber;
        if (link.waypoint == 2) link.waypoint = 1;
    }
    EditWaypoints(engine).RemoveWaypoint(1, false);
}

TEST_F(Smoother, PassesAWaypoint) {
    ParallelRoads roads;
    TestRoute& route = roads.route;
    const vec2i via = route.GetPlaceOnLink(5, 0.3);
    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0, 0.02), via, route.GetPlaceOnLink(4)}), TAlgErrors::None);
    TestDrive drive(route, {.metres = 2, .outlierMetres = 0});
    FollowedDrive followed(route, true);
    bool hasPassed = false;
    for (int32_t second = 0; const auto now = drive.Next(); ++second) {
        // The waypoint is taken away shortly before the vehicle reaches it, so the route changes
        // while its curve is in use.
        if (!hasPassed && GetMetres(now->place, vec2d(via)) < 19) {
            hasPassed = true;
            PassFirstWaypoint(*route.engine);
        }
        // One picture a second instead of ten: the position has to be right at once, without
        // further pictures to glide in.
        followed.Process(drive.MakeFix(*now));
        EXPECT_TRUE(second < 6 || GetMetres(GetShown(followed), now->place) < 20) << second;
        followed.clock.AdvanceMs(1000);
    }
    EXPECT_TRUE(hasPassed);
    // The vehicle has arrived on the last link, which is number 0.
    EXPECT_EQ(followed.info.match.current.pathLink, 0u);
}

TEST_F(Smoother, HoldsAPedestrianStill) {
    // The variant outlives the test, as it belongs to the platform and not to a fixture. It is put
    // back at the end for the tests that follow.
    const uint32_t variant = z48Platform::GetAppVariant();
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Own));
    ParallelRoads roads;
    roads.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0});
    FollowedDrive followed(roads.route, false);
    Moment stands = *drive.Next();
    std::optional<vec2d> last;
    double moved = 0;
    for (int32_t i = 0; i < 60; ++i) {
        stands.speed = 0;
        followed.Process(drive.MakeFix(stands));
        // Sums up every step instead of comparing start and end. Trembling to and fro by a metre a
        // second would add up to 59 metres, though it leads nowhere.
        if (last) moved += GetMetres(*last, GetShown(followed));
        last = GetShown(followed);
        followed.clock.AdvanceMs(1000);
    }
    EXPECT_LT(moved, 10) << "metres in a minute, though the fixes move by one and more each second";
    z48Platform::SetAppVariant(variant);
}

TEST_F(Smoother, PassesFixesOnWithoutAMap) {
    CSmoother smoother;
    // Init fails without a database, and the calls below have to cope with that state.
    EXPECT_FALSE(smoother.Init({}));
    smoother.Reset();
    smoother.ResetMatching();
    smoother.RestartFromLastOutput(false);
    TGpsPositionEx fix, shown;
    fix.latitude = 47;
    // The fix comes out as it went in, and still counts as new.
    EXPECT_TRUE(smoother.Process(shown, fix, {}));
    EXPECT_EQ(shown.latitude, 47);
    EXPECT_FALSE(smoother.HasRouteSpline() || smoother.HasDisplayedHeadingChanged() ||
                 smoother.IsRouteStraightAhead(1));
    EXPECT_FALSE(smoother.GetChainPts(CSmoother::TChainType::eChainDisplay, 0));
}

TEST_F(Smoother, MarksPlacesByOutlinesOfAnySize) {
    TestRoute route;
    const C3DFile& map = *route.engine->GetDBReader();
    const vec2d at(route.GetPlaceOnLink(0)), place = at / 100000.0;
    // Metres eastward and northward.
    const auto tell = [&](std::span<const vec2i> points) {
        std::string text;
        for (const vec2i& point : points) {
            // The outlines are in 1/32 map units, the place in whole ones.
            const vec2d way = vec2d(point) / 32.0 - at;
            text += std::to_string(std::lround(way.x * SampleRegion::kMetresPerUnit.x)) + "," +
                    std::to_string(std::lround(way.y * SampleRegion::kMetresPerUnit.y)) + " ";
        }
        return text;
    };
    // Heading 90 is eastward: the tip lies 20 metres to the east, and the line returns to the foot
    // to draw its other half in one stroke.
    EXPECT_EQ(tell(CPositionMarker::BuildArrow(place, 90, 20, map)), "0,-6 0,0 20,0 0,0 0,6 ");
    // The outline is closed by its first point, and its tip lies 10 metres to the north.
    EXPECT_EQ(tell(CPositionMarker::BuildTriangle(place, 0, 10, map)), "0,10 -3,0 3,0 0,10 ");
    // The 7 metres are half a side, so the square is 14 metres wide.
    EXPECT_EQ(tell(CPositionMarker::BuildSquare(place, 7, map)), "-7,7 -7,-7 7,-7 7,7 -7,7 ");
}

// It decides when the satellites are lost, and how much a fix counts.
TEST(MatchingSteps, TheIntervalIsThatOfTheReceiver) {
    // The patience is two intervals and a second for 3 and 5 seconds, giving 7000 and 11000 ms,
    // but 2000 ms for fixes each second. It is 10000 ms while nothing is known, and a hiker gets a
    // minute or more.
    const struct {
        const char* what;
        std::vector<double> pauses;  // seconds between two fixes
        int32_t seconds;
        int64_t patienceMs;
        bool isWalking = false;
    } cases[] = {
        {"nothing is known yet", {3, 3}, 1, 10000},
        {"each second", {1, 1, 1}, 1, 2000},
        {"to save power", {3, 3, 3}, 3, 7000},
        {"one is missing", {1, 1, 2, 1}, 1, 2000},
        {"the phone has slept", {3, 3, 3, 600, 3}, 3, 7000},
        {"two come at once", {3, 0.2, 2.8, 0.2, 2.8, 0.2, 2.8, 0.2}, 3, 7000},
        {"ten each second", std::vector<double>(40, 0.1), 1, 2000},
        {"power is short by now", {1, 1, 1, 5, 5}, 5, 11000},
        {"and no longer", {5, 5, 5, 1, 1}, 1, 2000},
        {"a drive through tunnels", {1, 1, 1, 30, 30}, 1, 2000},
        {"a hike that has just begun", {30}, 1, 60000, true},
        {"a hike, with the phone in a pocket", {1, 1, 1, 30, 30}, 30, 61000, true},
    };
    for (const auto& test : cases) {
        TestClock clock;
        CFixInterval interval;
        TGpsPositionEx fix;
        fix.isValid = true;
        const auto show = [&] {
            fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
            // The core shows a fix in several pictures. The repeats carry the same times and must
            // not be taken for short intervals.
            for (int32_t pictures = 0; pictures < 3; ++pictures) interval.Note(fix, test.isWalking);
        };
        // One fix comes before the first pause, so two pauses mean three fixes.
        show();
        for (const double pause : test.pauses) {
            clock.AdvanceMs(std::lround(pause * 1000));
            show();
        }
        EXPECT_EQ(interval.GetSeconds(), test.seconds) << test.what;
        EXPECT_EQ(interval.GetPatienceMs(), test.patienceMs) << test.what;
    }
}

TEST(MatchingSteps, MeanHeadingCrossesNorth) {
    TSlowMotionHistory history;
    // The plain mean of these would be 180, due south. The loop also shows that fewer than four
    // entries give no mean at all.
    for (const double heading : {350, 355, 5, 10}) {
        EXPECT_FALSE(history.GetMeanHeading());
        history.Add(30, heading, {}, 1);
    }
    EXPECT_NEAR(std::remainder(*history.GetMeanHeading(), 360), 0, 1e-9);
}

TEST(MatchingSteps, TheViewDistanceTakesTwoSeconds) {
    // Nine fixes in three seconds are three a second, so two seconds take 6 steps. A hundred of
    // them are held at 60 steps, and a single one still gets 2.
    for (const auto& [fixes, steps] : {std::pair(9, 6), {100, 60}, {1, 2}, {10, 7}}) {
        TestClock clock;
        CViewDistanceRamp ramp;
        ramp.UpdateFixRate();  // opens the first window
        for (int32_t i = 0; i < fixes; ++i) ramp.UpdateFixRate();
        clock.AdvanceMs(3000);
        ramp.UpdateFixRate();
        ramp.Start(600, 800);
        // Ignored while the first ramp runs: the loop below ends at 800, not at 1000.
        ramp.Start(600, 1000);  // one at a time
        int32_t count = 0;
        float last = 0;
        while (last != 800 && count < 100) last = ramp.Step(), ++count;
        // One call more than there are steps is needed to reach the target. The limit of 100 calls
        // ends the loop if it is not reached.
        EXPECT_EQ(count - 1, steps) << fixes;
        EXPECT_FALSE(ramp.IsRunning());

        // The wall clock now lies before the time of the first ramp, which must not keep a second
        // one from starting.
        clock.SetWall(clock.GetWall() - kHour);
        clock.AdvanceMs(5000);
        ramp.Start(800, 600);
        EXPECT_TRUE(ramp.IsRunning()) << "the clock was set back";
    }
}

TEST_F(Smoother, TellsTheRoad) {
    TestRoute route;
    const int32_t street = route.files.region.FindStreet(u"Seestrasse");
    ASSERT_GE(street, 0);
    const auto& links = route.files.region.links;
    // The first link that bears the street; the route then lies wholly on it, from a tenth to nine
    // tenths of its length.
    const auto link = static_cast<int32_t>(std::ranges::find(links, street, &SampleLink::street) - links.begin());
    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(link, 0.1), route.GetPlaceOnLink(link, 0.9)}), TAlgErrors::None);
    TestDrive drive(route, {.metres = 1});
    FollowedDrive followed(route, true);
    for (int32_t i = 0; i < 5; ++i) followed.ShowSecond(drive.MakeFix(*drive.Next()));
    EXPECT_EQ(followed.info.road.address.GetText(CBaseWaypoint::Street), u"10, Seestrasse");
    EXPECT_FALSE(followed.info.road.address.GetText(CBaseWaypoint::City).IsEmpty());
    EXPECT_EQ(followed.info.road.roadClass, links[link].roadClass);
}

TEST_F(Smoother, AFixAllocatesNothing) {
    ParallelRoads roads;
    for (const bool withRoute : {true, false}) {
        TestDrive drive(roads.route, {.metres = 1, .outlierMetres = 0});
        FollowedDrive followed(roads.route, withRoute);
        const std::vector<Moment> moments = GetMoments(drive);
        int32_t withMemory = 0;
        for (size_t i = 0; i < moments.size(); ++i) {
            // Made before the counting starts, as the fix itself may need memory.
            const Z48::TAdvancedLocation fix = drive.MakeFix(moments[i]);
            const HeapRequests requests;
            followed.ShowSecond(fix);
            // Counts seconds in which memory was asked for, not the single requests.
            withMemory += requests.GetCount() != 0;
        }
        EXPECT_LE(withMemory, 8) << "of " << moments.size() << ": only searches for roads do";
    }
}

}  // namespace
