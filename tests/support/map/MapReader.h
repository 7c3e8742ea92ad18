// The sample map, open as the engine has it: its package, and all its tiles and region files in memory.
//
//     MapReader reader;
//     C3DFile file(reader.GetMapId());
//     file.Init(&reader, nullptr);
//
// The platform must run. Any thread may read.
#pragma once

#include "Engine/QTMap/QTMapLoader.h"
#include "tests/support/map/OpenedMap.h"

// What is around the map: one region, and a server that a test plays.
class SampleMapScene : public IMapScene, public IMapRegions {
public:
    explicit SampleMapScene(const SampleMap& files);

    OpenedMap map;
    CFileCaches caches;

    bool isOnline = false;
    size_t serverTakes = SIZE_MAX;  // at once
    std::optional<TViewPoint> viewPoint;
    std::vector<TTileId> requested;
    std::vector<TTileId> received;

    z48PMutex& GetSceneLock() override { return m_map.GetSceneLock(); }

    // See SampleMapOf.
    void Open(CQTMapLoader& reader);
    void RemoveTile(CQTMapLoader& reader, TTileId tile);
    bool AddTile(CQTMapLoader& reader, TTileId tile);

private:
    TLanguageCode GetUserLanguage() const override { return map.userLanguage; }
    void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}
    bool IsPositionInMap(uint32_t, const vec2i& position) override { return map.files.region.area.Contains(position); }
    bool IsOnline() const override { return isOnline; }
    size_t RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use) override;
    void OnTileReceived(uint32_t, TTileId tile) override { received.push_back(tile); }
    std::optional<TViewPoint> GetViewPoint() const override { return viewPoint; }

    z48std::vector<TLocationRegion> GetLocationRegions() override { return {m_region}; }
    int32_t GetRegionAt(const vec2i&) override { return 0; }
    bool SelectCountry(int32_t country) override { return country == static_cast<int32_t>(map.files.region.country); }
    bool FindRegionPart(TMapDataTypes kind, TTileId tile, TRegionPart& part) override {
        return m_map.FindRegionPart(kind, tile, part);
    }
    bool GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) override;
    std::span<const TListedCountry> GetCountries() override { return m_listedCountries; }
    std::optional<TInstalledCountry> FindCountry(uint8_t country) override;
    int32_t GetLsdGroupIndex(int32_t group, uint8_t country, uint32_t& count) override;

    void AddLocations();
    void AddCountries();

    IMapDBOwner& m_map = map;
    TLocationRegion m_region;
    std::vector<TInstalledCountry> m_countries;
    std::vector<TListedCountry> m_listedCountries;
};

struct SampleMapSceneHolder {
    explicit SampleMapSceneHolder(const SampleMap& files) : scene(files) {}
    SampleMapScene scene;
};

template <class Map>
class SampleMapOf : public SampleMapSceneHolder, public Map {
public:
    // Its first location file is selected.
    explicit SampleMapOf(const SampleMap& files = OpenedMap::GetSampleMap())
        : SampleMapSceneHolder(files), Map(scene, scene.caches) {
        scene.Open(*this);
    }

    OpenedMap& map = scene.map;

    // Takes a tile out of the store, or puts it there as the map server does.
    void RemoveTile(TTileId tile) { scene.RemoveTile(*this, tile); }
    bool AddTile(TTileId tile) { return scene.AddTile(*this, tile); }
};

using MapReader = SampleMapOf<CQTMapLoader>;
