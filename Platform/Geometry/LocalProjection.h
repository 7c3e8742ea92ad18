// Distances and directions on the map. Around a place it is taken for a plane whose x axis is shortened by the cosine
// of the latitude; that cosine is held between those of 30 and 60 degrees, except where something else is said.
#pragma once

#include <cstdint>
#include <numbers>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Geometry/Vector3.h"

// The projection of one open map.
class CLocalProjection {
public:
    // The place where the map's own coordinates begin, in degrees, what a degree measures, and what a distance is
    // multiplied by in the end.
    void Init(float longitude, float latitude, float scale, float factor);

    const vec2i& GetOrigin() const { return m_origin; }
    // From the plane to metres.
    double GetDistanceFactor() const { return m_factor; }
    // From map units to the plane. UpdateLongitudeScale fits x to the latitudes between two map points.
    const vec2d& GetScale() const { return m_scale; }
    void UpdateLongitudeScale(float y1, float y2) { SetLongitudeFactor(GetMeanLatitudeCos(y1, y2)); }
    void SetLongitudeFactor(double cosine) { m_scale.x = m_scale.y * cosine; }
    // Between two map points; only held above the cosine of 60 degrees.
    static double GetMeanLatitudeCos(float y1, float y2);

    double GetSquaredDistance(const vec2i& a, const vec2i& b) const;
    int32_t GetDistance(const vec2i& a, const vec2i& b) const;
    // Between points (x, height, y); the height is a distance already.
    double GetSquaredDistance3D(const vec3& p, const vec3& q) const;
    double GetDistance3D(const vec3& p, const vec3& q) const;
    // The way from a to b in degrees from -180 to 180, clockwise from north. Both points are in the map's own
    // coordinates, with y growing southward.
    double GetAzimuth(const vec2i& a, const vec2i& b) const;

private:
    vec2i m_origin;
    double m_factor = 0.5;
    vec2d m_scale = {0.8 * 2.22111, 2.22111};
};

// The cosine for a latitude in map units, which is held between 30 and 60 degrees.
double GetClampedLatitudeCos(double latitude);

// The distance in metres, good for what is near. Who measures much around one latitude takes the factors for it once.
int32_t GetApproxDistanceM(const vec2i& a, const vec2i& b);
z48PVec2<int64_t> GetDistanceFactors(int32_t latitude);
int32_t GetDistanceWithFactors(const vec2i& a, const vec2i& b, const z48PVec2<int64_t>& factors);

// In map units. With wrap the shorter way round the earth counts.
int32_t GetDistanceWrapped(const vec2i& a, const vec2i& b, bool wrap);
vec2i InterpolateWrapped(const vec2i& a, const vec2i& b, float ratio, bool wrap);

// Of the way from b to a, from the y axis toward the x axis; 0 when there is none.
template <class T>
double GetDirectionAngle(const z48PVec2<T>& a, const z48PVec2<T>& b, bool inDegrees) {
    const vec2d way = vec2d(a) - vec2d(b);
    const double angle = std::atan2(way.x, way.y);
    return inDegrees ? angle * (180 / std::numbers::pi) : angle;
}
