/*
 * Sets a perspective camera over a point of a sphere and converts between map places, pixels and
 * directions in the sphere's space. The constructor derives all values from one sight, and in
 * order: the focal length, then the distance, then the horizon's radius in pixels, which needs
 * both. The other methods only read them, so a new sight takes a new camera.
 */
#include "Engine/MapRes/WorldMap/Globe/GlobeCamera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Camera/CameraPose.h"
#include "Engine/Camera/OrthoGlobeProjection.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

// A point at this angle from the middle lies R * sin(angle) aside and R * cos(angle) toward the
// camera. It touches the screen's edge when aside / (distance - toward) equals the tangent, and
// `nearest` is that solved for the distance. For 90 degrees and a tangent of 1 it is 50, on the
// surface itself, so 1.1 radii, or 55, is the least.
double GetCameraDistance(const TGlobeSight& sight, double tangent) {
    constexpr double kBackingOff = 400;
    // Half of what the flat map shows from there, as an angle. A very wide view shows no more than half of the earth.
    const double angle = std::min(2 * sight.globeFrom * tangent / kWorldWidth, 0.5) * std::numbers::pi;
    const double range = sight.maxHeight - sight.globeFrom;
    const double risen = range > 0 ? std::max(sight.height - sight.globeFrom, 0.0) / range : 0;
    const double nearest = CGlobeCamera::kRadius * (std::cos(angle) + std::sin(angle) / tangent);
    return std::max(nearest, 1.1 * CGlobeCamera::kRadius) + risen * kBackingOff;
}

}  // namespace

CGlobeCamera::CGlobeCamera(const TGlobeSight& sight)
    : m_place(sight.place), m_screen(sight.screen), m_viewAngle(std::clamp(sight.viewAngle, 1.0, 179.0)) {
    // The clamp above keeps this tangent finite and above 0. A screen 600 pixels high with 90
    // degrees has a focal length of 600 / (2 * 1) = 300.
    const double tangent = std::tan(ToRadians(m_viewAngle / 2));
    m_focalLength = std::max(m_screen.y, 1) / (2 * tangent);
    m_distance = GetCameraDistance(sight, tangent);
    m_screenRadius = z48Round<int32_t>(m_focalLength * GetHorizonRadius() / (m_distance - GetHorizonOffset()));

    const double longitude = ToRadians(m_place.x / kMapUnitsPerDegree);
    m_centre = GetDirection(m_place);
    // Taken from the longitude alone, so that it has length 1 even over a pole.
    m_east = {std::cos(longitude), -std::sin(longitude), 0};
    m_north = m_east.Cross(m_centre);
    // At heading 0 right is east and up is north; at 90 degrees up is east and right is south.
    m_right = m_east * std::cos(sight.heading) - m_north * std::sin(sight.heading);
    m_up = m_east * std::sin(sight.heading) + m_north * std::cos(sight.heading);
}

vec3d CGlobeCamera::GetDirection(const vec2d& place) {
    const double longitude = ToRadians(place.x / kMapUnitsPerDegree),
                 latitude = ToRadians(place.y / kMapUnitsPerDegree);
    return {std::cos(latitude) * std::sin(longitude), std::cos(latitude) * std::cos(longitude), std::sin(latitude)};
}

double CGlobeCamera::GetHorizonRadius() const {
    return kRadius / m_distance * std::sqrt(m_distance * m_distance - kRadius * kRadius);
}

// ---- Places and pixels

std::optional<vec2i> CGlobeCamera::ProjectPoint(const vec2i& place) const {
    constexpr double kCosine60 = 0.5;
    const vec3d point = GetDirection(vec2d(place)) * kRadius;
    const double front = point.Dot(m_centre);
    // From a distance of 55 the horizon lies at 2500 / 55 = 45.5 and is the stricter limit; from
    // 100 on it is the 25 of the 60 degrees.
    if (front <= std::max(kCosine60 * kRadius, GetHorizonOffset())) return std::nullopt;
    const vec2d pixel =
        GetScreenCentre() + vec2d(point.Dot(m_right), -point.Dot(m_up)) * (m_focalLength / (m_distance - front));
    return vec2i(z48Round<int32_t>(pixel.x), z48Round<int32_t>(pixel.y));
}

// The line of sight meets the sphere in a point. Which place that is, a view from infinitely far away can tell.
std::optional<vec2i> CGlobeCamera::FindPlace(const vec2i& pixel) const {
    constexpr int32_t kDisc = 1 << 26;  // so large that its pixels are finer than map units
    const vec2d slope = (vec2d(pixel) - GetScreenCentre()) / m_focalLength;
    const double stretch = 1 + slope.GetSquaredLength();
    // The discriminant of the quadratic equation for where the ray meets the sphere. Below 0 the
    // ray misses; otherwise the smaller root, taken below, is the near side.
    const double inside = m_distance * m_distance - stretch * (m_distance * m_distance - kRadius * kRadius);
    if (inside < 0) return std::nullopt;
    const double depth = (m_distance - std::sqrt(inside)) / stretch;
    const vec3d aside = (m_right * slope.x - m_up * slope.y) * (depth / kRadius * kDisc);

    TOrthoGlobeProjection projection(false, true, static_cast<int32_t>(kMapUnitsPerDegree));
    projection.SetCenterPrecise({}, kDisc, {GetNearestCopy(m_place.x, 0), m_place.y});
    vec2i place;
    // Measuring along east and north instead of right and up takes the heading out again, as the
    // projection has north at its top.
    const vec2i offset(z48Round<int32_t>(aside.Dot(m_east)), z48Round<int32_t>(-aside.Dot(m_north)));
    return projection.ScreenToGeo(offset, place) ? std::optional(place) : std::nullopt;
}

bool CGlobeCamera::IsInsideGlobeDisc(const vec2i& pixel) const {
    return (vec2d(pixel) - GetScreenCentre()).GetLength() <= m_screenRadius;
}

// ---- For drawing

z48PMatrix4<float> CGlobeCamera::GetProjection() const {
    constexpr double kNear = 1, kFar = 1000;
    const double aspect = static_cast<double>(std::max(m_screen.x, 1)) / std::max(m_screen.y, 1);
    z48PMatrix4<float> projection;
    projection.SetPerspective(static_cast<float>(m_viewAngle), static_cast<float>(aspect), kNear, kFar);
    return projection;
}

z48PMatrix4<float> CGlobeCamera::GetView() const {
    z48PMatrix4<float> view;
    // Row 2 makes depth grow away from the camera: the earth's centre lands at m_distance, the
    // middle of the visible side at m_distance - kRadius.
    view.SetRow(0, z48PVector4<float>(vec3(m_right), 0));
    view.SetRow(1, z48PVector4<float>(vec3(m_up), 0));
    view.SetRow(2, z48PVector4<float>(vec3(-m_centre), static_cast<float>(m_distance)));
    return view;
}

// It looks 1.3 times as wide as the globe.
std::array<vec3, 4> CGlobeCamera::GetHalo() const {
    constexpr double kWidth = 1.3, kAhead = 0.2;
    const double horizon = GetHorizonRadius(), ahead = kAhead * horizon;
    // The square stands nearer than the horizon, so it shrinks in proportion to look 1.3 times as
    // wide. At distance 100 the horizon has radius 43.3 and is 75 away; the square is 66.3 away
    // and gets a half width of 49.8.
    const double half = kWidth * horizon * (1 - ahead / (m_distance - GetHorizonOffset()));
    const vec3d middle = m_centre * (GetHorizonOffset() + ahead), right = m_right * half, up = m_up * half;
    return {vec3(middle + right + up), vec3(middle - right + up), vec3(middle - right - up), vec3(middle + right - up)};
}

vec3d CGlobeCamera::ToGlobeSpace(const vec3& direction) const {
    const vec3d local(direction);
    return m_east * local.x + m_centre * local.y + m_north * local.z;
}
