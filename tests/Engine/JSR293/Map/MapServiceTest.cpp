// A map service's life, through the API on a running engine.
#include "Engine/JSR293/Map/MapService.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <thread>

#include "Engine/Api/EngineLock.h"
#include "Engine/Api/TextImageRenderer.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/CardAway.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;
using testing::EndsWith;
using testing::StartsWith;
using z48ApiImpl::CCoordinatesImpl;
using z48ApiImpl::CStringImpl;
using TStatus = IMapServiceListener::TTilesInViewStatus;
using TOrientation = IMapService::TSurfaceOrientation;

namespace {

using Pixels = std::vector<uint32_t>;

// Land, two kinds of area and a road with its outline, at the least.
bool ShowsMap(const GlSurface& surface) {
    // The set drops repeated values, so a surface cleared to one colour counts as 1 and fails, as
    // does one with only a few flat areas.
    const Pixels pixels = surface.Read();
    return std::set<uint32_t>(pixels.begin(), pixels.end()).size() >= 5;
}

// Only starts the flight, to a place 0.02 degrees further north at level 70; frames carry it on.
// The listener may be null.
void FlyAway(TestMap& map, IProgressListener* listener) {
    map->CenterOnCoordinates(CCoordinatesImpl(TestMap::kTownLatitude + 0.02, TestMap::kTownLongitude), 70,
                             map.GetCentre(), IMapService::TAnimation::Far, listener);
}

TEST(MapService, ShowsTheTownAndRestsThen) {
    TestMap map;
    EXPECT_TRUE(ShowsMap(map.surface));
    EXPECT_EQ(map.listener.lastStatus, TStatus::Complete);
    // Once the view is complete, ten ticks bring no frame, so a map at rest costs nothing.
    map.Tick(10);
    EXPECT_EQ(map.listener.Take(), "");

    map.Show(48.85, 2.35, TestMap::kTownLevel);  // no map of this country is installed
    EXPECT_EQ(map.listener.lastStatus, TStatus::Missing);
}

TEST(MapService, WithoutASurface) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IMapService* service = nullptr;
    TestMapListener listener;
    ASSERT_EQ(phone.GetEngine().Produce(service, &listener), KNoError);

    // One side of zero is enough for a surface to be refused.
    GlSurface empty(0, 10);
    EXPECT_EQ(service->AttachRenderingArea(&empty, {}), KBadArgument);
    EXPECT_EQ(service->AttachRenderingArea(nullptr, {}), KBadArgument);
    EXPECT_EQ(service->StartRendering(false, nullptr), KBadArgument);
    EXPECT_TRUE(phone.log.Has("Error, Invalid map service"));
    EXPECT_EQ(service->GetPreferences().SetRenderingRect({0, 0, 10, 10}), KBadArgument);
    // Without a surface this does nothing and the listener is not called; the tick below brings no
    // frame either.
    service->RenderFrame();
    phone.Tick();
    EXPECT_FALSE(service->IsRendering());
    EXPECT_EQ(listener.Take(), "");

    // Setting a listener hands back the former one, which is how a host can tell whose place it
    // takes.
    EXPECT_EQ(service->SetListener(nullptr), &listener);
    for (int32_t id : {20091118, 20091216, 20100113, 20100119}) EXPECT_TRUE(service->GetExtension(id)) << id;
    EXPECT_FALSE(service->GetExtension(0));
    // The engine ends without the service having been released.
}

// After any three operations the very same picture can be had again.
TEST(MapService, LifeCycleInEveryOrder) {
    // The order matters: the values are the digits from which the orders below are built, and
    // kSteps must stay last, as it is their base.
    enum EStep { Attach, Detach, Reset, Start, Stop, Frame, Tick, kSteps };
    TestMap map(96, 64);
    const Pixels town = map.surface.Read();
    // These two model what the service should be in; each step changes them, and the service is
    // compared with them afterwards.
    bool attached = true, rendering = true;
    const auto take = [&](int step) {
        const int32_t frames = map.listener.frames;
        switch (step) {
            case Attach:
                EXPECT_EQ(map->AttachRenderingArea(&map.surface, {}), KNoError);
                attached = true;
                break;
            case Detach:
                map->DetachRenderingArea();
                // Giving up the surface also ends the rendering, and a new attachment alone does
                // not start it again.
                attached = rendering = false;
                break;
            case Reset:
                map->ResetRenderingArea();
                break;
            case Start:
                // Starting needs a surface and nothing else. It may be repeated while rendering is
                // under way.
                EXPECT_EQ(map->StartRendering(false, nullptr), attached ? KNoError : KBadArgument);
                rendering = attached;
                break;
            case Stop:
                map->StopRendering();
                rendering = false;
                break;
            case Frame:
                map->RenderFrame();
                // A frame that is asked for is drawn exactly once, even while rendering is
                // stopped, as long as there is a surface.
                EXPECT_EQ(map.listener.frames - frames, attached ? 1 : 0);
                break;
            default:
                map.Tick();
                // While rendering, a tick may bring a frame or not. When it is stopped, a tick
                // must bring none.
                EXPECT_TRUE(rendering || map.listener.frames == frames);
        }
        EXPECT_EQ(map->IsRendering(), rendering);
    };
    // Seven steps give 343 orders of three, each number being read as three digits to the base 7.
    for (int order = 0; order < kSteps * kSteps * kSteps; ++order) {
        SCOPED_TRACE(order);
        // The lowest digit comes first: order 10 is 3, then 1, then 0, which means Start, Detach,
        // Attach.
        for (int rest = order, i = 0; i < 3; ++i, rest /= kSteps) take(rest % kSteps);
        // Brings the service from any state back to an attached and rendering one, which is also
        // where the next order begins.
        for (int step : {Attach, Start, Tick}) take(step);
        ASSERT_TRUE(map.surface.Read() == town);
    }
}

TEST(MapService, TheViewReturnsOnASurfaceOfAnotherSize) {
    for (const bool tilted : {false, true}) {
        SCOPED_TRACE(tilted);
        TestMap map(400, 200);
        map.GetPreferences().SetCursorVisible(true);
        map.GetPreferences().Set3DViewAngle(40);
        map.GetPreferences().Set3DMode(tilted, false, nullptr);
        map->Rotate(map.GetCentre(), 70, 0);
        // A quarter of the width and three quarters of the height. On the surface of 200 by 400
        // the same shares give the 50 and 300 expected below.
        ASSERT_EQ(map->SetCursorPosition({100, 150}, false), KNoError);
        map.Settle();
        CCoordinatesImpl before, after;
        map->GetCursorCoordinates(before);
        const int32_t level = map->GetZoomLevel();
        const double pitch = map->GetPitch();

        map->DetachRenderingArea();
        GlSurface upright(200, 400);
        // Both the shape and the orientation differ from before. Level, rotation, pitch and the
        // place under the cursor have to come back nevertheless.
        ASSERT_EQ(map->AttachRenderingArea(&upright, TOrientation::Quarter), KNoError);
        TScreenPoint cursor;
        EXPECT_EQ(map->GetCursorPosition(cursor), KNoError);
        EXPECT_EQ(cursor, TScreenPoint(50, 300));
        map->GetCursorCoordinates(after);
        EXPECT_LT(before.Distance(after), 3);
        EXPECT_EQ(map->GetZoomLevel(), level);
        EXPECT_EQ(map->GetRotation(), 70);
        EXPECT_NEAR(map->GetPitch(), pitch, 0.5);
        EXPECT_EQ(map->GetSurfaceOrientation(), TOrientation::Quarter);
        map->RenderFrame();
        EXPECT_TRUE(ShowsMap(upright));

        // It returns once: the next attachment keeps the view as it is then.
        map->SetZoomLevel(level - 5, false);
        // The surface is attached a second time without being detached. The level set just before
        // must hold, not the one that was remembered at the detachment.
        ASSERT_EQ(map->AttachRenderingArea(&upright, {}), KNoError);
        EXPECT_EQ(map->GetZoomLevel(), level - 5);
        // The surface was declared after the map and is destroyed first, so the service has to let
        // go of it here.
        map.Release();
    }
}

TEST(MapService, FollowingGoesOnOnTheNextSurface) {
    TestMap map(64, 48);
    map->StartFollowingPosition(false, nullptr, -1);
    map->DetachRenderingArea();
    // Following is remembered with the view and goes on without being asked for again.
    ASSERT_EQ(map->AttachRenderingArea(&map.surface, {}), KNoError);
    EXPECT_TRUE(map->IsFollowingPosition());
    EXPECT_FALSE(map.GetPreferences().IsCursorVisible());
}

TEST(MapService, ASurfaceThatGrowsKeepsItsMiddle) {
    TestMap map(160, 120);
    map.surface.Resize(300, 400);
    // Attaching the same surface again is how the service learns of its new size.
    ASSERT_EQ(map->AttachRenderingArea(&map.surface, {}), KNoError);
    map.Settle();
    TScreenPoint market;
    map->CoordinatesToScreen(market, CCoordinatesImpl(TestMap::kTownLatitude, TestMap::kTownLongitude));
    // Half of 300, and below it half of 400: the market stays in the middle and not at its old
    // distance from the corner.
    EXPECT_NEAR(market.x, 150, 1);
    EXPECT_NEAR(market.y, 200, 1);
    const Pixels resized = map.surface.Read();
    // Released first, because the map made in the next line uses the same phone. That one opens at
    // the new size at once, and its picture must be the same.
    map.Release();
    EXPECT_TRUE(resized == TestMap(map.phone, 300, 400).surface.Read());
}

// With the scale bar, whose letters are textures.
TEST(MapService, TheContextIsLostAndGivenAgain) {
    TestMap map;
    map.GetPreferences().EnableMapRenderingFeature(IMapPreferences::EMRF_MapScale, true);
    map.Settle();
    const Pixels town = map.surface.Read();
    // The host may reset before it has a new context or after it; both must lead to the same
    // picture.
    for (const bool resetFirst : {true, false}) {
        // Rendering stops before the context is lost, so that no timed frame falls between the
        // loss and the reset.
        map->StopRendering();
        map.surface.Lose();
        if (resetFirst) map->ResetRenderingArea();
        map.surface.Initialize(nullptr);
        if (!resetFirst) map->ResetRenderingArea();
        ASSERT_EQ(map->StartRendering(false, nullptr), KNoError);
        map.Settle();
        EXPECT_TRUE(map.surface.Read() == town) << resetFirst;
    }
}

TEST(MapService, ASurfaceThatRefusesIsNotKept) {
    TestMap map;
    const Pixels town = map.surface.Read();
    GlSurface broken;
    broken.refuses = true;
    // The first failure has already dropped the working surface, so the second attempt begins with
    // none.
    for (int attempt = 0; attempt < 2; ++attempt) {  // in place of another one, and as the first
        EXPECT_EQ(map->AttachRenderingArea(&broken, {}), KOutOfMemory);
        // Shows that neither the refusing surface nor the former one is still attached.
        EXPECT_EQ(map->StartRendering(false, nullptr), KBadArgument);
        map.Tick();
    }
    // A failed attachment does not spoil the service: the old surface can be given again and shows
    // the same picture.
    ASSERT_EQ(map->AttachRenderingArea(&map.surface, {}), KNoError);
    map->RenderFrame();
    EXPECT_TRUE(map.surface.Read() == town);
}

TEST(MapService, TheUsersIconsLieWithTheOtherResources) {
    const TestMap map;
    EXPECT_TRUE(std::filesystem::exists(map.phone / "Data/Res/RWIcon.db"));
}

TEST(MapService, AFarViewTakesNoStreetsFromANearOneThatIsDragged) {
    TestMap near;
    near.Show(TestMap::kTownLatitude, TestMap::kTownLongitude, 80);
    // This view belongs to the scene manager that both maps share, so the far map could change it
    // for the near one.
    const CSceneView& view = *z48GetSceneMgr()->GetView();
    // A precondition: if the flag were off to begin with, the check at the end would say nothing.
    ASSERT_TRUE(view.preloadsMinorRoads);
    TestMap far(near.phone, 200, 300, &near);
    far.Show(TestMap::kTownLatitude, TestMap::kTownLongitude, 60);
    EXPECT_TRUE(view.preloadsMinorRoads);
}

TEST(MapService, TheSkyHasNoCoordinatesAndIsNotLookedAt) {
    TestMap map;
    map.GetPreferences().Set3DMode(true, false, nullptr);
    // Too low a pitch is not refused but raised to the lowest that is allowed.
    map->SetPitch(-30);
    EXPECT_NEAR(map->GetPitch(), map->GetMinPitch(), 0.5);
    z48ApiImpl::CCoordinatesImpl place;
    // High above the horizon there is no ground to hit. The answer is KNotAttached although a
    // surface is attached, so hosts cannot read that code as a missing surface only.
    EXPECT_EQ(map->ScreenToCoordinates(place, {100, -1000}), KNotAttached);
    EXPECT_EQ(map->ScreenToCoordinates(place, {100, 250}), KNoError);
}

TEST(MapService, TwoSideBySideHaveViewsOfTheirOwn) {
    TestMap first;
    const Pixels town = first.surface.Read();
    TestMap second(first.phone, 200, 300, &first);
    second.GetPreferences().SetNightMode(true);
    second.GetPreferences().Set3DMode(true, false, nullptr);
    second.Show(TestMap::kTownLatitude + 0.01, TestMap::kTownLongitude, 70);
    const Pixels night = second.surface.Read();
    EXPECT_TRUE(ShowsMap(second.surface));

    // Each draws again after the other one has. Night colours, tilt and place must not leak from
    // one view to the other.
    first->RenderFrame();
    second->RenderFrame();
    EXPECT_EQ(first->GetZoomLevel(), TestMap::kTownLevel);
    EXPECT_TRUE(first.surface.Read() == town);
    EXPECT_TRUE(second.surface.Read() == night);

    // They get the frames in turn, and each its own animation.
    first.listener.frames = second.listener.frames = 0;
    second->SetZoomLevel(60, true);
    // Six ticks make three frames for each, even though they are asked of the first map: the ticks
    // are those of the phone they share.
    first.Tick(6);
    EXPECT_EQ(first.listener.frames, 3);
    EXPECT_EQ(second.listener.frames, 3);
    EXPECT_FALSE(first->IsAnimating());
    second.Settle();
    EXPECT_EQ(second->GetZoomLevel(), 60);
    EXPECT_TRUE(first.surface.Read() == town);

    // Releasing one service must leave what the other needs to draw.
    second.Release();
    first->RenderFrame();
    EXPECT_TRUE(first.surface.Read() == town);
}

TEST(MapService, TheStorageCardGoesAndComesBack) {
    TestMap map;
    map.GetPreferences().EnableMapRenderingFeature(IMapPreferences::EMRF_MapScale, true);
    map.Settle();
    const Pixels town = map.surface.Read();
    // Moves away from the town, so that the way back to it falls into the time without the card.
    map.ShowTown(40);

    map.phone.GetEngine().SetSuspended(true);
    {
        // The card is back when this block ends, which is before the engine is woken.
        const CardAway away(map.phone / "Data");
        map.listener.Take();
        map.ShowTown();
        EXPECT_EQ(map.listener.Take(), "");
        // While the engine is suspended, frames that are asked for directly must do no harm,
        // although the files behind them cannot be read.
        map->RenderFrame();  // of a host that insists
        map->SetZoomLevel(TestMap::kTownLevel + 8, false);
        map->RenderFrame();  // of names that nobody has read yet
    }
    map.phone.GetEngine().SetSuspended(false);
    // After the engine has been woken, the picture must be whole again. Nothing that failed to
    // load in the meantime may be kept as if it were empty.
    map.Settle();
    map.ShowTown();
    EXPECT_EQ(map.listener.lastStatus, TStatus::Complete);
    EXPECT_TRUE(map.surface.Read() == town);
}

TEST(MapService, MissingResources) {
    TestMap map;
    std::filesystem::remove(map.phone / "Data/Res/atm_128.stx");
    // Starts out non-null, so the check below proves that a failed Produce sets the pointer to
    // null.
    IMapService* other = map.service;
    EXPECT_EQ(map.phone.GetEngine().Produce(other, nullptr), KResourceMissing);
    EXPECT_EQ(other, nullptr);
    EXPECT_TRUE(map.phone.log.Has("Resource file not found"));

    // Attaching needs the resources again, even for a service that has been drawing. Its failure
    // leaves the service without a surface, hence the level of -1.
    EXPECT_EQ(map->AttachRenderingArea(&map.surface, {}), KResourceMissing);
    EXPECT_FALSE(map->IsRendering());
    EXPECT_EQ(map->GetZoomLevel(), -1);
}

TEST(MapService, TheStartUpFlightEndsWhereTheViewWas) {
    TestMap map;
    const Pixels town = map.surface.Read();
    TestProgress progress;
    map->StopRendering();
    ASSERT_EQ(map->StartRendering(true, &progress), KNoError);
    EXPECT_EQ(progress.Take(), "start 1; ");
    // Asking again during the flight succeeds but starts no second one: the calls that follow
    // begin with progress and hold a single completion.
    EXPECT_EQ(map->StartRendering(true, &progress), KNoError);
    map.Settle();
    const std::string calls = progress.Take();
    EXPECT_THAT(calls, StartsWith("progress "));
    EXPECT_THAT(calls, EndsWith("complete 0 -; "));
    EXPECT_EQ(calls.find("complete"), calls.rfind("complete"));
    EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel);

    map->StopRendering();
    map->StartRendering(true, &progress);
    map->StopRendering();
    // Stopping ends the flight early, and its listener hears that at once, with -3 in place of 0.
    EXPECT_EQ(progress.Take(), "start 1; complete -3 -; ");
    // Without the flight the listener given here is not called at all.
    map->StartRendering(false, &progress);
    map.Settle();
    EXPECT_EQ(progress.Take(), "");
    EXPECT_TRUE(map.surface.Read() == town);
}

TEST(MapService, AListenerMayDoAnything) {
    // Each of these is run from inside a call to a listener, so the service may be released or
    // lose its surface while it is still at work.
    const std::function<void(TestMap&)> deeds[] = {
        [](TestMap& map) { map.Release(); },
        [](TestMap& map) { map->DetachRenderingArea(); },
        [](TestMap& map) { map->StopRendering(); },
        [](TestMap& map) { map->RenderFrame(); },
        [](TestMap& map) { FlyAway(map, nullptr); },
        [](TestMap& map) {
            map->DetachRenderingArea();
            map->AttachRenderingArea(&map.surface, {});
        },
    };
    // The order is used below: those before FlightStart come from the map's listener, and the
    // others, counted from FlightStart, pick their text in kCalls.
    enum EOccasion { TimerFrame, OwnFrame, FlightStart, FlightProgress, FlightEnd, FlightStopped, kOccasions };
    // The other map stays open throughout, so the engine still has a service when this one is
    // released from its own call.
    TestMap other(64, 48), map(other.phone, 64, 48, &other);
    TestProgress progress;
    for (size_t deed = 0; deed < std::size(deeds); ++deed) {
        for (int occasion = 0; occasion < kOccasions; ++occasion) {
            SCOPED_TRACE(testing::Message() << "deed " << deed << ", occasion " << occasion);
            std::string calls;
            bool done = false;
            const auto doOnce = [&] {
                // The flag is set before the deed begins. A deed that causes further calls, such
                // as RenderFrame, is therefore not run again from within itself.
                if (!std::exchange(done, true)) deeds[deed](map);
            };
            progress.action = [&] {
                static constexpr const char* kCalls[] = {"start", "progress", "complete 0", "complete -3"};
                const std::string call = progress.Take();
                calls += call;
                // The first condition also guards the index, which would be negative for the two
                // frame occasions. FlightStopped is 5 and FlightStart 2, so it waits for entry 3,
                // the completion with -3.
                if (occasion >= FlightStart && call.starts_with(kCalls[occasion - FlightStart])) doOnce();
            };
            // Set before the flight is asked for, so that no frame it causes is missed.
            if (occasion < FlightStart) map.listener.action = doOnce;

            FlyAway(map, &progress);
            if (occasion == OwnFrame) map->RenderFrame();
            if (occasion == FlightStopped) map->StopAnimation();
            // Ticks the phone and not the map, because the deed may have released the service. The
            // limit of 200 keeps a flight that never ends from hanging the test.
            for (int tick = 0; tick < 200 && (!done || !calls.ends_with("-; ")); ++tick) map.phone.Tick(500);
            EXPECT_TRUE(done);
            // Whatever happens, the end of a flight is told, once and last.
            EXPECT_THAT(calls, testing::MatchesRegex("start 1; (progress [0-9]+; )*complete (0|-3) -; "));

            // The action refers to variables of this pass, so it must be gone before the service
            // is released and opened anew for the next one.
            map.listener.action = nullptr;
            map.Release();
            map.Open();
        }
    }
    other->RenderFrame();
    EXPECT_TRUE(ShowsMap(other.surface));
}

TEST(MapService, AListenerHearsNothingOfTheFramesThatItAsksFor) {
    TestMap map;
    // Draws a frame from inside the call that tells of one. If that frame were told too, this
    // would never end.
    map.listener.action = [&] { map->RenderFrame(); };
    map->RenderFrame();
    map->RenderFrame();
    EXPECT_EQ(map.listener.Take(), "rendered 0; rendered 0; ");
}

TEST(MapService, ACallFromAnotherThreadIsLoggedAndRuns) {
    TestMap map;
    IEngineLock* lock = nullptr;
    ASSERT_EQ(map.phone.GetEngine().Produce(lock), KNoError);
    EXPECT_FALSE(map.phone.log.Has("another thread"));
    std::thread([&] {
        // The thread takes the engine's lock before its call, and still the log notes that it is
        // another thread.
        lock->Lock();
        map->SetZoomLevel(60, false);
        lock->Release();
    }).join();
    EXPECT_TRUE(map.phone.log.Has("Fatal error, engine called from another thread !!!"));
    // The complaint does not turn the call away: the new level is set.
    EXPECT_EQ(map->GetZoomLevel(), 60);
}

// Whichever request is the first to be refused, the answer is a code, and nothing stays behind.
TEST(MapService, MemoryRunsOutOnTheWayToTheFirstFrame) {
    TestMap map(64, 48);
    const Pixels town = map.surface.Read();
    map.Release();
    IMapService* service = nullptr;
    EApiResult result = KFailed;
    const auto isSound = testing::AnyOf(KNoError, KOutOfMemory, KResourceMissing);  // it takes memory to find a file
    // The steps grow with the count: up to 16 each number is tried, then 18, 20 and so on. The
    // early requests are all refused once, and the end is still reached in few passes.
    for (int64_t granted = 0; result != KNoError; granted += 1 + granted / 16) {
        const HeapRefusal refusal(granted);
        result = map.phone.GetEngine().Produce(service, nullptr);
        ASSERT_THAT(result, isSound) << granted;
        // A service is handed out on success only. After a failure the pointer must be null, or
        // the next pass would begin with something half made.
        ASSERT_EQ(service != nullptr, result == KNoError);
    }
    // Handed to the test map, through which the service is used and released from here on.
    map.service = service;
    result = KFailed;
    for (int64_t granted = 0; result != KNoError; granted += 1 + granted / 16) {
        const HeapRefusal refusal(granted);
        // The same service is tried again after each failure, so a failed attachment must leave it
        // fit for another.
        result = map->AttachRenderingArea(&map.surface, {});
        ASSERT_THAT(result, isSound) << granted;
    }
    map->GetExtension<IMapDrawing>()->SetWatermarkEnabled(false);
    ASSERT_EQ(map->StartRendering(false, nullptr), KNoError);
    map.ShowTown();
    EXPECT_TRUE(map.surface.Read() == town);

    // Releasing must work while memory is refused, since a host may do it for that very reason.
    const HeapRefusal refusal;
    map.Release();
}

TEST(MapService, TextImagesWorkOnceThereIsASurface) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    ITextImageRenderer& texts = *phone.GetEngine().GetTextRenderer();
    const CStringImpl text(u"Wallern");
    TScreenSize extent;
    // The text renderer can be had without a map, but it has no answer before a surface has been
    // attached.
    EXPECT_EQ(texts.GetTextExtent(text, 20, extent), KNotAvailable);
    TestMap map(phone);
    ASSERT_EQ(texts.GetTextExtent(text, 20, extent), KNoError);
    EXPECT_GT(extent.width, 50);

    // The font goes with the card, and needs no frame to come back.
    map->StopRendering();
    phone.GetEngine().SetSuspended(true);
    EXPECT_EQ(texts.GetTextExtent(text, 20, extent), KNotAvailable);
    phone.GetEngine().SetSuspended(false);
    // Cleared, so that the width checked below cannot be left over from the first measurement.
    extent = {};
    EXPECT_EQ(texts.GetTextExtent(text, 20, extent), KNoError);
    EXPECT_GT(extent.width, 50);
}

// The same picture, turned, and the same places under the same fingers.
TEST(MapService, TheDisplayIsTurned) {
    TestMap map(300, 200);
    const CCoordinatesImpl north(TestMap::kTownLatitude + 0.0005, TestMap::kTownLongitude);
    const struct {
        TOrientation orientation;
        // The direction in which north lies on the turned screen, one unit long, with y growing
        // downwards.
        vec2i north;
    } cases[] = {{TOrientation::Quarter, {1, 0}}, {TOrientation::Half, {0, 1}}, {TOrientation::ThreeQuarters, {-1, 0}}};
    TScreenPoint upright;
    map->CoordinatesToScreen(upright, north);
    const auto& service = static_cast<const CMapService&>(*map.service);
    for (const auto& turned : cases) {
        SCOPED_TRACE(static_cast<int>(turned.orientation));
        ASSERT_EQ(map.GetPreferences().SetDisplayOrientation(turned.orientation), KNoError);
        map.ShowTown();
        TScreenPoint point;
        map->CoordinatesToScreen(point, north);
        const vec2i way = point - map.GetCentre();
        // The way along the expected direction, in pixels. For Quarter, {1, 0}, this is way.x, and
        // the next check is left with way.y, the drift to the side, which may be one pixel at
        // most.
        EXPECT_GT(way.x * turned.north.x + way.y * turned.north.y, 3);
        EXPECT_NEAR(way.x * turned.north.y - way.y * turned.north.x, 0, 1);
        // With true as its second argument TransformPoint is the way back, so both together must
        // give the same point.
        EXPECT_EQ(service.TransformPoint(service.TransformPoint({7, 11}), true), vec2i(7, 11));

        IMapDrawing& drawing = *map->GetExtension<IMapDrawing>();
        // The host draws outside a frame here, so it has to make the context current itself.
        map.surface.MakeCurrent();
        drawing.SetProjection2D(true);
        drawing.SetColor(0xFF0000FF);
        drawing.DrawRectangle({10, 20, 30, 40}, true);
        drawing.SetProjection2D(false);
        const Pixels pixels = map.surface.Read();
        // Counts the whole surface: the rectangle has its full size and nothing of it is cut off
        // or drawn elsewhere. The next check finds its upper left corner where it was asked for,
        // in each orientation.
        EXPECT_EQ(std::ranges::count(pixels, 0xFF0000FF), 30 * 40);
        EXPECT_EQ(pixels[20 * 300 + 10], 0xFF0000FF);
    }
}

TEST(MapService, TheHostDrawsOnTop) {
    // Three pixels a row, and a gap behind them.
    class PaddedBitmap : public TestBitmap {
    public:
        // Four pixels of three bytes make rows of 12 bytes. The upper row gets 255 in its first
        // byte, red, and the lower one in its third, blue.
        PaddedBitmap() : TestBitmap(4, 2, EEncoding::Rgb24) {
            for (int pixel = 0; pixel < 3; ++pixel) Begin()[3 * pixel] = Begin()[12 + 3 * pixel + 2] = 255;
        }
        TScreenSize Size() const override { return {3, 2}; }
        // Three pixels take 9 bytes, and rounding up to a multiple of 4 gives the 12 that a row
        // really has. Read without this, the second row would begin 3 bytes too early.
        int32_t GetAlignment() const override { return 4; }
    } bitmap;

    TestMap map;
    const Pixels town = map.surface.Read();
    IMapDrawing& drawing = *map->GetExtension<IMapDrawing>();
    // Draws when the frame is told of, so that the host's things lie on the finished map.
    map.listener.action = [&] {
        map.surface.MakeCurrent();
        drawing.SetProjection2D(true);
        const int32_t texture = drawing.CreateTexture(bitmap);
        drawing.SetColor(0xFFFFFFFF);
        drawing.DrawTexture(texture, {0, 0, 30, 40}, 1, 1);
        // The texture is made and deleted within one call, so none is left over from frame to
        // frame.
        drawing.DeleteTexture(texture);
        drawing.SetColor(0xFF00FF00);
        drawing.DrawText(CStringImpl(u"Wallern"), 160, 200);
        drawing.DrawRectangle({100, 10, 20, 20}, false);
        drawing.SetProjection2D(false);
        map.surface.DoneCurrent();
    };
    map->RenderFrame();
    const Pixels drawn = map.surface.Read();
    // At x 28 of 30 this is the third pixel of the upper row, next to the gap, which must not
    // show. The line below looks at the lower row.
    EXPECT_EQ(drawn[2 * 320 + 28], 0xFF0000FF);
    EXPECT_EQ(drawn[38 * 320 + 28], 0xFFFF0000);
    EXPECT_EQ(drawn[10 * 320 + 110], 0xFF00FF00);
    // The middle of the rectangle that is drawn as an outline only; the map must still be seen
    // there.
    EXPECT_EQ(drawn[20 * 320 + 110], town[20 * 320 + 110]);
    // The 40 pixels around the place of the text: at least one of them must have changed.
    EXPECT_FALSE(std::equal(&drawn[200 * 320 + 140], &drawn[200 * 320 + 180], &town[200 * 320 + 140]));

    map.listener.action = nullptr;
    // The colour and projection that the host has used must not linger in a frame of the map
    // alone.
    map->RenderFrame();
    EXPECT_TRUE(map.surface.Read() == town);
}

TEST(MapService, TheWatermarkKeepsFramesComingUntilItHasFaded) {
    TestMap map(64, 48);
    map->GetExtension<IMapDrawing>()->SetWatermarkEnabled(true);
    map->StartRendering(false, nullptr);
    // Counts from the start of the rendering, as the frames drawn while the map was opened do not
    // belong to the fading.
    map.listener.frames = 0;
    map.Tick(150);
    // The watermark asks for frames for 4000 milliseconds. The 150 ticks go on beyond that and
    // bring no more.
    EXPECT_EQ(map.listener.frames, 4000 / TestMap::kFrameMs);
}

TEST(MapService, TheOverlaysLieBelowEachOther) {
    TestMap map;
    const auto rectOf = [&](auto feature) { return map.GetPreferences().GetMapRenderingFeatureRect(feature); };
    // The first overlay begins at 100, and each of the others 10 below the end of the one before:
    // a first one 20 high would put the second at 130.
    int32_t top = 100;
    for (const auto feature :
         {IMapPreferences::EMRF_Fps, IMapPreferences::EMRF_MapScale, IMapPreferences::EMRF_Compass}) {
        const TRect rect = rectOf(feature);
        EXPECT_EQ(vec2i(rect.x, rect.y), vec2i(10, top));
        EXPECT_GT(rect.width, 30);
        EXPECT_GT(rect.height, 10);
        top += rect.height + 10;
    }

    // The compass is switched on for a new view only.
    EXPECT_TRUE(map.GetPreferences().IsMapRenderingFeatureEnabled(IMapPreferences::EMRF_Compass));
    map.GetPreferences().EnableMapRenderingFeature(IMapPreferences::EMRF_Compass, false);
    // A new surface for the same service is not a new view, so the compass stays as the host has
    // left it.
    map->DetachRenderingArea();
    map->AttachRenderingArea(&map.surface, {});
    EXPECT_FALSE(map.GetPreferences().IsMapRenderingFeatureEnabled(IMapPreferences::EMRF_Compass));
}

}  // namespace
