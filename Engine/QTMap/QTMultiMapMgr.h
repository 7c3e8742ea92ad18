// All open maps. Whoever uses a map opens it and lets go of it; it stays open as long as someone does.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/WalkList.h"

// Where maps are kept, and who else is told of them. The scene implements it.
class IMapFiles {
public:
    virtual ~IMapFiles() = default;

    // The folder of temporary tiles, which ends in '/'.
    virtual z48PWTextRef GetPackagesFolder() const = 0;
    // The package of a map can't be read. True when there is another one now; otherwise the map server will be asked
    // for it, if the device had one.
    virtual bool RenewPackage(uint32_t mapId) = 0;
    // The tiles of a map, and its region files if it has some. The map is ready but for them. Whatever is
    // opened or reopened, the scene's lock is held.
    virtual std::unique_ptr<ITileStore> OpenTiles(CQTMapLoader& map) = 0;
    virtual std::unique_ptr<IMapRegions> OpenRegions(uint32_t mapId) = 0;
    // Region files have come or gone, or tiles were deleted.
    virtual bool ReopenTiles(uint32_t mapId, ITileStore& tiles) = 0;
    virtual std::unique_ptr<CWeatherExtension> OpenWeather() = 0;
    // What is wrong with a map, or kNoMessage; see z48EngineError.
    virtual void SetMapMessage(int32_t message) = 0;
    // A map goes away: it is not the current one any more, and nothing more arrives for it.
    virtual void OnMapClosed(uint32_t mapId) = 0;
};

// Wants to know when a map closes while it is in use.
class IMapObserver {
public:
    virtual ~IMapObserver() = default;
    virtual void OnMapClosing(uint32_t mapId) = 0;
};

class CQTMultiMapMgr : public z48PHeapObject {
public:
    CQTMultiMapMgr(IMapScene& scene, IMapFiles& files) : m_scene(scene), m_files(files) {}
    ~CQTMultiMapMgr() { ReleaseAll(); }

    bool InitFileCaches();

    // Opens the map, or counts one more user of it.
    bool CreateMap(uint32_t mapId);
    void ReleaseMap(uint32_t mapId);
    // However many use it. The observers are told first.
    void CloseMap(uint32_t mapId);
    void ReleaseAll();

    // Null for a map that is not open.
    CQTMapMgr* GetMap(uint32_t mapId) const;
    bool IsMapOpen(uint32_t mapId) const { return GetMap(mapId) != nullptr; }

    void AddObserver(IMapObserver& observer);
    void RemoveObserver(IMapObserver& observer);

    // Takes up the files of all maps anew.
    bool ReopenDiskCaches();
    void ResetTileStates();
    void RequestTopTiles();
    // See CQTMapLoader.
    bool HasPauseEnded();
    // The language has changed.
    void RefreshBuildings();
    // The cell has a new file.
    void OnWeatherDownloaded(uint32_t cell);

private:
    struct TMap {
        std::unique_ptr<CQTMapMgr> map;
        std::unique_ptr<IMapRegions> regions;
        std::unique_ptr<ITileStore> tiles;  // tells the map what it deletes, and so goes first
        bool isLoaded = false;              // its package
        int32_t users = 1;
    };
    using TMaps = z48std::map<uint32_t, TMap>;

    bool OpenMap(uint32_t mapId, TMap& record);
    // Another package would be better than a damaged one, which may do all the same.
    enum class EPackage : uint8_t { Usable, Damaged };
    EPackage LoadMap(uint32_t mapId, TMap& record);
    bool OpenStores(uint32_t mapId, TMap& record);
    void Destroy(TMaps::iterator map);
    void DropMessage(uint32_t mapId);

    IMapScene& m_scene;
    IMapFiles& m_files;
    CFileCaches m_caches;
    TMaps m_maps;
    z48PWalkList<IMapObserver> m_observers;  // who is told may leave, and take others along
    std::optional<uint32_t> m_refused;       // the map that the message for the user is about
};
