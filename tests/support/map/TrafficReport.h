// What happens on the roads of a sample map, as the map server tells it.
#pragma once

#include <span>

#include "sample/map/SampleMap.h"

// Concerns the road that is nearest to the place, and what else of its street is as near as the reach.
struct TrafficReport {
    vec2i place{};
    double reach = 0;       // metres
    uint8_t speedLeft = 0;  // percent; 0 for a closure
    std::u16string text{};
};

// The answer to a request for traffic, in one piece, which takes the place of all that was known.
std::string MakeTraffic(const SampleMap& map, std::span<const TrafficReport> reports);
