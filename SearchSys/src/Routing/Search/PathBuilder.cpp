/*
 * Turns the steps of a found way into path links that run from the end waypoint back to the start,
 * ahead of the links already there. A step gets its speed, turn cost and flags first, then the
 * roads that meet it where it is left. Those are appended to a shared connection array, in which a
 * link keeps the index of its first entry and a count. When memory or the network fails, Build
 * returns false and the new links stay behind unfinished.
 */
#include "SearchSys/src/Routing/Search/PathBuilder.h"

bool CPathBuilder::Build(const TWay& way, CPathLinkArray& links) {
    const size_t count = way.steps.size();
    if (!z48std::TryResize(links, links.size() + count)) {
        Z48_LOG(Error, "arrPathLinks.push_back() failed! STL allocation error!");
        m_context.info.result = TAlgErrors::NoMemoryForRoute;
        return false;
    }
    // Moves the new entries from the back to the front. They are then filled in reverse: of three
    // steps, step 0 goes to links[2] and step 2 to links[0].
    std::rotate(links.begin(), links.end() - static_cast<ptrdiff_t>(count), links.end());
    for (size_t i = 0; i < count; ++i) {
        TLinkPathData& link = links[count - 1 - i];
        if (m_context.GivesUp() || !Fill(way, i, link)) return false;
        ReportProgress(way, i, link);
    }
    return true;
}

bool CPathBuilder::Fill(const TWay& way, size_t index, TLinkPathData& link) {
    const TWayStep& step = way.steps[index];
    const bool isFirst = index == 0, isLast = index + 1 == way.steps.size();
    m_network.Trim();
    const TRoadLink* road = m_network.Require(step.link, CRoadNetwork::EPurpose::Path);
    const TRoadLink* before =
        isFirst ? road : m_network.Require(way.steps[index - 1].link, CRoadNetwork::EPurpose::Path);
    if (!road || !before) return false;

    const CCostModel& costs = m_network.GetCosts();
    link.link = step.link;
    link.linkLength = z48Saturate<int32_t>(road->length);
    link.speed = z48Saturate<uint8_t>(costs.GetSpeed(*road));
    // Whoever stays on one link from waypoint to waypoint does not turn.
    const bool turns = before != road || (!isFirst && way.steps[index - 1].against != step.against);
    // The first step serves as its own predecessor and so costs no turn. Later on, the same link
    // in the other direction counts as one, since that is turning round.
    if (turns) link.time = costs.GetTurnPenalty({*before, *road, step.against});
    if (step.against) link.flags |= TLinkPathData::AgainstLink;
    if (road->attributes & TLinkAttributes::Toll) link.flags |= TLinkPathData::TollRoad;
    if (road->isClosed || road->isForResidents) link.flags |= TLinkPathData::Restricted;
    if (isFirst) link.waypoint = m_leg.start.match.number;
    // Comes second, so that on a way of a single link the end's number replaces the start's; the
    // test for goesOn reads it.
    if (isLast) link.waypoint = m_leg.end.match.number;

    link.firstConnection = static_cast<uint32_t>(m_connections.size());
    const bool goesOn = !isLast || link.waypoint == TWaypointMatchData::kNoNumber;
    return !goesOn || AddConnections(*road, !step.against, link);
}

bool CPathBuilder::AddConnections(const TRoadLink& road, bool atEnd, TLinkPathData& link) {
    const std::span<const TConnection> connections = road.GetConnections(atEnd);
    if (connections.size() <= 1) return true;
    if (!z48std::TryResize(m_connections, link.firstConnection + connections.size())) {
        Z48_LOG(Error, "m_ArrConLinkInfo.push_back() failed! STL allocation error!");
        m_context.info.result = TAlgErrors::NoMemoryForRoute;
        return false;
    }
    for (const TConnection& connection : connections) {
        // A side road that can't be had is listed without flags; only a failure of the network,
        // asked for after the loop, ends the build.
        const TRoadLink* other = m_network.Peek(connection.link, CRoadNetwork::EPurpose::SideRoad);
        m_connections[link.firstConnection + link.connectionCount++] = {
            connection.link, other ? DescribeSideRoad(road, atEnd, *other) : uint8_t{0}};
    }
    return !m_network.HasFailed();
}

uint8_t CPathBuilder::DescribeSideRoad(const TRoadLink& road, bool atEnd, const TRoadLink& other) const {
    uint8_t flags = 0;
    const TRoadLink* const turn[] = {&road, &other};
    if (CTurnRestrictions(m_network, false).IsMoveForbidden(turn, {})) flags |= TConLinkInfo::ForbiddenTurn;
    for (const TCdmEntry& entry : road.GetRestrictions()) {
        if (entry.first == other.link && entry.word & TRestriction::IsRemark) flags |= TConLinkInfo::HasRemark;
    }
    const TRoadLink::TEnds ends = other.GetEndsAt(road, atEnd);
    // A link can touch the junction with both ends, and one that may be entered is enough. Leaving
    // the road at its end means travelling along it, hence the negated atEnd below.
    const bool canEnter = (ends.start && other.Allows(false)) || (ends.end && other.Allows(true));
    if (!canEnter || !road.Allows(!atEnd)) flags |= TConLinkInfo::WrongWay;

    constexpr uint32_t kShort = 20;
    if (other.length >= kShort) return flags;
    if (other.connectionCounts[0] == 0 || other.connectionCounts[1] == 0) flags |= TConLinkInfo::Stub;
    // The index picks the far end: a link that touches the junction with its start is looked at
    // where it ends, and the other way round.
    if (other.restrictionCount == 2 && other.restrictions[0].word & TRestriction::ForFirstVehicle &&
        other.GetConnections(ends.start).size() == 1) {
        flags |= TConLinkInfo::Gate;
    }
    return flags;
}

void CPathBuilder::ReportProgress(const TWay& way, size_t index, const TLinkPathData& link) {
    constexpr size_t kLinksPerReport = 11;
    if (index == way.joint) m_length = 0;
    m_length += link.linkLength;
    // The length is added before this, so links without a report still count. Without a distance
    // there is nothing to divide by.
    if ((index + 1) % kLinksPerReport != 0 || m_leg.distance == 0) return;
    const auto phase = index < way.joint ? TRouteProgress::EPhase::ToStart : TRouteProgress::EPhase::ToEnd;
    // Either side of the joint is taken for half the leg: 3000 metres of a leg of 10000 make 60
    // percent. A detour would exceed 100 and is capped.
    const auto percent = z48Round<int32_t>(100 * static_cast<double>(m_length) / (m_leg.distance * 0.5));
    m_context.progress.ReportSearch(m_leg.index, phase, std::min(percent, 100));
}
