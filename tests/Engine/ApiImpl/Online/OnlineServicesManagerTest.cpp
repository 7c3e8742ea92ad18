// What a phone buys in the content store is used at once.
#include <filesystem>
#include <fstream>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/ContentStore.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Internet/HttpEngine.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/map/MapServer.h"
#include "tests/support/map/OpenedMap.h"
#include "tests/support/store/StoreServer.h"

namespace {

using namespace z48Api;
using z48ApiImpl::CStringImpl;

// A phone beside a store.
struct TestBuyer {
    // The phone comes first, as its folder takes the certificate and its engine takes the host.
    // Both must be set before the first request, or the store could be neither found nor verified.
    void Start() {
        ASSERT_EQ(m_phone.Start(), KNoError);
        m_server.WriteCertificate(m_phone / "trusted.pem");
        HttpEngine::SetCertificateBundle(m_phone / "trusted.pem");
        const CStringImpl host(z48PWString(z48PATextRef(m_server.GetHost())));
        m_phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServicesHost(&host);
    }
    IOnlineServicesManager& GetServices() { return *m_phone.GetEngine().GetOnlineServicesManager(); }
    IContentStore& GetStore() { return GetServices().GetStoreSessionInterface(); }

    // What the listener is told at the end of an operation, given what that has answered.
    int32_t Wait(EApiResult answer) {
        // A call that is refused at once tells the listener nothing, so waiting for it would not
        // end. Its code is the result.
        if (answer) return answer;
        // What the listener has noted is gathered over the turns until "complete " shows up. That
        // word and its space are 9 characters, so the number starts at end + 9. The loop ends only
        // when an operation reports its end.
        for (std::string calls;; calls += m_progress.Take()) {
            const size_t end = calls.find("complete ");
            if (end != calls.npos) return std::stoi(calls.substr(end + 9));
            // The pause gives the servers real time to answer, while Tick() moves the engine on.
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_phone.Tick(TestMap::kFrameMs);
        }
    }
    // Opens the store afresh each time, so that a product put on sale since the last search is
    // seen.
    IContentStoreItem* Find(int32_t id) {
        GetStore().CloseContentStore();
        EXPECT_EQ(Wait(GetStore().AsyncOpenContentStore(&m_progress)), 0);
        IContentStoreItem* item = nullptr;
        // The store wants the product id in the upper 32 bits: 61 becomes 261,993,005,056. The
        // call holds a reference to the local item, so it has to be over before this returns,
        // which Wait() sees to.
        EXPECT_EQ(Wait(GetStore().AsyncGetContentStoreItem(item, int64_t{id} << 32, &m_progress)), 0);
        return item;
    }
    // Returns either the refusal of Download() itself or the code at its end, so a test compares
    // KUpToDate and 0 in the same way. The product has to be on sale, since the item is used
    // unchecked.
    int32_t Buy(int32_t id) { return Wait(Find(id)->Download(&m_progress)); }
    // The town's map in another version.
    void SellMap(int32_t minor, const SampleRegion& region, uint32_t mapVersion = 1) {
        StoreProduct map = m_server.Get(StoreServer::kMap);
        map.minor = minor;
        // The first 64 bytes of the region file are dropped because Pack() puts those of the
        // product in their place. The product's minor version and the map version inside the file
        // are set independently.
        map.bytes = StoreServer::Pack(map, MakeRegionFile(SampleMap(region), {.mapVersion = mapVersion}).substr(64));
        m_server.Sell(map);
    }

    // Members are destroyed in reverse order, so the phone is gone before the server it talks to.
    StoreServer m_server;
    TestPhone m_phone;
    TestProgress m_progress;
};

// Each test gets a new fixture, and with it a store and a phone of its own. Tests change the
// phone's files first and call Start() afterwards, so that the engine finds them as they are meant
// to be.
class OnlineServices : public testing::Test, protected TestBuyer {};

}  // namespace

TEST_F(OnlineServices, AMapShowsAsSoonAsItIsThere) {
    // Removed before the start, or the engine would list the map that the phone comes with.
    std::filesystem::remove(m_phone / "Data/Maps/Sample.cmap");
    Start();
    TestMap map(m_phone);
    const std::vector<uint32_t> nothing = map.surface.Read();
    const int32_t pixels = static_cast<int32_t>(nothing.size());
    // The same list is asked throughout the test, so it has to follow each purchase and the
    // deletion without being fetched again.
    IExtrasList& maps = *GetServices().GetService(ERoadMap, true);
    EXPECT_EQ(maps.GetCount(), 0);

    ASSERT_EQ(Buy(StoreServer::kMap), 0);
    map.Settle();
    const std::vector<uint32_t> town = map.surface.Read();
    EXPECT_GT(map.CountChangedPixels(nothing), pixels / 4);
    ASSERT_EQ(maps.GetCount(), 1);
    EXPECT_EQ(maps.GetAt(0)->GetClientVersion(), (TVersion{5, 1}));

    // A newer version, in which all roads are motorways.
    SampleRegion region = GetSampleRegion();
    for (SampleLink& link : region.links) link.roadClass = SampleLink::Motorway;
    // The first round sells minor version 2 with map version 1 and motorways, the second minor
    // version 3 with map version 2 and main roads. Replacing must work whether or not the map
    // version changes too.
    for (const int32_t mapVersion : {1, 2}) {
        SellMap(1 + mapVersion, region, static_cast<uint32_t>(mapVersion));
        ASSERT_EQ(Buy(StoreServer::kMap), 0) << mapVersion;
        map.Settle();
        EXPECT_GT(map.CountChangedPixels(town), pixels / 50) << mapVersion;
        // The new version takes the place of the old one instead of standing beside it.
        EXPECT_EQ(maps.GetCount(), 1);
        // Changes the roads for the next round, so that its picture does not depend on the
        // motorways just sold.
        for (SampleLink& link : region.links) link.roadClass = SampleLink::MainRoad;
    }

    EXPECT_EQ(maps.GetAt(0)->DeleteContent(), KNoError);
    EXPECT_EQ(maps.GetCount(), 0);
    map.Settle();
    // Another level makes the view draw anew although its map is gone. The empty folder below
    // shows that no replaced version was left behind either.
    map.ShowTown(TestMap::kTownLevel + 2);
    EXPECT_TRUE(std::filesystem::is_empty(m_phone / "Data/Maps"));
}

TEST_F(OnlineServices, ADriveMayBeginAnewAsSoonAsItsMapIsReplaced) {
    // Starts the simulation again from within the error callback, the earliest moment a host can
    // do so. The service therefore has to accept a new start while it is still reporting the end
    // of the old one.
    class Driver final : public INavigationListener {
    public:
        void NavigationInstructionUpdated(const INavigationInstruction&) override {}
        void WaypointReached(const ILandmark&) override {}
        void DestinationReached(const ILandmark&) override {}
        void NavigationError(int32_t code) override {
            errors.push_back(code);
            if (code == KMapClosed) Begin();
        }
        void RouteUpdated() override {}
        bool CanPlayNavigationSound() override { return false; }
        void NavigationSound(const ISound&) override {}

        void Begin() {
            // The listener passes itself on each start, so it also hears when the next map is
            // closed.
            const auto places = TestRouting::ToLandmarks({TestRouting::kStation, TestRouting::kOberlorn});
            EXPECT_EQ(drive->StartSimulation(places, z48ApiImpl::CRoutePreferencesImpl(), this, nullptr), KNoError);
        }

        ISimulationService* drive = nullptr;
        std::vector<int32_t> errors;
    } driver;
    Start();
    // The service must be there before Begin(), which uses it unchecked.
    ASSERT_EQ(m_phone.GetEngine().Produce(driver.drive), KNoError);
    driver.Begin();
    z48ApiImpl::CRouteImpl route;
    // True once the simulation has a route. It is asked again after each replacement to see that
    // the restarted drive has got one.
    const auto isRouted = [&] { return driver.drive->GetSimulatedRoute(route) == KNoError; };
    ASSERT_TRUE(m_phone.TickUntil(isRouted));

    for (const int32_t mapVersion : {1, 2}) {
        SellMap(1 + mapVersion, GetSampleRegion(), static_cast<uint32_t>(mapVersion));
        ASSERT_EQ(Buy(StoreServer::kMap), 0) << mapVersion;
        EXPECT_TRUE(m_phone.TickUntil(isRouted)) << mapVersion;
    }
    // One error for each of the two replacements and no others, so a restart fails neither at once
    // nor later.
    EXPECT_EQ(driver.errors, std::vector<int32_t>(2, KMapClosed));
    route = {};
    // The driver is a local object that the service calls, so the simulation has to stop before it
    // goes.
    driver.drive->StopSimulation();
}

TEST_F(OnlineServices, AVoiceSpeaksAndColorsAreThere) {
    // Without the voices that came with the phone, the count of 1 below can only mean the bought
    // one.
    std::filesystem::remove_all(m_phone / "Data/AudioRes");
    std::filesystem::create_directory(m_phone / "Data/AudioRes");
    Start();
    ASSERT_EQ(Buy(StoreServer::kVoice), 0);
    ICommonSettings& settings = *m_phone.GetEngine().GetCommonSettings();
    IList<IVoice>* voices = nullptr;
    ASSERT_EQ(settings.GetVoices(voices), KNoError);
    ASSERT_EQ(voices->GetCount(), 1);
    EXPECT_EQ(settings.SetVoiceByFile(voices->Get(0)->GetFile()), KNoError);
    // The list belongs to the caller. Its voice's file name is used above, while the list is still
    // held.
    voices->Release();

    ASSERT_EQ(Buy(StoreServer::kColors), 0);
    EXPECT_TRUE(std::filesystem::exists(m_phone / "Data/ColorSchemes/Evening_31.lgd"));
    EXPECT_EQ(GetServices().GetService(EColorScheme, true)->GetCount(), 1);
}

// The store names it otherwise than the one that came with the phone.
TEST_F(OnlineServices, TheVoiceInUseSpeaksOnInItsNextVersion) {
    StoreProduct voice = m_server.Get(StoreServer::kVoice);
    const std::filesystem::path old = m_phone / "Data/AudioRes/German.speech";
    // The phone gets the present version under a name of its own. Only afterwards is the product
    // packed again with minor version 7, so the store's version is the newer one.
    std::ofstream(old, std::ios::binary) << voice.bytes;
    voice.minor = 7;
    voice.bytes = StoreServer::Pack(voice, voice.bytes.substr(64));
    m_server.Sell(voice);
    Start();
    ICommonSettings& settings = *m_phone.GetEngine().GetCommonSettings();
    ASSERT_EQ(settings.SetVoiceByFile(CStringImpl(z48PWString(z48PATextRef(old.string())))), KNoError);

    ASSERT_EQ(Buy(StoreServer::kVoice), 0);
    // The file in use is removed although its name differs from the store's, so the two must have
    // been matched by something other than the file name.
    EXPECT_FALSE(std::filesystem::exists(old));
    CApiPtr<IVoice> current;
    ASSERT_EQ(settings.GetVoice(current.Out()), KNoError);
    // The setting has to follow to the new file; had it kept the old path, it would point to
    // nothing.
    EXPECT_TRUE(std::filesystem::exists(z48PAString(current->GetFile().GetData()).c_str()));
}

TEST_F(OnlineServices, CamerasWatchTheTown) {
    std::filesystem::remove(m_phone / "Data/Res/Extras/Wallern.safety");
    Start();
    IContentDownloadService& cameras = *GetServices().GetContentDownloadService();
    // Nothing watches the town yet, which makes the find after the purchase meaningful.
    EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), nullptr);
    ASSERT_EQ(Buy(StoreServer::kCameras), 0);
    IExtrasItem* const item = cameras.FindItemAtPosition(TestMap::GetTown());
    ASSERT_TRUE(item);
    EXPECT_EQ(cameras.GetCount(), 1);
    EXPECT_EQ(item->DeleteContent(), KNoError);
    // The service has to forget the cameras along with their file, without a restart.
    EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), nullptr);
    EXPECT_EQ(cameras.GetCount(), 0);
    EXPECT_TRUE(std::filesystem::is_empty(m_phone / "Data/Res/Extras"));
}

// The user takes it from the card to the phone and back, while the map is on the screen.
TEST_F(OnlineServices, WhatIsMovedStaysInUse) {
    const TempFolder inner;
    const CStringImpl phonePath(z48PWString(z48PATextRef(inner.Path())));
    // The options keep a pointer to this local string, so it is set before Start() and has to live
    // until Stop().
    m_phone.options.phonePath = &phonePath;
    std::filesystem::remove(m_phone / "Data/Res/Extras/Wallern.safety");
    Start();
    using EVersion = IContentStoreItem::EVersion;
    IContentStoreItem* const sold = Find(StoreServer::kCameras);
    // Saved as Secondary, so that the first move to Primary below really moves the cameras.
    ASSERT_EQ(Wait(sold->Download(&m_progress, EVersion::EAutomatically, TDataSavePolicy::Secondary)), 0);
    IContentDownloadService& cameras = *GetServices().GetContentDownloadService();
    auto map = std::make_unique<TestMap>(m_phone);
    const std::vector<uint32_t> town = map->surface.Read();

    // These pointers are taken once and used after every move, so moving must keep the item
    // objects and change only their storage and path.
    IExtrasItem* const items[] = {GetServices().GetService(ERoadMap, true)->GetAt(0), cameras.GetAt(0)};
    using EStorage = IExtrasItem::EStorage;
    for (const EStorage storage : {EStorage::Primary, EStorage::Secondary, EStorage::Primary}) {
        for (IExtrasItem* const item : items) {
            EXPECT_EQ(Wait(item->MoveContent(storage, &m_progress)), 0);
            EXPECT_EQ(item->GetStorage(), storage);
            const z48PAString path(z48ApiImpl::TextOf(item->GetInstalledPath()));
            EXPECT_TRUE(std::filesystem::exists(path.c_str())) << path.c_str();
        }
        // Going to another level and back makes the view draw the town again after the move. It
        // must then match the first picture in every pixel.
        map->ShowTown(TestMap::kTownLevel + 2);
        map->ShowTown();
        EXPECT_EQ(map->CountChangedPixels(town), 0);
        EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), items[1]);
    }
    for (IExtrasItem* const item : items) EXPECT_EQ(item->DeleteContent(), KNoError);
    EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), nullptr);
    // The view uses the phone, so it goes before the phone is stopped.
    map.reset();
    m_phone.Stop();  // before its path goes
}

TEST_F(OnlineServices, WhatCanNotBeReadReplacesNothing) {
    std::filesystem::remove(m_phone / "Data/Res/Extras/Wallern.safety");
    Start();
    ASSERT_EQ(Buy(StoreServer::kCameras), 0);
    // The phone already has this version of the map, so now both kinds are installed and have
    // something to lose.
    ASSERT_EQ(Buy(StoreServer::kMap), KUpToDate);
    for (const int32_t id : {StoreServer::kCameras, StoreServer::kMap}) {
        StoreProduct future = m_server.Get(id);
        // Ten major versions ahead, so the purchase can't end as KUpToDate. It has to fail and
        // leave the installed files in use, as the checks after the loop show.
        future.major += 10;
        future.bytes = StoreServer::Pack(future, std::string(1000, 'x'));
        m_server.Sell(future);
        EXPECT_EQ(Buy(id), KNotAvailable) << id;
    }
    EXPECT_TRUE(GetServices().GetContentDownloadService()->FindItemAtPosition(TestMap::GetTown()));
    TestMap map(m_phone);
    EXPECT_EQ(GetServices().GetService(ERoadMap, true)->GetAt(0)->GetClientVersion(), (TVersion{5, 1}));
}

// It can't be shown, or has a hole where the user looks.
TEST_F(OnlineServices, AMapThatTheCardHasSpoiltIsBoughtAgain) {
    const std::string path = m_phone / "Data/Maps/Sample.cmap", whole = ReadFile(path);
    const std::string town = OpenedMap::GetSampleMap().GetTileBytes(TTileId(29, 26, 6));
    // Skips the header of the town's tile, so that the damage hits only what comes behind it.
    const size_t inTown = whole.find(town) + TTileHeader::kSize;
    std::vector<uint32_t> picture;
    // Offset and length of the damage. The first pair, 0 and 0, stands for a whole map and has to
    // come first, because its picture is what the spoilt ones are compared with after their
    // repair.
    for (const auto& [damage, size] :
         {std::pair<size_t, size_t>(), {70, 20}, {inTown, town.size() - TTileHeader::kSize}}) {
        SCOPED_TRACE(damage);
        std::filesystem::remove_all(m_phone / "Data/Maps");
        std::filesystem::create_directory(m_phone / "Data/Maps");
        // Overwrites in place: the file keeps its length, and only the chosen bytes become 0xFF.
        WriteFile(path, damage ? std::string(whole).replace(damage, size, size, '\xFF') : whole);
        Start();
        {
            TestMap map(m_phone);
            // The version is the same in all three rounds, so only the state of the file decides
            // between a new download and KUpToDate.
            EXPECT_EQ(Buy(StoreServer::kMap), damage ? KNoError : KUpToDate);
            map.ShowTown();
            if (!damage) picture = map.surface.Read();
            EXPECT_EQ(map.CountChangedPixels(picture), 0);
            EXPECT_EQ(GetServices().GetService(ERoadMap, true)->GetCount(), 1);
            // Once bought again, the map counts as whole, so it is not downloaded a second time.
            EXPECT_EQ(Buy(StoreServer::kMap), KUpToDate);
        }
        // Stopped outside the block, after the view has gone. The next round starts the phone on
        // the file it has prepared.
        m_phone.Stop();
    }
}

TEST_F(OnlineServices, SoAreVoicesColorsAndCameras) {
    Start();
    for (const int32_t id : {StoreServer::kVoice, StoreServer::kColors, StoreServer::kCameras}) {
        SCOPED_TRACE(id);
        // The result is left open because the phone comes with cameras. Either way the product is
        // installed afterwards, as the next line checks.
        Buy(id);
        EXPECT_EQ(Buy(id), KUpToDate);
        // Asks the store again on each call, since a purchase may change the path.
        const auto getPath = [&] { return std::string(z48PAString(Find(id)->GetInstalledPath().GetData()).c_str()); };
        // Bytes 64 to 575 become 0xFF. The first 64 and the length stay as they were, so the
        // damage lies in the content alone.
        WriteFile(getPath(), ReadFile(getPath()).replace(64, 512, 512, '\xFF'));
        EXPECT_EQ(Buy(id), KNoError);
        EXPECT_TRUE(ReadFile(getPath()) == m_server.Get(id).bytes);
    }
}

TEST_F(OnlineServices, AMapIsInstalledWhileAViewWaitsForAnother) {
    std::filesystem::remove(m_phone / "Data/Maps/Sample.cmap");
    MapServer maps{GetSampleRegion()};
    // Requests with command 1000 get an empty answer, so the view goes on waiting for its map.
    maps.Answer(1000, [](const MapServer::Request&) { return std::vector<std::string>(); });
    Start();
    const CStringImpl address(z48PWString(z48PATextRef(maps.GetAddress())));
    m_phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServerAddress(&address, true);
    ICommonSettings& settings = *m_phone.GetEngine().GetCommonSettings();
    settings.SetAllowConnection(true);
    TestMap map(m_phone);
    // The purchase must not begin before the view has really asked, or the test would miss the
    // case it is about.
    ASSERT_TRUE(m_phone.TickUntil([&] {
        return std::ranges::any_of(maps.TakeRequests(), [](const auto& request) { return request.command == 1000; });
    }));
    // Takes the connection away while the request is open. The map from the store has to go in all
    // the same.
    settings.SetAllowConnection(false);
    m_phone.Tick(TestMap::kFrameMs);
    EXPECT_EQ(Buy(StoreServer::kMap), KNoError);
}

// The maps of neighbours have to fit together.
TEST_F(OnlineServices, AnOlderMapStaysWhereItIs) {
    Start();
    SellMap(2, GetSampleRegion(), 2);
    ASSERT_EQ(Buy(StoreServer::kMap), 0);
    StoreProduct neighbour = m_server.Get(StoreServer::kMap);
    // Another id makes it a map of its own beside the installed one, not a version of it.
    neighbour.id += 1;
    const std::string path = m_phone / "neighbour.cmap";
    // Built without the map version 2 that the installed map has, so the two do not fit together.
    WriteFile(path, StoreServer::Pack(neighbour, MakeRegionFile(SampleMap(GetSampleRegion()), {}).substr(64)));
    // The refusal must leave both sides alone: the file stays where it was and the list keeps its
    // one map.
    EXPECT_EQ(GetServices().AddInstalledItemFromFile(CStringImpl(z48PWString(z48PATextRef(path)))), KBadArgument);
    EXPECT_TRUE(std::filesystem::exists(path));
    EXPECT_EQ(GetServices().GetService(ERoadMap, true)->GetCount(), 1);
}

TEST_F(OnlineServices, ATravelGuideIsAFolder) {
    constexpr int32_t kGuide = 61, kGuideRoot = 12, kGuideType = 7;
    Start();
    StoreProduct product{
        .id = kGuide, .folder = kGuideRoot, .type = kGuideType, .name = "Walks", .fileName = "Walks.guide"};
    product.bytes = StoreServer::Pack(product, std::string(100'000, 'x'));
    m_server.Sell(product);
    ITravelGuideService& guide = *GetServices().GetTravelGuideService();
    IContentStoreItem* const item = Find(kGuide);
    // Not through Buy(), because the checks that follow need the download to be still running.
    ASSERT_EQ(item->Download(&m_progress), KNoError);
    EXPECT_EQ(guide.CheckRunning(&m_progress), KNoError);
    EXPECT_EQ(guide.DeleteGuide(), KInUse);
    // Nothing new is started here: KNoError makes Wait() go straight to waiting for the download
    // begun above.
    ASSERT_EQ(Wait(KNoError), 0);
    EXPECT_EQ(guide.CheckRunning(&m_progress), KBadArgument);
    EXPECT_EQ(guide.GetCount(), 1);
    const std::string folder = m_phone / "Data/TravelGuides/";
    // The folder is named after the file and the product id: Walks.guide with id 61 gives
    // Walks_61_files.
    EXPECT_EQ(z48PAString(z48ApiImpl::TextOf(guide.GetGuidePath())),
              (folder + "Walks_61_files/TravelGuide.swf").c_str());
    // Unpacking goes on after the download has reported its end, and nothing ticks the phone here,
    // so it has to finish without the engine's turns.
    EApiResult code = KInUse;  // while it is unpacked
    while (code == KInUse) code = guide.DeleteGuide();
    EXPECT_EQ(code, KNoError);
    EXPECT_EQ(guide.GetCount(), 0);
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    EXPECT_EQ(guide.DeleteGuide(), KNotFound);
}

TEST_F(OnlineServices, MakesEachServiceOnce) {
    Start();
    IOnlineServicesManager& services = GetServices();
    // Types without a service give null even when creation is asked for.
    EXPECT_EQ(services.GetService(EUnknownExtras, true), nullptr);
    EXPECT_EQ(services.GetService(static_cast<EExtrasType>(-1), true), nullptr);
    // With false a service is only looked up. This has to come before the calls with true, which
    // create it.
    EXPECT_EQ(services.GetService(EBuilding, false), nullptr);
    EXPECT_NE(services.GetService(EBuilding, true), nullptr);
    EXPECT_EQ(services.GetService(EBuilding, true), services.GetService(EBuilding, false));

    // The card has a map.
    IExtrasList& maps = *services.GetService(ERoadMap, true);
    ASSERT_EQ(maps.GetCount(), 1);
    EXPECT_EQ(services.GetInstalledItem(maps.GetAt(0)->GetId()), maps.GetAt(0));
    EXPECT_EQ(services.GetInstalledItem(7), nullptr);

    ITravelGuideService& guide = *services.GetTravelGuideService();
    EXPECT_EQ(guide.DeleteGuide(), KNotFound);
    // Without a guide the path is the bare file name, not an empty text.
    EXPECT_EQ(z48PWString(guide.GetGuidePath().GetData()), z48PWString(u"TravelGuide.swf"));

    IContentStore* store = nullptr;
    // A store produced by the engine shares its session with the one of the online services:
    // opening it opens both, and releasing it closes neither.
    ASSERT_EQ(m_phone.GetEngine().Produce(store), KNoError);
    EXPECT_EQ(Wait(store->AsyncOpenContentStore(&m_progress)), 0);
    EXPECT_TRUE(GetStore().IsOpen());
    IServicesManager::Release(store);
    EXPECT_TRUE(GetStore().IsOpen());
    IContentStoreItem* item = nullptr;
    ASSERT_EQ(m_phone.GetEngine().Produce(item), KNoError);
    // An item that did not come from the store has no product behind it, so its download is
    // refused at once.
    EXPECT_EQ(item->Download(&m_progress), KNotAllowed);
    IServicesManager::Release(item);
}
