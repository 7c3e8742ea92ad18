// A spatial table of a record database: items of one size, found by the area they lie in.
//
//     z48PDbGridTable<TPlace> places;
//     places.Create(database, u"Places", world, 3);
//     places.Insert(place, where);
//     places.Query(view, [&](const TPlace& found) { ...; return true; });
//
// An item lies in the smallest cell that holds it whole, at most so many levels down. A query hands over all items of
// the cells that meet the area, so some lie outside it: their owner knows where they are. The visitor must not change
// the table.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <type_traits>

#include "Platform/Db/db_gnode.h"
#include "Platform/Db/db_table_base.h"

struct z48PDbGridHeader {
    static constexpr size_t kMaxSize = 60;

    z48PEnvelopei area;
    uint32_t levels = 0;  // with the root; the nodes of the last one are leaves
    int64_t root = 0;
    uint32_t nodeCount = 1;
    uint32_t itemCount = 0;
    int64_t freeInner = 0;  // each free one begins with the position of the next, 0 for none
    int64_t freeLeaf = 0;
    int64_t freeItem = 0;

    template <class Fields>
    void Describe(Fields& fields) {
        fields.Bytes(&area, sizeof area);
        fields.Value(levels);
        fields.Position(root);
        fields.Value(nodeCount);
        fields.Value(itemCount);
        fields.Position(freeInner);
        fields.Position(freeLeaf);
        fields.Position(freeItem);
    }
};

// Whatever the items are. Their first 32 bits tell them apart.
class z48PDbGrid : public z48PDbTableBase {
public:
    ~z48PDbGrid() override { Close(); }

    bool Create(z48PDbDatabase& database, z48PWTextRef name, const z48PEnvelopei& area, uint32_t levels);
    bool Open(z48PDbDatabase& database, z48PWTextRef name);

    bool Flush() override;
    void Discard() override;
    size_t GetMemoryUsage(uint32_t& nodes) const override;

    const z48PEnvelopei& GetArea() const { return m_header.area; }
    uint32_t GetItemCount() const { return m_header.itemCount; }

protected:
    // Gets all items of a cell at once, each behind its position in the stream. False ends the search.
    using TVisitor = std::function<bool(std::span<const uint8_t> items)>;

    // The stride is that from item to item in memory.
    z48PDbGrid(uint32_t itemSize, size_t itemStride, bool overlap)
        : m_itemSize(itemSize), m_itemStride(itemStride), m_overlap(overlap) {}

    bool InsertItem(const void* item, const z48PEnvelopei& where);
    bool DeleteItem(const void* item, const z48PEnvelopei& where);
    bool QueryItems(const z48PEnvelopei& area, const TVisitor& visit);

private:
    using TNode = z48PDbGridNode;
    static constexpr uint32_t kMaxLevels = 32;

    struct TSearch;

    bool Start();
    // The node that an item lies in. Nodes that are missing on the way are made, or the answer is null.
    bool FindNode(const z48PEnvelopei& where, bool make, TNode*& found);
    bool QueryNode(TSearch& search, TNode& node, const z48PEnvelopei& area, uint32_t levels);

    TNode* GetFreeSlot();
    TNode* GetChild(TNode& parent, uint32_t index, bool leaf);  // null when it can't be read
    TNode* MakeChild(TNode& parent, uint32_t index, bool leaf);
    void FreeEmptyNodes(TNode* node);
    bool ReadNode(TNode& node);
    bool WriteNode(TNode& node);

    bool ListItems(TNode& node);
    size_t CountItems(const TNode& node) const { return node.items.size() / m_itemStride; }
    int64_t GetItemPosition(const TNode& node, size_t number) const;  // 0 behind the last one
    const uint8_t* GetItem(const TNode& node, size_t number) const {
        return node.items.data() + number * m_itemStride + sizeof(int64_t);
    }
    bool AddItem(TNode& node, const void* item);
    bool RemoveItem(TNode& node, size_t number);

    // Space from the list of free slots or, when that is empty, at the end of the stream.
    int64_t TakeSlot(int64_t& free, std::span<const uint8_t> content);
    void FreeSlot(int64_t& free, int64_t position);
    int64_t& GetFreeNodes(bool leaf) { return leaf ? m_header.freeLeaf : m_header.freeInner; }

    const uint32_t m_itemSize;
    const size_t m_itemStride;
    const bool m_overlap;
    z48PDbGridHeader m_header;
    z48PDbNodeCache<TNode> m_cache;
    TNode* m_root = nullptr;
};

template <class Item>
class z48PDbGridTable : public z48PDbGrid {
public:
    explicit z48PDbGridTable(bool overlap = true) : z48PDbGrid(sizeof(Item), sizeof(TListed), overlap) {}

    // False when the item does not lie in the table's area.
    bool Insert(const Item& item, const z48PEnvelopei& where) { return InsertItem(&item, where); }
    // Where it was inserted. An item that is not there is no failure.
    bool Delete(const Item& item, const z48PEnvelopei& where) { return DeleteItem(&item, where); }
    // False from the visitor ends the search, which has succeeded then.
    template <class Visitor>
    bool Query(const z48PEnvelopei& area, Visitor&& visit) {
        return QueryItems(area, [&visit](std::span<const uint8_t> items) {
            const auto* const first = reinterpret_cast<const TListed*>(items.data());
            const auto* const end = first + items.size() / sizeof(TListed);
            return std::all_of(first, end, [&visit](const TListed& listed) { return visit(listed.item); });
        });
    }

private:
    struct TListed {
        int64_t position;
        Item item;
    };
    static_assert(std::is_trivially_copyable_v<Item> && sizeof(Item) >= sizeof(uint32_t) && alignof(TListed) == 8);
};
