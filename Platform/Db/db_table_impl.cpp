/*
 * Keeps a B-tree of fixed-size keys in a database stream, each key leading to one or more records
 * in a separate record store. Nodes are read into a limited cache on demand and written when their
 * slot is needed or on Flush; the header, with the root's position, goes last. Insertion splits
 * full nodes and deletion fills thin ones on the way down, so neither has to go back up. Since
 * loading or making a node can take another's slot, nodes still in use are pinned. Copying walks
 * the tree bottom-up into another database.
 */
#include "Platform/Db/db_table_impl.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"

using TPin = z48PDbNodePin<z48PDbNode>;

namespace {

// What a budget counts for a node in memory.
size_t GetNodeCost(const z48PDbNodeForm& form) {
    // With positions of 8 bytes, 31 keys a node and keys of 4 bytes this is 8 + 32 * 16 + 31 * 12
    // + 12 = 904.
    const size_t width = form.positionWidth;
    return width + (form.maxKeys + 1) * 2 * width + form.maxKeys * (form.keySize + 8) + 12;
}

// The children of a node have moved.
void Relink(z48PDbNode& node) {
    // Counted anew, since a move may have brought children in or taken them away. Entries behind
    // the last child may still hold old pointers, so the loop stops at count.
    node.childrenInCache = 0;
    if (node.leaf) return;
    for (uint32_t i = 0; i <= node.count; ++i) {
        z48PDbNode* const child = node.children[i].node;
        if (!child) continue;
        child->parent = &node;
        child->index = static_cast<uint8_t>(i);
        ++node.childrenInCache;
    }
}

void MoveChildren(z48PDbNode& from, uint32_t fromIndex, z48PDbNode& to, uint32_t toIndex, uint32_t count) {
    // The ranges may overlap within one node. Position and pointer travel together, but the
    // children still name their old parent and index until Relink runs.
    std::memmove(to.children + toIndex, from.children + fromIndex, count * sizeof(z48PDbNode::TChild));
}

void MarkChanged(z48PDbNode& node) {
    node.dirty = true;
    // The version grows when keys change places or the node is emptied. A change to a key's
    // records alone sets only dirty.
    ++node.version;
}

}  // namespace

// ---- Opening and closing

bool z48PDbTree::Create(z48PDbDatabase& database, z48PWTextRef name, const z48PDbTableOptions& options) {
    if (!Bind(database, name, true)) return false;
    // Bind has closed the table first, which reset the header, so the flags start from zero.
    if (options.uniqueKeys) m_header.flags |= z48PDbTableHeader::UniqueKeys;
    if (options.inlineValues) m_header.flags |= z48PDbTableHeader::InlineValues;
    if (GetFixedRecordSize()) m_header.flags |= z48PDbTableHeader::ReuseRecords;
    m_header.clusterSize = options.clusterSize;
    m_header.reserveStep = options.reserveStep;
    // The root stands right behind the header.
    if (WriteHeader(m_header, true) && Start({})) {
        if (z48PDbNode* root = MakeNode(true)) {
            SetRoot(*root);
            m_isOpen = true;
            // Needs m_isOpen, or IsWritable would refuse. It writes the root node and then the
            // header again, which went out before the root had a position.
            if (Flush()) return true;
        }
    }
    Discard();
    return false;
}

bool z48PDbTree::Open(z48PDbDatabase& database, z48PWTextRef name, const TOpen& how) {
    if (!Bind(database, name, false)) return false;
    // With a signature, the version set here only makes the header look for one; the digit read
    // there then decides between Plain and Reserving.
    m_header.version = how.hasSignature ? z48PDbTableHeader::Reserving : z48PDbTableHeader::Unsigned;
    if (ReadHeader(m_header) && Start(how)) {
        z48PDbNode* const root = GetFreeSlot();
        if (root) root->position = m_header.root;
        if (root && ReadNode(*root)) {
            SetRoot(*root);
            m_isOpen = true;
            return true;
        }
    }
    Discard();
    return false;
}

bool z48PDbTree::Start(const TOpen& how) {
    // The form must know the position width before GetNodeCost is asked, and the header must be
    // complete, since its flags shape the form.
    m_form.positionWidth = m_database->GetPositionWidth();
    m_form.hasUniqueKeys = m_header.Has(z48PDbTableHeader::UniqueKeys);
    m_form.isCompact = how.compactNodes;
    // The budget buys whole nodes, plus two: at a cost of 904, a cacheSize of 9040 gives 10 + 2 =
    // 12. However small the budget, kMinCachedNodes remain, so that a path and its neighbours can
    // be held together.
    m_cache.SetSize(std::max(how.cacheSize / GetNodeCost(m_form) + 2, kMinCachedNodes));
    // Moves on at closing too, so a number noted during one opening doesn't fit the next.
    ++m_opening;
    return m_records.Open(*m_database, m_header, GetFixedRecordSize());
}

void z48PDbTree::Discard() {
    // Drops nodes without writing them, changed or not. The base comes last because it lets go of
    // the database.
    m_root = nullptr;
    m_cache.Clear();
    m_records.Close();
    m_header = {};
    m_lostNodes = 0;
    ++m_opening;
    z48PDbTableBase::Discard();
}

bool z48PDbTree::Flush() {
    if (!IsWritable()) return false;
    if (m_form.isCompact) return true;  // it never changes
    // Nodes that left the cache earlier were written by the release step in GetFreeSlot, so what
    // is unsaved can only be here. The header follows them and never names a root that failed to
    // be written.
    for (const auto& node : m_cache) {
        if (node->dirty && !WriteNode(*node)) return false;
    }
    m_records.UpdateHeader();
    return WriteHeader(m_header);
}

size_t z48PDbTree::GetMemoryUsage(uint32_t& nodes) const {
    nodes = static_cast<uint32_t>(m_cache.GetCount());
    return nodes * m_nodeSize;
}

// ---- Nodes, in memory and in the stream

z48PDbNode* z48PDbTree::GetFreeSlot() {
    // Runs before a slot is given to another node. The parent keeps the child's position and loses
    // only the pointer, which would otherwise lead to a stranger. The root has no parent and must
    // not get here; its pin from SetRoot sees to that.
    const auto release = [this](z48PDbNode& node) {
        if (node.dirty && !Z48_ASSERT_AS(WriteNode(node), "false")) return false;
        Z48_ASSERT_AS(node.parent->children[node.index].node == &node, "child._node == node");
        node.parent->children[node.index].node = nullptr;
        --node.parent->childrenInCache;
        return true;
    };
    z48PDbNode* const node = m_cache.GetFreeSlot([this] { return NewNode(); }, release);
    if (node) ResetNode(*node);
    return node;
}

// A new node with its place in the stream.
z48PDbNode* z48PDbTree::MakeNode(bool leaf) {
    // The slot in memory comes first, so a failure there costs no space in the stream. The node
    // comes back unpinned and without a parent: link or pin it before asking for another.
    z48PDbNode* const node = GetFreeSlot();
    const int64_t position = node ? AllocNodeSlot() : -1;
    if (position < 0) return nullptr;
    node->position = position;
    node->leaf = leaf;
    MarkChanged(*node);
    return node;
}

z48PDbNode* z48PDbTree::LoadChildNode(z48PDbNode& parent, uint32_t index) {
    z48PDbNode* const child = ReadChildNode(parent, index);
    // A walk that meets an unreadable child ends in an empty place, just as one at the end of the
    // tree does. This count tells the two apart.
    if (!child) ++m_lostNodes;
    return child;
}

z48PDbNode* z48PDbTree::ReadChildNode(z48PDbNode& parent, uint32_t index) {
    // A damaged tree may lead back into itself.
    uint32_t depth = 0;
    for (const z48PDbNode* node = &parent; node; node = node->parent) ++depth;
    if (depth >= kMaxDepth) {
        Z48_RAISE(excFileCorrupted, 0);
        return nullptr;
    }
    // GetFreeSlot may empty any node that isn't held, and the parent is still needed afterwards.
    const TPin pin(parent);
    z48PDbNode* const child = GetFreeSlot();
    if (!child) return nullptr;
    child->position = parent.children[index].position;
    if (!ReadNode(*child)) {
        // Clears what a failed read may have left. The parent is linked only after success, so it
        // never points to a half-read child.
        ResetNode(*child);
        return nullptr;
    }
    child->parent = &parent;
    child->index = static_cast<uint8_t>(index);
    child->recent = true;
    parent.children[index].node = child;
    ++parent.childrenInCache;
    return child;
}

bool z48PDbTree::ReadNode(z48PDbNode& node) {
    uint8_t bytes[z48PDbNodeForm::kMaxSlotSize];
    // Near the end of the stream fewer bytes may come back; the form decides whether they make a
    // node.
    const uint32_t size = m_database->ReadAt(node.position, {bytes, m_form.GetSlotSize()});
    if (m_form.Read({bytes, size}, node)) return true;
    Z48_RAISE(excFileCorrupted, 0);
    return false;
}

bool z48PDbTree::WriteNode(z48PDbNode& node) {
    uint8_t bytes[z48PDbNodeForm::kMaxSlotSize];
    const size_t size = m_form.Write(node, bytes);
    if (!size || !m_database->WriteAt(node.position, {bytes, size})) return false;
    // Only after the write has succeeded, so a node that failed stays due for the next Flush.
    node.dirty = false;
    return true;
}

// Tries the list of freed slots, then the reserve, then the end of the stream. Returns -1 when the
// stream can't grow.
int64_t z48PDbTree::AllocNodeSlot() {
    const uint32_t size = m_form.GetSlotSize();
    // The last position where a whole slot still fits: with 1000 bytes and slots of 200 it is 800,
    // so a listed slot at 900 can't be genuine.
    const int64_t lastSlot = m_database->GetEnd() - size;
    const int64_t free = m_header.freeNode;
    if (free) {
        int64_t next = 0;
        if (free <= lastSlot && m_database->ReadPosition(free, next)) {
            m_header.freeNode = next;
            return free;
        }
        m_header.freeNode = 0;  // damaged: what else it lists is lost
    }
    if (m_header.reserveStep <= 1) return m_database->AppendZeros(size);

    // A reserve that is used up or reaches past the end is replaced. With a step of 4 and slots of
    // 200, 800 zeros are appended at 1000; this call returns 1000 and leaves three slots from 1200
    // on.
    if (!m_header.reserveCount || m_header.reserveNext > lastSlot) {
        const uint32_t count = std::min(m_header.reserveStep, kMaxReserveStep);
        const int64_t position = m_database->AppendZeros(int64_t{count} * size);
        if (position < 0) return -1;
        m_header.reserveNext = position;
        m_header.reserveCount = count;
    }
    const int64_t position = m_header.reserveNext;
    m_header.reserveNext += size;
    --m_header.reserveCount;
    return position;
}

// A node that has left the tree. Its place in the stream is listed for the next new one.
void z48PDbTree::FreeNode(z48PDbNode& node) {
    // The freed slot stores the old head of the list before it becomes the head. If that write
    // fails, the list stays whole and only this slot is left out. ResetNode then clears dirty, or
    // a later Flush would write over the link.
    if (m_database->WritePosition(node.position, m_header.freeNode)) m_header.freeNode = node.position;
    ResetNode(node);
}

// Leaves only the pins as they are: whoever set them takes them away.
void z48PDbTree::ResetNode(z48PDbNode& node) const {
    // Goes through all entries, not just those up to count, because moves leave old pointers
    // behind the last one.
    for (uint32_t i = 0; i < m_form.maxKeys; ++i) node.keys[i] = {};
    for (uint32_t i = 0; i <= m_form.maxKeys; ++i) node.children[i] = {};
    node.parent = nullptr;
    node.childrenInCache = 0;
    node.recent = false;
    node.count = 0;
    node.leaf = true;
    node.dirty = false;
    ++node.version;
}

void z48PDbTree::SetRoot(z48PDbNode& node) {
    // The root holds one pin for as long as it is the root. The new position reaches the stream
    // with the next header.
    if (m_root) --m_root->pins;
    m_root = &node;
    ++node.pins;
    node.parent = nullptr;
    m_header.root = node.position;
}

// ---- Places

bool z48PDbTree::IsKeyAt(const z48PDbNode& node, uint32_t index, const void* key) const {
    // The search may answer count, one behind the last key, so the range is checked first.
    return index < node.count && std::memcmp(node.keyBytes + index * m_form.keySize, key, m_form.keySize) == 0;
}

// The place itself or, behind the last key of a node, the next key further up.
z48PDbTree::TPlace z48PDbTree::Climb(z48PDbNode* node, uint32_t index) const {
    // Child i lies before key i of its parent, so the child's index is already that of the next
    // key. From the end of child 2 the walk goes to key 2; if the parent has only two keys, it
    // climbs again. Above the root there is no next key, and the place is empty.
    while (node && index >= node->count) {
        index = node->index;
        node = node->parent;
    }
    return node ? MakePlace(*node, index) : TPlace();
}

z48PDbTree::TPlace z48PDbTree::GetFirst() {
    z48PDbNode* node = m_root;
    while (node && !node->leaf) node = GetChildNode(*node, 0);
    return Climb(node, 0);
}

z48PDbTree::TPlace z48PDbTree::GetNext(const TPlace& place) {
    // In an inner node the next key is the first one below the child to its right; in a leaf it is
    // beside the key or further up.
    if (place.node->leaf) return Climb(place.node, place.index + 1);
    z48PDbNode* node = GetChildNode(*place.node, place.index + 1);
    while (node && !node->leaf) node = GetChildNode(*node, 0);
    return Climb(node, 0);
}

// Finds the key or the next greater one, and an empty place when there is neither. Callers that
// want an exact match check with IsKeyAt.
z48PDbTree::TPlace z48PDbTree::FindPlaceFrom(const void* key) {
    z48PDbNode* node = m_root;
    while (node) {
        const uint32_t index = FindInNode(*node, key);
        if (node->leaf || IsKeyAt(*node, index, key)) return Climb(node, index);
        node = GetChildNode(*node, index);
    }
    return {};
}

// ---- Records

bool z48PDbTree::InsertRecord(const void* key, z48PDbRecord& record, int64_t space) {
    if (!CanChange() || !m_database->HasSpace(space)) return false;
    const TPlace place = FindPlaceFrom(key);
    if (place && IsKeyAt(*place.node, place.index, key)) {
        if (m_form.hasUniqueKeys || !m_records.AddFurther(place.node->keys[place.index], record)) return false;
        // The key's entry leads to its records and is part of the node, so the node must be saved
        // even though no key has moved.
        place.node->dirty = true;
    } else {
        // The record is stored before the key enters the tree, so the tree never holds a key
        // without one. If no place can be made for the key, the record is given back.
        TLooseKey loose;
        std::memcpy(loose.bytes, key, m_form.keySize);
        if (!m_records.AddFirst(loose.key, record)) return false;
        if (!InsertKey(loose)) {
            m_records.FreeAll(loose.key);
            return false;
        }
        ++m_header.keyCount;
    }
    ++m_header.recordCount;
    return true;
}

bool z48PDbTree::WriteRecordAt(const TPlace& place, uint32_t number, z48PDbRecord& record, int64_t space) {
    if (!CanChange() || !m_database->HasSpace(space)) return false;
    place.node->dirty = true;
    return m_records.Rewrite(place.node->keys[place.index], number, record);
}

bool z48PDbTree::EraseRecordAt(const TPlace& place, uint32_t number) {
    if (!CanChange()) return false;
    z48PDbKey& key = place.node->keys[place.index];
    // A key can't stay without records, so its last one takes the key along. DeleteKey then does
    // the counting.
    if (m_records.GetCount(key) == 1) {
        TLooseKey copy;
        // A copy, because the bytes in the node are shifted while the key is being removed.
        std::memcpy(copy.bytes, place.node->keyBytes + place.index * m_form.keySize, m_form.keySize);
        return DeleteKey(copy.bytes);
    }
    if (!m_records.Remove(key, number)) return false;
    place.node->dirty = true;
    // Stops at zero instead of wrapping round when the stored count was too low.
    m_header.recordCount -= m_header.recordCount > 0;
    return true;
}

bool z48PDbTree::DeleteKey(const void* key) {
    if (!CanChange()) return false;
    const TPlace place = FindPlaceFrom(key);
    if (!place || !IsKeyAt(*place.node, place.index, key)) return false;
    // The records are listed as long as nothing has changed yet.
    z48PDbKey& stored = place.node->keys[place.index];
    const uint32_t count = m_records.GetCount(stored);
    // Takes the list out of the node, as the reference to the stored key means nothing once
    // RemoveKey has moved keys about. The field is copied, so the key still leads to its records
    // if the removal fails.
    z48PDbKey records{stored.field, std::move(stored.chain)};

    TLooseKey removed;
    if (!RemoveKey(key, removed)) return false;
    m_header.recordCount -= std::min(count, m_header.recordCount);
    m_header.keyCount -= m_header.keyCount > 0;
    // Only once the key has left the tree; otherwise it could lead to space that is already given
    // back.
    m_records.FreeAll(records);
    return true;
}

// ---- Keys inside nodes

void z48PDbTree::MoveKeys(z48PDbNode& from, uint32_t fromIndex, z48PDbNode& to, uint32_t toIndex,
                          uint32_t count) const {
    const size_t size = m_form.keySize;
    std::memmove(to.keyBytes + toIndex * size, from.keyBytes + fromIndex * size, count * size);
    z48PDbKey* const first = from.keys + fromIndex;
    z48PDbKey* const target = to.keys + toIndex;
    // Keys own their chains and must be moved as objects. Moving keys 2 to 4 up by one has to
    // begin with the last, or key 3 would be overwritten before it was moved.
    if (first < target && target < first + count) {
        std::move_backward(first, first + count, target + count);
    } else {
        std::move(first, first + count, target);
    }
}

// Needs a node with room for one more key. Children stay where they are; the caller moves them.
void z48PDbTree::PutKey(z48PDbNode& node, uint32_t index, TLooseKey& key) const {
    MoveKeys(node, index, node, index + 1, node.count - index);
    std::memcpy(node.keyBytes + index * m_form.keySize, key.bytes, m_form.keySize);
    node.keys[index] = std::move(key.key);
    ++node.count;
    MarkChanged(node);
}

void z48PDbTree::TakeKey(z48PDbNode& node, uint32_t index, TLooseKey& key) const {
    std::memcpy(key.bytes, node.keyBytes + index * m_form.keySize, m_form.keySize);
    key.key = std::move(node.keys[index]);
    // Lowered first, so that count - index is the number of keys behind the gap: taking key 1 of 5
    // leaves 4 and moves 3.
    --node.count;
    MoveKeys(node, index + 1, node, index, node.count - index);
    MarkChanged(node);
}

// ---- Insertion

bool z48PDbTree::InsertKey(TLooseKey& key) {
    // Only the root has no parent to take its middle key, so it is split before the descent. Below
    // it, each full child is split before it is entered, which means its parent has room.
    if (m_root->count == m_form.maxKeys && !GrowRoot()) return false;
    z48PDbNode* node = m_root;
    while (!node->leaf) {
        uint32_t index = FindInNode(*node, key.bytes);
        const z48PDbNode* const child = GetChildNode(*node, index);
        if (!child || IsKeyAt(*node, index, key.bytes)) return false;
        if (child->count == m_form.maxKeys) {
            if (!SplitChild(*node, index)) return false;
            // The middle key now stands at index. A greater key is found behind it and goes to the
            // right half, a smaller one stays with the left.
            if (FindInNode(*node, key.bytes) > index) ++index;  // it belongs into the new half
        }
        node = node->children[index].node;
    }
    const uint32_t index = FindInNode(*node, key.bytes);
    if (IsKeyAt(*node, index, key.bytes)) return false;
    PutKey(*node, index, key);
    node->recent = true;
    return true;
}

// The old root becomes the only child of a new one and is split there.
bool z48PDbTree::GrowRoot() {
    z48PDbNode* const top = MakeNode(false);
    if (!top) return false;
    // Not yet linked to a parent, so it must not be released while SplitChild makes another node.
    const TPin pin(*top);
    top->children[0] = {m_root->position, m_root};
    Relink(*top);
    if (!SplitChild(*top, 0)) {
        // Relink had put the old root below the new one. SetRoot hasn't run yet, so undoing this
        // link brings the old tree back.
        m_root->parent = nullptr;
        FreeNode(*top);
        return false;
    }
    SetRoot(*top);
    return true;
}

// The upper half of a full child goes to a new node, the key in the middle up between the two.
bool z48PDbTree::SplitChild(z48PDbNode& parent, uint32_t index) {
    z48PDbNode& left = *parent.children[index].node;
    const TPin pin(left);
    z48PDbNode* const right = MakeNode(left.leaf);
    if (!right) return false;
    TLooseKey middle;
    // A full node has 2 * m_minKeys + 1 keys. With m_minKeys = 2, keys 3 and 4 and children 3 to 5
    // go right, key 2 goes up, and keys 0 and 1 stay with children 0 to 2.
    MoveKeys(left, m_minKeys + 1, *right, 0, m_minKeys);
    right->count = static_cast<uint8_t>(m_minKeys);
    left.count = static_cast<uint8_t>(m_minKeys + 1);
    if (!left.leaf) MoveChildren(left, m_minKeys + 1, *right, 0, m_minKeys + 1);
    TakeKey(left, m_minKeys, middle);

    // Makes room for the new child while count still has its old value; PutKey raises it.
    MoveChildren(parent, index + 1, parent, index + 2, parent.count - index);
    parent.children[index + 1] = {right->position, right};
    PutKey(parent, index, middle);
    Relink(left);
    Relink(*right);
    Relink(parent);
    return true;
}

// ---- Deletion

bool z48PDbTree::RemoveKey(const void* key, TLooseKey& removed) {
    // Every node entered below the root has more than m_minKeys keys, so it can lose one without
    // falling short. Nodes may be merged on the way even when the key isn't found; the order of
    // the keys stays the same.
    z48PDbNode* node = m_root;
    while (node) {
        const uint32_t index = FindInNode(*node, key);
        const bool found = IsKeyAt(*node, index, key);
        if (node->leaf) {
            if (found) TakeKey(*node, index, removed);
            return found;
        }
        if (!found) {
            node = FillChild(*node, index);
            continue;
        }
        // The key before it takes its place, or the one behind it: whichever side can spare one.
        for (const uint32_t side : {index, index + 1}) {
            z48PDbNode* const child = GetChildNode(*node, side);
            if (!child) return false;
            if (child->count <= m_minKeys) continue;
            TLooseKey neighbour;
            // Fetched before the node itself is touched: if a node further down can't be read, the
            // key to be removed is still in its place.
            if (!TakeOutermostKey(*child, side == index, neighbour)) return false;
            TakeKey(*node, index, removed);
            PutKey(*node, index, neighbour);
            return true;
        }
        // Both sides have only the fewest keys, so they fit into one node with the key between
        // them: 2 + 1 + 2 = 5 for m_minKeys = 2. The search goes on in there.
        node = MergeChildren(*node, index);  // takes the key down with it
    }
    return false;
}

// The last or the first key below a node that has one to spare.
bool z48PDbTree::TakeOutermostKey(z48PDbNode& top, bool last, TLooseKey& key) {
    z48PDbNode* node = &top;
    while (node && !node->leaf) node = FillChild(*node, last ? node->count : 0);
    if (!node || !node->count) return false;
    TakeKey(*node, last ? node->count - 1u : 0, key);
    return true;
}

// The child, with more keys than the fewest allowed: when it has no more, it gets one from a neighbour or becomes one
// with it.
z48PDbNode* z48PDbTree::FillChild(z48PDbNode& parent, uint32_t index) {
    z48PDbNode* const child = GetChildNode(parent, index);
    if (!child || child->count > m_minKeys) return child;
    const TPin pin(*child);
    for (const uint32_t neighbour : {index - 1, index + 1}) {
        // For child 0, index - 1 wraps round to a huge number and is skipped here too.
        if (neighbour > parent.count) continue;  // there is none on that side
        const z48PDbNode* const from = GetChildNode(parent, neighbour);
        if (!from) return nullptr;
        if (from->count <= m_minKeys || from->leaf != child->leaf) continue;
        Rotate(parent, index, neighbour);
        return child;
    }
    // The last child has no right neighbour and is merged into its left one: with three keys in
    // the parent, child 3 joins child 2.
    return MergeChildren(parent, index < parent.count ? index : index - 1);
}

// The neighbour's nearest key goes up, the key between the two down to the child, with the grandchild next to them.
void z48PDbTree::Rotate(z48PDbNode& parent, uint32_t index, uint32_t neighbour) {
    z48PDbNode& child = *parent.children[index].node;
    z48PDbNode& from = *parent.children[neighbour].node;
    const bool fromLeft = neighbour < index;
    const uint32_t between = fromLeft ? neighbour : index;
    // Grandchildren move first, while both counts still tell where the outermost ones are.
    if (!child.leaf) {
        if (fromLeft) {
            MoveChildren(child, 0, child, 1, child.count + 1);
            child.children[0] = from.children[from.count];
        } else {
            child.children[child.count + 1] = from.children[0];
            MoveChildren(from, 1, from, 0, from.count);
        }
    }
    TLooseKey down, up;
    // With 1 2 3 on the left, 4 above and 5 6 in the child, 3 goes up and 4 down: 1 2, then 3,
    // then 4 5 6. The parent keeps the same children, so it needs no Relink.
    TakeKey(from, fromLeft ? from.count - 1u : 0, up);
    TakeKey(parent, between, down);
    PutKey(parent, between, up);
    PutKey(child, fromLeft ? 0 : child.count, down);
    Relink(from);
    Relink(child);
}

// Two thin neighbours and the key between them become one node. Null when one can't be read.
z48PDbNode* z48PDbTree::MergeChildren(z48PDbNode& parent, uint32_t index) {
    z48PDbNode* const left = GetChildNode(parent, index);
    if (!left) return nullptr;
    const TPin pin(*left);
    z48PDbNode* const right = GetChildNode(parent, index + 1);
    if (!right || right->leaf != left->leaf) return nullptr;
    if (!Z48_ASSERT_AS(left->count <= m_minKeys && right->count <= m_minKeys,
                       "BTN_GET_KEYS_COUNT( c1 ) == nobjs && BTN_GET_KEYS_COUNT( c2 ) == nobjs")) {
        return nullptr;
    }
    TLooseKey between;
    TakeKey(parent, index, between);
    PutKey(*left, left->count, between);
    // The key from the parent is already counted in left->count, so the first child from the right
    // lands just behind it: with two keys on each side, at 3.
    if (!left->leaf) MoveChildren(*right, 0, *left, left->count, right->count + 1u);
    MoveKeys(*right, 0, *left, left->count, right->count);
    left->count = static_cast<uint8_t>(left->count + right->count);
    // The parent's count has already dropped by one, so this moves exactly the children behind the
    // right one.
    MoveChildren(parent, index + 2, parent, index + 1, parent.count - index);
    // Must come before FreeNode, so that the moved children name their new parent when the right
    // node is emptied.
    Relink(*left);
    Relink(parent);
    FreeNode(*right);
    if (&parent == m_root && !parent.count) {
        // The only place where the tree loses a level. SetRoot takes the pin off the old root
        // before that is freed.
        SetRoot(*left);
        FreeNode(parent);
    }
    return left;
}

// ---- Copying

struct z48PDbTree::TCopy {
    z48PDbDatabase& target;
    z48PDbTableHeader header;
    z48PDbNodeForm form;
    z48PDbRecordStore records;
    z48PDbRecord& record;
};

bool z48PDbTree::CopyTo(z48PDbDatabase& target, z48PWTextRef name, z48PDbRecord& record, EForm form) {
    const bool isCompact = form == EForm::Compact;
    // Only an open table can be copied, and with unique keys the compact form takes none but keys
    // of 4 bytes.
    if (!is_open() || (isCompact && m_form.hasUniqueKeys && m_form.keySize != sizeof(uint32_t))) return false;
    TCopy copy{target, {}, m_form, {}, record};
    // Only records that are still in use get copied, so the copy has no holes. Its lists of free
    // space start empty as well.
    copy.header.flags = m_header.flags & ~uint32_t{z48PDbTableHeader::Holes};
    if (!isCompact) copy.header.clusterSize = m_header.clusterSize;  // or a record could not grow
    copy.header.keyCount = m_header.keyCount;
    copy.header.recordCount = m_header.recordCount;
    copy.form.positionWidth = target.GetPositionWidth();
    copy.form.isCompact = isCompact;

    const int64_t data = target.AddTableEntry(name, nullptr, true);
    z48PBinMem header;
    // This first header only holds the place, since the root's position isn't known until all
    // nodes are written. The second one has the same size and goes over it.
    if (data < 0 || !ComposeHeader(copy.header, target.GetPositionWidth(), header) ||
        target.Append(header.GetBytes()) != data || !copy.records.Open(target, copy.header, GetFixedRecordSize())) {
        return false;
    }
    copy.header.root = CopyNode(copy, *m_root);
    return copy.header.root >= 0 && ComposeHeader(copy.header, target.GetPositionWidth(), header) &&
           target.WriteAt(data, header.GetBytes());
}

// With all below it, children first. Answers where the copy is, or -1.
int64_t z48PDbTree::CopyNode(TCopy& copy, z48PDbNode& node) {
    // Held while the recursion loads whole subtrees. The twin is made outside the cache and takes
    // no slot there.
    const TPin pin(node);
    const std::unique_ptr<z48PDbNode> twin = NewNode();
    twin->count = node.count;
    twin->leaf = node.leaf;
    std::memcpy(twin->keyBytes, node.keyBytes, node.count * m_form.keySize);
    for (uint32_t i = 0; !node.leaf && i <= node.count; ++i) {
        z48PDbNode* const child = GetChildNode(node, i);
        const int64_t position = child ? CopyNode(copy, *child) : -1;
        if (position < 0) return -1;
        // A node stores where its children are, so they must be in the target before it can be
        // written.
        twin->children[i].position = position;
    }

    // A plain node has its slot before its records, a compact one takes what it needs behind them.
    if (!copy.form.isCompact) {
        twin->position = copy.target.AppendZeros(copy.form.GetSlotSize());
        if (twin->position < 0) return -1;
    }
    for (uint32_t i = 0; i < node.count; ++i) {
        if (!CopyRecords(copy, node.keys[i], twin->keys[i])) return -1;
    }
    // Nothing is appended between here and the Append below, so this is where the node will stand.
    if (copy.form.isCompact) twin->position = copy.target.GetEnd();

    uint8_t bytes[z48PDbNodeForm::kMaxSlotSize];
    const size_t size = copy.form.Write(*twin, bytes);
    if (!size) return -1;
    const std::span<const uint8_t> written(bytes, size);
    const bool saved =
        copy.form.isCompact ? copy.target.Append(written) >= 0 : copy.target.WriteAt(twin->position, written);
    return saved ? twin->position : -1;
}

bool z48PDbTree::CopyRecords(TCopy& copy, z48PDbKey& from, z48PDbKey& to) {
    const uint32_t count = m_records.GetCount(from);
    for (uint32_t i = 0; i < count; ++i) {
        if (!m_records.Read(from, i, copy.record)) return false;
        // The first record starts the key's entry in the target, the others are added to it in the
        // same order.
        if (!(i ? copy.records.AddFurther(to, copy.record) : copy.records.AddFirst(to, copy.record))) return false;
    }
    from.chain.reset();  // it can be listed again
    // A key without records counts as a failure, since none should be in the tree.
    return count > 0;
}
