#include "Platform/Db/db_gtable.h"

#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"

using TGridPin = z48PDbNodePin<z48PDbGridNode>;

namespace {

constexpr uint8_t kZeros[(1 + z48PDbCellCount) * sizeof(int64_t)] = {};
// A budget of 10 KB, of which a node is counted as 96 bytes.
constexpr size_t kCachedNodes = 108;

}  // namespace

// ---- Opening and closing

bool z48PDbGrid::Create(z48PDbDatabase& database, z48PWTextRef name, const z48PEnvelopei& area, uint32_t levels) {
    if (!levels || levels > kMaxLevels || !Bind(database, name, true)) return false;
    m_header.area = area;
    m_header.levels = levels;
    if (WriteHeader(m_header, true)) {
        // The root stands right behind the header and has room for children on any number of levels.
        m_header.root = m_database->AppendZeros(TNode::GetSlotSize(false, m_database->GetPositionWidth()));
        if (m_header.root >= 0 && Start() && Flush()) return true;
    }
    Discard();
    return false;
}

bool z48PDbGrid::Open(z48PDbDatabase& database, z48PWTextRef name) {
    if (!Bind(database, name, false)) return false;
    if (ReadHeader(m_header) && m_header.levels && m_header.levels <= kMaxLevels && Start()) return true;
    Discard();
    return false;
}

bool z48PDbGrid::Start() {
    m_cache.SetSize(kCachedNodes);
    m_root = GetFreeSlot();
    if (!m_root) return false;
    m_root->position = m_header.root;
    ++m_root->pins;
    m_isOpen = ReadNode(*m_root);
    return m_isOpen;
}

void z48PDbGrid::Discard() {
    m_root = nullptr;
    m_cache.Clear();
    m_header = {};
    z48PDbTableBase::Discard();
}

bool z48PDbGrid::Flush() {
    if (!IsWritable()) return false;
    for (const auto& node : m_cache) {
        if (node->dirty && !WriteNode(*node)) return false;
    }
    return WriteHeader(m_header);
}

size_t z48PDbGrid::GetMemoryUsage(uint32_t& nodes) const {
    nodes = static_cast<uint32_t>(m_cache.GetCount());
    size_t size = nodes * sizeof(TNode);
    for (const auto& node : m_cache) size += node->items.capacity();
    return size;
}

// ---- Nodes

z48PDbGridNode* z48PDbGrid::GetFreeSlot() {
    const auto release = [this](TNode& node) {
        if (node.dirty && !Z48_ASSERT_AS(WriteNode(node), "false")) return false;
        node.parent->children[node.index].node = nullptr;
        --node.parent->childrenInCache;
        return true;
    };
    TNode* const node = m_cache.GetFreeSlot([] { return std::make_unique<TNode>(); }, release);
    if (node) node->Reset();
    return node;
}

z48PDbGridNode* z48PDbGrid::GetChild(TNode& parent, uint32_t index, bool leaf) {
    if (TNode* const child = parent.children[index].node) {
        child->recent = true;
        return child;
    }
    const TGridPin pin(parent);
    TNode* const child = GetFreeSlot();
    if (!child) return nullptr;
    child->position = parent.children[index].position;
    child->leaf = leaf;
    if (!ReadNode(*child)) {
        child->Reset();
        return nullptr;
    }
    child->SetParent(parent, index);
    return child;
}

z48PDbGridNode* z48PDbGrid::MakeChild(TNode& parent, uint32_t index, bool leaf) {
    const TGridPin pin(parent);
    TNode* const child = GetFreeSlot();
    if (!child) return nullptr;
    const uint32_t size = TNode::GetSlotSize(leaf, m_database->GetPositionWidth());
    const int64_t position = TakeSlot(GetFreeNodes(leaf), {kZeros, size});
    if (position < 0) return nullptr;
    child->position = position;
    child->leaf = leaf;
    child->SetParent(parent, index);
    parent.children[index].position = position;
    parent.dirty = true;
    ++m_header.nodeCount;
    return child;
}

// The node and those above it, as far as they hold nothing any more.
void z48PDbGrid::FreeEmptyNodes(TNode* node) {
    while (node->parent && node->IsEmpty()) {
        TNode& parent = *node->parent;
        parent.children[node->index] = {};
        --parent.childrenInCache;
        parent.dirty = true;
        FreeSlot(GetFreeNodes(node->leaf), node->position);
        m_header.nodeCount -= m_header.nodeCount > 0;
        node->Reset();
        node = &parent;
    }
}

bool z48PDbGrid::ReadNode(TNode& node) {
    uint8_t bytes[sizeof kZeros];
    const uint32_t width = m_database->GetPositionWidth();
    const uint32_t size = m_database->ReadAt(node.position, {bytes, TNode::GetSlotSize(node.leaf, width)});
    z48PDbFieldReader fields({bytes, size}, width);
    node.Describe(fields);
    if (!fields.Ok()) Z48_RAISE(excFileRead, 0);
    return fields.Ok();
}

bool z48PDbGrid::WriteNode(TNode& node) {
    uint8_t bytes[sizeof kZeros];
    z48PDbFieldWriter fields(bytes, m_database->GetPositionWidth());
    node.Describe(fields);
    if (!m_database->WriteAt(node.position, {bytes, fields.GetSize()})) return false;
    node.dirty = false;
    return true;
}

int64_t z48PDbGrid::TakeSlot(int64_t& free, std::span<const uint8_t> content) {
    const int64_t position = free;
    int64_t next = 0;
    if (position && m_database->ReadPosition(position, next) && m_database->WriteAt(position, content)) {
        free = next;
        return position;
    }
    free = 0;  // empty, or damaged: what else it lists is lost
    return m_database->Append(content);
}

void z48PDbGrid::FreeSlot(int64_t& free, int64_t position) {
    if (m_database->WritePosition(position, free)) free = position;
}

// ---- Items

// In the stream each begins with the position of the node's next one.
bool z48PDbGrid::ListItems(TNode& node) {
    if (node.isListed) return true;
    const uint32_t width = m_database->GetPositionWidth();
    z48std::vector<uint8_t> items, bytes(width + m_itemSize);
    z48PDbLoopCheck check;
    for (int64_t position = node.firstItem; position;) {
        z48PDbFieldReader fields({bytes.data(), m_database->ReadAt(position, bytes)}, width);
        const size_t end = items.size();
        items.resize(end + m_itemStride);
        std::memcpy(items.data() + end, &position, sizeof position);
        fields.Position(position);
        fields.Bytes(items.data() + end + sizeof position, m_itemSize);
        if (!fields.Ok() || !check.Follow(position)) {
            Z48_RAISE(excFileRead, 0);
            return false;
        }
    }
    node.items = std::move(items);
    node.isListed = true;
    return true;
}

int64_t z48PDbGrid::GetItemPosition(const TNode& node, size_t number) const {
    return number < CountItems(node) ? z48LoadUnaligned<int64_t>(node.items.data() + number * m_itemStride) : 0;
}

bool z48PDbGrid::AddItem(TNode& node, const void* item) {
    if (!ListItems(node)) return false;
    const uint32_t width = m_database->GetPositionWidth();
    z48std::vector<uint8_t> stored(width + m_itemSize), listed(m_itemStride);
    std::memcpy(stored.data() + width, item, m_itemSize);  // behind the position of a next one: none
    const int64_t position = TakeSlot(m_header.freeItem, stored);
    if (position < 0) return false;
    std::memcpy(listed.data(), &position, sizeof position);
    std::memcpy(listed.data() + sizeof position, item, m_itemSize);

    const size_t count = CountItems(node);
    node.items.insert(node.items.end(), listed.begin(), listed.end());
    if (!count) {
        node.firstItem = position;
        node.dirty = true;
    } else if (!m_database->WritePosition(GetItemPosition(node, count - 1), position)) {
        node.items.resize(count * m_itemStride);
        return false;
    }
    ++m_header.itemCount;
    return true;
}

bool z48PDbGrid::RemoveItem(TNode& node, size_t number) {
    const int64_t removed = GetItemPosition(node, number);
    const int64_t next = GetItemPosition(node, number + 1);
    // Nothing may lead to the item when its space is listed as free.
    if (number) {
        if (!m_database->WritePosition(GetItemPosition(node, number - 1), next)) return false;
    } else {
        node.firstItem = next;
        if (!WriteNode(node)) return false;
    }
    FreeSlot(m_header.freeItem, removed);
    const auto first = node.items.begin() + static_cast<ptrdiff_t>(number * m_itemStride);
    node.items.erase(first, first + m_itemStride);
    m_header.itemCount -= m_header.itemCount > 0;
    return true;
}

// ---- Changes and queries

bool z48PDbGrid::FindNode(const z48PEnvelopei& where, bool make, TNode*& found) {
    TNode* node = m_root;
    z48PEnvelopei area = m_header.area;
    for (uint32_t levels = m_header.levels; levels > 1; --levels) {
        uint32_t index = 0;
        z48PEnvelopei cell;
        while (index < z48PDbCellCount && !(cell = z48PDbGetCell(area, index, m_overlap)).Contains(where)) ++index;
        if (index == z48PDbCellCount) break;

        const bool leaf = levels == 2;
        const bool exists = node->children[index].position != 0;
        if (!exists && !make) {
            found = nullptr;
            return true;
        }
        node = exists ? GetChild(*node, index, leaf) : MakeChild(*node, index, leaf);
        if (!node) return false;
        area = cell;
    }
    found = node;
    return true;
}

bool z48PDbGrid::InsertItem(const void* item, const z48PEnvelopei& where) {
    TNode* node = nullptr;
    return IsWritable() && m_header.area.Contains(where) && FindNode(where, true, node) && AddItem(*node, item);
}

bool z48PDbGrid::DeleteItem(const void* item, const z48PEnvelopei& where) {
    TNode* node = nullptr;
    if (!IsWritable() || !m_header.area.Contains(where) || !FindNode(where, false, node)) return false;
    if (!node) return true;
    if (!ListItems(*node)) return false;
    for (size_t i = 0; i < CountItems(*node); ++i) {
        if (std::memcmp(GetItem(*node, i), item, sizeof(uint32_t)) != 0) continue;
        if (!RemoveItem(*node, i)) return false;
        FreeEmptyNodes(node);
        break;
    }
    return true;
}

struct z48PDbGrid::TSearch {
    const z48PEnvelopei& area;
    const TVisitor& visit;
    int64_t nodesLeft;  // more than the stream can hold: a damaged tree leads back into itself
    bool stopped = false;
};

bool z48PDbGrid::QueryItems(const z48PEnvelopei& area, const TVisitor& visit) {
    if (!is_open()) return false;
    TSearch search{area, visit, m_database->GetEnd() / m_database->GetPositionWidth()};
    return QueryNode(search, *m_root, m_header.area, m_header.levels);
}

bool z48PDbGrid::QueryNode(TSearch& search, TNode& node, const z48PEnvelopei& area, uint32_t levels) {
    if (--search.nodesLeft < 0) return false;
    const TGridPin pin(node);
    for (uint32_t i = 0; levels > 1 && i < z48PDbCellCount; ++i) {
        if (!node.children[i].position) continue;
        const z48PEnvelopei cell = z48PDbGetCell(area, i, m_overlap);
        if (!cell.Intersects(search.area)) continue;
        TNode* const child = GetChild(node, i, levels == 2);
        if (!child || !QueryNode(search, *child, cell, levels - 1)) return false;
        if (search.stopped) return true;
    }
    if (!ListItems(node)) return false;
    search.stopped = !search.visit(node.items);
    return true;
}
