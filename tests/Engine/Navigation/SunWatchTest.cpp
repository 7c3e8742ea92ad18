/*
 * Walks a clock through one summer day, minute by minute, and gathers the changes that the watch
 * reports for a fix that stays in one place.
 */
#include "Engine/Navigation/SunWatch.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/SolarPosition.h"
#include "tests/support/TestClock.h"

TEST(SunWatch, TellsOfEachChangeOnce) {
    constexpr int64_t kMinute = 60 * z48PTime::kPerSecond;
    // Minutes after midnight UTC: sunrise at 2:43 is 163, sunset at 19:33 is 1173.
    constexpr int32_t kDay = 24 * 60, kSunrise = 2 * 60 + 43, kSunset = 19 * 60 + 33;
    // The solar tables must be loaded as long as Update is called.
    SpaLoadTables();
    TestClock clock(z48PTime::FromFields(2024, 6, 21, 0, 0, 0, 0).GetMicroseconds());
    CSunWatch watch;
    Z48::TAdvancedLocation fix;
    fix.latitude = 52.5;
    fix.longitude = 13.4;
    std::vector<std::pair<CSunWatch::EChange, int32_t>> changes;
    for (int32_t minute = 0; minute < kDay; ++minute, clock.Advance(kMinute)) {
        fix.fixTime = z48PTime::GetCurrentTime();
        const CSunWatch::EChange change = watch.Update(fix);
        if (change != CSunWatch::EChange::None) changes.emplace_back(change, minute);
    }
    SpaUnloadTables();
    // The first fix, at midnight, must not count as a change, or there would be three.
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(changes[0].first, CSunWatch::EChange::Sunrise);
    EXPECT_NEAR(changes[0].second, kSunrise, 2);
    EXPECT_EQ(changes[1].first, CSunWatch::EChange::Sunset);
    EXPECT_NEAR(changes[1].second, kSunset, 2);
}
