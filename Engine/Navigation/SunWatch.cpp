#include "Engine/Navigation/SunWatch.h"

#include <utility>

#include "Platform/Core/Log.h"
#include "Platform/Geometry/SunInfo.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Clock.h"

namespace {

// The receiver tells the hour also where nobody has set the phone's clock. But one whose count of weeks has rolled over
// tells a day in another season, years ago, and some sources tell none.
z48PTime GetTime(const Z48::TAdvancedLocation& fix) {
    constexpr int64_t kYear = 365 * 86400 * z48PTime::kPerSecond;
    const z48PTime now = z48PTime::GetCurrentTime();
    return now.GetMicroseconds() - fix.fixTime.GetMicroseconds() > kYear ? now : fix.fixTime;
}

}  // namespace

bool CSunWatch::IsNightAt(const Z48::TAdvancedLocation& fix) {
    constexpr int64_t kPeriod = 60 * z48PTime::kPerSecond;
    const int64_t now = z48PClock::Steady();
    const bool isFirst = m_lastLook == 0;
    if (!isFirst && now - m_lastLook < kPeriod) return m_isNight;
    m_lastLook = now;
    const bool wasNight = std::exchange(m_isNight, IsNight(fix.latitude, fix.longitude, 0, GetTime(fix)));
    if (!isFirst && wasNight == m_isNight) return m_isNight;

    z48PWString fixTime, systemTime;
    fix.fixTime.FormatAsc(fixTime);
    z48PTime::GetCurrentTime().FormatAsc(systemTime);
    Z48_LOG(P, "%s at position (%.5lf,%.5lf); Satellite time: %s; System time: %s", m_isNight ? "Sunset" : "Sunrise",
            fix.latitude, fix.longitude, z48PAString(fixTime).c_str(), z48PAString(systemTime).c_str());
    return m_isNight;
}
