// The one gate to the bytes of an open map.
//
// Whoever reads the map asks here for bytes at a place of one kind of data: the scene's tiles, labels, route
// calculation, positioning and the search. The bytes lie in the map's tile store; those used last are kept in memory.
//
// Any thread that has thread data may read. Each has a work buffer and a name of its own, made when it first asks: what
// an operation returns belongs to the calling thread and lives until that thread reads the next thing of its kind. The
// scene's lock is held for each read and must not be held by a thread that waits for a lock of C3DFile.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Engine/MapRes/MapBaseValues.h"
#include "Engine/MapRes/MapDataTypes.h"
#include "Engine/MapRes/StringDecoder.h"
#include "Engine/MapRes/TileId.h"
#include "Engine/QTMap/TileHeader.h"
#include "Engine/Utils/OffboardCaches.h"
#include "Platform/ThreadSync.h"

class CBaseWaypoint;
class CCachedFileStream;
class CInitMapData;
class CMultiFileLocations;
class TTilesDiskCache;

// What the map database asks of its map. The quad-tree map loader implements it.
class IMapDBOwner {
public:
    virtual ~IMapDBOwner() = default;

    virtual z48PMutex& GetSceneLock() = 0;
    // The header of a tile, which is loaded when need be. Null for a tile that the map does not have. Without sections
    // as long as the tile has not arrived.
    virtual const TTileHeader* GetTileHeader(TTileId tile) = 0;
    virtual recti GetTileRect(TTileId tile) const = 0;
    // A whole tile is in the store, or the buildings of one that was there.
    virtual void OnTileStored(TTileId tile, bool updateOnly) = 0;
    virtual TLanguageCode GetUserLanguage() const = 0;
};

// The names of an administrative area, by level: 0 is the state or what stands for it, 4 the quarter.
struct TAdminNames {
    static constexpr size_t kLevels = 5;

    uint8_t country = 0;  // row of the world map's country table
    uint8_t present = 0;  // bit n: level n has a name
    std::array<z48PWString, kLevels> names;
    uint32_t treeOffset = UINT32_MAX;  // the area in the map's administrative tree
};

class CMapDB : public z48PHeapObject {
public:
    // Answers of reads beside the number of bytes.
    static constexpr int32_t kNotArrived = 0;  // ask again later
    static constexpr int32_t kUnknown = -1;    // no such tile, kind or place

    CMapDB(IMapDBOwner& owner, std::unique_ptr<CMapBaseValues> baseValues);
    ~CMapDB();

    // The map's names come from the initialisation data. A map that fails keeps nothing.
    bool Init_Offbrd(uint32_t mapId, CInitMapData& init);
    // The second stream serves the tile tables of region files. Both are shared with the other maps.
    bool AttachCaches(CCachedFileStream* stream1, CCachedFileStream* stream2, TTilesDiskCache* tileStore);
    void Release();

    uint32_t GetMapId() const { return m_mapId; }
    const CMapBaseValues& GetMapBaseValues() const { return *m_pMBV; }
    const TZoneLayout& GetZoneLayout() const { return m_layout; }
    const CHuffman& GetRoadCodes() const { return m_roadCodes; }
    const CHuffman& GetNameCodes() const { return m_nameCodes; }
    bool LoadRoadCodes(z48PByteCursor from) { return m_roadCodes.Load(from); }
    bool LoadNameCodes(z48PByteCursor from) { return m_nameCodes.Load(from); }

    // Answers how many bytes were copied: all, fewer at the end of the data, or one of the answers above. Sections of a
    // tile are read by their positions in the map, everything else from the start of its kind. Without a tile the map
    // as a whole is meant.
    int32_t ReadMapData_Offbrd(TTileId tile, uint32_t position, std::span<uint8_t> to, TMapDataTypes kind);
    // Whole sections go into the calling thread's work buffer. Empty when it has not arrived or cannot be read.
    std::span<const uint8_t> ReadSection(TTileId tile, const TTileSection& section);

    bool IsTileCached(TTileId tile);
    // Parts of a tile as they arrive from the map server; the last one makes it visible.
    bool AddTileData_Offbrd(const TZoneLayout::TPlace& place, TTileId tile, std::span<const uint8_t> data, bool bLast,
                            bool bUpdateOnly);

    // A name at a position of the tile's strings, or of the location files when there is no tile. A name may begin with
    // a marked part, such as a short form: one gets either that part or what follows it. Empty when it cannot be read.
    enum class EMarkedPart : uint8_t { Only, Drop, KeepAll };
    z48PWTextRef ReadString_Offbrd(uint32_t position, TTileId tile, EMarkedPart markedPart, int32_t language = 0);
    // With its voice form, neither of them cut.
    TNameVariant ReadStringWithVoice(uint32_t position, TTileId tile, int32_t language = 0);
    std::span<const TNameVariant> ReadStringVariants(uint32_t position, TTileId tile);
    const CStringReader* GetStringReader() const { return m_strings.get(); }

    // Administrative areas, by the position of their record in the tile's administrative section. The texts are in the
    // language of the user, or the wordings that fit the search text.
    uint8_t GetAdminAreaCtry(uint32_t position, TTileId tile);
    bool GetAdminAreaNames(uint32_t position, TTileId tile, TAdminNames& names, z48PWTextRef searchText = {},
                           int32_t language = 0);

    // How many links meet at the ends of a link of that scheme.
    struct TConLinks {
        uint8_t first = 0;
        uint8_t second = 0;
    };
    static TConLinks GetConLinks(uint8_t scheme);

private:
    [[maybe_unused]] IMapDBOwner& m_owner;
    std::unique_ptr<CMapBaseValues> m_pMBV;
    TZoneLayout m_layout;
    std::unique_ptr<CStringReader> m_strings;
    CHuffman m_roadCodes;
    CHuffman m_nameCodes;
    uint32_t m_mapId = 0;
};
