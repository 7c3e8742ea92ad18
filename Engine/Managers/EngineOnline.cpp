// Is the engine online, and who hears of it?
#include <utility>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/ResourceUpdate.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneTraffic.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/Utils/Server/OffboardComm.h"

void CEngine::SetOnlineState(EOnlineState state) {
    const bool wasOnline = m_onlineState.exchange(state) == EOnlineState::Online;
    if (state == EOnlineState::Online && !wasOnline && !m_scene->EnterOnlineMode()) {
        m_onlineState = EOnlineState::Offline;
        m_settings->SetAllowConnection(false);
        m_server->Disconnect();
    }
    if (wasOnline != IsOnline()) NotifyOnlineState();
}

void CEngine::GoOffline() {
    SetOnlineState(EOnlineState::Offline);
    if (m_server) m_server->Disconnect();
}

template <class TCall>
void CEngine::TellListeners(TCall call) {
    z48PWalkList<IEngineListener>::CCursor listeners(m_listeners);
    while (IEngineListener* listener = listeners.Next()) call(*listener);
}

void CEngine::NotifyOnlineState() {
    const bool isLive = IsOnline() && IsServerConnected();
    TellServerObservers(isLive);
    TellListeners([&](IEngineListener& listener) { listener.OnOnlineStateChanged(isLive); });
}

void CEngine::NotifyServerData(uint32_t mapId, int32_t status) {
    TellListeners([&](IEngineListener& listener) { listener.OnServerData(mapId, status); });
}

void CEngine::NotifyTileReceived(uint32_t mapId, TTileId tile, int32_t status) {
    TellListeners([&](IEngineListener& listener) { listener.OnTileReceived(mapId, tile, status); });
}

// Connects or disconnects as the settings want it, and reads what has arrived. What maps lack is asked for last.
void CEngine::StepServer() {
    if (!m_server) return;
    if (m_settings->GetAllowConnection()) {
        const bool isConnected = m_server->Update();  // whoever hears of an answer may let go of the view
        const CMapController* const camera = m_scene->GetController();
        const bool mayGreet = isConnected && !(camera && camera->IsAnimationActive());
        if (mayGreet && m_onlineState == EOnlineState::Offline && m_server->Connect_Command())
            SetOnlineState(EOnlineState::Connecting);
        if (IsOnline()) {
            m_scene->GetMaps().SendTileRequests();
            m_server->SendNow();
            // A view that stands still would not ask again by itself.
            const bool maySquaresCome = m_scene->GetWorldMap().GetSatelliteData().HasPauseEnded();
            const bool mayTilesCome = m_scene->GetMaps().GetOpenMaps().HasPauseEnded();
            if (maySquaresCome || mayTilesCome) m_scene->RequestUpdateOfAllViews(SU_ALL);
        }
    } else if (!m_server->IsIdle()) {
        GoOffline();
    }
    m_server->UpdateDownloadSpeed();
}

bool CEngine::IsServerConnected() const {
    return m_server && m_server->IsConnected();
}

void CEngine::TellServerObservers(bool isLive) {
    if (z48Api::IOffboardListener* const listener = m_settings->GetOffboardListener()) {
        const auto lock = LockUpdates();
        listener->OnConnectionStatusUpdate(isLive);
    }
    IEngineServices* const services = m_owner.GetServices();
    if (isLive && services) services->MarkRouteForServer();
}

// As the user has it in the traffic service.
void CEngine::RefreshTraffic() {
    CSceneTraffic& traffic = m_scene->GetTraffic();
    if (!traffic.WantsUpdates() || !m_settings->GetAllowConnection() || !IsOnline()) return;
    if (!m_trafficRefresh.IsDue(traffic.GetInterval())) return;
    if (traffic.UpdateTmc({}, true, {}) == z48Api::KNoError) m_trafficRefresh.OnRequested();
}

void CEngine::StartResourceUpdate() {
    CWorldMap& world = m_scene->GetWorldMap();
    if (m_resourceUpdate && !m_resourceUpdate->HasSucceeded()) return;
    if (!CResourceUpdate::IsNeeded(world)) return;
    m_resourceUpdate.reset(new CResourceUpdate(world, m_owner.GetWebServiceUrl("update/")));
    m_resourceUpdate->Start(m_owner.SavesOnCard());
}
