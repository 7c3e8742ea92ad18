#include "Engine/Managers/Scene/SceneMaps.h"

#include <algorithm>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Data/MapRegions.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"

bool CSceneMaps::FindFolder() {
    m_folder.SetPath();
    return !m_folder.GetPath().IsEmpty() && z48PFileUtils::CreateFolder(m_folder.GetPath());
}

bool CSceneMaps::CreateList() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    m_list.reset(new CInstalledMapsList(*this, folder + u"Data/Maps/"));
    return m_list != nullptr;
}

// Opening maps.

bool CSceneMaps::StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks) {
    const int64_t version = m_list->GetMapVersion(mapId);
    CInitMapData package;
    if (version < 0 || !package.Load(contents, blocks)) return false;
    if (!SavePackage(package, mapId, static_cast<uint32_t>(version))) return false;
    m_list->MarkMapPresent(mapId);
    std::erase(m_damagedPackages, mapId);
    ReloadPendingMap(mapId);
    return true;
}

// Whatever is there stays until a whole one has come.
bool CSceneMaps::SavePackage(CInitMapData& package, uint32_t mapId, uint32_t version) const {
    return CQTMapLoader::IsWhole(package) && package.Save(m_folder.GetPath(), mapId, version);
}

bool CSceneMaps::RenewPackage(uint32_t mapId) {
    if (!m_scene.IsMapInstalled(mapId)) return false;  // it was never there, and only a view may want it
    for (const std::shared_ptr<TRegion>& region : m_list->GetRegions()) {
        if (region->GetMapId() != mapId || m_list->IsOutdated(*region->file)) continue;
        const z48std::vector<uint8_t> bytes = region->file->ReadPackage();
        z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
        CInitMapData package;
        if (package.Load(stream) && SavePackage(package, mapId, region->GetMapVersion())) return true;
    }
    if (std::ranges::find(m_damagedPackages, mapId) == m_damagedPackages.end()) m_damagedPackages.push_back(mapId);
    if (IsOnline()) RequestDamagedPackages();
    return false;
}

// Views that wait for one of these maps are told when it has come.
void CSceneMaps::RequestDamagedPackages() {
    COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
    for (const uint32_t mapId : m_damagedPackages) {
        if (server && m_list->FindMap(mapId) >= 0) server->InitMap_Command(mapId, nullptr);
    }
}

std::unique_ptr<ITileStore> CSceneMaps::OpenTiles(CQTMapLoader& map) {
    auto tiles = std::make_unique<TTilesDiskCache>(m_folder);
    if (!tiles->SetMapLoader(&map, map.GetMapDBReader().GetZoneLayout())) return nullptr;
    return ReopenTiles(map.GetMapId(), *tiles) ? std::move(tiles) : nullptr;
}

bool CSceneMaps::ReopenTiles(uint32_t mapId, ITileStore& tiles) {
    CRoutingEngine::ResetRouteCache();  // the last route may lead through a region that has gone
    TTilesDiskCache::TRegions files;
    for (const std::shared_ptr<TRegion>& region : m_list->GetRegions()) files.push_back(region->file);
    const auto version = static_cast<uint32_t>(m_list->GetMapVersion(mapId, true));
    return static_cast<TTilesDiskCache&>(tiles).Open(mapId, version, std::move(files));
}

// A map without its composed links is still a map to look at and to search.
std::unique_ptr<IMapRegions> CSceneMaps::OpenRegions(uint32_t mapId) {
    auto regions = std::make_unique<CMapRegions>(*m_list, mapId);
    if (!regions->LoadKeyedRecords()) Z48_LOG(Error, "Error reloading UF data for map %d", mapId);
    return regions;
}

std::unique_ptr<CWeatherExtension> CSceneMaps::OpenWeather() {
    return m_scene.GetExtensions().CreateWeather();
}

void CSceneMaps::SetMapMessage(int32_t message) {
    z48GetEngineError().SetMessage(message);
}

void CSceneMaps::CloseMap(uint32_t mapId) {
    m_openMaps.CloseMap(mapId);
}

void CSceneMaps::OnMapClosed(uint32_t mapId) {
    m_scene.OnMapClosed(mapId);
    if (COffboardComm* const server = m_scene.GetEngine().GetOffboardComm()) server->DropTiles(mapId);
    m_list->CloseRegionFiles(mapId);
    C3DFile::OnMapClosed(mapId);
}

// What open maps ask.

TLanguageCode CSceneMaps::GetUserLanguage() const {
    return m_scene.GetLanguage();
}

// Off the coast it is the map of the country that comes nearest.
bool CSceneMaps::IsPositionInMap(uint32_t mapId, const vec2i& position) {
    constexpr int32_t kStep = 5000, kFarthest = 250000;
    int32_t index = m_list->GetMapIndexAtPosition(position, 0);
    // On land a wider look would find the same country again.
    const bool isAtSea = index < 0 && GetCountryAt(position, 0) < 0;
    for (int32_t radius = kStep; isAtSea && index < 0 && radius <= kFarthest; radius += kStep) {
        index = m_list->GetMapIndexAtPosition(position, radius);
    }
    const CInstalledMapsList::TMapEntry* const map = m_list->GetEntry(index);
    return map && map->id == mapId;
}

// What other threads ask for has nothing to do with the view, which is not theirs to look at either.
std::optional<IMapScene::TViewPoint> CSceneMaps::GetViewPoint() const {
    const CMapController* controller = z48Platform::IsEngineThread() ? m_scene.GetController() : nullptr;
    if (!controller) return std::nullopt;
    const vec3d eye = controller->GetCamera().GetPosition();
    return TViewPoint{{z48Round<int32_t>(eye.x), z48Round<int32_t>(eye.z)},
                      static_cast<float>(controller->GetCamera().GetLongitudeScale())};
}

void CSceneMaps::GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) {
    const IEngineServices* services = m_scene.GetEngine().GetOwner().GetServices();
    text.Assign(services ? services->GetWaypointAddressText(waypoint) : z48PWString());
}

// The map server.

size_t CSceneMaps::RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use) {
    return m_requests.Add(mapId, tiles, parts, use);
}

void CSceneMaps::OnTileReceived(uint32_t mapId, TTileId tile) {
    m_newTiles.push_back({mapId, tile});
}

void CSceneMaps::TellOfNewTiles() {
    z48std::vector<TNewTile> tiles;
    {
        const z48PMutexLock lock(GetSceneLock());
        tiles.swap(m_newTiles);
    }
    recti area;
    for (const auto& [mapId, tile] : tiles) {
        const CQTMapMgr* const map = m_openMaps.GetMap(mapId);
        if (map) area.Union(map->CQTMap::GetTileRect(tile));
        m_scene.GetEngine().NotifyTileReceived(mapId, tile, 0);
    }
    IEngineServices* const services = GetServices();
    if (services && !tiles.empty()) services->UpdateMapServicesView(&area, false, false);
}

void CSceneMaps::ReloadPendingMap(uint32_t mapId) {
    if (IEngineServices* services = GetServices()) services->OpenPendingMap(mapId);
}

// What the user has set.

bool CSceneMaps::IsConnectionAllowed() const {
    return m_scene.GetEngine().GetCommonSettings().GetAllowConnection();
}

int64_t CSceneMaps::GetTilesMaxBytes() const {
    constexpr int64_t kKilobyte = 1024;
    return m_scene.GetEngine().GetCommonSettings().GetTilesMaxSpace() * kKilobyte;
}

bool CSceneMaps::GetTilesAutoCleanup() const {
    return m_scene.GetEngine().GetCommonSettings().GetTilesAutoCleanup();
}

void CSceneMaps::EndOnlineMode() {
    m_scene.GetEngine().GetCommonSettings().SetAllowConnection(false);
}

void CSceneMaps::NotifyOnlineModeFailed(TFailure reason) {
    CEngine& engine = m_scene.GetEngine();
    z48Api::IOffboardListener* const listener = engine.GetCommonSettings().GetOffboardListener();
    if (!listener) return;
    const auto lock = engine.LockUpdates();
    listener->OnOnlineModeFailed(reason);
}

bool CSceneMaps::AskOnlineModeAction(TAction action, std::span<const char* const> countries) {
    CEngine& engine = m_scene.GetEngine();
    z48Api::IOffboardListener* const listener = engine.GetCommonSettings().GetOffboardListener();
    if (!listener) return true;
    z48ApiImpl::CListImpl<z48Api::IString, z48ApiImpl::CStringImpl> codes;
    for (const char* code : countries) {
        ThrowIfOutOfMemory(codes.Add(z48ApiImpl::CStringImpl(z48PWString(z48PATextRef(code)))));
    }
    const auto lock = engine.LockUpdates();
    return listener->OnlineModeAction(action, codes);
}

// What the rest of the scene and the engine do.

IEngineServices* CSceneMaps::GetServices() const {
    return m_scene.GetEngine().GetOwner().GetServices();
}
z48PMutex& CSceneMaps::GetSceneLock() {
    return m_scene.GetMutex();
}
const char16_t* CSceneMaps::FindString(int32_t id) const {
    return m_scene.GetStringResources().FindString(id);
}
bool CSceneMaps::DrainCommands() {
    IEngineServices* services = GetServices();
    return !services || services->DrainCommands();
}
int64_t CSceneMaps::GetCurrentMapId() const {
    return m_scene.GetCurrentMap() ? int64_t{m_scene.GetCurrentMap()->GetMapId()} : -1;
}
bool CSceneMaps::SetViewMap(uint32_t mapId) {
    IEngineServices* services = GetServices();
    return services && services->SetMapOfActiveService(mapId);
}
bool CSceneMaps::ReopenServerMaps() {
    return m_scene.ReopenServerMaps();
}
// Their listeners hear of it after the next frame, when the list is whole again.
void CSceneMaps::UpdateMapServicesView(const recti& area) {
    if (IEngineServices* services = GetServices()) services->UpdateMapServicesView(&area, false, true);
}
void CSceneMaps::RefreshInstalledItems() {
    m_scene.GetEngine().GetOwner().RefreshInstalledItems();
}
bool CSceneMaps::IsOnline() const {
    return m_scene.GetEngine().IsOnline();
}
void CSceneMaps::GoOffline() {
    m_scene.GetEngine().GoOffline();
}
int32_t CSceneMaps::GetCountryAt(const vec2i& position, int32_t tolerance) const {
    return m_scene.GetWorldMap().GetWorldData().GetCountryAtPoint(position, tolerance);
}
int32_t CSceneMaps::GetNearestCountry(const vec2i& position, int32_t& distance) const {
    return m_scene.GetWorldMap().GetWorldData().GetNearestCountry(position, distance);
}
