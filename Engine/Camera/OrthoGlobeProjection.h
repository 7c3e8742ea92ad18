// Which place of the earth does a pixel of the globe show? The globe is a sphere seen from infinitely far away.
#pragma once

#include "Platform/Geometry/Vector2.h"

class TOrthoGlobeProjection {
public:
    // Unmirrored, x grows eastward and y northward. The scale is the units of a place in one degree.
    TOrthoGlobeProjection(bool mirrorX, bool mirrorY, int32_t scale)
        : m_direction(mirrorX ? -1 : 1, mirrorY ? -1 : 1), m_scale(scale) {}

    // The place that lies in the middle of the disc, and where the disc is on the screen.
    void SetCenter(const vec2i& screenCentre, int32_t radius, const vec2i& geoCentre) {
        SetCenterPrecise(screenCentre, radius, vec2d(geoCentre));
    }
    void SetCenterPrecise(const vec2i& screenCentre, int32_t radius, const vec2d& geoCentre);
    const vec2i& GetScreenCentre() const { return m_screenCentre; }

    // The offset counts from the middle of the disc. Outside it the answer is false and the place stays as it was.
    // Longitudes go on beyond 180 degrees. But for the middle itself, whole places stay one unit away from the poles.
    bool ScreenToGeo(const vec2i& offset, vec2i& place) const;
    bool ScreenToGeoPrecise(const vec2i& offset, vec2d& place) const;

private:
    vec2d m_direction;
    int32_t m_scale;
    vec2i m_screenCentre;
    double m_radius = 0;
    vec2d m_centre;
    double m_sinLatitude = 0;  // of the centre
    double m_cosLatitude = 1;
};
