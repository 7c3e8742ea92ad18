/*
 * Parts a name into two lines and keeps their text, order and boxes for the calls that follow.
 * LayOut has to answer true before the other methods are used, since they read what it stored;
 * when it answers false, the boxes are still those of an earlier name.
 */
#include "Engine/Managers/Labels/Points/TwoLineName.h"

#include <algorithm>

bool CTwoLineName::LayOut(const CLabelFrame& frame, z48PWTextRef name, const vec2i& at, ELine line, ETextOrder usual) {
    const CRenderer& renderer = frame.renderer;
    m_order = FindTextOrder(name, usual);
    if (SplitWords(name, &m_lines) < 2) return false;
    BalanceTwoLines(renderer, MeasureName(renderer, name), m_lines, ELineBreak::Balanced, usual);
    if (m_lines.Count() != 2) return false;

    const int32_t halfStep = frame.scale + renderer.GetTextHeight() / 2;
    // The line chosen by the caller stands at the point and the other one grows away from it. With
    // scale 1 and text height 12 the lines are 14 apart, so for Second and at.y 100 they stand at
    // 86 and 100.
    int32_t y = line == ELine::First ? at.y : at.y - 2 * halfStep;
    for (size_t i = 0; i < m_boxes.size(); ++i, y += 2 * halfStep) {
        const int32_t half = (MeasureName(renderer, m_lines.Get(static_cast<int32_t>(i))) + 1) / 2 + frame.scale;
        m_boxes[i] = {at.x - half, y - halfStep, at.x + half, y + halfStep + frame.scale};
    }
    return true;
}

bool CTwoLineName::HasRoom(const CLabelFrame& frame, bool wasDrawn, int32_t spacing) const {
    return std::ranges::all_of(m_boxes, [&](const recti& box) {
        const recti needed = Grown(box, wasDrawn ? 0 : spacing);
        // Only a name that was drawn in a sticky view may overhang the screen, and even that one
        // has to be free of others.
        return ((wasDrawn && frame.IsSticky()) || frame.screen.Contains(needed)) && frame.IsFree(needed);
    });
}

recti CTwoLineName::GetBounds() const {
    recti bounds = m_boxes[0];
    bounds.Union(m_boxes[1]);
    return bounds;
}

void CTwoLineName::DrawTwoLineName(CLabelFrame& frame, const TTextHalo& halo) const {
    for (size_t i = 0; i < m_boxes.size(); ++i) {
        const z48PWTextRef line = m_lines.Get(static_cast<int32_t>(i));
        frame.AddText(line, m_boxes[i].GetCenter(), halo, {1, 0}, IsDrawnShaped(line, m_order));
        frame.Occupy(m_boxes[i]);
    }
}
