/*
 * Calculates routes on a test map and checks the objects that describe them: legs, turns,
 * waypoints, signs, lanes, sounds and icons. Such an object holds a reference of service and route
 * id plus an index, and looks its data up in the engine through it. Several tests use this to
 * change the engine's segments in place and read the result through the public getters. Others
 * remove the route and check what the remaining objects still say. The last one shows routes in a
 * collection and counts what its view is told.
 */
#include <gmock/gmock.h>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Route/RoutesCollection.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/map/EditRoute.h"

using namespace z48Api;
using namespace z48ApiImpl;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::string ToNarrow(const IString& text) {
    return z48PAString(text.GetData()).c_str();
}

class RouteObjects : public testing::Test {
protected:
    using TLegs = CListImpl<IRouteSegment, CRouteSegmentImpl>;
    using TTurns = CListImpl<IRouteInstruction, CRouteInstructionImpl>;
    // Three places make a route of two legs: leg i runs from place i to place i + 1.
    static constexpr TestRouting::TPlace kPlaces[] = {TestRouting::kStation, TestRouting::kLindenstrasse,
                                                      TestRouting::kOberlorn};

    void SetUp() override {
        ASSERT_EQ(m_phone.Start(), KNoError);
        // Made only now because it needs a phone that has started. As it is declared after
        // m_phone, it is also destroyed first.
        m_routing.emplace(m_phone);
        m_routing->preferences.SetRouteType(IRoutePreferences::Shortest);
        ASSERT_EQ(m_routing->Calculate({std::begin(kPlaces), std::end(kPlaces)}), KNoError);
    }

    const CRouteImpl& GetRoute() const { return m_routing->GetRoute(); }
    // Refers to the route calculated last, so after another Calculate it must be asked for again.
    TRouteRef GetRef() const { return {GetRoute().GetService(), GetRoute().GetRouteId()}; }
    // To be changed.
    TPathSegment& GetSegment(size_t index) const {
        // This is the engine's own segment, not a copy, so a change shows in whatever reads the
        // route afterwards. An index past the end throws.
        return EditRoute(*CRouteQueries(GetRef()).GetInstance()->engine).segments.at(index);
    }

    TestPhone m_phone;
    std::optional<TestRouting> m_routing;
};

TEST_F(RouteObjects, LegsAndTurnsAddUpToTheRoute) {
    EXPECT_EQ(GetRoute().GetRouteType(), IRoutePreferences::Shortest);
    CRectangleGeographicArea routeBox;
    GetRoute().GetBoundingBox(routeBox);
    TLegs legs;
    ASSERT_EQ(GetRoute().GetSegments(legs), KNoError);
    ASSERT_EQ(legs.GetCount(), 2);

    // These run on across both legs. Before a turn is added they hold the sum of all the turns
    // before it, which must equal the turn's own trip distance and time.
    double length = 0, time = 0;
    for (int32_t i = 0; i < legs.GetCount(); ++i) {
        const IRouteSegment& leg = *legs.Get(i);
        TTurns turns;
        ASSERT_EQ(leg.GetInstructions(turns), KNoError);
        const IRouteInstruction &start = *turns.Get(0), &arrival = *turns.Get(turns.GetCount() - 1);
        EXPECT_EQ(start.GetTurnIcon().GetId(), TurnIcon::kStart);
        EXPECT_EQ(arrival.GetTurnIcon().GetId(), TurnIcon::kDestination);
        EXPECT_LT(start.GetTurnCoordinates().Distance(kPlaces[i].ToCoordinates()), 25);
        EXPECT_LT(arrival.GetTurnCoordinates().Distance(kPlaces[i + 1].ToCoordinates()), 25);
        // At the start of a leg, the way to the next waypoint is the whole leg.
        EXPECT_EQ(start.GetDistanceToNextWaypoint(), leg.GetLength());
        EXPECT_EQ(start.GetTimeToNextWaypoint(), static_cast<int32_t>(leg.GetDuration()));
        for (const IRouteInstruction& turn : turns) {
            EXPECT_EQ(turn.GetTripDistance(), length);
            EXPECT_EQ(turn.GetTripTime(), time);
            // What lies behind a turn and what lies ahead of it make up the route, so at the very
            // first turn the distance to the destination is the full length.
            EXPECT_EQ(turn.GetDistanceToDestination(), GetRoute().GetLength() - length);
            length += turn.GetDistanceToTurn();
            time += turn.GetDuration();
        }

        CListImpl<ICoordinates, CCoordinatesImpl> points;
        ASSERT_EQ(leg.GetPoints(points), KNoError);
        CRectangleGeographicArea legBox;
        leg.GetBoundingBox(legBox);
        // Adds up the straight lines between neighbouring points. The sum must be 0.92 to 1.02 of
        // the leg's length, which would not hold if points were missing or belonged to another
        // leg.
        double chords = 0;
        for (int32_t k = 0; k < points.GetCount(); ++k) {
            EXPECT_TRUE(routeBox.Contains(*points.Get(k)) && legBox.Contains(*points.Get(k))) << k;
            if (k > 0) chords += points.Get(k)->Distance(*points.Get(k - 1));
        }
        EXPECT_NEAR(chords / leg.GetLength(), 0.97, 0.05);
    }
    // After the last leg the sums have to match the route exactly, so no turn is left out or
    // counted twice where the legs meet.
    EXPECT_EQ(length, GetRoute().GetLength());
    EXPECT_EQ(time, GetRoute().GetDuration());
}

TEST_F(RouteObjects, WaypointsAreNamedAfterTheirStreets) {
    CLandmarkList waypoints;
    ASSERT_EQ(GetRoute().GetWaypoints(waypoints), KNoError);
    ASSERT_EQ(waypoints.GetCount(), 3);
    const ILandmark& via = *waypoints.Get(1);
    EXPECT_EQ(ToNarrow(via.GetAddressInfo().GetField(IAddressInfo::Street)), "Lindenstrasse");
    EXPECT_EQ(via.GetIcon().GetId(), CLandmarkImpl::kDefaultIcon);
    // The waypoint stays within 1 of the place asked for. The turns on the road are only held to
    // 25 in the test above.
    EXPECT_LT(via.GetQualifiedCoordinates().GetCoordinates().Distance(kPlaces[1].ToCoordinates()), 1);

    // nextWaypoint of the first segment is the index of the turn that arrives at the via point.
    // The next index is the start of the second leg, and both name Lindenstrasse.
    const int32_t arrival = GetSegment(0).nextWaypoint;
    EXPECT_THAT(ToNarrow(CRouteInstructionImpl(GetRef(), 0).GetName()), HasSubstr("Bahnhofstrasse"));
    EXPECT_EQ(ToNarrow(CRouteInstructionImpl(GetRef(), arrival).GetName()),
              "Lindenstrasse, Wallern, Sonnenhalde, Schweiz");
    EXPECT_THAT(ToNarrow(CRouteInstructionImpl(GetRef(), arrival + 1).GetName()), HasSubstr("Lindenstrasse"));

    CApiPtr<ILandmarkList> ofLeg;
    // A leg without a route answers KNotSupported, yet the caller gets a list. The code alone does
    // not tell whether there is an object to release.
    EXPECT_EQ(CRouteSegmentImpl().GetWaypoints(ofLeg.Out()), KNotSupported);
    EXPECT_TRUE(ofLeg);
}

TEST_F(RouteObjects, TurnsFollowTheLanguageOfThePhone) {
    // Finds the first turn of a kind and gives its name. The object is new on each call, so no
    // name remembered from before the change of language can be returned.
    const auto tell = [&](EManoeuvre kind) {
        const CPathSegmentArray& turns = CRouteQueries(GetRef()).GetInstance()->engine->GetPathSegments();
        const auto turn = std::ranges::find(turns, kind, &TPathSegment::kind);
        // Without such a turn the iterator must not be used; "none" then shows up in the failure
        // message.
        if (turn == turns.end()) return std::string("none");
        return ToNarrow(CRouteInstructionImpl(GetRef(), static_cast<int32_t>(turn - turns.begin())).GetName());
    };
    const std::string arrival = tell(EManoeuvre::Arrival);
    EXPECT_EQ(tell(EManoeuvre::TurnRight), "Turn right");
    EXPECT_EQ(m_phone.GetEngine().GetCommonSettings()->SetLanguage(CStringImpl(u"Deutsch")), KNoError);
    EXPECT_EQ(tell(EManoeuvre::TurnRight), "Rechts abbiegen");
    // Manoeuvres are translated, but the arrival is named after a place and stays as it was.
    EXPECT_EQ(tell(EManoeuvre::Arrival), arrival) << "the name of a place";
}

TEST_F(RouteObjects, WhatOutlivesItsRouteTellsNothingNew) {
    TLegs legs;
    ASSERT_EQ(GetRoute().GetSegments(legs), KNoError);
    CRouteInstructionImpl turn(GetRef(), 1);
    // Asking for the name makes the turn remember it, so this has to happen before the routes are
    // cleared.
    const std::string name = ToNarrow(turn.GetName());
    EXPECT_NE(name, "");
    // Both texts are alive in the same expression, so the second call must not overwrite the
    // result of the first.
    EXPECT_NE(ToNarrow(turn.GetRoad(0)), ToNarrow(turn.GetRoad(1)));
    // Copied beforehand, because GetRef reads the current route, which Clear takes away.
    const TRouteRef route = GetRef();
    m_routing->routes.Clear();

    // Binding to the same route and index keeps the remembered name. Distances and times are
    // looked up again, and -1 says that the route is gone.
    turn.Bind(route, 1);
    EXPECT_EQ(ToNarrow(turn.GetName()), name);
    EXPECT_EQ(turn.GetDistanceToTurn(), -1);
    EXPECT_EQ(turn.GetTimeToDestination(), -1);
    // Another index drops the remembered name. It cannot be looked up any more, so the text is
    // empty and the coordinates are invalid.
    turn.Bind(route, 2);
    EXPECT_EQ(ToNarrow(turn.GetName()), "");
    EXPECT_FALSE(turn.GetTurnCoordinates().IsValid());
    EXPECT_EQ(turn.GetTrafficLevel(), 4);
    TTurns turns;
    EXPECT_EQ(legs.Get(0)->GetInstructions(turns), KNotFound);
    CLandmarkList waypoints;
    // The id is well formed but no longer known, hence KNotFound. A route object that was never
    // given one answers KNotAllowed.
    EXPECT_EQ(CRouteImpl(route.service, route.id).GetWaypoints(waypoints), KNotFound);
    EXPECT_EQ(CRouteImpl().GetWaypoints(waypoints), KNotAllowed);
}

TEST_F(RouteObjects, LegsEndWhereTheirIndicesDoNotLeadOn) {
    // The turn after the first arrival, where the second leg begins. Its nextWaypoint has to lead
    // forward to the end of that leg.
    const auto second = static_cast<size_t>(GetSegment(0).nextWaypoint + 1);
    // An index that points back, is negative or lies far ahead ends the list of legs: the first is
    // kept and the second left out.
    for (const int32_t wrong : {0, -1, 1000}) {
        GetSegment(second).nextWaypoint = wrong;
        TLegs legs;
        GetRoute().GetSegments(legs);
        EXPECT_EQ(legs.GetCount(), 1);
    }
}

TEST_F(RouteObjects, ATurnHasItsSoundsAndIcons) {
    // Each row gives what is stored in the segment, then what the turn must make of it. Only a
    // roundabout adds a sound for its exit: 40 for exit 3, 37 for exit 9, none for INT32_MAX. The
    // traffic icon is 670 plus the class, so 3 gives 673 and 99 gives 769; 120 and -1 give 675.
    const struct {
        EManoeuvre kind;
        int32_t exit, trafficClass;
        std::vector<uint16_t> sounds;
        int32_t icon, trafficIcon;
    } cases[] = {
        {EManoeuvre::TurnLeft, 2, 3, {24, 93}, 566, 673},
        {EManoeuvre::EnterRoundabout, 3, 120, {24, 62, 40}, 595, 675},
        {EManoeuvre::EnterRoundabout, 9, 99, {24, 62, 37}, 595, 769},
        {EManoeuvre::EnterRoundabout, INT32_MAX, 0, {24, 62}, 595, 670},
        {EManoeuvre::Silent, -1, -1, {24}, 582, 675},
    };
    for (const auto& test : cases) {
        GetSegment(1).kind = test.kind;
        GetSegment(1).exitNumber = test.exit;
        GetSegment(1).trafficClass = test.trafficClass;
        const CRouteInstructionImpl turn(GetRef(), 1);
        EXPECT_THAT(static_cast<const CBundleSoundItem&>(turn.GetSound()).GetSoundIds(),
                    testing::ElementsAreArray(test.sounds));
        EXPECT_EQ(turn.GetTurnIcon().GetId(), test.icon);
        // The icon reference passes on the stored exit number as it is, even -1 or INT32_MAX. The
        // traffic reference below does the same with the class.
        EXPECT_EQ(turn.GetTurnIconRef().GetValue(), test.exit);
        EXPECT_EQ(turn.HasTrafficEvent(), test.trafficClass >= 0);
        EXPECT_EQ(turn.GetTrafficIcon().GetId(), test.trafficIcon);
        EXPECT_EQ(turn.GetTrafficIconRef().GetIndex(), test.trafficClass);
    }
}

TEST_F(RouteObjects, AnExitHasItsSignAndItsLanes) {
    constexpr TestRouting::TPlace kEastbound{-1700, 1680};
    // This replaces the route made in SetUp, so GetRef below refers to the new one.
    ASSERT_EQ(m_routing->Calculate({kEastbound, TestRouting::kStation}), KNoError);
    EXPECT_FALSE(CRouteInstructionImpl(GetRef(), 0).HasSignpost());
    const CRouteInstructionImpl exit(GetRef(), 1);
    ASSERT_TRUE(exit.HasSignpost()) << ToNarrow(exit.GetName());
    EXPECT_THAT(ToNarrow(exit.GetSignpostText()), HasSubstr("Wallern"));
    const ISignpostInfo& sign = exit.GetSignpost();
    ASSERT_EQ(std::pair(sign.GetLabels().GetCount(), sign.GetDirections().GetCount()), std::pair(1, 1));
    EXPECT_EQ(ToNarrow(*sign.GetLabels().Get(0)), "14");
    EXPECT_EQ(ToNarrow(*sign.GetDirections().Get(0)), "Wallern");

    // The classes of the roads before and after it.
    for (const auto& [stored, told] : {std::pair<uint8_t, int32_t>{0, 0}, {3, 3}, {0xFF, 4}}) {
        // The exit object was made before these changes and still reports them, so it reads the
        // classes from the segment each time. The stored 0xFF comes out as 4, while 0 and 3 come
        // out unchanged.
        GetSegment(1).roadClassBefore = stored;
        GetSegment(1).roadClassAfter = 2;
        EXPECT_EQ((std::pair{exit.GetSignpostType(), exit.GetNextRoadByte()}), (std::pair{told, 2}));
    }
    EXPECT_EQ((std::pair{exit.GetRouteIcon().GetId(), exit.GetSecondRouteIcon().GetId()}), (std::pair{588, 589}));

    ASSERT_TRUE(exit.HasLaneInfo());
    // One sign for each lane from left to right: '+' where the lane's last direction carries a
    // suggestion, '-' where it has none.
    std::string advice;
    const Lane::IInfo& info = exit.GetLaneInfo();
    for (const Lane::IList* lanes :
         {&info.GetLeftExtendedLanes(), &info.GetNormalLanes(), &info.GetRightExtendedLanes()}) {
        for (int32_t i = 0; i < lanes->GetCount(); ++i) {
            const Lane::IItem& lane = *lanes->Get(i);
            advice += lane.Get(lane.GetCount() - 1)->suggestion == Lane::TDirection::ESuggestion::None ? '-' : '+';
        }
    }
    // The pattern must match the whole text: one or more lanes without advice, then exactly one
    // with it. "--+" passes, "-++" does not.
    EXPECT_THAT(advice, testing::MatchesRegex("-+[+]")) << "only the lane on the right leads there";
}

TEST_F(RouteObjects, ACollectionKeepsEachRouteWithItsColours) {
    // Writes a '+' or '-' for each call, so the order of events can be compared as one text. It is
    // declared before the collection and so outlives it.
    struct TView final : IRoutesView {
        uintptr_t GetViewKey() const override { return 1; }
        void OnRouteAdded() override { told += '+'; }
        void OnRouteRemoved() override { told += '-'; }
        std::string told;
    } view;
    CRoutesCollection shown;
    shown.SetMapView(&view);
    ASSERT_EQ(shown.AddRoute(GetRoute(), 1, 2, 3, CRoutesCollection::TDisplayMode::Pin), KNoError);
    ASSERT_EQ(m_routing->Calculate({TestRouting::kSeewil, TestRouting::kStation}), KNoError);
    // Inserting at 0 moves the first route to 1, and its colours must move along. The new route
    // was given none, so its second colour is 0.
    ASSERT_EQ(shown.Insert(GetRoute(), 0), KNoError);
    // With two routes, position 3 is beyond the end and is refused.
    EXPECT_EQ(shown.Insert(GetRoute(), 3), KBadArgument);
    EXPECT_TRUE(shown.GetRoute(0)->IsEqual(GetRoute()));
    EXPECT_EQ(shown.GetSecondColour(0), 0u);
    EXPECT_EQ(shown.GetSecondColour(1), 2u);

    EXPECT_EQ(shown.RemoveRoute(2), KNotFound);
    EXPECT_EQ(shown.RemoveRoute(0), KNoError);
    EXPECT_EQ(shown.GetThirdColour(0), 3u);
    // Another route has been calculated since, but the collection keeps the first one alive.
    EXPECT_GT(shown.GetRoute(0)->GetLength(), 0u);
    shown.Clear();
    // Two routes came, one was removed and Clear took the other. The refused calls told the view
    // nothing.
    EXPECT_EQ(view.told, "++--");
}

}  // namespace
