/*
 * Builds an item table and its spatial index and stores both in a database. Add sorts each item
 * into a tree of cells in memory; Write then turns that tree into bytes through WriteCell and
 * appends two tables, the items under the given name and the index under that name with "_SPI".
 * The nodes of the index refer to their items by offset and count, so both tables must come from
 * the same walk over the tree.
 */
#include "tests/support/DataTableWriter.h"

#include <gtest/gtest.h>

#include "Platform/Db/db_gnode.h"
#include "Platform/Db/db_spidx.h"

namespace {

constexpr uint32_t kPositionWidth = 4;

// The bytes of a stored structure.
template <class Structure>
std::string Bytes(Structure structure) {
    // A structure may take 64 bytes at most; the check of Ok below reports a writer that failed.
    uint8_t buffer[64];
    z48PDbFieldWriter fields(buffer, kPositionWidth);
    structure.Describe(fields);
    EXPECT_TRUE(fields.Ok());
    return {reinterpret_cast<const char*>(buffer), fields.GetSize()};
}

std::string Number(uint32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

void AddTable(z48PDbDatabase& database, const std::u16string& name, const std::string& bytes) {
    const int64_t data = database.AddTableEntry(std::u16string_view(name), nullptr, true);
    EXPECT_GT(data, 0);
    // The entry is made before its bytes, so the append must land exactly where the entry points.
    // Nothing else may be appended between the two calls.
    EXPECT_EQ(database.Append({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}), data);
}

}  // namespace

void DataTableWriter::Add(const z48PEnvelopei& where, const std::string& bytes) {
    TCell* cell = &m_root;
    z48PEnvelopei area = m_area;
    for (uint32_t levels = m_levels; levels > 1; --levels) {
        uint32_t index = 0;
        while (index < z48PDbCellCount && !z48PDbGetCell(area, index, true).Contains(where)) ++index;
        // No child holds the whole box, so the item stays in this cell. A box across the border of
        // two children thus ends up in their parent.
        if (index == z48PDbCellCount) break;
        auto& child = cell->children[index];
        if (!child) child = std::make_unique<TCell>();
        cell = child.get();
        area = z48PDbGetCell(area, index, true);
    }
    cell->items.push_back(bytes);
}

int64_t DataTableWriter::WriteCell(const TCell& cell, uint32_t levels, std::string& index, std::string& items) const {
    z48PDbSpatialNode node;
    // With a single level the root is the lowest cell too, but it is not marked as a leaf.
    node.leaf = levels == 1 && m_levels > 1;
    // Children go first, because the node stores their positions, which are known only once they
    // are written.
    for (uint32_t i = 0; i < z48PDbCellCount; ++i) {
        if (cell.children[i]) node.children[i] = WriteCell(*cell.children[i], levels - 1, index, items);
    }
    node.position = static_cast<int64_t>(index.size());
    node.itemCount = static_cast<int64_t>(cell.items.size());
    node.itemOffset = static_cast<int64_t>(items.size());
    for (const std::string& item : cell.items) items += item;
    index += Bytes(node);
    return node.position;
}

void DataTableWriter::Write(z48PDbDatabase& database, const std::u16string& name) const {
    z48PDbSpatialHeader header{.area = m_area, .levels = m_levels};
    std::string index = Bytes(header), items;
    header.root = static_cast<int32_t>(WriteCell(m_root, m_levels, index, items));
    // The header went in first to reserve its bytes, as the root is written last. Now that the
    // root's position is known, the header is overwritten at the same size, so no position shifts.
    index.replace(0, Bytes(header).size(), Bytes(header));

    const std::string behindOffsets = ownerBlock + Number(0) + static_cast<char>(textKind) + ownerHeader;
    // Counts the two offsets themselves. With an empty ownerBlock and ownerHeader, 4 + 1 bytes
    // follow them and the items start at 13; 100 bytes of items put the texts at 113.
    const auto itemsOffset = static_cast<uint32_t>(2 * sizeof(uint32_t) + behindOffsets.size());
    const auto textsOffset = static_cast<uint32_t>(itemsOffset + items.size());
    AddTable(database, name, Number(itemsOffset) + Number(textsOffset) + behindOffsets + items + texts);
    AddTable(database, name + u"_SPI", index);
}
