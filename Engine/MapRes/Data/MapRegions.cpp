/*
 * Answers where the data of one map lie among the installed region files. The constructor keeps
 * the files of that map together with their places in the whole list, and every lookup runs over
 * this fixed selection. Composed links go through a cursor of the calling thread: GetUFHeaderRec
 * places it, the next and previous calls step it, and FindRegionPart reads the region from where
 * it stands. Traffic places need a SelectCountry by the same thread first.
 */
#include "Engine/MapRes/Data/MapRegions.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"

namespace {

// Without a record the header stays as it was.
bool TakeHeader(const TKeyedRecord* record, TUFHeaderRec& header) {
    if (record) header = {TTileId::FromWord(record->key), record->values[0], record->values[1], record->values[2]};
    return record != nullptr;
}

// The file does not tell where the ranges of its locations end: they reach to whatever comes next.
int64_t GetRangesEnd(const CRegionFile& file) {
    const CRegionFile::TDescriptor& places = file.GetDescriptor();
    int64_t end = file.GetHeader().GetEnd();
    // What begins before the location area cannot end it and is passed over. With the area at
    // 4000, tables at 1000, 6000 and 7000 and the file's end at 9000, the ranges reach to 6000.
    for (const int64_t begin : {places.zoneTable, places.keyedRecords, places.countries}) {
        if (begin >= places.locationArea) end = std::min(end, begin);
    }
    return end;
}

}  // namespace

CMapRegions::CMapRegions(CInstalledMapsList& list, uint32_t mapId) : m_list(list), m_mapId(mapId) {
    const auto regions = list.GetRegions();
    // Countries are taken from all regions of the list, whichever map they belong to, so each
    // carries its map's id.
    for (const auto& [region, record] : list.GetCountryRegions()) {
        m_countries.push_back({regions[region]->GetMapId(), record});
    }
    // The index counts the regions of other maps too, since it has to name a place in the whole
    // list.
    for (uint32_t i = 0; i < regions.size(); ++i) {
        if (regions[i]->GetMapId() == mapId) m_files.push_back({i, regions[i]});
    }
}

z48std::vector<TLocationRegion> CMapRegions::GetLocationRegions() {
    z48std::vector<TLocationRegion> found;
    for (const auto& [index, region] : m_files) {
        const CRegionFile& file = *region->file;
        const CRegionFile::TDescriptor& places = file.GetDescriptor();
        found.push_back(
            {index, places.locationTable, places.locationArea, GetRangesEnd(file), file.GetHeader().GetEnd()});
    }
    return found;
}

int32_t CMapRegions::GetRegionAt(const vec2i& position) {
    const auto file = std::ranges::find_if(m_files, [&](const TFile& any) { return any.region->Contains(position); });
    return file == m_files.end() ? -1 : static_cast<int32_t>(file->index);
}

bool CMapRegions::FindRegionPart(TMapDataTypes kind, TTileId tile, TRegionPart& part) {
    if (kind == TMapDataTypes::ComposedLinks) {
        // They lie in the file whose header of the tile was read last.
        TKeyedRecordCursor& cursor = m_threads.Get().composedLinks;
        const TKeyedRecord* record = cursor.Get();
        // A new search is made only when the cursor is not on this tile; otherwise a record
        // reached by stepping could be lost to another one with the same key.
        if (!record || record->key != tile.GetWord()) record = cursor.Find(m_keyedRecords, tile.GetWord());
        if (record) part = {.region = record->region};
        return record != nullptr;
    }
    // Null for other kinds, and for a thread that has not selected a country.
    const TFile* const file = kind == TMapDataTypes::TrafficPlaces ? m_threads.Get().trafficPlaces : nullptr;
    if (!file) return false;
    part = {file->index, file->region->file->GetDescriptor().countriesEnd, file->region->GetTrafficPlacesSize()};
    return true;
}

bool CMapRegions::SelectCountry(int32_t country) {
    const auto hasCountry = [&](const TFile& file) {
        const z48std::vector<TRegion::TZone>& zones = file.region->zones;
        return country == -1 || std::ranges::find(zones, country, &TRegion::TZone::country) != zones.end();
    };
    const auto file = std::ranges::find_if(m_files, hasCountry);
    if (file == m_files.end()) return false;
    // The pointer stays good because m_files does not change after the constructor. When no file
    // fits, the former selection is kept.
    m_threads.Get().trafficPlaces = &*file;
    return true;
}

// Composed links

bool CMapRegions::LoadKeyedRecords() {
    const auto load = [&] { return m_list.LoadKeyedRecords(m_keyedRecords, m_mapId); };
    return m_keyedRecordsRetry.Try(load, z48PRetry::kSecond);
}

bool CMapRegions::GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) {
    // Only this call repeats a failed load; stepping goes on with the records that are there.
    if (m_keyedRecordsRetry.IsPending() && m_keyedRecordsRetry.IsDue()) LoadKeyedRecords();
    return TakeHeader(m_threads.Get().composedLinks.Find(m_keyedRecords, tile.GetWord()), header);
}

bool CMapRegions::GetNextUFHeaderRec(TUFHeaderRec& header) {
    return TakeHeader(m_threads.Get().composedLinks.FindNext(), header);
}

bool CMapRegions::GetPreviousUFHeaderRec(TUFHeaderRec& header) {
    return TakeHeader(m_threads.Get().composedLinks.StepBack(), header);
}

// Administrative areas

std::optional<TInstalledCountry> CMapRegions::FindCountry(uint8_t country) {
    std::optional<TInstalledCountry> found;
    for (const TFile& file : m_files) {
        for (const TCountryRecord& record : file.region->countries) {
            // A country may be listed in several files; a later record wins only if it replaces
            // the one found so far.
            if (record.country != country || (found && !record.Replaces(found->record))) continue;
            found = {file.index, file.region->file->GetDescriptor().countries, record};
        }
    }
    return found;
}

// A group is the countries of one region file, and is known by that file's type code.
int32_t CMapRegions::GetLsdGroupIndex(int32_t group, uint8_t country, uint32_t& count) {
    count = 0;
    const auto file = std::ranges::find(m_files, group, [](const TFile& any) { return any.region->GetTypeCode(); });
    if (file == m_files.end()) return -1;
    int32_t first = -1;
    for (const TCountryRecord& record : file->region->countries) {
        // The areas counted before the country are its first index. With 5, 3 and 4 areas the
        // third country gets 8, and count ends at 12. For an unlisted country the answer is -1,
        // yet count still holds the total.
        if (record.country == country) first = z48Saturate<int32_t>(count);
        count = z48Saturate<uint32_t>(uint64_t{count} + record.areaCount);
    }
    return first;
}
