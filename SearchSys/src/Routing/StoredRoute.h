// The last route that was calculated, kept for whoever asks for the same one again and for recalculations on the way.
// It outlives its engine. Only one engine at a time stores or takes a route.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Envelope.h"
#include "Platform/Time/Time.h"
#include "SearchSys/src/Routing/PRWaypoints.h"
#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"

// What a calculation has found.
struct TRouteResult {
    static constexpr int32_t kNone = INT32_MAX;

    bool isAvailable = false;
    z48PEnvelopei box;
    int32_t currentTurn = -1;         // the segment whose manoeuvre comes next
    int32_t currentTurnLink = kNone;  // of the path
    uint32_t pointCount = 0;
    uint32_t routeType = 0;  // of IRoutePreferences, as the next one
    uint32_t transportMode = 0;
    bool isTileMissing = false;
};

// What a calculation starts from and learns on its way. Whether it is running, and whether it is to stop, its engine
// knows.
struct TRoutingInfo {
    static constexpr int32_t kNoRadius = INT32_MAX;

    // How a link is left or entered: along its points or against them.
    enum class EDirection : int32_t { None = -1, Either = 0, Along = 1, Against = 2 };

    bool isEndRestricted = false;
    bool isStartRestricted = false;
    bool startFlag = false;
    EDirection startDirection = EDirection::Either;
    EDirection arrivalDirection = EDirection::Either;
    bool hasDroppedDirections = false;  // nothing was found otherwise

    // From the current position.
    bool bGPSMode = false;
    int32_t candidateRule = 0;
    int32_t candidateDistance = 0;  // metres along the first link
    int32_t radius = kNoRadius;     // metres; negative: the same, and the next waypoint is passed over
    TLinkRef oldLink;               // of the old route, where the vehicle was last

    int32_t result = 0;
    bool usesTraffic = true;
    bool hasAppliedTraffic = false;
    bool hasMetCostlyLinks = false;
    int32_t avoidsCostlyLinks = 0;
};

struct TStoredRoute : z48PHeapObject {
    uint64_t key = 0;      // of the request; 0: there is no route
    z48PTime start;        // of its calculation
    int64_t validity = 0;  // microseconds from then on
    CPathLinkArray links;
    CPathSegmentArray segments;
    CSSWaypoints waypoints;  // stand alone
    TRouteResult result;
    TRoutingInfo info;
};
