/*
 * Finds the place that a pixel shows on a globe in orthographic projection, where all lines of
 * sight run parallel. The centre and radius have to be set first, because the conversions read
 * them together with the stored sine and cosine of the latitude. The whole-number conversion
 * rounds the outcome of the precise one.
 */
#include "Engine/Camera/OrthoGlobeProjection.h"

#include <algorithm>
#include <cmath>

#include "Engine/Camera/CameraPose.h"

void TOrthoGlobeProjection::SetCenterPrecise(const vec2i& screenCentre, int32_t radius, const vec2d& geoCentre) {
    const double pole = 90.0 * m_scale;
    m_screenCentre = screenCentre;
    m_radius = radius;
    m_centre = {std::clamp(geoCentre.x, -2 * pole, 2 * pole), std::clamp(geoCentre.y, -pole, pole)};
    const double latitude = ToRadians(m_centre.y / m_scale);
    m_sinLatitude = std::sin(latitude);
    m_cosLatitude = std::cos(latitude);
}

bool TOrthoGlobeProjection::ScreenToGeoPrecise(const vec2i& offset, vec2d& place) const {
    if (offset == vec2i()) {
        place = m_centre;
        return true;
    }
    const vec2d pixel(offset.x * m_direction.x, offset.y * m_direction.y);
    const double squaredDepth = m_radius * m_radius - pixel.GetSquaredLength();
    // Beside the globe: at a radius of 100, an offset of (80, 80) misses it.
    if (squaredDepth < 0) return false;

    // The point of the sphere, turned so that the equator lies level.
    const double depth = std::sqrt(squaredDepth);
    const double north = depth * m_sinLatitude + pixel.y * m_cosLatitude;
    const double front = depth * m_cosLatitude - pixel.y * m_sinLatitude;
    const double unitsPerRadian = ToDegrees(m_scale);
    // With the centre on the equator, a radius of 100 and 50 pixels north, the depth is 86.6 and
    // the latitude 30 degrees. The longitude is not wrapped.
    place = {m_centre.x + std::atan2(pixel.x, front) * unitsPerRadian,
             std::atan2(north, std::hypot(pixel.x, front)) * unitsPerRadian};
    return true;
}

bool TOrthoGlobeProjection::ScreenToGeo(const vec2i& offset, vec2i& place) const {
    vec2d exact;
    if (!ScreenToGeoPrecise(offset, exact)) return false;
    // Only the exact centre may be a pole; other pixels stay one unit short of it.
    const int32_t limit = 90 * m_scale - (offset == vec2i() ? 0 : 1);
    place = {z48Round<int32_t>(exact.x), std::clamp(z48Round<int32_t>(exact.y), -limit, limit)};
    return true;
}
