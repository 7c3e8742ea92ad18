// Reads one map for route calculation, positioning and the search: its links, places and locations.
//
// All but guidance share one object for each map. Any thread may read, several at once: each has buffers of its own,
// and what an operation finds is copied into the caller's record. An operation that reads again and again does so into
// the same record, which keeps its memory. Threads other than the engine's call ReleaseThread when they have done.
//
// Places that come in and go out are map-relative, see MapRecords.h, unless an operation says something else. Positions
// of names and administrative areas are as the map's reader takes them, in the tile that MakeGridTileId answers.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "Engine/MapRes/Data/ThreadStates.h"
#include "Engine/QTMap/Data/Reader.h"
#include "SearchSys/src/Common/ClosedMap.h"
#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Common/RouteRecord.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"

class IUIString;

class C3DFile : public z48PHeapObject {
public:
    using TReadMapError = IReader::TReadMapError;

    // The object of a map, which is made for the first who asks. Each call takes one DeleteInstance.
    static C3DFile* GetInstance(uint32_t mapId);
    static void DeleteInstance(C3DFile* file, uint32_t mapId);
    // The map closes, and its reader goes. Who still has the object can't read until it gets another one.
    static void OnMapClosed(uint32_t mapId);

    explicit C3DFile(uint32_t mapId) : m_mapId(mapId) {}

    // Takes the frame of the reader's map, or that of the world without a reader. No other thread may be reading.
    bool Init(IReader* reader, IUIString* uiString);
    // Null while the map is closed.
    IReader* GetReader() const { return m_reader; }
    IUIString* GetUIString() const { return m_uiString; }
    // A text of the user interface; empty without a table of them.
    z48PWString GetStringUI(int32_t id) const;
    bool IsInitialised() const { return m_initialised; }
    void ReleaseThread() { m_threads.Release(); }

    uint32_t GetMapId() const { return m_mapId; }
    // In absolute map units.
    const recti& GetFrame() const { return m_frame; }
    vec2i ToAbsolute(const vec2i& place) const { return {m_frame.minX + place.x, m_frame.maxY - place.y}; }
    recti ToAbsolute(const recti& box) const { return {ToAbsolute(box.GetMin()), ToAbsolute(box.GetMax())}; }
    vec2i ToMapRelative(const vec2i& place) const { return {place.x - m_frame.minX, m_frame.maxY - place.y}; }
    recti ToMapRelative(const recti& box) const { return {ToMapRelative(box.GetMin()), ToMapRelative(box.GetMax())}; }
    const CWGS84Utils& GetDistances() const { return m_distances; }
    void SetLatitudeFactor(double factor) { m_distances.SetLatitudeFactor(factor); }

    // Names for a search are read in that script, as TLanguageCode has it; 0 for any. For the calling thread.
    void SetScript(int32_t script) { m_threads.Get().script = script; }

    // Tiles.
    bool IsTileAvailable(TTileId tile) const { return GetMap().IsTileAvailable(tile); }
    // Whether the finest tile at a place, in absolute map units, is there.
    bool IsPointTileAvailable(const vec2i& place) const;
    bool SelectCountry(uint32_t trafficCountry) { return GetMap().SelectCountry(trafficCountry); }
    // The tile that keeps the names and districts of a finer one.
    TTileId MakeGridTileId(TTileId tile) const;
    // The tile on whose level the composed links of a finer one lie.
    TTileId MakeRoutingTileId(TTileId tile) const;
    // The finest tile that lies so many columns and rows into one of the level of the composed links.
    TTileId ExpandTileId(TTileId routingTile, uint32_t column, uint32_t row) const;
    // Places of the location search are finest tiles, counted row by row. The centre is in absolute map units.
    TTileId GetGridTileIdOfIndex(uint32_t index) const;
    vec2i GetTileCentre(uint32_t index) const;
    // In tiles, counting both; UINT32_MAX for tiles of different levels.
    static uint32_t GetTileDistance(TTileId a, TTileId b, bool euclid);
    // INT32_MAX for tiles of different levels.
    int32_t GetTileDistanceKm(TTileId a, TTileId b) const;
    // A square that reaches so many metres to each side, as far as it lies on the map.
    recti GetSearchBox(const vec2i& place, int32_t radius) const;
    recti GetSearchBoxFromMeters(const vec2i& metres, int32_t radius) const;

    // Routes. A link whose tile is not there is read with success and marked as not available.
    bool ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link);
    class CRouteReader;
    // The links that a composed one is made of, from its start to its end.
    bool ReadUFComposedData(const TLinkRef& composed, z48std::vector<TLinkRef>& links);
    // The places of traffic messages, of the country that has been selected. False when there is no such one.
    bool ReadTmcRecord(uint32_t index, TLinkTmcRecord& record);
    uint32_t GetTmcRecordCount();

    // Drawing and guidance. The flags are of ELinkRead.
    TReadMapError ReadLinkDraw(const TLinkRef& link, uint16_t flags, TLinkAllData& data,
                               TLocAddressRecord* address = nullptr);
    TReadMapError GetLinkDrawPoints(const TLinkRef& link, z48std::vector<vec2i>& points, uint8_t* roadClass = nullptr);
    bool GetLinkDrawAttribute(const TLinkRef& link, TLinkAllData& data);
    // Everything that guidance needs when it is to be full, otherwise no texts and signs.
    TReadMapError GetLinkDrawData(const TLinkRef& link, TLinkAllData& data, bool full);

    // The nearest objects.
    // Adds every segment near a position, once for each direction in which it may be travelled; with bothWays for both.
    // The tiles that are searched reach the further the less precise the position is (0 to 255 and more).
    bool FindNearestLinksForNavigation(const vec2i& place, uint32_t imprecision, bool bothWays,
                                       z48std::vector<TLinkMapMatchInfo>& links);
    // A segment of a link, travelled in one direction. The tile is that of the link's names.
    TLinkMapMatchInfo MakeMatch(const TLinkAllData& link, TTileId nameTile, int32_t segment, bool forward) const;
    // The area of the nearest link or town. Without one the answer is true and the area has no region. The search ends
    // early, with false, when it is cancelled; it goes on far from all roads when it is to be extended.
    bool FindNearestArea(const vec2i& place, TNearestArea& area, const std::atomic<bool>& cancel, bool extend);
    // The same for an absolute place, with the area's record in the tree of its country. False also when that country
    // is not installed.
    bool FindNearestAdmin(const vec2i& place, TAdminData& area, const std::atomic<bool>& cancel, bool extend);
    // A link that must have a certain name is searched for in a smaller area.
    struct TNearestQuery {
        TMatchType type = TMatchType::LinkAndNode;
        uint16_t flags = kRLT_POINTS;  // that the link found is read with
        z48PWTextRef name{};           // null for any
        ETraveller traveller = ETraveller::Anyone;
        int32_t reach = INT32_MAX;  // metres, where that is less than a search without a name has
        const TLinkSet* except = nullptr;
        TLinkRef link{};  // only that one, whatever else is asked; none for any
    };
    bool FindNearestMapObjects(const vec2i& place, const TNearestQuery& query, TNearestObjects& found);

    // The names of an administrative area and of those above it: "[Altstadt; Wallern; ; Waadt; Schweiz]".
    bool GetAdminAreaName(uint32_t position, TTileId tile, z48PWStringBase& name, z48PWTextRef searchText,
                          int32_t language, TAdminTextSource* source = nullptr);
    // The same in the texts of a waypoint. Those of levels that the area does not have stay as they are.
    bool GetWaypointAdminAreaName(uint32_t position, TTileId tile, CBaseWaypoint& waypoint,
                                  z48PWTextRef searchText = {}, int32_t language = 0);

    // The location search. It runs on the location file that is selected in the map.

    // The entries of the index whose words are the given one, or begin with it. All for an empty word; to the end of
    // the index when it is to be so.
    bool SearchLocIndexTable(z48PWTextRef word, TLocIndexRange& range, bool exact, bool toEnd);
    // What a record tells, with a text for whoever searches. NotThere while its tile is missing, NoResult when it does
    // not fit the search. Matches: whether the name holds the searched text.
    TReadMapError ReadLocationData(uint32_t location, const TLocationQuery& query, TLocRecord& record, bool& matches);
    // The link of a street where the house number lies that is searched for; none when there is no such link.
    bool LinkAddressCheck(uint32_t location, std::span<const TLocationSearchToken> tokens, TLinkRef& link);
    TReadMapError FillAddressRecord(const TLinkRef& link, TLocAddressRecord& address,
                                    std::span<const TLocationSearchToken> tokens);
    void MatchHouseNumber(const TLinkAllData& link, TLocAddressRecord& address,
                          std::span<const TLocationSearchToken> tokens) const;
    // Whether the name holds all words. Strict ones may only follow what is no letter or digit.
    static bool CheckNameTokens(z48PWTextRef name, std::span<const TLocationSearchToken> tokens, bool strict);

    // Points and named links of one tile. They are added to the list, up to the capacity. False for a damaged tile.
    bool GetTilePOIs(TTileId tile, const TPoiFilter& filter, size_t capacity, z48std::vector<TPoiStruct>& found);
    bool GetTileLinks(TTileId tile, std::span<const TLocationSearchToken> tokens, size_t capacity,
                      z48std::vector<TPoiStruct>& found);
    bool GetTilePOIsAlongLink(TTileId tile, const TPoiSearchLinkData& line, size_t capacity,
                              z48std::vector<TPoiStructLink>& found);
    // The nearest to a place first.
    void SortTilesByDistance(const vec2i& place, std::span<TTileId> tiles) const;
    // See 3DFileWalks.h.
    class CLinkWalk;
    class CNodeWalk;
    class CTileRings;

private:
    // What an operation needs to know of a tile before it reads links there.
    struct TRoads {
        TTileId tile;
        TRouteLayout layout{0};
        TTileSection section;
        vec2i origin;  // of the points: its north-west corner
        TTileId nameTile;
        uint32_t names = TTileSection::kNone;  // positions of its sections
        uint32_t administrative = TTileSection::kNone;
        std::span<const uint8_t> records;  // when the whole section has been read: from the first record on
    };
    // The record that begins a chain of links, for all of them that are read one after another.
    struct TChain {
        uint32_t offset = TLinkRef::kNone;
        TRouteRecord record;
        TChainData data;
        z48std::vector<vec2i> points;
    };
    struct TThread {
        CMemBuffer record;
        CMemBuffer chainRecord;
        TChain chain;
        CMemBuffer connections;
        CMemBuffer section;
        CMemBuffer location;
        TLinkAllData link;
        z48PAString word;  // of the location index
        int32_t script = 0;
    };
    class CAreaSearch;
    struct TNearestLink;
    class CLocationStream;
    struct TLocationStreet;
    struct TLocationTexts;

    // Everything is read through it. One that is closed has nothing that can be read.
    IReader& GetMap() const {
        IReader* const reader = m_reader;
        return reader ? *reader : GetClosedMap();
    }
    const CMapBaseValues& GetValues() const { return GetMap().GetMapBaseValues(); }
    TTileId GetLevelTile(TTileId tile, TMapDataTypes levelOf) const;
    // The size of the tiles on the finest level, and how many lie side by side.
    struct TGrid {
        int32_t tileSize = 1;
        uint32_t columns = 1;
    };
    TGrid GetGrid() const;

    // Up to size bytes in the buffer; none when they cannot be read.
    std::span<const uint8_t> Read(CMemBuffer& buffer, size_t size, uint32_t position, TMapDataTypes kind, TTileId tile,
                                  TReadMapError* error = nullptr);
    static uint32_t ToPosition(uint32_t section, uint32_t offset) {
        return section == TTileSection::kNone || offset == UINT32_MAX ? TTileSection::kNone : section + offset;
    }
    TReadMapError OpenTile(TTileId tile, TSearchSysTileData& data) const;
    // NoResult for a tile without roads.
    TReadMapError OpenRoads(TTileId tile, TRoads& roads) const;
    void FindNames(TRoads& roads) const;
    z48PByteCursor GetRecord(const TRoads& roads, uint32_t record, size_t size, CMemBuffer& buffer);

    bool ReadLinkRoute(const TRoads& roads, TLinkRoutingData& data);
    bool ReadComposedLink(TLinkRoutingData& data);
    // What has been fetched begins with the header's first record; the rest is read from the map.
    bool ReadUFRutData(const TUFHeaderRec& header, TLinkRoutingData& data, std::span<const uint8_t> fetched = {});

    // False for a damaged record. The cursor stands behind it, or has failed where its end cannot be told.
    bool ReadLink(const TRoads& roads, uint32_t offset, z48PByteCursor& from, uint16_t flags, TLinkAllData& data,
                  TLocAddressRecord* address);
    bool ReadRutDataFromMaster(const TRoads& roads, uint32_t master, TChain& chain);
    bool TakeChainPart(const TRoads& roads, const TChain& chain, const TRouteRecord& link, TChainPart part,
                       uint16_t flags, TLinkAllData& data);
    bool ReadSigns(const TRoads& roads, z48PByteCursor& from, const TRouteRecord& record, uint16_t flags,
                   TLinkAllData& data);
    void ReadName(uint32_t position, TTileId tile, bool forVoice, z48PWStringBase& text, z48PAStringBase& voice);
    void ReadAddressRecord(const TRoads& roads, const THouseNumbers& houses, TLocAddressRecord& address);

    // How far that many metres reach, in map units.
    int32_t GetRadius(int32_t metres) const;
    // In metres, from a place that has been converted to them.
    int32_t GetDistanceM(const vec2i& metres, const vec2i& a, const vec2i& b) const;
    void AddSegment(const TLinkAllData& link, TTileId nameTile, uint8_t roadClass, int32_t segment, bool bothWays,
                    z48std::vector<TLinkMapMatchInfo>& links) const;
    bool SearchNearestLink(const vec2i& metres, const TNearestQuery& query, TNearestLink& nearest);
    bool FindNearestSegment(const vec2i& metres, const TLinkRef& link, TNearestLink& nearest);
    bool FindNearestLink(const vec2i& place, const TNearestQuery& query, TNearestObjects& found);
    bool FindNearestNode(const vec2i& place, TMatchType type, TNearestObjects& found);
    void ReadNodeName(const TNodeAllData& node, TTileId nameTile, z48PWStringBase& name);

    uint32_t GetLocationIndexSize() const;
    uint32_t GetLocationStringBase() const;
    bool CompareIndexWord(const z48PAStringBase& wanted, uint32_t entry, bool exact, int32_t& order);
    bool FindAlongLine(const TPoiSearchLinkData& line, TPoiStructLink& poi) const;
    TReadMapError ReadLocationPoint(CLocationStream& from, const TLocationQuery& query, TLocRecord& record,
                                    TLocationTexts& texts);
    TReadMapError ReadLocationStreet(CLocationStream& from, uint8_t first, TLocRecord& record, TLocationTexts& texts);
    bool ReadLocationName(const TLocationQuery& query, const TLocationTexts& texts, TLocRecord& record, bool& matches,
                          int32_t& language);
    bool AddLocationAreas(const TLocationQuery& query, const TLocationTexts& texts, TLocRecord& record,
                          int32_t language);
    void AddLocationAlternatives(const TLocationTexts& texts, TLocRecord& record);

    const uint32_t m_mapId;
    std::atomic<IReader*> m_reader = nullptr;
    IUIString* m_uiString = nullptr;
    bool m_initialised = false;
    recti m_frame;
    CWGS84Utils m_distances;
    CThreadStates<TThread> m_threads;
};
