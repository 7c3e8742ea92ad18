/*
 * Drives the counter with a test clock and collects what it reports to its listener, which is the
 * fixture itself. Reports carry running totals in whole kilobytes and depend on both elapsed time
 * and new traffic.
 */
#include "Platform/Internet/TrafficCounter.h"

#include <gmock/gmock.h>

#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

using TReports = std::vector<std::pair<int32_t, int32_t>>;

class TrafficCounter : public PlatformTest, public ITrafficCounterListener {
protected:
    void OnTraffic(int32_t sentKb, int32_t receivedKb) override { m_reports.emplace_back(sentKb, receivedKb); }
    TReports ReportAfter(int64_t milliseconds) {
        m_clock.AdvanceMs(milliseconds);
        m_counter.Report();
        // Empties the list, so each check sees just its own reports.
        return std::exchange(m_reports, {});
    }

    TestClock m_clock;
    z48PTrafficCounter m_counter;
    TReports m_reports;
};

}  // namespace

TEST_F(TrafficCounter, ReportsWhatIsWorthIt) {
    m_counter.AddSent(1535);
    EXPECT_EQ(ReportAfter(1000), TReports()) << "nobody listens";
    m_counter.SetListener(this);
    EXPECT_EQ(ReportAfter(0), (TReports{{1, 0}})) << "due as soon as somebody does";
    m_counter.AddReceived(1024);
    EXPECT_EQ(ReportAfter(1000), TReports());
    m_counter.AddReceived(1);
    // 1024 new bytes were not enough, 1025 are.
    EXPECT_EQ(ReportAfter(0), (TReports{{1, 1}}));
    m_counter.AddReceived(5000);
    EXPECT_EQ(ReportAfter(400), TReports()) << "too soon";
    // Due 500 ms after the last report. The total of 1024 + 1 + 5000 = 6025 bytes is rounded down
    // to 5 KB.
    EXPECT_EQ(ReportAfter(100), (TReports{{1, 5}}));
    m_counter.AddSent(int64_t{3} << 40);
    m_counter.SetListener(nullptr);
    EXPECT_EQ(ReportAfter(1000), TReports());
}
