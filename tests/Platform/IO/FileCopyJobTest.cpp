/*
 * Runs z48PFileCopyJob, which copies a file in the background while the test plays the engine
 * thread. Start begins a copy; the end is reported during m_host.Tick, and TestProgress turns the
 * calls into text for comparison. A job refuses a new Start until its end has been reported, so
 * Finish waits for the end and then ticks.
 */
#include "Platform/IO/FileCopyJob.h"

#include <gtest/gtest.h>

#include <thread>

#include "Platform/Core/System.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"

namespace {

class FileCopyJobConcurrent : public PlatformTest {
protected:
    bool Start(bool overwrite) {
        return m_job.Start(&m_progress, z48PWString(m_folder / "from"), z48PWString(m_folder / "to"), overwrite);
    }
    std::string Finish() {
        EXPECT_TRUE(m_job.WaitForEnd(20'000));
        m_host.Tick(200);
        return m_progress.Take();
    }

    TestHost m_host;
    TempFolder m_folder;
    TestProgress m_progress;
    // Declared last and so destroyed first, before the progress object and the folder it works
    // with.
    z48PFileCopyJob m_job;
};

}  // namespace

TEST_F(FileCopyJobConcurrent, CopiesWhileTheEngineGoesOn) {
    const z48PWString storage(m_folder / "");
    ASSERT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(storage, storage));
    const std::string bytes(10 << 20, 'f');
    WriteFile(m_folder / "from", bytes);
    ASSERT_TRUE(Start(false));
    EXPECT_FALSE(Start(false)) << "one at a time";
    std::string calls;
    while (m_job.IsStarted()) {
        // Both base paths are the test's folder, so this suspends the files of the running copy
        // again and again.
        EXPECT_TRUE(z48Platform::SuspendActiveFiles());
        m_host.Tick(200);
        calls += m_progress.Take();
        std::this_thread::yield();
    }
    calls += Finish();
    // A quick copy may end before a tick has told of its start.
    EXPECT_TRUE(calls.starts_with("start 1; ") || calls == "complete 0 -; ") << calls;
    EXPECT_TRUE(calls.ends_with("complete 0 -; ")) << calls;
    EXPECT_EQ(ReadFile(m_folder / "to"), bytes);

    ASSERT_TRUE(Start(false));
    EXPECT_EQ(Finish(), "complete -3 -; ") << "the target exists";
    ASSERT_TRUE(Start(true));
    ASSERT_TRUE(m_job.WaitForEnd(20'000));
    EXPECT_FALSE(Start(true)) << "nobody has heard of the end yet";
    EXPECT_EQ(Finish(), "complete 0 -; ");
}

TEST_F(FileCopyJobConcurrent, AStoppedCopyLeavesTheOldFile) {
    WriteFile(m_folder / "from", std::string(50 << 20, 'f'));
    WriteFile(m_folder / "to", "old");
    ASSERT_TRUE(Start(true));
    EXPECT_TRUE(m_job.Cancel());
    EXPECT_EQ(Finish(), "complete -3 -; ");
    EXPECT_FALSE(m_job.Cancel());
    EXPECT_EQ(ReadFile(m_folder / "to"), "old");

    // Goes out of scope while it may still be copying, so its destructor has to cope with a
    // running copy.
    z48PFileCopyJob dropped;
    ASSERT_TRUE(dropped.Start(&m_progress, z48PWString(m_folder / "from"), z48PWString(m_folder / "to"), true));
}
