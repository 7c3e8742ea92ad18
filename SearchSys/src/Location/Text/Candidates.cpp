#include "SearchSys/src/Location/Text/Candidates.h"

#include <algorithm>
#include <bit>

bool CLocationHashTable::ReserveCandidates(uint32_t expected) {
    constexpr uint32_t kWithLittleMemory = kMostCandidates / 5;
    const uint32_t wanted = expected < m_most ? expected + 1 : m_most;
    if (!Allocate(wanted) && !Allocate(std::min(wanted, kWithLittleMemory))) return false;
    m_isCapped = m_capacity <= expected;
    return true;
}

bool CLocationHashTable::Allocate(uint32_t capacity) try {
    m_entries.clear();
    m_entries.reserve(capacity);
    m_slots.assign(std::bit_ceil(2 * size_t{capacity}), 0);
    m_shift = 64 - static_cast<uint32_t>(std::countr_zero(m_slots.size()));
    m_capacity = capacity;
    return true;
} catch (const std::bad_alloc&) {
    m_entries = TCandidates();
    return false;
}

void CLocationHashTable::Reset() {
    if (!m_entries.empty()) std::ranges::fill(m_slots, 0);
    m_entries.clear();
}

TLocMainIndex& CLocationHashTable::Insert(const TLocationKey& key) {
    uint32_t& slot = Probe(key);
    if (!slot) {
        m_entries.push_back({key});
        slot = static_cast<uint32_t>(m_entries.size());
    }
    return m_entries[slot - 1];
}

int32_t TTextSearch::CountHitTokens() const {
    const auto hasHits = [](const TLocationSearchToken& token) { return token.hits != 0; };
    return static_cast<int32_t>(std::ranges::count_if(tokens.list, hasHits));
}
