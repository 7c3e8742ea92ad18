// The guidance half of the navigation service: it starts and ends guidance and simulated drives, tells the host's
// listener what happens on the way, and calculates the route anew when it has to be another one.
//
// At most one route is "navigated": the one that guidance has. A listener may do anything while it is told something:
// stop guidance, start it again, let go of the route. It is forgotten before it hears of an end. Engine thread only.
#pragma once

#include "Engine/Api/Navigation.h"
#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/Managers/Guidance/RouteKeeper.h"
#include "Engine/Navigation/TripTour.h"

class CDrive;
class CNavigationSys;
class CSceneMgr;

class CGuidanceControl final : public z48Api::INavigationService,
                               public z48Api::ISimulationService,
                               private IRouteKeeper {
public:
    using EApiResult = z48Api::EApiResult;

    CGuidanceControl(CNavigationService& routes, CSceneMgr& scene);
    // Before the routes go. Nobody is told.
    void Close();

    // --- INavigationService

    EApiResult StartNavigation(const z48Api::ILandmarkList& waypoints, const z48Api::IRoutePreferences& preferences,
                               z48Api::INavigationListener* navigationListener,
                               z48Api::IProgressListener* listener) override;
    void StopNavigation() override;
    bool IsNavigationActive() const override;
    void SetDriversView(bool isDriversView) override;
    EApiResult GetCurrentRoute(z48Api::IRoute& route) const override;
    EApiResult BlockRoadAhead(int32_t metres) override;
    EApiResult BlockRouteSegment(const z48Api::IRouteSegment& segment) override;
    void RefreshGuidance() override;
    void* GetExtension(int32_t id) override;

    // --- ISimulationService

    EApiResult StartSimulation(const z48Api::ILandmarkList& waypoints, const z48Api::IRoutePreferences& preferences,
                               z48Api::INavigationListener* navigationListener,
                               z48Api::IProgressListener* listener) override;
    void StopSimulation() override;
    EApiResult PauseSimulation() override;
    EApiResult ResumeSimulation() override;
    bool IsSimulationRunning() const override { return m_cutOff || m_tour.IsStarted(); }
    bool IsSimulationPaused() const override { return m_tour.IsPaused(); }
    EApiResult GetSimulatedRoute(z48Api::IRoute& route) const override;
    EApiResult SetSimulationSpeed(double speed) override { return m_tour.SetSpeed(speed); }
    double GetSimulationSpeed() const override { return m_tour.GetSpeed(); }
    EApiResult SetSpeedFactor(int32_t factor) override;
    int32_t GetSpeedFactor() const override { return m_tour.GetSpeedLevel(); }
    int32_t GetMaxSpeedFactor() const override { return CTripTour::kSpeedLevels; }
    EApiResult BlockSimulatedRoadAhead(int32_t metres) override;
    EApiResult BlockSimulatedRouteSegment(const z48Api::IRouteSegment& segment) override;
    void RefreshSimulationGuidance() override { RefreshGuidance(); }

    // Of both
    const z48Api::ITransferStatistics& GetMapServerObserver() const override;
    void Release() override {}

    // --- For the other half

    bool IsNavigated(TRouteId id) const;
    // The navigated route has been calculated to its end.
    bool HasCompleteRoute() const;
    // The map server is within reach: guidance may ask it again.
    void MarkRouteForServer();
    // The user allows no connection any more: guidance that waits for the server ends.
    void OnConnectionForbidden();
    // Null unless that route is being simulated.
    const CBaseWaypoint* GetSimulationStart(TRouteId id) const;
    CTripTour& GetSimulation() { return m_tour; }
    z48Api::INavigationListener* GetListener() const override { return m_listener; }
    // Empty for an index that no traffic message has.
    z48PWString GetTrafficMessage(int32_t index) const;

    // It has its waypoints and preferences. The core tells its engine of the traffic.
    void OnRoutePrepared(TRouteInstance& route);
    // It has been found and drawn.
    void OnRouteCalculated(TRouteInstance& route);
    // Its listener has heard of that.
    void OnRouteReported(TRouteId id);
    // No way was found. It is about to be deleted for that.
    void OnRouteFailed(TRouteId id);
    // It is about to be deleted.
    void OnRouteDeleted(TRouteId id);
    // Of the navigated route, which is about to be deleted. The next drive may begin before this one's end is told.
    z48Api::INavigationListener* TakeListener() { return std::exchange(m_listener, nullptr); }
    // The route that it was guided along is gone, for that reason.
    void ReportError(z48Api::INavigationListener* listener, EApiResult reason);

    EApiResult AvoidSegment(TRouteInstance& route, int32_t segment);
    void ClearTrafficMessages();

private:
    // IRouteKeeper
    bool ComputeRoute(uint32_t routeId, TRouteCalcMode mode) override;
    bool IsTrafficInUse() const override;
    void UpdateNavigation() override;
    void NotifyInstructionUpdated(const z48Api::INavigationInstruction& instruction) override;
    void OffRoute(bool isOffRoute) override;
    void NotifyRoutePicture() override;
    void WaypointReached(int32_t remaining) override;
    const Z48::TAdvancedLocation* GetSimulatedLocation() const override;
    void SetWaypointDistance(int32_t metres) override { m_tour.SetWaypointDistance(metres); }

    struct TRequest {
        const z48Api::ILandmarkList& waypoints;
        const z48Api::IRoutePreferences& preferences;
        z48Api::INavigationListener* navigationListener;
        z48Api::IProgressListener* listener;
    };
    bool IsBusy() const;
    EApiResult Begin(const TRequest& request, uint32_t mapId, bool isSimulation);
    EApiResult StartTour(TRouteInstance& route);
    bool RedoSimulation(TRouteInstance& route);
    void LookForWayWithoutServer(TRouteInstance& route);
    void Detach();
    void TellError(z48Api::INavigationListener* listener, EApiResult reason) const;
    void TellOfClosedMap();
    EApiResult SetUserRoadBlocks(int32_t metres, int32_t segment, CRoutingEngine* engine);
    TRouteInstance* FindNavigatedRoute() const;
    // With the frames and the commands held back.
    template <class Call>
    void Tell(Call call) const;

    CNavigationService& m_routes;
    CSceneMgr& m_scene;
    CDrive& m_drive;
    CNavigationSys& m_guidance;
    CTripTour m_tour;
    bool m_turnsNorth = false;  // the map, after a simulated drive

    z48Api::INavigationListener* m_listener = nullptr;
    // Of a drive whose map was closed. It has still to hear of that, and counts as guided until then.
    z48Api::INavigationListener* m_cutOff = nullptr;
    z48ApiImpl::CRouteImpl m_route;  // keeps the navigated one
    bool m_isOffRoute = true;
    z48PTime m_searchedFix;  // the last one from which a way without the server was looked for
};
