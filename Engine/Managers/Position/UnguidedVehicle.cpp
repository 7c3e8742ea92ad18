/*
 * Moves the vehicle by the fixes of the receiver and passes them on to an observer. A valid fix
 * reaches Show only if it differs from the last one shown or the arrow has no position; invalid
 * ones remove the vehicle once the last valid one is too old. The observer gets valid and invalid
 * fixes alike, as long as it is listening.
 */
#include "Engine/Managers/Position/UnguidedVehicle.h"

#include <cmath>

#include "Engine/Camera/CameraPose.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Geometry/MapUnits.h"

using Z48::TAdvancedLocation;

namespace {

constexpr double kKmPerHour = 3.6;  // in metres per second

// How far ahead the driver looks, in metres.
double GetViewDistance(double kmPerHour) {
    // The pieces meet at their limits: 30 gives 680 and 70 gives 800 by either formula. At 50 it
    // is 680 + 120 * 20 / 40 = 740.
    if (kmPerHour > 120) return 1000;
    if (kmPerHour > 70) return 800 + 200 * (kmPerHour - 70) / 50;
    if (kmPerHour > 30) return 680 + 120 * (kmPerHour - 30) / 40;
    return 600 + 80 * kmPerHour / 30;
}

bool ShowsTheSame(const TAdvancedLocation& a, const TAdvancedLocation& b) {
    return a.latitude == b.latitude && a.longitude == b.longitude && a.course == b.course && a.speed == b.speed &&
           a.horizontalAccuracy == b.horizontalAccuracy && a.compass == b.compass;
}

// The phone may lie in its holder or in the hand: where there is a compass, the arrow follows it.
std::optional<double> GetHeading(const TAdvancedLocation& fix) {
    // With neither compass nor course there is no heading, which stands for keeping the last one.
    if (fix.compass[0] != TAdvancedLocation::kNoCompass) return ToRadians(fix.compass[0]);
    return fix.hasCourse ? std::optional(ToRadians(fix.course)) : std::nullopt;
}

}  // namespace

void CUnguidedVehicle::GpsDataUpdated(const TAdvancedLocation& fix, bool) {
    // In microseconds, like the clock: ten seconds.
    constexpr int64_t kPatience = 10'000'000;
    const int64_t now = z48PClock::Steady();
    if (fix.isValid) {
        // Also set for a repeated fix that isn't shown again, so a vehicle at rest does not run
        // out of time.
        m_lastValid = now;
        if (!m_vehicle.GetArrow().GetPosition() || !ShowsTheSame(fix, m_shown)) Show(fix);
    } else if (now - m_lastValid > kPatience) {
        m_vehicle.Remove();
    }
    if (m_observer && m_observer->IsPositionListenerActive()) TellObserver(fix);
}

void CUnguidedVehicle::TellObserver(const TAdvancedLocation& fix) {
    constexpr int32_t kPlain = 1, kOfNetwork = 2;
    // Needs an observer, which the caller has checked.
    m_position.SetFromLocation(fix, fix.kind == TAdvancedLocation::EKind::Satellite ? kPlain : kOfNetwork);
    m_observer->UpdatePositionAndState(m_position, m_scene.GetEngine().GetGpsSys().GetSourceStatus(), false);
}

void CUnguidedVehicle::Show(const TAdvancedLocation& fix) {
    constexpr double kStandingError = 30;  // of a heading at less than walking speed, in degrees
    constexpr double kWalking = 5;
    const double speed = fix.speed * kKmPerHour;
    m_shown = fix;
    m_vehicle.GetArrow().SetPositionKind(fix.kind);
    // Longitude and latitude share one factor. A speed of 1 metre per second is 3.6 km/h and gets
    // the error of 30 degrees, while 2 are 7.2 km/h and get 0.
    m_vehicle.MoveTo({.position = vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree,
                      .heading = GetHeading(fix),
                      .speed = speed,
                      .accuracy = fix.horizontalAccuracy,
                      .headingError = speed < kWalking ? kStandingError : 0},
                     static_cast<float>(GetViewDistance(speed)));
}
