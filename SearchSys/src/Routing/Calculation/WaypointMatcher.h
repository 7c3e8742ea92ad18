// Ties places to the road network, and names them after it.
#pragma once

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/LinkDebugData.h"
#include "SearchSys/src/Routing/PRRouting.h"

// The point of a segment that is nearest to another one, in a plane of metres. The distances are whole metres.
struct TSegmentProjection {
    vec2i foot;
    int32_t fromStart;
    int32_t toEnd;
    int32_t length;    // of the segment
    int32_t distance;  // of the other point
};
TSegmentProjection ProjectPointOnSegment(const vec2i& point, const vec2i& start, const vec2i& end);

class CWaypointMatcher {
public:
    explicit CWaypointMatcher(C3DFile& map) : m_map(map) {}

    // As CRoutingEngine::SetWaypointData and DoMatchForLinkDebug.
    bool Match(TWayPoint& waypoint, const CRoutingEngine::TMatchWanted& wanted);
    bool Describe(const vec2i& position, TLinkDebugData& data);

private:
    bool FindLink(const TWayPoint& waypoint, const CRoutingEngine::TMatchWanted& wanted);
    bool FindRoadOfDoor(const vec2i& place, const CRoutingEngine::TMatchWanted& wanted);
    TLinkRef FollowFootpaths(const vec2i& place, int32_t longest);
    int32_t GetFoundDistance() const;
    bool HasFoundNearLink() const;
    void FormatLinkName();
    bool Name(TWayPoint& waypoint, bool replacesStreet);
    void Measure(TWaypointMatchData& match) const;
    bool MayGetRoadsLater(const vec2i& position) const;
    void DescribePlace(const vec2i& position, TLinkDebugData& data);

    C3DFile& m_map;
    TNearestObjects m_found;
};
