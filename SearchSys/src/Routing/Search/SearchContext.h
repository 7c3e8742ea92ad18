// What the search for a leg is asked, and what it has to work with.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "SearchSys/src/Routing/Route.h"
#include "SearchSys/src/Routing/RouteChoices.h"
#include "SearchSys/src/Routing/RouteObservers.h"
#include "SearchSys/src/Routing/RouteProgress.h"
#include "SearchSys/src/Routing/Search/RoadLink.h"

class C3DFile;

// The way from a waypoint to the next.
struct TLeg {
    uint32_t index = 0;
    const TWayPoint& start;
    const TWayPoint& end;
    int32_t distance = 0;  // metres, as the crow flies
    bool isLast = false;
    // Nothing was found otherwise: simple prohibitions, through traffic and what the user avoids do not count.
    bool isRelaxed = false;
};

// The same for all legs of a calculation.
struct TSearchContext {
    C3DFile& map;
    const TRouteChoices& choices;
    const IRouteMatcher* matcher;  // may be null
    const std::atomic<bool>& isCancelled;
    std::span<uint8_t> memory;

    TRoutingInfo& info;
    TRouteResult& result;
    TRouteProgress& progress;
    int64_t& validity;  // microseconds; see IsTimeConditionActive

    // When the calculation is to stop, that is its result.
    bool GivesUp() const {
        if (!isCancelled.load(std::memory_order_relaxed)) return false;
        Z48_LOG(Error, "User exit");
        info.result = TAlgErrors::RouteCancelled;
        return true;
    }
};

// Around a waypoint: a few links that no way leads out of, or none into.
struct TPocket {
    ESearchSide side;
    TLinkSet links;
};

struct TWay {
    z48std::vector<TWayStep> steps;  // in the order of travel; at least that of the start and that of the end
    size_t joint = 0;                // the first one that was found from the end
    int64_t cost = 0;
};
