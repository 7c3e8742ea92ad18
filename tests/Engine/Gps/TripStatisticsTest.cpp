#include "Engine/Gps/TripStatistics.h"

#include <gtest/gtest.h>

namespace {

class TripStatistics : public testing::Test {
protected:
    // So long after the last one.
    void Drive(int64_t ms, float speed, bool isOnRoute = true) {
        m_time += ms * z48PTime::kPerMillisecond;
        Z48::TAdvancedLocation fix;
        fix.isValid = true;
        fix.fixTime = z48PTime(m_time);
        fix.speed = speed;
        trip.Update(fix, isOnRoute);
    }

    CTripStatistics trip;

private:
    int64_t m_time = z48PTime::FromFields(2024, 6, 21, 12, 0, 0, 0).GetMicroseconds();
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

    trip.ResetRoute();
    Drive(1000, 10);
    EXPECT_EQ(trip.GetRouteDistance(), 10);
    EXPECT_EQ(trip.GetTripDistance(), 60);
}

TEST_F(TripStatistics, CountsNoTimeTwiceAndNoLeap) {
    constexpr int64_t kHour = 3'600'000;
    trip.Start();
    Drive(1000, 10);
    // An estimate, and then a fix from before it.
    Drive(1500, 10);
    Drive(-500, 10);
    EXPECT_EQ(trip.GetTripDistance(), 10);
    for (const int64_t leap : {kHour, -kHour}) {
        Drive(leap, 10);
        Drive(1000, 10);
    }
    EXPECT_EQ(trip.GetTripDistance(), 30);
    EXPECT_EQ(trip.GetTripTime(), 3);
}

}  // namespace
