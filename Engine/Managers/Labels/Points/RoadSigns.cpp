/*
 * Draws exits, as a small symbol with the name on a plate below it, and freeway numbers on a
 * plate. Each box is tested against the symbol area and the raster before the label is begun, so a
 * sign without room paints and occupies nothing. For an exit the symbol is tested first but added
 * last, once one of the two plate methods has begun the label.
 */
#include "Engine/Managers/Labels/Points/RoadSigns.h"

#include <algorithm>

#include "Engine/Managers/Labels/Words/Words.h"

namespace {

constexpr int32_t kFreewayPlate = 455, kExitSymbol = 456, kExitPlate = 605;
constexpr int32_t kSignTexture = 64;

// From far away there are many signs, and a new one needs more room around it.
int32_t GetSignSpacing(const CLabelFrame& frame, const CLabel& label, int32_t fromAfar) {
    constexpr int32_t kNearFromLevel = 99;
    // At scale 2 a new exit needs 80 pixels around it at level 98 and 10 from level 99 on. A sign
    // that was drawn needs none, so it does not flicker.
    return label.WasDrawn() ? 0 : (frame.zoomLevel < kNearFromLevel ? fromAfar : 5) * frame.scale;
}

bool HasSignRoom(const CLabelFrame& frame, const CLabel& label, const recti& box, int32_t spacing) {
    const recti needed = Grown(box, spacing);
    return frame.GetSymbolArea(label.WasDrawn()).Contains(needed) && frame.IsFree(needed);
}

void ChooseSignColor(CLabelFrame& frame) {
    constexpr uint32_t kSignLayer = 1;
    frame.renderer.SetColor(frame.styles.GetTextColor(ELayerGroup::eSymbols, kSignLayer));
}

}  // namespace

EPlacement CRoadSigns::DrawExitName(CLabelFrame& frame, const CLabel& label) {
    constexpr int32_t kWordsOfLongName = 3;
    if (label.text.IsEmpty()) return EPlacement::None;
    const int32_t scale = frame.scale, spacing = GetSignSpacing(frame, label, 40);
    const auto [x, y] = frame.renderer.WorldToScreen(*label.position);
    const recti symbol(x - 2 * scale, y - 2 * scale, x + 3 * scale, y + 3 * scale);
    if (!HasSignRoom(frame, label, symbol, spacing)) return EPlacement::None;

    ChooseSignColor(frame);
    const vec2i top(x, symbol.maxY + 2 * scale);
    // Names of three or more words go on two lines.
    const bool isLong = SplitWords(label.text) >= kWordsOfLongName;
    if (!(isLong ? DrawLongExitName(frame, label, top) : DrawShortExitName(frame, label, top, spacing)))
        return EPlacement::None;
    frame.AddIcon(kExitSymbol, symbol, kSignTexture);
    frame.Occupy(Grown(symbol, isLong ? 0 : 2 * scale));
    return EPlacement::Placed;
}

bool CRoadSigns::DrawShortExitName(CLabelFrame& frame, const CLabel& label, const vec2i& top, int32_t spacing) {
    const int32_t half = frame.scale + MeasureName(frame.renderer, label.text) / 2;
    const recti plate(top.x - half, top.y, top.x + half, top.y + 2 * frame.scale + frame.renderer.GetTextHeight());
    if (!HasSignRoom(frame, label, plate, spacing)) return false;
    frame.BeginLabel(&label);
    frame.AddIcon(kExitPlate, plate, kSignTexture);
    frame.AddName(label.text, plate.GetCenter());
    frame.Occupy(plate);
    return true;
}

// The two-line layout is state shared between these calls: LayOut must succeed before the bounds,
// the room test and the drawing can use it.
bool CRoadSigns::DrawLongExitName(CLabelFrame& frame, const CLabel& label, const vec2i& top) {
    const vec2i at(top.x, top.y + frame.renderer.GetTextHeight() / 2);
    if (!m_twoLines.LayOut(frame, label.text, at, CTwoLineName::ELine::First)) return false;
    const recti plate = m_twoLines.GetBounds();
    if (!m_twoLines.HasRoom(frame, label.WasDrawn(), 5 * frame.scale) || !frame.IsFree(plate)) return false;
    frame.BeginLabel(&label);
    frame.AddIcon(kExitPlate, plate, kSignTexture);
    m_twoLines.DrawTwoLineName(frame, {});
    frame.Occupy(plate);
    return true;
}

EPlacement CRoadSigns::DrawFreewaySign(CLabelFrame& frame, const CLabel& label) {
    // The number is copied so that its spaces can be removed: "A 7" becomes "A7". The reference
    // below points into this member, which must not change until the name is added.
    m_number.assign(label.text.View().begin(), label.text.View().end());
    std::erase(m_number, u' ');
    if (m_number.empty()) return EPlacement::None;
    const z48PWTextRef number(m_number.data(), m_number.size());

    const int32_t padding = (number.size() == 1 ? 3 : 4) * frame.scale, width = MeasureName(frame.renderer, number);
    const vec2i pixel = frame.renderer.WorldToScreen(*label.position);
    recti plate(pixel, width / 2 + padding, frame.renderer.GetFontAscent() / 2 + padding);
    plate.maxX += width % 2;
    // Makes the plate of a short number at least as wide as it is high. One character 7 wide with
    // an ascent of 10 at scale 1 gives a plate of 13 by 16, which gains 2 on each side and becomes
    // 17 wide.
    plate.Inflate(std::max(frame.scale + (plate.GetHeight() - plate.GetWidth()) / 2, 0), 0);
    if (!HasSignRoom(frame, label, plate, GetSignSpacing(frame, label, 15))) return EPlacement::None;

    ChooseSignColor(frame);
    frame.BeginLabel(&label);
    frame.AddIcon(kFreewayPlate, plate, kSignTexture);
    frame.AddName(number, pixel);
    frame.Occupy(Grown(plate, 1));
    return EPlacement::Placed;
}
