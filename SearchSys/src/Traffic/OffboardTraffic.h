// The traffic messages of the map server, which come in one piece. One request at a time. Engine thread only.
#pragma once

#include "Engine/Utils/Server/OffboardComm.h"
#include "SearchSys/src/Traffic/TrafficProvider.h"

// The server gets this object as the receiver of its replies, but that base is private, so others
// use it only as a traffic provider.
class COffboardTraffic final : public z48PHeapObject, public ITrafficDLL, private IOffboardRequester {
public:
    // The server's client outlives it.
    explicit COffboardTraffic(COffboardComm& server) : m_server(server) {}
    // Requests were made in the name of this object, so the server has to drop it before the
    // members go.
    ~COffboardTraffic() { m_server.Forget(*this); }

    void Init(IExtrasListener* listener) override;
    void SetRadius(int32_t metres) override { m_radius = metres; }
    void SetRequestArea(const TTmcRequestArea& area) override { m_area = area; }
    void Start() override;
    void Cancel() override;
    bool IsBusy() const override { return m_isBusy; }
    int32_t GetCount() const override { return m_count; }
    // A total of 0 keeps CTmc from reckoning a share of progress; the messages arrive through
    // OnExtrasData instead.
    int32_t GetTotal() const override { return 0; }
    const TTrafficMessage* GetMessage(int32_t) const override { return nullptr; }

    const COffboardCommObserver& GetStatistics() const { return m_statistics; }

private:
    bool OnServerReply(const TServerRequest& request, std::span<const uint8_t> reply) override;
    void OnServerRequestEnded(const TServerRequest& request, EServerOutcome outcome) override;
    void Fail(int32_t code);

    COffboardComm& m_server;
    COffboardCommObserver m_statistics;
    IExtrasListener* m_listener = nullptr;
    TTmcRequestArea m_area;
    int32_t m_radius = -1;
    // What the listener last answered to a reply, reset by Start and handed back on completion.
    int32_t m_count = 0;
    bool m_isBusy = false;
};
