/*
 * Appends the region-wide data of a sample map to its in-memory store and answers the loader's
 * questions about regions, countries and tile requests from it. Construction writes the location
 * area, the country section and two link parts, and keeps the offsets at which they landed. Open
 * comes after that: it gives the loader the package, then the stores, then selects a location
 * file. RemoveTile and AddTile later change the store on behalf of the loader, under the scene
 * lock.
 */
#include "tests/support/map/MapReader.h"

#include "Engine/QTMap/Data/InitMapData.h"
#include "Platform/IO/MemStream.h"
#include "sample/map/StoredMap.h"

SampleMapScene::SampleMapScene(const SampleMap& files) : map(files) {
    AddLocations();
    AddCountries();
    map.AddRegionPart(TMapDataTypes::TrafficPlaces, files.trafficPlaces);
    map.AddRegionPart(TMapDataTypes::ComposedLinks, files.composedLinks);
    if (!caches.Resize(50, 10)) std::abort();
}

void SampleMapScene::AddLocations() {
    // The empty part is added just to learn the offset at which the next bytes will land, because
    // WriteLocationArea needs it before they exist. The second AddRegionPart starts at the same
    // offset and replaces this entry.
    map.AddRegionPart(TMapDataTypes::Region, "");
    const int64_t begin = map.regionParts[TMapDataTypes::Region].begin;
    const StoredLocations locations = WriteLocationArea(map.files, static_cast<uint32_t>(begin), 0);
    map.AddRegionPart(TMapDataTypes::Region, locations.files + locations.ranges);
    // With begin 1000, 300 bytes of files and 40 of ranges, the ranges start at 1300 and the end
    // is 1340.
    const int64_t ranges = begin + std::ssize(locations.files), end = ranges + std::ssize(locations.ranges);
    m_region = {0, begin, ranges, end, end};
}

void SampleMapScene::AddCountries() {
    std::vector<uint8_t> ids;
    for (const SampleMap::Country& country : map.files.countries) ids.push_back(country.id);
    map.AddRegionPart(TMapDataTypes::RegionAreaNames, WriteCountries(map.files, ids));
    const auto section = static_cast<uint32_t>(map.regionParts[TMapDataTypes::RegionAreaNames].begin);
    // Record offsets leave out the section's own offset, which is stored beside them. If the names
    // end at 120 and the records have 50 and 30 bytes, they begin at 120 and 170. The loop must
    // keep the order of the ids given to WriteCountries.
    auto begin = static_cast<uint32_t>(SampleMap::kCountryName + map.files.countryNames.size());
    for (const SampleMap::Country& country : map.files.countries) {
        const TCountryRecord record{.begin = begin,
                                    .size = static_cast<uint32_t>(country.record.size()),
                                    .headSize = country.headSize,
                                    .country = country.id,
                                    .value = 1,
                                    .level = SampleMap::kCountryLevel,
                                    .areaCount = country.rangeEntries,
                                    .name = static_cast<int32_t>(country.name),
                                    .place = map.files.region.area.GetCenter()};
        m_countries.push_back({0, section, record});
        m_listedCountries.push_back({map.files.region.mapId, record});
        begin += record.size;
    }
}

std::optional<TInstalledCountry> SampleMapScene::FindCountry(uint8_t country) {
    const auto found = std::ranges::find(m_countries, country, [](const auto& any) { return any.record.country; });
    return found == m_countries.end() ? std::nullopt : std::optional(*found);
}

int32_t SampleMapScene::GetLsdGroupIndex(int32_t, uint8_t country, uint32_t& count) {
    const std::vector<SampleMap::Country>& countries = map.files.countries;
    // The count is the total over the countries, set even when -1 is returned. It relies on
    // consecutive entries and a list that is not empty: with 3 entries from 0 and 2 from 3, it is
    // 5.
    count = countries.back().firstRangeEntry + countries.back().rangeEntries;
    const auto found = std::ranges::find(countries, country, &SampleMap::Country::id);
    return found == countries.end() ? -1 : static_cast<int32_t>(found->firstRangeEntry);
}

size_t SampleMapScene::RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts, ETileUse) {
    if (mapId != map.files.region.mapId) std::abort();
    // Tiles are taken from the front and the rest is not noted. With serverTakes 2, a request for
    // five tiles records two and returns 2.
    tiles = tiles.first(std::min(tiles.size(), serverTakes));
    requested.insert(requested.end(), tiles.begin(), tiles.end());
    return tiles.size();
}

bool SampleMapScene::GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) {
    const auto at = map.files.composedHeaders.find(tile);
    if (at == map.files.composedHeaders.end()) return false;
    header = {tile, at->second.recordBase, at->second.linkBase, at->second.info};
    return true;
}

void SampleMapScene::Open(CQTMapLoader& reader) {
    const std::string bytes = map.files.GetPackage();
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    CInitMapData package;
    if (!package.Load(stream) || !reader.InitLoader_Offbrd(map.files.region.mapId, package)) std::abort();
    reader.SetStores(map, this);
    IMapLocationFiles& locations = *reader.GetLocationFiles();
    if (!locations.Load(IMapLocationFiles::kAnyCountry, nullptr) || !locations.Select(0)) std::abort();
}

void SampleMapScene::RemoveTile(CQTMapLoader& reader, TTileId tile) {
    // One lock spans both steps, so another holder of it cannot find the tile gone from the store
    // but still loaded.
    z48PMutexLock lock(GetSceneLock());
    map.RemoveTile(tile);
    reader.UnloadTile(tile);
}

bool SampleMapScene::AddTile(CQTMapLoader& reader, TTileId tile) {
    z48PMutexLock lock(GetSceneLock());
    return StoreTile(reader.GetMapDBReader(), tile, map.files.GetTileBytes(tile), 1000);
}
