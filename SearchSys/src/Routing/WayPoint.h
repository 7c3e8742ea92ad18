// A waypoint of a route: a place, and where it lies on the road network.
#pragma once

#include <cstdint>

#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"

// Places are map-relative, distances metres along the matched link.
struct TWaypointMatchData {
    static constexpr int16_t kNoNumber = INT16_MAX;

    TLinkRef link;  // none: there is no road, or its tile has not arrived
    vec2i ownPosition;
    vec2i matchedPosition;  // the nearest point of the link
    int32_t segment = -1;   // of the link, on which that lies
    float bearing = 0;      // of the segment, in degrees from 0 to 360
    double distanceToStart = 0;
    double distanceToEnd = 0;
    double linkLength = 1;  // never 0: shares of it are reckoned
    int16_t ownHeight = 0;  // above the map's plane, in the scene
    int16_t matchedHeight = 0;
    bool routingPossible = false;  // a route may begin or end here
    int16_t number = kNoNumber;    // along the route

    // A route that has led to the one has led to the other.
    bool IsSamePlaceAs(const TWaypointMatchData& other) const {
        return link.IsValid() && link == other.link && matchedPosition == other.matchedPosition;
    }
};

struct TWayPoint : CBaseWaypoint {
    TWayPoint() = default;
    explicit TWayPoint(const CBaseWaypoint& place) : CBaseWaypoint(place) {}

    TWaypointMatchData match;
};
