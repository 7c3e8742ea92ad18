// Where is the cursor of a view, and what lies under it?
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Log.h"

vec2i CSceneView::GetScreenCentre() const {
    const recti viewport = m_scene.GetRenderer()->GetViewportRect();
    // The halves give the middle for a rectangle that begins at 0: with maxX 800 and maxY 480 the
    // centre is 400, 240.
    return {viewport.maxX / 2, viewport.maxY / 2};
}

void CSceneView::SetCursorPos(const vec2i& pixel) {
    cursor = pixel;
    controller->SetDirty();
}

void CSceneView::UpdateCursor(bool force) {
    if (force || !m_scene.GetRenderer()->GetViewportRect().Contains(cursor)) SetCursorPos(GetScreenCentre());
}

void CSceneView::SetCursorVisible(bool visible) {
    if (isCursorVisible == visible) return;
    isCursorVisible = visible;
    // During the flight to the first place the camera is left alone, but the cursor is still
    // switched on and the update below is still requested.
    if (visible && startUp != EStartUp::Flying && owner.IsFollowingPosition()) CentreOnVehicle();
    RequestUpdate(SU_ALL);
}

void CSceneView::CentreOnVehicle() {
    const std::optional<vec2d>& position = m_scene.GetVehicle().GetArrow().GetPosition();
    const CQTMapMgr* const map = m_scene.GetCurrentMap();
    // Without a position, without a current map, or with a position outside the frame of that map,
    // the camera stays where it is.
    if (!position || !map || !map->GetMapBaseValues().GetMapFrame().Contains(vec2i(*position))) return;
    TCameraAngles angles = controller->GetCameraAngles();
    // Only the heading is reset. The other angles and the altitude are handed back as they were
    // read.
    angles.heading = 0;
    controller->CentreOnMapPoint(vec2i(*position), GetScreenCentre(), EMoveMode::Jump, controller->GetCameraAltitude(),
                                 angles);
}

bool CSceneView::GetCursorWorldPos(vec2i& place, bool onGlobe) const {
    if (!onGlobe || !m_scene.IsGlobeShown()) return controller->GetCamera().TransformToWorld2D(cursor, place);
    const std::optional<vec2i> found = m_scene.GetWorldMap().GetGlobe().FindPlace(cursor, controller->GetCentre());
    // Where the cursor misses the globe, the caller's place keeps the value it came with, and only
    // the result tells.
    place = found.value_or(place);
    return found.has_value();
}

void CSceneView::CursorMove() {
    if (gestures.IsDragged()) {
        infoTool->UpdateSelection();  // an empty one, so that the symbols of the last don't beat
        return;
    }
    if (m_scene.IsGlobeShown()) return infoTool->ClearSelection();
    // The map is tested first because RestoreVisibleTiles goes on to CullCurrentMap, which
    // dereferences it.
    if (m_scene.GetCurrentMap() && isContentShown) RestoreVisibleTiles();
    Z48_LOG_UNLESS(infoTool->UpdateSelection(), "Infotool selection error");
    m_scene.GetExtensions().GetManager().Purge(false);
}
