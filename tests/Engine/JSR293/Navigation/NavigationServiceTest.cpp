/*
 * Runs route requests on a started test phone and checks the codes they give, the ends told to the
 * listener, and what is left in the service and among the open maps. A request is either refused
 * at once by its return value or accepted and ended later. A route lives as long as an object
 * holds it, and one calculated on the device keeps its map open. Several tests finish with one
 * more ordinary route, which shows that the failure, cancel or damage before it has left the
 * service usable.
 */
#include "Engine/JSR293/Navigation/NavigationService.h"

#include <gmock/gmock.h>

#include <fstream>
#include <random>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;
using testing::ElementsAre;

namespace {

const std::vector<TestRouting::TPlace> kAcrossTown = {TestRouting::kStation, TestRouting::kOberlorn};

CQTMultiMapMgr& GetOpenMaps() {
    return z48GetSceneMgr()->GetMaps().GetOpenMaps();
}

uint32_t GetTownMapId() {
    return z48GetSceneMgr()->GetMaps().GetList()->GetEntry(0)->id;
}

// A place of its own for each number, so that no route comes from the cache.
std::vector<TestRouting::TPlace> GetFreshWay(int32_t number) {
    // Number 0 starts at (-605, 600) and number 51 at (-603, 602), as number / 50 is an integer
    // division.
    return {{-605.0 + number / 50 * 2, 600.0 + number % 50 * 2}, TestRouting::kSeewil, TestRouting::kOberlorn};
}

class NavigationService : public testing::Test {
protected:
    void SetUp() override {
        // The phone has to run before the TestRouting is built on it. A test that has stopped the
        // phone calls this again to get both back.
        ASSERT_EQ(m_phone.Start(), KNoError);
        m_routing.emplace(m_phone);
    }

    bool HasRoutes() const { return !static_cast<CNavigationService*>(m_routing->service)->GetRoutes().IsEmpty(); }
    void ExpectThatTheNextRouteWorks() {
        ASSERT_EQ(m_routing->Calculate(kAcrossTown), KNoError);
        EXPECT_GT(m_routing->GetRoute().GetLength(), 3500u);
        m_routing->routes.Clear();
        EXPECT_FALSE(HasRoutes());
    }

    // Members go in reverse order, so the routing is destroyed while the phone it uses still
    // exists.
    TestPhone m_phone;
    std::optional<TestRouting> m_routing;
};

TEST_F(NavigationService, ARouteHoldsItsMapUntilItsLastObjectGoes) {
    ASSERT_EQ(m_routing->Calculate(kAcrossTown), KNoError);
    ASSERT_EQ(m_routing->routes.GetCount(), 1);
    std::optional<z48ApiImpl::CRouteImpl> copy = m_routing->GetRoute();
    EXPECT_EQ(copy->GetRouteId(), 1u);
    m_routing->routes.Clear();
    // The copy is now the last holder of the route. An assignment to itself that let go of the old
    // route before taking the new one would lose it and close the map.
    copy->Assign(*copy);
    EXPECT_GT(copy->GetLength(), 3500u);
    EXPECT_TRUE(GetOpenMaps().IsMapOpen(GetTownMapId()));

    copy.reset();
    EXPECT_FALSE(HasRoutes());
    EXPECT_FALSE(GetOpenMaps().IsMapOpen(GetTownMapId()));
    ASSERT_EQ(m_routing->Calculate(kAcrossTown), KNoError);
    EXPECT_EQ(m_routing->GetRoute().GetRouteId(), 2u);
}

TEST_F(NavigationService, EachFailureIsToldOnceAndLeavesNothing) {
    constexpr TestRouting::TPlace kHere = TestRouting::kStation;
    const struct {
        const char* what;
        std::vector<TestRouting::TPlace> places;
        uint32_t transportMode;
        // The refusal is what the request returns, the end is what the listener hears later. A
        // refused request tells no end, so each case sets just one of the two.
        EApiResult refusal, end;
    } cases[] = {
        {"one waypoint", {kHere}, 0, KBadArgument, KNoError},
        {"in the ocean", {kHere, {-3000000, 0}}, 0, KNoRoute, KNoError},
        {"nowhere", {kHere, {NAN, 1e30}}, 0, KNoRoute, KNoError},
        {"in the country, where the device has no tiles", {kHere, {90000, 0}}, 0, KOffline, KNoError},
        {"a way to travel that is none", kAcrossTown, 3, KNotSupported, KNoError},
        {"far from any road", {kHere, {-18000, 38000}}, 0, KNoError, KOffline},
        {"on the motorway, behind its last exit", {{4700, 1370}, kHere}, 0, KNoError, KNoRoute},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        // The route that closes the previous round has told its own end, which must not count
        // here.
        m_routing->ends.clear();
        m_routing->preferences.SetTransportMode(test.transportMode);
        EXPECT_EQ(m_routing->Request(test.places), test.refusal);
        m_routing->Wait();
        for (int32_t i = 0; i < 3; ++i) m_phone.Tick();
        EXPECT_EQ(m_routing->ends, test.end ? std::vector<int32_t>{test.end} : std::vector<int32_t>());
        EXPECT_EQ(m_routing->routes.GetCount(), 0);
        EXPECT_FALSE(HasRoutes());
        m_routing->preferences.SetTransportMode(0);
        ExpectThatTheNextRouteWorks();
    }
}

TEST_F(NavigationService, APlaceInNoMapMayBeInOneOfTheServersUntilTheseAreKnown) {
    const std::vector<TestRouting::TPlace> intoTheOcean = {TestRouting::kStation, {-3000000, 0}};
    m_phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    EXPECT_EQ(m_routing->Request(intoTheOcean), KOffline);
    m_phone.GetEngine().GetCommonSettings()->SetAllowConnection(false);
    EXPECT_EQ(m_routing->Request(intoTheOcean), KNoRoute);
}

TEST_F(NavigationService, ARouteHasThePreferencesOfItsRequest) {
    ASSERT_EQ(m_routing->Calculate(kAcrossTown), KNoError);
    EXPECT_TRUE(m_routing->GetRoute().HasFlaggedLinks());

    m_routing->preferences.SetAvoidTollRoads(true);
    m_routing->preferences.SetAvoidMotorways(true);
    ASSERT_EQ(m_routing->Request(kAcrossTown), KNoError);
    // Resetting the preferences before the calculation has ended shows that the request keeps
    // those it was made with.
    m_routing->preferences = {};
    ASSERT_EQ(m_routing->Wait(), KNoError);
    const z48ApiImpl::CRouteImpl& route = m_routing->GetRoute();
    EXPECT_FALSE(route.HasFlaggedLinks());
    EXPECT_TRUE(route.GetService()->GetRoutes().Find(route.GetRouteId())->engine->GetChoices().avoidsMotorways);
    EXPECT_TRUE(route.GetService()->RouteTilesAvailable(route.GetRouteId()));
}

TEST_F(NavigationService, ALegIsBlockedWhereItBegins) {
    ASSERT_EQ(m_routing->Calculate({TestRouting::kStation, TestRouting::kLindenstrasse, TestRouting::kOberlorn}),
              KNoError);
    z48ApiImpl::CListImpl<IRouteSegment, z48ApiImpl::CRouteSegmentImpl> legs;
    ASSERT_EQ(m_routing->GetRoute().GetSegments(legs), KNoError);
    ASSERT_EQ(legs.GetCount(), 2);
    ASSERT_EQ(m_routing->service->AvoidRouteSegment(*legs.Get(1)), KNoError);

    const CRoutingEngine& route = m_routing->GetRoute().GetDrawing()->GetRoutePathAdapter().GetRoutingEngine();
    const ITmcBlocks& blocks = z48GetSceneMgr()->GetNavigationSys()->GetCore().GetTraffic()->GetBlocks();
    // Waypoint 1 is Lindenstrasse, the middle of the three places, so the first link with that
    // number begins the second leg.
    const auto lindenstrasse = std::ranges::find(route.GetPathLinks(), 1, &TLinkPathData::waypoint);
    ASSERT_NE(lindenstrasse, route.GetPathLinks().end());
    EXPECT_TRUE(blocks.FindBlock(lindenstrasse->link));
    m_routing->service->ClearTrafficMessages();
    EXPECT_FALSE(blocks.FindBlock(lindenstrasse->link));
    m_routing->routes.Clear();
    // The list still holds the segment objects, but they do not keep the route alive. Once it is
    // gone from the service, its leg can no longer be avoided.
    EXPECT_EQ(m_routing->service->AvoidRouteSegment(*legs.Get(1)), KBadArgument);
}

TEST_F(NavigationService, RequestsTakeTurnsByPriority) {
    TestRouting second(m_phone), urgent(m_phone);
    std::string order;
    m_routing->onEnd = [&] { order += "first "; };
    second.onEnd = [&] { order += "second "; };
    urgent.onEnd = [&] { order += "urgent "; };
    ASSERT_EQ(m_routing->Request(kAcrossTown), KNoError);
    ASSERT_EQ(second.Request({TestRouting::kStation, TestRouting::kSeewil}), KNoError);
    ASSERT_EQ(urgent.Request({TestRouting::kStation, TestRouting::kLindenstrasse}, 5), KNoError);
    m_routing->service->CancelRouteCalculation(nullptr);

    // Waiting for the second is enough, since it comes last. The urgent one overtakes even the
    // request made first, and the two of equal priority keep the order in which they were made.
    EXPECT_EQ(second.Wait(), KNoError);
    EXPECT_EQ(order, "urgent first second ");
    EXPECT_LT(urgent.GetRoute().GetLength(), m_routing->GetRoute().GetLength());
}

TEST_F(NavigationService, AListenerMayDoAnything) {
    const std::function<void()> actions[] = {
        [&] { m_routing->routes.Clear(); },
        [&] { m_routing->service->CancelRouteCalculation(&*m_routing); },
        [&] { GetOpenMaps().CloseMap(GetTownMapId()); },
        [&] { m_phone.Tick(); },
    };
    for (const auto& action : actions) {
        m_routing->ends.clear();
        m_routing->onEnd = action;
        m_routing->Calculate(kAcrossTown);
        EXPECT_THAT(m_routing->ends, ElementsAre(KNoError));
    }

    m_routing->onEnd = [&] { EXPECT_EQ(m_routing->Request({TestRouting::kSeewil, TestRouting::kStation}), KNoError); };
    EXPECT_EQ(m_routing->Calculate(kAcrossTown), KNoError);
    // One end is left from the last round of the loop, so three means that the outer request and
    // the one made from within its end have each ended once.
    EXPECT_EQ(m_routing->ends.size(), 3u);

    // Closing the map ends the request, and a new one made from within that end is refused,
    // because the map is just being closed.
    m_routing->onEnd = [&] { EXPECT_EQ(m_routing->Request(kAcrossTown), KMapClosed); };
    ASSERT_EQ(m_routing->Request(kAcrossTown), KNoError);
    GetOpenMaps().CloseMap(GetTownMapId());
    EXPECT_FALSE(HasRoutes());
    ExpectThatTheNextRouteWorks();
}

TEST_F(NavigationService, WithoutMemoryARequestEndsInItsCode) {
    // Its route keeps the map open through the whole loop, so that opening the map is no part of
    // the tries, and its length is the yardstick at the end.
    TestRouting holdsTheMap(m_phone);
    ASSERT_EQ(holdsTheMap.Calculate(kAcrossTown), KNoError);
    const z48ApiImpl::CLandmarkList places = TestRouting::ToLandmarks(kAcrossTown);
    int32_t refusals = 0;
    // The first success leaves a route in the list and ends the loop. The step is 1 while granted
    // is below 40 and grows with it, to 11 at 400, so early refusals are tried one by one without
    // the later ones taking too long.
    for (int64_t granted = 0; m_routing->routes.GetCount() == 0; granted += 1 + granted / 40) {
        int32_t code = 0;
        {
            // The refusal covers the request and the wait for its end. It goes with the block, so
            // that the tick and the checks have their memory.
            const HeapRefusal refusal(granted);
            code =
                m_routing->service->CalculateRoute(m_routing->routes, places, m_routing->preferences, &*m_routing, 1);
            if (code == KNoError) code = m_routing->Wait();
        }
        m_phone.Tick();
        ASSERT_LT(granted, 100000);
        ASSERT_THAT(code, testing::AnyOf(KNoError, KOutOfMemory, KNotRunning)) << granted;
        ASSERT_EQ(m_routing->routes.GetCount(), code == KNoError ? 1 : 0) << granted;
        refusals += code != KNoError;
    }
    EXPECT_GT(refusals, 5);
    EXPECT_EQ(m_routing->GetRoute().GetLength(), holdsTheMap.GetRoute().GetLength());
    holdsTheMap.routes.Clear();
    ExpectThatTheNextRouteWorks();
}

// The device has only some of the tiles.
class RoutesOnAFaultyMap : public testing::Test {
protected:
    // Writes the sample map with only the accepted tiles as the installed region. The stream is a
    // temporary, closed at the end of its statement, so the file is complete when the phone
    // starts.
    void Start(const std::function<bool(TTileId)>& isThere) {
        RegionFileOptions options;
        for (const auto& [id, tile] : map.tiles) {
            if (isThere(id)) options.tiles.push_back(id);
        }
        std::ofstream(phone / kInstalledRegion, std::ios::binary) << MakeRegionFile(map, options);
        ASSERT_EQ(phone.Start(), KNoError);
    }
    TTileId GetTile(const TestRouting::TPlace& place) const {
        return map.GetTileAt(z48ApiImpl::GeoCoordinatesToVec2i(place.ToCoordinates()), GetSampleRegion().finestLevel);
    }

    TestPhone phone;
    const SampleMap map{GetSampleRegion()};
};

TEST_F(RoutesOnAFaultyMap, AMissingTileIsGoneAroundOrTold) {
    constexpr TestRouting::TPlace kOnTheWay = {1330, 1320};
    Start([&](TTileId id) { return id != GetTile(kOnTheWay); });

    TestRouting routing(phone);
    // A place whose own tile is missing is refused at once, while a route past it is led around:
    // over 7000 here, where the tests on the whole map ask only for more than 3500.
    EXPECT_EQ(routing.Request({TestRouting::kStation, kOnTheWay}), KOffline);
    ASSERT_EQ(routing.Calculate(kAcrossTown), KNoError);
    EXPECT_GT(routing.GetRoute().GetLength(), 7000u);
    EXPECT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
}

// The map server may know a way over those that lie between the places.
TEST_F(RoutesOnAFaultyMap, GuidanceWaitsForTheServerWhereTilesAreMissingOnTheWay) {
    // The coarser levels stay whole. Of the finest only the tiles under the two ends are there, so
    // both places are found but not the way between them.
    Start([&](TTileId id) {
        return id.GetLevel() != GetSampleRegion().finestLevel || id == GetTile(kAcrossTown[0]) ||
               id == GetTile(kAcrossTown[1]);
    });
    TestRouting routing(phone);
    EXPECT_EQ(routing.Calculate(kAcrossTown), KOffline);

    phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    ISimulationService* simulation = nullptr;
    ASSERT_EQ(phone.GetEngine().Produce(simulation), KNoError);
    ASSERT_EQ(
        simulation->StartSimulation(TestRouting::ToLandmarks(kAcrossTown), routing.preferences, nullptr, &routing),
        KNoError);
    EXPECT_TRUE(phone.TickUntil([&] { return routing.ends.size() == 2; }));
    // Going on for twenty ticks shows that no third end is told and that the simulation does not
    // give up after the code.
    for (int32_t i = 0; i < 20; ++i) phone.Tick(500);
    EXPECT_THAT(routing.ends, ElementsAre(KOffline, KOffline));
    EXPECT_TRUE(simulation->IsSimulationRunning());
    simulation->StopSimulation();
}

TEST_F(NavigationService, ADamagedMapEndsInACodeOrInARoute) {
    const std::string path = m_phone / kInstalledRegion;
    std::string whole(std::filesystem::file_size(path), '\0');
    std::ifstream(path, std::ios::binary).read(whole.data(), std::ssize(whole));
    // Opening for both reading and writing changes the bytes in place, whereas a plain ofstream
    // would first cut the file to nothing.
    const auto write = [&path](const std::string& bytes) {
        std::fstream(path, std::ios::in | std::ios::out | std::ios::binary) << bytes;
    };
    std::mt19937 random(1);
    int32_t failures = 0;
    for (int32_t round = 0; round < 60; ++round) {
        std::string damaged = whole;
        // The damage starts from the whole file in each round and grows, from 40 writes in the
        // first to 2400 in the last. The fixed seed makes a failing round come back.
        for (int32_t i = 0; i < 40 * (round + 1); ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        write(damaged);
        // What was read before must not hide the damage, so the caches are opened anew.
        GetOpenMaps().ReopenDiskCaches();
        const int32_t code = m_routing->Calculate(GetFreshWay(round));
        EXPECT_THAT(code, testing::AnyOf(KNoError, KNoRoute, KOffline, KOutOfMemory)) << round;
        failures += code != KNoError;
        m_routing->routes.Clear();
    }
    EXPECT_GT(failures, 10);
    write(whole);
    GetOpenMaps().ReopenDiskCaches();
    ExpectThatTheNextRouteWorks();
}

class NavigationServiceConcurrent : public NavigationService {
protected:
    // While it waits, as its thread begins, and ever later.
    void LetItRun(int32_t moment) {
        if (moment == 0) return;
        m_phone.Tick();
        std::this_thread::sleep_for(std::chrono::microseconds(moment == 1 ? 0 : 20 << moment));
    }
};

TEST_F(NavigationServiceConcurrent, ACancelOrAClosedMapEndsItAtAnyMoment) {
    // Rounds go in pairs with the same moment: the even one cancels, the odd one closes the map.
    // Moment 2 pauses for 80 microseconds, moment 10 in the last pair for 20480.
    for (int32_t round = 0; round < 22; ++round) {
        const bool closesMap = round % 2;
        m_routing->ends.clear();
        ASSERT_EQ(m_routing->Request(GetFreshWay(round)), KNoError);
        LetItRun(round / 2);
        closesMap ? GetOpenMaps().CloseMap(GetTownMapId()) : m_routing->service->CancelRouteCalculation(&*m_routing);
        // No tick lies between the call and this check, so the end has to be told from within the
        // call, even if the thread has finished during the pause.
        EXPECT_THAT(m_routing->ends, ElementsAre(closesMap ? KNoRoute : KCancelled)) << round;
        EXPECT_FALSE(HasRoutes());
        ExpectThatTheNextRouteWorks();
    }
}

TEST_F(NavigationServiceConcurrent, TheEngineMayStopMeanwhile) {
    for (const int32_t moment : {0, 1, 6}) {
        ASSERT_EQ(m_routing->Request(GetFreshWay(moment)), KNoError);
        LetItRun(moment);
        m_phone.Stop();
        EXPECT_TRUE(m_routing->ends.empty());
        // SetUp would replace the routing only after the phone has started again, so the old one
        // is let go beforehand.
        m_routing.reset();
        SetUp();
    }
    ExpectThatTheNextRouteWorks();
}

TEST_F(NavigationServiceConcurrent, FramesAreDrawnMeanwhile) {
    TestMap map(m_phone);
    ASSERT_EQ(m_routing->Calculate(GetFreshWay(0)), KNoError);
    const uint32_t length = m_routing->GetRoute().GetLength();
    for (int32_t round = 1; round < 8; ++round) {
        // The map shows the route of the last round while the next is calculated, so drawing and
        // calculation overlap.
        ASSERT_EQ(map.GetPreferences().GetRoutesObject()->Assign(m_routing->routes), KNoError);
        ASSERT_EQ(m_routing->Request(GetFreshWay(round)), KNoError);
        const int32_t framesBefore = map.listener.frames;
        for (int32_t step = 0; m_routing->isRunning; ++step) {
            const TestRouting::TPlace place = {(round * 7 + step) % 9 * 500.0 - 2000, step % 5 * 800.0 - 2000};
            map->CenterOnCoordinates(place.ToCoordinates(), 70 + (round + step) % 4 * 6, map.GetCentre(),
                                     IMapService::TAnimation::None, nullptr);
            map.Tick();
        }
        EXPECT_GT(map.listener.frames, framesBefore);
        ASSERT_EQ(m_routing->Wait(), KNoError);
        // The starts of these rounds lie at most 14 units from that of number 0, so the lengths
        // must nearly agree.
        EXPECT_NEAR(m_routing->GetRoute().GetLength(), length, 30);
    }
}

TEST(CalculationProgress, TellsOnlyWhatHasGrown) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    CCalculationProgress progress;
    progress.NotifyStart();
    EXPECT_EQ(progress.TakeNews(), std::nullopt);
    progress.SetRange(200, 10);
    // Of a range of 200, position 50 is 25 percent. Repeating 50 or falling back to 20 tells
    // nothing, nor do the small moves to 9 and from 196 to 199. Yet 200, only 4 past what was last
    // told, gives 100 because it is the end.
    const std::pair<int32_t, std::optional<int32_t>> steps[] = {
        {9, {}}, {50, 25}, {50, {}}, {20, {}}, {196, 98}, {199, {}}, {200, 100},
    };
    for (const auto& [position, news] : steps) {
        progress.NotifyProgress(position);
        EXPECT_EQ(progress.TakeNews(), news) << position;
    }
}

}  // namespace
