// The engine with a map server, from the first connection on.
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "Engine/Api/CommandLog.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Downloads.h"
#include "Engine/Api/Network.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Api/Time.h"
#include "Platform/Time/Clock.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestVolume.h"
#include "tests/support/map/MapServer.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using namespace z48Api;
using z48ApiImpl::CStringImpl;

// Plays the host: it writes down what the engine reports, answers its questions from two switches,
// and runs a hook within a callback where a test wants something to happen there.
class Listener final : public IOffboardListener {
public:
    void OnDataRequested() override {
        isWaiting = true;
        // Runs after the flag is set, and may do as much as release the map.
        if (onRequest) onRequest();
    }
    void OnDataReceived() override { isWaiting = false; }
    void OnDataTransferred(int32_t, int32_t) override {}
    void OnDownloadSpeedUpdate(int32_t) override {}
    void OnConnectionStatusUpdate(bool online) override { isOnline = online; }
    void OnOnlineModeFailed(TOnlineFailReason reason) override { failures.push_back(reason); }
    bool OnMapTileRequired(const IString& code) override {
        // Noted before the answer, so a test can tell that the host was asked even when it
        // refuses.
        countries.insert(z48PAString(code.GetData()).c_str());
        if (onTiles) onTiles();
        return allowsTiles;
    }
    // With keepsMaps the host turns down whatever action is proposed.
    bool OnlineModeAction(TOnlineModeAction, const IList<IString>&) override { return !keepsMaps; }
    bool OnServerConnectionRequired() override { return true; }

    bool isOnline = false;
    bool isWaiting = false;
    bool allowsTiles = true;
    bool keepsMaps = false;
    // Grows over the whole test; the tests look at the first entry.
    std::vector<TOnlineFailReason> failures;
    std::set<std::string> countries;
    std::function<void()> onRequest, onTiles;
};

// Knows a server that nobody can reach, once it has been asked twice.
struct Broker final : IConnectionBroker {
    EApiResult GetResolverReply(IString& reply) override {
        // The first question counts as 1 and finds nothing, and from the second on there is a
        // reply.
        return ++questions < 2 ? KNotAvailable : reply.Assign(CStringImpl(u"server=127.0.0.2 load=1\r\n"));
    }
    void PrepareRelay() override { ++relays; }

    int32_t questions = 0, relays = 0;
};

// Writes down the conversation: "+0 " for a command, "-500000 " for an answer.
struct Recorder final : ICommandLogObserver {
    void OnCommand(const ICommandLogRecord& record) override {
        told += (record.IsSent() ? '+' : '-') + std::to_string(record.GetId()) + ' ';
        const std::span<const uint8_t> bytes = record.GetFrame();
        // Answers are written down but not checked further.
        if (!record.IsSent()) return;
        EXPECT_EQ(record.GetChecksumLength(), bytes.size());
        // The checksum is the exclusive or of all bytes, so starting from it ends at 0: for bytes
        // 5 and 3 it is 6, and 6 ^ 5 ^ 3 is 0.
        EXPECT_EQ(std::accumulate(bytes.begin(), bytes.end(), record.GetChecksum(), std::bit_xor()), 0);
        EXPECT_TRUE(record.GetTime(0).IsSet());
    }

    std::string told;
};

// A phone without a map, beside one that has it.
class OnlineMode : public testing::Test {
protected:
    // Drawn once, from a phone with the installed map, and kept for all tests. Those that compare
    // with it call this first, so that no second map is built while their own phone runs.
    static const std::vector<uint32_t>& GetInstalledTown() {
        static const std::vector<uint32_t> town = TestMap().surface.Read();
        return town;
    }

    // Removes the installed map before the engine starts, so that the town can only come from the
    // server. GoOnline alone leaves it in place.
    void Start(TestPhone& phone) {
        std::filesystem::remove(phone / "Data/Maps/Sample.cmap");
        GoOnline(phone);
    }
    void GoOnline(TestPhone& phone) {
        // A failure here leaves only this function; the test that called it goes on.
        ASSERT_EQ(phone.Start(), KNoError);
        const CStringImpl address(z48PWString(z48PATextRef(m_server.GetAddress())));
        phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServerAddress(&address, true);
        GetSettings(phone).SetOffboardListener(&m_listener);
        // Last, so that the first attempt to connect already has its address and its listener.
        GetSettings(phone).SetAllowConnection(true);
    }
    static ICommonSettings& GetSettings(TestPhone& phone) { return *phone.GetEngine().GetCommonSettings(); }

    template <class TCondition>
    static bool RunUntil(TestPhone& phone, TCondition condition) {
        // Gives up after 10000 frames. The pause lets the server work between them. The condition
        // is evaluated once more for the result, so it has to hold still when asked again: one
        // that takes messages out of a queue must collect them.
        for (int32_t i = 0; i < 10000 && !condition(); ++i) {
            phone.Tick(TestMap::kFrameMs);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return condition();
    }
    static bool ShowsTown(const TestMap& map) {
        // Less than a fiftieth of the pixels may differ: of 10000, up to 199.
        return map.CountChangedPixels(GetInstalledTown()) < static_cast<int32_t>(GetInstalledTown().size() / 50);
    }

    MapServer m_server{GetSampleRegion()};
    // Like the server, it belongs to the fixture and so outlives the phones, which are local to
    // the tests and have its address.
    Listener m_listener;
};

TEST_F(OnlineMode, EndsWithAFullCardAndGoesOnWhenThereIsRoom) {
    GetInstalledTown();
    TestVolume volume(size_t{256} << 20);
    if (!volume) GTEST_SKIP() << volume.Reason();
    TestPhone phone(volume / "card");
    Start(phone);
    TestMap map(phone);
    EXPECT_FALSE(ShowsTown(map));
    // The card is filled only once the map is open, so that it is the tiles that find no room.
    ASSERT_TRUE(RunUntil(phone, [&] { return z48GetCurrentMap() != nullptr; }));
    volume.Fill(8192);
    EXPECT_TRUE(RunUntil(phone, [&] { return !m_listener.failures.empty(); }));
    EXPECT_EQ(m_listener.failures.front(), IOffboardListener::TOnlineFailReason::NoSpaceForTiles);
    // The engine has withdrawn the permission itself, so the test has to give it again once there
    // is room.
    EXPECT_FALSE(GetSettings(phone).GetAllowConnection());
    EXPECT_TRUE(RunUntil(phone, [&] { return !m_listener.isOnline; }));

    std::filesystem::remove(volume / "filling");
    GetSettings(phone).SetAllowConnection(true);
    EXPECT_TRUE(RunUntil(phone, [&] { return ShowsTown(map); }));
    EXPECT_EQ(m_listener.countries, std::set<std::string>{"CHE"});
}

constexpr uint32_t kVariantWithBroker = 0x300010;

TEST_F(OnlineMode, FindsTheServerWithTheHostsHelpAndTellsItEachFrame) {
    Broker broker;
    Recorder recorder;
    TestPhone phone;
    // Set before Start, so that the engine begins as this variant.
    phone.options.appVariant = kVariantWithBroker;
    Start(phone);
    // Start has allowed the connection already, but no frame has run since, so the broker is there
    // in time for the first one.
    phone.GetEngine().GetExtension<IServicesEndpoint>()->SetConnectionBroker(&broker);
    phone.GetEngine().GetExtension<IFrameRecorderSettings>()->SetFrameRecorder(&recorder);
    EXPECT_TRUE(RunUntil(phone, [&] { return m_listener.isOnline; }));
    // The first question finds nothing and the second names the server out of reach. One relay is
    // prepared besides, and the phone is online all the same.
    EXPECT_EQ(broker.questions, 2);
    EXPECT_EQ(broker.relays, 1);
    // The conversation opens with command 0, and something comes back before the next command is
    // sent.
    EXPECT_TRUE(recorder.told.starts_with("+0 -")) << recorder.told;
}

// A relay that is not ready, and a server that hangs up over each package. That may count a connection late, so it is
// counted from the start on.
TEST_F(OnlineMode, ConnectsAtMostOnceASecond) {
    constexpr int64_t kLong = 20 * z48PTime::kPerSecond;
    m_server.SetFaults({.hangUpAfter = 2000});
    // The first round has an address where nobody answers and a broker, so its attempts show as
    // relays. The empty one keeps the address of the test server, and its attempts show as
    // connections there.
    for (const char16_t* address : {u"127.0.0.1:1", u""}) {
        Broker broker;
        TestPhone phone;
        phone.options.appVariant = kVariantWithBroker;
        Start(phone);
        const int64_t start = z48PClock::Steady();
        // Both rounds share the server, so what it counted earlier is taken off.
        const int32_t before = m_server.GetConnections();
        IServicesEndpoint& endpoint = *phone.GetEngine().GetExtension<IServicesEndpoint>();
        const CStringImpl nobody(address);
        if (*address) endpoint.SetServerAddress(&nobody, true);
        if (*address) endpoint.SetConnectionBroker(&broker);
        TestMap map(phone, 64, 48);
        const auto count = [&] { return broker.relays + m_server.GetConnections() - before; };
        // More than one attempt has to happen, or the limit below would hold for an engine that
        // never tries again.
        ASSERT_TRUE(RunUntil(phone, [&] { return count() > 1; }));
        // The result does not matter: should the frames run out first, the limit is worked out
        // from the time that has really passed.
        RunUntil(phone, [&] { return z48PClock::Steady() >= start + kLong; });
        const int64_t seconds = (z48PClock::Steady() - start) / z48PTime::kPerSecond;
        // The seconds are rounded down, and one more allows for the attempt at the very start:
        // after 20.9 seconds, 21 are permitted.
        EXPECT_LE(count(), seconds + 1) << z48PAString(address).c_str();
    }
}

TEST_F(OnlineMode, BringsATownForLaterUse) {
    GetInstalledTown();
    TestPhone phone;
    Start(phone);
    ASSERT_TRUE(RunUntil(phone, [&] { return m_listener.isOnline; }));
    IMapDownloaderService* service = nullptr;
    ASSERT_EQ(phone.GetEngine().Produce(service), KNoError);
    const std::unique_ptr<IMapDownloaderService> downloader(service);
    z48ApiImpl::CListImpl<IRectangleGeographicArea, z48ApiImpl::CRectangleGeographicArea> areas;
    areas.AddNew()->SetBounds(46.84, 46.88, 7.16, 7.24);
    z48ApiImpl::CListImpl<IString, CStringImpl> files;

    EXPECT_EQ(downloader->GetMaxArea(), 20000);
    downloader->SetMaxArea(10);
    TestProgress progress;
    // The same area is too large for a limit of 10 and accepted with 100. A refused start reports
    // no progress at all.
    EXPECT_EQ(downloader->StartDownload(areas, &progress, &files), KOutOfRange);
    EXPECT_EQ(progress.Take(), "");
    downloader->SetMaxArea(100);
    // Who only looks whether there is a map does not fetch it.
    EXPECT_FALSE(z48GetSceneMgr()->GetMaps().GetOpenMaps().CreateMap(GetSampleRegion().mapId));
    // A server without the map ends it, and is asked for the map again in the next session.
    m_server.Answer(1000, [](const MapServer::Request&) { return std::vector{MapServer::Refuse(5)}; });
    ASSERT_EQ(downloader->StartDownload(areas, &progress, &files), KNoError);
    std::string told;
    // Take is called in every frame, so its pieces are collected until they make up the whole
    // conversation.
    EXPECT_TRUE(RunUntil(phone, [&] { return (told += progress.Take()) == "start 1; complete -1 -; "; })) << told;
    // An empty function gives the command back to the server's own answer.
    m_server.Answer(1000, {});
    GetSettings(phone).SetAllowConnection(false);
    // One frame between off and on lets the engine end the session; the map is asked for again
    // only in a new one.
    phone.Tick(TestMap::kFrameMs);
    GetSettings(phone).SetAllowConnection(true);
    ASSERT_TRUE(RunUntil(phone, [&] { return m_listener.isOnline; }));

    ASSERT_EQ(downloader->StartDownload(areas, &progress, &files), KNoError);
    // No frame has run since the first start, so that download is still under way.
    EXPECT_EQ(downloader->StartDownload(areas, &progress, &files), KInUse);
    // Still holds the attempt that failed, whose "complete" would end the wait at once.
    told.clear();
    EXPECT_TRUE(RunUntil(phone, [&] {
        told += progress.Take();
        return told.find("complete") != told.npos;
    })) << told;
    EXPECT_TRUE(told.starts_with("start 1; progress ")) << told;
    EXPECT_TRUE(told.ends_with("progress 100; complete 0 -; ")) << told;
    EXPECT_GT(downloader->GetTransferStatistics().GetReceivedKB(), 10);
    for (const IString& file : files) EXPECT_TRUE(std::filesystem::exists(z48PAString(file.GetData()).c_str()));
    EXPECT_GT(files.GetCount(), 2);

    // Again there is nothing to do; elsewhere it ends without memory, and with the connection, without which it can't
    // begin.
    ASSERT_EQ(downloader->StartDownload(areas, &progress, nullptr), KNoError);
    // No frame is needed: start and end are both reported within the call.
    EXPECT_EQ(progress.Take(), "start 1; complete 0 -; ");
    areas.Get(0)->SetBounds(46.80, 46.83, 7.10, 7.15);
    // Grants twice as much memory each time until the download begins. A start that fails must
    // leave nothing behind, or the next would find the service in use. The text still ends with
    // the last download here, so the loop runs at least once.
    for (int64_t granted = 1; told != "start 1; "; granted *= 2) {
        const HeapRefusal refusal(granted);
        ASSERT_NE(downloader->StartDownload(areas, &progress, nullptr), KInUse) << granted;
        told = progress.Take();
    }
    GetSettings(phone).SetAllowConnection(false);
    phone.Tick(TestMap::kFrameMs);
    EXPECT_EQ(progress.Take(), "complete -25 -; ");
    EXPECT_EQ(downloader->StartDownload(areas, &progress, nullptr), KOffline);
    // The connection is off by now, so the town is drawn from what was downloaded.
    TestMap map(phone);
    EXPECT_TRUE(RunUntil(phone, [&] { return ShowsTown(map); }));
}

// A package is opened before it is kept, and one that the card has spoilt comes again.
TEST_F(OnlineMode, OpensAMapWhosePackageWasDamaged) {
    GetInstalledTown();
    const std::string whole = OpenedMap::GetSampleMap().GetPackage();
    std::string spoilt = whole;
    // Overwrites 100 bytes in the middle and keeps the length, so the size does not give the
    // damage away.
    spoilt.replace(whole.size() / 2, 100, 100, '\xFF');
    TestPhone phone;
    const std::string path = phone / ("Data/Temporary/Tiles/" + std::to_string(GetSampleRegion().mapId) + "_1.map");
    const auto sendsPackage = [&](const std::string& package, uint32_t mapId) {
        // The answer is given later, so it holds copies of the package and the number.
        m_server.Answer(1000,
                        [=](const MapServer::Request&) { return std::vector{MapServer::MakePackage(package, mapId)}; });
    };
    const auto reconnect = [&] {
        GetSettings(phone).SetAllowConnection(false);
        phone.Tick(TestMap::kFrameMs);
        GetSettings(phone).SetAllowConnection(true);
    };
    {
        sendsPackage(spoilt, GetSampleRegion().mapId);
        Start(phone);
        // The block ends the map before the phone is stopped.
        TestMap map(phone);
        const auto hasAsked = [&] {
            return std::ranges::any_of(m_server.TakeRequests(), [](const auto& sent) { return sent.command == 1000; });
        };
        ASSERT_TRUE(phone.TickUntil(hasAsked));
        // Leaves time for the package to arrive and be turned down; a file that is not there
        // proves little before that.
        for (int32_t i = 0; i < 50; ++i) phone.Tick(TestMap::kFrameMs);
        EXPECT_FALSE(std::filesystem::exists(path));
        // The package is whole this time, but comes under the number of another map.
        sendsPackage(whole, GetSampleRegion().mapId + 1);
        reconnect();
        ASSERT_TRUE(phone.TickUntil(hasAsked));
        for (int32_t i = 0; i < 50; ++i) phone.Tick(TestMap::kFrameMs);
        EXPECT_FALSE(std::filesystem::exists(path)) << "of another map";
        m_server.Answer(1000, {});
        reconnect();
        EXPECT_TRUE(RunUntil(phone, [&] { return ShowsTown(map); }));
    }
    phone.Stop();
    // Now the damage is on the card already when the engine starts: a spoilt file, and an empty
    // one.
    for (const std::string& bytes : {spoilt, std::string()}) {
        WriteFile(path, bytes);
        Start(phone);
        {
            TestMap map(phone);
            // The town alone is not enough: the file itself has to be replaced by the whole
            // package.
            EXPECT_TRUE(RunUntil(phone, [&] { return ReadFile(path) == whole && ShowsTown(map); })) << bytes.size();
        }
        phone.Stop();
    }
}

// The server does not have the installed map, which the host keeps, until it is mended and the user tries again.
TEST_F(OnlineMode, ComesBackAtOnceAfterAListThatWasRefused) {
    const std::string otherMap = ByteWriter().Write<uint8_t>(0).Write<uint32_t>(0).Write<uint32_t>(1).bytes +
                                 ByteWriter().Write<uint32_t>(1).Write<uint32_t>(1).bytes + std::string(13, '\0');
    m_server.Answer(100, [=](const MapServer::Request&) { return std::vector{otherMap}; });
    m_listener.keepsMaps = true;
    TestPhone phone;
    // Not Start, since the installed map has to stay for this test.
    GoOnline(phone);
    ASSERT_TRUE(RunUntil(phone, [&] { return !m_listener.failures.empty(); }));
    EXPECT_EQ(m_listener.failures.front(), IOffboardListener::TOnlineFailReason::Lost);
    EXPECT_FALSE(GetSettings(phone).GetAllowConnection());

    m_server.Answer(100, {});
    GetSettings(phone).SetAllowConnection(true);
    const int64_t begin = z48PClock::Steady();
    EXPECT_TRUE(RunUntil(phone, [&] {
        // Adds to the pause in RunUntil, so that its 10000 turns last at least 110 seconds and do
        // not run out early.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return m_listener.isOnline;
    }));
    EXPECT_LT(z48PClock::Steady() - begin, 20 * z48PTime::kPerSecond);
}

TEST_F(OnlineMode, AsksAgainForTilesThatHaveNotCome) {
    GetInstalledTown();
    TestPhone phone;
    Start(phone);
    // Atomic, since the server counts while the test reads.
    std::atomic<int32_t> refused = 0;
    m_server.Answer(2000, [&](const MapServer::Request&) { return ++refused, std::vector{MapServer::Refuse(5)}; });
    TestMap map(phone);
    ASSERT_TRUE(RunUntil(phone, [&] { return refused > 0; }));
    for (int32_t i = 0; i < 50; ++i) phone.Tick(TestMap::kFrameMs);
    // The view needs the tiles in every one of these frames, yet a refusal must not be followed by
    // a new request each time.
    EXPECT_LT(refused, 40) << "again and again";
    m_server.Answer(2000, {});
    // A refusal may still be on its way, and counts from when it comes.
    EXPECT_TRUE(RunUntil(phone, [&] {
        // A minute passes in one step, and leaving the level and coming back makes the view look
        // for its tiles anew. This is repeated each turn, as a late refusal starts the wait again.
        phone.Tick(60'000);
        map.ShowTown(TestMap::kTownLevel - 1);
        map.ShowTown();
        return ShowsTown(map);
    }));
}

TEST_F(OnlineMode, SatellitePicturesAppearWhileTheUserLooks) {
    TestPhone phone;
    Start(phone);
    TestMap map(phone);
    ASSERT_TRUE(RunUntil(phone, [&] { return m_listener.isOnline; }));
    constexpr int32_t kCountryLevel = 48;  // there are none of a town
    map.ShowTown(kCountryLevel);
    // Compared with the phone's own picture from before, so the installed town is not needed here.
    const std::vector<uint32_t> before = map.surface.Read();
    map.GetPreferences().SetImageryMode(1);
    const auto half = static_cast<int32_t>(before.size() / 2);
    EXPECT_TRUE(RunUntil(phone, [&] { return map.CountChangedPixels(before) > half; }));

    // Whoever hears that more are asked for may let go of the map.
    EXPECT_TRUE(RunUntil(phone, [&] { return !m_listener.isWaiting; }));
    m_listener.onRequest = [&] { map.Release(); };
    map->SetZoomLevel(kCountryLevel + 12, false);
    // Without a view the map has been released, and the frames after that have to run without it.
    EXPECT_TRUE(RunUntil(phone, [&] { return z48GetSceneMgr()->GetView() == nullptr; }));
}

// Here the map goes while the engine waits for a yes or no. The answer is still yes, so the engine
// goes on to tiles for a map that is no longer there.
TEST_F(OnlineMode, WhoeverIsAskedForTilesMayLetGoOfTheMap) {
    TestPhone phone;
    Start(phone);
    TestMap map(phone);
    m_listener.onTiles = [&] { map.Release(); };
    EXPECT_TRUE(RunUntil(phone, [&] { return z48GetSceneMgr()->GetView() == nullptr; }));
}

TEST_F(OnlineMode, TakesNoTilesThatTheHostRefuses) {
    TestPhone phone;
    Start(phone);
    // Set before there is a map, so that the first question is refused already.
    m_listener.allowsTiles = false;
    TestMap map(phone);
    // Without this wait the test would also pass if the engine had not come to the point of
    // needing tiles.
    EXPECT_TRUE(RunUntil(phone, [&] { return !m_listener.countries.empty(); }));
    for (int32_t i = 0; i < 50; ++i) phone.Tick(TestMap::kFrameMs);
    // 2000 is the command that asks for tiles; other requests may well have been sent.
    for (const MapServer::Request& request : m_server.TakeRequests()) EXPECT_NE(request.command, 2000u);
}

}  // namespace
