#include "Engine/Gps/TripStatistics.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Time/Clock.h"

int32_t CTripStatistics::TWay::GetDistance() const {
    return z48Round<int32_t>(metres);
}
int32_t CTripStatistics::TWay::GetTime() const {
    return z48Saturate<int32_t>(ms / 1000);
}

void CTripStatistics::Pause() {
    m_isActive = false;
    m_last.reset();
}

void CTripStatistics::Reset() {
    const bool isActive = m_isActive;
    *this = {};
    m_isActive = isActive;
}

void CTripStatistics::Update(const Z48::TAdvancedLocation& fix, bool isOnRoute) {
    constexpr int64_t kGapMs = 3000;
    if (!m_isActive || !fix.isValid) return;
    m_maximumSpeed = std::max(m_maximumSpeed, fix.speed);
    const TStop now{z48PClock::Steady(), vec2i(vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree)};
    const int64_t ms = m_last ? (now.time - m_last->time) / z48PTime::kPerMillisecond : 0;
    if (m_last && ms == 0) return;
    const std::optional<TStop> last = std::exchange(m_last, now);
    if (!last) return;
    const double metres =
        ms > kGapMs ? GetApproxDistanceM(last->place, now.place) : static_cast<double>(ms) * fix.speed / 1000;
    for (TWay* way : {&m_trip, &m_route}) {
        if (way == &m_route && !isOnRoute) break;
        way->ms += ms;
        way->metres += metres;
    }
}

float CTripStatistics::GetTripAverage() const {
    return m_trip.ms > 0 ? static_cast<float>(m_trip.metres * 1000 / static_cast<double>(m_trip.ms)) : 0;
}
