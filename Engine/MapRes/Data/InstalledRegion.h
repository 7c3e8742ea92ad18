// A region of a map that the user has downloaded, as the list of installed maps knows it: what it is called, the area
// that it covers and its countries.
#pragma once

#include <array>
#include <memory>

#include "Engine/Utils/RegionFile.h"
#include "Platform/Geometry/Envelope.h"

// What a region file tells of a country.
struct TCountryRecord {
    static constexpr int32_t kNotGiven = -1;

    uint32_t begin = 0;  // of its record, in the section of countries; its administrative areas follow the head
    uint32_t size = 0;
    uint16_t headSize = 0;
    uint8_t country = 0;  // row of the world map's table
    uint8_t value = 0;    // 0: not to be used
    uint8_t level = 0;
    uint8_t areaFlags = 0;
    uint32_t areaCount = 0;    // with the country itself
    int32_t name = kNotGiven;  // where it lies in the section of countries
    std::array<int32_t, 5> values = {kNotGiven, kNotGiven, kNotGiven, kNotGiven, kNotGiven};
    vec2i place;

    // Of two records of one country the first counts, but not when its region only touches the country.
    bool Replaces(const TCountryRecord& other) const { return other.value == 0 && value != 0; }
};

struct TRegion {
    // What is drawn of it in the list of maps.
    struct TZone {
        uint8_t country = 0;
        z48std::vector<vec2i> outline;  // its first point is repeated at the end
        recti box;
    };

    std::shared_ptr<CRegionFile> file;
    int64_t fileSize = 0;  // by which a file that was replaced is known
    z48PWString name;
    z48std::vector<uint8_t> mapCountries;  // that the map lists
    z48std::vector<TZone> zones;
    recti box;
    z48std::vector<TCountryRecord> countries;

    uint32_t GetMapId() const { return file->GetDescriptor().mapId; }
    uint32_t GetMapVersion() const { return file->GetDescriptor().mapVersion; }
    int32_t GetTypeCode() const { return file->GetHeader().zoneId; }
    // What follows the countries: the places of traffic messages.
    int64_t GetTrafficPlacesSize() const { return file->GetHeader().GetEnd() - file->GetDescriptor().countriesEnd; }
    bool Contains(const vec2i& position) const;

    // From an open file.
    bool Load();

private:
    bool LoadArea();
    bool LoadRegionCountries();
};
