/*
 * Checks which link a waypoint is matched to, by distance, street name, means of transport and
 * where the paths nearby lead. Each net has a few links placed by metres, so the distances can be
 * worked out from the coordinates. The tests that tell links apart by name use a local enum in the
 * order of the Add() calls, so both must be changed together. Match() goes through
 * SetWaypointData() and fills in texts as well, while the other tests set waypoints on the route
 * and read the match back from the engine.
 */
#include "SearchSys/src/Routing/Calculation/WaypointMatcher.h"

#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/CardTexts.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/RouteNet.h"

namespace {

class WaypointMatcherTest : public PlatformTest {
protected:
    // Link 0 has three sections of 100, 200 and 100 m. Link 1 is 150 m long, lies to the east of
    // it and has the other street name.
    static RouteNet MakeNet() {
        RouteNet net;
        net.Add({{100, 100}, {200, 100}, {200, 300}, {300, 300}});
        net.Add({{300, 100}, {300, 250}}).street = 1;
        return net;
    }

    TWayPoint Match(const vec2d& metres, const char16_t* street) {
        TWayPoint waypoint;
        waypoint.position = m_net.GetPlace(metres);
        waypoint.SetText(CBaseWaypoint::Street, street);
        EXPECT_TRUE(m_route.engine->SetWaypointData(waypoint, {.names = true}));
        return waypoint;
    }

    // The map is made from the net and the route from the map, so these three must stay in this
    // order.
    const RouteNet m_net = MakeNet();
    const SampleMap m_files{m_net};
    TestRoute m_route{m_files};
};

// The place is 20 m east of the middle section of link 0 and 80 m from link 1. Its foot is 50 m up
// that section, so 100 + 50 = 150 m lie behind it and 150 + 100 = 250 m ahead.
TEST_F(WaypointMatcherTest, MeasuresFromTheNearestPointOfTheNearestLink) {
    const TWayPoint waypoint = Match({220, 150}, u"");
    const TWaypointMatchData& match = waypoint.match;
    EXPECT_TRUE(match.routingPossible);
    EXPECT_EQ(match.link, m_route.GetLinkRef(0));
    EXPECT_EQ(match.segment, 1);
    EXPECT_EQ(match.bearing, 0);
    EXPECT_NEAR(match.distanceToStart, 150, 3);
    EXPECT_NEAR(match.distanceToEnd, 250, 3);
    EXPECT_NEAR(match.linkLength, 400, 3);
    const vec2i foot = m_route.engine->GetDBReader()->ToAbsolute(match.matchedPosition);
    EXPECT_LE(CWGS84Utils::GetExactDistM(foot, m_net.GetPlace({200, 150})), 2);
    EXPECT_EQ(waypoint.GetText(CBaseWaypoint::Street), u"Hauptstrasse");
    EXPECT_FALSE(waypoint.GetText(CBaseWaypoint::Country).IsEmpty());
    // This place is below the first section, which runs east, hence 90 degrees instead of the 0 of
    // the section that runs north.
    EXPECT_EQ(Match({150, 90}, u"").match.bearing, 90);

    vec3 point;
    EXPECT_TRUE(m_route.engine->GetWaypointScenePoint(&waypoint, point));
    EXPECT_EQ(vec2i(vec2d(point.x, point.z)), foot);
    EXPECT_FALSE(m_route.engine->GetWaypointScenePoint(nullptr, point));

    // The vehicle
    EditWaypoints(*m_route.engine).InsertGPSWaypoint(waypoint);
    const vec3 onRoad = m_route.engine->GetCurrentPositionScenePoint(true);
    EXPECT_EQ(vec2i(vec2d(onRoad.x, onRoad.z)), foot);
    // With false the position is not drawn onto the road. It stays 20 m further east.
    EXPECT_GT(m_route.engine->GetCurrentPositionScenePoint(false).x, onRoad.x);
    EditWaypoints(*m_route.engine).UpdateGPSWaypoint();
    z48PWString street, city;
    m_route.engine->GetCurrentPositionTexts(street, city);
    EXPECT_EQ(street, u"Hauptstrasse");
}

// From this place link 0 is nearer, so link 1 is chosen by its name alone. Case and the spelling
// of the umlaut do not matter. A name that fits no street nearby is kept, and the nearest link is
// taken.
TEST_F(WaypointMatcherTest, PrefersTheStreetThatTheWaypointNames) {
    const struct {
        const char16_t *given, *kept;
        int32_t link;
    } cases[] = {{u" MUEHLEGASSE", u" MUEHLEGASSE", 1},
                 {u"mühlegasse", u"Mühlegasse", 1},
                 {u"Seeweg", u"Seeweg", 0},
                 {u"hauptstrasse Nord", u"Hauptstrasse", 0}};
    for (const auto& each : cases) {
        const TWayPoint waypoint = Match({220, 150}, each.given);
        EXPECT_EQ(waypoint.match.link, m_route.GetLinkRef(each.link));
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::Street), each.kept);
    }
    // DoMatchForWaypoint() replaces even a name that SetWaypointData() would have kept.
    CBaseWaypoint place = Match({220, 150}, u"Seeweg");
    ASSERT_TRUE(m_route.engine->DoMatchForWaypoint(place, nullptr));
    EXPECT_EQ(place.GetText(CBaseWaypoint::Street), u"Hauptstrasse");
}

// At 155 m the path is 5 m away and the road 55 m, yet a driver gets the road. At 205 m the ferry
// is nearest, but neither drivers nor walkers are matched to it.
TEST_F(WaypointMatcherTest, DriversAreLedToARoadAndWalkersToTheNearestWay) {
    enum { Road, Steps, Ferry };
    RouteNet net;
    net.Add({{100, 100}, {300, 100}});
    net.Add({{100, 150}, {300, 150}}).roadClass = SampleLink::Path;
    net.Add({{100, 200}, {300, 200}}).roadClass = SampleLink::Ferry;
    const SampleMap files(net);
    TestRoute route(files);
    const auto match = [&](double north, uint32_t mode) {
        route.choices.SetTransportMode(mode);
        route.SetWaypoints({net.GetPlace({200, north})});
        return route.GetLinkIndex(route.engine->GetWaypoints().GetWaypoint(0)->match.link);
    };
    EXPECT_EQ(match(155, TRouteChoices::FirstVehicle), Road);
    EXPECT_EQ(match(205, TRouteChoices::SecondVehicle), Road);
    EXPECT_EQ(match(155, TRouteChoices::Walking), Steps);
    EXPECT_EQ(match(205, TRouteChoices::Walking), Steps);
    EXPECT_EQ(match(700, TRouteChoices::FirstVehicle), Road) << "on a lake";
}

// A driver's waypoint near a path goes to the road where that path begins, not to the road that is
// nearest as the crow flies.
TEST_F(WaypointMatcherTest, DriversToAHutSetOutWhereItsPathBegins) {
    enum { Valley, Trail, Ridge, Meadow, Motorway, Climb, Lane };
    RouteNet net;
    net.Add({{100, 100}, {1000, 100}});
    net.Add({{1000, 100}, {1000, 1000}}).roadClass = SampleLink::Path;
    net.Add({{400, 1000}, {400, 1500}});
    net.Add({{100, 1900}, {300, 1900}}).roadClass = SampleLink::Path;
    net.Add({{5000, 100}, {6000, 100}}).roadClass = SampleLink::Motorway;
    net.Add({{5500, 950}, {5500, 1300}}).roadClass = SampleLink::Path;
    net.Add({{5500, 1300}, {5900, 1300}});
    const SampleMap files(net);
    TestRoute route(files);
    const auto match = [&](const vec2d& metres) {
        route.SetWaypoints({net.GetPlace(metres)});
        return route.GetLinkIndex(route.engine->GetWaypoints().GetWaypoint(0)->match.link);
    };
    // The ridge is 600 m away and the valley 890 m, but the trail at the hut comes from the
    // valley.
    EXPECT_EQ(match({1000, 990}), Valley);
    // The trail is 250 m away and the ridge 350 m, which is too small a difference to prefer the
    // trail.
    EXPECT_EQ(match({750, 1000}), Ridge) << "to the trail it is almost as far";
    EXPECT_EQ(match({200, 1910}), Ridge) << "the path leads nowhere";
    EXPECT_EQ(match({1000, 6000}), Ridge) << "far up in the mountains";
    // The motorway is 400 m away, the climb 450 m and the lane 800 m. The climb decides, since it
    // begins at the lane.
    EXPECT_EQ(match({5500, 500}), Lane) << "the motorway is nearer";
}

// The motorway is 5 m away and the lane 45 m. A walker must get the lane even when the request
// already names the motorway as the start link, and then the direction given for the motorway is
// dropped. A driver keeps both.
TEST_F(WaypointMatcherTest, WalkersAreKeptFromTheMotorwayAlsoOncePositionsHaveBeenMatchedToIt) {
    enum { Motorway, Lane };
    RouteNet net;
    net.Add({{100, 100}, {300, 100}}).roadClass = SampleLink::Motorway;
    net.Add({{100, 150}, {300, 150}});
    const SampleMap files(net);
    TestRoute route(files);
    for (const uint32_t mode : {TRouteChoices::Walking, TRouteChoices::FirstVehicle}) {
        const int32_t expected = mode == TRouteChoices::Walking ? Lane : Motorway;
        route.choices.SetTransportMode(mode);
        route.SetWaypoints({net.GetPlace({200, 105})});
        EXPECT_EQ(route.GetLinkIndex(route.engine->GetWaypoints().GetWaypoint(0)->match.link), expected);
        route.engine->PrepareRecalculation(
            net.GetPlace({200, 100}),
            {.startLink = route.GetLinkRef(Motorway), .startDirection = TRouteRequest::EDirection::Along});
        EXPECT_EQ(route.GetLinkIndex(route.engine->GetCurrentPosition().match.link), expected);
        EXPECT_EQ(route.engine->GetRoutingInfo().startDirection == TRouteRequest::EDirection::Along,
                  expected == Motorway);
    }
}

TEST_F(WaypointMatcherTest, ANameThatAPlaceHasStaysOnARoadWithoutOne) {
    RouteNet net;
    // Street 2 has no name. It stands behind the two that the net brings along.
    net.streets.push_back({});
    net.Add({{100, 100}, {300, 100}}).street = 2;
    const SampleMap files(net);
    CardTexts texts;
    TestRoute route(files, &texts);
    for (const char16_t* name : {u"", u"Home"}) {
        TWayPoint waypoint;
        waypoint.position = net.GetPlace({200, 100});
        waypoint.SetText(CBaseWaypoint::Name, name);
        ASSERT_TRUE(route.engine->SetWaypointData(waypoint, {.names = true}));
        // The text for unnamed roads fills an empty name, but does not replace one that the user
        // gave.
        EXPECT_EQ(waypoint.GetText(CBaseWaypoint::Name), *name ? u"Home" : u"Unnamed road");
    }
}

// The door and corner paths lead from the place to the street, and the garden path is joined to
// nothing.
TEST_F(WaypointMatcherTest, BesideAnExpresswayTheFootpathAtTheDoorLeadsToTheRoad) {
    enum { Expressway, Door, Corner, Street, Garden };
    RouteNet net;
    net.Add({{100, 100}, {900, 100}}).roadClass = SampleLink::MainRoad;
    net.Add({{200, 170}, {400, 170}}).roadClass = SampleLink::Path;
    net.Add({{400, 170}, {400, 300}}).roadClass = SampleLink::Path;
    net.Add({{100, 300}, {400, 300}});
    net.Add({{700, 170}, {800, 170}}).roadClass = SampleLink::Path;
    const SampleMap files(net);
    TestRoute route(files);
    const auto match = [&](const vec2d& metres) {
        route.SetWaypoints({net.GetPlace(metres)});
        return route.GetLinkIndex(route.engine->GetWaypoints().GetWaypoint(0)->match.link);
    };
    // The expressway is 60 m away and the street 140 m, but the path at 10 m leads to the street.
    EXPECT_EQ(match({300, 160}), Street);
    // Here the expressway is 25 m away and the path 45 m, so the path has no say.
    EXPECT_EQ(match({300, 125}), Expressway) << "the door is beside it";
    EXPECT_EQ(match({750, 160}), Expressway) << "the path leads nowhere";
}

TEST_F(WaypointMatcherTest, NobodyIsLedToADoorAlongTheMotorwayBehindIt) {
    enum { Motorway, Street };
    RouteNet net;
    net.Add({{100, 100}, {900, 100}}).roadClass = SampleLink::Motorway;
    net.Add({{100, 300}, {900, 300}});
    const SampleMap files(net);
    TestRoute route(files);
    const auto match = [&](double north) {
        route.SetWaypoints({net.GetPlace({500, north})});
        return route.GetLinkIndex(route.engine->GetWaypoints().GetWaypoint(0)->match.link);
    };
    // The motorway is 90 m away and the street 110 m. So small a detour is worth it, while at 150
    // m north it is 50 m against 150 m.
    EXPECT_EQ(match(190), Street);
    EXPECT_EQ(match(150), Motorway) << "the street is far away";
    EXPECT_EQ(match(120), Motorway) << "somebody on it";
}

// No link is found in either case. Inside the map the roads may still come with a tile, so routing
// stays possible and the calculation reports the missing tile. Outside it the engine refuses to
// start.
TEST_F(WaypointMatcherTest, FarFromRoadsAWaypointWaitsForTilesOnlyInsideTheMap) {
    const TWayPoint inside = Match({30000, 30000}, u""), outside = Match({-30000, 100}, u"");
    EXPECT_TRUE(inside.match.routingPossible);
    EXPECT_FALSE(inside.match.link.IsValid());
    EXPECT_FALSE(outside.match.routingPossible);
    // There is no road or town to name the place after, so its name is made of coordinates.
    EXPECT_GE(outside.GetText(CBaseWaypoint::Name).Find(u" N"), 0);

    EXPECT_EQ(m_route.Calculate({m_route.GetPlaceOnLink(0), inside.position}), TAlgErrors::TileMissing);
    m_route.SetWaypoints({m_route.GetPlaceOnLink(0), outside.position});
    EXPECT_FALSE(m_route.engine->StartRouteComputing(nullptr, false));
}

// The place is 10 m beside link 1, so the name, the end point and the length of 150 m must be
// those of that link.
TEST_F(WaypointMatcherTest, DescribesALink) {
    TLinkDebugData data;
    ASSERT_TRUE(m_route.engine->DoMatchForLinkDebug(m_net.GetPlace({310, 200}), data));
    EXPECT_EQ(data.label, u"Mühlegasse");
    EXPECT_EQ(data.lastPoint, m_net.GetPlace({300, 250}));
    EXPECT_NEAR(data.routing.length, 150, 2);
}

}  // namespace
