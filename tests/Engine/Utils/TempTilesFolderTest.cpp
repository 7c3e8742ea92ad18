/*
 * Checks how the folder of temporary tiles is kept within its limits: which files are deleted and
 * in what order, and when online mode is refused. The fixture fills a folder with files of chosen
 * size and age, and is itself the owner that may object to a deletion. The limit comes from a test
 * double of the online mode, the free space from an override of the system's value.
 */
#include "Engine/Utils/TempTilesFolder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "Platform/Core/System.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/DiskMap.h"

namespace fs = std::filesystem;

namespace {

constexpr int64_t kMB = 1 << 20;

class TempTilesFolder : public PlatformTest, protected ITempFileOwner {
protected:
    TempTilesFolder() { m_tiles.SetPath(z48PWString((m_folder / "tiles").c_str())); }
    // The override belongs to the system and not to this object, so it would reach into the next
    // test.
    ~TempTilesFolder() override { z48PSystem::OverrideFreeSpace(-1); }

    // The first one is the oldest.
    void AddFile(const std::string& name, int64_t size) {
        const fs::path path = m_folder / ("tiles/" + name);
        fs::create_directories(path.parent_path());
        WriteFile(path, "");
        fs::resize_file(path, static_cast<uintmax_t>(size));
        // The first file gets an age of 99 hours, the second 98, and so on. Without this the files
        // of one test would be nearly the same age and their order left to chance.
        fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(100 - ++m_files));
    }
    std::string GetFiles() const {
        std::vector<std::string> names;
        for (const auto& file : fs::directory_iterator(m_folder / "tiles")) names.push_back(file.path().filename());
        std::sort(names.begin(), names.end());
        std::string all;
        for (const std::string& name : names) all += name + ' ';
        return all;
    }
    EAnswer OnTempFileDelete(z48PWTextRef path) override {
        return path.View().ends_with(u"1_1.dat1") ? EAnswer::Keep : EAnswer::Delete;
    }

    TempFolder m_folder;
    TestOnlineMode m_onlineMode;
    CTempTilesFolder m_tiles{m_onlineMode};
    int m_files = 0;
};

TEST_F(TempTilesFolder, DeletesTheOldestFilesFirst) {
    for (const char* name : {"1_1.dat1", "1_2.dat1", "b.sat", "1_3.dat1", "1_4.dat1", "1_5.map"}) AddFile(name, kMB);
    ASSERT_TRUE(m_tiles.Init(10 * kMB));
    // There are six files of 1 MB, but the .map file does not count as a tile.
    EXPECT_EQ(m_tiles.GetUsedBytes(), 5 * kMB);
    m_tiles.RegisterOwner(*this);
    m_onlineMode.limit = 5 * kMB;
    EXPECT_TRUE(m_tiles.MakeRoom(false));
    EXPECT_EQ(m_tiles.GetUsedBytes(), 5 * kMB);
    m_onlineMode.limit = 1 * kMB;
    EXPECT_TRUE(m_tiles.MakeRoom(false));
    // The oldest file is kept by its owner, so the next two go. Then it stops, although 3 MB are
    // still above the limit of 1 MB.
    EXPECT_EQ(GetFiles(), "1_1.dat1 1_3.dat1 1_4.dat1 1_5.map ") << "2 MB at once";
    m_onlineMode.limit = 0;
    EXPECT_TRUE(m_tiles.MakeRoom(true));
    m_tiles.UnregisterOwner(*this);
    EXPECT_EQ(GetFiles(), "1_1.dat1 1_5.map ");
    EXPECT_EQ(m_tiles.GetUsedBytes(), kMB);
}

TEST_F(TempTilesFolder, NeedsRoomToGoOnline) {
    AddFile("1_1.dat1", 3 * kMB);
    // 3 MB of the 10 are there already, so 7 must be free, and 6 are too few.
    z48PSystem::OverrideFreeSpace(6 * kMB);
    EXPECT_FALSE(m_tiles.Init(10 * kMB));
    EXPECT_EQ(m_onlineMode.failures, std::vector{IOnlineMode::TFailure::NoSpaceForTiles});
    z48PSystem::OverrideFreeSpace(7 * kMB);
    EXPECT_TRUE(m_tiles.Init(10 * kMB)) << "with what is there already";
}

// The engine would not start again without it.
TEST_F(TempTilesFolder, TilesLeaveRoomForTheEngine) {
    for (const char* name : {"1_2.dat1", "1_1.dat1"}) AddFile(name, kMB);
    z48PSystem::OverrideFreeSpace(100 * kMB);
    ASSERT_TRUE(m_tiles.Init(10 * kMB));
    m_tiles.RegisterOwner(*this);
    EXPECT_TRUE(m_tiles.MakeRoom(false));
    EXPECT_EQ(m_tiles.GetUsedBytes(), 2 * kMB);
    // No limit is set here, so it is the lack of free space that costs the older file.
    z48PSystem::OverrideFreeSpace(z48PSystem::kSpaceToLeave);
    EXPECT_TRUE(m_tiles.MakeRoom(false));
    EXPECT_EQ(GetFiles(), "1_1.dat1 ");
    EXPECT_TRUE(m_onlineMode.isAllowed);
    EXPECT_FALSE(m_tiles.MakeRoom(false)) << "nothing more can go";
    EXPECT_FALSE(m_onlineMode.isAllowed);
    m_tiles.UnregisterOwner(*this);
}

TEST_F(TempTilesFolder, FilesOfOlderFormatsGo) {
    for (const char* name : {"1_2.dat1", "1_5.map", "MapsListBackup.txt", "a.sat", "a.sat2"}) AddFile(name, 1);
    AddFile("1_2.dat1.unread", 1);        // the card may have lost some of it
    AddFile("1_4.dat1.~unfinished~", 1);  // an import was killed
    TTilesDiskCache::PurgeOldCacheFiles(m_tiles.GetPath());
    EXPECT_EQ(GetFiles(), "1_2.dat1 1_2.dat1.unread 1_5.map MapsListBackup.txt a.sat a.sat2 ");
    AddFile("1_3.DAT", 1);
    AddFile("1_3.dat", 1);
    EXPECT_TRUE(m_tiles.Init(0));
    // Init with a size of 0 also takes the package, the list and a.sat2. The name 1_3.DAT stays
    // because case matters.
    EXPECT_EQ(GetFiles(), "1_2.dat1 1_2.dat1.unread 1_3.DAT a.sat ");
}

}  // namespace
