#include "Platform/Time/Calendar.h"

#include <algorithm>

namespace {

constexpr int32_t kWeeks = 52;

// Counting from the end turns the order of the weeks round.
bool MatchWeek(int32_t bound, int32_t week, bool fromEnd, bool isStart) {
    return fromEnd == isStart ? bound >= week : bound <= week;
}

// 0 to modulus - 1, whatever the sign of the value.
int32_t Modulo(int32_t value, int32_t modulus) {
    return (value % modulus + modulus) % modulus;
}

}  // namespace

bool IsLeapYear(int32_t year) {
    return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}

int32_t GetDaysInMonth(int32_t month, int32_t year) {
    constexpr int8_t kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12) return 0;
    return kDays[month - 1] + (month == 2 && IsLeapYear(year) ? 1 : 0);
}

int32_t GetDayOfWeek(int32_t day, int32_t month, int32_t year) {
    if (month <= 2) {  // the year starts in March, so that the leap day comes last
        month += 12;
        --year;
    }
    return (day + 6 + year + year / 4 - year / 100 + year / 400 + (13 * month - 27) / 5) % 7;
}

int32_t GetWeekOfYear(int32_t day, int32_t month, int32_t year) {
    constexpr int32_t kWednesday = 2, kSunday = 6;

    int32_t dayOfYear = day;
    for (int32_t before = 1; before < std::min(month, 13); ++before) dayOfYear += GetDaysInMonth(before, year);

    // The first week is the one that holds 4 January, the last one ends on the Sunday nearest to 31 December.
    const int32_t firstMonday = 4 - GetDayOfWeek(4, 1, year);
    const int32_t lastWeekday = GetDayOfWeek(31, 12, year);
    const int32_t lastSunday =
        (IsLeapYear(year) ? 366 : 365) + (lastWeekday <= kWednesday ? -1 - lastWeekday : kSunday - lastWeekday);
    if (dayOfYear < firstMonday) return 1;
    if (dayOfYear > lastSunday) return kWeeks;
    return std::min((dayOfYear - firstMonday) / 7 + 1, kWeeks);
}

// The computus: Easter is the Sunday after the first full moon of spring, which the golden number (the place of the
// year in the moon's cycle of 19 years) and the epact (the moon's age) give. Until 1752 in the Julian calendar.
bool IsEasterSunday(const z48PSystemTime& date) {
    const int32_t year = date.year;
    const int32_t golden = year % 19 + 1;
    int32_t sunday = 0;
    int32_t moon = 0;
    if (year > 1752) {
        const int32_t droppedLeapDays = (year - 1600) / 100 - (year - 1600) / 400;
        const int32_t moonCorrection = (year - 1400) / 100 * 8 / 25;
        sunday = (year + year / 4 - year / 100 + year / 400) % 7;
        moon = Modulo(droppedLeapDays + 3 - 11 * golden - moonCorrection, 30);
    } else {
        sunday = (year + 5 + year / 4) % 7;
        moon = Modulo(-11 * golden - 4, 30);
    }
    if (moon == 29 || (moon == 28 && golden > 11)) --moon;

    const int32_t daysAfter21March = moon + 1 + Modulo(4 - moon - sunday, 7);
    const bool inApril = daysAfter21March > 10;
    return date.month == (inApril ? 4 : 3) && date.day == (inApril ? daysAfter21March - 10 : daysAfter21March + 21);
}

bool MatchWeekOfMonth(int32_t bound, const z48PSystemTime& date, bool fromEnd, bool isStart) {
    // February always counts 29 days here. From the end, the first week has eight days.
    constexpr int32_t kAnyLeapYear = 2000;
    const int32_t daysBefore = fromEnd ? GetDaysInMonth(date.month, kAnyLeapYear) - date.day - 1 : date.day - 1;
    return MatchWeek(bound, daysBefore / 7 + 1, fromEnd, isStart);
}

bool MatchWeekOfYear(int32_t bound, const z48PSystemTime& date, bool fromEnd, bool isStart) {
    const int32_t week = GetWeekOfYear(date.day, date.month, date.year);
    return MatchWeek(bound, fromEnd ? kWeeks + 1 - week : week, fromEnd, isStart);
}
