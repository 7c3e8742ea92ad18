// The one gate to the bytes of an open map.
//
// Whoever reads the map asks here for bytes at a place of one kind of data: the scene's tiles, labels, route
// calculation, positioning and the search. The bytes lie in the map's tile store; those used last are kept in memory.
//
// Any thread that has thread data may read, several at once. Each has buffers of its own: what an operation returns
// belongs to the calling thread and lives until that thread calls the same operation again. The scene's lock is held
// inside, so that locks of the callers come before it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "Engine/MapRes/Data/AdminArea.h"
#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Engine/MapRes/Data/StringDecoder.h"
#include "Engine/MapRes/Data/ThreadStates.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Engine/QTMap/Data/TileHeader.h"
#include "Engine/Utils/TileStore.h"

class CCachedFileStream;
class CClientCityList;

// Data of a map that lie in one of its region files.
struct TRegionPart {
    uint32_t region = UINT32_MAX;  // in the list of installed maps
    int64_t begin = 0;             // in its file
    int64_t size = INT64_MAX;
    uint32_t position = 0;  // by which the first byte is asked for
};

// What the map database asks of its map and of the scene around it. The quad-tree map loader implements it.
class IMapDBOwner {
public:
    virtual ~IMapDBOwner() = default;

    virtual z48PMutex& GetSceneLock() = 0;
    // The header of a tile, which is loaded when need be. Null for a tile that the map does not have; one without
    // sections as long as the tile has not arrived.
    virtual const TTileHeader* GetTileHeader(TTileId tile) = 0;
    // A whole tile is in the store, or the buildings of one that was there.
    virtual void OnTileStored(TTileId tile, bool updateOnly) = 0;
    // Composed links for a tile, places of traffic messages in the region that is selected for them, and the sections
    // of the location file that is selected for the search. False when there are none.
    virtual bool FindRegionPart(TMapDataTypes kind, TTileId tile, TRegionPart& part) = 0;
    virtual TLanguageCode GetUserLanguage() const = 0;
};

class CMapDB : public z48PHeapObject {
public:
    // Answers of reads beside the number of bytes.
    static constexpr int32_t kNotArrived = 0;  // ask again later
    static constexpr int32_t kUnknown = -1;    // no such tile, kind or place

    CMapDB(IMapDBOwner& owner, const CMapBaseValues& baseValues);
    ~CMapDB();

    // The string section of the map may be empty; a damaged one leaves the map without names.
    bool Init_Offbrd(uint32_t mapId, std::span<const uint8_t> strings);
    // The second stream serves the tile tables of region files. Both are shared with the other maps.
    void AttachCaches(CCachedFileStream* stream1, CCachedFileStream* stream2, ITileStore* tileStore);

    uint32_t GetMapId() const { return m_mapId; }
    const CMapBaseValues& GetMapBaseValues() const { return m_baseValues; }
    const TZoneLayout& GetZoneLayout() const { return m_layout; }
    // The codes for numbers and points of links, and for the words of the location search.
    const CHuffman& GetRoadCodes() const { return m_roadCodes; }
    const CHuffman& GetNameCodes() const { return m_nameCodes; }
    bool LoadRoadCodes(z48PByteCursor from) { return m_roadCodes.Load(from); }
    bool LoadNameCodes(z48PByteCursor from) { return m_nameCodes.Load(from); }

    // Answers how many bytes were copied: all, fewer at the end of the data, or one of the answers above. Sections of a
    // tile are read by their positions in the map (see TTileHeader), and so are the strings of location files;
    // everything else from its beginning. Without a tile the map as a whole is meant.
    int32_t ReadMapData_Offbrd(TTileId tile, uint32_t position, std::span<uint8_t> to, TMapDataTypes kind);
    int32_t ReadRegionData(uint32_t region, int64_t offset, std::span<uint8_t> to, TMapDataTypes kind);
    // A whole section, in the calling thread's work buffer. Empty when it has not arrived or cannot be read; larger
    // ones than the map has announced are refused.
    std::span<const uint8_t> ReadSection(TTileId tile, const TTileSection& section, bool* isAwaited = nullptr);
    uint32_t GetTileWorkBufSize() const { return m_largestSection; }

    // Tiles as they arrive from the map server: their place, then their bytes in parts.
    bool ReadResponseTileId(z48PByteCursor& from, TTileId& tile);
    bool AddTileData_Offbrd(TTileId tile, std::span<const uint8_t> data, bool bLast, bool bUpdateOnly);
    bool IsTileCached(TTileId tile);
    // See ITileStore.
    bool RenewTile(TTileId tile);
    bool IsTileWanted(TTileId tile);
    // In a region file, where it stays. What has come from the server may be deleted at any time.
    bool IsTileInstalled(TTileId tile);
    void FlushCaches();
    // The tile store has changed bytes of a file, or replaced it.
    void InvalidateFileRange(uint64_t file, int64_t begin, int64_t end);

    // A name at a position of the tile's strings, or of the location files when there is no tile. A name may begin with
    // a marked part, such as a short form: one gets either that part or what follows it. In the language that serves
    // the user best, or in one of the map's (see CMapLanguagesList). Empty when it cannot be read.
    enum class EMarkedPart : uint8_t { Only, Drop };
    z48PWTextRef ReadString_Offbrd(uint32_t position, TTileId tile, EMarkedPart markedPart, int32_t language = 0);
    // With its voice form, and as it is stored.
    TNameVariant ReadStringWithVoice(uint32_t position, TTileId tile, int32_t language = 0);
    // In all languages, the default one first. None when it cannot be read.
    std::span<const TNameVariant> ReadStringVariants(uint32_t position, TTileId tile);
    // The form of a name in which it is searched.
    static void NormalizeName(z48PWStringBase& name, bool keepPairs);
    // The cities that the tiles have told so far.
    CClientCityList& GetCities() { return *m_cities; }
    // Null when the map has no names.
    const CStringReader* GetStringReader() const { return m_strings.get(); }
    TLanguageCode GetWantedLanguage(int32_t language) const;

    // The wording of a name that a search text fits: one that begins with it or, where words are not parted by blanks
    // and after a leading "\r", one that holds it anywhere. The text is in the form of NormalizeName. Without fromStart
    // any wording may hold it, and the flag tells afterwards whether one does. Otherwise the wording for the language
    // is answered. Receives the number of the wording's language.
    z48PWTextRef ReadStringMatching(z48PWTextRef searchText, int32_t language, bool& fromStart, int32_t* found,
                                    uint32_t position, TTileId tile);
    // The first wording that holds the text or, without found, the one for the user if it does. Null when there is
    // none.
    z48PWTextRef FindNameVariant(z48PWTextRef text, int32_t* found, uint32_t position, TTileId tile);

    // Administrative areas, by the position of their record in the tile's administrative section.
    bool ReadAdminArea(uint32_t position, TTileId tile, TAdminArea& area);
    uint8_t GetAdminAreaCtry(uint32_t position, TTileId tile);
    // In the language of the user, or the wordings that fit the search text.
    bool GetAdminAreaNames(uint32_t position, TTileId tile, TAdminNames& names, z48PWTextRef searchText = {},
                           int32_t language = 0);
    // All in one text.
    bool GetAdminAreaName(uint32_t position, TTileId tile, const TAdminTextForm& form, z48PWStringBase& text,
                          TAdminTextSource* source = nullptr);
    // A name at a place of a region file. With a search text it is the wording that fits; for the language 1 all
    // wordings are answered, parted by "|".
    bool ReadAdmString(uint32_t region, int64_t offset, z48PWStringBase& text, z48PWTextRef searchText = {},
                       int32_t language = 0);

    // How many links meet at the ends of a link of that scheme.
    struct TConLinks {
        uint8_t first = 0;
        uint8_t second = 0;
    };
    static TConLinks GetConLinks(uint8_t scheme);

    // A thread other than the engine's has done its work with the map.
    void ReleaseThread() { m_threads.Release(); }

private:
    // What each thread has of its own.
    struct TThread {
        CMemBuffer section;
        CMemBuffer encodedName;
        CDecodedName name;
    };

    // With room for the longest name.
    std::span<uint8_t> GetNameBuffer();
    z48PWTextRef ChooseMatching(std::span<const TNameVariant> variants, z48PWTextRef searchText, int32_t language,
                                bool& fromStart, int32_t* found) const;
    int32_t ReadTile(TTileId tile, uint32_t position, std::span<uint8_t> to, TMapDataTypes kind);

    IMapDBOwner& m_owner;
    const CMapBaseValues m_baseValues;
    TZoneLayout m_layout;
    uint32_t m_largestSection = 0;
    uint32_t m_mapId = 0;
    CHuffman m_roadCodes;
    CHuffman m_nameCodes;
    std::unique_ptr<CStringReader> m_strings;
    std::unique_ptr<CClientCityList> m_cities;

    CCachedFileStream* m_stream1 = nullptr;
    CCachedFileStream* m_stream2 = nullptr;
    ITileStore* m_tileStore = nullptr;
    CThreadStates<TThread> m_threads;
};
