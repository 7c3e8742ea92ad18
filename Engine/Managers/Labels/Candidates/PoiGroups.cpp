/*
 * Joins symbols that overlap on the screen into groups, of which one symbol stands for the rest.
 * Groups from earlier frames are checked first, and members that have lost their leader or moved
 * away become free. Symbols without a representative are then sorted into cells, and each in turn,
 * in the order of the candidates, takes in its free neighbours. The results are kept in the labels
 * themselves, as representative, state and standsForGroup.
 */
#include "Engine/Managers/Labels/Candidates/PoiGroups.h"

#include <algorithm>

namespace {

std::pair<int32_t, int32_t> GetCell(const vec2i& pixel, const vec2i& size) {
    // The cells at 0 are twice as large, which does no harm. Their neighbours' numbers must not overflow.
    return {pixel.y / std::max(size.y, 2), pixel.x / std::max(size.x, 2)};
}

bool AreNearer(const CNodeLabel& a, const CNodeLabel& b, const vec2i& distance) {
    // Two 32-bit pixels can differ by more than 32 bits hold, hence the wider type. With a
    // distance of 20, symbols 19 apart are near and those 20 apart are not.
    return std::abs(int64_t{a.pixel.x} - b.pixel.x) < distance.x &&
           std::abs(int64_t{a.pixel.y} - b.pixel.y) < distance.y;
}

}  // namespace

void CPoiGroups::GroupPoiIcons(CLabelCandidates& candidates, const TView& view) {
    m_hasChanged = false;
    m_pois.clear();
    for (const auto& label : candidates.GetAll()) {
        if (IsPoiKind(label->kind)) m_pois.push_back(static_cast<CNodeLabel*>(label.get()));
    }
    UpdatePoiGroups(candidates, view);

    m_cells.clear();
    for (CNodeLabel* poi : m_pois) {
        if (!poi->representative) m_cells.push_back({GetCell(poi->pixel, view.symbolSize), poi});
    }
    std::ranges::sort(m_cells, {}, &TEntry::cell);
    for (CNodeLabel* poi : m_pois) {
        // The representative is asked for again, as a symbol earlier in this loop may have taken
        // this one in.
        if (!poi->representative && TakeInNeighbours(*poi, view)) poi->standsForGroup = true;
    }
    if (m_hasChanged) candidates.SetChanged();
}

// Members leave a little farther out than they have joined.
void CPoiGroups::UpdatePoiGroups(CLabelCandidates& candidates, const TView& view) {
    // At scale 2 the slack is 7: symbols 40 wide join below 40 pixels and part at 47, so that a
    // small movement does not make them flicker.
    const int32_t slack = 3 * view.scale + 1;
    const vec2i reach = view.symbolSize + vec2i(slack, slack);
    // Needs a loop of its own, or it would clear flags that members have just set on their leader.
    for (CNodeLabel* poi : m_pois) poi->standsForGroup = false;
    for (CNodeLabel* poi : m_pois) {
        if (!poi->representative) continue;
        auto* const leader = static_cast<CNodeLabel*>(candidates.Find(*poi->representative));
        // Unless the view is tilted or has zoomed in, the distance is not checked and a member
        // stays as long as its leader exists.
        if (leader && (!(view.isTilted || view.hasZoomedIn) || AreNearer(*poi, *leader, reach))) {
            leader->standsForGroup = true;
            continue;
        }
        poi->representative.reset();
        poi->state = CNodeLabel::EState::Free;
        m_hasChanged = true;
    }
}

// On the flat map a symbol that is drawn stays, whatever comes near it.
bool CPoiGroups::TakeInNeighbours(const CNodeLabel& label, const TView& view) {
    bool hasTaken = false;
    const auto [row, column] = GetCell(label.pixel, view.symbolSize);
    for (int32_t y = row - 1; y <= row + 1; ++y) {
        // The cells are sorted, so the three columns of a row are one run of entries, found by a
        // binary search.
        auto entry = std::ranges::lower_bound(m_cells, std::pair(y, column - 1), {}, &TEntry::cell);
        for (; entry != m_cells.end() && entry->cell <= std::pair(y, column + 1); ++entry) {
            CNodeLabel& other = *entry->label;
            // Leaders are not taken in, so groups do not chain: a representative has none itself.
            if (&other == &label || other.standsForGroup || other.representative) continue;
            if (other.state == CNodeLabel::EState::Drawn && !view.isTilted) continue;
            if (other.kind != label.kind || other.key.tile != label.key.tile) continue;
            if (!AreNearer(label, other, view.symbolSize)) continue;
            other.representative = label.key;
            other.state = CNodeLabel::EState::Grouped;
            hasTaken = m_hasChanged = true;
        }
    }
    return hasTaken;
}

void CPoiGroups::FindPoiGroup(const CLabelCandidates& candidates, const CNodeLabel& label,
                              z48std::vector<const CNodeLabel*>& group) {
    const TLabelKey leader = label.representative.value_or(label.key);
    group.assign(1, static_cast<const CNodeLabel*>(candidates.Find(leader)));
    for (const auto& other : candidates.GetAll()) {
        if (other->kind != label.kind) continue;
        const auto* const poi = static_cast<const CNodeLabel*>(other.get());
        if (poi->representative == leader) group.push_back(poi);
    }
    // The first slot is null when the leader is gone. A group without it, or with nobody else, is
    // given back empty.
    if (group.size() < 2 || !group.front()) group.clear();
}
