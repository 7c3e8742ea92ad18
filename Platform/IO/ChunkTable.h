// A fixed number of entries found by key. When a new key comes and none is free, the entry that was used longest ago
// and may go makes room. Nothing is allocated after Init.
//
// An entry is free or bound to a key; all of them stand in one list from the most recent to the oldest, the free ones
// at its old end. The keys lie in an open hash table: a key is in the first slots from its home on, up to the first
// empty one, and removing a key closes the gap.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "Platform/Core/Z48Std.h"

// The smallest prime that is not below the number, at least 3.
constexpr uint32_t z48NextPrime(uint32_t number) {
    for (uint32_t candidate = std::max(number, 3u) | 1;; candidate += 2) {
        uint32_t divisor = 3;
        while (uint64_t{divisor} * divisor <= candidate && candidate % divisor != 0) divisor += 2;
        if (uint64_t{divisor} * divisor > candidate) return candidate;
    }
}

template <class Key, class Data>
class z48PChunkTable {
public:
    // Stands for no key and is never found.
    static constexpr Key kNoKey = static_cast<Key>(-1);

    class TEntry {
    public:
        Data data{};  // a new owner finds it as the last one left it
        Key GetKey() const { return m_key; }
        bool IsFree() const { return m_key == kNoKey; }

    private:
        friend class z48PChunkTable;
        Key m_key = kNoKey;
        TEntry* m_newer = nullptr;
        TEntry* m_older = nullptr;
    };

    z48PChunkTable() = default;
    z48PChunkTable(const z48PChunkTable&) = delete;
    z48PChunkTable& operator=(z48PChunkTable&&) = default;  // the entries stay where they are

    // About as many entries as asked for: the load, up to 1.1, is how many there are for each slot, and the number of
    // slots is a prime. All entries are free. A count of 0 gives the memory back.
    bool Init(uint32_t count, float load);

    uint32_t GetCount() const { return static_cast<uint32_t>(m_entries.size()); }
    uint32_t GetSlotCount() const { return static_cast<uint32_t>(m_slots.size()); }
    // All entries, free ones too.
    auto begin() { return m_entries.begin(); }
    auto end() { return m_entries.end(); }

    // Null when the key is not there. The entry becomes the most recent one.
    TEntry* Find(Key key);
    // Binds an entry to a key that is not there. The oldest entry for which canEvict(entry) is true gives up its key;
    // null when there is none.
    template <class CanEvict>
    TEntry* Add(Key key, CanEvict canEvict);
    // The entry becomes free.
    void Remove(TEntry& entry);
    void Clear();

private:
    size_t HomeOf(Key key) const {
        constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;  // spreads keys that differ in a few bits only
        return (static_cast<uint64_t>(key) * kGoldenRatio >> 32) % m_slots.size();
    }
    size_t Next(size_t slot) const { return slot + 1 == m_slots.size() ? 0 : slot + 1; }
    size_t SlotOf(Key key) const;
    void EraseKey(Key key);
    void Unlink(TEntry& entry);
    void MakeNewest(TEntry& entry);
    void MakeOldest(TEntry& entry);

    z48std::vector<TEntry*> m_slots;
    z48std::vector<TEntry> m_entries;
    TEntry* m_newest = nullptr;
    TEntry* m_oldest = nullptr;
};

template <class Key, class Data>
bool z48PChunkTable<Key, Data>::Init(uint32_t count, float load) {
    m_slots = {};
    m_entries = {};
    m_newest = m_oldest = nullptr;
    if (!(load > 0) || load > 1.1f) return false;
    if (count == 0) return true;
    const float wanted = static_cast<float>(count) / load;
    if (wanted >= static_cast<float>(INT32_MAX)) return false;
    const uint32_t slots = z48NextPrime(static_cast<uint32_t>(wanted));
    const uint32_t entries = std::min(slots, static_cast<uint32_t>(load * static_cast<float>(slots)));
    if (!z48std::TryResize(m_slots, slots) || !z48std::TryResize(m_entries, entries)) {
        m_slots = {};
        m_entries = {};
        return false;
    }
    for (TEntry& entry : m_entries) MakeOldest(entry);
    return true;
}

// Where the key is, or the empty slot where it would go. With every slot taken and the key not there, one past the
// last.
template <class Key, class Data>
size_t z48PChunkTable<Key, Data>::SlotOf(Key key) const {
    size_t slot = HomeOf(key);
    for (size_t probes = 0; probes < m_slots.size(); ++probes, slot = Next(slot)) {
        if (!m_slots[slot] || m_slots[slot]->m_key == key) return slot;
    }
    return m_slots.size();
}

template <class Key, class Data>
typename z48PChunkTable<Key, Data>::TEntry* z48PChunkTable<Key, Data>::Find(Key key) {
    if (m_slots.empty() || key == kNoKey) return nullptr;
    const size_t slot = SlotOf(key);
    TEntry* entry = slot < m_slots.size() ? m_slots[slot] : nullptr;
    if (entry && entry != m_newest) {
        Unlink(*entry);
        MakeNewest(*entry);
    }
    return entry;
}

template <class Key, class Data>
template <class CanEvict>
typename z48PChunkTable<Key, Data>::TEntry* z48PChunkTable<Key, Data>::Add(Key key, CanEvict canEvict) {
    if (key == kNoKey) return nullptr;
    TEntry* entry = m_oldest;
    while (entry && !entry->IsFree() && !canEvict(*entry)) entry = entry->m_newer;
    if (!entry) return nullptr;
    if (!entry->IsFree()) EraseKey(entry->m_key);
    entry->m_key = key;
    m_slots[SlotOf(key)] = entry;
    Unlink(*entry);
    MakeNewest(*entry);
    return entry;
}

template <class Key, class Data>
void z48PChunkTable<Key, Data>::Remove(TEntry& entry) {
    if (entry.IsFree()) return;
    EraseKey(entry.m_key);
    entry.m_key = kNoKey;
    Unlink(entry);
    MakeOldest(entry);
}

template <class Key, class Data>
void z48PChunkTable<Key, Data>::Clear() {
    for (TEntry& entry : m_entries) Remove(entry);
}

// What stands behind the gap moves into it, unless that would put it before its home.
template <class Key, class Data>
void z48PChunkTable<Key, Data>::EraseKey(Key key) {
    size_t gap = SlotOf(key);
    m_slots[gap] = nullptr;
    for (size_t slot = Next(gap); m_slots[slot]; slot = Next(slot)) {
        const size_t home = HomeOf(m_slots[slot]->m_key);
        const bool homeBehindGap = gap < slot ? gap < home && home <= slot : gap < home || home <= slot;
        if (homeBehindGap) continue;
        m_slots[gap] = std::exchange(m_slots[slot], nullptr);
        gap = slot;
    }
}

template <class Key, class Data>
void z48PChunkTable<Key, Data>::Unlink(TEntry& entry) {
    (entry.m_newer ? entry.m_newer->m_older : m_newest) = entry.m_older;
    (entry.m_older ? entry.m_older->m_newer : m_oldest) = entry.m_newer;
    entry.m_newer = entry.m_older = nullptr;
}

template <class Key, class Data>
void z48PChunkTable<Key, Data>::MakeNewest(TEntry& entry) {
    entry.m_older = m_newest;
    (m_newest ? m_newest->m_newer : m_oldest) = &entry;
    m_newest = &entry;
}

template <class Key, class Data>
void z48PChunkTable<Key, Data>::MakeOldest(TEntry& entry) {
    entry.m_newer = m_oldest;
    (m_oldest ? m_oldest->m_older : m_newest) = &entry;
    m_oldest = &entry;
}
