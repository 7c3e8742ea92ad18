/*
 * Opens maps by id, counts their users, closes them again, and passes on what concerns the open
 * ones. CreateMap fills a record apart from the table: OpenMap gets the package through LoadMap,
 * then OpenStores connects tiles, regions and weather. A record that fails on the way does not
 * enter m_maps. ReleaseMap, CloseMap and ReleaseAll end in Destroy. The maps share the file
 * caches, and the scene's lock is held while stores or caches are replaced and while a map is
 * erased.
 */
#include "Engine/QTMap/QTMultiMapMgr.h"

#include <new>

#include "Engine/MapRes/Buildings/BuildingDataset.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"

bool CQTMultiMapMgr::InitFileCaches() {
    constexpr uint32_t kFileChunks = 50, kRegionChunks = 10;
    z48PMutexLock lock(m_scene.GetSceneLock());
    return m_caches.Resize(kFileChunks, kRegionChunks);
}

// Opening

bool CQTMultiMapMgr::CreateMap(uint32_t mapId) {
    // Two calls for one id leave users at 2, so the first ReleaseMap brings it down to 1 and the
    // map stays.
    if (const auto open = m_maps.find(mapId); open != m_maps.end()) {
        ++open->second.users;
        return true;
    }
    TMap record;
    if (!OpenMap(mapId, record)) {
        Z48_LOG(Error, "Error creating map %d", mapId);
        return false;
    }
    if (!record.map->AreTopTilesLoaded()) record.map->RequestTopTiles();
    m_maps[mapId] = std::move(record);  // last: whoever is told that memory has run out uses no map
    return true;
}

bool CQTMultiMapMgr::OpenMap(uint32_t mapId, TMap& record) {
    EPackage package = LoadMap(mapId, record);
    // One retry at most. Without a renewed package the first record is kept and may still open.
    if (package == EPackage::Damaged && m_files.RenewPackage(mapId)) package = LoadMap(mapId, record);
    // The map is null only when no package could be read at all. The user's message then stays as
    // it was.
    if (!record.map) return false;
    // While another package is on its way there is nothing to tell.
    const bool isAwaited = package == EPackage::Damaged && m_scene.IsOnline();
    const CQTMapLoader::ERefusal refusal = isAwaited ? CQTMapLoader::Accepted : record.map->GetRefusal();
    if (refusal == CQTMapLoader::Accepted) {
        DropMessage(mapId);
    } else {
        m_refused = mapId;
        m_files.SetMapMessage(refusal);
    }
    if (record.isLoaded && OpenStores(mapId, record)) return true;
    Z48_LOG(Error, "CreateMap() : pMapMgr->LoadMap_Offbrd Failed");
    if (refusal == CQTMapLoader::Accepted) Z48_RAISE(excInitialization, 0);  // a refusal has recorded its cause
    return false;
}

CQTMultiMapMgr::EPackage CQTMultiMapMgr::LoadMap(uint32_t mapId, TMap& record) {
    // Drops the map of a first try and sets users back to 1.
    record = {};
    CInitMapData package;
    if (!package.Load(m_files.GetPackagesFolder(), mapId)) {
        Z48_LOG(Error, "InitMapData.Load failed on map %d", mapId);
        return EPackage::Damaged;
    }
    record.map = std::make_unique<CQTMapMgr>(m_scene, m_caches);
    record.isLoaded = record.map->InitLoader_Offbrd(mapId, package);
    // A map that opens without names may have lost them.
    const bool isComplete = record.isLoaded && record.map->GetMapDBReader().GetStringReader();
    // IsWhole is asked only when the map did not load or has no names. A whole package counts as
    // usable even then.
    return isComplete || CQTMapLoader::IsWhole(package) ? EPackage::Usable : EPackage::Damaged;
}

bool CQTMultiMapMgr::OpenStores(uint32_t mapId, TMap& record) {
    z48PMutexLock lock(m_scene.GetSceneLock());
    record.tiles = m_files.OpenTiles(*record.map);
    if (!record.tiles) return false;
    record.regions = m_files.OpenRegions(mapId);
    // The record keeps the ownership of both stores, and regions may be null. Moving the record
    // into the table later leaves the objects at their addresses.
    record.map->SetStores(*record.tiles, record.regions.get());
    record.map->SetWeather(m_files.OpenWeather());
    return true;
}

// The refused map has been replaced or is not wanted any more.
void CQTMultiMapMgr::DropMessage(uint32_t mapId) {
    if (m_refused != mapId) return;
    m_refused.reset();
    m_files.SetMapMessage(CQTMapLoader::Accepted);
}

// Closing

void CQTMultiMapMgr::ReleaseMap(uint32_t mapId) {
    // Comes before the lookup, because a refused map may not have entered the table.
    DropMessage(mapId);
    const auto map = m_maps.find(mapId);
    if (map != m_maps.end() && --map->second.users == 0) Destroy(map);
}

void CQTMultiMapMgr::CloseMap(uint32_t mapId) {
    DropMessage(mapId);
    if (!IsMapOpen(mapId)) return;
    z48PWalkList<IMapObserver>::CCursor observers(m_observers);
    while (IMapObserver* const observer = observers.Next()) observer->OnMapClosing(mapId);
    // They may have let go of the map, too.
    if (const auto map = m_maps.find(mapId); map != m_maps.end()) Destroy(map);
    // Destroy takes this lock itself and has given it back by now. The other open maps use the
    // same caches and are affected as well.
    z48PMutexLock lock(m_scene.GetSceneLock());
    m_caches.Clear();
}

void CQTMultiMapMgr::Destroy(TMaps::iterator map) {
    // Told first, while the entry and its id still exist, and before the lock is taken.
    m_files.OnMapClosed(map->first);
    z48PMutexLock lock(m_scene.GetSceneLock());
    m_maps.erase(map);
}

// Ignores the user counts and tells no observers.
void CQTMultiMapMgr::ReleaseAll() {
    while (!m_maps.empty()) Destroy(m_maps.begin());
}

CQTMapMgr* CQTMultiMapMgr::GetMap(uint32_t mapId) const {
    const auto map = m_maps.find(mapId);
    return map == m_maps.end() ? nullptr : map->second.map.get();
}

void CQTMultiMapMgr::AddObserver(IMapObserver& observer) {
    if (!m_observers.Contains(&observer) && !m_observers.Add(&observer)) throw std::bad_alloc();
}

void CQTMultiMapMgr::RemoveObserver(IMapObserver& observer) {
    m_observers.Remove(&observer);
}

// All maps

bool CQTMultiMapMgr::ReopenDiskCaches() {
    z48PMutexLock lock(m_scene.GetSceneLock());
    bool isWhole = true;
    for (auto& [mapId, record] : m_maps) {
        // The remaining maps are reopened even after one has failed.
        isWhole &= m_files.ReopenTiles(mapId, *record.tiles);
        std::unique_ptr<IMapRegions> regions = m_files.OpenRegions(mapId);
        record.map->SetStores(*record.tiles, regions.get());
        // The old regions are freed only after the map has been given the new ones, so it is not
        // left with a dangling pointer.
        record.regions = std::move(regions);
    }
    ResetTileStates();
    m_caches.Clear();
    return isWhole;
}

void CQTMultiMapMgr::ResetTileStates() {
    for (auto& [mapId, record] : m_maps) record.map->ResetTileStates();
}

void CQTMultiMapMgr::RequestTopTiles() {
    for (auto& [mapId, record] : m_maps) record.map->RequestTopTiles();
}

bool CQTMultiMapMgr::HasPauseEnded() {
    bool hasEnded = false;
    for (auto& [mapId, record] : m_maps) hasEnded |= record.map->HasPauseEnded();
    return hasEnded;
}

void CQTMultiMapMgr::RefreshBuildings() {
    const z48PMutexLock lock(m_scene.GetSceneLock());
    for (auto& [mapId, record] : m_maps) {
        if (CBuildingDataset* buildings = record.map->GetBuildingDataset()) {
            buildings->SelectLanguage(m_scene.GetUserLanguage());
        }
    }
}

void CQTMultiMapMgr::OnWeatherDownloaded(uint32_t cell) {
    for (const auto& [mapId, record] : m_maps) {
        if (CWeatherExtension* weather = record.map->GetWeather()) weather->OnTileDownloaded(cell);
    }
}
