/*
 * Keeps candidates in a list that owns them and an index that finds them by key, and drops those
 * that a collection has not asked for.
 */
#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"

size_t CLabelCandidates::THash::operator()(const TLabelKey& key) const noexcept {
    constexpr uint64_t kGolden = 0x9E3779B97F4A7C15;
    uint64_t hash = (uint64_t{key.tile.GetWord()} << 32 | key.item) * kGolden;
    hash = (hash ^ hash >> 32 ^ key.detail) * kGolden + static_cast<uint8_t>(key.kind);
    return static_cast<size_t>(hash ^ hash >> 32);
}

CLabel* CLabelCandidates::Find(const TLabelKey& key) const {
    const auto known = m_byKey.find(key);
    return known == m_byKey.end() ? nullptr : known->second;
}

CLabel* CLabelCandidates::Keep(const TLabelKey& key) {
    CLabel* const known = Find(key);
    if (known) Keep(*known);
    return known;
}

// Whatever may run out of memory comes before the list takes the candidate, so that list and index stay alike.
CLabel& CLabelCandidates::Add(std::unique_ptr<CLabel> label, z48PWTextRef text) {
    constexpr size_t kUsualCount = 500;
    if (!text.IsEmpty()) label->text = text;
    // A full list grows to 500, 1000, 2000 and so on. The room is made here so that the last line
    // need not allocate once the index has its entry.
    if (m_labels.size() == m_labels.capacity()) m_labels.reserve(std::max(kUsualCount, 2 * m_labels.size()));
    m_byKey.emplace(label->key, label.get());
    // Without this mark the new candidate would go at the end of the same collection.
    Keep(*label);
    m_hasChanged = true;
    return *m_labels.emplace_back(std::move(label));
}

void CLabelCandidates::EndCollection() {
    RemoveIf([this](const CLabel& label) { return !IsCollected(label); });
}
