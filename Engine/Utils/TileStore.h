// Where the tiles of an open map are kept.
//
// Tiles that have come from the map server lie in files, one for each zone; a region file that the user has downloaded
// holds a whole piece of the map. The map database reads both through chunks in memory, see CCachedFileStream.
//
// Callers hold the scene's lock.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "Engine/Utils/OffboardCaches.h"

class CCachedFileStream;
class z48PStream;

// A stretch of a file.
struct TFilePart {
    z48PStream* file = nullptr;
    // Tells the file among all files of all maps, in 40 bits. A file that is replaced gets another number, or its
    // chunks are dropped.
    uint64_t number = 0;
    int64_t begin = 0;
    int64_t end = 0;          // nothing is read beyond it
    bool isOfRegion = false;  // of a tile: it lies in a region file, and not among those that the server has sent

    explicit operator bool() const { return file != nullptr; }

    static uint64_t NewNumber() {
        static std::atomic<uint64_t> last = 0;
        return ++last;
    }
};

class ITileStore {
public:
    virtual ~ITileStore() = default;

    // The memory through which the map reads tiles, and that for tables. A store may read through them, too.
    virtual void AttachCaches(CCachedFileStream* /*tiles*/, CCachedFileStream* /*tables*/) {}

    // The stored tile, which begins there; none when it is not in the store.
    virtual TFilePart GetTileDataInfo(const TZoneLayout::TPlace& place) = 0;
    // A region file by its index in the list of installed maps.
    virtual TFilePart GetRegionFileInfo(uint32_t region) = 0;
    virtual bool IsTileCached(const TZoneLayout::TPlace& place) = 0;
    // What is in the tile can't be decoded. It stays, as far as it can be read, until it has been stored once more.
    // False when that has been so: another one would be no better.
    virtual bool RenewTile(const TZoneLayout::TPlace&) { return false; }
    // Whether the tile is to be stored when it arrives.
    virtual bool IsTileWanted(const TZoneLayout::TPlace& place) { return !IsTileCached(place); }

    // A tile arrives in parts: first its place is prepared, the last part completes it. With updateOnly they are the
    // buildings of a tile that is there.
    virtual bool PrepareTileWrite(const TZoneLayout::TPlace& place) = 0;
    virtual bool AddTileData(const TZoneLayout::TPlace& place, std::span<const uint8_t> data, bool last,
                             bool updateOnly) = 0;
    // Everything lies in the files.
    virtual void CloseZoneFiles() = 0;
};

// What the store asks of its map. The quad-tree map loader implements it.
class ITileStoreOwner {
public:
    virtual ~ITileStoreOwner() = default;
    // Whether roads, areas or points of the tile are in memory.
    virtual bool IsTileLoaded(TTileId tile) = 0;
    // The stored tile goes away, and with it what was made of it.
    virtual void UnloadTile(TTileId tile) = 0;
    // Bytes of a file have changed that may have been read before; see CMapDB::InvalidateFileRange.
    virtual void OnFileChanged(uint64_t file, int64_t begin, int64_t end) = 0;
};
