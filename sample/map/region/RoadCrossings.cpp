// Which links lie inside a junction. Whoever crosses a divided road passes two junctions in a row. As real maps tell
// that they are one, guidance tells one turn there.
#include <algorithm>

#include "sample/map/region/RoadSteps.h"

namespace {

// The streets of the carriageways that meet a link at one of its ends, where they pass it.
std::vector<int32_t> GetStreetsAcross(const SampleRegion& region, const SampleLink& link, int32_t junction) {
    std::vector<int32_t> streets;
    for (const int32_t index : region.junctions[junction].links) {
        const SampleLink& other = region.links[index];
        if (other.carriageway && other.street != link.street) streets.push_back(other.street);
    }
    return streets.size() > 1 ? streets : std::vector<int32_t>();
}

}  // namespace

void MarkCrossings(SampleRegion& region) {
    constexpr double kWidest = 25;  // metres from one carriageway to the other
    for (SampleLink& link : region.links) {
        if (!link.IsForCars() || link.roundabout || link.slipRoad || GetLengthInMetres(link.points) > kWidest) continue;
        const std::vector<int32_t> near = GetStreetsAcross(region, link, link.from);
        const std::vector<int32_t> far = GetStreetsAcross(region, link, link.to);
        link.isInJunction = std::ranges::find_first_of(near, far) != near.end();
    }
}
