// The sample map as the engine has it open: a map database over all its tiles, which lie in memory.
//
//     OpenedMap map;
//     const TTileHeader& tile = map.GetHeader(map.files.GetTileAt(place, 6));
//     map.database.ReadSection(tile.id, tile.roads);
//
// The platform must run.
#pragma once

#include <map>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/TilePayload.h"
#include "Engine/Utils/CachedFileStream.h"
#include "Platform/IO/MemStream.h"
#include "sample/map/SampleMap.h"

class OpenedMap : public IMapDBOwner, public ITileStore {
public:
    explicit OpenedMap(const SampleMap& files = GetSampleMap());

    static const SampleMap& GetSampleMap();

    const TTileHeader& GetHeader(TTileId tile);
    // What the decoders of its sections are told. It lives as long as the map.
    TTileContext GetContext(TTileId tile);
    // Tiles that are not here have not arrived yet.
    void RemoveTile(TTileId tile) { m_places.erase(tile); }

    bool isCardAway = false;  // tiles are known and cannot be read
    const SampleMap& files;
    TLanguageCode userLanguage = TLanguageCode::FromString("deu");
    std::map<TMapDataTypes, TRegionPart> regionParts;
    // Puts data of the map as a whole into its region file; the position is that of the first byte.
    void AddRegionPart(TMapDataTypes kind, const std::string& bytes, uint32_t position = 0);
    std::vector<TTileId> storedTiles;  // that the database has told of
    CMapDB database;

private:
    z48PMutex& GetSceneLock() override { return m_lock; }
    const TTileHeader* GetTileHeader(TTileId tile) override;
    void OnTileStored(TTileId tile, bool) override { storedTiles.push_back(tile); }
    bool FindRegionPart(TMapDataTypes kind, TTileId tile, TRegionPart& part) override;
    TLanguageCode GetUserLanguage() const override { return userLanguage; }

    TFilePart GetTileDataInfo(const TZoneLayout::TPlace& place) override;
    TFilePart GetRegionFileInfo(uint32_t region) override;
    bool IsTileCached(const TZoneLayout::TPlace& place) override { return bool(GetTileDataInfo(place)); }
    bool RenewTile(const TZoneLayout::TPlace& place) override;
    bool PrepareTileWrite(const TZoneLayout::TPlace&) override;
    bool AddTileData(const TZoneLayout::TPlace& place, std::span<const uint8_t> data, bool last, bool) override;
    void CloseZoneFiles() override {}

    z48PMutex m_lock;
    z48PBinMem m_store;
    std::map<TTileId, int64_t> m_places;  // of the tiles in the store
    std::map<TTileId, bool> m_renewed;    // of those that were damaged, whether they have been stored again
    int64_t m_newTile = 0;
    std::map<TTileId, TTileHeader> m_headers;
    CCachedFileStream m_stream;
};
