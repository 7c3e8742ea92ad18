// Which links of the route lie near the vehicle, and what part of them the route uses.
#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Intersection2D.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Navigation/Spline/RouteSplineProcessor.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/Turns/Road.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

// Drops the old points and spline before it checks its input, so after an early failure there are
// none to use. The vehicle's place on the route and the noted waypoints outlast this partial
// reset.
bool CRouteSplineProcessor::FindNearestRoutesSegments(const vec2i& place, uint32_t currentPathLink,
                                                      z48std::vector<TLinkMapMatchInfo>& matches) {
    constexpr double kReach = 300;
    Reset(false);
    if (!m_engine || !m_map || !m_engine->HasRoute(false) || m_engine->GetPathLinks().empty()) return false;
    const double factor = m_map->GetDistances().GetDistanceFactor();
    const recti box = m_map->GetSearchBox(place, z48Round<int32_t>(factor > 0 ? kReach / factor : kReach));
    if (box.IsDegenerate()) {
        Z48_LOG(Error, "FindNearestRoutesSegments failed - invalid input rectangle around vPt(%i, %i)!", place.x,
                place.y);
        return false;
    }
    m_hasRefreshedWaypoints = !m_knowsWaypoints;
    if (!m_knowsWaypoints) NoteWaypoints();
    CollectCandidates(box, currentPathLink);
    // Candidates come with falling numbers, the order CRoutePoints relies on. A link that can't be
    // read, other than for want of its tile, ends the walk; matches added before it stay.
    return std::ranges::all_of(m_candidates, [&](uint32_t link) { return ReadCandidate(link, place, box, matches); });
}

// The vehicle may leave the waypoints behind, but their links stay cut.
void CRouteSplineProcessor::NoteWaypoints() {
    // The first note for a link wins. It has to: a leg on one link notes two path links at once,
    // and the loop then comes to the second of them with cuts that no longer count.
    const auto note = [this](uint32_t pathLink, const TLinkWaypoints& cuts) {
        const bool isKnown = std::ranges::count(m_waypoints, pathLink, &TWaypointRouteLink::pathLink) != 0;
        if (!isKnown) m_waypoints.push_back({pathLink, cuts});
    };
    const CPathLinkArray& links = m_engine->GetPathLinks();
    for (auto i = static_cast<uint32_t>(links.size()); i-- > 0;) {
        const TLinkWaypoints cuts = m_engine->GetLinkWaypoints(static_cast<int32_t>(i));
        if (!cuts.start.IsSet() && !cuts.end.IsSet() && cuts.IsApplicable()) continue;
        // A leg on one link has two path links: the first one is left out, and the second keeps the part in between.
        if (i > 0 && links[i - 1].link == links[i].link) {
            const TLinkWaypoints next = m_engine->GetLinkWaypoints(static_cast<int32_t>(i - 1));
            if (!next.IsApplicable()) {
                // Say path links 5 and 4 lie on the same link and 4 is not applicable. Then 5
                // takes over that mark and is left out, and 4 gets the cuts of 5, so the part
                // between the waypoints is kept once.
                note(i, next);
                note(i - 1, cuts);
                continue;
            }
        }
        note(i, cuts);
    }
    m_knowsWaypoints = true;
}

// Walks towards the destination and notes the links whose box meets the search box. A link outside
// it doesn't end the walk, since the route may come back.
void CRouteSplineProcessor::CollectCandidates(const recti& box, uint32_t currentPathLink) {
    // Of a vehicle that is known to be on the route it is enough to look as far ahead as it can get until the next
    // collection, and a bit behind.
    constexpr uint32_t kBehind = 2, kAhead = 30;
    constexpr int32_t kMetresAhead = 2000;
    const CPathLinkArray& links = m_engine->GetPathLinks();
    const recti absoluteBox = m_map->ToAbsolute(box);
    const auto count = static_cast<uint32_t>(links.size());
    const bool isOnRoute = currentPathLink < count;
    // Behind means a higher number. With 100 links and the vehicle on 40 the walk begins at 42; on
    // 99 it stays at 99.
    const uint32_t first = isOnRoute ? std::min(currentPathLink + kBehind, count - 1) : count - 1;

    m_candidates.clear();
    int32_t metres = 0;
    for (uint32_t i = first + 1; i-- > 0;) {
        const TLinkPathData& link = links[i];
        if (link.box.Intersects(absoluteBox)) m_candidates.push_back(i);
        if (isOnRoute && i > currentPathLink) continue;
        metres += link.distance;
        // Both limits must be passed: from link 40, unless a waypoint ends it earlier, the walk
        // goes down to 9 at least, and further until the sum is above 2000. The addition stands on
        // the left because currentPathLink - kAhead would wrap around near the destination.
        if (isOnRoute && i + kAhead < currentPathLink && metres > kMetresAhead) break;
        // What comes behind the next waypoint is another leg.
        const TLinkWaypoints waypoints = m_engine->GetLinkWaypoints(static_cast<int32_t>(i));
        const bool hasWaypoint = waypoints.start.IsSet() || waypoints.end.IsSet() || !waypoints.IsApplicable();
        const bool isLegOnOneLink = i > 0 && IsLegOnOneLink(link, links[i - 1]);
        // The link with the waypoint is already a candidate if it meets the box. A waypoint on the
        // first link of the walk doesn't end it.
        if (i != first && hasWaypoint && !isLegOnOneLink) break;
    }
}

bool CRouteSplineProcessor::ReadCandidate(uint32_t pathLink, const vec2i& place, const recti& box,
                                          z48std::vector<TLinkMapMatchInfo>& matches) {
    const TLinkPathData& link = m_engine->GetPathLinks()[pathLink];
    const IReader::TReadMapError error = m_map->GetLinkDrawData(link.link, m_link, false);
    if (error == IReader::NotThere) {
        Z48_LOG(Warning, "FindNearestRoutesSegments(): GetLinkDrawData(%i) failed because tile is not present(%i)! ",
                link.link.record, link.link.tile.GetWord());
        // Without its tile the link is passed over. The gap in the numbers makes PopulateBuffer
        // begin a new chain behind it.
        return true;
    }
    if (error != IReader::Success) {
        Z48_LOG(Error, "FindNearestRoutesSegments(): GetLinkDrawData(%i) failed! ", link.link.record);
        return false;
    }
    const std::optional<int32_t> firstSegment = CutLinkAtWaypoints(pathLink, m_link.points);
    const CRoutePoints::TLink kept{pathLink, link.link, link.IsAgainstLink(), m_link.points};
    if (!firstSegment) {
        m_points.SkipLink(kept);
        return true;
    }
    if (m_points.PopulateBuffer(kept)) FillSegments(pathLink, *firstSegment, place, box, matches);
    return true;
}

// Leaves the points that the route uses, and answers on which segment of the link they begin. None when nothing is
// left.
std::optional<int32_t> CRouteSplineProcessor::CutLinkAtWaypoints(uint32_t pathLink,
                                                                 z48std::vector<vec2i>& points) const {
    const auto waypoint = std::ranges::find(m_waypoints, pathLink, &TWaypointRouteLink::pathLink);
    if (waypoint == m_waypoints.end()) return points.size() < 2 ? std::nullopt : std::optional(0);
    const TLinkWaypoints& cuts = waypoint->cuts;
    if (!cuts.IsApplicable()) return std::nullopt;

    const auto count = static_cast<int32_t>(points.size());
    const auto isOnLink = [&](const TLinkWaypoints::TCut& cut) { return cut.segment >= 0 && cut.segment + 1 < count; };
    if ((cuts.start.IsSet() && !isOnLink(cuts.start)) || (cuts.end.IsSet() && !isOnLink(cuts.end))) return std::nullopt;
    int32_t first = 0;
    bool takesStart = false;
    if (cuts.start.IsSet()) {
        // A start that coincides with the end of its segment would leave a segment without length,
        // so the part then begins one point later.
        takesStart = points[cuts.start.segment + 1] != cuts.start.point;
        first = cuts.start.segment + (takesStart ? 0 : 1);
    }
    // The end goes first, while numbers still count from the link's own beginning. Take six
    // points, a start inside segment 1 and an end inside segment 3: four points stay, the second
    // becomes the start, the first is erased and the end is added. That leaves four points and
    // answers 1.
    if (cuts.end.IsSet()) points.resize(cuts.end.segment + 1);
    if (takesStart && first < std::ssize(points)) points[first] = cuts.start.point;
    points.erase(points.begin(), points.begin() + std::min<ptrdiff_t>(first, std::ssize(points)));
    if (cuts.end.IsSet() && (points.empty() || points.back() != cuts.end.point)) points.push_back(cuts.end.point);
    return points.size() < 2 ? std::nullopt : std::optional(first);
}

void CRouteSplineProcessor::FillSegments(uint32_t pathLink, int32_t firstSegment, const vec2i& place, const recti& box,
                                         z48std::vector<TLinkMapMatchInfo>& matches) const {
    constexpr int32_t kShortest = 3;
    const bool isReversed = m_engine->GetPathLinks()[pathLink].IsAgainstLink();
    const bool isWalk = m_engine->GetRoute().result.transportMode == TRouteChoices::Walking;
    const TRoadTraits traits{m_link.traits};
    // A one-way road is matched in its own direction even if the route goes against it, other
    // roads in the direction of the route. On foot both directions are offered.
    const bool isForward = !traits.Has(TRoadTraits::OnlyAgainst) && (traits.Has(TRoadTraits::OnlyAlong) || !isReversed);
    const bool isClosed = traits.Has(TRoadTraits::OnlyAgainst) && traits.Has(TRoadTraits::OnlyAlong);

    const CWGS84Utils& distances = m_map->GetDistances();
    const vec2i metres = distances.ConvertMapToMeters(place);
    const int32_t reach = box.GetWidth() / 2;
    const TTileId nameTile = m_map->MakeGridTileId(m_link.link.tile);
    const z48std::vector<vec2i>& points = m_link.points;
    if (points.size() == 2 && (points[1] - points[0]).GetSquaredLength() < kShortest * kShortest) return;

    for (int32_t i = 0; i + 1 < std::ssize(points); ++i) {
        const vec2i &a = points[i], &b = points[i + 1];
        const bool meetsBox = box.Contains(a) || box.Contains(b) || z48PGeometry2D::SegmentCrossesRectEdge(box, a, b);
        // Room is kept for two matches, as a walk adds one for each direction.
        if (!meetsBox || matches.size() + 2 > kGPS_NUM_MATCH_LINKS) continue;
        const int32_t distance = z48PGeometry2D::GetDistanceToSegment(distances.ConvertMapToMeters(a),
                                                                      distances.ConvertMapToMeters(b), metres);
        if (distance >= reach) continue;
        for (const bool forward : {true, false}) {
            if (!isWalk && (isClosed || forward != isForward)) continue;
            TLinkMapMatchInfo match = m_map->MakeMatch(m_link, nameTile, i, forward);
            // MakeMatch was given a number among the cut points; the shift makes it one of the
            // whole link. The routeSegment stays as it is, since GetChainSegment looks among the
            // cut points.
            match.segment += firstSegment;
            match.pathLink = pathLink;
            match.alongRoute = forward != isReversed;
            matches.push_back(match);
        }
    }
}
