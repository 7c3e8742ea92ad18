/*
 * Tests the socket buffer on its own, then the manager that moves bytes between two such buffers
 * and a TCP connection. Values are written to the send buffer and read from the receive buffer,
 * and Flush does the transfer and tells the listener about data, compaction and loss. Tests of the
 * formats put bytes straight into the receive buffer and need no connection; the others talk to a
 * peer or a second manager over loopback.
 */
#include "Platform/Sockets/SockManager.h"

#include <gtest/gtest.h>

#include <functional>

#include "Platform/IO/MemStream.h"
#include "Platform/Text/SString.h"
#include "tests/support/PrintText.h"
#include "tests/support/TcpPeer.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

// Adds up the byte counts and records connection events in order as one string, so a missing or
// repeated notice shows up in a single comparison.
class Listener : public z48PSockManagerListener {
public:
    void ConnectEvent(z48PSockManager&, bool success) override { events += success ? "connected " : "not connected "; }
    void DataReceived(z48PSockManager&, uint32_t count, bool) override { received += count; }
    void DataSent(z48PSockManager&, uint32_t count, bool success) override { sent += success ? count : 0; }
    bool CanCompact(z48PSockManager&) override { return canCompact; }
    void ReceiveBufferCompacted(z48PSockManager&, uint32_t count) override { compacted += count; }
    void FatalError(z48PSockManager& manager) override {
        EXPECT_TRUE(manager.IsConnected()) << "closed after the call";
        events += "lost ";
        if (onFatalError) onFatalError();
    }

    std::string events;
    uint32_t received = 0, sent = 0, compacted = 0;
    bool canCompact = true;
    std::function<void()> onFatalError;
};

// Copies the bytes by range, so zeros inside them survive the comparison.
std::string Unread(z48PSockBuffer& buffer) {
    const auto unread = buffer.GetUnread();
    return {unread.begin(), unread.end()};
}

class SockManagerConcurrentTest : public PlatformTest {
protected:
    SockManagerConcurrentTest() {
        m_manager.SetListener(&m_listener);
        m_manager.SetAsynchronous(false);
        // 16 bytes to receive and 64 to send, small enough for the tests to reach both limits.
        EXPECT_TRUE(m_manager.InitBuffers(16, 64, 0));
    }

    // Flushes until the condition holds.
    bool FlushUntil(const std::function<bool()>& condition) {
        // The limit on the rounds makes a condition that never holds fail the test instead of
        // hanging it.
        for (int i = 0; i < 10'000 && !condition(); ++i) {
            m_manager.Flush();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return condition();
    }
    // As if the bytes had arrived.
    void Arrive(const std::string& bytes) {
        EXPECT_TRUE(m_manager.GetReceiveBuffer().Write(bytes.data(), static_cast<uint32_t>(bytes.size())));
    }

    TestHost m_host;
    Listener m_listener;
    z48PSockManager m_manager;
};

}  // namespace

TEST(SockBuffer, KeepsPositionsWhenItIsResized) {
    z48PSockBuffer buffer;
    EXPECT_FALSE(buffer.Write("a", 1));
    EXPECT_TRUE(buffer.Resize(8, 4));
    EXPECT_TRUE(buffer.Write("abcdef", 6));
    // 6 + 3 = 9 bytes exceed the 8 for writers, although 12 with the slack would hold them.
    EXPECT_FALSE(buffer.Write("ghi", 3)) << "the slack is no room for writers";
    char two[2];
    EXPECT_TRUE(buffer.Read(two, 2));
    EXPECT_TRUE(buffer.Resize(16));
    // Bytes already read stay in the buffer and count towards the position until they are removed
    // or compacted.
    EXPECT_EQ(buffer.GetReadPosition(), 2u);
    EXPECT_EQ(Unread(buffer), "cdef");
    // Removal stops at the read position: of "ab", already read, only "b" lies at or after 1.
    // Compacting then drops the remaining "a".
    EXPECT_EQ(buffer.Remove(1, 9), 1u);
    EXPECT_EQ(buffer.Compact(), 1u);
    EXPECT_EQ(Unread(buffer), "cdef");
    // Shrinking keeps the front of the unread bytes and cuts off the end.
    EXPECT_TRUE(buffer.Resize(3));
    EXPECT_EQ(Unread(buffer), "cde");
    EXPECT_TRUE(buffer.Resize(0));
    EXPECT_EQ(Unread(buffer), "");
}

using SockManagerTest = SockManagerConcurrentTest;

TEST_F(SockManagerTest, ValuesAreLittleEndianAndWhole) {
    EXPECT_TRUE(m_manager.WriteU32(0x12345678));
    EXPECT_TRUE(m_manager.WriteWString(u"abc"));
    EXPECT_TRUE(m_manager.WriteAString("de"));
    // 4 bytes for the number, 4 + 3 * 2 for the wide text with its count in front, 2 + 1 for the
    // narrow one with a zero behind: 17 in all.
    EXPECT_EQ(Unread(m_manager.GetSendBuffer()), std::string("\x78\x56\x34\x12\3\0\0\0a\0b\0c\0de\0", 17));
    // Leaves 3 of the 64 bytes free, one too few for either write below. A failed write must not
    // move the position.
    m_manager.GetSendBuffer().SetWritePosition(61);
    EXPECT_FALSE(m_manager.WriteU32(1));
    EXPECT_FALSE(m_manager.WriteAString("abc")) << "no room for the zero";
    EXPECT_EQ(m_manager.GetSendBuffer().GetWritePosition(), 61u);

    uint16_t word = 0;
    uint32_t value = 0;
    Arrive(std::string("\1\2\3", 3));
    EXPECT_FALSE(m_manager.ReadU32(value));
    // The failed read of four bytes took none, so the first two are still there.
    EXPECT_TRUE(m_manager.ReadU16(word));
    EXPECT_EQ(word, 0x201);
}

TEST_F(SockManagerTest, TextsAreReadWholeOrNotAtAll) {
    z48PAString narrow;
    z48PWString wide;
    Arrive(std::string("AB\0C", 4));
    EXPECT_TRUE(m_manager.ReadAString(narrow));
    EXPECT_EQ(narrow, "AB");
    // The closing zero is left unread, and the caller has to skip it before reading on.
    EXPECT_EQ(Unread(m_manager.GetReceiveBuffer()), std::string("\0C", 2));
    m_manager.Skip(1);
    EXPECT_FALSE(m_manager.ReadAString(narrow)) << "its end has not arrived";

    m_manager.ClearReceiveBuffer();
    // A count of 2 with "ab", then a count of 0x7FFFFFFF with nothing behind it.
    Arrive(std::string("\2\0\0\0a\0b\0\xFF\xFF\xFF\x7F", 12));
    z48PWText<2> tooSmall;
    EXPECT_FALSE(m_manager.ReadWString(tooSmall));
    // Works because the failed read into the small text put nothing out of place.
    EXPECT_TRUE(m_manager.ReadWString(wide));
    EXPECT_EQ(wide, u"ab");
    EXPECT_FALSE(m_manager.ReadWString(wide)) << "a count beyond what has arrived";
    // 4 bytes of count and 2 * 2 of text. The oversized count stays unread.
    EXPECT_EQ(m_manager.GetReceiveBuffer().GetReadPosition(), 8u);
}

TEST_F(SockManagerConcurrentTest, MovesBytesBothWays) {
    TcpPeer peer([](TcpPeer::Connection& connection) { connection.Send(connection.Receive(30)); });
    EXPECT_FALSE(m_manager.Flush());
    ASSERT_TRUE(m_manager.Connect(kLoopback, peer.GetPort()));
    EXPECT_EQ(m_listener.events, "connected ");
    const std::string sent = "0123456789abcdefghijklmnopqrst";
    EXPECT_TRUE(m_manager.GetSendBuffer().Write(sent.data(), 30));
    EXPECT_TRUE(m_manager.Flush());
    EXPECT_EQ(m_listener.sent, 30u);
    EXPECT_EQ(Unread(m_manager.GetSendBuffer()), "");

    // The receive buffer takes 16 bytes at a time. Skipping reaches beyond what has arrived.
    EXPECT_TRUE(FlushUntil([&] { return m_listener.received == 16; }));
    EXPECT_EQ(Unread(m_manager.GetReceiveBuffer()), sent.substr(0, 16));
    // 16 of the 20 are dropped now and the other 4 as they arrive, which leaves the last 10 of the
    // 30 bytes.
    m_manager.Skip(20);
    EXPECT_TRUE(FlushUntil([&] { return m_listener.received == 30; }));
    EXPECT_EQ(Unread(m_manager.GetReceiveBuffer()), sent.substr(20));
    // The first 16 bytes, all used up, had to be moved out before the other 14 could fit.
    EXPECT_EQ(m_listener.compacted, 16u);
}

TEST_F(SockManagerConcurrentTest, LostConnectionIsToldOnce) {
    TcpPeer peer([](TcpPeer::Connection& connection) { connection.Send("bye"); });
    ASSERT_TRUE(m_manager.Connect(kLoopback, peer.GetPort()));
    EXPECT_TRUE(FlushUntil([&] { return !m_manager.IsConnected(); }));
    EXPECT_EQ(m_listener.events, "connected lost ");
    // Unread bytes do not outlast the connection, here the "bye" of the peer.
    EXPECT_EQ(Unread(m_manager.GetReceiveBuffer()), "");
    EXPECT_FALSE(m_manager.Flush());

    // A client may connect to the same address again, also from within the notice.
    EXPECT_TRUE(m_manager.AcceptOrRetry());
    // Drops the "connected" of the retry, so that the next notice is the first entry.
    m_listener.events.clear();
    m_listener.onFatalError = [&] {
        m_manager.Flush();  // fails again, which is not told again
        m_manager.Connect(kLoopback, peer.GetPort());
    };
    // The condition is checked before every flush, so flushing ends with the first notice. The new
    // connection is not flushed again, and its own end goes unnoticed here.
    EXPECT_TRUE(FlushUntil([&] { return !m_listener.events.empty(); }));
    EXPECT_EQ(m_listener.events, "lost connected ");
    EXPECT_TRUE(m_manager.IsConnected());
}

TEST_F(SockManagerConcurrentTest, ServesOneConnectionAfterTheOther) {
    uint16_t port = 0;
    // Called with port 0, it stores the port it was given, which the clients need.
    EXPECT_TRUE(m_manager.Listen(port));
    EXPECT_NE(port, 0);
    // The failed attempt is told through ConnectEvent and does not end the listening.
    EXPECT_FALSE(m_manager.Connect(nullptr, 0));
    EXPECT_EQ(std::exchange(m_listener.events, ""), "not connected ");

    for (int round = 0; round < 2; ++round) {
        // Lives for one round, so the connection is closed from this side when the round ends.
        z48PSockManager client;
        client.SetAsynchronous(false);
        EXPECT_TRUE(client.InitBuffers(16, 16, 0));
        ASSERT_TRUE(client.Connect(kLoopback, port));
        // In the second round this takes the new client although the loss of the first was never
        // flushed. The events below therefore hold two connects in a row and only one loss.
        EXPECT_TRUE(m_manager.AcceptOrRetry());
        z48PWString address;
        EXPECT_TRUE(m_manager.GetLocalAddress(address));
        EXPECT_EQ(address, kLoopback);

        EXPECT_TRUE(client.WriteU32(7));
        // Both ends run on this thread, so the bytes have to be on their way before the manager
        // waits for them.
        EXPECT_TRUE(client.SendAllBlocking());
        EXPECT_TRUE(m_manager.ReceiveExact(4));
        uint32_t value = 0;
        EXPECT_TRUE(m_manager.ReadU32(value));
        EXPECT_EQ(value, 7u);
        EXPECT_FALSE(m_manager.ReceiveExact(16)) << "more than fits";
    }
    EXPECT_TRUE(FlushUntil([&] { return !m_manager.IsConnected(); }));
    EXPECT_EQ(m_listener.events, "connected connected lost ");
    EXPECT_TRUE(m_manager.IsListening());
}

TEST_F(SockManagerTest, BytesGoThroughStreams) {
    z48PBinMem stream;
    ASSERT_TRUE(stream.Create(0, true));
    Arrive("0123456789");
    EXPECT_EQ(m_manager.ReadToStream(stream, 4), 4u);
    // Takes the 6 bytes that are left and returns their number; asking for more is no error.
    EXPECT_EQ(m_manager.ReadToStream(stream, 100), 6u);
    // Writing left the stream at its end, where there would be nothing to read.
    EXPECT_TRUE(stream.SeekToBegin());
    EXPECT_EQ(m_manager.WriteFromStream(stream, 100), 10u);
    EXPECT_EQ(Unread(m_manager.GetSendBuffer()), "0123456789");
}
