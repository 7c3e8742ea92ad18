/*
 * Checks how resource files are renewed over the network. An update sends the service a list of
 * the files on the card, reads from the answer what to fetch and from where, and replaces an old
 * file once the new one has arrived whole and proved usable. A listener hears of the start, the
 * progress and the end, while the tests tick a timer until "complete" is told. The fixture drives
 * CResourceDownloader within a host; later tests use the public interface, which also works
 * without an engine and may be released from inside its listener.
 */
#include "Engine/DynamicMapContent/ResourceDownloader.h"

#include <filesystem>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Text/TextCodec.h"
#include "tests/support/Engine/TestWebServices.h"
#include "tests/support/TestPlatform.h"

namespace {

std::string Hex(const std::string& text) {
    return BytesToHexString(z48PATextRef(text)).c_str();
}

class ResourceUpdatesConcurrent : public PlatformTest {
protected:
    // A line of the answer.
    std::string Offer(const std::string& path, const std::string& from) {
        return "id=1 url=" + Hex(m_peer.Url(from)) + " path=" + Hex(path) + "\n";
    }
    static std::string GetResource(const std::string& name) { return ReadFile(GetSampleCardPath("Data/Res/" + name)); }
    std::string Update() {
        const z48ApiImpl::CStringImpl folder(Wide(m_folder / "card/"));
        const z48ApiImpl::CStringImpl model(u"Phone & Co"), name(u"app");
        EXPECT_TRUE(m_downloader.StartUpdate(nullptr, &folder, false, model, name, &m_progress));
        EXPECT_FALSE(m_downloader.StartUpdate(nullptr, &folder, false, model, name, &m_progress));
        std::string calls;
        // Take hands over what was told since the last call, so the pieces are gathered here. The
        // sleep leaves real time for work outside this thread, and the tick moves the host's time.
        while ((calls += m_progress.Take()).find("complete") == calls.npos) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_host.Tick(200);
        }
        // Half of two files is always told, and more when the other one comes slowly.
        const size_t first = calls.find("progress"), end = calls.find("complete");
        if (first < end) {
            EXPECT_NE(calls.find("progress 50; "), calls.npos) << calls;
            // How often progress is told depends on timing, so all of it is cut out and the
            // callers compare the start and the end alone.
            calls.erase(first, end - first);
        }
        return calls;
    }

    HttpPeer m_peer;
    TestHost m_host;
    TempFolder m_folder;
    TestProgress m_progress;
    // Needs the address of m_peer, so it is declared after it. As the last member it is also
    // destroyed first, while the listener and the folder still exist.
    CResourceDownloader m_downloader{z48PATextRef(m_peer.Url("/update/"))};
};

}  // namespace

TEST(ResourceUpdates, ReplaceOnlyResources) {
    for (const char16_t* name : {u"Data/Res/Font.sys", u"Data/Res/WWM.mmd", u"Data/Res/WWM_LQ.mmd",
                                 u"Data/Res/earth.stx", u"Data/StringRes/eng.langz"}) {
        EXPECT_TRUE(IsUpdatableFile(name));
    }
    // Names have to match to the last letter, so Font.sys2 fails. A path that climbs with .. is
    // refused even when it ends like a permitted one.
    for (const char16_t* name : {u"", u"Data/Res/Font.sys2", u"../Data/Res/Font.sys", u"Data/Res/WWM/../../x.mmd",
                                 u"Data/StringRes/../x.langz", u"Data/Landmarks/My.lmk"}) {
        EXPECT_FALSE(IsUpdatableFile(name));
    }
}

TEST_F(ResourceUpdatesConcurrent, FetchWhatTheServiceNames) {
    std::filesystem::create_directories(m_folder / "card/Data/Res");
    std::filesystem::create_directories(m_folder / "card/Data/StringRes");
    WriteFile(m_folder / "card/Data/Res/Icon.db", "old icons");
    for (const char* name : {"Res/WWM.mmd", "StringRes/deu.langz"}) WriteFile(m_folder / "card/Data/" + name, "abc");
    const std::string icons = GetResource("Icon.db"), worldMap = GetResource("WWM.mmd");
    m_peer.Answer("/icons", {.body = icons});
    m_peer.Answer("/map", {.body = worldMap});
    m_peer.Answer("/evil", {.body = "evil"});
    // Of the five lines with a url two count. Backslashes and a leading slash are accepted; the
    // two paths with .. are dropped, and so is the line without a path.
    m_peer.Answer("/update/",
                  {.body = "ok\n" + Offer("Data\\Res\\Icon.db", "/icons") + Offer("../outside", "/evil") +
                           Offer("Data/Res/../../x.mmd", "/evil") + "url=0x1\n" + Offer("/Data/Res/WWM.mmd", "/map")});
    EXPECT_EQ(Update(), "start 1; complete 0 -; ");
    const std::string form = m_peer.Requests().at(0).body;
    EXPECT_EQ(form.find("command=resource_update&app_name=0x617070&app_ver=0x"), 0u) << form;
    // The model goes as hex, as its & would otherwise begin a new field.
    EXPECT_NE(form.find("&device_model=" + Hex("Phone & Co") + "&updates="), std::string::npos) << form;
    // The three files on the card are listed with a digest of their content: the two that hold abc
    // have the same one.
    EXPECT_TRUE(form.ends_with("&updates=" + Hex("Data/Res/Icon.db=44b2e7bb35e105eabc6965f88a291e4c") + ";" +
                               Hex("Data\\Res\\WWM.mmd=900150983cd24fb0d6963f7d28e17f72") + ";" +
                               Hex("Data\\StringRes\\deu.langz=900150983cd24fb0d6963f7d28e17f72")))
        << form;
    EXPECT_TRUE(ReadFile(m_folder / "card/Data/Res/Icon.db") == icons);
    EXPECT_TRUE(ReadFile(m_folder / "card/Data/Res/WWM.mmd") == worldMap);
    EXPECT_EQ(m_peer.Requests().at(1).path, "/map") << "the last one comes first";
    EXPECT_EQ(m_peer.Requests().size(), 3u);
    EXPECT_FALSE(std::filesystem::exists(m_folder / "outside"));
}

TEST_F(ResourceUpdatesConcurrent, LeaveOldFilesWhenTheyFail) {
    std::filesystem::create_directories(m_folder / "card/Data/Res");
    WriteFile(m_folder / "card/Data/Res/Icon.db", "old icons");
    const std::string font = GetResource("Font.sys");
    // The icons break off early. They are fetched first, being last in the answer, and fail with
    // -1. The font still arrives, but the result stays -1.
    m_peer.Answer("/icons", {.body = GetResource("Icon.db"), .stopAfter = 4});
    m_peer.Answer("/font", {.body = font});
    m_peer.Answer("/update/", {.body = Offer("Data/Res/Font.sys", "/font") + Offer("Data/Res/Icon.db", "/icons")});
    EXPECT_EQ(Update(), "start 1; complete -1 -; ") << "the failure of the first counts";
    EXPECT_EQ(ReadFile(m_folder / "card/Data/Res/Icon.db"), "old icons");
    EXPECT_TRUE(ReadFile(m_folder / "card/Data/Res/Font.sys") == font);

    // An answer that names no file is a success with nothing to do, while a status of 500 ends
    // with -21.
    m_peer.Answer("/update/", {.body = "nothing\n"});
    EXPECT_EQ(Update(), "start 0; complete 0 -; ");
    m_peer.Answer("/update/", {.status = 500});
    EXPECT_EQ(Update(), "start 0; complete -21 -; ");
}

TEST_F(ResourceUpdatesConcurrent, EndAlsoForWhoHasNoMemoryToListen) {
    // Throws whenever the listener is called. The downloader has to go on regardless, or the loop
    // in Update would not end.
    m_progress.action = [] { throw std::bad_alloc(); };
    m_peer.Answer("/icons", {.body = GetResource("Icon.db")});
    m_peer.Answer("/font", {.body = GetResource("Font.sys")});
    m_peer.Answer("/update/", {.body = Offer("Data/Res/Font.sys", "/font") + Offer("Data/Res/Icon.db", "/icons")});
    EXPECT_EQ(Update(), "start 1; complete 0 -; ");
    m_peer.Answer("/update/", {.status = 500});
    EXPECT_EQ(Update(), "start 0; complete -21 -; ");
}

// With one of these files damaged the engine might never start again.
TEST_F(ResourceUpdatesConcurrent, AreOpenedBeforeTheyReplaceAFile) {
    const std::string names[] = {"Res/atm_128.stx", "Res/earth.stx", "Res/Fonts.chf",      "Res/Font.sys",
                                 "Res/Icon.db",     "Res/WWM.mmd",   "StringRes/eng.langz"};
    for (const std::string& name : names) {
        const std::string whole = ReadFile(GetSampleCardPath("Data/" + name)), path = m_folder / "card/Data/" + name;
        ASSERT_FALSE(whole.empty()) << name;
        // Offered twice to make it two files, for which Update expects a progress of 50.
        m_peer.Answer("/update/", {.body = Offer("Data/" + name, "/file") + Offer("Data/" + name, "/file")});
        // The login page arrives as a complete answer, so its content has to give it away. It must
        // leave the old file in place and end with -21; the real file then replaces it.
        for (const std::string& body : {std::string("<html>Log in to the hotel's network</html>"), whole}) {
            std::filesystem::create_directories(std::filesystem::path(path).parent_path());
            WriteFile(path, "old");
            m_peer.Answer("/file", {.body = body});
            EXPECT_EQ(Update(), body == whole ? "start 1; complete 0 -; " : "start 1; complete -21 -; ") << name;
            EXPECT_TRUE(ReadFile(path) == (body == whole ? whole : "old")) << name;
        }
    }
}

TEST(ResourceUpdates, NeedNoEngine) {
    HandTimer timer;
    TestProgress progress;
    TempFolder folder;
    ASSERT_FALSE(z48Platform::IsInitialized());
    z48Api::IResourceDownloader* const downloader = z48Api::IResourceDownloader::Produce(&timer, 16);
    ASSERT_TRUE(downloader);
    {
        const z48ApiImpl::CStringImpl path(Wide(folder / "")), name(u"app");
        EXPECT_TRUE(downloader->StartUpdate(&path, nullptr, true, name, name, &progress));
        EXPECT_GT(timer.period, 0);
        timer.Tick();
    }
    // The texts given to StartUpdate are gone by now, and the update may still be under way. The
    // release must stop the timer and leave the platform as uninitialized as it was before.
    z48Api::IResourceDownloader::Release(downloader);
    EXPECT_EQ(timer.period, 0);
    EXPECT_FALSE(z48Platform::IsInitialized());
}

// At each of its calls the listener releases the downloader, and perhaps makes the next one right there.
static void ReleaseFromListener(HandTimer& timer, const std::string& folder, int32_t calls,
                                const std::function<void()>& tick) {
    using z48Api::IResourceDownloader;
    const bool hasPlatform = z48Platform::IsInitialized();
    // The first half of the rounds releases at the listener's call number 1, 2 and so on; the
    // second half does the same and starts a new downloader on the spot. With 3 calls, round 5
    // releases at the second call and goes on.
    for (int32_t call = 1; call <= 2 * calls; ++call) {
        const bool goesOn = call > calls;
        TestProgress progress;
        IResourceDownloader* downloader = nullptr;
        const auto begin = [&] {
            const z48ApiImpl::CStringImpl path(Wide(folder)), name(u"app");
            downloader = IResourceDownloader::Produce(&timer, 16);
            EXPECT_TRUE(downloader && downloader->StartUpdate(&path, nullptr, true, name, name, &progress));
        };
        begin();
        int32_t callsLeft = goesOn ? call - calls : call;
        progress.action = [&] {
            // After 0 the count runs on below it, so the next downloader, which tells the same
            // listener, is not released here too.
            if (--callsLeft != 0) return;
            // Drops what the first one told, so that its end is not taken for that of the second.
            progress.Take();
            IResourceDownloader::Release(downloader);
            if (goesOn) begin();
        };
        while (callsLeft > 0) tick();
        if (goesOn) {
            for (std::string told; (told += progress.Take()).find("complete") == told.npos;) tick();
            IResourceDownloader::Release(downloader);
        }
        EXPECT_EQ(z48Platform::IsInitialized(), hasPlatform);
        // A tick after the release must reach nobody.
        tick();
        EXPECT_EQ(progress.Take(), "");
    }
}

TEST(ResourceUpdatesConcurrentForHosts, MayBeReleasedByTheirListener) {
    {
        const TempFolder folder;
        TestClock clock;
        HandTimer timer;
        ReleaseFromListener(timer, folder / "", 2, [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            clock.AdvanceMs(200);
            timer.Tick();
        });
    }
    TestWebServices web;
    const std::string file = "url=" + Hex(web.server.Url("/file")) + " path=";
    web.server.Answer("/file", {.body = ReadFile(GetSampleCardPath("Data/StringRes/eng.langz"))});
    // Two files bring a progress between start and end, which makes the three calls asked for
    // below. Without a service, as above, two are counted on.
    web.server.Answer("/update/",
                      {.body = file + Hex("Data/StringRes/a.langz") + "\n" + file + Hex("Data/StringRes/b.langz")});
    ReleaseFromListener(web.phone.timer, web.phone / "", 3, [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        web.phone.Tick(200);
    });
}

TEST(ResourceUpdates, LeaveTheEngineAloneThatHasStartedMeanwhile) {
    TestPhone phone;
    z48Api::IResourceDownloader* const downloader = z48Api::IResourceDownloader::Produce(&phone.timer, 16);
    ASSERT_EQ(z48Api::IServicesManager::CreateServicesManager(phone.options), z48Api::KNoError);
    // The downloader came first and the engine second, so this release must not take the platform
    // away. The timer that fires afterwards shows that it still works.
    z48Api::IResourceDownloader::Release(downloader);
    {
        z48PTimer timer;
        timer.StartOnce(20);
        phone.Tick();
        EXPECT_FALSE(timer.IsRunning()) << "it has fired";
    }
    z48Api::IServicesManager::ReleaseServicesManager();
}

// The engine starts with the small world map and gets the full one, even when something else can't be had.
TEST(ResourceUpdatesConcurrentInEngine, BringTheFullWorldMap) {
    std::string worldMap;
    TestWebServices web([&](TestPhone& phone) {
        worldMap = ReadFile(phone / "Data/Res/WWM.mmd");
        // The same bytes under another name, so it is the name of the file that makes the map
        // count as low quality.
        std::filesystem::rename(phone / "Data/Res/WWM.mmd", phone / "Data/Res/WWM_LQ.mmd");
    });
    CWorldData& world = z48GetSceneMgr()->GetWorldMap().GetWorldData();
    ASSERT_TRUE(world.IsLowQuality());
    web.server.Answer("/wwm", {.body = worldMap});
    web.server.Answer(
        "/update/", {.body = "url=" + Hex(web.server.Url("/wwm")) + " path=" + Hex("Data/Res/WWM.mmd") +
                             "\nurl=" + Hex(web.server.Url("/missing")) + " path=" + Hex("Data/StringRes/eng.langz")});
    // The answers are in place before this, as it lets the engine go online.
    web.phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    EXPECT_TRUE(web.Wait([&] { return !world.IsLowQuality(); }));
    EXPECT_EQ(ReadFile(web.phone / "Data/Res/WWM.mmd"), worldMap);
}
