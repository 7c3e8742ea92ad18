/*
 * Holds a B-tree table against three things: a map in memory that gets the same random changes,
 * the exact bytes expected in storage, and damaged bytes or refused memory. CModelRun does the
 * first on a file; its steps act on both sides, and Reopen and Compare walk through them together.
 * The DbTable fixture keeps its database in a memory stream instead, whose bytes are read at
 * offsets from kData. Inserts and deletes are flushed before those bytes are looked at.
 */
#include "Platform/Db/db_table.h"

#include <array>
#include <map>
#include <random>

#include "Platform/IO/CachedFileStream.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TextRecord.h"

namespace {

using std::string;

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
        // The first unit never differs, so a comparison has to go on to the second. That one wraps
        // at 65536 and mixes the order: 1 gives 7919, but 9 gives 5735. The third keeps the keys
        // of different numbers apart.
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
    {"unique, wide positions, space for nodes ahead",
     {.uniqueKeys = true, .reserveStep = 4},
     z48PDbDatabase::EPositions::Bits64},
    {"unique, clusters", {.uniqueKeys = true, .clusterSize = 16}, z48PDbDatabase::EPositions::Bits32, 100'000},
    {"unique values", {.uniqueKeys = true, .inlineValues = true}},
    {"several records", {}},
    {"several records, clusters, wide positions",
     {.clusterSize = 32, .reserveStep = 3},
     z48PDbDatabase::EPositions::Bits64},
    {"several values", {.inlineValues = true}},
    {"records of one size", {}, z48PDbDatabase::EPositions::Bits32, 0, 12},
};

template <class Key, uint32_t MaxKeys>
class TModelTable : public z48PDbTable<Key, MaxKeys> {
public:
    explicit TModelTable(uint32_t fixedSize) : m_fixedSize(fixedSize) {}
    // Closes while this class still exists: from the destructor of the base, a virtual call would
    // no longer reach GetFixedRecordSize here.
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

    CModelRun(const TCase& how, uint32_t seed)
        : m_how(how), m_random(seed), m_database(how.positions), m_table(how.fixedSize) {
        EXPECT_TRUE(m_database.Create(Wide(m_path)));
        EXPECT_TRUE(m_table.Create(m_database, u"Table", how.options));
    }

    void Run(int steps) {
        for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
            // Phases of growing and of shrinking, so that nodes are split and merged on all levels.
            const uint32_t growing = (i / 1500) % 2 ? 25 : 55;
            // Growing phases insert in 55 of 100 steps and delete in 15, shrinking ones insert in
            // 25 and delete in 45. The rest stays the same: 10 erase, 8 rewrite, 11 find, and 1
            // reopens or compares.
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
        // The mask keeps values below 2^31, so the bit that kLast stands for stays clear.
        if (m_how.options.inlineValues) return std::to_string(m_random() & 0x7FFFFFFF);
        // A stored text takes 2 bytes more than its letters, so 10 letters fill a record of 12.
        if (m_how.fixedSize) size = m_how.fixedSize - 2;
        string text(size, ' ');
        for (char& c : text) c = static_cast<char>('a' + Random(26));
        return text;
    }

    void Insert(const Key& key) {
        TextRecord record(RandomContent(Random(60)));
        // Makes an empty list for a new key, which is how a free key is told from a taken one. No
        // empty list stays behind: a free key gets its record below, and Erase removes a key along
        // with its last record.
        auto& expected = m_model[key];
        const bool taken = expected.empty() || !m_how.options.uniqueKeys;
        EXPECT_EQ(m_table.Insert(key, record), taken);
        if (taken) expected.push_back(record.text);
    }

    void Delete(const Key& key) { EXPECT_EQ(m_table.Delete(key), m_model.erase(key) == 1); }

    void Erase(const Key& key) {
        auto it = m_table.Find(key);
        const auto expected = m_model.find(key);
        ASSERT_EQ(bool(it), expected != m_model.end());
        if (!it) return;
        const size_t number = Random(static_cast<uint32_t>(expected->second.size()));
        for (size_t i = 0; i < number; ++i) it.Next();
        // Erase moves the iterator on to the record that followed. With three records and number
        // 1, that is the former third, now at 1; with number 2, it is the first record of the next
        // key, or the end. The key leaves the map only after next was derived from it.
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
        // FindFrom has to answer like lower_bound: the key itself, else the next larger one, else
        // an invalid iterator, which ExpectAt takes as the end of the map.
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
            // Walks both in step, so the table has to give its keys in order and the records of
            // one key in the order they were inserted.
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
        // Closing the database closes its tables too.
        EXPECT_FALSE(m_table.is_open());
        if (Random(2)) {
            EXPECT_TRUE(m_database.Open(Wide(m_path), false));
        } else {
            auto file = std::make_unique<z48PCachedFileStream>(Random(2), 8192, 512, 0.8f);
            EXPECT_TRUE(file->Open(Wide(m_path), z48PBinFile::ReadWrite));
            EXPECT_TRUE(m_database.Attach(std::move(file), 0, false));
        }
        // Only the cache size is given again. Unique keys, clusters and inline values have to come
        // back from the file, and the steps after this rely on them.
        ASSERT_TRUE(m_table.Open(m_database, u"Table", {.cacheSize = m_how.cacheSize}));
        Compare();
    }

    const TCase& m_how;
    std::mt19937 m_random;
    // Declared before the database and the table, so it is destroyed after them, when nothing uses
    // the file any more.
    TempFolder m_folder;
    string m_path = m_folder / "model.db";
    z48PDbDatabase m_database;
    Table m_table;
    std::map<Key, std::vector<string>> m_model;
};

// Tables in memory, whose bytes can be looked at.
class DbTable : public PlatformTest {
protected:
    DbTable() {
        auto stream = std::make_unique<z48PBinMem>();
        m_stream = stream.get();
        EXPECT_TRUE(m_database.Attach(std::move(stream), 0, false));
    }

    template <class T>
    T At(size_t position) const {
        return z48LoadUnaligned<T>(m_stream->GetData() + position);
    }

    z48PBinMem* m_stream;
    z48PDbDatabase m_database;
};

constexpr size_t kData = 45;  // of the first table
// Set in a stored position when no further record of the key follows.
constexpr uint32_t kLast = 0x80000000;

}  // namespace

TEST_F(DbTable, AgreesWithAMapInMemory) {
    for (const TCase& how : kCases) {
        SCOPED_TRACE(how.name);
        // 4500 steps make three phases of 1500: growing, shrinking, growing.
        CModelRun<uint32_t, 3>(how, 1).Run(4500);
        CModelRun<int32_t, 7>(how, 2).Run(4500);
        CModelRun<TWideKey, 17>(how, 3).Run(4500);
    }
}

TEST_F(DbTable, StoresItsTreeAsOthersReadIt) {
    z48PDbTable<uint32_t, 15> table;
    TextRecord record("x");
    EXPECT_TRUE(table.Create(m_database, u"T", {.uniqueKeys = true}));
    // The header takes 46 bytes and the root 186: 2 for the key count and the leaf mark, 15 keys
    // and 15 values of 4 bytes, and 16 children of 4, so 2 + 60 + 60 + 64.
    EXPECT_EQ(m_stream->GetSize(), kData + 46 + 186);
    EXPECT_EQ(At<uint32_t>(kData + 6), kData + 46) << "the root behind the header";
    EXPECT_EQ(At<uint16_t>(kData + 46), 0x100) << "a leaf without keys";

    for (uint32_t key = 1; key <= 16; ++key) EXPECT_TRUE(table.Insert(key, record));
    EXPECT_TRUE(table.Flush());
    const uint32_t root = At<uint32_t>(kData + 6);
    // The sixteenth key splits the full root: 8 goes up, 1 to 7 stay left, 9 to 16 go right. The
    // low byte counts keys and 0x100 marks a leaf, so 0x107 is a leaf with 7. Children follow
    // right behind the entries in use, here at 2 + 8 = 10.
    EXPECT_EQ(At<uint16_t>(root), 1);
    EXPECT_EQ(At<uint32_t>(root + 2), 8u);
    EXPECT_EQ(At<uint16_t>(At<uint32_t>(root + 10)), 0x107);
    EXPECT_EQ(At<uint16_t>(At<uint32_t>(root + 14)), 0x108);
    EXPECT_EQ(At<uint32_t>(kData + 30), 16u) << "keys";
    EXPECT_EQ(At<uint32_t>(kData + 34), 16u) << "records";

    // The tree loses a level, and what is free serves the next nodes.
    EXPECT_TRUE(table.Delete(16));
    EXPECT_TRUE(table.Delete(1));
    EXPECT_TRUE(table.Flush());
    // With 7 keys left on the right and 6 on the left, both leaves and the 8 between them become
    // one leaf of 14 keys, 0x10E. This frees a leaf and the old root, which now heads the list of
    // free nodes.
    EXPECT_EQ(At<uint16_t>(At<uint32_t>(kData + 6)), 0x10E);
    EXPECT_EQ(At<uint32_t>(kData + 38), root);
    EXPECT_TRUE(table.HasHoles());
    const int64_t end = m_database.GetEnd();
    // 20 fills the leaf up to 15 keys, and 21 splits it. That takes two nodes, just as many as
    // were freed, so the file grows only by the records.
    for (uint32_t key : {20, 21}) EXPECT_TRUE(table.Insert(key, record));
    EXPECT_EQ(m_database.GetEnd(), end + 2 * 3) << "two records, no nodes";
}

TEST_F(DbTable, ReadsOlderTables) {
    // Two values in the root: 50 under 5 and 90 under 9.
    const auto number = [](uint32_t value) { return string(reinterpret_cast<const char*>(&value), sizeof value); };
    for (const string& signature : {string("ASBT1\0", 6), string()}) {
        // Worked out before anything is written: the table entry takes 36 bytes, then come the
        // signature, if any, and seven fields of 4 bytes. The node starts behind them, with a
        // count of 2 and the leaf mark 1.
        const auto root = static_cast<uint32_t>(m_database.GetEnd() + 36 + static_cast<int64_t>(signature.size()) + 28);
        string bytes = signature;
        for (const uint32_t field : {root, 3u, 0u, 2u, 2u, 0u, 0u}) bytes += number(field);
        bytes += "\2\1";
        for (const uint32_t field : {5, 50, 9, 90}) bytes += number(field);
        const z48PWString name = signature.empty() ? u"Oldest" : u"Old";
        EXPECT_GT(m_database.AddTableEntry(name, nullptr, true), 0);
        EXPECT_GT(m_database.Append({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}), 0);

        z48PDbTable<int32_t, 15> table;
        EXPECT_EQ(table.Open(m_database, name), !signature.empty());
        EXPECT_TRUE(table.Open(m_database, name, {.hasSignature = !signature.empty()}));
        TextRecord record;
        EXPECT_TRUE(table.ReadRecord(table.Find(9), record));
        EXPECT_EQ(record.text, "90");
        // Changed, it stays what it is.
        EXPECT_TRUE(table.Delete(5) && table.Flush());
        EXPECT_TRUE(table.Open(m_database, name, {.hasSignature = !signature.empty()}));
        EXPECT_EQ(table.GetKeyCount(), 1u);
    }
}

TEST_F(DbTable, ChainsTheRecordsOfAKey) {
    z48PDbTable<uint32_t, 15> table;
    EXPECT_TRUE(table.Create(m_database, u"T", {}));
    const auto insert = [&](const char* text) {
        TextRecord record(text);
        // A new record goes to the end, so its position is known before the insert.
        const auto position = static_cast<uint32_t>(m_database.GetEnd());
        EXPECT_TRUE(table.Insert(7, record) && table.Flush());
        return position;
    };
    const size_t place = kData + 46 + 2 + 4;
    const uint32_t first = insert("a");
    EXPECT_EQ(At<uint32_t>(place), first | kLast);
    const uint32_t second = insert("b");
    const uint32_t third = insert("c");
    // The node holds the position of the first record, and a record starts with that of the next.
    // The mark stays with the last link: first it is in the node, after three inserts it is in the
    // record of b.
    EXPECT_EQ(At<uint32_t>(place), first);
    EXPECT_EQ(At<uint32_t>(first), second);
    EXPECT_EQ(At<uint32_t>(second), third | kLast);
}

TEST_F(DbTable, TakesSpaceForSeveralNodesAtOnce) {
    z48PDbTable<uint32_t, 3> table;
    TextRecord value("1");
    EXPECT_TRUE(table.Create(m_database, u"T", {.uniqueKeys = true, .inlineValues = true, .reserveStep = 4}));
    const int64_t end = m_database.GetEnd();
    EXPECT_EQ(end, static_cast<int64_t>(kData) + 46 + 4 * 42);
    uint32_t key = 0;
    while (m_database.GetEnd() == end) EXPECT_TRUE(table.Insert(++key, value));
    EXPECT_EQ(key, 8u) << "the fifth node";
    EXPECT_EQ(m_database.GetEnd(), end + 4 * 42);
}

TEST_F(DbTable, CopiesWithoutHoles) {
    for (const bool unique : {true, false}) {
        for (const auto form : {z48PDbTree::EForm::Plain, z48PDbTree::EForm::Compact}) {
            const z48PWString name = unique ? u"U" : u"S";
            z48PDbTable<uint32_t, 7> table, copy;
            TextRecord record;
            // For the second form the table is already there, as the database outlives the loops.
            if (!table.Open(m_database, name)) {
                EXPECT_TRUE(table.Create(m_database, name, {.uniqueKeys = unique, .clusterSize = 32}));
                for (uint32_t i = 0; i < 900; ++i) {
                    record.text = string(i % 50, 'x') + std::to_string(i);
                    EXPECT_TRUE(table.Insert(unique ? i * 7 : i / 3, record));
                }
                // Makes the holes. Of the unique keys, every third goes, as 21 is 3 * 7; of the
                // others, 200 of 300 keys go, with three records each.
                for (uint32_t i = 0; i < 200; ++i) EXPECT_TRUE(table.Delete(unique ? i * 21 : i));
            }
            z48PDbDatabase target;
            EXPECT_TRUE(target.Attach(std::make_unique<z48PBinMem>(), 0, false));
            EXPECT_TRUE(table.CopyTo(target, u"C", record, form));
            EXPECT_LT(target.GetEnd(), m_database.GetEnd() / (form == z48PDbTree::EForm::Plain ? 1 : 2));

            const bool isCompact = form == z48PDbTree::EForm::Compact;
            EXPECT_TRUE(copy.Open(target, u"C", {.compactNodes = isCompact}));
            EXPECT_EQ(copy.GetRecordCount(), table.GetRecordCount());
            auto it = copy.Begin();
            for (auto expected = table.Begin(); expected; expected.Next(), it.Next()) {
                TextRecord copied;
                ASSERT_TRUE(it);
                EXPECT_EQ(it.GetKey(), expected.GetKey());
                EXPECT_TRUE(table.ReadRecord(expected, record) && copy.ReadRecord(it, copied));
                EXPECT_EQ(copied.text, record.text);
            }
            EXPECT_FALSE(it);
            // Unique keys are multiples of 7, so 1 is free and a refusal can only come from the
            // form.
            EXPECT_EQ(copy.Insert(1, record), !isCompact) << "compact tables are only read";
            EXPECT_TRUE(target.Close());
        }
    }
}

TEST_F(DbTable, IteratorsGoOnAfterChanges) {
    z48PDbTable<uint32_t, 3> table;
    TextRecord record("x");
    EXPECT_TRUE(table.Create(m_database, u"T", {}));
    for (uint32_t key = 0; key < 100; ++key) EXPECT_TRUE(table.Insert(key, record));
    auto it = table.Find(50);
    // Only 60 stays. Nodes are merged and freed meanwhile, so the iterator cannot count on the
    // node in which it found 50. Reading there has to fail, but Next has to reach the next larger
    // key that is left.
    for (uint32_t key = 0; key < 100; ++key) EXPECT_TRUE(key == 60 || table.Delete(key));
    EXPECT_FALSE(table.ReadRecord(it, record));
    EXPECT_TRUE(it.Next());
    EXPECT_EQ(it.GetKey(), 60u);
    EXPECT_TRUE(table.ReadRecord(it, record));
    table.Close();
    EXPECT_FALSE(table.ReadRecord(it, record));
    EXPECT_FALSE(it.Next());
}

// Cut short anywhere, and with each byte made as large or as small as it goes: looped links, huge counts, positions
// outside the file.
TEST_F(DbTable, SurvivesDamage) {
    z48PDbTable<uint32_t, 3> table;
    TextRecord record("text");
    EXPECT_TRUE(table.Create(m_database, u"T", {}));
    for (uint32_t i = 0; i < 30; ++i) EXPECT_TRUE(table.Insert(i % 12, record));
    EXPECT_TRUE(m_database.Flush());
    const string whole(reinterpret_cast<const char*>(m_stream->GetData()), static_cast<size_t>(m_stream->GetSize()));

    uint32_t opened = 0, complete = 0;
    const auto use = [&](const string& bytes) {
        auto stream = std::make_unique<z48PBinMem>();
        stream->Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
        z48PDbDatabase damaged;
        if (!damaged.Attach(std::move(stream), 0, false) || !table.Open(damaged, u"T")) return;
        ++opened;
        uint32_t count = 0;
        // The limit of 1000 stops a walk that reads records round a loop. Damage may show records
        // again, but no more than 60, twice the 30 stored. The changes below may fail; they only
        // have to come back.
        for (auto it = table.Begin(); it && count < 1000; it.Next()) count += table.ReadRecord(it, record);
        EXPECT_LE(count, 60u);
        complete += count == 30;
        for (uint32_t i = 0; i < 12; ++i) i % 2 ? table.Insert(i, record) : table.Delete(i);
    };
    for (size_t i = 1; i < whole.size(); ++i) {
        use(whole.substr(0, i));
        // 0x7F leaves the top bit clear and 0xFF sets it, which in the highest byte of a position
        // is the kLast mark.
        for (const char value : {'\x00', '\x7F', '\xFF'}) {
            string bytes = whole;
            bytes[i] = value;
            use(bytes);
        }
    }
    // There are four damaged versions for a byte. On average more than one has to open and more
    // than one has to give back all 30 records, so the test cannot pass by the table refusing
    // nearly everything.
    EXPECT_GT(opened, whole.size());
    EXPECT_GT(complete, whole.size());
}

TEST_F(DbTable, LosesNothingWhenMemoryRunsOut) {
    z48PDbTable<uint32_t, 3> table;
    std::map<uint32_t, uint32_t> expected;
    TextRecord record("x");
    EXPECT_TRUE(table.Create(m_database, u"T", {}));
    uint32_t refused = 0;
    for (uint32_t i = 0; i < 4000; ++i) {
        // 7919 and 500 share no factor, so each key comes up 8 times in 4000 steps, sometimes for
        // an insert and sometimes for a delete.
        const uint32_t key = i * 7919 % 500;
        bool changed = false;
        try {
            // Gone at the end of the block, before the map allocates. When the call throws,
            // changed stays false and the map is left alone, so the table has to be as it was
            // before.
            const HeapRefusal refusal(i % 7);
            changed = i % 3 ? table.Insert(key, record) : table.Delete(key);
        } catch (const std::bad_alloc&) {
        }
        if (changed) i % 3 ? void(++expected[key]) : void(expected.erase(key));
        // Counts inserts only: a delete also gives false when the key is not there.
        refused += !changed && i % 3;
    }
    EXPECT_GT(refused, 100u);
    for (const bool reopened : {false, true}) {
        // Checks the open table first and then what is read back from the stream.
        EXPECT_TRUE(!reopened || (table.Close() && table.Open(m_database, u"T")));
        auto it = table.Begin();
        for (const auto& [key, count] : expected) {
            for (uint32_t i = 0; i < count; ++i, it.Next()) {
                ASSERT_TRUE(it);
                ASSERT_EQ(it.GetKey(), key);
                EXPECT_TRUE(table.ReadRecord(it, record));
            }
        }
        EXPECT_FALSE(it);
    }
}
