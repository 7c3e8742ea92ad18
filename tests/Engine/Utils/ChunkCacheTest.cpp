/*
 * Drives a z48PChunkCache that keeps one file per key in a temporary folder. The fixture is the
 * cache's observer: it supplies the stream for a key, says which entries may go and closes the
 * stream when a file is deleted. The tests compare the names left in the folder, which consist of
 * the map given to Open and the key.
 */
#include "Engine/Utils/ChunkCache.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "Platform/IO/FileStream.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/DiskMap.h"

namespace fs = std::filesystem;

namespace {

class ChunkCache : public PlatformTest, public z48PChunkCacheObserver {
protected:
    ChunkCache() {
        m_tiles.SetPath(z48PWString(m_folder / ""));
        EXPECT_TRUE(m_cache.Init(3, 0.8f));
    }

    bool Add(uint32_t key, std::string_view data) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(data.data());
        return m_cache.ChunkCacheAdd(key, 0, {bytes, data.size()}, true, false);
    }
    using TNames = std::vector<std::string>;
    TNames Files() const {
        TNames names;
        for (const auto& entry : fs::directory_iterator(m_folder.Path())) names.push_back(entry.path().filename());
        // A directory is listed in no particular order, so the names are sorted for comparison.
        std::sort(names.begin(), names.end());
        return names;
    }

    bool CanEvictEntry(uint32_t key, const TZoneInfo&) override { return key != m_needed; }
    // Empties the entry while checking that it had a file, so releasing it a second time would
    // fail the test.
    void ReleaseEntry(TZoneInfo& zone) override { EXPECT_TRUE(std::exchange(zone, {}).hasFile); }
    void OnFileDelete(uint32_t key) override { m_files.erase(key); }
    z48PStream* GetChunkStream(uint32_t key, TZoneInfo&, uint32_t) override {
        z48PBinFile& file = m_files[key];
        const z48PWString path = m_cache.GetFileName(key);
        // Creates the file only if there is none to open. The stream stays in m_files, so later
        // chunks of the same key go to the same one.
        if (!file.IsOpen() && !file.Open(path, z48PBinFile::ReadWrite)) file.Open(path, z48PBinFile::CreateReadWrite);
        return &file;
    }
    bool CommitChunk(uint32_t, TZoneInfo&, bool) override { return true; }

    TempFolder m_folder;
    TestOnlineMode m_onlineMode;
    CTempTilesFolder m_tiles{m_onlineMode};
    std::map<uint32_t, z48PBinFile> m_files;
    uint32_t m_needed = 0;
    z48PChunkCache m_cache{m_tiles, *this};
};

}  // namespace

TEST_F(ChunkCache, KeepsAsManyFilesAsItHasEntries) {
    m_cache.Open(7);
    EXPECT_EQ(m_cache.GetWritePosition(1, 0), 0);
    EXPECT_TRUE(Add(1, "one"));
    EXPECT_TRUE(Add(1, "more"));
    // Chunks of one key are appended: "one" and "more" make 3 + 4 = 7.
    EXPECT_EQ(m_cache.GetWritePosition(1, 0), 7);
    EXPECT_TRUE(Add(2, "two"));
    EXPECT_TRUE(m_cache.Lookup(1));
    EXPECT_TRUE(Add(3, "three"));
    // With 3 entries and a share of 0.8, two files remain after the third is added. The lookup
    // made 1 more recent than 2.
    EXPECT_EQ(Files(), (TNames{"7_1.dat1", "7_3.dat1"})) << "2 was used longest ago";
    EXPECT_EQ(m_tiles.GetUsedBytes(), 12);
    m_needed = 1;
    EXPECT_TRUE(Add(4, "four"));
    EXPECT_TRUE(Add(5, "five"));
    // Now 1 is the oldest, but m_needed protects it, so 3 goes first and then 4.
    EXPECT_EQ(Files(), (TNames{"7_1.dat1", "7_5.dat1"}));
    EXPECT_FALSE(m_cache.Lookup(4));
}

TEST_F(ChunkCache, TakesUpTheFilesOfItsMap) {
    for (const char* name : {"7_1.dat1", "7_2.dat1", "8_1.dat1", "junk.dat1", "other.txt"}) {
        WriteFile(m_folder / name, "x");
    }
    m_cache.Open(7);
    EXPECT_TRUE(m_cache.Lookup(1));
    EXPECT_TRUE(m_cache.Lookup(2));
    // Opening map 7 removes junk.dat1, which has the cache's extension but no map and key, and
    // leaves the file of map 8 and foreign extensions alone.
    EXPECT_EQ(Files(), (TNames{"7_1.dat1", "7_2.dat1", "8_1.dat1", "other.txt"}));
    m_cache.Open(8);
    EXPECT_TRUE(m_cache.Lookup(1));
    EXPECT_FALSE(m_cache.Lookup(2));
}
