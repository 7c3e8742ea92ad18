#include "Engine/Gps/MissingMotion.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"

using Z48::TAdvancedLocation;

void CMissingMotion::AddTo(TAdvancedLocation& fix) {
    constexpr float kPrecise = 20, kSlow = 1;
    constexpr size_t kFewest = 3;
    m_tellsSpeed |= fix.hasSpeed && fix.speed >= kSlow;
    // Whoever stands has no course, and places that are guessed from networks jump.
    const bool isWhole = fix.hasSpeed ? fix.hasCourse || fix.speed < kSlow : m_tellsSpeed;
    const bool isPrecise = fix.kind == TAdvancedLocation::EKind::Satellite && fix.horizontalAccuracy <= kPrecise;
    if (!fix.isValid || isWhole || !isPrecise) {
        m_count = 0;
        return;
    }
    const TPlace now{fix.satelliteTime, fix.latitude, fix.longitude};
    if (m_count == 0 || now.time != m_places[0].time) Measure(now, fix.horizontalAccuracy);
    if (m_count < kFewest) return;
    if (!fix.hasSpeed) fix.speed = m_speed;
    fix.hasSpeed = true;
    if (fix.hasCourse || m_speed == 0) return;
    fix.course = m_course;
    fix.hasCourse = true;
}

// From the last place that is far enough from here for its error not to matter. Where nobody gets that fast, the
// receiver has found itself somewhere else.
void CMissingMotion::Measure(const TPlace& now, double accuracy) {
    constexpr double kFastest = 100, kLongAgo = 15;  // metres per second, and seconds
    const double far = accuracy < 0 ? 10 : std::max(1.5 * accuracy, 5.0);
    m_speed = 0;
    const z48ApiImpl::CCoordinatesImpl here(now.latitude, now.longitude);
    for (size_t i = 0; i < m_count && m_speed == 0; ++i) {
        const z48ApiImpl::CCoordinatesImpl before(m_places[i].latitude, m_places[i].longitude);
        const double metres = before.Distance(here);
        const double seconds =
            static_cast<double>(now.time.GetMicroseconds() - m_places[i].time.GetMicroseconds()) / 1'000'000;
        if (seconds <= 0 || seconds > kLongAgo || metres > kFastest * seconds) {
            m_count = i;
        } else if (metres >= far) {
            m_speed = static_cast<float>(metres / seconds);
            m_course = static_cast<float>(before.Azimuth(here));
        }
    }
    std::ranges::move_backward(m_places.begin(), m_places.end() - 1, m_places.end());
    m_places[0] = now;
    m_count = std::min(m_count + 1, m_places.size());
}
