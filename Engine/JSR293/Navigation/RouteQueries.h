// What the objects of the API read from a route.
//
//     const CRouteQueries route({service, id});
//     route.GetTimeToDestination(3);
//
// It is made for the question and not kept. A route that is gone, or is being calculated, has no segments and no links:
// numbers are then -1 unless something else is said, and texts empty. Distances are metres, times seconds.
#pragma once

#include <optional>
#include <span>

#include "Engine/JSR293/Navigation/RouteStore.h"
#include "Platform/Geometry/Envelope.h"
#include "SearchSys/src/Routing/Route.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

class CBaseWaypoint;
class CNavigationService;

struct TRouteRef {
    CNavigationService* service = nullptr;
    TRouteId id = kNoRouteId;

    bool operator==(const TRouteRef&) const = default;
};

// The way from one waypoint to the next.
struct TRouteLeg {
    z48PWString name;
    recti box;  // absolute map units
    uint32_t length = 0;
    uint32_t time = 0;
    bool hasTollRoads = false;
};

class CRouteQueries {
public:
    explicit CRouteQueries(const TRouteRef& route);

    // --- The whole route

    // Also while it is being calculated. Null when it is gone.
    const TRouteInstance* GetInstance() const { return m_route; }
    z48Api::EApiResult GetRouteWaypoints(z48Api::ILandmarkList& landmarks) const;
    z48PWString GetRouteSummaryText() const;
    // Up to the destination; 0 when unknown.
    uint32_t GetFirstLinkDistance() const;
    uint32_t GetFirstLinkTime() const;
    // Whether any of its roads takes a toll.
    bool HasFlaggedLink() const;

    // From the destination to the start.
    std::span<const TLinkPathData> GetPathLinks() const;

    // --- Legs

    // Its segments: from the one that starts it to the one that arrives.
    struct TLegRange {
        int32_t first = 0;
        int32_t last = 0;
    };
    // None behind the last leg.
    std::optional<TLegRange> FindLeg(int32_t leg) const;
    TRouteLeg GetRouteLeg(const TLegRange& leg) const;
    // From waypoint to waypoint through the places where one link meets the next, in absolute map units.
    z48std::vector<vec2i> GetRouteShape(const TLegRange& leg) const;

    // --- Segments

    // Null outside the route.
    const TPathSegment* GetPathSegment(int32_t index) const;
    int32_t GetSegmentCumulativeDistance(int32_t index) const { return Measure(kDistance, kStart, index); }
    int32_t GetSegmentCumulativeTime(int32_t index) const { return Measure(kTime, kStart, index); }
    int32_t GetDistanceToNextWaypoint(int32_t index) const { return Measure(kDistance, index, GetArrival(index)); }
    int32_t GetTimeToNextWaypoint(int32_t index) const { return Measure(kTime, index, GetArrival(index)); }
    int32_t GetDistanceToDestination(int32_t index) const { return Measure(kDistance, index, GetCount() - 1); }
    int32_t GetTimeToDestination(int32_t index) const { return Measure(kTime, index, GetCount() - 1); }

    // In absolute map units.
    std::optional<vec2i> GetSegmentPosition(int32_t index) const;
    int32_t GetSegmentTurnIcon(int32_t index) const;
    // The first segment of the route that guidance follows: it lies where the vehicle is, and changes with that.
    bool IsAtVehicle(int32_t index) const;
    // The manoeuvre in words. That at a waypoint is its address.
    z48PWString GetSegmentName(int32_t index) const;
    // "Follow ... for 300 m", the long form with the time.
    z48PWString GetInstructionText(int32_t index, bool isLong) const;
    z48PWString GetLaneText(int32_t index) const;
    z48PWString GetSignpostText(int32_t index) const;
    // The sounds of a voice that announce it.
    z48std::vector<uint16_t> GetPromptCodes(int32_t index) const;
    // What hinders the traffic behind it.
    std::optional<TTrafficEvent> GetTrafficEvent(int32_t index) const;

private:
    using TMeasure = uint32_t TPathSegment::*;
    static constexpr TMeasure kDistance = &TPathSegment::distanceFromStart;
    static constexpr TMeasure kTime = &TPathSegment::timeFromStart;
    static constexpr int32_t kStart = INT32_MIN;  // in place of a segment

    int32_t GetCount() const;
    int32_t GetArrival(int32_t index) const;
    int32_t Measure(TMeasure measure, int32_t from, int32_t to) const;
    const TPathSegment* GetSegmentOfFirstLink() const;
    // In the order of the path: that at the leg's end comes first.
    std::span<const TLinkPathData> GetLinks(const TLegRange& leg) const;
    const CBaseWaypoint* FindWaypointAt(const TPathSegment& segment) const;

    CNavigationService* m_service;
    const TRouteInstance* m_route;
    const CRoutingEngine* m_engine;  // null unless it may be read
};
