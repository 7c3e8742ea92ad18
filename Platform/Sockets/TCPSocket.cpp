/*
 * Connects sockets and looks up hosts, either in place or with a z48PTCPConnector on a thread of
 * its own. Begin starts the thread and a repeating timer; TimerEvent finds the thread ended, takes
 * over its addresses and result, and tells the observer. A closed socket cancels its connector and
 * keeps it in m_forgotten, from which the timer removes it once the thread has ended, so that
 * deleting it does not hold up the caller.
 */
#include "Platform/Sockets/TCPSocket.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <utility>
#include <vector>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/TryStep.h"

namespace {

constexpr uint32_t kPollPeriod = 20;  // milliseconds, while a worker runs

using TAddresses = z48std::vector<sockaddr_in>;

bool ListAddresses(const TAddresses& addresses, z48std::vector<z48PWString>& list) {
    return z48PTryStep([&] {
        list.resize(addresses.size());
        for (size_t i = 0; i < addresses.size(); ++i) AddressToText(addresses[i], list[i]);
    });
}

// Null without memory: then nothing begins.
template <class... Arguments>
z48PTCPConnector* MakeConnector(const Arguments&... arguments) {
    z48PTCPConnector* connector = nullptr;
    z48PTryStep([&] { connector = new z48PTCPConnector(arguments...); });
    return connector;
}

enum class EOutcome { Refused, Failed, Connected };  // at once, after waiting

EOutcome ConnectTo(int descriptor, const sockaddr_in& address, uint32_t timeoutMs) {
    if (connect(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
        return EOutcome::Connected;
    }
    if (errno != EINPROGRESS && errno != EALREADY) {
        Z48_RAISE(excSocketInit, errno);
        return EOutcome::Refused;
    }
    int error = 0;
    socklen_t size = sizeof error;
    // The descriptor also becomes writable when connecting has failed, so SO_ERROR has the real
    // outcome. After a time-out errno is ETIMEDOUT, set by WaitForDescriptor.
    if (!WaitForDescriptor(descriptor, POLLOUT, z48Saturate<int32_t>(timeoutMs)) ||
        getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &error, &size) < 0) {
        error = errno;
    }
    if (error == 0) return EOutcome::Connected;
    Z48_RAISE(excSocketInit, error);
    return EOutcome::Failed;
}

}  // namespace

z48PTCPConnector::z48PTCPConnector(z48PWTextRef host, uint16_t port) : m_port(port) {
    if (!host.IsNull()) m_host.emplace(host);
}

z48PTCPConnector::~z48PTCPConnector() {
    // Run uses these members, so the destructor has to join the thread before they go, and closes
    // the descriptor only then. Cancelling first keeps that wait short.
    if (IsStarted()) Cancel();
    Join();
    if (m_descriptor >= 0) close(m_descriptor);
}

bool z48PTCPConnector::StartConnect(int descriptor, uint32_t timeoutMs) {
    // The duplicate stays open when the socket closes its own number, which the system may give to
    // another file while the thread still runs.
    m_descriptor = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    m_timeout = timeoutMs;
    if (m_descriptor >= 0) return Start();
    Z48_RAISE(excSocketInit, errno);
    return false;
}

void z48PTCPConnector::Cancel() {
    RequestStop();
    // Wakes the thread from its wait in ConnectTo; a look-up ends through ShouldRun instead.
    if (m_descriptor >= 0) shutdown(m_descriptor, SHUT_RDWR);
}

void z48PTCPConnector::Run() {
    const auto isWanted = [this] { return ShouldRun(); };
    if (m_addresses.empty() && !FindAddresses(m_host ? z48PWTextRef(*m_host) : nullptr, m_port, m_addresses, isWanted))
        return;
    // A plain look-up has succeeded once it has addresses. A connection asks ShouldRun again,
    // since the stop may have come during the look-up.
    m_succeeded = !IsConnection() ||
                  (ShouldRun() && ConnectTo(m_descriptor, m_addresses.front(), m_timeout) == EOutcome::Connected);
}

void z48PTCPSocket::Close() {
    z48PStreamSocket::Close();
    if (!m_attempt) return;
    m_attempt->Cancel();
    // Without memory for the longer list, the reset below deletes the connector at once, and its
    // destructor waits for the thread.
    if (z48std::TryResize(m_forgotten, m_forgotten.size() + 1)) m_forgotten.back() = std::move(m_attempt);
    m_attempt.reset();
}

bool z48PTCPSocket::Connect(z48PWTextRef host, uint16_t port) {
    if (!CheckDescriptor()) return false;
    if (IsAsynchronous()) return m_attempt || Begin(Connecting, MakeConnector(host, port));
    if (FindAddresses(host, port, m_addresses)) return ConnectNow();
    Z48_RAISE(excInvalidValue, 0);
    return false;
}

bool z48PTCPSocket::ConnectResolved() {
    if (!CheckDescriptor() || m_addresses.empty()) return false;
    if (!IsAsynchronous()) return ConnectNow();
    return m_attempt || Begin(Connecting, MakeConnector(m_addresses));
}

bool z48PTCPSocket::ResolveToList(z48PWTextRef host, z48std::vector<z48PWString>& list) {
    if (IsAsynchronous()) {
        if (m_attempt) return true;
        m_list = &list;
        return Begin(Resolving, MakeConnector(host, uint16_t{0}));
    }
    TAddresses addresses;
    const bool resolved = FindAddresses(host, 0, addresses) && ListAddresses(addresses, list);
    NotifyConnection(Resolving, resolved);
    return resolved;
}

bool z48PTCPSocket::ConnectNow() {
    const EOutcome outcome = ConnectTo(GetDescriptor(), m_addresses.front(), GetTimeout());
    const bool connected = outcome == EOutcome::Connected;
    SetConnected(connected);
    // An attempt refused at once is told by the return value alone.
    if (outcome != EOutcome::Refused) NotifyConnection(Connecting, connected);
    return connected;
}

bool z48PTCPSocket::Begin(PAsyncOps operation, z48PTCPConnector* connector) {
    std::unique_ptr<z48PTCPConnector> attempt(connector);
    // The timer comes first, since without it nobody would hear of the outcome; if the thread then
    // does not start, TimerEvent finds nothing to do and stops it.
    if (!attempt || !m_timer.StartRepeating(kPollPeriod)) return false;
    if (operation == Resolving ? !attempt->StartResolve() : !attempt->StartConnect(GetDescriptor(), GetTimeout())) {
        return false;
    }
    m_attempt = std::move(attempt);
    return true;
}

void z48PTCPSocket::TimerEvent() {
    std::erase_if(m_forgotten, [](const auto& attempt) { return !attempt->IsStarted(); });
    if (m_attempt && m_attempt->IsStarted()) return;
    if (m_forgotten.empty()) m_timer.Stop();
    // Taken out before the observer is called, which may begin the next attempt or close the
    // socket.
    const std::unique_ptr<z48PTCPConnector> attempt = std::move(m_attempt);
    if (!attempt) return;

    bool success = attempt->HasSucceeded();
    if (attempt->IsConnection()) {
        // Handed over after a failed connection too, so that ConnectResolved can try again without
        // a look-up.
        m_addresses.swap(attempt->GetAddresses());
    } else if (success) {
        success = ListAddresses(attempt->GetAddresses(), *m_list);
    }
    NotifyConnection(attempt->IsConnection() ? Connecting : Resolving, success);  // may delete this socket
}
