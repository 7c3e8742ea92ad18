/*
 * Checks how z48PClusterStream stores records as chains of fixed-size clusters in one file, here a
 * file in memory. A 4-byte link comes before the 64 bytes of a cluster and holds the position of
 * the next cluster, or -1 at the end. Put writes a chain and Get reads it back, while GetLink and
 * SetLink reach the raw links. Clusters that a chain gives up go to a free list, which is used
 * before the file grows.
 */
#include "Platform/IO/ClusterStream.h"

#include <map>
#include <random>

#include "Platform/IO/ByteCursor.h"
#include "Platform/Text/DString.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"

namespace {

class ClusterStream : public PlatformTest {
protected:
    static constexpr uint32_t kSize = 64;

    void SetUp() override { ASSERT_TRUE(m_clusters.Open(m_file, kSize, z48PClusterStream::kNone, false)); }

    // Writes a chain at the position, or at the end.
    int64_t Put(const std::string& bytes, int64_t position = -1, uint32_t prefix = 0) {
        position < 0 ? m_file.SeekToEnd() : m_file.Seek(position, z48PStream::Begin);
        const int64_t chain = m_clusters.BeginWriteCluster(prefix);
        EXPECT_EQ(m_clusters.Write(bytes.data(), static_cast<uint32_t>(bytes.size())), bytes.size());
        EXPECT_TRUE(m_clusters.EndCluster());
        return chain;
    }

    // Returns fewer bytes than asked for when the chain ends early. The end is that of the last
    // cluster, not of what was written.
    std::string Get(int64_t chain, size_t size, uint32_t prefix = 0) {
        std::string bytes(size, '\0');
        m_file.Seek(chain, z48PStream::Begin);
        EXPECT_TRUE(m_clusters.BeginReadCluster(prefix));
        bytes.resize(m_clusters.Read(bytes.data(), static_cast<uint32_t>(size)));
        return bytes;
    }

    int32_t GetLink(int64_t position) { return z48LoadUnaligned<int32_t>(m_file.GetData() + position); }
    void SetLink(int64_t position, int32_t link) {
        m_file.Seek(position, z48PStream::Begin);
        m_file.Write(link);
    }

    z48PBinMem m_file;
    z48PClusterStream m_clusters;
};

std::string MakeText(size_t size, char first = 'a') {
    std::string text(size, '\0');
    // The pattern repeats after 23 characters, which does not divide 64, so clusters in the wrong
    // order show: from 'a', the second one starts with 's'.
    for (size_t i = 0; i < size; ++i) text[i] = static_cast<char>(first + i % 23);
    return text;
}

}  // namespace

TEST_F(ClusterStream, ChainsClustersAndReusesThem) {
    EXPECT_EQ(Put(MakeText(10)), 0);
    EXPECT_EQ(m_file.GetSize(), 68);
    EXPECT_EQ(GetLink(0), -1);

    EXPECT_EQ(Put(MakeText(100), 0), 0) << "the old chain is rewritten";
    EXPECT_EQ(m_file.GetSize(), 2 * 68);
    EXPECT_EQ(GetLink(0), 68);
    EXPECT_EQ(GetLink(68), -1);
    EXPECT_EQ(Get(0, 100), MakeText(100));

    // Ten bytes need one cluster, so the second, at 68, is cut off and becomes the head of the
    // free list.
    Put(MakeText(10, 'b'), 0);
    EXPECT_EQ(GetLink(0), -1);
    EXPECT_EQ(m_clusters.GetFreeHead(), 68);
    EXPECT_EQ(Put(MakeText(70)), 68) << "the free cluster comes first";
    EXPECT_EQ(m_clusters.GetFreeHead(), -1);
    EXPECT_EQ(Get(0, 10), MakeText(10, 'b'));
    EXPECT_EQ(Get(68, 70), MakeText(70));
    EXPECT_EQ(m_file.GetSize(), 3 * 68);
}

TEST_F(ClusterStream, LeavesThePrefixToItsOwner) {
    Put("ownertext");
    Put("TEXT", 0, 5);
    EXPECT_EQ(Get(0, 9), "ownerTEXT");
    EXPECT_EQ(Get(0, 4, 5), "TEXT");
}

TEST_F(ClusterStream, SkipsAndScans) {
    const std::string text = MakeText(150);
    const int64_t chain = Put(text);
    char byte = 0;
    m_file.Seek(chain, z48PStream::Begin);
    ASSERT_TRUE(m_clusters.BeginReadCluster());
    EXPECT_TRUE(m_clusters.Skip(70));
    // Of the 70 bytes 64 are in the first cluster; the second starts at 68 with its 4-byte link,
    // and 6 of its bytes are passed.
    EXPECT_EQ(m_clusters.Tell(), 68 + 4 + 6);
    EXPECT_TRUE(m_clusters.Read(byte));
    EXPECT_EQ(byte, text[70]);
    // 150 bytes take three clusters, and the unused rest of the last one counts as well: 192 bytes
    // less the 71 already passed.
    EXPECT_TRUE(m_clusters.Skip(3 * 64 - 71)) << "to the very end";
    EXPECT_FALSE(m_clusters.Read(byte));
    EXPECT_FALSE(m_clusters.Skip(1));
    EXPECT_FALSE(m_clusters.SeekToBegin());
    EXPECT_EQ(m_log.Count("Assert - \"false\""), 1u);

    // With 60 dashes and a line break in front, "first line" starts at byte 61 and runs over the
    // cluster's end at 64.
    Put(std::string(60, '-') + "\nfirst line\nsecond\n", chain);
    m_file.Seek(chain, z48PStream::Begin);
    ASSERT_TRUE(m_clusters.BeginReadCluster());
    z48PAString line;
    EXPECT_TRUE(m_clusters.ReadLine(line) && m_clusters.ReadLine(line));
    EXPECT_EQ(line, "first line");
    EXPECT_TRUE(m_clusters.ReadLine(line));
    EXPECT_EQ(line, "second");
}

TEST_F(ClusterStream, SurvivesSpoiledLinks) {
    const int64_t chain = Put(MakeText(200));
    const int64_t second = GetLink(chain);
    // Makes the second cluster lead back to the first. Reading must end, and FreeChain must refuse
    // without putting part of the circle on the free list.
    SetLink(second, static_cast<int32_t>(chain));
    EXPECT_LT(Get(chain, 100'000).size(), 2000u) << "a circle ends";
    m_file.Seek(chain, z48PStream::Begin);
    EXPECT_FALSE(m_clusters.FreeChain());
    EXPECT_EQ(m_clusters.GetFreeHead(), z48PClusterStream::kNone);

    // A link past the end of the file ends the chain after the first 64 bytes, and reading there
    // does not make the file grow.
    SetLink(chain, 1'000'000);
    EXPECT_EQ(Get(chain, 100).size(), 64u);
    EXPECT_EQ(m_file.GetSize(), 4 * 68);
    SetLink(chain, -5);
    EXPECT_EQ(Get(chain, 100).size(), 64u);

    const int64_t other = Put("other");
    EXPECT_TRUE(m_clusters.FreeChain(other));
    EXPECT_FALSE(m_clusters.FreeChain(other)) << "free already";
}

TEST_F(ClusterStream, RefusesPrefixesBeyondACluster) {
    EXPECT_EQ(m_clusters.BeginWriteCluster(kSize), z48PClusterStream::kNone);
    EXPECT_EQ(m_log.Count("nSkipSize < m_Cluster.GetSize()"), 1u);
}

// Many records that grow, shrink and go, against a plain map.
TEST_F(ClusterStream, KeepsRecordsApart) {
    std::mt19937 random(7);
    std::map<int64_t, std::string> records;
    for (int step = 0; step < 3000; ++step) {
        const std::string text = MakeText(random() % 400, static_cast<char>(random()));
        auto record = records.begin();
        if (!records.empty()) std::advance(record, random() % records.size());
        if (records.size() < 20) {
            const int64_t chain = Put(text);
            ASSERT_TRUE(records.emplace(chain, text).second);
        } else if (random() % 4 == 0) {
            ASSERT_TRUE(m_clusters.FreeChain(record->first));
            records.erase(record);
        } else {
            // Rewriting keeps the first cluster, so the position stays valid as the record's key.
            ASSERT_EQ(Put(text, record->first), record->first);
            record->second = text;
        }
    }
    for (const auto& [chain, text] : records) EXPECT_EQ(Get(chain, text.size()), text);
    // A record has at most 399 bytes and needs up to 7 clusters of 68; the limit is twice what 20
    // such records take.
    EXPECT_LT(m_file.GetSize(), 20 * 7 * 68 * 2) << "free clusters are not used again";
}
