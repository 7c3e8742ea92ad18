/*
 * Exercises the path, folder, copy and replacement functions of z48PFileUtils against a real file
 * system. Apart from the table of paths, the tests seed a temporary folder, call the function with
 * wide paths and look at the outcome mostly through std::filesystem or ReadFile, so that the
 * functions are seldom their own witness. Tests of a full disk mount a small volume and skip
 * themselves where there is none. What ties the later tests together is one promise: a file being
 * replaced holds either its old content or the whole new one.
 */
#include "Platform/IO/FileUtils.h"

#include <cerrno>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/ByteCursor.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TestVolume.h"

namespace fs = std::filesystem;
using namespace z48PFileUtils;

namespace {

class FileUtils : public PlatformTest {
protected:
    z48PWString Path(const std::string& name) const { return z48PWString((m_folder / name).c_str()); }
    std::string Content(const std::string& name) const { return ReadFile(m_folder / name); }
    bool Exists(const std::string& name) const { return fs::exists(m_folder / name); }

    TempFolder m_folder;
};

}  // namespace

TEST_F(FileUtils, TakesPathsApart) {
    struct TCase {
        void (*operation)(z48PWStringBase&);
        const char16_t* path;
        const char16_t* expected;
    };
    // Only the last component counts for titles and extensions: the dot in "/a.b/c" belongs to a
    // folder, so the extension is empty, and "c.tar.gz" loses just "gz" to become "c.tar". A bare
    // "b" shows how the folder functions differ: GetFolder leaves it, GetParentFolder answers "."
    // and GetLastFolderName empties it.
    const TCase cases[] = {
        {GetFileName, u"/a/b.txt", u"b.txt"},
        {GetFileName, u"b", u"b"},
        {GetFileTitle, u"/a/b/c.tar.gz", u"c.tar"},
        {GetFileTitle, u"/a.b/c", u"c"},
        {GetFileExt, u"/a/c.tar.gz", u"gz"},
        {GetFileExt, u"/a.b/c", u""},
        {GetFolder, u"/a/b", u"/a/"},
        {GetFolder, u"b", u"b"},
        {GetParentFolder, u"/a/b/", u"/a/"},
        {GetParentFolder, u"/a", u"/"},
        {GetParentFolder, u"b", u"."},
        {GetLastFolderName, u"/a/b/", u"b"},
        {GetLastFolderName, u"b", u""},
        {GetDriveRoot, u"C:\\maps", u"C:/"},
        {GetDriveRoot, u"/a", u"/a"},
    };
    for (const TCase& test : cases) {
        // The operations rewrite their argument in place, so each row needs a string of its own.
        z48PWString path(test.path);
        test.operation(path);
        EXPECT_EQ(path, test.expected) << z48PAString(test.path).c_str();
    }

    z48PWString path(u"/a.b/c");
    EXPECT_EQ(RemoveExt(path), -1);
    // A slash is put in only where one is missing: "/a" gets one, "/a/" does not, and an empty
    // folder must not turn the relative "b\c" into an absolute path.
    for (const auto& [folder, name, expected] :
         {std::tuple(u"/a", u"b.txt", u"/a/b.txt"), {u"/a/", u"b", u"/a/b"}, {u"", u"b\\c", u"b/c"}}) {
        path.Assign(folder);
        AppendPath(path, name);
        EXPECT_EQ(path, expected);
    }
}

TEST_F(FileUtils, MakesAndRemovesFolders) {
    // Folders are made up to the last slash. "x/y/z.dat" therefore makes x/y and leaves the name
    // alone, while the closing slash of "x/y/z/" below makes z a folder too.
    EXPECT_TRUE(CreateFolder(Path("x/y/z.dat")));
    EXPECT_TRUE(Exists("x/y"));
    EXPECT_FALSE(Exists("x/y/z.dat"));
    EXPECT_TRUE(CreateFolder(Path("x/y/z/"))) << "some of it exists";
    WriteFile(m_folder / "x/y/z/file", "");
    WriteFile(m_folder / "x/.hidden", "");
    WriteFile(m_folder / "kept", "text");
    fs::create_directory(m_folder / "outside");
    WriteFile(m_folder / "outside/kept", "text");
    // A link within the tree to a folder outside it. DeleteTree has to remove the link itself;
    // descending through it would delete outside/kept.
    fs::create_directory_symlink(m_folder / "outside", m_folder / "x/link");
    EXPECT_FALSE(CreateFolder(Path("kept/sub/"))) << "a file stands in the way";

    EXPECT_TRUE(DeleteTree(Path("x/")));
    EXPECT_FALSE(Exists("x"));
    EXPECT_EQ(Content("outside/kept"), "text") << "links are not followed";
    EXPECT_TRUE(DeleteTree(Path("x"))) << "gone already";
}

TEST_F(FileUtils, TestsFiles) {
    WriteFile(m_folder / "a", "1234");
    EXPECT_EQ(GetFileSize(Path("a")), 4);
    EXPECT_EQ(GetFileSize(Path("b")), -1);
    EXPECT_TRUE(CanOpen(Path("a"), z48PBinFile::ReadOnly));
    EXPECT_FALSE(CanOpen(Path(""), z48PBinFile::ReadOnly));
    // The Create mode could bring the missing file into being, but asking must neither succeed nor
    // leave a file behind.
    EXPECT_FALSE(CanOpen(Path("b"), z48PBinFile::Create));
    EXPECT_FALSE(Exists("b"));

    // Starts as true so that the call has to set it to false for a missing file.
    bool exists = true;
    EXPECT_TRUE(CanCreateFile(Path("b"), exists));
    EXPECT_FALSE(exists || Exists("b"));
    EXPECT_TRUE(CanCreateFile(Path("a"), exists));
    EXPECT_TRUE(exists);
    EXPECT_FALSE(CanCreateFile(Path("no/b"), exists));

    // The answer tells whether the file had to grow: four bytes already suffice for 4, whereas 6
    // appends two zeros.
    EXPECT_FALSE(EnsureFileSize(Path("a"), 4));
    EXPECT_TRUE(EnsureFileSize(Path("a"), 6));
    // The explicit length keeps the two zeros, at which a plain literal would end.
    EXPECT_EQ(Content("a"), std::string("1234\0\0", 6));
    EXPECT_TRUE(GetFileAttributes(u"/tmp/.x/").hidden);
    // The last component begins with a dot here as well, but ".." is a way up and not a hidden
    // name.
    EXPECT_FALSE(GetFileAttributes(u"/tmp/.x/..").hidden);
}

TEST_F(FileUtils, CopiesAndMovesWithoutLosingTheTarget) {
    WriteFile(m_folder / "a", "new");
    WriteFile(m_folder / "b", "old");
    // Comparing names would not show that "link" and "a" are one file, and opening the target for
    // writing could then empty the source before it is read.
    fs::create_symlink(m_folder / "a", m_folder / "link");
    EXPECT_FALSE(CopyFile(Path("a"), Path("a")));
    EXPECT_FALSE(CopyFile(Path("a"), Path("link"))) << "the same file by another name";
    EXPECT_EQ(Content("a"), "new");
    EXPECT_FALSE(CopyFile(Path("missing"), Path("b")));
    EXPECT_EQ(Content("b"), "old");
    EXPECT_TRUE(CopyFile(Path("a"), Path("b")));
    EXPECT_EQ(Content("b"), "new");

    // Renaming a file to itself succeeds. The last argument permits replacing an existing target,
    // so the next call fails merely because b is there.
    EXPECT_TRUE(RenameFile(Path("a"), Path("a"), true));
    EXPECT_FALSE(RenameFile(Path("a"), Path("b"), false));
    EXPECT_FALSE(RenameFile(Path("a"), Path("no/b"), true));
    EXPECT_FALSE(RenameFile(Path("missing"), Path("b"), true));
    EXPECT_TRUE(Exists("a") && Exists("b"));
    EXPECT_TRUE(MoveFile(Path("a"), Path("b"), true));
    EXPECT_FALSE(Exists("a"));
}

TEST_F(FileUtils, TellsHowACopyProceeds) {
    struct TProgress : z48PCopyProgress {
        bool NotifyCopied(int64_t copied, int64_t total) override {
            calls.emplace_back(copied, total);
            return calls.size() != stopAt;
        }
        std::vector<std::pair<int64_t, int64_t>> calls;
        // Each call is recorded before the comparison, so the size is at least 1 and the default 0
        // never stops the copy.
        size_t stopAt = 0;
    } progress;
    constexpr int64_t kSize = 5 << 20;
    // The comma operator creates the file first, because resize_file needs an existing one; it
    // then stretches the file to 5 MiB without writing that much.
    fs::resize_file((WriteFile(m_folder / "a", "x"), m_folder / "a"), kSize);
    WriteFile(m_folder / "b", "old");

    // CopyFileWithProgress leaves the number of the step that failed in systemError; 0 stands for
    // success here. Asserted below are 1 for a target that may not be overwritten, 2 for a missing
    // target folder, 3 for a missing source and 6 for a copy stopped by the progress object.
    const auto stepOfFailure = [&](const char* source, const char* target, bool overwrite) {
        return CopyFileWithProgress(&progress, Path(source), Path(target), overwrite)
                   ? 0
                   : z48PSystem::GetLastError()->systemError;
    };
    EXPECT_EQ(stepOfFailure("a", "b", false), 1);
    EXPECT_EQ(stepOfFailure("a", "no/b", true), 2);
    EXPECT_EQ(stepOfFailure("missing", "b", true), 3);
    progress.stopAt = 2;
    EXPECT_EQ(stepOfFailure("a", "b", true), 6);
    EXPECT_EQ(Content("b"), "old");
    // Clears the recorded calls along with stopAt; those of the stopped copy would otherwise be
    // counted among the three expected below.
    progress = {};
    EXPECT_EQ(stepOfFailure("a", "b", true), 0);
    ASSERT_EQ(progress.calls.size(), 3u);
    EXPECT_EQ(progress.calls.back(), std::pair(kSize, kSize));
    EXPECT_TRUE(Content("a") == Content("b"));
    // Only a and b may remain, so neither the stopped copy nor the finished one has left a
    // temporary file.
    EXPECT_EQ(std::distance(fs::directory_iterator(m_folder.Path()), {}), 2) << "something was left behind";
}

TEST_F(FileUtils, KeepsTheOldVersionWhenTheVolumeIsFull) {
    TestVolume volume(256 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    WriteFile(volume / "settings", "old");
    WriteFile(m_folder / "large", std::string(100'000, 'x'));
    volume.Fill(50'000);
    const z48PWString path = Wide(volume / "settings");
    EXPECT_FALSE(CopyFile(Path("large"), path));
    EXPECT_TRUE(z48Platform::GetSystem()->IsStorageFull());
    EXPECT_EQ(ReadFile(volume / "settings"), "old");
    EXPECT_EQ(GetFileSize(Wide(volume / "settings.~unfinished~")), -1) << "the unfinished one takes no room";

    // Small enough for the buffer: only the commit can notice.
    volume.Fill();
    z48PFileReplacement replacement(path);
    ASSERT_TRUE(replacement.IsOpen());
    EXPECT_TRUE(replacement.GetFile().Write(uint32_t(1)));
    EXPECT_FALSE(replacement.Commit());
    EXPECT_EQ(ReadFile(volume / "settings"), "old");

    // The flag is still set from the full volume. It is reset by hand so that the last check
    // proves that a read-only volume does not raise it.
    z48Platform::GetSystem()->SetStorageFull(false);
    volume.MakeReadOnly();
    EXPECT_FALSE(replacement.Open(path));
    EXPECT_EQ(z48PSystem::GetLastError()->systemError, EROFS);
    EXPECT_FALSE(z48Platform::GetSystem()->IsStorageFull());
}

TEST_F(FileUtils, AnUnfinishedVersionGoesWithoutMemory) {
    const z48PWString path = Path("settings");
    {
        // The new version grows beside the target under the suffix ".~unfinished~" and takes its
        // name only on Commit.
        z48PFileReplacement replacement(path);
        EXPECT_TRUE(Exists("settings.~unfinished~"));
        // Refuses heap memory until the end of the block, so both Cancel and the destructor must
        // manage without allocating, even for the name of the file to delete.
        const HeapRefusal refusal;
        replacement.Cancel();
    }
    EXPECT_FALSE(Exists("settings.~unfinished~"));
}

TEST_F(FileUtils, PutsAsideOnlyWhatIsDamagedForGood) {
    // Taken before the file is judged damaged. If the count has moved on since, the failure may
    // have come from lack of memory, and the file must stay; refusals - 1 below plays such an
    // outdated count.
    const uint32_t refusals = z48PRetry::CountRefusals();
    EXPECT_FALSE(PutAsideDamaged(Path("pins"), refusals)) << "there is none";
    // The second round finds pins.damaged from the first and has to replace it.
    for (const char* content : {"first", "second"}) {
        WriteFile(m_folder / "pins", content);
        EXPECT_FALSE(PutAsideDamaged(Path("pins"), refusals - 1)) << "memory was short meanwhile";
        EXPECT_TRUE(PutAsideDamaged(Path("pins"), refusals));
        EXPECT_FALSE(Exists("pins"));
        EXPECT_EQ(Content("pins.damaged"), content);
    }

    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    WriteFile(volume / "pins", "text");
    volume.Fill();
    EXPECT_FALSE(PutAsideDamaged(Wide(volume / "pins"), z48PRetry::CountRefusals())) << "a new one would find no room";
    EXPECT_EQ(ReadFile(volume / "pins"), "text");
}

// A process saves one version after another and is killed at any moment: the file must always be one of them, whole.
TEST_F(FileUtils, KilledSavingsLeaveAWholeFile) {
    // Every word of a file holds its version, so a mixture of two savings shows as an unequal word
    // and a cut one as a size other than 80,000 bytes.
    constexpr uint32_t kWords = 20'000;
    const std::string path = m_folder / "settings";
    const auto save = [&](uint32_t version) {
        z48PFileReplacement replacement(Wide(path));
        for (uint32_t i = 0; i < kWords; ++i) replacement.GetFile().Write(version);
        return replacement.Commit();
    };
    ASSERT_TRUE(save(0));
    uint32_t last = 0;
    for (int round = 0; round < 40; ++round) {
        // The killed process counts on its own copy of last, so the increments do not arrive here.
        // That is why last is taken from the file after each round, and a greater version proves
        // that at least one saving was completed.
        RepeatAndKill(round, [&] { return save(++last); });

        const std::string content = ReadFile(path);
        ASSERT_EQ(content.size(), kWords * sizeof(uint32_t)) << "round " << round;
        const uint32_t version = z48LoadUnaligned<uint32_t>(content.data());
        EXPECT_GT(version, last);
        for (uint32_t i = 0; i < kWords; ++i) {
            ASSERT_EQ(z48LoadUnaligned<uint32_t>(content.data() + i * sizeof(uint32_t)), version) << "round " << round;
        }
        last = version;
    }
}
