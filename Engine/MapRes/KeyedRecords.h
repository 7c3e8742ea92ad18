// Records that the region files of a map hold for its tiles: where the composed links of a tile begin. A tile may have
// several, from several files.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "Platform/Z48Std.h"

struct TKeyedRecord {
    uint32_t key = UINT32_MAX;
    std::array<uint32_t, 3> values{};
    uint32_t region = UINT32_MAX;  // in the list of installed maps
};

// Stands at one record and can go to its neighbours.
class TKeyedRecordCursor {
public:
    TKeyedRecordCursor() = default;
    // Equal keys stay in their order.
    explicit TKeyedRecordCursor(z48std::vector<TKeyedRecord> records) : m_records(std::move(records)) {
        std::stable_sort(m_records.begin(), m_records.end(),
                         [](const TKeyedRecord& a, const TKeyedRecord& b) { return a.key < b.key; });
    }

    // The first record with the key, or null.
    const TKeyedRecord* Find(uint32_t key) {
        m_at = static_cast<size_t>(
            std::lower_bound(m_records.begin(), m_records.end(), key,
                             [](const TKeyedRecord& record, uint32_t wanted) { return record.key < wanted; }) -
            m_records.begin());
        return Get(key);
    }
    // The next one, null when it has another key.
    const TKeyedRecord* FindNext(uint32_t key) {
        m_at += m_at < m_records.size();
        return Get(key);
    }
    // The one before. Null at the beginning, where the cursor stays.
    const TKeyedRecord* StepBack() { return m_at > 0 && m_at < m_records.size() ? &m_records[--m_at] : nullptr; }

private:
    const TKeyedRecord* Get(uint32_t key) const {
        return m_at < m_records.size() && m_records[m_at].key == key ? &m_records[m_at] : nullptr;
    }

    z48std::vector<TKeyedRecord> m_records;
    size_t m_at = 0;
};
