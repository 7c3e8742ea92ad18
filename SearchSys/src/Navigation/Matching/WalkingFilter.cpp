/*
 * Holds a pedestrian's fix at the last accepted position until it has moved far enough, and
 * otherwise gives it a measured course and speed. Both come from a second point, the reference,
 * which moves on more rarely than the accepted one. After a Reset the next fix becomes both
 * points.
 */
#include "SearchSys/src/Navigation/Matching/WalkingFilter.h"

#include <algorithm>

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Navigation/Matching/MapPlace.h"

void CWalkingFilter::Reset() {
    m_state = EState::Idle;
}

double CWalkingFilter::GetSpeed(const TGpsPositionEx& fix, double metres) const {
    constexpr double kWhenTimeGoesBack = 1.1;
    const int64_t seconds =
        (fix.satelliteTime.GetMicroseconds() - m_reference.satelliteTime.GetMicroseconds()) / z48PTime::kPerSecond;
    // Whole seconds count, so 900 ms give 0, which passes for slow; 1.1 is above kSlow, so a clock
    // that went back does not.
    if (seconds < 1) return seconds == 0 ? 0 : kWhenTimeGoesBack;
    return std::min<double>(fix.speed, metres / static_cast<double>(seconds));
}

void CWalkingFilter::Apply(TGpsPositionEx& fix, const C3DFile& map) {
    constexpr double kNear = 2, kSlow = 0.1, kNearWhenSlow = 50, kNewHeading = 10;
    constexpr int64_t kSpeedSeconds = 2;
    if (m_state == EState::Idle) m_speedTime = fix.satelliteTime;
    if (m_state == EState::Idle || !m_accepted.isValid) m_accepted = fix;
    if (m_state == EState::Idle || !m_reference.isValid) m_reference = fix;
    if (!fix.isValid) return;

    const CWGS84Utils& distances = map.GetDistances();
    const vec2i place = GetRoundedPlace(fix, map), reference = GetRoundedPlace(m_reference, map);
    const double moved = distances.GetApproxDistM(place, GetRoundedPlace(m_accepted, map));
    const double fromReference = distances.GetApproxDistM(place, reference);
    const double speed = GetSpeed(fix, fromReference);
    if (moved <= kNear || (speed <= kSlow && moved <= kNearWhenSlow)) {
        const int64_t elapsed = fix.satelliteTime.GetMicroseconds() - m_speedTime.GetMicroseconds();
        // Truncated to whole seconds, so the held speed is renewed only from 3 s on.
        if (elapsed / z48PTime::kPerSecond > kSpeedSeconds) {
            m_accepted.speed = static_cast<float>(speed);
            m_speedTime = fix.satelliteTime;
        }
        TGpsPositionEx held = m_accepted;
        held.fixTime = fix.fixTime;
        held.steadyTime = fix.steadyTime;
        held.satelliteTime = fix.satelliteTime;
        held.kind = fix.kind;
        fix = held;
    } else {
        // The first move beyond the hold sets a course at once; later ones keep it until the
        // reference is more than 10 m away.
        if (fromReference > kNewHeading || m_state != EState::Directed) {
            m_reference = fix;
            m_reference.speed = static_cast<float>(speed);
            // The local reference still is the old place, though m_reference has already been
            // overwritten.
            m_reference.course = static_cast<float>(distances.GetHeading(reference, place));
            m_state = EState::Directed;
        }
        fix.course = m_reference.course;
        fix.speed = m_reference.speed;
        m_accepted = fix;
        m_speedTime = fix.satelliteTime;
    }
    if (m_state == EState::Idle) m_state = EState::Running;
}
