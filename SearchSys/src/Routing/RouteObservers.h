// Those whom a routing engine tells what becomes of its route, and whom it asks where the vehicle is.
#pragma once

#include <cstdint>
#include <optional>

#include "SearchSys/src/Routing/PRWaypoints.h"

class CRoutingEngine;
class ITmcBlocks;

// Engine thread only.
class IUpdateRouteDrawing {
public:
    enum class EPathChange : int32_t { LinkDropped = 1, Cleared = 2, SegmentsDropped = 3 };

    virtual void OnWaypointsChanged(CRoutingEngine& engine, IWaypointsOwner::EChange change) = 0;
    virtual void OnPathChanged(CRoutingEngine& engine, EPathChange change) = 0;

protected:
    ~IUpdateRouteDrawing() = default;
};

// The core of guidance, which follows the vehicle along the route.
class IRouteMatcher {
public:
    static constexpr int32_t kNoLink = INT32_MAX;

    struct TMatch {
        int32_t pathLink = kNoLink;     // under the vehicle
        vec2i position;                 // on it, map-relative
        uint8_t roadClass = UINT8_MAX;  // of the road that the vehicle is on, of the route or not
    };
    struct TTotals {
        uint32_t distance = 0;  // metres
        uint32_t time = 0;      // seconds
    };

    // These are also called by the thread of a calculation.
    virtual ITmcBlocks* GetTmc() const = 0;
    virtual TMatch GetMatch() const = 0;
    // Whether the vehicle may be on that link.
    virtual bool IsCandidate(const TLinkRef& link) const = 0;
    // Of the route that a recalculation replaces.
    virtual void SetOldTotals(const TTotals& totals) = 0;

    // The least that was left of the present route. None when that is unknown, and after it has been told to the map
    // server, which looks how much longer its new route is.
    virtual std::optional<TTotals> GetOldTotals() const { return std::nullopt; }
    virtual void OnOldTotalsSent() {}

    // What is known of the vehicle on its route holds no longer: it is looked for there anew.
    virtual void RestartMatching() = 0;
    // The segments of the route, or their traffic events, have other indices.
    virtual void OnSegmentsChanged() = 0;

protected:
    ~IRouteMatcher() = default;
};
