/*
 * Connects the traffic data of the scene to the host's interface. The constructor registers the
 * landmark store and makes the service known to the scene's traffic, and the destructor undoes
 * both; between these, calls go to the traffic object or its handler.
 */
#include "Engine/ApiImpl/Online/TrafficOnlineService.h"

#include <algorithm>

#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"

using namespace z48Api;

namespace z48ApiImpl {

CTrafficOnlineService::CTrafficOnlineService(CEngine& engine, CLandmarkStoreMgr& stores)
    : m_engine(engine),
      m_stores(stores),
      m_traffic(engine.GetSceneMgr().GetTraffic()),
      m_store(m_traffic.GetHandler()->GetStore()) {
    m_stores.RegisterLandmarkStore(&m_store);
    m_traffic.SetService(this);
}

CTrafficOnlineService::~CTrafficOnlineService() {
    // Both hold a pointer into this object, so they must let go before the members are destroyed.
    m_traffic.SetService(nullptr);
    m_stores.UnregisterLandmarkStore(&m_store);
}

void CTrafficOnlineService::SetRadius(int32_t metres) {
    // Values outside are moved to the nearest limit: 500 becomes 1000.
    m_radius = std::clamp(metres, 1000, 1000000);
}

void CTrafficOnlineService::SetUpdateInterval(int32_t seconds) {
    // From ten minutes to thirty days.
    m_interval = std::clamp(seconds, 600, 2592000);
}

EApiResult CTrafficOnlineService::UpdateAroundPosition(const ICoordinates& position, IProgressListener* listener) {
    // Longitude is x and latitude is y; values too large for 32 bits stop at the limit.
    const vec2i place(z48Saturate<int32_t>(position.GetLongitude() * kMapUnitsPerDegree),
                      z48Saturate<int32_t>(position.GetLatitude() * kMapUnitsPerDegree));
    return m_traffic.UpdateTmc(place, false, listener);
}

EApiResult CTrafficOnlineService::Cancel() {
    if (CTmc* const traffic = m_traffic.GetHandler()) traffic->CancelDownload();
    return KNoError;
}

EApiResult CTrafficOnlineService::SetAutomaticUpdate(bool on, IProgressListener* listener) {
    if (CTmc* const traffic = m_traffic.GetHandler()) traffic->SetProgressListener(listener);
    m_isAutomatic = on;
    // The listener is set before this, so it is in place when the refresh is asked for.
    if (on) m_engine.OnTrafficRefreshEvent(CTrafficRefresh::EEvent::Wanted);
    return KNoError;
}

const ILandmarkList* CTrafficOnlineService::GetTrafficEvents() {
    if (m_store.FillLandmarks(m_events, -1)) throw std::bad_alloc();  // nothing else can fail
    return &m_events;
}

const ITransferStatistics& CTrafficOnlineService::GetTransferStatistics() const {
    return m_traffic.GetStatistics();
}

}  // namespace z48ApiImpl
