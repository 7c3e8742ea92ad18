// The small web server through which pages of the web location service talk to the engine: it answers every request
// with an empty "204", and then tells the parameters. Only this device reaches it.
//
// Engine thread only.
#pragma once

#include "Platform/Text/DString.h"
#include "WebLBS/WLBSConnection.h"

struct TWLBSParameter {
    z48PWString name;
    z48PWString value;
};
using TWLBSParameters = z48std::vector<TWLBSParameter>;

class IWLBSRequestListener {
public:
    // It may delete the responder.
    virtual void OnServerRequest(const TWLBSParameters& parameters) = 0;

protected:
    ~IWLBSRequestListener() = default;
};

class CWLBSResponder final : public z48PHeapObject, private IWLBSConnectionListener, private z48PTimerObserver {
public:
    explicit CWLBSResponder(IWLBSRequestListener& listener);

    // False when the system refuses to listen, or it listens already.
    bool Start();
    // 0 before the first start, and the same ever after.
    uint16_t GetPort() const { return m_port; }

private:
    // Listens again when the connection was closed.
    class CWatchdog final : public z48PTimerObserver {
    public:
        explicit CWatchdog(CWLBSResponder& owner) : m_owner(owner) { m_timer.AddObserver(this); }
        void Start();

    private:
        void TimerEvent() override;

        CWLBSResponder& m_owner;
        z48PTimer m_timer;
    };

    uint32_t OnData(std::span<const uint8_t> bytes) override;
    // A client that says nothing must not keep the others out.
    void OnIdle() override { m_connection.Reset(); }
    void OnStateChanged(EState state) override;
    void TimerEvent() override;

    void Answer();
    void TakeParameters();

    IWLBSRequestListener& m_listener;
    uint16_t m_port = 0;
    z48PAString m_request;         // as far as it has come
    int64_t m_lastRequest = 0;     // that made sense, or a new client: of the steady clock
    TWLBSParameters m_parameters;  // of which the listener has not heard yet
    z48PTimer m_notifyTimer;
    CWatchdog m_watchdog{*this};
    CWLBSConnection m_connection;
};
