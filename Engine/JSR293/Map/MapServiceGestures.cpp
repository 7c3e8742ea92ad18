// How do fingers and held buttons move the view of a map service?
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Scene/SceneView.h"

using namespace z48Api;

// Passes gestures on to the gesture state of the view, which does the actual moving. Handle is the
// common way in: without an attached view it drops the gesture, otherwise it runs it inside a
// render state switch that lasts until the call returns. Dragging, pinching and held buttons each
// have a start and a stop, and the questions in between only read that state.
template <class TGesture>
void CMapService::Handle(TGesture gesture) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    gesture(GetView().gestures);
}

bool CMapService::IsHeld(EViewAction action) const {
    // Without an attached view nothing counts as held.
    return IsAttached() && GetView().gestures.IsActive(action);
}

// The cursor comes back once the map is moved by hand; the check spares the preferences a write
// when it is shown already.
void CMapService::OnMovedByHand() {
    if (!GetView().isCursorVisible) GetPreferences().SetCursorVisible(true);
}

// --- One finger

void CMapService::StartPanning(bool flick) {
    Handle([&](CViewGestures& gestures) { gestures.StartDrag(flick); });
}

void CMapService::Pan(int32_t dx, int32_t dy) {
    // A move by nothing is dropped here, before the render state is switched for it.
    if (dx == 0 && dy == 0) return;
    Handle([&](CViewGestures& gestures) { gestures.MoveMapBy({dx, dy}); });
}

void CMapService::PanFromTo(const TScreenPoint& from, const TScreenPoint& to) {
    if (from == to) return;
    Handle([&](CViewGestures& gestures) { gestures.DragMap(TransformPoint(from), TransformPoint(to)); });
}

void CMapService::StopPanning() {
    Handle([](CViewGestures& gestures) { gestures.EndDrag(); });
}

// --- Two fingers

void CMapService::StartTimedRedraw() {
    Handle([](CViewGestures& gestures) { gestures.StartPinch(); });
}

void CMapService::FitPoints(const TScreenPoint& firstBefore, const TScreenPoint& secondBefore,
                            const TScreenPoint& first, const TScreenPoint& second, bool keepHeading) {
    // The last argument of Pinch says whether the view may turn, hence the negation.
    Handle([&](CViewGestures& gestures) { gestures.Pinch(firstBefore, secondBefore, first, second, !keepHeading); });
}

bool CMapService::IsTimedRedrawActive() const {
    return IsAttached() && GetView().gestures.IsPinched();
}

void CMapService::StopTimedRedraw() {
    // A pinch ends through the zoom action, so this also ends a zoom begun with StartZoom.
    StopZoom();
}

// --- Held buttons

void CMapService::StartZoom(EZoomMotion motion) {
    Handle([&](CViewGestures& gestures) { gestures.StartAction(EViewAction::Zoom, static_cast<int32_t>(motion)); });
}

bool CMapService::IsZooming() const {
    return IsHeld(EViewAction::Zoom);
}

void CMapService::StopZoom() {
    Handle([](CViewGestures& gestures) { gestures.StopAction(EViewAction::Zoom); });
}

void CMapService::StartMove(int32_t direction) {
    Handle([&](CViewGestures& gestures) { gestures.StartAction(EViewAction::Move, direction); });
}

bool CMapService::IsMoving() const {
    return IsHeld(EViewAction::Move);
}

void CMapService::StopMove() {
    Handle([](CViewGestures& gestures) { gestures.StopAction(EViewAction::Move); });
}

void CMapService::StartCameraMove(int32_t motion) {
    Handle([&](CViewGestures& gestures) { gestures.StartAction(EViewAction::Camera, motion); });
}

bool CMapService::IsCameraMoving() const {
    return IsHeld(EViewAction::Camera);
}

void CMapService::StopCameraMove() {
    Handle([](CViewGestures& gestures) { gestures.StopAction(EViewAction::Camera); });
}
