#include "Platform/Core/Platform.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>
#include <thread>

#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/Thread.h"
#include "Platform/IO/FileStream.h"
#include "Platform/Internet/HttpEngine.h"
#include "Platform/Sockets/TCPSocket.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/HttpPeer.h"
#include "tests/support/TestPlatform.h"

namespace {

// Logs, allocates and records errors until it is stopped.
class TBusyWorker : public z48PThread {
public:
    TBusyWorker() { EXPECT_TRUE(Start()); }
    ~TBusyWorker() override { Join(); }

protected:
    void Run() override {
        do {
            z48std::vector<int> memory(100);
            Z48_LOG(Info, "working on %zu", memory.size());
            Z48_RAISE(excInvalidValue, 0);
        } while (ShouldRun());
    }
};

// Still under way when it is destroyed.
class TTransfer : public IHttpEngineListener {
public:
    TTransfer() {
        m_peer.Answer("/endless", {.body = "begun", .stopAfter = 1, .stop = HttpPeer::EStop::Hang});
        EXPECT_EQ(m_engine.Get(m_peer.Url("/endless").c_str(), this), 0);
        EXPECT_EQ(m_begun.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
    }

private:
    void OnHeaders(const HttpHeaderParser&) override { m_begun.set_value(); }
    int32_t OnData(const uint8_t*, uint32_t) override { return 0; }
    void OnComplete(int32_t) override {}

    std::promise<void> m_begun;
    HttpPeer m_peer;
    HttpEngine m_engine;
};

// What is at work while the platform runs. A service with threads, timers or files of its own gets a line here.
using TActivity = std::shared_ptr<void> (*)();
constexpr TActivity kActivities[] = {
    [] { return std::shared_ptr<void>(std::make_shared<TBusyWorker>()); },
    [] { return std::shared_ptr<void>(std::make_shared<TBusyWorker>()); },
    [] { return std::shared_ptr<void>(std::make_shared<z48PBinFile>(u"/dev/null", z48PBinFile::Create)); },
    [] {
        // Connects in the background, to a port where nobody listens.
        const auto socket = std::make_shared<z48PTCPSocket>();
        EXPECT_TRUE(socket->Create(0) && socket->Connect(u"127.0.0.1", 1));
        return std::shared_ptr<void>(socket);
    },
};

}  // namespace

TEST(PlatformConcurrent, StartsAndStopsAThousandTimes) {
    for (int round = 0; round < 1000 && !HasFailure(); ++round) {
        TestPlatform platform;
        std::vector<std::shared_ptr<void>> running;
        for (const auto start : kActivities) running.push_back(start());
        if (round % 20 == 0) running.push_back(std::make_shared<TTransfer>());  // this one takes a while
    }
}

TEST(Platform, StartsAgainAfterAStartThatRanOutOfMemory) {
    const size_t before = z48PMemMgr::Get().GetCurrent();
    int64_t granted = 0;
    for (bool started = false; !started; ++granted) {
        {
            HeapRefusal refusal(granted);
            started = z48Platform::Init();
        }
        EXPECT_EQ(z48Platform::IsInitialized(), started);
        z48Platform::Done();
        ASSERT_EQ(z48PMemMgr::Get().GetCurrent(), before) << "refused after " << granted;
    }
    EXPECT_GT(granted, 5);
    EXPECT_TRUE(z48Platform::Init());
    EXPECT_TRUE(z48Platform::Init());
    z48Platform::Done();
}

using PlatformContextTest = PlatformTest;

TEST_F(PlatformContextTest, KeepsTheFirstContextValue) {
    z48Platform::SetContextValueOnce(0);
    z48Platform::SetContextValueOnce(7);
    z48Platform::SetContextValueOnce(8);
    EXPECT_EQ(z48Platform::GetContextValue(), 7u);
}

TEST_F(PlatformContextTest, LendsForeignThreadsTheApiData) {
    z48PThreadData* own = z48Platform::GetThreadData();
    ASSERT_TRUE(own);
    std::thread([&] {
        EXPECT_EQ(z48Platform::GetThreadData(), nullptr);
        {
            z48PThreadDataScope scope;
            Z48_RAISE(excFileRead, 5);
            z48PThreadDataScope nested;
            EXPECT_EQ(z48PSystem::GetLastError()->systemError, 5);
        }
        EXPECT_EQ(z48Platform::GetThreadData(), nullptr);
    }).join();
    EXPECT_EQ(z48PSystem::GetLastError(), nullptr);

    z48PThreadDataScope scope;
    EXPECT_NE(z48Platform::GetThreadData(), own);
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excFileRead);
}

TEST_F(PlatformContextTest, MovesTheEngineToTheThreadThatAsks) {
    z48PThreadData* data = z48Platform::GetThreadData();
    EXPECT_TRUE(z48Platform::IsEngineThread());
    std::thread([&] {
        ASSERT_TRUE(z48Platform::CreateThreadData());
        z48Platform::SetEngineThread();
        EXPECT_TRUE(z48Platform::IsEngineThread());
        EXPECT_EQ(z48Platform::GetThreadData(), data);
        z48Platform::DeleteThreadData();
    }).join();
    EXPECT_FALSE(z48Platform::IsEngineThread());
}
