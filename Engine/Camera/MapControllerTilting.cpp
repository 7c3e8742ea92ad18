// How does the view tilt, and when is it 2-D?
#include "Engine/Camera/MapController.h"

namespace {

// Degrees.
constexpr float kStraightDown = 90;
constexpr float kSamePitch = 0.001f;
// From 89.99 degrees on, a pitch counts as straight down.
constexpr float kAsGoodAsStraight = 0.01f;

float LimitPitch(float degrees) {
    return std::clamp(degrees, -kStraightDown, kStraightDown);
}

}  // namespace

// ---- 2-D or 3-D

bool CMapController::LooksStraightDown() const {
    return GetPitch() >= kStraightDown - kAsGoodAsStraight;
}

// Works both ways: it enters 2-D as well as leaves it.
void CMapController::SyncProjectionWithPitch() {
    SetTopDown(GetCameraAngles().IsStraightDown());
}

// A camera that has come to look straight down is 2-D. Not so one that does it only because it is high up: it is tilted
// again on its way down.
void CMapController::SettleProjection(bool pitchWasChosen) {
    // The early return also matters for the next line, since GetAutoPitch answers straight down
    // whenever the view is 2-D.
    if (IsTopDown() || !LooksStraightDown()) return;
    if (pitchWasChosen || GetAutoPitch(GetCameraAltitude()) != TCameraAngles::kStraightDown) ForceOrtho();
}

void CMapController::ForceOrtho() {
    // The pitch has to be kept before the turn, because KeepPitchAsDefault ignores a camera that
    // looks straight down, and the way back to 3-D would not know it. During an animation the
    // pitch is only a passing one and is not kept.
    if (!IsAnimationActive()) KeepPitchAsDefault();
    const TCameraAngles angles = GetCameraAngles();
    if (!angles.IsStraightDown()) TurnTo({TCameraAngles::kStraightDown, angles.heading}, false, true);
    SetTopDown(true);
}

double CMapController::Get3DPitch() const {
    return ToRadians(std::max(GetDefault3DPitch(), m_minimum3DPitch));
}

bool CMapController::SwitchView(bool to3D, bool animate, bool keepAnchor) {
    // Only the way to 3-D is barred at the altitude of the globe; 2-D can be had anywhere.
    if (to3D && IsAtGlobeAltitude()) return false;
    const TCameraAngles from = GetCameraAngles();
    const TCameraAngles to = {to3D ? Get3DPitch() : TCameraAngles::kStraightDown, from.heading};
    const bool turns = std::abs(to.pitch - from.pitch) > kSameAngle;
    // Without a difference in pitch there is nothing to animate, and only the projection changes
    // below. If no animation can be prepared, the view stays as it was.
    if (turns && animate) return StartViewSwitch(to);

    if (!to3D) {
        ForceOrtho();
        return true;
    }
    // Needed even when the pitch already fits, since SetAngles, which would leave 2-D too, is then
    // not called.
    SetTopDown(false);
    if (turns) {
        TurnTo(to, false, true);
        KeepPitchAsDefault(keepAnchor);
    }
    return true;
}

bool CMapController::StartViewSwitch(const TCameraAngles& to) {
    constexpr int32_t kDuration = 1000;
    CCameraAnimation* animation = PrepareAnimation({.kind = EAnimationKind::ViewSwitch,
                                                    .keyCount = 20,
                                                    .minFrames = 3,
                                                    .minDuration = kDuration,
                                                    .maxDuration = kDuration});
    if (!animation) return false;

    // The way back begins where the way here would have ended, so that it leads to the very altitude of before.
    TCameraPose from = GetCameraPose();
    // Say a switch from 1000 at a descent of 0.5 to straight down should end at 2000, but the
    // limit is 1500. The camera then stands at 1500, which is what 2000 is limited to, so the way
    // back starts from 2000 and ends at 1000, not at 750. After a zoom in between the two differ,
    // and the real altitude is used.
    if (m_altitudeAfterSwitch && std::abs(LimitAltitude(*m_altitudeAfterSwitch) - from.position.y) < 0.1) {
        from.position.y = *m_altitudeAfterSwitch;
    }
    // At an unchanged distance the altitude goes with the descent. It is stored before any limit,
    // as the test above needs it.
    m_altitudeAfterSwitch = from.position.y * to.GetDescent() / from.angles.GetDescent();
    animation->RotateAroundTarget(from, to);

    // The run gets either a pivot under the cursor or the flag to keep the anchor, never both.
    TRun run = {.to = TCameraPose{from.position, to}, .keepsAnchor = !m_edition.tiltsAroundCursor};
    if (m_edition.tiltsAroundCursor) run.pivot = MakeAnchorAt(GetSceneCursor());
    // Also on the way to 2-D, since the views in between are tilted.
    SetTopDown(false);
    OnAnimationStarted(run);
    return true;
}

// ---- The pitch of the 3-D view

void CMapController::SetDefault3DPitch(float degrees, bool force) {
    // NaN would pass through the clamp; infinities are simply limited to 90 degrees either way.
    if (std::isnan(degrees)) return;
    m_autoPitch.SetDefaultPitch(LimitPitch(degrees), force, GetCameraAltitude(), GetGlobeAltitude());
}

void CMapController::SetDefault3DPitch(float degrees, bool animate, bool apply, bool force) {
    SetDefault3DPitch(degrees, force);
    if (apply) SetPitch(degrees, animate, true);
}

// Straight down is no pitch for a 3-D view, so the default of before survives a stay in 2-D.
void CMapController::KeepPitchAsDefault(bool force) {
    if (!LooksStraightDown()) SetDefault3DPitch(GetPitch(), force);
}

void CMapController::SetMinimum3DPitch(float degrees) {
    if (!std::isnan(degrees)) m_minimum3DPitch = LimitPitch(degrees);
}

// While the view is 2-D the altitude has no say in the pitch.
double CMapController::GetAutoPitch(float altitude) const {
    return IsTopDown() ? TCameraAngles::kStraightDown : m_autoPitch.GetPitch(altitude);
}

void CMapController::ApplyAutoPitch() {
    const TCameraAngles to = GetAnglesAfterZoom(GetCameraAltitude());
    if (std::abs(to.pitch - GetCameraAngles().pitch) > kSameAngle) TurnTo(to, false, true);
}

TCameraAngles CMapController::GetAnglesAfterZoom(float altitude) const {
    TCameraAngles angles = GetCameraAngles();
    // Otherwise a zoom leaves the pitch as it is.
    if (m_edition.isTiltedByZoom && m_autoPitch.IsEnabled()) angles.pitch = GetAutoPitch(altitude);
    return angles;
}

// Without a jolt: the automatic pitch tilts it on the way down. A flight has angles of its own.
void CMapController::ReturnTo3DFromGlobe() {
    // This must come first: as long as the view is 2-D, GetAutoPitch would answer straight down,
    // and ApplyAutoPitch would not tilt it.
    SetTopDown(false);
    m_autoPitch.OnZoomOut();
    if (m_run && m_run->to) return;
    if (!m_edition.isTiltedByZoom) SwitchTo3D(false, false);
    ApplyAutoPitch();
}

// ---- At the same altitude

bool CMapController::SetPitch(float degrees, bool animate, bool keepAnchor) {
    if (std::isnan(degrees)) return false;
    // So high up any pitch ends in 2-D, and that counts as success.
    if (IsAtGlobeAltitude()) {
        ForceOrtho();
        return true;
    }
    // Snaps 89.995 to exactly 90, which the comparison with 90 further down relies on.
    degrees = degrees >= kStraightDown - kAsGoodAsStraight ? kStraightDown : LimitPitch(degrees);
    const TCameraAngles to = {ToRadians(degrees), GetCameraAngles().heading};
    if (animate) return TurnTo(to, true, keepAnchor);

    // Keeps the old pitch on the way to straight down. For other pitches the call after the turn
    // keeps the new one.
    if (degrees == kStraightDown && !IsAnimationActive()) KeepPitchAsDefault();
    TurnTo(to, false, keepAnchor);
    KeepPitchAsDefault();
    SyncProjectionWithPitch();
    return true;
}

void CMapController::PitchBy(float angle) {
    if (IsAtGlobeAltitude()) return;
    const TCameraAngles from = GetCameraAngles();
    // Radians, and the camera stays where it is, so the ground moves across the screen.
    SetAngles({from.pitch + angle, from.heading});
    KeepPitchAsDefault();
    SyncProjectionWithPitch();
}

// ---- At the same distance

void CMapController::TiltAroundAnchor(double pitch) {
    if (!std::isfinite(pitch)) return;
    const TCameraAngles from = GetCameraAngles(), to = TCameraAngles{pitch, from.heading}.Normalized();
    // Taken before anything moves, and restored last, because angles, altitude and projection each
    // change what a pixel shows.
    const TAnchor anchor = MakeAnchor();
    SetAngles(to);
    // Keeps the distance along the line of sight: if the descent goes from 0.5 to 1, the altitude
    // doubles.
    SetHeight(m_camera.GetHeight() * to.GetDescent() / from.GetDescent());
    SyncProjectionWithPitch();
    RestoreAnchor(anchor);
}

// Below the minimum 3-D pitch the camera turns on the spot, above it it swings round the anchor.
// With a minimum of 30, the way from 20 to 50 is a turn to 30 and a swing to 50; the way from 50
// to 20 is a swing to 30 and a turn to 20.
void CMapController::TiltTo(float degrees) {
    if (std::isnan(degrees) || IsAtGlobeAltitude()) return;
    const auto turn = [&](float to) {
        if (std::abs(to - GetPitch()) > kSamePitch) PitchBy(static_cast<float>(ToRadians(to - GetPitch())));
    };
    const auto swing = [&](float to) {
        if (std::abs(to - GetPitch()) <= kSamePitch) return;
        TiltAroundAnchor(ToRadians(to));
        KeepPitchAsDefault();
    };
    degrees = LimitPitch(degrees);
    if (GetPitch() < m_minimum3DPitch) turn(std::min(degrees, m_minimum3DPitch));
    // The tolerance lets the swing follow although rounding left the turn a hair below the
    // minimum.
    if (GetPitch() >= m_minimum3DPitch - kSamePitch) swing(std::max(degrees, m_minimum3DPitch));
    turn(degrees);
}

void CMapController::TiltUpStep() {
    if (IsAtGlobeAltitude() || GetCameraAngles().IsStraightDown()) return;
    if (GetPitch() < m_minimum3DPitch - kSamePitch) return PitchStepUp();
    TiltAroundAnchor(GetCameraAngles().pitch + TakeRotationStep());
}

void CMapController::TiltDownStep() {
    if (IsAtGlobeAltitude() || GetPitch() <= m_minimum3DPitch + kSamePitch) return;
    // The last step ends on the minimum itself, however large the step.
    TiltAroundAnchor(std::max(GetCameraAngles().pitch - TakeRotationStep(), ToRadians(m_minimum3DPitch)));
}
