// Content that is fetched from the store, replaced, moved and deleted.
#include <filesystem>

#include "tests/Engine/Extras/Store/TestStore.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/TestVolume.h"
#include "tests/support/card/ReadyCard.h"

namespace fs = std::filesystem;

namespace {

using namespace z48Api;

// Drives a content store against a test server and checks the result in three places: the codes
// returned, the files on disk and the notices the host records. The usual path is to put a product
// on sale, open the store, look up the item, start an operation and hand its immediate code to
// Wait, which gives the final one. Most tests share a fixture that sells version 1.0 of a book and
// watches the folder it is installed in. Files outlive a restart of the engine, so tests also
// place files there by hand and restart to see what is made of them.
constexpr int32_t kBook = 77;

// A guide of some size, of which each version has other bytes.
StoreProduct MakeBook(int32_t minor, size_t size = 300'000) {
    // The file name climbs out of its folder on purpose. The tests expect plain Book.speech to be
    // told and Book_77.speech to be written inside the content folder.
    StoreProduct book{.id = kBook,
                      .folder = 12,
                      .type = 9,
                      .major = 1,
                      .minor = minor,
                      .name = "Book",
                      .fileName = "../../Book.speech"};
    // The fill letter follows the minor version: 0 gives a run of 'a', 1 a run of 'b'. Comparing
    // whole files therefore shows which version is there, and whether two have been mixed.
    book.bytes = StoreServer::Pack(book, std::string(size, static_cast<char>('a' + minor)));
    return book;
}

// Gives each test a store that is already open with version 1.0 of the book on sale but not yet
// fetched. Tests that need another state sell, close and open again themselves.
class DownloadConcurrent : public PlatformTest {
protected:
    DownloadConcurrent() {
        m_test.server.Sell(MakeBook(0));
        // A constructor can't use the ASSERT macros, as they return from the function, so a store
        // that fails to open is reported here and the test still runs.
        EXPECT_EQ(m_test.Open(), 0);
    }
    // A missing file reads as an empty string, so comparing it with a book's bytes fails as a
    // plain mismatch.
    std::string GetContent() const { return Exists("Book_77.speech") ? ReadFile(m_folder / "Book_77.speech") : ""; }
    bool Exists(const char* name) const { return fs::exists(m_folder / name); }

    TestStore m_test;
    // Initialised from m_test, so it has to be declared after it.
    const fs::path m_folder = m_test.owner.folder / "Data/AudioRes";
};

}  // namespace

TEST_F(DownloadConcurrent, PutsContentInItsPlace) {
    CContentStoreItem& item = m_test.GetItem(kBook);
    EXPECT_TRUE(item.CanDownload());
    EXPECT_EQ(item.GetType(), EHumanVoice);
    z48ApiImpl::CStringImpl address, fileName;
    // Asks for address and file name without starting a download. The "../../" of the product's
    // file name must be gone by now.
    EXPECT_EQ(item.GetDownloadInfo(address, fileName, CContentStoreItem::EVersion::EAutomatically), 0);
    EXPECT_EQ(fileName.Text(), z48PWString(u"Book.speech"));
    // Empties the record, so that the comparison after the download sees nothing from before it.
    m_test.owner.Take();
    // Download returns as soon as the work has begun or been refused; Wait takes that code and
    // gives the one the download ends with.
    EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), 0);
    EXPECT_EQ(m_test.owner.Take(), "added 77; ");
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
    EXPECT_TRUE(item.IsContentAvailable());
    EXPECT_EQ(item.Download(&m_test.progress), KUpToDate);
    const HttpPeer::Request request = m_test.server.GetPeer().Requests().back();
    EXPECT_EQ(request.query.substr(0, 14), "item=7&&shop=9");
    // A blank would end the target in an HTTP request line.
    EXPECT_EQ(request.query.find(' '), request.query.npos);
    const std::string told = z48PAString(address.Text()).c_str();
    // Cuts off the last parameter, because the told address and the real request may differ in how
    // they name the version: "a=1&force_minor=0" becomes "a=1". The rest must be equal.
    const auto withoutVersion = [](const std::string& query) { return query.substr(0, query.rfind('&')); };
    EXPECT_EQ(withoutVersion(told.substr(told.find('?') + 1)), withoutVersion(request.query));
    EXPECT_TRUE(told.ends_with("&force_minor=0")) << told;

    // It is there after a restart, without the store.
    m_test.Restart();
    const CContentStoreItem* const installed = m_test.store->GetItems().Find(kBook);
    ASSERT_TRUE(installed);
    EXPECT_TRUE(installed->IsContentAvailable());
    // The store has not been opened since the restart, so the item goes by its file's name,
    // Book_77, and not by the product name Book.
    EXPECT_EQ(installed->GetName().Text(), z48PWString(u"Book_77"));
}

// Whatever becomes of an update, the version that was there stays, and the next try succeeds.
TEST_F(DownloadConcurrent, AFailedUpdateLeavesTheOldVersion) {
    ASSERT_EQ(m_test.Download(kBook), 0);
    const StoreProduct newer = MakeBook(1);
    m_test.server.Sell(newer);
    // Version 1.0 is installed and 1.1 is now on sale. The item is looked up after the store has
    // been opened again, so it belongs to the session that offers the update.
    m_test.store->CloseContentStore();
    ASSERT_EQ(m_test.Open(), 0);
    CContentStoreItem& item = m_test.GetItem(kBook);
    HttpPeer& peer = m_test.server.GetPeer();
    // A well-formed file that belongs to product 78, to be sent in answer to a request for 77.
    StoreProduct other = MakeBook(1);
    other.id = 78;
    // An answer that breaks off ends in KFailed, one that arrives but is not the wanted content in
    // KNotAvailable. The long cut has to stay last: its 100'000 bytes are the part that the checks
    // after the loop go on from.
    const struct {
        const char* fault;
        HttpPeer::Response response;
        int32_t code;
    } cases[] = {
        {"cut before the header", {.body = newer.bytes, .stopAfter = 10}, KFailed},
        {"an error page", {.status = 404, .body = "<html>"}, KNotAvailable},
        {"an error page that claims to be none", {.body = "<html>"}, KNotAvailable},
        {"something else", {.body = StoreServer::Pack(other, "x")}, KNotAvailable},
        {"cut", {.body = newer.bytes, .stopAfter = 100'000}, KFailed},
    };
    for (const auto& [fault, response, code] : cases) {
        // The handler keeps its own copy of the response, which is const inside the lambda, so the
        // file name header is added to a further copy for each request.
        peer.Answer(StoreServer::PathOf(kBook), [&, answer = response](const HttpPeer::Request&) {
            HttpPeer::Response named = answer;
            named.headers.emplace_back("X-Z48-FILENAME", "Book.speech");
            return named;
        });
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), code) << fault;
        EXPECT_EQ(GetContent(), MakeBook(0).bytes) << fault;
        // Once a part of 1.1 lies there, the item itself may stand for that part, and the usable
        // 1.0 is then reached through GetCompleteContent. Either way a whole 1.0 must be found.
        const IExtrasItem* const complete = item.IsContentAvailable() ? &item : item.GetCompleteContent();
        ASSERT_TRUE(complete) << fault;
        EXPECT_EQ(complete->GetClientVersion(), (TVersion{1, 0})) << fault;
        EXPECT_TRUE(complete->IsContentAvailable()) << fault;
    }
    // What has arrived is not fetched again.
    EXPECT_EQ(item.GetAvailableSize(), 100'000);
    // Replaces the faulty handler with the server's regular answer for the book.
    m_test.server.Sell(newer);
    EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), 0);
    // The request goes on after the 100'000 bytes at hand and names the version they belong to:
    // 1.1 is 1 * 65536 + 1 = 65537.
    EXPECT_NE(peer.Requests().back().query.find("&offset=100000&content_ver=65537"), std::string::npos);
    EXPECT_EQ(GetContent(), newer.bytes);
    EXPECT_EQ(item.GetClientVersion(), (TVersion{1, 1}));
    // The new version is whole, so no older one is kept behind it.
    EXPECT_EQ(item.GetCompleteContent(), nullptr);
    EXPECT_FALSE(Exists("Book_77.speech_part"));
}

// The server has another version by now, or none, where the part would go on.
TEST_F(DownloadConcurrent, APartThatTheServerRefusesIsFetchedFromItsBeginning) {
    HttpPeer& peer = m_test.server.GetPeer();
    const std::string bytes = MakeBook(0).bytes;
    // In the first round the refused continuation is followed by a full fetch within the same
    // Download call, which succeeds. In the second the full fetch gets a 503 as well, so the call
    // fails and the 100'000 bytes stay.
    for (const bool isAway : {false, true}) {
        HttpPeer::Response whole{.headers = {{"X-Z48-FILENAME", "Book.speech"}}, .body = bytes, .stopAfter = 100'000};
        peer.Answer(StoreServer::PathOf(kBook), whole);
        CContentStoreItem& item = m_test.GetItem(kBook);
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), KFailed);
        whole.stopAfter = std::string::npos;
        if (isAway) whole.status = 503;
        // The response is captured by value, so the changes to stopAfter and status must be made
        // before this. A request with an offset is one that goes on with a part; any other asks
        // for the whole file.
        peer.Answer(StoreServer::PathOf(kBook), [=](const HttpPeer::Request& request) {
            const bool goesOn = request.query.find("offset=") != request.query.npos;
            return goesOn ? HttpPeer::Response{.status = 404, .body = "no such version"} : whole;
        });
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), isAway ? KNotAvailable : KNoError);
        EXPECT_EQ(item.GetAvailableSize(), isAway ? 100'000 : std::ssize(bytes)) << "the part stays until then";
        // Leaves nothing behind, so that the next round begins without a part.
        EXPECT_EQ(item.DeleteContent(), KNoError);
    }
}

// There was no memory to look at it when the last byte had come.
TEST_F(DownloadConcurrent, WhatHasArrivedIsNotFetchedAgain) {
    CContentStoreItem& item = m_test.GetItem(kBook);
    const HttpPeer& peer = m_test.server.GetPeer();
    // In the first round the arrived bytes turn out to be good, and the second try needs no
    // request. In the second they are refused when looked at again, and exactly one new request
    // must follow.
    for (const bool isWhole : {true, false}) {
        m_test.owner.isMemoryShort = true;
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), KIoError);
        m_test.owner.isMemoryShort = false;
        EXPECT_FALSE(item.IsContentAvailable());
        const size_t requests = peer.Requests().size();
        // What turns out to be damaged is.
        m_test.owner.canUse = isWhole;
        // The host refuses the content until the server has seen a request beyond those counted
        // above. The old bytes are thus rejected and the newly fetched ones accepted.
        if (!isWhole) m_test.progress.action = [&] { m_test.owner.canUse = peer.Requests().size() > requests; };
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), 0);
        // The callback refers to a variable of this round, so it must not outlive it.
        m_test.progress.action = nullptr;
        EXPECT_EQ(peer.Requests().size(), requests + (isWhole ? 0 : 1));
        EXPECT_EQ(GetContent(), MakeBook(0).bytes);
        EXPECT_TRUE(item.IsContentAvailable());
        EXPECT_EQ(item.DeleteContent(), KNoError);
    }
}

// The card has spoilt it.
TEST_F(DownloadConcurrent, WhatCanNotBeUsedAnyMoreMayBeFetchedAgain) {
    ASSERT_EQ(m_test.Download(kBook), 0);
    CContentStoreItem& item = m_test.GetItem(kBook);
    EXPECT_EQ(item.Download(&m_test.progress), KUpToDate);
    std::string spoilt = GetContent();
    // Overwrites 512 bytes from position 1000 with as many others. The file keeps its size, so the
    // size alone can't give the damage away.
    WriteFile(m_folder / "Book_77.speech", spoilt.replace(1000, 512, 512, '\xFF'));
    m_test.owner.canUse = false;
    // With the same version installed, this would be KUpToDate if the host could still use the
    // file, as two lines of this test show. Now a download begins, and the host must accept
    // content again before it ends.
    ASSERT_EQ(item.Download(&m_test.progress), KNoError);
    m_test.owner.canUse = true;
    EXPECT_EQ(m_test.Wait(KNoError), 0);
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
}

TEST_F(DownloadConcurrent, IsPausedAndStopped) {
    HttpPeer& peer = m_test.server.GetPeer();
    // Leaves a download running: the server sends 200'000 of some 300'000 bytes and then hangs.
    // That is about 66 percent, so the wait for 60 percent can end, while the download can't
    // finish by itself.
    const auto beginDownload = [&](CContentStoreItem& item) {
        peer.Answer(StoreServer::PathOf(kBook), {.headers = {{"X-Z48-FILENAME", "Book.speech"}},
                                                 .body = MakeBook(0).bytes,
                                                 .stopAfter = 200'000,
                                                 .stop = HttpPeer::EStop::Hang});
        EXPECT_EQ(item.Download(&m_test.progress), 0);
        EXPECT_EQ(item.Download(&m_test.progress), KInUse);
        while (item.IsDownloading() && item.GetDownloadProgress() < 60) m_test.host.Tick(200);
        // Content can't be deleted while it is being fetched; what is not there at all is reported
        // as such.
        EXPECT_EQ(item.DeleteContent(), item.HasContent() ? KInUse : KNotFound);
        m_test.progress.Take();
    };
    CContentStoreItem& item = m_test.GetItem(kBook);
    // There is no download to stop yet.
    EXPECT_EQ(item.Stop(), KBadArgument);
    beginDownload(item);
    EXPECT_EQ(m_test.Wait(item.Pause(&m_test.progress)), KPaused);
    EXPECT_TRUE(item.HasContent());
    EXPECT_FALSE(item.IsContentAvailable());

    // The part survives the engine, too.
    m_test.Restart();
    ASSERT_EQ(m_test.Open(), 0);
    CContentStoreItem& again = m_test.GetItem(kBook);
    // At 60 percent about 180'000 bytes had come, so the part found after the restart must hold
    // more than 150'000.
    EXPECT_GT(again.GetAvailableSize(), 150'000);
    // Puts the regular answer in place of the one that hangs; otherwise the resumed download would
    // not end.
    m_test.server.Sell(MakeBook(0));
    EXPECT_EQ(m_test.Wait(again.Download(&m_test.progress)), 0);
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
    EXPECT_EQ(again.DeleteContent(), 0);
    EXPECT_FALSE(Exists("Book_77.speech"));
    EXPECT_EQ(again.DeleteContent(), KNotFound);

    // A part of a version that is no longer sold is of no use.
    beginDownload(again);
    EXPECT_EQ(m_test.Wait(again.Pause(&m_test.progress)), KPaused);
    // The part on disk is of 1.0, but the store now offers 1.1. The finished file must consist of
    // 1.1 alone, with nothing of the old part in it.
    m_test.server.Sell(MakeBook(1));
    m_test.store->CloseContentStore();
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.Download(kBook), 0);
    EXPECT_EQ(GetContent(), MakeBook(1).bytes);
    EXPECT_EQ(again.DeleteContent(), 0);
    m_test.server.Sell(MakeBook(0));

    beginDownload(again);
    // Unlike Pause, Stop also removes what has arrived, so the folder ends up empty.
    EXPECT_EQ(m_test.Wait(again.Stop()), KCancelled);
    EXPECT_FALSE(again.HasContent());
    EXPECT_TRUE(fs::is_empty(m_folder));

    // The store may close under a download, and the engine end.
    beginDownload(again);
    m_test.store->CloseContentStore();
    // Closing the store counts as a pause. Nothing is started here: KNoError makes Wait follow the
    // download that is already under way.
    EXPECT_EQ(m_test.Wait(KNoError), KPaused);
    ASSERT_EQ(m_test.Open(), 0);
    // Forgets the requests of earlier sessions, so that the search below sees just those of this
    // one.
    m_test.server.TakeRequests();
    beginDownload(m_test.GetItem(kBook));
    EXPECT_NE(m_test.server.TakeRequests().find("GIS"), std::string::npos) << "each session has its own addresses";
    // Destroys the store object while a download is still running; the test passes if that ends
    // cleanly.
    m_test.store.reset();
}

// What is told to the listener says how it has ended, and what is there afterwards is whole or a part.
TEST_F(DownloadConcurrent, EndsAtAnyMomentAndFromInsideACallback) {
    // A pointer, since the item is looked up again after every round. The deeds capture it by
    // reference and so act on the current one.
    CContentStoreItem* item = &m_test.GetItem(kBook);
    const struct {
        std::function<void()> deed;
        int32_t code;
    } cases[] = {
        {[&] { item->Stop(); }, KCancelled},
        {[&] { item->Pause(&m_test.progress); }, KPaused},
        {[&] { m_test.store->CloseContentStore(); }, KPaused},
    };
    // Each of the three deeds gets eight rounds. The delay before it grows by 300 microseconds a
    // round, from 0 to 6.9 milliseconds, so the deeds meet the download at different stages.
    for (int round = 0; round < 24; ++round) {
        const auto& [deed, code] = cases[round % 3];
        m_test.progress.Take();
        ASSERT_EQ(item->Download(&m_test.progress), KNoError) << round;
        std::this_thread::sleep_for(std::chrono::microseconds(300 * round));
        m_test.progress.action = deed;
        EXPECT_EQ(m_test.Wait(KNoError), code) << round;
        m_test.progress.action = nullptr;
        EXPECT_FALSE(item->IsContentAvailable()) << round;
        // Open is called only if the deed has closed the store.
        EXPECT_TRUE(m_test.store->IsOpen() || m_test.Open() == 0) << round;
        item = &m_test.GetItem(kBook);
    }
    // After all the interruptions an undisturbed download must still give the right bytes,
    // whatever part it starts from.
    EXPECT_EQ(m_test.Wait(item->Download(&m_test.progress)), 0);
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
}

// A new version that this engine can't read does not take the place of the old one. What it can read, but has no use
// for, it deletes itself.
TEST_F(DownloadConcurrent, ContentThatIsOfNoUseIsNotKept) {
    ASSERT_EQ(m_test.Download(kBook), 0);
    m_test.server.Sell(MakeBook(1));
    m_test.store->CloseContentStore();
    ASSERT_EQ(m_test.Open(), 0);
    // The host now refuses whatever it is shown, so 1.1 arrives in full and is still turned down,
    // while the file of 1.0 stays as it was.
    m_test.owner.canUse = false;
    EXPECT_EQ(m_test.Download(kBook), KNotAvailable);
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
    m_test.owner.canUse = true;

    const fs::path map = m_test.owner.folder / "Data/Maps/Wallern_1.cmap";
    // Stands for a host that deletes the new file while reloading and yet reports success: the
    // comma drops the result of remove and returns true.
    m_test.owner.onReload = [&] { return fs::remove(map), true; };
    CContentStoreItem& item = m_test.GetItem(StoreServer::kMap);
    // The second round shows that the first has left nothing behind that would change the outcome.
    for (int i = 0; i < 2; ++i) {
        m_test.owner.Take();
        EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress)), KNotAvailable);
        EXPECT_EQ(m_test.owner.Take(), "added 1; removed 1; ");
        EXPECT_FALSE(item.HasContent());
    }
}

// The host is told of each item that has lost its content, and may close the store then.
TEST_F(DownloadConcurrent, FilesThatHaveGoneAreForgotten) {
    ASSERT_EQ(m_test.Download(kBook), 0);
    ASSERT_EQ(m_test.Download(StoreServer::kVoice), 0);
    m_test.owner.Take();
    // The store is closed from inside the notice itself, while the call that caused it is still at
    // work.
    m_test.owner.onRemoved = [&] { m_test.store->CloseContentStore(); };
    fs::remove(m_folder / "Book_77.speech");
    // The file was removed behind the engine's back. There is nothing to delete, but the loss is
    // noticed and the host is told of it.
    EXPECT_EQ(m_test.store->GetItems().Find(kBook)->DeleteContent(), KNotFound);
    EXPECT_EQ(m_test.owner.Take(), "removed 77; ");

    m_test.owner.onRemoved = nullptr;
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.Download(kBook), 0);
    m_test.owner.Take();
    m_test.owner.onRemoved = [&] { m_test.store->CloseContentStore(); };
    fs::remove_all(m_folder);
    m_test.store->GetItems().PruneMissingItems();
    // Both items are reported, although the notice for the first has already closed the store.
    EXPECT_EQ(m_test.owner.Take(), "removed 22; removed 77; ");
}

TEST_F(DownloadConcurrent, TellsOfAFullCard) {
    // 262'144 bytes, too few for a book of more than 300'000.
    TestVolume volume(256 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, card{z48PATextRef(volume / "")};
    // The first path is the primary storage, the phone, and the second the secondary one, the
    // card.
    z48Platform::GetSystem()->SetAppResBasePaths(phone, card);
    CContentStoreItem& item = m_test.GetItem(kBook);
    using EVersion = IContentStoreItem::EVersion;
    const auto download = [&](TDataSavePolicy policy) {
        return m_test.Wait(item.Download(&m_test.progress, EVersion::EAutomatically, policy));
    };
    // This policy allows the card alone, so the download fails and leaves no part; SecondaryFirst
    // below falls back to the phone.
    EXPECT_EQ(download(TDataSavePolicy::Secondary), KStorageFull);
    EXPECT_FALSE(item.HasContent());
    EXPECT_EQ(download(TDataSavePolicy::SecondaryFirst), 0) << "the phone has room";
    EXPECT_EQ(item.GetStorage(), IExtrasItem::EStorage::Primary);
    EXPECT_EQ(item.MoveContent(IExtrasItem::EStorage::Secondary, &m_test.progress), KStorageFull);
}

TEST_F(DownloadConcurrent, MovesToTheOtherStorage) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    ASSERT_EQ(m_test.Download(kBook), 0);
    CContentStoreItem& item = m_test.GetItem(kBook);
    using EStorage = IExtrasItem::EStorage;
    // Moving to where it already lies is refused, and so is a target that is not one of the two
    // storages.
    EXPECT_EQ(item.MoveContent(EStorage::Primary, &m_test.progress), KAlreadyExists);
    EXPECT_EQ(item.MoveContent(EStorage::Only, &m_test.progress), KBadArgument);
    ASSERT_EQ(item.MoveContent(EStorage::Secondary, &m_test.progress), KNoError);
    // The move runs on after MoveContent has returned, and the item is in use until it ends.
    EXPECT_EQ(item.Download(&m_test.progress), KInUse);
    EXPECT_EQ(m_test.Wait(KNoError), 0);
    EXPECT_EQ(item.GetStorage(), EStorage::Secondary);
    EXPECT_FALSE(Exists("Book_77.speech"));
    EXPECT_EQ(ReadFile(card / "Data/AudioRes/Book_77.speech"), MakeBook(0).bytes);
    EXPECT_EQ(item.CancelMove(&m_test.progress), KBadArgument);
    // One notice comes from the download, the other from the move. A move is not announced as a
    // removal.
    EXPECT_EQ(m_test.owner.Take(), "added 77; added 77; ") << "it is somewhere else";
}

// The engine was ended, or the card pulled out, in the middle of a copy. The whole one stays, whatever its version.
TEST_F(DownloadConcurrent, HalfACopyHidesNothing) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    ASSERT_EQ(m_test.Download(kBook), 0);
    // Puts the same debris in both storages. The first 1000 bytes hold the whole header, so the
    // copies claim to be 1.1 though most of their content is missing. Their names sort before and
    // after Book_77.speech, so neither position may let them win over the whole 1.0.
    for (const fs::path& root : {m_folder, fs::path(card / "Data/AudioRes")}) {
        fs::create_directories(root);
        WriteFile(root / "Book_77.speech.~unfinished~", MakeBook(0).bytes.substr(0, 1000));
        WriteFile(root / "A copy.speech", MakeBook(1).bytes.substr(0, 1000));
        WriteFile(root / "The copy.speech", MakeBook(1).bytes.substr(0, 1000));
    }
    m_test.Restart();
    const CContentStoreItem* const item = m_test.store->GetItems().Find(kBook);
    ASSERT_TRUE(item);
    EXPECT_TRUE(item->IsContentAvailable());
    EXPECT_EQ(item->GetClientVersion(), (TVersion{1, 0}));
    EXPECT_EQ(GetContent(), MakeBook(0).bytes);
    EXPECT_FALSE(Exists("Book_77.speech.~unfinished~"));
}

// The engine was ended between the copy and the end of the old file.
TEST_F(DownloadConcurrent, WhatWasMovedByHalfIsDeletedWhole) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    ASSERT_EQ(m_test.Download(kBook), 0);
    const fs::path copy = card / "Data/AudioRes/Book_77.speech";
    // fs::copy doesn't create missing folders.
    fs::create_directories(copy.parent_path());
    fs::copy(m_folder / "Book_77.speech", copy);
    m_test.Restart();
    // One call must remove the file from both storages; a copy left over would bring the content
    // back at the next start.
    EXPECT_EQ(m_test.store->GetItems().Find(kBook)->DeleteContent(), KNoError);
    EXPECT_FALSE(Exists("Book_77.speech") || fs::exists(copy));
}

// A part of a version that is no longer sold lies there. What replaces it goes to the other storage.
TEST_F(DownloadConcurrent, AnOldPartHidesNothing) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    const std::string part = m_folder / "Book_77.speech_part";
    // A part of 1.0 with 1000 bytes on the phone. The server sells 1.1 before the restart, so this
    // part can't be continued.
    WriteFile(part, MakeBook(0).bytes.substr(0, 1000));
    m_test.server.Sell(MakeBook(1));
    m_test.Restart();
    ASSERT_EQ(m_test.Open(), 0);
    CContentStoreItem& item = m_test.GetItem(kBook);
    EXPECT_EQ(item.GetAvailableSize(), 1000);
    using EVersion = IContentStoreItem::EVersion;
    // The new version goes to the card, while the part it makes useless lies on the phone and has
    // to be deleted there.
    EXPECT_EQ(m_test.Wait(item.Download(&m_test.progress, EVersion::ELatest, TDataSavePolicy::Secondary)), 0);
    EXPECT_TRUE(item.IsContentAvailable());
    EXPECT_EQ(item.GetClientVersion(), (TVersion{1, 1}));
    EXPECT_EQ(ReadFile(card / "Data/AudioRes/Book_77.speech"), MakeBook(1).bytes);
    EXPECT_FALSE(fs::exists(part));
}

TEST_F(DownloadConcurrent, TakesFilesOfTheHost) {
    const std::string file = m_test.owner.folder / "new.speech";
    const z48PWString path{z48PATextRef(file)};
    CContentItems& items = m_test.store->GetItems();
    WriteFile(file, "no content");
    // What is not content is refused and left with the host. A file that is accepted is moved, so
    // it disappears from its old place.
    EXPECT_EQ(items.ImportContentFile(path), KBadArgument);
    EXPECT_TRUE(fs::exists(file));
    // Ends with 0 after 2 on purpose: a file the host hands over replaces the installed one even
    // if its version is lower.
    for (int32_t minor : {1, 2, 0}) {
        WriteFile(file, MakeBook(minor).bytes);
        EXPECT_EQ(items.ImportContentFile(path), KNoError);
        EXPECT_FALSE(fs::exists(file));
        EXPECT_EQ(ReadFile(m_folder / "new.speech"), MakeBook(minor).bytes);
        EXPECT_EQ(items.Find(kBook)->GetClientVersion(), (TVersion{1, static_cast<uint16_t>(minor)}));
    }
    // It is the only one then, whatever else was there.
    WriteFile(m_folder / "newer.speech_part", MakeBook(3).bytes.substr(0, 1000));
    m_test.Restart();
    // The item now stands for the part of 1.3, with the whole 1.0 from the last import behind it.
    ASSERT_TRUE(m_test.store->GetItems().Find(kBook)->GetCompleteContent());
    // The file is complete despite its ending. It is installed as new.speech, without "_part", and
    // the part of 1.3 is cleared away, so one file remains.
    WriteFile(file + "_part", MakeBook(0).bytes);
    EXPECT_EQ(m_test.store->GetItems().ImportContentFile(path + u"_part"), KNoError);
    EXPECT_TRUE(m_test.store->GetItems().Find(kBook)->IsContentAvailable());
    EXPECT_EQ(std::distance(fs::directory_iterator(m_folder), {}), 1);
    EXPECT_TRUE(Exists("new.speech"));

    // Of two versions the newer one stays.
    WriteFile(m_folder / "newest.speech", MakeBook(3).bytes);
    m_test.Restart();
    EXPECT_EQ(m_test.store->GetItems().Find(kBook)->GetClientVersion(), (TVersion{1, 3}));
    EXPECT_FALSE(Exists("new.speech"));

    // One that had all arrived when the engine was ended is put in its place.
    WriteFile(m_folder / "newest.speech_part", MakeBook(4).bytes);
    // The bytes are whole, so the restart drops the "_part" and puts 1.4 in the place of the 1.3
    // that had the same name.
    m_test.Restart();
    EXPECT_EQ(m_test.store->GetItems().Find(kBook)->GetClientVersion(), (TVersion{1, 4}));
    EXPECT_EQ(ReadFile(m_folder / "newest.speech"), MakeBook(4).bytes);

    fs::remove(m_folder / "newest.speech");
    m_test.store->GetItems().PruneMissingItems();
    EXPECT_EQ(m_test.owner.Take(), "removed 77; ");
    EXPECT_FALSE(m_test.store->GetItems().Find(kBook)->HasContent());
}

// The other storage has it already.
TEST_F(DownloadConcurrent, WhatIsTakenAgainIsThereOnce) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    ASSERT_EQ(m_test.Download(kBook), 0);
    const std::string file = m_test.owner.folder / "Book_77.speech";
    fs::copy(m_folder / "Book_77.speech", file);
    // Decides which storage an imported file goes to. The content is on the phone already, so
    // taking it to the card must remove the phone's copy.
    m_test.owner.policy = TDataSavePolicy::Secondary;
    CContentItems& items = m_test.store->GetItems();
    EXPECT_EQ(items.ImportContentFile(z48PWString(z48PATextRef(file))), KNoError);
    EXPECT_EQ(ReadFile(card / "Data/AudioRes/Book_77.speech"), MakeBook(0).bytes);
    EXPECT_FALSE(Exists("Book_77.speech"));
    EXPECT_TRUE(items.Find(kBook)->IsContentAvailable());
}

TEST_F(DownloadConcurrent, ContentsOfOneNameLieSideBySide) {
    TempFolder card;
    const z48PWString phone{z48PATextRef(m_test.owner.folder / "")}, second{z48PATextRef(card / "")};
    z48Platform::GetSystem()->SetAppResBasePaths(phone, second);
    const std::string file = m_test.owner.folder / "new.speech";
    const z48PWString path{z48PATextRef(file)};
    CContentItems& items = m_test.store->GetItems();
    // Imports a file that has the same name each time but another product id. Its content is that
    // id, so the files can be told apart afterwards.
    const auto take = [&](int32_t id, TDataSavePolicy policy) {
        StoreProduct book = MakeBook(0);
        book.id = id;
        WriteFile(file, StoreServer::Pack(book, std::to_string(id)));
        m_test.owner.policy = policy;
        EXPECT_EQ(items.ImportContentFile(path), KNoError);
    };
    take(1, TDataSavePolicy::Primary);
    take(2, TDataSavePolicy::Primary);
    take(3, TDataSavePolicy::Secondary);
    // The third had the card to itself; only the move brings it to a folder where the other two
    // already are. It must not overwrite either of them.
    EXPECT_EQ(m_test.Wait(items.Find(3)->MoveContent(IExtrasItem::EStorage::Primary, &m_test.progress)), 0);
    m_test.Restart();
    for (const int32_t id : {1, 2, 3}) {
        const CContentStoreItem* const item = m_test.store->GetItems().Find(id);
        ASSERT_TRUE(item) << id;
        const std::string content = ReadFile(z48PAString(item->GetInstalledPath().Text()).c_str());
        // The content proper begins at byte 64, after the header that Pack writes; for product 2
        // the rest is "2".
        EXPECT_EQ(content.substr(64), std::to_string(id));
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(m_folder), {}), 3);
}

TEST_F(DownloadConcurrent, ShowsAPreview) {
    const std::string picture = ReadFile(GetSampleCardPath("Data/kvo/wendmark.png"));
    StoreProduct book = MakeBook(0);
    // Not a picture, so the preview must be refused after it has been fetched.
    book.preview = "<html>";
    m_test.server.Sell(book);
    CContentStoreItem& item = m_test.GetItem(kBook);
    EXPECT_TRUE(item.HasPreview());
    EXPECT_FALSE(item.IsImagePreviewAvailable());
    EXPECT_EQ(m_test.Wait(item.DownloadPreview(&m_test.progress)), KNotAvailable);
    EXPECT_FALSE(item.IsImagePreviewAvailable());

    book.preview = picture;
    m_test.server.Sell(book);
    const std::string file = m_test.owner.folder / "Data/Previews/77.png";
    // Each round ends by cutting the file in half. The second download must therefore fetch it
    // again instead of answering KAlreadyExists, as it does for a whole picture.
    for (const char* what : {"new", "again, as the card has spoilt it"}) {
        EXPECT_EQ(m_test.Wait(item.DownloadPreview(&m_test.progress)), 0) << what;
        EXPECT_TRUE(item.IsImagePreviewAvailable());
        EXPECT_FALSE(item.IsAudioPreviewAvailable());
        EXPECT_EQ(item.DownloadPreview(&m_test.progress), KAlreadyExists);
        EXPECT_EQ(ReadFile(file), picture);
        WriteFile(file, picture.substr(0, picture.size() / 2));
    }
}

// A process installs one version after another and is killed at any moment: the next one finds one of them, whole.
TEST(Download, KilledOnesLeaveAWholeVersion) {
    TestPlatform platform;
    TempFolder folder;
    std::unique_ptr<TestStore> test;  // lives in the child
    int32_t minor = 0;
    const std::string installed = folder / "installed";
    const auto takeOver = [&](TestStore& store) {
        // The child's storage folder is its own: the content goes on in the common one.
        fs::create_directories(installed);
        // The link can't be created while a folder of that name exists. The restart afterwards
        // makes the engine read what lies in the common folder.
        fs::remove_all(store.owner.folder / "Data/AudioRes");
        fs::create_directory_symlink(installed, store.owner.folder / "Data/AudioRes");
        store.Restart();
    };
    for (int round = 0; round < 8; ++round) {
        constexpr int kStretch = 40;  // over all of a download
        // The moment of the kill moves on by 40 with each round, from 0 to 280, to hit different
        // steps of download and installation.
        RepeatAndKill(round * kStretch, [&] {
            if (!test) {
                test = std::make_unique<TestStore>();
                takeOver(*test);
                const CContentStoreItem* const item = test->store->GetItems().Find(kBook);
                // Goes on from the version found on disk, so that the next one sold is newer and
                // is really fetched.
                minor = item ? item->GetClientVersion().minor : 0;
            }
            test->server.Sell(MakeBook(++minor, 100'000));
            return test->Open() == 0 && test->Download(kBook) == 0;
        });
        TestStore next;
        takeOver(next);
        const CContentStoreItem* item = next.store->GetItems().Find(kBook);
        ASSERT_TRUE(item) << "round " << round;
        // The item may stand for a part that the killed process left; the whole version is then
        // behind it.
        if (!item->IsContentAvailable()) item = item->GetCompleteContent();
        ASSERT_TRUE(item && item->IsContentAvailable()) << "round " << round;
        const std::string path = z48PAString(item->GetInstalledPath().Text()).c_str();
        // The expected bytes are made from the version the file claims, so a file mixed from two
        // versions, or cut short, does not match.
        EXPECT_EQ(ReadFile(path), MakeBook(item->GetClientVersion().minor, 100'000).bytes) << "round " << round;
    }
}
