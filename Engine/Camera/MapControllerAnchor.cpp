// How does a place stay under a pixel while the camera moves?
#include "Engine/Camera/MapController.h"

// ---- What a pixel shows

// Toward the horizon the ground runs away without end. Beyond the reach of the far plane it stands still instead, so
// that no finger there can fling the camera round the world.
vec2d CMapController::FindGround(const vec2i& pixel) const {
    constexpr double kMinReach = 1600;
    const C3DCamera::TRay ray = m_camera.GetRay(pixel);
    vec3d sight = ray.far - ray.near;
    sight /= sight.Dot(m_camera.GetAxis(C3DCamera::TAxe::Z));

    const vec3d eye = m_camera.GetPosition();
    const double reach = std::max(eye.y * kMaxGroundDepth, kMinReach);
    const double depth = -sight.y * reach > eye.y ? eye.y / -sight.y : reach;
    return {eye.x + sight.x * depth / m_camera.GetLongitudeScale(), eye.z + sight.z * depth};
}

vec2i CMapController::GetGroundPoint(const vec2i& pixel) const {
    const vec2d place = FindGround(pixel);
    return {ToFine(place.x), ToFine(place.y)};
}

vec2i CMapController::GetScreenPoint(const vec2i& place) const {
    const double x = GetNearestCopy(FromFine(place).x, m_camera.GetPosition().x);
    return m_camera.WorldToScreenConst({ToFine(x), place.y});
}

std::optional<vec2d> CMapController::FindOnGlobe(const vec2i& pixel) {
    UpdateCentre();
    const std::optional<vec2i> place = m_scene.FindPlaceOnGlobe(pixel, m_centre);
    return place ? std::optional(vec2d(*place)) : std::nullopt;
}

// ---- Bringing a place there

void CMapController::PutWorldPointUnderScreenPoint(const vec2i& place, const vec2i& pixel) {
    PutUnder(FromFine(place), pixel);
}

void CMapController::PutUnder(const vec2d& place, const vec2i& pixel) {
    IsOnGlobe() ? PutUnderOnGlobe(place, pixel) : PutUnderOnGround(place, pixel);
}

// One move would do, but at another latitude the world is drawn with another width.
void CMapController::PutUnderOnGround(const vec2d& place, const vec2i& pixel) {
    constexpr int32_t kPasses = 4;
    for (int32_t pass = 0; pass < kPasses; ++pass) {
        const vec3i before = m_camera.GetPositionFixed();
        const vec2d way = place - FindGround(pixel);
        MoveCamera({way.x, 0, way.y});
        if (m_camera.GetPositionFixed() == before) return;
    }
}

// What the pixel would show with latitude and longitude 0 in the middle tells how it lies to the middle, wherever that
// is. Two latitudes of the middle bring the place's own one there, on this side of a pole and beyond it: the nearer one
// is taken. North stays where it is, so a place close to a pole can only come as near as possible to a pixel aside.
void CMapController::PutUnderOnGlobe(const vec2d& place, const vec2i& pixel) {
    constexpr double kRadians = ToRadians(1 / kMapUnitsPerDegree), kPole = ToRadians(90);
    const std::optional<vec2i> offset = m_scene.FindPlaceOnGlobe(pixel, {});
    if (!offset) return;
    const vec2d angles = vec2d(*offset) * kRadians;
    const double east = std::cos(angles.y) * std::sin(angles.x), north = std::sin(angles.y);
    const double front = std::cos(angles.y) * std::cos(angles.x);

    UpdateCentre();
    const double present = m_centre.y * kRadians, lead = std::atan2(north, front);
    const double height = std::sin(std::clamp(place.y * kRadians, -kPole, kPole)) / std::hypot(north, front);
    const double near = std::asin(std::clamp(height, -1.0, 1.0)) - lead;
    const double beyond = std::copysign(2 * kPole, place.y) - near - 2 * lead;
    const double latitude =
        std::clamp(std::abs(near - present) <= std::abs(beyond - present) ? near : beyond, -kPole, kPole);
    const double aside = std::atan2(east, front * std::cos(latitude) - north * std::sin(latitude));
    MoveCamera({place.x - aside / kRadians - m_centre.x, 0, latitude / kRadians - m_centre.y});
}

// ---- The anchor

CMapController::TAnchor CMapController::MakeAnchor() {
    return MakeAnchorAt(m_scene.IsFollowingPosition() ? GetCursorPoint() : GetSceneCursor());
}

CMapController::TAnchor CMapController::MakeAnchorAt(const vec2i& pixel) {
    const bool onGlobe = IsOnGlobe();
    if (m_keptAnchor && m_keptAnchor->anchor.pixel == pixel && m_keptAnchor->pose == GetCameraPose()) {
        return {m_keptAnchor->anchor.place, pixel, onGlobe};
    }
    return {onGlobe ? FindOnGlobe(pixel) : FindGround(pixel), pixel, onGlobe};
}

void CMapController::RestoreAnchor(const TAnchor& anchor) {
    if (anchor.onGlobe && !IsAtGlobeAltitude() && IsTopDown() && !m_scene.Was2DBeforeGlobe()) ReturnTo3DFromGlobe();
    if (!anchor.place) return;
    PutUnder(*anchor.place, anchor.pixel);
    m_keptAnchor = {anchor, GetCameraPose()};
}
