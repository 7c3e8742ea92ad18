// What follows from where the camera is? Found once in a frame, and only when it has moved.
#include "Engine/Camera/MapController.h"

#include <utility>

#include "Platform/Core/Log.h"

// The animation moves the camera first, so that the globe mode and the change test see the pose of
// this frame. Area, tile bands and scales read the camera, so they come after its update.
void CMapController::UpdateView() {
    if (IsAnimationActive()) {
        UpdateAnimation(false);
    } else if (m_run) {
        m_animation.CountFrame();
    }
    if (m_camera.GetChanges() & C3DCamera::PositionY) UpdateGlobeMode();

    const bool changed = IsDirty();
    // Cleared before the scene is called, so that a SetDirty from one of its callbacks holds for
    // the next frame.
    m_dirty = false;
    m_camera.Update();
    m_following = m_scene.IsFollowingPosition();

    if (changed) {
        m_scene.OnViewChanged();
        UpdateCentre();
        if (!m_area.Compute(m_camera, m_horizonLimit)) {
            Z48_LOG(Error, "Invalid trapezium (intersection between frustum and plane 0) - num points %i!",
                    static_cast<int>(m_area.GetGroundPointCount()));
            // Tile bands, sky and scales keep their last values, and a pending label shift waits
            // for the next view that has an area.
            return;
        }
        m_tileDisplay.Compute(m_camera, m_area, m_scene.GetMapBaseValues());
        UpdateSky();
        UpdateScreenScales();
        ShiftLabels();
    }
    // Runs in unchanged frames too, since the scene may show or hide the globe while the camera
    // rests.
    UpdateWrapping();
}

const C3DCamera& CMapController::UpdateCamera() {
    if (IsDirty()) UpdateView();
    return m_camera;
}

void CMapController::UpdateGlobeMode(EGlobeMode whenHigh) {
    m_scene.SetGlobeMode(IsAtGlobeAltitude() ? whenHigh : EGlobeMode::Map);
}

void CMapController::SetTileSelectionMode(bool fullDetail) {
    m_scene.SetFullDetail(fullDetail);
    if (m_tileDisplay.SetFullDetail(fullDetail)) m_tileDisplay.Compute(m_camera, m_area, m_scene.GetMapBaseValues());
}

// ---- Places and distances

void CMapController::UpdateCentre() {
    const vec2d centre = FindGround(m_camera.GetScreenCentre());
    m_centre = {z48Round<int32_t>(centre.x), z48Round<int32_t>(centre.y)};
}

vec2i CMapController::GetScreenCentreGround() const {
    return IsTopDown() ? m_centre : vec2i(FindGround(m_camera.GetScreenCentre()));
}

int32_t CMapController::GetFocusDistance() const {
    constexpr int32_t kFirstStreetLevel = 107;
    const int32_t percentDown = GetZoomLevel() < kFirstStreetLevel ? 70 : 65;
    const vec2i screen = m_camera.GetViewport();
    const vec2d focus = FindGround({screen.x / 2, screen.y * percentDown / 100});
    return z48Saturate<int32_t>(m_camera.GetViewDepth(vec3d(focus.x, 0, focus.y)));
}

// Below the sky the map fades out before its far edge; without sky it is whole.
int32_t CMapController::GetAreaDistance() const {
    const auto getDepth = [&](CVisibleArea::ECorner corner) {
        const vec2i& place = m_area.GetTrapezium()[corner];
        return m_camera.GetViewDepth(vec3d(place.x, 0, place.y));
    };
    const double near = getDepth(CVisibleArea::NearRight), far = getDepth(CVisibleArea::FarRight);
    // With depths of 1000 and 6000 this gives 5000 under a sky and 6060 without one.
    return z48Saturate<int32_t>(m_skyVisible ? std::lerp(near, far, 0.8) : far * 1.01);
}

int32_t CMapController::GetGroundDistance(const vec2i& a, const vec2i& b) const {
    // Subtracts as doubles, so places at opposite ends of the world cannot overflow. At a
    // longitude scale of 0.5 a way of 600 by 400 is drawn as 300 by 400 and measures 500.
    return z48Saturate<int32_t>(AsDrawn(vec2d(b) - vec2d(a)).GetLength());
}

bool CMapController::IsBoxInFrustum(const vec3i& corner, const vec3i& opposite) const {
    constexpr double kUnit = 1.0 / kFineUnits;
    vec3i min = corner, max = corner;
    min.Min(opposite);
    max.Max(opposite);
    return m_camera.GetFrustum().TestBox(vec3d(min) * kUnit, vec3d(max) * kUnit) != C3DFrustum::EVisibility::Outside;
}

bool CMapController::IsSphereInFrustum(const vec3i& centre, int32_t radius) const {
    constexpr double kUnit = 1.0 / kFineUnits;
    return m_camera.GetFrustum().TestSphere(vec3d(centre) * kUnit, radius * kUnit) != C3DFrustum::EVisibility::Outside;
}

// ---- The sky

// The pitch at which the upper edge of the screen meets the ground at the far plane.
float CMapController::GetHorizonAngle() const {
    const TFrustumParams& params = m_camera.GetFrustum().GetParams();
    const double top = ToRadians(params.top);
    // A ray along the upper edge falls by far * sin(pitch - top) / cos(top) before the far plane;
    // setting that equal to the height gives this pitch. With top at 20 degrees and a ratio of 0.5
    // it is 50. The cap at 1 keeps asin defined when the camera is too high for the ray to reach
    // the ground.
    return static_cast<float>(
        ToDegrees(top + std::asin(std::min(m_camera.GetHeight() * std::cos(top) / params.far, 1.0))));
}

void CMapController::UpdateSky() {
    const bool visible = !IsTopDown() && GetPitch() < GetHorizonAngle();
    if (std::exchange(m_skyVisible, visible) != visible) m_scene.OnSkyChanged();
}

// ---- Scales

void CMapController::UpdateScreenScales() {
    const vec2i screen = m_camera.GetViewport();
    const auto measure = [&](int32_t row, int32_t rows) {
        vec3d a, b;
        m_camera.FindPoint({screen.x / 2, row}, 0, a);
        m_camera.FindPoint({screen.x / 2, row + rows}, 0, b);
        const double unitsPerPixel = AsDrawn({b.x - a.x, b.z - a.z}).GetLength() / rows;
        // Two rows on the same place would divide by zero; one unit per pixel stands in.
        return static_cast<float>(1 / (m_distanceFactor * (unitsPerPixel > 0 ? unitsPerPixel : 1)));
    };
    constexpr int32_t kRows = 16;
    m_bottomScale = measure(screen.y - kRows, kRows);
    m_topScale = IsTopDown() ? m_bottomScale : measure(0, kRows);
}

float CMapController::GetScreenUnitsPerMetre() const {
    const C3DFrustum::TTangents& tangents = m_camera.GetFrustum().GetTangents();
    return static_cast<float>(m_camera.GetHeight() * (tangents.top + tangents.bottom) * m_metresPerUnit);
}

// ---- The date line

// From far above it may always be in view.
void CMapController::UpdateWrapping() {
    constexpr int32_t kFirstCloseLevel = 90, kMargin = 2000000;
    // Taking the size of x first lets one test serve both ends of the world, on either side of the
    // line.
    const auto isNearDateLine = [](int32_t x) { return std::abs(std::abs(x) - kWorldWidth / 2) < kMargin; };
    const recti box = m_area.GetClippedBox();
    const bool wraps = (GetZoomLevel() < kFirstCloseLevel && !m_scene.IsGlobeShown()) || isNearDateLine(box.minX) ||
                       isNearDateLine(box.maxX);
    m_area.SetWrapping(wraps);
    m_camera.SetDateLineWrap(wraps);
}

// ---- Labels

void CMapController::BeginLabelShift() {
    // Keeps the place from before the first move of a frame; later moves find it pending and leave
    // it, so one shift covers them all.
    if (!m_labelShift.pending) m_labelShift = {GetGroundPoint(m_camera.GetScreenCentre()), {}, true};
}

void CMapController::ShiftLabels() {
    if (!std::exchange(m_labelShift.pending, false)) return;
    // GetScreenPoint needs the updated matrices. If the place that was in the middle at 400, 300
    // is now at 412, 300, the labels move 12 pixels to the right.
    const vec2i shift = GetScreenPoint(m_labelShift.place) - m_camera.GetScreenCentre() - m_labelShift.done;
    if (shift == vec2i()) return;
    m_labelShift.done += shift;
    m_scene.ShiftLabels(shift);
}
