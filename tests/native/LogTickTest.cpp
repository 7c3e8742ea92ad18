#include "native/LogTick.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/TestClock.h"

using testing::internal::CaptureStderr;
using testing::internal::GetCapturedStderr;
using Velmor::CLogTick;

TEST(LogTick, WritesTheOneLevelThatTheApplicationChose) {
    const std::pair<int32_t, const char*> kCases[] = {
        {0, ""},
        {1, "D/VelmorEngine: scope d %s\n"},
        {2, "D/VelmorEngine: scope d %s\n"},
        {3, "I/VelmorEngine: scope i\n"},
        {4, "W/VelmorEngine: scope 7731\n"},
        {7, "E/VelmorEngine: scope e\n"},
        {-1, "E/VelmorEngine: scope e\n"},
    };
    for (const auto& [level, lines] : kCases) {
        KvoLogSettings::setLogLevel(level);
        CaptureStderr();
        const CLogTick log("scope");
        log.LogD("d %s", "%s");
        log.LogI("i");
        log.LogWEncode("w%d", 1);
        log.LogE("e");
        EXPECT_EQ(GetCapturedStderr(), lines) << level;
    }
}

TEST(LogTick, TellsWhereTheScopeBeginsAndEnds) {
    const std::pair<uint32_t, const char*> kCases[] = {
        {CLogTick::Enter, "D/T: scope\n"},
        {CLogTick::Leave, "D/T: scope\n"},
        {CLogTick::Enter | CLogTick::Leave, "D/T: scope +\n\nD/T: scope\n"},
        {CLogTick::Timed, "D/T: scope +\n\nD/T: scope - 12 ms\n\n"},
    };
    TestClock clock;
    for (const auto& [flags, lines] : kCases) {
        CaptureStderr();
        {
            const CLogTick log("T", "scope", flags, 0, false);
            clock.AdvanceMs(12);
        }
        EXPECT_EQ(GetCapturedStderr(), lines) << flags;
    }
}

TEST(LogTick, LeavesSurrogatesOutAndDumpsTheStack) {
    EXPECT_EQ(CLogTick::NewBString(u"é\U0001F600!"), "é!");
    EXPECT_EQ(CLogTick::NewBString(u"abc", 0), "");
    CaptureStderr();
    CLogTick::DumpCallstack("here");
    EXPECT_THAT(GetCapturedStderr(), testing::HasSubstr("here #01 "));
}
