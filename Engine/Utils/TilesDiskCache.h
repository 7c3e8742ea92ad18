// Keeps the tiles of one open map on the storage card.
//
// Tiles that come from the map server are added to a file for each zone, "map_zone.dat1" in the folder of temporary
// tiles: a table with the place of each tile, then the tiles in the order in which they came. Tiles of the map's region
// files are read where they lie. A few zones are open at a time, each with the table of all its tiles from both
// sources; the region files come first.
//
// Nothing that a file tells is believed: a table entry counts once the tile has been found at its place. What is
// damaged counts as not there, so that it is asked for again and replaced.
//
// Callers hold the scene's lock.
#pragma once

#include <array>
#include <memory>

#include "Engine/Utils/ChunkCache.h"
#include "Engine/Utils/RegionFile.h"
#include "Platform/Core/Retry.h"

class TTilesDiskCache final : public z48PHeapObject,
                              public ITileStore,
                              public ITempFileOwner,
                              private z48PChunkCacheObserver {
public:
    // All that are installed, in the order of their list; null for one that cannot be used.
    using TRegions = z48std::vector<std::shared_ptr<CRegionFile>>;

    explicit TTilesDiskCache(CTempTilesFolder& folder);
    ~TTilesDiskCache() override;

    // The map's owner may be missing while nothing of the map is loaded. Nothing can be read without a layout.
    bool SetMapLoader(ITileStoreOwner* owner, const TZoneLayout& layout);
    // Takes up the tiles of the map: all that have been stored, and those of the region files of that version. To be
    // called again when the region files have changed. A region file that can't be read now is asked again later.
    bool Open(uint32_t mapId, uint32_t version, TRegions regions);

    // For region files: a view returns to more zones than are open, and must not ask the card for them each time.
    void AttachCaches(CCachedFileStream* tiles, CCachedFileStream* tables) override;
    TFilePart GetTileDataInfo(const TZoneLayout::TPlace& place) override;
    TFilePart GetRegionFileInfo(uint32_t region) override;
    bool IsTileCached(const TZoneLayout::TPlace& place) override { return bool(GetTileDataInfo(place)); }
    bool RenewTile(const TZoneLayout::TPlace& place) override;
    bool IsTileWanted(const TZoneLayout::TPlace& place) override;
    // One tile is written at a time. One that was not completed is dropped when the next begins or the files close.
    bool PrepareTileWrite(const TZoneLayout::TPlace& place) override;
    bool AddTileData(const TZoneLayout::TPlace& place, std::span<const uint8_t> data, bool last,
                     bool updateOnly) override;
    void CloseZoneFiles() override;

    size_t GetMemorySize() const;

    // Work on the files of the folder, no matter which maps are open.

    // What a map needs to be opened, and its coarsest tiles, from a region file of it.
    static bool HasRegionLevel0_Data(CRegionFile& region);
    static bool SaveRegionLevel0_Data(CTempTilesFolder& folder, CRegionFile& region);
    static void DeleteAllCacheFiles(CTempTilesFolder& folder);
    static void DeleteMapCacheFiles(CTempTilesFolder& folder, uint32_t mapId);
    // Tiles in files of older formats, and with them all that was stored beside them.
    static void PurgeOldCacheFiles(z48PWTextRef folder);

private:
    using TNode = z48PChunkCache::TNode;
    using TPlace = TZoneLayout::TPlace;

    struct TNewTile {
        TPlace place;
        int64_t begin = -1;  // in the zone's file; -1 while none is written
        int64_t size = 0;    // what has been written of it
    };

    // What went wrong with a zone, as the log tells it.
    enum EZoneError : int32_t {
        kNoMemory = 0,
        kRegionTable = 1,
        kOpenFile = 3,
        kReadTable = 4,
        kWriteTable = 8,
    };
    static bool Fail(const TPlace& place, EZoneError error);

    struct TRegionZone {
        uint32_t key;
        TZoneInfo::TRegionSlot slot;
    };
    bool TakeUpFiles();
    z48std::vector<TRegionZone> LoadRegionZones();
    bool AddRegionZone(const TRegionZone& zone);
    void RetryRegions();

    // The zone with the table of its tiles, or null. With create it has a file of its own afterwards.
    TZoneFile* OpenZone(const TPlace& place, TZoneInfo& zone, bool create);
    void LendFile(TTileId key, TZoneInfo& zone);
    bool LoadZone(const TPlace& place, TZoneInfo& zone, TZoneFile& file, bool create);
    // Answers whether no other file can have more of them.
    bool TakeRegionTiles(const TPlace& place, const TZoneInfo& zone, TZoneFile& file);
    bool OpenZoneFile(const TPlace& place, TZoneInfo& zone, TZoneFile& file, bool create);
    bool CreateTileTable(TZoneFile& file);
    bool ReadTileTable(const TPlace& place, TZoneFile& file);
    void CloseZone(TZoneInfo& zone);

    // Of a tile that could not be decoded. A tile that the server has sent takes the place of one in a region file
    // then.
    enum class ERenewal : uint8_t { HasCopy, Awaited, Done };
    ERenewal* FindRenewal(const TPlace& place);
    bool HasRenewals(TTileId zone) const;
    void NoteDamage(const TZoneFile& file, uint32_t tile);

    bool UpdateTile(const TZoneInfo& zone, TZoneFile& file, uint32_t tile);
    bool IsBeingWritten(TTileId zone) const { return m_newTile.begin >= 0 && zone == m_newTile.place.zone; }
    void DropNewTile();

    bool CanDeleteFile(uint32_t key, const TZoneInfo& zone) const;
    EAnswer OnTempFileDelete(z48PWTextRef path) override;

    // What the cache of the zones' files asks.
    bool CanEvictEntry(uint32_t key, const TZoneInfo& zone) override;
    void ReleaseEntry(TZoneInfo& zone) override;
    void OnFileDelete(uint32_t key) override;
    z48PStream* GetChunkStream(uint32_t key, TZoneInfo& zone, uint32_t tile) override;
    bool CommitChunk(uint32_t tile, TZoneInfo& zone, bool merge) override;

    CTempTilesFolder& m_folder;
    ITileStoreOwner* m_owner = nullptr;
    CCachedFileStream* m_tileChunks = nullptr;
    CCachedFileStream* m_tableChunks = nullptr;
    TZoneLayout m_layout;
    uint32_t m_mapId = 0;
    uint32_t m_version = 0;
    TRegions m_regions;
    z48std::vector<uint32_t> m_unreadRegions;
    z48PRetry m_retry;                // of those, or of all
    z48std::list<TZoneFile> m_files;  // few are open at once
    uint64_t m_uses = 0;
    TNewTile m_newTile;
    z48std::map<TTileId, ERenewal> m_renewals;
    z48PChunkCache m_zones;
};
