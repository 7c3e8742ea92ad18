// The cells of the spatial tables: a node covers an area, and its nine children a third of it each way, row by row from
// the smallest y on, in each row from the smallest x on.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_node_cache.h"
#include "Platform/Geometry/Envelope.h"

constexpr uint32_t z48PDbCellCount = 9;

// With overlap a cell reaches a twentieth of its size into its neighbours, so that small things on a border still fit.
z48PEnvelopei z48PDbGetCell(const z48PEnvelopei& area, uint32_t index, bool overlap);

// A node of a grid table. Its items form a chain in the stream; they are listed here once they were needed.
struct z48PDbGridNode : z48PHeapObject, z48PDbCachedNode<z48PDbGridNode> {
    struct TChild {
        int64_t position = 0;  // 0: there is no such child
        z48PDbGridNode* node = nullptr;
    };

    int64_t position = 0;   // in the stream
    int64_t firstItem = 0;  // 0: there are none
    TChild children[z48PDbCellCount];
    uint8_t index = 0;  // in the parent's children
    bool leaf = false;  // on the last level
    bool dirty = false;

    bool isListed = false;
    z48std::vector<uint8_t> items;  // one behind the other, each behind its position in the stream

    bool IsEmpty() const {
        return !firstItem && std::all_of(std::begin(children), std::end(children),
                                         [](const TChild& child) { return !child.position; });
    }
    void SetParent(z48PDbGridNode& newParent, uint32_t newIndex) {
        parent = &newParent;
        index = static_cast<uint8_t>(newIndex);
        recent = true;
        newParent.children[newIndex].node = this;
        ++newParent.childrenInCache;
    }
    // Leaves only the pins as they are: whoever set them takes them away.
    void Reset() {
        const uint16_t keptPins = pins;
        *this = {};
        pins = keptPins;
    }

    // The node in the stream.
    template <class Fields>
    void Describe(Fields& fields) {
        fields.Position(firstItem);
        if (leaf) return;
        for (TChild& child : children) fields.Position(child.position);
    }
    static uint32_t GetSlotSize(bool isLeaf, uint32_t positionWidth) {
        return (isLeaf ? 1 : 1 + z48PDbCellCount) * positionWidth;
    }
};
