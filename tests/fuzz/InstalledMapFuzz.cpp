// A region file with any insides, all the way: it is listed, its map is opened, and whatever the map then offers is
// read: tiles, composed links, places of traffic messages and location files.

#include "Engine/MapRes/Data/MapRegions.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Engine/QTMap/QTMapLoader.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/fuzz/FuzzScene.h"

namespace {

// It has no view, no server and no map of the world.
class COwner final : public IInstalledMapsOwner {
public:
    COwner(IMapScene& scene, CTempTilesFolder& folder) : m_scene(scene), m_folder(folder) {}

private:
    z48PMutex& GetSceneLock() override { return m_scene.GetSceneLock(); }
    CTempTilesFolder& GetTilesFolder() override { return m_folder; }
    bool DrainCommands() override { return true; }
    const char16_t* FindString(int32_t) const override { return nullptr; }
    int64_t GetCurrentMapId() const override { return -1; }
    bool SetViewMap(uint32_t) override { return false; }
    void CloseMap(uint32_t) override {}
    bool ReopenServerMaps() override { return true; }
    void UpdateMapServicesView(const recti&) override {}
    void RefreshInstalledItems() override {}
    bool IsOnline() const override { return false; }
    void GoOffline() override {}
    void CloseSession(bool) override {}
    bool AskOnlineModeAction(TAction, std::span<const char* const>) override { return true; }
    int32_t GetCountryAt(const vec2i&, int32_t) const override { return -1; }
    int32_t GetNearestCountry(const vec2i&, int32_t&) const override { return -1; }

    IMapScene& m_scene;
    CTempTilesFolder& m_folder;
};

void ReadRoutes(CQTMapLoader& map, C3DFile& file, const vec2i& place) {
    TLinkRoutingData route;
    z48std::vector<TLinkRef> links;
    const TTileId tile = file.MakeRoutingTileId(map.GetTileIdAt(place, map.GetDepth()));
    if (file.ReadLinkRouteData(route, {0, tile}) && file.ReadUFComposedData(route.link, links)) {
        for (const TLinkRef& link : links) file.ReadLinkRouteData(route, link);
    }
    TLinkTmcRecord record;
    if (map.SelectCountry(-1) && file.ReadTmcRecord(0, record)) file.ReadLinkRouteData(route, record.link);
}

void ReadLocations(CQTMapLoader& map, C3DFile& file, const vec2i& place, uint8_t country) {
    constexpr int32_t kMostFiles = 4, kMostRecords = 40;
    IMapLocationFiles& files = *map.GetLocationFiles();
    files.Load(country, &place);
    files.IsInsideLocationsArea(recti(place, 100, 100));
    for (int32_t i = 0; i < kMostFiles && files.Select(i); ++i) {
        files.IsNearFile(i, place, 1000);
        TLocIndexRange entries;
        file.SearchLocIndexTable(u"MA", entries, false, false);
        TLocRecord record;
        bool matches = false;
        uint32_t location = files.GetSections().streets;
        for (int32_t left = kMostRecords; left > 0; --left, location += record.size) {
            if (file.ReadLocationData(location, {}, record, matches) != IReader::Success) break;
        }
    }
}

void ReadAreas(IReader& map) {
    constexpr int32_t kMostAreas = 100;
    TAdminData area;
    z48PWString text;
    if (!map.ReadRegionCountry(0, area, true, &text)) return;
    uint32_t offset = 0, length = 0;
    for (int32_t left = kMostAreas; left > 0; --left, offset += length) {
        if (!map.ReadAdminRecord(0, offset, area, length, true, &text)) break;
        map.GetAdminPath(0, offset, text, 0);
    }
    map.GetLsdGroupIndex(0, 0, length);
}

void ReadMap(IMapScene& scene, CTempTilesFolder& folder, CInstalledMapsList& list, const TRegion& region) {
    const uint32_t mapId = region.GetMapId();
    CFileCaches caches;
    CQTMapLoader map(scene, caches);
    CMapRegions regions(list, mapId);
    TTilesDiskCache tiles(folder);
    CInitMapData package;
    if (!caches.Resize(10, 3) || !package.Load(folder.GetPath(), mapId) || !map.InitLoader_Offbrd(mapId, package) ||
        !tiles.SetMapLoader(&map, map.GetMapDBReader().GetZoneLayout()) ||
        !tiles.Open(mapId, region.GetMapVersion(), {region.file})) {
        return;
    }
    regions.LoadKeyedRecords();
    map.SetStores(tiles, &regions);
    C3DFile file(mapId);
    if (!file.Init(&map, nullptr)) return;

    const vec2i marketPlace(720000, 4686000);  // of the seed
    TNearestObjects nearest;
    if (map.GetMapRect().Contains(marketPlace))
        file.FindNearestMapObjects(file.ToMapRelative(marketPlace), {}, nearest);
    ReadAreas(map);
    ReadRoutes(map, file, marketPlace);
    ReadLocations(map, file, marketPlace, region.countries.empty() ? 0 : region.countries[0].country);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const MemoryFolder files;
    files.Write("region.cmap", std::string(data, data + size));
    {
        FuzzMapScene scene;
        FuzzOnlineMode onlineMode;
        CTempTilesFolder folder(onlineMode);
        folder.SetPath(z48PWString(files.Path().c_str()));
        COwner owner(scene, folder);
        CInstalledMapsList list(owner, folder.GetPath());
        list.Reload(true);
        for (const std::shared_ptr<TRegion>& region : list.GetRegions()) ReadMap(scene, folder, list, *region);
    }
    files.Clear();
    return 0;
}
