/*
 * Runs a waypoint list through inserts, moves, removals and copies and compares it with a plain
 * vector or with what a recording owner was asked. The list works alone until SetRoutingEngine
 * hands it the owner; from then on its requests for matching, clearing and resetting, and its
 * change numbers, gather as letters in one string. TakeCalls empties that string, so an
 * expectation such as "CR1" covers what happened since the last take, in order. Fill empties it
 * too, which keeps the setup out of the expectations.
 */
#include "SearchSys/src/Routing/PRWaypoints.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <string>
#include <vector>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

using EChange = IWaypointsOwner::EChange;
using std::string;

// A route that writes down what its waypoints ask of it. The nearest road is a link whose number is their longitude.
class TestOwner : public IWaypointsOwner {
public:
    bool MatchWaypoint(TWayPoint& waypoint, bool mayName) override {
        // A refusal leaves before anything is written down, so the string then shows whether the
        // list went on to clear or report all the same.
        if (refused) return false;
        calls += mayName ? 'N' : 'm';
        waypoint.match.routingPossible = waypoint.position.x < farFromRoads;
        waypoint.match.matchedPosition = waypoint.position;
        waypoint.match.link = {};
        // With farFromRoads at 5, place 4 gets link 4 and place 5 keeps the empty link set above.
        // Equal places thus share a link, as repeated waypoints do.
        if (waypoint.match.routingPossible) {
            waypoint.match.link.record = static_cast<uint32_t>(waypoint.position.x);
            waypoint.match.link.tile = TTileId(1, 1, 1);
        }
        return true;
    }
    bool IsPointInMap(const vec2i& position) override { return position.x < endOfMap; }
    TWayPoint* GetGPSWaypoint() override { return &gps; }
    void ClearPath() override { calls += 'C'; }
    void ResetMatcher() override { calls += 'R'; }
    void OnWaypointsChanged(EChange change) override { calls += static_cast<char>('0' + static_cast<int>(change)); }

    string TakeCalls() { return std::exchange(calls, {}); }

    string calls;
    TWayPoint gps;
    bool refused = false;
    int32_t farFromRoads = INT32_MAX;
    int32_t endOfMap = INT32_MAX;
};

CBaseWaypoint MakeWaypoint(int32_t x, z48PWTextRef name = u"") {
    CBaseWaypoint waypoint;
    waypoint.position = {x, 1};
    waypoint.SetText(CBaseWaypoint::Name, name);
    return waypoint;
}

class Waypoints : public PlatformTest {
protected:
    static std::vector<int32_t> GetPlaces(const IWaypointsEng& list) {
        std::vector<int32_t> places;
        for (int32_t i = 0; i < list.GetCount(); ++i) places.push_back(list.GetWaypoint(i)->position.x);
        return places;
    }
    void Fill(IWaypointsEng& list, std::initializer_list<int32_t> places) {
        list.RemoveAllWaypoints();
        for (const int32_t place : places) EXPECT_TRUE(list.InsertWaypoint(MakeWaypoint(place), list.GetCount()));
        m_owner.TakeCalls();
    }

    // The owner stands before the list that points to it, so it is destroyed after it.
    TestOwner m_owner;
    CSSWaypoints m_waypoints;
};

using Places = std::vector<int32_t>;

TEST_F(Waypoints, StayInTheOrderOfAPlainList) {
    std::mt19937 random(1);
    Places model;
    for (int step = 0; step < 3000; ++step) {
        const auto count = static_cast<int32_t>(model.size());
        // Runs from -1 to the size, one step outside the list at either end: with three waypoints,
        // -1 to 3. An empty list gives -1 or 0.
        const auto any = [&] { return static_cast<int32_t>(random() % (model.size() + 2)) - 1; };
        const int32_t at = any(), to = any();
        const bool inside = at >= 0 && at < count;
        // Half the draws insert and an eighth removes, so the list grows; case 3 empties it about
        // once in 128 steps.
        switch (random() % 8) {
            case 0:
                EXPECT_EQ(m_waypoints.RemoveWaypoint(at, true), inside);
                if (inside) model.erase(model.begin() + at);
                break;
            case 1:
            case 2: {
                // The target is the place after the waypoint has been taken out. Moving 0 to 2 in
                // a, b, c gives b, c, a, hence the erase before the insert.
                const bool moves = inside && to >= 0 && to < count;
                EXPECT_EQ(m_waypoints.MoveWaypoint(at, to), moves);
                if (!moves) break;
                const int32_t moved = model[static_cast<size_t>(at)];
                model.erase(model.begin() + at);
                model.insert(model.begin() + to, moved);
                break;
            }
            case 3:
                if (random() % 16) break;
                EXPECT_TRUE(m_waypoints.RemoveAllWaypoints());
                model.clear();
                break;
            default:  // places outside the list count as its nearest end
                EXPECT_TRUE(m_waypoints.InsertWaypoint(MakeWaypoint(step), at));
                model.insert(model.begin() + std::clamp(at, 0, count), step);
        }
        ASSERT_EQ(GetPlaces(m_waypoints), model) << step;
    }
    EXPECT_EQ(m_waypoints.GetWaypoint(-1), nullptr);
    EXPECT_EQ(m_waypoints.GetWaypoint(m_waypoints.GetCount()), nullptr);
}

TEST_F(Waypoints, TellTheirRouteOfEveryChange) {
    m_waypoints.SetRoutingEngine(&m_owner);
    m_waypoints.SetChanged(false);
    // Emptying an empty list succeeds but counts as no change. The owner isn't told either, or its
    // letters would lead the next expectation.
    EXPECT_TRUE(m_waypoints.RemoveAllWaypoints());
    EXPECT_FALSE(m_waypoints.IsChanged());

    CBaseWaypoint named = MakeWaypoint(1);
    named.flags = CBaseWaypoint::NamedByMap | CBaseWaypoint::RenumbersRoute;
    EXPECT_TRUE(m_waypoints.InsertWaypoint(named, 0));
    EXPECT_EQ(m_owner.TakeCalls(), "NCR3");
    EXPECT_TRUE(m_waypoints.IsChanged());
    EXPECT_EQ(m_waypoints.GetWaypoint(0)->iconId, 85);
    named.position.x = 2;
    named.iconId = 7;
    EXPECT_TRUE(m_waypoints.InsertWaypoint(named, 0));
    EXPECT_EQ(m_waypoints.GetWaypoint(0)->iconId, 7);
    EXPECT_EQ(m_waypoints.GetWaypoint(1)->match.number, 1);
    m_owner.TakeCalls();

    EXPECT_TRUE(m_waypoints.MoveWaypoint(1, 0));
    EXPECT_EQ(m_owner.TakeCalls(), "R5");
    // A move to its own place succeeds silently: the letters taken after the removal hold nothing
    // of it.
    EXPECT_TRUE(m_waypoints.MoveWaypoint(1, 1));
    EXPECT_TRUE(m_waypoints.RemoveWaypoint(1, true));
    EXPECT_EQ(m_owner.TakeCalls(), "CR1");
    EXPECT_FALSE(m_waypoints.RemoveWaypoint(1, true));
    EXPECT_EQ(m_owner.TakeCalls(), "") << "the route still fits";
    // With false the path and the matcher stay as they are, and just the change is reported.
    EXPECT_TRUE(m_waypoints.RemoveWaypoint(0, false));
    EXPECT_EQ(m_owner.TakeCalls(), "1") << "passed on the way";

    // The GPS waypoint goes into the owner's own place for it; the list stays empty to the end.
    EXPECT_TRUE(m_waypoints.InsertGPSWaypoint(MakeWaypoint(4, u"Here")));
    EXPECT_EQ(m_owner.TakeCalls(), "m4");
    EXPECT_EQ(m_owner.gps.position, vec2i(4, 1));
    EXPECT_EQ(m_owner.gps.iconId, 97);
    EXPECT_EQ(m_owner.gps.GetText(CBaseWaypoint::Name), u"Here");
    EXPECT_TRUE(m_waypoints.UpdateGPSWaypoint());
    EXPECT_EQ(m_owner.TakeCalls(), "N");
    EXPECT_EQ(m_waypoints.GetCount(), 0);
}

TEST_F(Waypoints, AreOnlyTakenWhole) {
    Fill(m_waypoints, {1, 2});
    // Made before memory is refused, so that the insertion is what fails.
    const CBaseWaypoint waypoint = MakeWaypoint(3, u"A name that takes memory of its own");
    for (int64_t granted = 0; granted < 2; ++granted) {
        HeapRefusal refusal(granted);
        EXPECT_FALSE(m_waypoints.InsertWaypoint(waypoint, 0)) << granted;
    }
    EXPECT_EQ(m_log.Count("InsertWaypoint(): failed! Stl allocation error!"), 2u);

    m_waypoints.SetRoutingEngine(&m_owner);
    m_owner.refused = true;
    bool matched = false;
    EXPECT_FALSE(m_waypoints.InsertWaypoint(waypoint, 0));
    EXPECT_FALSE(m_waypoints.TestWaypoint(waypoint, matched));
    EXPECT_FALSE(m_waypoints.InsertGPSWaypoint(waypoint));
    EXPECT_EQ(m_log.Count("SetWaypointData() failed!"), 3u);
    EXPECT_EQ(GetPlaces(m_waypoints), Places({1, 2}));
    EXPECT_EQ(m_owner.calls, "");
}

TEST_F(Waypoints, FindTheirRoadWhenItArrives) {
    m_waypoints.SetRoutingEngine(&m_owner);
    m_owner.farFromRoads = 5;
    bool matched = true;
    EXPECT_TRUE(m_waypoints.TestWaypoint(MakeWaypoint(5), matched));
    EXPECT_FALSE(matched);
    Fill(m_waypoints, {4, 5, 6});
    m_owner.farFromRoads = INT32_MAX;
    m_owner.endOfMap = 6;
    // One match is asked for: 4 has its road already and 6 lies outside the map, which leaves 5.
    EXPECT_TRUE(m_waypoints.RematchWaypoints());
    EXPECT_EQ(m_owner.TakeCalls(), "N");
    EXPECT_TRUE(m_waypoints.GetWaypoint(1)->match.routingPossible);
    EXPECT_FALSE(m_waypoints.GetWaypoint(2)->match.routingPossible);
    // Asked for by index, the waypoint is matched although it lies outside the map.
    EXPECT_TRUE(m_waypoints.SetWaypointData(2));
    EXPECT_TRUE(m_waypoints.GetWaypoint(2)->match.routingPossible);
    EXPECT_FALSE(m_waypoints.SetWaypointData(3));
}

TEST_F(Waypoints, LoseRepeatedNeighbours) {
    m_waypoints.SetRoutingEngine(&m_owner);
    // In the second round nothing has a road, and 1 and 2 still count as different, so links alone
    // can't decide what is a repeat.
    for (const int32_t farFromRoads : {INT32_MAX, 0}) {
        m_owner.farFromRoads = farFromRoads;
        Fill(m_waypoints, {1, 1, 2, 1, 3, 3, 3});
        m_waypoints.GetWaypoint(1)->hashNumber = 12;
        EXPECT_TRUE(m_waypoints.RemoveDuplicateWaypoints());
        EXPECT_EQ(GetPlaces(m_waypoints), Places({1, 2, 1, 3}));
        EXPECT_EQ(m_waypoints.GetWaypoint(0)->hashNumber, 12) << "the last of them stays";
        EXPECT_EQ(m_owner.TakeCalls(), "CR2");
    }
}

TEST_F(Waypoints, AreCopied) {
    CSSWaypoints source, route;
    Fill(source, {1, 1, 1, 2, 1});
    EXPECT_TRUE(m_waypoints.CopyFrom(source));
    EXPECT_EQ(GetPlaces(m_waypoints), Places({1, 1, 1, 2, 1}));
    EXPECT_TRUE(m_waypoints.CopyFrom(m_waypoints));
    EXPECT_EQ(m_waypoints.GetCount(), 5);

    route.SetRoutingEngine(&m_owner);
    // With an owner the copy loses its repeated neighbours, which the copies above without one
    // keep.
    EXPECT_TRUE(route.CopyFrom(source));
    EXPECT_EQ(GetPlaces(route), Places({1, 2, 1}));
    EXPECT_FALSE(route.CopyFrom(CSSWaypoints()));
    EXPECT_EQ(route.GetCount(), 0);

    // As they stand, without matching them anew.
    m_owner.TakeCalls();
    source.SetName(u"Trip");
    // Assignment takes places and name but not the owner: source has none, and route goes on
    // reporting to its own.
    route = source;
    EXPECT_EQ(GetPlaces(route), GetPlaces(source));
    EXPECT_EQ(route.GetName(), u"Trip");
    EXPECT_EQ(m_owner.TakeCalls(), "");
    EXPECT_TRUE(route.MoveWaypoint(0, 1));
    EXPECT_EQ(m_owner.TakeCalls(), "R5") << "still the same route's";
}

}  // namespace
