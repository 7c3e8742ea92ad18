// How do routes come about, and when do they go?
#include "Engine/JSR293/Navigation/NavigationService.h"

#include <algorithm>

#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Navigation/MapChoice.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "Engine/QTMap/HeldMap.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "SearchSys/src/Routing/PRRouting.h"

using namespace z48Api;

// Members are built in the order of their declaration: guidance is handed this service before
// m_routes exists, so its constructor must not ask for routes.
CNavigationService::CNavigationService(CJSRClient& client, CSceneMgr& scene)
    : m_client(client), m_scene(scene), m_guidance(*this, scene) {
    GetOpenMaps().AddObserver(*this);
}

CNavigationService::~CNavigationService() {
    // The server forgets this object first, so that no reply arrives while the routes go. Guidance
    // closes before its route is taken away, and routes are deleted directly, because
    // CancelRouteCommand would tell their listeners.
    if (COffboardComm* const server = m_scene.GetEngine().GetOffboardComm()) server->Forget(*this);
    m_guidance.Close();
    while (!m_routes.IsEmpty()) DeleteRouteFromStore((*m_routes.begin())->id);
    GetOpenMaps().RemoveObserver(*this);
}

CQTMultiMapMgr& CNavigationService::GetOpenMaps() const {
    return m_scene.GetMaps().GetOpenMaps();
}

// --- Requests

EApiResult CNavigationService::CalculateRoute(IRouteList& routes, const ILandmarkList& waypoints,
                                              const IRoutePreferences& preferences, IProgressListener* listener,
                                              TCommandPriority priority) {
    if (waypoints.GetCount() < 2) return KBadArgument;
    // Stays unset until there is a route, so that the cancel below finds nothing to delete when no
    // map was chosen.
    TRouteId id = kNoRouteId;
    const EApiResult result = z48ApiImpl::CatchOutOfMemory([&] {
        const std::optional<uint32_t> mapId = ChooseMapForWaypoints(waypoints);
        if (!mapId) return ExplainMissingMap(waypoints);
        Z48_LOG(Info, "CNavigationService::CalculateRoute - no of wpts %d, map id %d", waypoints.GetCount(), *mapId);
        TRouteInstance& route = NewRouteInstance(listener);
        id = route.id;
        if (const EApiResult code = PrepareRoute(route, *mapId, waypoints, preferences)) return code;
        m_guidance.OnRoutePrepared(route);
        // Kept as a bare pointer until AcceptRoute fills the list, so the caller's list has to
        // live until the calculation has ended or the route is deleted.
        route.routeList = &routes;
        return ToApiResult(RouteCalculation(id, TRouteCalcMode::Route, priority));
    });
    if (result == KNoError) {
        Z48_LOG(Info, "CNavigationService::CalculateRoute - route calculation launched successfully");
    } else {
        // RouteCalculation may have given the route up already, or a listener may have cancelled
        // it; then the id is unknown and nothing happens. Otherwise this deletes what was
        // prepared, and a listener that has heard no start hears no end.
        CancelRouteCommand(id, result);
    }
    return result;
}

TRouteInstance& CNavigationService::NewRouteInstance(IProgressListener* listener) {
    TRouteInstance& route = m_routes.Create(listener);
    Z48_LOG(Info, "Create route %d", route.id);
    return route;
}

// Without its map the engine only keeps the waypoints, for the map server.
EApiResult CNavigationService::PrepareRoute(TRouteInstance& route, uint32_t mapId, const ILandmarkList& waypoints,
                                            const IRoutePreferences& preferences) {
    // While OnMapClosing tells the listeners, one of them may ask for a new route on the same map.
    // It is refused before it takes a hold on a map that is about to go.
    if (mapId == m_closingMap) return KMapClosed;
    CRoutingEngine& engine = *route.engine;
    route.mapId = mapId;
    if (!TakeMap(route)) return KOutOfMemory;
    if (!route.holdsMap) GetOpenMaps().ReleaseMap(mapId);  // a map that is refused would stop the frames until then
    // Who travels decides which road a waypoint belongs to.
    if (const EApiResult code = route.preferences.Assign(preferences)) return code;
    engine.SetRoutePreferences(&route.preferences, &m_scene.GetEngine().GetCommonSettings());
    if (!InsertRouteWaypoints(engine, waypoints)) return KOutOfMemory;
    // Relies on the order of the transport modes: whatever comes after Walking is refused. By then
    // the route holds its map and waypoints, so the caller has to delete it.
    return preferences.GetTransportMode() > IRoutePreferences::Walking ? KNotSupported : KNoError;
}

// The map stays open for as long as the route reads it. False when memory runs out.
bool CNavigationService::TakeMap(TRouteInstance& route) {
    // A map that cannot be opened is no failure: the result is true with holdsMap false, and
    // RouteCalculation tries again once the map is open. If Init fails, holdsMap stays true, so
    // that deleting the route releases the map.
    route.holdsMap = GetOpenMaps().CreateMap(route.mapId);
    return !route.holdsMap ||
           route.engine->Init(GetOpenMaps().GetMap(route.mapId), &m_scene.GetStringResources(), nullptr, route.mapId);
}

void CNavigationService::CancelRouteCalculation(IProgressListener* listener) {
    const TRouteInstance* route = m_routes.FindIf([listener](const TRouteInstance& some) {
        // A null listener matches nothing; without that test it would cancel some route that was
        // requested without a listener. An idle route has already had its end and is left alone.
        return listener && some.listener == listener && some.state != TRouteInstance::EState::Idle;
    });
    if (route) CancelRouteCommand(route->id, KCancelled);
}

EApiResult CNavigationService::AvoidRouteSegment(const IRouteSegment& segment) {
    const auto& leg = z48ApiImpl::CRouteSegmentImpl::From(segment);
    // A segment knows its route by id, because it may outlive the route. One whose route is gone
    // counts as a bad argument.
    TRouteInstance* route = m_routes.Find(leg.GetRouteId());
    return route ? m_guidance.AvoidSegment(*route, leg.GetFirstInstruction()) : KBadArgument;
}

// --- The life of a route

CRouteDrawingData* CNavigationService::GetRouteDrawing(TRouteId id) const {
    const TRouteInstance* route = m_routes.Find(id);
    return route ? route->drawing.get() : nullptr;
}

bool CNavigationService::IsRouteReady(TRouteId id, bool complete) const {
    const TRouteInstance* route = m_routes.Find(id);
    return route && route->engine->HasRoute(complete);
}

bool CNavigationService::AddRouteRef(TRouteId id, bool add) {
    TRouteInstance* route = m_routes.Find(id);
    if (!route) return false;
    route->references += add ? 1 : -1;
    // Going from 2 to 1 keeps the route, going from 1 to 0 deletes it. The result is true even
    // then, so a caller must look the route up again before using it.
    if (route->references == 0) CancelRouteCommand(id, KCancelled);
    return true;
}

bool CNavigationService::DeleteRouteFromStore(TRouteId id) {
    Z48_LOG(Info, "Delete route %d", id);
    // Out of the store first: from here on a lookup by id or by engine finds nothing, so whatever
    // the engine still reports while it stops reaches no drawing.
    std::unique_ptr<TRouteInstance> route = m_routes.Take(id);
    if (!route) return false;
    route->engine->CancelAndWait();
    route->engine->SetUpdateRouteDrawing(nullptr);
    // The new one goes to the front of the chain: with B, A in it, deleting C gives C, B, A. The
    // old head has to move into the route before the route becomes the head, or the chain would be
    // lost.
    route->nextDeleted = std::move(m_deletedRoutes);
    m_deletedRoutes = std::move(route);
    m_guidance.OnRouteDeleted(id);
    DropDeletedRoutes();
    return true;
}

void CNavigationService::DropDeletedRoutes() {
    // A route stays in the chain while a call further up still works on it, or while the core of
    // guidance may still read it. Later calls try again.
    while (m_deletedRoutes && !m_isTelling && m_scene.GetNavigationSys()->IsCoreUpToDate()) {
        std::unique_ptr<TRouteInstance> route = std::move(m_deletedRoutes);
        // The rest of the chain is detached first. Otherwise destroying this route would destroy
        // the ones behind it too, without releasing their maps.
        m_deletedRoutes = std::move(route->nextDeleted);
        const bool holdsMap = route->holdsMap;
        const uint32_t mapId = route->mapId;
        route.reset();  // the map outlives the engine that reads it
        if (holdsMap) GetOpenMaps().ReleaseMap(mapId);
    }
}

void CNavigationService::OnMapClosing(uint32_t mapId) {
    // The former value is put back at the end, not cleared, so that one map closing from within
    // the closing of another leaves the outer one marked.
    const z48PScopeExit closed([this, outer = std::exchange(m_closingMap, mapId)] { m_closingMap = outer; });
    // The search starts afresh each time, since a listener told by the cancel may delete or add
    // other routes. It comes to an end because each pass removes the route it found.
    while (const TRouteInstance* route = m_routes.FindIf([mapId](const auto& some) { return some.mapId == mapId; })) {
        CancelRouteCommand(route->id, m_guidance.IsNavigated(route->id) ? KMapClosed : KNoRoute);
    }
    for (TRouteInstance* gone = m_deletedRoutes.get(); gone; gone = gone->nextDeleted.get()) {
        // These still wait in the chain for the core. The map is going by itself, so
        // DropDeletedRoutes must not release it a second time.
        if (gone->mapId == mapId) gone->holdsMap = false;
    }
}

void CNavigationService::UpdateTurnTexts() {
    for (const auto& route : m_routes) {
        // An engine that is computing works on its own thread, so its turns are left alone.
        if (!route->engine->IsComputing()) route->engine->UpdateTurnTexts();
    }
}

// Null for a route in calculation as well as for an unknown one. Callers read links or rematch
// waypoints, which must not happen while the engine's thread works on them.
TRouteInstance* CNavigationService::FindRouteAtRest(TRouteId id) const {
    TRouteInstance* route = m_routes.Find(id);
    return route && !route->engine->IsComputing() ? route : nullptr;
}

// --- What engines tell their drawings

TRouteInstance* CNavigationService::FindRouteOf(const CRoutingEngine& engine) const {
    return m_routes.FindIf([&](const TRouteInstance& route) { return route.engine.get() == &engine; });
}

void CNavigationService::OnWaypointsChanged(CRoutingEngine& engine, IWaypointsOwner::EChange change) {
    const TRouteInstance* route = FindRouteOf(engine);
    // The cast needs both enumerations to give the same number to the same change; extend them
    // together.
    if (route && route->drawing) route->drawing->UpdateWaypoints(static_cast<CRouteDrawingData::TWpDraw>(change));
}

void CNavigationService::OnPathChanged(CRoutingEngine& engine, EPathChange change) {
    const TRouteInstance* route = FindRouteOf(engine);
    if (!route) return;
    // Traffic follows the path even when there is no drawing yet, and it is brought up to date
    // before the drawing is told.
    if (change == EPathChange::Cleared) engine.ClearTrafficEvents();
    if (change == EPathChange::SegmentsDropped) engine.ComputeTraffic();
    if (!route->drawing) return;
    UpdateDrawing(*route, change, m_guidance.IsNavigated(route->id) ? m_guidance.GetListener() : nullptr);
}

// It tells listeners, who may delete the route. Whoever works on it finds it until the next frame.
void CNavigationService::UpdateDrawing(const TRouteInstance& route, EPathChange change, INavigationListener* listener) {
    const auto lock = m_scene.GetEngine().LockUpdates();
    // Restoring the outer value keeps the mark set when updates nest. While it is set,
    // DropDeletedRoutes frees nothing, so the reference to the route holds even if a listener
    // deletes it.
    const z48PScopeExit told([this, outer = std::exchange(m_isTelling, true)] { m_isTelling = outer; });
    route.drawing->UpdateRouteDrawing(change, listener);
}

// --- Places and maps

std::optional<uint32_t> CNavigationService::ChooseMapForWaypoints(const ILandmarkList& waypoints,
                                                                  const std::optional<vec2i>& vehicle) const {
    return CMapChoice::ChooseMapForWaypoints(*m_scene.GetMaps().GetList(), waypoints, vehicle,
                                             m_scene.GetEngine().IsOnline());
}

// What the map server has is not known before the engine is online.
EApiResult CNavigationService::ExplainMissingMap(const ILandmarkList& waypoints) const {
    const CEngine& engine = m_scene.GetEngine();
    // Being offline is an explanation only where a connection is allowed and not there yet; in the
    // other cases waiting would not help.
    if (!engine.GetCommonSettings().GetAllowConnection() || engine.IsOnline()) return KNoRoute;
    bool isMissing = false;
    for (const ILandmark& waypoint : waypoints) {
        const ICoordinates& place = waypoint.GetQualifiedCoordinates().GetCoordinates();
        if (!place.IsValid()) return KNoRoute;
        // One waypoint without a map nearby is enough for KOffline. Two waypoints that each have a
        // map, but none in common, give KNoRoute.
        isMissing |= !GetMapIdAtPosition(z48ApiImpl::GeoCoordinatesToVec2i(place), CMapChoice::kFarthest);
    }
    return isMissing ? KOffline : KNoRoute;
}

std::optional<uint32_t> CNavigationService::GetMapIdAtPosition(const vec2i& position, int32_t maxRadius) const {
    return CMapChoice::GetMapIdAtPosition(*m_scene.GetMaps().GetList(), position, maxRadius);
}

bool CNavigationService::RouteTilesAvailable(TRouteId id) const {
    const TRouteInstance* route = FindRouteAtRest(id);
    CQTMapMgr* map = route ? GetOpenMaps().GetMap(route->mapId) : nullptr;
    if (!map) return false;
    const CPathLinkArray& links = route->engine->GetPathLinks();
    // Without the test for empty, all_of would answer true for a route that has no links.
    return !links.empty() &&
           std::ranges::all_of(links, [map](const TLinkPathData& on) { return map->IsTileAvailable(on.link.tile); });
}

bool CNavigationService::PrepareSimulationStart(TRouteId id, int32_t waypoint, float& bearing) {
    const TRouteInstance* route = FindRouteAtRest(id);
    if (!route) return false;
    CRoutingEngine& engine = *route->engine;
    if (!engine.RematchWaypoint(waypoint)) return false;
    // The bearing is left as the caller set it when the cached route is invalid, starts elsewhere,
    // or has no start bearing. The result is true all the same.
    if (bool isSameStart = false; engine.IsCachedRouteValid(isSameStart) && isSameStart) {
        SetReferenceLatitude(engine);
        bearing = engine.GetRouteStartBearing().value_or(bearing);
    }
    return true;
}

bool CNavigationService::DebugMatchLink(const vec2i& position, TLinkDebugData& data) {
    const std::optional<uint32_t> mapId = GetMapIdAtPosition(position, CMapChoice::kFarthest);
    // Declared before the engine, so it is destroyed after it: the map stays held for as long as
    // the engine can read it.
    CHeldMap map(GetOpenMaps());
    if (!mapId || !map.Open(*mapId)) return false;
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    return engine->Init(GetOpenMaps().GetMap(*mapId), &m_scene.GetStringResources(), nullptr, *mapId) &&
           engine->DoMatchForLinkDebug(position, data);
}
