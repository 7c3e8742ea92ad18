/*
 * Runs z48PChunkCache against real files in a temporary folder. The fixture is the cache's
 * observer: the cache decides which keys stay, and the fixture answers its callbacks with file
 * names, streams and a running byte count. Open picks the map, whose number is part of the file
 * names, so a test opens a map before it adds or looks up keys.
 */
#include "Platform/IO/ChunkCache.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace fs = std::filesystem;

namespace {

using TCache = z48PChunkCache<uint32_t, int>;

// Keeps "7_5.dat" for key 5 of map 7. An entry is 1 while it is in use.
class ChunkCache : public PlatformTest, public TCache::TObserver {
protected:
    ChunkCache() {
        m_cache.SetFolder(z48PWString(m_folder / ""));
        EXPECT_TRUE(m_cache.Init(3, 0.8f));
    }
    ~ChunkCache() override { m_files.clear(); }

    bool Add(uint32_t key, const std::string& data) {
        return m_cache.ChunkCacheAdd(key, 0, data.data(), static_cast<uint32_t>(data.size()), true, false);
    }
    std::string Name(uint32_t key, uint32_t map) const {
        return std::to_string(map) + '_' + std::to_string(key) + ".dat";
    }
    std::vector<std::string> Files() const {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(m_folder.Path())) names.push_back(entry.path().filename());
        std::sort(names.begin(), names.end());
        return names;
    }
    using TNames = std::vector<std::string>;

    bool CreateEntry(int& entry) override {
        // An entry must be 0 before it is created and 1 before it is released, so doing either
        // twice fails the test.
        EXPECT_EQ(std::exchange(entry, 1), 0);
        return true;
    }
    void ReleaseEntry(int& entry) override { EXPECT_EQ(std::exchange(entry, 0), 1); }
    void ClearEntries(uint32_t) override { m_files.clear(); }
    // No test uses key 0, so with m_needed at 0 nothing is held back from eviction.
    bool CanEvictEntry(uint32_t key, int&) override { return key != m_needed; }
    z48PStream* GetChunkStream(uint32_t key, int&, uint32_t, bool, bool) override {
        z48PBinFile& file = m_files[key];
        const z48PWString path = GetFileName(key, m_cache.GetMapId());
        // An existing file is tried first so that a later Add goes on behind the bytes already
        // there; a new one is created when that fails.
        if (!file.IsOpen() && !file.Open(path, z48PBinFile::ReadWrite)) file.Open(path, z48PBinFile::CreateReadWrite);
        return &file;
    }
    bool CommitChunk(uint32_t key, uint32_t, int&, bool) override { return m_files[key].Flush(); }
    z48PWString GetFilePattern() override { return u"*.dat"; }
    z48PWString GetFileName(uint32_t key, uint32_t map) override { return z48PWString(m_folder / Name(key, map)); }
    bool ParseFileName(z48PWTextRef path, uint32_t& key, uint32_t& map) override {
        const z48PAString name(fs::path(path.View()).filename().string());
        return sscanf(name.c_str(), "%u_%u.dat", &map, &key) == 2;
    }
    bool FileExists(uint32_t key, uint32_t map) override { return fs::exists(m_folder / Name(key, map)); }
    void OnFileDelete(uint32_t key) override { m_files.erase(key); }
    void AddUsedBytes(int64_t count) override { m_used += count; }
    void MakeRoom() override {}
    void OnDiskFull() override {}

    TempFolder m_folder;
    std::map<uint32_t, z48PBinFile> m_files;
    uint32_t m_needed = 0;
    int64_t m_used = 0;
    // Declared last and so destroyed first, while the streams and the folder that the callbacks
    // use still exist.
    TCache m_cache{this};
};

}  // namespace

TEST_F(ChunkCache, KeepsAsManyFilesAsItHasEntries) {
    m_cache.Open(7);
    EXPECT_EQ(m_cache.GetWritePosition(1, 0), 0);
    EXPECT_TRUE(Add(1, "one"));
    EXPECT_TRUE(Add(1, "more"));
    EXPECT_EQ(m_cache.GetWritePosition(1, 0), 7);
    EXPECT_TRUE(Add(2, "two"));
    // Makes key 1 the more recent of the two, so that adding key 3 evicts key 2.
    EXPECT_TRUE(m_cache.Lookup(1));
    EXPECT_TRUE(Add(3, "three"));
    EXPECT_EQ(Files(), (TNames{"7_1.dat", "7_3.dat"})) << "2 was used longest ago";
    // The 3 bytes of "two" are taken off again: 7 + 3 + 5 - 3 = 12.
    EXPECT_EQ(m_used, 12);
    // Key 1 is now the oldest but may not go, so key 4 drives out 3 and key 5 drives out 4.
    m_needed = 1;
    EXPECT_TRUE(Add(4, "four"));
    EXPECT_TRUE(Add(5, "five"));
    EXPECT_EQ(Files(), (TNames{"7_1.dat", "7_5.dat"}));
    EXPECT_FALSE(m_cache.Find(4));
    EXPECT_EQ(m_cache.DeleteEntryFile(9, nullptr), 0);
}

TEST_F(ChunkCache, TakesUpTheFilesOfItsMap) {
    for (const char* name : {"7_1.dat", "7_2.dat", "8_1.dat", "junk.dat", "other.txt"}) WriteFile(m_folder / name, "x");
    m_cache.Open(7);
    EXPECT_TRUE(m_cache.Find(1));
    EXPECT_TRUE(m_cache.Find(2));
    // "junk.dat" fits the pattern but yields no key, so Open deletes it; the file of map 8 and the
    // one outside the pattern stay.
    EXPECT_EQ(Files(), (TNames{"7_1.dat", "7_2.dat", "8_1.dat", "other.txt"}));
    m_cache.Open(8);
    EXPECT_TRUE(m_cache.Find(1));
    EXPECT_FALSE(m_cache.Find(2));
}

TEST_F(ChunkCache, ALazyOneKeepsEveryFile) {
    m_cache.SetLazy(true);
    WriteFile(m_folder / "7_1.dat", "x");
    m_cache.Open(7);
    EXPECT_FALSE(m_cache.Lookup(1));
    for (uint32_t key = 2; key < 8; ++key) EXPECT_TRUE(Add(key, "x"));
    EXPECT_EQ(Files().size(), 7u);
    // Lookup still does not know the file that was there before Open, while Find takes it up.
    EXPECT_FALSE(m_cache.Lookup(1));
    EXPECT_TRUE(m_cache.Find(1));
}
