/*
 * Tests the layer that turns solar calculations into sunrise, sunset and a day or night answer for
 * a place and time. It builds on the same tables as the algorithm beneath, which the fixture loads
 * and unloads around each test. Places far from Greenwich, polar latitudes and invalid input are
 * covered, because there the day does not fit between two UTC midnights, has no sunrise, or cannot
 * be calculated.
 */
#include "Platform/Geometry/SunInfo.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/SolarPosition.h"
#include "tests/support/TestApiValues.h"

namespace {

class SunInfoTest : public testing::Test {
protected:
    SunInfoTest() { SpaLoadTables(); }
    ~SunInfoTest() override { SpaUnloadTables(); }
};

z48PTime At(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute = 0) {
    return z48PTime::FromFields(year, month, day, hour, minute, 0, 0);
}

}  // namespace

TEST_F(SunInfoTest, ReportsTheTimesOfAnyZone) {
    TSunInfo info;
    info.latitude = 52.5;
    info.longitude = 13.4;
    info.time = At(2024, 6, 21, 12);
    info.wantsRiseAndSet = true;
    ASSERT_TRUE(ComputeSun(info));
    EXPECT_NEAR(info.sunrise, 2 + 43 / 60.0, 1 / 60.0);
    EXPECT_NEAR(info.sunset, 19 + 33 / 60.0, 1 / 60.0);
    EXPECT_NEAR(info.azimuth, 203.7, 0.1);
    // The first result stays as the reference, so the change of zone can be checked as a plain
    // shift of hours.
    const TSunInfo utc = info;
    // SpaCalculate refuses a zone of 13 with code 8, yet ComputeSun has to accept it.
    info.timeZone = 13;
    ASSERT_TRUE(ComputeSun(info));
    EXPECT_NEAR(info.sunrise, utc.sunrise + 13, 1e-9);
    // The shift alone would give 19.55 + 13 = 32.55, so the hour wraps round to 8.55.
    EXPECT_NEAR(info.sunset, utc.sunset + 13 - 24, 1e-9);

    info.latitude = 91;
    EXPECT_FALSE(ComputeSun(info));
    // On failure the caller still gets a usable day, from 6 to 18 with noon at 12, besides the
    // false result.
    EXPECT_EQ(info.sunrise, 6);
    EXPECT_EQ(info.sunset, 18);
    EXPECT_EQ(info.transit, 12);
}

TEST_F(SunInfoTest, TellsDayFromNight) {
    // Times are in UTC. The pair at 2:40 and 2:46 straddles the Berlin sunrise at 2:43. At 78
    // degrees there is neither sunrise nor sunset to compare with, so the answer must come from
    // whether the sun is up.
    const struct {
        double latitude, longitude;
        z48PTime time;
        bool night;
    } cases[] = {
        {0, 0, At(2024, 3, 20, 12), false},         {0, 0, At(2024, 3, 20, 0), true},
        {52.5, 13.4, At(2024, 6, 21, 2, 40), true}, {52.5, 13.4, At(2024, 6, 21, 2, 46), false},
        {35.7, 139.7, At(2024, 3, 20, 23), false},  // Tokyo's morning lies on both sides of midnight in UTC,
        {35.7, 139.7, At(2024, 3, 20, 1), false},   {35.7, 139.7, At(2024, 3, 20, 12), true},
        {21.3, -157.9, At(2024, 3, 20, 2), false},  // and so does Hawaii's afternoon
        {21.3, -157.9, At(2024, 3, 20, 23), false}, {21.3, -157.9, At(2024, 3, 20, 10), true},
        {78, 15, At(2024, 6, 21, 0), false},  // midnight sun
        {78, 15, At(2024, 12, 21, 12), true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(IsNight(c.latitude, c.longitude, 0, c.time), c.night) << c.latitude << ' ' << c.time.GetSeconds();
    }
}

TEST_F(SunInfoTest, SunriseAndSunsetOfADay) {
    // The output starts on the 31st of a month. Setting year, month and day one by one could pass
    // through 31 February and roll over into March, so the 29th must be checked.
    TestTime sunrise(2000, 1, 31), sunset;
    EXPECT_TRUE(GetSunriseSunset(sunrise, sunset, TestCoordinates(52.5, 13.4), TestTime(2024, 2, 29)));
    EXPECT_EQ(sunrise.value.GetSystemTime().day, 29);
    EXPECT_NEAR(sunrise.GetHour() + sunrise.GetMinute() / 60.0, 6 + 53 / 60.0, 0.05) << "in zone 1";
    EXPECT_NEAR(sunset.GetHour() + sunset.GetMinute() / 60.0, 17 + 43 / 60.0, 0.05);

    // The zone is that of the nearest meridian: an hour more from 7.5 degrees on.
    const auto hourAt = [&](double longitude) {
        EXPECT_TRUE(GetSunriseSunset(sunrise, sunset, TestCoordinates(0, longitude), TestTime(2024, 3, 20)));
        return sunrise.GetHour() + sunrise.GetMinute() / 60.0;
    };
    // 7.5 / 15 = 0.5 rounds up to zone 1, while 7.4 / 15 = 0.493 stays in zone 0. The sun itself
    // accounts for only about 24 seconds of the difference. West of Greenwich the half rounds to
    // -1.
    EXPECT_NEAR(hourAt(7.5) - hourAt(7.4), 1, 0.03);
    EXPECT_NEAR(hourAt(-7.5) - hourAt(-7.4), -1, 0.03);
}

TEST_F(SunInfoTest, MidnightSunSearchesTheDaysAround) {
    // At 80 degrees the sun stays up from mid-April on.
    TestTime sunrise, sunset;
    EXPECT_TRUE(GetSunriseSunset(sunrise, sunset, TestCoordinates(80, 0), TestTime(2024, 4, 28)));
    // Sunset is searched forward and sunrise backward. When five days bring none, midnight of the
    // last day searched is returned, 28 April plus or minus five, and the call still succeeds.
    EXPECT_EQ(sunset.value, At(2024, 5, 3, 0)) << "none within five days";
    EXPECT_EQ(sunrise.value, At(2024, 4, 23, 0));
    EXPECT_TRUE(GetSunriseSunset(sunrise, sunset, TestCoordinates(80, 0), TestTime(2024, 4, 16)));
    EXPECT_LT(sunrise.value, At(2024, 4, 16, 0));
    // A time that is not a whole number of days shows that a real sunrise was found, not the
    // midnight that stands for none.
    EXPECT_NE(sunrise.GetTimeMs() % 86'400'000, 0);
    EXPECT_FALSE(GetSunriseSunset(sunrise, sunset, TestCoordinates(91, 0), TestTime(2024, 4, 16)));
}

TEST(SunInfo, HoursBecomeATimeOfDay) {
    TestTime time(2024, 3, 5);
    SetTimeOfDayFromHours(time, 6.25);
    // A quarter of an hour becomes 15 minutes, and the date is kept.
    EXPECT_EQ(time.value, At(2024, 3, 5, 6, 15));
}
