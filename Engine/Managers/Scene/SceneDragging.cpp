// How do fingers move the map?
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Numbers.h"

void CSceneMgr::StartDrag() {
    if (m_view) m_view->isDragged = true;
    m_drag.Clear();
}

void CSceneMgr::EndDrag() {
    if (m_view) m_view->isDragged = false;
}

bool CSceneMgr::DragMap(const vec2i& from, const vec2i& to) {
    if (!BeginManualMove()) return false;
    CMapController& controller = *m_view->controller;
    const vec2i ground = controller.GetGroundPoint(from);
    vec2i place = ground;
    if (IsGlobeShown()) {
        // A finger beside the globe turns it as well.
        const std::optional<vec2i> held = FindPlaceOnGlobe(from, controller.GetCentre());
        if (!held || !FindPlaceOnGlobe(to, controller.GetCentre())) return MoveMapBy(to - from);
        place = *held * kFineUnits;
    }
    controller.PutWorldPointUnderScreenPoint(place, to);
    EndManualMove(ground, from);
    return true;
}

bool CSceneMgr::MoveMapBy(const vec2i& offset) {
    if (!BeginManualMove()) return false;
    CMapController& controller = *m_view->controller;
    const vec2i centre = GetScreenCentre();
    const vec2i before = controller.GetGroundPoint(centre);
    vec2i after = controller.GetGroundPoint(centre - offset);
    if (IsGlobeShown()) {
        // A step that leads beyond the rim is shortened.
        std::optional<vec2i> place;
        for (vec2i step = offset; !place && step != vec2i(); step = vec2i(step.x / 2, step.y / 2))
            place = FindPlaceOnGlobe(centre - step, controller.GetCentre());
        after = place.value_or(controller.GetCentre()) * kFineUnits;
    } else if (controller.IsTopDown() && controller.GetCamera().IsHeadingZero()) {
        // Roundings must not add up along the axis that stays.
        if (offset.x == 0) after.x = before.x;
        if (offset.y == 0) after.y = before.y;
    }
    controller.PutWorldPointUnderScreenPoint(after, centre);
    EndManualMove(before, centre);
    return true;
}

bool CSceneMgr::BeginManualMove() {
    if (!m_view) return false;
    m_view->pendingUpdates &= ~SU_POSITION;
    return !m_view->IsActionActive() && !IsAnimationActive();
}

// How far the map has really moved is seen by a fine place that was at the pixel: it stops at the poles.
void CSceneMgr::EndManualMove(const vec2i& place, const vec2i& pixel) {
    CMapController& controller = *m_view->controller;
    const bool shiftsLabelsItself = controller.IsLabelShiftPending();
    controller.UpdateView();
    const vec2i movement = controller.GetScreenPoint(place) - pixel;
    if (m_view->isContentShown) UpdateVisibility();
    RequestUpdate(SU_ALL);
    if (!shiftsLabelsItself) m_labels->ShiftLabels(movement.x, movement.y);
    m_drag.Record(movement);
}

int32_t CSceneMgr::GetDragSpeed() const {
    return m_view && m_view->IsHandled() ? m_drag.GetSpeed() : 0;
}

int32_t CSceneMgr::GetDragSpeedThreshold() const {
    constexpr double kInches = 20 / 25.4;
    return z48Round<int32_t>(GetDisplayDpi().y * kInches) + 2;
}

void CSceneMgr::ApplyPendingPan() {
    const std::optional<vec2i> step = m_drag.TakeLastStep();
    if (step && m_view) m_view->controller->StartFlick(step->x, step->y);
}
