// A table of a record database: records under keys of one type, in the order of the keys.
//
//     z48PDbTable<uint32_t, 15> icons;
//     if (!icons.Open(database, u"icons")) return false;
//     if (const auto it = icons.Find(id)) icons.ReadRecord(it, icon);
//     for (auto it = icons.Begin(); it; it.Next()) ...
//
// Key is compared with < and ==, and stored as its bytes stand in memory. MaxKeys is the number of keys in a node, an
// odd one; it belongs to the format of the table and is not stored.
//
// Iterators survive every change of the table: one whose key has gone stands before the key that followed it. They must
// not outlive the table object.
#pragma once

#include <memory>
#include <type_traits>

#include "Platform/Db/db_table_impl.h"

template <class Key, uint32_t MaxKeys>
class z48PDbTable : public z48PDbTree {
public:
    class Iterator {
    public:
        Iterator() = default;

        // False at the end.
        explicit operator bool() const { return m_table != nullptr; }
        const Key& GetKey() const { return m_key; }
        // The next record of the key or, after its last one, the first of the next key. False at the end.
        bool Next();

    private:
        friend z48PDbTable;
        Iterator(z48PDbTable* table, const TPlace& place);

        z48PDbTable* m_table = nullptr;
        TPlace m_place;
        Key m_key{};
        uint32_t m_number = 0;  // of the record, among those of the key
    };

    z48PDbTable() : z48PDbTree(sizeof(Key), MaxKeys, sizeof(TNode)) {}

    Iterator Begin() { return {this, GetFirst()}; }
    // The first record of the key.
    Iterator Find(const Key& key);
    // The first record of the first key that is not less.
    Iterator FindFrom(const Key& key) { return {this, FindPlaceFrom(&key)}; }

    bool ReadRecord(const Iterator& it, z48PDbRecord& record) {
        const TPlace place = GetPlace(it);
        return place && ReadRecordAt(place, it.m_number, record);
    }
    // In the place of the old one. In a table without clusters it must not be longer.
    bool WriteRecord(const Iterator& it, z48PDbRecord& record, int64_t space = kSpareSpace) {
        const TPlace place = GetPlace(it);
        return place && WriteRecordAt(place, it.m_number, record, space);
    }

    // Behind the records that the key has; fails when it has one and keys are unique. A database file takes nothing new
    // while its volume has less space than given.
    bool Insert(const Key& key, z48PDbRecord& record, int64_t space = kSpareSpace) {
        return InsertRecord(&key, record, space);
    }
    // The key with all its records.
    bool Delete(const Key& key) { return DeleteKey(&key); }
    // One record. The iterator goes on to the next.
    bool Erase(Iterator& it);

private:
    static_assert(MaxKeys >= 3 && MaxKeys % 2 == 1 && MaxKeys < 128);
    static_assert(z48PDbNodeForm{sizeof(Key), MaxKeys, 8}.GetSlotSize() <= z48PDbNodeForm::kMaxSlotSize);
    static_assert(sizeof(Key) <= kMaxKeySize && alignof(Key) <= 8);
    static_assert(std::is_trivially_copyable_v<Key> && std::has_unique_object_representations_v<Key>);

    struct TNode final : z48PDbNode {
        TNode() : z48PDbNode(keyArray, recordArray, childArray) {}

        Key keyArray[MaxKeys]{};
        z48PDbKey recordArray[MaxKeys];
        TChild childArray[MaxKeys + 1];
    };

    static const Key& GetKeyAt(const TPlace& place) {
        return static_cast<const TNode&>(*place.node).keyArray[place.index];
    }
    static uint32_t FindInNode(const TNode& node, const Key& key);

    // Where the iterator's key is now; nowhere when it has gone.
    TPlace GetPlace(const Iterator& it) {
        if (IsCurrent(it.m_place)) return it.m_place;
        const TPlace place = FindPlaceFrom(&it.m_key);
        return place && GetKeyAt(place) == it.m_key ? place : TPlace();
    }

    std::unique_ptr<z48PDbNode> NewNode() const override { return std::make_unique<TNode>(); }
    uint32_t FindInNode(const z48PDbNode& node, const void* key) const override {
        return FindInNode(static_cast<const TNode&>(node), *static_cast<const Key*>(key));
    }
};

template <class Key, uint32_t MaxKeys>
uint32_t z48PDbTable<Key, MaxKeys>::FindInNode(const TNode& node, const Key& key) {
    // Halves without branches: which way it goes can't be foretold.
    const Key* first = node.keyArray;
    uint32_t count = node.count;
    while (count > 1) {
        const uint32_t half = count / 2;
        first += first[half - 1] < key ? half : 0;
        count -= half;
    }
    return static_cast<uint32_t>(first - node.keyArray) + (count && *first < key);
}

template <class Key, uint32_t MaxKeys>
typename z48PDbTable<Key, MaxKeys>::Iterator z48PDbTable<Key, MaxKeys>::Find(const Key& key) {
    for (z48PDbNode* node = GetRoot(); node;) {
        const TNode& typed = static_cast<const TNode&>(*node);
        // The way down comes from memory while the keys are compared.
        for (uint32_t i = 0; i <= MaxKeys; i += 4) __builtin_prefetch(&typed.childArray[i]);
        const uint32_t index = FindInNode(typed, key);
        if (index < typed.count && typed.keyArray[index] == key) return {this, MakePlace(*node, index)};
        if (typed.leaf) break;
        z48PDbNode* const child = typed.childArray[index].node;
        node = child ? child : GetChildNode(*node, index);
    }
    return {};
}

template <class Key, uint32_t MaxKeys>
bool z48PDbTable<Key, MaxKeys>::Erase(Iterator& it) {
    const TPlace place = GetPlace(it);
    if (!place) return false;
    const bool wasLast = it.m_number + 1 >= CountRecords(place);
    if (!EraseRecordAt(place, it.m_number)) return false;
    if (wasLast) {
        const TPlace next = FindPlaceFrom(&it.m_key);
        const bool hasOthers = next && GetKeyAt(next) == it.m_key;
        it = {this, hasOthers ? GetNext(next) : next};
    }
    return true;
}

template <class Key, uint32_t MaxKeys>
z48PDbTable<Key, MaxKeys>::Iterator::Iterator(z48PDbTable* table, const TPlace& place) {
    if (!place) return;
    m_table = table;
    m_place = place;
    m_key = GetKeyAt(place);
    place.node->recent = true;
}

template <class Key, uint32_t MaxKeys>
bool z48PDbTable<Key, MaxKeys>::Iterator::Next() {
    if (!m_table) return false;
    TPlace place = m_place;
    if (!m_table->IsCurrent(place)) place = m_table->FindPlaceFrom(&m_key);
    if (place && GetKeyAt(place) == m_key) {
        if (m_number + 1 < m_table->CountRecords(place)) {
            m_place = place;
            ++m_number;
            return true;
        }
        place = m_table->GetNext(place);
    }
    const Key previous = m_key;
    *this = {m_table, place};
    // The keys of a damaged table may lead back.
    if (m_table && !(previous < m_key)) {
        ++m_table->m_lostNodes;
        *this = {};
    }
    return m_table != nullptr;
}
