#include "Platform/Time/Calendar.h"

#include <gtest/gtest.h>

namespace {

z48PSystemTime Date(int16_t year, int16_t month, int16_t day) {
    return {.year = year, .month = month, .day = day};
}

}  // namespace

TEST(Calendar, DaysOfTheWeekBeginWithMonday) {
    EXPECT_EQ(GetDayOfWeek(1, 1, 2024), 0);
    EXPECT_EQ(GetDayOfWeek(7, 1, 2024), 6);
    EXPECT_EQ(GetDayOfWeek(29, 2, 2000), 1);
}

TEST(Calendar, MonthsKnowTheirLeapYears) {
    EXPECT_EQ(GetDaysInMonth(2, 1900), 28);
    EXPECT_EQ(GetDaysInMonth(2, 2000), 29);
    EXPECT_EQ(GetDaysInMonth(12, 2023), 31);
    EXPECT_EQ(GetDaysInMonth(13, 2000), 0);
    EXPECT_EQ(GetDaysInMonth(0, 2000), 0);
}

TEST(Calendar, WeeksOfTheYear) {
    const struct {
        int32_t day, month, year, week;
    } cases[] = {
        {1, 1, 2021, 1},     // a Friday before the first week
        {4, 1, 2021, 1},     // its Monday
        {11, 1, 2021, 2},    //
        {31, 12, 2020, 52},  // week 53 counts as 52
        {31, 12, 2024, 52},  // a Tuesday behind the last week
        {30, 12, 2018, 52},  // the Sunday that ends it
        {1, 3, 2024, 9},     // after a leap day
    };
    for (const auto& c : cases) EXPECT_EQ(GetWeekOfYear(c.day, c.month, c.year), c.week) << c.year << '-' << c.month;
}

TEST(Calendar, EasterSundays) {
    const z48PSystemTime easters[] = {Date(2024, 3, 31), Date(2025, 4, 20), Date(1818, 3, 22),
                                      Date(2038, 4, 25), Date(1700, 3, 31), Date(1752, 3, 29),
                                      Date(1981, 4, 19), Date(1954, 4, 18), Date(2258, 4, 25)};
    for (const z48PSystemTime& date : easters) {
        EXPECT_TRUE(IsEasterSunday(date)) << date.year;
        z48PSystemTime other = date;
        other.day = static_cast<int16_t>(date.day > 7 ? date.day - 7 : date.day + 7);
        EXPECT_FALSE(IsEasterSunday(other)) << date.year;
    }
}

TEST(Calendar, BoundsOfWeeks) {
    constexpr bool fromEnd = true, fromStart = false, first = true, last = false;
    // The second week of January counted from its start, the one before the last counted from its end.
    EXPECT_FALSE(MatchWeekOfMonth(2, Date(2024, 1, 7), fromStart, first));
    EXPECT_TRUE(MatchWeekOfMonth(2, Date(2024, 1, 8), fromStart, first));
    EXPECT_TRUE(MatchWeekOfMonth(2, Date(2024, 1, 14), fromStart, last));
    EXPECT_FALSE(MatchWeekOfMonth(2, Date(2024, 1, 15), fromStart, last));
    EXPECT_FALSE(MatchWeekOfMonth(2, Date(2024, 1, 16), fromEnd, first));
    EXPECT_TRUE(MatchWeekOfMonth(2, Date(2024, 1, 17), fromEnd, first));
    EXPECT_TRUE(MatchWeekOfMonth(2, Date(2024, 1, 23), fromEnd, last));
    EXPECT_FALSE(MatchWeekOfMonth(2, Date(2024, 1, 24), fromEnd, last)) << "the last eight days are week 1";
    EXPECT_FALSE(MatchWeekOfMonth(2, Date(2024, 1, 31), fromEnd, last));

    EXPECT_TRUE(MatchWeekOfYear(10, Date(2024, 3, 4), fromStart, first));
    EXPECT_FALSE(MatchWeekOfYear(10, Date(2024, 3, 3), fromStart, first));
    EXPECT_TRUE(MatchWeekOfYear(2, Date(2024, 12, 22), fromEnd, last));
    EXPECT_FALSE(MatchWeekOfYear(2, Date(2024, 12, 23), fromEnd, last));
}
