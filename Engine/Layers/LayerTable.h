// All layers, in the order of their groups and numbers. That is also their order in files.
#pragma once

#include "Engine/Layers/Layer.h"

class CLayerTable {
public:
    CLayerTable() { Reset(); }
    // As the engine comes, with the colours as they are drawn.
    void Reset();

    // Null when there is no such layer.
    CLayer* Find(int32_t group, uint32_t layer) { return const_cast<CLayer*>(std::as_const(*this).Find(group, layer)); }
    const CLayer* Find(int32_t group, uint32_t layer) const;
    // By the place in a user interface's list of the group, which leaves some layers out. -1 when there is none.
    static int32_t FindListed(int32_t group, int32_t item);
    static int32_t CountListed(int32_t group);
    // The layer that takes over what a user changes in this one. Null for most.
    CLayer* FindFollower(int32_t group, uint32_t layer);

    auto begin() { return m_layers.begin(); }
    auto end() { return m_layers.end(); }
    auto begin() const { return m_layers.begin(); }
    auto end() const { return m_layers.end(); }

private:
    // Where each group begins, and where the last one ends.
    static constexpr std::array<uint32_t, kLayerGroups + 1> kFirst = [] {
        std::array<uint32_t, kLayerGroups + 1> first{};
        const uint32_t counts[] = {eRoadsLayerAll,  eRoutesLayerAll,  eGpsLayerAll, eAreasLayerAll,
                                   eCitiesLayerAll, eSymbolsLayerAll, ePoisLayerAll};
        for (uint32_t group = 0; group < kLayerGroups; ++group) first[group + 1] = first[group] + counts[group];
        return first;
    }();

    std::array<CLayer, kFirst.back()> m_layers;
};
