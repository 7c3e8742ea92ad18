/*
 * Attaches the input as a database in memory and runs three kinds of table on it. UseData searches
 * one, UseGrid queries and changes another, and UseTree walks, changes and copies a third, with
 * compact nodes and then without. They share one database, so the later steps meet what the
 * earlier ones have written. A table that does not open is passed over.
 */
#include <algorithm>
#include <memory>

#include "Platform/Db/db_data_table.h"
#include "Platform/Db/db_gtable.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"

// A database file with damaged insides: whatever it holds, reading and changing its tables must end and stay inside it.
namespace {

struct Text : z48PDbRecord {
    bool Load(z48PStream& stream) override { return stream.Read(text); }
    bool Save(z48PStream& stream) override { return stream.Write(text); }
    z48PAString text{"some text"};
};

struct Bytes : z48PDbItemGroup {
    size_t GetMemoryUsage() const override { return 1; }
};

struct Owner : z48PDbItemOwner {
    std::unique_ptr<z48PDbItemGroup> load_node(z48PStream& stream, uint32_t count) override {
        uint8_t byte;
        // The count may be any number, but a failed read ends the loop, so it runs no longer than
        // the stream has bytes.
        while (count-- && stream.Read(byte)) {
        }
        return std::make_unique<Bytes>();
    }
    bool ProcessNode(z48PDbItemGroup&, const z48PEnvelopei&) override { return true; }
    bool IsAreaRelevant(const z48PEnvelopei&, const z48PEnvelopei&) override { return true; }
};

template <uint32_t MaxKeys>
void UseTree(z48PDbDatabase& database, const z48PDbTree::TOpen& how) {
    z48PDbTable<uint32_t, MaxKeys> table;
    if (!table.Open(database, u"T", how)) return;
    Text record;
    // Three fixed keys come first and the rest are zero. Keys found in the table fill places 3 to
    // 7; the sixth one goes to 8 % 8 = 0 and replaces the 1.
    uint32_t keys[8] = {1, 100, 0x7FFFFFFF}, count = 3;
    for (auto it = table.Begin(); it; it.Next()) {
        table.ReadRecord(it, record);
        keys[count++ % 8] = it.GetKey();
    }
    for (const uint32_t key : keys) {
        table.Insert(key + 1, record);
        table.Insert(key, record);
        // Erase goes by the iterator and Delete by the key, so Delete also gets to run on a key
        // that has just been erased.
        if (auto it = table.Find(key); it && table.WriteRecord(it, record)) table.Erase(it);
        table.Delete(key);
    }
    z48PDbDatabase copy;
    copy.Attach(std::make_unique<z48PBinMem>(), 0, false);
    table.CopyTo(copy, u"C", record);
    table.Close();
}

void UseGrid(z48PDbDatabase& database) {
    z48PDbGridTable<std::array<uint32_t, 3>> table;
    if (!table.Open(database, u"G")) return;
    const z48PEnvelopei area = table.GetArea();
    // Keeps the last item the query hands over, or these numbers if there is none, so Delete is
    // tried with an item of the table or with a made-up one.
    std::array<uint32_t, 3> some{1, 2, 3};
    table.Query(area, [&](const auto& item) {
        some = item;
        return true;
    });
    for (const z48PEnvelopei& where : {area, z48PEnvelopei(area.minX, area.minY, area.minX, area.minY)}) {
        table.Insert({7, 8, 9}, where);
        table.Delete(some, where);
    }
    table.Close();
}

void UseData(z48PDbDatabase& database) {
    // Declared before the table, which is given a reference to it, and so destroyed after it.
    Owner owner;
    z48PDbDataTable table(owner);
    z48PDbDataTable::TResults results;
    if (table.Open(database, u"D")) table.Search(table.GetArea(), results);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    auto stream = std::make_unique<z48PBinMem>();
    stream->Write(data, static_cast<uint32_t>(size));
    z48PDbDatabase database;
    if (!size || !database.Attach(std::move(stream), 0, false)) return 0;
    UseData(database);
    UseGrid(database);
    UseTree<7>(database, {.compactNodes = true});
    UseTree<7>(database, {});
    database.Close();
    return 0;
}
