/*
 * Runs the labels of one view from candidates to paint. Draw collects when the view's state asks
 * for it, sums up what placement depends on as a sight, places labels only if the cache is not
 * settled for that sight and the reserved boxes, and then paints what the cache holds. Candidates,
 * cache and held names belong to the view behind m_view; m_reserved, m_room and the current street
 * are shared by all views. PrepareFrame has to come before KeepLabelsAway and Draw, which only add
 * to m_reserved.
 */
#include "Engine/Managers/Labels/LabelMgr.h"

#include <algorithm>
#include <cmath>

#include "Engine/Api/MapPreferences.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteTurnArrow.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/ScopeExit.h"

namespace {

constexpr float kSameAltitude = 0.001f;

int32_t GetSelectionId(const CLabel& label) {
    if (IsPoiKind(label.kind)) return static_cast<const CNodeLabel&>(label).selectionId;
    return IsOwnedKind(label.kind) ? static_cast<const CExtensionLabel&>(label).poi.selectionId : -1;
}

// The vehicle stays free, like the arrow at its next turn: the name of a crossing street under it would pass for that
// of its own. Its picture has a margin. Empty unless the view follows it.
recti GetVehiclePlace(const CSceneMgr& scene) {
    const CMapController& controller = *scene.GetController();
    const CNavigationArrow& arrow = scene.GetVehicle().GetArrow();
    if (!controller.IsFollowingPosition() || !scene.GetView()->arrow.isShown || !arrow.GetPosition()) return {};
    // Multiplied before it is divided, since these are integers: a width of 64 gives 128 / 5 = 25,
    // whereas 2 / 5 alone would be 0.
    const vec2i size = arrow.GetSize();
    return recti(controller.GetCursorPoint(), size.x * 2 / 5, size.y * 2 / 5);
}

}  // namespace

// --- Set-up

CLabelMgr::CLabelMgr(CSceneMgr& scene, CRenderer& renderer)
    : m_renderer(renderer), m_scene(scene), m_painter(renderer) {
    SetDpi(scene.GetDisplayDpi());
}

void CLabelMgr::SetDpi(const vec2i& dpi) {
    m_dpi = std::max({dpi.x, dpi.y, kLeastDpi});
}

// The font scale is read at the call: a width of 20 becomes 30 at 1.5 and stays 30 until the
// metrics are set again. The anchor is rounded but not scaled.
void CLabelMgr::SetSymbolMetrics(const TSymbolMetrics& symbols) {
    const auto scale = [this](const z48Api::TScreenSize& size) {
        return vec2i(z48Saturate<int32_t>(static_cast<float>(size.width) * m_renderer.GetFontScale()),
                     z48Saturate<int32_t>(static_cast<float>(size.height) * m_renderer.GetFontScale()));
    };
    m_symbolSizes = {.symbol = scale(symbols.small),
                     .pin = scale(symbols.large),
                     .anchor = {z48Round<int32_t>(symbols.anchorX), z48Round<int32_t>(symbols.anchorY)}};
}

// --- Where labels may stand

// Names stand to the right of their points, so those far out on the left still show.
void CLabelMgr::UpdateViewRect() {
    // The scale is rounded first: at 1.4 the margins are 20 and 150 pixels, at 1.6 they are 40 and
    // 300. The area is stored, so this must run again after the screen rectangle or the scale has
    // changed.
    constexpr int32_t kReachLeft = 150, kReach = 20;
    const int32_t scale = z48Round<int32_t>(m_renderer.GetScale());
    m_view->pointArea = Grown(m_view->screen, kReach * scale);
    m_view->pointArea.minX = m_view->screen.minX - kReachLeft * scale;
}

// The point is overwritten even when the answer is false. A second call with the same variable
// would project a pixel as if it were a place on the map.
bool CLabelMgr::IsInViewRect(vec2i& point) const {
    point = m_renderer.WorldToScreen(point);
    return m_view->pointArea.Contains(point);
}

bool CLabelMgr::IsNearScreen(vec2i& point) const {
    constexpr vec2i kReach = {250, 40};
    const int32_t scale = z48Round<int32_t>(m_renderer.GetScale());
    recti area = m_view->screen;
    area.Inflate(kReach.x * scale, kReach.y * scale);
    point = m_renderer.WorldToScreen(point);
    return area.Contains(point);
}

void CLabelMgr::SetFilterText(z48PWTextRef street) {
    constexpr std::u16string_view kBlanks = u" \t\r\n\u200E\u200F";
    std::u16string_view name = street.View();
    // For a name of blanks alone find_first_not_of gives npos, which min turns into the full
    // length, so the name becomes empty. In the next line npos + 1 wraps to 0, and nothing more is
    // removed.
    name.remove_prefix(std::min(name.find_first_not_of(kBlanks), name.size()));
    name.remove_suffix(name.size() - (name.find_last_not_of(kBlanks) + 1));
    if (name == m_currentStreet.View()) return;
    m_currentStreet.Assign(name);
    // The street is kept once for all views, so each view's cache has to learn of the change.
    for (CSceneView* view : m_scene.GetSceneMgr().GetViews()) view->labels.cache.Disturb();
}

// --- Collecting

bool CLabelMgr::IsViewReady() const {
    const CMapController* const controller = m_scene.GetSceneMgr().GetController();
    return controller && controller->HasViewpoint();
}

void CLabelMgr::CollectLabels() {
    if (!IsViewReady()) return ClearLabels();
    FollowLanguage();
    ForgetPlacesAfterJump();
    m_view->needsCollection = true;
    const CMapController& controller = *m_scene.GetSceneMgr().GetController();
    const float altitude = controller.GetCameraAltitude();
    m_collector.CollectLabels(m_view->candidates,
                              {.streetNames = m_streetNames,
                               .symbolSize = CheckDisplayMode() ? m_symbolSizes.pin : m_symbolSizes.symbol,
                               .hasZoomedIn = altitude < m_view->cache.GetSight().altitude - kSameAltitude});
    m_view->needsCollection = false;
    // A landmark that is put on a map that stands still must not give way to the names that were there first.
    const bool standsStill =
        m_scene.IsAtRest() && controller.GetCamera().GetPositionFixed() == m_view->cache.GetSight().position;
    if (standsStill && m_collector.HasFoundNewOwned()) ClearLabelCache();
}

void CLabelMgr::FollowLanguage() {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    const std::array languages = {scene.GetLanguage(), scene.GetUILanguage()};
    // Stores the new pair and compares the old one in a single step. The pair is kept per view, so
    // each view drops its texts at its own next collection.
    if (std::exchange(m_view->languages, languages) != languages) ClearLabels();
}

void CLabelMgr::ForgetPlacesAfterJump() {
    if (!m_view->cache.HasJumped(*m_scene.GetSceneMgr().GetController(), m_scene.IsAtRest())) return;
    for (const auto& label : m_view->candidates.GetAll()) label->ForgetPlace();
    ClearLabelCache();
}

// What has arrived late may be more important than what has taken its room.
void CLabelMgr::SetViewComplete(bool isComplete) {
    // Only a view that is incomplete at rest is noted as waiting. If it is then complete and still
    // at rest, the cache is cleared once, as the next call finds the note gone. A call made while
    // the view moves resets the note, and nothing is cleared.
    const bool hasWaited = std::exchange(m_view->waitsForTiles, !isComplete && m_scene.IsAtRest());
    if (hasWaited && isComplete && m_scene.IsAtRest()) ClearLabelCache();
}

void CLabelMgr::ClearLabels() {
    m_view->candidates.RemoveIf([this](const CLabel& label) {
        m_collector.ReleaseWorldLabel(label.key);
        return true;
    });
    m_view->needsCollection = true;
    ClearLabelCache();
}

void CLabelMgr::RemoveSpecialLabels() {
    m_view->candidates.RemoveIf([this](const CLabel& label) {
        m_collector.ReleaseWorldLabel(label.key);
        return IsWorldKind(label.kind);
    });
    m_view->needsCollection = true;
}

// Those that are still wanted come again with the next collection, and find the room that they have left.
template <class IsOfKind>
void CLabelMgr::RemoveFromAllViews(IsOfKind isOfKind) {
    // Candidates and placed labels are separate lists: a label that is still placed would be
    // painted even with its candidate gone, so both are cleaned. Disturb asks for a new placement
    // without the Invalidate that would cost the others their places.
    for (CSceneView* view : m_scene.GetSceneMgr().GetViews()) {
        TLabelViewState& labels = view->labels;
        labels.candidates.RemoveIf([&](const CLabel& label) { return isOfKind(label.kind); });
        labels.cache.GetPlaced().RemoveIf([&](const CPlacedLabels::TLabel& label) { return isOfKind(label.kind); });
        labels.cache.Disturb();
        labels.needsCollection = true;
    }
}

void CLabelMgr::RemoveOwnedLabels() {
    RemoveFromAllViews([](ELabelKind kind) { return IsOwnedKind(kind) && kind != ELabelKind::RoadBlock; });
}

void CLabelMgr::RemoveRoadBlockLabels() {
    RemoveFromAllViews([](ELabelKind kind) { return kind == ELabelKind::RoadBlock; });
}

CNodeLabel* CLabelMgr::FindPoiLabelBySource(const CNodData& node) const {
    for (const auto& label : m_view->candidates.GetAll()) {
        auto* const poi = IsPoiKind(label->kind) ? static_cast<CNodeLabel*>(label.get()) : nullptr;
        if (poi && poi->node == &node) return poi;
    }
    return nullptr;
}

bool CLabelMgr::IsDrawn(const TOwnedPoi& poi) const {
    using enum ELabelKind;
    // The kind goes into the key and is not known here, so each of the four keys is tried. An
    // owned kind that is missing from this list would be reported as not drawn.
    return std::ranges::any_of(std::array{Extension, StoreLandmark, Landmark, RoadBlock}, [&](ELabelKind kind) {
        const CLabel* const label = m_view->candidates.Find(CLabelCollector::GetOwnedKey(kind, poi));
        return label && label->WasDrawn();
    });
}

// --- Placing and painting

void CLabelMgr::Draw(bool streetPass, bool areaPass) {
    if (!IsViewReady()) return;
    if (m_view->needsCollection) CollectLabels();
    CLabelCache& cache = m_view->cache;
    if (m_view->candidates.TakeChanges()) cache.Disturb();
    const CLabelCache::TSight sight = GetSight(streetPass, areaPass);
    GatherReservedRoom();
    // A selected symbol changes its size from frame to frame, so a selection forces a placement
    // each time. The reserved boxes must be complete by now, since IsSettled is given them too.
    if (sight.selection || !cache.IsSettled(sight, m_reserved)) PlaceLabels(sight);
    m_view->heldNames.EndFrame();
    m_painter.DrawCachedLabels(cache.GetPlaced(), CLabelPainter::ELayer::Usual);
    if (m_scene.IsRouteRankingActive()) DrawRouteMarkers();
}

void CLabelMgr::DrawDeferredPois() {
    // Paints from the same placed labels as Draw and places none itself, so it must follow Draw in
    // the frame.
    if (IsViewReady()) m_painter.DrawCachedLabels(GetPlacedLabels(), CLabelPainter::ELayer::OnTop);
}

CLabelCache::TSight CLabelMgr::GetSight(bool streetPass, bool areaPass) const {
    constexpr float kLargestTurn = 1.5f;  // degrees from frame to frame
    const CMapController& controller = *m_scene.GetSceneMgr().GetController();
    const C3DCamera& camera = controller.GetCamera();
    const std::optional<TLabelSelection> selection = m_scene.GetSelection();
    const CRouteTurnArrow* const arrow = m_scene.GetRouteObstacle();

    TLabelConditions conditions = m_scene.GetConditions(m_view->screen);
    // In spite of its const, GetSight opens the frame of the held names here, so it must run once
    // per Draw, before EndFrame. Whether the view is pinched has to be known first;
    // IsHeldByFingers is asked only afterwards.
    m_view->heldNames.BeginFrame(controller.IsAnimationActive(), conditions.isPinched);
    conditions.holdsNames = m_view->heldNames.IsHeldByFingers();
    // A view that has come to rest may not be drawn again: it must not wait for the next frame.
    const float turn = std::remainder(controller.GetHeading() - m_view->cache.GetSight().angles.y, 360.0f);
    // The remainder takes the short way round: from 359 to 1 degree the difference of -358 becomes
    // 2, a jump for a moving view; from 359.5 to 0.5 it is 1 and no jump.
    conditions.hasHeadingJumped = !m_scene.IsAtRest() && std::abs(turn) > kLargestTurn;
    // Draw decides by this and m_reserved whether to place again. Whatever else comes to influence
    // placement belongs in here, or has to disturb the cache as SetFilterText does.
    return {.conditions = conditions,
            .position = camera.GetPositionFixed(),
            .angles = camera.GetAngles(),
            .placeAtCorner = controller.GetGroundPoint({0, conditions.viewport.y}),
            .altitude = controller.GetCameraAltitude(),
            .longitudeScale = camera.GetLongitudeScale(),
            .dpi = m_dpi,
            .fontScale = m_renderer.GetFontScale(),
            .isAtRest = m_scene.IsAtRest(),
            .streetPass = streetPass,
            .areaPass = areaPass,
            .inPins = CheckDisplayMode(),
            .holdsNames = m_view->heldNames.IsHolding(),
            .turnArrow = arrow ? arrow->GetBox() : recti(),
            .overlays = m_scene.GetOverlayBoxes(),
            .selection = selection ? std::optional(selection->id) : std::nullopt};
}

void CLabelMgr::GatherReservedRoom() {
    // Adds to what KeepLabelsAway has left there. Without PrepareFrame in between, a second Draw
    // would enter the same boxes twice.
    m_reserved.insert(m_reserved.end(), m_view->noLabelRects.begin(), m_view->noLabelRects.end());
    if (const std::optional<recti> box = m_scene.GetOwner().GetFeatureBox(z48Api::IMapPreferences::EMRF_Fps))
        m_reserved.push_back(*box);
}

void CLabelMgr::PlaceLabels(const CLabelCache::TSight& sight) {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    CLabelCache& cache = m_view->cache;
    cache.Begin(sight, m_reserved, *scene.GetController(), scene.GetCurrentMap());
    // Must come before the cached labels register their room, or those that are let go would still
    // block the spot for their successors.
    ReleaseChangedSymbols(sight);
    if (!ClearRoom(sight.conditions)) return;  // all would find room, one over the other
    // Labels that stay take their room first, in the raster that ClearRoom has just emptied; the
    // placer gives out the rest.
    cache.RegisterCachedLabels(m_room);

    CLabelFrame frame = MakeFrame(sight.conditions, cache.GetPlaced());
    frame.countryStyle = GetCountryStyle(m_scene.GetCountryInView());
    frame.currentStreet = m_currentStreet;
    if (const CQTMapMgr* const map = scene.GetCurrentMap()) frame.oneWayArrows = map->GetArrowBoxes();
    m_placer.Place(frame, *m_view, m_symbolSizes);
    cache.End();
}

// A selected one changes its size from frame to frame. One that the edge cuts could not be placed again, and its owner
// may only have lost sight of it: it stays as it is.
void CLabelMgr::ReleaseChangedSymbols(const CLabelCache::TSight& sight) {
    m_view->cache.GetPlaced().RemoveIf([&](const CPlacedLabels::TLabel& label) {
        const ELabelKind kind = label.source.kind;
        if (!IsPoiKind(kind) && !IsOwnedKind(kind) && kind != ELabelKind::Waypoint) return false;
        const CLabel* const source = m_view->candidates.Find(label.source);
        if (source && sight.selection && GetSelectionId(*source) == *sight.selection) return true;
        // With its candidate gone, an owned symbol counts as changed, while a POI or a waypoint
        // stays as it is.
        const bool hasChanged = source ? source->GetLook() != label.look : IsOwnedKind(kind);
        return hasChanged && sight.conditions.screen.Contains(label.bounds);
    });
}

bool CLabelMgr::ClearRoom(const TLabelConditions& conditions) {
    if (!m_room.raster.Resize(m_renderer.GetViewportRect(), m_renderer.GetScale())) return false;
    m_room.raster.SetScale(m_renderer.GetScale());
    m_room.raster.Clear();
    for (CLabelNameStore* names : {&m_room.placeNames, &m_room.streetNames}) {
        names->Clear();
        names->SetDistances(conditions.scale, conditions.viewport.x, conditions.viewport.y);
    }
    m_scene.AddRouteObstacle(m_room.raster, m_routePixels);
    m_room.raster.MarkRect(GetVehiclePlace(m_scene.GetSceneMgr()));
    // Tests look at every few rows only. What they miss must still be outside.
    const auto sampleStep = z48Saturate<int32_t>(4 * m_renderer.GetScale()) + 1;
    // Each box is a copy, so m_reserved stays as gathered. It is clipped before it grows: one that
    // lies beyond the raster drops out instead of reaching in with its margin. At a scale of 2 the
    // margin is 4 * 2 + 1 = 9 pixels.
    for (recti box : m_reserved) {
        if (box.Intersect(m_room.raster.GetArea()) && !box.IsDegenerate())
            m_room.raster.MarkRect(Grown(box, sampleStep));
    }
    return true;
}

CLabelFrame CLabelMgr::MakeFrame(const TLabelConditions& conditions, CPlacedLabels& placed) {
    const CSceneMgr& scene = m_scene.GetSceneMgr();
    const TLabelStyles styles = {*scene.GetLayerMgr(), m_dpi, m_renderer.GetFontScale()};
    return {conditions, m_renderer, *scene.GetController(), styles, m_room, placed};
}

// The nearer camera's balloon lies on top.
void CLabelMgr::DrawRouteMarkers() {
    constexpr int32_t kBalloonIcon = 114, kNoDistance = 0;
    const z48Api::IconImpl balloon(kBalloonIcon);
    for (const TOwnedPoi::EAlarm alarm : {TOwnedPoi::EAlarm::SecondNearest, TOwnedPoi::EAlarm::Nearest}) {
        const CExtensionLabel* last = nullptr;
        for (const auto& label : m_view->candidates.GetAll()) {
            const auto* const owned = IsOwnedKind(label->kind) ? static_cast<CExtensionLabel*>(label.get()) : nullptr;
            // There is no break, so the last match in the list wins.
            if (owned && owned->poi.alarm == alarm) last = owned;
        }
        if (!last) continue;
        m_renderer.Set2DProjection(true);
        // Runs at the end of each pass of the loop. It is set up after the continue above, so a
        // pass without a label switches nothing back.
        const z48PScopeExit restore([this] { m_renderer.Set2DProjection(false); });
        m_renderer.DrawPointBalloon(m_renderer.WorldToScreen(*last->position), &last->poi.icon, &balloon,
                                    alarm == TOwnedPoi::EAlarm::Nearest ? last->poi.alarmDistance : kNoDistance);
    }
}

// --- For others who draw symbols

bool CLabelMgr::DrawPoi(const PoiDrawStructure& poi) {
    m_singleSymbol.Clear();
    CLabelFrame frame = MakeFrame(m_scene.GetConditions(m_view->screen), m_singleSymbol);
    frame.SetCurrentKind(ELabelKind::Landmark);
    PoiDrawStructure alone = poi;
    // Without the raster it neither needs free room nor takes any from the labels. It must not be
    // on top either, because only the usual layer is painted below.
    alone.usesRaster = alone.isOnTop = false;
    const bool isDrawn = CPoiSymbols(m_scene, frame, m_symbolSizes).DrawPoi(alone).isDrawn;
    m_painter.DrawCachedLabels(m_singleSymbol, CLabelPainter::ELayer::Usual);
    return isDrawn;
}

CPoiSymbols::TResult CLabelMgr::GetPoiBox(const PoiDrawStructure& poi) {
    CLabelFrame frame = MakeFrame(m_scene.GetConditions(m_view->screen), m_singleSymbol);
    return CPoiSymbols(m_scene, frame, m_symbolSizes).GetBox(poi);
}

std::optional<recti> CLabelMgr::GetPoiBox(const TOwnedPoi& poi) {
    // Described by the same function that PlaceOwned uses, so that the box follows the icon on the
    // map.
    const CPoiSymbols::TResult symbol = GetPoiBox(DescribeOwnedPoi(poi, *m_scene.GetSceneMgr().GetLayerMgr()));
    return symbol.isDrawn ? std::optional(symbol.box) : std::nullopt;
}

int32_t CLabelMgr::GetSymbolSizeAtRow(int32_t row, int32_t layerSize) {
    CLabelFrame frame = MakeFrame(m_scene.GetConditions(m_view->screen), m_singleSymbol);
    return CPoiSymbols(m_scene, frame, m_symbolSizes).GetSymbolSizeAtRow(row, layerSize);
}

void CLabelMgr::DrawIcon(int32_t icon, const recti& box) {
    m_painter.GetAtlas().Draw(z48Api::IconImpl(icon), box.GetSize(), box);
}
