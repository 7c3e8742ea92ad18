/*
 * Answers questions about a region's districts, streets and links, and measures lines in metres.
 * The district lookups climb the chain of parents, and links find their neighbours through the
 * lists of their junctions. FinishRoads changes the region in place, cutting links before it marks
 * crossings and assigns layers and lanes.
 */
#include "sample/map/SampleRegion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "sample/map/region/RoadSteps.h"

// The topmost ancestor's country counts. The index must be valid: only the two lookups below
// accept -1.
SampleCountry SampleRegion::GetCountryOf(int32_t district) const {
    while (districts[district].parent >= 0) district = districts[district].parent;
    return GetCountry(districts[district].country);
}

int32_t SampleRegion::GetMunicipality(int32_t district) const {
    while (district >= 0 && districts[district].level != SampleDistrict::Municipality)
        district = districts[district].parent;
    return district;
}

std::u16string SampleRegion::GetPostcode(int32_t district) const {
    while (district >= 0 && districts[district].postcode.empty()) district = districts[district].parent;
    return district < 0 ? u"" : districts[district].postcode;
}

int32_t SampleRegion::FindStreet(const std::u16string& germanName) const {
    const auto at = std::find_if(streets.begin(), streets.end(),
                                 [&](const SampleStreet& street) { return street.name.german == germanName; });
    return at == streets.end() ? -1 : static_cast<int32_t>(at - streets.begin());
}

std::vector<int32_t> SampleRegion::GetConnections(int32_t link, bool atEnd) const {
    std::vector<int32_t> connections;
    for (const int32_t other : junctions[atEnd ? links[link].to : links[link].from].links) {
        // Those that begin and end there are listed twice.
        if (other != link && std::find(connections.begin(), connections.end(), other) == connections.end()) {
            // Keeps the order of the junction's list, which a sorted set would lose.
            connections.push_back(other);
        }
    }
    return connections;
}

// Units are 1e-5 degrees; eastward ones shrink with the cosine of the mean latitude. At 60
// degrees, 100 units are 111.32 m northward but 55.66 m eastward.
vec2d GetWayInMetres(const vec2i& from, const vec2i& to) {
    constexpr double kRadiansPerUnit = std::numbers::pi / 180 / 1e5;
    const double latitude = (from.y + to.y) / 2.0 * kRadiansPerUnit;
    return vec2d((to.x - from.x) * std::cos(latitude), to.y - from.y) * SampleRegion::kMetresPerUnit.y;
}

double GetLengthInMetres(const std::vector<vec2i>& line) {
    double length = 0;
    for (size_t i = 1; i < line.size(); ++i) length += GetWayInMetres(line[i - 1], line[i]).GetLength();
    return length;
}

uint8_t GetRoadLayer(const SampleLink& link) {
    // Indexed by EClass, so it needs an entry for each class in that order: LocalRoad is 4 and
    // gives 2.
    static constexpr uint8_t kLayersOfClasses[] = {0, 1, 1, 2, 2, 3, 3, 3, 3, 2, 2};
    return link.layer.value_or(kLayersOfClasses[link.roadClass]);
}

void FinishRoads(SampleRegion& region) {
    CutLinks(region);
    MarkCrossings(region);
    AssignLayers(region);
    AssignLanes(region);
}

void LayGround(SampleRegion& region) {
    const recti& area = region.area;
    // The corners run counter-clockwise from the south-west.
    region.areas.push_back(
        {SampleArea::Ground, {}, {area.GetMin(), {area.maxX, area.minY}, area.GetMax(), area.GetMinXMaxY()}});
}
