// A name of several words as two lines of nearly the same width, centred on a point.
#pragma once

#include "Engine/Graphics/TextList.h"
#include "Engine/Managers/Labels/LabelFrame.h"
#include "Engine/Managers/Labels/Words/Words.h"

class CTwoLineName {
public:
    // The one that stands at the point.
    enum class ELine : uint8_t { First, Second };

    // In the renderer's font. False for a name that is not to be parted.
    bool LayOut(const CLabelFrame& frame, z48PWTextRef name, const vec2i& at, ELine line,
                ETextOrder usual = ETextOrder::Drawing);
    // A new name needs so many pixels more on each side.
    bool HasRoom(const CLabelFrame& frame, bool wasDrawn, int32_t spacing) const;
    recti GetBounds() const;
    // Into the label that has been begun.
    void DrawTwoLineName(CLabelFrame& frame, const TTextHalo& halo) const;

private:
    ETextOrder m_order = ETextOrder::Reading;
    TTextList m_lines;
    std::array<recti, 2> m_boxes;
};
