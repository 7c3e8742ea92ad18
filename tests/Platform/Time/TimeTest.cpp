#include "Platform/Time/Time.h"

#include <gtest/gtest.h>

#include "tests/support/TestClock.h"
#include "tests/support/ZoneScope.h"

namespace {

constexpr z48PSystemTime kStart = {
    .year = 2024, .month = 3, .dayOfWeek = 2, .day = 5, .hour = 7, .minute = 8, .second = 9, .millisecond = 42};

void ExpectFields(const z48PSystemTime& fields, const z48PSystemTime& expected) {
    EXPECT_EQ(fields, expected) << fields.year << '-' << fields.month << '-' << fields.day << " (" << fields.dayOfWeek
                                << ") " << fields.hour << ':' << fields.minute << ':' << fields.second << '.'
                                << fields.millisecond;
}

}  // namespace

TEST(Time, FieldsOfAMoment) {
    ExpectFields(z48PTime(TestClock::kStart).GetSystemTime(), kStart);
    ExpectFields(z48PTime().GetSystemTime(), {.year = 1970, .month = 1, .dayOfWeek = 4, .day = 1});
    EXPECT_EQ(z48PTime::FromSystemTime(kStart).GetMicroseconds(), TestClock::kStart);
}

TEST(Time, FieldsOutOfRangeAreLimited) {
    const struct {
        z48PTime time;
        z48PSystemTime expected;
    } cases[] = {
        {z48PTime::FromFields(2023, 2, 30, 25, 61, 61, 1500), {2023, 2, 2, 28, 23, 59, 59, 999}},
        {z48PTime::FromFields(1500, 13, 31, 0, 0, 0, 0), {1601, 12, 1, 31, 0, 0, 0, 0}},
        {z48PTime::FromFields(2100, 2, 29, 0, 0, 0, 0), {2100, 3, 1, 1, 0, 0, 0, 0}},  // no leap year
        {z48PTime::FromFields(2011, 3, 0, 0, 0, 0, 0), {2011, 2, 1, 28, 0, 0, 0, 0}},  // the day before the first
        {z48PTime::FromFields(2011, 3, 1, -1, 0, 0, 0), {2011, 2, 1, 28, 23, 0, 0, 0}},
    };
    for (const auto& c : cases) ExpectFields(c.time.GetSystemTime(), c.expected);
}

TEST(Time, LocalTimeFollowsTheZone) {
    TestClock clock;
    {
        ZoneScope india("IST-5:30");
        EXPECT_EQ(GetTimeZoneOffsetMinutes(), 330);
        z48PSystemTime local = kStart;
        local.hour = 12;
        local.minute = 38;
        ExpectFields(z48PTime::GetCurrentLocalTime().GetSystemTime(), local);
        local.second = 10;
        ExpectFields(GetLocalTimeAfterSeconds(1), local);
        EXPECT_EQ(z48PTime::GetTimeOfDay(true) / z48PTime::kPerSecond, (12 * 60 + 38) * 60 + 9);
        ExpectFields(GetSystemTimeFromSeconds(60, 5, true),
                     {.year = 1970, .month = 1, .dayOfWeek = 4, .day = 1, .hour = 5, .minute = 31, .second = 5});
    }
    ZoneScope brazil("BRT3");
    EXPECT_EQ(GetTimeZoneOffsetMinutes(), -180);
    EXPECT_EQ(z48PTime::GetTimeOfDay(false), ((7 * 60 + 8) * 60 + 9) * z48PTime::kPerSecond + 42'000);
}

TEST(Time, SecondsFromNowAndFromTheEpoch) {
    TestClock clock;
    EXPECT_EQ(z48PTime::FromSecondsAfter(-3, true), z48PTime::FromSeconds(-3));
    EXPECT_EQ(z48PTime::FromSecondsAfter(-3, false).GetMicroseconds(), TestClock::kStart - 3 * z48PTime::kPerSecond);
}
