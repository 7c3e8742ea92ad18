/*
 * Checks a grid table of areas in two ways: by the bytes it writes, and by comparing its answers
 * with a map in memory. The fixture keeps its database in a memory stream and follows node
 * positions through the bytes, which shows the cell an item landed in. The model test works on a
 * file instead, so that closing and opening again takes part; random changes go to table and map
 * alike, and queries are held against the map.
 */
#include "Platform/Db/db_gtable.h"

#include <map>
#include <random>

#include "Platform/IO/MemStream.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

struct TItem {
    uint32_t id;
    int32_t x, y;
};
using ItemGrid = z48PDbGridTable<TItem>;

const z48PEnvelopei kWorld(-18000000, -9000000, 18000000, 9000000);

class DbGridTable : public PlatformTest {
protected:
    DbGridTable() {
        auto stream = std::make_unique<z48PBinMem>();
        // The database takes the stream over, so this plain pointer is good only as long as the
        // database keeps it.
        m_stream = stream.get();
        EXPECT_TRUE(m_database.Attach(std::move(stream), 0, false));
        EXPECT_TRUE(m_table.Create(m_database, u"T", kWorld, 3));
    }

    // The nodes from the root down to the item, as the places in their parents: "44" is the middle of the middle.
    std::string GetPath(const z48PEnvelopei& where) {
        EXPECT_TRUE(m_table.Insert({1, 0, 0}, where));
        EXPECT_TRUE(m_table.Flush());
        std::string path;
        // The root's position stands at byte 20 of the header. A node starts with a number that is
        // 0 while it holds no items, followed by nine child positions, 0 where there is none. The
        // table holds a single item, so the first child found is the way to it; that is why the
        // item is deleted again below.
        for (uint32_t node = At(kData + 20); !At(node);) {
            uint32_t child = 0;
            while (!At(node + 4 + child * 4)) ++child;
            path += static_cast<char>('0' + child);
            node = At(node + 4 + child * 4);
        }
        EXPECT_TRUE(m_table.Delete({1, 0, 0}, where));
        return path;
    }
    uint32_t At(size_t position) const { return z48LoadUnaligned<uint32_t>(m_stream->GetData() + position); }

    static constexpr size_t kData = 45;

    z48PBinMem* m_stream;
    z48PDbDatabase m_database;
    ItemGrid m_table;
};

}  // namespace

TEST_F(DbGridTable, PutsItemsIntoTheSmallestCellThatHoldsThem) {
    EXPECT_EQ(m_stream->GetSize(), static_cast<int64_t>(kData) + 44 + 40);
    // A digit is the column plus 3 times the row, both growing with the coordinates. Columns are
    // 12000000 wide, so the first ends at -6000000, yet it takes areas up to -5400000, a twentieth
    // of its width further.
    const struct {
        z48PEnvelopei where;
        const char* path;
    } cases[] = {
        {{0, 0, 0, 0}, "44"},
        {{-18000000, -9000000, -18000000, -9000000}, "00"},
        {{18000000, 9000000, 18000000, 9000000}, "88"},
        {{-6100000, 0, -5400000, 0}, "35"},  // over the border, but the first cell reaches that far
        {{-6100000, 0, -5399999, 0}, "43"},  // and no further
        {{-7000000, 0, 7000000, 0}, ""},
    };
    for (const auto& [where, path] : cases) EXPECT_EQ(GetPath(where), path) << where.minX;

    EXPECT_FALSE(m_table.Insert({1, 0, 0}, {18000000, 0, 18000001, 0}));
    // All nodes were freed: the next ones take their places.
    const int64_t end = m_database.GetEnd();
    GetPath({0, 0, 0, 0});
    EXPECT_EQ(m_database.GetEnd(), end);
}

// Compares with a list in memory, through inserts, moves, deletes and reopening.
TEST(DbGridTableModel, AgreesWithAListInMemory) {
    TestPlatform platform;
    for (const uint32_t levels : {1, 3, 5}) {
        TempFolder folder;
        const z48PWString path((folder / "grid.db").c_str());
        std::mt19937 random(levels);
        z48PDbDatabase database(levels == 5 ? z48PDbDatabase::EPositions::Bits64 : z48PDbDatabase::EPositions::Bits32);
        ItemGrid table;
        std::map<uint32_t, z48PEnvelopei> model;
        EXPECT_TRUE(database.Create(path));
        EXPECT_TRUE(table.Create(database, u"T", kWorld, levels));

        const auto randomArea = [&random](int32_t size) {
            const auto x = static_cast<int32_t>(random() % 34'000'000) - 17'500'000;
            const auto y = static_cast<int32_t>(random() % 16'000'000) - 8'500'000;
            // Size 1 gives half 0, a point. The ends are cut to the world because Insert refuses
            // what reaches over it.
            const auto half = static_cast<int32_t>(random() % static_cast<uint32_t>(size));
            return z48PEnvelopei(std::max(x - half, -18000000), std::max(y - half, -9000000),
                                 std::min(x + half, 18000000), std::min(y + half, 9000000));
        };
        const auto expectFound = [&](const z48PEnvelopei& area) {
            std::map<uint32_t, int> found;
            // A query may give more than what meets the area, so only missing items are counted as
            // wrong. at() throws for an item that the map no longer has.
            EXPECT_TRUE(table.Query(area, [&](const TItem& item) {
                EXPECT_EQ(model.at(item.id).minX, item.x);
                return ++found[item.id] == 1;
            }));
            for (const auto& [id, where] : model) EXPECT_TRUE(!where.Intersects(area) || found.count(id)) << id;
        };

        for (uint32_t step = 0; step < 8000 && !testing::Test::HasFailure(); ++step) {
            const bool growing = step / 1000 % 2 == 0;
            if (random() % 100 < (growing ? 70 : 30)) {
                const z48PEnvelopei where = randomArea(random() % 2 ? 1 : 3'000'000);
                EXPECT_TRUE(table.Insert({step, where.minX, where.minY}, where));
                model[step] = where;
            } else if (!model.empty()) {
                // Takes the first id not below a random number, else the lowest: with 3 and 9
                // left, 5 gives 9 and 10 gives 3.
                auto it = model.lower_bound(static_cast<uint32_t>(random() % (step + 1)));
                if (it == model.end()) it = model.begin();
                // x and y are not those inserted: the id and the area have to be enough to find
                // the item.
                EXPECT_TRUE(table.Delete({it->first, 0, 0}, it->second));
                model.erase(it);
            }
            EXPECT_EQ(table.GetItemCount(), model.size());
            if (step % 100 == 0) expectFound(randomArea(9'000'000));
            if (step % 1500 == 0) {
                EXPECT_TRUE(database.Close() && database.Open(path, false) && table.Open(database, u"T"));
                expectFound(kWorld);
            }
        }
        for (const auto& [id, where] : model) EXPECT_TRUE(table.Delete({id, 0, 0}, where));
        model.clear();
        expectFound(kWorld);
    }
}
