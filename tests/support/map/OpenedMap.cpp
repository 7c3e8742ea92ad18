/*
 * Lays the tiles and region files of the sample map one behind another in a single memory store
 * and remembers where each begins. The database reads through GetTileDataInfo and
 * GetRegionFileInfo, which hand out offsets into that store. A tile is written by PrepareTileWrite
 * and then AddTileData for each piece; new bytes go to the end, and the last piece moves the
 * tile's place to them. Headers are read on demand and kept until their tile is stored again.
 */
#include "tests/support/map/OpenedMap.h"

#include "Platform/Core/Retry.h"

const SampleMap& OpenedMap::GetSampleMap() {
    static const SampleMap map(GetSampleRegion());
    return map;
}

OpenedMap::OpenedMap(const SampleMap& ofFiles) : files(ofFiles), database(*this, ofFiles.ReadBaseValues()) {
    m_store.Create(1 << 20, true);
    for (const auto& [id, tile] : files.tiles) {
        m_places[id] = m_store.Tell();
        const std::string bytes = files.GetTileBytes(id);
        m_store.Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
    }
    m_stream.Resize(50);
    // The records need names of their own because the calls below receive pointers into them.
    const std::string names = files.GetNameSection(), roads = files.roadCodes.GetRecord(),
                      words = files.wordCodes.GetRecord();
    database.AttachCaches(&m_stream, nullptr, this);
    const bool opened =
        database.Init_Offbrd(files.region.mapId, {reinterpret_cast<const uint8_t*>(names.data()), names.size()}) &&
        database.GetStringReader() && database.LoadRoadCodes({roads.data(), roads.size()}) &&
        database.LoadNameCodes({words.data(), words.size()});
    if (!opened) std::abort();
}

void OpenedMap::AddRegionPart(TMapDataTypes kind, const std::string& bytes, uint32_t position) {
    // The store's position is shared with its readers, so it must be moved to the end before Tell
    // gives the begin. A second part of the same kind replaces the entry; the old bytes stay.
    m_store.SeekToEnd();
    regionParts[kind] = {0, m_store.Tell(), static_cast<int64_t>(bytes.size()), position};
    m_store.Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

const TTileHeader& OpenedMap::GetHeader(TTileId tile) {
    return *GetTileHeader(tile);
}

TTileContext OpenedMap::GetContext(TTileId tile) {
    const bool isFinest = tile.GetLevel() == files.region.finestLevel;
    // Tiles of the finest level take their names from the parent. With finest level 8, a tile of
    // level 6 uses its own header and has two levels below.
    return {.header = GetHeader(tile),
            .rect = files.GetTileRect(tile),
            .finestLevel = isFinest,
            .levelsBelow = static_cast<uint8_t>(files.region.finestLevel - tile.GetLevel()),
            .names = GetHeader(isFinest ? tile.GetParent() : tile)};
}

const TTileHeader* OpenedMap::GetTileHeader(TTileId tile) {
    if (tile.GetLevel() > files.region.finestLevel) return nullptr;
    TTileHeader& header = m_headers[tile];
    // An entry without a valid id is read again on each call, so a tile that arrives later is
    // found. Until then the caller gets the blank header, not null; null means a level that is too
    // fine.
    if (header.id.IsValid()) return &header;
    uint8_t bytes[TTileHeader::kSize];
    const int32_t read = database.ReadMapData_Offbrd(tile, 0, bytes, TMapDataTypes::Tile);
    if (read > 0) header.Read({bytes, static_cast<size_t>(read)}, tile.GetLevel() == files.region.finestLevel);
    return &header;
}

bool OpenedMap::FindRegionPart(TMapDataTypes kind, TTileId, TRegionPart& part) {
    const auto at = regionParts.find(kind);
    if (at == regionParts.end()) return false;
    part = at->second;
    return true;
}

TFilePart OpenedMap::GetTileDataInfo(const TZoneLayout::TPlace& place) {
    const auto at = m_places.find(database.GetZoneLayout().GetTileId(place.zone, place.index));
    if (isCardAway) z48PRetry::NoteRefusal();
    // The part reaches to the end of the store, not of the tile, since m_places keeps just the
    // begins. An empty part means the tile cannot be read.
    return at == m_places.end() || isCardAway ? TFilePart() : TFilePart{&m_store, 1, at->second, m_store.GetSize()};
}

// There is one, which holds everything.
TFilePart OpenedMap::GetRegionFileInfo(uint32_t region) {
    return region == 0 ? TFilePart{&m_store, 1, 0, m_store.GetSize()} : TFilePart();
}

bool OpenedMap::RenewTile(const TZoneLayout::TPlace& place) {
    // The first question inserts false, which marks the tile as damaged. The answer stays true
    // until AddTileData has stored it again.
    return !m_renewed[database.GetZoneLayout().GetTileId(place.zone, place.index)];
}

bool OpenedMap::PrepareTileWrite(const TZoneLayout::TPlace&) {
    m_newTile = m_store.GetSize();
    return true;
}

bool OpenedMap::AddTileData(const TZoneLayout::TPlace& place, std::span<const uint8_t> data, bool last, bool) {
    if (!m_store.SeekToEnd() || m_store.Write(data.data(), static_cast<uint32_t>(data.size())) != data.size())
        return false;
    const TTileId tile = database.GetZoneLayout().GetTileId(place.zone, place.index);
    if (last) {
        // With 1000 bytes in the store and pieces of 300 and 200, the tile's place becomes 1000 at
        // the second piece. Until then readers find the old copy.
        m_places[tile] = m_newTile;
        m_headers.erase(tile);
        if (const auto renewed = m_renewed.find(tile); renewed != m_renewed.end()) renewed->second = true;
    }
    return true;
}
