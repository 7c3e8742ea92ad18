// The last route that was calculated, kept for whoever asks for the same one again and for recalculations on the way.
// It outlives its engine. Only one engine at a time stores or takes a route.
#pragma once

#include <cstdint>

#include "Platform/Time/Time.h"
#include "SearchSys/src/Routing/PRWaypoints.h"
#include "SearchSys/src/Routing/Route.h"

struct TStoredRoute : TRoute, z48PHeapObject {
    uint64_t key = 0;  // of the request; 0: there is no route
    uint32_t mapId = UINT32_MAX;
    z48PTime start;          // of its calculation, local
    int64_t validity = 0;    // microseconds from then on
    CSSWaypoints waypoints;  // stand alone
};
