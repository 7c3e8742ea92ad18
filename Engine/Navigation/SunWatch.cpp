/*
 * Compares day and night at the vehicle's place with the result of the look before, and reports a
 * change once.
 */
#include "Engine/Navigation/SunWatch.h"

#include <utility>

#include "Platform/Core/Log.h"
#include "Platform/Geometry/SunInfo.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Clock.h"

CSunWatch::EChange CSunWatch::Update(const Z48::TAdvancedLocation& fix) {
    constexpr int64_t kPeriod = 60 * z48PTime::kPerSecond;
    const int64_t now = z48PClock::Steady();
    const bool isFirst = m_lastLook == 0;
    // Calls within a minute of the last look end here and leave the state alone.
    if (!isFirst && now - m_lastLook < kPeriod) return EChange::None;
    m_lastLook = now;
    // The first look takes the system's time instead of that of the fix. It merely sets the state
    // to compare with, and reports no change even at night.
    const z48PTime time = isFirst ? z48PTime::GetCurrentTime() : fix.fixTime;
    const bool wasNight = std::exchange(m_isNight, IsNight(fix.latitude, fix.longitude, 0, time));
    if (isFirst || wasNight == m_isNight) return EChange::None;

    z48PWString fixTime, systemTime;
    fix.fixTime.FormatAsc(fixTime);
    z48PTime::GetCurrentTime().FormatAsc(systemTime);
    Z48_LOG(P, "%s at position (%.5lf,%.5lf); Satellite time: %s; System time: %s", m_isNight ? "Sunset" : "Sunrise",
            fix.latitude, fix.longitude, z48PAString(fixTime).c_str(), z48PAString(systemTime).c_str());
    return m_isNight ? EChange::Sunset : EChange::Sunrise;
}
