/*
 * Runs guidance and simulated drives on a whole test phone, from the start call to the events that
 * a listener hears. The fixtures tick the phone frame by frame; TestListener joins the callbacks
 * into one string, and WaitFor() ticks until a wanted event stands in it. GuidanceControlTest puts
 * a ScriptedCore in the place of the engine's own core and moves a TestReceiver from place to
 * place, while SimulatedDriveTest leaves the engine's core in. The string grows until it is
 * cleared, so a test has to clear it before it waits for an event that was heard before.
 */
#include "Engine/JSR293/Navigation/GuidanceControl.h"

#include <gmock/gmock.h>

#include "Engine/Api/AlarmService.h"
#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/MapPreferences2.h"
#include "Engine/Api/RoutePicture.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Edition.h"
#include "Platform/Time/Clock.h"
#include "sample/map/SampleCameras.h"
#include "tests/support/Engine/ScriptedCore.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/Engine/TestSearching.h"
#include "tests/support/HeapRefusal.h"

namespace {

using TPlaces = std::vector<TestRouting::TPlace>;

// The phone's own positions.
class TestReceiver final : public z48Api::IPositionSource {
public:
    TStatus GetStatus() const override { return TStatus::Available; }
    int32_t GetUpdateIntervalMs() const override { return 500; }
    const z48Api::IPosition& GetPosition() override { return position; }
    const z48Api::IPosition* GetLastKnownPosition() override { return &position; }

    // Jumps to the place at once, as a valid satellite fix. It also sets the speed back to 10, so
    // a test with a standing vehicle must set speed to 0 after the last move.
    void MoveTo(const TestRouting::TPlace& place) {
        position.method = z48Api::IPosition::EMethod::Satellite;
        position.isValid = position.hasSpeed = true;
        position.speed = 10;
        position.satellitesUsed = 8;
        position.coordinates.GetCoordinates().Assign(place.ToCoordinates());
        position.coordinates.SetHorizontalAccuracy(5);
    }

    // Public, so that a test can change the speed or the method between two frames without moving
    // the vehicle.
    z48ApiImpl::CPositionImpl position;
};

class TestListener final : public z48Api::INavigationListener {
public:
    void NavigationInstructionUpdated(const z48Api::INavigationInstruction& instruction) override {
        distance = instruction.GetDistanceToDestination();
        travelled = instruction.GetTripDistance();
        // One instruction with no distance left makes this false for good, until a new listener is
        // assigned.
        isWhole &= distance > 0;
        ++instructions;
        Add("instruction");
    }
    void WaypointReached(const z48Api::ILandmark&) override { Add("waypoint"); }
    void DestinationReached(const z48Api::ILandmark&) override { Add("destination"); }
    void NavigationError(int32_t code) override { Add("error " + std::to_string(code)); }
    void RouteUpdated() override { Add("route"); }
    bool CanPlayNavigationSound() override { return true; }
    void NavigationSound(const z48Api::ISound&) override { Add("sound"); }
    void OffRouteChanged(bool isOff) override { Add(isOff ? "off route" : "on route"); }

    std::string events;  // without repetitions
    double distance = 0;
    double travelled = 0;
    int32_t instructions = 0;
    bool isWhole = true;  // each of them
    std::string trigger;  // once, when that is told
    std::function<void()> action;

private:
    // Drops an event that equals the one directly before it: instruction, instruction, sound,
    // instruction becomes "instruction; sound; instruction; ". m_last is not reset by
    // events.clear(), so the first event after clearing is left out if it repeats the last one
    // before.
    void Add(const std::string& event) {
        if (event != m_last) events += event + "; ";
        m_last = event;
        // The trigger must match the whole event, code included, and it counts even when the event
        // is a repetition. The action is taken out before it runs, so it may cause the same event
        // again without being called a second time.
        if (event == trigger && action) std::exchange(action, nullptr)();
    }
    std::string m_last;
};

class GuidedPhone : public testing::Test {
protected:
    // Without the scripted core the member core stays null, so its use is limited to tests whose
    // fixture passes true.
    explicit GuidedPhone(bool hasScriptedCore = false) {
        if (hasScriptedCore) {
            auto scripted = std::make_unique<ScriptedCore>();
            // The scene manager becomes the owner with the move below, so the plain pointer has to
            // be taken before it.
            core = scripted.get();
            EXPECT_TRUE(z48GetSceneMgr()->InitNavSys(std::move(scripted), z48GetJSRServer()->GetPrompt()));
        }
        EXPECT_EQ(map.phone.GetEngine().Produce(simulation), z48Api::KNoError);
    }

    z48Api::EApiResult StartSimulation(const TPlaces& places) {
        return simulation->StartSimulation(TestRouting::ToLandmarks(places), preferences, &listener, &progress);
    }
    // Until that has been told.
    testing::AssertionResult WaitFor(const std::string& event, int64_t tickMs = 40) {
        // Looks before it ticks, so an event that is already there succeeds without a frame. The
        // search takes any part of the string: "route" is also found in "on route", and "error" in
        // "error -3". After 20000 ticks it gives up, which at 40 ms each is 800 s of ticked time
        // and at least 2 s of real time.
        for (int32_t i = 0; i < 20000; ++i) {
            if (listener.events.find(event) != listener.events.npos) return testing::AssertionSuccess();
            map.phone.Tick(tickMs);
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        return testing::AssertionFailure() << "only " << listener.events;
    }

    // Declared first, hence built before the members below and destroyed after them.
    TestMap map{400, 300};
    TestListener listener;
    TestProgress progress;
    ScriptedCore* core = nullptr;
    z48Api::ISimulationService* simulation = nullptr;
    z48ApiImpl::CRoutePreferencesImpl preferences;
};

class GuidanceControlTest : public GuidedPhone {
protected:
    GuidanceControlTest() : GuidedPhone(true) {
        EXPECT_EQ(map.phone.GetEngine().Produce(guidance), z48Api::KNoError);
        // The receiver is connected and given a place before a test begins, so Start() finds a
        // current position to begin from.
        z48GetEngine()->GetGpsSys().SetPositionSource(&receiver);
        receiver.MoveTo(TestRouting::kStation);
    }
    ~GuidanceControlTest() override {
        // The receiver dies with this class, before the map and phone of the base, so the engine
        // must let go of it here. A test that has stopped the phone leaves no engine to ask.
        if (z48GetEngine()) z48GetEngine()->GetGpsSys().SetPositionSource(nullptr);
    }

    z48Api::EApiResult Start(const TPlaces& places = {TestRouting::kLindenstrasse}) {
        return guidance->StartNavigation(TestRouting::ToLandmarks(places), preferences, &listener, &progress);
    }

    TestReceiver receiver;
    z48Api::INavigationService* guidance = nullptr;
};

TEST_F(GuidanceControlTest, ADriveIsGuidedFromTheCurrentPositionToItsEnd) {
    z48ApiImpl::CRouteImpl route;
    EXPECT_FALSE(guidance->IsNavigationActive());
    EXPECT_EQ(guidance->GetCurrentRoute(route), z48Api::KNotFound);
    // None of the refused starts may leave guidance occupied, or the accepted one further down
    // would answer KInUse.
    EXPECT_EQ(Start({}), z48Api::KBadArgument);
    EXPECT_EQ(Start({{0, 9000000}}), z48Api::KNoRoute);
    map.phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    EXPECT_EQ(Start({{-3000000, 0}}), z48Api::KOffline) << "the map server may have it";
    // Forbidden again, so that the drive below runs without a connection.
    map.phone.GetEngine().GetCommonSettings()->SetAllowConnection(false);
    EXPECT_EQ(guidance->BlockRoadAhead(100), z48Api::KNotRunning);

    ASSERT_EQ(Start({TestRouting::kLindenstrasse, TestRouting::kOberlorn}), z48Api::KNoError);
    // A second start is refused and must not disturb the first, whose events are awaited below.
    EXPECT_EQ(Start(), z48Api::KInUse);
    EXPECT_TRUE(guidance->IsNavigationActive());
    ASSERT_TRUE(WaitFor("on route"));
    ASSERT_EQ(guidance->GetCurrentRoute(route), z48Api::KNoError);
    EXPECT_GT(route.GetLength(), 3000u);

    // The vehicle jumps from stop to stop. The first one is told as a waypoint and the last one as
    // the destination, after which guidance is over without a call of StopNavigation().
    receiver.MoveTo(TestRouting::kLindenstrasse);
    ASSERT_TRUE(WaitFor("waypoint"));
    receiver.MoveTo(TestRouting::kOberlorn);
    ASSERT_TRUE(WaitFor("destination"));
    EXPECT_FALSE(guidance->IsNavigationActive());
    EXPECT_EQ(listener.events.find("error"), std::string::npos) << listener.events;

    // Only the copy still keeps it.
    const TRouteId id = route.GetRouteId();
    // The id was read before, as it can't be had from the emptied route. With the copy gone, the
    // service must not find the route any more.
    route = {};
    EXPECT_FALSE(z48GetJSRServer()->GetClient().GetNavigationService(false)->GetRoutes().Find(id));
}

TEST_F(GuidanceControlTest, AVehicleThatStandsHasNoNewsInMostFrames) {
    receiver.position.speed = 0;
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    // One more frame, so that news left over from the start is not counted.
    map.phone.Tick(40);
    listener.instructions = 0;
    // 100 ticks of 40 ms are 4 s, and two instructions a second make the 8 that are allowed below.
    for (int32_t i = 0; i < 100; ++i) map.phone.Tick(40);
    EXPECT_LE(listener.instructions, 8) << "a fix and another duration each second";
}

TEST_F(GuidanceControlTest, WhereThereIsNoWayTheDriverHearsIt) {
    receiver.MoveTo({4700, 1370});  // on the motorway, behind its last exit
    // The start itself succeeds, since the missing way is found out during the calculation. The
    // listener hears of it later, unlike the KNoRoute that Start() returns at once for a place it
    // can't use.
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("error"));
    // The whole string is compared: the sound comes before the error, and no instruction or route
    // is told before them.
    EXPECT_EQ(listener.events, "sound; error " + std::to_string(z48Api::KNoRoute) + "; ");
    EXPECT_FALSE(guidance->IsNavigationActive());
}

// Who has taken a wrong road may get back to where there is one.
TEST_F(GuidanceControlTest, OnTheWayTheCoreDecidesWhetherToGoOnWithoutARoute) {
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    // Moves the vehicle and lets the core ask for a new route from within its next fix, then ticks
    // until that calculation is complete. Returns what the progress listener was told from
    // "complete" on, with the result code in it.
    const auto recalculateFrom = [&](const TestRouting::TPlace& place) {
        receiver.MoveTo(place);
        core->onFix = [&](INavigationEng& told) {
            core->GetRoutingEngine()->PrepareRecalculation(vec2i(core->GetCorridorPosition()), {});
            EXPECT_TRUE(told.ComputeRoute(TRouteCalcMode::Navigation, true));
        };
        std::string told;
        const auto hasEnded = [&] { return (told += progress.Take()).find("complete") != told.npos; };
        // Takes away what earlier calculations have told, so that the first "complete" found
        // belongs to this one.
        progress.Take();
        EXPECT_TRUE(map.phone.TickUntil(hasEnded));
        return told.substr(told.find("complete"));
    };
    // On the motorway, behind its last exit.
    EXPECT_EQ(recalculateFrom({4700, 1370}), "complete " + std::to_string(z48Api::KNoRoute) + " -; ");
    // Unlike at the start of a drive, a calculation in vain takes away the route but not the
    // guidance. The frames give a wrong ending time to show.
    map.Tick(5);
    EXPECT_TRUE(guidance->IsNavigationActive());
    z48ApiImpl::CRouteImpl route;
    EXPECT_EQ(guidance->GetCurrentRoute(route), z48Api::KNotFound);

    core->GetRoutingEngine()->AllowAnotherTry();
    // From the station there is a way again, and the same drive gets its route back without a new
    // start and without an error for the listener.
    EXPECT_EQ(recalculateFrom(TestRouting::kStation), "complete 0 -; ");
    EXPECT_EQ(guidance->GetCurrentRoute(route), z48Api::KNoError);
    EXPECT_EQ(listener.events.find("error"), std::string::npos) << listener.events;

    // It is the core that ends the drive: kNoRoute in place of a waypoint reaches the listener as
    // error -1.
    core->onFix = [](INavigationEng& told) { told.WaypointReached(INavigationEng::kNoRoute); };
    ASSERT_TRUE(WaitFor("error -1"));
    EXPECT_FALSE(guidance->IsNavigationActive());
}

// The store has a new version of it, or the user deletes it.
TEST_F(GuidanceControlTest, WhoHearsThatHisMapWasClosedMayBeginAnewAtOnce) {
    CSceneMaps& maps = z48GetSceneMgr()->GetMaps();
    const std::string closed = "error " + std::to_string(z48Api::KMapClosed);
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    listener.trigger = closed;
    // Starts the next drive from inside the callback that tells of the end of the last one. This
    // happens once, so the second closing further down brings no third drive.
    listener.action = [&] { EXPECT_EQ(Start(), z48Api::KNoError); };
    maps.GetOpenMaps().CloseMap(z48GetSceneMgr()->GetNavigationSys()->GetMapId());
    EXPECT_TRUE(guidance->IsNavigationActive()) << "until he has heard of it";
    // The closed map still occupies guidance until its error has been told.
    EXPECT_EQ(Start(), z48Api::KInUse);
    ASSERT_TRUE(WaitFor(closed));
    // The "on route" of the first drive is still in the string and would satisfy the wait below at
    // once.
    listener.events.clear();
    ASSERT_TRUE(WaitFor("on route"));

    ASSERT_TRUE(maps.GetList()->DeleteRegion(0));
    // No frame has run since the deletion, so the error is still to be told. Stopping tells it at
    // once, with the code for the closed map and not the one for a cancelled drive.
    guidance->StopNavigation();
    EXPECT_THAT(listener.events, testing::EndsWith(closed + "; ")) << "he need not wait for it";
    listener.events.clear();
    // What was told by the stop must not come again with the next frames.
    map.Tick(2);
    EXPECT_EQ(listener.events, "");
}

TEST_F(GuidanceControlTest, WithoutMemoryAStartEndsInItsCode) {
    // Built before memory is refused, so that the refusals hit the start and not the making of its
    // arguments.
    const z48ApiImpl::CLandmarkList places =
        TestRouting::ToLandmarks({TestRouting::kLindenstrasse, TestRouting::kOberlorn});
    // Calls start with a refusal of 0, then 1, 2 and so on until it succeeds. A failure has to be
    // KOutOfMemory; any other code is returned at once and fails the comparison outside. This also
    // shows that a failed start leaves nothing behind, because the next one would then get KInUse.
    const auto startInVain = [](auto start) {
        int32_t refusals = 0;
        // The code begins as KOutOfMemory to get into the loop.
        for (z48Api::EApiResult code = z48Api::KOutOfMemory; code != z48Api::KNoError; ++refusals) {
            const HeapRefusal refusal(refusals);
            code = start();
            if (code != z48Api::KNoError && code != z48Api::KOutOfMemory) return code;
        }
        // The successful call is counted too, so more than 5 means that at least five starts have
        // failed before it.
        EXPECT_GT(refusals, 5);
        return z48Api::KNoError;
    };
    EXPECT_EQ(startInVain([&] { return guidance->StartNavigation(places, preferences, &listener, &progress); }),
              z48Api::KNoError);
    guidance->StopNavigation();
    EXPECT_EQ(startInVain([&] { return simulation->StartSimulation(places, preferences, &listener, &progress); }),
              z48Api::KNoError);
    simulation->StopSimulation();
}

// Whoever waits for a route hears of its end before the driver does.
TEST_F(GuidanceControlTest, ADriveThatBeginsWhileAnotherEndsIsHeardOf) {
    ASSERT_EQ(Start(), z48Api::KNoError);
    // Goes on until the progress listener has been told something, so that there is a calculation
    // to break off.
    ASSERT_TRUE(map.phone.TickUntil([&] { return !progress.Take().empty(); }));
    progress.action = [&] {
        progress.action = nullptr;
        EXPECT_EQ(Start(), z48Api::KNoError);
    };
    guidance->StopNavigation();
    // The new drive was started on the same listener before this is told, yet the end of the old
    // one must still reach it, and nothing else by now.
    EXPECT_EQ(listener.events, "error " + std::to_string(z48Api::KCancelled) + "; ");
    EXPECT_TRUE(WaitFor("on route"));
}

TEST_F(GuidanceControlTest, TheMapGlidesOnWhenTheVehicleHasStopped) {
    // With a vehicle that stands, a change of the zoom level can't come from its movement.
    receiver.position.speed = 0;
    map->StartFollowingPosition(false, nullptr, -1);
    map.phone.clock.AdvanceMs(11000);
    // Lets the map come to rest first, so that the level read below is not one in the midst of a
    // movement.
    map.Tick(30);
    const int32_t level = map->GetZoomLevel();
    // Eight times the view distance needs a wider view, which is a lower zoom level.
    core->viewDistance *= 8;
    map.Tick(30);
    EXPECT_LT(map->GetZoomLevel(), level);
}

// Makes 14 drives: seven events, each with a callback that just stops and with one that stops and
// starts again. The drive is led on until the event has come, then the state is checked inside the
// callback, after it and some frames later.
TEST_F(GuidanceControlTest, EveryCallbackMayEndGuidanceOrBeginItAnew) {
    for (const char* trigger :
         {"route", "on route", "instruction", "waypoint", "destination", "error -3", "error -1"}) {
        for (const bool restarts : {false, true}) {
            // Clears the events, the last one remembered, the trigger and the action, while the
            // address that the engine knows stays the same.
            listener = {};
            receiver.MoveTo(TestRouting::kStation);
            ASSERT_EQ(Start({TestRouting::kLindenstrasse, TestRouting::kOberlorn}), z48Api::KNoError) << trigger;
            listener.trigger = trigger;
            bool isDone = false;
            listener.action = [&] {
                guidance->StopNavigation();
                EXPECT_FALSE(guidance->IsNavigationActive()) << trigger;
                // Back to the station, so that a new drive to Lindenstrasse doesn't begin at its
                // own end.
                receiver.MoveTo(TestRouting::kStation);
                EXPECT_EQ(restarts ? Start() : z48Api::KNoError, z48Api::KNoError) << trigger;
                isDone = true;
            };
            // These two come while a drive begins, so they are awaited directly. The others need a
            // drive that is on its route first.
            const bool isAtStart = std::ranges::count(std::vector<std::string>{"route", "instruction"}, trigger);
            ASSERT_TRUE(WaitFor(isAtStart ? trigger : "on route"));
            // Error -3 is what a stop from outside tells, so the callback calls StopNavigation()
            // in the middle of another StopNavigation().
            if (!isDone && trigger == std::string("error -3")) guidance->StopNavigation();
            if (!isDone && trigger == std::string("error -1")) {
                core->onFix = [](INavigationEng& told) { told.WaypointReached(INavigationEng::kNoRoute); };
            }
            // Passes the waypoint and then the destination, with up to 20 frames for each. A step
            // is left out once the callback has run, as the receiver then belongs to the new
            // drive.
            if (!isDone) receiver.MoveTo(TestRouting::kLindenstrasse);
            for (int32_t i = 0; i < 20 && !isDone; ++i) map.Tick();
            if (!isDone) receiver.MoveTo(TestRouting::kOberlorn);
            for (int32_t i = 0; i < 20 && !isDone; ++i) map.Tick();
            // The action refers to isDone of this round, so it must not be left waiting for a
            // later one.
            ASSERT_TRUE(isDone) << trigger << ": " << listener.events;
            EXPECT_EQ(guidance->IsNavigationActive(), restarts) << trigger;
            listener.events.clear();
            if (restarts) {
                // An instruction after the clearing shows that the new drive is really guided and
                // not just marked as active.
                ASSERT_TRUE(WaitFor("instruction")) << trigger;
                guidance->StopNavigation();
            }
            // Gives anything left of the old drive the time to bring guidance back.
            for (int32_t i = 0; i < 5; ++i) map.Tick();
            EXPECT_FALSE(guidance->IsNavigationActive()) << trigger;
        }
    }
}

// Two stops at one place are passed together.
TEST_F(GuidanceControlTest, ADriveThatIsBegunAtAStopHasNotPassedTheOthers) {
    ASSERT_EQ(Start({TestRouting::kLindenstrasse, TestRouting::kOberlorn}), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    listener.trigger = "waypoint";
    listener.action = [&] {
        guidance->StopNavigation();
        EXPECT_EQ(Start(), z48Api::KNoError);
    };
    // Both stops are told within one fix. The callback for the first report replaces the drive, so
    // the second report belongs to a drive that is gone. If it counted for the new one, whose sole
    // stop is its destination, guidance would be over below.
    core->onFix = [](INavigationEng& told) {
        told.WaypointReached(1);
        told.WaypointReached(0);
    };
    ASSERT_TRUE(WaitFor("waypoint"));
    EXPECT_TRUE(guidance->IsNavigationActive()) << listener.events;
}

// The old one goes first, and the listener hears of that.
TEST_F(GuidanceControlTest, GuidanceMayEndWhileItsRouteIsCalculatedAnew) {
    constexpr uint8_t kTrafficFlag = 9;
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    // Set after "on route", so that the "route" told at the start is not taken for the one of the
    // recalculation.
    listener.trigger = "route";
    listener.action = [&] {
        EXPECT_FALSE(z48GetEngine()->IsUpdateUnlocked()) << "a frame may run inside of this one";
        guidance->StopNavigation();
    };
    // A changed preference makes the core calculate anew in the next frame, without any move of
    // the vehicle.
    core->GetRoutingEngine()->GetPreferences().SetFlag(kTrafficFlag);
    map.Tick();
    // An action that has run is empty, so this shows that "route" was heard within that single
    // frame.
    EXPECT_FALSE(listener.action);
    EXPECT_FALSE(guidance->IsNavigationActive());
    EXPECT_EQ(Start(), z48Api::KNoError);
}

TEST_F(GuidanceControlTest, TheCoreLetsGoOfItsRouteAlsoWhenItsWorkWasBrokenOff) {
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    for (const bool stopsWithin : {true, false}) {
        // The exception leaves the core in the middle of its work, in the first round after a stop
        // and in the second while guidance is still active.
        core->onFix = [&](INavigationEng&) {
            if (stopsWithin) guidance->StopNavigation();
            throw std::bad_alloc();
        };
        while (core->onFix) map.Tick();
        // The loop above ends when onFix is empty, so the exception has been thrown by now. The
        // pointer is kept for comparison and must not be followed later.
        const CRoutingEngine* const old = core->GetRoutingEngine();
        if (!stopsWithin) guidance->StopNavigation();
        map.Tick(2);
        // Another routing engine shows that the core has given up the one that held the route.
        EXPECT_NE(core->GetRoutingEngine(), old);
        listener.events.clear();
        ASSERT_EQ(Start(), z48Api::KNoError);
        ASSERT_TRUE(WaitFor("on route"));
    }
}

TEST_F(GuidanceControlTest, WantOfMemoryPasses) {
    // A frame without memory before the first drive must not keep the core from getting its map
    // afterwards.
    core->hasNoMemory = true;
    map.Tick();
    core->hasNoMemory = false;
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    EXPECT_NE(core->GetMapId(), CRoutingEngine::kNoMap);

    const CRoutingEngine* const old = core->GetRoutingEngine();
    // Now memory is short while the core should let go of its route. Guidance ends all the same,
    // and the routing engine is replaced once there is memory again.
    core->hasNoMemory = true;
    guidance->StopNavigation();
    map.Tick(2);
    EXPECT_FALSE(guidance->IsNavigationActive());
    core->hasNoMemory = false;
    map.Tick(2);
    EXPECT_NE(core->GetRoutingEngine(), old);
    listener.events.clear();
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
}

TEST_F(GuidanceControlTest, ASimulatedDriveArrives) {
    const auto start = [&] { return StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse}); };
    // Before a drive the two calls fail with different codes. Resuming a drive that isn't paused
    // gives KFailed, as seen further down.
    EXPECT_EQ(simulation->PauseSimulation(), z48Api::KFailed);
    EXPECT_EQ(simulation->ResumeSimulation(), z48Api::KNotSupported);
    ASSERT_EQ(start(), z48Api::KNoError);
    EXPECT_EQ(start(), z48Api::KInUse);
    EXPECT_TRUE(simulation->IsSimulationRunning());
    // A simulated drive doesn't count as guidance, though both report to the same kind of
    // listener.
    EXPECT_FALSE(guidance->IsNavigationActive());
    ASSERT_TRUE(WaitFor("on route"));
    z48ApiImpl::CRouteImpl route;
    EXPECT_EQ(simulation->GetSimulatedRoute(route), z48Api::KNoError);
    EXPECT_EQ(route.GetLength() > 1500, true);
    route = {};

    EXPECT_EQ(simulation->PauseSimulation(), z48Api::KNoError);
    EXPECT_TRUE(simulation->IsSimulationPaused());
    EXPECT_EQ(simulation->ResumeSimulation(), z48Api::KNoError);
    EXPECT_EQ(simulation->ResumeSimulation(), z48Api::KFailed);
    EXPECT_EQ(simulation->GetSpeedFactor(), 2);
    EXPECT_EQ(simulation->SetSpeedFactor(8), z48Api::KNoError);
    EXPECT_EQ(simulation->GetSpeedFactor(), 8);
    EXPECT_EQ(simulation->GetMaxSpeedFactor(), 20);
    // 5000 is accepted but cut to 1000, -2 is refused and leaves the 1000 in place, and -1 is kept
    // as it is. The order matters, since the second pair expects the value of the first.
    for (const auto& [given, kept] : {std::pair{5000.0, 1000.0}, {-2.0, 1000.0}, {-1.0, -1.0}}) {
        EXPECT_EQ(simulation->SetSimulationSpeed(given), given == -2 ? z48Api::KBadArgument : z48Api::KNoError);
        EXPECT_EQ(simulation->GetSimulationSpeed(), kept);
    }
    // Ticks of 500 ms instead of 40 bring the vehicle to its end in fewer frames.
    ASSERT_TRUE(WaitFor("destination", 500));
    EXPECT_FALSE(simulation->IsSimulationRunning());

    ASSERT_EQ(start(), z48Api::KNoError);
    simulation->StopSimulation();
    EXPECT_FALSE(simulation->IsSimulationRunning());
    // No error was told in the first drive, so this one can come from the stop alone.
    EXPECT_TRUE(WaitFor("error -3"));
}

TEST_F(GuidanceControlTest, ANetworkTellsNoSpeed) {
    class Ear final : public z48Api::IAlarmListener {
    public:
        void LowSpeed(double) override { isTooSlow = true; }
        bool isTooSlow = false;
    } ear;
    z48Api::IAlarmService* alarms = nullptr;
    ASSERT_EQ(map.phone.GetEngine().Produce(alarms), z48Api::KNoError);
    // One more than the receiver tells, 11 against 10, so a speed that is believed must raise the
    // alarm.
    alarms->SetMinSpeed(receiver.position.speed + 1);
    alarms->SetListener(&ear);
    // Both fixes carry the same speed and differ in their method alone, so the silence in the
    // second round is due to the network.
    for (const auto method : {z48Api::IPosition::EMethod::Satellite, z48Api::IPosition::EMethod::NetworkCell}) {
        receiver.position.method = method;
        ear.isTooSlow = false;
        map.Tick(2);
        EXPECT_EQ(ear.isTooSlow, method == z48Api::IPosition::EMethod::Satellite);
    }
    alarms->Release();
}

TEST_F(GuidanceControlTest, TheEngineMayStopInMidDrive) {
    ASSERT_EQ(Start(), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    listener.events.clear();
    // Done by hand, because the destructor finds no engine after the stop and leaves the source
    // alone.
    z48GetEngine()->GetGpsSys().SetPositionSource(nullptr);
    map.Release();
    map.phone.Stop();
    // A drive that ends with the engine is not reported, neither as an error nor as cancelled.
    EXPECT_EQ(listener.events, "");
}

// With the engine's own core.
class SimulatedDriveTest : public GuidedPhone, public z48Api::IRoutePictureListener {
protected:
    // Almost half a second, so a drive takes about a twelfth of the frames that the usual 40 ms
    // need.
    static constexpr int64_t kTickMs = 475;

    void RoutePictureChanged() override { ++pictures; }

    int32_t pictures = 0;
};

TEST_F(SimulatedDriveTest, IsSureOfItsHeading) {
    constexpr int32_t kWithHeadingError = 2;
    map->SetPositionIconMode(kWithHeadingError);
    ASSERT_EQ(StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse}), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    // With the vehicle at rest, and after some frames to settle, the two pictures can differ by
    // the accuracy circle alone.
    ASSERT_EQ(simulation->PauseSimulation(), z48Api::KNoError);
    map.Tick(50);
    const std::vector<uint32_t> before = map.surface.Read();
    map->GetExtension<z48Api::IMapPreferences2>()->SetAccuracyCircleVisible(false);
    map.Tick(5);
    // Hiding the circle changes nothing, so none was drawn: a simulated position has no error to
    // show.
    EXPECT_EQ(map.CountChangedPixels(before), 0);
}

// Along the route that is being driven only what lies ahead is found, along any other one all.
TEST_F(SimulatedDriveTest, APlaceBehindTheVehicleIsNotOnItsWay) {
    constexpr int32_t kPetrolStations = z48Api::MapPoi::kFuelStation, kCorridor = 150, kNearOberlorn = 300;
    const TPlaces way = {TestRouting::kStation, TestRouting::kOberlorn};
    // Calculated apart from the drive and along the same places, to compare with the driven route
    // at the end.
    TestRouting planned(map.phone);
    ASSERT_EQ(planned.Calculate(way), z48Api::KNoError);
    TestSearching search(map.phone);
    // The store is taken out and then added with one category, so that the search finds petrol
    // stations and no other places of it.
    search.preferences.GetStoreSelection().RemoveStore(TestSearching::kPois);
    search.preferences.GetStoreSelection().Add(TestSearching::kPois, kPetrolStations);
    search.preferences.SetNumberC(kCorridor);
    const auto find = [&](const z48Api::IRoute& route) {
        // The searches share one list, so the names of the last one have to go first.
        search.results.Clear();
        EXPECT_EQ(search.Wait(
                      search.service->SearchAlongRoute(search.results, &search, route, nullptr, search.preferences, 1)),
                  z48Api::KNoError);
        return search.GetNames();
    };
    const std::vector<std::string> all = {"<< Tankstelle A24"};

    ASSERT_EQ(StartSimulation(way), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    z48ApiImpl::CRouteImpl driven;
    ASSERT_EQ(simulation->GetSimulatedRoute(driven), z48Api::KNoError);
    EXPECT_EQ(find(driven), all);
    while (listener.distance > kNearOberlorn) map.phone.Tick(kTickMs);
    // The vehicle is now within 300 of its destination and has passed the station. The planned
    // route has no vehicle on it and still finds it.
    EXPECT_EQ(find(driven), std::vector<std::string>());
    EXPECT_EQ(find(planned.GetRoute()), all);
}

TEST_F(SimulatedDriveTest, IsGuidedLikeARealOne) {
    preferences.SetUseTraffic(true);
    map->StartFollowingPosition(false, nullptr, -1);
    ASSERT_EQ(StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse, TestRouting::kOberlorn}),
              z48Api::KNoError);
    auto* const picture = simulation->GetExtension<z48Api::IRoutePicture>();
    ASSERT_TRUE(picture);
    picture->SetPictureListener(this);
    ASSERT_TRUE(WaitFor("on route"));
    ASSERT_TRUE(WaitFor("waypoint", kTickMs));
    // The distance is the one to the destination and not to the next stop, so much of it is left
    // at the waypoint.
    EXPECT_GT(listener.distance, 1000);
    EXPECT_TRUE(listener.isWhole);
    // The map follows the vehicle and has turned with it. After the drive it must be back at 0, as
    // checked at the end.
    EXPECT_NE(map->GetRotation(), 0);

    EXPECT_GT(pictures, 50);
    picture->GetStyle().SetBackground(false, 0xFF000000);
    picture->GetStyle().SetRouteColours(0xFFFFFFFF, 0xFFFFFFFF);
    // The lowest byte is red, so 0xFF0000FF is opaque red, which a 16 bit bitmap holds as 0xF800.
    picture->GetStyle().SetTrackColours(0xFF0000FF, 0xFF0000FF);
    const z48Api::IRoutePictureStyle& style = picture->GetStyle();
    z48Api::TRgba route[2], track[2], background = 0;
    bool isTransparent = true;
    style.GetRouteColours(route[0], route[1]);
    style.GetTrackColours(track[0], track[1]);
    style.GetBackground(isTransparent, background);
    EXPECT_EQ((std::array{route[0], route[1], track[0], track[1], background}),
              (std::array{0xFFFFFFFF, 0xFFFFFFFF, 0xFF0000FF, 0xFF0000FF, 0xFF000000}));
    EXPECT_FALSE(isTransparent);
    // Draws the picture into a new bitmap and counts its 200 * 160 = 32000 pixels by colour.
    const auto draw = [&] {
        TestBitmap bitmap(200, 160, z48Api::IBitmap::EEncoding::Rgb16);
        picture->DrawRoutePicture(bitmap);
        std::map<uint32_t, int32_t> colors;
        for (int32_t i = 0; i < 200 * 160; ++i) ++colors[bitmap.Get(i % 200, i / 200)];
        return colors;
    };
    std::map<uint32_t, int32_t> colors = draw();
    EXPECT_GT(colors[0xFFFF], 1500) << "the route, and the frame";
    EXPECT_GT(colors[0xF800], 300) << "the way driven";
    EXPECT_GT(colors[0], 20000);
    picture->GetStyle().SetOutlineWidth(8);
    EXPECT_EQ(style.GetOutlineWidth(), 8);
    // The wider outline is white like the route, so white must grow by more than half, for example
    // from 1500 to over 2250.
    EXPECT_GT(draw()[0xFFFF], colors[0xFFFF] * 3 / 2);
    picture->SetPictureListener(nullptr);

    // A road is blocked on the way, so the drive goes on along another.
    listener.events.clear();
    // "route" was told at the start already, which is why the events are cleared before the road
    // is blocked.
    EXPECT_EQ(simulation->BlockSimulatedRoadAhead(300), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("route", kTickMs));
    ASSERT_TRUE(WaitFor("destination", kTickMs));
    EXPECT_EQ(listener.events.find("error"), std::string::npos) << listener.events;
    EXPECT_FALSE(simulation->IsSimulationRunning());
    map.Tick();
    EXPECT_EQ(map->GetRotation(), 0);
}

TEST_F(SimulatedDriveTest, TravelsNothingInAPause) {
    ASSERT_EQ(StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse}), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    const auto wait = [&](int32_t seconds) {
        // Two ticks of 475 ms stand for a second, so 5 are really 4.75 s and 60 are 57 s.
        for (int32_t i = 0; i < 2 * seconds; ++i) map.phone.Tick(kTickMs);
    };
    wait(5);
    const double before = listener.travelled;
    EXPECT_EQ(simulation->PauseSimulation(), z48Api::KNoError);
    wait(60);
    EXPECT_EQ(simulation->ResumeSimulation(), z48Api::KNoError);
    wait(5);
    EXPECT_GT(listener.travelled, before + 10);
    // Less than 5 s are driven since the value was taken. If the 57 s of the pause counted, a
    // speed of 2 a second would already add 114.
    EXPECT_LT(listener.travelled, before + 100);
}

// By whoever hears that the animation of another route has ended.
TEST_F(SimulatedDriveTest, MayBeAskedForWhileItsMapCloses) {
    TestRouting routing(map.phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kOberlorn}), z48Api::KNoError);
    ASSERT_EQ(map.GetPreferences().GetRoutes()->AddRoute(routing.GetRoute(), 0, 0, 0, {}), z48Api::KNoError);
    map.Settle();
    TestProgress animation;
    // Lasts far longer than the two ticks below, so the animation is still running when its map is
    // closed.
    map->GetExtension<z48Api::IMapRouteAnimation>()->StartRouteAnimation(routing.GetRoute(), 60000, &animation);
    map.Tick(2);
    const auto start = [&] { return StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse}); };
    std::vector<z48Api::EApiResult> codes;
    // Closing the map ends the animation, and its listener asks for a drive while the closing is
    // still under way.
    animation.action = [&] { codes.push_back(start()); };
    CSceneMaps& maps = z48GetSceneMgr()->GetMaps();
    maps.GetOpenMaps().CloseMap(maps.GetList()->GetRegions().front()->GetMapId());
    // One code in the list shows that the listener was called once, and that the start was
    // refused. After the closing the same start succeeds.
    EXPECT_EQ(codes, std::vector{z48Api::KMapClosed});
    EXPECT_EQ(start(), z48Api::KNoError);
    EXPECT_TRUE(WaitFor("on route"));
}

TEST_F(SimulatedDriveTest, IsHeardWhateverTheMapShows) {
    z48Api::INavigationService* guidance = nullptr;
    ASSERT_EQ(map.phone.GetEngine().Produce(guidance), z48Api::KNoError);
    guidance->SetDriversView(false);
    for (const bool hasMap : {true, false}) {
        ASSERT_EQ(StartSimulation({TestRouting::kStation, TestRouting::kLindenstrasse}), z48Api::KNoError);
        ASSERT_TRUE(WaitFor("on route"));
        // The area is not attached again, so the round without it has to be the last.
        if (!hasMap) map->DetachRenderingArea();
        listener.events.clear();
        EXPECT_TRUE(WaitFor("sound", kTickMs)) << hasMap;
        simulation->StopSimulation();
        // Otherwise the next round would find the "on route" of this one.
        listener.events.clear();
    }
}

TEST_F(SimulatedDriveTest, TheNextCameraStandsOutOnItsWay) {
    constexpr int32_t kCameras = 0x8000000 | kSampleCamerasId;
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Own));
    z48Api::IAlarmService* alarms = nullptr;
    ASSERT_EQ(map.phone.GetEngine().Produce(alarms), z48Api::KNoError);
    z48Api::IAlarmListener ear;
    alarms->SetLookAheadDistance(400);
    // The cameras are added twice, here for the alarms and below for what the map shows.
    alarms->GetCategoryFilter().AddStore(kCameras);
    alarms->SetListener(&ear);
    map.GetPreferences().GetCategoryFilter().AddStore(kCameras);
    constexpr int32_t kDriversView = 4;
    map->SetPositionIconMode(kDriversView);
    map->StartFollowingPosition(false, nullptr, 88);
    ASSERT_EQ(StartSimulation({{550, -300}, {550, 300}}), z48Api::KNoError);
    ASSERT_TRUE(WaitFor("on route"));
    // 18 ticks are 8.55 s of driving, after which the drive is paused so that the picture stands
    // still.
    for (int32_t i = 0; i < 18; ++i) map.phone.Tick(kTickMs);
    EXPECT_EQ(simulation->PauseSimulation(), z48Api::KNoError);
    map.Tick(50);

    // Other applications show it like any other camera.
    const std::vector<uint32_t> withBalloon = map.surface.Read();
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Kvo));
    // All views are drawn anew, so that the second picture is made under the other edition.
    z48GetSceneMgr()->RequestUpdateOfAllViews(SU_ALL);
    map.Tick(5);
    // The vehicle hasn't moved, so the difference is the balloon: more than 3000 of the 400 * 300
    // = 120000 pixels.
    EXPECT_GT(map.CountChangedPixels(withBalloon), 3000);
    simulation->StopSimulation();
    alarms->Release();
}

// Also past a stop, and where its last road is a slow one.
TEST_F(SimulatedDriveTest, TakesAsLongAsItsRoute) {
    using enum z48Api::IRoutePreferences::ETransportMode;
    struct TDrive {
        z48Api::IRoutePreferences::ETransportMode mode;
        TPlaces places;
        // A share of the route's duration: with 0.4, a route of 100 s may take from 60 to 140 s.
        double tolerance;  // it doesn't wait at junctions
    };
    const TDrive drives[] = {
        {Walking, {TestRouting::kStation, {-300, 500}}, 0.1},
        {FirstVehicle, {TestRouting::kStation, {80, 569}, TestRouting::kLindenstrasse}, 0.4},
        {FirstVehicle, {TestRouting::kLindenstrasse, {-27, -409}}, 0.4},
    };
    for (const auto& [mode, places, tolerance] : drives) {
        // Three places give 30 and the mode is added to it, which tells the drives apart in a
        // failure.
        SCOPED_TRACE(places.size() * 10 + static_cast<size_t>(mode));
        listener = {};
        preferences.SetTransportMode(mode);
        ASSERT_EQ(StartSimulation(places), z48Api::KNoError);
        ASSERT_TRUE(WaitFor("on route"));
        z48ApiImpl::CRouteImpl route;
        ASSERT_EQ(simulation->GetSimulatedRoute(route), z48Api::KNoError);
        const uint32_t seconds = route.GetDuration();
        // Just the duration is needed, so the copy doesn't keep the route during the drive.
        route = {};
        const int64_t start = z48PClock::Steady();
        // With 95 ms a tick WaitFor() has up to 1900 s of driving before it gives up, and the
        // arrival is met to about a tenth of a second.
        ASSERT_TRUE(WaitFor("destination", 95));
        // The clock counts microseconds, the route seconds.
        EXPECT_NEAR((z48PClock::Steady() - start) / 1e6, seconds, seconds * tolerance);
        EXPECT_EQ(listener.events.find("error"), std::string::npos) << listener.events;
    }
}

}  // namespace
