/*
 * Turns map units into metres, distances and directions. Init takes the corner and the scale from
 * a map and derives factors from them, which the conversions then share. Integer places are
 * multiplied by fixed-point factors with 28 fractional bits, while places in doubles use the scale
 * directly. Conversions to the plane of the map use one latitude for everything; the quick
 * distances and directions between two places take the latitude halfway between them. The slower
 * functions go through degrees and calculate on the ellipsoid.
 */
#include "SearchSys/src/Common/imc_WGS84Utils.h"

#include <cmath>
#include <numbers>

#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Math.h"

// Everything is reset first, so that null leaves the default scale and a zero origin, by which
// HasOrigin later recognizes absolute places.
bool CWGS84Utils::Init(const CMapBaseValues* map) {
    *this = {};
    if (!map) return true;
    m_origin = vec2d(map->west, map->north) * kMapUnitsPerDegree;
    m_scale = map->metresPerDegree;
    m_distanceFactor = map->distanceFactor;
    m_yFactor = m_scale / kMapUnitsPerDegree * kFixedOne;
    // The factor has to fit into an int32_t after rounding, which limits a map unit to less than 8
    // metres, as 8 * 2^28 is 2^31. Written as a negation, the test also turns away NaN.
    if (!(std::abs(m_yFactor) < static_cast<double>(INT32_MAX))) {
        Z48_LOG(Warning, "Init(): Possible overflow!");
        return false;
    }
    // Half the height of the box below its northern edge: 200000 is twice the 100000 units of a
    // degree. With north at 50 and a height of 400000 units the middle is 48.
    const double middle = map->north - static_cast<uint32_t>(map->mapBox.maxY - map->mapBox.minY) / 200000.0;
    SetLatitudeFactor(GetClampedLatitudeCos(middle * kMapUnitsPerDegree));
    return true;
}

// Integer conversions read m_xFactor and those of doubles m_latitudeFactor, so both have to be set
// here. m_yFactor must be final before this is called, as it is in Init.
void CWGS84Utils::SetLatitudeFactor(double factor) {
    m_latitudeFactor = factor;
    m_xFactor = z48Round<int32_t>(m_yFactor * factor);
}

vec2i CWGS84Utils::Flip(const vec2i& place) const {
    return {z48Round<int32_t>(m_origin.x) + place.x, z48Round<int32_t>(m_origin.y) - place.y};
}

int32_t CWGS84Utils::Scale(int32_t value, int32_t factor) {
    // The product needs 64 bits. Adding 2^27, half of the divisor, rounds to the nearest metre,
    // with halves going up: at a factor of 1.5, 3 becomes 5 and -3 becomes -4.
    return static_cast<int32_t>((int64_t{value} * factor + (1 << 27)) >> 28);
}

vec2i CWGS84Utils::ConvertMapToMeters(const vec2i& place) const {
    return {Scale(place.x, m_xFactor), Scale(place.y, z48Round<int32_t>(m_yFactor))};
}

vec2d CWGS84Utils::ConvertMapToMeters(const vec2d& place) const {
    return {place.x * m_scale * m_latitudeFactor * 1e-5, place.y * m_scale * 1e-5};
}

// Divides in doubles instead of using the fixed-point factors, which only lead towards metres. The
// latitude factor must not be 0 here.
vec2i CWGS84Utils::ConvertMetersToMap(const vec2i& place) const {
    const double unit = m_scale / kMapUnitsPerDegree;
    return {z48Round<int32_t>(place.x / unit / m_latitudeFactor), z48Round<int32_t>(place.y / unit)};
}

vec2d CWGS84Utils::ConvertMetersToMap(const vec2d& place) const {
    const double unit = m_scale * 1e-5;
    return {place.x / unit / m_latitudeFactor, place.y / unit};
}

// Flips map-relative places first, because the cosine needs the true latitude and the bearing
// needs y to grow northward. Places at 48 and 50 degrees both get the x scale of 49. As that scale
// depends on the pair, results of different calls must not be mixed.
CWGS84Utils::TPair CWGS84Utils::ToLocalMeters(const vec2i& a, const vec2i& b) const {
    TPair pair = HasOrigin() ? TPair{Flip(a), Flip(b)} : TPair{a, b};
    const int32_t middle = pair.a.y + (pair.b.y - pair.a.y) / 2;
    const int32_t xFactor = z48Round<int32_t>(m_yFactor * std::cos(middle * std::numbers::pi / (kWorldWidth / 2)));
    const int32_t yFactor = z48Round<int32_t>(m_yFactor);
    for (vec2i* place : {&pair.a, &pair.b}) *place = {Scale(place->x, xFactor), Scale(place->y, yFactor)};
    return pair;
}

int32_t CWGS84Utils::GetApproxDistM(const vec2i& a, const vec2i& b) const {
    const TPair pair = ToLocalMeters(a, b);
    const vec2d way(pair.b - pair.a);
    return z48Round<int32_t>(std::sqrt(way.y * way.y + way.x * way.x) * m_distanceFactor);
}

int32_t CWGS84Utils::GetApproxPathLengthM(std::span<const vec2i> points) const {
    double length = 0;
    // Each leg has its own latitude and is already rounded to whole metres when it is added. Fewer
    // than two points give 0.
    for (size_t i = 1; i < points.size(); ++i) length += GetApproxDistM(points[i - 1], points[i]);
    return z48Round<int32_t>(length);
}

vec2d CWGS84Utils::ToDegrees(const vec2d& place) const {
    const vec2d absolute = HasOrigin() ? vec2d(m_origin.x + place.x, m_origin.y - place.y) : place;
    return {absolute.x / kMapUnitsPerDegree, absolute.y / kMapUnitsPerDegree};
}

// Andoyer's approximation.
double CWGS84Utils::GetApproxDistMFromWGS84D(const vec2d& a, const vec2d& b) const {
    // Without this, equal places would make s 0 and end up in the logged case below.
    if (a == b) return 0;
    constexpr double kRadian = 0.01745329252;
    constexpr double kFlattening = 0.0033528106647474805;
    constexpr double kEarthRadius = 6378.137;  // km
    const vec2d from = ToDegrees(a), to = ToDegrees(b);
    const auto square = [](double x) { return x * x; };
    const double middle = (from.y + to.y) / 2 * kRadian;
    const double height = (from.y - to.y) / 2 * kRadian;
    const double width = (to.x - from.x) / 2 * kRadian;
    const double sinM = square(std::sin(middle)), cosM = square(std::cos(middle));
    const double sinH = square(std::sin(height)), cosH = square(std::cos(height));
    const double sinW = square(std::sin(width)), cosW = square(std::cos(width));
    // The squared sine and cosine of half the angle between the places, seen from the centre of
    // the earth; together they are 1. That is why the angle is doubled in the result.
    const double s = sinH * cosW + cosM * sinW;
    const double c = cosH * cosW + sinM * sinW;
    const double angle = std::atan2(std::sqrt(s), std::sqrt(c));
    if (s == 0 || c == 0 || angle == 0) {
        Z48_LOG(Error, "GetApproxDistMFromWGS84D(): Divide by 0!");
        return 0;  // nearer than the sines can tell
    }
    const double r = std::sqrt(s * c) / angle;
    const double h1 = (3 * r - 1) / (2 * c), h2 = (3 * r + 1) / (2 * s);
    // The distance on a sphere in kilometres, corrected by two terms for the flattening, and then
    // turned into metres.
    return 2 * angle * kEarthRadius * (1 + kFlattening * h1 * sinM * cosH - kFlattening * h2 * cosM * sinH) * 1000;
}

int32_t CWGS84Utils::GetExactDistM(const vec2i& a, const vec2i& b) {
    double azimuth = 0, distance = 0;
    // Latitude goes before longitude. No origin is added, so map-relative places have to be
    // flipped by the caller.
    z48PMath<double>::GeodesicDistAzimuth(a.y / kMapUnitsPerDegree, a.x / kMapUnitsPerDegree, b.y / kMapUnitsPerDegree,
                                          b.x / kMapUnitsPerDegree, azimuth, distance);
    return z48Saturate<int32_t>(distance);
}

double CWGS84Utils::GetHeading(const vec2i& from, const vec2i& to) const {
    const vec2i way = ConvertMapToMeters(to) - ConvertMapToMeters(from);
    // y is negated because it grows southward on the map, while the bearing expects it to grow
    // northward. The bearing of a way to the west, -90, becomes 270 below.
    const double bearing = z48ComputeBearing({}, {way.x, -way.y});
    return bearing < 0 ? bearing + 360 : bearing;
}

double CWGS84Utils::GetNegatedAzimuth(const vec2i& from, const vec2i& to, bool precise) const {
    if (!precise) {
        const TPair pair = ToLocalMeters(from, to);
        // No y is negated here, as ToLocalMeters has already turned the places northward. A way
        // due east has the bearing 90 and yields -90.
        return -z48ComputeBearing(pair.a, pair.b);
    }
    const vec2d begin = ToDegrees(vec2d(from)), end = ToDegrees(vec2d(to));
    double azimuth = 0, distance = 0;
    z48PMath<double>::GeodesicDistAzimuth(begin.y, begin.x, end.y, end.x, azimuth, distance);
    return -azimuth;
}

double z48ComputeBearing(const vec2i& from, const vec2i& to) {
    const vec2d way(to - from);
    // x comes first in atan2, which puts 0 at north and counts clockwise: the way (1, 0) gives 90.
    return way.x == 0 && way.y == 0 ? 0 : std::atan2(way.x, way.y) * 180 / std::numbers::pi;
}
