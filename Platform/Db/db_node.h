// A node of a B-tree table, in memory and as bytes.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Db/db_key.h"
#include "Platform/Db/db_node_cache.h"

// The arrays belong to the class that knows the type of the keys (see z48PDbTable). They have room for as many keys as
// the table's nodes hold, and for one more child.
struct z48PDbNode : z48PHeapObject, z48PDbCachedNode<z48PDbNode> {
    struct TChild {
        int64_t position = 0;
        z48PDbNode* node = nullptr;  // null while it is not in memory
    };

    virtual ~z48PDbNode() = default;
    z48PDbNode(const z48PDbNode&) = delete;
    z48PDbNode& operator=(const z48PDbNode&) = delete;

    int64_t position = 0;  // in the stream
    uint8_t* const keyBytes;
    z48PDbKey* const keys;
    TChild* const children;

    // Last, so that a search finds them beside the first keys.

    // Changes whenever a key may have moved: what remembers a place in the node looks for it again.
    uint32_t version = 0;
    uint8_t count = 0;  // of keys
    uint8_t index = 0;  // in the parent's children
    bool leaf = true;
    bool dirty = false;

protected:
    z48PDbNode(void* newKeyBytes, z48PDbKey* newKeys, TChild* newChildren)
        : keyBytes(static_cast<uint8_t*>(newKeyBytes)), keys(newKeys), children(newChildren) {}
};

// How the nodes of a table are stored. All have slots of one size.
//
//     count (1)  leaf (1)  count * { key, field (W) }  and, unless it is a leaf, count + 1 positions of children
//
// The compact form is for tables that are only read. Positions count from the node's own, and keys, fields and children
// from the one before, as compact integers; where keys have several records, keys and fields stand as in the other
// form.
struct z48PDbNodeForm {
    static constexpr size_t kMaxSlotSize = 1024;

    uint32_t keySize = 0;
    uint32_t maxKeys = 0;
    uint32_t positionWidth = 0;
    bool isCompact = false;
    bool hasUniqueKeys = false;

    constexpr uint32_t GetSlotSize() const {
        return 2 + maxKeys * (keySize + positionWidth) + (maxKeys + 1) * positionWidth;
    }

    // Fills a node whose position is set. False when the bytes are no node of this form.
    bool Read(std::span<const uint8_t> bytes, z48PDbNode& node) const;
    // Answers the number of bytes, or 0 when the node does not fit the form.
    size_t Write(z48PDbNode& node, std::span<uint8_t> bytes) const;

private:
    // These change nothing in a node that is written.
    template <class Fields>
    void Describe(Fields& fields, z48PDbNode& node) const;
    template <class Fields>
    void DescribeCompact(Fields& fields, z48PDbNode& node) const;
    template <class Fields>
    void DescribeKeys(Fields& fields, z48PDbNode& node) const;
    bool SetHeader(z48PDbNode& node, uint32_t count, bool leaf) const;
};
