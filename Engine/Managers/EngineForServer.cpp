#include "Engine/Managers/EngineForServer.h"

#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"

// --- What the host has set

z48Api::IOffboardListener* CEngineForServer::GetOffboardListener() const {
    return m_engine.GetCommonSettings().GetOffboardListener();
}
z48Api::INetworkProvider* CEngineForServer::GetNetworkProvider() const {
    return m_engine.GetCommonSettings().GetNetworkProvider();
}
z48Api::ICommandLogObserver* CEngineForServer::GetFrameRecorder() const {
    return m_engine.GetCommonSettings().GetFrameRecorder();
}
TServerEndpoint CEngineForServer::GetServerEndpoint() const {
    return m_engine.GetOwner().GetServerEndpoint();
}
z48PWString CEngineForServer::GetApplicationName() const {
    return z48PWString(m_engine.GetCommonSettings().GetApplicationName().GetData());
}
TLanguageCode CEngineForServer::GetLanguage() const {
    return m_engine.GetSceneMgr().GetUILanguage();
}
void CEngineForServer::SetUpdateLock(bool lock) {
    m_engine.SetUpdateLock(lock);
}
bool CEngineForServer::RequestConnection() {
    return m_engine.GetCommonSettings().RequestConnection();
}
void CEngineForServer::EndOnlineMode() {
    m_engine.GetCommonSettings().SetAllowConnection(false);
}

// --- The online mode

EOnlineState CEngineForServer::GetOnlineState() const {
    return m_engine.GetOnlineState();
}
void CEngineForServer::SetOnlineState(EOnlineState state) {
    m_engine.SetOnlineState(state);
}
bool CEngineForServer::IsBusy() const {
    return !m_engine.GetSceneMgr().IsViewAtRest();
}

// --- Maps

CInstalledMapsList* CEngineForServer::GetMapsList() const {
    return m_engine.GetSceneMgr().GetMaps().GetList();
}
bool CEngineForServer::StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks) {
    return m_engine.GetSceneMgr().GetMaps().StoreInitMapData(mapId, contents, blocks);
}
// The views that have waited for it show it.
void CEngineForServer::OnMapStored(uint32_t mapId) {
    m_engine.NotifyServerData(mapId, z48Api::KNoError);
    if (IEngineServices* services = m_engine.GetOwner().GetServices()) {
        services->UpdateMapServicesView(nullptr, false, false);
    }
}
void CEngineForServer::OnMapRefused(uint32_t mapId) {
    m_engine.NotifyServerData(mapId, z48Api::KFailed);
}
CMapDB* CEngineForServer::FindOpenMap(uint32_t mapId) const {
    CQTMapMgr* const map = m_engine.GetSceneMgr().GetMaps().GetOpenMaps().GetMap(mapId);
    return map ? &map->GetMapDBReader() : nullptr;
}

// --- Tiles and satellite squares

void CEngineForServer::OnContentStored() {
    m_engine.GetSceneMgr().GetMaps().TellOfNewTiles();
    IEngineServices* const services = m_engine.GetOwner().GetServices();
    const recti squares = std::exchange(m_newSquares, {});
    if (services && squares != recti()) services->UpdateMapServicesView(&squares, true, false);
    m_engine.GetSceneMgr().RequestRestOfTiles();
}
// Whoever waits for one of them hears that it could not be stored, and it may be asked for again.
void CEngineForServer::OnTilesEnded(uint32_t mapId, std::span<const TTileId> tiles) {
    OnContentStored();
    for (const TTileId tile : tiles) {
        CMapDB* const map = FindOpenMap(mapId);
        if (!map || !map->IsTileCached(tile)) m_engine.NotifyTileReceived(mapId, tile, z48Api::KIoError);
    }
    if (CQTMapMgr* const map = m_engine.GetSceneMgr().GetMaps().GetOpenMaps().GetMap(mapId)) map->OnRequestEnded(tiles);
}
void CEngineForServer::OnTilePlacesFree() {
    m_engine.GetSceneMgr().RequestUpdateOfAllViews(SU_ALL);
}
bool CEngineForServer::CanStoreSquares() const {
    return m_engine.GetSceneMgr().GetWorldMap().GetSatelliteData().CanStoreSquares();
}
bool CEngineForServer::AddSquareData(uint64_t square, std::span<const uint8_t> record) {
    CSatelliteData& satellite = m_engine.GetSceneMgr().GetWorldMap().GetSatelliteData();
    recti changed;
    if (!satellite.AddSquareData({.square = TSatSquareId(square), .bytes = record}, changed)) return false;
    m_newSquares.Union(changed);
    return true;
}
void CEngineForServer::OnSquaresEnded(std::span<const uint64_t> squares) {
    CSatelliteData& satellite = m_engine.GetSceneMgr().GetWorldMap().GetSatelliteData();
    for (const uint64_t square : squares) satellite.OnRequestEnded(TSatSquareId(square));
}
