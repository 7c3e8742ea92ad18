// Which views are there, and which map does the active one show?
#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/Managers/Scene/SceneWorld.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/QTMap/QTMultiMapMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"

void CSceneMgr::SetView(CSceneView* view) {
    if (m_view) m_view->controller->GetCamera().SetRenderer(nullptr);
    // The state goes into the old view while m_view still points to it, and before RestoreState
    // brings in that of the next one.
    if (m_view) m_extensions->GetManager().SaveState(*m_view->extensions, false);
    m_view = view;
    m_labels->SetView(view ? &view->labels : nullptr);
    if (!view) return;
    view->controller->GetCamera().SetRenderer(GetRenderer());
    m_routes->SelectRoutes(view->owner);
    m_extensions->GetManager().RestoreState(*view->extensions);
    m_labels->RemoveStaleLabels();
}

void CSceneMgr::RemoveView(CSceneView& view) {
    if (m_view == &view) m_engine.DetachView();
    m_routes->LeaveRoutes(view.owner);
    // This has to happen while the view is still in m_views and its world still exists. Afterwards
    // it holds no tiles, so it keeps none alive for the others.
    ReleaseTiles(view);
    GetWorldMap().ReleaseView(view.world);
    if (view.extensions) m_extensions->GetManager().ReleaseState(*view.extensions);
    std::erase(m_views, &view);
}

z48Api::IOpenGLContext* CSceneMgr::GetOpenGLContext() const {
    return m_view ? &m_view->owner.GetRenderingArea() : m_resetContext;
}

void CSceneMgr::ResetContext(z48Api::IOpenGLContext& context) {
    // GetOpenGLContext falls back on this pointer while the renderer is reset without an active
    // view. It is valid for that call only, since the context is not owned here.
    m_resetContext = &context;
    GetRenderer()->ResetContext();
    m_resetContext = nullptr;
    // The copies of the inactive views were made in the old context too, so each view loses its
    // own.
    for (CSceneView* view : m_views) view->m_rendererState->backBufferCopy = {};
    RequestUpdateOfAllViews(SU_ALL);
}

void CSceneMgr::ReleaseAllLoaded() {
    for (CSceneView* view : m_views) ReleaseTiles(*view);
    m_maps->GetOpenMaps().ReopenDiskCaches();  // a store leaves out the regions whose tables it could not read
    GetWorldMap().Reset();
    if (m_view) ResetContext(m_view->owner.GetRenderingArea());
}

// --- The current map

CSceneView* CSceneMgr::FindView(const IViewOwner& owner) const {
    // Owners are compared by address, so the very same object has to be passed.
    const auto at = std::ranges::find(m_views, &owner, [](const CSceneView* view) { return &view->owner; });
    return at == m_views.end() ? nullptr : *at;
}

// When there is no memory for what a map brings along, there is none, and whoever wants it selects it again.
bool CSceneMgr::SelectMap(uint32_t mapId) {
    bool isWhole = false;
    const z48PScopeExit undo([&] {
        // Runs only when SetCurrentMap is left by an exception. A null from GetMap is no such
        // case: it is set as no map, and the result is false.
        if (!isWhole) z48PTryStep([this] { ResetCurrentMap(false); });
    });
    SetCurrentMap(m_maps->GetOpenMaps().GetMap(mapId));
    isWhole = true;
    return m_currentMap != nullptr;
}

void CSceneMgr::ResetCurrentMap(bool resetView) {
    constexpr float kOverviewAltitude = 1400000;
    SetCurrentMap(nullptr);
    if (!resetView || !m_view) return;
    m_view->controller->SetAltitude(kOverviewAltitude, false);
    m_view->controller->RotateToNorth(false);
}

void CSceneMgr::SetCurrentMap(CQTMapMgr* map) {
    // Labels, world and extensions change only with the map, but the view is adapted in any case.
    // The active view may be another one than last time, set up for a different map while the
    // current map stayed the same.
    if (map != m_currentMap) {
        m_labels->RemoveStaleLabels();
        m_currentMap = map;
        m_culledView = nullptr;
        m_world->OnCurrentMapChanged();
        m_extensions->OnCurrentMapChanged();
    }
    AdaptViewToMap();
}

void CSceneMgr::AdaptViewToMap() {
    const uint32_t mapId = m_currentMap ? m_currentMap->GetMapId() : 0;
    // An empty m_mapId differs from every number, even from 0, so a view whose map was closed is
    // always set up anew.
    if (!m_view || m_view->m_mapId == mapId) return;
    // The tiles are given back while m_mapId still names the map they belong to.
    ReleaseTiles(*m_view);
    m_labels->ClearLabels();
    m_view->m_mapId = mapId;
    m_view->controller->Init(m_currentMap != nullptr);
    m_view->controller->UpdateGlobeMode();
    m_view->RequestUpdate(SU_ALL);
}

void CSceneMgr::OnMapClosed(uint32_t mapId) {
    for (CSceneView* view : m_views) {
        if (view->m_mapId != mapId) continue;
        // Emptied and not set to 0, since 0 would pass for a view already set up without a map,
        // and AdaptViewToMap would skip it.
        view->m_mapId.reset();
        view->m_tiles.clear();
    }
    if (m_currentMap && m_currentMap->GetMapId() == mapId) ResetCurrentMap(false);
}

bool CSceneMgr::IsTileInUseInBackground(uint32_t mapId, TTileId tile) const {
    return std::ranges::any_of(
        m_views, [&](const CSceneView* view) { return view != m_view && view->IsTileInUse(mapId, tile); });
}

// A view whose turn it is now, or that has been set to another place since, chooses its tiles first.
void CSceneMgr::RequestRestOfTiles() {
    const bool isUpToDate = m_view && m_culledView == m_view && !m_view->controller->IsDirty();
    // m_culledView is cleared whenever the map changes, so a match with the active view also means
    // that there is a current map to call.
    if (isUpToDate && m_view->owner.IsRendering() && m_view->IsAtRest()) m_currentMap->RequestRest();
}

void CSceneMgr::ReleaseTiles(CSceneView& view) {
    if (m_culledView == &view) m_culledView = nullptr;
    // Emptied before ReleaseNodes below, whose question goes to all views including this one.
    // Otherwise the view would hold on to its own tiles.
    view.m_tiles.clear();
    // With no tiles chosen, none is missing.
    view.hasAllTiles = true;
    CQTMapMgr* const map = view.FindMap();
    if (!map) return;
    if (map == m_currentMap) {
        m_labels->ClearLabels();
        // The list of the current map may name nodes that are released below, even when another
        // view chose it, so from here on it counts for nobody.
        m_culledView = nullptr;
    }
    // A tile shown by two views is still in use by the second when the first gives it back.
    map->ReleaseNodes([&](TTileId tile) {
        return std::ranges::any_of(m_views,
                                   [&](const CSceneView* other) { return other->IsTileInUse(map->GetMapId(), tile); });
    });
}

bool CSceneMgr::IsMapInstalled(uint32_t mapId) const {
    // A negative version stands for a map that is not there, so version 0 counts as installed.
    return m_maps->GetList()->GetMapVersion(mapId, true) >= 0;
}

bool CSceneMgr::ReopenServerMaps() {
    // Transfers are dropped even if the caches then fail to reopen. In that case the labels, the
    // maps and the views are left as they are.
    CancelTileTransfer();
    if (!m_maps->GetOpenMaps().ReopenDiskCaches()) return false;
    ClearLabelCaches();
    if (IEngineServices* const services = m_engine.GetOwner().GetServices()) services->ReselectMaps();
    RequestUpdateOfAllViews(SU_ALL);
    return true;
}

bool CSceneMgr::EnterOnlineMode() {
    if (!RequestMapsOfViews()) return false;
    m_maps->RequestDamagedPackages();
    m_maps->GetOpenMaps().ResetTileStates();
    // Old requests are cancelled before the base squares are requested. The other way round the
    // new ones would be cancelled with them.
    GetWorldMap().GetSatelliteData().CancelRequests();
    GetWorldMap().GetSatelliteData().PrefetchBaseSquares();
    m_maps->GetOpenMaps().RequestTopTiles();
    RequestUpdateOfAllViews(SU_ALL);
    return true;
}

// --- What else the view shows

void CSceneMgr::RequestUpdate(uint32_t what) {
    // Without an active view the request is lost. What has to reach views in the background goes
    // through RequestUpdateOfAllViews.
    if (m_view) m_view->RequestUpdate(what);
}

void CSceneMgr::RequestUpdateOfAllViews(uint32_t what) {
    for (CSceneView* view : m_views) view->RequestUpdate(what);
}

bool CSceneMgr::IsGlobeShown() const {
    return GetWorldMap().IsGlobeShown();
}

void CSceneMgr::ClearLabelCaches() {
    for (CSceneView* view : m_views) view->labels.ClearLabelCaches();
}

bool CSceneMgr::RequestMapsOfViews() {
    IEngineServices* services = m_engine.GetOwner().GetServices();
    return services && services->RequestMapsOfViews();
}
bool CSceneMgr::RequestOffboardData(uint32_t mapId, COffboardCommObserver& transfers) {
    COffboardComm* const server = m_engine.GetOffboardComm();
    // False without a connection object, in which case nothing is sent and the observer is not
    // handed on.
    return server && server->InitMap_Command(mapId, &transfers);
}
// Views ask for the tiles again.
void CSceneMgr::CancelTileTransfer() {
    if (COffboardComm* const server = m_engine.GetOffboardComm()) server->DropTiles();
}
