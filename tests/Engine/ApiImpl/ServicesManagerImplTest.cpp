/*
 * Starts and stops the engine through TestPhone and checks what a host sees of it: the result
 * code, the calls to the progress listener, the log and the global manager. With the asynchronous
 * option Start returns early and the listener hears of the rest through Tick or Stop. Other tests
 * damage files, fill the storage or refuse memory, and the start still has to end in an orderly
 * way. A second creation leaves a running engine as it is, so a test that wants a fresh start
 * calls Stop first or uses a new TestPhone.
 */
#include "Engine/ApiImpl/ServicesManagerImpl.h"

#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <map>
#include <random>

#include "Engine/Api/StringResources.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Platform/Core/System.h"
#include "Platform/Core/Thread.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestVolume.h"
#include "tests/support/card/ReadyCard.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

// The steps of a successful start in the order in which the listener hears of them. They are
// compared as one string, so a step that is added, dropped or moved in the engine has to be
// changed here as well.
constexpr char kProgress[] =
    "progress 10; progress 20; progress 21; progress 23; progress 25; progress 27; progress 30; progress 40; "
    "progress 70; progress 90; progress 100; ";

TEST(ServicesManager, StartsAndStopsAgainAndAgain) {
    TestPhone phone;
    for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(phone.Start(), KNoError);
        ASSERT_EQ(phone.progress.Take(), std::string("start 1; ") + kProgress + "complete 0 -; ");
        phone.Tick();
        phone.Stop();
        // After Stop even the form of the call that waits for a start returns null instead of
        // waiting.
        ASSERT_EQ(IServicesManager::ServicesManager(true), nullptr);
    }
}

// The listener hears of the start on the engine thread, with the ticks of the host's timer.
TEST(ServicesManagerConcurrent, StartsInTheBackground) {
    TestPhone phone;
    phone.options.asynchronous = true;
    for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(phone.Start(), KNoError);
        ASSERT_EQ(phone.progress.Take(), "start 1; ");
        std::string told;
        // The steps may be spread over several ticks, so they are gathered until the end is told.
        while (told.find("complete") == told.npos) {
            phone.Tick(100);
            told += phone.progress.Take();
        }
        // Only the end is compared, because a tick need not tell each step: the failure test below
        // hears of 20 but not of 10.
        ASSERT_TRUE(told.ends_with("progress 100; complete 0 -; ")) << told;
        ASSERT_NE(IServicesManager::ServicesManager(false), nullptr);
        phone.Tick(100);
        ASSERT_EQ(phone.progress.Take(), "");
        phone.Stop();
    }
}

TEST(ServicesManagerConcurrent, EngineThreadWaitsOrGetsNothing) {
    TestPhone phone;
    phone.options.asynchronous = true;
    // The start stands still in this file until someone writes to it.
    const std::string pipe = phone / "Languages.ini";
    // Opening a named pipe for reading blocks until someone opens it for writing. This keeps the
    // start unfinished during the next checks, however fast the machine is.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    ASSERT_EQ(phone.Start(), KNoError);
    // With false the call does not wait and gives null while the start is under way. With true, as
    // below, it waits until the start is done.
    EXPECT_EQ(IServicesManager::ServicesManager(false), nullptr);
    EXPECT_EQ(IServicesManager::CreateServicesManager(phone.options), KNoError);
    // The stream is a temporary and closes at the end of this statement, so the reader gets the
    // text and then the end of the file.
    std::ofstream(pipe) << "nothing";
    ASSERT_NE(IServicesManager::ServicesManager(true), nullptr);
    EXPECT_NE(phone.GetEngine().GetExtension<IStringResources>(), nullptr);
}

TEST(ServicesManagerConcurrent, ReleaseEndsAStartInTheBackground) {
    TestPhone phone;
    phone.options.asynchronous = true;
    for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(phone.Start(), KNoError);
        // Even rounds stop at once, odd ones after Sleep(0) in the first half and Sleep(1) in the
        // second, so that Stop meets the start at different points.
        if (round % 2) z48PThread::Sleep(static_cast<uint32_t>(round / 50));
        phone.Stop();
        // No Tick has run, so it is Stop that tells the listener of the end. A start that is
        // broken off reports -1.
        ASSERT_EQ(phone.progress.Take(), "start 1; complete -1 -; ");
    }
}

TEST(ServicesManagerConcurrent, FailureInTheBackgroundLeavesTheManager) {
    TestPhone phone;
    phone.options.asynchronous = true;
    std::filesystem::remove(phone / "Data/Res/WWM.mmd");
    ASSERT_EQ(phone.Start(), KNoError);
    // Waits until the background start has failed. The manager is handed out all the same.
    IServicesManager* manager = IServicesManager::ServicesManager(true);
    ASSERT_NE(manager, nullptr);
    phone.Tick(100);
    EXPECT_EQ(phone.progress.Take(), "start 1; progress 20; complete -1 -; ");
    EXPECT_EQ(IServicesManager::ServicesManager(false), nullptr);
    // The pointer from before the failure was told must still bear calls: it offers no extension,
    // and suspending it must not crash.
    EXPECT_EQ(manager->GetExtension(IStringResources::kExtensionId), nullptr);
    manager->SetSuspended(true);
}

// How often each file below the folder has been opened since the watch began.
class OpenedFiles {
public:
    // An inotify watch covers the entries of one folder but not those of the folders below it, so
    // each folder gets its own. Folders that are created later are not watched.
    explicit OpenedFiles(const std::string& folder) {
        inotify_add_watch(m_events, folder.c_str(), IN_OPEN);
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
            if (entry.is_directory()) inotify_add_watch(m_events, entry.path().c_str(), IN_OPEN);
        }
    }
    ~OpenedFiles() { close(m_events); }

    // Reading removes the events from the queue, so a second call would count only what was opened
    // since the first. The keys are bare names without a path: files of the same name in two
    // folders share one count.
    std::map<std::string, int> Count() const {
        std::map<std::string, int> counts;
        alignas(inotify_event) char buffer[65536];
        // The descriptor does not block. If nothing has happened, read returns -1, the loop is
        // skipped and the map stays empty.
        const ssize_t size = read(m_events, buffer, sizeof buffer);
        for (ssize_t at = 0; at < size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
            // Listing a folder opens it too, and such events are left out.
            if (!(event->mask & IN_ISDIR)) ++counts[event->name];
            // The records vary in length: a header of 16 bytes, then len bytes of padded name.
            // With a len of 16 the next record begins 32 bytes further on.
            at += static_cast<ssize_t>(sizeof *event + event->len);
        }
        return counts;
    }

private:
    const int m_events = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
};

TEST(ServicesManager, OpensNoFileTwice) {
    TestPhone phone;
    // The watch begins when the phone's folder is there but before the start, so that the opens of
    // the engine are what is counted.
    const OpenedFiles files(phone / "");
    ASSERT_EQ(phone.Start(), KNoError);
    const auto counts = files.Count();
    // Without this check a watch that saw nothing would let the loop below pass.
    EXPECT_GT(counts.size(), 2u);
    for (const auto& [name, count] : counts) EXPECT_EQ(count, 1) << name;
}

TEST(ServicesManager, SecondCreationKeepsTheFirst) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IServicesManager* manager = IServicesManager::ServicesManager(true);
    // Takes the first start out of the record, so that the empty text at the end proves that no
    // second one was told.
    phone.progress.Take();
    EXPECT_EQ(IServicesManager::CreateServicesManager(phone.options), KNoError);
    EXPECT_EQ(IServicesManager::ServicesManager(true), manager);
    EXPECT_EQ(phone.progress.Take(), "");
}

TEST(ServicesManager, RefusesWhatItCannotStartWith) {
    TestPhone phone;
    // Eleven characters, one fewer than the shortest id that a test below starts with.
    const CStringImpl shortId(u"35693803564");
    const CStringImpl nothing;
    phone.options.deviceId = &shortId;
    EXPECT_EQ(phone.Start(), KBadArgument);
    phone.options.deviceId = nullptr;
    phone.options.phonePath = nullptr;
    phone.options.cardPath = &nothing;
    EXPECT_EQ(phone.Start(), KBadArgument);
    EXPECT_FALSE(z48IsApiContextReady());
    // Bad arguments are refused before the listener hears anything. Missing files, as below, are
    // noticed only after the start has been told, so there the listener also gets a complete with
    // the code.
    EXPECT_EQ(phone.progress.Take(), "");

    const CStringImpl missing(u"/nowhere/at/all");
    phone.options.cardPath = &missing;
    EXPECT_EQ(phone.Start(), KResourceMissing);
    EXPECT_EQ(phone.progress.Take(), "start 1; progress 10; progress 20; complete -36 -; ");
    EXPECT_TRUE(phone.log.Has("File not found: Data\\Res\\WWM*.mmd"));
    EXPECT_FALSE(z48IsApiContextReady());
}

// A phone has two storages. The engine makes its folders on both and finds its files on either.
TEST(ServicesManager, UsesPhoneAndCard) {
    TempFolder other;
    const CStringImpl empty{z48PWString(z48PATextRef(other.Path()))};
    // The empty folder serves as the card in the first round and as the phone's storage in the
    // second, so the files have to be found on the other one each time.
    for (const bool onCard : {false, true}) {
        TestPhone phone;
        (onCard ? phone.options.phonePath : phone.options.cardPath) = &empty;
        EXPECT_EQ(phone.Start(), KNoError) << onCard;
        EXPECT_TRUE(std::filesystem::is_directory(other / "Data/Temporary/Tiles"));
    }
}

// Whether there is a file for the user's icons yet or not.
TEST(ServicesManager, ACardThatTakesNoFilesDoesNoHarm) {
    for (const bool hasIcons : {false, true}) {
        for (const bool isFull : {false, true}) {
            TestVolume volume(8 << 20);
            if (!volume) GTEST_SKIP() << volume.Reason();
            TestPhone phone(volume / "card");
            // A first start while the volume still takes files leaves the icon file behind for the
            // second one.
            if (hasIcons) {
                ASSERT_EQ(phone.Start(), KNoError);
                phone.Stop();
            }
            // This has to come after the phone has been set up on the volume and, with icons,
            // after the first start, since both write to it.
            isFull ? volume.Fill() : volume.MakeReadOnly();
            EXPECT_EQ(phone.Start(), KNoError) << hasIcons << isFull;
            // The missing icon file costs a line in the log but not the start. If the file exists
            // already, there is no complaint.
            EXPECT_EQ(phone.log.Has("Fail to register RW icon resource"), !hasIcons) << isFull;
            phone.Stop();
        }
    }
}

TEST(ServicesManager, TellsNobodyTheDeviceId) {
    // The application id has sixteen characters. Shorter ids are put in capitals and filled up
    // with zeros in front, but for variant 0x600030 a leading letter gives way to KVOTA:
    // a56938035643 becomes KVOTA56938035643.
    static constexpr struct {
        const char16_t* id;
        uint32_t variant;
        const char* applicationId;
    } kCases[] = {
        {u"356938035643809", 0x600030, "0356938035643809"},
        {u"a56938035643", 0x600030, "KVOTA56938035643"},
        {u"a56938035643", 0x600010, "0000A56938035643"},
        {u"a56938035643", 0x010030, "0000A56938035643"},  // no such variant
    };
    for (const auto& test : kCases) {
        const CStringImpl id(test.id);
        TestPhone phone;
        phone.options.deviceId = &id;
        phone.options.appVariant = test.variant;
        ASSERT_EQ(phone.Start(), KNoError);
        EXPECT_EQ(z48Platform::GetSystem()->GetApplicationId(), test.applicationId);
        // The log may show the last four characters but not the last ten. For 0356938035643809 it
        // has IMEI=3809 and must not contain 8035643809.
        EXPECT_TRUE(phone.log.Has("IMEI=" + std::string(test.applicationId).substr(12)));
        EXPECT_FALSE(phone.log.Has(std::string(test.applicationId).substr(6)));
    }
}

// Whatever happened to a file, the start ends with a code, tells why it failed and leaves the file as it was.
TEST(ServicesManager, SurvivesDamagedFiles) {
    TestPhone phone;
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    // Walks through the sample card and not through the phone's folder, because the latter changes
    // while the test runs.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(GetSampleCardPath())) {
        if (!entry.is_regular_file()) continue;
        const std::string name = std::filesystem::relative(entry.path(), GetSampleCardPath()).string();
        const std::string whole = ReadFile(phone / name);
        for (int round = 0; round < 20; ++round) {
            std::string damaged = whole;
            // Round 0 leaves the file whole. Odd rounds first cut it to a random length, which may
            // be 0, and round n then overwrites n bytes, some perhaps twice.
            if (round % 2) damaged.resize(random() % (damaged.size() + 1));
            for (int i = 0; i < round && !damaged.empty(); ++i) {
                // The damage falls within the first 2^(4 + round) bytes: 32 in round 1, 16384 in
                // round 10. So the early rounds hit the beginning of the file and the later ones
                // spread out.
                damaged[random() % std::min<size_t>(damaged.size(), 1 << (4 + round))] = static_cast<char>(random());
            }
            WriteFile(phone / name, damaged);
            // The code is not compared, since a damaged file need not make the start fail.
            phone.Start();
            phone.Tick();
            phone.Stop();
            // Only a region that is beyond use is deleted, so that it can be downloaded again.
            const bool isDeleted = name.ends_with(".cmap") && !std::filesystem::exists(phone / name);
            ASSERT_TRUE(isDeleted || ReadFile(phone / name) == damaged) << name;
        }
        // Makes the file whole again, so that the next one is the only damaged file on the card.
        WriteFile(phone / name, whole);
    }
}

TEST(ServicesManager, EndsWhenMemoryRunsOut) {
    TestPhone phone;
    phone.options.logger = nullptr;
    EApiResult result = KOutOfMemory;
    // Each round grants a little more until the start succeeds. The step is 1 below 50, 2 from 50
    // and 3 from 100 on, which keeps the number of rounds bearable.
    for (int granted = 0; result != KNoError; granted += 1 + granted / 50) {
        HeapRefusal refusal(granted);
        result = phone.Start();
        // A failed start has to take the platform down by itself, before Stop is called.
        EXPECT_EQ(z48Platform::IsInitialized(), result == KNoError) << granted;
        // The refusal lives until the end of the round, so Stop runs under it as well.
        phone.Stop();
    }
}

}  // namespace
