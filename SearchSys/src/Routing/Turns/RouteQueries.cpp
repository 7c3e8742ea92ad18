// Questions about a route, and its upkeep on the way.
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/StoredRoute.h"

namespace {

template <class Items>
bool IsIndexOf(const Items& items, int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < items.size();
}

TLinkWaypoints::TCut GetCutAt(const TWayPoint& waypoint) {
    return {waypoint.match.segment, waypoint.match.matchedPosition, waypoint.match.matchedHeight};
}

}  // namespace

// Places on the map are counted from its north-west corner, southward. Routes of the server also lie on maps that the
// phone does not have.
vec2i CRoutingEngine::GetMapCorner() const {
    if (HasDBReader()) return m_pDBReader->ToAbsolute(vec2i());
    const TWayPoint* const first = m_waypoints.GetWaypoint(0);
    if (!first) return {};
    return {first->position.x - first->match.ownPosition.x, first->position.y + first->match.ownPosition.y};
}

vec2i CRoutingEngine::ToAbsolute(const vec2i& place) const {
    const vec2i corner = GetMapCorner();
    return {corner.x + place.x, corner.y - place.y};
}

vec2i CRoutingEngine::ToMapRelative(const vec2i& place) const {
    const vec2i corner = GetMapCorner();
    return {place.x - corner.x, corner.y - place.y};
}

std::optional<TTurnInfo> CRoutingEngine::GetTurnInfo(int32_t segment) const {
    if (!IsIndexOf(m_route.segments, segment)) return std::nullopt;
    const TPathSegment& turn = m_route.segments[segment];
    const vec2i place = ToAbsolute(turn.position);
    return TTurnInfo{{static_cast<float>(place.x), 0, static_cast<float>(place.y)}, turn.IsAtWaypoint(), turn.link};
}

bool CRoutingEngine::IsSkippedTurnSegment(int32_t segment) const {
    return IsIndexOf(m_route.segments, segment) && m_route.segments[segment].IsAtWaypoint();
}

void CRoutingEngine::SetCurrentTurn(int32_t segment) {
    m_route.result.currentTurn = segment;
    m_route.result.currentTurnLink = m_route.segments[segment].link;
}

int32_t CRoutingEngine::ComputeTurnIndex(int32_t segment, bool skipBack) {
    while (skipBack && IsSkippedTurnSegment(segment)) --segment;
    if (!IsIndexOf(m_route.segments, segment)) {
        Z48_LOG(Error, "Index %d should be smaller than the array size %d", segment,
                static_cast<int32_t>(m_route.segments.size()));
        return -1;
    }
    SetCurrentTurn(segment);
    return segment;
}

int32_t CRoutingEngine::GetNextTurnIndex(int32_t segment, bool skipForward) {
    int32_t next = segment + 1;
    while (skipForward && IsSkippedTurnSegment(next)) ++next;
    if (!IsIndexOf(m_route.segments, next)) return segment;
    SetCurrentTurn(next);
    return next;
}

const TWayPoint* CRoutingEngine::GetWaypointOnLink(int32_t link) const {
    const CPathLinkArray& links = m_route.links;
    const int16_t number = links[link].waypoint;
    if (number != TWaypointMatchData::kNoNumber) return m_waypoints.GetWaypoint(number);
    if (static_cast<size_t>(link) + 1 < links.size()) return nullptr;
    const IRouteMatcher::TMatch match = m_matcher ? m_matcher->GetMatch() : IRouteMatcher::TMatch();
    const bool isOnSecond = link > 0 && match.pathLink == link - 1 && IsLegOnOneLink(links[link], links[link - 1]);
    const bool hasLeftIt = m_route.info.bGPSMode && match.pathLink != IRouteMatcher::kNoLink && match.pathLink != link;
    return hasLeftIt && !isOnSecond ? nullptr : &m_currentPosition;
}

TLinkWaypoints CRoutingEngine::GetLinkWaypoints(int32_t link) const {
    constexpr TLinkWaypoints kNoAnswer{{TLinkWaypoints::kNotApplicable}, {TLinkWaypoints::kNotApplicable}};
    const CPathLinkArray& links = m_route.links;
    if (!IsIndexOf(links, link)) return kNoAnswer;
    const TLinkPathData& here = links[link];
    const TWayPoint* const waypoint = GetWaypointOnLink(link);
    const TWayPoint* const next = link > 0 ? GetWaypointOnLink(link - 1) : nullptr;

    TLinkWaypoints cuts;
    TLinkWaypoints::TCut& begin = here.IsAgainstLink() ? cuts.end : cuts.start;
    TLinkWaypoints::TCut& end = here.IsAgainstLink() ? cuts.start : cuts.end;
    if (link > 0 && IsLegOnOneLink(here, links[link - 1])) {
        // The waypoint where the leg begins may have been passed and forgotten.
        if (waypoint) begin = GetCutAt(*waypoint);
        if (Z48_ASSERT_AS(next, "pWayPoint2 != NULL")) end = GetCutAt(*next);
        return cuts;
    }
    if (!waypoint) return cuts;
    const bool endsLeg = next == waypoint || (link == 0 && waypoint != &m_currentPosition);
    if (!endsLeg) {
        begin = GetCutAt(*waypoint);
        return cuts;
    }
    if (IsIndexOf(links, link + 1) && IsLegOnOneLink(links[link + 1], here)) return kNoAnswer;
    end = GetCutAt(*waypoint);
    return cuts;
}

std::optional<int32_t> CRoutingEngine::GetLinkIndexAfterDistance(int32_t link, int32_t metres) const {
    const CPathLinkArray& links = m_route.links;
    if (link == kFirstLink) link = static_cast<int32_t>(links.size()) - 1;
    if (!IsIndexOf(links, link)) return std::nullopt;
    if (metres == kToDestination) return 0;

    int64_t sum = links[link].distance;
    while (--link >= 0 && sum < metres) {
        if (ReachesTooFar(links[link], metres - sum, metres)) break;
        sum += links[link].distance;
    }
    return link;
}

TLinkRef CRoutingEngine::GetLinkId(int32_t link, bool& isRestricted) const {
    isRestricted = IsIndexOf(m_route.links, link) && m_route.links[link].flags & TLinkPathData::Restricted;
    return IsIndexOf(m_route.links, link) ? m_route.links[link].link : TLinkRef();
}

bool CRoutingEngine::IsLinkAt(const TLinkRef& road, int32_t link) const {
    return IsIndexOf(m_route.links, link) && m_route.links[link].link == road;
}

std::optional<float> CRoutingEngine::GetRouteStartBearing() const {
    // Another engine may be storing its route.
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    const CPathLinkArray& links = search.GetStoredRoute().links;
    // A link that only connects begins where the one before it does.
    const auto next = std::ranges::find_if(links.rbegin(), links.rend(), [&](const TLinkPathData& link) {
        return link.firstPoint != links.back().firstPoint;
    });
    if (next == links.rend()) return std::nullopt;
    const vec2d way(next->firstPoint - links.back().firstPoint);
    const double bearing = std::atan2(way.x * GetReferenceLatitude(), way.y) * 180 / std::numbers::pi;
    return static_cast<float>(bearing < 0 ? bearing + 360 : bearing);
}

void CRoutingEngine::SetFirstSegmentFromMatch() {
    if (m_route.segments.empty() || !m_matcher) return;
    const IRouteMatcher::TMatch match = m_matcher->GetMatch();
    if (match.pathLink == IRouteMatcher::kNoLink) return;
    m_route.segments.front().position = match.position;
    m_route.segments.front().link = match.pathLink;
}

void CRoutingEngine::MoveStart(const TPlaceOnLink& vehicle) {
    TWaypointMatchData& start = m_currentPosition.match;
    start.matchedPosition = vehicle.position;
    start.segment = vehicle.segment;
    start.distanceToStart = vehicle.distance;
    start.distanceToEnd = vehicle.length - vehicle.distance;
    start.linkLength = std::max(vehicle.length, 1);
}

void CRoutingEngine::PassWaypoint() {
    m_waypoints.RemoveWaypoint(0, false);
    for (int32_t i = 0; i < m_waypoints.GetCount(); ++i) {
        int16_t& number = m_waypoints.GetWaypoint(i)->match.number;
        if (number != TWaypointMatchData::kNoNumber && number > 0) --number;
    }
    if (m_waypoints.GetCount() > 0) ForgetFirstWaypoint(m_route.links);
}

CRoutingEngine::TNextLeg CRoutingEngine::StartNextLeg(int32_t link) {
    CPathLinkArray& links = m_route.links;
    const CPathSegmentArray& segments = m_route.segments;
    if (!IsIndexOf(links, link) || segments.empty()) return {link};
    // The first segment may be the start of the old leg.
    const auto start = std::ranges::find(segments.begin() + 1, segments.end(), EManoeuvre::Start, &TPathSegment::kind);
    if (start == segments.end() || start->link < 0 || start->link > link) return {link};
    const auto passed = static_cast<int32_t>(start - segments.begin());
    const int32_t turn = GetFirstTurn(passed);
    for (int32_t i = start->link + 1; i <= link; ++i) links[i].nextTurn = turn;
    const TLinkPathData &first = links[start->link], &here = links[link];
    const bool goesOn = here.link == first.link && here.IsAgainstLink() == first.IsAgainstLink();
    return {goesOn ? start->link : link, passed};
}

int32_t CRoutingEngine::GetFirstTurn(int32_t start) const {
    const std::span<const TPathSegment> leg = std::span(m_route.segments).subspan(static_cast<size_t>(start));
    if (leg.size() > 1 && IsTurningAround(leg[1].kind) && leg[1].link == leg[0].link) return start + 1;
    return m_route.links[static_cast<size_t>(leg[0].link)].nextTurn;
}

void CRoutingEngine::DropPassedSegments(int32_t count) {
    CPathSegmentArray& segments = m_route.segments;
    count = std::min(count, static_cast<int32_t>(segments.size()));
    if (count <= 0) return;
    segments.erase(segments.begin(), segments.begin() + count);
    for (TPathSegment& segment : segments) segment.nextWaypoint -= count;
    for (TLinkPathData& link : m_route.links) link.nextTurn -= count;
    std::erase_if(m_trafficEvents, [count](const TTrafficEvent& event) { return event.segment < count; });
    for (TTrafficEvent& event : m_trafficEvents) event.segment -= count;
    if (m_matcher) m_matcher->OnSegmentsChanged();
    SetFirstSegmentFromMatch();
    if (m_listener) m_listener->OnPathChanged(*this, IUpdateRouteDrawing::EPathChange::SegmentsDropped);
}

void CRoutingEngine::DropPassedLinks(int32_t count) {
    CPathLinkArray& links = m_route.links;
    for (int32_t i = 0; i < count && !links.empty(); ++i) {
        links.pop_back();
        if (m_listener) m_listener->OnPathChanged(*this, IUpdateRouteDrawing::EPathChange::LinkDropped);
    }
    // The segment before them may reach on to a link that is left.
    const CPathSegmentArray& segments = m_route.segments;
    auto passed = static_cast<int32_t>(segments.size());
    while (--passed > 0 && segments[passed].link < std::ssize(links)) continue;
    DropPassedSegments(passed);
}

bool CRoutingEngine::IsRecalculatedRouteLonger(const IRouteMatcher::TTotals& old, int32_t recalculationDistance) {
    constexpr uint64_t kToleratedSeconds = 180, kToleratedMetres = 1000;
    if (m_route.segments.empty()) return false;
    const TPathSegment& last = m_route.segments.back();
    const bool isLonger = (old.time != 0 && last.timeFromStart > old.time + kToleratedSeconds) ||
                          (old.distance != 0 && last.distanceFromStart > old.distance + kToleratedMetres);
    if (isLonger) m_route.info.radius = recalculationDistance;
    return isLonger;
}
