// The spatial index of a data table (Platform/Db/db_data_table.h): a tree of cells as in the grid tables, stored as
// small as it goes and only read. Each of its nodes names a group of items.
#pragma once

#include <cstdint>
#include <functional>

#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_gnode.h"
#include "Platform/Db/db_table_base.h"

struct z48PDbSpatialHeader {
    static constexpr size_t kMaxSize = 29;

    int32_t root = 0;  // from the table's data on
    z48PEnvelopei area;
    uint8_t levels = 0;  // with the root; the nodes of the last one are leaves
    uint32_t reserved[2] = {};

    template <class Fields>
    void Describe(Fields& fields) {
        fields.Value(root);
        fields.Bytes(&area, sizeof area);
        fields.Value(levels);
        for (uint32_t& value : reserved) fields.Value(value);
    }
};

// In the stream: a bit for each child (2 bytes, not in leaves), for each of them how far it lies before this node, the
// number of items and, if there are any, where their group begins. The last three are compact integers.
struct z48PDbSpatialNode {
    static constexpr size_t kMaxSize = 2 + (z48PDbCellCount + 2) * 4;

    int64_t position = 0;
    bool leaf = false;
    int64_t children[z48PDbCellCount] = {};  // 0: there is no such child
    int64_t itemCount = 0;
    int64_t itemOffset = 0;

    template <class Fields>
    void Describe(Fields& fields) {
        if (!leaf) {
            uint16_t mask = 0;
            for (uint32_t i = 0; i < z48PDbCellCount; ++i) mask |= static_cast<uint16_t>((children[i] != 0) << i);
            fields.Value(mask);
            for (uint32_t i = 0; i < z48PDbCellCount; ++i) {
                if (!(mask >> i & 1)) continue;
                int64_t distance = position - children[i];
                fields.Distance(distance, 0);
                children[i] = position - distance;
                if (distance <= 0) return fields.Fail();
            }
        }
        fields.Distance(itemCount, 0);
        if (itemCount) fields.Distance(itemOffset, 0);
    }
};

class z48PDbSpatialIndex : public z48PDbTableBase {
public:
    ~z48PDbSpatialIndex() override { Close(); }

    bool Open(z48PDbDatabase& database, z48PWTextRef name);
    bool Flush() override { return true; }  // nothing ever changes
    void Discard() override;
    size_t GetMemoryUsage(uint32_t& nodes) const override;

    const z48PEnvelopei& GetArea() const { return m_header.area; }

    struct TGroup {
        uint32_t offset;
        uint32_t count;
    };
    // Appends the groups of all cells that meet the area: the cells within a cell come before it, and each nine row by
    // row. The filter may leave cells out; a cell that can't be read is left out too.
    using TFilter = std::function<bool(const z48PEnvelopei& cell)>;
    bool Query(const z48PEnvelopei& area, const TFilter& filter, z48std::vector<TGroup>& groups);

private:
    struct TSearch;

    void QueryNode(TSearch& search, const z48PDbSpatialNode& node, const z48PEnvelopei& area, uint32_t levels);
    bool ReadNode(int64_t position, bool leaf, z48PDbSpatialNode& node);

    z48PDbSpatialHeader m_header;
    z48PDbSpatialNode m_root;
    // What was read, by position; thrown away as a whole when it grows too large.
    z48std::unordered_map<int64_t, z48PDbSpatialNode> m_nodes;
};
