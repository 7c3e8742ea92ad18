/*
 * Feeds sequences of events to a refresh timer and counts on a test clock how many seconds pass
 * before it is due.
 */
#include "Engine/Managers/Scene/TrafficRefresh.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/support/TestClock.h"

namespace {

TEST(TrafficRefresh, IsDueAfterSoManySeconds) {
    using enum CTrafficRefresh::EEvent;
    constexpr int32_t kInterval = 300, kNever = 1000;
    // The time must exceed the interval, so 300 gives 301. An interruption after three failures
    // gives 31, after four 301; Unchanged starts the count of failures anew.
    const struct {
        std::vector<CTrafficRefresh::EEvent> events;
        int32_t seconds;
    } cases[] = {
        {{}, kNever},
        {{Wanted}, 2},  // the first map comes first
        {{Received}, kInterval + 1},
        {{Received, Failed}, kNever},
        {{Failed, Failed, Failed, Interrupted}, 31},
        {{Failed, Failed, Failed, Failed, Interrupted}, kInterval + 1},
        {{Failed, Failed, Failed, Unchanged, Failed, Interrupted}, 31},
    };
    for (const auto& [events, expected] : cases) {
        TestClock clock;
        CTrafficRefresh refresh;
        refresh.OnStartUpEnded();
        for (const auto event : events) refresh.OnEvent(event);
        int32_t seconds = 0;
        for (; seconds < kNever && !refresh.IsDue(kInterval); ++seconds) clock.AdvanceMs(1000);
        EXPECT_EQ(seconds, expected) << "after " << events.size() << " events";
        // An interval of 0 is not due even where 300 has just been.
        EXPECT_FALSE(refresh.IsDue(0));
    }
}

}  // namespace
