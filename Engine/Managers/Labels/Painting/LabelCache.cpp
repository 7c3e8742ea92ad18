/*
 * Settles at the start of a frame which placed labels stay. IsSettled tells that nothing has to be
 * placed; otherwise Begin shifts and prunes the list or clears it, RegisterCachedLabels enters the
 * survivors in the frame's room, and Holds answers from the sources sorted there. The anchor, a
 * place on the map with the pixel it had, measures how far a flat map has slid. Begin leaves the
 * cache invalid until End, so a frame that is broken off is not built upon.
 */
#include "Engine/Managers/Labels/Painting/LabelCache.h"

#include <algorithm>
#include <cmath>

#include "Engine/Camera/MapController.h"
#include "Engine/QTMap/QTMapMgr.h"

namespace {

// The screen and its eight neighbours.
recti GetKeptArea(const recti& screen) {
    recti area = screen;
    area.Inflate(screen.GetWidth(), screen.GetHeight());
    return area;
}

// Without a map or visible nodes there is nothing to judge by, and the tile counts as visible. The
// search relies on the nodes being in ascending order of id.
bool IsTileVisible(const CQTMapMgr* map, TTileId tile) {
    if (!map || map->GetVisibleNodes().empty()) return true;
    return std::ranges::binary_search(map->GetVisibleNodes(), tile, {}, &CQTreeNode::id);
}

}  // namespace

void CLabelCache::ShiftLabels(const vec2i& by) {
    if (by == vec2i()) return;
    m_isSettled = false;
    // Growing twice turns a screen from 0 to 400 into -400 to 800, then -1600 to 2000. The step is
    // tested before it is added to the anchor. What goes beyond is given up, not moved.
    const recti near = GetKeptArea(GetKeptArea(m_sight.conditions.screen));
    if (!near.Contains(by) || !near.Contains(m_anchorPixel + by)) return Invalidate();
    m_placed.Shift(by);
    m_anchorPixel += by;
}

// A host may turn or zoom the view itself, in small steps.
bool CLabelCache::HasJumped(const CMapController& controller, bool isAtRest) const {
    constexpr float kLargestZoom = 0.1f, kLargestTurn = 10, kLargestTilt = 5;
    constexpr int32_t kRounding = 2;
    if (!isAtRest || !m_sight.isAtRest) return false;
    const C3DCamera& camera = controller.GetCamera();
    const TLabelConditions& before = m_sight.conditions;
    if (!m_isValid || camera.GetViewport() != before.viewport || controller.IsTopDown() != before.isFlat) return true;

    const float zoom = std::abs(controller.GetCameraAltitude() / m_sight.altitude - 1);
    // The remainder lies between -180 and 180, so that a turn from 359 to 2 degrees counts as 3
    // and not as 357.
    const float turn = std::abs(std::remainder(camera.GetAngles().y - m_sight.angles.y, 360.0f));
    if (zoom > kLargestZoom || turn > kLargestTurn || std::abs(camera.GetAngles().x - m_sight.angles.x) > kLargestTilt)
        return true;
    // A flat map with the same zoom, turn and longitude scale can be followed to the pixel, so the
    // anchor may be off by rounding alone. Otherwise a quarter of the longer side is allowed, 200
    // pixels for 800 by 600.
    const bool hasSlid =
        before.isFlat && zoom == 0 && turn == 0 && camera.GetLongitudeScale() == m_sight.longitudeScale;
    const int32_t reach = hasSlid ? kRounding : std::max(before.viewport.x, before.viewport.y) / 4;
    return !recti(m_anchorPixel, reach + 1, reach + 1).Contains(controller.GetScreenPoint(m_anchor));
}

bool CLabelCache::IsSettled(const TSight& sight, std::span<const recti> reserved) const {
    return m_isValid && m_isSettled && sight == m_sight && std::ranges::equal(reserved, m_reserved);
}

// The camera's position and placeAtCorner are not compared, because sliding changes them.
bool CLabelCache::HasOnlySlid(const TSight& sight) const {
    constexpr double kSame = 0.001;
    const TLabelConditions &now = sight.conditions, &before = m_sight.conditions;
    const auto getLook = [](const TSight& of) {
        return std::tuple(of.longitudeScale, of.dpi, of.fontScale, of.inPins, of.overlays, of.conditions.viewport,
                          of.conditions.scale, of.conditions.hasDarkHalo, of.conditions.isOverImagery);
    };
    return now.isCacheable && before.isCacheable && getLook(sight) == getLook(m_sight) &&
           std::abs(double{sight.altitude} - m_sight.altitude) <= kSame &&
           std::abs(double{sight.angles.y} - m_sight.angles.y) <= kSame;
}

void CLabelCache::Begin(const TSight& sight, std::span<const recti> reserved, const CMapController& controller,
                        const CQTMapMgr* map) {
    // Both calls need the sight and the validity of the last frame, so this comes before they are
    // overwritten. FollowMap also moves the labels.
    const bool keeps = HasOnlySlid(sight) && FollowMap(controller);
    m_isValid = false;
    m_sight = sight;
    m_reserved.assign(reserved.begin(), reserved.end());
    // FollowMap still accepts an anchor in the area grown twice. Renewing it once it leaves the
    // smaller one lets the labels survive a long slide made in steps.
    if (!keeps || !GetKeptArea(sight.conditions.screen).Contains(m_anchorPixel)) {
        m_anchor = controller.GetGroundPoint(controller.GetCamera().GetScreenCentre());
        m_anchorPixel = controller.GetScreenPoint(m_anchor);
    }
    keeps ? PruneLabelCache(map) : m_placed.Clear();
}

bool CLabelCache::FollowMap(const CMapController& controller) {
    const vec2i pixel = controller.GetScreenPoint(m_anchor);
    if (!m_isValid || !GetKeptArea(GetKeptArea(m_sight.conditions.screen)).Contains(pixel)) return false;
    // Only what is still missing is added: with the anchor now at 103 and the labels taking it to
    // be at 100, they move by 3. Rounded shifts therefore don't add up. ShiftLabels may invalidate
    // the cache, hence the result.
    ShiftLabels(pixel - m_anchorPixel);
    return m_isValid;
}

void CLabelCache::PruneLabelCache(const CQTMapMgr* map) {
    const recti area = GetKeptArea(m_sight.conditions.screen);
    m_placed.RemoveIf([&](const CPlacedLabels::TLabel& label) {
        return !label.isKept || !label.bounds.Intersects(area) ||
               (IsPoiKind(label.source.kind) && !IsTileVisible(map, label.source.tile));
    });
    for (const recti& box : m_reserved) m_placed.RemoveIn(box);
    // This also shows again what has come out from under an overlay since the last frame.
    m_placed.HideIn(m_sight.overlays);
}

void CLabelCache::RegisterCachedLabels(TLabelRoom& room) {
    constexpr int32_t kNameReach = 150;
    // At scale 2 this reaches 300 pixels beyond the screen. Names and sources farther out are not
    // entered, so Holds denies them, but all boxes and quads are marked, those of hidden labels
    // too.
    const recti near = Grown(m_sight.conditions.screen, kNameReach * m_sight.conditions.scale);
    for (const recti& box : m_placed.GetBoxes()) room.raster.MarkRect(box);
    for (const CPlacedLabels::TQuad& quad : m_placed.GetQuads()) room.raster.FillQuad(quad);
    for (const CPlacedLabels::TName& name : m_placed.GetNames()) {
        if (near.Contains(name.at)) room.GetNames(name.store).InsertHash(name.hash, name.at, name.group);
    }
    m_sources.clear();
    for (const CPlacedLabels::TLabel& label : m_placed.GetLabels()) {
        if (label.source.kind != ELabelKind::None && label.bounds.Intersects(near)) m_sources.push_back(label.source);
    }
    std::ranges::sort(m_sources);
}

// Until RegisterCachedLabels has run, the list is still that of an earlier frame.
bool CLabelCache::Holds(const TLabelKey& source) const {
    return std::ranges::binary_search(m_sources, source);
}
