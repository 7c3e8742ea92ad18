/*
 * Runs real downloads against a local HTTP peer and checks the end code, the final file and the
 * part file beside it. The listener hears nothing by itself: reports arrive when the test ticks
 * the host's timer, so TDownloader ticks until the job no longer runs and then picks out the last
 * "complete" call. The fixture supplies the request, the peer and a temporary folder, whose maps
 * subfolder receives the files. Later tests add full storage, refused memory, cancelling, hooks
 * and a process that is killed in the middle.
 */
#include "Platform/Internet/HttpDownload.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <memory>
#include <thread>

#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/HttpPeer.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"
#include "tests/support/TestVolume.h"

namespace fs = std::filesystem;

namespace {

// Numbers that wrap at 32 bits, written one after the other: 0, 2654435761, 1013904226 and so on.
// The text is the same in each run but does not simply repeat one pattern, so bytes written at a
// wrong offset show up in a comparison.
std::string Map(size_t size) {
    std::string bytes;
    for (uint32_t i = 0; bytes.size() < size; ++i) bytes += std::to_string(i * 2654435761u);
    return bytes.substr(0, size);
}

// Runs downloads as the engine does: the test ticks the timer.
class TDownloader {
public:
    // Starts one and ticks until its end has been told.
    std::string Run(const z48PHttpDownload::TRequest& request) {
        EXPECT_EQ(job.Start(&progress, request), 0);
        return Finish();
    }
    std::string Finish() {
        // The job counts as running until its end has been told, and that takes a tick. Without
        // ticks this loop would not end.
        while (job.IsRunning()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            host.Tick(200);
        }
        const std::string calls = progress.Take();
        const size_t last = calls.rfind("complete");
        // Each call is followed by "; ", which the 2 cuts off: "start 0; complete 0 -; " becomes
        // "complete 0 -". Earlier calls are dropped.
        return calls.substr(last, calls.size() - 2 - last);
    }
    // Ticks until the listener has heard that.
    void TickUntil(const std::string& call) {
        // Collects the calls, since each Take hands over only what is new. What is heard here is
        // gone for a later Take or Finish.
        for (std::string calls; calls.find(call) == std::string::npos; calls += progress.Take()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            host.Tick(200);
        }
    }

    // Declared before the job and so destroyed after it: the job needs its timer and its listener
    // to the last.
    TestHost host;
    TestProgress progress;
    z48PHttpDownload job;
};

class HttpDownloadConcurrent : public PlatformTest {
protected:
    // The file becomes maps/a.map, and until it is whole it grows as maps/a.map_part. The offset
    // only tells the server where to go on; the caller has to take it from the part's size.
    z48PHttpDownload::TRequest Request(const std::string& path, int64_t offset = 0) const {
        z48PHttpDownload::TRequest request;
        request.url.Assign(m_peer.Url(path));
        request.folder.AssignA(m_folder / "maps");
        request.fileName.Assign(u"a.map");
        request.partSuffix.Assign(u"_part");
        request.offset = offset;
        return request;
    }
    bool Exists(const std::string& name) const { return fs::exists(m_folder / ("maps/" + name)); }
    std::string Content(const std::string& name) const { return ReadFile(m_folder / ("maps/" + name)); }
    void Put(const std::string& name, const std::string& bytes) const {
        fs::create_directories(m_folder / "maps");
        WriteFile(m_folder / ("maps/" + name), bytes);
    }

    HttpPeer m_peer;
    TempFolder m_folder;
    TDownloader m_downloader;
    const std::string m_map = Map(300'000);
};

// Atomic because fsync may be called on another thread than the one that sets it.
std::atomic<bool> g_losesWrites = false;

}  // namespace

// In place of the system's: some storages tell only here that there was no room.
extern "C" int fsync(int file) {
    // The direct system call goes past this definition; calling fsync here would only call itself.
    if (!g_losesWrites) return static_cast<int>(syscall(SYS_fsync, file));
    errno = ENOSPC;
    return -1;
}

TEST_F(HttpDownloadConcurrent, GoesOnWhereItWasCut) {
    const HttpPeer::Handler file = HttpPeer::File(m_map);
    for (bool preallocate : {false, true}) {
        // The first three answers break off after about 70,000 bytes and the fourth runs to the
        // end, so 300,000 bytes take four requests.
        size_t cuts = 3;
        m_peer.Answer("/map", [&](const HttpPeer::Request& request) {
            HttpPeer::Response response = file(request);
            if (cuts-- > 0) response.stopAfter = 70'000 + cuts;
            return response;
        });
        for (int attempt = 0; attempt < 3; ++attempt) {
            z48PHttpDownload::TRequest request =
                Request("/map", Exists("a.map_part") ? Content("a.map_part").size() : 0);
            // Reserving the room in advance must not show in the part's size, because the next
            // offset is taken from it.
            request.preallocate = preallocate;
            EXPECT_EQ(m_downloader.Run(request), "complete -1 -");
            EXPECT_FALSE(Exists("a.map"));
            const std::string part = Content("a.map_part");
            // Each attempt has to add to what the earlier ones left: after the third, more than
            // 140,000 bytes.
            EXPECT_GT(part.size(), 70'000u * attempt);
            EXPECT_EQ(part, m_map.substr(0, part.size())) << "nothing but what has arrived";
        }
        EXPECT_EQ(m_downloader.Run(Request("/map", Content("a.map_part").size())), "complete 0 -");
        EXPECT_EQ(Content("a.map"), m_map);
        EXPECT_FALSE(Exists("a.map_part"));
        EXPECT_EQ(m_downloader.job.GetFilePath(), z48PWString(m_folder / "maps/a.map"));
        // The next round expects that no finished file exists while its attempts are cut.
        fs::remove(m_folder / "maps/a.map");
    }
}

TEST_F(HttpDownloadConcurrent, TheServerSaysWhereItGoesOn) {
    // The server goes on at 100,000 although 200,000 was asked for. Its bytes have to be written
    // from there, over the good ones and over the leftovers behind them.
    Put("a.map_part", m_map.substr(0, 200'000) + "left over from another attempt");
    const std::string size = std::to_string(m_map.size());
    m_peer.Answer("/map",
                  {.headers = {{"X-Z48-OFFSET", "100000"}, {"X-Z48-FINAL-SIZE", size}}, .body = m_map.substr(100'000)});
    EXPECT_EQ(m_downloader.Run(Request("/map", 200'000)), "complete 0 -");
    EXPECT_EQ(Content("a.map"), m_map);

    m_peer.Answer("/whole", {.body = m_map});
    // The part is longer than the map. An answer from the beginning has to replace it all, with no
    // x left behind byte 300,000.
    Put("a.map_part", std::string(400'000, 'x'));
    EXPECT_EQ(m_downloader.Run(Request("/whole", 400'000)), "complete 0 -") << "it does not know ranges";
    EXPECT_EQ(Content("a.map"), m_map);

    Put("a.map_part", m_map);
    m_peer.Answer("/end", {.status = 206, .headers = {{"X-Z48-OFFSET", size}, {"X-Z48-FINAL-SIZE", size}}});
    EXPECT_EQ(m_downloader.Run(Request("/end", m_map.size())), "complete 0 -") << "nothing was missing but the move";
    EXPECT_EQ(Content("a.map"), m_map);

    // With 5 bytes on disk and an answer that begins at 100,000, the bytes between would never
    // arrive, so the download is refused.
    Put("a.map_part", "short");
    EXPECT_EQ(m_downloader.Run(Request("/map", 5)), "complete -6 -") << "a gap would stay";
    EXPECT_EQ(Content("a.map"), m_map);
}

TEST_F(HttpDownloadConcurrent, FailuresLeaveTheOldFile) {
    // Its certificate is not one that the client knows, so the transfer fails before any content
    // arrives.
    HttpPeer untrusted(HttpPeer::EKind::Tls);
    untrusted.Answer("/map", {.body = m_map});
    m_peer.Answer("/moved", {.status = 302, .headers = {{"Location", "/map"}}});
    m_peer.Answer("/moved-page", {.status = 301, .headers = {{"Location", "/map"}}, .body = "moved"});
    m_peer.Answer("/cut", {.body = m_map, .stopAfter = 1000});
    m_peer.Answer("/empty", {.body = ""});
    m_peer.Answer("/unknown-length", {.headers = {{"Connection", "close"}}, .body = "abc"});
    const struct {
        std::string url;
        const char* end;
    } cases[] = {
        {untrusted.Url("/map"), "complete -1 -"},      {m_peer.Url("/moved"), "complete -21 -"},
        {m_peer.Url("/moved-page"), "complete -21 -"}, {m_peer.Url("/missing"), "complete -21 -"},
        {m_peer.Url("/cut"), "complete -1 -"},         {m_peer.Url("/unknown-length"), "complete -27 -"},
        {m_peer.Url("/empty"), "complete -27 -"},      {"http://127.0.0.1:1/", "complete -24 -"},
    };
    Put("a.map", "old");
    for (const auto& c : cases) {
        // Without a suffix there is no separate name for the part, and the old file must survive a
        // failure all the same.
        for (const char16_t* suffix : {u"_part", u""}) {
            z48PHttpDownload::TRequest request = Request("");
            request.url.Assign(c.url);
            request.partSuffix.Assign(suffix);
            EXPECT_EQ(m_downloader.Run(request), c.end) << c.url;
            EXPECT_EQ(Content("a.map"), "old") << c.url;
            fs::remove(m_folder / "maps/a.map_part");
            // Only the old a.map may remain once the part is removed, so no helper file under
            // another name is left either.
            EXPECT_EQ(std::distance(fs::directory_iterator(m_folder / "maps"), {}), 1) << c.url;
        }
    }
}

TEST_F(HttpDownloadConcurrent, AFullVolumeIsTold) {
    // 262,144 bytes, less than the 300,000 of the map, so the volume really does run full.
    TestVolume volume(256 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    z48PHttpDownload::TRequest request = Request("/map");
    request.folder.AssignA(volume / "");
    WriteFile(volume / "a.map", "old");
    m_peer.Answer("/map", {.body = m_map});
    // Seen before it begins: what the engine needs stays free.
    z48PSystem::OverrideFreeSpace(z48PSystem::kSpaceToLeave + std::ssize(m_map) - 1);
    EXPECT_EQ(m_downloader.Run(request), "complete -9 -");
    EXPECT_FALSE(fs::exists(volume / "a.map_part"));

    // Pretends that there is plenty of room, so the check in advance passes and the error comes
    // from writing.
    z48PSystem::OverrideFreeSpace(1 << 30);
    for (bool preallocate : {false, true}) {
        request.preallocate = preallocate;
        EXPECT_EQ(m_downloader.Run(request), "complete -9 -") << "it fills up on the way";
        EXPECT_EQ(ReadFile(volume / "a.map"), "old");
        const std::string part = ReadFile(volume / "a.map_part");
        EXPECT_EQ(part, m_map.substr(0, part.size()));
    }
    // Ends the pretence, which is set by a static call and is not tied to the objects of this
    // test.
    z48PSystem::OverrideFreeSpace(-1);
}

TEST_F(HttpDownloadConcurrent, WhatTheStorageHasLostIsNotWhole) {
    m_peer.Answer("/map", {.body = m_map});
    // Every write succeeds and only the final flush reports the lack of room. The part must then
    // be empty, since a later attempt would otherwise build on bytes that may not be on the
    // storage.
    g_losesWrites = true;
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete -9 -");
    g_losesWrites = false;
    EXPECT_EQ(Content("a.map_part"), "");
    EXPECT_FALSE(Exists("a.map"));
}

TEST_F(HttpDownloadConcurrent, TheServerNamesOnlyTheFile) {
    const struct {
        const char* name;
        const char* file;  // none: refused
    } cases[] = {{"maps/Europe.map", "Europe_42.map"},
                 {"../../Europe.map", "Europe_42.map"},
                 {"noext", "noext_42."},
                 {"..\\Europe.map", nullptr},
                 {"..", nullptr},
                 {"maps/", nullptr},
                 {"a.b\\c", nullptr},
                 {"", nullptr}};
    // The tag goes before the extension: Europe.map becomes Europe_42.map, and a name without
    // extension gets "_42." at its end.
    m_downloader.job.SetNameTag(u"42");
    for (const auto& c : cases) {
        m_peer.Answer("/map", {.headers = {{"X-Z48-FILENAME", c.name}}, .body = "map"});
        z48PHttpDownload::TRequest request = Request("/map");
        // Only without a name of its own does the request take the one from the server. Folders
        // before a slash are dropped; a backslash, "..", or nothing after the last slash refuses
        // the download.
        request.fileName.Clear();
        EXPECT_EQ(m_downloader.Run(request), c.file ? "complete 0 -" : "complete -6 -") << c.name;
        std::vector<std::string> files;
        // Searches the whole temporary folder, so a file that landed beside maps would be found
        // too.
        for (const auto& entry : fs::recursive_directory_iterator(m_folder.Path())) {
            if (entry.is_regular_file()) files.push_back(entry.path().lexically_relative(m_folder / "maps"));
        }
        EXPECT_EQ(files, c.file ? std::vector<std::string>{c.file} : std::vector<std::string>()) << c.name;
        fs::remove_all(m_folder / "maps");
    }
}

TEST_F(HttpDownloadConcurrent, CancellingKeepsOrDeletesThePart) {
    // Half of the map arrives and then nothing more, which holds the progress at 50 until the test
    // cancels.
    m_peer.Answer("/hang", {.body = m_map, .stopAfter = 150'000, .stop = HttpPeer::EStop::Hang});
    for (bool deletePart : {false, true}) {
        ASSERT_EQ(m_downloader.job.Start(&m_downloader.progress, Request("/hang")), 0);
        // The refused second start must leave the first download as it is; the progress below
        // still comes from that one.
        EXPECT_EQ(m_downloader.job.Start(&m_downloader.progress, Request("/hang")), httpBusy);
        m_downloader.TickUntil("progress 50");
        EXPECT_EQ(m_downloader.job.GetProgress(), 50);
        m_downloader.job.Cancel(deletePart, true);
        // What happens to the part is settled when Cancel returns, before any tick. The listener
        // hears of the end only in Finish.
        EXPECT_EQ(Exists("a.map_part"), !deletePart);
        EXPECT_EQ(m_downloader.Finish(), deletePart ? "complete -3 -" : "complete -34 -");
        EXPECT_EQ(m_downloader.job.GetFilePath().IsEmpty(), deletePart);
    }
}

TEST_F(HttpDownloadConcurrent, TellsHowItGoes) {
    m_peer.Answer("/map", {.body = m_map, .stopAfter = 100'000, .stop = HttpPeer::EStop::Hang});
    m_downloader.job.Start(&m_downloader.progress, Request("/map"));
    // Waits until the peer has the request before the first tick, so the start is reported while
    // the download is under way.
    ASSERT_TRUE(m_peer.WaitForRequests(1));
    std::string first;
    for (; first.empty(); first = m_downloader.progress.Take()) m_downloader.host.Tick(200);
    EXPECT_EQ(first, "start 1; ");
    m_downloader.TickUntil("progress 33");
    // Nothing has arrived since the last report, so a tick alone must not repeat the 33.
    m_downloader.host.Tick(200);
    EXPECT_EQ(m_downloader.progress.Take(), "") << "no news";
    m_downloader.job.Cancel(true, true);
    m_downloader.Finish();

    // No tick happens until the download is cancelled, so a single tick has to tell both the start
    // and the end, in this order.
    m_peer.Answer("/quick", {.body = "x"});
    m_downloader.job.Start(&m_downloader.progress, Request("/quick"));
    while (!Exists("a.map_part") || Content("a.map_part").empty()) std::this_thread::yield();
    m_downloader.job.Cancel(false, true);
    m_downloader.host.Tick(200);
    EXPECT_EQ(m_downloader.progress.Take(), "start 0; complete -34 -; ") << "over before the first report";
}

TEST_F(HttpDownloadConcurrent, TellsTheEndAlsoToWhoHadNoMemoryForTheStart) {
    // Fails only once: the action removes itself before it throws, so the listener can hear the
    // end in a later call. The start is not told again.
    m_downloader.progress.action = [this] {
        m_downloader.progress.action = nullptr;
        throw std::bad_alloc();
    };
    m_downloader.job.Start(&m_downloader.progress, Request("/map"));
    m_downloader.job.Cancel(true, true);
    for (int i = 0; i < 2; ++i) m_downloader.host.Tick(200);
    EXPECT_EQ(m_downloader.progress.Take(), "start 0; complete -3 -; ");
}

TEST_F(HttpDownloadConcurrent, EndsAlsoWithoutMemory) {
    m_peer.Answer("/map", HttpPeer::File(m_map));
    const z48PHttpDownload::TRequest request = Request("/map");
    bool isRefused = true;
    // Each round refuses one allocation, one place later than the round before. If a download
    // makes 40 requests, the rounds with 0 to 39 granted meet the refusal, and the one with 40
    // sees none and ends the loop.
    for (int64_t granted = 0; isRefused; ++granted) {
        const HeapRefusal refusal(granted, 1);
        const HeapRequests requests;
        const int32_t code = m_downloader.job.Start(&m_downloader.progress, request);
        // After a good start the end must be told even when memory ran out on the way, or Finish
        // would wait forever.
        if (code == 0) m_downloader.Finish();
        EXPECT_TRUE(code == 0 || code == httpOutOfMemory) << code;
        EXPECT_FALSE(m_downloader.job.IsRunning());
        isRefused = requests.GetCount() > granted;
    }
    EXPECT_EQ(m_downloader.Run(request), "complete 0 -");
}

TEST_F(HttpDownloadConcurrent, AReplacedFileIsGivenUpFirst) {
    struct THook : IReplaceHook {
        void OnReplace(const z48PWString& path) override { replaced.Assign(path); }
        z48PWString replaced;
    } hook;
    m_downloader.job.SetReplaceHook(&hook);
    m_peer.Answer("/map", {.body = m_map});
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete 0 -");
    EXPECT_TRUE(hook.replaced.IsEmpty());
    // An open reader of the old file. The download has to call the hook and close this handle
    // before it puts the new file in place.
    z48PBinFile open(z48PWString(m_folder / "maps/a.map"), z48PBinFile::ReadOnly);
    m_peer.Answer("/map", {.body = "new"});
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete 0 -");
    EXPECT_EQ(hook.replaced, z48PWString(m_folder / "maps/a.map"));
    EXPECT_FALSE(open.IsOpen());
    EXPECT_EQ(Content("a.map"), "new");
}

TEST_F(HttpDownloadConcurrent, WhatCanNotBeLookedAtNowIsNotDeleted) {
    struct THook : IReplaceHook {
        bool Accepts(const z48PWString&) override {
            // Tells the download that the hook failed for want of memory and did not judge the
            // file. The part then stays and the code is -6; a real refusal deletes it and gives
            // -21.
            if (isMemoryShort) z48PRetry::NoteRefusal();
            return false;
        }
        void OnReplace(const z48PWString&) override {}
        bool isMemoryShort = true;
    } hook;
    m_downloader.job.SetReplaceHook(&hook);
    m_peer.Answer("/map", {.body = m_map});
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete -6 -");
    EXPECT_EQ(Content("a.map_part"), m_map);
    hook.isMemoryShort = false;
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete -21 -");
    EXPECT_FALSE(Exists("a.map_part"));
}

TEST_F(HttpDownloadConcurrent, GoesOnWhileTheEngineIsSuspended) {
    const z48PWString storage(m_folder / "");
    // Makes the temporary folder the application's storage, so that the download's files lie where
    // the engine keeps its own.
    ASSERT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(storage, storage));
    const std::string map = Map(5'000'000);
    m_peer.Answer("/map", {.body = map});
    m_downloader.job.Start(&m_downloader.progress, Request("/map"));
    for (std::string calls; calls.find("complete") == std::string::npos; calls += m_downloader.progress.Take()) {
        // Suspends again before each tick, so that it meets the download at many points of its
        // 5,000,000 bytes.
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        m_downloader.host.Tick(200);
    }
    EXPECT_EQ(Content("a.map"), map);
}

TEST_F(HttpDownloadConcurrent, TheNextOneMayStartFromTheEndOfTheLast) {
    m_peer.Answer("/map", {.body = "x"});
    int left = 50;
    m_downloader.progress.action = [&] {
        // The job no longer counts as running when it tells the end, so the listener can start the
        // next one from inside that call. Finish then finds it running again and goes on, which
        // makes 51 requests in all.
        if (!m_downloader.job.IsRunning() && left-- > 0) {
            EXPECT_EQ(m_downloader.job.Start(&m_downloader.progress, Request("/map")), 0);
        }
    };
    EXPECT_EQ(m_downloader.Run(Request("/map")), "complete 0 -");
    EXPECT_EQ(m_peer.Requests().size(), 51u);
}

// A process fetches one version after another and is killed at any moment: the file must always be one of them, whole.
TEST(HttpDownload, KilledOnesLeaveAWholeFile) {
    constexpr size_t kSize = 200'000;
    TestPlatform platform;
    TempFolder folder;
    z48PHttpDownload::TRequest request;
    request.folder.AssignA(folder / "");
    request.fileName.Assign(u"a.map");
    request.partSuffix.Assign(u"_part");
    WriteFile(folder / "a.map", std::string(kSize, 'a'));

    std::unique_ptr<HttpPeer> peer;  // these live in the child
    std::unique_ptr<TDownloader> downloader;
    char version = 'a';
    for (int round = 0; round < 30; ++round) {
        RepeatAndKill(round, [&] {
            // Made on the first call inside the child, so that the threads of the peer and the
            // downloader belong to the process that uses them. The URL is known only there too.
            if (!peer) {
                peer = std::make_unique<HttpPeer>();
                downloader = std::make_unique<TDownloader>();
                request.url.Assign(peer->Url("/map"));
            }
            version = version == 'z' ? 'a' : static_cast<char>(version + 1);
            peer->Answer("/map", {.body = std::string(kSize, version)});
            return downloader->Run(request) == "complete 0 -";
        });
        const std::string content = ReadFile(folder / "a.map");
        ASSERT_EQ(content.size(), kSize) << "round " << round;
        // The parent's version is still the one from before the round, because the child changed
        // only its own copy.
        EXPECT_NE(content[0], version) << "nothing was fetched";
        // One letter throughout means one version; a mixture would show a file written over in
        // place.
        EXPECT_EQ(content.find_first_not_of(content[0]), std::string::npos) << "round " << round;
        version = content[0];
    }
}
