// The sample map as it lies on a storage card: as a region file that the user has downloaded, and as the files of tiles
// that online mode keeps.
//
//     WriteFile(folder / "wallern.cmap", MakeRegionFile(map));
#pragma once

#include "Engine/Utils/OffboardCaches.h"
#include "sample/map/SampleMap.h"

class CMapDB;

struct RegionFileOptions {
    uint32_t mapVersion = 1;
    std::vector<TTileId> tiles{};  // all tiles of the map when there are none
    bool fullTables = false;       // with a place for each tile of a zone
    uint16_t format = 5;
    bool enciphered = false;
    int32_t id = 1;
    int32_t zoneId = 0;
    std::vector<uint8_t> countries{};  // that it touches; those of the region when there are none
};
std::string MakeRegionFile(const SampleMap& map, const RegionFileOptions& options = {});

// Two parts of such a file. That of the location files is to begin at the given place; their ranges end it.
struct StoredLocations {
    std::string files;
    std::string ranges;
};
StoredLocations WriteLocationArea(const SampleMap& map, uint32_t begin, int32_t group);
std::string WriteCountries(const SampleMap& map, const std::vector<uint8_t>& countries);

// Puts the region on a storage card, as the only map there: the sample card has the town so. Before the engine starts.
//
//     TestPhone phone;
//     InstallRegion(phone / "", MakeLargeRegion(100000));
inline constexpr char kInstalledRegion[] = "Data/Maps/Sample.cmap";
bool InstallRegion(const std::string& cardFolder, const SampleRegion& region, uint32_t mapVersion = 1);
// That after the map which lies there. A phone keeps tables of a map under its version, and would read another map of
// the same version with them.
uint32_t GetNextMapVersion(const std::string& cardFolder);

// Lets a map take all tiles, as they come from the map server.
bool FillTileCache(const SampleMap& map, CMapDB& database);
// One tile, in parts of that many bytes.
bool StoreTile(CMapDB& database, TTileId tile, const std::string& bytes, size_t partSize = SIZE_MAX);
