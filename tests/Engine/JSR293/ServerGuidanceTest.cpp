// A driver without maps is guided by the map server, which calculates his routes in a process of its own.
#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Network.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Traffic/Tmc.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/map/ServerProcess.h"
#include "tests/support/map/TestDrive.h"

namespace {

using namespace z48Api;
using testing::HasSubstr;
using testing::Not;
using TPlace = TestRouting::TPlace;

// A connection that a test can cut.
class TestNetwork final : public INetworkProvider {
public:
    void SetListener(INetworkListener* newListener) override { m_listener = newListener; }
    // The answer comes within the call: with a network the listener hears of the connection before
    // Connect returns, without one the call fails and the listener hears nothing. The listener
    // must be set before this, Lose or Return is called.
    EApiResult Connect() override {
        if (!isThere) return KFailed;
        m_listener->OnConnectionRequestCompleted(KNoError);
        return KNoError;
    }
    EApiResult Disconnect() override { return KNoError; }
    bool AccessPointsAvailable() override { return isThere; }
    int32_t GetSimMobileCountryCode() const override { return KNotSupported; }
    int32_t GetMobileCountryCode() const override { return KNotSupported; }
    const IString& GetSimOperator() const override { return m_none; }
    const IString& GetNetworkOperator() const override { return m_none; }
    const IString& GetNetworkIMSI() const override { return m_none; }

    // The flag changes before the listener is told, so a Connect made from inside OnNetworkFailed
    // already fails.
    void Lose() {
        isThere = false;
        m_listener->OnNetworkFailed(KOffline);
    }
    // Tells the listener of a connection that nobody has asked for. Setting isThere alone tells
    // nothing and leaves it to the engine to call Connect again; the tests use both ways.
    void Return() {
        isThere = true;
        m_listener->OnConnectionRequestCompleted(KNoError);
    }
    bool isThere = true;

private:
    INetworkListener* m_listener = nullptr;
    z48ApiImpl::CStringImpl m_none;
};

// Plays the receiver and both listeners of guidance in one object. What the listeners hear goes
// into one string in the order of the calls, so a test can compare a whole course of events, such
// as "server; end -25; server; end 0; route; ".
class TestDriver final : public IPositionSource, public INavigationListener, public IProgressListener {
public:
    // The phone's receiver.
    TStatus GetStatus() const override { return TStatus::Available; }
    int32_t GetUpdateIntervalMs() const override { return 500; }
    const IPosition& GetPosition() override { return position; }
    const IPosition* GetLastKnownPosition() override { return &position; }
    // Turns a moment of the test drive into a satellite fix, with x as longitude and y as
    // latitude, from map units to degrees. Both times are taken from the current time, so a place
    // that is told again is still a fresh fix.
    void MoveTo(const TestDrive::Moment& moment) {
        Z48::TAdvancedLocation fix;
        fix.kind = Z48::TAdvancedLocation::EKind::Satellite;
        fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
        fix.longitude = moment.place.x / kMapUnitsPerDegree;
        fix.latitude = moment.place.y / kMapUnitsPerDegree;
        fix.hasSpeed = fix.hasCourse = fix.isValid = true;
        fix.speed = static_cast<float>(moment.speed);
        fix.course = static_cast<float>(moment.course);
        fix.satellitesUsed = 8;
        fix.horizontalAccuracy = 5;
        position.SetFromLocation(fix, 0);
    }

    void NavigationInstructionUpdated(const INavigationInstruction&) override {}
    void WaypointReached(const ILandmark&) override {}
    void DestinationReached(const ILandmark&) override { events += "destination; "; }
    void NavigationError(int32_t code) override { events += "error " + std::to_string(code) + "; "; }
    void RouteUpdated() override { events += "route; "; }
    bool CanPlayNavigationSound() override { return true; }
    void NavigationSound(const ISound&) override { ++sounds; }

    // Starts and ends have to alternate. The exchange sets the new state and hands back the old
    // one, so a second start before an end fails here, and an end without a start fails in
    // NotifyComplete.
    void NotifyStart(bool isOnDevice) override {
        EXPECT_FALSE(std::exchange(isWaiting, true)) << "two starts without an end: " << events;
        events += isOnDevice ? "device; " : "server; ";
    }
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const IString*) override {
        EXPECT_TRUE(std::exchange(isWaiting, false)) << "an end without a start: " << events;
        events += "end " + std::to_string(code) + "; ";
    }

    z48ApiImpl::CPositionImpl position;
    std::string events;
    int32_t sounds = 0;
    bool isWaiting = false;  // for a route
};

// Runs a phone against a server process. A test first plans the way, then chooses the connection
// or the tiles, and then calls Begin, which needs the first place of the way. KeepTiles restarts
// the phone and so has to come before Begin. After that Stand, RunUntil and Drive move the clock
// and the driver on.
class ServerGuidance : public testing::Test {
protected:
    // The map does not show it, so that its roads are not there when the route is asked for.
    static constexpr TPlace kOutOfSight = TestRouting::kOberlorn;

    // A failed start is only noted with EXPECT, because the ASSERT macros return from the function
    // and cannot be used in a constructor.
    explicit ServerGuidance(const char* fault = nullptr) : server(fault) { EXPECT_EQ(phone.Start(), KNoError); }
    ~ServerGuidance() override {
        // The driver is declared after the phone and is destroyed before it, so the receiver has
        // to let go of him while both are still there. Without a running engine there is nothing
        // to detach.
        if (z48GetEngine()) z48GetEngine()->GetGpsSys().SetPositionSource(nullptr);
        map.reset();
    }

    // As it is on the device, before the engine has opened the map itself.
    void Plan(const std::vector<TPlace>& places) {
        TestRoute route;
        std::vector<vec2i> points;
        for (const TPlace& place : places) points.push_back(GetTownPlace({place.east, place.north}));
        ASSERT_EQ(route.Calculate(points), TAlgErrors::None);
        // Links and moments are added to what is there already. A second Plan therefore continues
        // the drive of the first, which is how MissedExit joins the way out and the way back.
        for (const TLinkPathData& link : route.engine->GetPathLinks()) links.push_back(link.link);
        TestDrive drive(route);
        while (const std::optional<TestDrive::Moment> moment = drive.Next()) way.push_back(*moment);
    }
    // The device has these alone. There is no connection.
    void KeepTiles(const std::function<bool(TTileId)>& isThere) {
        const SampleMap& files = OpenedMap::GetSampleMap();
        RegionFileOptions options;
        for (const auto& [id, tile] : files.tiles) {
            if (isThere(id)) options.tiles.push_back(id);
        }
        // The region file is replaced while the engine is stopped, and the new start finds the new
        // one. The stream is a temporary that closes at the end of its statement, so the file is
        // complete before Start.
        phone.Stop();
        std::ofstream(phone / kInstalledRegion, std::ios::binary) << MakeRegionFile(files, options);
        ASSERT_EQ(phone.Start(), KNoError);
        // Calls are allowed but cannot succeed: the network is taken away first, so that the first
        // Connect after the permission fails already. A test brings the connection back by setting
        // this flag.
        network.isThere = false;
        AllowConnection();
    }
    static TTileId GetTile(const vec2i& place) {
        return OpenedMap::GetSampleMap().GetTileAt(place, GetSampleRegion().finestLevel);
    }
    // The permission comes last, when the address and the network are already known.
    void AllowConnection() {
        const z48ApiImpl::CStringImpl address(z48PWString(z48PATextRef(server.GetAddress())));
        phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServerAddress(&address, true);
        phone.GetEngine().GetCommonSettings()->SetNetworkProvider(&network);
        phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    }
    void GoOnline() {
        AllowConnection();
        ASSERT_TRUE(RunUntil([&] { return IsOnline(); }));
    }
    // Waits for the current map before guidance starts, and gives the receiver its first place
    // before StartNavigation, so that the route has a place to start from.
    void Begin(const TPlace& destination) {
        map.emplace(phone, 400, 300);
        ASSERT_TRUE(RunUntil([&] { return z48GetCurrentMap() != nullptr; }));
        z48GetEngine()->GetGpsSys().SetPositionSource(&driver);
        driver.MoveTo(way.front());
        ASSERT_EQ(phone.GetEngine().Produce(guidance), KNoError);
        ASSERT_EQ(guidance->StartNavigation(TestRouting::ToLandmarks({destination}), preferences, &driver, &driver),
                  KNoError);
    }
    static bool IsOnline() { return z48GetEngine()->IsOnline(); }

    // The receiver tells the same place again.
    void Stand(int64_t milliseconds) {
        // Without a planned way there is no fix, only time goes by. Otherwise the place is the
        // next one to be driven: after Drive(45) from the start it is way[45]. At the end of the
        // way the index stays at the last moment.
        if (!way.empty()) driver.MoveTo(way[std::min(at, way.size() - 1)]);
        phone.Tick(milliseconds);
    }
    // The clock hardly goes on while the server works.
    template <class TCondition>
    testing::AssertionResult RunUntil(TCondition condition, int64_t tickMs = 20) {
        // Gives up after 20000 rounds. With the default tick that is 400 seconds on the phone's
        // clock, but only about 20 seconds or more of real time, which the server process needs
        // for its work. The condition is asked once more after the loop, so it must bear being
        // called repeatedly.
        for (int32_t i = 0; i < 20000 && !condition(); ++i) {
            Stand(tickMs);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        if (condition()) return testing::AssertionSuccess();
        return testing::AssertionFailure() << driver.events;
    }
    bool HasHeard(const std::string& event) const { return driver.events.find(event) != std::string::npos; }
    const CRoutingEngine& GetRoute() const {
        return *z48GetSceneMgr()->GetNavigationSys()->GetCore().GetRoutingEngine();
    }
    // For so many seconds of the way, or to its end.
    void Drive(size_t seconds = SIZE_MAX) {
        // One moment of the way is one second, told once and followed by ten ticks of 100 ms. A
        // route that is still being calculated is then awaited with ticks of 1 ms, so that a slow
        // server costs the driver hardly any of his way. The loop also ends when guidance does.
        constexpr int32_t kTickMs = 100;
        for (; seconds > 0 && at < way.size() && guidance->IsNavigationActive(); --seconds) {
            driver.MoveTo(way[at++]);
            for (int32_t ms = 0; ms < 1000; ms += kTickMs) phone.Tick(kTickMs);
            RunUntil([&] { return !driver.isWaiting; }, 1);
        }
    }

    std::vector<TLinkRef> GetBlockedLinks() const {
        std::vector<TLinkRef> blocked;
        const CTmc& traffic = *z48GetSceneMgr()->GetNavigationSys()->GetCore().GetTraffic();
        for (const TTmcLink& link : traffic.GetStore().Get(ETmcSet::User).links) blocked.push_back(link.link);
        return blocked;
    }
    // Behind the link that the vehicle is on.
    bool LeadsOver(const std::vector<TLinkRef>& roads) {
        EXPECT_TRUE(RunUntil([&] { return GetRoute().HasRoute(true); }, 1));
        const std::span<const TLinkPathData> path = GetRoute().GetPathLinks();
        // The path's last link is the one under the vehicle, and it is left out: he cannot avoid a
        // road that he is already on, even if it is blocked.
        return std::ranges::any_of(path.first(path.size() - 1),
                                   [&](const TLinkPathData& on) { return std::ranges::count(roads, on.link) > 0; });
    }
    // The events are the same however long the loss lasts: the first request ends with -25,
    // guidance stays active without an error, and one new request brings the route. There must be
    // no further attempts in between, as they would show up as more starts and ends.
    void LoseRouteFor(int32_t seconds) {
        Plan({TestRouting::kStation, kOutOfSight});
        GoOnline();
        Begin(kOutOfSight);
        ASSERT_TRUE(RunUntil([&] { return HasHeard("server"); }));
        network.Lose();
        // With 0 seconds there is no tick between the loss and the return.
        for (int32_t i = 0; i < seconds; ++i) Stand(1000);
        EXPECT_TRUE(guidance->IsNavigationActive());
        // The listener is not told, so the engine has to try the connection again by itself.
        network.isThere = true;
        EXPECT_TRUE(RunUntil([&] { return HasHeard("route"); }));
        EXPECT_EQ(driver.events, "server; end -25; server; end 0; route; ");
    }
    void BlockRoadOnTheWay(const TPlace& destination) {
        preferences.SetUseTraffic(true);
        Plan({TestRouting::kStation, destination});
        Begin(destination);
        ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
        Drive(45);  // to a road from which there is another way on: who does not turn round drives round the block, too
        ASSERT_EQ(guidance->BlockRoadAhead(300), KNoError);
        // A copy, since the block is cleared below and these links are still needed to see the
        // route come back to them.
        const std::vector<TLinkRef> blocked = GetBlockedLinks();
        // He gets up to ten seconds of driving for the new route, and the loop stops as soon as it
        // avoids the block.
        for (int32_t i = 0; i < 10 && LeadsOver(blocked); ++i) Drive(1);
        EXPECT_FALSE(LeadsOver(blocked)) << driver.events;
        EXPECT_THAT(driver.events, Not(HasSubstr("error")));

        IRouteService* routes = nullptr;
        ASSERT_EQ(phone.GetEngine().Produce(routes), KNoError);
        routes->ClearTrafficMessages();
        // Here he stands, because driving on could take him past the road that has just been
        // freed.
        for (int32_t i = 0; i < 10 && !LeadsOver(blocked); ++i) Stand(1000);
        EXPECT_TRUE(LeadsOver(blocked)) << driver.events;
    }

    ServerProcess server;
    TestPhone phone;
    TestNetwork network;
    TestDriver driver;
    std::optional<TestMap> map;
    z48ApiImpl::CRoutePreferencesImpl preferences;
    INavigationService* guidance = nullptr;

    std::vector<TLinkRef> links;
    std::vector<TestDrive::Moment> way;
    size_t at = 0;
};

class ServerGuidanceWithoutMaps : public ServerGuidance {
protected:
    // The base class has already started the phone with its map, so it is stopped, loses the file
    // and is started again. The fault is only passed on to the server.
    explicit ServerGuidanceWithoutMaps(const char* fault = nullptr) : ServerGuidance(fault) {
        phone.Stop();
        std::filesystem::remove(phone / "Data/Maps/Sample.cmap");
        EXPECT_EQ(phone.Start(), KNoError);
    }
};

TEST_F(ServerGuidanceWithoutMaps, TheDriveHasTheRouteOfTheDeviceAndArrives) {
    Plan({TestRouting::kStation, kOutOfSight});
    GoOnline();
    Begin(kOutOfSight);
    ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
    EXPECT_THAT(driver.events, HasSubstr("server"));
    // The server must choose the same links in the same order as the calculation in Plan, not just
    // reach the same destination.
    EXPECT_TRUE(std::ranges::equal(GetRoute().GetPathLinks(), links, {}, &TLinkPathData::link));
    Drive();
    EXPECT_TRUE(RunUntil([&] { return HasHeard("destination"); }));
    EXPECT_THAT(driver.events, Not(HasSubstr("error")));
}

// His first fix comes before the first tile, and he gets no other place until he drives.
class FarServerGuidance : public ServerGuidanceWithoutMaps {
protected:
    FarServerGuidance() : ServerGuidanceWithoutMaps("delay=100") {}
};
TEST_F(FarServerGuidance, WhoIsParkedNeedsNoMapToStart) {
    Plan({TestRouting::kStation, kOutOfSight});
    // Only the speed is taken away. As this test does not call Drive, the receiver keeps telling
    // the first place, now with a speed of 0.
    for (TestDrive::Moment& moment : way) moment.speed = 0;
    GoOnline();
    Begin(kOutOfSight);
    // An error ends the wait as well, so that a failure shows at once and not after all the
    // rounds.
    EXPECT_TRUE(RunUntil([&] { return HasHeard("route") || HasHeard("error"); }));
    EXPECT_THAT(driver.events, Not(HasSubstr("error")));
}

// The core of guidance hears of a short loss only when it is over.
TEST_F(ServerGuidanceWithoutMaps, ARouteThatWasLostForAMomentIsAskedForAgain) {
    LoseRouteFor(0);
}
TEST_F(ServerGuidanceWithoutMaps, ARouteThatWasLostForLongIsAskedForAgain) {
    LoseRouteFor(30);
}

TEST_F(ServerGuidanceWithoutMaps, NobodyWaitsForAServerThatMayNotBeCalled) {
    Plan({TestRouting::kStation, kOutOfSight});
    GoOnline();
    Begin(kOutOfSight);
    ASSERT_TRUE(RunUntil([&] { return HasHeard("server"); }));
    network.Lose();
    // What was heard up to the loss is dropped, so that only the answer to the withdrawn
    // permission is compared. No tick follows, so guidance has to report the error and end within
    // SetAllowConnection itself. A mere loss would leave it active, as LoseRouteFor shows.
    driver.events.clear();
    phone.GetEngine().GetCommonSettings()->SetAllowConnection(false);
    EXPECT_EQ(driver.events, "error -25; ");
    EXPECT_FALSE(guidance->IsNavigationActive());
}

// Where he is at first, the device has no tiles.
TEST_F(ServerGuidance, WhoComesHomeWithoutAConnectionIsGuidedAgain) {
    Plan({kOutOfSight, TestRouting::kStation});
    const TTileId abroad = GetTile(vec2i(way.front().place));
    // All tiles but the one he starts on are there, so the device can help only once he has left
    // it.
    KeepTiles([&](TTileId id) { return id != abroad; });

    Begin(TestRouting::kStation);
    for (int32_t i = 0; i < 10; ++i) Stand(1000);
    // One attempt in ten seconds, and no error: guidance waits for him to reach the map. The
    // sounds below show that he is spoken to meanwhile.
    EXPECT_EQ(driver.events, "server; end -25; ");
    EXPECT_GT(driver.sounds, 0);
    Drive(60);
    ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
    Drive();
    EXPECT_TRUE(HasHeard("destination")) << driver.events;
}

// The tiles between his place and the destination are missing.
class GapOnTheWay : public ServerGuidance {
protected:
    void SetUp() override {
        Plan({TestRouting::kStation, kOutOfSight});
        const TTileId start = GetTile(vec2i(way.front().place)), end = GetTile(vec2i(way.back().place));
        // GetTile gives tiles of the finest level. Of these only the first and the last of the way
        // are kept, and the coarser levels stay whole. The device can therefore begin a route but
        // not finish it.
        KeepTiles([&](TTileId id) { return id.GetLevel() != end.GetLevel() || id == start || id == end; });
    }
    // To its end, whose result nobody has taken yet.
    void Calculate() {
        Begin(kOutOfSight);
        IRouteService* service = nullptr;
        ASSERT_EQ(phone.GetEngine().Produce(service), KNoError);
        const CRouteStore& routes = static_cast<CNavigationService*>(service)->GetRoutes();
        const auto isCalculating = [](const TRouteInstance& route) {
            return route.state == TRouteInstance::EState::Calculating;
        };
        // The engine is ticked only until the calculation has begun. The loop below just yields,
        // without tick or update, so the finished result stays where it is until the test itself
        // calls Update.
        ASSERT_TRUE(RunUntil([&] { return routes.FindIf(isCalculating); }));
        while (GetRoute().IsComputing()) std::this_thread::yield();
    }
    void ExpectThatHeWaits() {
        for (int32_t i = 0; i < 30; ++i) Stand(1000);
        // One failed calculation on the device and nothing after it: neither an error nor a second
        // attempt in half a minute.
        EXPECT_EQ(driver.events, "device; end -25; ");
        EXPECT_TRUE(guidance->IsNavigationActive());
    }
};

TEST_F(GapOnTheWay, IsAwaitedThoughTheCoreHasAFixBeforeTheResultIsTaken) {
    Calculate();
    // The clock, the fix and the update are moved by hand instead of with Stand, so that one
    // single update meets both a new place and a result that is ready.
    phone.clock.AdvanceMs(1000);
    driver.MoveTo(way.front());
    EXPECT_TRUE(z48GetEngine()->Update(false));
    ExpectThatHeWaits();
}

TEST_F(GapOnTheWay, IsAwaitedThoughTheConnectionWasLostMeanwhile) {
    // KeepTiles has already allowed the connection, so the network only has to be there again. The
    // engine is online before guidance begins, and loses the connection between the end of the
    // calculation and the taking of its result.
    network.isThere = true;
    ASSERT_TRUE(RunUntil([] { return IsOnline(); }));
    Calculate();
    network.Lose();
    EXPECT_TRUE(z48GetEngine()->Update(false));
    ExpectThatHeWaits();
}

// Behind the exit the motorway leads over tiles that only the server has, to where he can turn, and back.
class MissedExit : public ServerGuidance {
protected:
    static constexpr TPlace kDestination = TestRouting::kLindenstrasse;

    void SetUp() override {
        constexpr TPlace kBeforeExit{-300, 1787}, kEastward{4700, 1377}, kWestward{4700, 1403};
        constexpr size_t kJam = 120;  // seconds: longer than the core of guidance looks for another way
        Plan({kBeforeExit, kEastward});
        // The tile column of the farthest place marks the end of the map: fine tiles from this
        // column on are left out below.
        const uint32_t column = GetTile(vec2i(way.back().place)).GetColumn();
        const auto lacksTile = [column](const TestDrive::Moment& moment) {
            return GetTile(vec2i(moment.place)).GetColumn() == column;
        };
        const auto behindMap = std::ranges::find_if(way, lacksTile);
        // The last moment that is still on the map. It is copied before the insertion, which may
        // move the elements of the vector and makes the iterator invalid.
        TestDrive::Moment standing = behindMap[-1];
        standing.speed = 0;
        way.insert(behindMap, kJam, standing);
        // Index of the first moment of the way back. If the way out had 200 moments, the jam would
        // make it 320, and Drive(turn) would stop just before he turns back.
        turn = way.size();
        Plan({kWestward, kDestination});
        KeepTiles(
            [column](TTileId id) { return id.GetLevel() != GetSampleRegion().finestLevel || id.GetColumn() < column; });
        Begin(kDestination);
        ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
    }

    size_t turn = 0;
};

TEST_F(MissedExit, IsGuidedOnOnceHeIsBackOnHisMap) {
    Drive(turn);
    driver.events.clear();
    Drive();
    // After the turn the first thing heard must be a calculation on the device that succeeds,
    // without a failed one before it.
    EXPECT_THAT(driver.events, testing::StartsWith("device; end 0; route; "));
    EXPECT_THAT(driver.events, testing::EndsWith("destination; "));
}

TEST_F(MissedExit, IsGuidedOnOnceTheConnectionIsBack) {
    Drive(turn);
    driver.events.clear();
    // He is still off his map here, at the place where he turns.
    network.isThere = true;
    ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
    EXPECT_THAT(driver.events, testing::EndsWith("end 0; route; "));
}

// The core of guidance has still to hear that its last search has failed.
TEST_F(MissedExit, IsGuidedOnThoughTheConnectionComesBackAsHeGivesUp) {
    constexpr int32_t kSearches = 5;
    int32_t searches = 0;
    // The events are cleared in each round, so a failed search adds 1 in the round in which it
    // ends and 0 otherwise. The loop stops right after the fifth failure, before another tick.
    for (; searches < kSearches && at < turn; searches += HasHeard("end -19")) {
        driver.events.clear();
        driver.MoveTo(way[at++]);
        phone.Tick(1000);
        // TickUntil and not RunUntil, which would tell the receiver's place again with each round.
        ASSERT_TRUE(phone.TickUntil([&] { return !driver.isWaiting; }));
    }
    ASSERT_EQ(searches, kSearches);
    network.Return();
    // Written out for the same reason: the engine has to come online without a new fix. Only then
    // does RunUntil let the receiver speak again.
    for (int32_t i = 0; i < 20000 && !IsOnline(); ++i) {
        phone.Tick(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(RunUntil([&] { return HasHeard("route"); }));
    EXPECT_THAT(driver.events, testing::EndsWith("end 0; route; "));
}

// Until the driver frees it again.
TEST_F(ServerGuidance, ABlockedRoadIsDrivenRound) {
    BlockRoadOnTheWay(TestRouting::kLindenstrasse);
}

TEST_F(ServerGuidanceWithoutMaps, ABlockedRoadIsDrivenRoundByTheServerToo) {
    // The way is not planned yet, so the phone goes online without having had a fix.
    GoOnline();
    BlockRoadOnTheWay(kOutOfSight);
}

}  // namespace
