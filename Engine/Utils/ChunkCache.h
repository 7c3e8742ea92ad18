// The zones of one map whose tiles are on the storage card, each with a file in the folder of temporary tiles.
//
// It knows which zones there are and which were used last. The number of its entries also bounds the number of files:
// when a new zone needs an entry and none is free, the one used longest ago that may go loses its file.
//
// Callers hold the scene's lock.
#pragma once

#include "Engine/Utils/TempTilesFolder.h"
#include "Engine/Utils/TileStore.h"
#include "Platform/IO/ChunkTable.h"

struct TZoneFile;

// What is known of a zone that has tiles.
struct TZoneInfo {
    static constexpr size_t kMostRegions = 20;

    struct TRegionSlot {
        uint32_t region = 0;  // in the list of installed maps
        uint32_t table = 0;   // see CRegionFile::ReadZone
    };
    z48std::vector<TRegionSlot> regions{};
    bool hasFile = false;  // of its own; it may turn out to be gone
    uint64_t number = 0;   // of that file, see TFilePart
    TZoneFile* open = nullptr;
};

// Whoever opens the files.
class z48PChunkCacheObserver {
public:
    virtual bool CanEvictEntry(uint32_t key, const TZoneInfo& zone) = 0;
    virtual void ReleaseEntry(TZoneInfo& zone) = 0;
    // Before the file of the zone is deleted.
    virtual void OnFileDelete(uint32_t key) = 0;

    // The file of the zone, which has one afterwards. Null when it can't be opened.
    virtual z48PStream* GetChunkStream(uint32_t key, TZoneInfo& zone, uint32_t tile) = 0;
    // The tile is complete.
    virtual bool CommitChunk(uint32_t tile, TZoneInfo& zone, bool merge) = 0;

protected:
    ~z48PChunkCacheObserver() = default;
};

class z48PChunkCache {
public:
    using TTable = z48PChunkTable<uint32_t, TZoneInfo>;
    using TNode = TTable::TEntry;

    z48PChunkCache(CTempTilesFolder& folder, z48PChunkCacheObserver& observer)
        : m_folder(folder), m_observer(observer) {}
    ~z48PChunkCache() { Close(true); }
    z48PChunkCache(const z48PChunkCache&) = delete;
    z48PChunkCache& operator=(const z48PChunkCache&) = delete;

    // See z48PChunkTable::Init.
    bool Init(uint32_t count, float load) { return m_table.Init(count, load); }
    const TTable& GetTable() const { return m_table; }

    // Takes up the files of the map, which is not 0. What is no file of any map is deleted.
    void Open(uint32_t mapId);
    // The files stay. With free the memory goes, too.
    void Close(bool free);
    uint32_t GetMapId() const { return m_mapId; }  // 0 when closed

    // The node of the zone. False when it is new, or when none could be had: then it is null.
    bool GetEntry(uint32_t key, TNode*& node);
    // The same for a zone that has a file. Null when there is no room for it.
    TNode* Register(uint32_t key);
    // What is known already, or null.
    TNode* Lookup(uint32_t key) { return m_table.Find(key); }
    // Frees the node, whose entry has been released.
    void Forget(TNode& node) { m_table.Remove(node); }

    z48PWString GetFileName(uint32_t key) const { return m_folder.GetFilePath(m_mapId, key, kExtension); }
    static bool ParseFileName(z48PWTextRef path, uint32_t& key, uint32_t& mapId) {
        return CTempTilesFolder::ParseFilePath(path, kExtension, mapId, key);
    }

    // Where the next tile of the zone would begin, or -1.
    int64_t GetWritePosition(uint32_t key, uint32_t tile);
    // Adds data at the end of the zone's file; the last part of a tile commits it.
    bool ChunkCacheAdd(uint32_t key, uint32_t tile, std::span<const uint8_t> data, bool commit, bool merge);

private:
    static constexpr char16_t kExtension[] = u"dat1";

    bool CanEvict(TNode& node);
    void DeleteEntryFile(TNode& node);
    z48PStream* OpenEnd(uint32_t key, uint32_t tile, TNode*& node);
    bool Write(z48PStream& stream, std::span<const uint8_t> data);

    CTempTilesFolder& m_folder;
    z48PChunkCacheObserver& m_observer;
    TTable m_table;
    uint32_t m_mapId = 0;
};
