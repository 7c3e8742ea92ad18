#include "Engine/Managers/Labels/Occupancy/LabelNameStore.h"

#include <algorithm>
#include <bit>

uint32_t HashText(z48PWTextRef text) {
    auto hash = static_cast<uint32_t>(text.size() * sizeof(char16_t));
    for (const char16_t unit : text.View()) {
        hash = std::rotl(hash, 5) ^ (unit & 0xFFu);
        hash = std::rotl(hash, 5) ^ (unit >> 8u);
    }
    return hash;
}

bool CLabelNameStore::TEntry::IsNear(const vec2i& other, int32_t distance) const {
    return std::abs(int64_t{other.x} - place.x) < distance && std::abs(int64_t{other.y} - place.y) < distance;
}

void CLabelNameStore::SetDistances(int32_t scale, int32_t width, int32_t height) {
    constexpr int32_t kGroupDistance = 300;  // pixels at the scale 1
    m_groupDistance = kGroupDistance * scale;
    m_freeDistance = std::max(width, height);
}

bool CLabelNameStore::FindHash(uint32_t hash, const vec2i& place, EReach reach, int32_t group) const {
    const int32_t distance = reach == EReach::Free && group == kNoGroup ? m_freeDistance : m_groupDistance;
    auto entry =
        std::partition_point(m_entries.begin(), m_entries.end(), [&](const TEntry& e) { return e.hash < hash; });
    for (; entry != m_entries.end() && entry->hash == hash; ++entry) {
        const bool counts = reach == EReach::Free || entry->group == kNoGroup || entry->group == group;
        if (counts && entry->IsNear(place, distance)) return true;
    }
    return false;
}

void CLabelNameStore::InsertHash(uint32_t hash, const vec2i& place, int32_t group) {
    const auto behind =
        std::partition_point(m_entries.begin(), m_entries.end(), [&](const TEntry& e) { return e.hash <= hash; });
    m_entries.insert(behind, {hash, place, group});
}

void CLabelNameStore::EraseNear(uint32_t hash, const vec2i& place) {
    constexpr int32_t kSamePlace = 10;  // pixels
    std::erase_if(m_entries, [&](const TEntry& e) { return e.hash == hash && e.IsNear(place, kSamePlace); });
}

void CLabelNameStore::ShiftAndPrune(int32_t dx, int32_t dy, const recti& area) {
    for (TEntry& entry : m_entries) entry.place += vec2i(dx, dy);
    std::erase_if(m_entries, [&](const TEntry& entry) { return !area.Contains(entry.place); });
}
