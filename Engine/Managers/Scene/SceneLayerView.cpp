/*
 * Tells the layers of one view how that view stands and passes their changes back to it. The view
 * is looked up by its owner at each call, so it may appear or vanish between two calls, and each
 * answer that needs it has a value for the case without one. A change of style empties the label
 * caches and requests a redraw. A change of levels does the same, and also updates the visibility
 * at once if the view is active.
 */
#include "Engine/Managers/Scene/SceneLayerView.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"

const CMapController* CSceneLayerView::GetController() const {
    const CSceneView* const view = m_scene.FindView(m_owner);
    return view ? view->controller.get() : nullptr;
}

// Satellite pictures are dark.
bool CSceneLayerView::IsNight() const {
    // The world map's satellite pictures count only for the owner of the active view, while the
    // owner's own night mode counts for any view.
    return m_owner.IsNightMode() || (m_scene.GetViewOwner() == &m_owner && m_scene.GetWorldMap().IsSatelliteShown());
}

CLayer::EViewMode CSceneLayerView::GetViewMode() const {
    const CSceneView* const view = m_scene.FindView(m_owner);
    if (!view) return CLayer::eStill;
    const CViewGestures& gestures = view->gestures;
    // Zooming is tested first, so a gesture that zooms and moves at once counts as zooming.
    if (gestures.IsActive(EViewAction::Zoom)) return CLayer::eZooming;
    const bool moves = gestures.IsAnyActive() || gestures.IsDragged() || view->controller->IsAnimationKind2Active();
    return moves ? CLayer::eMoving : CLayer::eStill;
}

bool CSceneLayerView::IsFollowingPosition() const {
    return m_owner.IsFollowingPosition();
}

// Without a view nothing is near.
float CSceneLayerView::GetCameraAltitude() const {
    const CMapController* const controller = GetController();
    return controller ? controller->GetCameraAltitude() : ZoomLevels::GetAltitude(ZoomLevels::kFarthest);
}

// An altitude of 0 means that of the camera. The result is never below kFarthest, whatever level
// is found as the nearest.
int32_t CSceneLayerView::GetZoomLevelForAltitude(float altitude) const {
    return std::max(ZoomLevels::FindNearestZoomLevel(altitude == 0 ? GetCameraAltitude() : altitude),
                    ZoomLevels::kFarthest);
}

float CSceneLayerView::GetAltitudeOfZoomLevel(int32_t level) const {
    return ZoomLevels::GetAltitude(level);
}

float CSceneLayerView::GetPixelsPerMm() const {
    return m_scene.GetRenderer()->GetPixelsPerMm();
}

int32_t CSceneLayerView::GetVerticalDpi() const {
    return m_scene.GetRenderer()->GetVerticalDpi();
}

// Without a view this is 0, whereas GetMapUnitsPerPixel() gives 1, so a caller can't test both in
// the same way for a missing view.
float CSceneLayerView::GetBottomScreenScale() const {
    const CMapController* const controller = GetController();
    return controller ? controller->GetBottomScreenScale() : 0;
}

float CSceneLayerView::GetMapUnitsPerPixel() const {
    const CMapController* const controller = GetController();
    return controller ? controller->GetCamera().GetOrigin().unitsPerPixel : 1;
}

bool CSceneLayerView::IsPoiTypeShown(uint32_t type) const {
    return m_owner.IsPoiTypeShown(type);
}

// Null as long as there is no renderer. The methods above that ask the renderer for its resolution
// need it to exist.
z48PFontRenderer* CSceneLayerView::GetFontRenderer() const {
    const CRenderer* const renderer = m_scene.GetRenderer();
    return renderer ? renderer->GetFontRenderer() : nullptr;
}

void CSceneLayerView::RequestRedraw() {
    CSceneView* const view = m_scene.FindView(m_owner);
    if (!view) return;
    view->labels.ClearLabelCaches();  // a colour has changed
    view->RequestUpdate(SU_ALL);
}

// The levels are part of the style. They are looked at again in the next frame of the view.
void CSceneLayerView::OnStyleChanged(bool otherLabels) {
    CSceneView* const view = m_scene.FindView(m_owner);
    if (!view) return;
    view->labels.ClearLabelCaches();  // they keep their colours and sizes
    // The flag is only ever set here. A later change that needs no other labels must not cancel a
    // collection that is still due.
    if (otherLabels) view->labels.needsCollection = true;
    view->layersAltitude = 0;
    view->RequestUpdate(SU_ALL);
}

void CSceneLayerView::OnLevelsChanged() {
    OnStyleChanged(true);
    // Only the active view is updated at once. Any other waits for its next frame, for which
    // OnStyleChanged() has reset the altitude.
    if (m_scene.GetViewOwner() == &m_owner) m_scene.GetView()->UpdateVisibility();
}
