// Searches at the map server. A search that can't be sent, is cancelled or gets no answer ends without results.
#pragma once

#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/Utils/Server/OffboardComm.h"

class COnlineMapLocationsSearchModel final : public CMapLocationsSearchModel, private IOffboardRequester {
public:
    // The request holds all that is searched for: what the operations that start it are given is not looked at. The
    // server's client may be null.
    COnlineMapLocationsSearchModel(const IUIString& strings, COffboardComm* server, COffboardCommObserver& transfers,
                                   const TSearchInput& request);
    ~COnlineMapLocationsSearchModel() override;

    void AsyncSearchAround(const vec2i&, ISearchListener*, const z48Api::IString*) override;
    void AsyncSearchText(const z48ApiImpl::CStringImpl&, ISearchListener*) override;
    void Cancel(TAlgErrors error) override;

    bool IsFinished() const override { return m_isFinished; }
    TAlgErrors GetError() const override { return m_pLocationEngine->GetError(); }
    TAlgErrors GetHint() const override { return m_pLocationEngine->GetHint(); }

private:
    bool Send();
    void CancelWithError(TAlgErrors error);
    bool OnServerReply(const TServerRequest&, std::span<const uint8_t> reply) override;
    void OnServerRequestEnded(const TServerRequest&, EServerOutcome outcome) override;

    COffboardComm* m_server;
    COffboardCommObserver& m_transfers;
    const TSearchInput& m_request;
    bool m_isFinished = false;
};
