/*
 * Sorts items into a tree of nested cells and writes them as one table, with the tree as a second
 * table beside it. Add only fills the tree in memory. Write walks it once, and TBytes gathers the
 * index, the item bytes and the offset of each item on the way. The lists and the head of the
 * table need these offsets, so they are made after that walk.
 */
#include "sample/datasets/DataTableWriter.h"

#include "Platform/Db/db_gnode.h"
#include "Platform/Db/db_spidx.h"
#include "sample/Bytes.h"

namespace {

constexpr uint32_t kPositionWidth = 4;

// The bytes of a stored structure.
template <class Structure>
std::string Bytes(Structure structure) {
    uint8_t buffer[64];
    z48PDbFieldWriter fields(buffer, kPositionWidth);
    structure.Describe(fields);
    if (!fields.Ok()) std::abort();
    return {reinterpret_cast<const char*>(buffer), fields.GetSize()};
}

bool AddTable(z48PDbDatabase& database, const std::u16string& name, const std::string& bytes) {
    // The entry is made before its data, so Append must answer the very number that the entry got,
    // or the name would lead to other bytes.
    const int64_t data = database.AddTableEntry(std::u16string_view(name), nullptr, true);
    return data > 0 && database.Append({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}) == data;
}

}  // namespace

void DataTableWriter::Add(const recti& where, const std::string& bytes) {
    TCell* cell = &m_root;
    recti area = m_area;
    // Three levels allow at most two steps down. An item that no cell below holds whole stays
    // where the walk stopped; where several hold it, the lowest index wins.
    for (uint32_t levels = m_levels; levels > 1; --levels) {
        uint32_t index = 0;
        while (index < z48PDbCellCount && !z48PDbGetCell(area, index, true).Contains(where)) ++index;
        if (index == z48PDbCellCount) break;
        auto& child = cell->children[index];
        if (!child) child = std::make_unique<TCell>();
        cell = child.get();
        area = z48PDbGetCell(area, index, true);
    }
    cell->items.push_back(static_cast<uint32_t>(m_items.size()));
    m_items.push_back(bytes);
}

// Children go first, because a node stores their positions, so the root ends up last in the index.
int64_t DataTableWriter::WriteCell(const TCell& cell, uint32_t levels, TBytes& to) const {
    z48PDbSpatialNode node;
    node.leaf = levels == 1 && m_levels > 1;
    for (uint32_t i = 0; i < z48PDbCellCount; ++i) {
        if (cell.children[i]) node.children[i] = WriteCell(*cell.children[i], levels - 1, to);
    }
    node.position = static_cast<int64_t>(to.index.size());
    node.itemCount = static_cast<int64_t>(cell.items.size());
    node.itemOffset = static_cast<int64_t>(to.items.size());
    for (const uint32_t item : cell.items) {
        // Cells reorder the items, so the offset is kept under the number with which the item was
        // added.
        to.itemOffsets[item] = static_cast<uint32_t>(to.items.size());
        to.items += m_items[item];
    }
    to.index += Bytes(node);
    return node.position;
}

bool DataTableWriter::Write(z48PDbDatabase& database, const std::u16string& name) const {
    z48PDbSpatialHeader header{.area = m_area, .levels = m_levels};
    // The header holds its place here so that positions count it. The root is known only after the
    // walk, and then these bytes are overwritten.
    TBytes to{Bytes(header), {}, std::vector<uint32_t>(m_items.size())};
    header.root = static_cast<int32_t>(WriteCell(m_root, m_levels, to));
    to.index.replace(0, Bytes(header).size(), Bytes(header));

    // The lists stand behind the items.
    const size_t blockSize = lists.empty() ? ownerBlock.size() : 2 + 8 * lists.size();
    // One list and an empty ownerHeader give 8 + 10 + 4 + 1 = 23.
    const size_t itemsOffset = 2 * sizeof(uint32_t) + blockSize + sizeof(uint32_t) + 1 + ownerHeader.size();
    // Counted anew at each call: before a list is appended this is where that list starts, after
    // the last one where the texts start.
    const auto getItemsEnd = [&] { return static_cast<uint32_t>(itemsOffset + to.items.size()); };
    ByteWriter block;
    lists.empty() ? block.WriteBytes(ownerBlock) : block.Write<uint16_t>(static_cast<uint16_t>(lists.size()));
    for (const auto& [number, items] : lists) {
        block.Write<uint32_t>(number).Write<uint32_t>(getItemsEnd());
        ByteWriter list;
        list.Write<uint32_t>(static_cast<uint32_t>(items.size()));
        // Offsets go as signed differences, the first from 0: 0, 40, 25 become 0, 40, -15.
        for (uint32_t last = 0; const uint32_t item : items) {
            const uint32_t offset = to.itemOffsets[item];
            list.WriteCompactSigned(static_cast<int32_t>(offset - std::exchange(last, offset)));
        }
        to.items += list.bytes;
    }
    ByteWriter table;
    table.Write<uint32_t>(static_cast<uint32_t>(itemsOffset)).Write<uint32_t>(getItemsEnd()).WriteBytes(block.bytes);
    table.Write<uint32_t>(0).Write<uint8_t>(textKind).WriteBytes(ownerHeader).WriteBytes(to.items).WriteBytes(texts);
    return AddTable(database, name, table.bytes) && AddTable(database, name + u"_SPI", to.index);
}
