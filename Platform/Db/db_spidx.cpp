/*
 * Finds the groups of items whose cells meet an area, in a tree that is read from the stream node
 * by node. Open loads the header and the root; Query then goes down from there, working out each
 * cell from the one above it, since nodes don't store their areas. ReadNode serves nodes from
 * m_nodes where it can.
 */
#include "Platform/Db/db_spidx.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"

namespace {

// The number of levels comes from the stream and sets how deep QueryNode calls itself.
constexpr uint32_t kMaxLevels = 32;
constexpr size_t kMaxNodesInMemory = 500;

}  // namespace

bool z48PDbSpatialIndex::Open(z48PDbDatabase& database, z48PWTextRef name) {
    // ReadNode decodes with positions of 4 bytes.
    const bool suits = database.is_open() && database.GetPositionWidth() == sizeof(uint32_t);
    if (!Z48_ASSERT_AS(suits,
                       "database.is_open() && "
                       "sizeof( typename database_type::offset_type ) == sizeof( _offset_type )") ||
        !Bind(database, name, false)) {
        return false;
    }
    m_isOpen = ReadHeader(m_header) && m_header.levels && m_header.levels <= kMaxLevels &&
               ReadNode(m_data + m_header.root, false, m_root);
    if (!m_isOpen) Discard();
    return m_isOpen;
}

void z48PDbSpatialIndex::Discard() {
    m_header = {};
    m_nodes.clear();
    z48PDbTableBase::Discard();
}

size_t z48PDbSpatialIndex::GetMemoryUsage(uint32_t& nodes) const {
    nodes = static_cast<uint32_t>(m_nodes.size());
    return nodes * sizeof(z48PDbSpatialNode);
}

bool z48PDbSpatialIndex::ReadNode(int64_t position, bool leaf, z48PDbSpatialNode& node) {
    const auto known = m_nodes.find(position);
    // The stream doesn't say whether a node is a leaf; the caller does. Read the other way, the
    // same bytes mean something else, so a kept node must match.
    if (known != m_nodes.end() && known->second.leaf == leaf) {
        // A copy, because QueryNode still uses a node while reads further down may empty the map.
        node = known->second;
        return true;
    }
    uint8_t bytes[z48PDbSpatialNode::kMaxSize];
    // The slot size isn't known, so the largest is asked for; near the end of the stream fewer
    // bytes may come, and the reader gets just those.
    z48PDbFieldReader fields({bytes, m_database->ReadAt(position, bytes)}, sizeof(uint32_t));
    // Describe needs both: children count back from the position, and a leaf has no child mask.
    node = {.position = position, .leaf = leaf};
    node.Describe(fields);
    if (!fields.Ok()) {
        Z48_RAISE(excFileRead, 0);
        return false;
    }
    if (m_nodes.size() >= kMaxNodesInMemory) m_nodes.clear();
    m_nodes[position] = node;
    return true;
}

struct z48PDbSpatialIndex::TSearch {
    const z48PEnvelopei& area;
    const TFilter& filter;
    z48std::vector<TGroup>& groups;
    int64_t nodesLeft;  // more than the stream can hold: in a damaged tree cells may share all that lies below them
};

bool z48PDbSpatialIndex::Query(const z48PEnvelopei& area, const TFilter& filter, z48std::vector<TGroup>& groups) {
    if (!is_open()) return false;
    // A node takes at least one byte, so an intact tree can't use up this number.
    TSearch search{area, filter, groups, m_database->GetEnd()};
    if (m_header.area.Intersects(area)) QueryNode(search, m_root, m_header.area, m_header.levels);
    // Groups found before the search gave up stay in the list.
    return search.nodesLeft >= 0;
}

// `levels` includes this node. With 3 at the root, its children are inner nodes with 2, and theirs
// are leaves with 1, where the loop doesn't run.
void z48PDbSpatialIndex::QueryNode(TSearch& search, const z48PDbSpatialNode& node, const z48PEnvelopei& area,
                                   uint32_t levels) {
    for (uint32_t i = 0; levels > 1 && i < z48PDbCellCount; ++i) {
        const z48PEnvelopei cell = z48PDbGetCell(area, i, true);
        // The filter is asked last, and refusing a cell drops all that lies below it.
        if (!node.children[i] || !cell.Intersects(search.area) || !search.filter(cell)) continue;
        z48PDbSpatialNode child;
        if (--search.nodesLeft < 0) return;
        if (ReadNode(node.children[i], levels == 2, child)) QueryNode(search, child, cell, levels - 1);
    }
    if (node.itemCount) {
        search.groups.push_back({static_cast<uint32_t>(node.itemOffset), static_cast<uint32_t>(node.itemCount)});
    }
}
