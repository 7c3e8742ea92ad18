#include "Engine/Gps/TripStatistics.h"

#include <gtest/gtest.h>

#include "tests/support/TestClock.h"

namespace {

class TripStatistics : public testing::Test {
protected:
    // So long after the last one.
    void Drive(int64_t ms, float speed, bool isOnRoute = true) {
        clock.AdvanceMs(ms);
        Z48::TAdvancedLocation fix;
        fix.isValid = true;
        fix.latitude = latitude;
        fix.longitude = 7.2;
        fix.speed = speed;
        trip.Update(fix, isOnRoute);
    }

    TestClock clock;
    CTripStatistics trip;
    double latitude = 46.86;
};

TEST_F(TripStatistics, AddsUpWhatIsDriven) {
    Drive(1000, 50);
    trip.Start();
    Drive(1000, 20);
    Drive(1000, 20);
    Drive(0, 20);
    Drive(2000, 10, false);
    EXPECT_EQ(trip.GetTripDistance(), 40);
    EXPECT_EQ(trip.GetRouteDistance(), 20);
    EXPECT_EQ(trip.GetTripTime(), 3);
    EXPECT_EQ(trip.GetRouteTime(), 1);
    EXPECT_EQ(trip.GetMaximumSpeed(), 20);
    EXPECT_NEAR(trip.GetTripAverage(), 40.0 / 3, 0.01);

    trip.Pause();
    Drive(1000, 10);
    trip.Start();
    Drive(1000, 10);
    Drive(1000, 10);
    EXPECT_EQ(trip.GetTripDistance(), 50) << "the break counts";
}

TEST_F(TripStatistics, KnowsOnlyThePlacesBeforeAndAfterAGap) {
    constexpr int64_t kTenMinutes = 600'000;
    trip.Start();
    Drive(1000, 20);
    Drive(kTenMinutes, 20);
    EXPECT_EQ(trip.GetTripDistance(), 0) << "the vehicle has stood";
    latitude += 0.01;
    Drive(kTenMinutes, 20);
    EXPECT_NEAR(trip.GetTripDistance(), 1112, 5);
    EXPECT_EQ(trip.GetTripTime(), 1200);
}

}  // namespace
