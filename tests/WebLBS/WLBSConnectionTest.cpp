/*
 * Opens a connection to a peer on this machine and follows it through data, a hang-up, a retry and
 * lack of memory. All callbacks go into one string: states as digits, data as it is and errors
 * behind an "e". WaitFor ticks the host until that string is long enough, and empties it for the
 * next step.
 */
#include "WebLBS/WLBSConnection.h"

#include <gtest/gtest.h>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TcpPeer.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

class WebLocationConnectionConcurrent : public PlatformTest, public IWLBSConnectionListener {
protected:
    void OnStateChanged(EState state) override { m_calls += std::to_string(static_cast<int32_t>(state)); }
    uint32_t OnData(std::span<const uint8_t> bytes) override {
        m_calls.append(bytes.begin(), bytes.end());
        // Says that all bytes were taken.
        return static_cast<uint32_t>(bytes.size());
    }
    void OnError(EError error, uint32_t) override { m_calls += 'e' + std::to_string(static_cast<int32_t>(error)); }

    // Lets time pass until that has been told.
    void WaitFor(const std::string& calls) {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        // Compares only lengths while it waits, so wrong calls end the wait as well and then fail
        // the comparison.
        while (m_calls.size() < calls.size() && std::chrono::steady_clock::now() < deadline) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_host.Tick(100);
        }
        EXPECT_EQ(std::exchange(m_calls, ""), calls);
    }

    TestHost m_host;
    std::string m_calls;
    CWLBSConnection m_connection{*this, 100, 100, 10'000};
};

}  // namespace

TEST_F(WebLocationConnectionConcurrent, ReachesAHostAgainAndAgain) {
    TcpPeer peer([](TcpPeer::Connection& connection) {
        if (connection.Receive(4) == "ping") connection.Send("pong");
    });
    uint16_t port = peer.GetPort();
    {
        // Holds for this block only. An Open that fails must tell nothing, or its calls would
        // stand before the "23" awaited next.
        const HeapRefusal refusal;
        EXPECT_FALSE(m_connection.Open(u"127.0.0.1", port)) << "there is no memory for its buffers";
    }
    EXPECT_TRUE(m_connection.Open(u"127.0.0.1", port));
    WaitFor("23");
    EXPECT_TRUE(m_connection.Write("ping"));
    // After the error the states 2 and 3 come again without a new Open: the connection has come
    // back by itself.
    WaitFor("ponge623");  // the peer hangs up after its answer
    m_connection.Close();
    WaitFor("0");

    {
        const HeapRefusal refusal;
        EXPECT_FALSE(m_connection.Open(u"127.0.0.1", port)) << "there is none for the timer that moves it along";
    }
    // When there is no memory to connect with it tries again.
    {
        const HeapRefusal refusal(1);  // but for its timer
        EXPECT_TRUE(m_connection.Open(u"127.0.0.1", port));
    }
    WaitFor("23");
    m_connection.Close();
    WaitFor("0");

    // A slow host is waited for.
    FullListener nobody;
    port = nobody.GetPort();
    EXPECT_TRUE(m_connection.Open(u"127.0.0.1", port));
    // Two seconds pass without state 3 or an error, so closing leads straight from 2 to 0.
    m_host.Tick(2000);
    m_connection.Close();
    WaitFor("20");
}
