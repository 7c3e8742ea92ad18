/*
 * Runs the engine with an open map by passing ticks of chosen length, and checks when frames are
 * drawn and what is on the surface afterwards. Frames are counted by the map's listener. Several
 * tests first keep a picture of the surface, then take away data or memory or restart the drawing,
 * and finally require the same picture again.
 */
#include "Engine/Managers/Engine.h"

#include <gtest/gtest.h>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"

namespace {

// Frames that are drawn while so many ticks pass.
int32_t CountFrames(TestMap& map, int32_t ticks, int64_t tickMs = TestMap::kFrameMs) {
    // Returns a difference, so frames drawn before the call do not count.
    const int32_t before = map.listener.frames;
    while (ticks-- > 0) map.phone.Tick(tickMs);
    return map.listener.frames - before;
}

TEST(EngineFrame, IsDrawnOnlyForAReasonAndNoFasterThanThePace) {
    TestMap map;
    EXPECT_EQ(CountFrames(map, 10), 0);
    map->Pan(10, 0);
    map->Pan(0, 10);
    // Both pans come before the first tick and are served by a single frame.
    EXPECT_EQ(CountFrames(map, 10), 1);

    map->StartTimedRedraw();
    // 50 ticks of 5 ms are 250 ms, and 10 frames in that time are one every 25 ms.
    EXPECT_EQ(CountFrames(map, 50, 5), 10);
    // A frame on demand does not wait for its turn.
    map.listener.frames = 0;
    map->RenderFrame();
    map->RenderFrame();
    EXPECT_EQ(map.listener.frames, 2);
}

// Everything is drawn anew as long as the watermark is there.
TEST(EngineFrame, MakesUpForWhatTheCardHasRefusedWhileTheMapWasOpened) {
    const struct {
        const char* file;
        int32_t level;
    } kCases[] = {{"Data/Maps/Sample.cmap", TestMap::kTownLevel}, {"Data/Res/WWM.mmd", 30}};
    for (const auto& [file, level] : kCases) {
        TestMap map;
        map.ShowTown(level);
        const std::vector<uint32_t> whole = map.surface.Read();
        // Held in an optional so that the loss can be ended in the middle of the round. It has to
        // be in place before the engine is told to read anew.
        std::optional<LostSector> lost(std::in_place, map.phone / file, 0, 10'000);
        z48GetEngine()->OnMemoryRefused();  // all is read anew
        map->GetExtension<z48Api::IMapDrawing>()->SetWatermarkEnabled(true);
        map->StartRendering(false, nullptr);
        map.Tick();
        // Makes sure that the loss was visible; without it the final comparison would prove
        // nothing.
        EXPECT_GT(map.CountChangedPixels(whole), 10'000) << file;
        lost.reset();
        // Gives the engine about five seconds of ticks to fetch what it was refused.
        map.Tick(5000 / TestMap::kFrameMs);
        EXPECT_EQ(map.CountChangedPixels(whole), 0) << file;
    }
}

TEST(EngineFrame, WaitsWhileLockedOrWhileAMapIsRefused) {
    TestMap map;
    CEngine& engine = *z48GetEngine();
    map->Pan(10, 0);
    engine.SetUpdateLock(true);
    // Locks are counted: after two locks one release is not enough.
    engine.SetUpdateLock(true);
    engine.SetUpdateLock(false);
    EXPECT_EQ(CountFrames(map, 3), 0);
    engine.SetUpdateLock(false);

    // Set before any tick has passed since the unlocking, so the pan from the start is still
    // waiting. It is the one frame drawn once the message is gone.
    z48GetEngineError().SetMessage(0);
    EXPECT_EQ(CountFrames(map, 3), 0);
    EXPECT_TRUE(map.phone.log.Has("Error = "));
    z48GetEngineError().SetMessage(z48EngineError::kNoMessage);
    EXPECT_EQ(CountFrames(map, 3), 1);
}

TEST(EngineFrame, ShowsTheCopyOfAStillViewUnderItsOverlays) {
    TestPhone phone;
    // Has to be set before the phone starts.
    phone.options.plainLines = true;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    TestMap map(phone);
    const std::vector<uint32_t> drawn = map.surface.Read();
    // A reference that follows later frames, whereas the number of vertices below is a copy kept
    // from the first picture.
    const TFrameCounts& counts = z48GetRenderer()->GetFrameCounts();
    const uint32_t verticesOfMap = counts.vertices;

    for (int32_t frame = 0; frame < 3; ++frame) {
        z48GetSceneMgr()->RequestUpdate(SU_LIGHT);
        EXPECT_EQ(CountFrames(map, 1), 1);
    }
    // A light update draws less than a tenth of the vertices and still gives the same picture, so
    // the map itself is not drawn again. The pan below does change the picture.
    EXPECT_LT(counts.vertices, verticesOfMap / 10);
    EXPECT_EQ(map.surface.Read(), drawn);

    map->Pan(30, 0);
    map.Tick();
    EXPECT_NE(map.surface.Read(), drawn);
}

TEST(EngineFrame, ThatRunsOutOfMemoryIsMadeUpFor) {
    TestMap map;
    map.GetPreferences().Set3DMode(true, false, nullptr);
    map.ShowTown();
    const std::vector<uint32_t> expected = map.surface.Read();

    // Grows slowly at first and then by about a third: 0, 1, 2, 3, 5, 7, 10, 14. Early allocations
    // are tried one by one without thousands of rounds.
    for (int64_t granted = 0; granted < 2000; granted += 1 + granted / 3) {
        // Tiles, textures and fonts have to be loaded anew.
        map.Show(0, 0, TestMap::kTownLevel);
        map->ResetRenderingArea();
        map->CenterOnCoordinates(z48ApiImpl::CCoordinatesImpl(TestMap::kTownLatitude, TestMap::kTownLongitude),
                                 TestMap::kTownLevel, map.GetCentre(), {}, nullptr);
        {
            // Lives only for this tick, so the frame after it has memory again and must be
            // complete.
            const HeapRefusal refusal(granted);
            map.Tick();
        }
        map->RenderFrame();
        ASSERT_TRUE(map.surface.Read() == expected) << "after " << granted << " allocations";
    }
}

TEST(EngineFrame, MakesUpForAMapThatWasOpenedWithoutMemory) {
    TestMap map(64, 48);
    const std::vector<uint32_t> expected = map.surface.Read();
    CQTMultiMapMgr& maps = z48GetSceneMgr()->GetMaps().GetOpenMaps();
    const uint32_t mapId = z48GetCurrentMap()->GetMapId();
    const z48ApiImpl::CCoordinatesImpl town = TestMap::GetTown();

    for (int64_t granted = 0; granted < 2000; granted += 1 + granted / 40) {
        // Closed in every round, so that the map has to be opened again while memory is short.
        maps.CloseMap(mapId);
        try {
            // Being inside the try block, the refusal ends before the handler runs, and ShowTown
            // has memory even after an exception.
            const HeapRefusal refusal(granted);
            map->CenterOnCoordinates(town, TestMap::kTownLevel, map.GetCentre(), {}, nullptr);
            map.Tick();
        } catch (const std::bad_alloc&) {
            // The Java bridge catches it.
        }
        map.ShowTown();
        ASSERT_TRUE(map.surface.Read() == expected) << "after " << granted << " allocations";
    }
}

TEST(EngineStartUp, FliesDownToTheViewAndKeepsFingersAway) {
    TestMap map;
    const std::vector<uint32_t> town = map.surface.Read();
    map->StopRendering();
    TestProgress progress;
    ASSERT_EQ(map->StartRendering(true, &progress), z48Api::KNoError);
    map.Tick(2);
    EXPECT_LT(map->GetZoomLevel(), 30);
    // The flight is still under way, so neither call may have an effect; the final picture would
    // differ from the town otherwise.
    map->Pan(50, 50);
    map->StartMove(0);

    map.Settle();
    EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel);
    EXPECT_TRUE(progress.Take().ends_with("complete 0 -; "));
    EXPECT_TRUE(map.surface.Read() == town);
}

TEST(EngineOnline, TellsItsListenersWhenItComesAndGoes) {
    struct TListener final : IEngineListener {
        void OnServerData(uint32_t, int32_t) override {}
        void OnTileReceived(uint32_t, TTileId, int32_t) override {}
        void OnOnlineStateChanged(bool) override { ++changes; }
        int32_t changes = 0;
    } listener;
    TestMap map;
    CEngine& engine = *z48GetEngine();
    map.phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    ASSERT_TRUE(engine.AddListener(listener));

    engine.SetOnlineState(CEngine::EOnlineState::Connecting);
    // Connecting is not yet a change between offline and online, and setting Online twice is
    // reported once.
    EXPECT_EQ(listener.changes, 0);
    engine.SetOnlineState(CEngine::EOnlineState::Online);
    engine.SetOnlineState(CEngine::EOnlineState::Online);
    EXPECT_EQ(listener.changes, 1);
    EXPECT_EQ(CountFrames(map, 3), 1) << "what is missing can be asked for now";
    engine.GoOffline();
    EXPECT_EQ(listener.changes, 2);
    // Taken out while both the engine and the listener still exist.
    engine.RemoveListener(listener);
}

}  // namespace
