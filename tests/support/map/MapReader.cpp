#include "tests/support/map/MapReader.h"

#include "Engine/QTMap/Data/InitMapData.h"
#include "Platform/IO/MemStream.h"
#include "sample/map/StoredMap.h"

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

void SampleMapScene::Open(CQTMapLoader& reader) {
    const std::string bytes = map.files.GetPackage();
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    CInitMapData package;
    if (!package.Load(stream) || !reader.InitLoader_Offbrd(map.files.region.mapId, package)) std::abort();
    reader.SetStores(map, this);
    IMapLocationFiles& locations = *reader.GetLocationFiles();
    if (!locations.Load(IMapLocationFiles::kAnyCountry, nullptr) || !locations.Select(0)) std::abort();
}

void SampleMapScene::RemoveTile(CQTMapLoader& reader, TTileId tile) {
    z48PMutexLock lock(GetSceneLock());
    map.RemoveTile(tile);
    reader.UnloadTile(tile);
}

bool SampleMapScene::AddTile(CQTMapLoader& reader, TTileId tile) {
    z48PMutexLock lock(GetSceneLock());
    return StoreTile(reader.GetMapDBReader(), tile, map.files.GetTileBytes(tile), 1000);
}
