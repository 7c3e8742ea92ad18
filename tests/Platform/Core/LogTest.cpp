#include "Platform/Core/Log.h"

#include <gmock/gmock.h>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Platform.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/ZoneScope.h"

namespace {

class Log : public PlatformTest {
protected:
    std::vector<std::string> Write(const z48PLogRecord& record, const char* text) {
        m_log.Clear();
        z48PLog::Write(record, "%s", text);
        std::vector<std::string> lines;
        for (const TestLog::TLine& line : m_log.GetLines()) lines.push_back(line.text);
        return lines;
    }

    TestClock m_clock;
};

using testing::ElementsAre;
using testing::HasSubstr;

}  // namespace

TEST_F(Log, CutsMessagesIntoLines) {
    const ZoneScope zone("UTC0");
    const z48PLogRecord record{ELogLevel::Info, "F", "Platform/Z48MemMgr", 120};
    EXPECT_THAT(Write(record, "a\n\n \tb \r\n"), ElementsAre("I/E 07:08:09.042 a [Platform/Z48MemMgr:120 F]",
                                                             "I/E 07:08:09.042 b [Platform/Z48MemMgr:120 F]"));
    EXPECT_THAT(Write(record, " \r\n"), ElementsAre("I/E 07:08:09.042  [Platform/Z48MemMgr:120 F]"));
    EXPECT_THAT(Write({ELogLevel::Info, "F", "file", 0}, "a"), ElementsAre(std::string(17, ' ') + 'a'));
    const std::string longText(5000, 'x');
    EXPECT_THAT(Write(record, longText.c_str()), ElementsAre(HasSubstr(longText + " [")));
}

TEST_F(Log, LeavesOutWhatIsBelowTheLevelOfTheSink) {
    m_log.SetLevel(ELogLevel::Info);
    Z48_LOG(P, "hidden");
    Z48_LOG(Info, "shown");
    Z48_ASSERT_AS(1 > 2, "1 > 2");
    EXPECT_EQ(m_log.Count("hidden"), 0u);
    EXPECT_EQ(m_log.Count("shown [tests/Platform/Core/LogTest:"), 1u);
    EXPECT_EQ(m_log.Count("Assert - \"1 > 2\" [tests/Platform/Core/LogTest:"), 1u);
}

TEST_F(Log, WritesWideTextAsUtf8) {
    Z48_LOGW(Info, u"%s %d", u"Ka\u010danik", 5);
    EXPECT_EQ(m_log.Count("Ka\u010danik 5 ["), 1u);
}

TEST_F(Log, BeginsWithABanner) {
    const struct {
        const char* zone;
        const char* date;
    } cases[] = {
        {"UTC0", "Date 2024-03-05 07:08:09.042 UTC+00:00 #"},
        {"AAA-2", "Date 2024-03-05 09:08:09.042 UTC+02:00 #"},
        {"BBB4:30", "Date 2024-03-05 02:38:09.042 UTC-04:30 #"},
    };
    for (const auto& test : cases) {
        const ZoneScope zone(test.zone);
        m_log.Clear();
        z48Platform::GetLog()->SetSink(m_log.MakeSink());
        ASSERT_EQ(m_log.GetLines().size(), 1u);
        EXPECT_THAT(m_log.GetLines()[0].text, HasSubstr(test.date));
        EXPECT_THAT(m_log.GetLines()[0].text, HasSubstr("Engine version 05.12.23.437899f.1 "));
    }
}

TEST_F(Log, TellsOfRefusedMemoryOnce) {
    EXPECT_EQ(z48PHeapAllocate(SIZE_MAX), nullptr);
    EXPECT_EQ(m_log.Count("Out of memory allocating " + std::to_string(SIZE_MAX) + " bytes"), 1u);
    EXPECT_EQ(m_log.GetLines().size(), 2u);
}
