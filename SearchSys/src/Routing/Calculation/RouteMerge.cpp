/*
 * Finds where a vehicle can come back to its route, cuts off what lies before that place and joins
 * a new way to the rest. Links run from the destination back to the start, segments from the start
 * onwards, so a cut takes links off the end of their array but segments off the beginning of
 * theirs. CutRouteBehind comes before ReroutingMerge, which takes the last link that is left for
 * the joint. All the indices between the two arrays, and the distances and times from the start,
 * have to be shifted together, or links and manoeuvres no longer match.
 */
#include "SearchSys/src/Routing/Calculation/RouteMerge.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Routing/SameTurns.h"

namespace {

// Links are counted as the route keeps them: the next one on the way has the next lower index.
class CJoinSearch {
public:
    explicit CJoinSearch(const TRoute& route) : m_route(route), m_links(route.links) {}

    bool LeadsToLegStart(size_t link) const {
        // A negative nextTurn becomes a huge number here, so the one comparison below refuses it
        // too.
        const auto segment = static_cast<size_t>(m_links[link].nextTurn);
        return segment < m_route.segments.size() && m_route.segments[segment].kind == EManoeuvre::Start;
    }
    bool HaveSameTurn(size_t a, size_t b) const { return m_links[a].nextTurn == m_links[b].nextTurn; }

    // The distance is that from the start of the route to the end of the link.
    bool IsGoodPlace(size_t link, int64_t distance) const {
        constexpr int64_t kNearStart = 9999;
        const size_t count = m_links.size();
        // Reads the link after this one on the way, at link - 1, so it must not be called for link
        // 0.
        if (!IsPlain(link) || !IsPlain(link - 1) || !HaveSameTurn(link, link - 1)) return false;
        if (link + 1 < count && !(IsPlain(link + 1) && HaveSameTurn(link, link + 1))) return false;
        if (link + 2 < count && HaveSameTurn(link + 1, link + 2) && distance <= kNearStart) return false;
        return !WasTravelledBefore(link) && IsFarFromWaypoint(link);
    }

private:
    bool IsPlain(size_t link) const {
        return !(m_links[link].flags & (TLinkPathData::InsideManoeuvre | TLinkPathData::NearManoeuvre));
    }
    bool WasTravelledBefore(size_t link) const {
        // The span runs from this link back to the start of the route and holds the link itself,
        // so a count of 2 means that it was driven once before.
        return std::ranges::count(std::span(m_links).subspan(link), m_links[link].link, &TLinkPathData::link) > 1;
    }
    bool IsFarFromWaypoint(size_t link) const {
        constexpr int64_t kNear = 5999;
        // Adds up towards the destination, the link itself included. With links of 2500 m the
        // third brings 7500 m and is enough; a leg's start or the route's end before that is too
        // near.
        for (int64_t distance = 0;; --link) {
            distance += m_links[link].distance;
            if (distance > kNear) return true;
            if (link == 0 || LeadsToLegStart(link)) return false;
        }
    }

    const TRoute& m_route;
    const CPathLinkArray& m_links;
};

uint32_t SubtractOrZero(uint32_t value, uint32_t part) {
    // The values are unsigned: 300 - 500 would wrap round to about four billion.
    return part > value ? 0 : value - part;
}

}  // namespace

std::optional<TJoinPoint> FindJoinPoint(const TRoute& route, int64_t radius, bool& skips) {
    const CJoinSearch search(route);
    const size_t count = route.links.size();
    int64_t distance = 0;
    for (size_t link = count; link-- > 0;) {
        distance += route.links[link].distance;
        const auto linksBefore = static_cast<int32_t>(count - link);
        const bool endsLeg = link + 1 < count && !search.HaveSameTurn(link, link + 1) && search.LeadsToLegStart(link);
        // The exchange clears skips at the first leg end met, so only one waypoint is passed over.
        // Link 0 does not count, since nothing of the route would be left behind it.
        if (endsLeg && !std::exchange(skips, false) && link > 0) {
            return TJoinPoint{true, linksBefore, route.links[link].nextTurn};
        }
        if (link > 0 && distance >= radius && search.IsGoodPlace(link, distance)) return TJoinPoint{false, linksBefore};
    }
    return std::nullopt;
}

CRouteMerge::TStretch CRouteMerge::MeasureUpTo(int32_t segment) const {
    TStretch stretch;
    const CPathLinkArray& links = m_route.links;
    for (auto link = links.rbegin(); link != links.rend() && link->nextTurn == segment; ++link) stretch.Add(*link);
    return stretch;
}

void CRouteMerge::CutRouteBehind(int32_t linkCount, int32_t segment) {
    CPathLinkArray& links = m_route.links;
    CPathSegmentArray& segments = m_route.segments;
    // Shortening the array at its end drops the links driven first. Those that remain keep their
    // indices, which is why the link of a segment needs no change below.
    links.resize(links.size() - std::min<size_t>(std::max(linkCount, 0), links.size()));
    // Within a leg the given segment is ignored: the first link left tells which manoeuvre comes
    // next.
    if (Z48_ASSERT_AS(!links.empty(), "m_ArrPathLinks.size() > 0") && !m_atLegStart) segment = links.back().nextTurn;
    if (!Z48_ASSERT_AS(segment >= 0 && segment < std::ssize(segments), "nPathSegArrayID >= 0") || links.empty()) {
        links.clear();
        segments.clear();
        return;
    }
    const TStretch kept = m_atLegStart ? TStretch() : MeasureUpTo(segment);
    // With a turn 5000 m from the old start and 1200 m of links kept before it, 3800 m are
    // dropped: the turn is then at 1200 m, and one at 9000 m moves to 5200 m.
    const TStretch dropped{SubtractOrZero(segments[segment].distanceFromStart, kept.distance),
                           SubtractOrZero(segments[segment].timeFromStart, kept.time)};
    segments.erase(segments.begin(), segments.begin() + segment);
    for (TPathSegment& at : segments) {
        at.nextWaypoint -= segment;
        if (at.distanceFromStart == 0) continue;
        at.distanceFromStart = SubtractOrZero(at.distanceFromStart, dropped.distance);
        at.timeFromStart = SubtractOrZero(at.timeFromStart, dropped.time);
    }
    for (TLinkPathData& link : links) link.nextTurn -= segment;
}

bool CRouteMerge::ReroutingMerge(CPathLinkArray& links, CPathSegmentArray& segments) {
    if (m_route.links.empty()) return Insert(links, segments);
    if (links.empty() || segments.empty()) return false;
    // Has to come before Insert: while the two parts are still apart, a shift of the route's
    // numbers cannot touch those of the new way.
    Renumber(links, segments);
    const size_t newSegments = segments.size();
    if (!Insert(links, segments)) return false;
    PlaceConnectors(m_route.links);
    if (!m_atLegStart) CountTurnsAtSeam(newSegments);
    return true;
}

// Answers the part of the way from its last manoeuvre up to the joint, which leads to that manoeuvre of the route now.
CRouteMerge::TStretch CRouteMerge::TakeJoint(CPathLinkArray& links, int32_t nextTurn) {
    const auto hasTurn = [](const TLinkPathData& link) { return link.nextTurn >= 0; };
    const auto count = static_cast<size_t>(std::ranges::find_if(links, hasTurn) - links.begin());

    TLinkPathData &joint = m_route.links.back(), &arrival = links.front();
    // The joint stays in the route with its own nextTurn, but is entered as the new way enters it,
    // so direction, length, time and first point are those of the arrival. That link is then
    // erased, or the joint would be in the route twice.
    joint.flags &= ~TLinkPathData::AgainstLink;
    joint.flags |= arrival.flags & TLinkPathData::AgainstLink;
    joint.distance = arrival.distance;
    joint.time = arrival.time;
    joint.firstPoint = arrival.firstPoint;
    joint.box = arrival.box;
    links.erase(links.begin());

    TStretch stretch;
    for (TLinkPathData& link : std::span(links).first(std::min(count, links.size()))) {
        link.nextTurn = nextTurn;
        stretch.Add(link);
    }
    return stretch;
}

void CRouteMerge::Renumber(CPathLinkArray& links, CPathSegmentArray& segments) {
    const auto added = static_cast<int32_t>(segments.size());
    const auto oldLinks = static_cast<int32_t>(m_route.links.size());
    // Read before the route's segments are shifted. If the new way has 3 segments and its waypoint
    // is the last, index 2, while the old one is at 4, it becomes 2 + 4 + 1 = 7, the same as 4
    // shifted by 3.
    const int32_t toWaypoint = m_route.segments.empty() ? 0 : m_route.segments[0].nextWaypoint + 1;
    for (TPathSegment& segment : segments) {
        // New links go behind the old ones. With 50 old links, link 1 of the way gets index 51 at
        // a leg's start, but 50 at a joint, where link 0 falls together with the joint at 49.
        segment.link += m_atLegStart ? oldLinks : oldLinks - 1;
        if (!m_atLegStart) segment.nextWaypoint += toWaypoint;
    }
    if (m_atLegStart) links[0].nextTurn = added;
    const TStretch fresh = m_atLegStart ? TStretch() : TakeJoint(links, added);
    for (TLinkPathData& link : m_route.links) {
        if (link.nextTurn >= 0) link.nextTurn += added;
    }

    const TStretch old = MeasureUpTo(added);
    TPathSegment& last = segments.back();
    // From the last new manoeuvre to the first old one: 400 m of new links and 900 m from the
    // joint on make 1300 m. The joint is counted in the old part only.
    last.distance = fresh.distance + old.distance;
    last.time = fresh.time + old.time;
    for (TPathSegment& segment : m_route.segments) {
        segment.nextWaypoint += added;
        segment.distanceFromStart += last.distanceFromStart + fresh.distance;
        segment.timeFromStart += last.timeFromStart + fresh.time;
    }
}

bool CRouteMerge::Insert(CPathLinkArray& links, CPathSegmentArray& segments) {
    const auto insert = [&](auto& into, auto where, auto& elements, const char* name) {
        try {
            into.insert(where, std::make_move_iterator(elements.begin()), std::make_move_iterator(elements.end()));
            return true;
        } catch (const std::bad_alloc&) {
            Z48_LOG(Error, "%s.insert() failed! Stl allocation error!", name);
            m_route.info.result = TAlgErrors::NoMemoryForRoute;
            return false;
        }
    };
    // If the second insertion fails, the new links are already in the route without their
    // segments, so the route can't be used any more.
    return insert(m_route.links, m_route.links.end(), links, "m_ArrPathLinks") &&
           insert(m_route.segments, m_route.segments.begin(), segments, "m_ArrPathSegments");
}

void CRouteMerge::CountTurnsAtSeam(size_t firstOldSegment) {
    if (firstOldSegment == m_route.segments.size()) return;
    const TPathSegment& turn = m_route.segments[firstOldSegment];
    // The higher index is passed first. With the turn at link 40 and the one before it at 47,
    // links 41 to 47 are counted, a stretch that is partly new and partly old.
    const int32_t nearest = turn.link + 1, farthest = m_route.segments[firstOldSegment - 1].link;
    if (Z48_ASSERT_AS(nearest >= 0, "nNextTurnLinkArrayID >= 0") &&
        Z48_ASSERT_AS(farthest < std::ssize(m_route.links),
                      "nPreviousTurnLinkArrayID < (int32)m_ArrPathLinks.size()") &&
        nearest <= farthest) {
        CountSameTurns(std::span(m_route.links).subspan(nearest, farthest - nearest + 1), turn.kind);
    }
}
