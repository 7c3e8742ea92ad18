/*
 * Places the names of areas at an anchor on the map. PlaceInArea looks for an anchor if the old
 * one is out of view, DrawWorldWaterName lets each text through once, and both end in
 * DrawAreaName, which projects the anchor, refuses repeated names and tries two lines, then one.
 * Room is tested before BeginLabel, so a refused name leaves no empty label behind. Names that
 * were drawn before meet milder limits, which keeps them from flickering.
 */
#include "Engine/Managers/Labels/Points/AreaNames.h"

#include <algorithm>

#include "Engine/Managers/Labels/Words/Words.h"

namespace {

recti GetAreaNameRoom(const CLabelFrame& frame, bool wasDrawn) {
    const int32_t scale = frame.scale;
    recti area = frame.screen;
    area.Intersect(frame.renderer.GetViewportRect());
    if (!frame.IsSticky()) return area;
    // At scale 2 a name that was drawn may reach 200 pixels beyond the area, while a new one has
    // to keep inside its margins. In simple 3D the upper limit stays within the area all the same.
    if (wasDrawn) {
        recti wider = Grown(area, 100 * scale);
        if (frame.isSimple3D) wider.minY = area.minY + 25 * scale;
        return wider;
    }
    area.Deflate({30 * scale, 60 * scale, 30 * scale, 0});
    if (frame.isFollowing) area.maxY = frame.GetFollowLimit();
    return area;
}

// The renderer gets the colour of the letters.
TTextHalo ChooseAreaColors(CLabelFrame& frame, ELabelKind kind) {
    if (kind == ELabelKind::Country && frame.isOverImagery) {
        frame.renderer.SetColor(z48MakeRgba(220, 220, 220));
        return {frame.scale, z48MakeRgba(0, 0, 0)};
    }
    const uint32_t layer = kind == ELabelKind::Country ? uint32_t{eLand} : GetKindInfo(kind).layer;
    frame.renderer.SetColor(frame.styles.GetTextColor(ELayerGroup::eAreas, layer));
    return frame.GetHalo(ELayerGroup::eAreas, layer);
}

}  // namespace

bool CAreaNames::IsAnchorOnScreen(const CLabelFrame& frame, const CLabel& label) {
    if (!label.position) return false;
    // An anchor in use holds until it is 100 pixels, times the scale, outside the screen. A new
    // one has to be on the screen, and 50 inside it when the map is not flat.
    const int32_t margin = label.WasDrawn() ? 100 : frame.isFlat ? 0 : -50;
    recti area = Grown(frame.screen, margin * frame.scale);
    if (!frame.isFlat) area.minY = frame.screen.minY + 25 * frame.scale;
    return area.Contains(frame.renderer.WorldToScreen(*label.position));
}

EPlacement CAreaNames::PlaceInArea(CLabelFrame& frame, CAreaLabel& label) {
    constexpr int32_t kPinchedFromLevel = 99;
    if (frame.holdsNames && frame.zoomLevel < kPinchedFromLevel) return EPlacement::None;
    // The place found is stored in the label and used again while it is in view, so the name stays
    // put on the map instead of wandering with the screen.
    if (!IsAnchorOnScreen(frame, label))
        label.position = m_anchors.FindAreaLabelAnchor(label.outline, frame.controller, frame.screen, frame.scale);
    return DrawAreaName(frame, label);
}

EPlacement CAreaNames::DrawWorldWaterName(CLabelFrame& frame, const CLabel& label) {
    // A missing position and one at the origin both count as no place.
    if (label.position.value_or(vec2i()) == vec2i()) return EPlacement::None;
    const uint32_t hash = HashText(label.text);
    const auto at = std::ranges::lower_bound(m_worldWaters, hash);
    if (at != m_worldWaters.end() && *at == hash) return EPlacement::None;
    // Entered in ascending order for the search above, and before drawing: a name that finds no
    // room is not tried again for another label with the same text while its hash is listed.
    m_worldWaters.insert(at, hash);
    return DrawAreaName(frame, label);
}

EPlacement CAreaNames::DrawAreaName(CLabelFrame& frame, const CLabel& label) {
    if (!label.position || label.text.IsEmpty()) return EPlacement::None;
    const bool isOnGlobe = label.kind == ELabelKind::Country && frame.isGlobe;
    const std::optional<vec2i> pixel =
        isOnGlobe ? m_scene.ProjectOnGlobe(*label.position) : frame.renderer.WorldToScreen(*label.position);
    if (!pixel) return EPlacement::None;
    // A name drawn before on a sticky frame skips this test, so that an equal name nearby can't
    // push it out.
    if (!(label.WasDrawn() && frame.IsSticky()) &&
        frame.GetNames(ENameStore::Places).Find(label.text, *pixel, CLabelNameStore::EReach::Free))
        return EPlacement::None;

    const int32_t spacing = (isOnGlobe ? 20 : 5) * frame.scale;
    if (m_twoLines.LayOut(frame, label.text, *pixel, CTwoLineName::ELine::First)) {
        // A name that can be laid out in two lines but lacks the room is given up; one line is
        // tried only when LayOut refuses.
        if (!m_twoLines.HasRoom(frame, label.WasDrawn(), spacing)) return EPlacement::None;
        frame.BeginLabel(&label);
        m_twoLines.DrawTwoLineName(frame, ChooseAreaColors(frame, label.kind));
    } else if (!DrawOneLine(frame, label, *pixel, spacing)) {
        return EPlacement::None;
    }
    // Remembered only once placed, so that a refused name does not block an equal one elsewhere.
    frame.RememberName(ENameStore::Places, label.text, *pixel);
    return EPlacement::Placed;
}

bool CAreaNames::DrawOneLine(CLabelFrame& frame, const CLabel& label, const vec2i& pixel, int32_t spacing) {
    recti box(pixel, MeasureName(frame.renderer, label.text) / 2, frame.renderer.GetTextHeight() / 2);
    box.minX -= 2;
    // Spacing is asked of new names alone. For a centre at 200, a width of 80 and a spacing of 5,
    // the box begins at 158, the needed room at 153 and the occupied one at 157.
    const recti needed = Grown(box, label.WasDrawn() ? 0 : spacing);
    if (!GetAreaNameRoom(frame, label.WasDrawn()).Contains(needed) || !frame.IsFree(needed)) return false;
    frame.BeginLabel(&label);
    frame.AddName(label.text, pixel, ChooseAreaColors(frame, label.kind));
    frame.Occupy(Grown(box, 1));
    return true;
}
