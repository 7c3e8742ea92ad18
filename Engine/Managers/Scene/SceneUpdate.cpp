// What has to be brought up to date before the view is drawn?
#include <utility>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/BuildingRenderer.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Graphics/Sky.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMapView.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/Managers/Scene/SceneWorld.h"
#include "Engine/MapRes/Paths.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Edition.h"

void CSceneMgr::RequestUpdate(uint32_t what) {
    if (m_view) m_view->RequestUpdate(what);
}

void CSceneMgr::RequestUpdateOfAllViews(uint32_t what) {
    for (CSceneView* view : m_views) view->RequestUpdate(what);
}

bool CSceneMgr::Update(bool isPaced) {
    // Without a view nothing is left to do, which counts as complete.
    if (!m_view) return true;
    m_view->isPaced = isPaced;
    // A full update takes precedence over a light one that is pending as well.
    if (m_view->pendingUpdates & SU_FULL) {
        m_view->isComplete = UpdateScene();
        m_view->SetDrawLevel(EDrawLevel::Full);
    } else if (m_view->pendingUpdates & SU_LIGHT) {
        UpdateNavigation(true);
        // During a gesture or an animation the draw level stays as it was.
        if (IsViewAtRest()) m_view->SetDrawLevel(EDrawLevel::Light);
    }
    m_view->isPaced = false;
    // Also drops what was requested during the update. A request for the next frame, like the one
    // for further tiles below, must therefore come after this line.
    m_view->pendingUpdates = 0;
    m_view->redraw = m_view->controller->IsDirty();
    const bool showsTiles = m_currentMap && m_view->isContentShown && !IsGlobeShown();
    if (showsTiles && m_currentMap->HasMoreToLoad()) m_view->RequestUpdate(SU_ALL);
    m_routes->ReportAnimation();
    // After a light update this is still the result of the last full one.
    return m_view->isComplete;
}

bool CSceneMgr::UpdateScene() {
    // Comes first, so that layer visibility fits the camera before anything is culled.
    OnCameraChanged(false);
    if (IsGlobeShown()) m_light->UpdateSun(m_view->controller->GetScreenCentreGround());
    bool isComplete = UpdateWorldMap();
    if (!IsGlobeShown()) {
        m_routes->CullRoutes();
        // The &= doesn't short-circuit: the map content is updated even when the world map is
        // incomplete.
        isComplete &= UpdateMapContent();
        m_extensions->GetManager().LoadVisibleItems();
        UpdateNavigation(false);
    }
    m_labels->SetViewComplete(isComplete);
    m_labels->CollectLabels();
    m_extensions->GetManager().Purge(false);
    UpdateSky();
    return isComplete;
}

bool CSceneMgr::UpdateMapContent() {
    const bool isOnline = m_engine.IsOnline();
    // Offline, a pending map doesn't keep the view from being complete.
    const bool hasMap = !isOnline || !m_view->owner.HasPendingMap();
    if (!m_currentMap) return hasMap;
    if (!m_view->isContentShown) UpdateContentVisibility();  // its coarsest tiles may have come
    // Asks for the flag again, as UpdateContentVisibility may just have changed it. Hidden content
    // isn't culled; it is complete once the coarsest tiles are there.
    const bool hasTiles = m_view->isContentShown ? CullCurrentMap() : m_currentMap->AreTopTilesLoaded();
    if (!hasTiles && !m_view->isContentShown) m_currentMap->RequestTopTiles();  // the server may have refused them
    return hasMap && hasTiles;
}

// A map has one list of what is visible, which another view may have taken since. Blocked roads are part of it.
void CSceneMgr::RestoreVisibleTiles() {
    if (m_culledView == m_view) return;
    CullCurrentMap();
    m_extensions->GetManager().LoadVisibleItems();
}

bool CSceneMgr::CullCurrentMap() {
    // Null while the list is rebuilt, so that LoadRemainingRoads does nothing if it is called
    // meanwhile. The view is entered again only when its tiles match the list.
    m_culledView = nullptr;
    m_labels->RemoveStaleLabels();
    const bool isComplete = m_mapView->Cull(*m_currentMap);
    // The view keeps ids of its own, because culling for another view replaces the map's list.
    // CSceneView::IsTileInUse does a binary search in them, so the nodes have to come in ascending
    // order of id.
    m_view->m_tiles.clear();
    for (const CQTreeNode* node : m_currentMap->GetVisibleNodes()) m_view->m_tiles.push_back(node->id);
    m_culledView = m_view;
    return isComplete;
}

// --- The camera

void CSceneMgr::OnCameraChanged(bool force) {
    if (!m_view) return;
    const float altitude = m_view->controller->GetCameraAltitude();
    GetLayerMgr()->SetLineWidthZoomStep(altitude);
    // Points of interest go by the scale, which is known only when the controller has been brought up to date.
    const float scale = m_view->controller->GetBottomScreenScale();
    const bool hasOtherScale = std::exchange(m_view->layersScale, scale) != scale;
    // The altitude is exchanged in the first operand and the scale in a statement of its own, so
    // both are stored every time. Behind an operand that is already true, the exchange would be
    // skipped and the old altitude would look like a change at the next call.
    if (std::exchange(m_view->layersAltitude, altitude) != altitude || hasOtherScale || force) UpdateVisibility();
}

void CSceneMgr::OnViewResized() {
    UpdateCursor(true);
    OnCameraChanged(true);
    RequestUpdate(SU_ALL);
}

void CSceneMgr::UpdateVisibility() {
    if (!m_view) return;
    const float altitude = m_view->controller->GetCameraAltitude();
    GetLayerMgr()->UpdateVisibility(altitude, !IsPerspectiveCamera());
    m_extensions->UpdateVisibility(altitude);
    if (m_view->satelliteMode != 0) UpdateSatelliteVisibility();
}

void CSceneMgr::RefreshForAltitude() {
    // LoadRemainingRoads uses the current map without a test, so this guard has to stay in front
    // of it.
    if (!m_view || !m_currentMap || !m_view->isContentShown) return;
    UpdateVisibility();
    LoadRemainingRoads();
}

bool CSceneMgr::IsAnimationActive() const {
    return m_view && m_view->controller->IsAnimationActive();
}

bool CSceneMgr::IsPerspectiveCamera() const {
    return m_view && !m_view->controller->IsTopDown();
}

bool CSceneMgr::IsViewAtRest() const {
    return !m_view || m_view->IsAtRest();
}

// --- The world, or the map

bool CSceneMgr::IsMapContentWanted() const {
    if (z48Platform::GetEdition().showsMapFromAfar) return true;
    // The coarsest tiles must have come, or the world map would give way to a map with nothing to
    // draw.
    return m_view && m_view->controller->IsZoomedPastMapFit() && m_currentMap && m_currentMap->AreTopTilesLoaded();
}

void CSceneMgr::SetContentShown(bool shown) {
    if (!m_view || std::exchange(m_view->isContentShown, shown) == shown) return;
    m_labels->RemoveStaleLabels();
    // When content becomes visible, the next full update culls its tiles. Only hiding it gives up
    // the selection and the tiles.
    if (shown) return;
    m_view->infoTool->ClearSelection();
    ReleaseTiles(*m_view);
}

// The globe is always seen from straight above. A tilted view is laid flat for it, and is tilted again afterwards.
bool CSceneMgr::SetGlobeDetail(bool enteringGlobe) {
    // If the world map doesn't take the change, the camera and the remembered tilt stay untouched.
    if (!m_view || !GetWorldMap().SetGlobe(enteringGlobe)) return false;
    CMapController& controller = *m_view->controller;
    m_view->isGlobeWanted = enteringGlobe;
    if (!enteringGlobe) controller.GetCamera().UploadMatrices();  // the globe was drawn with its own
    // Set on entering only, and read again on leaving. A tilted view stores false and is laid
    // flat; on leaving it is still false, so the view is tilted again. A flat view stores true and
    // returns below both times. A switch under way counts as flat.
    if (enteringGlobe) m_view->wasFlatBeforeGlobe = !IsPerspectiveCamera() || controller.IsViewSwitchActive();
    if (m_view->wasFlatBeforeGlobe || controller.IsStartUpFlightActive()) return true;
    if (enteringGlobe) {
        controller.SwitchTo2D(false);
    } else if (!IsPerspectiveCamera()) {
        controller.ReturnTo3DFromGlobe();
    }
    GetRenderer()->GetBackBufferCopy().Restart();
    return true;
}

// --- The cursor

void CSceneMgr::SetCursorPos(const vec2i& pixel) {
    if (!m_view) return;
    m_view->cursor = pixel;
    // Update turns this into a redraw.
    m_view->controller->SetDirty();
}

void CSceneMgr::UpdateCursor(bool force) {
    // Unless forced, a cursor inside the viewport stays where it is.
    if (m_view && (force || !GetRenderer()->GetViewportRect().Contains(m_view->cursor)))
        SetCursorPos(GetScreenCentre());
}

vec2i CSceneMgr::GetScreenCentre() const {
    const recti viewport = GetRenderer()->GetViewportRect();
    // Uses the upper edges alone, which gives the middle of a viewport that starts at 0: 800 by
    // 480 gives 400, 240.
    return {viewport.maxX / 2, viewport.maxY / 2};
}

bool CSceneMgr::GetCursorWorldPos(vec2i& place, bool onGlobe) const {
    if (!m_view) return false;
    const CMapController& controller = *m_view->controller;
    if (!onGlobe || !IsGlobeShown()) return controller.GetCamera().TransformToWorld2D(m_view->cursor, place);
    const std::optional<vec2i> found = FindPlaceOnGlobe(m_view->cursor, controller.GetCentre());
    // On a miss the caller's place keeps its value.
    place = found.value_or(place);
    return found.has_value();
}

void CSceneMgr::CursorMove() {
    if (!m_view) return;
    if (m_view->gestures.IsDragged()) {
        m_view->infoTool->UpdateSelection();  // an empty one, so that the symbols of the last don't beat
        return;
    }
    if (IsGlobeShown()) return m_view->infoTool->ClearSelection();
    if (m_currentMap && m_view->isContentShown) RestoreVisibleTiles();
    Z48_LOG_UNLESS(m_view->infoTool->UpdateSelection(), "Infotool selection error");
    m_extensions->GetManager().Purge(false);
}

// --- The parts of the scene

bool CSceneMgr::IsGlobeShown() const {
    return GetWorldMap().IsGlobeShown();
}
std::optional<vec2i> CSceneMgr::FindPlaceOnGlobe(const vec2i& pixel, const vec2i& centre) const {
    return GetWorldMap().GetGlobe().FindPlace(pixel, centre);
}
bool CSceneMgr::UpdateWorldMap() {
    bool isComplete = true;
    // Update has to be the left operand: it sets isComplete, which is read only afterwards.
    return GetWorldMap().Update(isComplete) && isComplete;
}

void CSceneMgr::LoadRemainingRoads() {
    // The visible list must be that of this view, or roads would be loaded for another view's
    // tiles. A match also means that a map has been culled.
    if (m_culledView == m_view) m_currentMap->LoadRemainingRoads(*m_mapView);
}

void CSceneMgr::UpdateSky() {
    CSky& sky = *m_view->sky;
    // Bit 0 of the mode turns the haze off: modes 0 and 2 have it, 1 and 3 don't.
    sky.Update(m_view->controller->GetCamera(), {.isTilted = IsPerspectiveCamera(),
                                                 .hasHaze = !(m_view->satelliteMode & 1),
                                                 .isPrecise = m_engine.GetOwner().TrustsGraphicsLibrary()});
    // The label area is read after the sky has been updated for this camera.
    m_labels->SetScreenRect(sky.GetLabelArea());
}

void CSceneMgr::UpdateSatelliteVisibility() {
    GetWorldMap().GetSatelliteData().Update();
}

void CSceneMgr::UpdateNavigation(bool onlyWhatMoves) {
    m_vehicle->PrepareFrame();
    // A light update ends here; routes and paths wait for a full one.
    if (onlyWhatMoves) return;
    if (m_navigation) m_navigation->GetRouteDescription().Update();
    m_view->owner.GetPaths().CullPaths(*m_mapView);
    m_view->owner.GetPaths().AddWaypointRects(*m_mapView);
}
