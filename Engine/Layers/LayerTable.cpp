/*
 * Keeps the layers of all groups in one flat array and finds them by group and number. kFirst
 * holds where each group starts, so a layer sits at kFirst[group] plus its number. Positions in a
 * user interface's list are a second numbering, which FindListed turns into layer numbers by
 * skipping unlisted layers.
 */
#include "Engine/Layers/LayerTable.h"

#include "Engine/Layers/LayerStyle.h"

namespace {

bool IsGroup(int32_t group) {
    return group >= 0 && group < static_cast<int32_t>(kLayerGroups);
}

}  // namespace

void CLayerTable::Reset() {
    for (uint32_t i = 0; i < kLayerGroups; ++i) {
        const auto group = static_cast<ELayerGroup>(i);
        for (uint32_t layer = 0; layer < CountLayers(group); ++layer) {
            CLayer& reset = m_layers[kFirst[i] + layer];
            reset.Reset(group, layer);
            // Has to follow the reset, which brings in fresh colours from the style.
            reset.QuantizeColors();
        }
    }
}

const CLayer* CLayerTable::Find(int32_t group, uint32_t layer) const {
    // The group is tested first because it indexes kFirst; group + 1 is valid even for the last
    // group, thanks to the extra entry.
    if (!IsGroup(group) || layer >= kFirst[group + 1] - kFirst[group]) return nullptr;
    return &m_layers[kFirst[group] + layer];
}

int32_t CLayerTable::FindListed(int32_t group, int32_t item) {
    if (!IsGroup(group) || item < 0) return -1;
    const auto known = static_cast<ELayerGroup>(group);
    for (uint32_t layer = 0; layer < CountLayers(known); ++layer) {
        // The item counts down only at listed layers, as && skips the rest otherwise. If layer 1
        // is unlisted, item 1 is layer 2.
        if (GetLayerStyle(known, layer).listing == TLayerStyle::Listed && item-- == 0) {
            return static_cast<int32_t>(layer);
        }
    }
    return -1;
}

int32_t CLayerTable::CountListed(int32_t group) {
    int32_t count = 0;
    while (FindListed(group, count) >= 0) ++count;
    return count;
}

CLayer* CLayerTable::FindFollower(int32_t group, uint32_t layer) {
    // What users see as one: two sorts of built-up areas, and waters as areas and as lines.
    if (group == ELayerGroup::eAreas && layer == 4) return Find(group, 8);
    if (group == ELayerGroup::eAreas && layer == eWaterPolyline) return Find(group, 9);
    return nullptr;
}
