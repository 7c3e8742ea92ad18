/*
 * Calculates whole routes on small road nets built in code, or on the default map of TestRoute,
 * and checks the links, segments, progress, errors and log lines that come out. A test with roads
 * of its own builds a net, wraps it in a SampleMap, hands that to a TestRoute, then calls
 * Calculate(), or SetWaypoints() followed by Run(). For a recalculation PrepareRecalculation()
 * comes between the two, so that the vehicle becomes the start. Finished routes go to a cache that
 * the engines share, so tests that need a real search call ResetRouteCache() first. Counts in
 * m_log tell which way the calculation took inside.
 */
#include "SearchSys/src/Routing/Calculation/RouteCalculation.h"

#include <fstream>
#include <thread>

#include "SearchSys/src/Common/3DFile.h"
#include "tests/SearchSys/src/Routing/Calculation/TestVehicle.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

// Keeps what a calculation reports, so that a test can compare it afterwards or act in the middle
// of it through onProgress.
struct RecordedProgress final : IProgress {
    void NotifyStart() override { ++starts; }
    void SetRange(int32_t, int32_t) override {}
    void NotifyProgress(int32_t percent) override {
        percents.push_back(percent);
        // The percentage is stored before the callback runs, so the callback can tell from the
        // size of percents which report it is in. Without a callback the report is just recorded.
        if (onProgress) onProgress();
    }
    void NotifyComplete() override { ++ends; }

    int32_t starts = 0, ends = 0;
    std::vector<int32_t> percents;
    // Runs inside the calculation, which stands still until it returns. The cancel test uses this
    // to hold a search at a chosen report.
    std::function<void()> onProgress;
};

class RouteCalculationTest : public PlatformTest {
protected:
    // From one end of the town to the other.
    static std::vector<vec2i> GetTrip() { return {GetTownPlace({-900, -500}), GetTownPlace({900, 600})}; }

    // Tests move the time on with it instead of waiting, for example past the hour at which a road
    // closes.
    TestClock m_clock;
};
using RouteCalculationConcurrentTest = RouteCalculationTest;

TEST_F(RouteCalculationTest, TellsItsProgressOverAllLegs) {
    RecordedProgress progress;
    TRouteProgress scale;
    scale.Start(&progress);
    scale.Reset(3);
    // What comes in is the percentage of one phase of one leg, and what goes out is that of the
    // whole trip: with three legs, 50 here becomes 29.
    scale.ReportSearch(1, TRouteProgress::EPhase::ToStart, 50);
    scale.ReportSegments(50);
    EXPECT_EQ(progress.percents, (std::vector{0, 29, 75}));

    TestRoute route;
    // Forgets the reports of the bare scale above, so that the counts below belong to the engine's
    // run alone.
    progress = {};
    route.SetWaypoints({GetTrip()[0], GetTrip()[1], GetTownPlace({0, 0})});
    ASSERT_EQ(route.Run(&progress), TAlgErrors::None);
    EXPECT_EQ(std::pair(progress.starts, progress.ends), std::pair(1, 1));
    EXPECT_EQ(progress.percents.front(), 0);
    EXPECT_EQ(progress.percents.back(), 100);
    EXPECT_TRUE(route.engine->HasRoute(false));
    EXPECT_FALSE(route.engine->HasRoute(true));
    // Three waypoints make two legs, and each leg ends with an arrival, also the one at the stop
    // on the way.
    EXPECT_EQ(std::ranges::count(route.engine->GetPathSegments(), EManoeuvre::Arrival, &TPathSegment::kind), 2);
}

// The island is the row of links at 100 m north, which shares no junction with the block. The row
// at 500 m north begins where link 2 ends and so belongs to the block. Link 7 is the first one of
// the island, and the trip is tried in both directions.
TEST_F(RouteCalculationTest, AnIslandIsNotTriedAgainUntilTheWaypointsChange) {
    RouteNet net = MakeBlockNet();
    // Fewer would be taken for a gap in the map.
    for (double x = 500; x < 1550; x += 10) {
        net.Add({{x, 100}, {x + 10, 100}});
        net.Add({{x, 500}, {x + 10, 500}});
    }
    const SampleMap files(net);
    TestRoute route(files);
    for (const auto& [from, to] : {std::pair(0, 7), {7, 0}}) {
        EXPECT_EQ(route.Calculate({route.GetPlaceOnLink(from), route.GetPlaceOnLink(to)}), TAlgErrors::NoRoute);
        EXPECT_FALSE(route.engine->HasRoute(false));
        // After the failure the engine refuses to start for the same waypoints. The two log lines
        // counted below, one for each direction, show that no further search was made.
        EXPECT_FALSE(route.engine->StartRouteComputing(nullptr, false));
    }
    EXPECT_EQ(m_log.Count("DoSearchPath() failed second time!"), 2u);
    EXPECT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(6)}), TAlgErrors::None);
}

// The place lies 5 m from link 7, 20 m from link 8 and 25 m from link 5, which belongs to the
// block. Links 7 and 8 are joined to each other but not to the block, unless a case adds link 9
// from the end of 7 to the junction of 4, 5 and 6. Where 7 cannot be used in the direction of the
// trip, the route has to take 5.
TEST_F(RouteCalculationTest, WhereTheNearestRoadLeadsNowhereTheNextOneDoes) {
    using Mode = z48Api::IRoutePreferences;
    const struct {
        const char* what;
        std::function<void(RouteNet&)> change;  // of the roads beside the place, which are 7 and 8
        uint32_t mode;
        bool isReachedAt7, isLeftAt7;
    } cases[] = {
        {"joined to nothing else", [](RouteNet&) {}, Mode::FirstVehicle, false, false},
        {"on foot", [](RouteNet&) {}, Mode::Walking, false, false},
        {"nobody gets in",
         [](RouteNet& net) {
             // One way from link 7 to the block: the place can be left along 7, but a trip to it
             // has to end on 5.
             net.Add({{300, 380}, {400, 400}}).way = SampleLink::Forward;
         },
         Mode::FirstVehicle, false, true},
        {"nobody gets out",
         [](RouteNet& net) {
             // The same link the other way round, so 7 is good for arriving and 5 for setting out.
             net.Add({{300, 380}, {400, 400}}).way = SampleLink::Backward;
         },
         Mode::FirstVehicle, true, false},
        {"but on foot he does",
         [](RouteNet& net) {
             // A walker is not bound by the one-way rule, so the same road serves him in both
             // directions.
             net.Add({{300, 380}, {400, 400}}).way = SampleLink::Backward;
         },
         Mode::Walking, true, true},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        RouteNet net = MakeBlockNet();
        net.Add({{250, 380}, {300, 380}});
        net.Add({{250, 380}, {250, 360}});
        each.change(net);
        const SampleMap files(net);
        TestRoute route(files);
        route.choices.SetTransportMode(each.mode);
        // Each trip is calculated there and back, because the road for arriving and the road for
        // leaving are chosen separately.
        const vec2i place = net.GetPlace({270, 375}), far = route.GetPlaceOnLink(0);
        ASSERT_EQ(route.Calculate({far, place}), TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks().back(), each.isReachedAt7 ? 7 : 5);
        ASSERT_EQ(route.Calculate({place, far}), TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks().front(), each.isLeftAt7 ? 7 : 5);
        // Another road may have been chosen, but the position that the user gave must stay as it
        // is.
        EXPECT_EQ(route.engine->GetWaypoints().GetWaypoint(0)->position, place);

        // A vehicle there has a direction, which says nothing about the next road.
        route.SetWaypoints({far});
        // The vehicle is said to be on link 7, driving along it. Where the route has to begin on 5
        // instead, that direction must not be carried over, or it would rule out one way of
        // leaving 5.
        route.engine->PrepareRecalculation(
            place, {.startLink = route.GetLinkRef(7), .startDirection = TRouteRequest::EDirection::Along});
        ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks().front(), each.isLeftAt7 ? 7 : 5);
    }
}

// Link 7 lies 900 m east of the block, and link 8 lies 200 m east of it. Neither is joined to it.
// A waypoint on such a road must not be moved to the block to make an arrival possible.
TEST_F(RouteCalculationTest, NobodyIsLedToAFarRoadInPlaceOfOneThatNoWayLeadsTo) {
    RouteNet net = MakeBlockNet();
    net.Add({{1400, 500}, {1500, 500}});
    net.Add({{700, 400}, {800, 400}});
    const SampleMap files(net);
    TestRoute route(files);
    const vec2i islet = route.GetPlaceOnLink(7), far = route.GetPlaceOnLink(0);
    for (const std::vector<vec2i>& trip :
         {std::vector{far, islet}, {islet, far}, {far, route.GetPlaceOnLink(6), islet}}) {
        EXPECT_EQ(route.Calculate(trip), TAlgErrors::NoRoute);
        for (int32_t i = 0; i < std::ssize(trip); ++i) {
            const TWayPoint& waypoint = *route.engine->GetWaypoints().GetWaypoint(i);
            // After the failure the waypoint on the islet is still matched to link 7, and none of
            // the others has been moved there.
            EXPECT_EQ(route.GetLinkIndex(waypoint.match.link) == 7, trip[i] == islet);
        }
    }
    // On the near bank nobody has arrived at the hamlet across the river, but from there he may set out.
    EXPECT_EQ(route.Calculate({far, route.GetPlaceOnLink(8)}), TAlgErrors::NoRoute);
    EXPECT_EQ(route.Calculate({route.GetPlaceOnLink(8), far}), TAlgErrors::None);
    // To a place without a road it is far from any.
    ASSERT_EQ(route.Calculate({far, net.GetPlace({1450, 850})}), TAlgErrors::None);
    // The nearest roads, 7 and 8, are both cut off from the block. As the place is 350 m from the
    // nearer one, the route may end on link 2 instead.
    EXPECT_EQ(route.GetTravelledLinks().back(), 2);
}

// Three tiles from west to east, and a way round the middle one.
RouteNet MakeTileNet() {
    RouteNet net;
    net.Add({{100, 900}, {700, 900}});
    net.Add({{700, 900}, {1700, 900}});
    net.Add({{1700, 900}, {2200, 900}});
    net.Add({{700, 900}, {700, 1300}, {1700, 1300}, {1700, 900}});
    FinishRoads(net);
    return net;
}

// From 200 to 2100 the straight way measures 1900 m and the way round 2700 m. The limits of 2000
// and 2600 tell them apart with room for rounding.
TEST_F(RouteCalculationTest, GoesRoundAMissingTileUnlessThatIsToBeReported) {
    const RouteNet net = MakeTileNet();
    const SampleMap files(net);
    TestRoute route(files);
    const std::vector trip{net.GetPlace({200, 900}), net.GetPlace({2100, 900})};
    const TTileId middle = files.GetTileAt(net.GetPlace({1200, 900}), net.finestLevel);
    route.reader.RemoveTile(middle);
    ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
    // The route was found, yet the engine still tells that a tile was lacking, so the caller can
    // know that a better route may exist.
    EXPECT_TRUE(route.engine->IsTileMissing());
    EXPECT_GT(route.engine->GetPathSegments().back().distanceFromStart, 2600u);
    // The waypoints are the same as before. The detour must not come out of the cache now that the
    // tile is there.
    ASSERT_TRUE(route.reader.AddTile(middle));
    ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
    EXPECT_LT(route.engine->GetPathSegments().back().distanceFromStart, 2000u) << "the detour is not remembered";

    // The complete route has just been calculated. Without this the same request could be answered
    // from the cache, and the missing tile would never be met.
    CRoutingEngine::ResetRouteCache();
    route.reader.RemoveTile(middle);
    route.engine->SetReportMissingTiles(true);
    EXPECT_EQ(route.Calculate(trip), TAlgErrors::TileMissing);
    // Nothing has cleared the log since the test began, so a count of one also shows that the
    // silent detour above wrote no such line.
    EXPECT_EQ(m_log.Count("Tile missing ("), 1u);
    ASSERT_TRUE(route.reader.AddTile(middle));
    ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
    EXPECT_FALSE(route.engine->IsTileMissing());
    EXPECT_LT(route.engine->GetPathSegments().back().distanceFromStart, 2000u);
}

// A tile that is there but cannot be read is not treated like a missing one: the search ends with
// no route instead of going round.
TEST_F(RouteCalculationTest, ADamagedTileEndsTheRoutesThatMeetIt) {
    const RouteNet net = MakeTileNet();
    SampleMap files(net);
    std::string& roads = files.tiles.at(files.GetTileAt(net.GetPlace({1200, 900}), net.finestLevel)).roads;
    // The size stays the same and just the content is spoilt. This has to happen before the
    // TestRoute is made from the files.
    std::ranges::fill(roads, '\xFF');
    TestRoute route(files);
    EXPECT_EQ(route.Calculate({net.GetPlace({200, 900}), net.GetPlace({2100, 900})}), TAlgErrors::NoRoute);
    EXPECT_EQ(m_log.Count("ReadLinkRouteData() failed reading record"), 1u);
    EXPECT_TRUE(route.engine->GetPathLinks().empty());
    // This trip stays on link 0 in the west, so it succeeds with the damaged tile still in the
    // map.
    EXPECT_EQ(route.Calculate({net.GetPlace({200, 900}), net.GetPlace({400, 900})}), TAlgErrors::None);
}

// Lets the calculation run out of memory at one allocation after the other. Each failure must give
// the proper error, leave no half-made route and let the next calculation succeed.
TEST_F(RouteCalculationTest, EndsWithoutMemoryAtAnyStep) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    const std::vector trip{route.GetPlaceOnLink(0), route.GetPlaceOnLink(6)};
    ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
    const std::vector<int32_t> links = route.GetTravelledLinks();
    // With each pass one more allocation is granted, so the point of failure moves through the
    // whole calculation. The loop has no limit of its own and ends once enough is granted.
    for (int64_t granted = 0;; ++granted) {
        // The successful run before has left its route in the cache, and taking it from there
        // would skip the steps that are to fail.
        CRoutingEngine::ResetRouteCache();
        {
            HeapRefusal refusal(granted);
            // The waypoints are still those of the last Calculate(). The refusal ends with this
            // block, because the checks and the next calculation need memory themselves.
            CRouteCalculation(*route.engine).Execute();
        }
        if (route.engine->GetComputeResult() == TAlgErrors::None) break;
        ASSERT_EQ(route.engine->GetComputeResult(), TAlgErrors::NoMemoryForRoute) << granted;
        ASSERT_FALSE(route.engine->HasRoute(false));
        ASSERT_EQ(route.Calculate(trip), TAlgErrors::None) << granted;
    }
    EXPECT_EQ(route.GetTravelledLinks(), links);
}

// A complete run first shows how many reports there are. Then the same request is cancelled at one
// report after another, with the calculation held there until the cancel request has arrived.
TEST_F(RouteCalculationConcurrentTest, IsCancelledAtAnyMomentAndStartsAgainAtOnce) {
    TestRoute route;
    CRoutingEngine& engine = *route.engine;
    route.SetWaypoints(GetTrip());
    RecordedProgress whole;
    ASSERT_EQ(route.Run(&whole), TAlgErrors::None);
    const std::vector<int32_t> links = route.GetTravelledLinks();

    // The last reports come when all is done.
    for (size_t moment = 0; moment + 3 < whole.percents.size(); moment += 1 + moment / 4) {
        CRoutingEngine::ResetRouteCache();
        RecordedProgress progress;
        // At moment 0 the test does not wait for any report and cancels straight after the start.
        std::atomic<bool> isThere = moment == 0;
        progress.onProgress = [&] {
            // Moment 0 also holds the calculation at its first report. Otherwise a quick one might
            // finish before the cancel request and end with a route.
            if (progress.percents.size() != std::max<size_t>(moment, 1)) return;
            isThere = true;
            while (!engine.IsCancelRequested()) std::this_thread::yield();
        };
        ASSERT_TRUE(engine.StartRouteComputing(&progress, false));
        // The calculation is still held or has not reported yet, so a second start must be
        // refused.
        EXPECT_FALSE(engine.StartRouteComputing(nullptr, false));
        while (!isThere) std::this_thread::yield();
        engine.CancelAndWait();
        EXPECT_EQ(engine.GetComputeResult(), TAlgErrors::RouteCancelled) << moment;
        EXPECT_FALSE(engine.IsComputing() || engine.HasRoute(false));
        // The end is told exactly once for a cancelled run too, so whoever shows the progress can
        // close it.
        EXPECT_EQ(progress.ends, 1);
    }
    // The cancel request outlives CancelAndWait(), and Run() with true still meets it.
    // StartRouteComputing() begins afresh, as the loop below shows.
    EXPECT_EQ(route.Run(nullptr, true), TAlgErrors::RouteCancelled) << "the request stands";
    for (int32_t i = 0; i < 20; ++i) {
        // Each start follows at once when IsComputing() turns false, to catch an engine that
        // reports its end before it is ready for the next start.
        ASSERT_TRUE(engine.StartRouteComputing(nullptr, false));
        while (engine.IsComputing()) std::this_thread::yield();
    }
    EXPECT_EQ(route.GetTravelledLinks(), links);
}

// A second engine on the same reader calculates in the background while the first one works or the
// second is destroyed. The first must keep getting the links it got when it was alone.
TEST_F(RouteCalculationConcurrentTest, EnginesShareAMapAndMayGoWhileTheyCalculate) {
    TestRoute route;
    ASSERT_EQ(route.Calculate(GetTrip()), TAlgErrors::None);
    const std::vector<int32_t> links = route.GetTravelledLinks();
    for (int32_t i = 0; i < 10; ++i) {
        const std::unique_ptr<CRoutingEngine> other = CRoutingEngine::Create();
        ASSERT_TRUE(other->Init(&route.reader, nullptr, nullptr, route.reader.GetMapId()));
        // The waypoints go in backwards, so the other engine has a different request and cannot be
        // served by the route of the first.
        for (const int32_t end : {1, 0}) other->AddWaypoint(*route.engine->GetWaypoints().GetWaypoint(end));
        CRoutingEngine::ResetRouteCache();
        ASSERT_TRUE(other->StartRouteComputing(nullptr, false));
        // The value stays what it was. What matters is that it is set while the other engine is
        // calculating.
        route.engine->SetReferenceLatitude(route.engine->GetReferenceLatitude());
        // In odd passes the other engine is destroyed here, right after its start. In even ones it
        // goes after the first engine has calculated beside it.
        if (i % 2) continue;
        ASSERT_EQ(route.Calculate(GetTrip()), TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks(), links);
    }
}

// A reader set through one engine is seen by another: ofServer is given the reader of kept, and
// next then reads from it too. The objects are declared so that ofServer goes first and the
// readers last.
TEST_F(RouteCalculationTest, AMapThatWasOpenedAnewIsReadByTheNextRoute) {
    TestRoute kept;
    TestRoute next;
    EXPECT_EQ(next.engine->GetDBReader()->GetReader(), &next.reader);
    const std::unique_ptr<CRoutingEngine> ofServer = CRoutingEngine::Create();
    ASSERT_TRUE(ofServer->SetJSRReader(&kept.reader, kept.reader.GetMapId(), nullptr, false));
    EXPECT_EQ(next.engine->GetDBReader()->GetReader(), &kept.reader);
}

// A cached route is good for the same waypoints in the same order with the same choices, and just
// as long as no time condition on it changes.
TEST_F(RouteCalculationTest, TheLastRouteIsTakenForTheSameRequestWhileItIsValid) {
    RouteNet net = MakeBlockNet();
    const z48PSystemTime now = GetLocalTimeAfterSeconds(0);
    // The minute of the day ten minutes ahead. The seconds are dropped, so the closing is more
    // than nine and at most ten minutes away.
    const auto soon = static_cast<uint16_t>(60 * now.hour + now.minute + 10);
    net.links[1].conditions = {{SampleCondition::Closed, {.from = soon}}};
    const SampleMap files(net);
    TestRoute route(files);
    const vec2i a = route.GetPlaceOnLink(0), b = route.GetPlaceOnLink(2), c = route.GetPlaceOnLink(6);
    // Calculates the trip and tells whether the route came from the cache, which can be seen just
    // by a new line in the log.
    const auto isTaken = [&](const std::vector<vec2i>& trip) {
        const size_t before = m_log.Count("Route poped from cache!");
        EXPECT_EQ(route.Calculate(trip), TAlgErrors::None);
        EXPECT_TRUE(route.engine->HasRoute(false));
        return m_log.Count("Route poped from cache!") > before;
    };
    EXPECT_FALSE(isTaken({a, b, c}));
    EXPECT_TRUE(isTaken({a, b, c}));
    EXPECT_FALSE(isTaken({c, b, a}));
    route.choices.SetAvoidFerries(true);
    EXPECT_FALSE(isTaken({c, b, a}));

    EXPECT_FALSE(isTaken({a, b}));
    // Nine minutes on, link 1 is still open, and the route of three links, 0, 1 and 2, may be used
    // again.
    m_clock.AdvanceMs(9 * 60000);
    EXPECT_TRUE(isTaken({a, b}));
    EXPECT_EQ(route.GetTravelledLinks().size(), 3u);
    // Now eleven minutes have passed and link 1 is closed. The cached route is refused, and the
    // new one goes round by 0, 3, 5, 4 and 2.
    m_clock.AdvanceMs(2 * 60000);
    EXPECT_FALSE(isTaken({a, b}));
    EXPECT_EQ(route.GetTravelledLinks().size(), 5u);
}

TEST_F(RouteCalculationTest, DumpsItsLinksInTheOrderOfTravel) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(2)}), TAlgErrors::None);
    TempFolder folder;
    ASSERT_TRUE(route.engine->DumpPathLinks(z48PWString((folder / "links.txt").c_str())));
    std::stringstream text;
    text << std::ifstream(folder / "links.txt").rdbuf();
    EXPECT_TRUE(text.str().starts_with("2 " + std::string(64, '-') + "\r\nLinkOffset:\t"));
    EXPECT_NE(text.str().find("\r\nWaypointNum:\t32767\r\nLinkFlags:\t"), std::string::npos);
}

// A road of 12 km to the east and 20 km to the north, with a side road of 300 m at every kilometre.
RouteNet MakeLongRoad() {
    RouteNet net;
    // The corner is at kilometre 12: junction 5 is at (5000, 0) and junction 15 at (12000, 3000).
    const auto getJunction = [](int32_t km) { return vec2d(1000 * std::min(km, 12), 1000 * std::max(km - 12, 0)); };
    for (int32_t km = 0; km < 32; ++km) {
        const vec2d at = getJunction(km);
        // Main road and side road have different streets, and they change places at the corner.
        // The main road of kilometre km is link 2 * km, its side road the one after.
        net.Add({at, getJunction(km + 1)}).street = km >= 12;
        net.Add({at, at + (km < 12 ? vec2d(0, -300) : vec2d(300, 0))}).street = km < 12;
    }
    FinishRoads(net);
    return net;
}

// Makes two routes comparable with ==. Unused places in a line are zero. Times and the count of
// settled nodes are left out, since a mended route may differ in them, and the test compares those
// separately.
auto Summarise(const TRoute& route) {
    std::vector<std::array<int64_t, 6>> lines;
    for (const TPathSegment& at : route.segments) {
        lines.push_back({static_cast<int32_t>(at.kind), at.link, at.nextWaypoint, at.distance, at.distanceFromStart});
    }
    for (const TLinkPathData& at : route.links) {
        lines.push_back(
            {static_cast<int64_t>(at.link.GetKey()), at.IsAgainstLink(), at.nextTurn, at.waypoint, at.sameTurns});
    }
    lines.push_back({route.result.box.minX, route.result.box.minY, route.result.box.maxX, route.result.box.maxY});
    return lines;
}

// First a route from the astray position is calculated with no old one to build on. Then the whole
// trip is calculated from the start, and the vehicle leaves it for the side road at kilometre 1.
// The recalculation must give the same links and segments as the fresh route.
TEST_F(RouteCalculationTest, ARouteThatIsMendedOnTheWayEqualsANewOne) {
    const RouteNet net = MakeLongRoad();
    const SampleMap files(net);
    // Declared before the route, so that it outlives the engine that holds its address.
    TestVehicle vehicle;
    TestRoute route(files);
    CRoutingEngine& engine = *route.engine;
    engine.SetMatcher(&vehicle);
    const vec2i start = net.GetPlace({500, 0}), astray = net.GetPlace({1000, -200}), end = net.GetPlace({12000, 19500});
    const struct {
        const char* what;
        std::vector<vec2i> destinations;
        bool keepsOldLinks;
    } cases[] = {{"joins far ahead", {end}, true},
                 {"joins at a waypoint", {net.GetPlace({3500, 0}), end}, true},
                 {"is too short to be joined", {net.GetPlace({9500, 0})}, false}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        CRoutingEngine::ResetRouteCache();
        route.SetWaypoints(each.destinations);
        route.engine->PrepareRecalculation(astray, {});
        ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
        const auto expected = Summarise(engine.GetRoute());
        const uint32_t time = engine.GetPathSegments().back().timeFromStart;
        const uint32_t settled = engine.GetRoute().result.settledCount;

        std::vector trip = each.destinations;
        trip.insert(trip.begin(), start);
        // The trip is an ordinary request again, so what the recalculation before it has set is
        // cleared.
        engine.ClearRoutingInfo();
        ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
        const uint32_t oldDistance = engine.GetPathSegments().back().distanceFromStart;
        // The start has been passed and is dropped. The vehicle takes its place, which leaves the
        // same destinations as in the fresh calculation.
        engine.PassWaypoint();
        route.engine->PrepareRecalculation(astray, {});
        m_log.Clear();
        ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
        // Mending is tried in all three cases, also in the one where nothing of the old route can
        // be kept.
        EXPECT_EQ(m_log.Count("Recalculation radius 5000"), 1u);
        EXPECT_EQ(m_log.Count("Assert"), 0u);
        // The vehicle must be told the length of the old route, not of the one that replaces it.
        EXPECT_EQ(vehicle.oldTotals.distance, oldDistance);
        EXPECT_EQ(Summarise(engine.GetRoute()), expected);
        EXPECT_NEAR(engine.GetPathSegments().back().timeFromStart, time, 10);
        // Fewer settled nodes than in the fresh search show that part of the old route was kept
        // instead of searched again.
        EXPECT_EQ(engine.GetRoute().result.settledCount < settled, each.keepsOldLinks);
    }
}

// Whoever waits for the map server may have a route later.
TEST_F(RouteCalculationTest, AMissingTileWhereTheOldRouteGoesOnIsToldAsSuch) {
    const RouteNet net = MakeLongRoad();
    const SampleMap files(net);
    TestRoute route(files);
    ASSERT_EQ(route.Calculate({net.GetPlace({500, 0}), net.GetPlace({12000, 19500})}), TAlgErrors::None);
    route.engine->PassWaypoint();
    // The steps are short so that no tile on this stretch is left out. Several of them may name
    // the same tile.
    for (double x = 4000; x < 12000; x += 300) {
        route.reader.RemoveTile(files.GetTileAt(net.GetPlace({x, 0}), net.finestLevel));
    }
    route.engine->PrepareRecalculation(net.GetPlace({1000, -200}), {});
    EXPECT_EQ(route.Run(nullptr, true), TAlgErrors::NoRoute);
    // The result alone would look like a place that no road leads to. This flag tells the caller
    // that waiting may help.
    EXPECT_TRUE(route.engine->IsTileMissing());
}

// The vehicle is 3 m from where the route began, so the old route is taken from the cache although
// a recalculation was asked for.
TEST_F(RouteCalculationTest, AVehicleThatHasNotLeftTheStartKeepsItsRoute) {
    const RouteNet net = MakeLongRoad();
    const SampleMap files(net);
    TestRoute route(files);
    ASSERT_EQ(route.Calculate({net.GetPlace({500, 0}), net.GetPlace({9500, 0})}), TAlgErrors::None);
    const std::vector<int32_t> links = route.GetTravelledLinks();
    route.engine->PassWaypoint();
    route.engine->PrepareRecalculation(net.GetPlace({503, 0}), {});
    ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
    EXPECT_EQ(m_log.Count("Route poped from cache!"), 1u);
    EXPECT_EQ(route.GetTravelledLinks(), links);
    EXPECT_EQ(route.engine->GetWaypoints().GetCount(), 1);
    // The destination was waypoint 1 and is 0 since the start was passed. The links taken from the
    // cache must use the new number.
    EXPECT_EQ(route.engine->GetPathLinks().front().waypoint, 0);
    EXPECT_EQ(route.engine->GetPathLinks().back().waypoint, TWaypointMatchData::kNoNumber);
}

}  // namespace
