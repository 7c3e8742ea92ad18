/*
 * Compares a new fix with where the one before, at its speed and course, would have led, and
 * shifts fixes back after a sudden sideways leap. Correct runs for repeated fixes too, but passes
 * on to Take only those with a new satellite time. Take keeps the fix as it was before the shift,
 * so two raw positions are compared. The leap stays in m_leap and is subtracted until doubt, time
 * or another leap ends it.
 */
#include "SearchSys/src/Navigation/Matching/Reflections.h"

#include <cmath>
#include <numbers>

#include "SearchSys/src/Navigation/Matching/FixMotion.h"

namespace {

constexpr double kMetresPerDegree = 111'195, kRadian = std::numbers::pi / 180;

double GetMetresPerDegreeOfLongitude(double latitude) {
    return kMetresPerDegree * std::cos(latitude * kRadian);
}

vec2d GetWay(const TGpsPositionEx& from, const TGpsPositionEx& to) {
    return {(to.longitude - from.longitude) * GetMetresPerDegreeOfLongitude(to.latitude),
            (to.latitude - from.latitude) * kMetresPerDegree};
}

}  // namespace

void CReflections::Correct(TGpsPositionEx& fix, bool isOnRoad) {
    if (!fix.isValid || !fix.hasSpeed) return Reset();
    if (!m_last || fix.satelliteTime != m_last->satelliteTime) Take(fix, isOnRoad);
    if (!m_isMovedBack) return;
    fix.longitude -= m_leap.x / GetMetresPerDegreeOfLongitude(fix.latitude);
    fix.latitude -= m_leap.y / kMetresPerDegree;
}

void CReflections::Take(const TGpsPositionEx& fix, bool isOnRoad) {
    constexpr double kPause = 3.5;  // seconds
    constexpr int64_t kProvenMs = 10'000, kLongestMs = 15'000;
    constexpr double kLeast = 20, kFarthest = 120;  // metres
    constexpr double kSideways = 0.7;               // of them
    const TGpsPositionEx last = m_last.value_or(fix);
    m_last = fix;
    if (!isOnRoad) m_lastDoubt = z48PClock::Steady();
    const int64_t sinceDoubtMs = GetMsSince(m_lastDoubt);
    // A shift ends 15 seconds after the leap, or with the first new fix off the road. m_leap
    // stays, and so the next leap is believed.
    m_isMovedBack &= isOnRoad && sinceDoubtMs <= kLongestMs;

    // Several fixes may come at once, but each tells its time.
    const int64_t passed = fix.satelliteTime.GetMicroseconds() - last.satelliteTime.GetMicroseconds();
    const double seconds = static_cast<double>(passed) / z48PTime::kPerSecond;
    const bool isPause = seconds <= 0 || seconds > kPause;
    const double travelled = (last.speed + fix.speed) / 2 * seconds;
    const vec2d ahead(std::sin(last.course * kRadian), std::cos(last.course * kRadian));
    // At 10 m/s northwards for one second, a fix 10 m north and 50 m east is 50 m astray. The
    // limit is 20 + 10, and all of it is sideways.
    const vec2d astray = GetWay(last, fix) - ahead * (last.hasCourse ? travelled : 0);
    const double metres = astray.GetLength();
    // Whoever turns is elsewhere, too, though never so far.
    if (!isPause && metres < kLeast + travelled) return;

    // Along the road it may have been late. One that stands is not.
    const double sideways = last.hasCourse ? std::abs(astray.x * ahead.y - astray.y * ahead.x) : 0;
    const bool isSideways = (IsStandstill(last) && IsStandstill(fix)) || sideways > kSideways * metres;
    m_isMovedBack = !isPause && isSideways && metres < kFarthest && m_leap == vec2d() && sinceDoubtMs > kProvenMs;
    m_leap = m_isMovedBack ? astray : vec2d();
    m_lastDoubt = z48PClock::Steady();
}
