/*
 * Ties a waypoint to a link of the map and derives from it the names, the distances to both ends
 * of the link and whether a route can begin or end there. Each search overwrites m_found, and
 * naming, measuring and the distance checks read it, so they have to follow the search they belong
 * to. Match does this for waypoints, with a detour over footpaths for drivers; Describe does it
 * for the debug view of a link. A search that finds no link is not a failure: it shows as a
 * distance of INT32_MAX.
 */
#include "SearchSys/src/Routing/Calculation/WaypointMatcher.h"

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Routing/Turns/Road.h"

namespace {

// Measure needs the points of the link, Name the parts of its name; a search without these flags
// would not ask for them.
constexpr uint16_t kNamedShape = kRLT_POINTS | kRLT_NAME | kRLT_NAMEFIELDS | kRLT_NAMETEXT;
constexpr int32_t kUnnamedRoadText = 71;

// What the user has called it stays.
void NameIfNameless(TWayPoint& waypoint, const z48PWString& name) {
    if (waypoint.GetText(CBaseWaypoint::Name).IsEmpty()) waypoint.SetText(CBaseWaypoint::Name, name);
}

void NameByPosition(TWayPoint& waypoint) {
    z48PWString text;
    CHelperFunctions::FormatPositionText(text, waypoint.position);
    NameIfNameless(waypoint, text);
}

}  // namespace

TSegmentProjection ProjectPointOnSegment(const vec2i& point, const vec2i& start, const vec2i& end) {
    using z48PGeometry2D::GetDistance;
    // The foot stays within the segment. From (0,0) to (100,0) the point (30,40) gives foot
    // (30,0), 30 and 70 to the ends and 40 to the point; (130,40) gives foot (100,0), 100, 0 and
    // 50.
    const vec2i foot = z48PGeometry2D::GetNearestPointOnSegment(start, end, point);
    return {foot, GetDistance(start, foot), GetDistance(foot, end), GetDistance(start, end), GetDistance(foot, point)};
}

bool CWaypointMatcher::Match(TWayPoint& waypoint, const CRoutingEngine::TMatchWanted& wanted) {
    TWaypointMatchData& match = waypoint.match;
    const vec2i place = m_map.ToMapRelative(waypoint.position);
    // Resets everything of an earlier match but the number. The distances must begin afresh, since
    // Measure adds to them.
    match.number = std::exchange(match, {}).number;
    // FindLink and Measure take the place from here. Where nothing is measured, the matched
    // position remains the waypoint's own.
    match.ownPosition = match.matchedPosition = place;
    if (!FindLink(waypoint, wanted)) {
        Z48_LOG(Error, "AddWaypoint(): FindNearestMapObjects(pt(%i,%i)) failed!", place.x, place.y);
        return false;
    }
    const bool isNear = HasFoundNearLink();
    if (!isNear && wanted.names) NameByPosition(waypoint);
    if (isNear && place.x >= 0 && place.y >= 0) {
        if (wanted.names && !Name(waypoint, wanted.replacesStreet)) return false;
        if (wanted.link) match.link = m_found.link.link;
        if (wanted.distances) Measure(match);
        match.routingPossible = true;
    }
    // Other roads are looked for during the calculation, and installed maps are nothing for its thread.
    if (!isNear) match.routingPossible = !wanted.except && MayGetRoadsLater(waypoint.position);
    return true;
}

// Its own street is preferred to any that is nearer.
bool CWaypointMatcher::FindLink(const TWayPoint& waypoint, const CRoutingEngine::TMatchWanted& wanted) {
    const vec2i& place = waypoint.match.ownPosition;
    C3DFile::TNearestQuery query{TMatchType::Link, kNamedShape};
    query.link = wanted.onLink;
    // Traveller, reach and excepted links are not set yet, so a link asked for by its reference is
    // taken without regard to them. If the search fails, the general one below follows.
    if (query.link.IsValid() && m_map.FindNearestMapObjects(place, query, m_found)) {
        // Whoever walks along a motorway, as positions have it, is on a path beside it.
        if (wanted.traveller != ETraveller::Walker || m_found.link.traits & TRoadTraits::ForPedestrians) return true;
    }
    // Otherwise the searches below would still ask for that one link.
    query.link = {};

    z48PWString street(waypoint.GetText(CBaseWaypoint::Street));
    CHelperFunctions::StripNamePrefix(street);
    street.Trim();
    query.traveller = wanted.traveller;
    query.reach = wanted.reach;
    query.except = wanted.except;
    if (!street.IsEmpty() && !wanted.except) {
        query.name = street;
        if (!m_map.FindNearestMapObjects(place, query, m_found)) return false;
        // A road found by its street name is final, so a driver is not sent on to FindRoadOfDoor.
        // Only when no such street is found does the search go on without the name.
        if (m_found.linkDistance != INT32_MAX) return true;
        query.name = {};
    }
    if (!m_map.FindNearestMapObjects(place, query, m_found)) return false;
    return wanted.traveller != ETraveller::Driver || FindRoadOfDoor(place, wanted);
}

// Where the nearest road is far away, or an expressway that nobody crosses, the footpath at the door leads to a better
// one: to a hut one sets out where its path begins. Without that the nearest has to do. Nobody gets out on a motorway,
// but for the ramps of a rest area: another road is better, unless it is more than twice as far away.
bool CWaypointMatcher::FindRoadOfDoor(const vec2i& place, const CRoutingEngine::TMatchWanted& wanted) {
    constexpr uint8_t kExpresswayClass = kMotorwayClass + 1;
    constexpr int32_t kBesideRoad = 30, kFarFromRoads = 300, kLongWay = 500;  // metres
    constexpr int32_t kSlowerAcross = 3;                                      // the country than along a footpath
    const int32_t distance = GetFoundDistance();
    if (distance == INT32_MAX) return true;
    const bool isFar = distance > kFarFromRoads;
    // A lower class is a bigger road. Within 300 m the nearest stays if it is at most 30 m away or
    // smaller than an expressway.
    if (!isFar && (distance <= kBesideRoad || m_found.link.roadClass > kExpresswayClass)) return true;

    // Link, class and distance are kept aside, as the next search replaces m_found.
    const TLinkRef nearest = m_found.link.link;
    const bool isMotorway = m_found.link.roadClass == kMotorwayClass && !TRoadTraits{m_found.link.traits}.IsRamp();
    C3DFile::TNearestQuery query{.type = TMatchType::Link,
                                 .flags = kNamedShape,
                                 .traveller = isMotorway ? ETraveller::Walker : ETraveller::Anyone,
                                 .reach = wanted.reach,
                                 .except = wanted.except};
    if (!m_map.FindNearestMapObjects(place, query, m_found)) return false;
    // With the motorway at 40 m, another road at 81 m is still taken, as 81 / 2 is 40, but not one
    // at 82 m. Halving also copes with INT32_MAX, where nothing else was found, while doubling
    // could overflow.
    if (isMotorway && GetFoundDistance() / 2 > distance) {
        query.link = nearest;
    } else if (m_found.link.roadClass == kPathClass) {
        // With the nearest road 800 m away and a path at 100 m, 700 m across country are saved,
        // and the way along footpaths may be up to 2100 m long.
        const int32_t saved = isMotorway ? distance : distance - GetFoundDistance();
        query.link = FollowFootpaths(place, isFar ? kSlowerAcross * saved : kLongWay);
    } else if (isMotorway) {
        query.link = m_found.link.traits & TRoadTraits::Tunnel ? nearest : m_found.link.link;
    }
    if (wanted.except && wanted.except->contains(query.link)) query.link = {};
    // Reached without a link when no road lies along the footpaths, when the one chosen is
    // excepted, or when the second search brought nothing better.
    if (!query.link.IsValid()) query.link = nearest;
    // Searches again for the chosen link, so that m_found holds its points and names for Name and
    // Measure.
    return m_map.FindNearestMapObjects(place, query, m_found);
}

// The road that is reached first from the footpath that has been found; none when it is farther than so many metres.
TLinkRef CWaypointMatcher::FollowFootpaths(const vec2i& place, int32_t longest) {
    TWaypointMatchData start;
    start.ownPosition = place;
    // Splits the footpath in m_found at the point nearest to the place, for the distances to its
    // two ends.
    Measure(start);
    // Being sorted, its first entry is the nearest one, so the links are taken in the order of
    // their distance, as in Dijkstra's algorithm.
    z48std::set<std::pair<int32_t, TLinkRef>> waiting;  // by the distance to where they begin
    z48std::set<TLinkRef> passed;
    TLinkRoutingData link;
    const auto leave = [&](double toStart, double toEnd) {
        // The connections at the start of the link come first in the array, followed by those at
        // its end.
        for (int32_t i = 0; i < link.connectionsAtStart + link.connectionsAtEnd; ++i) {
            const double distance = i < link.connectionsAtStart ? toStart : toEnd;
            if (distance <= longest) waiting.emplace(z48Round<int32_t>(distance), link.connections[i].link);
        }
    };
    passed.insert(m_found.link.link);
    if (!m_map.ReadLinkRouteData(link, m_found.link.link)) return {};
    leave(start.distanceToStart, start.distanceToEnd);
    while (!waiting.empty()) {
        const auto [distance, next] = *waiting.begin();
        waiting.erase(waiting.begin());
        // A link may wait several times with different distances. The first time it is taken is
        // the shortest, later ones are skipped, and so is a link that can't be read.
        if (!passed.insert(next).second || !m_map.ReadLinkRouteData(link, next)) continue;
        if (link.roadClass < kPathClass && !(link.attributes & TLinkAttributes::Tunnel)) return next;
        const bool isForWalkers = link.roadClass == kPathClass || link.roadClass == kPedestrianClass;
        // From where it begins nothing is reached that is not waiting already.
        if (isForWalkers) leave(distance + link.length, distance + link.length);
    }
    return {};
}

// In metres.
int32_t CWaypointMatcher::GetFoundDistance() const {
    // Scaled, the mark for nothing found would become an ordinary distance.
    if (m_found.linkDistance == INT32_MAX) return INT32_MAX;
    return z48Round<int32_t>(static_cast<float>(m_found.linkDistance * m_map.GetDistances().GetDistanceFactor()));
}

bool CWaypointMatcher::HasFoundNearLink() const {
    constexpr int32_t kFarthest = 10000;  // metres
    // Also false when nothing was found, as INT32_MAX is above the limit.
    return GetFoundDistance() <= kFarthest;
}

bool CWaypointMatcher::MayGetRoadsLater(const vec2i& position) const {
    IReader* reader = m_map.GetReader();
    return reader && reader->IsPositionInMap(position);
}

void CWaypointMatcher::FormatLinkName() {
    TLinkAllData& link = m_found.link;
    const CHelperFunctions::TNamedLink source{m_map, link.link, link.roadClass, link.traits, link.countryCode};
    // Changes the name within m_found, where Name and DescribePlace read it afterwards.
    if (!link.name.IsEmpty()) CHelperFunctions::_ProcessLinkName(link.name, &source);
}

bool CWaypointMatcher::Name(TWayPoint& waypoint, bool replacesStreet) {
    FormatLinkName();
    TLinkAllData& link = m_found.link;
    const bool hasArea = link.adminPosition != TTileSection::kNone;
    if (hasArea &&
        !m_map.GetWaypointAdminAreaName(link.adminPosition, m_map.MakeGridTileId(link.link.tile), waypoint)) {
        Z48_LOG(Error, "AddWaypoint(): ReadAdminRecord(%i) failed! ", link.adminPosition);
        return false;
    }
    const z48PWString unnamed = m_map.GetStringUI(kUnnamedRoadText);
    if (!link.name.IsEmpty()) {
        CHelperFunctions::TruncateName(link.name);
        const z48PWString& street = waypoint.GetText(CBaseWaypoint::Street);
        // The user's street gives way if it contains the road's name in whatever case, as "Main
        // Street North" does "Main Street", or if it is only the text for unnamed roads. Any other
        // street stays unless replacement is wanted.
        if (replacesStreet || street.IsEmpty() || street.FindNoCase(link.name) >= 0 || street == unnamed) {
            waypoint.SetText(CBaseWaypoint::Street, link.name);
        }
    } else if (hasArea) {
        NameIfNameless(waypoint, unnamed);
    } else {
        NameByPosition(waypoint);
    }
    return true;
}

void CWaypointMatcher::Measure(TWaypointMatchData& match) const {
    const CWGS84Utils& distances = m_map.GetDistances();
    const TLinkAllData& link = m_found.link;
    match.segment = link.nearestSegment;
    match.linkLength = 0;
    for (int32_t i = 0; i + 1 < std::ssize(link.points); ++i) {
        const vec2i start = distances.ConvertMapToMeters(link.points[i]);
        const vec2i end = distances.ConvertMapToMeters(link.points[i + 1]);
        const int32_t length = z48PGeometry2D::GetDistance(start, end);
        match.linkLength += length;
        // With segments of 100, 50 and 200 m and the foot 20 m into the second, the start is 100 +
        // 20 = 120 m away, the end 30 + 200 = 230 m, and the link is 350 m long.
        if (i != match.segment) {
            (i < match.segment ? match.distanceToStart : match.distanceToEnd) += length;
            continue;
        }
        const TSegmentProjection on =
            ProjectPointOnSegment(distances.ConvertMapToMeters(match.ownPosition), start, end);
        match.distanceToStart += on.fromStart;
        match.distanceToEnd += on.toEnd;
        match.matchedPosition = distances.ConvertMetersToMap(on.foot);
        match.bearing = static_cast<float>(distances.GetHeading(link.points[i], link.points[i + 1]));
    }
    // A link whose points all coincide still gets a length of 1, so the length is not 0 after
    // measuring.
    if (match.linkLength == 0) match.linkLength = 1;
}

bool CWaypointMatcher::Describe(const vec2i& position, TLinkDebugData& data) {
    data = {};
    const vec2i place = m_map.ToMapRelative(position);
    if (place.x < 0 || place.y < 0) return false;
    if (!m_map.FindNearestMapObjects(place, {TMatchType::LinkAndNode, kNamedShape | kRLT_SIGNS | kRLT_MASTERDATA},
                                     m_found)) {
        Z48_LOG(Error, "DoMatchForLinkDebug: FindNearestMapObjects(pt(%i,%i)) failed!", place.x, place.y);
        return false;
    }
    if (!HasFoundNearLink()) {
        CHelperFunctions::FormatPositionText(data.label, position);
        return true;
    }
    // Has to come before the copy below: it forms the name within m_found.link, and the drawing
    // takes that over.
    DescribePlace(position, data);
    const TLinkAllData& link = data.drawing = m_found.link;
    data.firstPoint = m_map.ToAbsolute(link.points.front());
    data.lastPoint = m_map.ToAbsolute(link.points.back());
    // If this read fails the answer is false, though label, area and drawing are already filled
    // in.
    return Z48_LOG_UNLESS(m_map.ReadLinkRouteData(data.routing, link.link),
                          "DoMatchForLinkDebug: ReadLinkRouteData() failed reading record(%i) from tile (%i)",
                          link.link.record, link.link.tile.GetWord());
}

void CWaypointMatcher::DescribePlace(const vec2i& position, TLinkDebugData& data) {
    FormatLinkName();
    const TLinkAllData& link = m_found.link;
    z48PWString area;
    if (link.adminPosition != TTileSection::kNone) {
        m_map.GetAdminAreaName(link.adminPosition, m_map.MakeGridTileId(link.link.tile), area, {}, 0);
    }
    if (!area.IsEmpty()) data.area = area;
    if (!link.name.IsEmpty()) {
        data.label = link.name;
    } else if (!m_found.nodeName.IsEmpty()) {
        data.label.Format(u"Near %s", m_found.nodeName);
        // Near a named node the label says enough, so the area found above is dropped.
        data.area.Clear();
    } else {
        CHelperFunctions::FormatPositionText(data.label, position);
    }
}
