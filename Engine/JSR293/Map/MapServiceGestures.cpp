// How do fingers and held buttons move the view of a map service?
#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Geometry/OctagonalLength.h"

using namespace z48Api;

namespace {

int32_t GetTravel(const vec2i& from, const vec2i& to) {
    return z48Saturate<int32_t>(GetOctagonalLength(int64_t{to.x} - from.x, int64_t{to.y} - from.y));
}

}  // namespace

// Whoever moves the map by hand no longer follows the vehicle.
void CMapService::ShowCursor() {
    if (!GetView().isCursorVisible) GetPreferences().SetCursorVisible(true);
}

// --- One finger

void CMapService::StartPanning(bool flick) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_glidesAfterPanning = flick;
    if (IsAnimating() || IsZooming()) return;
    ShowCursor();
    GetController().SetTileSelectionMode(false);
    m_scene.StartDrag();
}

void CMapService::Pan(int32_t dx, int32_t dy) {
    if (!IsAttached() || (dx == 0 && dy == 0)) return;
    const TRenderStateSwitch active(*this);
    if (IsAnimating()) return;
    if (m_glidesAfterPanning) m_scene.SetPendingPan({dx, dy});
    UpdateCamera();
    m_scene.MoveMapBy({dx, dy});
}

void CMapService::PanFromTo(const TScreenPoint& from, const TScreenPoint& to) {
    if (!IsAttached() || from == to) return;
    const TRenderStateSwitch active(*this);
    if (IsAnimating()) return;
    const vec2i start = TransformPoint(from), end = TransformPoint(to);
    if (m_glidesAfterPanning) m_scene.SetPendingPan(end - start);
    UpdateCamera();
    m_scene.DragMap(start, end);
}

void CMapService::StopPanning() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    const bool wasDragged = GetView().isDragged;
    if (wasDragged) {
        m_scene.EndDrag();
        m_scene.UpdateVisibility();
        RequestUpdate(SU_ALL);
        GetController().SetTileSelectionMode(true);
    }
    if (m_glidesAfterPanning) m_scene.ApplyPendingPan();
    if (wasDragged && !GetController().IsAnimationKind2Active()) m_scene.RefreshForAltitude();
}

// --- Two fingers

void CMapService::FitPoints(const TScreenPoint& firstBefore, const TScreenPoint& secondBefore,
                            const TScreenPoint& first, const TScreenPoint& second, bool keepHeading) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    GetController().PinchZoomScreen(firstBefore, secondBefore, first, second, !keepHeading);
    m_scene.RecordMovement(std::max(GetTravel(firstBefore, first), GetTravel(secondBefore, second)));
}

void CMapService::StartTimedRedraw() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_scene.BeginZoomAction(EZoomAction::Redraw);
    m_scene.GetLabelMgr()->RequestNamesOnRefresh();
}

bool CMapService::IsTimedRedrawActive() const {
    return IsZooming() && GetView().zoomAction.mode == EZoomAction::Redraw;
}

void CMapService::StopTimedRedraw() {
    StopZoom();
}

// --- Held buttons

void CMapService::StartZoom(EZoomMotion motion) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_scene.BeginZoomAction(static_cast<EZoomAction>(motion));
}

bool CMapService::IsZooming() const {
    return IsAttached() && GetView().zoomAction.active;
}

void CMapService::StopZoom() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_scene.EndZoomAction();
}

void CMapService::StartMove(int32_t direction) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    ShowCursor();
    m_scene.BeginMoveAction(direction);
}

bool CMapService::IsMoving() const {
    return IsAttached() && GetView().moveAction.active;
}

void CMapService::StopMove() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_scene.EndMoveAction();
}

// The buttons that turn the map spin the globe, and the others do nothing there.
void CMapService::StartCameraMove(int32_t motion) {
    constexpr int32_t kLeft = 2, kRight = 3;
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    ShowCursor();
    if (!m_scene.IsGlobeShown()) {
        m_scene.BeginCameraAction(motion);
    } else if (motion == kLeft || motion == kRight) {
        m_scene.BeginMoveAction(motion);
    }
}

bool CMapService::IsCameraMoving() const {
    return IsAttached() && GetView().cameraAction.active;
}

void CMapService::StopCameraMove() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    if (m_scene.IsGlobeShown()) {
        m_scene.EndMoveAction();
    } else {
        m_scene.EndCameraAction();
    }
}
