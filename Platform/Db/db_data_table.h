// A table of items that were put together elsewhere and are only read here. The items of one place form a group, which
// is loaded when a search first finds it and goes with the last result that holds it: a view that moves a little loads
// only what came into it.
//
//     items base (4)  texts (4)  owner's block  a value that nobody uses (4)  kind of texts (1)  owner's header
//
// Both positions count from the table's data on. The table's name followed by "_SPI" is that of its spatial index.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_spidx.h"
#include "Platform/Db/db_table_base.h"
#include "Platform/IO/StringUncompressorBase.h"

// The items of a group, as their owner keeps them.
class z48PDbItemGroup : public z48PHeapObject {
public:
    virtual ~z48PDbItemGroup() = default;
    virtual size_t GetMemoryUsage() const = 0;
};

// What a data table needs of the one who knows its items.
class z48PDbItemOwner {
public:
    virtual ~z48PDbItemOwner() = default;

    // Reads a group from where the stream stands; null when that fails.
    virtual std::unique_ptr<z48PDbItemGroup> load_node(z48PStream& stream, uint32_t count) = 0;
    // Uses a group that a search has found.
    virtual bool ProcessNode(z48PDbItemGroup& group, const z48PEnvelopei& area) = 0;
    // Whether a search may go into a cell that meets its area.
    virtual bool IsAreaRelevant(const z48PEnvelopei& cell, const z48PEnvelopei& area) = 0;

    // The two parts of the table's header that belong to the owner.
    virtual bool ReadCategoryIndex(z48PStream&) { return true; }
    virtual bool ReadLanguages(z48PStream&) { return true; }
};

class z48PDbDataTable : public z48PDbTableBase {
public:
    // Groups stay loaded as long as a result holds them.
    using TResults = z48std::vector<std::shared_ptr<z48PDbItemGroup>>;

    explicit z48PDbDataTable(z48PDbItemOwner& owner) : m_owner(owner) {}
    ~z48PDbDataTable() override { Close(); }

    bool Open(z48PDbDatabase& database, z48PWTextRef name);
    bool Flush() override { return true; }  // nothing ever changes
    void Discard() override;
    size_t GetMemoryUsage(uint32_t& nodes) const override;

    // Replaces the results by the groups of the area and hands each to the owner. Groups that are in both stay loaded.
    // On a failure the results hold the groups that were loaded before it.
    bool Search(const z48PEnvelopei& area, TResults& results);

    const z48PEnvelopei& GetArea() const { return m_index.GetArea(); }
    // In the database's stream: where the table's data begins, and where its items do.
    int64_t GetDataPosition() const { return m_data; }
    int64_t GetItemsPosition() const { return m_items; }
    // Null while the table is closed.
    StringUncompressorBase* GetTexts() const { return m_texts.get(); }

private:
    bool ReadHeader();
    std::shared_ptr<z48PDbItemGroup> LoadGroup(const z48PDbSpatialIndex::TGroup& group);

    z48PDbItemOwner& m_owner;
    z48PDbSpatialIndex m_index;
    std::unique_ptr<StringUncompressorBase> m_texts;
    int64_t m_items = 0;
    // By offset. Those that no result holds any more are swept out by the next search.
    z48std::unordered_map<uint32_t, std::weak_ptr<z48PDbItemGroup>> m_groups;
};
