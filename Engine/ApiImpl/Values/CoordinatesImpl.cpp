/*
 * Converts positions between degrees, map points and streams, and answers questions about two
 * positions. The members work on plain degrees and metres; ReadDegrees and WriteDegrees turn them
 * into integers for streams, and the map functions scale them to map units. Validity is worked out
 * from the numbers at each call, with no flag kept for it, and IsEqual needs it of both sides.
 */
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"

#include <cmath>
#include <numbers>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Math.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

// An int32_t reaches 214.7 at this scale, so 180 degrees (1,800,000,000) still fit.
constexpr double kUnitsPerDegree = 1e7;  // in streams, also per metre

// Leaves value alone when the stream fails.
bool ReadDegrees(z48PStream& stream, double& value) {
    int32_t units;
    if (!stream.Read(units)) return false;
    value = units / kUnitsPerDegree;
    return true;
}

bool WriteDegrees(z48PStream& stream, double value) {
    return stream.Write(z48Round<int32_t>(value * kUnitsPerDegree));
}

// In degrees the tolerance is about 11 cm along a meridian; for altitudes the same number means a
// thousandth of a millimetre. NaN is near nothing.
bool IsNear(double a, double b) {
    constexpr double kTolerance = 1e-6;
    return a - kTolerance <= b && b <= a + kTolerance;
}

// Places closer than this are one place for their direction: a hundredth of a second of arc.
int64_t ToArcUnits(double degrees) {
    return z48Round<int64_t>(degrees * 360000);
}

}  // namespace

// The limits lie a little above 90 and 180 so that a pole or the 180th meridian with a rounding
// error still passes. NaN fails both comparisons. The altitude has no say.
bool CCoordinatesImpl::IsValid() const {
    return std::abs(m_latitude) < 90.000001 && std::abs(m_longitude) < 180.000001;
}

// An undefined position equals nothing, not even itself.
bool CCoordinatesImpl::IsEqual(const ICoordinates& other) const {
    return IsValid() && other.IsValid() && IsNear(m_latitude, other.GetLatitude()) &&
           IsNear(m_longitude, other.GetLongitude()) && IsNear(m_altitude, other.GetAltitude());
}

double CCoordinatesImpl::Distance(const ICoordinates& other) const {
    double azimuth, distance;
    z48PMath<double>::GeodesicDistAzimuth(m_latitude, m_longitude, other.GetLatitude(), other.GetLongitude(), azimuth,
                                          distance);
    return distance;
}

// Degrees clockwise from north, from 0 up to but not including 360, reckoned on a sphere.
double CCoordinatesImpl::Azimuth(const ICoordinates& other) const {
    const double toLatitude = other.GetLatitude(), toLongitude = other.GetLongitude();
    // On one meridian the answer is plain south or north. The same place gives 0.
    if (ToArcUnits(m_longitude) == ToArcUnits(toLongitude)) {
        return ToArcUnits(toLatitude) < ToArcUnits(m_latitude) ? 180 : 0;
    }
    constexpr double kRadian = std::numbers::pi / 180;
    const double from = m_latitude * kRadian, to = toLatitude * kRadian;
    // May exceed half a circle: from 179 to -179 it is -358 degrees, whose sine is that of +2, so
    // the way still leads east.
    const double turn = (toLongitude - m_longitude) * kRadian;
    const double east = std::sin(turn) * std::cos(to);
    const double north = std::cos(from) * std::sin(to) - std::sin(from) * std::cos(to) * std::cos(turn);
    // atan2 gives -180 to 180. Due west is -90, and -90 + 360 = 270; due east is 90 + 360 = 450,
    // which fmod brings back to 90.
    return std::fmod(std::atan2(east, north) / kRadian + 360, 360);
}

// Stops at the first failure, and the values read before it stay changed.
bool CCoordinatesImpl::ReadFromStream(z48PStream& stream) {
    return ReadDegrees(stream, m_latitude) && ReadDegrees(stream, m_longitude) && ReadDegrees(stream, m_altitude);
}

bool CCoordinatesImpl::WriteToStream(z48PStream& stream) const {
    return WriteDegrees(stream, m_latitude) && WriteDegrees(stream, m_longitude) && WriteDegrees(stream, m_altitude);
}

vec2i GeoCoordinatesToVec2i(const ICoordinates& position) {
    return {z48Round<int32_t>(position.GetLongitude() * kMapUnitsPerDegree),
            z48Round<int32_t>(position.GetLatitude() * kMapUnitsPerDegree)};
}

// y is the latitude and x the longitude, so they change places here. The altitude becomes 0.
CCoordinatesImpl Vec2iToGeoCoordinates(const vec2i& point) {
    return {point.y / kMapUnitsPerDegree, point.x / kMapUnitsPerDegree};
}

// Horizontal comes before vertical, the reverse of the order of the members. WriteToStream must
// keep the same order.
bool CQualifiedCoordinatesImpl::ReadFromStream(z48PStream& stream) {
    return m_coordinates.ReadFromStream(stream) && stream.Read(m_horizontalAccuracy) && stream.Read(m_verticalAccuracy);
}

bool CQualifiedCoordinatesImpl::WriteToStream(z48PStream& stream) const {
    return m_coordinates.WriteToStream(stream) && stream.Write(m_horizontalAccuracy) &&
           stream.Write(m_verticalAccuracy);
}

}  // namespace z48ApiImpl
