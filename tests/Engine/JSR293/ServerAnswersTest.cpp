// Tiles, routes, searches and traffic on a phone without maps: all come from the map server.
#include <gtest/gtest.h>

#include <filesystem>
#include <set>
#include <thread>

#include "Engine/Api/AdminArea.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/Traffic.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/Managers/Scene/SceneTraffic.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Location/ServerResults.h"
#include "SearchSys/src/Traffic/TmcStream.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestSearching.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestText.h"
#include "tests/support/map/MapServer.h"
#include "tests/support/map/TestRoute.h"

namespace {

using namespace z48Api;
using TPlace = TestRouting::TPlace;

enum ECommand : uint32_t { MapsList = 100, Tiles = 2000, Search = 3000, Route = 4000, Traffic = 5000 };

// A phone whose own map has been deleted, connected to a test server that is declared first and
// therefore outlives it. A test sets the answer to a command, lets the engine ask, and then looks
// at the results or at the requests that the server has received.
class ServerAnswers : public testing::Test {
protected:
    ServerAnswers() {
        // The file has to go before the phone starts, so that the engine does not find it. The
        // checks here are EXPECT, as the fatal ones cannot be used in a constructor.
        std::filesystem::remove(m_phone / "Data/Maps/Sample.cmap");
        EXPECT_EQ(m_phone.Start(), KNoError);
        IServicesManager& engine = m_phone.GetEngine();
        const z48ApiImpl::CStringImpl address(z48PWString(z48PATextRef(m_server.GetAddress())));
        engine.GetExtension<IServicesEndpoint>()->SetServerAddress(&address, true);
        engine.GetCommonSettings()->SetAllowConnection(true);
        EXPECT_TRUE(RunUntil([&] { return z48GetSceneMgr()->GetEngine().IsOnline(); }));
    }

    // Makes up to 5000 steps of a tick and a pause of a millisecond, in which the server can work.
    // The condition is asked once more at the end, so it has to hold a second time, and one that
    // collects or counts as a side effect runs again after it was first met.
    template <class TCondition>
    bool RunUntil(TCondition condition) {
        for (int32_t i = 0; i < 5000 && !condition(); ++i) {
            m_phone.Tick();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return condition();
    }
    // The body is copied into the handler, which gives the same single piece for each request of
    // the command until another answer is set.
    void Answer(ECommand command, const std::string& body) {
        m_server.Answer(command, [body](const MapServer::Request&) { return std::vector{body}; });
    }

    // From the station to Lindenstrasse.
    static std::string CalculateAnswer(TestRoute& device) {
        EXPECT_EQ(device.Calculate({GetTownPlace({-605, 650}), GetTownPlace({1150, -190})}), TAlgErrors::None);
        z48PBinMem route, waypoints;
        route.Create(0, true);
        waypoints.Create(0, true);
        EXPECT_TRUE(device.engine->Save(route, {}) && device.engine->GetWaypoints().Save(waypoints));
        std::string body = Bytes(route).substr(4) + Bytes(waypoints);
        body[0] = '\xC0';  // the first piece and the last
        return body;
    }

    MapServer m_server{GetSampleRegion()};
    TestPhone m_phone;
};

// Between two frames only the client of the server works.
TEST_F(ServerAnswers, AViewThatIsShownAsksOnBetweenItsFrames) {
    TestMap map(m_phone, 640, 480);  // more tiles than the server is asked for at once
    CSceneMgr& scene = *z48GetSceneMgr();
    COffboardComm& client = *scene.GetEngine().GetOffboardComm();
    const auto isAllThere = [&] {
        CQTMapMgr& town = *scene.GetCurrentMap();
        return std::ranges::all_of(town.GetVisibleNodes(), [&](const CQTreeNode* node) {
            return town.GetMapDBReader().IsTileCached(node->id);
        });
    };
    // Unlike RunUntil this does not tick the phone, so no frame is drawn: what arrives has been
    // asked for by the client between frames.
    const auto runClientUntil = [&](auto condition) {
        for (int32_t i = 0; i < 5000; ++i) {
            client.Update();
            scene.GetMaps().SendTileRequests();
            if (condition()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return false;
    };
    // Places for tile requests become free while visible tiles are still missing: the client had
    // room to ask on and did not.
    const auto isLeftAlone = [&] {
        return runClientUntil([&] { return client.GetFreeTilePlaces() > 0; }) && !isAllThere();
    };
    ASSERT_TRUE(RunUntil([&] { return scene.GetCurrentMap() && !scene.GetCurrentMap()->GetVisibleNodes().empty(); }));

    map->StopRendering();
    map.GetPlace(map.GetCentre());  // the host may still ask about it
    EXPECT_TRUE(isLeftAlone()) << "nobody sees it";

    map->StartRendering(false, nullptr);
    map->RenderFrame();
    // No frame follows the change of zoom, so the visible tiles on record are still those of the
    // old view.
    map->SetZoomLevel(TestMap::kTownLevel - 5, false);
    EXPECT_TRUE(isLeftAlone()) << "other tiles may be needed now";

    map->SetZoomLevel(TestMap::kTownLevel, false);
    map->RenderFrame();
    // If no tile were missing here, the last check would pass with nothing loaded.
    EXPECT_FALSE(isAllThere());
    EXPECT_TRUE(runClientUntil(isAllThere));
}

// What both show comes once, and the transfers count for the one that has lacked it.
TEST_F(ServerAnswers, TwoViewsOfAMapGetTheirTiles) {
    TestMap first(m_phone), second(m_phone, 320, 240, &first);
    const auto areWhole = [] {
        return std::ranges::all_of(z48GetSceneMgr()->GetViews(), [](const CSceneView* view) {
            return view->isContentShown && view->isComplete && view->hasAllTiles;
        });
    };
    ASSERT_TRUE(RunUntil(areWhole));
    const int32_t before = first->GetOffboardObserver().GetCommandsSent();
    const int32_t ofOther = second->GetOffboardObserver().GetCommandsSent();
    first.Show(TestMap::kTownLatitude + 0.03, TestMap::kTownLongitude + 0.03, TestMap::kTownLevel + 4);
    EXPECT_TRUE(RunUntil(areWhole));
    EXPECT_GT(first->GetOffboardObserver().GetCommandsSent(), before);
    EXPECT_EQ(second->GetOffboardObserver().GetCommandsSent(), ofOther);

    constexpr size_t kTilesAt = 8, kTileSize = 5;
    std::set<std::string> asked;
    for (const MapServer::Request& request : m_server.TakeRequests()) {
        // The tiles are listed from byte 8 on, 5 bytes each. The set refuses what it already
        // holds, so a tile that is asked for twice, by either view, fails the check.
        for (size_t at = kTilesAt; request.command == Tiles && at + kTileSize < request.body.size(); at += kTileSize)
            EXPECT_TRUE(asked.insert(request.body.substr(at, kTileSize)).second) << asked.size();
    }
    EXPECT_GT(asked.size(), 5u);
}

TEST_F(ServerAnswers, ARouteIsTheSameAsOnTheDevice) {
    TestRoute device;
    const std::string body = CalculateAnswer(device);
    Answer(Route, MapServer::WithSize(body));

    TestRouting routing(m_phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    const CRouteDrawingData& drawing = *z48GetSceneMgr()->GetRoutes().GetRouteDrawings().back();
    const CPathLinkArray& links = drawing.GetRoutePathAdapter().GetRoutingEngine().GetPathLinks();
    // The routes count as the same if they use the same links in the same order. The other data of
    // a link is not compared.
    EXPECT_TRUE(
        std::ranges::equal(links, device.engine->GetPathLinks(), {}, &TLinkPathData::link, &TLinkPathData::link));

    // Who asks again when the answer is late hears of one end, and the server need not go on.
    ASSERT_EQ(routing.Request({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    CNavigationService& service = *z48GetJSRServer()->GetClient().GetNavigationService(true);
    const TRouteId id = (*std::prev(service.GetRoutes().end()))->id;
    // The same route is asked for again while its answer is still out. The first request is then
    // called off, which the server sees as one command 4001.
    EXPECT_EQ(service.RouteCalculation(id, TRouteCalcMode::Route, kNormalPriority), TAlgErrors::None);
    EXPECT_EQ(routing.Wait(), KNoError);
    int64_t cancellations = 0;
    EXPECT_TRUE(RunUntil([&] {
        // The requests are taken out of the server at each step, so the count has to be summed up
        // over the steps.
        cancellations += std::ranges::count(m_server.TakeRequests(), 4001u, &MapServer::Request::command);
        return cancellations == 1;
    }));

    // Each failure has its code.
    Answer(Route, MapServer::Refuse(3));
    EXPECT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoRoute);
    // The size is written for the shortened body, so the transfer itself is complete and it is the
    // reading of the route that breaks off.
    Answer(Route, MapServer::WithSize(body.substr(0, 100)));
    EXPECT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoRoute);
}

TEST_F(ServerAnswers, WhoeverHearsOfOneMayLetGoOfTheMap) {
    TestMap map(m_phone);
    Answer(Route, MapServer::Refuse(3));
    TestRouting routing(m_phone);
    // The map is released from inside the end, while the failure is still being handed on. The
    // engine has to get through this, and the code must still arrive.
    routing.onEnd = [&] { map.Release(); };
    EXPECT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoRoute);
}

TEST_F(ServerAnswers, ARouteOutlivesAMapThatCameLater) {
    {
        TestRoute device;
        Answer(Route, MapServer::WithSize(CalculateAnswer(device)));
    }
    TestRouting kept(m_phone);
    ASSERT_EQ(kept.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    const uint32_t mapId = z48GetSceneMgr()->GetMaps().GetList()->GetEntry(0)->id;
    const CQTMultiMapMgr& maps = z48GetSceneMgr()->GetMaps().GetOpenMaps();
    // A route from the server does not open the map, in contrast to one calculated on the device.
    ASSERT_FALSE(maps.IsMapOpen(mapId));
    {
        const TestMap map(m_phone);
        ASSERT_TRUE(RunUntil([&] { return maps.IsMapOpen(mapId); }));
        TestRouting next(m_phone);
        ASSERT_EQ(next.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    }
    // The view and the second route are gone, and the map closes although the first route is still
    // kept, so that one has no hold on it.
    ASSERT_TRUE(RunUntil([&] { return !maps.IsMapOpen(mapId); }));
    const z48ApiImpl::CRouteImpl& route = kept.GetRoute();
    float bearing = 0;
    // The route object is still usable, but a simulation cannot be prepared on it while its map is
    // closed.
    EXPECT_FALSE(route.GetService()->PrepareSimulationStart(route.GetRouteId(), 0, bearing));
}

TEST_F(ServerAnswers, ARouteWithoutItsMapIsCalculatedOnTheMapWhenThatHasCome) {
    // Copied out, since the device and its engine go at the end of the block, before the phone's
    // route is compared.
    vec3 turn;
    {
        TestRoute device;
        Answer(Route, MapServer::WithSize(CalculateAnswer(device)));
        turn = device.engine->GetTurnInfo(0)->position;
    }
    // Remembers where the last calculation began. The flag starts as true, so the false expected
    // below can only come from a notification.
    struct : TestRouting {
        using TestRouting::TestRouting;
        void NotifyStart(bool onDevice) override {
            isOnDevice = onDevice;
            TestRouting::NotifyStart(onDevice);
        }
        bool isOnDevice = true;
    } routing(m_phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    EXPECT_FALSE(routing.isOnDevice);
    CNavigationService& service = *z48GetJSRServer()->GetClient().GetNavigationService(true);
    const TRouteInstance& route = **service.GetRoutes().begin();
    EXPECT_EQ(route.engine->GetTurnInfo(0)->position, turn);

    const TestMap map(m_phone);
    // The map counts as there once it has a tile of its last level at the place. Both ends of the
    // route are waited for, so that the next calculation can run on the device.
    const auto isMapThere = [&](const TPlace& place) {
        CQTMapMgr* const shown = z48GetCurrentMap();
        return shown &&
               shown->IsTileAvailableAt(GetTownPlace({place.east, place.north}), shown->GetMapBaseValues().levelCount);
    };
    ASSERT_TRUE(RunUntil([&] { return isMapThere(TestRouting::kStation) && isMapThere(TestRouting::kLindenstrasse); }));
    route.engine->AllowAnotherTry();
    EXPECT_EQ(service.RouteCalculation(route.id, TRouteCalcMode::Route, kNormalPriority), TAlgErrors::None);
    EXPECT_TRUE(routing.isOnDevice);
    EXPECT_EQ(routing.Wait(), KNoError);
}

TEST_F(ServerAnswers, ASearchHasItsResults) {
    CSearchResults found;
    TSearchStatus status;
    status.nResultState = 0;
    status.nHint = TAlgErrors::Found;
    TLocationData krone = {.position = GetTownPlace({10, 20}), .distance = 22, .kind = 12, .category = 1};
    krone.SetName(u"Krone");
    ASSERT_TRUE(found.AddItem(krone));
    z48PBinMem results;
    results.Create(0, true);
    ASSERT_TRUE(WriteServerResults(results, found, status, {}, {}));
    // The results come from the engine's own writer, with a zero byte in front, so the search has
    // to read back what WriteServerResults has stored.
    Answer(Search, MapServer::WithSize('\0' + Bytes(results)));

    TestSearching searching(m_phone);
    EXPECT_EQ(searching.Find("krone"), KNoError);
    EXPECT_EQ(searching.GetNames(), std::vector<std::string>{"Krone"});
    Answer(Search, MapServer::WithSize("\0\1"));
    EXPECT_NE(searching.Find("krone"), KNoError);
}

// The server knows its areas by its own numbers, and gets them back with the next step.
TEST_F(ServerAnswers, AnAddressIsFoundStepByStep) {
    constexpr uint32_t kOffset = 0x12345678;
    CSearchResults found;
    TAdminData town;
    town.name = u"Wallern";
    town.offset = kOffset;
    town.country = 0x80000000;  // no map of the device
    town.level = 3;
    town.position = GetTownPlace({0, 0});
    town.mark = TAdminData::kMatch;
    ASSERT_TRUE(found.AddAdmin(town));
    TSearchStatus status;
    status.nResultState = 0;
    status.nHint = TAlgErrors::Found;
    z48PBinMem results;
    results.Create(0, true);
    TSearchInput request;
    request.type = TSearchInput::Step;
    ASSERT_TRUE(WriteServerResults(results, found, status, request, {}));
    Answer(Search, MapServer::WithSize('\0' + Bytes(results)));

    const TestSearching searching(m_phone);
    TestProgress progress;  // a step tells its start twice
    IStepSearch& steps = *m_phone.GetEngine().GetExtension<IStepSearch>();
    // The steps fill places and areas, which begin as null, while within is made by the test and
    // narrows the second step. They are released at the end, and a list that was never made is
    // skipped.
    ILandmarkList* places = nullptr;
    IAdminAreaList *areas = nullptr, *within = nullptr;
    ASSERT_EQ(steps.ProduceAdminAreaList(within), KNoError);
    const auto step = [&](const char* text, int32_t scenario) {
        EXPECT_EQ(
            steps.StepSearch(places, areas, within, &progress, ApiText(text), &searching.preferences, scenario, 1),
            KNoError);
        std::string told;
        RunUntil([&] { return (told += progress.Take()).ends_with("-; "); });
        // Drops what was told before the last completion, as the repeated start would otherwise be
        // part of the comparison.
        return told.substr(told.rfind("complete"));
    };
    ASSERT_EQ(step("wallern", IStepSearch::EAreas), "complete 0 -; ");
    EXPECT_EQ(NamesOf(areas), std::vector<std::string>{"Wallern"});
    // Looks in the last request for the four bytes of the offset, in the order in which they lie
    // in memory.
    const auto isAreaTold = [&] {
        const std::string bytes(reinterpret_cast<const char*>(&kOffset), sizeof kOffset);
        return m_server.TakeRequests().back().body.find(bytes) != std::string::npos;
    };
    EXPECT_FALSE(isAreaTold());
    // The area found by the first step becomes the limit of the second, and this brings its number
    // into the request.
    within->Add(*areas->Get(0));
    EXPECT_EQ(step("rosenw", IStepSearch::EKeyword | IStepSearch::EStreets), "complete 0 -; ");
    EXPECT_TRUE(isAreaTold());
    if (places) places->Release();
    if (areas) areas->Release();
    if (within) within->Release();
}

TEST_F(ServerAnswers, TrafficIsAskedForOnceThereIsMemory) {
    TestMap map(m_phone);
    ASSERT_TRUE(RunUntil([] { return z48GetCurrentMap() != nullptr; }));
    ITraffic& traffic = *m_phone.GetEngine().GetOnlineServicesManager()->GetTrafficService();
    int64_t granted = 0;
    // One more allocation is granted at each try until the update is accepted. The counter also
    // goes up after the successful try, so a success with nothing granted would leave it at 1. The
    // check for more than 1 therefore shows that at least one try was refused.
    for (EApiResult code = KOutOfMemory; code != KNoError; ++granted) {
        const HeapRefusal refusal(granted);
        code = traffic.UpdateAroundPosition(TPlace{0, 0}.ToCoordinates(), nullptr);
        ASSERT_LT(granted, 10000) << "it still answers " << code;
    }
    EXPECT_GT(granted, 1);
}

TEST_F(ServerAnswers, TrafficIsThatOfTheMapAtThePlace) {
    const SampleRegion& town = GetSampleRegion();
    const SampleRegion london = MakeLondon();
    ByteWriter maps;
    maps.Write<uint8_t>(0).Write<uint32_t>(0).Write<int32_t>(2);
    for (const SampleRegion* region : {&town, &london}) {
        maps.Write<uint32_t>(region->mapId).Write<uint32_t>(1).Write<uint8_t>(3).Write<int32_t>(0);
        maps.Write<int32_t>(1).Write<uint8_t>(region->country).Write<uint8_t>(2);
    }
    Answer(MapsList, maps.Write<int32_t>(0).bytes);
    WriteFile(m_phone / "Data/Maps/London.cmap", MakeRegionFile(SampleMap(london)));
    // The town's ground is written twice, once under its own id and once under the id and country
    // of London. A place in the town therefore lies in two maps with different ids, and the checks
    // below show which of them is asked for traffic.
    SampleRegion acrossBorder = MakeTownAlone(false);
    WriteFile(m_phone / "Data/Maps/Town.cmap", MakeRegionFile(SampleMap(acrossBorder)));
    acrossBorder.mapId = london.mapId;
    acrossBorder.country = london.country;
    WriteFile(m_phone / "Data/Maps/AcrossBorder.cmap", MakeRegionFile(SampleMap(acrossBorder)));
    const auto isOnline = [] { return z48GetSceneMgr()->GetEngine().IsOnline(); };
    // The list is read again while the engine is offline, so that the new files are in it before
    // the server is reached again.
    m_phone.GetEngine().GetCommonSettings()->SetAllowConnection(false);
    ASSERT_TRUE(RunUntil([&] { return !isOnline(); }));
    ASSERT_TRUE(z48GetSceneMgr()->GetMaps().GetList()->Reload(false));
    m_phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    ASSERT_TRUE(RunUntil(isOnline));
    TestMap map(m_phone);
    ASSERT_TRUE(RunUntil([] { return z48GetCurrentMap() != nullptr; }));

    ITraffic& traffic = *m_phone.GetEngine().GetOnlineServicesManager()->GetTrafficService();
    const auto findMapAt = [&](const vec2i& place) -> int64_t {
        const vec2d degrees = vec2d(place) / kMapUnitsPerDegree;
        EXPECT_EQ(traffic.UpdateAroundPosition(z48ApiImpl::CCoordinatesImpl(degrees.y, degrees.x), nullptr), KNoError);
        // Without this the next update would be refused with KInUse, as the one before it would
        // still be running.
        traffic.Cancel();
        return z48GetSceneMgr()->GetTraffic().GetHandler()->GetMapId();
    };
    EXPECT_EQ(findMapAt(GetTownPlace({0, 0})), town.mapId);
    EXPECT_EQ(findMapAt(london.junctions[0].position), london.mapId);
    EXPECT_EQ(findMapAt(GetTownPlace({0, 0})), town.mapId);

    // Whoever is guided near a border still hears of the roads of his route.
    const std::unique_ptr<CRoutingEngine> route = CRoutingEngine::Create();
    // The route is an empty engine, as only the id of its map matters here. That map also covers
    // the town, so it now wins over the town's own.
    z48GetSceneMgr()->GetDrive().SetRoute({1, london.mapId, route.get()});
    EXPECT_EQ(findMapAt(GetTownPlace({0, 0})), london.mapId);
    // The drive was given a plain pointer to the engine, which goes at the end of the test, so the
    // route is taken back first.
    z48GetSceneMgr()->GetDrive().SetRoute({});
}

TEST_F(ServerAnswers, TrafficEndsOnceWithItsCode) {
    TTmcContent content;
    content.messages.resize(2);
    content.messages[1].segment = u"Ringstrasse";
    content.messages[1].position = GetTownPlace({0, 0});
    z48PBinMem stream;
    stream.Create(0, true);
    ASSERT_TRUE(WriteTmcContent(stream, content, {}));
    // The same form as in CalculateAnswer: four bytes are left out, and the flags for a single
    // piece take the place of the next.
    std::string body = Bytes(stream).substr(4);
    body[0] = '\xC0';
    Answer(Traffic, MapServer::WithSize(body));

    TestMap map(m_phone);
    ASSERT_TRUE(RunUntil([] { return z48GetCurrentMap() != nullptr; }));

    ITraffic& traffic = *m_phone.GetEngine().GetOnlineServicesManager()->GetTrafficService();
    TestProgress progress;
    // Runs one update to its completion and returns all that was told. The second call is refused
    // while the first is running and must not add a start of its own. The twenty ticks afterwards
    // give a second completion the chance to show up.
    const auto update = [&] {
        EXPECT_EQ(traffic.UpdateAroundPosition(TPlace{0, 0}.ToCoordinates(), &progress), KNoError);
        EXPECT_EQ(traffic.UpdateAroundPosition(TPlace{0, 0}.ToCoordinates(), &progress), KInUse);
        std::string told;
        RunUntil([&] { return (told += progress.Take()).find("complete") != told.npos; });
        for (int32_t i = 0; i < 20; ++i) m_phone.Tick();
        return told + progress.Take();
    };
    EXPECT_EQ(update(), "start 0; complete 0 -; ");
    ASSERT_EQ(traffic.GetTrafficEvents()->GetCount(), 2);
    EXPECT_EQ(Narrow(traffic.GetTrafficEvents()->Get(1)->GetName()), "Ringstrasse");
    Answer(Traffic, MapServer::Refuse(3));
    EXPECT_EQ(update(), "start 0; complete 400 -; ");
    EXPECT_EQ(traffic.GetTrafficEvents()->GetCount(), 2) << "those that are known hold";
    Answer(Traffic, MapServer::WithSize(body.substr(0, 40)));
    EXPECT_EQ(update(), "start 0; complete -1 -; ");
    traffic.UpdateAroundPosition(TPlace{0, 0}.ToCoordinates(), &progress);
    traffic.Cancel();
    // The cancel tells its end at once, without a tick.
    EXPECT_EQ(progress.Take(), "start 0; complete -3 -; ");
}

}  // namespace
