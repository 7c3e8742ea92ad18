/*
 * Feeds positions by hand into the service and watches what listeners, statistics and the last
 * valid position make of them. Pass() is the way in: it moves the test clock on and then delivers
 * the fixture's current position, which a test changes between calls. No real time passes, so
 * counts and distances come out the same on each run.
 */
#include "Engine/ApiImpl/Position/PositionService.h"

#include <functional>

#include "Engine/Gps/GpsSys.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestPositions.h"

using namespace z48Api;
using z48ApiImpl::CPositionService;
using TStatus = IPositionSource::TStatus;

namespace {

class Listener : public IPositionListener {
public:
    void PositionInfoUpdated(const IPosition&, TStatus) override {
        ++calls;
        // Runs inside the service's notification, which lets a test change the list of listeners
        // while it is being walked.
        if (onCall) onCall();
    }

    int calls = 0;
    std::function<void()> onCall;
};

class Positions : public PlatformTest {
protected:
    void Pass(int64_t ms, TStatus status = TStatus::Available, bool isSimulated = false) {
        // The clock moves first, so the service sees the update at the end of the interval and not
        // at its start.
        m_clock.AdvanceMs(ms);
        m_service.UpdatePositionAndState(m_position, status, isSimulated);
    }

    TestClock m_clock;
    CGpsSys m_gps;
    // Built from m_gps, which therefore has to be declared before it.
    CPositionService m_service{m_gps};
    z48ApiImpl::CPositionImpl m_position = MakePosition(46.86, 7.2);
    Listener m_often, m_seldom;
};

}  // namespace

TEST_F(Positions, EachListenerHearsAsOftenAsItWantsTo) {
    m_service.AddPositionListener(&m_often, 0);
    m_service.AddPositionListener(&m_seldom, 1000);
    for (int i = 0; i < 25; ++i) {
        // Halfway the wall clock jumps back to 0. The intervals must not notice, so they have to
        // be measured by another clock.
        if (i == 12) m_clock.SetWall(0);
        Pass(100);
    }
    EXPECT_EQ(m_often.calls, 25);
    // 25 updates of 100 ms make 2500 ms, which hold two whole intervals of 1000 ms. A call on the
    // very first update would make it three.
    EXPECT_EQ(m_seldom.calls, 2);
}

TEST_F(Positions, TellHowFarAndHowFastItWent) {
    m_position.hasSpeed = true;
    m_position.speed = 10;
    for (int i = 0; i < 11; ++i) {
        // Each position is stamped before the clock moves on, so the stamps are 1000 ms apart.
        // Eleven of them span 10 s, which at a speed of 10 gives 100. The coordinates stay the
        // same, so the distance can't come from them.
        m_position.fixTime.SetCurrentTime();
        Pass(1000);
    }
    EXPECT_NEAR(m_service.GetMotionStatistics().GetDistance(), 100, 1);
    EXPECT_NEAR(m_service.GetMotionStatistics().GetAverageSpeed(), 10, 0.1);
    m_service.Stop();
    // Stopping also clears the statistics.
    EXPECT_EQ(m_service.GetMotionStatistics().GetDistance(), 0);
}

TEST_F(Positions, TellWhereThatIs) {
    m_position.address.SetField(u"Seestrasse", IAddressInfo::Street);
    Pass(100);
    const IAddressInfo& address = *m_service.GetLastValidPosition().GetAddressInfo();
    EXPECT_EQ(std::u16string(address.GetField(IAddressInfo::Street).GetData()), u"Seestrasse");
}

TEST_F(Positions, TheShortestIntervalIsThatOfTheService) {
    EXPECT_EQ(m_service.AddPositionListener(nullptr, 100), KBadArgument);
    EXPECT_EQ(m_service.RemovePositionListener(&m_often), KNotFound);
    m_service.AddPositionListener(&m_often, 500);
    m_service.AddPositionListener(&m_seldom, 2000);
    // The service runs at the pace of its most demanding listener. When that one leaves, the next
    // shortest interval counts, and without listeners it is 0.
    EXPECT_EQ(m_service.GetUpdateInterval(), 500);
    m_service.RemovePositionListener(&m_often);
    EXPECT_EQ(m_service.GetUpdateInterval(), 2000);
    m_service.RemovePositionListener(&m_seldom);
    EXPECT_EQ(m_service.GetUpdateInterval(), 0);
}

TEST_F(Positions, ListenersMayComeAndGoWhileTheyAreTold) {
    Listener late;
    m_service.AddPositionListener(&m_often, 0);
    m_service.AddPositionListener(&m_seldom, 0);
    m_often.onCall = [&] {
        m_service.RemovePositionListener(&m_often);
        m_service.RemovePositionListener(&m_seldom);
        m_service.AddPositionListener(&late, 0);
    };
    Pass(100);
    // Only the first listener is called: the second was removed before its turn, and the one added
    // meanwhile has to wait for the next update.
    EXPECT_EQ(m_often.calls + m_seldom.calls + late.calls, 1);
    Pass(100);
    EXPECT_EQ(late.calls, 1);
}

TEST_F(Positions, OnlyTruePositionsAreRemembered) {
    m_service.AddPositionListener(&m_often, 0);
    Pass(100);
    m_position.coordinates.GetCoordinates().Set(50, 8, 0);
    // A simulated position becomes the current one and is told to listeners, but the last valid
    // position stays at 46.86.
    Pass(100, TStatus::Available, true);
    EXPECT_EQ(m_service.GetPosition().GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 50);
    EXPECT_EQ(m_service.GetLastValidPosition().GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 46.86);
    m_position.isValid = false;
    Pass(100, TStatus::OutOfService);
    // An invalid position while out of service is not passed on, so the count stays at 2 from the
    // two updates before.
    EXPECT_EQ(m_often.calls, 2);
    Pass(100, TStatus::OutOfService);
    EXPECT_EQ(m_often.calls, 2);
    EXPECT_TRUE(m_service.GetLastValidPosition().IsValid());
}

TEST_F(Positions, AStoppedServiceLetsGoOfItsSource) {
    TestPositionSource source;
    m_service.SetPositionSource(&source);
    EXPECT_EQ(m_gps.GetSourceStatus(), TStatus::Available);
    // The source is a local object, so the service has to let go of it before the test ends. The
    // status falls back to OutOfService once it has.
    m_service.Stop();
    EXPECT_EQ(m_gps.GetSourceStatus(), TStatus::OutOfService);
}
