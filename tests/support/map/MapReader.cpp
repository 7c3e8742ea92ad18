#include "tests/support/map/MapReader.h"

MapReader::MapReader(const SampleMap& files) : map(files) {
    // The region has one location file, which is selected.
    map.AddRegionPart(TMapDataTypes::Region, "");
    const int64_t begin = map.regionParts[TMapDataTypes::Region].begin;
    constexpr int64_t kTable = 2 * sizeof(uint32_t), kBeforeFile = sizeof(uint32_t);
    ByteWriter region;
    region.Write<uint32_t>(1).Write<uint32_t>(static_cast<uint32_t>(begin + kTable)).Write<uint32_t>(0);
    map.AddRegionPart(TMapDataTypes::Region, region.bytes + files.locationFile);
    const int64_t end = begin + kTable + kBeforeFile + static_cast<int64_t>(files.locationFile.size());
    m_region = {0, begin, end, end, end};
    if (!m_locations.Load(IMapLocationFiles::kAnyCountry, nullptr) || !m_locations.Select(0)) std::abort();
    for (const TMapDataTypes kind : {TMapDataTypes::LocationIndex, TMapDataTypes::LocationWords,
                                     TMapDataTypes::Locations, TMapDataTypes::LocationStrings}) {
        m_locations.FindPart(kind, map.regionParts[kind]);
    }
    map.AddRegionPart(TMapDataTypes::TrafficPlaces, files.trafficPlaces);
    map.AddRegionPart(TMapDataTypes::ComposedLinks, files.composedLinks);
}

TSearchSysTileData MapReader::GetSearchSysTileData(TTileId tile) {
    TSearchSysTileData data;
    if (!tile.IsValid() || tile.GetLevel() > SampleMap::kFinestLevel) return data;
    z48PMutexLock lock(static_cast<IMapDBOwner&>(map).GetSceneLock());
    data.header = map.GetHeader(tile);
    data.valid = data.header.id == tile && !data.header.empty;
    data.finestLevel = tile.GetLevel() == SampleMap::kFinestLevel;
    data.rect = map.files.GetTileRect(tile);
    return data;
}

bool MapReader::CollectVisibleTiles(const recti& rect, const TCollect& how) {
    z48std::vector<TTileId>& tiles = m_visibleTiles.Get();
    if (!how.add) tiles.clear();
    recti searched = rect;
    const recti& area = map.files.region.area;
    if (!searched.Intersect({area.minX, area.minY, area.maxX - 1, area.maxY - 1})) return true;
    const TTileId first = map.files.GetTileAt(searched.GetMin(), SampleMap::kFinestLevel);
    const TTileId last = map.files.GetTileAt(searched.GetMax(), SampleMap::kFinestLevel);
    for (uint32_t row = first.GetRow(); row <= last.GetRow(); ++row) {
        for (uint32_t column = first.GetColumn(); column <= last.GetColumn(); ++column) {
            const TTileId tile(column, row, SampleMap::kFinestLevel);
            if (map.files.tiles.count(tile)) tiles.push_back(tile);
        }
    }
    return true;
}

IReader::TReadMapError MapReader::ReadMapData(std::span<uint8_t>& to, uint32_t position, TMapDataTypes kind,
                                              TTileId tile) {
    const int32_t read = map.database.ReadMapData_Offbrd(tile, position, to, kind);
    to = to.first(static_cast<size_t>(std::max(read, 0)));
    return read > 0 ? Success : read == CMapDB::kNotArrived ? NotThere : Failure;
}

bool MapReader::GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) {
    const auto at = map.files.composedHeaders.find(tile);
    if (at == map.files.composedHeaders.end()) return false;
    header = {tile, at->second.recordBase, at->second.linkBase, at->second.info};
    return true;
}

bool MapReader::GetAdminTreeOff(uint32_t position, TTileId tile, TAdminTreePlace& place) {
    TAdminArea area;
    if (!map.database.ReadAdminArea(position, tile, area)) return false;
    place = {area.country, area.treeOffset, area.treeType};
    return true;
}
