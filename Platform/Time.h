// A moment: microseconds since 1970-01-01 UTC.
//
// "Local" values exist too. They hold what the clock on the wall shows as if it were UTC, so that the calendar fields
// of such a value are the local ones.
#pragma once

#include <cstdint>
#include <ctime>

#include "Platform/StringBaseW.h"

// Calendar fields. All zero when new.
struct z48PSystemTime {
    int16_t year = 0;
    int16_t month = 0;      // 1 to 12
    int16_t dayOfWeek = 0;  // 0 = Sunday; only conversions from a moment fill it
    int16_t day = 0;        // 1 to 31
    int16_t hour = 0;
    int16_t minute = 0;
    int16_t second = 0;
    int16_t millisecond = 0;

    bool operator==(const z48PSystemTime&) const = default;
};

class z48PTime {
public:
    static constexpr int64_t kPerSecond = 1'000'000;
    static constexpr int64_t kPerMillisecond = 1'000;

    constexpr z48PTime() = default;
    explicit constexpr z48PTime(int64_t microseconds) : m_value(microseconds) {}

    static z48PTime GetCurrentTime();
    static z48PTime GetCurrentLocalTime();
    static constexpr z48PTime FromSeconds(int32_t seconds) { return z48PTime(seconds * kPerSecond); }
    // 1970-01-01 plus the seconds, or now plus the seconds.
    static z48PTime FromSecondsAfter(int32_t seconds, bool fromEpoch);
    // Fields beyond their range are limited to it; the day of the week is ignored.
    static z48PTime FromSystemTime(const z48PSystemTime& fields);
    static z48PTime FromFields(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second,
                               int32_t millisecond);
    // Microseconds since the last midnight, in UTC or local time.
    static int64_t GetTimeOfDay(bool local);

    constexpr int64_t GetMicroseconds() const { return m_value; }
    constexpr int64_t GetSeconds() const { return m_value / kPerSecond; }
    tm GetTm() const;
    z48PSystemTime GetSystemTime() const;

    enum class EStyle { Date, DateTime, LongDate, LongDateTime, Time };
    bool FormatIso(z48PWStringBase& text) const;
    bool FormatStyle(z48PWStringBase& text, EStyle style) const;
    bool FormatAsc(z48PWStringBase& text) const;

    constexpr auto operator<=>(const z48PTime&) const = default;

private:
    int64_t m_value = 0;
};
