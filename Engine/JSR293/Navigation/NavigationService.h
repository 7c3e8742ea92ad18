// Takes requests for routes and keeps the routes.
//
// A calculation waits for its turn among the server's commands, runs on a thread of the route's engine and is looked
// after at every tick. A listener that has heard of a start hears of exactly one end, and may do anything then: ask for
// another route, let go of this one, close the map. A route that has failed is deleted.
//
// Engine thread only.
#pragma once

#include "Engine/Api/Navigation.h"
#include "Engine/JSR293/Navigation/CalculationProgress.h"
#include "Engine/JSR293/Navigation/GuidanceControl.h"
#include "Engine/JSR293/Navigation/RoutePictureService.h"
#include "Engine/JSR293/Navigation/RouteStore.h"
#include "Engine/JSR293/QueuedCommand.h"
#include "Engine/QTMap/QTMultiMapMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "SearchSys/src/Routing/Route.h"
#include "SearchSys/src/Routing/RouteObservers.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

class CJSRClient;
class CSceneMgr;
struct TLinkDebugData;

class CNavigationService final : public z48PHeapObject,
                                 public z48Api::IRouteService,
                                 private IMapObserver,
                                 private IUpdateRouteDrawing,
                                 private IOffboardRequester {
public:
    using EApiResult = z48Api::EApiResult;

    // --- Routes (NavigationService.cpp)

    CNavigationService(CJSRClient& client, CSceneMgr& scene);
    // Calculations are stopped without a word to their listeners. No route object may be left.
    ~CNavigationService() override;

    EApiResult CalculateRoute(z48Api::IRouteList& routes, const z48Api::ILandmarkList& waypoints,
                              const z48Api::IRoutePreferences& preferences, z48Api::IProgressListener* listener,
                              z48Api::TCommandPriority priority) override;
    void CancelRouteCalculation(z48Api::IProgressListener* listener) override;
    EApiResult AvoidRouteSegment(const z48Api::IRouteSegment& segment) override;
    void ClearTrafficMessages() override { m_guidance.ClearTrafficMessages(); }
    const z48Api::ITransferStatistics& GetMapServerObserver() const override { return m_transfers; }
    COffboardCommObserver& GetTransfers() { return m_transfers; }
    void Release() override {}

    CSceneMgr& GetSceneMgr() const { return m_scene; }
    const CRouteStore& GetRoutes() const { return m_routes; }
    CGuidanceControl& GetGuidance() { return m_guidance; }
    // An extension of guidance.
    CRoutePictureService& GetRoutePicture() { return m_picture; }
    // Null for a route that is unknown, or has not been calculated.
    CRouteDrawingData* GetRouteDrawing(TRouteId id) const;
    bool IsRouteReady(TRouteId id, bool complete) const;

    // The language of the user interface is another one.
    void UpdateTurnTexts();

    // Of a new route: its map, its waypoints and its preferences. After a failure it has to be deleted.
    TRouteInstance& NewRouteInstance(z48Api::IProgressListener* listener);
    EApiResult PrepareRoute(TRouteInstance& route, uint32_t mapId, const z48Api::ILandmarkList& waypoints,
                            const z48Api::IRoutePreferences& preferences);
    // A route goes with its last reference. False for one that is unknown.
    bool AddRouteRef(TRouteId id, bool add);
    bool DeleteRouteFromStore(TRouteId id);
    // Those that the core of guidance has not let go of yet stay.
    void DropDeletedRoutes();

    // --- Places and maps

    // And for the vehicle, where it drives to them.
    std::optional<uint32_t> ChooseMapForWaypoints(const z48Api::ILandmarkList& waypoints,
                                                  const std::optional<vec2i>& vehicle = {}) const;
    // When there is none: whether one may come with the connection, or there is no way.
    EApiResult ExplainMissingMap(const z48Api::ILandmarkList& waypoints) const;
    std::optional<uint32_t> GetMapIdAtPosition(const vec2i& position, int32_t maxRadius) const;
    // The device has all tiles that the route runs through. False for a route without links.
    bool RouteTilesAvailable(TRouteId id) const;
    // Matches a waypoint anew. The bearing is set when the way that begins there is known already.
    bool PrepareSimulationStart(TRouteId id, int32_t waypoint, float& bearing);
    // All that the map knows of the road that is nearest to a place.
    bool DebugMatchLink(const vec2i& position, TLinkDebugData& data);

    // --- Calculations (RouteCalculations.cpp)

    // Of a route that has been prepared. The listener is told nothing when a planned route is refused at once. What
    // fails for guidance goes to HandleRouteError, which tells the end.
    TAlgErrors RouteCalculation(TRouteId id, TRouteCalcMode mode, z48Api::TCommandPriority priority);
    // All that the route calculation begins with lies on the device's tiles, the vehicle only when it is guided.
    bool CanCalculateOnDevice(const TRouteInstance& route, const vec2i& vehicle) const;
    // The engine has come to an end, with a route or without.
    void EndRouteComputing(TRouteId id);
    void HandleRouteError(TRouteId id, TAlgErrors error);
    bool MayHaveRouteLater(const TRouteInstance& route, TAlgErrors error) const;
    // Stops what runs and deletes the route. Who waits for it hears the reason.
    void CancelRouteCommand(TRouteId id, EApiResult reason);
    // The same for want of a route, which a driver hears first.
    void GiveUpRoute(TRouteId id, EApiResult reason);

    static EApiResult ToApiResult(TAlgErrors error);

private:
    // NavigationService.cpp
    CQTMultiMapMgr& GetOpenMaps() const;
    void OnMapClosing(uint32_t mapId) override;
    void OnWaypointsChanged(CRoutingEngine& engine, IWaypointsOwner::EChange change) override;
    void OnPathChanged(CRoutingEngine& engine, EPathChange change) override;
    TRouteInstance* FindRouteAtRest(TRouteId id) const;
    TRouteInstance* FindRouteOf(const CRoutingEngine& engine) const;
    bool TakeMap(TRouteInstance& route);
    void UpdateDrawing(const TRouteInstance& route, EPathChange change, z48Api::INavigationListener* listener);

    // RouteCalculations.cpp
    class CRouteCommand;
    bool QueueRouteCommand(TRouteId id, z48Api::TCommandPriority priority);
    bool StartRouteCalculation_Offline(TRouteId id);
    TQOfflineCommandStatus GetCommandStatus(TRouteId id);
    bool IsOnline() const;
    static void SetReferenceLatitude(CRoutingEngine& engine);
    EApiResult StartThread(TRouteInstance& route);
    EApiResult AcceptRoute(TRouteInstance& route);
    bool BuildDrawing(TRouteInstance& route);

    // ServerRoutes.cpp
    bool StartRouteCalculation_Online(TRouteInstance& route);
    void CancelServerRequests(const TRouteInstance& route);
    bool OnServerReply(const TServerRequest& request, std::span<const uint8_t> reply) override;
    void OnServerRequestEnded(const TServerRequest& request, EServerOutcome outcome) override;

    // With the frames and the commands held back.
    template <class Call>
    void Tell(z48Api::IProgressListener* listener, Call call);

    CJSRClient& m_client;
    CSceneMgr& m_scene;
    CCalculationProgress m_progress;  // one calculation runs at a time
    COffboardCommObserver m_transfers;
    CRoutePictureService m_picture{m_scene};
    CGuidanceControl m_guidance;
    CRouteStore m_routes;
    std::unique_ptr<TRouteInstance> m_deletedRoutes;  // a chain
    bool m_isTelling = false;                         // from within the work on a route, which has to outlive it
    std::optional<uint32_t> m_closingMap;             // no route begins on it when an animation's listener asks for one
};
