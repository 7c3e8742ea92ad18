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
#include "sample/map/MapBytes.h"
#include "sample/map/NameCoder.h"
#include "sample/map/SampleRegion.h"

struct SampleTile {
    // Sections, empty where the tile has none.
    std::string upperRoads;
    std::string areas;
    std::string nodes;
    std::string roads;
    std::string administrative;
    std::string names;
    uint32_t roadInfo = 0;  // how the records of the roads are laid out

    // Where names and districts lie in their sections.
    std::map<SampleName, uint32_t> namePlaces;
    std::map<int32_t, uint32_t> districtPlaces;
};

class SampleMap {
public:
    static constexpr uint32_t kFinestLevel = 6;

    // A test may have a writer of its own for what it needs besides.
    explicit SampleMap(const SampleRegion& region, const std::function<void(SampleMap&)>& writer = {});

    const SampleRegion& region;
    std::map<TTileId, SampleTile> tiles;  // of all levels
    SymbolCoder roadCodes;                // for the points and numbers of roads
    SymbolCoder wordCodes;                // for the words of the location search

    // What the region file of the map holds beside the tiles.
    std::string locationFile;
    std::string trafficPlaces;
    std::string composedLinks;
    // The region's country: its name, and its record with the tree of its districts.
    static constexpr uint32_t kCountryName = 1 + 255 * 8;  // in the section of countries, behind the longest table
    static constexpr uint8_t kMunicipalityFlags = 0x5A;
    std::string countryName;
    std::string countryRecord;
    std::vector<uint32_t> treeOffsets;  // by district

    // Where each link of the region has its record.
    struct LinkPlace {
        TTileId tile;
        uint32_t record = 0;  // behind the first record of the tile
    };
    std::vector<LinkPlace> linkPlaces;

    // Motorways without junctions between, which route calculation takes in one step.
    struct ComposedLink {
        static constexpr uint32_t kRecordSize = 24;

        TTileId tile;
        uint32_t record = 0;
        std::vector<int32_t> links;  // from its start to its end
    };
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

    recti GetTileRect(TTileId tile) const;
    TTileId GetTileAt(const vec2i& position, uint32_t level) const;
    // The tile of the finest level that a link belongs to.
    TTileId GetTileOfLink(const SampleLink& link) const;
    // The tile that keeps the names and districts of this one: its parent on the finest level, otherwise itself.
    SampleTile& GetNameTile(TTileId tile);

    // These answer where the name or the district lies in the section of the tile, and add it when it is new.
    uint32_t AddName(SampleTile& tile, const SampleName& name);
    uint32_t AddDistrict(SampleTile& tile, int32_t district);

    std::string EncodeName(const SampleName& name) { return m_names.Encode(name); }

    // A tile as the map server sends it and the tile store keeps it. Where there is nothing it is an empty one.
    std::string GetTileBytes(TTileId tile) const;
    // Where a section of a tile begins in the map; names and records are known by their positions.
    static uint32_t GetSectionPosition(TTileId tile, uint32_t section);

    // The parts of the package, and the package as it is kept for opening the map.
    std::string GetBaseValues() const;
    CMapBaseValues ReadBaseValues() const;  // the same, as the engine reads them
    std::string GetNameSection() const { return m_names.GetSection(); }
    std::string GetMapInfo() const;
    std::string GetPackage() const;

private:
    void Write(const std::function<void(SampleMap&)>& writer);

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
// What route calculation needs of a link. Its layer is 0 for the roads that lead farthest, up to 3. The attributes tell
// the ways that are open and to whom, and whether there are manoeuvres.
uint8_t GetRoadLayer(const SampleLink& link);
uint32_t GetRoadLength(const SampleLink& link);  // in metres
uint16_t GetRoadAttributes(const SampleRegion& region, int32_t link);
// Of one link: the manoeuvres in its record (empty when it has none), and, when all records have their places, its
// block of the connection area.
std::string WriteManoeuvres(const SampleMap& map, int32_t link);
std::string WriteConnections(const SampleMap& map, int32_t link);
// A neighbouring tile in four bits: its column, then its row, each 1 for the next and 2 for the one before.
uint32_t GetTileStep(TTileId from, TTileId to);
// The lines of the more important links on the levels above.
void WriteUpperRoads(SampleMap& map);

void WriteAreas(SampleMap& map);
void WriteNodes(SampleMap& map);
// The record of a district; those above it are in the tile already.
std::string WriteDistrict(SampleMap& map, SampleTile& tile, int32_t district);
// As the map counts them: the country is 0.
uint32_t GetAdminLevel(SampleDistrict::ELevel level);
// Before all that refers to districts.
void WriteAdminTree(SampleMap& map);
std::string WriteCountryHead(const SampleRegion& region, uint8_t country, std::optional<uint32_t> name = {});

// The location search, the places of traffic messages, and the long stretches of road that route calculation takes in
// one step.
void WriteLocationFile(SampleMap& map);
void WriteTrafficPlaces(SampleMap& map);
bool HasComposedLink(const SampleLink& link);
void FindComposedLinks(SampleMap& map);  // before the roads are written
void WriteComposedLinks(SampleMap& map);
