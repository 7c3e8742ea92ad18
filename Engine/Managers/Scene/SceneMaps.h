// The maps on the device, as the scene has them: the folder of downloaded tiles, the list of installed maps and the
// maps that are open, with what they all ask of the engine around them.
//
// Engine thread only, but for what an open map asks; see IMapScene.
#pragma once

#include "Engine/Managers/Scene/TileRequests.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/QTMap/QTMultiMapMgr.h"

class CSceneMgr;
class IEngineServices;

class CSceneMaps final : public z48PHeapObject,
                         private IOnlineMode,
                         private IInstalledMapsOwner,
                         private IMapScene,
                         private IMapFiles {
public:
    explicit CSceneMaps(CSceneMgr& scene)
        : m_scene(scene), m_folder(*this), m_requests(scene), m_openMaps(*this, *this) {}

    // The folder is counted when the engine goes online.
    bool FindFolder();
    bool CreateList();
    bool LoadList() { return m_list->Reload(true); }

    CTempTilesFolder& GetTilesFolder() override { return m_folder; }
    CInstalledMapsList* GetList() const { return m_list.get(); }
    CQTMultiMapMgr& GetOpenMaps() { return m_openMaps; }

    // Keeps the package that the map server has sent, with which the map can be opened from now on. False for one that
    // is damaged.
    bool StoreInitMapData(uint32_t mapId, uint8_t contents, z48PStream& blocks);
    // When the engine comes online.
    void RequestDamagedPackages();
    // Once a frame while the engine is online.
    void SendTileRequests() { m_requests.Send(); }
    // Tiles have been stored: views and listeners hear of it.
    void TellOfNewTiles();
    bool IsPositionInMap(uint32_t mapId, const vec2i& position) override;
    void GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) override;

private:
    IEngineServices* GetServices() const;

    // From the common settings, which the host may not have made yet.
    bool IsConnectionAllowed() const override;
    int64_t GetTilesMaxBytes() const override;
    bool GetTilesAutoCleanup() const override;
    void EndOnlineMode() override;
    void NotifyOnlineModeFailed(TFailure reason) override;

    // IInstalledMapsOwner
    z48PMutex& GetSceneLock() override;
    bool DrainCommands() override;
    const char16_t* FindString(int32_t id) const override;
    int64_t GetCurrentMapId() const override;
    bool SetViewMap(uint32_t mapId) override;
    void CloseMap(uint32_t mapId) override;
    bool ReopenServerMaps() override;
    void UpdateMapServicesView(const recti& area) override;
    void RefreshInstalledItems() override;
    bool IsOnline() const override;
    void GoOffline() override;
    bool AskOnlineModeAction(TAction action, std::span<const char* const> countries) override;
    int32_t GetCountryAt(const vec2i& position, int32_t tolerance) const override;
    int32_t GetNearestCountry(const vec2i& position, int32_t& distance) const override;

    // IMapScene
    TLanguageCode GetUserLanguage() const override;
    size_t RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use) override;
    void OnTileReceived(uint32_t mapId, TTileId tile) override;
    std::optional<TViewPoint> GetViewPoint() const override;

    // IMapFiles
    z48PWTextRef GetPackagesFolder() const override { return m_folder.GetPath(); }
    bool RenewPackage(uint32_t mapId) override;
    std::unique_ptr<ITileStore> OpenTiles(CQTMapLoader& map) override;
    std::unique_ptr<IMapRegions> OpenRegions(uint32_t mapId) override;
    bool ReopenTiles(uint32_t mapId, ITileStore& tiles) override;
    std::unique_ptr<CWeatherExtension> OpenWeather() override;
    void SetMapMessage(int32_t message) override;
    void OnMapClosed(uint32_t mapId) override;

    bool SavePackage(CInitMapData& package, uint32_t mapId, uint32_t version) const;
    void ReloadPendingMap(uint32_t mapId);

    CSceneMgr& m_scene;
    CTempTilesFolder m_folder;
    std::unique_ptr<CInstalledMapsList> m_list;
    z48std::vector<uint32_t> m_damagedPackages;  // of these maps, which only the server can mend
    CTileRequests m_requests;
    struct TNewTile {
        uint32_t mapId;
        TTileId tile;
    };
    z48std::vector<TNewTile> m_newTiles;  // guarded by the scene's lock
    CQTMultiMapMgr m_openMaps;
};
