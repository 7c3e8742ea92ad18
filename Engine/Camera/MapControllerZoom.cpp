// How high is the camera, and how does it get higher or lower?
#include "Engine/Camera/MapController.h"

// ---- Levels and limits

int32_t CMapController::GetZoomLevelForAltitude(float altitude) const {
    // An altitude of exactly 0 stands for that of the camera.
    return std::max(ZoomLevels::FindNearestZoomLevel(altitude == 0 ? GetCameraAltitude() : altitude),
                    ZoomLevels::kFarthest);
}

float CMapController::GetMaxAltitude() const {
    // Hosts count from 0 at the farthest level, so a minimum of 2 means two levels nearer than
    // that. Negative ones count as 0.
    return ZoomLevels::GetAltitude(ZoomLevels::kFarthest + std::max(m_scene.GetZoomRange().min, 0));
}

float CMapController::GetMinAltitude() const {
    // Bounded by the maximum, even if the service gives its range upside down, because the clamp
    // in LimitAltitude needs its limits in order.
    return std::min(ZoomLevels::GetAltitude(ZoomLevels::kFarthest + m_scene.GetZoomRange().max), GetMaxAltitude());
}

// In fine units, since the camera gets no nearer to a limit than that.
bool CMapController::IsAtMaxAltitude() const {
    return m_camera.GetPositionFixed().y >= ToFine(GetMaxAltitude());
}

bool CMapController::IsAtMinAltitude() const {
    return m_camera.GetPositionFixed().y <= ToFine(GetMinAltitude());
}

double CMapController::LimitAltitude(double altitude) const {
    return std::clamp<double>(altitude, GetMinAltitude(), GetMaxAltitude());
}

bool CMapController::IsAbove3DDetailAltitude() const {
    constexpr float kTiltedShare = 0.6f;
    // With a limit of 1000, a tilted view counts as above it from 600 on.
    return GetCameraAltitude() >= k3DDetailAltitude * (IsTopDown() ? 1 : kTiltedShare);
}

// ---- Round the anchor

// By how much the altitude changes.
double CMapController::GetZoomStep(float step) {
    if (step == 0) {
        // A step of 0 asks for the distance of the limiter, which is advanced first and then read.
        m_limits.AdvanceZoom(GetCameraAltitude());
        step = m_limits.GetZoomDistance();
    }
    // The step runs along the line of sight: 100 at a descent of 0.5 change the altitude by 50.
    return step * GetCameraAngles().GetDescent();
}

void CMapController::ZoomIn(float step) {
    // The comparison also turns away NaN.
    if (step >= 0) ZoomInTo(m_camera.GetHeight() - GetZoomStep(step));
}

void CMapController::ZoomOut(float step) {
    if (step >= 0) ZoomOutTo(m_camera.GetHeight() + GetZoomStep(step));
}

void CMapController::ZoomInTo(double altitude) {
    const TAnchor anchor = MakeAnchor();
    // Only the limit ahead is applied. A camera that stands above the maximum comes down by its
    // step and does not jump.
    SetHeight(std::max<double>(altitude, GetMinAltitude()));
    RestoreAnchor(anchor);
    OnZoomedIn();
}

void CMapController::ZoomOutTo(double altitude) {
    const TAnchor anchor = MakeAnchor();
    // Judged by the level before the zoom. The turn lies between making and restoring the anchor,
    // so the anchored place survives it.
    if (m_scene.IsFollowingPosition() && GetZoomLevel() < kFirstTurningLevel) RotateToNorth(false);
    SetHeight(std::min<double>(altitude, GetMaxAltitude()));
    RestoreAnchor(anchor);
    OnZoomedOut();
}

void CMapController::OnZoomedIn() {
    ResetInteractionTime();
    if (!m_scene.IsGlobeShown()) SelectCurrentMapForView();
    UpdateGlobeMode(EGlobeMode::Unchanged);
    // The automatic pitch has to know the direction before ApplyAutoPitch asks it for an angle.
    m_autoPitch.OnZoomIn();
    ApplyAutoPitch();
    m_scene.RequestFullUpdate();
}

void CMapController::OnZoomedOut() {
    ResetInteractionTime();
    m_autoPitch.OnZoomOut();
    ApplyAutoPitch();
    UpdateGlobeMode();
    m_scene.RequestFullUpdate();
}

void CMapController::SetAltitude(float altitude, bool viaZoom) {
    // Compared in fine units, so a smaller difference starts no zoom.
    if (std::isnan(altitude) || ToFine(altitude) == m_camera.GetPositionFixed().y) return;
    // The direct way knows no limits, no anchor and no automatic pitch.
    if (!viaZoom) return SetHeight(altitude);
    altitude < m_camera.GetHeight() ? ZoomInTo(altitude) : ZoomOutTo(altitude);
}

void CMapController::SetZoomLevel(int32_t level, bool animate) {
    constexpr int32_t kDuration = 1200;
    if (animate) return StartZoom(level, kDuration, {.keepsAnchor = true});
    SetAltitude(GetZoomLevelValue(level), true);
}

void CMapController::SetZoomLevelAt(const vec2i& pixel, int32_t level, int32_t duration) {
    const TAnchor anchor = MakeAnchorAt(pixel);
    // Where the pixel shows no place there is nothing to hold, and the zoom does not happen.
    if (!anchor.place) return;
    if (duration > 0) return StartZoom(level, duration, {.pivot = anchor});
    SetAltitude(GetZoomLevelValue(level), true);
    // The zoom has held its own anchor, so the place under the pixel is put back afterwards.
    RestoreAnchor(anchor);
}

// The animation gives only the altitude. The anchor tells the place, and the pitch is that of any other zoom.
void CMapController::StartZoom(int32_t level, int32_t duration, TRun run) {
    CCameraAnimation* animation = PrepareAnimation({.ease = eEaseGeometricAltitude,
                                                    .keyCount = 32,
                                                    .minFrames = 4,
                                                    .minDuration = duration,
                                                    .maxDuration = duration});
    if (!animation) return;
    TCameraPose to = GetCameraPose();
    to.position.y = LimitAltitude(GetZoomLevelValue(level));
    animation->ZoomTo(GetCameraPose(), to);
    // Told before the run starts, as the pitch on the way depends on the direction. If both
    // altitudes are the same in fine units, neither is told.
    if (ToFine(to.position.y) > m_camera.GetPositionFixed().y) m_autoPitch.OnZoomOut();
    if (ToFine(to.position.y) < m_camera.GetPositionFixed().y) m_autoPitch.OnZoomIn();
    ResetInteractionTime();
    run.zooms = true;
    OnAnimationStarted(run);
}

// ---- Between two fingers

void CMapController::PinchZoomScreen(const vec2i& fromA, const vec2i& fromB, const vec2i& toA, const vec2i& toB,
                                     bool rotate) {
    // The second value is the way from A to B, not a place. Both are read from the present view,
    // so this has to happen before the camera moves.
    Pinch({FindGround(fromA), FindGround(fromB) - FindGround(fromA), toA, toB}, rotate);
}

void CMapController::PinchZoom(const vec2i& placeA, const vec2i& placeB, const vec2i& toA, const vec2i& toB,
                               bool rotate) {
    Pinch({FromFine(placeA), FromFine(placeB) - FromFine(placeA), toA, toB}, rotate);
}

void CMapController::Pinch(const TPinch& pinch, bool rotate) {
    const bool following = m_scene.IsFollowingPosition();
    // Read before the scaling, which moves the ground under the cursor.
    const vec2d vehicle = FindGround(GetCursorPoint());
    const double before = m_camera.GetHeight();

    ScaleBetweenFingers(pinch, rotate && !following);
    if (m_camera.GetHeight() > before) {
        OnZoomedOut();
    } else if (m_camera.GetHeight() < before) {
        OnZoomedIn();
        m_scene.LoadTiles();
    }
    // Comes last, because the zoom handlers may tilt the view again. While following, the vehicle
    // wins over the finger.
    following ? PutUnderOnGround(vehicle, GetCursorPoint()) : PutUnderOnGround(pinch.placeA, pinch.toA);
}

// The ground between two pixels grows with the altitude, so one pass nearly does it. But another altitude may bring
// another pitch or longitude scale, and then the passes close in on it from both sides.
void CMapController::ScaleBetweenFingers(const TPinch& pinch, bool rotate) {
    constexpr int32_t kPasses = 10;
    constexpr double kSame = 1e-5, kFineUnit = 1.0 / kFineUnits;
    const auto getShown = [&] { return AsDrawn(FindGround(pinch.toB) - FindGround(pinch.toA)); };

    // The range is widened to the present height, so a camera outside the limits is not thrown
    // back by a pinch.
    double lowest = std::min<double>(GetMinAltitude(), m_camera.GetHeight());
    double highest = std::max<double>(GetMaxAltitude(), m_camera.GetHeight());
    for (int32_t pass = 0; pass < kPasses; ++pass) {
        const double present = m_camera.GetHeight();
        // If the places lie 200 apart and the fingers now span 100, the ratio is 2 and the camera
        // goes from 500 to 1000. The lower bound avoids a division by zero when both fingers meet
        // on a pixel.
        const double ratio = AsDrawn(pinch.toPlaceB).GetLength() / std::max(getShown().GetLength(), kFineUnit);
        const double wanted = std::clamp(present * ratio, lowest, highest);
        if (std::abs(ratio - 1) < kSame || ToFine(wanted) == ToFine(present)) break;

        if (wanted > present) {
            // What was too low becomes the lower bound. If the new pitch at 1000 then gives a
            // ratio of 0.9, the next pass tries 900, and none goes below 500 again.
            lowest = present;
            m_autoPitch.OnZoomOut();
        } else {
            highest = present;
            m_autoPitch.OnZoomIn();
        }
        SetHeight(wanted);
        ApplyAutoPitch();
        // Each pass has to measure where the pinch will end, as the longitude scale depends on the
        // place.
        PutUnderOnGround(pinch.placeA, pinch.toA);
    }

    // Two equal pixels or places have no direction between them.
    if (!rotate || pinch.toA == pinch.toB || pinch.toPlaceB == vec2d()) return;
    const vec2d wanted = AsDrawn(pinch.toPlaceB), shown = getShown();
    const TCameraAngles angles = GetCameraAngles();
    // The signed angle from the wanted to the shown direction. Their lengths cancel out, so a zoom
    // stopped by a limit still turns correctly.
    SetAngles({angles.pitch, angles.heading + std::atan2(wanted.Cross(shown), wanted.Dot(shown))});
}
