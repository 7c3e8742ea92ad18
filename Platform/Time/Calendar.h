// Rules of the calendar. Months count from 1.
#pragma once

#include <cstdint>

#include "Platform/Time/Time.h"

bool IsLeapYear(int32_t year);
// 0 for a month that does not exist.
int32_t GetDaysInMonth(int32_t month, int32_t year);
// 0 = Monday, unlike the day of the week in z48PSystemTime.
int32_t GetDayOfWeek(int32_t day, int32_t month, int32_t year);
// 1 to 52. Days before the first week belong to it, days behind the last one to the last.
int32_t GetWeekOfYear(int32_t day, int32_t month, int32_t year);
bool IsEasterSunday(const z48PSystemTime& date);

// Whether a date lies on the right side of a bound of a time restriction. The bound is a week, counted from the start
// or from the end of the month or year, and is the first or the last one of the restriction.
bool MatchWeekOfMonth(int32_t bound, const z48PSystemTime& date, bool fromEnd, bool isStart);
bool MatchWeekOfYear(int32_t bound, const z48PSystemTime& date, bool fromEnd, bool isStart);
