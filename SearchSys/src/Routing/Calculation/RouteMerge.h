// Puts a new way in place of the beginning of a route.
//
// The way ends either where a leg of the route starts, or on the first link that is left of the route: the joint, which
// both have then.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Route.h"

// Where a vehicle that has left a route comes back to it.
struct TJoinPoint {
    bool atLegStart = false;
    int32_t linksBefore = 0;
    int32_t segment = 0;  // that starts the leg
};

// The first place from that many metres on which is well away from all manoeuvres and waypoints, unless a waypoint
// comes before it. None: nothing of the route is worth keeping. Skips is set when the next waypoint is to be passed
// over, and cleared when that has been done.
std::optional<TJoinPoint> FindJoinPoint(const TRoute& route, int64_t radius, bool& skips);

class CRouteMerge {
public:
    CRouteMerge(TRoute& route, bool atLegStart) : m_route(route), m_atLegStart(atLegStart) {}

    // Drops the first links and the manoeuvres on them. The segment is that of the leg's start.
    void CutRouteBehind(int32_t linkCount, int32_t segment);
    // The links and segments of the way are used up. After a failure the route is of no use.
    bool ReroutingMerge(CPathLinkArray& links, CPathSegmentArray& segments);

private:
    struct TStretch {
        uint32_t distance = 0;
        uint32_t time = 0;

        void Add(const TLinkPathData& link) {
            distance += static_cast<uint32_t>(link.distance);
            time += static_cast<uint32_t>(link.time);
        }
    };

    // Of the route's first links, as long as they lead to that manoeuvre.
    TStretch MeasureUpTo(int32_t segment) const;
    TStretch TakeJoint(CPathLinkArray& links, int32_t nextTurn);
    void Renumber(CPathLinkArray& links, CPathSegmentArray& segments);
    bool Insert(CPathLinkArray& links, CPathSegmentArray& segments);
    void CountTurnsAtSeam(size_t firstOldSegment);

    TRoute& m_route;
    const bool m_atLegStart;
};
