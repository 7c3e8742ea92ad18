/*
 * Checks the service that brings installed store content up to date, with a test store and its
 * server behind it. Most tests begin with InstallOldCameras, which leaves version 1.0 on the
 * device, 1.1 on the server and the store closed, so that a download has to open the store before
 * it can fetch anything. Results come back twice, as the code a call returns and as the events
 * that a progress object collects until Take empties it.
 */
#include "Engine/Extras/ContentDownloadService.h"

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/Extras/StoreParams.h"
#include "tests/Engine/Extras/Store/TestStore.h"

namespace {

using namespace z48Api;

class ContentDownload : public PlatformTest {
protected:
    // The sample's cameras are installed, in a version that the store has replaced by now.
    void InstallOldCameras() {
        ASSERT_EQ(m_test.Open(), 0);
        ASSERT_EQ(m_test.Download(StoreServer::kCameras), 0);
        StoreProduct cameras = m_test.server.Get(StoreServer::kCameras);
        // The first 64 bytes are the file's header, which names the version. Pack builds a new one
        // for the raised minor number around the same content.
        const std::string content = cameras.bytes.substr(64);
        ++cameras.minor;
        cameras.bytes = StoreServer::Pack(cameras, content);
        m_test.server.Sell(cameras);
        m_test.store->CloseContentStore();
        m_service.AddItem(GetCameras());
    }
    CContentStoreItem& GetCameras() { return *m_test.store->GetItems().Find(StoreServer::kCameras); }

    TestStore m_test;
    // Refers to the owner and the store inside m_test, so it must stay declared after it.
    CContentDownloadService m_service{m_test.owner, *m_test.store};
    TestProgress& m_progress = m_test.progress;
};

}  // namespace

TEST_F(ContentDownload, OpensTheStoreAndBringsAllUpToDate) {
    EXPECT_EQ(m_service.DownloadAll(nullptr), KBadArgument);
    // The refusal is returned and also reported to the progress object as a completion.
    EXPECT_EQ(m_service.DownloadAll(&m_progress), KNothingToDo);
    EXPECT_EQ(m_progress.Take(), "complete -2 -; ");
    EXPECT_EQ(m_service.Cancel(), KNotAvailable);

    InstallOldCameras();
    EXPECT_EQ(m_service.DownloadAll(&m_progress), KNoError);
    TestProgress other;
    EXPECT_EQ(m_service.DownloadAll(&other), KInUse);
    EXPECT_EQ(other.Take(), "complete -10 -; ");
    // The call has already returned KNoError, so that is what Wait is given; it yields the code
    // with which the download ended.
    EXPECT_EQ(m_test.Wait(KNoError), 0);
    EXPECT_EQ(GetCameras().GetClientVersion(), (TVersion{1, 1}));
    EXPECT_EQ(m_test.Wait(m_service.DownloadAll(&m_progress)), KUpToDate);
}

TEST_F(ContentDownload, TellsOfAFailedDownload) {
    InstallOldCameras();
    m_test.server.GetPeer().Answer(StoreServer::PathOf(StoreServer::kCameras), {.status = 500, .body = "x"});
    EXPECT_EQ(m_test.Wait(m_service.DownloadAll(&m_progress)), KNotAvailable);
    // A failed update leaves the old version in place and usable.
    EXPECT_EQ(GetCameras().GetClientVersion(), (TVersion{1, 0}));
    EXPECT_TRUE(GetCameras().IsContentAvailable());
}

TEST_F(ContentDownload, IsCancelledAtAnyStep) {
    InstallOldCameras();
    // Each round lets the download get one tick further before it is cancelled, from not at all up
    // to 11 ticks.
    for (int ticks = 0; ticks < 12; ++ticks) {
        ASSERT_EQ(m_service.DownloadAll(&m_progress), KNoError) << ticks;
        for (int i = 0; i < ticks; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            m_test.host.Tick(200);
        }
        // Drops what was reported before the cancel, so that whatever turns up in the 100 ticks
        // after it is an event that came too late.
        m_progress.Take();
        m_service.Cancel();
        for (int i = 0; i < 100; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_test.host.Tick(200);
        }
        EXPECT_EQ(m_progress.Take(), "") << ticks;
        m_test.store->CloseContentStore();
    }
}

TEST_F(ContentDownload, OutlivesAStoreThatIsClosedBeforeItIsOpen) {
    InstallOldCameras();
    ASSERT_EQ(m_service.DownloadAll(&m_progress), KNoError);
    m_test.store->CloseContentStore();
    // The service still counts as busy although the store is gone, and has to be freed for the
    // next download.
    EXPECT_EQ(m_service.Cancel(), KNoError);
    EXPECT_EQ(m_test.Wait(m_service.DownloadAll(&m_progress)), 0);
}

TEST_F(ContentDownload, FindsTheCamerasOfAPlace) {
    InstallOldCameras();
    const z48ApiImpl::CCoordinatesImpl place(46.86, 7.2);
    EXPECT_EQ(m_service.FindItemAtPosition(place), nullptr);
    // Until the owner names a camera zone, no item belongs to the place.
    m_test.owner.cameras = StoreServer::kCameraZone;
    EXPECT_EQ(m_service.FindItemAtPosition(place), &GetCameras());
    // The server has 1.1 by now, but a download for a place only asks whether the content is
    // there, not whether it is the newest.
    EXPECT_EQ(m_service.DownloadAtPosition(place, &m_progress), KNothingToDo) << "what is complete needs none";
}

TEST_F(ContentDownload, TellsTheStoreWhatThisDeviceIs) {
    z48Platform::GetSystem()->SetApplicationId(u"a b&c=1");
    SetCustomStoreValue(7);
    z48PAString request("GET");
    AppendCommonParams(m_test.owner, request);
    AppendMapVersions(m_test.owner, request);
    // The value is set by a free function and not on this store, so it is put back before the
    // checks.
    SetCustomStoreValue(0);
    const std::string text = request.c_str();
    EXPECT_EQ(text.find("GET shop=9 lang=0x"), 0u);
    // Texts travel as hex, so the blank, & and = of the id cannot be taken for parts of the
    // request. The seven characters are put in capitals and filled up with zeros in front to 16:
    // nine times 30, then 41 20 42 26 43 3d 31.
    EXPECT_NE(text.find(" devid=0x3030303030303030304120422643"
                        "3d31 simop=0x303030303030 netname=0x556e6b6e6f776e "
                        "app_name=0x app_ver=0x352e31322e"),
              text.npos)
        << text;
    EXPECT_NE(text.find(" platform=0x416e64726f6964 av_map_ver= custom=7 av_map_ver=0"), text.npos) << text;
}
