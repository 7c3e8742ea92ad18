/*
 * Checks how calls to a progress listener get from worker threads to the engine thread. On the
 * engine thread a z48PMainThreadCall goes straight through; from a worker it is stored and
 * delivered by the next tick of the host. The tests cover the order and merging of stored calls,
 * listeners that are forgotten, and workers that wait for delivery.
 */
#include "Platform/MainThreadDispatcher.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <thread>

#include "Platform/Platform.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

class Listener : public z48Api::IProgressListener {
public:
    explicit Listener(std::string& calls) : m_calls(calls) {}

    void NotifyStart(bool determinate) override { Add("start " + std::to_string(determinate)); }
    void NotifyProgress(int32_t percent) override { Add("progress " + std::to_string(percent)); }
    void NotifyComplete(int32_t code, const z48Api::IString* text) override {
        Add("complete " + std::to_string(code) + ' ' + (text ? z48PAString(text->GetData()).c_str() : "-"));
    }

    std::function<void()> action;

private:
    void Add(const std::string& call) {
        EXPECT_TRUE(z48Platform::IsEngineThread());
        m_calls += call + "; ";
        // Comes last because the action may destroy this listener, so no member is used after it.
        if (action) action();
    }

    std::string& m_calls;
};

class DispatcherConcurrentTest : public PlatformTest {
protected:
    // The join means that everything is posted before the test goes on. It also blocks the engine
    // thread, so work that waits for delivery would never return here.
    void OnWorker(const std::function<void()>& work) { std::thread(work).join(); }
    std::string Tick() {
        m_calls.clear();
        m_host.Tick();
        return m_calls;
    }

    TestHost m_host;
    std::string m_calls;
    Listener m_listener{m_calls};
};

}  // namespace

TEST_F(DispatcherConcurrentTest, EngineThreadCallsAtOnce) {
    z48PMainThreadCall(&m_listener).NotifyStart(true);
    EXPECT_EQ(m_calls, "start 1; ");
    EXPECT_EQ(Tick(), "");
}

TEST_F(DispatcherConcurrentTest, WorkersCallAtTheNextTick) {
    OnWorker([&] {
        // This string is gone before the tick, yet its text is still delivered.
        const z48ApiImpl::CStringImpl text(u"done");
        z48PMainThreadCall call(&m_listener);
        call.NotifyComplete(-3, &text);
        call.NotifyProgress(10);
        call.NotifyProgress(20);
        call.NotifyStart(false);
    });
    EXPECT_EQ(m_calls, "");
    // Delivery goes by kind, not by order of posting: start, progress, complete. Of the two
    // progress calls only the later, 20, is left.
    EXPECT_EQ(Tick(), "start 0; progress 20; complete -3 done; ");
    EXPECT_EQ(Tick(), "");
}

TEST_F(DispatcherConcurrentTest, CallPostedDuringTheRunComesWithTheNextOne) {
    m_listener.action = [&] {
        m_listener.action = nullptr;
        OnWorker([&] { z48PMainThreadCall(&m_listener).NotifyProgress(1); });
    };
    OnWorker([&] { z48PMainThreadCall(&m_listener).NotifyStart(true); });
    EXPECT_EQ(Tick(), "start 1; ");
    EXPECT_EQ(Tick(), "progress 1; ");
}

TEST_F(DispatcherConcurrentTest, ForgottenListenersAreNotCalled) {
    auto listener = std::make_unique<Listener>(m_calls);
    const auto forget = [&] {
        // Has to come before the listener is destroyed, since a stored call may still point to it.
        z48Platform::GetMainThreadDispatcher()->Forget(listener.get());
        listener.reset();
    };
    OnWorker([&] { z48PMainThreadCall(listener.get()).NotifyStart(true); });
    forget();
    EXPECT_EQ(Tick(), "");

    // One that goes away while it is called.
    listener = std::make_unique<Listener>(m_calls);
    listener->action = forget;
    OnWorker([&] {
        z48PMainThreadCall(listener.get()).NotifyStart(true);
        z48PMainThreadCall(listener.get()).NotifyComplete(0, nullptr);
    });
    // Both calls were waiting when the tick began. The first one forgets the listener, which also
    // drops the second.
    EXPECT_EQ(Tick(), "start 1; ");
}

TEST_F(DispatcherConcurrentTest, WaitingCallersSleepUntilTheListenerWasTold) {
    std::atomic<int> told = 0;
    int heard = 0;
    // A plain int will do, as the listener is called on the engine thread only.
    m_listener.action = [&] { ++heard; };
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i) {
        workers.emplace_back([&] {
            for (int call = 0; call < 50; ++call) z48PMainThreadCall(&m_listener, true).NotifyProgress(call);
            ++told;
        });
    }
    while (told < 4) m_host.Tick();
    for (std::thread& worker : workers) worker.join();
    // Calls of different workers may merge, so fewer than 200 can be heard. A worker waits for
    // each call before it posts the next, so its own 50 never merge with each other.
    EXPECT_GE(heard, 50);
}
