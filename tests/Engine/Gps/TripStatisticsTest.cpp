#include "Engine/Gps/TripStatistics.h"

#include <gtest/gtest.h>

namespace {

Z48::TAdvancedLocation MakeFix(int64_t ms, float speed) {
    Z48::TAdvancedLocation fix;
    fix.isValid = true;
    fix.fixTime = z48PTime(ms * z48PTime::kPerMillisecond);
    fix.speed = speed;
    return fix;
}

}  // namespace

TEST(TripStatistics, AddsUpWhatIsDriven) {
    CTripStatistics trip;
    trip.Update(MakeFix(1000, 50), true);
    trip.Start();
    trip.Update(MakeFix(2000, 20), true);
    trip.Update(MakeFix(3000, 20), true);
    trip.Update(MakeFix(3000, 20), true);
    trip.Update(MakeFix(5000, 10), false);
    EXPECT_EQ(trip.GetTripDistance(), 40);
    EXPECT_EQ(trip.GetRouteDistance(), 20);
    EXPECT_EQ(trip.GetTripTime(), 3);
    EXPECT_EQ(trip.GetRouteTime(), 1);
    EXPECT_EQ(trip.GetMaximumSpeed(), 20);
    EXPECT_NEAR(trip.GetTripAverage(), 40.0 / 3, 0.01);

    trip.Pause();
    trip.Update(MakeFix(60000, 10), true);
    trip.Start();
    trip.Update(MakeFix(90000, 10), true);
    trip.Update(MakeFix(91000, 10), true);
    EXPECT_EQ(trip.GetTripDistance(), 50) << "the break counts";
}

TEST(TripStatistics, AClockThatWasSetBackTakesNothingAway) {
    CTripStatistics trip;
    trip.Start();
    for (const int64_t ms : {5000, 6000, 1000, 2000}) trip.Update(MakeFix(ms, 10), true);
    EXPECT_EQ(trip.GetTripDistance(), 20);
    EXPECT_EQ(trip.GetTripTime(), 2);
}
