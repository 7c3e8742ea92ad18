// What happens between the request for a route and the word to its listener?
#include <algorithm>

#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Geometry/LongitudeScale.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Time/Chronometer.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"

using namespace z48Api;

namespace {

using ERouteState = TRouteInstance::EState;

// Those that are for want of memory or tiles.
bool MayServerDoBetter(TAlgErrors error) {
    using enum TAlgErrors;
    // NoRoute is not among them: a search on the device that ended without a way is not repeated
    // at the server.
    constexpr TAlgErrors kErrors[] = {LongRouteTooLarge, ShortRouteTooLarge, WalkTooLarge,
                                      TooFarToWalk,      NoMemoryForRoute,   TileMissing};
    return std::ranges::count(kErrors, error) > 0;
}

}  // namespace

// Several errors share one result, so decisions are made on the error before it is converted.
// TileMissing and NoConnection both become KOffline, yet MayHaveRouteLater goes on waiting for the
// second alone.
EApiResult CNavigationService::ToApiResult(TAlgErrors error) {
    switch (error) {
        case TAlgErrors::None:
            return KNoError;
        case TAlgErrors::NoRoute:
        case TAlgErrors::WalkTooLarge:
            return KNoRoute;
        case TAlgErrors::LongRouteTooLarge:
        case TAlgErrors::NoMemoryForRoute:
            return KOutOfMemory;
        case TAlgErrors::ShortRouteTooLarge:
        case TAlgErrors::TooFarToWalk:
            return KRouteTooLong;
        case TAlgErrors::RouteCancelled:
            return KCancelled;
        case TAlgErrors::InvalidRoute:
            return KBadArgument;
        case TAlgErrors::NothingToDo:
            return KNothingToDo;
        case TAlgErrors::TileMissing:
        case TAlgErrors::NoConnection:
            return KOffline;
        case TAlgErrors::NoTiles:
            return KNotListening;
        default:
            return KFailed;
    }
}

// A listener may delete the route during the call. Callers that need the route afterwards have to
// find it again by its id.
template <class Call>
void CNavigationService::Tell(IProgressListener* listener, Call call) {
    if (!listener) return;
    const auto lock = m_scene.GetEngine().LockUpdates();
    call(*listener);
}

bool CNavigationService::IsOnline() const {
    return m_scene.GetEngine().IsOnline();
}

// --- The request

TAlgErrors CNavigationService::RouteCalculation(TRouteId id, TRouteCalcMode mode, TCommandPriority priority) {
    Z48_LOG(Info, "CNavigationService::RouteCalculation start");
    TRouteInstance* route = m_routes.Find(id);
    if (!route || route->engine->GetWaypoints().GetCount() == 0) return TAlgErrors::InvalidRoute;
    route->mode = mode;
    // The route was prepared without its map, and the map has been opened since. Taking it now
    // gives the engine a reader, so that the device may do what was left to the server.
    const bool hasMapCome = !route->holdsMap && GetOpenMaps().IsMapOpen(route->mapId);
    if (hasMapCome && !TakeMap(*route)) return TAlgErrors::NoMemoryForRoute;
    const bool isOnDevice = CanCalculateOnDevice(*route, route->engine->GetCurrentPosition().position);
    // Who is guided waits for the connection, and hears of that as of any other calculation that fails.
    const bool isCutOff = !isOnDevice && !IsOnline();
    // Refused before the state changes and before the start is told, so this planned route owes
    // its listener no end.
    if (isCutOff && mode == TRouteCalcMode::Route) return TAlgErrors::NoConnection;

    route->engine->ClearTrafficEvents();
    // Guidance asks again when the server is slow. The route may be had without it now: then its answer must not come
    // into the calculation.
    if (isOnDevice) CancelServerRequests(*route);
    // A second request while the first is still open finds a state other than Idle and tells no
    // second start. That keeps one start to one end.
    const bool isAwaited = std::exchange(route->state, ERouteState::Requested) != ERouteState::Idle;
    route->awaitsServer = route->lacksTiles = false;
    if (!isAwaited) Tell(route->listener, [&](IProgressListener& listener) { listener.NotifyStart(isOnDevice); });

    TAlgErrors result = TAlgErrors::None;
    // The listener may have cancelled the route when it heard of the start, so the old pointer
    // must not be used.
    route = m_routes.Find(id);
    if (!route) {
        result = TAlgErrors::RouteCancelled;
    } else if (isCutOff) {
        // The route is kept, in state Requested. HandleRouteError then decides whether guidance
        // waits for the connection, and tells the end that belongs to the start told above.
        result = TAlgErrors::NoConnection;
    } else if (isOnDevice ? !QueueRouteCommand(id, priority) : !StartRouteCalculation_Online(*route)) {
        result = isOnDevice ? TAlgErrors::NoMemoryForRoute : TAlgErrors::NoConnection;
        // This deletes the route and tells its end. The cancel in CalculateRoute that follows the
        // returned error finds nothing and does not tell it twice.
        GiveUpRoute(id, ToApiResult(result));
    }
    Z48_LOG(Info, "CNavigationService::RouteCalculation end with error code %d", static_cast<int32_t>(result));
    return result;
}

bool CNavigationService::CanCalculateOnDevice(const TRouteInstance& route, const vec2i& vehicle) const {
    const CRoutingEngine& engine = *route.engine;
    if (!engine.HasDBReader()) return false;
    // A way that is cached from the same start needs no tiles looked up, so this comes before the
    // waypoints are checked.
    if (bool isSameStart = false; engine.IsCachedRouteValid(isSameStart) && isSameStart) return true;

    const auto isCovered = [&](const vec2i& place) { return engine.GetDBReader()->IsPointTileAvailable(place); };
    for (int32_t i = 0; i < engine.GetWaypoints().GetCount(); ++i) {
        // A single waypoint off the device's tiles sends the whole calculation to the server.
        if (!isCovered(engine.GetWaypoints().GetWaypoint(i)->position)) return false;
    }
    return route.mode != TRouteCalcMode::Navigation || isCovered(vehicle);
}

// --- The command

class CNavigationService::CRouteCommand final : public TQueuedCommand {
public:
    // Holds the id and not the route, which may be deleted while the command waits in the queue.
    CRouteCommand(CNavigationService& service, TRouteId route, TCommandPriority priority)
        : m_service(service), m_route(route), m_priority(priority) {}

    TQOfflineCommandStatus Start() override {
        // Finished covers failure too: StartRouteCalculation_Offline has by then given the route
        // up and told its listener.
        return m_service.StartRouteCalculation_Offline(m_route) ? TQOfflineCommandStatus::Running
                                                                : TQOfflineCommandStatus::Finished;
    }
    TQOfflineCommandStatus Step() override { return m_service.GetCommandStatus(m_route); }
    TCommandPriority GetPriority() const override { return m_priority; }
    TQCommandType GetType() const override { return TQCommandType::Route; }

private:
    CNavigationService& m_service;
    const TRouteId m_route;
    const TCommandPriority m_priority;
};

bool CNavigationService::QueueRouteCommand(TRouteId id, TCommandPriority priority) {
    std::unique_ptr<TQueuedCommand> command;
    // If the command cannot be made, the queue is not touched. Either failure comes back as false,
    // which RouteCalculation reports as want of memory.
    return z48PTryStep([&] { command = std::make_unique<CRouteCommand>(*this, id, priority); }) &&
           m_client.GetServer().QueueCommand(std::move(command));
}

bool CNavigationService::StartRouteCalculation_Offline(TRouteId id) {
    TRouteInstance* route = m_routes.Find(id);
    // Cancelled while it waited, or asked for twice and had by now: that is no failure.
    if (!route || route->state != ERouteState::Requested) return false;
    const EApiResult result = z48ApiImpl::CatchOutOfMemory([&] { return StartThread(*route); });
    if (result == KNoError) return true;
    Z48_RAISE(excExternal, 0);
    // The state is no longer Idle here, so the listener that heard the start hears this reason as
    // the end.
    GiveUpRoute(id, result);
    return false;
}

EApiResult CNavigationService::StartThread(TRouteInstance& route) {
    CRoutingEngine& engine = *route.engine;
    engine.RematchWaypoints();
    // Before the thread starts, while the links of the former path are still at rest.
    if (route.drawing) route.drawing->CopyPathLinks();
    SetReferenceLatitude(engine);
    // Online, GetCommandStatus can hand a route with a missing tile to the server. Offline there
    // is nobody to ask, and EndRouteComputing makes the best of it.
    engine.SetReportMissingTiles(IsOnline());
    engine.SetRouteComplete(false);
    Z48_LOG(Info, "Start route %d on client side", route.id);
    // Set before the engine starts. If the start fails, the route still counts as awaited, and
    // giving it up tells the listener.
    route.state = ERouteState::Calculating;
    if (engine.StartRouteComputing(&m_progress, route.mode != TRouteCalcMode::Route)) return KNoError;
    // Either the waypoints are too far from any road, or there is no thread to be had.
    const bool areRoutable =
        engine.CanStartRouteComputing({.force = true, .oneSuffices = engine.GetRoutingInfo().bGPSMode});
    return areRoutable ? KNotRunning : KNoRoute;
}

// Takes the middle between the southernmost and the northernmost waypoint: for y of 1000, 9000 and
// 2000 that is (1000 + 9000) / 2 = 5000, and the one in between has no say. Without waypoints it
// is 0, the equator.
void CNavigationService::SetReferenceLatitude(CRoutingEngine& engine) {
    const CSSWaypoints& waypoints = engine.GetWaypoints();
    int64_t south = 0, north = 0;
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        // In 64 bits, because the sum of two large coordinates of the same sign may not fit into
        // 32.
        const int64_t y = waypoints.GetWaypoint(i)->position.y;
        south = i == 0 ? y : std::min(south, y);
        north = i == 0 ? y : std::max(north, y);
    }
    engine.SetReferenceLatitude(GetLongitudeScale(static_cast<double>((south + north) / 2) / kMapUnitsPerDegree));
}

// Asked at each step of the command. While the engine computes it passes on progress; after that
// it chooses between the end and the server, and the command is over either way.
TQOfflineCommandStatus CNavigationService::GetCommandStatus(TRouteId id) {
    TRouteInstance* route = m_routes.Find(id);
    if (!route) return TQOfflineCommandStatus::Finished;
    const CRoutingEngine& engine = *route->engine;
    if (engine.IsComputing()) {
        if (const std::optional<int32_t> percent = m_progress.TakeNews()) {
            // The listener may delete the route here. Nothing of it is touched afterwards, and the
            // next step no longer finds it and finishes.
            Tell(route->listener, [&](IProgressListener& listener) { listener.NotifyProgress(*percent); });
        }
        return TQOfflineCommandStatus::Running;
    }

    // The server is asked if there is no route, nobody has cancelled, and the error is one it may
    // overcome. TileMissing leads there when online; NoRoute goes straight to EndRouteComputing.
    const bool wantsServer =
        !engine.HasRoute(false) && !engine.IsCancelRequested() && MayServerDoBetter(engine.GetComputeResult());
    Z48_LOG(Info, "Finish route %d on client side. %s", id,
            wantsServer && !IsOnline() ? "No connection to complete route calculation!" : "");
    if (!wantsServer || !IsOnline()) {
        EndRouteComputing(id);
    } else if (!StartRouteCalculation_Online(*route)) {
        // The engine is done and the server cannot take over, so the route is deleted and its
        // listener hears KOffline.
        GiveUpRoute(id, KOffline);
        return TQOfflineCommandStatus::Failed;
    }
    return TQOfflineCommandStatus::Finished;
}

// --- The end

void CNavigationService::EndRouteComputing(TRouteId id) {
    z48PChronometer duration;
    duration.Start();
    TRouteInstance* route = m_routes.Find(id);
    if (!route) return;
    route->engine->SetRouteComplete(true);

    if (!route->engine->HasRoute(false)) {
        TAlgErrors error = route->engine->GetComputeResult();
        const bool lacksTiles = route->engine->IsTileMissing() && !IsOnline();
        // The server was to be asked, but the connection has been lost since the calculation began.
        if (error == TAlgErrors::None || (error == TAlgErrors::TileMissing && lacksTiles)) error = TAlgErrors::NoRoute;
        // There may be one over the tiles that have not come yet. On the way the core first looks for another one.
        route->lacksTiles = error == TAlgErrors::NoRoute && lacksTiles;
        // A drawing is made when a route is accepted, so a guided route that has one has been
        // driven on already.
        const bool isOnWay = m_guidance.IsNavigated(id) && route->drawing;
        // Take a tile missing while offline: the error becomes NoRoute. A guided route without a
        // drawing then gets NoConnection and may wait for the server; one on its way keeps
        // NoRoute, with which MayHaveRouteLater lets guidance go on in Navigation mode.
        HandleRouteError(id, route->lacksTiles && !isOnWay ? TAlgErrors::NoConnection : error);
    } else if (const EApiResult code = z48ApiImpl::CatchOutOfMemory([&] { return AcceptRoute(*route); })) {
        GiveUpRoute(id, code);
    } else if ((route = m_routes.Find(id))) {
        // Idle before the listener is told: if it cancels the route from within the call,
        // CancelRouteCommand sees nobody waiting and tells no second end.
        route->state = ERouteState::Idle;
        Tell(route->listener, [](IProgressListener& listener) { listener.NotifyComplete(KNoError, nullptr); });
        // Goes by the id, since the listener may just have deleted the route.
        m_guidance.OnRouteReported(id);
        m_scene.RequestUpdate(SU_ALL);
    }
    Z48_LOG(Info, "End route computing. Route processing time (%.2f ms)",
            static_cast<double>(duration.GetElapsed(z48PChronometer::Microseconds)) / 1000);
}

EApiResult CNavigationService::AcceptRoute(TRouteInstance& route) {
    // A failure of traffic is logged and no more; the route is good without it.
    Z48_LOG_UNLESS(route.engine->ComputeTraffic(), "EndRouteComputing - failed");
    if (!BuildDrawing(route)) return KOutOfMemory;
    // Building the drawing tells listeners, who may have deleted the route. The object itself
    // still waits in the chain of deleted ones, so its id can be read. The cancel has told the
    // end, hence no error.
    if (!m_routes.Find(route.id)) return KNoError;
    m_guidance.OnRouteCalculated(route);
    // The list is filled once. When guidance calculates the same route again, the pointer is null
    // and the caller's list stays as it is.
    IRouteList* routes = std::exchange(route.routeList, nullptr);
    if (!routes || route.mode == TRouteCalcMode::Simulation) return KNoError;

    // Our own reference is not the one that it lives by: when the list does not take it, that is told as it is.
    const TRouteId id = route.id;
    // Clearing the list or failing to add to it may drop references to this route. The extra one
    // keeps the count from reaching 0 meanwhile, which would cancel the route with KCancelled.
    ++route.references;
    routes->Clear();
    const EApiResult result = routes->Add(z48ApiImpl::CRouteImpl(this, id));
    // Lowered directly and not through AddRouteRef, so that a count of 0 deletes nothing here. If
    // Add has failed, EndRouteComputing gives the route up with that result.
    if (TRouteInstance* same = m_routes.Find(id)) --same->references;
    return result;
}

bool CNavigationService::BuildDrawing(TRouteInstance& route) {
    // Made for the first route and kept when it is calculated again. The engine reports its
    // changes to this service from then on.
    if (!route.drawing) {
        route.drawing.reset(new CRouteDrawingData(m_scene.GetRoutes(), *route.engine, route.id, route.mapId));
        route.engine->SetUpdateRouteDrawing(this);
    }
    // The old path is cleared before the new one is created. No listener is passed, so guidance
    // does not hear of this step as a change on the way.
    UpdateDrawing(route, EPathChange::Cleared, nullptr);
    route.drawing->Create(&m_guidance.GetSimulation());
    return route.drawing->UpdateWaypoints(CRouteDrawingData::TWpDraw::IfChanged);
}

// Whether guidance goes on without one: until the server is within reach again, or the driver has got to where a way
// leads on from. Once it has had a route, the core decides how long he may look for that.
bool CNavigationService::MayHaveRouteLater(const TRouteInstance& route, TAlgErrors error) const {
    if (!m_guidance.IsNavigated(route.id)) return false;
    // Waiting makes sense only if the settings allow a connection at all.
    if (error == TAlgErrors::NoConnection) return m_scene.GetEngine().GetCommonSettings().GetAllowConnection();
    // The drawing stands for a route that was there before. A first calculation that finds no way
    // ends guidance.
    return error == TAlgErrors::NoRoute && route.mode == TRouteCalcMode::Navigation && route.drawing;
}

void CNavigationService::HandleRouteError(TRouteId id, TAlgErrors error) {
    TRouteInstance* route = m_routes.Find(id);
    if (!route) return;
    const EApiResult code = ToApiResult(error);
    if (!MayHaveRouteLater(*route, error)) return GiveUpRoute(id, code);
    // From here the route is kept: the engine takes note of the error, and awaitsServer marks a
    // route that is waiting for the connection rather than for another road.
    route->engine->GiveUp(error);
    route->awaitsServer = error == TAlgErrors::NoConnection;
    if (std::exchange(route->state, ERouteState::Idle) == ERouteState::Idle) return;  // nobody waits for an end
    Tell(route->listener, [code](IProgressListener& listener) { listener.NotifyComplete(code, nullptr); });
}

// The listeners hear of it when the route is gone: whatever they do then, they find nothing half done.
void CNavigationService::CancelRouteCommand(TRouteId id, EApiResult reason) {
    TRouteInstance* route = m_routes.Find(id);
    if (!route) return;
    // Both listeners are fetched while the route still exists, for after the deletion neither it
    // nor its place in guidance can be asked.
    INavigationListener* const driver = m_guidance.IsNavigated(id) ? m_guidance.TakeListener() : nullptr;
    IProgressListener* waiting = route->state == ERouteState::Idle ? nullptr : route->listener;
    // Calculating while the engine stands still means that the answer is expected from the server.
    // Its requests are called off when somebody cancels, not when the route fails.
    const bool isAtServer = route->state == ERouteState::Calculating && !route->engine->IsComputing();
    if (reason == KCancelled && isAtServer && IsOnline()) CancelServerRequests(*route);
    DeleteRouteFromStore(id);

    // The one who waits for the calculation hears the reason before the driver does.
    Tell(waiting, [reason](IProgressListener& listener) { listener.NotifyComplete(reason, nullptr); });
    if (driver) m_guidance.ReportError(driver, reason);
}

void CNavigationService::GiveUpRoute(TRouteId id, EApiResult reason) {
    // Guidance has to hear of the failure while the route can still be found, hence before the
    // cancel. A cancelled route has not failed, so that step is left out.
    if (reason != KCancelled) m_guidance.OnRouteFailed(id);
    CancelRouteCommand(id, reason);
}
