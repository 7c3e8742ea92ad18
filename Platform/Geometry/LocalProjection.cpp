/*
 * Measures distances, directions and points between on a plane whose x axis is shortened by a
 * cosine. The integer distances share one path: GetFactors makes a fixed-point pair,
 * GetSquaredPlaneDistance places both points with it, and the caller takes the root. The class
 * brings its own scale, the free functions a constant for half metres. The wrapped functions use
 * no cosine and first move one point by a whole world where that is nearer.
 */
#include "Platform/Geometry/LocalProjection.h"

#include <algorithm>
#include <cmath>

#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

using TFactors = z48PVec2<int64_t>;

// Factors turn map units into units of the plane and have 29 fraction bits.
constexpr int kFractionBits = 29;
constexpr double kFactorOne = 1 << kFractionBits;
constexpr double kMetresPerDegree = 111258;  // along a meridian
// In half metres, about 2.225 to a map unit, which is why GetDistanceWithFactors halves its root.
constexpr auto kHalfMetresPerUnit = static_cast<int64_t>(2 * kMetresPerDegree / kMapUnitsPerDegree * kFactorOne);

double GetCosine(double latitude, double lowest) {
    // South counts like north. With a lowest of 30 the equator is taken for 30 degrees and gives
    // 0.866, and 75 degrees is taken for 60 and gives 0.5.
    const double degrees = std::clamp(std::abs(latitude) / kMapUnitsPerDegree, lowest, 60.0);
    return std::cos(degrees * (std::numbers::pi / 180));
}
double GetClampedCosine(double latitude) {
    return GetCosine(latitude, 30);
}
double GetMiddle(double a, double b) {
    return (a + b) / 2;
}

TFactors GetFactors(int64_t factor, double cosine) {
    return {z48Round<int64_t>(factor * cosine), factor};
}

// Between the places that the points get on the plane, which are whole units.
int64_t GetSquaredPlaneDistance(const vec2i& a, const vec2i& b, const TFactors& factors) {
    // Half of one, added before the shift, rounds to the nearest: 100 map units become 222.5 half
    // metres and so 223.
    const auto place = [](int64_t unit, int64_t factor) {
        return (unit * factor + (1 << (kFractionBits - 1))) >> kFractionBits;
    };
    const int64_t dx = place(b.x, factors.x) - place(a.x, factors.x);
    const int64_t dy = place(b.y, factors.y) - place(a.y, factors.y);
    return dx * dx + dy * dy;
}

// The point itself or its double one world away, whichever is nearer to the other point.
vec2i GetNearerDouble(const vec2i& point, const vec2i& to) {
    const int64_t way = int64_t{to.x} - point.x;
    // With the point at -17,900,000 and the other at 17,900,000 the way is more than half a world,
    // so the point moves to 18,100,000, outside kWorldBox.
    const int32_t turn = way > kWorldWidth / 2 ? kWorldWidth : way < -kWorldWidth / 2 ? -kWorldWidth : 0;
    return {point.x + turn, point.y};
}

}  // namespace

void CLocalProjection::Init(float longitude, float latitude, float scale, float factor) {
    m_origin = {z48Round<int32_t>(longitude * kMapUnitsPerDegree), z48Round<int32_t>(latitude * kMapUnitsPerDegree)};
    m_factor = factor;
    m_scale.y = scale / kMapUnitsPerDegree;
    // Multiplies m_scale.y, which must be set before.
    SetLongitudeFactor(0.8);
}

double CLocalProjection::GetMeanLatitudeCos(float y1, float y2) {
    return GetCosine(GetMiddle(y1, y2), 0);
}

double CLocalProjection::GetSquaredDistance(const vec2i& a, const vec2i& b) const {
    // Only the y scale is read; x gets the cosine for these two points, whatever
    // UpdateLongitudeScale has set.
    const auto factor = z48Saturate<int64_t>(m_scale.y * kFactorOne);
    const TFactors factors = GetFactors(factor, GetClampedCosine(GetMiddle(a.y, b.y)));
    return m_factor * m_factor * static_cast<double>(GetSquaredPlaneDistance(a, b, factors));
}

int32_t CLocalProjection::GetDistance(const vec2i& a, const vec2i& b) const {
    return z48Saturate<int32_t>(std::sqrt(GetSquaredDistance(a, b)));
}

double CLocalProjection::GetSquaredDistance3D(const vec3& p, const vec3& q) const {
    const vec2d ground(p.x - q.x, p.z - q.z);
    const vec2d scale = vec2d(GetClampedCosine(GetMiddle(p.z, q.z)), 1) * m_scale.y * m_factor;
    const double rise = p.y - q.y;
    return (ground * scale).GetSquaredLength() + rise * rise;
}

double CLocalProjection::GetDistance3D(const vec3& p, const vec3& q) const {
    return std::sqrt(GetSquaredDistance3D(p, q));
}

double CLocalProjection::GetAzimuth(const vec2i& a, const vec2i& b) const {
    // The points count y southward from the origin, hence the subtraction. This cosine is not held
    // between limits.
    const double latitude = (m_origin.y - GetMiddle(a.y, b.y)) / kMapUnitsPerDegree;
    const vec2d way((double(b.x) - a.x) * std::cos(latitude * (std::numbers::pi / 180)), double(a.y) - b.y);
    return GetDirectionAngle(way, vec2d(), true);
}

double GetClampedLatitudeCos(double latitude) {
    return GetClampedCosine(latitude);
}

int32_t GetApproxDistanceM(const vec2i& a, const vec2i& b) {
    return GetDistanceWithFactors(a, b, GetFactors(kHalfMetresPerUnit, GetClampedCosine(GetMiddle(a.y, b.y))));
}

z48PVec2<int64_t> GetDistanceFactors(int32_t latitude) {
    return GetFactors(kHalfMetresPerUnit, GetClampedCosine(latitude));
}

int32_t GetDistanceWithFactors(const vec2i& a, const vec2i& b, const z48PVec2<int64_t>& factors) {
    return z48Saturate<int32_t>(std::sqrt(static_cast<double>(GetSquaredPlaneDistance(a, b, factors))) / 2);
}

int32_t GetDistanceWrapped(const vec2i& a, const vec2i& b, bool wrap) {
    return a.GetDistance(wrap ? GetNearerDouble(b, a) : b);
}

vec2i InterpolateWrapped(const vec2i& a, const vec2i& b, float ratio, bool wrap) {
    const vec2i target = wrap ? GetNearerDouble(b, a) : b;
    vec2i point = z48PGeometry2D::GetPointAtRatio(a, target, ratio);
    // Takes back the turn that GetNearerDouble added, which is 0 if there was none. From
    // 17,900,000 to -17,900,000 a ratio of 0.75 gives 18,050,000, and so -17,950,000.
    if (point.x < kWorldBox.minX || point.x > kWorldBox.maxX) point.x -= target.x - b.x;
    return point;
}
