/*
 * Moves bytes between two buffers and a TCP socket, and turns values and texts into bytes and
 * back. Flush compacts, receives and sends; the socket reports a transfer through
 * DataTransferEvent before its own call returns, and it is there that the buffer positions move. A
 * failed transfer leads to LoseConnection, which tells the listener and closes. The listener is
 * called from inside these steps and may close or reconnect, so the state has to be looked at
 * again after such calls.
 */
#include "Platform/Sockets/SockManager.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/StreamBase.h"

namespace {

constexpr int32_t kBacklog = 1;

}  // namespace

bool z48PSockManager::InitBuffers(uint32_t receiveSize, uint32_t sendSize, uint32_t slack) {
    // Kept in a variable so that the send buffer is resized even when the receive buffer got no
    // memory.
    const bool received = m_received.Resize(receiveSize, slack);
    return m_toSend.Resize(sendSize) && received;
}

bool z48PSockManager::SetSocketBufferSizes(uint32_t receiveSize, uint32_t sendSize) {
    using EOption = z48PStreamSocket::EOption;
    return IsConnected() &&
           (receiveSize == 0 || m_socket.SetOption(EOption::ReceiveBuffer, static_cast<int32_t>(receiveSize))) &&
           (sendSize == 0 || m_socket.SetOption(EOption::SendBuffer, static_cast<int32_t>(sendSize)));
}

bool z48PSockManager::Connect(z48PWTextRef host, uint16_t port) {
    Close(false);
    if (!host.IsNull()) return m_socket.Create(0) && m_socket.Connect(host, port);
    return Z48_ASSERT_AS(m_listening, "false") && m_listening->Accept(m_socket);
}

bool z48PSockManager::Listen(uint16_t& port) {
    const bool isMade = z48PTryStep([this] { m_listening.reset(new z48PTCPSocket); });
    if (isMade && m_listening->Create(0) && m_listening->Bind(kLoopback, port) && m_listening->Listen(kBacklog)) {
        z48PWString address;
        if (port == 0) port = static_cast<uint16_t>(m_listening->GetSockName(address));
        // Accept reports to the observer of the listening socket, not of the one it fills, so the
        // manager observes both.
        m_listening->SetObserver(this);
        return true;
    }
    Z48_RAISE(excSocketInit, errno);
    m_listening.reset();
    return false;
}

bool z48PSockManager::AcceptOrRetry() {
    if (!m_listening) return m_socket.HasDescriptor() && m_socket.ConnectResolved();
    Close(false);
    // The answer is true even when nobody waits; ConnectionEvent tells whether a connection was
    // taken.
    m_listening->Accept(m_socket);
    return true;
}

void z48PSockManager::Close(bool deleteListening) {
    ++m_closings;
    m_socket.Close();
    if (deleteListening) m_listening.reset();
    m_received.Clear();
    m_toSend.Clear();
    m_toSkip = 0;
}

bool z48PSockManager::GetLocalAddress(z48PWStringBase& text) {
    text.Clear();
    return IsConnected() && m_socket.GetSockName(text) >= 0;
}

bool z48PSockManager::Flush() {
    CompactReceiveBuffer();
    return ReceiveAvailable() && SendPending(false);
}

bool z48PSockManager::SendPending(bool wait) {
    if (!IsConnected()) return false;
    const std::span<uint8_t> pending = m_toSend.GetUnread();
    if (pending.empty()) return true;
    const int32_t sent = m_socket.Send(pending.data(), static_cast<uint32_t>(pending.size()), wait);
    // OnSent has already moved the buffer on, but the span still has the size from before the
    // call.
    return wait ? static_cast<size_t>(sent) == pending.size() : sent >= 0;
}

bool z48PSockManager::ReceiveExact(uint32_t count) {
    const std::span<uint8_t> room = m_received.GetFree();
    return count <= room.size() && static_cast<uint32_t>(m_socket.Receive(room.data(), count, true)) == count;
}

bool z48PSockManager::ReceiveAvailable() {
    int32_t received = 0;
    do {
        // Asked anew in each round, because the events of the last Receive may have closed the
        // connection.
        if (!IsConnected()) return false;
        const std::span<uint8_t> room = m_received.GetFree();
        if (room.empty()) return true;
        received = m_socket.Receive(room.data(), static_cast<uint32_t>(room.size()), false);
    } while (m_autoReceive && received > 0);
    return received >= 0;
}

void z48PSockManager::CompactReceiveBuffer() {
    if (m_listener && !m_listener->CanCompact(*this)) return;
    const uint32_t dropped = m_received.Compact();
    if (m_listener) m_listener->ReceiveBufferCompacted(*this, dropped);
}

void z48PSockManager::ConnectionEvent(int32_t, z48PStreamSocket&, bool success) {
    // What has already arrived is taken first, so the listener can get DataReceived before
    // ConnectEvent.
    if (success && m_autoReceive) ReceiveAvailable();
    if (m_listener) m_listener->ConnectEvent(*this, success);
}

void z48PSockManager::DataTransferEvent(int32_t operation, uint32_t count, z48PStreamSocket&, bool success) {
    const bool received = operation == z48PStreamSocket::Receiving;
    if (success) return received ? OnReceived(count) : OnSent(count);
    if (!received && m_listener) m_listener->DataSent(*this, count, false);
    LoseConnection();
}

// The bytes stand where the free space began.
void z48PSockManager::OnReceived(uint32_t count) {
    // With 100 bytes arrived and 30 to skip, the last 70 move down over the first 30 and the write
    // position rises by 70; the listener still hears of 100.
    const uint32_t skipped = std::min(count, m_toSkip);
    const uint32_t stored = count - skipped;
    m_toSkip -= skipped;
    if (skipped && stored) std::memmove(m_received.GetFree().data(), m_received.GetFree().data() + skipped, stored);
    m_received.SetWritePosition(m_received.GetWritePosition() + stored);
    if (m_listener) m_listener->DataReceived(*this, count, true);
}

void z48PSockManager::OnSent(uint32_t count) {
    m_toSend.SetReadPosition(m_toSend.GetReadPosition() + count);
    m_toSend.Compact();
    if (m_listener) m_listener->DataSent(*this, count, true);
}

void z48PSockManager::LoseConnection() {
    // Close raises m_closings, so the number stands for this connection; the optional starts empty
    // and so differs even from 0.
    const uint32_t connection = m_closings;
    // Told once: the listener may try to send what is left.
    if (std::exchange(m_lostConnection, connection) == connection) return;
    if (m_listener) m_listener->FatalError(*this);
    if (connection != m_closings) return;  // the listener has closed it, and may have begun the next one
    Close(false);
    // A client needs a new descriptor before AcceptOrRetry can connect again; a server gets its
    // next one from Accept.
    if (!m_listening) m_socket.Create(0);
}

template <class Char>
bool z48PSockManager::WriteCounted(z48PTextRef<Char> text) {
    // Count and units are checked together, so that no count is written without its text: five
    // units of two bytes need 4 + 10 = 14 bytes.
    if (sizeof(uint32_t) + text.size() * sizeof(Char) > m_toSend.GetFree().size()) return false;
    return WriteU32(static_cast<uint32_t>(text.size())) && WriteUnits(text);
}

template <class Char>
bool z48PSockManager::WriteTerminated(z48PTextRef<Char> text) {
    if ((text.size() + 1) * sizeof(Char) > m_toSend.GetFree().size()) return false;
    return WriteUnits(text) && WriteValue(Char(0));
}

template <class Char>
bool z48PSockManager::WriteUnits(z48PTextRef<Char> text) {
    return m_toSend.Write(text.data(), static_cast<uint32_t>(text.size() * sizeof(Char)));
}

template <class Char>
bool z48PSockManager::ReadCounted(z48PStringBase<Char>& text) {
    // The cursor moves over the unread bytes while the buffer's read position stays, so a text
    // that has only partly arrived can be read again later. The count comes from the peer and has
    // to fit before ReadUnits asks for memory.
    z48PByteCursor cursor(m_received.GetUnread());
    const auto count = cursor.Read<uint32_t>();
    return cursor.Fits(count, sizeof(Char)) && ReadUnits(text, cursor, count);
}

template <class Char>
bool z48PSockManager::ReadTerminated(z48PStringBase<Char>& text) {
    z48PByteCursor end(m_received.GetUnread());
    uint32_t count = 0;
    while (end.Read<Char>() != 0) ++count;
    // Ok tells a real zero from the end of the data. The zero is not in the count, so the caller
    // has to pass over it before reading the next text.
    return end.Ok() && ReadUnits(text, z48PByteCursor(m_received.GetUnread()), count);
}

template <class Char>
bool z48PSockManager::ReadUnits(z48PStringBase<Char>& text, z48PByteCursor cursor, uint32_t count) {
    Char* units = text.GetBuffer(count);
    if (!units) return false;
    std::memcpy(units, cursor.ReadBytes(count * sizeof(Char)).data(), count * sizeof(Char));
    text.ReleaseBuffer(count);
    // Position includes what the caller has read before: 4 + 10 = 14 for a counted text of five
    // two-byte units.
    m_received.SetReadPosition(m_received.GetReadPosition() + static_cast<uint32_t>(cursor.Position()));
    return true;
}

bool z48PSockManager::WriteWString(z48PWTextRef text) {
    return WriteCounted(text);
}

bool z48PSockManager::ReadWString(z48PWStringBase& text) {
    return ReadCounted(text);
}

bool z48PSockManager::WriteCountedAString(z48PATextRef text) {
    return WriteCounted(text);
}

bool z48PSockManager::ReadCountedAString(z48PAStringBase& text) {
    return ReadCounted(text);
}

bool z48PSockManager::WriteWStringZ(z48PWTextRef text) {
    return WriteTerminated(text);
}

bool z48PSockManager::ReadWStringZ(z48PWStringBase& text) {
    return ReadTerminated(text);
}

bool z48PSockManager::WriteAString(z48PATextRef text) {
    return WriteTerminated(text);
}

bool z48PSockManager::ReadAString(z48PAStringBase& text) {
    return ReadTerminated(text);
}

uint32_t z48PSockManager::WriteFromStream(z48PStream& stream, uint32_t count) {
    const std::span<uint8_t> room = m_toSend.GetFree();
    const uint32_t read = stream.Read(room.data(), std::min(count, static_cast<uint32_t>(room.size())));
    m_toSend.SetWritePosition(m_toSend.GetWritePosition() + read);
    return read;
}

uint32_t z48PSockManager::ReadToStream(z48PStream& stream, uint32_t count) {
    const std::span<uint8_t> unread = m_received.GetUnread();
    const uint32_t written = stream.Write(unread.data(), std::min(count, static_cast<uint32_t>(unread.size())));
    m_received.SetReadPosition(m_received.GetReadPosition() + written);
    return written;
}

void z48PSockManager::Skip(uint32_t count) {
    const uint32_t arrived = std::min(count, static_cast<uint32_t>(m_received.GetUnread().size()));
    m_received.SetReadPosition(m_received.GetReadPosition() + arrived);
    // With 40 bytes unread, Skip(100) passes over 40 and leaves 60 for OnReceived to drop; further
    // calls add up.
    m_toSkip += count - arrived;
}
