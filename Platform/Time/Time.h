// A moment: microseconds since 1970-01-01 UTC.
//
// "Local" values exist too. They hold what the clock on the wall shows as if it were UTC, so that the calendar fields
// of such a value are the local ones.
#pragma once

#include <cstdint>
#include <ctime>

#include "Platform/Text/StringBaseW.h"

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

    // "2024-3-5T7:8:9"
    bool FormatIso(z48PWStringBase& text) const;
    // The C library's forms of a date and a time.
    enum class EStyle { Date, DateTime, LongDate, LongDateTime, Time };
    bool FormatStyle(z48PWStringBase& text, EStyle style) const;
    // "Tue Mar  5 07:08:09 2024"
    bool FormatAsc(z48PWStringBase& text) const;

    constexpr auto operator<=>(const z48PTime&) const = default;

private:
    int64_t m_value = 0;
};

int64_t GetMsSincePlatformStart();
// Local time minus UTC.
int16_t GetTimeZoneOffsetMinutes();
z48PSystemTime GetLocalTimeAfterSeconds(int32_t seconds);
// 1970-01-01 plus both counts of seconds, in UTC or, shifted by today's offset, in local time.
z48PSystemTime GetSystemTimeFromSeconds(int32_t seconds, uint32_t furtherSeconds, bool shift);

// "2024.03.05 07:08:09", or the time alone.
bool FormatSystemTime(z48PWStringBase& text, const z48PSystemTime& fields, char16_t dateSep, char16_t timeSep,
                      bool timeOnly);
// Reads "2024-3-5 7:8:09" with any separators; what follows the day may be missing. After a failure the fields hold
// what was read so far.
bool ParseDateTime(z48PWTextRef text, z48PSystemTime& fields, bool timeOnly);
// Reads "2024-03-05T07:08:09+02:00". The zone is not applied.
bool ParseIsoDateTime(z48PWTextRef text, z48PSystemTime& fields);
