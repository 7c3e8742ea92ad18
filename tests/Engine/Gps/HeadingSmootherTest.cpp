#include "Engine/Gps/HeadingSmoother.h"

#include <vector>

#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

class HeadingSmoother : public PlatformTest, private IHeadingObserver {
protected:
    // The headings that are shown within a time.
    std::vector<int32_t> Watch(int32_t ms) {
        m_shown.clear();
        for (; ms > 0; ms -= 20) m_host.Tick(20);
        return m_shown;
    }

    TestHost m_host;
    CHeadingSmoother m_smoother{*this};

private:
    void OnHeading(int32_t heading) override { m_shown.push_back(heading); }

    std::vector<int32_t> m_shown;
};

}  // namespace

TEST_F(HeadingSmoother, IgnoresSmallChanges) {
    EXPECT_FALSE(m_smoother.SetHeading(100));
    EXPECT_FALSE(m_smoother.SetHeading(110));
    EXPECT_FALSE(m_smoother.SetHeading(90));
    EXPECT_EQ(m_smoother.GetHeading(), 100);
    EXPECT_EQ(Watch(1000), std::vector<int32_t>());
    m_smoother.Reset();
    EXPECT_FALSE(m_smoother.SetHeading(200));
    EXPECT_EQ(m_smoother.GetHeading(), 200);
}

TEST_F(HeadingSmoother, TurnsTheShorterWay) {
    const struct {
        int32_t from, to;
        std::vector<int32_t> shown;
    } cases[] = {
        {0, 90, {20, 38, 54, 68, 80, 90}},
        {100, 88, {97, 94, 91, 88}},
        {350, 10, {354, 357, 360, 3, 6, 10}},
        {10, 350, {5, 1, 358, 354, 350}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.from << " to " << c.to);
        m_smoother.Reset();
        m_smoother.SetHeading(c.from);
        EXPECT_TRUE(m_smoother.SetHeading(c.to));
        EXPECT_EQ(Watch(3000), c.shown);
    }
}

TEST_F(HeadingSmoother, StopsWhenItIsToldToStayWhereItIs) {
    m_smoother.SetHeading(0);
    m_smoother.SetHeading(90);
    EXPECT_EQ(Watch(100), std::vector<int32_t>{20});
    EXPECT_FALSE(m_smoother.SetHeading(20));
    EXPECT_EQ(Watch(1000), std::vector<int32_t>());
}
