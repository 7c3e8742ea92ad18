// How route calculation, positioning and the search read an open map. The quad-tree map loader implements it.
//
// Each of their threads says when it begins and when it ends (AttachThread); between, it has tiles, buffers and a list
// of collected tiles of its own. What an operation returns belongs to the calling thread and lives until that thread
// calls the same operation again. The scene's lock is taken inside: locks of the caller come before it.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/MapRes/Data/MapDB.h"

class CBaseWaypoint;
class CInstalledMapsList;
class IMapLocationFiles;
struct TAdminData;

// The header of the composed links of one tile: stretches of many links that route calculation takes in one step.
struct TUFHeaderRec {
    TTileId tile;
    uint32_t recordBase = UINT32_MAX;  // where their records begin in the map
    uint32_t linkBase = UINT32_MAX;    // added to the positions of their links
    uint32_t info = UINT32_MAX;  // bits 0-1: bytes of a record's first field less 1; above: their connections' place

    bool IsPresent() const { return tile.IsValid(); }
};

// A tile as the search sees it.
struct TSearchSysTileData {
    enum TTileType : uint8_t { UpperRoads, Nodes, Roads, Strings, Administrative };

    bool valid = false;  // the tile is there
    bool finestLevel = false;
    recti rect;
    TTileHeader header;

    const TTileSection& GetSection(TTileType type) const;
    uint32_t GetOffset(TTileType type) const { return GetSection(type).position; }
    uint32_t GetSize(TTileType type) const { return GetSection(type).size; }
    uint32_t GetInfo() const { return header.roadInfo; }  // of the roads
};

class IReader {
public:
    enum TReadMapError : int32_t {
        Success = 0,
        Failure = 1,   // the data are damaged or cannot be read
        NoResult = 2,  // the record does not fit what was asked for
        NotThere = 3,  // has not arrived, or the end of the data
    };

    virtual ~IReader() = default;

    // A thread other than the engine's begins or ends its work. The numbers are chunks of map files kept in memory.
    virtual bool AttachThread(uint32_t fileChunks, uint32_t regionChunks, bool attach) = 0;

    // The map.
    virtual uint32_t GetMapId() const = 0;
    virtual const CMapBaseValues& GetMapBaseValues() const = 0;
    virtual int32_t GetDataSupplier() const = 0;  // 0 to 15
    virtual int32_t GetDataVersion() const = 0;
    virtual bool IsPositionInMap(const vec2i& position) = 0;
    // The trees for numbers and points of links, and for the words of the location index.
    virtual const CHuffman& GetRoadCodes() const = 0;
    virtual const CHuffman& GetNameCodes() const = 0;

    // Tiles. They come from the map server as they are needed: one that is not there may be there later.
    virtual TTileId GetTileIdAt(const vec2i& position, uint32_t level) = 0;
    virtual bool IsTileAvailable(TTileId tile) = 0;
    virtual bool IsTileAvailableAt(const vec2i& position, uint32_t level) = 0;
    virtual TSearchSysTileData GetSearchSysTileData(TTileId tile) = 0;
    // The tiles of the finest level that meet the rectangle. With request, those that are missing are asked for; with
    // add, the list keeps what it has. False when the map could not be searched.
    struct TCollect {
        bool request = false;
        bool add = false;
        bool parentLevel = true;  // with those one level above, while the map comes from the server
    };
    virtual void ClearVisibleTiles() = 0;
    virtual bool CollectVisibleTiles(const recti& rect, const TCollect& how) = 0;
    virtual std::span<const TTileId> GetVisibleTiles() = 0;

    // Bytes, by position as CMapDB::ReadMapData_Offbrd takes it. The span ends where the data do.
    virtual TReadMapError ReadMapData(std::span<uint8_t>& to, uint32_t position, TMapDataTypes kind, TTileId tile) = 0;

    // Composed links. A tile may have several headers; the next and the previous one are those of the same tile.
    virtual bool GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) = 0;
    virtual bool GetNextUFHeaderRec(TUFHeaderRec& header) = 0;
    virtual bool GetPreviousUFHeaderRec(TUFHeaderRec& header) = 0;
    virtual CMapDB::TConLinks GetConLinks(uint8_t scheme) const = 0;

    // Names. Without a tile the position is one of the location files.
    virtual z48PWTextRef ReadString(uint32_t position, TTileId tile) = 0;
    virtual TNameVariant ReadStringWithVoice(uint32_t position, TTileId tile) = 0;
    // The wording that a search text fits, and the first one that holds a text; see CMapDB.
    virtual z48PWTextRef ReadStringMatching(z48PWTextRef searchText, int32_t language, bool& fromStart, int32_t* found,
                                            uint32_t position, TTileId tile) = 0;
    virtual z48PWTextRef FindNameVariant(z48PWTextRef text, int32_t* found, uint32_t position, TTileId tile) = 0;

    // Administrative areas of tiles; see CMapDB.
    virtual uint8_t GetAdminAreaCtry(uint32_t position, TTileId tile) = 0;
    virtual bool GetAdminAreaNames(uint32_t position, TTileId tile, TAdminNames& names, z48PWTextRef searchText,
                                   int32_t language) = 0;
    virtual bool GetAdminAreaName(uint32_t position, TTileId tile, const TAdminTextForm& form, z48PWStringBase& text,
                                  TAdminTextSource* source) = 0;
    // Nothing is known in a tile without areas.
    struct TAdminTreePlace {
        uint32_t regionKey = UINT32_MAX;  // its country, as TAdminData has it; none where that is not installed
        uint32_t offset = UINT32_MAX;
        uint8_t type = 0;  // see TAdminArea; from bit 3 on the level of an installed country
    };
    virtual bool GetAdminTreeOff(uint32_t position, TTileId tile, TAdminTreePlace& place) = 0;
    virtual void GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) = 0;

    // Administrative areas of the installed regions; see CAdminTree. The countries of all maps are counted, and known
    // by their rows in the table of the world map.
    virtual int32_t GetRegionCount() = 0;
    virtual bool ReadRegionCountry(int32_t region, TAdminData& country, bool withNames, z48PWStringBase* label) = 0;
    // Of this map's own countries. The row of the area's, -1 when there is none.
    virtual int32_t GetRegionOfAdmin(const TAdminData& area) = 0;
    virtual bool ReadAdminRecord(uint8_t country, uint32_t offset, TAdminData& area, uint32_t& recordLength,
                                 bool withName, z48PWStringBase* secondName) = 0;
    virtual bool GetAdminPath(uint8_t country, uint32_t offset, z48PWStringBase& path, int32_t language) = 0;
    // Where a country's part begins in a table of the location search, and how many entries the table has.
    virtual int32_t GetLsdGroupIndex(int32_t group, uint8_t country, uint32_t& count) = 0;
    virtual bool SelectCountry(int32_t trafficCountry) = 0;
    // Of the country that the calling thread has selected.
    virtual uint32_t GetTrafficPlacesSize() = 0;
    virtual CInstalledMapsList* GetInstalledMapsList() = 0;
    // The list and the selection of the calling thread.
    virtual IMapLocationFiles* GetLocationFiles() = 0;
};
