/*
 * Moves a test clock between recorded drags to pin down how long they count: half a second for the
 * speed, less than 100 ms for the last step.
 */
#include "Engine/Managers/Scene/DragHistory.h"

#include <gtest/gtest.h>

#include "tests/support/TestClock.h"

namespace {

TEST(DragHistory, TellsTheSpeedOfTheLastHalfSecond) {
    TestClock clock;
    CDragHistory history;
    history.Record(vec2i(0, -100));
    clock.AdvanceMs(200);
    history.Record(vec2i(60, 80));
    clock.AdvanceMs(250);
    history.Record(100);
    // Three drags of length 100, as (60, 80) has it too, make 300 in half a second, hence 600. At
    // 650 ms the first has dropped out, which leaves 400.
    EXPECT_EQ(history.GetSpeed(), 600);
    clock.AdvanceMs(200);
    EXPECT_EQ(history.GetSpeed(), 400);

    history.Record(vec2i(INT32_MIN, INT32_MIN));
    EXPECT_EQ(history.GetSpeed(), INT32_MAX);
    history.Clear();
    EXPECT_EQ(history.GetSpeed(), 0);
}

TEST(DragHistory, AFingerThatHasRestedGivesNoPush) {
    TestClock clock;
    CDragHistory history;
    history.SetLastStep({3, 4});
    clock.AdvanceMs(99);
    EXPECT_EQ(history.TakeLastStep(), vec2i(3, 4));
    // Taking the step has used it up.
    EXPECT_FALSE(history.TakeLastStep());

    history.SetLastStep({3, 4});
    clock.AdvanceMs(100);
    EXPECT_FALSE(history.TakeLastStep());
}

}  // namespace
