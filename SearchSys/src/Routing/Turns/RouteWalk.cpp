/*
 * Goes through the path links from the start to the destination; they are stored the other way
 * round, so the index falls from the size of the array to 0. Advance() moves on by one link and
 * reads the one after it, so that a ring of three steps holds the link before, the current one and
 * the next. Reading a step finds its waypoints, settles its direction, orders the road as it is
 * travelled and cuts it at the waypoints. Short links then get a usable bearing and the side roads
 * are read, from which GetJunction() is answered.
 */
#include "SearchSys/src/Routing/Turns/RouteWalk.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"

namespace {

void SetDirection(TLinkPathData& link, bool isAgainst) {
    link.flags = static_cast<uint16_t>(isAgainst ? link.flags | TLinkPathData::AgainstLink
                                                 : link.flags & ~TLinkPathData::AgainstLink);
}

// Zero or less becomes 1 and is logged, so that a later division by the length stays finite.
void MakeLengthUsable(int32_t& length) {
    if (length > 0) return;
    Z48_LOG(Error, "BuildPathSegments(): Divide by 0!");
    length = 1;
}

// With five points the segments are 0 to 3, so a match of -1 gives 0 and one of 9 gives 3. There
// must be at least two points, or the subtraction wraps round.
size_t GetMatchedSegment(const TWayPoint& waypoint, std::span<const vec2i> points) {
    return std::min(static_cast<size_t>(std::max(waypoint.match.segment, 0)), points.size() - 2);
}

}  // namespace

// The index starts one past the link on which the route begins. m_distances must stay declared
// after m_map and before the steps and the branch shape, which are built from it.
CRouteWalk::CRouteWalk(const CRoutingEngine& engine, CPathLinkArray& links)
    : m_engine(engine),
      m_map(*engine.GetDBReader()),
      m_distances(m_map.GetDistances()),
      m_links(links),
      m_index(static_cast<int32_t>(links.size())),
      m_steps{TRouteStep(m_distances), TRouteStep(m_distances), TRouteStep(m_distances)},
      m_branchShape(m_distances) {}

// Fewer than two points count as a failure too, since the rest takes segments and ends from them
// unchecked.
bool CRouteWalk::Read(const TLinkRef& link, TLinkAllData& data, bool withTexts) {
    const bool isRead = m_map.GetLinkDrawData(link, data, withTexts) == IReader::Success &&
                        Z48_ASSERT_AS(data.points.size() >= 2, "pLinkAllDataTemp->nNumPoints >= 2");
    return Z48_LOG_UNLESS(isRead, "BuildPathSegments(): GetLinkDrawData(%i) failed! ", link.record);
}

bool CRouteWalk::Advance() {
    const bool isFirst = m_index-- == std::ssize(m_links);
    // Just the first step is read here; each later one was read as the next link of the step
    // before.
    if (isFirst && !(FindLastRoundabout() && ReadStep(m_index))) return false;
    if (m_index > 0 && !ReadStep(m_index - 1)) return false;
    TRouteStep& step = GetStep();
    StretchIfShort(step.road);
    // No junction is passed here, so the bend starts afresh and no branches are read.
    if (isFirst || step.departure || step.endsLegOnOneLink) {
        m_bearingBefore.reset();
        return true;
    }

    constexpr int32_t kShortLink = 60;
    const TRoad& in = GetPrevious().road;
    // The road's own curve, and for one of at most 60 m also the turn into it: entered at -80
    // degrees and curving by -5, it gives -85.
    m_bend = GetTurnAngle(in.start.near, in.end.near);
    if (m_bearingBefore && in.usedLength <= kShortLink) m_bend += GetTurnAngle(*m_bearingBefore, in.start.near);
    m_bearingBefore = in.end.near;
    return ReadBranches();
}

// Counts from the destination backwards up to the first link that is no roundabout. With a count
// of 3, the links 0 to 2 belong to the last one.
bool CRouteWalk::FindLastRoundabout() {
    for (const TLinkPathData& link : m_links) {
        if (!Read(link.link, m_branchData, false)) return false;
        if (!TRoadTraits{m_branchData.traits}.IsRoundabout()) break;
        ++m_lastRoundaboutLinks;
    }
    return true;
}

// A link that is a loop may as well be gone round twice.
bool CRouteWalk::TurnsBack(int32_t index) const {
    if (index + 1 == std::ssize(m_links)) return false;
    const TLinkPathData &link = m_links[index], &before = m_links[index + 1];
    return link.link == before.link && link.IsAgainstLink() != before.IsAgainstLink();
}

// Steps must be read in the order of travel, as this looks at the slot of index + 1 for the
// direction, the roundabout and the waypoints.
bool CRouteWalk::ReadStep(int32_t index) {
    TRouteStep& step = GetSlot(index);
    TLinkPathData& link = m_links[index];
    MakeLengthUsable(link.linkLength);
    if (!Read(link.link, step.data, true)) return false;
    FindWaypoints(step, index);
    // This can change the direction of the link, so it goes before the shape is put in travel
    // order.
    const TWayPoint* const endOnSameLink = FindEndOnSameLink(step, index);

    TRoad& road = step.road;
    if (index + 1 < std::ssize(m_links) && !step.departure) {
        const TRoad& before = GetSlot(index + 1).road;
        if (link.link == m_links[index + 1].link && !step.arrival) {
            // The same link once more goes on from where it was left: along the link if the step
            // before ended on its first point, otherwise against it.
            SetDirection(link, step.data.points.front() != before.shape.GetLast());
        }
        // What leaves a roundabout is told as such, and is no part of a complex junction.
        if (before.traits.IsRoundabout() && !TRoadTraits{step.data.traits}.IsRoundabout()) {
            step.data.traits &= ~(TRoadTraits::Connector | TRoadTraits::InJunction);
        }
    }
    road.index = index;
    road.traits = {step.data.traits};
    road.roadClass = step.data.roadClass;
    road.leftHandTraffic = step.data.leftHandTraffic;
    road.length = link.linkLength;
    road.hasWaypoint = step.departure || step.arrival;
    road.isWrongWay = road.traits.Has(link.IsAgainstLink() ? TRoadTraits::OnlyAlong : TRoadTraits::OnlyAgainst);
    road.isStretched = false;
    road.shape.Assign(step.data.points, link.IsAgainstLink());
    road.start = road.shape.GetStart(road.traits.IsCarriageway());
    road.end = road.shape.GetEnd(road.traits.IsCarriageway());
    CutAtWaypoints(step, index, endOnSameLink);
    return true;
}

// A number on two links in a row marks an arrival, then a departure. With none, 1, 1, 2 in travel
// order, the first link departs from the current position, the second arrives at 1, the third
// departs from it and the last arrives at 2.
void CRouteWalk::FindWaypoints(TRouteStep& step, int32_t index) {
    const int16_t number = m_links[index].waypoint;
    const bool isFirst = index + 1 == std::ssize(m_links);
    const TWayPoint* waypoint = isFirst ? &m_engine.GetCurrentPosition() : nullptr;
    if (number != TWaypointMatchData::kNoNumber) {
        waypoint = m_engine.GetWaypoints().GetWaypoint(number);
        Z48_ASSERT_AS(waypoint, "pWayPoint1 != NULL");
    }
    const bool endsLeg = !isFirst && (index == 0 || m_links[index - 1].waypoint == number);
    step.departure = endsLeg ? nullptr : waypoint;
    step.arrival = endsLeg ? waypoint : nullptr;
    step.endsLegOnOneLink =
        step.arrival && GetSlot(index + 1).departure && IsLegOnOneLink(m_links[index + 1], m_links[index]);
}

// Such a leg runs from the one waypoint to the other, whichever way the link does.
const TWayPoint* CRouteWalk::FindEndOnSameLink(const TRouteStep& step, int32_t index) {
    if (!step.departure || index == 0 || !IsLegOnOneLink(m_links[index], m_links[index - 1])) return nullptr;
    const TWayPoint* const end = m_engine.GetWaypoints().GetWaypoint(m_links[index - 1].waypoint);
    if (!Z48_ASSERT_AS(end, "pWayPoint2 != NULL")) return nullptr;
    // Both are measured from the start of the link, so the sign gives the direction: from 30 m to
    // 120 m is +90, along it; the other way is -90, against it.
    const double metres = end->match.distanceToStart - step.departure->match.distanceToStart;
    if (metres == 0) return end;  // the search has kept the direction in which the vehicle comes
    const bool isAgainst = metres < 0;
    Z48_ASSERT_AS(isAgainst || step.departure->match.segment <= end->match.segment, "nDistAfterWP >= 0");
    SetDirection(m_links[index], isAgainst);
    // Both path links must agree, or IsLegOnOneLink() fails for the pair when the second is read.
    SetDirection(m_links[index - 1], isAgainst);
    return end;
}

void CRouteWalk::CutAtWaypoints(TRouteStep& step, int32_t index, const TWayPoint* endOnSameLink) {
    const std::span<const vec2i> points = step.data.points;
    const bool isAgainst = m_links[index].IsAgainstLink();
    const TWayPoint* const own = step.departure ? step.departure : step.arrival;
    const TWayPoint* const from = step.endsLegOnOneLink ? GetSlot(index + 1).departure : step.departure;
    const TWayPoint* const to = endOnSameLink ? endOnSameLink : step.arrival;
    // In the order of the link's points.
    const TWayPoint* const first = isAgainst ? to : from;
    const TWayPoint* const last = isAgainst ? from : to;

    // The points strictly between the waypoints: with these on segments 1 and 3, points 2 and 3;
    // with both on segment 1, none.
    const size_t begin = first ? GetMatchedSegment(*first, points) + 1 : 0;
    const size_t end = last ? GetMatchedSegment(*last, points) + 1 : points.size();
    step.box.SetFromPoints(std::array{first ? first->match.matchedPosition : points.front(),
                                      last ? last->match.matchedPosition : points.back()});
    if (begin < end) step.box.ExtendByPoints(points.subspan(begin, end - begin));
    step.box.Inflate(1, 1);
    step.road.usedLength = step.road.length;
    step.isEmpty = false;
    if (!own) return;

    // The match has measured the link itself. What counts for a route is the length that the map tells.
    const TWaypointMatchData& match = own->match;
    const double metres = first && last ? std::abs(last->match.distanceToStart - first->match.distanceToStart)
                          : first       ? match.distanceToEnd
                                        : match.distanceToStart;
    const int32_t other = step.departure ? index + 1 : index - 1;
    // A step without length still counts if the path link beyond the waypoint has the same
    // direction, as the route then does not turn back there.
    const bool isPassed = other >= 0 && other < std::ssize(m_links) && m_links[other].IsAgainstLink() == isAgainst;
    step.isEmpty = !(metres > 0) && !isPassed;
    // The measured share is applied to the map's length: 50 m of a measured 200 on a link of 220
    // gives 55.
    step.road.usedLength =
        std::clamp(z48Round<int32_t>(metres / match.linkLength * step.road.length), 0, step.road.length);
    const size_t segment = GetMatchedSegment(*own, points);
    // The bool picks the ends in travel order: for segment 2, from point 2 to 3 along the link and
    // from 3 to 2 against it.
    step.waypointBearing =
        m_distances.GetNegatedAzimuth(points[segment + isAgainst], points[segment + !isAgainst], true);
}

// A link of a few metres points anywhere. It is taken to point as the road that it goes on from, or as the next link.
void CRouteWalk::StretchIfShort(TRoad& road) {
    constexpr int32_t kShortestWithDirection = 5;
    if (road.shape.GetLength() >= kShortestWithDirection || road.hasWaypoint || m_index == 0 || TurnsBack(m_index) ||
        TurnsBack(m_index - 1) || m_index + 1 == std::ssize(m_links)) {
        return;
    }
    if (!HasBranches(m_index + 1)) {
        road.start = road.end = GetPrevious().road.end;
        return;
    }
    road.isStretched = road.shape.GetPoints().size() == 2 &&
                       (m_map.GetReader()->GetDataSupplier() == TTurnRules::kSupplier3 || road.traits.IsInternal());
    if (!road.isStretched && HasBranches(m_index)) return;
    // Aims at the second point of the next link, beyond the few metres that tell little. Advance()
    // has read that link by now.
    const double bearing = road.shape.GetBearing(road.shape.GetFirst(), GetSlot(m_index - 1).road.shape.GetPoints()[1]);
    road.start = road.end = {bearing, bearing};
}

bool CRouteWalk::ReadBranches() {
    const TLinkPathData &in = m_links[m_index + 1], &out = m_links[m_index];
    const CConLinkInfoArray& all = m_engine.GetRoute().connections;
    const TRoad& taken = GetStep().road;
    m_branches.clear();
    m_turnFlags = 0;
    const size_t end = std::min(size_t{in.firstConnection} + in.connectionCount, all.size());
    for (size_t i = in.firstConnection; i < end; ++i) {
        const TConLinkInfo& connection = all[i];
        if (connection.link == out.link) m_turnFlags = connection.flags;
        if (connection.link == out.link || connection.link == in.link || !connection.link.IsValid()) continue;
        if (!Read(connection.link, m_branchData, false)) return false;
        // Turned round unless it begins where the taken road does, so that its bearings lead away
        // from the junction.
        m_branchShape.Assign(m_branchData.points, m_branchData.points.front() != taken.shape.GetFirst());
        int32_t length = m_branchShape.GetLength();
        MakeLengthUsable(length);
        const TRoadTraits traits{m_branchData.traits};
        const int32_t sight = GetSightDistance(traits, taken.roadClass);
        m_branches.push_back({traits,
                              m_branchData.roadClass,
                              connection.flags,
                              {m_branchShape.GetNearBearing(), m_branchShape.GetBearingOver(sight)},
                              length <= sight});
    }
    return true;
}

// To be asked between two calls of Advance(), which refills the slots and branches. The next road
// is left out at an arrival, where the leg ends.
TJunction CRouteWalk::GetJunction() {
    const TRouteStep& step = GetStep();
    return {.in = GetPrevious().road,
            .out = step.road,
            .next = m_index > 0 && !step.arrival ? &GetSlot(m_index - 1).road : nullptr,
            .branches = m_branches,
            .turnFlags = m_turnFlags,
            .turnsBack = TurnsBack(m_index),
            .nextHasBranches = HasBranches(m_index),
            .bend = m_bend};
}
