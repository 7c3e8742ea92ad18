// What do the names of a kind look like?
#pragma once

#include <optional>

#include "Engine/Graphics/Font.h"
#include "Engine/Managers/Labels/LabelKinds.h"

class CLayerMgr;

struct TLabelStyles {
    // Size, alignment and colour. In a near view names stand on the middle of their roads.
    z48Api::TFont GetFont(ELabelKind kind, bool isNearView) const;

    // Of what is drawn on the map, not of its name. Roads and rails have another one for their outline, signs with a
    // number one for their text.
    TRgba GetKindColour(ELabelKind kind, bool outline) const;

    TRgba GetColor(ELayerGroup group, uint32_t layer, ELayerProperty property, TRgba otherwise) const;
    TRgba GetTextColor(ELayerGroup group, uint32_t layer) const {
        return GetColor(group, layer, eColor2, z48MakeRgba(0, 0, 0));
    }
    // None when the layer's texts go without.
    std::optional<TRgba> GetHaloColor(ELayerGroup group, uint32_t layer) const;
    bool IsUnderlined(ELayerGroup group, uint32_t layer) const;

    const CLayerMgr& layers;
    int32_t dpi = 96;
    float fontScale = 1;  // the renderer's
};

// False for Chinese and Japanese texts, whose characters stay upright however their line runs.
bool CanCurveText(z48PWTextRef text);
