/*
 * Checks how z48PZip extracts, walks, writes and extends zip archives, and how it splits and joins
 * paths. Archives to be extracted mostly come from MakeArchive, which calls minizip directly and
 * so can hold hostile names like "../out". The outcome is judged on disk: Files lists what arrived
 * below a folder, ReadFile gives the content. Refused or failed extractions must leave older files
 * as they were and nothing half written. An archive that is written must be closed with
 * CloseWriter before it is opened for reading, as its list of entries comes last.
 */
#include <gtest/gtest.h>
#include <minizip/zip.h>

#include <filesystem>

#include "Platform/IO/ZLib.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace fs = std::filesystem;

namespace {

struct TEntry {
    std::string name;
    std::string content = {};
};

// Made without the engine: names stand in the archive as they are given.
void MakeArchive(const std::string& path, const std::vector<TEntry>& entries) {
    zipFile zip = zipOpen64(path.c_str(), APPEND_STATUS_CREATE);
    for (const TEntry& entry : entries) {
        zip_fileinfo info = {};
        // A name ending in a slash is a folder, and 0x10 is the DOS attribute for one.
        info.external_fa = entry.name.ends_with('/') ? 0x10 : 0;
        zipOpenNewFileInZip(zip, entry.name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
        zipWriteInFileInZip(zip, entry.content.data(), static_cast<unsigned>(entry.content.size()));
        EXPECT_EQ(zipCloseFileInZip(zip), ZIP_OK);
    }
    EXPECT_EQ(zipClose(zip, nullptr), ZIP_OK);
}

class ZipArchive : public PlatformTest {
protected:
    z48PWString Path(const std::string& name) const { return z48PWString(m_folder / name); }
    // The files below a folder, with their paths from there.
    std::vector<std::string> Files(const std::string& name) const {
        std::vector<std::string> files;
        // The iterator throws if the folder is missing, so a caller that expects an empty list
        // also requires the folder to exist.
        for (const auto& entry : fs::recursive_directory_iterator(m_folder / name)) {
            if (entry.is_regular_file()) files.push_back(entry.path().lexically_relative(m_folder / name));
        }
        // The order of a directory is unspecified. The sort goes by bytes, so "é.map" follows
        // "y.txt".
        std::sort(files.begin(), files.end());
        return files;
    }
    using TFiles = std::vector<std::string>;

    TempFolder m_folder;
};

}  // namespace

TEST_F(ZipArchive, IsExtractedAsAskedFor) {
    MakeArchive(m_folder / "guide.zip",
                {{"x/"}, {"x/y.txt", "why"}, {"a.TXT", "a"}, {"x/deep/é.map", std::string(50'000, 'm')}});
    EXPECT_TRUE(z48PZip::Extract(Path("guide.zip"), Path("all")));
    EXPECT_EQ(Files("all"), (TFiles{"a.TXT", "x/deep/é.map", "x/y.txt"}));
    EXPECT_EQ(ReadFile(m_folder / "all/x/deep/é.map"), std::string(50'000, 'm'));

    EXPECT_TRUE(z48PZip::Extract(Path("guide.zip"), Path("flat"), true));
    EXPECT_EQ(Files("flat"), (TFiles{"a.TXT", "y.txt", "é.map"}));

    // The filter is a part of the entry's name. It ignores case, as the walk below shows, where
    // "txt" also finds "a.TXT".
    EXPECT_TRUE(z48PZip::ExtractMatching(Path("guide.zip"), Path("some"), u"y", false));
    EXPECT_EQ(Files("some"), (TFiles{"x/y.txt"}));

    z48PZip zip;
    ASSERT_TRUE(zip.OpenArchive(Path("guide.zip")));
    EXPECT_EQ(zip.GetEntryCount(), 4u);
    ASSERT_TRUE(zip.GotoFirstEntry(u"txt"));
    z48PZipEntryInfo info;
    ASSERT_TRUE(zip.GetEntryInfo(info));
    EXPECT_EQ(info.name, u"x/y.txt");
    EXPECT_EQ(info.size, 3u);
    EXPECT_TRUE(zip.GotoNextEntry(u"txt"));
    // Without a target the files go into a folder named after the archive, here "guide".
    EXPECT_TRUE(zip.ExtractEntry(nullptr, false));
    EXPECT_EQ(Files("guide"), (TFiles{"a.TXT"})) << "beside the archive";
    EXPECT_FALSE(zip.GotoNextEntry(u"txt"));
    EXPECT_TRUE(zip.ExtractAll(Path("again"), false)) << "from the first entry on";
    EXPECT_EQ(Files("again"), Files("all"));
}

TEST_F(ZipArchive, NothingLeavesTheTargetFolder) {
    // The list has parent steps, absolute paths, backslashes, drive letters with and without a
    // slash, and names that lead back to the target or above it.
    for (const char* name :
         {"../out", "/tmp/velmor-out", "..\\out", "\\out", "a/../../out", "c:/out", "c:out", "../out/", "a/..", ".."}) {
        MakeArchive(m_folder / "bad.zip", {{name, "bad"}});
        EXPECT_FALSE(z48PZip::Extract(Path("bad.zip"), Path("in/side"))) << name;
        // Dropping the folders would make some of these names harmless, but they are refused all
        // the same.
        EXPECT_FALSE(z48PZip::Extract(Path("bad.zip"), Path("in/side"), true)) << name;
        // The target lies two levels down, so a file that went one or two levels up would still be
        // found here.
        EXPECT_EQ(Files("."), (TFiles{"bad.zip"})) << name;
    }
    EXPECT_FALSE(fs::exists("/tmp/velmor-out"));
    // Two dots inside a name are no parent step, and the backslash separates folders, so this
    // becomes "b..c" in folder "a".
    MakeArchive(m_folder / "good.zip", {{"a\\b..c", "good"}});
    EXPECT_TRUE(z48PZip::Extract(Path("good.zip"), Path("in")));
    EXPECT_EQ(ReadFile(m_folder / "in/a/b..c"), "good");
}

TEST_F(ZipArchive, DamageLeavesTheOldFile) {
    MakeArchive(m_folder / "a.zip", {{"file", std::string(20'000, 'n')}});
    fs::create_directory(m_folder / "to");
    WriteFile(m_folder / "to/file", "old");
    std::string bytes = ReadFile(m_folder / "a.zip");
    // The name is four bytes long and the packed data follows it, so ten bytes on lies within that
    // data.
    bytes[bytes.find("file") + 10] ^= 0x55;
    WriteFile(m_folder / "a.zip", bytes);
    EXPECT_FALSE(z48PZip::Extract(Path("a.zip"), Path("to")));
    EXPECT_EQ(ReadFile(m_folder / "to/file"), "old");
    // The list shows that no working copy was left beside the old file.
    EXPECT_EQ(Files("to"), (TFiles{"file"}));
}

TEST_F(ZipArchive, ADamagedListIsNoShortOne) {
    MakeArchive(m_folder / "a.zip", {{"one", std::string(1000, '1')}, {"two", "2"}, {"three", "3"}});
    const std::string whole = ReadFile(m_folder / "a.zip");
    // These four bytes open each record of the list at the archive's end. The second record is
    // spoiled below, while the first still reads well, so the fault must not pass for the end of
    // the list.
    const size_t first = whole.find("PK\1\2");
    std::string bytes = whole;
    bytes[whole.find("PK\1\2", first + 1)] = 'X';
    WriteFile(m_folder / "a.zip", bytes);
    EXPECT_FALSE(z48PZip::Extract(Path("a.zip"), Path("to")));

    // The first entry claims more bytes than it has, in its own header and in the list.
    bytes = whole;
    // Both bytes are the second of an unpacked size: 1000 is 0x03E8 and becomes 0x13E8, which is
    // 5096. The packed data and its checksum still agree, so only the length gives it away.
    bytes[23] = bytes[first + 25] = 0x13;
    WriteFile(m_folder / "a.zip", bytes);
    EXPECT_FALSE(z48PZip::Extract(Path("a.zip"), Path("short")));
    EXPECT_EQ(Files("short"), TFiles{});
}

TEST_F(ZipArchive, NoEntryIsTakenForAWorkingCopy) {
    // "a" comes last, so a working copy named "a.new" or "a.tmp" would destroy a file that is
    // already there.
    MakeArchive(m_folder / "a.zip", {{"a.new", "1"}, {"a.tmp", "2"}, {"a", "3"}});
    EXPECT_TRUE(z48PZip::Extract(Path("a.zip"), Path("to")));
    EXPECT_EQ(Files("to"), (TFiles{"a", "a.new", "a.tmp"}));
}

TEST_F(ZipArchive, AFullVolumeLeavesNothingHalfWritten) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    MakeArchive(m_folder / "a.zip", {{"file", std::string(200'000, 'n')}});
    EXPECT_FALSE(z48PZip::Extract(Path("a.zip"), z48PWString(volume / "to")));
    // The folder is made, but the part of the 200,000 bytes that fitted has to go again.
    EXPECT_TRUE(fs::is_empty(volume / "to"));
}

TEST_F(ZipArchive, FoldersComeBackAsTheyWere) {
    fs::create_directories(m_folder / "tree/sub/empty");
    WriteFile(m_folder / "tree/one", "1");
    WriteFile(m_folder / "tree/sub/two.txt", std::string(100'000, '2'));
    ASSERT_TRUE(z48PZip::ZipFolder(Path("tree/"), false));
    EXPECT_TRUE(z48PZip::Extract(Path("tree.zip"), Path("back")));
    EXPECT_EQ(Files("back/tree"), Files("tree"));
    // Files lists no folders, so the empty one, which needs an entry of its own, is looked for
    // separately.
    EXPECT_TRUE(fs::is_directory(m_folder / "back/tree/sub/empty"));
    EXPECT_EQ(ReadFile(m_folder / "back/tree/sub/two.txt"), std::string(100'000, '2'));

    z48PZip zip;
    // The last argument keeps the entries that are there. The counters below start anew and show
    // just the one file with its one byte.
    ASSERT_TRUE(zip.CreateArchive(Path("tree.zip"), nullptr, true));
    WriteFile(m_folder / "more", "m");
    EXPECT_TRUE(zip.AddFile(Path("more"), false));
    EXPECT_FALSE(zip.AddFile(u"/etc/hostname", false)) << "outside the root folder";
    EXPECT_EQ(zip.GetFilesAdded(), 1u);
    EXPECT_EQ(zip.GetBytesAdded(), 1u);
    EXPECT_TRUE(zip.CloseWriter());
    ASSERT_TRUE(zip.OpenArchive(Path("tree.zip")));
    // Three folders and two files from the tree, and the file added afterwards.
    EXPECT_EQ(zip.GetEntryCount(), 6u);

    ASSERT_TRUE(z48PZip::ZipFile(Path("tree/sub/two.txt")));
    // The archive stands beside the file with its extension replaced, and the entry carries no
    // folders.
    EXPECT_TRUE(z48PZip::Extract(Path("tree/sub/two.zip"), Path("single")));
    EXPECT_EQ(Files("single"), (TFiles{"two.txt"}));
}

TEST_F(ZipArchive, FilesAreAddedWhole) {
    for (const char* name : {"plain", "🗺"}) WriteFile(m_folder / name, name);
    // A time in the past tells an entry that got its file's time from one that got the current
    // time or none.
    const auto anHourAgo = fs::last_write_time(m_folder / "plain") - std::chrono::hours(1);
    for (const char* name : {"plain", "🗺"}) fs::last_write_time(m_folder / name, anHourAgo);
    z48PZip zip;
    ASSERT_TRUE(zip.CreateArchive(Path("a.zip")));
    EXPECT_TRUE(zip.AddFile(Path("plain"), false));
    EXPECT_TRUE(zip.AddFile(Path("🗺"), false));
    ASSERT_TRUE(zip.CloseWriter());
    EXPECT_NE(ReadFile(m_folder / "a.zip").find("🗺"), std::string::npos) << "named as other programs do it";
    z48PZipEntryInfo plain, map;
    EXPECT_TRUE(zip.OpenArchive(Path("a.zip")) && zip.GetEntryInfo(plain));
    EXPECT_TRUE(zip.GotoNextEntry() && zip.GetEntryInfo(map));
    EXPECT_EQ(map.dosTime, plain.dosTime);

    // The kernel's files say that they have a page.
    ASSERT_TRUE(zip.CreateArchive(Path("b.zip")));
    // They yield just a few bytes, though, so a file that ends before its stated size must not be
    // added as if it were whole.
    EXPECT_FALSE(zip.AddFile(u"/sys/class/net/lo/mtu", true));
}

TEST(ZipPath, IsTakenApartAndPutTogether) {
    // The drive keeps its colon and the folder its closing slash, while the extension loses its
    // dot. The last dot after the last slash counts, so "/sd.card/file" has no extension and
    // "a.b.zip" is named "a.b".
    const struct {
        const char16_t *path, *drive, *folder, *name, *extension;
    } cases[] = {
        {u"/sdcard/maps/file.zip", u"", u"/sdcard/maps/", u"file", u"zip"},
        {u"/sdcard/maps/", u"", u"/sdcard/maps/", u"", u""},
        {u"/sd.card/file", u"", u"/sd.card/", u"file", u""},
        {u"file.zip", u"", u"", u"file", u"zip"},
        {u"c:/maps/a.b.zip", u"c:", u"/maps/", u"a.b", u"zip"},
    };
    for (const auto& c : cases) {
        z48PWString drive, folder, name, extension, path;
        z48PZip::SplitPath(c.path, &drive, &folder, &name, &extension);
        EXPECT_EQ(drive, c.drive);
        EXPECT_EQ(folder, c.folder);
        EXPECT_EQ(name, c.name);
        EXPECT_EQ(extension, c.extension);
        z48PZip::MakePath(path, drive, folder, name, extension);
        EXPECT_EQ(path, c.path);
    }
    z48PWString path;
    // Missing colon and slashes are added, backslashes are turned, and the dot that is already
    // there is not doubled.
    z48PZip::MakePath(path, u"c", u"maps\\new", u"a", u".zip");
    EXPECT_EQ(path, u"c:/maps/new/a.zip");
}
