/*
 * Keeps one connection to a peer, as server or as client, driven by a timer. Open listens when the
 * host is null and connects otherwise; Step tries again until ConnectEvent reports success, and
 * from then on flushes what is to be sent and watches for idleness. The socket manager reports
 * through the callbacks below, which pass the news to the listener. As the listener may close or
 * reset from within, m_state and m_connections are compared again after such calls.
 */
#include "WebLBS/WLBSConnection.h"

#include <algorithm>
#include <utility>

#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr uint32_t kTryEveryMs = 2000;  // to take a client, or to begin a connection
constexpr uint32_t kMoveEveryMs = 100;  // what is sent and received

}  // namespace

CWLBSConnection::CWLBSConnection(IWLBSConnectionListener& listener, uint32_t receiveSize, uint32_t sendSize,
                                 uint32_t idleMs)
    : m_listener(listener),
      m_receiveSize(receiveSize),
      m_sendSize(sendSize),
      m_idleTime(int64_t{idleMs} * z48PTime::kPerMillisecond) {
    m_timer.AddObserver(this);
    m_manager.SetListener(this);
}

CWLBSConnection::~CWLBSConnection() {
    if (m_state == EState::Connected) SetState(EState::Closed);
    // Detached so that the manager no longer calls an object that is being destroyed.
    m_manager.SetListener(nullptr);
}

void CWLBSConnection::SetState(EState state) {
    // Set before the listener is told, so that calls it makes from there meet the new state.
    m_state = state;
    m_listener.OnStateChanged(state);
}

void CWLBSConnection::Touch() {
    m_lastActivity = z48PClock::Steady();
}

bool CWLBSConnection::Open(z48PWTextRef host, uint16_t& port) {
    if (m_state != EState::Closed || !m_manager.InitBuffers(m_receiveSize, m_sendSize, 0) ||
        !z48PTryStep([&] { m_host = host; })) {
        return false;
    }
    m_port = port;
    m_isUnderWay = false;
    if (host.IsNull() && !m_manager.Listen(port)) {
        m_listener.OnError(EError::Listen, 0);
        return false;
    }
    if (!m_timer.StartRepeating(kTryEveryMs)) {
        m_manager.Close(true);
        return false;
    }
    SetState(host.IsNull() ? EState::Listening : EState::Connecting);
    // The first try is made at once instead of after 2 seconds. It needs the new state, as Step
    // does nothing while closed.
    Step();
    return true;
}

void CWLBSConnection::Close() {
    if (m_state == EState::Closed) return;
    m_timer.Stop();
    m_manager.Close(true);
    SetState(EState::Closed);
}

void CWLBSConnection::Reset() {
    if (m_state == EState::Closed) return;
    // From here on nothing that fails belongs to the connection any more.
    m_state = m_manager.IsListening() ? EState::Listening : EState::Connecting;
    m_manager.SendPending(false);
    m_manager.Close(false);
    m_isUnderWay = false;
    m_timer.StartRepeating(kTryEveryMs);
    Touch();
    // The state was set above without a word; the listener hears of it only now that the old
    // connection is closed. If it calls Close from here, Step finds nothing to do.
    SetState(m_state);
    Step();
}

bool CWLBSConnection::Write(std::string_view bytes) {
    const auto room = static_cast<uint32_t>(std::min(bytes.size(), m_manager.GetSendBuffer().GetFree().size()));
    // The bytes only go into the buffer; the Flush in Step sends them at a later tick.
    if (room > 0) return m_manager.GetSendBuffer().Write(bytes.data(), room);
    m_listener.OnError(EError::Send, 0);
    return false;
}

void CWLBSConnection::Step() {
    if (m_state == EState::Connected) {
        m_manager.Flush();
        // Flush can lead to callbacks that end the connection, hence the second look at the state.
        if (m_state != EState::Connected || z48PClock::Steady() - m_lastActivity <= m_idleTime) return;
        // Restarts the idle time, so OnIdle comes once for each such span and not at every tick of
        // 100 ms.
        Touch();
        m_listener.OnIdle();
        return;
    }
    if (m_state == EState::Listening) m_manager.AcceptOrRetry();
    // A host may be slow: what has begun is waited for.
    if (m_state == EState::Connecting && !m_isUnderWay) m_isUnderWay = m_manager.Connect(m_host, m_port);
}

void CWLBSConnection::ConnectEvent(z48PSockManager&, bool success) {
    if (m_state == EState::Closed) return;
    if (success) {
        // Tells one connection from the next, where the state alone would be Connected both times.
        ++m_connections;
        Touch();
        m_timer.StartRepeating(kMoveEveryMs);
        SetState(EState::Connected);
    } else if (m_state == EState::Connecting) {
        // Closed before the error is told, so the listener can call Open from there. While
        // listening, a failure is passed over and the timer tries again.
        Close();
        m_listener.OnError(EError::Connect, 0);
    }
}

void CWLBSConnection::DataReceived(z48PSockManager&, uint32_t count, bool success) {
    if (!success) return m_listener.OnError(EError::Receive, count);
    if (count == 0) return;
    Touch();
    z48PSockBuffer& buffer = m_manager.GetReceiveBuffer();
    const uint32_t connection = m_connections;
    const z48PScopeExit offered([this, outer = std::exchange(m_isOffering, true)] { m_isOffering = outer; });
    // The listener takes what it can use. With 250 bytes unread and answers of 100, 100 and 0, the
    // last 50 stay in the buffer until more arrives.
    while (!buffer.GetUnread().empty()) {
        const uint32_t taken = m_listener.OnData(buffer.GetUnread());
        // The listener may have ended the connection, and with it what was received.
        if (taken == 0 || m_state != EState::Connected || connection != m_connections) break;
        buffer.SetReadPosition(buffer.GetReadPosition() + taken);
    }
}

void CWLBSConnection::DataSent(z48PSockManager&, uint32_t count, bool success) {
    if (!success) return m_listener.OnError(EError::Send, count);
    if (count == 0) return;
    Touch();
    m_listener.OnSent(count);
}

void CWLBSConnection::FatalError(z48PSockManager&) {
    const uint32_t connection = m_connections;
    m_listener.OnError(EError::Lost, 0);
    // If the listener has already closed or reset the connection in OnError, a Reset here could
    // cut off the new one.
    if (m_state == EState::Connected && connection == m_connections) Reset();
}
