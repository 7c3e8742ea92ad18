// Makes a map of a region: its tiles, and the package with which the map server opens it.
//
//     const SampleMap map(GetSampleRegion());
//     for (const auto& [id, tile] : map.tiles) store.Add(id, map.GetTileBytes(id));
//
// Each kind of data has one writer, the functions below, and each writer a source file of its own. They run one after
// another over the whole region and fill their sections of all tiles. They run three times: first the map learns which
// names there are, then, with the names in their places, which numbers; everything but that is forgotten.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Engine/MapRes/Data/TileId.h"
#include "sample/map/NameCoder.h"
#include "sample/map/SampleRegion.h"
#include "sample/map/SymbolCoder.h"

struct SampleTile {
    // Sections, empty where the tile has none.
    std::string upperRoads;
    std::string areas;
    std::string buildings;  // in their place on the finest level
    std::string nodes;
    std::string roads;
    std::string administrative;
    std::string names;
    uint32_t roadInfo = 0;  // how the records of the roads are laid out

    // In the order of a tile's header.
    enum ESection { Names, Areas, UpperRoads, Nodes, Administrative, Roads, SectionCount };
    std::array<const std::string*, SectionCount> GetSections() const {
        return {&names, buildings.empty() ? &areas : &buildings, &upperRoads, &nodes, &administrative, &roads};
    }
    // Where they begin in the map as a whole; names and records are known by their positions.
    std::array<uint32_t, SectionCount> positions{};

    // Where names and districts lie in their sections.
    std::map<SampleName, uint32_t> namePlaces;
    std::map<int32_t, uint32_t> districtPlaces;
};

class SampleMap {
public:
    // Of every region that does not ask for more.
    static constexpr uint32_t kFinestLevel = SampleRegion::kLeastDepth;

    // A test may have a writer of its own for what it needs besides.
    explicit SampleMap(const SampleRegion& region, const std::function<void(SampleMap&)>& writer = {});

    const SampleRegion& region;
    std::map<TTileId, SampleTile> tiles;  // of all levels
    SymbolCoder roadCodes;                // for the points and numbers of roads
    SymbolCoder wordCodes;                // for the words of the location search

    // What the map announces, so that its readers can make their buffers once. The writers raise them.
    struct Limits {
        size_t routeRecord = 2048;  // or block of connections
        size_t locationRecord = 1024;
        size_t indexWord = 64;
        size_t areaPoints = 4096;
        size_t linkPoints = 1000;
        size_t composedLinks = 100;
    } limits;

    // What the region file of the map holds beside the tiles.
    std::string trafficPlaces;
    std::string composedLinks;
    struct LocationFile {
        std::string bytes;
        std::string ranges;  // which of its records lie in each district
    };
    std::vector<LocationFile> locationFiles;

    // The region's countries: their names, and for each its record with the tree of its districts.
    static constexpr uint32_t kCountryName = 1 + 255 * 8;  // in the section of countries, behind the longest table
    static constexpr uint8_t kCountryLevel = 2;
    static constexpr uint8_t kMunicipalityFlags = 0x5A;
    struct Country {
        uint8_t id = 0;
        std::string record;
        uint16_t headSize = 0;
        uint32_t name = 0;             // its place in the section
        uint32_t firstRangeEntry = 0;  // its own; those of its districts follow
        uint32_t rangeEntries = 0;
    };
    std::string countryNames;
    std::vector<Country> countries;
    std::vector<uint32_t> treeOffsets;   // by district
    std::vector<uint32_t> rangeEntries;  // the same

    // Where each link of the region has its record.
    struct LinkPlace {
        TTileId tile;
        uint32_t record = 0;  // behind the first record of the tile
    };
    std::vector<LinkPlace> linkPlaces;

    // The same for the records of points on the finest level, from the beginning of their section.
    std::vector<LinkPlace> pointPlaces;
    // Nodes that only the search needs: postcodes, districts without a settlement of their name, numbered streets.
    struct SearchNode {
        SamplePoint point;
        int32_t street = -1;
        LinkPlace place{};
    };
    std::vector<SearchNode> searchNodes;
    // By street of the region.
    struct Street {
        std::vector<int32_t> links;
        vec2i middle;             // where the search has it
        bool isNumbered = false;  // one of the nodes above
    };
    std::vector<Street> streets;
    // By link, the forbidden turns from it and to it.
    std::vector<std::vector<const SampleForbiddenTurn*>> turnsOfLinks;

    // Links of the two top layers without junctions between, which route calculation takes in one step.
    struct ComposedLink {
        TTileId tile;
        uint32_t record = 0;
        std::vector<int32_t> links;  // from its start to its end; the first one runs that way
    };
    static constexpr uint32_t kComposedLevelsUp = 2;  // from the finest
    std::vector<ComposedLink> composed;
    std::vector<int32_t> composedOfLink;  // -1 for none
    // By tile: where its records and the lists of their links begin, and how the records are laid out.
    struct ComposedHeader {
        TTileId tile;
        uint32_t recordBase = 0;
        uint32_t linkBase = 0;
        uint32_t info = 0;
    };
    std::map<TTileId, ComposedHeader> composedHeaders;

    // The tiles of level 0, which may reach far beyond the region.
    recti GetGrid() const;
    uint32_t GetLevelsBelow(uint32_t level) const { return region.finestLevel - level; }
    // The finest tiles, counted row by row.
    uint32_t GetCell(TTileId tile) const;
    recti GetTileRect(TTileId tile) const;
    TTileId GetTileAt(const vec2i& position, uint32_t level) const;
    // Of a piece of a line that crosses no edge. Its ends may lie on the edges of the tile.
    TTileId GetTileBetween(const vec2i& from, const vec2i& to, uint32_t level) const;
    // The tile of the finest level that a link belongs to.
    TTileId GetTileOfLink(const SampleLink& link) const;
    // The tile that keeps the names and districts of this one: its parent on the finest level, otherwise itself.
    SampleTile& GetNameTile(TTileId tile);

    // These answer where the name or the district lies in the section of the tile, and add it when it is new.
    uint32_t AddName(SampleTile& tile, const SampleName& name);
    uint32_t AddDistrict(SampleTile& tile, int32_t district);

    std::string EncodeName(const SampleName& name);

    // A tile as the map server sends it and the tile store keeps it. Where there is nothing it is an empty one.
    std::string GetTileBytes(TTileId tile) const;

    // The parts of the package, and the package as it is kept for opening the map.
    std::string GetBaseValues() const;
    CMapBaseValues ReadBaseValues() const;  // the same, as the engine reads them
    std::string GetNameSection() const { return m_names.GetSection(); }
    std::string GetMapInfo() const;
    std::string GetPackage() const;

private:
    void Write(const std::function<void(SampleMap&)>& writer);
    void PlaceSections();
    uint32_t GetLargest(SampleTile::ESection section) const;

    NameCoder m_names;
};

// The writers.

// Every link on the finest level, with its shape, names, houses and signs. It always tells the numbers of connections
// (not a scheme), their directions and their tile steps, so that a record does not depend on where others lie.
void WriteRoads(SampleMap& map);
// The name of a link's street as the map writes it: its number comes first, "1A24,Autobahn A24".
SampleName GetStreetName(const SampleRegion& region, const SampleLink& link);
// The houses of a link that has some, as its record holds them.
std::string WriteHouses(const SampleLink& link);
// What route calculation needs of a link. The attributes tell the ways that are open and to whom, and whether there are
// manoeuvres.
uint32_t GetRoadLength(const SampleLink& link);  // in metres
uint16_t GetRoadAttributes(const SampleRegion& region, int32_t link);
uint16_t GetRoadAttributes(const SampleLink& link, bool hasManoeuvres);
// What follows the length of a ferry; empty for other links.
std::string WriteFerryValues(const SampleLink& link);
// What is forbidden on a link, or on the way from it or to it.
struct SampleManoeuvre {
    uint16_t word = 0;
    int32_t otherLink = -1;  // of a turn
    uint32_t value = 0;      // of a condition
    std::optional<SampleTimes> times{};
};
std::vector<SampleManoeuvre> GetManoeuvres(const SampleMap& map, int32_t link);
// Their part of a record, empty for none.
std::string WriteManoeuvres(const std::vector<SampleManoeuvre>& manoeuvres);
// What a block of connections tells of one; the other link's place counts for a turn only.
uint32_t GetManoeuvreTarget(const SampleManoeuvre& manoeuvre, TTileId tile, const SampleMap::LinkPlace& other);
// The signs of a link and then its lanes, as its record has them.
struct StoredSign {
    SampleName exitNumber, roadNumber, text;
    int32_t target = -1;
};
std::vector<StoredSign> GetStoredSigns(const SampleRegion& region, const SampleLink& link);
// A link's block of the connection area, when all records have their places.
std::string WriteConnections(const SampleMap& map, int32_t link);
// A neighbouring tile in four bits: its column, then its row, each 1 for the next and 2 for the one before.
uint32_t GetTileStep(TTileId from, TTileId to);
// The lines of the more important links on the levels above.
void WriteUpperRoads(SampleMap& map);

void WriteAreas(SampleMap& map);
// On the finest level: a model of the town's church, and the ground plans of all others.
void WriteBuildings(SampleMap& map);
// What the package tells of them.
std::string WriteBuildingSection(const SampleRegion& region);
void WriteNodes(SampleMap& map);
uint8_t GetSubCategory(const SamplePoint& point);  // 0 for none
// The record of a district; those above it are in the tile already.
std::string WriteDistrict(SampleMap& map, SampleTile& tile, int32_t district);
// As the map counts them: the country is 0.
uint32_t GetAdminLevel(SampleDistrict::ELevel level);
// Before all that refers to districts.
void WriteAdminTree(SampleMap& map);
std::string WriteCountryHead(const SampleRegion& region, uint8_t country, uint32_t areas = 0,
                             std::optional<uint32_t> name = {});

// The location search, the places of traffic messages, and the long stretches of road that route calculation takes in
// one step.
void FindSearchNodes(SampleMap& map);  // once, before all
void WriteLocationFiles(SampleMap& map);
void WriteTrafficPlaces(SampleMap& map);
bool HasComposedLink(const SampleLink& link);
void FindComposedLinks(SampleMap& map);  // before the roads are written
void WriteComposedLinks(SampleMap& map);
