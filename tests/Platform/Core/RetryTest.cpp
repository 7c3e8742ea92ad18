#include "Platform/Core/Retry.h"

#include "Platform/IO/FileStream.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

class Retry : public PlatformTest {
protected:
    TestClock m_clock;
    TempFolder m_folder;
};

TEST_F(Retry, IsForWhatTheCardOrTheMemoryHasRefused) {
    const auto open = [&](const char* name) {
        return z48PBinFile(z48PWString(z48PATextRef(m_folder / name)), z48PBinFile::ReadOnly).IsOpen();
    };
    WriteFile(m_folder / "here", "x");
    const struct {
        const char* what;
        std::function<bool()> attempt;
        bool hasIt, isPending;
    } cases[] = {
        {"read", [&] { return open("here"); }, true, false},
        {"not there", [&] { return open("missing"); }, false, false},
        {"out of reach", [&] { return open("away/x"); }, false, true},
        {"no memory", [] { return HeapRefusal(), z48PHeapAllocate(8) != nullptr; }, false, true},
        {"read, but no good", [&] { return open("here") && false; }, false, false},
        {"had after a detour", [&] { return open("away/x") || open("here"); }, true, false},
    };
    z48PRetry retry;
    for (const auto& test : cases) {
        EXPECT_EQ(retry.Try(test.attempt), test.hasIt) << test.what;
        EXPECT_EQ(retry.IsPending(), test.isPending) << test.what;
        EXPECT_TRUE(retry.IsDue()) << test.what;
    }
}

TEST_F(Retry, WaitsAfterAnAttemptThatHasTakenLong) {
    constexpr int32_t kHour = 3'600'000;
    constexpr int64_t kSecond = 1'000'000;
    const struct {
        int32_t duration;
        int64_t leastPause;
        int32_t pause;
    } cases[] = {{500, 0, 10'000}, {kHour, 0, 60'000}, {1, kSecond, 1000}, {500, kSecond, 10'000}};
    for (const auto& [duration, leastPause, pause] : cases) {
        z48PRetry retry;
        const auto fail = [&] { return m_clock.AdvanceMs(duration), z48PRetry::NoteRefusal(), false; };
        EXPECT_FALSE(retry.Try(fail, leastPause));
        m_clock.AdvanceMs(pause - 1);
        EXPECT_FALSE(retry.IsDue());
        m_clock.AdvanceMs(1);
        EXPECT_TRUE(retry.IsDue());
    }
}

}  // namespace
