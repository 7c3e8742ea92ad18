/*
 * Culls and renders a map for the active view, and answers what the map asks in the process.
 * Cull() hands this object to the map, then notes in the view what was found, such as whether all
 * tiles are there. Render() gathers the settings of one frame. The queries read the controller,
 * the layers and the labels anew each time and keep nothing but the line offsets. An active view
 * with its controller and managers must exist, as they are used without a check.
 */
#include "Engine/Managers/Scene/SceneMapView.h"

#include <cmath>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/QTMap/MapPainter.h"
#include "Platform/Core/Edition.h"

using enum z48Api::ILayerManager::EGroup;
using ELine = CLayerMgr::ELine;

const CMapController& CSceneMapView::GetController() const {
    return *m_scene.GetController();
}

const CLayerMgr& CSceneMapView::GetLayers() const {
    return *m_scene.GetLayerMgr();
}

bool CSceneMapView::IsOnline() const {
    return m_scene.GetEngine().IsOnline();
}

// --- The frame

bool CSceneMapView::Cull(CQTMapMgr& map) {
    // From farther away the streets of a large city are too many to be named.
    constexpr uint32_t kMostRoadBytes = 500000;
    // The last level at which the limit on road bytes applies. With 600000 bytes there are no
    // street names at level 97, but there are at 98. With 400000 bytes they are allowed at every
    // level.
    constexpr int32_t kLastCityLevel = 97;
    CLabelMgr& labels = *m_scene.GetLabelMgr();
    // Has to come before the culling, during which IsPointVisible() tests places against this
    // rectangle.
    if (GetController().IsTopDown()) labels.UpdateViewRect();
    bool isComplete = false;
    map.Culling(*this, *this, isComplete);
    const CSceneBuildings& buildings = m_scene.GetExtensions().GetBuildings();
    // The buildings are culled even when the tiles were not complete, because &= evaluates its
    // right side in any case. The result is true only if both parts are complete.
    isComplete &= map.CullBuildings(buildings.GetSight(), *this);
    CSceneView& view = *m_scene.GetView();
    // Cleared only after the culling, because MayPreloadMinorRoads() reads it. Cleared earlier, a
    // jump of the zoom would go unnoticed.
    view.hasZoomJumped = false;
    // Kept for the next frame, where it lets MayPreloadMinorRoads() go on while the view moves.
    view.preloadsMinorRoads = map.PreloadsMinorRoads();
    // Missing buildings make the data incomplete only if their layer is visible.
    view.hasAllTiles = map.IsVisibleDataComplete(buildings.IsBuildingLayerVisible());
    labels.SetStreetNameSwitch(map.GetLargestRoads() < kMostRoadBytes ||
                               GetController().GetZoomLevel() > kLastCityLevel);
    return isComplete;
}

bool CSceneMapView::Render(CQTMapMgr& map) {
    CMapController& controller = *m_scene.GetController();
    // Missing tiles are marked only when online, and then only if the edition wants it. Offline,
    // CanRequestTiles() would let none be fetched.
    return map.Render({
        .view = *this,
        .layers = GetLayers(),
        .shading = controller.GetShading(),
        .fadeLevel = m_scene.GetEngine().GetFadeLevel(),
        .isOverImagery = m_scene.GetWorldMap().IsSatelliteShown(),
        .hasRailwaysAboveRoads = m_scene.GetViewOwner()->GetAreaPrePass(),
        .isMoving = !m_scene.IsViewAtRest(),
        .allowsFastLinks = AllowsFastLinks(),
        .marksMissingTiles = IsOnline() && z48Platform::GetEdition().marksMissingTiles,
        .visibleBox = controller.GetVisibleRect(),
        .isTopDown = controller.IsTopDown(),
    });
}

// Both limits are included: level 104 at a pitch of 45 still allows fast links, level 105 or a
// steeper pitch does not. Zooming alone is not among the movements that count.
bool CSceneMapView::AllowsFastLinks() const {
    constexpr int32_t kNearestLevel = 104;
    constexpr float kSteepestPitch = 45;
    const CViewGestures& gestures = m_scene.GetView()->gestures;
    const CMapController& controller = GetController();
    const bool glides = gestures.IsActive(EViewAction::Move) || gestures.IsActive(EViewAction::Camera) ||
                        gestures.IsDragged() || controller.IsAnimationKind2Active();
    return glides && controller.GetZoomLevel() <= kNearestLevel && controller.GetPitch() <= kSteepestPitch;
}

// --- Tiles

uint32_t CSceneMapView::GetTileLevel() const {
    return GetController().GetTileLevel();
}

// Nothing is requested while the view moves, since those tiles might be out of sight before they
// arrive.
bool CSceneMapView::CanRequestTiles() const {
    return m_scene.IsViewAtRest() && IsOnline();
}

bool CSceneMapView::IsPaced() const {
    return m_scene.GetView()->isPaced;
}

bool CSceneMapView::ShowsBuildings() const {
    return GetLayers().IsLayerInZoomRange(eAreas, eBuildings);
}

// Once they are there they stay while the view moves.
bool CSceneMapView::MayPreloadMinorRoads() const {
    // This level is still too far away, so minor roads are preloaded from 92 on. In addition the
    // view must be at rest, have just jumped in zoom, or have been preloading already.
    constexpr int32_t kLastFarLevel = 91;
    return (m_scene.IsViewAtRest() || m_scene.GetView()->hasZoomJumped || m_scene.GetView()->preloadsMinorRoads) &&
           GetController().GetZoomLevel() > kLastFarLevel;
}

bool CSceneMapView::IsTileInUse(uint32_t mapId, TTileId tile) const {
    return m_scene.IsTileInUseInBackground(mapId, tile);
}

// --- Where things lie

bool CSceneMapView::IsRectVisible(const recti& box) const {
    return GetController().IsRectVisible(box);
}

bool CSceneMapView::IsPointInView(const vec2i& point) const {
    return GetController().IsPointVisible(point);
}

// The name of a place may reach into the screen from outside.
bool CSceneMapView::IsPointVisible(const vec2i& point, bool isPlace) const {
    // The label manager's rectangle is brought up to date only for the top-down view. In any other
    // view a place is tested like an ordinary point.
    if (!isPlace || !GetController().IsTopDown()) return IsPointInView(point);
    // IsInViewRect() gets a copy, so the caller's point stays as it is.
    vec2i pixel = point;
    return m_scene.GetLabelMgr()->IsInViewRect(pixel);
}

// Without tile bands nothing lies beyond one, so the answer is false. The two methods below follow
// the same rule.
bool CSceneMapView::IsRectBeyondBand(uint32_t levels, const recti& rect) const {
    return GetController().UsesTileBands() && GetController().GetTileDisplay().IsRectBeyondBand(levels, rect);
}

bool CSceneMapView::IsRectBeyondNear(const recti& rect) const {
    return GetController().UsesTileBands() && GetController().GetTileDisplay().IsRectBeyondNear(rect);
}

bool CSceneMapView::IsPointBeyondNear(const vec2i& point) const {
    return GetController().UsesTileBands() && GetController().GetTileDisplay().IsPointBeyondNear(point);
}

TOutlineForm CSceneMapView::GetOutlineForm(const recti& box) const {
    constexpr int32_t kQuarter = 1, kHalf = 2;  // of the depth of the view
    const CTileDisplayController& bands = GetController().GetTileDisplay();
    // A box that is not beyond the near cut keeps the default form, and so does every box when
    // there are no bands. Farther away the outline is reduced, and beyond the far cut it is drawn
    // straight.
    if (!GetController().UsesTileBands() || !bands.IsRectBeyondNearCut(box, kQuarter)) return {};
    return {bands.IsRectBeyondFarCut(box, kHalf) ? ELineDetail::Straight : ELineDetail::Reduced};
}

float CSceneMapView::GetCameraAltitude() const {
    return GetController().GetCameraAltitude();
}

float CSceneMapView::GetScaleAtRow(int32_t row) const {
    constexpr float kSize = 100;  // of a thing on the map
    const CMapController& controller = GetController();
    // 0 at the top row and 1 at the bottom. The height counts as at least 1, so a view without a
    // size causes no division by zero. With scales of 0.5 at the top and 1.5 at the bottom, row
    // 400 of 800 has a share of 0.5 and gives 100 * 1.0 = 100.
    const float share = static_cast<float>(row) / static_cast<float>(std::max(m_scene.GetView()->size.y, 1));
    return kSize * std::lerp(controller.GetTopScreenScale(), controller.GetBottomScreenScale(), share);
}

// --- What is shown

bool CSceneMapView::IsRoadClassVisible(size_t roadClass) const {
    // A class that the map preloads counts as visible even while its layer is hidden, or it would
    // be left out and never be ready in advance. Without a map the layer alone decides.
    const CQTMapMgr* const map = m_scene.GetCurrentMap();
    return GetLayers().GetLayerVisibility(eRoads, static_cast<uint32_t>(roadClass)) ||
           (map && map->PreloadsRoadClass(roadClass));
}

bool CSceneMapView::IsAreaTypeVisible(uint32_t type) const {
    return GetLayers().GetLayerVisibility(eAreas, type);
}

bool CSceneMapView::IsCategoryVisible(uint32_t type, uint8_t category) const {
    ELayerGroup group = eCities;
    // Stays at this value when the type belongs to no layer, and such a type is hidden. The group
    // set above is used only once a layer has been found.
    uint32_t layer = UINT32_MAX;
    CLayerMgr::GetLayerFromMapNode(type, group, layer, 0);
    return layer != UINT32_MAX && GetLayers().GetLayerVisibility(group, layer, category);
}

z48PWTextRef CSceneMapView::GetPoiFilter() const {
    return m_scene.GetViewOwner()->GetPoiNameFilter();
}

// Unless the owner wants only what lies along the route, every point passes and the routes are not
// asked.
bool CSceneMapView::IsNearShownRoute(const vec2i& point) const {
    return !m_scene.GetViewOwner()->GetPoisAlongRouteOnly() || m_scene.GetRoutes().IsNearCurrentRoute(point);
}

bool CSceneMapView::IsWorldView() const {
    return m_scene.IsGlobeShown();
}

// The globe shows no roads.
bool CSceneMapView::IsLinkInWorldView(const CLink&, size_t) const {
    return false;
}

// --- How it is drawn

float CSceneMapView::GetBorderWidth(uint32_t type) const {
    return GetLayers().GetScaledLineWidth(eAreas, type, ELine::Inner);
}

// In map units, so that the dashes keep their length on the screen at any zoom. At 96 dpi and 2
// units per pixel this is 20 * 2 = 40, on a coarser screen 10 * 2 = 20.
float CSceneMapView::GetDashLength() const {
    constexpr int32_t kFineScreenDpi = 96;
    const float pixels = m_scene.GetRenderer()->GetVerticalDpi() >= kFineScreenDpi ? 20 : 10;
    return pixels * GetController().GetCamera().GetOrigin().unitsPerPixel;
}

TRouteStyle CSceneMapView::GetRouteStyle() const {
    TRouteStyle style;
    GetLayers().GetLayerColor(eRoutes, eRoute, eColor1, style.innerColor);
    GetLayers().GetLayerColor(eRoutes, eRoute, eColor3, style.outerColor);
    style.width = GetLayers().GetScaledLineWidth(eRoutes, eRoute, ELine::Inner);
    style.outline = GetLayers().GetScaledLineWidth(eRoutes, eRoute, ELine::Outline);
    return style;
}

// The tables are made anew when the camera's scale has changed, which it does in steps.
CLineOffsets& CSceneMapView::GetLineOffsets() {
    // The scale is passed on at each call, so the offsets should be fetched anew for each use. The
    // reference leads to the one set that this object owns, which a later call may change.
    m_offsets.SetLongitudeScale(GetController().GetCamera().GetOrigin().longitudeScale);
    return m_offsets;
}

CRenderer& CSceneMapView::GetRenderer() {
    return *m_scene.GetRenderer();
}

void CSceneMapView::KeepLabelsAway(const recti& box) {
    m_scene.GetLabelMgr()->KeepLabelsAway(box);
}

void CSceneMapView::DrawIcon(int32_t icon, const recti& box) {
    m_scene.GetLabelMgr()->DrawIcon(icon, box);
}
