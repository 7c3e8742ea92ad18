/*
 * Links guidance's traffic handler to the map server between Open and Close. The provider lives
 * only that long, while the service pointer is kept beyond it and may be set before Open or after.
 */
#include "Engine/Managers/Scene/SceneTraffic.h"

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "SearchSys/src/Traffic/OffboardTraffic.h"

using namespace z48Api;

CSceneTraffic::CSceneTraffic(CSceneMgr& scene) : m_scene(scene) {}

CSceneTraffic::~CSceneTraffic() = default;

void CSceneTraffic::Open() {
    m_tmc = m_scene.GetNavigationSys()->GetCore().GetTraffic();
    COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
    if (!m_tmc || !server) return;
    m_provider = std::make_unique<COffboardTraffic>(*server);
    m_tmc->SetProvider(m_provider.get());
    // Hands over the preferences of a service that was set while there was no handler to take
    // them.
    SetService(m_service);
}

void CSceneTraffic::Close() {
    // The handler has a plain pointer to the provider, so it must let go before the provider is
    // destroyed below.
    if (m_tmc) m_tmc->SetProvider(nullptr);
    m_tmc = nullptr;
    m_provider.reset();
}

const ITransferStatistics& CSceneTraffic::GetStatistics() const {
    // Static, so that the reference stays valid without a provider.
    static const COffboardCommObserver none;
    return m_provider ? m_provider->GetStatistics() : none;
}

void CSceneTraffic::SetService(ITraffic* service) {
    m_service = service;
    if (m_tmc) m_tmc->SetPreferences(service ? &service->GetPreferences() : nullptr);
}

EApiResult CSceneTraffic::UpdateTmc(std::optional<vec2i> place, bool notifiesMap,
                                    std::optional<IProgressListener*> listener) {
    if (!m_tmc) return KNotRunning;
    return z48ApiImpl::CatchOutOfMemory(
        [&] { return m_scene.GetNavigationSys()->UpdateTmc(place, notifiesMap, listener); });
}

int32_t CSceneTraffic::GetInterval() const {
    return m_service ? m_service->GetPreferences().GetUpdateInterval() : 0;
}
