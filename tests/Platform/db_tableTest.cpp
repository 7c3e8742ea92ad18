#include "Platform/db_table.h"

#include <map>
#include <random>

#include "Platform/FileStream.h"
#include "Platform/System.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TextRecord.h"

namespace {

using std::string;

z48PWString Wide(const string& path) {
    return z48PWString(path.c_str());
}

// Eight units, compared as unsigned numbers from the first on.
struct TWideKey {
    std::array<char16_t, 8> units;
    auto operator<=>(const TWideKey&) const = default;
};

template <class Key>
Key MakeKey(uint32_t number) {
    if constexpr (std::is_integral_v<Key>) {
        // Signed keys lie on both sides of 0.
        return static_cast<Key>(number) - (std::is_signed_v<Key> ? 200 : 0);
    } else {
        return {u'A', static_cast<char16_t>(number * 7919), static_cast<char16_t>(number)};
    }
}

struct TCase {
    const char* name;
    z48PDbTableOptions options;
    z48PDbDatabase::EPositions positions = z48PDbDatabase::EPositions::Bits32;
    size_t cacheSize = 0;
    uint32_t fixedSize = 0;
};

const TCase kCases[] = {
    {"unique", {.uniqueKeys = true}},
    {"unique, wide positions, space for nodes ahead", {.uniqueKeys = true, .reserveStep = 4}, z48PDbDatabase::EPositions::Bits64},
    {"unique, clusters", {.uniqueKeys = true, .clusterSize = 16}, z48PDbDatabase::EPositions::Bits32, 100'000},
    {"unique values", {.uniqueKeys = true, .inlineValues = true}},
    {"several records", {}},
    {"several records, clusters, wide positions", {.clusterSize = 32, .reserveStep = 3}, z48PDbDatabase::EPositions::Bits64},
    {"several values", {.inlineValues = true}},
    {"records of one size", {}, z48PDbDatabase::EPositions::Bits32, 0, 12},
};

template <class Key, uint32_t MaxKeys>
class TModelTable : public z48PDbTable<Key, MaxKeys> {
public:
    explicit TModelTable(uint32_t fixedSize) : m_fixedSize(fixedSize) {}
    ~TModelTable() override { this->Close(); }

private:
    uint32_t GetFixedRecordSize() const override { return m_fixedSize; }

    uint32_t m_fixedSize;
};

// Does the same to a table and to a map in memory, at random, and compares what both answer.
template <class Key, uint32_t MaxKeys>
class CModelRun {
public:
    using Table = TModelTable<Key, MaxKeys>;

    CModelRun(const TCase& how, uint32_t seed) : m_how(how), m_random(seed), m_database(how.positions), m_table(how.fixedSize) {
        EXPECT_TRUE(m_database.Create(Wide(m_path)));
        EXPECT_TRUE(m_table.Create(m_database, u"Table", how.options));
    }

    void Run(int steps) {
        for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
            // Phases of growing and of shrinking, so that nodes are split and merged on all levels.
            const uint32_t growing = (i / 1500) % 2 ? 25 : 55;
            const uint32_t choice = Random(100);
            const Key key = MakeKey<Key>(Random(400));
            if (choice < growing) {
                Insert(key);
            } else if (choice < 70) {
                Delete(key);
            } else if (choice < 80) {
                Erase(key);
            } else if (choice < 88) {
                Rewrite(key);
            } else if (choice < 99) {
                Find(key);
            } else {
                Random(2) ? Reopen() : Compare();
            }
        }
        Reopen();
    }

private:
    uint32_t Random(uint32_t count) { return static_cast<uint32_t>(m_random() % count); }
    string RandomContent(size_t size) {
        if (m_how.options.inlineValues) return std::to_string(m_random() & 0x7FFFFFFF);
        if (m_how.fixedSize) size = m_how.fixedSize - 2;
        string text(size, ' ');
        for (char& c : text) c = static_cast<char>('a' + Random(26));
        return text;
    }

    void Insert(const Key& key) {
        TextRecord record(RandomContent(Random(60)));
        auto& expected = m_model[key];
        const bool taken = expected.empty() || !m_how.options.uniqueKeys;
        EXPECT_EQ(m_table.Insert(key, record), taken);
        if (taken) expected.push_back(record.text);
    }

    void Delete(const Key& key) {
        EXPECT_EQ(m_table.Delete(key), m_model.erase(key) == 1);
    }

    void Erase(const Key& key) {
        auto it = m_table.Find(key);
        const auto expected = m_model.find(key);
        ASSERT_EQ(bool(it), expected != m_model.end());
        if (!it) return;
        const size_t number = Random(static_cast<uint32_t>(expected->second.size()));
        for (size_t i = 0; i < number; ++i) it.Next();
        ASSERT_TRUE(m_table.Erase(it));
        expected->second.erase(expected->second.begin() + static_cast<ptrdiff_t>(number));
        const auto next = number < expected->second.size() ? expected : std::next(expected);
        ExpectAt(it, next, next == expected ? number : 0);
        if (expected->second.empty()) m_model.erase(expected);
    }

    void Rewrite(const Key& key) {
        const auto it = m_table.Find(key);
        if (!it) return;
        string& text = m_model[key][0];
        // Only clusters let a record grow.
        TextRecord record(RandomContent(m_how.options.clusterSize ? Random(90) : text.size()));
        EXPECT_TRUE(m_table.WriteRecord(it, record));
        text = record.text;
    }

    void Find(const Key& key) {
        const auto found = m_model.find(key);
        const auto it = m_table.Find(key);
        ASSERT_EQ(bool(it), found != m_model.end());
        if (it) ExpectAt(it, found, 0);
        const auto next = m_model.lower_bound(key);
        ExpectAt(m_table.FindFrom(key), next, 0);
    }

    template <class Expected>
    void ExpectAt(const typename Table::Iterator& it, Expected expected, size_t number) {
        ASSERT_EQ(bool(it), expected != m_model.end());
        if (!it) return;
        EXPECT_TRUE(it.GetKey() == expected->first);
        TextRecord record;
        EXPECT_TRUE(m_table.ReadRecord(it, record));
        EXPECT_EQ(record.text, expected->second[number]);
    }

    void Compare() {
        auto it = m_table.Begin();
        size_t records = 0;
        for (auto expected = m_model.begin(); expected != m_model.end(); ++expected) {
            for (size_t i = 0; i < expected->second.size(); ++i, ++records, it.Next()) {
                ExpectAt(it, expected, i);
                if (testing::Test::HasFailure()) return;
            }
        }
        EXPECT_FALSE(it);
        EXPECT_EQ(m_table.GetKeyCount(), m_model.size());
        EXPECT_EQ(m_table.GetRecordCount(), records);
    }

    void Reopen() {
        EXPECT_TRUE(m_database.Close());
        EXPECT_FALSE(m_table.is_open());
        EXPECT_TRUE(m_database.Open(Wide(m_path), false));
        ASSERT_TRUE(m_table.Open(m_database, u"Table", {.cacheSize = m_how.cacheSize}));
        Compare();
    }

    const TCase& m_how;
    std::mt19937 m_random;
    TempFolder m_folder;
    string m_path = m_folder / "model.db";
    z48PDbDatabase m_database;
    Table m_table;
    std::map<Key, std::vector<string>> m_model;
};

class DbTable : public PlatformTest {};

}  // namespace

TEST_F(DbTable, AgreesWithAMapInMemory) {
    for (const TCase& how : kCases) {
        SCOPED_TRACE(how.name);
        for (uint32_t seed = 1; seed < (getenv("LONG") ? 60u : 2u); ++seed) { CModelRun<uint32_t, 3>(how, seed).Run(6000); CModelRun<int32_t, 5>(how, seed).Run(4000); if (HasFailure()) { printf("seed %u\n", seed); return; } }
        CModelRun<int32_t, 7>(how, 2).Run(6000);
        CModelRun<TWideKey, 17>(how, 3).Run(6000);
    }
}
