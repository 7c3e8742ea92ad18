#include "Engine/Managers/FramePacer.h"

#include <gtest/gtest.h>

#include "tests/support/TestClock.h"

namespace {

using EPace = CFramePacer::EPace;

TEST(FramePacer, LetsSoManyFramesPassInTwelveSeconds) {
    const struct {
        EPace pace;
        int32_t frameMs;
        int32_t frames;
    } cases[] = {
        {EPace::Idle, 0, 120},       {EPace::Normal, 0, 480},
        {EPace::Following, 0, 300},  {EPace::Normal, 195, 60},  // a slow device draws again at the next tick,
        {EPace::Following, 200, 55},                            // but rests for a tenth of the time while it follows,
        {EPace::Following, 970, 12},                            // though for 30 ms at most
    };
    for (const auto& [pace, frameMs, expected] : cases) {
        TestClock clock;
        CFramePacer pacer;
        int32_t frames = 0;
        for (const int64_t end = z48PClock::Steady() + 12000000; z48PClock::Steady() < end;) {
            clock.AdvanceMs(5);
            pacer.Begin(pace);
            if (!pacer.IsSkipping()) {
                ++frames;
                clock.AdvanceMs(frameMs);
            }
            pacer.End();
        }
        EXPECT_EQ(frames, expected) << "with frames of " << frameMs << " ms";
    }
}

}  // namespace
