/*
 * Checks file access through a cache of chunks, from the table that finds and replaces them up to
 * the stream and the reader built on it. Random operations are compared with simple models, a map
 * of last uses and a string. The later tests make the source fail, by a lost sector, a closed file
 * or an absent card, and check that a failure yields no bytes and does not outlast its cause for
 * good.
 */
#include "Platform/IO/CachedFileStream.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/CardAway.h"
#include "tests/support/LostSector.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

class CachedFileStream : public PlatformTest {
protected:
    TempFolder m_folder;
    // Built from m_folder, and m_wide from this, so the three must stay in this order.
    const std::string m_path = m_folder / "file";
    const z48PWString m_wide{m_path};
};

}  // namespace

TEST(ChunkTable, ItsSizeFollowsTheNextPrime) {
    const struct {
        uint32_t count;
        float load;
        uint32_t slots, entries;
    } cases[] = {{100, 0.7f, 149, 104}, {3, 0.8f, 3, 2}, {16384, 0.8f, 20483, 16386}, {5300, 0.7f, 7573, 5301}};
    // The slots are the first prime from count / load on, and the entries are slots * load, both
    // cut: 100 / 0.7 gives 142, the next prime is 149, and 149 * 0.7 gives 104. Small tables can
    // end up with fewer entries than asked for, as 3 becomes 2.
    for (const auto& c : cases) {
        z48PChunkTable<uint32_t, int> table;
        ASSERT_TRUE(table.Init(c.count, c.load));
        EXPECT_EQ(table.GetSlotCount(), c.slots);
        EXPECT_EQ(table.GetCount(), c.entries);
        EXPECT_FALSE(table.Init(c.count, 1.2f));
        EXPECT_FALSE(table.Init(c.count, 0));
    }
}

// The map mirrors the table by noting when each key was last used. There are 120 possible keys for
// 53 entries, so the table has to replace often, and each time it must drop the same key as the
// map.
TEST(ChunkTable, KeepsWhatWasUsedLast) {
    z48PChunkTable<uint64_t, uint64_t> table;
    ASSERT_TRUE(table.Init(50, 0.9f));
    std::map<uint64_t, uint64_t> lastUse;
    std::mt19937 random(1);
    for (uint64_t now = 1; now < 20'000; ++now) {
        // Keys that differ in their high words only, too.
        const uint64_t key = uint64_t{random() % 40} << 32 | random() % 3;
        auto* entry = table.Find(key);
        ASSERT_EQ(entry != nullptr, lastUse.contains(key));
        if (entry && random() % 10 == 0) {
            table.Remove(*entry);
            lastUse.erase(key);
            continue;
        }
        if (!entry) {
            // The function is asked whether an old entry may be given up for the new one.
            entry = table.Add(key, [](auto& old) { return old.data != 1; });
            ASSERT_TRUE(entry);
            // The table was full, so Add must have replaced the entry with the oldest use, and the
            // map drops the same one.
            if (lastUse.size() == table.GetCount()) {
                const auto byUse = [](const auto& a, const auto& b) { return a.second < b.second; };
                lastUse.erase(std::min_element(lastUse.begin(), lastUse.end(), byUse));
            }
        }
        entry->data = lastUse[key] = now;
    }
    EXPECT_EQ(table.Find(UINT64_MAX), nullptr);
    // This key is refused even though every entry may be replaced.
    EXPECT_EQ(table.Add(UINT64_MAX, [](auto&) { return true; }), nullptr);
    EXPECT_EQ(table.Add(1 << 20, [](auto&) { return false; }), nullptr) << "nobody may go";
    // The refused Add must not leave a half-made entry behind.
    EXPECT_EQ(table.Find(1 << 20), nullptr);
}

TEST_F(CachedFileStream, BehavesLikeAFile) {
    for (bool writeThrough : {false, true}) {
        z48PCachedFileStream file(writeThrough, 100, 10, 0.8f);
        // The chunk size comes out as 64, which is neither of the numbers passed.
        EXPECT_EQ(file.GetChunkSize(), 64u);
        ASSERT_TRUE(file.Open(m_wide, z48PBinFile::Create));
        std::string expected;
        std::mt19937 random(2);
        for (int step = 0; step < 3000; ++step) {
            const size_t at = random() % 8000;
            std::string bytes(random() % 300, static_cast<char>(step));
            const uint32_t count = static_cast<uint32_t>(bytes.size());
            ASSERT_TRUE(file.Seek(static_cast<int64_t>(at), z48PStream::Begin));
            if (random() % 2) {
                ASSERT_EQ(file.Write(bytes.data(), count), count);
                // A write beyond the end fills the gap with zeros, but an empty one must not make
                // the file grow.
                if (count > 0) expected.resize(std::max(expected.size(), at + count));
                expected.replace(at < expected.size() ? at : 0, count, bytes);
            } else {
                const std::string there = at < expected.size() ? expected.substr(at, count) : "";
                ASSERT_EQ(file.Read(bytes.data(), count), there.size());
                ASSERT_EQ(bytes.substr(0, there.size()), there) << step;
                // A read that comes up short sets the end-of-file state, and a full one leaves it
                // unset, even if it stops exactly at the end.
                EXPECT_EQ(count > 0 && file.IsEOF(), there.size() < count);
            }
            ASSERT_EQ(file.GetSize(), static_cast<int64_t>(expected.size()));
            // Only with write-through must the disk be up to date in the middle of the work;
            // otherwise Close is the first moment to compare.
            if (writeThrough && step % 100 == 0) {
                ASSERT_EQ(ReadFile(m_path), expected);
            }
        }
        EXPECT_TRUE(file.Close());
        EXPECT_EQ(ReadFile(m_path), expected);
    }
}

TEST_F(CachedFileStream, PinnedChunksStay) {
    const std::string bytes(10'000, 'p');
    WriteFile(m_path, bytes);
    z48PCachedFileStream file(false, 100, 64, 0.8f);
    ASSERT_TRUE(file.Open(m_wide, z48PBinFile::ReadOnly));
    const uint32_t all = file.GetChunkCount();
    // The range needs more chunks than there are. All of them get pinned, and the shortfall is
    // reported as an error.
    EXPECT_EQ(file.PinRange(10, 64 * (all + 5)), all);
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excFileAccess);
    char buffer[100];
    file.Seek(9000, z48PStream::Begin);
    // Byte 9000 is in no pinned chunk, and no chunk may be replaced, so nothing can be read until
    // UnpinAll.
    EXPECT_EQ(file.Read(buffer, 10), 0u);
    file.Seek(60, z48PStream::Begin);
    // Bytes 60 to 69 cross from the first chunk into the second, both of them pinned.
    EXPECT_EQ(file.Read(buffer, 10), 10u);
    file.UnpinAll();
    file.Seek(9000, z48PStream::Begin);
    EXPECT_EQ(file.Read(buffer, 10), 10u);
    file.Seek(0, z48PStream::End);
    EXPECT_EQ(file.Read(buffer, 1), 0u);
    EXPECT_TRUE(file.IsEOF());
}

TEST_F(CachedFileStream, AReaderCountsItsHits) {
    std::string bytes;
    for (int i = 0; i < 1000; ++i) bytes += std::to_string(i);
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    z48PChunkReader reader;
    ASSERT_TRUE(reader.Open(&stream, 4, true, 100, 0.8f));
    std::string copy(200, '\0');
    reader.Seek(50);
    EXPECT_EQ(reader.Read(copy.data(), 200), 200u);
    EXPECT_EQ(copy, bytes.substr(50, 200));
    // Bytes 50 to 249 touch three chunks of 100. The later read at 60 finds the first of them
    // still there and counts as the only hit.
    EXPECT_EQ(reader.GetMisses(), 3u);
    reader.Seek(60);
    EXPECT_EQ(reader.Read(copy.data(), 10), 10u);
    EXPECT_EQ(reader.GetHits(), 1u);
    reader.Seek(static_cast<int64_t>(bytes.size()) - 5);
    EXPECT_EQ(reader.Read(copy.data(), 10), 5u);
    EXPECT_TRUE(reader.IsEOF());
}

TEST_F(CachedFileStream, NobodyWaitsTwiceForALostSector) {
    constexpr uint32_t kChunk = 2048, kSector = LostSector::kSize;
    WriteFile(m_path, std::string(3 * kSector, 'x'));
    z48PBinFile file(m_wide, z48PBinFile::ReadOnly);
    z48PChunkReader reader;
    ASSERT_TRUE(reader.Open(&file, 16, true, kChunk, 0.7f));
    // Seeks and reads in one step and returns the number of bytes received.
    const auto reads = [&](int64_t position, uint32_t count = 10) {
        char bytes[kChunk];
        reader.Seek(position);
        return reader.Read(bytes, count);
    };
    TestClock clock;
    {
        LostSector lost(m_path, kSector);
        lost.MakeSlow(clock, 1000);
        // Only the first round reaches the bad sector. The later ones are refused from memory,
        // which the refusal counter shows, while the sectors on both sides remain readable.
        for (int32_t i = 0; i < 5; ++i) {
            const uint32_t refusals = z48PRetry::CountRefusals();
            EXPECT_EQ(reads(kSector), 0u);
            EXPECT_GT(z48PRetry::CountRefusals(), refusals);
            // Of the ten bytes requested, seven lie before the bad sector.
            EXPECT_EQ(reads(kSector - 7), 7u) << "what stands before it";
            EXPECT_EQ(reads(2 * kSector), 10u);
        }
        EXPECT_EQ(lost.CountAttempts(), 1);
        // After 20 seconds the reader tries the sector once more, and the failure starts the wait
        // again.
        clock.AdvanceMs(20'000);
        EXPECT_EQ(reads(kSector), 0u);
        EXPECT_EQ(lost.CountAttempts(), 2);
    }
    // The sector is sound again, but the wait since the last failure has not passed, so the reader
    // still refuses.
    EXPECT_EQ(reads(kSector), 0u);
    clock.AdvanceMs(20'000);
    EXPECT_EQ(reads(kSector), 10u);
}

TEST_F(CachedFileStream, AFileIsNotEmptyBecauseAnotherTakesItsPlace) {
    WriteFile(m_path, std::string(3000, 'x'));
    z48PCachedFileStream file(false, 1024, 64, 0.8f);
    ASSERT_TRUE(file.Open(m_wide, z48PBinFile::ReadOnly));
    // The file is closed beneath the stream, which still counts as open, before the test has read
    // anything from it.
    z48Platform::CloseActiveFile(m_wide);
    char first = 0;
    EXPECT_EQ(file.Read(&first, 1), 0u);
}

TEST_F(CachedFileStream, AFileIsNotEmptyBecauseItsCardIsAway) {
    const z48PWString card(m_folder.Path());
    z48Platform::GetSystem()->SetAppResBasePaths(card, card);
    WriteFile(m_path, std::string(3000, 'x'));
    for (const auto mode : {z48PBinFile::ReadOnly, z48PBinFile::ReadWrite}) {
        z48PCachedFileStream file(false, 1024, 64, 0.8f);
        ASSERT_TRUE(file.Open(m_wide, mode));
        char first = 0;
        {
            const CardAway away(m_path);
            EXPECT_EQ(file.Read(&first, 1), 0u);
        }
        // The same stream goes on without being reopened. The failed read must neither have moved
        // the position nor left an empty chunk in the cache.
        EXPECT_EQ(file.Read(&first, 1), 1u);
        EXPECT_EQ(first, 'x');
    }
}

TEST_F(CachedFileStream, AWriteMayBeLargerThanTheCache) {
    std::string bytes(5000, 0);
    // Varied bytes, unlike a single repeated one, reveal a chunk written to the wrong place.
    std::generate(bytes.begin(), bytes.end(), std::mt19937(1));
    z48PCachedFileStream file(false, 1024, 64, 0.8f);
    ASSERT_TRUE(file.Open(m_wide, z48PBinFile::Create));
    EXPECT_EQ(file.Write(bytes.data(), 5000), 5000u);
    EXPECT_TRUE(file.Close());
    EXPECT_TRUE(ReadFile(m_path) == bytes);

    ASSERT_TRUE(file.Open(m_wide, z48PBinFile::ReadOnly));
    // A stream opened for reading accepts no bytes.
    EXPECT_EQ(file.Write("x", 1), 0u);
}
