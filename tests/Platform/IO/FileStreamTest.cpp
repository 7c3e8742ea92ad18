/*
 * Checks z48PBinFile and the list of open files through which z48Platform suspends, moves and
 * closes them. Suspension writes out the buffer and gives up the files in the storage folder,
 * while their streams stay open to the user; the next read or write opens the file again at the
 * old position. Because the storage card may have been exchanged meanwhile, a stream that writes
 * first makes sure that it has found its own file. Failures are read from
 * z48PSystem::GetLastError, and the last tests use the streams from several threads.
 */
#include "Platform/IO/FileStream.h"

#include <sys/stat.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <functional>
#include <thread>
#include <utility>
#include <vector>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/ActiveFiles.h"
#include "Platform/IO/BufferedFile.h"
#include "Platform/IO/FileUtils.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace fs = std::filesystem;

namespace {

class FileStream : public PlatformTest {
protected:
    z48PWString Path(const std::string& name) const { return z48PWString((m_folder / name).c_str()); }
    std::string Content(const std::string& name) const { return ReadFile(m_folder / name); }
    // Suspension touches the files below a base path; the first path leads nowhere, so the test's
    // folder alone counts.
    void MakeStorageFolder() { z48Platform::GetSystem()->SetAppResBasePaths(u"/nowhere/", Path("")); }

    TempFolder m_folder;
};

const z48PException& LastError() {
    static const z48PException kNone;
    const z48PException* error = z48PSystem::GetLastError();
    return error ? *error : kNone;
}

// Clears the flag after reading it, so that the next call reports only what has happened since.
bool TakeStorageFull() {
    const bool full = z48Platform::GetSystem()->IsStorageFull();
    z48Platform::GetSystem()->SetStorageFull(false);
    return full;
}

}  // namespace

TEST_F(FileStream, ReadsAndWritesValuesInTurn) {
    z48PBinFile file(Path("a"), z48PBinFile::CreateReadWrite);
    EXPECT_TRUE(file.Write(uint32_t(0x01020304)) && file.Write(uint16_t(0x0506)) && file.Write(1.5));
    EXPECT_EQ(file.GetSize(), 14) << "with what is still in the buffer";
    EXPECT_EQ(file.Tell(), 14);
    EXPECT_TRUE(file.Seek(4, z48PStream::Begin));
    uint16_t half = 0;
    EXPECT_TRUE(file.Read(half));
    EXPECT_EQ(half, 0x0506);
    // Overwrites the 1.5 at offset 6; the stream turns from reading to writing without a Seek
    // between them.
    EXPECT_TRUE(file.Write(2.5)) << "right after a read";
    EXPECT_FALSE(file.IsEOF());
    uint8_t byte;
    EXPECT_FALSE(file.Read(byte));
    EXPECT_TRUE(file.IsEOF());
    EXPECT_TRUE(file.Seek(-8, z48PStream::End));
    double number = 0;
    EXPECT_TRUE(file.Read(number));
    EXPECT_EQ(number, 2.5);
    EXPECT_FALSE(file.IsEOF()) << "no read has met the end yet";

    EXPECT_TRUE(file.SetSize(4));
    // Goes on from the new end: 4 + 300 = 304, with zeros for the added bytes.
    EXPECT_TRUE(file.Extend(300));
    EXPECT_EQ(file.Tell(), 304);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(Content("a"), "\4\3\2\1" + std::string(300, '\0'));
    EXPECT_FALSE(file.Write(byte));
    EXPECT_EQ(file.Read(&byte, 1), 0u);
}

TEST_F(FileStream, ReachesBeyondFourGigabytes) {
    // An offset cut to 32 bits would land at 1 GiB instead of 5.
    constexpr int64_t kFar = int64_t{5} << 30;  // the file has a hole up to there
    z48PBinFile file(Path("a"), z48PBinFile::CreateReadWrite);
    ASSERT_TRUE(file.Seek(kFar, z48PStream::Begin) && file.Write(uint32_t{7}) && file.Close());
    EXPECT_EQ(z48PFileUtils::GetFileSize(Path("a")), kFar + 4);
    ASSERT_TRUE(file.Open(Path("a"), z48PBinFile::ReadOnly) && file.Seek(-4, z48PStream::End));
    uint32_t value = 0;
    EXPECT_TRUE(file.Read(value));
    EXPECT_EQ(value, 7u);
    EXPECT_EQ(file.Tell(), kFar + 4);
}

TEST_F(FileStream, RefusesWhatIsNoFile) {
    z48PBinFile file;
    EXPECT_FALSE(file.Open(u"", z48PBinFile::ReadOnly));
    EXPECT_FALSE(file.Open(Path(""), z48PBinFile::ReadOnly));
    EXPECT_EQ(LastError().type, z48PException::excInvalid) << "not worth an error";
    // The mode is checked before the file: "a" does not exist, yet the error is not excFileOpen.
    EXPECT_FALSE(file.Open(Path("a"), static_cast<z48PBinFile::EMode>(7)));
    EXPECT_EQ(LastError().type, z48PException::excInvalidValue);
    EXPECT_FALSE(file.Open(Path("missing"), z48PBinFile::ReadOnly));
    EXPECT_EQ(LastError().type, z48PException::excFileOpen);
    EXPECT_EQ(LastError().systemError, ENOENT);
    // POSIX lets a folder be opened for reading, so the open call alone would not refuse this one.
    EXPECT_FALSE(file.Open(z48PWString(m_folder.Path().c_str()), z48PBinFile::ReadOnly));
    EXPECT_EQ(LastError().systemError, EISDIR);
    EXPECT_FALSE(file.IsOpen());
}

TEST_F(FileStream, GoesOnWhereItWasAfterASuspension) {
    MakeStorageFolder();
    WriteFile(m_folder / "map", "0123456789");
    const z48PWString elsewhere(u"/dev/zero");
    z48PBinFile reader(Path("map"), z48PBinFile::ReadOnly), other(elsewhere, z48PBinFile::ReadOnly), writer;
    writer.Open(Path("log"), z48PBinFile::Create, 100);
    reader.Seek(4, z48PStream::Begin);
    writer.Write("abcd", 4);
    writer.Seek(1, z48PStream::Begin);

    EXPECT_TRUE(z48Platform::SuspendActiveFiles());
    EXPECT_TRUE(reader.IsSuspended() && writer.IsSuspended());
    EXPECT_FALSE(other.IsSuspended()) << "not in the storage folder";
    EXPECT_TRUE(reader.IsOpen());
    EXPECT_EQ(Content("log"), "abcd");

    uint8_t next = 0;
    EXPECT_TRUE(reader.Read(next));
    EXPECT_EQ(next, '4');
    // Belongs at offset 1, where the stream stood. Opening with Create again would empty the log,
    // and appending would give "abcd-".
    EXPECT_TRUE(writer.Write(uint8_t('-')));
    EXPECT_TRUE(writer.Close());
    EXPECT_EQ(Content("log"), "a-cd") << "neither emptied nor written at the end";
}

TEST_F(FileStream, WaitsForTheCardToComeBack) {
    MakeStorageFolder();
    WriteFile(m_folder / "map", "0123456789");
    z48PBinFile file(Path("map"), z48PBinFile::ReadOnly);
    file.Seek(7, z48PStream::Begin);
    z48Platform::SuspendActiveFiles();
    std::rename((m_folder / "map").c_str(), (m_folder / "away").c_str());
    uint8_t next = 0;
    // A failed reopening leaves the stream suspended instead of closed, so the read below can try
    // again and finds offset 7.
    EXPECT_FALSE(file.Read(next));
    EXPECT_EQ(LastError().type, z48PException::excFileOpen);
    EXPECT_TRUE(file.IsSuspended());
    std::rename((m_folder / "away").c_str(), (m_folder / "map").c_str());
    EXPECT_TRUE(file.Read(next));
    EXPECT_EQ(next, '7');
}

TEST_F(FileStream, KnowsItsFileFromThatOfAnotherCard) {
    MakeStorageFolder();
    for (const char* card : {"card", "B"}) {
        fs::create_directory(m_folder / card);
        for (const char* name : {"/saved", "/map"}) WriteFile(m_folder / (card + std::string(name)), "1234");
    }
    for (const char* name : {"B/saved", "B/map"}) {
        // Names, sizes and contents are equal on both cards; B's files get an older time.
        fs::last_write_time(m_folder / name, fs::file_time_type::clock::now() - std::chrono::hours(1));
    }
    // The files are suspended first: on POSIX an open file follows a renamed folder, so a stream
    // still open would go on using the card taken out.
    const auto takeOut = [&](const char* card) {
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        fs::rename(m_folder / "card", m_folder / card);
    };
    const auto putIn = [&](const char* card) { fs::rename(m_folder / card, m_folder / "card"); };

    z48PBinFile saved(Path("card/saved"), z48PBinFile::ReadWrite), same(Path("card/saved"), z48PBinFile::ReadWrite);
    z48PBinFile map(Path("card/map"), z48PBinFile::ReadOnly);
    takeOut("A");
    putIn("A");
    EXPECT_FALSE(z48Platform::NoticeOtherCard()) << "nobody uses a file before the card goes again";
    takeOut("A");
    EXPECT_FALSE(z48Platform::NoticeOtherCard()) << "there is none";
    putIn("B");
    EXPECT_TRUE(z48Platform::NoticeOtherCard());
    EXPECT_FALSE(z48Platform::NoticeOtherCard()) << "it is known";
    // B's file has the same path but is not the one that was opened, so the write is refused and
    // the stream stays suspended until its card returns.
    EXPECT_FALSE(saved.Write(uint8_t('x')));
    EXPECT_TRUE(saved.IsOpen() && saved.IsSuspended());
    uint8_t next = 0;
    EXPECT_TRUE(map.Read(next)) << "a copy will do";
    takeOut("B");
    EXPECT_EQ(Content("B/saved"), "1234");

    putIn("A");
    EXPECT_FALSE(z48Platform::NoticeOtherCard());
    EXPECT_TRUE(saved.Write(uint8_t('x')) && saved.Write(uint8_t('y')) && saved.Flush());
    // The file has just been changed through the other stream, yet this one must still accept it
    // as its own.
    EXPECT_TRUE(same.Seek(3, z48PStream::Begin) && same.Write(uint8_t('z')) && same.Flush());
    EXPECT_EQ(Content("card/saved"), "xy3z");
}

// As a card tells it that keeps local times, every other second.
TEST_F(FileStream, KnowsItsFileInAnotherTimeZone) {
    using namespace std::chrono_literals;
    MakeStorageFolder();
    // Time zones differ by multiples of 15 minutes, so 1 h and -345 min (23 quarters) pass. 20 min
    // is no such multiple, 4 s is more than the two-second steps of FAT explain, and 48 h is more
    // than two zones can be apart.
    const struct {
        std::chrono::seconds shift;
        bool isSame;
    } kCases[] = {{0s, true}, {1h, true}, {-345min, true}, {20min, false}, {4s, false}, {48h, false}};
    for (const auto& [shift, isSame] : kCases) {
        WriteFile(m_folder / "saved", "1234");
        z48PBinFile file(Path("saved"), z48PBinFile::ReadWrite);
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        const auto time = std::chrono::floor<std::chrono::seconds>(fs::last_write_time(m_folder / "saved"));
        fs::last_write_time(m_folder / "saved", time + shift);
        EXPECT_EQ(file.Write(uint8_t('x')), isSame) << shift.count();
    }
}

TEST_F(FileStream, KnowsAFileThatAnotherStreamHasWrittenTo) {
    MakeStorageFolder();
    for (const std::string card : {"card", "B"}) {
        fs::create_directory(m_folder / card);
        WriteFile(m_folder / (card + "/saved"), "1234");
    }
    fs::last_write_time(m_folder / "B/saved", fs::file_time_type::clock::now() - std::chrono::hours(1));
    z48PBinFile other(Path("card/saved"), z48PBinFile::ReadWrite), writer(Path("card/saved"), z48PBinFile::ReadWrite);
    // By the time of the suspension the file has 5 bytes, while the other stream opened it with 4.
    EXPECT_TRUE(writer.SeekToEnd() && writer.Write(uint8_t('5')));
    EXPECT_TRUE(z48Platform::SuspendActiveFiles());
    EXPECT_FALSE(z48Platform::NoticeOtherCard()) << "it wrote last";

    EXPECT_TRUE(z48Platform::SuspendActiveFiles());
    EXPECT_TRUE(writer.Write(uint8_t('6')));
    EXPECT_TRUE(z48Platform::SuspendActiveFiles()) << "the application may tell it twice";
    fs::rename(m_folder / "card", m_folder / "A");
    fs::rename(m_folder / "B", m_folder / "card");
    // This stream has done nothing since it was opened, yet it must tell the 4-byte file on card B
    // from its own, which has grown to 6.
    EXPECT_FALSE(other.Write(uint8_t('x')));
    EXPECT_EQ(Content("card/saved"), "1234");
}

TEST_F(FileStream, FollowsAFileThatIsMoved) {
    WriteFile(m_folder / "new", "new version");
    WriteFile(m_folder / "map", "old");
    z48PBinFile file(Path("new"), z48PBinFile::ReadOnly), bystander(Path("map"), z48PBinFile::ReadOnly);
    file.Seek(4, z48PStream::Begin);
    EXPECT_TRUE(z48Platform::RelocateActiveFile(Path("new"), Path("map"), true));
    EXPECT_TRUE(file.GetPath() == Path("map"));
    EXPECT_EQ(file.Tell(), 4);
    EXPECT_EQ(Content("map"), "new version");

    // The target's folder is missing; after the failed move the stream reads on at offset 4, the
    // 'v' of "new version".
    EXPECT_FALSE(z48Platform::RelocateActiveFile(Path("map"), Path("no/folder"), true));
    uint8_t next = 0;
    EXPECT_TRUE(file.Read(next)) << "still there";
    EXPECT_EQ(next, 'v');

    const z48PWString path = Path("map");
    // Memory is refused from here on, so the path had to be built before, and closing must do
    // without memory.
    const HeapRefusal refusal;
    // Goes by the path, so it closes the moved stream and also the one that was opened on the
    // replaced file.
    z48Platform::CloseActiveFile(path);
    EXPECT_FALSE(file.IsOpen() || bystander.IsOpen());
}

TEST_F(FileStream, GoesOnWhereverItsFileIsWhenMemoryRunsOut) {
    const z48PWString source = Path("a"), target = Path(std::string(200, 'b').c_str());
    WriteFile(m_folder / "a", std::string(100, 'x'));
    z48PBinFile file(source, z48PBinFile::ReadOnly);
    bool isMoved = false;
    for (int64_t granted = 0; !isMoved; ++granted) {
        try {
            // One more is granted in each round, so the failure moves through the call step by
            // step until the move succeeds. The refusal ends with the try block, before the read.
            const HeapRefusal refusal(granted);
            isMoved = z48Platform::RelocateActiveFile(source, target, true);
        } catch (const std::bad_alloc&) {
        }
        uint8_t next = 0;
        // Whether or not the file had been renamed by then, the stream must know where it is. One
        // byte is read per round, out of 100.
        EXPECT_TRUE(file.Read(next)) << granted;
    }
    EXPECT_TRUE(file.GetPath() == target);
}

TEST_F(FileStream, TellsThatTheVolumeIsFull) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    z48PBinFile file(z48PWString((volume / "a").c_str()), z48PBinFile::Create);
    volume.Fill(4096);
    EXPECT_TRUE(file.Write(uint32_t(1)));
    const std::string bytes(20'000, 'x');
    EXPECT_LT(file.Write(bytes.data(), 20'000), 20'000u);
    EXPECT_EQ(LastError().type, z48PException::excFileWrite);
    EXPECT_EQ(LastError().systemError, ENOSPC);
    EXPECT_TRUE(TakeStorageFull());
    EXPECT_FALSE(file.Close()) << "the file is not what was written";

    // What fits the buffer is only missed when the buffer is handed on.
    z48PBinFile small(z48PWString((volume / "b").c_str()), z48PBinFile::Create);
    EXPECT_TRUE(small.Write(uint32_t(1)));
    EXPECT_FALSE(small.Flush());
    EXPECT_EQ(LastError().type, z48PException::excFileWrite);
    EXPECT_TRUE(TakeStorageFull());
    // The lost bytes are remembered: a later Sync with nothing new to write still fails.
    EXPECT_FALSE(small.Sync());
}

// Nothing that is asked of a pipe can be had, though it is there.
TEST_F(FileStream, WhatIsRefusedSaysNothingOfTheFile) {
    // A pipe can be opened but has no position and no size to set, so the three calls below are
    // refused by the system.
    ASSERT_EQ(mkfifo((m_folder / "a").c_str(), 0600), 0);
    z48PBinFile file(Path("a"), z48PBinFile::ReadWrite);
    ASSERT_TRUE(file.IsOpen());
    const std::function<bool()> steps[] = {[&] { return file.Seek(1, z48PStream::Begin); },
                                           [&] { return file.Tell() >= 0; }, [&] { return file.SetSize(1); }};
    for (const auto& step : steps) {
        const uint32_t refusals = z48PRetry::CountRefusals();
        EXPECT_FALSE(step());
        EXPECT_GT(z48PRetry::CountRefusals(), refusals) << &step - steps;
    }
}

TEST_F(FileStream, AFailedReadIsNoLostWrite) {
    z48PBinFile file(Path("a"), z48PBinFile::Create);
    uint32_t value = 1;
    EXPECT_TRUE(file.Write(value));
    EXPECT_FALSE(file.Read(value)) << "it is only for writing";
    // Had the failed read been taken for a lost write, Close would return false, as it does on a
    // full volume.
    EXPECT_TRUE(file.Flush() && file.Write(value) && file.Close());
}

TEST_F(FileStream, TellsThatTheVolumeIsReadOnly) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    WriteFile(volume / "a", "text");
    volume.MakeReadOnly();
    const z48PWString path((volume / "a").c_str());
    for (auto mode : {z48PBinFile::Create, z48PBinFile::ReadWrite, z48PBinFile::Append}) {
        EXPECT_FALSE(z48PBinFile(path, mode).IsOpen());
        EXPECT_EQ(LastError().type, z48PException::excFileOpen);
        EXPECT_EQ(LastError().systemError, EROFS);
    }
    // A read-only volume also stops writing, but the flag is for the full one alone.
    EXPECT_FALSE(TakeStorageFull());
    EXPECT_EQ(z48PBinFile(path, z48PBinFile::ReadOnly).GetSize(), 4);
}

TEST_F(FileStream, CopiesMoreThanOneBuffer) {
    std::string text(1'000'000, '\0');
    for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * i >> 9);
    WriteFile(m_folder / "a", text);
    z48PBinFile from(Path("a"), z48PBinFile::ReadOnly), to(Path("b"), z48PBinFile::Create);
    // Copies from offset 10 of the source to offset 3 of the target; a length of 0 means up to the
    // end. The gap of 3 bytes reads as zeros.
    EXPECT_TRUE(to.CopyFrom(from, 10, 3, 0));
    EXPECT_TRUE(to.Close());
    EXPECT_TRUE(Content("b") == std::string(3, '\0') + text.substr(10));
    EXPECT_FALSE(from.CopyTo(to, 0, 0, 5)) << "the target is closed";
}

// Files open and close on several threads while another walks the list of open files.
TEST(FileStreamConcurrent, TheListOfOpenFilesIsShared) {
    TestPlatform platform;
    TempFolder folder;
    // Neither path holds the test's folder, so the loop below walks the list but suspends no file.
    z48Platform::GetSystem()->SetAppResBasePaths(u"/nowhere/", u"/elsewhere/");
    std::atomic<int> running = 4;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&, i] {
            // A thread needs its own platform data before it opens a stream and gives it back
            // after the last one.
            z48Platform::CreateThreadData();
            const z48PWString path((folder / std::to_string(i)).c_str());
            for (int round = 0; round < 200; ++round) {
                z48PBinFile file(path, z48PBinFile::Append);
                EXPECT_TRUE(file.Write(uint32_t(round)) && file.Close());
            }
            z48Platform::DeleteThreadData();
            --running;
        });
    }
    while (running > 0) {
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        z48Platform::CloseActiveFile(u"/nobody/has/this/open");
    }
    for (std::thread& thread : threads) thread.join();
    // 200 rounds of 4 bytes: no append was lost or doubled.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(ReadFile(folder / std::to_string(i)).size(), 800u);
}

// Workers read and write while the engine thread suspends their files, moves them and closes one under its reader.
TEST(FileStreamConcurrent, FilesAreSuspendedMovedAndClosedUnderTheirUsers) {
    TestPlatform platform;
    TempFolder folder;
    const auto path = [&](const char* name) { return z48PWString((folder / name).c_str()); };
    z48Platform::GetSystem()->SetAppResBasePaths(u"/nowhere/", path(""));
    constexpr uint32_t kValues = 5000;
    std::string content(kValues * sizeof(uint32_t), 0);
    // Value i stands at offset 4 * i, so a read from a wrong position shows at once.
    for (uint32_t i = 0; i < kValues; ++i) std::memcpy(&content[i * sizeof i], &i, sizeof i);
    for (const char* name : {"map", "closed"}) WriteFile(folder / name, content);

    std::atomic<int> running = 4, reading = 0;
    std::vector<std::thread> threads;
    const auto start = [&](auto work) {
        // The work is copied because the parameter ends with this call while the thread runs on;
        // what is taken by reference outlives the join.
        threads.emplace_back([&, work] {
            z48Platform::CreateThreadData();
            work();
            z48Platform::DeleteThreadData();
            --running;
        });
    };
    const auto readAll = [&](z48PBinFile& file) {
        ++reading;
        for (int round = 0; round < 4; ++round) {
            EXPECT_TRUE(file.SeekToBegin());
            uint32_t value = 0, wrong = 0;
            for (uint32_t i = 0; i < kValues; ++i) wrong += !file.Read(value) || value != i;
            EXPECT_EQ(wrong, 0u);
        }
    };
    z48PBinFile map(path("map"), z48PBinFile::ReadOnly);
    z48PBufferedBinFile window;
    // Opened before the workers start, since the file changes its name from the first round on.
    ASSERT_TRUE(window.Open(path("map"), z48PBinFile::ReadOnly));
    start([&] { readAll(map); });
    start([&] { readAll(window); });
    start([&] {
        z48PBinFile log(path("log"), z48PBinFile::Create);
        for (uint32_t i = 0; i < kValues; ++i) EXPECT_TRUE(log.Write(i));
        EXPECT_TRUE(log.Close());
    });
    start([&] {
        z48PBufferedBinFile file;
        EXPECT_TRUE(file.Open(path("closed"), z48PBinFile::ReadOnly));
        // Counted after the file is open: the engine thread waits for three readers, so its first
        // CloseActiveFile meets an open file.
        ++reading;
        uint32_t value;
        // Ends the loop if the close does not reach this stream, so the test fails instead of
        // hanging.
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        while (file.IsOpen() && std::chrono::steady_clock::now() < deadline) {
            // Read fails at the end of the file as well as after the close; in the first case the
            // reader starts over.
            if (!file.Read(value)) file.SeekToBegin();
        }
        EXPECT_FALSE(file.IsOpen());
    });
    while (reading < 3) std::this_thread::yield();
    const char *from = "map", *to = "moved";
    do {
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        EXPECT_TRUE(z48Platform::RelocateActiveFile(path(from), path(to), true));
        // After the swap "from" names the place where the file is now, which the last check relies
        // on.
        std::swap(from, to);
        z48Platform::CloseActiveFile(path("closed"));
    } while (running > 0);
    for (std::thread& thread : threads) thread.join();
    // The log was written value by value in the order of content and suspended in between, so
    // equality shows that nothing was lost or written twice.
    EXPECT_TRUE(ReadFile(folder / "log") == content);
    EXPECT_TRUE(map.GetPath() == path(from) && window.GetPath() == path(from));
}
