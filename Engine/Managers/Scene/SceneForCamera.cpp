/*
 * Answers the map controller of one view and carries out what it asks for. Cursor, zoom range and
 * following come from the view and its owner, whether or not that view is active. The label
 * manager, the renderer and the world map are shared by the scene, so steps that would disturb
 * another view, such as changing the current map or shifting labels, are skipped while this view
 * is not active. Events at the end of an animation refresh the view first and then reach its
 * owner.
 */
#include "Engine/Managers/Scene/SceneForCamera.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"

// Compared anew at each call, because the scene can make another view active at any time between
// two calls.
bool CSceneForCamera::IsActive() const {
    return m_scene.GetView() == &m_view;
}

// --- The scene

int32_t CSceneForCamera::GetVerticalDpi() const {
    return m_scene.GetDisplayDpi().y;
}

// The scene's current map is that of the active view. A view in the background therefore looks for
// its own, and may find none.
const CMapBaseValues* CSceneForCamera::GetMapBaseValues() const {
    const CQTMapMgr* const map = IsActive() ? m_scene.GetCurrentMap() : m_view.FindMap();
    return map ? &map->GetMapBaseValues() : nullptr;
}

std::optional<vec2i> CSceneForCamera::GetCursor() const {
    return m_view.cursor;
}

bool CSceneForCamera::IsFirstPerson() const {
    return m_view.isFirstPerson;
}

void CSceneForCamera::RequestFullUpdate() {
    m_view.RequestUpdate(SU_ALL);
}

void CSceneForCamera::LoadTiles() {
    if (IsActive()) m_view.LoadRemainingRoads();
}

// The map of a followed route goes before the one found for the country. A negative index leaves
// the current map as it is and is returned to the caller. An inactive view or a shown globe gives
// -1 at once.
int32_t CSceneForCamera::SelectCurrentMapForView() {
    if (!IsActive() || IsGlobeShown()) return -1;
    CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    const std::optional<uint32_t> ofRoute = FindMapOfRoute();
    const int32_t map =
        ofRoute ? maps.FindMap(*ofRoute) : m_scene.GetWorldMap().FindMapForCountryAt(IsFollowingPosition());
    if (map >= 0) maps.SetCurrentMap(map);
    return map;
}

// Routes are drawn on their own map only. Whoever is led along one would lose it where the next map begins.
std::optional<uint32_t> CSceneForCamera::FindMapOfRoute() const {
    const CSceneRoutes& routes = m_scene.GetRoutes();
    const CRouteDrawingData* const route = IsFollowingPosition() ? routes.GetCurrentRouteDrawing() : nullptr;
    // All conditions have to hold: the position is followed, there is a current route, it is being
    // followed itself, and it is shown. Otherwise SelectCurrentMapForView() falls back to the
    // country.
    return route && route->IsFollowed() && routes.IsShown(*route) ? std::optional(route->GetMapId()) : std::nullopt;
}

void CSceneForCamera::SetFullDetail(bool full) {
    // Antialiasing is switched off only for a view that is slow to draw, but always switched on
    // again. So it can't stay off when the view has stopped being slow in the meantime.
    if (full || m_view.IsSlowToDraw()) m_scene.GetRenderer()->SetAntialiasing(full);
}

void CSceneForCamera::ShiftLabels(const vec2i& pixels) {
    if (IsActive()) m_scene.GetLabelMgr()->ShiftLabels(pixels.x, pixels.y);
}

// --- The globe

void CSceneForCamera::SetGlobeMode(EGlobeMode mode) {
    if (!IsActive()) return;
    if (mode != EGlobeMode::Unchanged) {
        const bool globe = mode == EGlobeMode::Globe;
        // The detail is changed only when the wish differs from the present state, while the
        // content is hidden or shown again at each call with a definite mode.
        if (globe != m_view.isGlobeWanted) m_view.SetGlobeDetail(globe);
        globe ? m_view.HideContent() : m_view.UpdateContentVisibility();
    }
    // Also done for Unchanged, since the level may have to change while the mode stays.
    m_scene.GetWorldMap().SelectLevel();
}

// The scene knows one globe, that of the active view, so any other view gets false.
bool CSceneForCamera::IsGlobeShown() const {
    return IsActive() && m_scene.IsGlobeShown();
}

bool CSceneForCamera::Was2DBeforeGlobe() const {
    return m_view.wasFlatBeforeGlobe;
}

std::optional<vec2i> CSceneForCamera::FindPlaceOnGlobe(const vec2i& pixel, const vec2i& centre) {
    return m_scene.GetWorldMap().GetGlobe().FindPlace(pixel, centre);
}

// --- The view's owner, and guidance

TZoomRange CSceneForCamera::GetZoomRange() const {
    return {m_view.owner.GetZoomRangeMin(), m_view.owner.GetZoomRangeMax()};
}

bool CSceneForCamera::IsFollowingPosition() const {
    return m_view.owner.IsFollowingPosition();
}

bool CSceneForCamera::IsAutoZoomOn() const {
    return m_view.owner.IsAutoZoomOn();
}

TVehicleMotion CSceneForCamera::GetVehicleMotion() const {
    return m_scene.GetVehicle().GetMotion(m_view);
}

void CSceneForCamera::StartFollowingPosition(int32_t level) {
    m_view.owner.OnArrivedAtVehicle(level);
}

// --- What has happened

void CSceneForCamera::OnScreenSizeChanged() {
    // The label manager keeps its view rectangle for the top-down view only. The caches are
    // cleared even when this view is in the background.
    if (IsActive() && m_view.controller->IsTopDown()) m_scene.GetLabelMgr()->UpdateViewRect();
    m_scene.ClearLabelCaches();
}

void CSceneForCamera::OnViewChanged() {
    m_view.RequestUpdate(SU_ALL);
    m_view.infoTool->StopPulse();
}

void CSceneForCamera::OnSkyChanged() {
    if (IsActive()) m_scene.GetRenderer()->ResetViewOffset();
}

void CSceneForCamera::OnZoomLevelChanged() {
    m_view.owner.OnAutomaticZoom();
}

void CSceneForCamera::OnAnimationStarted() {
    // While the content is hidden, as it is for the globe, an update of the visibility would be
    // out of place.
    if (IsActive() && m_scene.GetCurrentMap() && m_view.isContentShown) m_view.UpdateVisibility();
}

// An animation that was broken off also needs the redraw and the refresh, but only a completed one
// is reported. The owner is told last, so that it finds the view already up to date.
void CSceneForCamera::OnAnimationEnded(bool completed) {
    m_view.RequestUpdate(SU_ALL);
    if (IsActive()) m_view.RefreshForAltitude();
    if (completed) m_view.owner.OnAnimationCompleted();
}
