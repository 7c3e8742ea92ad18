// What a phone buys in the content store is used at once.
#include <filesystem>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/ContentStore.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Platform/Internet/HttpEngine.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/store/StoreServer.h"

namespace {

using namespace z48Api;
using z48ApiImpl::CStringImpl;

class OnlineServices : public testing::Test {
protected:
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
        if (answer) return answer;
        for (std::string calls;; calls += m_progress.Take()) {
            const size_t end = calls.find("complete ");
            if (end != calls.npos) return std::stoi(calls.substr(end + 9));
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_phone.Tick(TestMap::kFrameMs);
        }
    }
    IContentStoreItem* Find(int32_t id) {
        GetStore().CloseContentStore();
        EXPECT_EQ(Wait(GetStore().AsyncOpenContentStore(&m_progress)), 0);
        IContentStoreItem* item = nullptr;
        EXPECT_EQ(Wait(GetStore().AsyncGetContentStoreItem(item, int64_t{id} << 32, &m_progress)), 0);
        return item;
    }
    int32_t Buy(int32_t id) { return Wait(Find(id)->Download(&m_progress)); }

    StoreServer m_server;
    TestPhone m_phone;
    TestProgress m_progress;
};

}  // namespace

TEST_F(OnlineServices, AMapShowsAsSoonAsItIsThere) {
    std::filesystem::remove(m_phone / "Data/Maps/Sample.cmap");
    Start();
    TestMap map(m_phone);
    const std::vector<uint32_t> nothing = map.surface.Read();
    const int32_t pixels = static_cast<int32_t>(nothing.size());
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
    for (const uint32_t mapVersion : {1, 2}) {
        StoreProduct newer = m_server.Get(StoreServer::kMap);
        ++newer.minor;
        const std::string file = MakeRegionFile(SampleMap(region), {.mapVersion = mapVersion});
        newer.bytes = StoreServer::Pack(newer, file.substr(64));
        m_server.Sell(newer);
        ASSERT_EQ(Buy(StoreServer::kMap), 0) << mapVersion;
        map.Settle();
        EXPECT_GT(map.CountChangedPixels(town), pixels / 50) << mapVersion;
        EXPECT_EQ(maps.GetCount(), 1);
        for (SampleLink& link : region.links) link.roadClass = SampleLink::MainRoad;
    }

    EXPECT_EQ(maps.GetAt(0)->DeleteContent(), KNoError);
    EXPECT_EQ(maps.GetCount(), 0);
    map.Settle();
    map.ShowTown(TestMap::kTownLevel + 2);
    EXPECT_TRUE(std::filesystem::is_empty(m_phone / "Data/Maps"));
}

TEST_F(OnlineServices, AVoiceSpeaksAndColorsAreThere) {
    std::filesystem::remove_all(m_phone / "Data/AudioRes");
    std::filesystem::create_directory(m_phone / "Data/AudioRes");
    Start();
    ASSERT_EQ(Buy(StoreServer::kVoice), 0);
    ICommonSettings& settings = *m_phone.GetEngine().GetCommonSettings();
    IList<IVoice>* voices = nullptr;
    ASSERT_EQ(settings.GetVoices(voices), KNoError);
    ASSERT_EQ(voices->GetCount(), 1);
    EXPECT_EQ(settings.SetVoiceByFile(voices->Get(0)->GetFile()), KNoError);
    voices->Release();

    ASSERT_EQ(Buy(StoreServer::kColors), 0);
    EXPECT_TRUE(std::filesystem::exists(m_phone / "Data/ColorSchemes/Evening_31.lgd"));
    EXPECT_EQ(GetServices().GetService(EColorScheme, true)->GetCount(), 1);
}

TEST_F(OnlineServices, CamerasWatchTheTown) {
    std::filesystem::remove(m_phone / "Data/Res/Extras/Wallern.safety");
    Start();
    IContentDownloadService& cameras = *GetServices().GetContentDownloadService();
    EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), nullptr);
    ASSERT_EQ(Buy(StoreServer::kCameras), 0);
    IExtrasItem* const item = cameras.FindItemAtPosition(TestMap::GetTown());
    ASSERT_TRUE(item);
    EXPECT_EQ(cameras.GetCount(), 1);
    EXPECT_EQ(item->DeleteContent(), KNoError);
    EXPECT_EQ(cameras.FindItemAtPosition(TestMap::GetTown()), nullptr);
    EXPECT_EQ(cameras.GetCount(), 0);
    EXPECT_TRUE(std::filesystem::is_empty(m_phone / "Data/Res/Extras"));
}

TEST_F(OnlineServices, MakesEachServiceOnce) {
    Start();
    IOnlineServicesManager& services = GetServices();
    EXPECT_EQ(services.GetService(EUnknownExtras, true), nullptr);
    EXPECT_EQ(services.GetService(static_cast<EExtrasType>(-1), true), nullptr);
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
    EXPECT_EQ(z48PWString(guide.GetGuidePath().GetData()), z48PWString(u"TravelGuide.swf"));

    IContentStore* store = nullptr;
    ASSERT_EQ(m_phone.GetEngine().Produce(store), KNoError);
    EXPECT_EQ(Wait(store->AsyncOpenContentStore(&m_progress)), 0);
    EXPECT_TRUE(GetStore().IsOpen());
    IServicesManager::Release(store);
    EXPECT_TRUE(GetStore().IsOpen());
    IContentStoreItem* item = nullptr;
    ASSERT_EQ(m_phone.GetEngine().Produce(item), KNoError);
    EXPECT_EQ(item->Download(&m_progress), KNotAllowed);
    IServicesManager::Release(item);
}
