#include "Platform/Core/MainThreadDispatcher.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"

namespace {

class DispatcherConcurrentTest : public PlatformTest {
protected:
    void OnWorker(const std::function<void()>& work) { std::thread(work).join(); }
    // What the listener is told during the next tick.
    std::string Tick() {
        m_listener.Take();
        m_host.Tick();
        return m_listener.Take();
    }

    TestHost m_host;
    TestProgress m_listener;
};

}  // namespace

TEST_F(DispatcherConcurrentTest, EngineThreadCallsAtOnce) {
    z48PMainThreadCall(&m_listener).NotifyStart(true);
    EXPECT_EQ(m_listener.Take(), "start 1; ");
    EXPECT_EQ(Tick(), "");
}

TEST_F(DispatcherConcurrentTest, WorkersCallAtTheNextTick) {
    OnWorker([&] {
        const z48ApiImpl::CStringImpl text(u"done");
        z48PMainThreadCall call(&m_listener);
        call.NotifyComplete(-3, &text);
        call.NotifyProgress(10);
        call.NotifyProgress(20);
        call.NotifyStart(false);
    });
    EXPECT_EQ(m_listener.Take(), "");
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
    int heard = 0;
    std::unique_ptr<TestProgress> listener;
    const auto postBoth = [&] {
        listener = std::make_unique<TestProgress>();
        listener->action = [&] {
            ++heard;
            z48Platform::GetMainThreadDispatcher()->Forget(listener.get());
            listener.reset();
        };
        OnWorker([&] {
            z48PMainThreadCall(listener.get()).NotifyStart(true);
            z48PMainThreadCall(listener.get()).NotifyComplete(0, nullptr);
        });
    };

    // Before the run, and while it is called.
    postBoth();
    z48Platform::GetMainThreadDispatcher()->Forget(listener.get());
    m_host.Tick();
    EXPECT_EQ(heard, 0);
    postBoth();
    m_host.Tick();
    EXPECT_EQ(heard, 1);
}

TEST_F(DispatcherConcurrentTest, WaitingCallersSleepUntilTheListenerWasTold) {
    std::atomic<int> told = 0;
    int heard = 0;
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
    EXPECT_GE(heard, 50);
}
