// What searches must find, by a plain scan of a region's table.
#pragma once

#include <functional>
#include <span>

#include "SearchSys/inc/Location/LocationData.h"
#include "sample/map/SampleRegion.h"

// A street, a town or a point of interest.
struct NamedPlace {
    std::u16string name;
    std::u16string town;  // empty for a town
    vec2i position;
    uint8_t kind = LocationKind::kLink;
    int32_t street = -1;
};
std::vector<NamedPlace> ListNamedPlaces(const SampleRegion& region);
// Its place in the list, -1 when it is not there. Any part of a street of that name in that town is that street.
int32_t FindRank(const NamedPlace& place, std::span<const TLocationData> results);

// The name without house number, side of the route, areas and further lines.
std::u16string GetPlainName(const TLocationData& result);
// On a plane around the first place.
double GetMetresBetween(const vec2i& a, const vec2i& b);
// Negative for a place to the right of the line.
double GetMetresLeftOf(std::span<const vec2i> line, const vec2i& place);
std::vector<const SamplePoint*> ListNearestPois(const SampleRegion& region, const vec2i& place,
                                                const std::function<bool(const SamplePoint&)>& isWanted);
std::vector<int32_t> ListHouseNumbers(const SampleHouses& houses);

// Ways to type a name.
std::u16string ToLowerCase(const std::u16string& text);
std::u16string WithoutAccents(const std::u16string& text);
std::u16string CutWordsAfter(const std::u16string& text, size_t letters);
