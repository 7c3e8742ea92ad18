// The B-tree of a table, whatever its keys are. Owners use z48PDbTable (Platform/Db/db_table.h), which knows their
// type.
//
// Every node but the root holds between t - 1 and 2t - 1 keys. An insertion splits full nodes on its way down, a
// deletion fills thin ones, so that neither has to come back up. What changes stays in memory until the node is needed
// for another or the table is flushed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "Platform/Db/db_key.h"
#include "Platform/Db/db_node.h"
#include "Platform/Db/db_node_cache.h"
#include "Platform/Db/db_record.h"
#include "Platform/Db/db_table_base.h"
#include "Platform/Db/db_table_header.h"

// How a table is made. This is stored with it.
struct z48PDbTableOptions {
    bool uniqueKeys = false;    // one record a key; otherwise a key has any number of them, in the order of insertion
    bool inlineValues = false;  // values (z48PDbRecord::GetValue) in place of records
    uint32_t clusterSize = 0;   // for records that grow; 0 stores each in one piece
    uint32_t reserveStep = 0;   // nodes that get their space together
};

class z48PDbTree : public z48PDbTableBase {
public:
    // What the volume of a database file must have free for an insertion or update.
    static constexpr int64_t kSpareSpace = 102400;

    ~z48PDbTree() override { Close(); }

    bool Create(z48PDbDatabase& database, z48PWTextRef name, const z48PDbTableOptions& options);

    struct TOpen {
        size_t cacheSize = 0;       // in bytes; the least that works is always there
        bool hasSignature = true;   // the oldest tables have none
        bool compactNodes = false;  // as the compact form of CopyTo writes them; only for reading
    };
    bool Open(z48PDbDatabase& database, z48PWTextRef name, const TOpen& how);
    bool Open(z48PDbDatabase& database, z48PWTextRef name) { return Open(database, name, {}); }

    bool Flush() override;
    void Discard() override;
    bool RefreshStream() override { return m_records.RefreshStream(); }
    size_t GetMemoryUsage(uint32_t& nodes) const override;

    // Copies the table to a new one of another database, without the holes of this one. The record object carries each
    // record over. In the compact form the copy takes the least space, but can only be read.
    enum class EForm { Plain, Compact };
    bool CopyTo(z48PDbDatabase& target, z48PWTextRef name, z48PDbRecord& record, EForm form = EForm::Plain);

    // Deleted records have left space that only a copy wins back.
    bool HasHoles() const { return m_header.Has(z48PDbTableHeader::Holes); }
    uint32_t GetKeyCount() const { return m_header.keyCount; }
    uint32_t GetRecordCount() const { return m_header.recordCount; }
    // How often a node could not be read since the table was opened. To iterators it looks like the end.
    uint32_t GetLostNodes() const { return m_lostNodes; }

protected:
    static constexpr size_t kMaxKeySize = 16;

    // A key's place in the tree. It is good as long as IsCurrent says so.
    struct TPlace {
        z48PDbNode* node = nullptr;  // null: there is no such key
        uint32_t index = 0;
        uint32_t version = 0;  // of the node
        uint32_t opening = 0;  // of the table

        explicit operator bool() const { return node != nullptr; }
    };

    z48PDbTree(uint32_t keySize, uint32_t maxKeys, size_t nodeSize)
        : m_nodeSize(nodeSize), m_minKeys((maxKeys - 1) / 2) {
        m_form.keySize = keySize;
        m_form.maxKeys = maxKeys;
    }

    // For owners whose records all have one size: the space of deleted ones is used again then.
    virtual uint32_t GetFixedRecordSize() const { return 0; }

    // What depends on the type of the keys: a new node, and the first key in a node that is not less than the given one
    // (the node's count when there is none).
    virtual std::unique_ptr<z48PDbNode> NewNode() const = 0;
    virtual uint32_t FindInNode(const z48PDbNode& node, const void* key) const = 0;

    z48PDbNode* GetRoot() const { return m_root; }
    // Null when it can't be read.
    z48PDbNode* GetChildNode(z48PDbNode& node, uint32_t index) {
        z48PDbNode* child = node.children[index].node;
        return child ? child : LoadChildNode(node, index);
    }

    TPlace MakePlace(z48PDbNode& node, uint32_t index) const { return {&node, index, node.version, m_opening}; }
    bool IsCurrent(const TPlace& place) const {
        return place.opening == m_opening && place.node && place.node->version == place.version;
    }
    TPlace GetFirst();
    TPlace GetNext(const TPlace& place);
    TPlace FindPlaceFrom(const void* key);  // the first key that is not less

    // At a place that is current.
    uint32_t CountRecords(const TPlace& place) { return m_records.GetCount(place.node->keys[place.index]); }
    bool ReadRecordAt(const TPlace& place, uint32_t number, z48PDbRecord& record) {
        return m_records.Read(place.node->keys[place.index], number, record);
    }
    bool WriteRecordAt(const TPlace& place, uint32_t number, z48PDbRecord& record, int64_t space);
    bool EraseRecordAt(const TPlace& place, uint32_t number);

    bool InsertRecord(const void* key, z48PDbRecord& record, int64_t space);
    bool DeleteKey(const void* key);
    // For an owner who has walked through all keys, where each has one record.
    void SetCount(uint32_t count) { m_header.keyCount = m_header.recordCount = count; }

    uint32_t m_lostNodes = 0;

private:
    static constexpr size_t kMinCachedNodes = 11;
    static constexpr uint32_t kMaxDepth = 32;
    static constexpr uint32_t kMaxReserveStep = 1024;

    // A key on its way from one node to another, or out of the table.
    struct TLooseKey {
        alignas(8) uint8_t bytes[kMaxKeySize];
        z48PDbKey key;
    };
    struct TCopy;

    bool Start(const TOpen& how);
    bool CanChange() const { return IsWritable() && !m_form.isCompact; }
    bool IsKeyAt(const z48PDbNode& node, uint32_t index, const void* key) const;
    TPlace Climb(z48PDbNode* node, uint32_t index) const;

    // Nodes, in memory and in the stream.
    z48PDbNode* GetFreeSlot();
    z48PDbNode* MakeNode(bool leaf);
    z48PDbNode* LoadChildNode(z48PDbNode& node, uint32_t index);
    z48PDbNode* ReadChildNode(z48PDbNode& node, uint32_t index);
    bool ReadNode(z48PDbNode& node);
    bool WriteNode(z48PDbNode& node);
    int64_t AllocNodeSlot();
    void FreeNode(z48PDbNode& node);
    void ResetNode(z48PDbNode& node) const;
    void SetRoot(z48PDbNode& node);

    // Keys and children inside nodes.
    void MoveKeys(z48PDbNode& from, uint32_t fromIndex, z48PDbNode& to, uint32_t toIndex, uint32_t count) const;
    void PutKey(z48PDbNode& node, uint32_t index, TLooseKey& key) const;
    void TakeKey(z48PDbNode& node, uint32_t index, TLooseKey& key) const;

    bool InsertKey(TLooseKey& key);
    bool GrowRoot();
    bool SplitChild(z48PDbNode& parent, uint32_t index);

    bool RemoveKey(const void* key, TLooseKey& removed);
    bool TakeOutermostKey(z48PDbNode& top, bool last, TLooseKey& key);
    z48PDbNode* FillChild(z48PDbNode& parent, uint32_t index);
    void Rotate(z48PDbNode& parent, uint32_t index, uint32_t neighbour);
    z48PDbNode* MergeChildren(z48PDbNode& parent, uint32_t index);

    int64_t CopyNode(TCopy& copy, z48PDbNode& node);
    bool CopyRecords(TCopy& copy, z48PDbKey& from, z48PDbKey& to);

    z48PDbNodeForm m_form;
    const size_t m_nodeSize;
    const uint32_t m_minKeys;  // t - 1
    z48PDbTableHeader m_header;
    z48PDbRecordStore m_records;
    z48PDbNodeCache<z48PDbNode> m_cache;
    z48PDbNode* m_root = nullptr;
    uint32_t m_opening = 0;  // how often the table was opened
};
