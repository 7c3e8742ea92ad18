/*
 * Sends a search to the map server and loads the reply into the location engine of the base class,
 * from where the results are read. Send starts it, OnServerReply takes the data, and
 * OnServerRequestEnded alone finishes a search that was answered. Every other end goes through
 * CancelWithError, which notes the failure in the engine.
 */
#include "Engine/ApiImpl/Search/OnlineMapLocationsSearchModel.h"

#include "Platform/Core/Log.h"
#include "Platform/IO/MemStream.h"

COnlineMapLocationsSearchModel::COnlineMapLocationsSearchModel(const IUIString& strings, COffboardComm* server,
                                                               COffboardCommObserver& transfers,
                                                               const TSearchInput& request)
    : CMapLocationsSearchModel(strings), m_server(server), m_transfers(transfers), m_request(request) {
    // Made at once and kept, so the other methods use it without a test for null.
    m_pLocationEngine = CLocationEngine::Create();
}

COnlineMapLocationsSearchModel::~COnlineMapLocationsSearchModel() {
    // The server's client holds a reference to this object from Search_Command on and must not
    // call it any more.
    if (m_server) m_server->Forget(*this);
}

bool COnlineMapLocationsSearchModel::Send() {
    m_isFinished = false;
    if (m_server && m_server->Search_Command(m_request, *this, m_transfers)) return true;
    CancelWithError(TAlgErrors::NoConnection);
    return false;
}

void COnlineMapLocationsSearchModel::AsyncSearchText(const z48ApiImpl::CStringImpl&, ISearchListener*) {
    // The search is sent inside the macro, which therefore has to evaluate its condition in every
    // build.
    Z48_LOG_UNLESS(Send(), "COnlineMapLocationsSearchModel::AsyncSearchText - Failed to send command!");
}

void COnlineMapLocationsSearchModel::AsyncSearchAround(const vec2i&, ISearchListener*, const z48Api::IString*) {
    Z48_LOG_UNLESS(Send(), "COnlineMapLocationsSearchModel::AsyncSearchAround() - Failed to send command!");
}

void COnlineMapLocationsSearchModel::Cancel(TAlgErrors error) {
    // A late cancel must not put an error over results that have arrived.
    if (m_isFinished) return;
    if (m_server) m_server->SearchCancel_Command(*this, m_transfers);
    CancelWithError(error);
}

void COnlineMapLocationsSearchModel::CancelWithError(TAlgErrors error) {
    m_pLocationEngine->SetFailure(error);
    m_isFinished = true;
}

bool COnlineMapLocationsSearchModel::OnServerReply(const TServerRequest&, std::span<const uint8_t> reply) {
    // Without at least one byte there are no flags to skip, and subspan(1) would be out of range.
    if (reply.empty()) return false;
    z48PBinMem stream(reply.subspan(1));  // behind the flags, which tell nothing here
    return m_pLocationEngine->Load(stream);
}

void COnlineMapLocationsSearchModel::OnServerRequestEnded(const TServerRequest&, EServerOutcome outcome) {
    if (outcome == EServerOutcome::Answered) {
        m_isFinished = true;
    } else {
        CancelWithError(outcome == EServerOutcome::Lost ? TAlgErrors::NoConnection : TAlgErrors::SearchFailed);
    }
}
