#include "Engine/Gps/TripStatistics.h"

#include <algorithm>
#include <cstdlib>

#include "Platform/Core/Numbers.h"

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
    constexpr int64_t kLongestMs = 120'000;  // some receivers save power, and have a fix each minute
    if (!m_isActive || !fix.isValid) return;
    m_maximumSpeed = std::max(m_maximumSpeed, fix.speed);
    if (!m_last) m_last = fix.fixTime;
    const int64_t ms = (fix.fixTime.GetMicroseconds() - m_last->GetMicroseconds()) / z48PTime::kPerMillisecond;
    if (ms == 0) return;
    m_last = z48PTime(m_last->GetMicroseconds() + ms * z48PTime::kPerMillisecond);  // the rest counts with the next
    if (std::abs(ms) > kLongestMs) return;
    for (TWay* way : {&m_trip, &m_route}) {
        if (way == &m_route && !isOnRoute) break;
        way->ms += ms;
        way->metres += static_cast<double>(ms) * fix.speed / 1000;
    }
}

float CTripStatistics::GetTripAverage() const {
    return m_trip.ms > 0 ? static_cast<float>(m_trip.metres * 1000 / static_cast<double>(m_trip.ms)) : 0;
}
