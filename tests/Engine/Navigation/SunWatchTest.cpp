#include "Engine/Navigation/SunWatch.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/SolarPosition.h"
#include "tests/support/TestClock.h"

TEST(SunWatch, TellsSunsetWhicheverClockIsWrong) {
    constexpr int64_t kMinute = 60 * z48PTime::kPerSecond, kWeek = 7 * 24 * 60 * kMinute;
    constexpr int32_t kSunset = 19 * 60 + 33;
    const int64_t noon = z48PTime::FromFields(2024, 6, 21, 12, 0, 0, 0).GetMicroseconds();
    const struct {
        const char* what;
        int64_t phone, receiver;
    } cases[] = {
        {"both are right", noon, noon},
        {"the receiver's weeks have rolled over", noon, noon - 1024 * kWeek},
        {"the source tells no time", noon, 0},
        {"nobody has set the phone's clock", 0, noon},
        {"the phone is hours ahead", noon + 300 * kMinute, noon},
    };
    SpaLoadTables();
    for (const auto& test : cases) {
        TestClock clock(test.phone);
        CSunWatch watch;
        Z48::TAdvancedLocation fix;
        fix.latitude = 52.5;
        fix.longitude = 13.4;
        int32_t minute = 12 * 60;
        for (; minute < 24 * 60; ++minute) {
            fix.fixTime = z48PTime(test.receiver == 0 ? 0 : test.receiver + (minute - 12 * 60) * kMinute);
            if (watch.IsNightAt(fix)) break;
            clock.Advance(kMinute);
        }
        EXPECT_NEAR(minute, kSunset, 2) << test.what;
    }
    SpaUnloadTables();
}
