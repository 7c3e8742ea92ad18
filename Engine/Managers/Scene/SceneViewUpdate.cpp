// What has to be brought up to date before a view is drawn?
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
#include "Engine/MapRes/Paths.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Edition.h"

bool CSceneView::Update(bool paced) {
    isPaced = paced;
    // The full update wins when both bits are set, as in SU_ALL, which is 3. SU_POSITION alone, 4,
    // enters neither branch and is only cleared below.
    if (pendingUpdates & SU_FULL) {
        isComplete = UpdateScene();
        SetDrawLevel(EDrawLevel::Full);
    } else if (pendingUpdates & SU_LIGHT) {
        m_scene.GetVehicle().PrepareFrame();
        // Light lets the copy of a still view stand in for the map, so a view that moves does not
        // ask for it.
        if (IsAtRest()) SetDrawLevel(EDrawLevel::Light);
    }
    isPaced = false;
    // Both fields are settled before the request below. Cleared after it, they would lose the bits
    // and the redraw that ask for the next portion of the map.
    pendingUpdates = 0;
    redraw = controller->IsDirty();
    const CQTMapMgr* const map = m_scene.GetCurrentMap();
    if (map && isContentShown && !m_scene.IsGlobeShown() && map->HasMoreToLoad()) RequestUpdate(SU_ALL);
    m_scene.GetRoutes().ReportAnimation();
    // After a light update this is still the answer of the last full one, since only UpdateScene
    // renews it.
    return isComplete;
}

bool CSceneView::UpdateScene() {
    CMapResExtMgr& mapExtensions = m_scene.GetExtensions().GetManager();
    CLabelMgr& labelMgr = *m_scene.GetLabelMgr();
    OnCameraChanged(false);
    if (m_scene.IsGlobeShown()) m_scene.GetSceneLight().UpdateSun(controller->GetScreenCentreGround());
    bool hasWorld = true;
    // The world counts as complete only when both the result and the flag filled by reference say
    // so.
    bool isAllThere = m_scene.GetWorldMap().Update(hasWorld) && hasWorld;
    if (!m_scene.IsGlobeShown()) {
        m_scene.GetRoutes().CullRoutes();
        // With &= the right side runs in any case. A short-circuiting && would leave the map
        // unculled as long as the world is incomplete.
        isAllThere &= UpdateMapContent();
        mapExtensions.LoadVisibleItems();
        UpdateNavigation();
    }
    // The label manager is told whether the data are complete before it collects, so that
    // CollectLabels works with the state of this frame and not of the last.
    labelMgr.SetViewComplete(isAllThere);
    labelMgr.CollectLabels();
    mapExtensions.Purge(false);
    UpdateSky();
    return isAllThere;
}

bool CSceneView::UpdateMapContent() {
    // A map that is still pending makes the view incomplete only online. Offline it does not count
    // as awaited.
    const bool hasMap = !m_scene.GetEngine().IsOnline() || !owner.HasPendingMap();
    CQTMapMgr* const map = m_scene.GetCurrentMap();
    if (!map) return hasMap;
    if (!isContentShown) UpdateContentVisibility();  // its coarsest tiles may have come
    // While only the world is shown nothing is culled, and the coarsest tiles are all that is
    // waited for.
    const bool hasTiles = isContentShown ? CullCurrentMap() : map->AreTopTilesLoaded();
    if (!hasTiles && !isContentShown) map->RequestTopTiles();  // the server may have refused them
    return hasMap && hasTiles;
}

// Blocked roads are part of what is visible.
void CSceneView::RestoreVisibleTiles() {
    // m_culledView names the view whose choice the map's list holds now. If it is this one, the
    // list can be used as it is.
    if (m_scene.m_culledView == this) return;
    CullCurrentMap();
    m_scene.GetExtensions().GetManager().LoadVisibleItems();
}

bool CSceneView::CullCurrentMap() {
    CQTMapMgr& map = *m_scene.GetCurrentMap();
    // The list belongs to nobody until the new choice is finished. If an exception ends the
    // culling halfway, the next RestoreVisibleTiles culls again instead of relying on half a list.
    m_scene.m_culledView = nullptr;
    m_scene.GetLabelMgr()->RemoveStaleLabels();
    const bool isWhole = m_scene.GetMapView().Cull(map);
    m_tiles.clear();
    // The ids are copied so that this view can still answer for its tiles after another has taken
    // the list. Nothing sorts them here, so the ascending order of m_tiles comes from the order of
    // the visible nodes.
    for (const CQTreeNode* node : map.GetVisibleNodes()) m_tiles.push_back(node->id);
    m_scene.m_culledView = this;
    return isWhole;
}

void CSceneView::UpdateNavigation() {
    m_scene.GetVehicle().PrepareFrame();
    if (CNavigationSys* const guidance = m_scene.GetNavigationSys()) guidance->GetRouteDescription().Update();
    owner.GetPaths().CullPaths(m_scene.GetMapView());
    owner.GetPaths().AddWaypointRects(m_scene.GetMapView());
}

void CSceneView::UpdateSky() {
    // Haze depends on the lowest bit of the mode alone: modes 0 and 2 have it, 1 and 3 do not.
    sky->Update(controller->GetCamera(), {.isTilted = !controller->IsTopDown(),
                                          .hasHaze = !(satelliteMode & 1),
                                          .isPrecise = m_scene.GetEngine().GetOwner().TrustsGraphicsLibrary()});
    m_scene.GetLabelMgr()->SetScreenRect(sky->GetLabelArea());
}

// --- The camera

void CSceneView::OnCameraChanged(bool force) {
    const float altitude = controller->GetCameraAltitude();
    owner.GetLayerMgr().SetLineWidthZoomStep(altitude);
    // Points of interest go by the scale, which is known only when the controller has been brought up to date.
    const float scale = controller->GetBottomScreenScale();
    // This exchange stands on its own line so that it always runs. Inside the || below it would be
    // skipped when the altitude has changed too, and the next call would find the old scale and
    // update everything once more.
    const bool hasOtherScale = std::exchange(layersScale, scale) != scale;
    if (std::exchange(layersAltitude, altitude) != altitude || hasOtherScale || force) UpdateVisibility();
}

void CSceneView::UpdateVisibility() {
    const float altitude = controller->GetCameraAltitude();
    owner.GetLayerMgr().UpdateVisibility(altitude, controller->IsTopDown());
    m_scene.GetExtensions().UpdateVisibility(altitude);
    if (satelliteMode != 0) m_scene.GetWorldMap().GetSatelliteData().Update();
}

void CSceneView::RefreshForAltitude() {
    if (!m_scene.GetCurrentMap() || !isContentShown) return;
    UpdateVisibility();
    LoadRemainingRoads();
}

void CSceneView::LoadRemainingRoads() {
    // CullCurrentMap sets m_culledView for the current map and SetCurrentMap clears it when the
    // map changes, so the map needs no test of its own here.
    if (m_scene.m_culledView == this) m_scene.GetCurrentMap()->LoadRemainingRoads(m_scene.GetMapView());
}

// --- The world, or the map

void CSceneView::UpdateContentVisibility() {
    CQTMapMgr* const map = m_scene.GetCurrentMap();
    // An edition that shows the map from afar sets this even without a map, so users of
    // isContentShown have to test the current map as well.
    SetContentShown(z48Platform::GetEdition().showsMapFromAfar ||
                    (controller->IsZoomedPastMapFit() && map && map->AreTopTilesLoaded()));
}

void CSceneView::SetContentShown(bool shown) {
    if (std::exchange(isContentShown, shown) == shown) return;
    m_scene.GetLabelMgr()->RemoveStaleLabels();
    if (shown) return;
    infoTool->ClearSelection();
    m_scene.ReleaseTiles(*this);
}

// The globe is always seen from straight above. A tilted view is laid flat for it, and is tilted again afterwards.
void CSceneView::SetGlobeDetail(bool enteringGlobe) {
    // When SetGlobe answers false, wasFlatBeforeGlobe keeps what was noted at the last entry.
    if (!m_scene.GetWorldMap().SetGlobe(enteringGlobe)) return;
    isGlobeWanted = enteringGlobe;
    if (!enteringGlobe) controller->GetCamera().UploadMatrices();  // the globe was drawn with its own
    // Noted on entering only. On the way back the view is flat because of the globe, and its
    // angles no longer tell how it was before.
    if (enteringGlobe) wasFlatBeforeGlobe = controller->IsTopDown() || controller->IsViewSwitchActive();
    if (wasFlatBeforeGlobe || controller->IsStartUpFlightActive()) return;
    if (enteringGlobe) {
        controller->SwitchTo2D(false);
    } else if (controller->IsTopDown()) {
        controller->ReturnTo3DFromGlobe();
    }
    m_scene.GetRenderer()->GetBackBufferCopy().Restart();
}

void CSceneView::SetSatelliteMode(int32_t mode) {
    if (satelliteMode == mode) return;
    bool isSet = false;
    // The capture stores the new mode at once, so that the calls below already meet it, and keeps
    // the old one for the case that one of them throws.
    const z48PScopeExit undo([&, before = std::exchange(satelliteMode, mode)] {
        if (!isSet) satelliteMode = before;  // or another try would do nothing
    });
    CWorldMap& worldMap = m_scene.GetWorldMap();
    if (mode >= 0 && mode <= SM_ANY) worldMap.GetSatelliteData().Init(mode != 0);
    m_scene.GetLabelMgr()->ClearLabels();
    worldMap.Reset();
    isSet = true;
    RequestUpdate(SU_ALL);
}
