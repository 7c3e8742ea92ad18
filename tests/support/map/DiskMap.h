// The sample map as online mode has it open: a map database over the tile store, whose files lie in a folder.
//
//     DiskMap map(folder / "");
//     StoreTile(map.database, tile, map.files.GetTileBytes(tile));
//     EXPECT_EQ(map.ReadTile(tile), map.files.GetTileBytes(tile));
//
// The platform must run.
#pragma once

#include <set>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/Utils/CachedFileStream.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "sample/map/StoredMap.h"
#include "tests/support/map/OpenedMap.h"

class TestOnlineMode : public IOnlineMode {
public:
    bool IsConnectionAllowed() const override { return isAllowed; }
    int64_t GetTilesMaxBytes() const override { return limit; }
    bool GetTilesAutoCleanup() const override { return mayDelete; }
    void EndOnlineMode() override { isAllowed = false; }
    void NotifyOnlineModeFailed(TFailure reason) override { failures.push_back(reason); }

    bool isAllowed = true;
    int64_t limit = 0;
    bool mayDelete = true;
    std::vector<TFailure> failures;
};

class DiskMap : private IMapDBOwner, private ITileStoreOwner {
public:
    explicit DiskMap(const std::string& folder, const SampleMap& files = OpenedMap::GetSampleMap());

    const SampleMap& files;
    TestOnlineMode onlineMode;
    CTempTilesFolder folder;
    TTilesDiskCache store;
    CMapDB database;
    std::set<TTileId> loadedTiles;

    // Ends the use of all files and takes them up again, with these region files.
    void Reopen(const std::vector<std::string>& regionPaths = {}, uint32_t version = 1);
    // The whole tile; empty as long as it has not arrived.
    std::string ReadTile(TTileId tile);
    z48PMutex& GetSceneLock() override { return m_lock; }

private:
    const TTileHeader* GetTileHeader(TTileId) override { return nullptr; }
    void OnTileStored(TTileId, bool) override {}
    bool FindRegionPart(TMapDataTypes, TTileId, TRegionPart&) override { return false; }
    TLanguageCode GetUserLanguage() const override { return {}; }

    bool IsTileLoaded(TTileId tile) override { return loadedTiles.count(tile) != 0; }
    void UnloadTile(TTileId tile) override { loadedTiles.erase(tile); }
    void OnFileChanged(uint64_t file, int64_t begin, int64_t end) override {
        database.InvalidateFileRange(file, begin, end);
    }

    z48PMutex m_lock;
    CCachedFileStream m_stream;
};
