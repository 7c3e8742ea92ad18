// What goes on while the user holds a control?
#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr float kAngleTolerance = 0.001f;  // degrees
constexpr int32_t kTapFrames = 2;

// By the mode of a camera action.
constexpr void (CMapController::*kCameraSteps[])() = {
    &CMapController::TiltUpStep,       &CMapController::TiltDownStep,  &CMapController::HeadingStepPlus,
    &CMapController::HeadingStepMinus, &CMapController::PitchStepUp,   &CMapController::PitchStepDown,
    &CMapController::TurnStepPlus,     &CMapController::TurnStepMinus,
};

}  // namespace

// --- What all actions share

// One that runs in another mode ends at once.
template <class TMode>
void CSceneMgr::Begin(TViewAction<TMode>& action, TMode mode, void (CSceneMgr::*end)()) {
    if (action.active && action.mode != mode) {
        action.countdown = 1;
        (this->*end)();
    }
    action = {.active = true, .mode = mode};
    m_view->controller->SetTileSelectionMode(false);
}

// Whether the action has to go on for another frame.
template <class TMode>
bool CSceneMgr::CountDown(TViewAction<TMode>& action) {
    if (m_view->controller->IsAccelerating() || action.countdown == 1) return false;
    action.countdown = action.countdown == 0 ? kTapFrames : action.countdown - 1;
    return true;
}

template <class TMode>
void CSceneMgr::End(TViewAction<TMode>& action) {
    action = {};
    m_view->controller->GetLimits().SetDefaults();
    RequestUpdate(SU_ALL);
    RefreshForAltitude();
    m_view->controller->SetTileSelectionMode(true);
}

// --- Zooming

bool CSceneMgr::IsAtZoomLimit(EZoomAction mode) const {
    return (mode == EZoomAction::In && m_view->controller->IsAtMinAltitude()) ||
           (mode == EZoomAction::Out && m_view->controller->IsAtMaxAltitude());
}

void CSceneMgr::BeginZoomAction(EZoomAction mode) {
    if (!m_view || IsAnimationActive() || IsAtZoomLimit(mode)) return;
    EndMoveAction();
    EndCameraAction();
    if (mode == EZoomAction::Redraw) m_drag.Clear();
    Begin(m_view->zoomAction, mode, &CSceneMgr::EndZoomAction);
}

void CSceneMgr::EndZoomAction() {
    if (!m_view || !m_view->zoomAction.active) return;
    TViewAction<EZoomAction>& action = m_view->zoomAction;
    if (IsAnimationActive()) {
        action.countdown = 1;  // in the first frame after the animation
    } else if (action.mode == EZoomAction::Redraw || !CountDown(action)) {
        End(action);
    }
}

void CSceneMgr::StepZoom() {
    const EZoomAction mode = m_view->zoomAction.mode;
    if (IsAtZoomLimit(mode)) return EndZoomAction();
    if (mode == EZoomAction::In) m_view->controller->ZoomIn();
    if (mode == EZoomAction::Out) m_view->controller->ZoomOut();
}

// --- Moving

void CSceneMgr::BeginMoveAction(int32_t direction) {
    if (!m_view || IsAnimationActive()) return;
    EndZoomAction();
    EndCameraAction();
    Begin(m_view->moveAction, direction, &CSceneMgr::EndMoveAction);
    UpdateVisibility();
}

void CSceneMgr::EndMoveAction() {
    if (!m_view || !m_view->moveAction.active) return;
    if (IsAnimationActive()) {
        m_view->moveAction.countdown = 1;
    } else if (!CountDown(m_view->moveAction)) {
        End(m_view->moveAction);
    }
}

// --- Tilting and turning

void CSceneMgr::BeginCameraAction(int32_t move) {
    if (!m_view || IsAnimationActive() || move < 0 || move >= std::ssize(kCameraSteps)) return;
    const CMapController& controller = *m_view->controller;
    if (!controller.IsBelowAltitudeLimit()) return;  // the globe is neither tilted nor turned
    const float pitch = controller.GetPitch();
    if (move == 0 && pitch > 90 - kAngleTolerance) return;
    if (move == 1 && pitch < controller.GetMinimum3DPitch() + kAngleTolerance) return;

    if (m_view->zoomAction.mode != EZoomAction::Redraw) EndZoomAction();
    EndMoveAction();
    Begin(m_view->cameraAction, move, &CSceneMgr::EndCameraAction);
    UpdateVisibility();
}

void CSceneMgr::EndCameraAction() {
    if (!m_view || !m_view->cameraAction.active) return;
    if (IsAnimationActive()) {
        m_view->cameraAction.countdown = 1;
    } else if (!CountDown(m_view->cameraAction)) {
        const float pitch = m_view->controller->GetPitch();
        if (std::abs(pitch - 90) > kAngleTolerance) m_view->controller->SetDefault3DPitch(pitch, false);
        End(m_view->cameraAction);
    }
}

// --- The frame

void CSceneMgr::ApplyMotionRequests() {
    if (!m_view) return;
    if (m_view->zoomAction.countdown != 0) EndZoomAction();
    if (m_view->moveAction.countdown != 0) EndMoveAction();
    if (m_view->cameraAction.countdown != 0) EndCameraAction();
    if (!m_view->IsActionActive() || IsAnimationActive() || m_view->startUp != EStartUp::Done) return;

    CMapController& controller = *m_view->controller;
    if (m_view->moveAction.active && !m_view->owner.IsFollowingPosition()) controller.PanStep(m_view->moveAction.mode);
    if (m_view->zoomAction.active) StepZoom();
    if (m_view->cameraAction.active) (controller.*kCameraSteps[m_view->cameraAction.mode])();
    RequestUpdate(SU_ALL);
}

void CSceneMgr::MoveCameraTo(const vec2i& place, const vec2i& pixel, float altitude, bool northUp) {
    if (!m_view) return;
    TCameraAngles angles = m_view->controller->GetCameraAngles();
    if (northUp) angles.heading = 0;
    m_view->controller->CentreOnMapPoint(place, pixel, EMoveMode::Jump, altitude, angles);
    RequestUpdate(SU_ALL);
}

bool CSceneMgr::StartUpAnimation() {
    constexpr int32_t kContinentLevel = 51;
    constexpr vec2i kNorthWest = kWorldBox.GetMinXMaxY(), kNorthOfAmerica = {kNorthWest.x / 2, kNorthWest.y};
    constexpr vec2i kWithoutCountry = {18171664, 4258170};
    if (!m_view) return false;
    CMapController& controller = *m_view->controller;
    controller.UpdateView();

    vec2i from = kNorthWest, to = controller.GetScreenCentreGround();
    float altitude = controller.GetCameraAltitude();
    if (!m_currentMap) {
        // No host tells the country of the phone's card.
        Z48_LOG(Error, "IMSICountryCode = %d", 0);
        from = kNorthOfAmerica;
        to = kWithoutCountry;
        altitude = controller.GetZoomLevelValue(kContinentLevel);
    }
    const float start = controller.GetZoomLevelValue(ZoomLevels::kFarthest);
    controller.StartUpFlight(vec3d(from.x, start, from.y), vec3d(to.x, altitude, to.y));
    m_view->zoomAction = {.active = true};  // keeps fingers away
    return true;
}
