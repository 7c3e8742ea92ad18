// The style that the engine comes with, as tables: which layers there are, and the value of each of their properties.
#pragma once

#include "Engine/Layers/Layer.h"

struct TLayerStyle {
    enum EListing : uint8_t {
        Listed,
        Unlisted,    // no user interface shows it
        StoredOnly,  // nor does anything draw it; its values only stand in scheme files
    };

    const char* code;
    int32_t nameId;  // a text, -1 for none
    CLayer::TLevels levels;
    EListing listing;
    int32_t schemeNumber;  // by which scheme files know it in its group; -1 when it has no values
    TLegend legend;
};

uint32_t CountLayers(ELayerGroup group);
// Only for layers that there are.
const TLayerStyle& GetLayerStyle(ELayerGroup group, uint32_t layer);
// All values of the layer. Those of one property follow each other.
z48std::vector<CLayerItem> MakeLayerItems(ELayerGroup group, uint32_t layer);

constexpr ELayerProperty GetPropertyOfKey(uint32_t key) {
    return static_cast<ELayerProperty>(key >> 16 & 63);
}
