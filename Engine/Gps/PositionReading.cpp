/*
 * Turns a position of the host into the engine's location record. SetFromPosition writes
 * coordinates, motion, times and satellite count first, and goes on to accuracy, kind and
 * satellites when the position is valid and lies on the earth. The order matters: the satellite
 * count has to be settled before SetKind derives the dimension from it, and for a network fix
 * SetKind takes back the motion that SetMotion has set.
 */
#include "Engine/Gps/PositionReading.h"

#include <algorithm>

#include "Engine/Api/List.h"
#include "Engine/Api/Position.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Core/Numbers.h"

using Z48::TAdvancedLocation;
using EDimension = TAdvancedLocation::EDimension;
using EKind = TAdvancedLocation::EKind;
using EMethod = z48Api::IPosition::EMethod;

namespace {

constexpr int32_t kSatellitesForTwoDimensions = 3;

// The comparisons fail for NaN, which therefore isn't on the earth. The tolerance lets 90 and 180
// themselves pass, and what rounding adds to them.
bool IsOnEarth(const TAdvancedLocation& location) {
    constexpr double kTolerance = 0.000001;
    return std::abs(location.latitude) < 90 + kTolerance && std::abs(location.longitude) < 180 + kTolerance;
}

double OrUndefined(double degrees) {
    return std::isfinite(degrees) ? degrees : TAdvancedLocation::kUndefined;
}

// Metres.
float ReadLength(double metres, float unknown) {
    const auto length = static_cast<float>(metres);
    return std::isfinite(length) ? length : unknown;
}
float ReadAccuracy(double metres) {
    // -7 becomes -1 and -0.5 stays, but either is below zero, which SetFromPosition reads as
    // unknown.
    return std::max(ReadLength(metres, -1), -1.0f);
}

// std::clamp would hand NaN on, hence the test before it. A course of 370 becomes 360, not 10, and
// an infinite speed 255.
void SetMotion(TAdvancedLocation& location, const z48Api::IPosition& position) {
    constexpr float kFullTurn = 360, kFastest = 255;
    const auto course = static_cast<float>(position.GetCourse()), speed = static_cast<float>(position.GetSpeed());
    location.hasCourse = position.HasCourse() && !std::isnan(course);
    location.course = location.hasCourse ? std::clamp(course, 0.0f, kFullTurn) : 0;
    location.hasSpeed = position.HasSpeed() && !std::isnan(speed);
    location.speed = location.hasSpeed ? std::clamp(speed, 0.0f, kFastest) : 0;
}

// Some phones tell only how good the fix is.
int32_t EstimateSatellites(float accuracy) {
    // 9, 7 and 5 lie above kSatellitesForTwoDimensions, so SetKind makes three dimensions of an
    // accuracy up to 50 metres and two of a worse one.
    if (accuracy <= 10) return 9;
    if (accuracy <= 30) return 7;
    return accuracy <= 50 ? 5 : kSatellitesForTwoDimensions;
}

// A network fix keeps the dimension None that SetFromPosition has set.
void SetKind(TAdvancedLocation& location, EMethod method) {
    if (method != EMethod::NetworkCell && method != EMethod::NetworkWifi) {
        location.kind = EKind::Satellite;
        location.dimension =
            location.satellitesUsed > kSatellitesForTwoDimensions ? EDimension::Three : EDimension::Two;
        return;
    }
    location.kind = method == EMethod::NetworkCell ? EKind::NetworkCell : EKind::NetworkWifi;
    location.hasCourse = location.hasSpeed = false;
    location.course = location.speed = 0;
}

void SetSatellites(TAdvancedLocation& location, const z48Api::IList<z48Api::ISatelliteInfo>& satellites) {
    constexpr int32_t kStrongest = 99;
    // The record may still hold an earlier fix, so all channels are emptied first. Satellite n
    // then goes to entry n - 1; ids outside the array are skipped, and of two with the same id the
    // later one stays.
    for (TAdvancedLocation::TSatellite& channel : location.satellites) channel.signal = TAdvancedLocation::kNoSatellite;
    for (const z48Api::ISatelliteInfo& satellite : satellites) {
        const int32_t id = satellite.GetSatelliteId();
        if (!satellite.GetInUse() || id < 1 || id > std::ssize(location.satellites)) continue;
        location.satellites[static_cast<size_t>(id) - 1] = {
            .signal = static_cast<uint8_t>(std::clamp(satellite.GetSignalStrength(), 0, kStrongest)),
            .elevation = z48Saturate<uint8_t>(satellite.GetElevation()),
            .azimuth = z48Saturate<int16_t>(satellite.GetAzimuth())};
    }
}

}  // namespace

void SetFromPosition(TAdvancedLocation& location, const z48Api::IPosition& position) {
    const z48Api::IQualifiedCoordinates& place = position.GetQualifiedCoordinates();
    const z48Api::ICoordinates& coordinates = place.GetCoordinates();
    location.latitude = OrUndefined(coordinates.GetLatitude());
    location.longitude = OrUndefined(coordinates.GetLongitude());
    location.altitude = ReadLength(coordinates.GetAltitude(), 0);
    SetMotion(location, position);
    location.satelliteTime = z48ApiImpl::CTimeImpl(position.GetSatelliteTime()).GetTime();
    location.fixTime = z48ApiImpl::CTimeImpl(position.GetFixTime()).GetTime();
    // Set ahead of the return below, which leaves accuracy, kind and satellites as they were.
    location.dimension = EDimension::None;
    location.isValid = false;
    location.satellitesUsed = position.GetNumberOfSatellitesUsed();
    if (!position.IsValid() || !IsOnEarth(location)) return;

    location.horizontalAccuracy = ReadAccuracy(place.GetHorizontalAccuracy());
    location.verticalAccuracy = ReadAccuracy(place.GetVerticalAccuracy());
    const bool isAccuracyKnown = location.horizontalAccuracy >= 0;
    if (isAccuracyKnown && location.satellitesUsed == 0) {
        location.satellitesUsed = EstimateSatellites(location.horizontalAccuracy);
    }
    // With a known accuracy the satellite count doesn't matter. Without one, 3 satellites make the
    // fix valid and 2 don't.
    location.isValid = isAccuracyKnown || location.satellitesUsed >= kSatellitesForTwoDimensions;
    SetKind(location, position.GetMethod());
    SetSatellites(location, position.GetSatellites());
}
