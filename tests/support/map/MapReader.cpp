#include "tests/support/map/MapReader.h"

#include "Engine/QTMap/InitMapData.h"
#include "Platform/MemStream.h"

SampleMapScene::SampleMapScene(const SampleMap& files) : map(files) {
    // The region has one location file.
    map.AddRegionPart(TMapDataTypes::Region, "");
    const int64_t begin = map.regionParts[TMapDataTypes::Region].begin;
    constexpr int64_t kTable = 2 * sizeof(uint32_t), kBeforeFile = sizeof(uint32_t);
    ByteWriter region;
    region.Write<uint32_t>(1).Write<uint32_t>(static_cast<uint32_t>(begin + kTable)).Write<uint32_t>(0);
    map.AddRegionPart(TMapDataTypes::Region, region.bytes + files.locationFile);
    const int64_t end = begin + kTable + kBeforeFile + static_cast<int64_t>(files.locationFile.size());
    m_region = {0, begin, end, end, end};
    map.AddRegionPart(TMapDataTypes::TrafficPlaces, files.trafficPlaces);
    map.AddRegionPart(TMapDataTypes::ComposedLinks, files.composedLinks);
    if (!caches.Resize(50, 10)) std::abort();
}

size_t SampleMapScene::RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts) {
    if (mapId != map.files.region.mapId) std::abort();
    tiles = tiles.first(std::min(tiles.size(), serverTakes));
    requested.insert(requested.end(), tiles.begin(), tiles.end());
    return tiles.size();
}

bool SampleMapScene::GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) {
    const auto at = map.files.composedHeaders.find(tile);
    if (at == map.files.composedHeaders.end()) return false;
    header = {tile, at->second.recordBase, at->second.linkBase, at->second.info};
    return true;
}

MapReader::MapReader(const SampleMap& files) : SampleMapSceneHolder(files), CQTMapLoader(scene, scene.caches) {
    const std::string bytes = files.GetPackage();
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    CInitMapData package;
    if (!package.Load(stream) || !InitLoader_Offbrd(files.region.mapId, package)) std::abort();
    SetStores(map, &scene);
    IMapLocationFiles& locations = *GetLocationFiles();
    if (!locations.Load(IMapLocationFiles::kAnyCountry, nullptr) || !locations.Select(0)) std::abort();
}

void MapReader::RemoveTile(TTileId tile) {
    z48PMutexLock lock(scene.GetSceneLock());
    map.RemoveTile(tile);
    UnloadTile(tile);
}

bool MapReader::AddTile(TTileId tile) {
    const std::string bytes = map.files.GetTileBytes(tile);
    const std::span stored(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    const size_t half = bytes.size() / 2;
    z48PMutexLock lock(scene.GetSceneLock());
    z48PByteCursor place(stored.subspan(sizeof(uint32_t)));
    TTileId announced;
    return GetMapDBReader().ReadResponseTileId(place, announced) && announced == tile &&
           GetMapDBReader().AddTileData_Offbrd(tile, stored.first(half), false, false) &&
           GetMapDBReader().AddTileData_Offbrd(tile, stored.subspan(half), true, false);
}
