// Which map a service shows, and what its listener hears of it.
#include <gtest/gtest.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;
using TStatus = IMapServiceListener::TTilesInViewStatus;

namespace {

// The log check in AMapThatDoesNotOpenIsLogged spells this number out as text, so both have to
// change together.
constexpr uint32_t kTownMap = 41207;
// Given to UpdateMapServicesView as the place where tiles have come. It overlaps what the test
// maps show, so their listeners can hear of it, while kElsewhere lies outside and brings no
// content call.
constexpr recti kTown = {719000, 4685000, 721000, 4687000};
constexpr recti kElsewhere = {0, 0, 1000, 1000};

// SetCurrentMap, GetCurrentMapId and GetPendingMapId are reached through the class. The cast is
// not checked at run time, so the map must hold a service when this is called.
CMapService& ServiceOf(TestMap& map) {
    return static_cast<CMapService&>(*map.service);
}

// The open maps belong to the one scene manager, so what a test closes here is closed for all the
// services on that engine. The engine must be running.
CQTMultiMapMgr& GetOpenMaps() {
    return z48GetSceneMgr()->GetMaps().GetOpenMaps();
}

// Without the tiles of its two finest levels.
void InstallCoarseTown(const TestPhone& phone) {
    const SampleMap town(GetSampleRegion());
    RegionFileOptions coarse;
    for (const auto& [tile, sections] : town.tiles) {
        // Both kFinestLevel and kFinestLevel - 1 fail this test and are left out, so a near view
        // lacks tiles while a view at level 65 still finds all of its own.
        if (tile.GetLevel() < SampleMap::kFinestLevel - 1) coarse.tiles.push_back(tile);
    }
    // Takes the place of the installed region. The tests call this before Start, because the
    // engine makes its own file from the region when it starts.
    WriteFile(phone / kInstalledRegion, MakeRegionFile(town, coarse));
}

// The file with which the town is opened; the engine writes it when it starts.
std::string GetPackagePath() {
    // Needs a running engine, as the path comes from its list of maps. If the list does not know
    // the town, the expectation fails but the test goes on with whatever the path holds.
    z48PWString path;
    EXPECT_TRUE(z48GetSceneMgr()->GetMaps().GetList()->GetMapFilePath(kTownMap, path));
    return z48PAString(path).c_str();
}

TEST(MapServiceMaps, AMapIsOpenAsLongAsSomeoneShowsIt) {
    // The second map runs on the phone of the first, so both services share one set of open maps.
    TestMap first(64, 48), second(first.phone, 64, 48, &first);
    EXPECT_TRUE(ServiceOf(first).SetCurrentMap(kTownMap));
    // While offline, a map that is not installed is accepted without any effect: the town stays
    // current and nothing is pending. WhatIsMissingIsLoadingWhileOnline has the other case, where
    // 999 becomes pending.
    EXPECT_TRUE(ServiceOf(first).SetCurrentMap(999));  // not installed
    EXPECT_EQ(ServiceOf(first).GetCurrentMapId(), kTownMap);
    EXPECT_EQ(ServiceOf(first).GetPendingMapId(), 0u);
    // Detaching is enough to give up a map. It stays open here only because the second service
    // still shows it, and the release of that one closes it.
    first->DetachRenderingArea();
    EXPECT_TRUE(GetOpenMaps().IsMapOpen(kTownMap));
    second.Release();
    EXPECT_FALSE(GetOpenMaps().IsMapOpen(kTownMap));
}

TEST(MapServiceMaps, AMapStaysUntilThereIsMemoryForAnother) {
    TestPhone phone;
    const SampleRegion london = MakeLondon();
    // Written before Start, so that the second region is installed by the time SetCurrentMap asks
    // for it.
    WriteFile(phone / "Data/Maps/Abroad.cmap", MakeRegionFile(SampleMap(london)));
    ASSERT_EQ(phone.Start(), KNoError);
    TestMap map(phone, 64, 48);
    const std::vector<uint32_t> town = map.surface.Read();
    bool isOther = false;
    // Each pass lets one more request through before memory is refused, so the switch fails at
    // each possible place in turn until it succeeds.
    for (int64_t granted = 0; !isOther; ++granted) {
        // Ends the test with a failure if the switch never succeeds, where the loop would
        // otherwise run on.
        ASSERT_LT(granted, 100000);
        try {
            // Lives only inside the try block. The checks below and the way back to the town have
            // memory again, also after an exception.
            const HeapRefusal refusal(granted);
            // If this throws, the assignment does not happen and isOther stays false, so the loop
            // goes on with a larger grant.
            isOther = ServiceOf(map).SetCurrentMap(london.mapId);
        } catch (const std::bad_alloc&) {
        }
        const uint32_t shown = ServiceOf(map).GetCurrentMapId();
        // Either map may be current after a failed switch, but there must be one: the old map may
        // not be given up before the new one is there.
        ASSERT_NE(shown, 0u) << granted;
        // Goes back to the town in each pass, the successful one included, so that the picture can
        // be compared and the next pass starts from the same state.
        EXPECT_TRUE(ServiceOf(map).SetCurrentMap(kTownMap));
        map->RenderFrame();
        ASSERT_TRUE(map.surface.Read() == town) << granted;
    }
}

TEST(MapServiceMaps, AMapThatIsClosedIsTakenAgain) {
    TestMap first, second(first.phone, 64, 48, &first);
    const std::vector<uint32_t> town = first.surface.Read();
    // Closes the map behind the backs of both services, which have not asked for it.
    GetOpenMaps().CloseMap(kTownMap);
    first->RenderFrame();
    EXPECT_EQ(first.listener.lastStatus, TStatus::Missing);
    // The second service has lost the map too, although only the first has drawn a frame since.
    EXPECT_EQ(ServiceOf(second).GetCurrentMapId(), 0u);
    EXPECT_FALSE(first.surface.Read() == town);

    // Once the list has been read again, the services take the map back by themselves; nobody
    // calls SetCurrentMap. Settling the first is enough for the second to report its tiles as
    // complete too.
    EXPECT_TRUE(z48GetSceneMgr()->GetMaps().GetList()->Reload(true));
    first.Settle();
    EXPECT_EQ(first.listener.lastStatus, TStatus::Complete);
    EXPECT_EQ(second.listener.lastStatus, TStatus::Complete);
    EXPECT_TRUE(first.surface.Read() == town);
}

TEST(MapServiceMaps, WithoutAMapThereIsTheWorld) {
    for (const bool isDamaged : {false, true}) {
        TestPhone phone;
        // Cutting comes first in both passes, as the file has to exist for it. The pass without
        // damage then removes the file altogether.
        std::filesystem::resize_file(phone / kInstalledRegion, 300);
        if (!isDamaged) std::filesystem::remove(phone / kInstalledRegion);
        ASSERT_EQ(phone.Start(), KNoError);
        TestMap map(phone, 64, 48);
        map->RenderFrame();
        // The digit is the status of the tiles: 0 where a view has all of them, 1 while they are
        // loading, 2 where some are missing.
        EXPECT_EQ(map.listener.Take(), "rendered 2; ");
        // A region that is not there is no error and leaves no line in the log; one that is cut
        // short does.
        EXPECT_EQ(phone.log.Has("Fail loading region"), isDamaged);
    }
}

TEST(MapServiceMaps, AMapThatDoesNotOpenIsLogged) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    // Can only follow Start, since GetPackagePath asks the running engine.
    std::filesystem::resize_file(GetPackagePath(), 100);
    std::filesystem::resize_file(phone / kInstalledRegion, 0);  // or it would be made anew
    TestMap map(phone, 64, 48);
    EXPECT_TRUE(phone.log.Has("Error loading map nMapId(41207)"));
    EXPECT_EQ(ServiceOf(map).GetCurrentMapId(), 0u);
    // A map that fails to open does not stop the drawing. That differs from the refused map in the
    // next test, after which no frame comes.
    EXPECT_GT(map.listener.frames, 0);
    EXPECT_EQ(map.listener.lastStatus, TStatus::Missing);
}

TEST(MapServiceMaps, AMapThatIsRefusedStopsTheFramesUntilItIsDropped) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    const std::string path = GetPackagePath();
    std::string package = ReadFile(path);
    package[20] ^= 1;  // among the values that have a check sum
    // One bit has changed and the length is the same, so it is the check of the contents that must
    // find it, not the size.
    WriteFile(path, package);
    std::filesystem::resize_file(phone / kInstalledRegion, 0);

    TestMap map(phone, 64, 48);
    EXPECT_TRUE(phone.log.Has("Error = This map file is wrong."));
    EXPECT_EQ(map.listener.frames, 0);
    // Giving up the surface drops the refused map and with it the error that held back the frames.
    map->DetachRenderingArea();
    EXPECT_FALSE(z48GetEngineError().StopsFrames());
}

TEST(MapServiceMaps, WhatIsMissingIsLoadingWhileOnline) {
    TestPhone phone;
    InstallCoarseTown(phone);
    ASSERT_EQ(phone.Start(), KNoError);
    TestMap map(phone, 64, 48);
    EXPECT_EQ(map.listener.lastStatus, TStatus::Missing);

    z48GetEngine()->SetOnlineState(CEngine::EOnlineState::Online);
    // Now that the engine is online, the same gap counts as loading: the status goes from 2 to 1,
    // and the listener is told at once, before the next frame.
    z48GetJSRServer()->UpdateMapServicesView(&kTown, false, false);
    map->RenderFrame();
    EXPECT_EQ(map.listener.Take(), "content 1; rendered 1; ");
    // Only a frame can tell whether what has come is all.
    z48GetJSRServer()->UpdateMapServicesView(&kTown, false, false);
    // The status is 1 already, so the call is held back until a frame has looked at the tiles
    // again.
    EXPECT_EQ(map.listener.Take(), "");
    map->RenderFrame();
    EXPECT_EQ(map.listener.Take(), "rendered 1; content 1; ");

    // Once the view has all that it needs, the listener hears of it after the frame that shows it.
    map.ShowTown(65);
    // Discards what the move to level 65 has caused, so that the next checks see only the effect
    // of the update.
    map.listener.Take();
    z48GetJSRServer()->UpdateMapServicesView(&kTown, false, false);
    EXPECT_EQ(map.listener.Take(), "");
    map->RenderFrame();
    EXPECT_EQ(map.listener.Take(), "rendered 0; content 0; ");

    // While online, an unknown map may still come. It is kept as pending, and the town remains
    // current until then.
    EXPECT_TRUE(ServiceOf(map).SetCurrentMap(999));
    EXPECT_EQ(ServiceOf(map).GetPendingMapId(), 999u);
    EXPECT_EQ(ServiceOf(map).GetCurrentMapId(), kTownMap);
}

TEST(MapServiceMaps, EachViewHearsOfItsOwnTiles) {
    TestPhone phone;
    InstallCoarseTown(phone);
    ASSERT_EQ(phone.Start(), KNoError);
    TestMap near(phone, 64, 48);
    TestMap far(phone, 64, 48, &near);
    far.ShowTown(65);
    // The answers must not depend on which view has drawn last, so each of the two takes its turn
    // at being the last.
    for (TestMap* drawnLast : {&near, &far}) {
        (*drawnLast)->RenderFrame();
        near.listener.Take();
        far.listener.Take();
        z48GetJSRServer()->UpdateMapServicesView(&kTown, false, false);
        // At its near level this view lacks the two finest levels and hears 2, while the same
        // update tells the far one 0.
        EXPECT_EQ(near.listener.Take(), "content 2; ");
        EXPECT_EQ(far.listener.Take(), "content 0; ");
    }
}

TEST(MapServiceMaps, HiddenContentKeepsNoTiles) {
    TestMap map(64, 48);
    // The reference is kept through the whole test, so the town has to remain the current map.
    const CQTMapMgr& town = *z48GetSceneMgr()->GetCurrentMap();
    ASSERT_FALSE(town.GetVisibleNodes().empty());
    // Empties the lists of the map at once, without a frame.
    z48GetSceneMgr()->GetView()->HideContent();
    EXPECT_TRUE(town.GetVisibleNodes().empty());
    EXPECT_TRUE(town.GetVisibleLinks().all[SampleLink::Street].empty());
    map.ShowTown(35);  // from where a frame alone shows nothing but the world
    EXPECT_TRUE(town.GetVisibleNodes().empty());
    z48GetSceneMgr()->GetView()->ShowContent();
    // Showing the content again is only a permission; the lists are checked once this frame has
    // been drawn.
    map->RenderFrame();
    EXPECT_FALSE(town.GetVisibleNodes().empty());
}

TEST(MapServiceMaps, TheListenerHearsOfNewContent) {
    // Each row gives the arguments of one update, then what the listener hears at once and what it
    // hears once the map has settled.
    const struct {
        // Null stands for no particular area. In its row the listener first hears 2, and the frame
        // that follows finds all tiles and says 0.
        const recti* area;
        // The town is complete here, so with this flag nothing happens at all, not even a frame.
        bool onlyWhileLoading;
        // Holds the content call back until a frame has been drawn, and that call is followed by
        // one more frame.
        bool afterNextFrame;
        const char* atOnce;
        const char* later;
    } cases[] = {
        {&kTown, false, false, "content 0; ", "rendered 0; "},
        {&kElsewhere, false, false, "", "rendered 0; "},
        {nullptr, false, false, "content 2; ", "rendered 0; "},
        {&kTown, false, true, "", "rendered 0; content 0; rendered 0; "},
        {&kElsewhere, false, true, "", "rendered 0; "},
        {&kTown, true, false, "", ""},
    };
    // One map serves all rows, so each must settle and have its calls taken before the next
    // begins.
    TestMap map(64, 48);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        z48GetJSRServer()->UpdateMapServicesView(c.area, c.onlyWhileLoading, c.afterNextFrame);
        EXPECT_EQ(map.listener.Take(), c.atOnce);
        map.Settle();
        EXPECT_EQ(map.listener.Take(), c.later);
    }
}

TEST(MapServiceMaps, ChangesOfWhatIsShownAreDrawn) {
    TestMap map(64, 48);
    constexpr int32_t kStore = 0x01000005;
    // Taking the calls also clears them, so each check sees only the frames since the last one.
    const auto isRedrawn = [&] {
        map.Tick(2);
        return !map.listener.Take().empty();
    };
    // The store is not among those that the map shows yet, so refreshing it draws nothing. After
    // it has been added, the very same call does.
    z48GetJSRServer()->RefreshAllMapServices(kStore);
    EXPECT_FALSE(isRedrawn());
    z48GetJSRServer()->AddDatasetToMapServices(kStore);
    EXPECT_TRUE(isRedrawn());
    z48GetJSRServer()->RefreshAllMapServices(kStore);
    EXPECT_TRUE(isRedrawn());
    map.GetPreferences().GetCategoryFilter().RemoveStore(kStore);
    EXPECT_TRUE(isRedrawn());
    map.phone.GetEngine().GetLandmarkStoreManager()->CreateLandmarkStore(z48ApiImpl::CStringImpl(u"Mine"), false, 0,
                                                                         nullptr);
    EXPECT_TRUE(isRedrawn());
}

}  // namespace
