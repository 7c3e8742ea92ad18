// Fixes of a receiver between high houses, while the vehicle drives northward.
#include "SearchSys/src/Navigation/Matching/Reflections.h"

#include <gtest/gtest.h>

#include "tests/support/TestClock.h"

namespace {

constexpr double kMetresPerDegree = 111'195;

class Reflections : public testing::Test {
protected:
    // Where the vehicle is taken to be then, in metres eastward and northward.
    vec2d Fix(const vec2d& place, float speed = 10, bool isOnRoad = true) {
        m_clock.AdvanceMs(1000);
        TGpsPositionEx fix;
        fix.satelliteTime = z48PTime::GetCurrentTime();
        fix.longitude = place.x / kMetresPerDegree;
        fix.latitude = place.y / kMetresPerDegree;
        fix.speed = speed;
        fix.isValid = fix.hasSpeed = fix.hasCourse = true;
        m_reflections.Correct(fix, isOnRoad);
        return vec2d(fix.longitude, fix.latitude) * kMetresPerDegree;
    }
    void Drive(double east, int32_t seconds) {
        for (int32_t i = 0; i < seconds; ++i) EXPECT_NEAR(Fix({east, m_north += 10}).x, 0, 1) << m_north;
    }

    double m_north = 0;

private:
    TestClock m_clock;
    CReflections m_reflections;
};

// By then guidance may lead along the next street, where the way back looks like another echo.
TEST_F(Reflections, BelievesTheWayBackHoweverLongItTakes) {
    for (const int32_t seconds : {0, 5, 40}) {
        Drive(0, 20);
        Drive(60, 12);
        for (int32_t i = 0; i < seconds; ++i) Fix({60, m_north += 10});
        Drive(0, 20);
    }
}

TEST_F(Reflections, BelievesALeapThatLeadsAwayFromTheRoad) {
    Drive(0, 20);
    Drive(60, 1);
    EXPECT_NEAR(Fix({60, m_north += 10}, 10, false).x, 60, 1);
}

// Some receivers hold the place of a slow vehicle until it is under way.
TEST_F(Reflections, BelievesALeapOfWhoSetsOut) {
    Drive(0, 20);
    for (int32_t i = 0; i < 20; ++i) Fix({0, m_north}, 0);
    EXPECT_NEAR(Fix({0, m_north + 40}, 2).y, m_north + 40, 1);
}

}  // namespace
