/*
 * Keeps the list of route drawings, sorted by route id, and takes those that the active view shows
 * through culling and rendering. The view's owner names the shown routes one index at a time, and
 * each id is looked up in the list. One drawing serves several views, told apart by a key made
 * from the address of their owner, so it has to be told which view is meant before it is culled or
 * rendered. At most one drawing is animated at a time. The other methods pass questions on to the
 * scene, its maps, labels and engine.
 */
#include "Engine/Managers/Scene/SceneRoutes.h"

#include <algorithm>

#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMapView.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Icon/Icon_Impl.h"

// --- The drawings

void CSceneRoutes::AddDrawing(CRouteDrawingData& drawing) {
    // Goes in behind drawings of the same id: with 3, 7, 7 in the list, another 7 becomes the
    // fourth. Only the pointer is kept, so a drawing has to be removed before it is destroyed.
    m_drawings.insert(std::ranges::upper_bound(m_drawings, drawing.GetRouteId(), {}, &CRouteDrawingData::GetRouteId),
                      &drawing);
}

void CSceneRoutes::RemoveDrawing(CRouteDrawingData& drawing) {
    // By address, not by id, so another drawing of the same route stays.
    std::erase(m_drawings, &drawing);
    // Otherwise the animation methods would go on using a drawing that has left the list.
    if (m_animated == &drawing) m_animated = nullptr;
}

CRouteDrawingData* CSceneRoutes::GetRouteDrawing(uint32_t routeId) const {
    // With equal ids this finds the one added first, as AddDrawing puts later ones behind it.
    const auto at = std::ranges::find(m_drawings, routeId, &CRouteDrawingData::GetRouteId);
    return at == m_drawings.end() ? nullptr : *at;
}

CRouteDrawingData* CSceneRoutes::GetCurrentRouteDrawing() const {
    return m_guidance ? m_guidance->GetCurrentRouteDrawing() : nullptr;
}

CRouteDrawingData* CSceneRoutes::GetReadyRouteDrawing() const {
    return m_guidance && m_guidance->IsRouteReady() ? m_guidance->GetCurrentRouteDrawing() : nullptr;
}

bool CSceneRoutes::IsNearCurrentRoute(const vec2i& place) const {
    constexpr int32_t kNear = 100;  // map units
    const CRouteDrawingData* const drawing = GetReadyRouteDrawing();
    return !drawing || drawing->IsNearRoute(place, kNear);
}

// --- Those of a view

template <class F>
void CSceneRoutes::VisitShown(const IViewOwner& owner, F visit) const {
    if (m_drawings.empty()) return;
    // The first index without a route ends the walk, so an owner must number its routes from 0
    // without gaps.
    for (int32_t i = 0; const std::optional<TShownRoute> shown = owner.GetShownRoute(i); ++i) {
        if (CRouteDrawingData* const drawing = GetRouteDrawing(shown->id)) visit(*drawing, *shown);
    }
}

bool CSceneRoutes::IsShown(const CRouteDrawingData& drawing) const {
    const IViewOwner* const owner = m_scene.GetViewOwner();
    return owner && IsShownIn(*owner, drawing.GetRouteId());
}

bool CSceneRoutes::IsShownIn(const IViewOwner& owner, uint32_t routeId) {
    // Goes by the owner's list alone: a route counts as shown even while it has no drawing.
    for (int32_t i = 0; const std::optional<TShownRoute> shown = owner.GetShownRoute(i); ++i) {
        if (shown->id == routeId) return true;
    }
    return false;
}

bool CSceneRoutes::IsOnCurrentMap(const CRouteDrawingData& drawing) const {
    return m_scene.GetCurrentMap() && m_scene.GetCurrentMap()->GetMapId() == drawing.GetMapId();
}

void CSceneRoutes::SelectRoutes(const IViewOwner& owner) {
    VisitShown(owner, [&](CRouteDrawingData& drawing, const TShownRoute&) { drawing.SelectRoute(GetViewKey(owner)); });
}

void CSceneRoutes::LeaveRoutes(const IViewOwner& owner) {
    // Goes through every drawing, not just those the owner lists now, or a route that has dropped
    // out of its list since would be missed.
    for (CRouteDrawingData* drawing : m_drawings) drawing->RemoveRoute(GetViewKey(owner));
}

void CSceneRoutes::CullRoutes() {
    VisitShown(*m_scene.GetViewOwner(), [this](CRouteDrawingData& drawing, const TShownRoute& shown) {
        drawing.SelectRoute(GetActiveView());
        // Ends the visit of this drawing only; the walk goes on with the next route.
        if (!IsOnCurrentMap(drawing)) return drawing.HideAll();
        drawing.SetWaypointMarkerMode(shown.markerMode);
        drawing.Culling();
    });
}

void CSceneRoutes::RenderRoutes() {
    VisitShown(*m_scene.GetViewOwner(), [this](CRouteDrawingData& drawing, const TShownRoute& shown) {
        if (!IsOnCurrentMap(drawing)) return;
        // Selected again, since another view may have selected the drawing after it was culled.
        // The colours are set each time too, because they come from this view's list.
        drawing.SelectRoute(GetActiveView());
        drawing.SetColors(shown.colors);
        drawing.Render();
    });
}

// --- The animation

void CSceneRoutes::StartRouteAnimation(uint32_t routeId, int32_t durationMs, z48Api::IProgressListener* listener) {
    // An unknown id leaves a running animation alone.
    if (!GetRouteDrawing(routeId)) return;
    if (m_animated && m_animated->GetRouteId() != routeId) StopRouteAnimation();
    // Looked up again after the stop: if the drawing was removed meanwhile, this gives null, where
    // a pointer from the first test would dangle.
    m_animated = GetRouteDrawing(routeId);
    if (m_animated) m_animated->StartRouteAnimation(durationMs, listener);
}

void CSceneRoutes::StopRouteAnimation() {
    // The member is null before the drawing is told to stop, so a call that comes back here in the
    // meantime does nothing.
    if (m_animated) std::exchange(m_animated, nullptr)->StopRouteAnimation();
}

bool CSceneRoutes::IsRouteAnimationRunning() const {
    // The pointer outlasts an animation that has run to its end, so the drawing itself has to be
    // asked.
    return m_animated && m_animated->IsRouteAnimationRunning();
}

void CSceneRoutes::ReportAnimation() {
    if (m_animated) m_animated->ReportAnimation();
}

// --- What they ask of the engine

CQTMapMgr* CSceneRoutes::GetMap(uint32_t mapId) const {
    return m_scene.GetMaps().GetOpenMaps().GetMap(mapId);
}

bool CSceneRoutes::IsOnline() const {
    return m_scene.GetEngine().IsOnline();
}

void CSceneRoutes::GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) const {
    m_scene.GetMaps().GetWaypointAddressText(waypoint, text);
}

CSceneView* CSceneRoutes::FindView(TViewKey key) const {
    const std::span<CSceneView* const> views = m_scene.GetViews();
    const auto at = std::ranges::find(views, key, [](const CSceneView* view) { return GetViewKey(view->owner); });
    return at == views.end() ? nullptr : *at;
}

CMapController* CSceneRoutes::GetController(TViewKey view) const {
    const CSceneView* const found = FindView(view);
    // Null for an unknown key, and also for a view that is listed but has not been through
    // CSceneView::Init.
    return found ? found->controller.get() : nullptr;
}

void CSceneRoutes::RequestUpdate(TViewKey view) {
    if (CSceneView* const found = FindView(view)) found->RequestUpdate(SU_ALL);
}

void CSceneRoutes::RequestUpdateOfAllViews() {
    m_scene.RequestUpdateOfAllViews(SU_ALL);
}

void CSceneRoutes::RemoveWaypointLabels() {
    m_scene.ClearLabelCaches();
    RequestUpdateOfAllViews();
}

TViewKey CSceneRoutes::GetActiveView() const {
    // 0 stands for no view, as no owner has that address.
    return m_scene.GetView() ? GetViewKey(m_scene.GetView()->owner) : 0;
}

IMapView& CSceneRoutes::GetMapView() const {
    return m_scene.GetMapView();
}

const CLayerMgr& CSceneRoutes::GetLayers() const {
    return *m_scene.GetLayerMgr();
}

bool CSceneRoutes::IsFirstPerson() const {
    // Needs an active view, unlike GetActiveView.
    return m_scene.GetView()->isFirstPerson;
}

bool CSceneRoutes::IsNavigationViewActive() const {
    return m_scene.GetDrive().IsNavigationViewActive();
}

uint8_t CSceneRoutes::GetFadeLevel() const {
    return m_scene.GetEngine().GetFadeLevel();
}

bool CSceneRoutes::IsNearScreen(const vec2i& place) const {
    vec2i pixel = place;
    return m_scene.GetLabelMgr()->IsNearScreen(pixel);
}

uint32_t CSceneRoutes::GetSymbolTexture(int32_t icon, const vec2i& size) {
    return m_scene.GetLabelMgr()->GetSymbolTexture(z48Api::IconImpl(icon),
                                                   {.width = size.x, .height = size.y, .repeatS = true});
}
