// What the search without a network finds in a region, on its way into the location files.
#pragma once

#include "sample/map/SampleMap.h"

struct SampleLocation {
    // The records of a file are ordered by these.
    enum EClass : uint8_t { Area, Other, Postcode, NumberedStreet, LinkedStreet, ImportantPoi, SimplePoi, ClassCount };

    EClass locationClass = Area;
    const SampleName* name = nullptr;
    int32_t district = 0;
    vec2i position{};
    std::vector<uint32_t> cells{};  // in their order; only a numbered street has more than one
    // A point of the region or a node of the map, with where its record lies; or a street with its links.
    const SamplePoint* point = nullptr;
    SampleMap::LinkPlace node{};
    const std::vector<int32_t>* links = nullptr;
    uint32_t offset = 0;  // of its record in its file

    bool IsPoi() const { return locationClass >= ImportantPoi; }
};

// When the roads and the nodes have their places.
std::vector<SampleLocation> ListLocations(const SampleMap& map);
// Its texts are added to those of its file.
std::string WriteLocation(SampleMap& map, const SampleLocation& location, SampleTile& strings);

// The words of the locations of one file: the table of their places, and each word with the list of its locations.
struct SampleWordIndex {
    std::string table;
    std::string entries;
};
SampleWordIndex WriteWordIndex(SampleMap& map, const std::vector<SampleLocation>& locations);
