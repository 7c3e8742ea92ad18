/*
 * Turns drags, pinches, taps and held buttons into movements of the view's controller. Each step
 * of a drag passes BeginStep, which may refuse it, and ends in EndStep, which measures the real
 * movement for labels and history. Held controls are entries in m_actions: Begin starts one,
 * ApplyMotionRequests moves the view once per frame, and End finishes it, often some frames later.
 * Running animations hold back drags, new actions and the end of old ones.
 */
#include "Engine/Managers/Scene/ViewGestures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Numbers.h"

namespace {

constexpr EViewAction kActions[] = {EViewAction::Zoom, EViewAction::Move, EViewAction::Camera};

// By the mode of a camera action.
constexpr void (CMapController::*kCameraSteps[])() = {
    &CMapController::TiltUpStep,       &CMapController::TiltDownStep,  &CMapController::HeadingStepPlus,
    &CMapController::HeadingStepMinus, &CMapController::PitchStepUp,   &CMapController::PitchStepDown,
    &CMapController::TurnStepPlus,     &CMapController::TurnStepMinus,
};
constexpr float kAngleTolerance = 0.001f;  // degrees

}  // namespace

CMapController& CViewGestures::GetController() const {
    return *m_view.controller;
}

bool CViewGestures::IsAnimating() const {
    return GetController().IsAnimationActive();
}

// --- One finger

void CViewGestures::StartDrag(bool glides) {
    // Kept even if the drag is refused below, because EndDrag reads it in any case.
    m_glides = glides;
    if (IsAnimating() || IsActive(EViewAction::Zoom)) return;
    m_view.owner.OnMovedByHand();
    GetController().SetTileSelectionMode(false);
    m_isDragged = true;
    m_history.Clear();
}

void CViewGestures::MoveMapBy(const vec2i& offset) {
    if (BeginStep(offset)) MoveBy(offset);
}

void CViewGestures::DragMap(const vec2i& from, const vec2i& to) {
    if (!BeginStep(to - from)) return;
    CMapController& controller = GetController();
    // The fine place on the ground serves EndStep as a measure, even on the globe, where another
    // place is put under the finger.
    const vec2i ground = controller.GetGroundPoint(from);
    vec2i place = ground;
    if (m_scene.IsGlobeShown()) {
        // A finger beside the globe turns it as well.
        CWorldSphere& globe = m_scene.GetWorldMap().GetGlobe();
        const std::optional<vec2i> held = globe.FindPlace(from, controller.GetCentre());
        // Both pixels have to hit the globe. If one misses it, the view is moved by the difference
        // alone.
        if (!held || !globe.FindPlace(to, controller.GetCentre())) return MoveBy(to - from);
        place = *held * kFineUnits;
    }
    controller.PutWorldPointUnderScreenPoint(place, to);
    EndStep(ground, from);
}

// Fingers are quicker than frames: a step begins where the last one has left the map.
bool CViewGestures::BeginStep(const vec2i& offset) {
    if (IsAnimating()) return false;
    // Noted before the test for running actions, so that a step which an action blocks still
    // counts for the glide.
    if (m_glides) m_history.SetLastStep(offset);
    GetController().UpdateCamera();
    m_view.pendingUpdates &= ~SU_POSITION;
    return !IsAnyActive() && !IsAnimating();
}

void CViewGestures::MoveBy(const vec2i& offset) {
    CMapController& controller = GetController();
    const vec2i centre = m_view.GetScreenCentre();
    const vec2i before = controller.GetGroundPoint(centre);
    // The place that is to come to the centre lies against the offset: with the centre at 400 and
    // a finger moving 10 to the right, it is the one at 390.
    vec2i after = controller.GetGroundPoint(centre - offset);
    if (m_scene.IsGlobeShown()) {
        // A step that leads beyond the rim is shortened.
        std::optional<vec2i> place;
        // Halving rounds towards zero, so the loop ends: (40, -12) becomes (20, -6), (10, -3), (5,
        // -1), (2, 0), (1, 0) and then (0, 0). If no step has found a place, the globe stays where
        // it is.
        for (vec2i step = offset; !place && step != vec2i(); step = vec2i(step.x / 2, step.y / 2))
            place = m_scene.GetWorldMap().GetGlobe().FindPlace(centre - step, controller.GetCentre());
        after = place.value_or(controller.GetCentre()) * kFineUnits;
    } else if (controller.IsTopDown() && controller.GetCamera().IsHeadingZero()) {
        // Roundings must not add up along the axis that stays.
        if (offset.x == 0) after.x = before.x;
        if (offset.y == 0) after.y = before.y;
    }
    controller.PutWorldPointUnderScreenPoint(after, centre);
    EndStep(before, centre);
}

// How far the map has really moved is seen by a fine place that was at the pixel: it stops at the poles.
void CViewGestures::EndStep(const vec2i& place, const vec2i& pixel) {
    CMapController& controller = GetController();
    // Has to be read before UpdateView, which may change the answer. If the controller has a shift
    // of its own pending, moving the labels here as well would move them twice.
    const bool shiftsLabelsItself = controller.IsLabelShiftPending();
    controller.UpdateView();
    const vec2i movement = controller.GetScreenPoint(place) - pixel;
    if (m_view.isContentShown) m_view.UpdateVisibility();
    m_view.RequestUpdate(SU_ALL);
    if (!shiftsLabelsItself) m_scene.GetLabelMgr()->ShiftLabels(movement.x, movement.y);
    m_history.Record(movement);
}

void CViewGestures::EndDrag() {
    CMapController& controller = GetController();
    // Cleared first, so that a second EndDrag does not finish the same drag again.
    const bool wasDragged = std::exchange(m_isDragged, false);
    if (wasDragged) {
        m_view.UpdateVisibility();
        m_view.RequestUpdate(SU_ALL);
        controller.SetTileSelectionMode(true);
    }
    if (m_glides) {
        if (const std::optional<vec2i> step = m_history.TakeLastStep()) controller.StartFlick(step->x, step->y);
    }
    // Asked after StartFlick, so that an animation begun there is seen. While one of this kind
    // runs, the current map is not chosen yet.
    if (!wasDragged || controller.IsAnimationKind2Active()) return;
    controller.SelectCurrentMapForView();
    m_view.RefreshForAltitude();
}

// --- Two fingers

void CViewGestures::StartPinch() {
    Begin(EViewAction::Zoom, eZoomByFingers);
    m_scene.GetLabelMgr()->RequestNamesOnRefresh();
}

void CViewGestures::Pinch(const vec2i& firstBefore, const vec2i& secondBefore, const vec2i& first, const vec2i& second,
                          bool rotate) {
    GetController().PinchZoomScreen(firstBefore, secondBefore, first, second, rotate);
    // The finger that has moved further decides the speed.
    m_history.Record(
        std::max(CDragHistory::GetLength(firstBefore, first), CDragHistory::GetLength(secondBefore, second)));
}

bool CViewGestures::IsPinched() const {
    const TAction& zoom = m_actions[static_cast<size_t>(EViewAction::Zoom)];
    return zoom.active && zoom.mode == eZoomByFingers;
}

// --- Taps. They count as movement, too: one level is just fast.

void CViewGestures::SetZoomLevel(int32_t level, bool animate) {
    GetController().SetZoomLevel(level, animate);
    OnZoomLevelSet();
}

void CViewGestures::SetZoomLevelAt(const vec2i& pixel, int32_t level, int32_t duration) {
    // Counted before the call below, after which the controller may already report the new level.
    const int32_t levels = std::abs(level - GetController().GetZoomLevel());
    GetController().SetZoomLevelAt(pixel, level, duration);
    OnZoomLevelSet();
    // With a fast speed of 78, one level records 39 and two record 78, as much as a turn of 45
    // degrees does in Rotate.
    m_history.Record(levels * GetFastSpeed() / 2);
}

void CViewGestures::OnZoomLevelSet() {
    if (m_scene.GetCurrentMap()) m_view.hasZoomJumped = true;
    GetController().GetLimits().SetDefaults();
}

void CViewGestures::Rotate(const vec2i& pixel, int32_t degrees, int32_t duration) {
    constexpr double kTwoLevels = 45;  // degrees that count as much
    const auto target = static_cast<float>(degrees % 360);
    const double turn = std::abs(std::trunc(GetController().GetHeading() - target));
    GetController().RotateAroundScreenPoint(pixel, target, duration);
    m_history.Record(z48Round<int32_t>(GetFastSpeed() * turn / kTwoLevels));
}

int32_t CViewGestures::GetFastSpeed() const {
    // This is 20 mm in inches. At 96 dpi it gives 75.6 pixels, rounded to 76, and with the 2 added
    // the limit is 78.
    constexpr double kInches = 20 / 25.4;
    return z48Round<int32_t>(m_scene.GetDisplayDpi().y * kInches) + 2;
}

// --- Held buttons

// The globe is neither tilted nor turned: the buttons that turn the map spin it, and the others do nothing there.
void CViewGestures::StartAction(EViewAction kind, int32_t mode) {
    // Both numbers mean a heading step in kCameraSteps and are handed on unchanged as directions
    // for PanStep.
    constexpr int32_t kLeft = 2, kRight = 3;
    if (kind != EViewAction::Zoom) m_view.owner.OnMovedByHand();
    if (kind != EViewAction::Camera || !m_scene.IsGlobeShown()) {
        Begin(kind, mode);
    } else if ((mode == kLeft || mode == kRight) && !IsAnimating()) {
        Begin(EViewAction::Move, mode);
        // Set after Begin, which replaces the whole action and would wipe the flag. Begin cannot
        // refuse here, since Move is possible in any mode and animations were ruled out above.
        GetAction(EViewAction::Move).isOfCameraButton = true;
    }
}

// The map may have become the globe meanwhile, or the other way round.
void CViewGestures::StopAction(EViewAction kind) {
    const bool spinsGlobe = kind == EViewAction::Camera && GetAction(EViewAction::Move).isOfCameraButton;
    End(spinsGlobe ? EViewAction::Move : kind);
}

bool CViewGestures::IsAnyActive() const {
    return std::ranges::any_of(m_actions, &TAction::active);
}

// One that runs in another mode ends at once. The map may be tilted while two fingers hold it.
void CViewGestures::Begin(EViewAction kind, int32_t mode) {
    if (IsAnimating() || !IsPossible(kind, mode)) return;
    // End may only start a countdown, so another action can stay active for some frames beside the
    // new one.
    for (const EViewAction other : kActions) {
        const bool goesOn = kind == EViewAction::Camera && other == EViewAction::Zoom && IsPinched();
        if (other != kind && !goesOn) End(other);
    }
    if (kind == EViewAction::Zoom && mode == eZoomByFingers) m_history.Clear();

    TAction& action = GetAction(kind);
    if (action.active && action.mode != mode) {
        // A countdown of 1 makes CountDown answer false, so that End finishes the old mode now and
        // its closing work is done before the new one starts.
        action.countdown = 1;
        End(kind);
    }
    // This also cancels the countdown of an action that is pressed again in the same mode.
    action = {.active = true, .mode = mode};
    GetController().SetTileSelectionMode(false);
    if (kind != EViewAction::Zoom) m_view.UpdateVisibility();
}

bool CViewGestures::IsPossible(EViewAction kind, int32_t mode) const {
    if (kind == EViewAction::Zoom) return !IsAtZoomLimit(mode);
    if (kind == EViewAction::Move) return true;
    const CMapController& controller = GetController();
    // The mode becomes an index into kCameraSteps in ApplyMotionRequests, which does not check it
    // again.
    if (mode < 0 || mode >= std::ssize(kCameraSteps) || !controller.IsBelowAltitudeLimit()) return false;
    const float pitch = controller.GetPitch();
    // Tilting up is refused from just below 90 degrees, tilting down from just above the minimum,
    // since pitches are rarely met exactly.
    return !(mode == 0 && pitch > 90 - kAngleTolerance) &&
           !(mode == 1 && pitch < controller.GetMinimum3DPitch() + kAngleTolerance);
}

bool CViewGestures::IsAtZoomLimit(int32_t mode) const {
    return (mode == eZoomIn && GetController().IsAtMinAltitude()) ||
           (mode == eZoomOut && GetController().IsAtMaxAltitude());
}

void CViewGestures::End(EViewAction kind) {
    TAction& action = GetAction(kind);
    if (!action.active) return;
    CMapController& controller = GetController();
    if (IsAnimating()) {
        // ApplyMotionRequests calls End again for any countdown that is not 0, and with 1 the
        // action finishes as soon as no animation is in the way.
        action.countdown = 1;  // in the first frame after the animation
        return;
    }
    const bool endsAtOnce = kind == EViewAction::Zoom && action.mode == eZoomByFingers;
    if (!endsAtOnce && CountDown(action)) return;

    const float pitch = controller.GetPitch();
    // A tilt the user has chosen becomes the default for 3D; the view from straight above must
    // not.
    if (kind == EViewAction::Camera && std::abs(pitch - 90) > kAngleTolerance)
        controller.SetDefault3DPitch(pitch, false);
    action = {};
    controller.GetLimits().SetDefaults();
    m_view.RequestUpdate(SU_ALL);
    controller.SelectCurrentMapForView();
    m_view.RefreshForAltitude();
    controller.SetTileSelectionMode(true);
}

// Whether the action has to go on for another frame.
bool CViewGestures::CountDown(TAction& action) {
    constexpr int32_t kTapFrames = 2;
    // A button released before the view gathers speed gets a countdown of 2. The next frame lowers
    // it to 1 and can still make a step; the frame after that ends the action. If the view is
    // accelerating, the action ends at once.
    if (GetController().IsAccelerating() || action.countdown == 1) return false;
    action.countdown = action.countdown == 0 ? kTapFrames : action.countdown - 1;
    return true;
}

void CViewGestures::ApplyMotionRequests() {
    // Countdowns come before the steps, so an action that finishes here moves nothing more in this
    // frame.
    for (const EViewAction kind : kActions) {
        if (GetAction(kind).countdown != 0) End(kind);
    }
    // The start-up test matters for KeepFingersAway: its zoom action has mode 0, which is eZoomIn,
    // and without the test StepZoom could act on it during the flight.
    if (!IsAnyActive() || IsAnimating() || m_view.startUp != EStartUp::Done) return;

    CMapController& controller = GetController();
    // While the view follows the position, a Move action stays active but makes no step.
    if (IsActive(EViewAction::Move) && !m_view.owner.IsFollowingPosition())
        controller.PanStep(GetAction(EViewAction::Move).mode);
    if (IsActive(EViewAction::Zoom)) StepZoom();
    if (IsActive(EViewAction::Camera)) (controller.*kCameraSteps[GetAction(EViewAction::Camera).mode])();
    m_view.RequestUpdate(SU_ALL);
}

void CViewGestures::StepZoom() {
    const int32_t mode = GetAction(EViewAction::Zoom).mode;
    if (IsAtZoomLimit(mode)) return End(EViewAction::Zoom);
    // The mode for fingers matches neither line, as Pinch has already moved the camera.
    if (mode == eZoomIn) GetController().ZoomIn();
    if (mode == eZoomOut) GetController().ZoomOut();
}
