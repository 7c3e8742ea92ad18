// One TCP connection of the web location service, moved along by a timer of its own. It listens on the loopback address
// and serves one client after the other, or connects to a host.
//
// The listener may do everything when it is called, but delete the connection. Engine thread only.
#pragma once

#include "Platform/Sockets/SockManager.h"
#include "Platform/Time/Timers.h"

class IWLBSConnectionListener {
public:
    enum class EState : int32_t { Closed, Listening, Connecting, Connected };
    enum class EError : int32_t {
        Send = 1,  // or there was no room for what is to be sent
        Receive = 2,
        Connect = 4,
        Listen = 5,
        Lost = 6,  // what was connected
    };

    virtual void OnStateChanged(EState) {}
    // Answers how many of the bytes were taken; the others are offered again with the next ones.
    virtual uint32_t OnData(std::span<const uint8_t> bytes) = 0;
    virtual void OnSent(uint32_t) {}
    // Nothing has moved for the time-out, and again after each further one.
    virtual void OnIdle() {}
    virtual void OnError(EError, uint32_t) {}  // with the number of bytes that it concerns

protected:
    ~IWLBSConnectionListener() = default;
};

class CWLBSConnection : public z48PHeapObject, private z48PSockManagerListener, private z48PTimerObserver {
public:
    using EState = IWLBSConnectionListener::EState;
    using EError = IWLBSConnectionListener::EError;

    CWLBSConnection(IWLBSConnectionListener& listener, uint32_t receiveSize, uint32_t sendSize, uint32_t idleMs);
    ~CWLBSConnection() override;

    // Without a host it listens; for port 0 the system chooses one, which is written back. False while it is open, and
    // without memory.
    bool Open(z48PWTextRef host, uint16_t& port);
    void Close();
    // Sends what waits, drops the client and takes the next one, or connects again.
    void Reset();
    // As much as there is room for; false when that is nothing.
    bool Write(std::string_view bytes);

    EState GetState() const { return m_state; }
    uint32_t GetReceiveSize() const { return m_receiveSize; }

private:
    void ConnectEvent(z48PSockManager& manager, bool success) override;
    void DataReceived(z48PSockManager& manager, uint32_t count, bool success) override;
    void DataSent(z48PSockManager& manager, uint32_t count, bool success) override;
    bool CanCompact(z48PSockManager&) override { return !m_isOffering; }
    void ReceiveBufferCompacted(z48PSockManager&, uint32_t) override {}
    void FatalError(z48PSockManager& manager) override;
    void TimerEvent() override { Step(); }

    void Step();
    void SetState(EState state);
    void Touch();

    IWLBSConnectionListener& m_listener;
    const uint32_t m_receiveSize;
    const uint32_t m_sendSize;
    const int64_t m_idleTime;
    EState m_state = EState::Closed;
    z48PWString m_host;
    uint16_t m_port = 0;
    bool m_isUnderWay = false;   // a connection to the host
    bool m_isOffering = false;   // received bytes to the listener
    uint32_t m_connections = 0;  // so far: tells one from the next
    int64_t m_lastActivity = 0;  // of the steady clock
    z48PTimer m_timer;  // runs while it is open
    z48PSockManager m_manager;
};
