/*
 * Checks what the platform layer reports about errors, folders, volumes, files and processes by
 * calling z48PSystem and comparing the answers. The System tests run in the PlatformTest fixture,
 * whose m_log lets them count messages the calls have logged. Several tests depend on the order of
 * their lines, since the last error, the resource folders and the free-space override are state
 * that one call leaves for the next. The abort test stands apart from the fixture and runs in a
 * process of its own.
 */
#include "Platform/Core/System.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <sys/wait.h>

#include <thread>

#include "Platform/Core/Platform.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

using System = PlatformTest;

}  // namespace

TEST_F(System, DescribesErrors) {
    // The path given to Set is cut to its last part, so "Engine/Maps/Reader" shows as "Reader".
    // Numbers without a text of their own, here 31 and -1, share "Unknown error", while excInvalid
    // puts nothing before the first colon.
    const struct {
        int32_t type;
        const char16_t* text;
    } cases[] = {
        {z48PException::excInvalid, u" : System err : 2 ( Reader line 120 ) : why"},
        {z48PException::excFileRead, u"Error reading file : System err : 2 ( Reader line 120 ) : why"},
        {z48PException::excCancelled, u"Operation cancelled : System err : 2 ( Reader line 120 ) : why"},
        {31, u"Unknown error : System err : 2 ( Reader line 120 ) : why"},
        {-1, u"Unknown error : System err : 2 ( Reader line 120 ) : why"},
    };
    for (const auto& test : cases) {
        z48PException error;
        error.Set(static_cast<z48PException::PTypes>(test.type), 2, 120, "Engine/Maps/Reader", u"why");
        z48PWString text;
        error.GetMessage(text);
        EXPECT_EQ(text, test.text);
    }
}

TEST_F(System, KeepsTheLastErrorOfEachThread) {
    EXPECT_EQ(z48PSystem::GetLastError(), nullptr);
    // At 2000 characters both texts exceed what an error keeps, so the lengths below show the
    // limits: 1024 for the file and 512 for the message.
    const std::string longName(2000, 'n');
    z48PRaise(z48PException::excFileOpen, 13, 5, longName, std::u16string(2000, u'm').c_str());
    const z48PException* error = z48PSystem::GetLastError();
    ASSERT_TRUE(error);
    EXPECT_EQ(error->type, z48PException::excFileOpen);
    EXPECT_EQ(error->file.GetLength(), 1024);
    EXPECT_EQ(error->message.GetLength(), 512);
    z48PSystem::ClearLastError();
    // Clearing resets the thread's error but keeps the object, so the pointer is null only before
    // the first error.
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excInvalid);
    EXPECT_TRUE(z48PSystem::GetLastError()->message.IsEmpty());

    // A plain std::thread has no thread data of the platform, so raising an error there is logged.
    // The join makes sure that this has happened before the log is counted.
    std::thread([] { Z48_RAISE(excMemory, 0); }).join();
    EXPECT_EQ(m_log.Count("FATAL ERROR z48Platform::GetThreadData is NULL"), 1u);
}

TEST_F(System, FillsTheApplicationId) {
    z48PSystem& system = *z48Platform::GetSystem();
    EXPECT_EQ(system.GetApplicationId(), "ZORVA48__ZORVA48");
    system.SetApplicationId(u"abc");
    // A short identifier is put in capitals and filled with zeros from the left: three letters
    // behind thirteen zeros make sixteen characters.
    EXPECT_EQ(system.GetApplicationId(), "0000000000000ABC");
}

TEST_F(System, FallsBackToTheOtherResourceFolder) {
    z48PSystem& system = *z48Platform::GetSystem();
    z48PWString path;
    EXPECT_EQ(system.GetAppResBasePathNS(path, z48PSystem::Primary), -1);
    EXPECT_TRUE(system.SetAppResBasePaths(nullptr, u"/card"));
    EXPECT_FALSE(system.HasResourceFolders());
    // The return value tells which folder was used. With no primary folder set, a request for it
    // is answered with the secondary one, and the path gets its closing slash.
    EXPECT_EQ(z48PSystem::GetAppResBasePath(path, z48PSystem::Primary), z48PSystem::Secondary);
    EXPECT_EQ(path, u"/card/");

    // The nullptr leaves the secondary folder as it was, which is why the log folder below still
    // lies under /card.
    EXPECT_TRUE(system.SetAppResBasePaths(u"", nullptr));
    EXPECT_TRUE(system.HasResourceFolders());
    EXPECT_EQ(system.GetAppResBasePathNS(path, z48PSystem::Primary), z48PSystem::Primary);
    EXPECT_EQ(path, u"/");
    z48PSystem::GetLogFolder(path);
    EXPECT_EQ(path, u"/card/log/");
    EXPECT_TRUE(system.GetPath(3, path));
    EXPECT_EQ(path, u"/card/");
    EXPECT_FALSE(system.GetPath(2, path));
    EXPECT_EQ(system.GetAppResBasePathNS(path, 2), -1);
    // The first call of this test returned -1 as well, but for want of a folder; only the invalid
    // type 2 logs this message.
    EXPECT_EQ(m_log.Count("GetAppResBasePath: Invalid resource type"), 1u);
}

TEST_F(System, MeasuresTheVolumeOfTheNearestParent) {
    const TempFolder folder;
    const int64_t total = z48PSystem::GetDiskTotalSpace(Wide(folder.Path()));
    EXPECT_GT(total, 0);
    // Neither part of "not/there" exists, so the search climbs to the temporary folder and must
    // report the same volume.
    EXPECT_EQ(z48PSystem::GetDiskTotalSpace(Wide(folder / "not/there")), total);
    EXPECT_GT(z48PSystem::GetDiskTotalSpace(u"/not/there"), 0);
    EXPECT_EQ(z48PSystem::GetDiskTotalSpace(u"/dev/null/file"), z48PSystem::GetDiskTotalSpace(u"/dev/null"));
    EXPECT_GT(z48PSystem::GetDiskFreeSpace(u"not/there"), 0);

    z48PSystem::OverrideFreeSpace(0);
    EXPECT_EQ(z48PSystem::GetDiskFreeSpace(Wide(folder.Path())), 0);
    // The override is set by a static call and belongs to no object here, so 0 must not stay
    // behind for later tests.
    z48PSystem::OverrideFreeSpace(-1);
    EXPECT_GT(z48PSystem::GetTotalMemory(), z48PSystem::GetFreeMemory());
    EXPECT_GT(z48PSystem::GetFreeMemory(), 0u);
}

TEST_F(System, FindsTheFirstFileOfAMask) {
    const TempFolder folder;
    mkdir((folder / "Data").c_str(), 0700);
    WriteFile(folder / "Data/WWM_1.mmd", "");
    // The argument is both mask and result. A backslash is accepted as separator and comes back as
    // a slash; without a match the text stays unchanged.
    z48PWString path = Wide(folder / "Data\\WWM*.mmd");
    EXPECT_TRUE(z48PSystem::FindFirstFile(path));
    EXPECT_EQ(path, Wide(folder / "Data/WWM_1.mmd"));
    path = Wide(folder / "Data/*.db");
    EXPECT_FALSE(z48PSystem::FindFirstFile(path));
    EXPECT_EQ(path, Wide(folder / "Data/*.db"));
}

TEST_F(System, KnowsWhereItsExecutableLies) {
    z48PWString path, folder, name;
    EXPECT_TRUE(z48PSystem::GetExecutablePath(path) && z48PSystem::GetExecutableName(name));
    EXPECT_TRUE(z48PSystem::GetApplicationFolder(folder));
    EXPECT_EQ(path.Mid(path.GetLength() - name.GetLength() - 1), z48PWString(u"/") += name);
    // The two steps up are appended as they are: an executable /a/b/c/test gives /a/b/c/../../.
    EXPECT_EQ(folder, path.Left(path.GetLength() - name.GetLength()) += u"../../");
}

TEST_F(System, StartsAndEndsProcesses) {
    const TempFolder folder;
    // With exec the shell becomes the sleep, so the process number returned by StartProcess is
    // that of the process to be ended.
    WriteFile(folder / "wait", "#!/bin/sh\nexec sleep 60\n");
    chmod((folder / "wait").c_str(), 0700);
    const int32_t process = z48PSystem::StartProcess(Wide(folder / "wait"));
    ASSERT_GT(process, 0);
    EXPECT_TRUE(z48PSystem::TerminateProcess(process));
    // An ended child keeps its number until it is waited for, and could still accept a signal.
    // After this the second TerminateProcess has nothing to find.
    waitpid(process, nullptr, 0);  // unless it has been reaped already
    EXPECT_FALSE(z48PSystem::TerminateProcess(process));
    EXPECT_EQ(z48PSystem::StartProcess(Wide(folder / "missing")), 0);
}

TEST(SystemDeathTest, AbortEndsTheProcessWithTheErrorType) {
    z48PException error;
    error.type = z48PException::excMemory;
    // Abort does not return, so the macro runs it in a child process and compares the exit code,
    // which is 1 for excMemory.
    EXPECT_EXIT(z48PSystem::Abort(u"over", &error), testing::ExitedWithCode(1), "");
}
