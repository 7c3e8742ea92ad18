// Records that the region files of a map hold for its tiles: where the composed links of a tile begin. A tile may have
// several, from several files.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

struct TKeyedRecord {
    uint32_t key = UINT32_MAX;
    std::array<uint32_t, 3> values{};
    uint32_t region = UINT32_MAX;  // in the list of installed maps

    bool operator<(const TKeyedRecord& other) const { return key < other.key; }
};

// Stands at one of the records of a key and can go to the others. The records must outlive it; any number of cursors
// may walk them at once.
class TKeyedRecordCursor {
public:
    // The first record with the key, or null. The records are ordered by their keys.
    const TKeyedRecord* Find(std::span<const TKeyedRecord> records, uint32_t key) {
        const auto [first, end] = std::equal_range(records.begin(), records.end(), TKeyedRecord{key});
        m_found = {first, end};
        m_at = 0;
        return Get();
    }
    const TKeyedRecord* Get() const { return m_found.empty() ? nullptr : &m_found[m_at]; }
    // Null at the last and at the first record of the key, where the cursor stays.
    const TKeyedRecord* FindNext() { return m_at + 1 < m_found.size() ? &m_found[++m_at] : nullptr; }
    const TKeyedRecord* StepBack() { return m_at > 0 ? &m_found[--m_at] : nullptr; }

private:
    std::span<const TKeyedRecord> m_found;
    size_t m_at = 0;
};
