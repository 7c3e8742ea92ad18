// How does the map turn?
#include "Engine/Camera/MapController.h"
#include "Platform/Core/Log.h"

bool CMapController::TurnTo(const TCameraAngles& angles, bool animate, bool keepAnchor) {
    if (!angles.IsFinite()) return false;
    // Has to be made before the angles change, since it holds what is shown now.
    const std::optional<TAnchor> anchor = keepAnchor ? std::optional(MakeAnchor()) : std::nullopt;
    if (animate) {
        // The position is the present one, so only the angles differ. On failure nothing is
        // turned.
        if (!FlyTo({m_camera.GetPosition(), angles}, false, true)) return false;
        // FlyTo may succeed and leave no run behind. Without keepAnchor this empties the pivot.
        if (m_run) m_run->pivot = anchor;
        return true;
    }
    SetAngles(angles);
    if (anchor) RestoreAnchor(*anchor);
    return true;
}

bool CMapController::SetCameraAngles(const TCameraAngles& angles, bool animate) {
    return TurnTo(angles, animate, false);
}

bool CMapController::SetHeading(float degrees, bool animate, bool keepAnchor) {
    return TurnTo({GetCameraAngles().pitch, ToRadians(degrees)}, animate, keepAnchor);
}

bool CMapController::RotateToNorth(bool animate) {
    // A map that already points north needs no turn, which counts as success.
    return m_camera.IsHeadingZero() || SetHeading(0, animate, false);
}

void CMapController::RotationAround(C3DCamera::TAxe axis, float angle) {
    const TCameraAngles from = GetCameraAngles();
    switch (axis) {
        case C3DCamera::TAxe::X:
            return TiltAroundAnchor(from.pitch + angle);
        case C3DCamera::TAxe::Y:
            TurnTo({from.pitch, from.heading + angle}, false, true);
            return;
        case C3DCamera::TAxe::Z:
            Z48_LOG(Error, "Rotation around point in plane 0 by Z axis is not supported.");
            return;
    }
}

// The angle is the new heading, not the amount of the turn.
void CMapController::RotateAroundScreenPoint(const vec2i& pixel, float degrees, int32_t duration) {
    const TCameraPose to = {m_camera.GetPosition(), {GetCameraAngles().pitch, ToRadians(degrees)}};
    if (!to.angles.IsFinite()) return;
    if (duration <= 0) {
        // While the position is followed, the pixel is ignored and the usual anchor holds.
        const TAnchor anchor = m_scene.IsFollowingPosition() ? MakeAnchor() : MakeAnchorAt(pixel);
        SetAngles(to.angles);
        return RestoreAnchor(anchor);
    }

    CCameraAnimation* animation = PrepareAnimation({.kind = EAnimationKind::Rotation,
                                                    .ease = eEaseOutSmooth,
                                                    .keyCount = 20,
                                                    .minFrames = 3,
                                                    .minDuration = duration,
                                                    .maxDuration = duration});
    if (!animation) return;
    animation->FlyTo(GetCameraPose(), to);
    // Start and end share one position; the turn about the pixel comes from the pivot that the run
    // carries.
    OnAnimationStarted({.to = to, .pivot = MakeAnchorAt(pixel)});
}

// ---- By keys

float CMapController::TakeRotationStep() {
    // Read before it is advanced, so the new angle serves only the next step. GetZoomStep does it
    // the other way round.
    const float angle = m_limits.GetRotationAngle();
    m_limits.AdvanceRotation();
    return angle;
}

void CMapController::TurnBy(float angle) {
    // Turns on the spot, without an anchor.
    const TCameraAngles from = GetCameraAngles();
    SetAngles({from.pitch, from.heading + angle});
    KeepPitchAsDefault();
}
