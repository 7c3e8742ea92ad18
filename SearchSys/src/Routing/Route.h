// A route as it is calculated: its links, its manoeuvres, and what the calculation began with and has found.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Envelope.h"
#include "SearchSys/inc/Common/AlgErrors.h"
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
    uint32_t settledCount = 0;  // links that the search has gone through
};

// What guidance asks for: a way from where the vehicle is, or a whole route from there.
struct TRouteRequest {
    static constexpr int32_t kNoRadius = INT32_MAX;

    // How a link is left or entered: along its points or against them.
    enum class EDirection : int32_t { None = -1, Either = 0, Along = 1, Against = 2 };

    TLinkRef startLink{};  // that the vehicle is on, where that is known
    EDirection startDirection = EDirection::Either;
    bool needsCandidate = false;    // the link behind the first one must be among those that the vehicle may be on,
    int32_t candidateDistance = 0;  // when it begins within so many metres
    int32_t radius = kNoRadius;     // metres; negative: the same, and the next waypoint is passed over
    TLinkRef oldLink{};             // of the old route, where the vehicle was last
    bool usesTraffic = true;
};

// What a calculation starts from, which it changes from leg to leg, and what it learns on its way. Whether it is
// running, and whether it is to stop, its engine knows.
struct TRoutingInfo : TRouteRequest {
    bool bGPSMode = false;  // from the current position
    EDirection arrivalDirection = EDirection::Either;

    TAlgErrors result = TAlgErrors::None;
    bool isEndRestricted = false;
    bool isStartRestricted = false;
    bool isStartMarked = false;
    bool hasDroppedDirections = false;  // of the start: nothing was found otherwise
    bool hasAppliedTraffic = false;
    bool hasMetMarkedLinks = false;
};

struct TRoute {
    CPathLinkArray links;
    CConLinkInfoArray connections;  // of the links
    CPathSegmentArray segments;
    TRouteResult result;
    TRoutingInfo info;
};

// What hinders the traffic between a manoeuvre and the next.
struct TTrafficEvent {
    static constexpr int32_t kNoClass = 4;

    int32_t segment = -1;
    int32_t length = 0;                    // metres
    int32_t delay = 0;                     // seconds
    vec2i position{INT32_MAX, INT32_MAX};  // of its message, in absolute map units
    int32_t trafficClass = kNoClass;       // 0 for a standstill to 3 for a free flow
    int32_t message = -1;                  // among those of the server; none for a road block of the user
};
