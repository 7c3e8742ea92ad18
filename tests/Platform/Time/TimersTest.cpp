#include "Platform/Time/Timers.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <thread>

#include "Platform/Core/Platform.h"
#include "Platform/Time/Timer/ExternalTimer.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

// Writes its letter and does what it is told.
class Observer : public z48PTimerObserver {
public:
    explicit Observer(std::string& order, char letter = 'x') : m_order(order), m_letter(letter) {}

    void TimerEvent() override {
        m_order += m_letter;
        if (action) action();
    }
    void TimerEnded() override { m_order += '.'; }

    std::function<void()> action;

private:
    std::string& m_order;
    const char m_letter;
};

struct Timer : z48PTimer {
    Timer(std::string& order, char letter) : observer(order, letter) { AddObserver(&observer); }
    Observer observer;
};

constexpr bool kFirst = false, kLast = true, kRepeating = false, kOnce = true;

class TimersTest : public PlatformTest {
protected:
    // What fires during the next tick, in its order.
    std::string Tick(int64_t milliseconds = 20) {
        m_order.clear();
        m_host.Tick(milliseconds);
        return m_order;
    }

    TestHost m_host;
    std::string m_order;
    Timer a{m_order, 'a'}, b{m_order, 'b'}, c{m_order, 'c'};
};

}  // namespace

TEST_F(TimersTest, FireInRunOrderOncePerTick) {
    a.Start(5, kLast, kRepeating);
    b.Start(20, kLast, kRepeating);
    c.Start(50, kFirst, kRepeating);
    EXPECT_EQ(m_host.timer.period, 20);
    EXPECT_EQ(Tick(), "ab");
    EXPECT_EQ(Tick(), "ab");
    EXPECT_EQ(Tick(), "cab");
    EXPECT_EQ(Tick(200), "cab") << "missed periods are not made up";
    EXPECT_EQ(Tick(49), "ab");
    b.Stop();
    EXPECT_EQ(Tick(1), "c");
}

TEST_F(TimersTest, SteadyTicksNeedNoMemory) {
    a.Start(5, kLast, kRepeating);
    b.Start(5, kLast, kRepeating);
    HeapRefusal refusal;
    EXPECT_EQ(Tick(), "ab");
    EXPECT_FALSE(c.Start(5, kLast, kRepeating));
    EXPECT_FALSE(c.IsRunning());

    // An observer that needs some fails alone.
    a.observer.action = [] { z48std::vector<int> memory(1000); };
    EXPECT_EQ(Tick(), "ab");
    EXPECT_EQ(Tick(), "ab");
}

TEST_F(TimersTest, RestartKeepsThePlaceAndBeginsANewPeriod) {
    a.Start(20, kLast, kRepeating);
    b.Start(20, kLast, kRepeating);
    m_host.clock.AdvanceMs(19);
    EXPECT_TRUE(a.Start(30, kLast, kRepeating));
    EXPECT_TRUE(b.Reset(10, kFirst, kRepeating));
    EXPECT_EQ(Tick(10), "b");
    EXPECT_EQ(Tick(20), "ab");
    EXPECT_TRUE(c.Reset(0, kFirst, kRepeating));
    EXPECT_EQ(Tick(0), "c");
}

TEST_F(TimersTest, AreNotDisturbedWhenTheClockIsSet) {
    constexpr int64_t kHour = 3'600'000'000;
    a.Start(1000, kLast, kRepeating);
    for (const int64_t jump : {-kHour, kHour}) {
        EXPECT_EQ(Tick(900), "");
        m_host.clock.SetWall(m_host.clock.GetWall() + jump);
        EXPECT_EQ(Tick(99), "");
        EXPECT_EQ(Tick(1), "a");
    }
}

TEST_F(TimersTest, OneShotTimersMayBeStartedAgainByTheirObservers) {
    a.Start(10, kLast, kOnce);
    EXPECT_EQ(Tick(), "a");
    EXPECT_FALSE(a.IsRunning());
    EXPECT_EQ(Tick(), "");

    // However short the period, a tick ends.
    a.observer.action = [this] { a.Start(0, kLast, kOnce); };
    a.Start(0, kLast, kOnce);
    EXPECT_EQ(Tick(), "a");
    EXPECT_TRUE(a.IsRunning());
    EXPECT_EQ(Tick(), "a");
}

TEST_F(TimersTest, ObserversChangeTheRunListDuringATick) {
    auto extra = std::make_unique<Timer>(m_order, 'x');
    a.Start(10, kLast, kRepeating);
    b.Start(10, kLast, kRepeating);
    extra->Start(10, kLast, kRepeating);
    c.Start(10, kLast, kRepeating);

    a.observer.action = [this] { a.Stop(); };
    EXPECT_EQ(Tick(), "abxc") << "the next timer is not left out";
    a.Start(10, kFirst, kRepeating);
    a.observer.action = nullptr;
    b.observer.action = [&] { extra.reset(); };
    EXPECT_EQ(Tick(), "abc");
    extra = std::make_unique<Timer>(m_order, 'x');
    extra->Start(10, kFirst, kRepeating);
    extra->observer.action = [&] { extra.reset(); };
    b.observer.action = nullptr;
    EXPECT_EQ(Tick(), "xabc") << "a timer deleted by its own observer";

    // Started during the tick: at the back it is reached, at the front it is not.
    Timer front(m_order, 'f'), back(m_order, 'r');
    b.observer.action = [&] {
        front.Start(0, kFirst, kRepeating);
        back.Start(0, kLast, kRepeating);
        b.observer.action = nullptr;
    };
    EXPECT_EQ(Tick(), "abcr");
    EXPECT_EQ(Tick(), "fabcr");
}

TEST_F(TimersTest, ObserversChangeTheirOwnList) {
    Observer first(m_order, '1'), second(m_order, '2'), third(m_order, '3');
    z48PTimer timer;
    timer.Start(0, kLast, kRepeating);
    timer.AddObserver(&second);
    timer.AddObserver(&third);
    timer.AddObserver(&first, true);
    timer.AddObserver(&second);
    EXPECT_EQ(Tick(), "1232") << "told as often as it is registered";

    first.action = [&] { timer.RemoveObserver(&first); };
    second.action = [&] { timer.RemoveObserver(&third); };
    EXPECT_EQ(Tick(), "122");
    EXPECT_EQ(Tick(), "22");
    EXPECT_FALSE(timer.AddObserver(nullptr));
    EXPECT_EQ(m_log.Count("\"pObserver != NULL\""), 1u);
}

TEST_F(TimersTest, HostThatRefusesIsAskedAgain) {
    z48Platform::SetHostServices(nullptr);
    m_host.timer.refuses = true;
    z48Platform::SetHostServices(&m_host);
    EXPECT_TRUE(a.Start(10, kLast, kRepeating));
    EXPECT_EQ(Tick(), "");
    m_host.timer.refuses = false;
    b.Start(10, kLast, kRepeating);
    EXPECT_EQ(Tick(), "ab");
    z48Platform::SetTimerResolution(50);
    EXPECT_EQ(m_host.timer.period, 50);
    z48Platform::SetTimerResolution(0);
    EXPECT_EQ(m_host.timer.period, 20);
}

TEST_F(TimersTest, OutliveThePlatform) {
    a.Start(10, kLast, kRepeating);
    z48Platform::Done();
    a.Stop();
    EXPECT_FALSE(a.Start(10, kLast, kRepeating));
    b.Stop();
    z48Platform::Init();
}

TEST(ExternalTimer, TicksTheEngineWithoutAHostTimer) {
    TestPlatform platform;
    TestClock clock;
    std::string order;
    Timer timer(order, 'a');
    timer.Start(10, kLast, kRepeating);
    clock.AdvanceMs(20);
    z48PExternalTimer::Tick();
    EXPECT_EQ(order, "a");

    // A host that comes later takes over.
    TestHost host;
    host.Tick(1000);
    EXPECT_EQ(order, "aa");
    host.clock.AdvanceMs(1000);
    z48PExternalTimer::Tick();
    EXPECT_EQ(order, "aa");
}

TEST(ExternalTimer, FiresWhenDue) {
    TestPlatform platform;
    TestClock clock;
    std::string order;
    Observer observer(order, 'a');
    z48PExternalTimer timer;
    timer.AddObserver(&observer);
    const auto tick = [&](int64_t milliseconds) {
        order.clear();
        clock.AdvanceMs(milliseconds);
        z48PExternalTimer::Tick();
        return order;
    };

    timer.Start(1000, kLast, kRepeating);
    EXPECT_EQ(tick(0), "a") << "the first tick after the first start";
    EXPECT_EQ(tick(999), "");
    EXPECT_EQ(tick(1), "a");
    clock.SetWall(TestClock::kStart - 3'600'000'000);
    EXPECT_EQ(tick(999), "");
    EXPECT_EQ(tick(1), "a") << "the engine must not stand still when the clock is set back";
    timer.Stop();
    EXPECT_EQ(tick(1000), "");

    observer.action = [&] { EXPECT_FALSE(timer.IsRunning()); };
    timer.Start(10, kLast, kOnce);
    EXPECT_EQ(tick(0), "a.");
    EXPECT_EQ(tick(10), "");
    bool reset = true;
    std::thread([&] { reset = timer.Reset(10, kLast, kOnce); }).join();
    EXPECT_FALSE(reset) << "only on the engine thread";

    auto other = std::make_unique<z48PExternalTimer>();
    other->AddObserver(&observer);
    observer.action = [&] { other.reset(); };
    other->Start(10, kLast, kOnce);
    EXPECT_EQ(tick(10), "a");
}

// A start-up in the background starts the engine's timers while the engine thread ticks.
TEST(TimersConcurrent, StartOnAnyThread) {
    TestPlatform platform;
    TestHost host;
    std::string order;
    std::vector<std::unique_ptr<Timer>> timers;
    for (int i = 0; i < 100; ++i) timers.push_back(std::make_unique<Timer>(order, 'a'));
    std::thread worker([&] {
        for (auto& timer : timers) timer->Start(1, kLast, kRepeating);
    });
    for (int i = 0; i < 100; ++i) host.Tick();
    worker.join();
    order.clear();
    host.Tick();
    EXPECT_EQ(order, std::string(100, 'a'));
}
