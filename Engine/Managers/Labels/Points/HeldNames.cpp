/*
 * Keeps the hashes of the names that may be shown during a flight or a pinch. A request adds the
 * city and country names on the screen; BeginFrame ends each hold with its animation or pinch, and
 * empties the list when neither is left.
 */
#include "Engine/Managers/Labels/Points/HeldNames.h"

#include <algorithm>

#include "Engine/Managers/Labels/Occupancy/LabelNameStore.h"

void CHeldNames::RequestNamesOnMove(const CPlacedLabels& shown) {
    m_duringFlight = m_isFirstFrame = true;
    CollectVisibleNames(shown);
}

void CHeldNames::RequestNamesOnRefresh(const CPlacedLabels& shown) {
    m_duringPinch = true;
    CollectVisibleNames(shown);
}

void CHeldNames::BeginFrame(bool isAnimated, bool isPinched) {
    m_duringFlight = m_duringFlight && isAnimated;
    m_isFirstFrame = m_isFirstFrame && isAnimated;
    m_duringPinch = m_duringPinch && isPinched;
    if (!IsHolding()) m_hashes.clear();
}

void CHeldNames::OnCountryNamed(z48PWTextRef name) {
    if (m_isFirstFrame) Add(HashText(name));
}

void CHeldNames::CollectVisibleNames(const CPlacedLabels& shown) {
    for (const CPlacedLabels::TName& name : shown.GetNames()) {
        if (name.store == ENameStore::Places) Add(name.hash);
    }
}

bool CHeldNames::IsNameVisible(z48PWTextRef name) const {
    return std::ranges::binary_search(m_hashes, HashText(name));
}

void CHeldNames::Add(uint32_t hash) {
    const auto at = std::ranges::lower_bound(m_hashes, hash);
    // Inserting at the lower bound keeps the hashes ascending and unique, as the binary search
    // needs.
    if (at == m_hashes.end() || *at != hash) m_hashes.insert(at, hash);
}
