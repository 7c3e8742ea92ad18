// What the driver is shown of the way ahead.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/SString.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"
#include "SearchSys/src/Routing/PathSegment.h"
#include "SearchSys/src/Routing/Turns/SignTexts.h"

// The navigation core writes it at each fix and keeps it until the next: reading it in place costs nothing, a copy many
// allocations. Distances are metres, times seconds.
struct TNavInfo {
    static constexpr uint8_t kNoClass = 0xFF;

    struct TLeft {
        int32_t distance = 0;
        int32_t time = 0;
    };
    struct TTurn {
        EManoeuvre kind = EManoeuvre::None;
        int32_t distance = 0;     // to the next turn, and from there to the one after it
        int32_t exitNumber = -1;  // of a roundabout
        int32_t sameTurns = 0;    // side roads to the same side that are passed before
    };
    struct TTraffic {
        static constexpr int32_t kNoIcon = -1;

        int32_t icon = kNoIcon;
        int32_t trafficClass = -1;  // of TTrafficEvent
        bool isMoving = false;      // however slowly
        int32_t distance = 0;       // 0 inside of it
        int32_t length = 0;         // still ahead, as the delay
        int32_t delay = 0;
        vec2i position{INT32_MAX, INT32_MAX};  // in absolute map units
        z48PWString text;
        z48PWString message;  // of the server
    };

    bool isOfRoute = false;        // there has been a fix since the route came
    bool hasNoRoute = true;        // or the vehicle is not on it
    bool hasNoInformation = true;  // the road under the vehicle could not be read
    bool hasNoGps = false;         // neither satellites nor a valid fix
    bool hasNoUsableGps = false;

    // The road that the vehicle is on.
    z48PWText<4> country;  // ISO 3166, three letters
    z48PWString street;
    const CBaseWaypoint* address = nullptr;  // the core's; null before the first match
    uint8_t roadClass = kNoClass;

    TLeft toWaypoint;
    TLeft toDestination;
    // To the first waypoint, or, until the vehicle has reached the route, to where that begins. In degrees, minus the
    // compass bearing.
    int32_t bearingToStart = 0;
    int32_t distanceToStart = 0;

    TTurn next;
    TTurn following;
    z48PWString nextRoad;
    z48PWString nextRoadVoice;
    uint8_t nextRoadClass = kNoClass;
    z48PWString turnText;
    // From the next turn on up to the destination there are only roads for those who live there.
    bool isRestrictedAhead = false;
    bool isNextMarked = false;  // TPathSegment::OntoMarkedLink

    // Of the next junction, once it is near.
    TSignTexts signs;
    z48PWString signLine;
    uint8_t signRoadClass = kNoClass;
    TLaneInfo lanes;
    z48PWString laneText;

    TTraffic traffic;
    z48PWString distanceToRoadBlock;  // as the driver reads it
};
