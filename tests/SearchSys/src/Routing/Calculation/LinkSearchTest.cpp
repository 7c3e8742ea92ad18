/*
 * Checks the route search on small road nets built in code and on the maps that a plain TestRoute
 * brings along. A net is altered first, then turned into map files by SampleMap and handed to
 * TestRoute, which takes preferences and waypoints before it calculates. Some tests compare the
 * travelled links, numbered in the order they were added to the net, and others compare the cost
 * with the least cost that RouteOracle finds. BareSearch serves the tests that run single passes
 * or helper classes by themselves. Later tests follow waypoints, recalculation from a vehicle's
 * position, and traffic supplied by TestVehicle.
 */
#include <gmock/gmock.h>

#include "SearchSys/src/Routing/Search/LegSearch.h"
#include "SearchSys/src/Routing/Search/PathBuilder.h"
#include "tests/SearchSys/src/Routing/Calculation/TestVehicle.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/RouteOracle.h"

namespace {

using Links = std::vector<int32_t>;
using Preferences = z48Api::IRoutePreferences;

class LinkSearchTest : public PlatformTest {
protected:
    // The weekday matters to the table of cases below: a turn forbidden on Tuesdays has to force a
    // detour, and one forbidden on Sundays must not.
    TestClock m_clock;  // a Tuesday morning
};

// The steps of a search, outside a calculation.
struct BareSearch {
    // The route needs at least two waypoints by now, since the leg dereferences waypoints 0 and 1
    // while the members are initialised. Preferences are handed over here too, so tests set them
    // before they build this.
    BareSearch(TestRoute& of, size_t bytes) : engine(*of.engine), memory(bytes) {}

    CRoutingEngine& engine;
    std::vector<uint8_t> memory;
    TRouteChoices choices{engine.GetPreferences()};
    std::atomic<bool> isCancelled = false;
    TRoute route;
    TRouteProgress progress;
    int64_t validity = 0;
    // Members are initialised in the order of their declaration, and the context is given the
    // memory, choices, route and progress above it. It therefore has to stay below them.
    TSearchContext context{*engine.GetDBReader(), choices,  nullptr, isCancelled, memory, route.info,
                           route.result,          progress, validity};
    TLeg leg{0, *engine.GetWaypoints().GetWaypoint(0), *engine.GetWaypoints().GetWaypoint(1), 1000};
};

// Runs the route and holds its cost between the oracle's least cost and that cost plus the
// tolerance. With a best cost of 10000 and a tolerance of 0.001, anything from 10000 to 10010
// passes.
void ExpectNearlyBest(TestRoute& route, const RouteOracle& oracle, double tolerance) {
    const std::optional<int64_t> best = oracle.FindLeastCost();
    const TAlgErrors result = route.Run();
    // Where the oracle knows no way at all, the run is still made but its result is not judged.
    if (!best) return;
    ASSERT_EQ(result, TAlgErrors::None);
    const std::optional<int64_t> cost = oracle.GetCostOfRoute();
    ASSERT_TRUE(cost) << "the route is broken or not allowed";
    // A route cheaper than the least cost would mean that search and oracle disagree about the
    // rules or the prices, so this bound is as telling as the upper one.
    EXPECT_GE(*cost, *best);
    EXPECT_LE(static_cast<double>(*cost), static_cast<double>(*best) * (1 + tolerance));
}

TEST_F(LinkSearchTest, FindsTheBestWayThroughTheTown) {
    TestRoute route;
    // The fixed seed starts the generator in the same state on every run, and the trace below
    // names the kind and both links of a trip that fails.
    std::mt19937 random(3);
    // Kind 0 is the fastest way by vehicle, 1 the shortest, 2 on foot, and 3 by vehicle without
    // tolls and motorways. Each setter is called for every kind, so nothing is left over from the
    // kind before.
    for (const int32_t kind : {0, 1, 2, 3}) {
        route.choices.SetRouteType(kind == 1 ? Preferences::Shortest : Preferences::Fastest);
        route.choices.SetTransportMode(kind == 2 ? Preferences::Walking : Preferences::FirstVehicle);
        route.choices.SetAvoidTollRoads(kind == 3);
        route.choices.SetAvoidMotorways(kind == 3);
        const RouteOracle oracle(route);
        for (int32_t i = 0; i < 15; ++i) {
            const int32_t from = oracle.PickOpenLink(random), to = oracle.PickOpenLink(random);
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", link " << from << " to " << to);
            // The fractions differ, so that even a trip whose two links are the same one has two
            // distinct ends.
            route.SetWaypoints({route.GetPlaceOnLink(from, 0.3), route.GetPlaceOnLink(to, 0.6)});
            ExpectNearlyBest(route, oracle, 0.001);
        }
    }
}

constexpr double kStep = 50;  // metres

// Its rows begin at the corner's x, where nothing joins them yet.
void AddStreetGrid(RouteNet& net, const vec2d& southWest, int32_t side) {
    // Each pass places the crossing at the east end of a row's piece and joins it to its
    // neighbours in the west and the south. A side of 16 gives 16 * 16 = 256 pieces along the rows
    // and 16 * 15 = 240 between them.
    for (int32_t row = 0; row < side; ++row) {
        for (int32_t column = 0; column < side; ++column) {
            // The first crossing lies one step east of the corner, so no street runs north at the
            // corner's own x. A caller can lay its own road there and meet the open ends of the
            // rows.
            const vec2d at = southWest + vec2d(kStep * (column + 1), kStep * row);
            // Rows 0, 4, 8 and so on are local roads and the others streets, which gives the grid
            // two classes of road.
            net.Add({at, at - vec2d(kStep, 0)}).roadClass = row % 4 ? SampleLink::Street : SampleLink::LocalRoad;
            if (row > 0) net.Add({at, at - vec2d(0, kStep)});
        }
    }
}

// Two grids of streets, 60 km apart, and a main road between them that has a junction every 50 metres.
RouteNet MakeTwoTowns() {
    RouteNet net;
    constexpr int32_t kSide = 16;
    constexpr double kFar = 60000;
    for (const double south : {0.0, kFar}) AddStreetGrid(net, {0, south}, kSide);
    // The road runs along x = 0 from the first row of the southern grid to 60800, past the last
    // northern row at 60750. Its pieces are as long as the rows are apart, so their ends fall on
    // the rows' open ends.
    for (double y = 0; y < kFar + kStep * kSide; y += kStep) {
        // Every third piece is drawn from north to south. A long stretch thus holds links of both
        // drawing directions, and whatever joins them into one step must keep track of which way
        // each is travelled.
        const bool isTurned = static_cast<int32_t>(y / kStep) % 3 == 0;
        net.Add({{0, isTurned ? y + kStep : y}, {0, isTurned ? y : y + kStep}}).roadClass = SampleLink::MainRoad;
    }
    FinishRoads(net);
    return net;
}

TEST_F(LinkSearchTest, TakesLongStretchesInOneStepAndTellsAllTheirLinks) {
    const RouteNet net = MakeTwoTowns();
    const SampleMap files(net);
    TestRoute route(files);
    const RouteOracle oracle(route);
    // Both places lie on the seventh row of their grid, halfway between the crossings at x = 400
    // and x = 450. The trip has to leave through small streets, take the main road and come back
    // into small streets.
    const vec2i south = net.GetPlace({425, 300}), north = net.GetPlace({425, 60300});
    // Going both ways shows that the joined stretches work from either end. The waypoints of the
    // second trip, from north to south, stay set for the single pass below.
    for (const std::vector<vec2i>& trip : {std::vector{south, north}, std::vector{north, south}}) {
        route.SetWaypoints(trip);
        ExpectNearlyBest(route, oracle, 0.01);

        EXPECT_EQ(m_log.Count("Assert"), 0u);
    }

    // One pass by itself, since this net is too thin for it to be trusted.
    BareSearch bare(route, 1 << 20);
    CRoadNetwork network(bare.context, bare.leg);
    CRoadHierarchy hierarchy(bare.context, bare.leg, CRoadHierarchy::EPass::Steep);
    CLinkSearch search(bare.context, bare.leg, network, hierarchy);
    ASSERT_EQ(search.Run(0), CLinkSearch::EOutcome::Found);
    TWay way = search.GetWay();
    // Counted before Expand, which replaces the joined steps in this same object by their links.
    // Between the towns lie about 60000 / 50 = 1200 pieces, so a gain of more than 100 steps
    // proves that stretches were taken whole.
    const size_t steps = way.steps.size();
    ASSERT_TRUE(CComposedLinks(bare.context.map, network).Expand(way));
    EXPECT_LT(steps + 100, way.steps.size());
    ASSERT_TRUE(CPathBuilder(bare.context, bare.leg, network, bare.route.connections).Build(way, bare.route.links));
    // The oracle prices the route held by the engine, so the links built by hand are copied there
    // first. A cost equal to the least one then also shows that the expansion has neither lost nor
    // doubled a link.
    EditRoute(*route.engine).links = bare.route.links;
    EXPECT_EQ(oracle.GetCostOfRoute(), oracle.FindLeastCost());

    // With the least memory the search of this net has to fail. The error then depends on the
    // leg's distance: 50000 still counts as short, and 50001 is long.
    BareSearch small(route, CLegSearch::kLeastBytes);
    for (const auto& [distance, error] :
         {std::pair(50000, TAlgErrors::ShortRouteTooLarge), {50001, TAlgErrors::LongRouteTooLarge}}) {
        small.leg.distance = distance;
        EXPECT_FALSE(CLegSearch(small.context, small.leg).DoSearchPath(small.route.links, small.route.connections));
        EXPECT_EQ(small.route.info.result, error);
    }
}

// Two towns face each other across a river, and the bridge that is free lies 15 km upstream.
TEST_F(LinkSearchTest, LeavesTheCorridorForTheOnlyWayAndForTheWayRoundAToll) {
    // Without the toll bridge the way upstream is the only one. With it there is a tempting short
    // way, 100 metres long, which the preferences ask to avoid.
    for (const bool hasTollBridge : {false, true}) {
        RouteNet net;
        constexpr int32_t kSide = 34;
        // The grids end at 50 * 33 = 1650 and the free bridge lies at 16650. From one place to the
        // other that makes 425 + 1350 + 15000 + 1800 + 15000 + 1350 + 425 = 35350 metres, although
        // they are 1800 apart.
        constexpr double kEast = 1800, kTop = kStep * (kSide - 1), kBridge = kTop + 15000, kPiece = 150;
        for (const double west : {0.0, kEast}) {
            AddStreetGrid(net, {west, 0}, kSide);
            // These bank roads start at the open west end of each grid's top row, which is how a
            // trip gets from the streets to the bridge upstream.
            for (double y = kTop; y < kBridge; y += kPiece) net.Add({{west, y}, {west, y + kPiece}});
        }
        for (double x = 0; x < kEast; x += kPiece) net.Add({{x, kBridge}, {x + kPiece, kBridge}});
        if (hasTollBridge) net.Add({{kStep * kSide, 0}, {kEast, 0}}).toll = true;
        FinishRoads(net);
        const SampleMap files(net);
        TestRoute route(files);
        route.choices.SetRouteType(Preferences::Shortest);
        route.choices.SetAvoidTollRoads(true);
        route.SetWaypoints({net.GetPlace({425, 300}), net.GetPlace({kEast + 425, 300})});

        BareSearch bare(route, 1 << 20);
        CRoadNetwork network(bare.context, bare.leg);
        CRoadHierarchy corridor(bare.context, bare.leg, CRoadHierarchy::EPass::Flat);
        CLinkSearch first(bare.context, bare.leg, network, corridor);
        const RouteOracle oracle(route);
        // Guards the test itself. If the flat pass already found the least cost, the full search
        // below would pass without ever having to look beyond the corridor. Finding nothing is
        // fine as well.
        if (first.Run(0) == CLinkSearch::EOutcome::Found) {
            ASSERT_GT(first.GetWay().cost, oracle.FindLeastCost()) << "the corridor is to hide the free bridge";
        }
        // The full search writes straight into the engine's route, because that is what the oracle
        // prices afterwards.
        ASSERT_TRUE(
            CLegSearch(bare.context, bare.leg).DoSearchPath(EditRoute(*route.engine).links, bare.route.connections));
        EXPECT_EQ(oracle.GetCostOfRoute(), oracle.FindLeastCost().value());
    }
}

// The direct way between two towns is a track, and the motorway begins 36 km behind.
TEST_F(LinkSearchTest, GoesBackToAMotorway) {
    RouteNet net;
    // The motorway can be joined at y = 0 and y = 66000 and nowhere between. Using it means 36 km
    // back, 1 km across, 66 km north and 1 km across again, 104 km in place of 30 km over the
    // unpaved road.
    constexpr double kTown = 36000, kGoal = kTown + 30000, kEast = -1000, kPiece = 500;
    for (const double south : {kTown, kGoal}) AddStreetGrid(net, {0, south}, 28);
    for (double y = 0; y < kGoal; y += kPiece) {
        net.Add({{0, y}, {0, y + kPiece}}).roadClass = y < kTown ? SampleLink::MainRoad : SampleLink::UnpavedRoad;
        net.Add({{kEast, y}, {kEast, y + kPiece}}).roadClass = SampleLink::Motorway;
    }
    for (const double y : {0.0, kGoal}) net.Add({{kEast, y}, {0, y}}).roadClass = SampleLink::MainRoad;
    FinishRoads(net);
    const SampleMap files(net);
    TestRoute route(files);
    route.SetWaypoints({net.GetPlace({425, kTown + 300}), net.GetPlace({425, kGoal + 300})});
    // No list of links is expected here. The oracle's least cost decides, and a search that never
    // looked far behind the start would miss it if the motorway is the cheaper way.
    ExpectNearlyBest(route, RouteOracle(route), 0.01);
}

// Whoever wants the shortest way would be led round corners by the better roads.
TEST_F(LinkSearchTest, TheShortestWayIsNotLedOffSmallRoads) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    for (const bool isShortest : {false, true}) {
        route.choices.SetRouteType(isShortest ? Preferences::Shortest : Preferences::Fastest);
        route.SetWaypoints({route.GetPlaceOnLink(0), route.GetPlaceOnLink(6)});
        // Built anew in each round, after the route type and the waypoints are set, as its choices
        // come from the engine's preferences at construction.
        const BareSearch bare(route, 10 << 20);
        CRoadHierarchy hierarchy(bare.context, bare.leg, CRoadHierarchy::EPass::Flat);
        const TLinkRef link = route.GetLinkRef(0);
        // Both stand for the same link and differ in their layer, so a difference in the answers
        // below can come from the layer alone.
        const TRoadLink street{.link = link, .layer = TRoadLink::kLocalLayer}, mainRoad{.link = link, .layer = 1};
        // The hierarchy judges by what has been settled and entered so far, so it is fed many
        // streets that each lead on to a better road before it is asked.
        for (int32_t i = 0; i < 20000; ++i) {
            hierarchy.Settle(FromStart, street);
            hierarchy.NoteEntered(FromStart, street, mainRoad);
        }
        // For the fastest way the local layer is closed by now: a street is no longer settled and
        // the main road may not lead back down to one. For the shortest way both stay allowed.
        EXPECT_EQ(hierarchy.Settle(FromStart, street), isShortest);
        EXPECT_EQ(hierarchy.Admits(FromStart, mainRoad, {link, TRoadLink::kLocalLayer}), isShortest);
    }
}

TEST_F(LinkSearchTest, ObeysTheMapAndThePreferences) {
    using Net = RouteNet&;
    const auto asItIs = [](Preferences&) {};
    const auto walks = [](Preferences& choices) { choices.SetTransportMode(Preferences::Walking); };
    // Link 1 joins the junctions at (200, 500) and (400, 500), and links 3, 5 and 4 lead round the
    // block between the same two. Closing link 1 or a turn at either end is therefore enough to
    // tell the two ways apart.
    const Links straight{0, 1, 2}, around{0, 3, 5, 4, 2};
    const struct {
        const char* what;
        // Runs on a fresh net before its map files are made, so no case can affect another.
        std::function<void(Net)> change;
        std::function<void(Preferences&)> choose;
        // The first and last entries also choose the links on which the waypoints are put. A trip
        // that stays on one link names it twice, as in {1, 1}.
        Links links;  // from the first one to the last
    } cases[] = {
        {"plain", [](Net) {}, asItIs, straight},
        {"one way", [](Net net) { net.links[1].way = SampleLink::Backward; }, asItIs, around},
        {"one way, on foot", [](Net net) { net.links[1].way = SampleLink::Backward; }, walks, straight},
        {"forbidden first turn",
         [](Net net) {
             // A turn is given as the link it comes from and the link it leads to, so this bans 0
             // to 1 and leaves 1 to 0 open.
             net.forbiddenTurns = {{0, 1}};
         },
         asItIs, around},
        {"forbidden last turn",
         [](Net net) {
             // Link 1 can still be entered here, but not left towards the goal. The search has to
             // give up a link that it has already reached.
             net.forbiddenTurns = {{1, 2}};
         },
         asItIs, around},
        {"forbidden turn, on foot",
         [](Net net) {
             net.forbiddenTurns = {{0, 1}};
         },
         walks, straight},
        {"forbidden on Sundays",
         [](Net net) {
             // The mask counts weekdays from Sunday at bit 0, so 1 is Sunday and 1 << 2 = 4 is
             // Tuesday. The test's clock makes the first idle and the second binding.
             net.forbiddenTurns = {{0, 1, SampleTimes{.weekdays = 1}}};
         },
         asItIs, straight},
        {"forbidden on Tuesdays",
         [](Net net) {
             net.forbiddenTurns = {{0, 1, SampleTimes{.weekdays = 4}}};
         },
         asItIs, around},
        {"closed today", [](Net net) { net.links[1].conditions = {{SampleCondition::Closed}}; }, asItIs, around},
        {"one way today", [](Net net) { net.links[1].conditions = {{SampleCondition::BackwardOnly}}; }, asItIs, around},
        {"turning round where the road ends",
         [](Net net) {
             // A car may not use the path at link 5, so link 3 becomes a dead end. The ban names
             // the move from 0 to 1 and not the one from 3 to 1, so driving into 3 and turning at
             // its end is allowed.
             net.forbiddenTurns = {{0, 1}}, net.links[5].roadClass = SampleLink::Path;
         },
         asItIs,
         {0, 3, 3, 1, 2}},
        {"round the block to a place behind",
         [](Net net) { net.links[1].way = SampleLink::Backward; },
         asItIs,
         {1, 3, 5, 4, 1}},
        {"ahead on one link", [](Net net) { net.links[1].way = SampleLink::Forward; }, asItIs, {1, 1}},
        {"residents only", [](Net net) { net.links[1].throughTraffic = false; }, asItIs, around},
        {"among residents", [](Net net) { net.links[0].throughTraffic = net.links[1].throughTraffic = false; }, asItIs,
         straight},
        {"a gate opens for residents",
         [](Net net) {
             // Banned in both directions, the junction counts as a gate, and a trip that starts on
             // the restricted link 0 may pass it. The next case bans one direction alone, and
             // there the ban holds for residents too.
             net.forbiddenTurns = {{0, 1}, {1, 0}}, net.links[0].throughTraffic = false;
         },
         asItIs, straight},
        {"a forbidden turn does not",
         [](Net net) {
             net.forbiddenTurns = {{0, 1}}, net.links[0].throughTraffic = false;
         },
         asItIs, around},
        {"no way but past residents",
         [](Net net) { net.links[1].throughTraffic = net.links[5].throughTraffic = false; }, asItIs, straight},
        {"along a footpath, on foot",
         [](Net net) { net.links[5].roadClass = net.links[4].roadClass = net.links[6].roadClass = SampleLink::Path; },
         walks,
         {2, 4, 6}},
        {"no way but through a pedestrian street",
         [](Net net) {
             // With link 5 closed to cars, the pedestrian street is the last way left and is then
             // allowed.
             net.links[1].roadClass = SampleLink::PedestrianArea, net.links[5].roadClass = SampleLink::Path;
         },
         asItIs, straight},
        {"to a pedestrian street, by road rather than over a footpath",
         [](Net net) {
             // The goal itself may lie in a pedestrian street, but that does not open the footpath
             // before it, however much shorter it is.
             net.links[2].roadClass = SampleLink::PedestrianArea, net.links[1].roadClass = SampleLink::Path;
         },
         asItIs, around},
        {"from beside an underpass, by car",
         [](Net net) { net.links[1].roadClass = SampleLink::Path, net.links[1].tunnel = true; }, asItIs, around},
        {"toll", [](Net net) { net.links[1].toll = true; }, asItIs, straight},
        {"toll avoided", [](Net net) { net.links[1].toll = true; }, [](Preferences& c) { c.SetAvoidTollRoads(true); },
         around},
        {"toll, which walkers don't pay", [](Net net) { net.links[1].toll = true; },
         [](Preferences& c) { c.SetAvoidTollRoads(true), c.SetTransportMode(Preferences::Walking); }, straight},
        {"toll everywhere", [](Net net) { net.links[1].toll = net.links[5].toll = true; },
         [](Preferences& c) { c.SetAvoidTollRoads(true); }, straight},
        {"a ferry is waited for", [](Net net) { net.links[1].roadClass = SampleLink::Ferry; }, asItIs, around},
        {"but it is the shortest", [](Net net) { net.links[1].roadClass = SampleLink::Ferry; },
         [](Preferences& c) { c.SetRouteType(Preferences::Shortest); }, straight},
        {"two links between the same junctions",
         [](Net net) {
             // The new link is number 7 and runs from east to west, so the trip takes it against
             // its drawing. With two links between the same junctions, the right one can't be told
             // from the junctions alone.
             net.links[1].way = SampleLink::Backward, net.Add({{400, 500}, {300, 550}, {200, 500}});
         },
         asItIs,
         {0, 7, 2}},
        {"back over the twin of a link",
         [](Net net) {
             // Link 2 can be driven from its east end alone. Link 7 leads to that end, and coming
             // back over link 2 is a turn on to another link, not a turning round on the same one.
             net.links[2].way = SampleLink::Backward, net.Add({{400, 500}, {450, 550}, {500, 500}});
         },
         asItIs,
         {1, 7, 2}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        RouteNet net = MakeBlockNet();
        each.change(net);
        const SampleMap files(net);
        TestRoute route(files);
        each.choose(route.choices);
        // A failed calculation ends the whole test, since no links could be compared, while a
        // wrong list of links lets the remaining cases run.
        ASSERT_EQ(route.Calculate(
                      {route.GetPlaceOnLink(each.links.front(), 0.3), route.GetPlaceOnLink(each.links.back(), 0.6)}),
                  TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks(), each.links);
    }
}

TEST_F(LinkSearchTest, TellsEachLinkAndTheSideRoadsBehindIt) {
    RouteNet net = MakeBlockNet();
    net.links[1].toll = true;
    net.links[0].throughTraffic = false;
    // The trip runs from link 2 to link 0 and passes the junctions from east to west. One change
    // serves each flag expected below: a toll on 1, residents on 0, a wrong way on 3, a forbidden
    // turn to 4 and a short stub.
    net.links[3].way = SampleLink::Backward;
    net.forbiddenTurns = {{2, 4}};
    net.Add({{400, 500}, {400, 515}});
    const SampleMap files(net);
    TestRoute route(files);
    route.engine->GetPreferences().buildsSegments = false;
    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(2), route.GetPlaceOnLink(0)}), TAlgErrors::None);

    const TRoute& found = route.engine->GetRoute();
    // The links are stored from the goal back to the start, so index 2 is the start and index 0
    // the goal.
    ASSERT_EQ(found.links.size(), 3u);
    EXPECT_TRUE(found.segments.empty());
    EXPECT_TRUE(found.info.isEndRestricted);
    const auto describe = [&](const TLinkPathData& link) {
        // Keyed by the link's number, so the comparison does not depend on the order in which a
        // junction's roads are stored.
        std::map<int32_t, int32_t> sideRoads;
        for (const TConLinkInfo& at :
             std::span(found.connections).subspan(link.firstConnection, link.connectionCount)) {
            sideRoads[route.GetLinkIndex(at.link)] = at.flags;
        }
        return std::tuple(int32_t{link.waypoint}, int32_t{link.flags}, link.time, int32_t{link.speed}, sideRoads);
    };
    using SideRoads = std::map<int32_t, int32_t>;
    using enum TLinkPathData::EFlags;
    // The roads are those at the end where the link is left, and the road the route itself takes
    // is among them with no flags: 1 here, and 0 for the next link.
    EXPECT_EQ(describe(found.links[2]),
              std::tuple(0, int32_t{AgainstLink}, 0, 24,
                         SideRoads{{1, 0}, {4, TConLinkInfo::ForbiddenTurn}, {7, TConLinkInfo::Stub}}));
    // The number 32767 marks a link that holds no waypoint.
    EXPECT_EQ(describe(found.links[1]),
              std::tuple(32767, AgainstLink | TollRoad, 10, 24, SideRoads{{0, 0}, {3, TConLinkInfo::WrongWay}}));
    EXPECT_EQ(describe(found.links[0]), std::tuple(1, AgainstLink | Restricted, 2, 24, SideRoads{}));
}

// The sample's maps have none of these.
TEST_F(LinkSearchTest, KnowsRulesThatReachOverSeveralLinks) {
    TestRoute route;
    route.SetWaypoints({route.GetPlaceOnLink(0), route.GetPlaceOnLink(1)});
    // No search runs here and so it gets no memory. The waypoints set above are still needed to
    // build the leg.
    BareSearch search(route, 0);
    CRoadNetwork network(search.context, search.leg);
    std::array<TRoadLink, 5> roads;
    for (uint32_t i = 0; i < roads.size(); ++i) roads[i].link = {i, {}}, roads[i].length = 40;
    const std::array<const TRoadLink*, 5> trail{&roads[0], &roads[1], &roads[2], &roads[3], &roads[4]};
    const auto isForbidden = [&](size_t on, uint32_t word, size_t first, size_t second, bool isRelaxed = false) {
        // Both entries name the same links, but the first one is for the other vehicle. An answer
        // of true shows that the check reads on past an entry that does not apply.
        TCdmEntry entries[2]{};
        for (TCdmEntry& entry : entries) entry.first = roads[first].link, entry.second = roads[second].link;
        entries[0].word = TRestriction::ForSecondVehicle | TRestriction::OnTheWayThere;
        entries[1].word = static_cast<uint16_t>(word | TRestriction::ForFirstVehicle);
        roads[on].restrictions = entries;
        roads[on].restrictionCount = 2;
        const bool answer = CTurnRestrictions(network, isRelaxed).IsMoveForbidden(trail, {});
        // The entries live on this call's stack. Setting the count back to 0 keeps the road from
        // leading later checks to an array that is gone.
        roads[on].restrictionCount = 0;
        return answer;
    };
    constexpr uint32_t kThere = TRestriction::OnTheWayThere, kBack = TRestriction::OnTheWayBack;
    constexpr uint32_t kOverTwo = kThere | TRestriction::HasSecondLink;
    EXPECT_TRUE(isForbidden(3, kThere | TRestriction::IsSimple, 4, 0));
    // A relaxed check lets the simple ban pass that held in the line before.
    EXPECT_FALSE(isForbidden(3, kThere | TRestriction::IsSimple, 4, 0, true));
    EXPECT_FALSE(isForbidden(3, kThere | TRestriction::IsRemark, 4, 0));
    EXPECT_FALSE(isForbidden(3, kBack, 4, 0));
    // The bits from 12 up tell how many links lie between the road that holds the rule and the
    // second link. With 1, roads[2] lies between 3 and 1, so the rule fits link 1 and not 0. With
    // 2, it fits link 0.
    EXPECT_TRUE(isForbidden(3, kOverTwo | 1 << 12, 4, 1));
    EXPECT_FALSE(isForbidden(3, kOverTwo | 1 << 12, 4, 0));
    EXPECT_TRUE(isForbidden(3, kOverTwo | 2 << 12, 4, 0));

    EXPECT_FALSE(isForbidden(4, kBack, 1, 0));
    // The rule for the way back reaches from road 4 to road 1 over roads 2 and 3. It holds once
    // both are one-way and 40 long, and no longer when one of them measures 50.
    roads[2].oneWay = roads[3].oneWay = TRoadLink::OnlyAlong;
    EXPECT_TRUE(isForbidden(4, kBack, 1, 0)) << "a loop within the junction";
    roads[2].length = 50;
    EXPECT_FALSE(isForbidden(4, kBack, 1, 0));
}

TEST_F(LinkSearchTest, GoesOnFromAWaypointAsItHasArrivedUnlessTheRoadEndsThere) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    const auto at = [&](int32_t link) { return route.GetPlaceOnLink(link); };
    ASSERT_EQ(route.Calculate({at(0), at(1), at(1), at(3)}), TAlgErrors::None);
    // Link 3 meets link 1 at the end from which the car came, yet it goes on over 4 and 5 because
    // it may not turn at the waypoint. Link 1 is listed once for arriving and once for leaving.
    EXPECT_EQ(route.GetTravelledLinks(), (Links{0, 1, 1, 4, 5, 3}));
    std::vector<int32_t> numbers;
    for (const TLinkPathData& link : route.engine->GetPathLinks()) numbers.push_back(link.waypoint);
    // Again from the goal to the start. Waypoint 2 lies on the same place as waypoint 1 and adds
    // no link, so its number doesn't appear.
    EXPECT_THAT(numbers, testing::ElementsAre(3, 32767, 32767, 1, 1, 0));
    EXPECT_FALSE(route.engine->GetRoutingInfo().hasDroppedDirections);

    ASSERT_EQ(route.Calculate({at(0), at(2), route.GetPlaceOnLink(2, 0.2), at(1)}), TAlgErrors::None);
    // The three legs are 0, 1, 2, then 2, 2, then 2, 1. The third waypoint lies behind the car on
    // link 2, so it drives to the end of that road, turns there and comes back.
    EXPECT_EQ(route.GetTravelledLinks(), (Links{0, 1, 2, 2, 2, 2, 1}));
    EXPECT_FALSE(route.engine->GetRoutingInfo().hasDroppedDirections) << "that is about the start";
}

TEST_F(LinkSearchTest, TurnsRoundAtAWaypointOnFootAndWhereThereIsNoOtherWayOn) {
    for (const bool leadsAway : {false, true}) {
        RouteNet net = MakeBlockNet();
        // These one-way rules close the way on beyond link 1, so a vehicle that arrives there can
        // neither round the block nor use link 2. Turning at the waypoint is then allowed to it as
        // well.
        if (leadsAway) {
            for (const int32_t link : {4, 5, 6}) net.links[link].way = SampleLink::Forward;
            net.links[2].way = SampleLink::Backward;
        }
        const SampleMap files(net);
        TestRoute route(files);
        for (const uint32_t mode : {Preferences::FirstVehicle, Preferences::Walking}) {
            route.choices.SetTransportMode(mode);
            const std::vector trip{route.GetPlaceOnLink(0), route.GetPlaceOnLink(1, 0.2), route.GetPlaceOnLink(0)};
            ASSERT_EQ(route.Calculate(trip), TAlgErrors::None);
            const bool turns = leadsAway || mode == Preferences::Walking;
            EXPECT_EQ(route.GetTravelledLinks(), turns ? (Links{0, 1, 1, 0}) : (Links{0, 1, 1, 4, 5, 3, 0}));
        }
    }
}

TEST_F(LinkSearchTest, StaysAmongTheCandidatesJustBeforeAJunction) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    // Declared before the route and thus destroyed after it, because the engine is given a pointer
    // to it and asks it again at each run.
    TestVehicle vehicle;
    TestRoute route(files);
    route.engine->SetMatcher(&vehicle);
    // The waypoints hold just the goal here, as the start comes from PrepareRecalculation, which
    // has to be called before Run.
    const auto recalculate = [&](int32_t candidateDistance) {
        route.SetWaypoints({route.GetPlaceOnLink(2)});
        route.engine->PrepareRecalculation(route.GetPlaceOnLink(0, 0.9),
                                           {.startDirection = TRouteRequest::EDirection::Along,
                                            .needsCandidate = true,
                                            .candidateDistance = candidateDistance});
        EXPECT_EQ(route.Run(nullptr, true), TAlgErrors::None);
        return route.GetTravelledLinks();
    };
    EXPECT_EQ(recalculate(20), (Links{0, 1, 2})) << "there are none";
    vehicle.candidates = {route.GetLinkRef(3)};
    // The place lies a tenth of link 0 before the junction. That is within 20, so the way must
    // begin with the candidate link 3 although it is longer. It is not within 5, so the candidates
    // then don't count.
    EXPECT_EQ(recalculate(20), (Links{0, 3, 5, 4, 2}));
    EXPECT_EQ(recalculate(5), (Links{0, 1, 2}));
}

TEST_F(LinkSearchTest, WhoWalksTakesTheUnderpassThatHeStandsAt) {
    RouteNet net = MakeBlockNet();
    net.links[1].roadClass = SampleLink::Path;
    net.links[1].tunnel = true;
    const SampleMap files(net);
    TestRoute route(files);
    route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(2)}), TAlgErrors::None);
    // The same underpass sends a car round the block in the table above.
    EXPECT_EQ(route.GetTravelledLinks(), (Links{0, 1, 2}));
}

TEST_F(LinkSearchTest, AVehicleGoesOnInItsDirectionAlsoAmongResidents) {
    RouteNet net = MakeBlockNet();
    for (const int32_t link : {0, 1, 3, 4, 5, 6}) net.links[link].throughTraffic = false;
    const SampleMap files(net);
    TestRoute route(files);
    route.SetWaypoints({route.GetPlaceOnLink(2)});
    // The place is near the end of link 5 that leads to link 4, and driving on against the link
    // takes the car away from it. The route keeps to that direction, although the whole block is
    // for residents.
    route.engine->PrepareRecalculation(route.GetPlaceOnLink(5, 0.9),
                                       {.startDirection = TRouteRequest::EDirection::Against});
    ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
    EXPECT_EQ(route.GetTravelledLinks(), (Links{5, 3, 1, 2}));
    EXPECT_FALSE(route.engine->GetRoutingInfo().hasDroppedDirections);
}

TEST_F(LinkSearchTest, ARouteThatIsMetAtAWaypointGoesOnFromThereWithoutTurning) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    const auto at = [&](int32_t link) { return route.GetPlaceOnLink(link); };
    ASSERT_EQ(route.Calculate({at(0), at(1), at(2)}), TAlgErrors::None);
    // The waypoint on link 1 is still ahead after this, which is why link 1 appears twice in the
    // new route, up to it and on from it.
    route.engine->PassWaypoint();
    route.engine->PrepareRecalculation(at(3), {.radius = 2000});
    ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
    EXPECT_EQ(route.GetTravelledLinks(), (Links{3, 1, 1, 2}));
}

// The waypoint lies on the road between two junctions. The old route came to it from the west.
TEST_F(LinkSearchTest, AWaypointIsReachedFromTheOtherSideWhereThatIsShorter) {
    RouteNet net;
    net.Add({{0, 800}, {100, 800}});
    net.Add({{100, 800}, {600, 800}});
    net.Add({{100, 800}, {100, 100}});
    net.Add({{600, 800}, {600, 100}});
    net.Add({{100, 100}, {600, 100}});
    net.Add({{600, 800}, {600, 900}});
    const SampleMap files(net);
    TestRoute route(files);
    const auto at = [&](int32_t link) { return route.GetPlaceOnLink(link); };
    ASSERT_EQ(route.Calculate({at(0), at(1), at(4)}), TAlgErrors::None);
    EXPECT_EQ(route.GetTravelledLinks(), (Links{0, 1, 1, 3, 4}));
    route.engine->PassWaypoint();
    route.engine->PrepareRecalculation(at(5), {.radius = 9000});
    ASSERT_EQ(route.Run(nullptr, true), TAlgErrors::None);
    // To reach the waypoint from the west as before, the car would first drive 700 + 500 + 700 =
    // 1900 metres over links 3, 4 and 2. It comes from the east instead and leaves by link 2,
    // still without turning.
    EXPECT_EQ(route.GetTravelledLinks(), (Links{5, 1, 1, 2, 4}));
}

TEST_F(LinkSearchTest, OnAJunctionAnyOfItsRoadsWillDo) {
    RouteNet net = MakeBlockNet();
    net.links[1].roadClass = SampleLink::MainRoad;
    // The main road is the link that the junction is matched to, but it may not be driven from
    // (400, 500) to (200, 500). Bound to that link, either trip below would need a detour.
    net.links[1].way = SampleLink::Forward;
    const SampleMap files(net);
    TestRoute route(files);
    ASSERT_EQ(route.Calculate({net.GetPlace({200, 500}), route.GetPlaceOnLink(0)}), TAlgErrors::None);
    EXPECT_EQ(route.engine->GetWaypoints().GetWaypoint(0)->match.link, route.GetLinkRef(1));
    // The match stays on link 1 while the way is just the 50 metres to the place on link 0, so the
    // trip may begin on another road of the junction.
    EXPECT_NEAR(route.engine->GetPathSegments().back().distanceFromStart, 50, 3);

    ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(2), net.GetPlace({400, 500})}), TAlgErrors::None);
    EXPECT_EQ(route.engine->GetWaypoints().GetWaypoint(1)->match.link, route.GetLinkRef(1));
    EXPECT_NEAR(route.engine->GetPathSegments().back().distanceFromStart, 50, 3);
}

TEST_F(LinkSearchTest, TheTimeOfARouteDoesNotDependOnWhatItWasChosenFor) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestRoute route(files);
    std::vector<uint32_t> times;
    for (const uint32_t type : {Preferences::Fastest, Preferences::Shortest}) {
        route.choices.SetRouteType(type);
        ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(2)}), TAlgErrors::None);
        // The times can be compared because both types take the same links.
        EXPECT_EQ(route.GetTravelledLinks(), (Links{0, 1, 2}));
        times.push_back(route.engine->GetPathSegments().back().timeFromStart);
    }
    EXPECT_EQ(times[0], times[1]);
}

// The way round the jam is 200 metres longer.
TEST_F(LinkSearchTest, StaysInAJamThatCostsLessThanTheWayRoundIt) {
    constexpr int32_t kJam = 10;  // links
    RouteNet net;
    for (int32_t i = 0; i < kJam; ++i) net.Add({{200.0 + 50 * i, 500}, {250.0 + 50 * i, 500}});
    net.Add({{0, 500}, {200, 500}});
    net.Add({{700, 500}, {720, 500}});
    // The way round measures 100 + 500 + 100 = 700 metres against 500 through the jam. At a factor
    // of 0.8 the jam costs as much as 500 / 0.8 = 625 metres and is kept, at 0.2 as much as 2500
    // and is left.
    net.Add({{200, 500}, {200, 400}, {700, 400}, {700, 500}});
    const SampleMap files(net);
    TestVehicle vehicle;
    TestRoute route(files);
    route.engine->SetMatcher(&vehicle);
    route.choices.SetUseTraffic(true);
    vehicle.messages = {{80, {7, 8}, u"Slow", {}}};
    const struct {
        float factor;
        uint32_t mode;
        uint32_t type;
        // Through the jam there are its 10 links and the two at the ends, 12 in all. Round it
        // there are 3: links 10, 12 and 11. A walker looking for the shortest way is not moved by
        // the factor.
        size_t count;
    } kCases[] = {{0.8f, Preferences::FirstVehicle, Preferences::Fastest, kJam + 2},
                  {0.2f, Preferences::FirstVehicle, Preferences::Fastest, 3},
                  {0.2f, Preferences::Walking, Preferences::Shortest, kJam + 2}};
    for (const auto& [factor, mode, type, count] : kCases) {
        SCOPED_TRACE(testing::Message() << factor << ", mode " << mode);
        route.choices.SetTransportMode(mode);
        route.choices.SetRouteType(type);
        vehicle.blocks.clear();
        for (int32_t i = 0; i < kJam; ++i) {
            vehicle.blocks.push_back({.link = route.GetLinkRef(i), .reduceFactor = factor, .message = 0});
        }
        // Put in order of their link references, which need not follow the numbers of the links in
        // the net.
        std::ranges::sort(vehicle.blocks, {}, &TRoadBlock::link);
        // The same trip is asked for again under other blocks, so nothing kept from an earlier
        // calculation may answer it.
        CRoutingEngine::ResetRouteCache();
        ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(kJam), route.GetPlaceOnLink(kJam + 1)}), TAlgErrors::None);
        EXPECT_EQ(route.GetTravelledLinks().size(), count);
    }
}

// Of a bridge, round which the way is three kilometres longer: at walking pace it would be quicker.
TEST_F(LinkSearchTest, LeadsDriversOverAClosedRoadOnlyWhereThereIsNoOther) {
    // The link is filled in below, once the map exists. The two differ in whether the block points
    // to a message, and a driver must be kept off in both cases.
    const TRoadBlock untold, told = {.link = {}, .reduceFactor = 0, .message = 0};
    const Links over{0, 1, 2}, around{0, 3, 2};
    const struct {
        const char* what;
        TRoadBlock block;
        int32_t mode;
        bool hasWayRound;
        Links links;
    } kCases[] = {{"without a message", untold, Preferences::FirstVehicle, true, around},
                  {"with its message", told, Preferences::FirstVehicle, true, around},
                  {"on foot", told, Preferences::Walking, true, over},
                  {"the only road", told, Preferences::FirstVehicle, false, over}};
    for (const auto& each : kCases) {
        RouteNet net;
        net.Add({{0, 500}, {200, 500}});
        // These 15 metres take about 11 seconds at 5 km/h, far less than the 3015 metres round. A
        // closed road that was merely priced as very slow would still be chosen, so the expected
        // detour needs more than a low speed.
        net.Add({{200, 500}, {215, 500}});
        net.Add({{215, 500}, {400, 500}});
        if (each.hasWayRound) net.Add({{200, 500}, {200, 2000}, {215, 2000}, {215, 500}});
        const SampleMap files(net);
        TestVehicle vehicle;
        TestRoute route(files);
        route.engine->SetMatcher(&vehicle);
        route.choices.SetUseTraffic(true);
        vehicle.messages = {{0, {7, 8}, u"Closed", {}}};
        vehicle.blocks = {each.block};
        vehicle.blocks[0].link = route.GetLinkRef(1);
        for (const auto type : {Preferences::Fastest, Preferences::Shortest}) {
            SCOPED_TRACE(testing::Message() << each.what << ", route type " << type);
            route.choices.SetRouteType(type);
            route.choices.SetTransportMode(each.mode);
            CRoutingEngine::ResetRouteCache();
            ASSERT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(2)}), TAlgErrors::None);
            EXPECT_EQ(route.GetTravelledLinks(), each.links);
        }
    }
}

TEST_F(LinkSearchTest, AvoidsRoadBlocksAndTellsTheDelayOfThoseItPasses) {
    const RouteNet net = MakeBlockNet();
    const SampleMap files(net);
    TestVehicle vehicle;
    TestRoute route(files);
    CRoutingEngine& engine = *route.engine;
    engine.SetMatcher(&vehicle);
    vehicle.messages = {{80, {7, 8}, u"Slow", {}}};
    // Replaces all blocks and returns the number of links: 3 means straight over link 1, and 5
    // means round the block.
    const auto calculate = [&](std::vector<TRoadBlock> blocks, bool usesTraffic) {
        vehicle.blocks = std::move(blocks);
        route.choices.SetUseTraffic(usesTraffic);
        CRoutingEngine::ResetRouteCache();
        EXPECT_EQ(route.Calculate({route.GetPlaceOnLink(0), route.GetPlaceOnLink(2)}), TAlgErrors::None);
        return route.GetTravelledLinks().size();
    };
    const TLinkRef link = route.GetLinkRef(1);
    EXPECT_EQ(calculate({{.link = link}}, true), 5u);
    EXPECT_EQ(calculate({{.link = link}}, false), 3u);
    const TRoadBlock forOthers = {.link = link, .vehicles = TRoadBlock::SecondVehicle};
    EXPECT_EQ(calculate({forOthers}, true), 3u);
    EXPECT_EQ(calculate({{.link = link, .reduceFactor = 0.1f, .message = 0}}, true), 5u);
    // The first block on the link is for other vehicles, and the second one must still be found
    // behind it.
    EXPECT_EQ(calculate({forOthers, {.link = link, .reduceFactor = 0.1f, .message = 0}}, true), 5u);

    EXPECT_EQ(calculate({forOthers, {.link = link, .reduceFactor = 0.75f, .message = 0, .tmcClass = 3}}, true), 3u);
    EXPECT_TRUE(engine.GetRoutingInfo().hasAppliedTraffic);
    ASSERT_TRUE(engine.ComputeTraffic());
    // The reference is read again after the later calls of ComputeTraffic, so the test relies on
    // these leaving the list of links in place.
    const TLinkPathData& slow = engine.GetPathLinks()[1];
    // The link's speed of 24 times the factor of 0.75.
    EXPECT_EQ(slow.speed, 18);
    EXPECT_TRUE(slow.flags & TLinkPathData::RoadBlock);
    const std::optional<TTrafficEvent> event = engine.GetSegmentInfo(0);
    ASSERT_TRUE(event);
    // The delay is the share 1 - factor of the link's time: a quarter at 0.75, and half once the
    // factor is 0.5. The place comes from the message, and class 3 of the block is told as 2.
    EXPECT_EQ(std::tuple(event->length, event->delay, event->position, event->trafficClass, event->message),
              std::tuple(slow.distance, slow.time / 4, vec2i(7, 8), 2, 0));
    EXPECT_FALSE(engine.GetSegmentInfo(1));

    // No new calculation follows. ComputeTraffic alone has to bring the delay and the text of the
    // existing route up to date.
    vehicle.blocks[1].reduceFactor = 0.5f;
    vehicle.messages[0].text = u"Very slow";
    ASSERT_TRUE(engine.ComputeTraffic());
    EXPECT_EQ(engine.GetSegmentInfo(0).value().delay, slow.time / 2);
    EXPECT_EQ(engine.GetPathSegments()[0].trafficText, u"Very slow");

    vehicle.blocks[1].tmcClass = 4;
    ASSERT_TRUE(engine.ComputeTraffic());
    EXPECT_FALSE(engine.GetSegmentInfo(0)) << "it is no longer what the manoeuvre tells of";
    EXPECT_EQ(engine.GetPathSegments()[0].trafficClass, -1);
}

}  // namespace
