// The engine's TCP connection.
//
// In asynchronous mode, which is the default, a worker resolves names and connects, and the engine thread hears of the
// outcome some milliseconds after it. The worker has everything of its own, so the socket may be closed, used anew or
// deleted in the meantime; what the worker was doing is then forgotten, and nobody waits for a slow resolver.
#pragma once

#include <memory>

#include "Platform/Core/Thread.h"
#include "Platform/Sockets/XSock.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Timers.h"

// One look-up or connection in the background.
class z48PTCPConnector : public z48PThread {
public:
    // To a host or to the first of some addresses. A null host is this device.
    z48PTCPConnector(z48PWTextRef host, uint16_t port);
    explicit z48PTCPConnector(const z48std::vector<sockaddr_in>& addresses) : m_addresses(addresses) {}
    ~z48PTCPConnector() override;

    bool StartResolve() { return Start(); }
    bool StartConnect(int descriptor, uint32_t timeoutMs);
    // The thread ends as soon as it can.
    void Cancel();

    // The rest holds when the thread has ended.
    bool IsConnection() const { return m_descriptor >= 0; }
    bool HasSucceeded() const { return m_succeeded; }
    z48std::vector<sockaddr_in>& GetAddresses() { return m_addresses; }

private:
    void Run() override;

    std::optional<z48PWString> m_host;
    uint16_t m_port = 0;
    z48std::vector<sockaddr_in> m_addresses;
    int m_descriptor = -1;  // of the socket, under a number of its own
    uint32_t m_timeout = 0;
    bool m_succeeded = false;
};

class z48PTCPSocket : public z48PStreamSocket, private z48PTimerObserver {
public:
    z48PTCPSocket() { m_timer.AddObserver(this); }

    bool Create(uint16_t port) override { return CreateOfType(SOCK_STREAM, port); }
    void Close() override;

    // True when connected or, in the background, under way; ConnectionEvent tells the outcome. Only the host's first
    // address is tried. A null host is this device.
    bool Connect(z48PWTextRef host, uint16_t port) override;
    // Once more, to the address that is known already.
    bool ConnectResolved();
    // The dotted addresses of a host. In the background the list is filled right before ConnectionEvent, unless the
    // socket is closed or deleted earlier.
    bool ResolveToList(z48PWTextRef host, z48std::vector<z48PWString>& list);

private:
    void TimerEvent() override;
    bool Begin(PAsyncOps operation, z48PTCPConnector* connector);
    bool ConnectNow();

    z48std::vector<sockaddr_in> m_addresses;        // of the host last connected to
    z48std::vector<z48PWString>* m_list = nullptr;  // to be filled by the look-up under way
    std::unique_ptr<z48PTCPConnector> m_attempt;
    z48std::vector<std::unique_ptr<z48PTCPConnector>> m_forgotten;  // until their threads have ended
    z48PTimer m_timer;
};
