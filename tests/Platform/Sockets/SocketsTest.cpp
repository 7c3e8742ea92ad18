/*
 * Runs the socket classes against real sockets on the loopback address, with small peers that
 * echo, stay silent or are gone. A recorder observes the socket and turns its notifications into
 * phrases such as "received 4", which the tests take out and compare as one text, so that a
 * surplus event fails a test as surely as a lacking one. In blocking mode the event is there when
 * the call returns. In background mode the call just starts the work, and the event comes while
 * the test lets the host's timers tick.
 */
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <thread>
#include <utility>

#include "Platform/Core/System.h"
#include "Platform/Sockets/TCPSocket.h"
#include "tests/support/PrintText.h"
#include "tests/support/SilentHost.h"
#include "tests/support/TcpPeer.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

// "connected", "received 4", "not sent 0" and so on.
class SocketEvents : public z48PStreamSocketObserver {
public:
    // The operation is the index of its word: 1 gives "connected", 2 "accepted" and 5 "resolved".
    // The empty entries keep these in place, and an operation must lie within the six entries.
    void ConnectionEvent(int32_t operation, z48PStreamSocket&, bool success) override {
        constexpr const char* kNames[] = {"", "connected", "accepted", "", "", "resolved"};
        Add(success, kNames[operation]);
    }
    void DataTransferEvent(int32_t operation, uint32_t count, z48PStreamSocket&, bool success) override {
        // A failed transfer keeps its count, so one that ended early reads "not received 3".
        Add(success, (operation == z48PStreamSocket::Sending ? "sent " : "received ") + std::to_string(count));
    }

    // What has happened since the last call.
    std::string Take() { return std::exchange(m_events, ""); }

    // Called, if set, after an event has been noted, so that a test can use the socket from within
    // its notification.
    std::function<void()> action;

private:
    void Add(bool success, const std::string& event) {
        if (!m_events.empty()) m_events += ", ";
        m_events += (success ? "" : "not ") + event;
        if (action) action();
    }

    std::string m_events;
};

class SocketsConcurrentTest : public PlatformTest {
protected:
    SocketsConcurrentTest() { m_socket.SetObserver(&m_events); }

    // Lets the timers tick until something has happened.
    std::string WaitForEvent() {
        // A test whose event does not come fails with an empty text after twenty seconds instead
        // of hanging.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        std::string events;
        while (events.empty() && std::chrono::steady_clock::now() < end) {
            // The sleep gives worker threads real time; the tick then moves the host's time on, so
            // that its timers can deliver an outcome.
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_host.Tick(1000);
            events = m_events.Take();
        }
        return events;
    }

    // Members are destroyed in reverse order: the socket goes first, while its observer and the
    // host still exist.
    TestHost m_host;
    SocketEvents m_events;
    z48PTCPSocket m_socket;
};

// Gives back four bytes and returns. The connection then closes, which the test of blocking
// transfers needs to see the end of the stream.
void Echo(TcpPeer::Connection& connection) {
    connection.Send(connection.Receive(4));
}

}  // namespace

using SocketAddressTest = PlatformTest;

TEST_F(SocketAddressTest, DottedTextsAndNames) {
    // s_addr is in network byte order. The bits of INADDR_ANY and INADDR_BROADCAST are all equal,
    // so these two need no htonl, unlike the loopback address.
    EXPECT_EQ(ParseAddress(nullptr)->sin_addr.s_addr, INADDR_ANY);
    EXPECT_EQ(ParseAddress(nullptr, true)->sin_addr.s_addr, INADDR_BROADCAST);
    EXPECT_EQ(ParseAddress(kLoopback)->sin_addr.s_addr, htonl(INADDR_LOOPBACK));
    EXPECT_FALSE(ParseAddress(u"localhost"));
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excInvalidValue);

    z48PWString text;
    EXPECT_TRUE(ResolveToText(u"localhost", text));
    EXPECT_EQ(text, kLoopback);
    z48std::vector<sockaddr_in> addresses;
    EXPECT_TRUE(ResolveAllHosts(u"localhost", addresses));
    EXPECT_EQ(addresses.size(), 1u) << "each comes once";
    // The top-level domain "invalid" is reserved and has no hosts, so this look-up fails on
    // whatever network the test runs.
    EXPECT_FALSE(ResolveAllHosts(u"x.invalid", addresses));
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excSocketInit);
}

TEST_F(SocketAddressTest, DatagramsArrive) {
    const int receiver = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address = *ParseAddress(kLoopback);
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(receiver, reinterpret_cast<sockaddr*>(&address), size), 0);
    // Writes back the address with the port that the receiver really has, which the sender needs
    // below.
    ASSERT_EQ(getsockname(receiver, reinterpret_cast<sockaddr*>(&address), &size), 0);

    z48PUDPSocket sender;
    EXPECT_EQ(sender.SendTo(kLoopback, ntohs(address.sin_port), "four", 4), 0) << "not created yet";
    EXPECT_EQ(m_log.Count("\"sock != 0\""), 1u);
    EXPECT_TRUE(sender.Create(0));
    EXPECT_EQ(sender.SendTo(kLoopback, ntohs(address.sin_port), "four", 4), 4);
    char buffer[8];
    // The buffer has room for eight bytes, so a result of 4 shows that the datagram came with its
    // own length.
    EXPECT_EQ(recv(receiver, buffer, sizeof buffer, 0), 4);
    close(receiver);
}

TEST_F(SocketsConcurrentTest, ConnectsAndTransfersWhileTheCallerWaits) {
    TcpPeer peer(Echo);
    m_socket.SetAsynchronous(false);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, peer.GetPort()));
    EXPECT_TRUE(m_socket.IsConnected());
    EXPECT_EQ(m_events.Take(), "connected");

    // The zeros behind the four bytes read later end the text for the comparison with "ping".
    char buffer[8] = {};
    EXPECT_EQ(m_socket.Receive(buffer, sizeof buffer, false), 0) << "nothing to read yet";
    EXPECT_EQ(m_socket.Send("ping", 4, true), 4);
    EXPECT_EQ(m_events.Take(), "received 0, sent 4");
    // The echo needs a moment to come back, so the wait stands before the count of what has
    // arrived.
    EXPECT_TRUE(m_socket.WaitReadable(0));
    EXPECT_EQ(m_socket.GetAvailable(), 4);
    // Neither the wait, the count nor the raw read tells the observer, as the empty text below
    // shows.
    EXPECT_EQ(m_socket.ReceiveRaw(buffer, 1), 1);
    EXPECT_EQ(m_events.Take(), "");

    // The peer closes behind the four bytes.
    EXPECT_EQ(m_socket.Receive(buffer + 1, sizeof buffer - 1, true), 3);
    EXPECT_STREQ(buffer, "ping");
    // At the end of the stream the result is -1, where an open connection with nothing to read
    // gave 0.
    EXPECT_EQ(m_socket.Receive(buffer, sizeof buffer, false), -1);
    EXPECT_EQ(m_events.Take(), "not received 3, not received 0");
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excSocketReceive);
}

TEST_F(SocketsConcurrentTest, BlockingTransfersGiveUpInTime) {
    // The test does not send "end", so this peer stays connected and silent, and the time-out must
    // end the read.
    TcpPeer peer([](TcpPeer::Connection& connection) { connection.ReceiveUntil("end"); });
    m_socket.SetAsynchronous(false);
    m_socket.SetTimeout(50);
    ASSERT_TRUE(m_socket.Create(0) && m_socket.Connect(kLoopback, peer.GetPort()));
    char byte;
    // Giving up returns 0 like a read that does not block, but here the event tells of a failure.
    EXPECT_EQ(m_socket.Receive(&byte, 1, true), 0);
    EXPECT_EQ(m_events.Take(), "connected, not received 0");

    // Without blocking, what the connection can't take now is left.
    const std::string much(1 << 20, 'x');
    // Starts above zero to let the loop begin. It then runs until a call takes nothing; an error
    // would give -1 and fail the check below.
    int32_t sent = 1;
    for (int i = 0; i < 1000 && sent > 0; ++i) sent = m_socket.Send(much.data(), 1 << 20, false);
    EXPECT_EQ(sent, 0);
}

TEST_F(SocketsConcurrentTest, FailedConnectionsAreTold) {
    uint16_t freePort = 0;
    {
        // The peer is gone at the end of the block, which leaves a port where nobody listens and a
        // connection is refused.
        TcpPeer gone(Echo);
        freePort = gone.GetPort();
    }
    m_socket.SetAsynchronous(false);
    EXPECT_FALSE(m_socket.Connect(kLoopback, freePort)) << "not created yet";
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_FALSE(m_socket.Connect(kLoopback, freePort));
    EXPECT_EQ(z48PSystem::GetLastError()->systemError, ECONNREFUSED);
    EXPECT_FALSE(m_socket.Connect(u"x.invalid", 80));
    // Drops the events of the attempts above, so that the next comparison sees the time-out alone.
    m_events.Take();

    FullListener full;
    m_socket.SetTimeout(50);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_FALSE(m_socket.Connect(kLoopback, full.GetPort()));
    EXPECT_EQ(m_events.Take(), "not connected");
    EXPECT_EQ(z48PSystem::GetLastError()->systemError, ETIMEDOUT);

    // Now a true result means no more than that the attempt has begun; the refusal follows as an
    // event.
    m_socket.SetAsynchronous(true);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, freePort));
    EXPECT_EQ(WaitForEvent(), "not connected");
}

TEST_F(SocketsConcurrentTest, ConnectsInTheBackground) {
    TcpPeer peer(Echo);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, peer.GetPort()));
    EXPECT_TRUE(m_socket.Connect(kLoopback, peer.GetPort())) << "under way already";
    // Even if the worker is through by now, the socket does not count as connected until a tick
    // has delivered the outcome.
    EXPECT_FALSE(m_socket.IsConnected());
    EXPECT_EQ(WaitForEvent(), "connected");
    EXPECT_TRUE(m_socket.IsConnected());
    EXPECT_EQ(m_socket.Send("ping", 4, true), 4);
    char buffer[4];
    EXPECT_EQ(m_socket.Receive(buffer, 4, true), 4) << "the worker's end does not hurt the connection";
}

// The test waits longer each time, so that a slow worker takes hardly more of the host's time than a fast one.
TEST_F(SocketsConcurrentTest, TheOutcomeIsHeardAtOnce) {
    TcpPeer peer(Echo);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, peer.GetPort()));
    std::string events;
    // The pauses run 1, 2, 4 and so on up to 16384 milliseconds. These fifteen rounds move the
    // host's time by at most 15 * 20 = 300, so an outcome that needed more of it would fail the
    // test.
    for (int64_t pause = 1; events.empty() && pause < 20000; pause *= 2) {
        std::this_thread::sleep_for(std::chrono::milliseconds(pause));
        m_host.Tick(20);
        events = m_events.Take();
    }
    EXPECT_EQ(events, "connected");
}

TEST_F(SocketsConcurrentTest, ClosedAttemptsAreForgotten) {
    FullListener full;
    TcpPeer peer(Echo);
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, full.GetPort()));
    // The full listener leaves the first attempt hanging, so it is still under way when the socket
    // closes and starts afresh.
    m_socket.Close();
    EXPECT_TRUE(m_socket.Create(0));
    EXPECT_TRUE(m_socket.Connect(kLoopback, peer.GetPort()));
    EXPECT_EQ(WaitForEvent(), "connected");
    // Gives the abandoned attempt time to report late, which it must not do.
    for (int i = 0; i < 10; ++i) m_host.Tick(1000);
    EXPECT_EQ(m_events.Take(), "");

    // And a socket may go away with an attempt under way.
    z48PTCPSocket shortLived;
    EXPECT_TRUE(shortLived.Create(0));
    EXPECT_TRUE(shortLived.Connect(kLoopback, full.GetPort()));
}

TEST_F(SocketsConcurrentTest, ResolvesInTheBackground) {
    z48std::vector<z48PWString> list;
    EXPECT_TRUE(m_socket.ResolveToList(kLoopback, list));
    EXPECT_EQ(WaitForEvent(), "resolved");
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0], kLoopback);

    // The answer to one look-up begins the next.
    m_events.action = [&] {
        m_events.action = nullptr;
        m_socket.ResolveToList(u"localhost", list);
    };
    EXPECT_TRUE(m_socket.ResolveToList(u"x.invalid", list));
    // The wait ends with the first event. The look-up started from within it reports on its own,
    // hence the second wait.
    EXPECT_EQ(WaitForEvent(), "not resolved");
    EXPECT_EQ(WaitForEvent(), "resolved");
    // The list held one entry from the look-up at the top, so an answer takes the place of the old
    // contents.
    EXPECT_EQ(list.size(), 1u);
}

TEST_F(SocketsConcurrentTest, NobodyWaitsForASlowResolver) {
    const SilentHost silent;
    {
        z48std::vector<z48PWString> list;
        // Declared after the list, so that the socket is destroyed before the list it was to fill.
        z48PTCPSocket shortLived;
        EXPECT_TRUE(shortLived.ResolveToList(z48PWString(SilentHost::kName), list));
        // Without this the socket could be gone before its look-up has begun, and the test would
        // prove nothing.
        silent.WaitForLookUp();
    }
    // The look-up outlives the socket, so the destructor has not waited for it.
    EXPECT_TRUE(silent.IsLookUpUnderWay());
}

TEST_F(SocketsConcurrentTest, ListensOnTheLoopbackAddress) {
    z48PTCPSocket server, client, accepted;
    server.SetObserver(&m_events);
    EXPECT_TRUE(server.Create(0));
    EXPECT_TRUE(server.Bind(kLoopback, 0));
    EXPECT_TRUE(server.Listen(1));
    // With no connection waiting, the call returns at once and reports "not accepted".
    EXPECT_FALSE(server.Accept(accepted));
    z48PWString address;
    const int32_t port = server.GetSockName(address);
    EXPECT_EQ(address, kLoopback);

    client.SetAsynchronous(false);
    EXPECT_TRUE(client.Create(0));
    EXPECT_TRUE(client.Connect(kLoopback, static_cast<uint16_t>(port)));
    EXPECT_TRUE(server.Accept(accepted));
    EXPECT_EQ(m_events.Take(), "not accepted, accepted");
    // The two ends see each other: the port of the accepted socket's peer is the client's own.
    EXPECT_EQ(accepted.GetPeerName(address), client.GetSockName(address));

    // One connection, two sockets: the second does not own it.
    z48PTCPSocket twin;
    EXPECT_TRUE(twin.Attach(accepted, false));
    EXPECT_EQ(twin.Send("a", 1, false), 1);
    twin.Close();
    EXPECT_EQ(accepted.Send("b", 1, false), 1);
    // This time the connection changes hands: the twin owns it, and the accepted socket is left
    // without a descriptor.
    EXPECT_TRUE(twin.Attach(accepted, true));
    EXPECT_FALSE(accepted.HasDescriptor());
    char bytes[2];
    EXPECT_EQ(client.Receive(bytes, 2, true), 2);

    EXPECT_TRUE(client.SetOption(z48PStreamSocket::EOption::ReceiveBuffer, 65536));
    // The system may grant more than was asked for, as Linux does by doubling the value.
    EXPECT_GE(client.GetReceiveBufferSize(), 65536);
}
