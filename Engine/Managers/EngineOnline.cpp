// Is the engine online, and who hears of it?
#include <utility>

#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Unbuilt.h"

void CEngine::SetOnlineState(EOnlineState state) {
    const bool wasOnline = m_onlineState.exchange(state) == EOnlineState::Online;
    if (state == EOnlineState::Online && !wasOnline && !m_scene->EnterOnlineMode()) {
        m_onlineState = EOnlineState::Offline;
        m_settings->SetAllowConnection(false);
        CloseServerConnection();
    }
    if (m_settings->GetAllowConnection() && wasOnline != (m_onlineState == EOnlineState::Online)) NotifyOnlineState();
}

void CEngine::GoOffline() {
    SetOnlineState(EOnlineState::Offline);
    CloseServerConnection();
}

template <class TCall>
void CEngine::TellListeners(TCall call) {
    z48PWalkList<IEngineListener>::CCursor listeners(m_listeners);
    while (IEngineListener* listener = listeners.Next()) call(*listener);
}

void CEngine::NotifyOnlineState() {
    const bool isLive = m_onlineState == EOnlineState::Online && IsServerConnected();
    TellServerObservers(isLive);
    TellListeners([&](IEngineListener& listener) { listener.OnOnlineStateChanged(isLive); });
}

void CEngine::NotifyServerData(uint32_t mapId) {
    TellListeners([&](IEngineListener& listener) { listener.OnServerData(mapId); });
}

void CEngine::NotifyTileReceived(uint32_t mapId, TTileId tile, int32_t status) {
    TellListeners([&](IEngineListener& listener) { listener.OnTileReceived(mapId, tile, status); });
}

// What takes the client of the map server.

// Connects or disconnects as the settings want it, and reads what has arrived.
// What the replies bring is to be read by routing engine, waypoints and location engine themselves.
void CEngine::StepServer() {
    Z48_UNBUILT();
}
bool CEngine::IsServerConnected() const {
    Z48_UNBUILT(false);
}
// A request that waits for its answer fails.
void CEngine::CloseServerConnection() {
    Z48_UNBUILT();
}
// The host, and guidance, which refreshes its route.
void CEngine::TellServerObservers(bool) {
    Z48_UNBUILT();
}
// During guidance, when m_trafficRefresh says that it is due.
void CEngine::RefreshTraffic() {
    Z48_UNBUILT();
}
void CEngine::StartResourceUpdate() {
    Z48_UNBUILT();
}
