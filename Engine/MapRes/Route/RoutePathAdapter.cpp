/*
 * Passes questions about the route on to the routing engine and keeps the progress of a
 * calculation. The progress is atomic, since the calculation's thread writes it while another may
 * read it.
 */
#include "Engine/MapRes/Route/RoutePathAdapter.h"

#include "SearchSys/src/Routing/PRRouting.h"

const CPathLinkArray& CRoutePathAdapter::GetPathLinks() const {
    return m_engine.GetPathLinks();
}

const CPathSegmentArray& CRoutePathAdapter::GetPathSegments() const {
    return m_engine.GetPathSegments();
}

const IWaypointsEng& CRoutePathAdapter::GetWaypoints() const {
    return m_engine.GetWaypoints();
}

bool CRoutePathAdapter::IsComputing() const {
    return m_engine.IsComputing();
}

vec2i CRoutePathAdapter::ToAbsolute(const vec2i& place) const {
    return m_engine.ToAbsolute(place);
}

TLinkWaypoints CRoutePathAdapter::GetLinkWaypoints(uint32_t link) const {
    return m_engine.GetLinkWaypoints(static_cast<int32_t>(link));
}

std::optional<TWaypointMatchData> CRoutePathAdapter::GetMatchInfo(int32_t waypoint) const {
    // The engine has its own number for the vehicle's position, so the mark for no waypoint is
    // translated.
    const bool isVehicle = waypoint == TWaypointMatchData::kNoNumber;
    TWaypointMatchData match;
    return m_engine.GetWaypointMatchData(isVehicle ? CRoutingEngine::kCurrentPosition : waypoint, match)
               ? std::optional(match)
               : std::nullopt;
}

std::optional<TTurnInfo> CRoutePathAdapter::GetTurnInfo(int32_t segment) const {
    return m_engine.GetTurnInfo(segment);
}

void CRoutePathAdapter::SetRange(int32_t total, int32_t step) {
    m_total = total;
    m_step = step;
    m_progress = 0;
}

void CRoutePathAdapter::NotifyProgress(int32_t percent) {
    // Progress never falls between resets. With a step of 5 and 10 reached, 12 is ignored and 15
    // is taken; the total is taken whatever the step.
    const int64_t increase = int64_t{percent} - m_progress;
    if (increase > 0 && (increase >= m_step || percent == m_total)) m_progress = percent;
}
