#include "Platform/Time/Chronometer.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Platform/Core/GradualCorrection.h"
#include "tests/support/TestClock.h"

TEST(Chronometer, MeasuresIntervals) {
    TestClock clock;
    z48PChronometer watch;
    watch.Stop();
    EXPECT_TRUE(std::isnan(watch.GetAverage(z48PChronometer::Seconds)));

    watch.Start();
    clock.Advance(1500);
    EXPECT_EQ(watch.GetElapsed(z48PChronometer::Microseconds), 1500.0);
    watch.Stop();
    clock.Advance(100);
    watch.Start();
    clock.Advance(500);
    watch.Stop();
    EXPECT_EQ(watch.GetInterval(0, z48PChronometer::Milliseconds), 1.5);
    EXPECT_EQ(watch.GetInterval(0, z48PChronometer::Seconds), 0.0015);
    EXPECT_EQ(watch.GetTotal(z48PChronometer::Microseconds), 2000.0);
    EXPECT_EQ(watch.GetAverage(z48PChronometer::Milliseconds), 1.0);
    EXPECT_EQ(watch.GetInterval(2, z48PChronometer::Seconds), 0.0);
}

TEST(Chronometer, TakesSixteenIntervals) {
    TestClock clock;
    z48PChronometer watch;
    for (int i = 0; i < 17; ++i) {
        watch.Start();
        clock.Advance(1);
        watch.Stop();
    }
    EXPECT_EQ(watch.GetTotal(z48PChronometer::Microseconds), 16.0);
    watch.Start();
    EXPECT_FALSE(watch.IsRunning());
    watch.Reset();
    watch.Start();
    EXPECT_TRUE(watch.IsRunning());
}

TEST(GradualCorrection, IsHandedOutOverItsDuration) {
    TestClock clock;
    TGradualCorrection correction;
    EXPECT_EQ(correction.Step(), 0.0);
    correction.Set(-10.0, 100.0);
    clock.AdvanceMs(60);
    EXPECT_DOUBLE_EQ(correction.Step(), -6.0);
    clock.AdvanceMs(60);
    EXPECT_DOUBLE_EQ(correction.Step(), -6.0) << "the last portion may be larger than the rest";
    clock.AdvanceMs(60);
    EXPECT_EQ(correction.Step(), 0.0);
}
