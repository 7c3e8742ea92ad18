// What a routing engine answers about its route.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector3.h"
#include "SearchSys/src/Routing/PathLink.h"

struct TTurnInfo {
    z48PVector3<float> position;  // absolute x, 0, absolute y
    bool isSkipped = false;       // a start or an arrival
    int32_t link = -1;            // of the path
};

// Where waypoints lie on a path link. Start and end are those of its road, whichever way it is travelled: what lies
// before the one and behind the other is no part of the route.
struct TLinkWaypoints {
    static constexpr int32_t kNone = INT32_MAX;
    static constexpr int32_t kNotApplicable = INT32_MIN + 1;

    struct TCut {
        int32_t segment = kNone;  // of the road, on which the point lies
        vec2i point{INT32_MAX, INT32_MAX};
        int16_t height = INT16_MAX;

        bool IsSet() const { return segment != kNone && segment != kNotApplicable; }
    };

    TCut start;
    TCut end;

    // Not for an index outside the route, nor for the second of the two path links that a leg on one road link has.
    bool IsApplicable() const { return start.segment != kNotApplicable; }
};

enum class ERouteDescription : uint32_t {
    Summary = 0,       // "Fastest route 4.20 km (6 min 5 s)", up to the next waypoint; for the index -1 of all of it
    Road = 1,          // "Continue for 850 m on Seestrasse"
    RoadWithTime = 2,  // "Continue for 850 m (1 min 2 s) on Seestrasse"
    Lanes = 3,         // "Use the left lane"
    Signpost = 4,      // "(12) [A7, E45] Nord"
};

// A link is not worth taking when it reaches far beyond a distance, of which so much is left where it begins.
inline bool ReachesTooFar(const TLinkPathData& link, int64_t left, int32_t distance) {
    const auto rest = static_cast<float>(left);
    const float ofLink = rest / static_cast<float>(link.distance), ofAll = rest / static_cast<float>(distance);
    return (ofLink < 0.1f && ofAll > 0.6f) || (ofLink < 0.01f && ofAll > 0.02f);
}

// A leg that begins and ends on one road link has two path links of it. The first is the one where a leg begins.
inline bool IsLegOnOneLink(const TLinkPathData& first, const TLinkPathData& next) {
    return next.link == first.link && next.IsAgainstLink() == first.IsAgainstLink() &&
           next.waypoint != TWaypointMatchData::kNoNumber && next.waypoint != first.waypoint;
}
