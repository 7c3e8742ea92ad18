/*
 * Checks z48PDirList on files that really exist, with times set by the fixture. A list belongs to
 * one folder; AddFolder fills it from a mask, Scan also merges the phone and card folders set as
 * base paths, and ScanTree adds lists for subfolders. Names walks a list and returns its paths as
 * one string, so the tests compare content and order together.
 */
#include "Platform/IO/DirList.h"

#include <fcntl.h>

#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace fs = std::filesystem;

namespace {

class DirList : public PlatformTest {
protected:
    z48PWString Path(const std::string& name) const { return z48PWString((m_folder / name).c_str()); }

    // Writes the name as content, so a file's size is the length of its name. The times are set
    // last because writing changes them.
    void Make(const std::string& name, time_t seconds = 1'000) {
        const std::string path = m_folder / name;
        fs::create_directories(fs::path(path).parent_path());
        WriteFile(path, name);
        const timespec times[] = {{seconds, 0}, {seconds, 0}};
        ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), times, 0), 0);
    }

    // The files in their order, relative to the test's folder.
    std::string Names(z48PDirList& list) const {
        std::string names;
        // Uses the list's own cursor and leaves it behind the last file, so a test must call First
        // again before it reads an entry.
        for (list.First(); list.GetName(); list.Next()) {
            names += names.empty() ? "" : " ";
            names += z48PAString(list.GetName()).c_str() + m_folder.Path().size() + 1;
        }
        return names;
    }

    TempFolder m_folder;
};

}  // namespace

TEST_F(DirList, ListsTheFilesThatMatch) {
    // Read as a pattern, "m[1]" would mean the folder m1; the file there must not turn up.
    for (const char* name : {"m[1]/b.map", "m[1]/a.map", "m[1]/c.txt", "m[1]/sub/d.map", "m1/e.map"}) Make(name);
    z48PDirList list(Path("m[1]"));
    EXPECT_TRUE(list.GetFolder() == Path("m[1]/"));
    list.AddFolder(u"*.map", true);
    EXPECT_EQ(Names(list), "m[1]/a.map m[1]/b.map");
    list.AddFolder(u"sub/*", false);
    EXPECT_EQ(list.Distance(), 3);
    list.First();
    EXPECT_EQ(list.GetSize(), 10);
    EXPECT_EQ(list.GetTime()->GetSeconds(), 1000);
    EXPECT_EQ(list.GetNameAt(-1), nullptr);
    EXPECT_EQ(list.GetNameAt(3), nullptr);

    const z48PTime other;
    EXPECT_EQ(list.FindEntry(Path("M[1]/B.map")), 1);
    // When a time is given, the name alone does not make a match.
    EXPECT_EQ(list.FindEntry(Path("m[1]/b.map"), &other), -1);
    list.RemoveAt(0);
    EXPECT_EQ(Names(list), "m[1]/b.map m[1]/sub/d.map");
}

TEST_F(DirList, NamesOfAllCharactersLeadToTheirFiles) {
    Make("\xED\x95\x9C \xF0\x9F\x98\x80/\xF0\x9F\x97\xBA\xC3\xA9.map");
    z48PDirList list(Path("\xED\x95\x9C \xF0\x9F\x98\x80"));
    list.AddFolder(u"\U0001F5FA*", true);
    ASSERT_EQ(list.Distance(), 1);
    EXPECT_GT(z48PFileUtils::GetFileSize(list.GetName()), 0);
    EXPECT_TRUE(z48PBinFile(list.GetName(), z48PBinFile::ReadOnly).IsOpen());
}

TEST_F(DirList, FindsByMask) {
    Make("axxb.map.MAP");
    z48PDirList list(Path(""));
    list.AddFolder(u"*", true);
    // Case is ignored, and a star may span dots: in "a*b*p" the second one covers ".map.MA".
    for (const char16_t* mask : {u"*", u"*.map", u"a*b*p", u"AXXB.MAP.map", u"*map*", u"a*x*b*"}) {
        EXPECT_EQ(list.FindMatch(mask), 0) << z48PAString(mask).c_str();
    }
    // A mask has to cover the whole name. "*.ma" leaves the last letter over, and "a*xxx*" wants
    // three x where there are two.
    for (const char16_t* mask : {u"", u"*.ma", u"xxb*", u"a*xxx*", u"axxb.map"}) {
        EXPECT_EQ(list.FindMatch(mask), -1) << z48PAString(mask).c_str();
    }
    EXPECT_EQ(list.FindMatch(u"*", nullptr, 1), -1);
}

TEST_F(DirList, ScansBothStorageFolders) {
    Make("phone/maps/b.map", 1000);
    Make("phone/maps/a.map", 3000);
    Make("card/maps/B.map", 2000);
    Make("card/maps/a.map", 2000);
    Make("card/maps/c.map", 1000);
    ASSERT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(Path("phone"), Path("card")));
    for (const char* folder : {"phone/maps", "card/maps"}) {
        z48PDirList list(Path(folder));
        EXPECT_TRUE(list.Scan(u"*.map", true, true));
        // Names that differ in case count as the same file and the newer copy wins: B.map of 2000
        // over b.map of 1000, a.map of 3000 over that of 2000.
        EXPECT_EQ(Names(list), "card/maps/c.map card/maps/B.map phone/maps/a.map") << folder;
        // With false the older copies stay in the list: two files from the phone and three from
        // the card.
        EXPECT_TRUE(list.Scan(u"*.map", false, true));
        EXPECT_EQ(list.Distance(), 5) << "each file once";
    }
    z48PDirList root(Path("phone"));
    // The list stands for the phone folder, yet the file is found on the card; the backslash is
    // taken as a separator.
    EXPECT_TRUE(root.Scan(u"maps\\c*", true, true));
    EXPECT_EQ(Names(root), "card/maps/c.map");
    EXPECT_FALSE(root.Scan(u"*.txt", true, true));
}

TEST_F(DirList, ScansTrees) {
    for (const char* name : {"a.map", "a.txt", "s/b.txt", "s/t/c.txt"}) Make(name);
    fs::create_directory_symlink(m_folder / "s", m_folder / "link");
    z48PDirList list(Path(""));
    ASSERT_TRUE(list.ScanTree(u"*.map", true));
    EXPECT_EQ(Names(list), "a.map");
    z48PDirList* sub = list.GetSubfolder();
    ASSERT_TRUE(sub);
    EXPECT_EQ(Names(*sub), "s/b.txt") << "all its files, whatever the mask";
    ASSERT_TRUE(sub->GetSubfolder());
    EXPECT_EQ(Names(*sub->GetSubfolder()), "s/t/c.txt");
    list.NextFolder();
    EXPECT_FALSE(list.GetSubfolder()) << "a link is no folder";

    ASSERT_TRUE(list.ScanTree(u"*", false));
    ASSERT_TRUE(list.GetSubfolder());
    EXPECT_EQ(list.GetSubfolder()->Distance(), 0);
    EXPECT_FALSE(z48PDirList(Path("missing")).ScanTree(u"*", true));
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excFileAccess);
}

TEST_F(DirList, Sorts) {
    using EOrder = z48PDirList::EOrder;
    using EKey = z48PDirList::EKey;
    Make("map.old", 3000);
    Make("map.New", 2000);
    Make("b.old", 1000);
    Make("Plain", 4000);
    z48PDirList list(Path(""));
    list.AddFolder(u"*", true);
    // By extension Plain comes first because it has none, and b.old precedes map.old where the
    // extensions are equal.
    for (const auto& [key, expected] : {std::pair(EKey::Name, "b.old map.New map.old Plain"),
                                        {EKey::Extension, "Plain map.New b.old map.old"},
                                        {EKey::Time, "b.old map.New map.old Plain"},
                                        {EKey::Title, "b.old map.New map.old Plain"}}) {
        list.Sort(EOrder::Keep, EOrder::Ascending, key, false);
        EXPECT_EQ(Names(list), expected);
    }
    list.Sort(EOrder::Keep, EOrder::Descending, EKey::Title, false);
    EXPECT_EQ(Names(list), "Plain map.old map.New b.old");

    // As after a copy of the whole folder.
    for (const char* name : {"map.old", "b.old", "Plain", "map.New"}) Make(name, 5000);
    // The list still holds the earlier times, so it has to be read again before it is sorted.
    list.AddFolder(u"*", true);
    // The four times are now equal, so the names decide, in descending order as well.
    list.Sort(EOrder::Keep, EOrder::Descending, EKey::Time, false);
    EXPECT_EQ(Names(list), "Plain map.old map.New b.old");
}
