#include "SearchSys/src/Routing/PRRouting.h"

#include <cfloat>

#include "Platform/Core/TryStep.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/Calculation/RouteCache.h"
#include "SearchSys/src/Routing/Calculation/RouteCalculation.h"
#include "SearchSys/src/Routing/Calculation/RouteMerge.h"
#include "SearchSys/src/Routing/Calculation/WaypointMatcher.h"

namespace {

ETraveller GetTraveller(const TRouteChoices& choices) {
    return choices.IsWalking() ? ETraveller::Walker : ETraveller::Driver;
}

}  // namespace

std::unique_ptr<CRoutingEngine> CRoutingEngine::Create() {
    return std::unique_ptr<CRoutingEngine>(new CRoutingEngine);
}

CRoutingEngine::CRoutingEngine() {
    m_waypoints.SetRoutingEngine(this);
}

CRoutingEngine::~CRoutingEngine() {
    CancelAndWait();
    m_matcher = nullptr;
    ResetRouteAndWaypoints();
    ReleaseMap();
}

// The map.

bool CRoutingEngine::BindMap(uint32_t mapId) {
    if (m_pDBReader && mapId == m_mapId) return true;
    ReleaseMap();
    m_mapId = mapId;
    return z48PTryStep([&] { m_pDBReader = C3DFile::GetInstance(mapId); });
}

void CRoutingEngine::ReleaseMap() {
    if (m_pDBReader) C3DFile::DeleteInstance(std::exchange(m_pDBReader, nullptr), m_mapId);
}

// Whoever still has a route on the map keeps its file, also when the map has been closed and opened again.
bool CRoutingEngine::TakeReader(IReader* reader, IUIString* strings) {
    if (m_pDBReader->IsInitialised() && m_pDBReader->GetReader() == reader) return true;
    return Z48_LOG_UNLESS(m_pDBReader->Init(reader, strings), "Error initialization db reader!");
}

bool CRoutingEngine::Init(IReader* reader, IUIString* strings, IUpdateRouteDrawing* listener, uint32_t mapId) {
    if (!reader || mapId == kNoMap) return true;
    if (!BindMap(mapId) || !TakeReader(reader, strings)) return false;
    if (listener) m_listener = listener;
    return true;
}

bool CRoutingEngine::SetJSRReader(IReader* reader, uint32_t mapId, IUIString* strings, bool force) {
    if (mapId == kNoMap || (mapId == m_mapId && m_pDBReader)) return true;
    if (!BindMap(mapId)) return false;
    return (!reader && HasDBReader() && !force) || TakeReader(reader, strings);
}

bool CRoutingEngine::HasDBReader() const {
    return m_pDBReader && m_pDBReader->GetReader();
}

void CRoutingEngine::SetReferenceLatitude(double scale) {
    if (m_pDBReader) m_pDBReader->SetLatitudeFactor(scale);
}

double CRoutingEngine::GetReferenceLatitude() const {
    return m_pDBReader ? m_pDBReader->GetDistances().GetLatitudeFactor() : 1;
}

// Waypoints.

void CRoutingEngine::NotifyWaypointsChanged() {
    if (m_matcher) m_matcher->RestartMatching();
}

void CRoutingEngine::OnWaypointsChanged(EChange change) {
    if (m_listener) m_listener->OnWaypointsChanged(*this, change);
}

bool CRoutingEngine::SetWaypointData(TWayPoint& waypoint, const TMatchWanted& wanted) {
    if (m_pDBReader) return CWaypointMatcher(*m_pDBReader).Match(waypoint, wanted);
    waypoint.match.routingPossible = true;
    return true;
}

bool CRoutingEngine::DoMatchForWaypoint(CBaseWaypoint& waypoint, TWaypointMatchData* match) {
    TWayPoint matched(waypoint);
    const TMatchWanted wanted{.names = true, .link = false, .distances = false, .replacesStreet = true};
    if (!Z48_LOG_UNLESS(SetWaypointData(matched, wanted), "DoMatchForWaypoint(): SetWaypointData() failed!")) {
        return false;
    }
    if (match) *match = matched.match;
    waypoint = matched;
    return true;
}

bool CRoutingEngine::DoMatchForLinkDebug(const vec2i& position, TLinkDebugData& data) {
    return m_pDBReader && CWaypointMatcher(*m_pDBReader).Describe(position, data);
}

bool CRoutingEngine::MatchWaypoint(TWayPoint& waypoint, bool mayName) {
    TMatchWanted wanted{.names = mayName, .traveller = GetTraveller(TRouteChoices(m_preferences))};
    if (&waypoint == &m_currentPosition) wanted.onLink = m_route.info.startLink;
    return SetWaypointData(waypoint, wanted);
}

bool CRoutingEngine::MatchElsewhere(TWayPoint& waypoint, const TLinkSet& except, int32_t reach) {
    TWayPoint matched(waypoint);
    const TMatchWanted wanted{.traveller = GetTraveller(m_choices), .reach = reach, .except = &except};
    if (!SetWaypointData(matched, wanted)) return false;
    if (!matched.match.link.IsValid()) return false;
    waypoint.match = matched.match;
    if (&waypoint == &m_currentPosition) ForgetStartDirection();
    return true;
}

bool CRoutingEngine::IsPointInMap(const vec2i& position) {
    return m_pDBReader && m_pDBReader->IsPointTileAvailable(position);
}

int32_t CRoutingEngine::CountRoutableWaypoints() const {
    int32_t count = 0;
    for (int32_t i = 0; i < m_waypoints.GetCount(); ++i) count += IsWaypointRoutable(m_waypoints.GetWaypoint(i));
    return count;
}

bool CRoutingEngine::GetWaypointMatchData(int32_t index, TWaypointMatchData& match) const {
    const TWayPoint* waypoint = index == kCurrentPosition ? &m_currentPosition : m_waypoints.GetWaypoint(index);
    match = waypoint ? waypoint->match : TWaypointMatchData();
    return Z48_ASSERT_AS(waypoint, "NULL != pWayPoint");
}

void CRoutingEngine::GetCurrentPositionTexts(z48PWStringBase& street, z48PWStringBase& city) const {
    street.Assign(m_currentPosition.GetText(CBaseWaypoint::Street));
    city.Assign(m_currentPosition.GetText(CBaseWaypoint::City));
}

vec3 CRoutingEngine::ToScenePoint(const vec2i& place, int16_t height) const {
    const vec2i absolute = ToAbsolute(place);
    return {static_cast<float>(absolute.x), static_cast<float>(height), static_cast<float>(absolute.y)};
}

vec3 CRoutingEngine::GetCurrentPositionScenePoint(bool onRoad) const {
    const TWaypointMatchData& match = m_currentPosition.match;
    return onRoad ? ToScenePoint(match.matchedPosition, match.matchedHeight)
                  : ToScenePoint(match.ownPosition, match.ownHeight);
}

bool CRoutingEngine::GetWaypointScenePoint(const TWayPoint* waypoint, vec3& point) const {
    point = waypoint ? ToScenePoint(waypoint->match.matchedPosition, waypoint->match.ownHeight)
                     : vec3(FLT_MAX, FLT_MAX, FLT_MAX);
    return waypoint != nullptr;
}

// The calculation.

bool CRoutingEngine::CanStartRouteComputing(const TStartCheck& check) const {
    if (IsComputing()) {
        // The waypoints were good enough for the calculation that has them now.
        return check.force || check.allowsWhileComputing;
    }
    if (!m_waypoints.IsChanged() || (!check.force && check.refusesIfRouted && m_route.result.isAvailable)) return false;
    return CountRoutableWaypoints() > (check.oneSuffices ? 0 : 1);
}

void CRoutingEngine::ClearRoutingInfo() {
    m_route.info = {};
    m_isCancelled = false;
}

void CRoutingEngine::PrepareRecalculation(const vec2i& vehicle, const TRouteRequest& request) {
    ClearRoutingInfo();
    static_cast<TRouteRequest&>(m_route.info) = request;
    m_route.info.bGPSMode = true;
    CBaseWaypoint waypoint;
    waypoint.position = vehicle;
    m_waypoints.InsertGPSWaypoint(waypoint);
    if (request.startLink.IsValid() && m_currentPosition.match.link != request.startLink) ForgetStartDirection();
    Z48_LOG(Info, "GPS waypoint (%d,%d)", vehicle.x, vehicle.y);
}

// It was that of another link.
void CRoutingEngine::ForgetStartDirection() {
    m_route.info.startDirection = TRoutingInfo::EDirection::Either;
    m_route.info.needsCandidate = false;
}

bool CRoutingEngine::StartRouteComputing(IProgress* sink, bool continuing) {
    if (IsComputing() || !CanStartRouteComputing({.oneSuffices = m_route.info.bGPSMode})) return false;
    // The thread of the last calculation outlives it by a moment.
    Join();
    if (!continuing) ClearRoutingInfo();
    m_choices = TRouteChoices(m_preferences);
    m_route.result.routeType = m_choices.routeType;
    m_route.result.transportMode = m_choices.transportMode;
    m_progress.Start(sink);
    m_hasEnded = false;
    if (!Start(true)) return false;
    Z48_LOG(Info, "CRoutingEngine::StartRouteComputing on client side - created working thread");
    m_isComputing = true;
    Resume();
    return true;
}

void CRoutingEngine::CancelAndWait() {
    m_isCancelled = true;
    Join();
}

void CRoutingEngine::GiveUp(TAlgErrors reason) {
    CancelAndWait();
    ClearPath(true, false);
    m_route.info.result = reason;
    m_isRouteComplete = true;
    m_waypoints.SetChanged(false);
}

void CRoutingEngine::Run() {
    CRouteCalculation(*this).Execute();
    m_hasEnded = true;
}

void CRoutingEngine::OnExit() {
    if (!m_hasEnded) {
        // It was cancelled before it began, or the thread had no memory for itself.
        ClearPath(true, false);
        m_route.info.result = m_isCancelled ? TAlgErrors::RouteCancelled : TAlgErrors::NoMemoryForRoute;
    }
    m_progress.Complete();
    m_isComputing = false;
}

// The route.

void CRoutingEngine::ClearPath(bool all, bool notify) {
    const bool hadLinks = !m_route.links.empty();
    if (all) {
        m_route.links.clear();
        m_route.connections.clear();
    }
    m_route.segments.clear();
    m_route.result.isAvailable = false;
    m_route.result.box = {};
    m_route.result.currentTurn = -1;
    m_route.result.pointCount = 0;
    m_serverRoute.answer = {};
    if (all && hadLinks && notify && m_listener) {
        m_listener->OnPathChanged(*this, IUpdateRouteDrawing::EPathChange::Cleared);
    }
}

void CRoutingEngine::AwaitServerRoute() {
    m_route.info.result = TAlgErrors::None;
    m_isRouteComplete = false;
}

void CRoutingEngine::BeginServerRoute(bool isReroute) {
    if (!isReroute) ClearPath(true, true);
    m_serverRoute.answer = {};
}

void CRoutingEngine::ResetRoute(bool removeWaypoints) {
    if (removeWaypoints) m_waypoints.RemoveAllWaypoints();
    ClearPath(true, true);
}

void CRoutingEngine::CutRouteBehind(bool atLegStart, int32_t linkCount, int32_t segment) {
    CRouteMerge(m_route, atLegStart).CutRouteBehind(linkCount, segment);
}

bool CRoutingEngine::ReroutingMerge(CPathLinkArray& links, CPathSegmentArray& segments, bool atLegStart) {
    return CRouteMerge(m_route, atLegStart).ReroutingMerge(links, segments);
}

// The last route.

bool CRoutingEngine::IsCachedRouteValid(bool& isSameStart) const {
    return CRouteCache::IsCachedRouteValid(*this, TRouteChoices(m_preferences), isSameStart);
}

void CRoutingEngine::UpdateRouteCache() {
    CRouteCache::UpdateRouteCache(*this, TRouteChoices(m_preferences));
}

void CRoutingEngine::ResetRouteCache() {
    CRouteCache::ResetRouteCache();
}
