/*
 * Gives room to the candidates of a frame one after the other, so that an earlier label can keep a
 * later one out. For each of them Place either confirms a label that the cache still holds,
 * through Keep, or has Dispatch cast it by its kind and pass it to the step for roads, areas,
 * cities, signs, waypoints or symbols; the outcome goes to the frame as the label's draw order.
 * The sight is read from the cache, which must have been begun with the current one.
 */
#include "Engine/Managers/Labels/LabelPlacer.h"

#include <algorithm>

#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Labels/Streets/RoadLabels.h"
#include "Engine/MapRes/NodData.h"

namespace {

EPlacement ToPlacement(const CPoiSymbols::TResult& symbol) {
    return symbol.isDrawn ? EPlacement::Placed : EPlacement::None;
}

int32_t GetLayerSize(const CLayerMgr& layers, const CNodeLabel& poi) {
    ELayerGroup group = ELayerGroup::ePois;
    uint32_t layer = 0;
    CLayerMgr::GetLayerFromMapNode(poi.nodeType, group, layer, poi.node->category == CNodData::WeatherStation);
    return layers.GetPoiVisibilityValue(layer);
}

// With a margin for the rows that tests leave out.
void ReserveOverlays(CLabelFrame& frame, std::span<const recti> overlays) {
    for (recti box : overlays) {
        if (box.Intersect(frame.GetRaster().GetArea()) && !box.IsDegenerate())
            frame.Reserve(Grown(box, 5 * frame.scale));
    }
}

}  // namespace

void CLabelPlacer::Place(CLabelFrame& frame, TLabelViewState& view, const TSymbolSizes& sizes) {
    TPass pass = {frame, view, view.cache.GetSight(), sizes, {m_scene, frame, sizes}};
    m_roads.PrepareFrame();
    m_cities.BeginFrame(view.candidates);
    m_areas.BeginFrame();
    m_drawnGroups.clear();
    // Overlays are reserved once, just before the first label that yields to them. Labels ahead of
    // it are placed without regard to overlays, so the order of the candidates matters here.
    bool hasOverlays = false;
    for (const auto& label : view.candidates.GetAll()) {
        // Pins and flags come first.
        if (CPlacedLabels::TLabel::YieldsToOverlays(label->kind) && !std::exchange(hasOverlays, true))
            ReserveOverlays(frame, pass.sight.overlays);
        if (label->kind != frame.GetCurrentKind()) frame.SetCurrentKind(label->kind);
        // A waypoint is dispatched even if its flag is kept, because its name and foot may still
        // be looking for room.
        const bool isKept = label->kind != ELabelKind::Waypoint && view.cache.Holds(label->key);
        frame.AssignDrawOrder(isKept ? Keep(*label) : Dispatch(pass, *label), *label);
    }
    // Comes after the loop, so these names find only the room that the candidates have left.
    if (pass.sight.streetPass) m_roads.DrawStreetNames(frame);
}

// A label may be older than its candidate, which goes as soon as its place is out of view.
EPlacement CLabelPlacer::Keep(CLabel& label) {
    // A kept symbol must note its group as a new one does, or another member of the group would be
    // placed as well.
    if (IsOwnedKind(label.kind)) NoteDrawnGroup(static_cast<const CExtensionLabel&>(label).poi.group);
    if (IsPoiKind(label.kind)) {
        CNodeLabel::EState& state = static_cast<CNodeLabel&>(label).state;
        // Only Free changes: a label that is Grouped must stay so, since PlacePoi leaves it out by
        // that state.
        if (state == CNodeLabel::EState::Free) state = CNodeLabel::EState::Drawn;
    }
    return EPlacement::Placed;
}

EPlacement CLabelPlacer::Dispatch(TPass& pass, CLabel& label) {
    CLabelFrame& frame = pass.frame;
    const ELabelKind kind = label.kind;
    // The casts here and below rely on the kind alone, so a new kind must be sent to the branch
    // whose class its labels really have.
    if (IsStreetKind(kind) || IsRoadNumberKind(kind))
        return pass.sight.streetPass ? m_roads.Place(frame, static_cast<CRoadLabel&>(label)) : EPlacement::None;
    if (IsAreaKind(kind) || kind == ELabelKind::River) {
        if (!pass.sight.areaPass) return EPlacement::None;
        auto& area = static_cast<CAreaLabel&>(label);
        return kind == ELabelKind::River ? m_roads.DrawWaterLineName(frame, area) : m_areas.PlaceInArea(frame, area);
    }
    if (IsCityKind(kind) || kind == ELabelKind::WorldCity || kind == ELabelKind::Capital)
        return pass.view.heldNames.AllowsCity(label.text) ? m_cities.DrawCityName(frame, label) : EPlacement::None;
    if (IsPoiKind(kind)) return PlacePoi(pass, static_cast<CNodeLabel&>(label));
    if (IsOwnedKind(kind)) return PlaceOwned(pass, static_cast<CExtensionLabel&>(label));
    switch (kind) {
        case ELabelKind::FreewaySign:
            return m_signs.DrawFreewaySign(frame, label);
        case ELabelKind::ExitName:
            return m_signs.DrawExitName(frame, label);
        case ELabelKind::Waypoint:
            return PlaceWaypoint(pass, static_cast<CWaypointLabel&>(label));
        case ELabelKind::Country:
            return PlaceCountry(pass, label);
        case ELabelKind::WorldWater:
            return m_areas.DrawWorldWaterName(frame, label);
        default:
            return EPlacement::None;
    }
}

EPlacement CLabelPlacer::PlaceCountry(TPass& pass, const CLabel& label) {
    if (!pass.view.heldNames.AllowsCountry(label.text)) return EPlacement::None;
    const EPlacement placement = m_areas.DrawAreaName(pass.frame, label);
    if (placement != EPlacement::None && pass.frame.isFlat) pass.view.heldNames.OnCountryNamed(label.text);
    return placement;
}

// --- Symbols

EPlacement CLabelPlacer::PlacePoi(TPass& pass, CNodeLabel& label) {
    constexpr uint8_t kLargeArticle = 1;
    if (label.state == CNodeLabel::EState::Grouped) return EPlacement::None;
    const bool isArticle = label.node->category == CNodData::Article;
    // The low four bits of the subcategory choose the size of an article: 0x21 gives 1 and 150
    // percent, 0x22 gives 2 and 100.
    const CPoiSymbols::TResult symbol = pass.symbols.DrawPoi({
        .icon = label.icon,
        .position = *label.position,
        .side = pass.sight.inPins ? PoiDrawStructure::ESide::InPin : PoiDrawStructure::ESide::Centre,
        .percent = isArticle && (label.node->subCategory & 0xF) == kLargeArticle ? 150 : 100,
        .layerSize = GetLayerSize(pass.frame.styles.layers, label),
        .selectionId = label.selectionId,
        .source = &label,
        .wasDrawn = label.WasDrawn(),
        .standsForGroup = label.standsForGroup,
        .isOnTop = isArticle,
    });
    // Off the area, or while the frame is following, the earlier state stands. Otherwise a symbol
    // that has merely left the area would be noted as Free.
    if (!symbol.isOffArea && !pass.frame.isFollowing)
        label.state = symbol.isDrawn ? CNodeLabel::EState::Drawn : CNodeLabel::EState::Free;
    return ToPlacement(symbol);
}

EPlacement CLabelPlacer::PlaceOwned(TPass& pass, const CExtensionLabel& label) {
    const TOwnedPoi& poi = label.poi;
    // Its balloon shows it.
    if (poi.alarm != TOwnedPoi::EAlarm::None && m_scene.IsRouteRankingActive()) return EPlacement::Placed;
    // The search needs m_drawnGroups in ascending order, which NoteDrawnGroup keeps: 5 goes into
    // {3, 9} between the two. Group 0 is never entered, so symbols without a group do not shut
    // each other out.
    if (std::ranges::binary_search(m_drawnGroups, poi.group)) return EPlacement::None;

    PoiDrawStructure symbol = DescribeOwnedPoi(poi, pass.frame.styles.layers);
    symbol.source = &label;
    symbol.wasDrawn = label.WasDrawn();
    symbol.hasMargin = !IsLandmarkKind(label.kind);  // those that are too close have been grouped
    if (!pass.symbols.DrawPoi(symbol).isDrawn) return EPlacement::None;
    // Noted only once it is drawn: if this one finds no room, the next of its group still has a
    // chance.
    NoteDrawnGroup(poi.group);
    return EPlacement::Placed;
}

void CLabelPlacer::NoteDrawnGroup(uint32_t group) {
    if (group != 0) m_drawnGroups.insert(std::ranges::lower_bound(m_drawnGroups, group), group);
}

// --- Waypoints

// No name is placed before all flags have their room.
void CLabelPlacer::DrawWaypointRun(TPass& pass) {
    // Draws nothing: it reserves the boxes of all flags, kept ones included, when the first
    // waypoint of the frame comes up.
    for (const auto& label : pass.view.candidates.GetAll()) {
        if (label->kind != ELabelKind::Waypoint) continue;
        pass.frame.Reserve(pass.symbols.GetBox(CWaypointLabels::GetFlag(static_cast<CWaypointLabel&>(*label))).box);
    }
}

// Flag, name and foot are labels of their own: one that had no room may find it while the others are kept.
EPlacement CLabelPlacer::PlaceWaypoint(TPass& pass, CWaypointLabel& label) {
    if (!std::exchange(pass.hasReservedFlags, true)) DrawWaypointRun(pass);
    const PoiDrawStructure flag = CWaypointLabels::GetFlag(label);
    // A kept flag is already among the placed labels, so it is only measured; its box still serves
    // the name and the foot.
    const CPoiSymbols::TResult symbol =
        pass.view.cache.Holds(label.key) ? pass.symbols.GetBox(flag) : pass.symbols.DrawPoi(flag);
    m_waypoints.DrawName(pass.frame, label, symbol);
    if (symbol.isDrawn) CWaypointLabels::DrawWaypointFoot(pass.frame, label, pass.sizes.symbol);
    return ToPlacement(symbol);
}
