/*
 * Sums up time and distance from one fix to the next. Update asks TakeTime once for the time
 * passed, since that call also moves m_last on and a second one would return 0. The time goes to
 * the trip and, while on the route, to the route as well.
 */
#include "Engine/Gps/TripStatistics.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/Time/Clock.h"

int32_t CTripStatistics::TWay::GetDistance() const {
    return z48Round<int32_t>(metres);
}
int32_t CTripStatistics::TWay::GetTime() const {
    return z48Saturate<int32_t>(time / z48PTime::kPerSecond);
}

void CTripStatistics::Pause() {
    m_isActive = false;
    // The first fix after the pause then adds no time.
    m_last.reset();
}

void CTripStatistics::Reset() {
    const bool isActive = m_isActive;
    *this = {};
    m_isActive = isActive;
}

int64_t CTripStatistics::TakeTime(z48PTime date) {
    constexpr int64_t kLongest = 120 * z48PTime::kPerSecond;  // some receivers save power, and have a fix each minute
    if (m_last && m_last->date == date) return 0;
    const int64_t now = z48PClock::Steady();
    const int64_t passed = m_last ? now - m_last->time : 0;
    // Also renewed after too long a gap: one of 121 seconds counts 0, and the next is measured
    // from here.
    m_last = {date, now};
    return passed <= kLongest ? passed : 0;  // the phone has slept while the vehicle stood
}

void CTripStatistics::Update(const Z48::TAdvancedLocation& fix, bool isOnRoute) {
    if (!m_isActive || !fix.isValid) return;
    m_maximumSpeed = std::max(m_maximumSpeed, fix.speed);
    const int64_t time = TakeTime(fix.fixTime);
    for (TWay* way : {&m_trip, &m_route}) {
        if (way == &m_route && !isOnRoute) break;
        way->time += time;
        // 2 seconds at 15 metres per second make 30 metres.
        way->metres += static_cast<double>(time) * fix.speed / z48PTime::kPerSecond;
    }
}

float CTripStatistics::GetTripAverage() const {
    if (m_trip.time == 0) return 0;
    return static_cast<float>(m_trip.metres * z48PTime::kPerSecond / static_cast<double>(m_trip.time));
}
