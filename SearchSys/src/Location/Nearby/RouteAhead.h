// The part of a route along which is searched. It is a copy: guidance may calculate the route anew meanwhile.
#pragma once

#include <optional>

#include "SearchSys/src/Common/MapRecords.h"

class CRoutingEngine;

struct TLinkAhead {
    // A waypoint, where the route uses only a part of the link.
    struct TCut {
        vec2i place;  // map-relative
        int32_t segment = 0;
    };

    TLinkRef link;
    int32_t length = 0;  // metres
    uint8_t roadClass = 0;
    bool isAgainstLink = false;
    // In the order of the link's points.
    std::optional<TCut> start{};
    std::optional<TCut> end{};
};

// In the order of travel.
using TRouteAhead = z48std::vector<TLinkAhead>;

// From that link of the path on, -1 for its start, and for so many metres, -1 for all. Empty without a route.
TRouteAhead GetRouteAhead(const CRoutingEngine& routing, int32_t fromLink, int32_t metres);
