/*
 * Answers questions about one stored route from the segments and links that its routing engine
 * holds. The constructor settles whether the engine may be read; after that GetCount and
 * GetPathLinks make a null engine look like an empty route, and GetPathSegment checks indices
 * against that count. Segments are numbered from the start and links from the destination, so code
 * that joins the two has to turn the order round. GetLinks, GetRouteLeg and GetRouteShape do not
 * check their range: it must come from FindLeg on the same object.
 */
#include "Engine/JSR293/Navigation/RouteQueries.h"

#include <algorithm>

#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/JSR293/Navigation/WaypointAddress.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "Platform/Core/Edition.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"

namespace {

// The sounds of a voice.
constexpr uint16_t kPromptOpening = 24;
// With a number the code is this plus the exit: 38 for the first, 44 for the seventh. The plain 37
// serves exits without a usable number.
constexpr uint16_t kPromptTakeExit = 37;  // the first to the seventh one follow
constexpr int32_t kCountedExits = 7;
constexpr struct {
    EManoeuvre kind;
    uint16_t code;
} kPromptCodes[] = {
    {EManoeuvre::Start, 27},
    {EManoeuvre::Arrival, 4},
    {EManoeuvre::TurnRight, 92},
    {EManoeuvre::TurnLeft, 93},
    {EManoeuvre::BearLeft, 91},
    {EManoeuvre::BearRight, 90},
    {EManoeuvre::SharpRight, 88},
    {EManoeuvre::SharpLeft, 89},
    {EManoeuvre::LeaveRoundabout, kPromptTakeExit},
    {EManoeuvre::ExitRight, kPromptTakeExit},
    {EManoeuvre::ExitLeft, kPromptTakeExit},
    {EManoeuvre::LeaveRoundaboutLeftHand, kPromptTakeExit},
    {EManoeuvre::TurnAroundRight, 61},
    {EManoeuvre::TurnAroundLeft, 61},
    {EManoeuvre::EnterRoundabout, 62},
    {EManoeuvre::Continue, 85},
    {EManoeuvre::Ferry, 98},
    {EManoeuvre::TrainFerry, 99},
    {EManoeuvre::LeftThenRight, 97},
    {EManoeuvre::RightThenLeft, 96},
    {EManoeuvre::KeepLeft, 87},
    {EManoeuvre::KeepRight, 86},
};

bool TakesToll(const TLinkPathData& link) {
    return link.flags & TLinkPathData::TollRoad;
}

// A null engine gives an empty text, so callers need not test for a route. For the summary, -1 as
// the segment asks for the whole route, while GetRouteLeg passes the first segment of its leg.
z48PWString Describe(const CRoutingEngine* engine, ERouteDescription form, int32_t segment) {
    z48PWString text;
    if (engine) engine->GetRouteDescription(text, form, segment);
    return text;
}

}  // namespace

// Each member is computed from the one before, so they must stay declared in this order. A
// non-null m_engine therefore implies that m_service and m_route are set too, which later methods
// rely on. Whether the engine is computing is asked only here.
CRouteQueries::CRouteQueries(const TRouteRef& route)
    : m_service(route.service),
      m_route(m_service ? m_service->GetRoutes().Find(route.id) : nullptr),
      m_engine(m_route && !m_route->engine->IsComputing() ? m_route->engine.get() : nullptr) {}

// --- The whole route

z48Api::EApiResult CRouteQueries::GetRouteWaypoints(z48Api::ILandmarkList& landmarks) const {
    // A route that exists but is still being calculated is reported as in use, one that is gone as
    // not found.
    if (!m_engine) return m_route ? z48Api::KInUse : z48Api::KNotFound;
    // The simulation start goes in front of the route's own waypoints. The first code that is not
    // zero ends the query.
    if (const CBaseWaypoint* start = m_service->GetGuidance().GetSimulationStart(m_route->id)) {
        if (const z48Api::EApiResult code = AddAsLandmark(landmarks, *start)) return code;
    }
    return AddAsLandmarks(landmarks, m_engine->GetWaypoints());
}

z48PWString CRouteQueries::GetRouteSummaryText() const {
    return Describe(m_engine, ERouteDescription::Summary, -1);
}

// The front link is the one at the destination, so the segment it leads to carries the distance
// and time of the entire route.
const TPathSegment* CRouteQueries::GetSegmentOfFirstLink() const {
    return GetPathLinks().empty() ? nullptr : GetPathSegment(GetPathLinks().front().nextTurn);
}

uint32_t CRouteQueries::GetFirstLinkDistance() const {
    const TPathSegment* arrival = GetSegmentOfFirstLink();
    return arrival ? arrival->distanceFromStart : 0;
}

uint32_t CRouteQueries::GetFirstLinkTime() const {
    const TPathSegment* arrival = GetSegmentOfFirstLink();
    return arrival ? arrival->timeFromStart : 0;
}

bool CRouteQueries::HasFlaggedLink() const {
    return std::ranges::any_of(GetPathLinks(), TakesToll);
}

std::span<const TLinkPathData> CRouteQueries::GetPathLinks() const {
    if (!m_engine) return {};
    return m_engine->GetPathLinks();
}

// --- Legs

// The indices may come from the map server: they count only as long as they lead on.
std::optional<CRouteQueries::TLegRange> CRouteQueries::FindLeg(int32_t leg) const {
    // Walks leg by leg, each beginning one segment after the last arrival. If segment 0 arrives at
    // 3 and segment 4 at 7, leg 1 is {4, 7}. With 8 segments, leg 2 would begin at 8, where
    // GetArrival gives -1 and the walk ends. An arrival before its own start also ends it; a
    // negative leg never enters the loop.
    for (int32_t first = 0; leg >= 0; --leg) {
        const int32_t last = GetArrival(first);
        if (last < first || last >= GetCount()) break;
        if (leg == 0) return TLegRange{first, last};
        first = last + 1;
    }
    return std::nullopt;
}

std::span<const TLinkPathData> CRouteQueries::GetLinks(const TLegRange& leg) const {
    const CPathLinkArray& links = m_engine->GetPathLinks();
    // The leg's last segment has the lower link index. If it lies at link 2 and the first segment
    // at link 5, the result is links 2 to 5, both included. Indices that do not fit give an empty
    // span.
    const int32_t from = GetPathSegment(leg.last)->link, to = GetPathSegment(leg.first)->link;
    if (from < 0 || from > to || to >= std::ssize(links)) return {};
    return {links.begin() + from, links.begin() + to + 1};
}

TRouteLeg CRouteQueries::GetRouteLeg(const TLegRange& range) const {
    TRouteLeg leg = {.name = Describe(m_engine, ERouteDescription::Summary, range.first),
                     .box = {},
                     .length = static_cast<uint32_t>(Measure(kDistance, range.first, range.last)),
                     .time = static_cast<uint32_t>(Measure(kTime, range.first, range.last)),
                     .hasTollRoads = std::ranges::any_of(GetLinks(range), TakesToll)};
    // The two ends come first, so the box has a value even if no link adds to it. Links without a
    // distance are left out. Both positions exist because the range came from FindLeg.
    leg.box = {*GetSegmentPosition(range.first), *GetSegmentPosition(range.last)};
    for (const TLinkPathData& link : GetLinks(range)) {
        if (link.distance > 0) leg.box.Union(link.box);
    }
    return leg;
}

z48std::vector<vec2i> CRouteQueries::GetRouteShape(const TLegRange& leg) const {
    z48std::vector<vec2i> points = {*GetSegmentPosition(leg.first)};
    // Drops a point equal to the one before. The list already holds the leg's start, so back() is
    // valid.
    const auto add = [&points](const vec2i& point) {
        if (point != points.back()) points.push_back(point);
    };
    // Links are read backwards to follow the direction of travel. For entries D, C, C, A the loop
    // adds the first point of C, skips the second entry of C because the link has not changed,
    // then adds that of D. With one link or none the signed index starts below zero, and only the
    // ends of the leg remain.
    const std::span<const TLinkPathData> links = GetLinks(leg);
    // The first link begins before the waypoint, or with it.
    for (ptrdiff_t i = std::ssize(links) - 2; i >= 0; --i) {
        const TLinkPathData& link = links[static_cast<size_t>(i)];
        if (link.link == links[static_cast<size_t>(i) + 1].link) continue;
        add(link.firstPoint);
    }
    add(*GetSegmentPosition(leg.last));
    return points;
}

// --- Segments

int32_t CRouteQueries::GetCount() const {
    return m_engine ? static_cast<int32_t>(m_engine->GetPathSegments().size()) : 0;
}

const TPathSegment* CRouteQueries::GetPathSegment(int32_t index) const {
    return index >= 0 && index < GetCount() ? &m_engine->GetPathSegments()[static_cast<size_t>(index)] : nullptr;
}

// The -1 for an unknown segment is no valid index either, so Measure and FindLeg reject it in
// turn.
int32_t CRouteQueries::GetArrival(int32_t index) const {
    const TPathSegment* segment = GetPathSegment(index);
    return segment ? segment->nextWaypoint : -1;
}

int32_t CRouteQueries::Measure(TMeasure measure, int32_t from, int32_t to) const {
    const TPathSegment *begin = GetPathSegment(from), *end = GetPathSegment(to);
    // Only kStart may stand in for a missing begin and counts as 0; any other bad index gives -1.
    // With values 300 and 1200 the result is 900, and from kStart it is 1200.
    if (!end || (!begin && from != kStart)) return -1;
    return static_cast<int32_t>(end->*measure - (begin ? begin->*measure : 0));
}

std::optional<vec2i> CRouteQueries::GetSegmentPosition(int32_t index) const {
    const TPathSegment* segment = GetPathSegment(index);
    return segment ? std::optional(m_engine->ToAbsolute(segment->position)) : std::nullopt;
}

bool CRouteQueries::IsAtVehicle(int32_t index) const {
    if (index != 0 || !m_engine) return false;
    const CGuidanceControl& guidance = m_service->GetGuidance();
    return guidance.IsNavigated(m_route->id) && guidance.HasCompleteRoute();
}

int32_t CRouteQueries::GetSegmentTurnIcon(int32_t index) const {
    const TPathSegment* segment = GetPathSegment(index);
    if (!segment) return -1;
    if (IsAtVehicle(index)) return TurnIcon::kStart;
    // The first and last segments are left out, so they keep the icon of their manoeuvre.
    const bool isOnTheWay = segment->IsAtWaypoint() && index != 0 && index != GetCount() - 1;
    if (isOnTheWay && z48Platform::GetEdition().hasWaypointTurnIcon) return TurnIcon::kWaypoint;
    return GetTurnIconId(segment->kind, 0);
}

// The one that its link is marked with, or else the nearest.
const CBaseWaypoint* CRouteQueries::FindWaypointAt(const TPathSegment& segment) const {
    const CSSWaypoints& waypoints = m_engine->GetWaypoints();
    const CPathLinkArray& links = m_engine->GetPathLinks();
    if (segment.link >= 0 && segment.link < std::ssize(links)) {
        const TWayPoint* marked = waypoints.GetWaypoint(links[static_cast<size_t>(segment.link)].waypoint);
        // The mark counts only if the waypoint was matched to exactly this position; otherwise the
        // search by distance decides.
        if (marked && marked->match.matchedPosition == segment.position) return marked;
    }
    // The squared distance is enough for comparing, and doubles keep the squares from overflowing
    // an integer. On a tie the earlier waypoint stays.
    const auto getDistance = [&segment](const TWayPoint* waypoint) {
        const vec2d way = vec2d(waypoint->match.matchedPosition) - vec2d(segment.position);
        return way.x * way.x + way.y * way.y;
    };
    const TWayPoint* nearest = waypoints.GetWaypoint(0);
    for (int32_t i = 1; i < waypoints.GetCount(); ++i) {
        if (getDistance(waypoints.GetWaypoint(i)) < getDistance(nearest)) nearest = waypoints.GetWaypoint(i);
    }
    return nearest;
}

z48PWString CRouteQueries::GetSegmentName(int32_t index) const {
    const TPathSegment* segment = GetPathSegment(index);
    if (!segment) return {};
    // The vehicle's position goes before a waypoint, as the first segment may count as both.
    // Without an address the segment's own text is used.
    const CBaseWaypoint* waypoint = IsAtVehicle(index)        ? &m_engine->GetCurrentPosition()
                                    : segment->IsAtWaypoint() ? FindWaypointAt(*segment)
                                                              : nullptr;
    if (!waypoint) return segment->text;
    z48PWString address = GetWaypointAddressText(*waypoint, &m_service->GetSceneMgr().GetWorldMap().GetWorldData());
    return address.IsEmpty() ? segment->text : address;
}

z48PWString CRouteQueries::GetInstructionText(int32_t index, bool isLong) const {
    return Describe(m_engine, isLong ? ERouteDescription::RoadWithTime : ERouteDescription::Road, index);
}

z48PWString CRouteQueries::GetLaneText(int32_t index) const {
    return Describe(m_engine, ERouteDescription::Lanes, index);
}

z48PWString CRouteQueries::GetSignpostText(int32_t index) const {
    return Describe(m_engine, ERouteDescription::Signpost, index);
}

// The opening sound comes first, then that of the manoeuvre. A kind missing from the table adds
// nothing.
z48std::vector<uint16_t> CRouteQueries::GetPromptCodes(int32_t index) const {
    const TPathSegment* segment = GetPathSegment(index);
    if (!segment) return {};
    z48std::vector<uint16_t> codes = {kPromptOpening};
    for (const auto& [kind, code] : kPromptCodes) {
        if (kind == segment->kind) codes.push_back(code);
    }
    // Entering a roundabout also announces the exit: exit 3 gives 24, 62, 40. Exit 9 is beyond the
    // counted ones and gives 24, 62, 37, while INT32_MAX leaves it at 24, 62.
    if (const int32_t exit = segment->exitNumber; segment->kind == EManoeuvre::EnterRoundabout && exit != INT32_MAX) {
        codes.push_back(static_cast<uint16_t>(kPromptTakeExit + (exit >= 1 && exit <= kCountedExits ? exit : 0)));
    }
    return codes;
}

std::optional<TTrafficEvent> CRouteQueries::GetTrafficEvent(int32_t index) const {
    return m_engine ? m_engine->GetSegmentInfo(index) : std::nullopt;
}
