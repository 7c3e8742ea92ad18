#include "Platform/Time/Time.h"

#include <algorithm>
#include <chrono>
#include <mutex>

#include "Platform/Core/Numbers.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Time/Calendar.h"
#include "Platform/Time/Clock.h"

namespace {

// The calendar of UTC is reckoned here: on a 32-bit phone the C library's ends in 2038.
using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr int32_t kMinute = 60;
constexpr int32_t kLastYear = 32767;  // of the calendar fields

// What the clock on the wall shows at a moment, as if it were UTC. Beyond the C library's time, its last offset holds.
z48PTime ToLocal(z48PTime moment) {
    const time_t known = z48Saturate<time_t>(moment.GetSeconds());
    tm fields{};
    // The C library has a lock of its own, which the thread sanitizer can't see. Nothing is taken under this one.
    static std::mutex zoneLock;
    const std::lock_guard lock(zoneLock);
    tzset();  // localtime_r alone would keep the zone in which the journey began
    localtime_r(&known, &fields);
    return z48PTime(moment.GetMicroseconds() + fields.tm_gmtoff * z48PTime::kPerSecond);
}

z48PTime After(z48PTime moment, int64_t seconds) {
    return z48PTime(moment.GetMicroseconds() + seconds * z48PTime::kPerSecond);
}

}  // namespace

z48PTime z48PTime::GetCurrentTime() {
    return z48PTime(z48PClock::Wall());
}

z48PTime z48PTime::GetCurrentLocalTime() {
    return ToLocal(GetCurrentTime());
}

z48PTime z48PTime::FromSecondsAfter(int32_t seconds, bool fromEpoch) {
    return After(fromEpoch ? z48PTime() : GetCurrentTime(), seconds);
}

z48PTime z48PTime::FromSystemTime(const z48PSystemTime& fields) {
    return FromFields(fields.year, fields.month, fields.day, fields.hour, fields.minute, fields.second,
                      fields.millisecond);
}

z48PTime z48PTime::FromFields(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second,
                              int32_t millisecond) {
    constexpr int32_t kFirstYear = 1601;
    year = std::clamp(year, kFirstYear, kLastYear);
    month = std::clamp(month, 1, 12);
    // Every fourth year may have a 29 February; in a century without one that is 1 March.
    const int32_t lastDay = month == 2 && year % 4 == 0 ? 29 : GetDaysInMonth(month, year);

    // What is too small is carried over: day 0 is the last day of the month before.
    const sys_days first = std::chrono::year(year) / month / 1;
    const std::chrono::sys_time<std::chrono::microseconds> moment =
        first + days(std::min(day, lastDay) - int64_t{1}) + std::chrono::hours(std::min(hour, 23)) +
        std::chrono::minutes(std::min(minute, 59)) + std::chrono::seconds(std::min(second, 59)) +
        std::chrono::milliseconds(std::min(millisecond, 999));
    return z48PTime(moment.time_since_epoch().count());
}

int64_t z48PTime::GetTimeOfDay(bool local) {
    const z48PTime now = local ? GetCurrentLocalTime() : GetCurrentTime();
    const z48PSystemTime today = now.GetSystemTime();
    return now.m_value - FromFields(today.year, today.month, today.day, 0, 0, 0, 0).m_value;
}

tm z48PTime::GetTm() const {
    constexpr sys_days kFirst = std::chrono::year(-kLastYear) / 1 / 1, kLast = std::chrono::year(kLastYear) / 12 / 31;
    const std::chrono::sys_seconds moment{std::chrono::seconds{GetSeconds()}};
    const sys_days day = std::clamp(std::chrono::floor<days>(moment), kFirst, kLast);
    const year_month_day date(day);
    const std::chrono::hh_mm_ss time(moment - std::chrono::floor<days>(moment));
    tm fields{};
    fields.tm_year = int{date.year()} - 1900;
    fields.tm_mon = static_cast<int>(unsigned{date.month()}) - 1;
    fields.tm_mday = static_cast<int>(unsigned{date.day()});
    fields.tm_wday = static_cast<int>(std::chrono::weekday(day).c_encoding());
    fields.tm_yday = static_cast<int>((day - sys_days(date.year() / 1 / 1)).count());
    fields.tm_hour = static_cast<int>(time.hours().count());
    fields.tm_min = static_cast<int>(time.minutes().count());
    fields.tm_sec = static_cast<int>(time.seconds().count());
    fields.tm_zone = "GMT";
    return fields;
}

z48PSystemTime z48PTime::GetSystemTime() const {
    // Before 1970, too, the milliseconds count on from the second.
    const int64_t fraction = m_value % kPerSecond;
    const bool borrows = fraction < 0 && m_value > INT64_MIN + kPerSecond;
    const tm fields = z48PTime(m_value - (borrows ? kPerSecond : 0)).GetTm();
    return {.year = z48Saturate<int16_t>(fields.tm_year + 1900),
            .month = static_cast<int16_t>(fields.tm_mon + 1),
            .dayOfWeek = static_cast<int16_t>(fields.tm_wday),
            .day = static_cast<int16_t>(fields.tm_mday),
            .hour = static_cast<int16_t>(fields.tm_hour),
            .minute = static_cast<int16_t>(fields.tm_min),
            .second = static_cast<int16_t>(fields.tm_sec),
            .millisecond = static_cast<int16_t>((fraction + (borrows ? kPerSecond : 0)) / kPerMillisecond)};
}

int64_t GetMsSincePlatformStart() {
    const z48PSystem* system = z48Platform::GetSystem();
    return system ? z48PSystem::GetElapsedMs(system->GetStartTime()) : 0;
}

int16_t GetTimeZoneOffsetMinutes() {
    const z48PTime now = z48PTime::GetCurrentTime();
    return static_cast<int16_t>((ToLocal(now).GetSeconds() - now.GetSeconds()) / kMinute);
}

z48PSystemTime GetLocalTimeAfterSeconds(int32_t seconds) {
    return ToLocal(After(z48PTime::GetCurrentTime(), seconds)).GetSystemTime();
}

z48PSystemTime GetSystemTimeFromSeconds(int32_t seconds, uint32_t furtherSeconds, bool shift) {
    const int64_t offset = shift ? GetTimeZoneOffsetMinutes() * kMinute : 0;
    return After(z48PTime(), int64_t{seconds} + furtherSeconds + offset).GetSystemTime();
}
