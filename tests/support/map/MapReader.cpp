#include "tests/support/map/MapReader.h"

MapReader::MapReader(const SampleMap& files) : map(files) {
    z48PByteCursor from(files.locationFile.data(), files.locationFile.size());
    from.Skip(sizeof(uint16_t));
    m_locations.group = from.Read<uint32_t>();
    m_locations.tile = TTileId::FromWord(from.Read<uint32_t>());
    for (TLocationFile::TSection& section : m_locations.sections) section.begin = from.Read<uint32_t>();
    for (uint32_t* begin : {&m_locations.behindPlaces, &m_locations.postcodes, &m_locations.streets,
                            &m_locations.addresses, &m_locations.pois, &m_locations.simplePois}) {
        *begin = from.Read<uint32_t>();
    }
    auto end = static_cast<uint32_t>(files.locationFile.size());
    for (size_t i = m_locations.sections.size(); i-- > 0;) {
        TLocationFile::TSection& section = m_locations.sections[i];
        section.size = end - section.begin;
        end = section.begin;
    }
    using enum TLocationFile::ESection;
    for (const auto& [section, kind] : {std::pair(Index, TMapDataTypes::LocationIndex),
                                        {Words, TMapDataTypes::LocationWords},
                                        {Locations, TMapDataTypes::Locations},
                                        {Strings, TMapDataTypes::LocationStrings}}) {
        const TLocationFile::TSection& at = m_locations.sections[section];
        map.AddRegionPart(kind, files.locationFile.substr(at.begin, at.size), section == Strings ? kStringBase : 0);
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
