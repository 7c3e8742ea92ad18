// Holds all that belongs to routes, guidance, alarms and spoken prompts: the places and preferences that Java has
// named, the calculation that runs, and the routes that it has found. Engine thread only.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/Navigation.h"
#include "Engine/Api/Route.h"
#include "Engine/Api/RoutePreferences.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/ProgressListener.h"
#include "native/Routing/NavigationAlarms.h"
#include "native/Routing/NavigationListener.h"
#include "native/Routing/PromptPlayer.h"

class JNIEngine;

class RoutingManager {
public:
    // What Java had asked for when it hears a result.
    enum class ERequest : int32_t { Route = 0, Guidance = 1 };

    explicit RoutingManager(JNIEngine& engine);
    // Cancels what runs.
    ~RoutingManager();
    RoutingManager(const RoutingManager&) = delete;
    RoutingManager& operator=(const RoutingManager&) = delete;

    // --- The request. All of it holds until Java says something else.

    void SetRouteDeparture(double latitude, double longitude, double altitude);
    void SetRouteDestination(double latitude, double longitude, double altitude);
    // Both have the same length.
    void SetRouteDestinations(std::span<const double> latitudes, std::span<const double> longitudes);
    const z48Api::ILandmark& GetDeparture() const { return *m_departure; }
    const z48Api::ILandmarkList& GetDestinations() const { return *m_destinations; }
    int32_t GetDestinationCount() const { return m_destinations->GetCount(); }

    int32_t GetRoutePreferences(z48Api::IRoutePreferences& copy) const { return copy.Assign(*m_preferences); }
    int32_t SetRoutePreferences(const z48Api::IRoutePreferences& chosen) { return m_preferences->Assign(chosen); }

    // --- The calculation

    // Takes the place of one that still runs. Java hears one result of each request, also of a refused or a cancelled
    // one. The preferences of a walk stay for the next drive.
    int32_t CalculateRoute(bool isWalk);
    // -1 when none runs.
    int32_t CancelCalculateRoute();
    bool IsCalculateRouteRunning() const { return m_routeProgress.IsRunning(); }
    // Those of the last calculation.
    const z48Api::IRouteList& GetRouteList() const;
    // With the first route of guidance, what was planned before its start is driven. Later plans stay.
    void OnRouteFollowed(const z48Api::IRoute& route);

    // --- The routes on the map

    // Null while there is no map.
    z48Api::IRoutesCollection* GetMapRoutes() const;
    // As the one that guidance follows is.
    bool IsFirstOnMap(const z48Api::IRoute& route) const;
    bool CopyRouteToMap(const z48Api::IRoute* route);
    bool CopyRoutesToMap(const z48Api::IRouteList* routes);
    // None is left but the one that guidance follows: as long as it does, that is the first of them.
    void ResetMapRoutes();
    // The same, and the map is drawn at once. What was presented last is forgotten.
    void ClearRoute();

    // --- Guidance, alarms and prompts

    // From where the vehicle is. KInUse while guidance goes on.
    int32_t StartNavigation(bool isWalk);
    void CancelNavigation();
    bool IsNavigationActive() const { return m_navigationService->IsNavigationActive(); }
    // Whether Java shows the map to drive by. At first it doesn't.
    void SetDriversView(bool isDriversView) { m_navigationService->SetDriversView(isDriversView); }
    // The one that guidance follows.
    int32_t GetCurrentRoute(z48Api::IRoute& route) const { return m_navigationService->GetCurrentRoute(route); }
    // Of guidance that is over. The destinations stay.
    void ForgetGuidance();
    void UpdateNavigationSound();
    PromptPlayer& GetPrompts() { return m_prompts; }
    NavigationAlarms& GetAlarms() { return m_alarms; }

private:
    class CRouteProgressListener final : public z48Api::IProgressListener {
    public:
        explicit CRouteProgressListener(JNIEngine& engine) : m_engine(engine) {}

        // Also while Java hears the result.
        bool IsRunning() const { return m_isRunning; }
        void Stop() { m_isRunning = false; }
        // Of the calculations that have begun. Java may ask for the next one while it hears of the last.
        uint32_t GetCount() const { return m_count; }

        void NotifyStart(bool determinate) override;
        void NotifyProgress(int32_t percent) override;
        void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    private:
        JNIEngine& m_engine;
        bool m_isRunning = false;
        uint32_t m_count = 0;
    };

    // While the way from the current position is looked for.
    class CNavigationProgressListener final : public z48Api::IProgressListener {
    public:
        explicit CNavigationProgressListener(NavigationAlarms& alarms) : m_alarms(alarms) {}

        void NotifyStart(bool determinate) override;
        void NotifyProgress(int32_t) override {}
        void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    private:
        NavigationAlarms& m_alarms;
    };

    void ApplyRoutePreferences(bool isWalk);
    // Without a departure the way begins where the vehicle is.
    void AssignLandmarkList(const z48Api::ILandmark* departure, const z48Api::ILandmarkList* destinations);
    void ResetRouteList() { m_routes->Clear(); }
    void GiveIconOfPin(z48Api::ILandmark& destination) const;

    JNIEngine& m_engine;
    CRouteProgressListener m_routeProgress{m_engine};
    CNavigationListener m_navigationListener{m_engine};
    CNavigationProgressListener m_navigationProgress{m_alarms};
    z48Api::CApiPtr<z48Api::INavigationService> m_navigationService;
    z48Api::CApiPtr<z48Api::IRouteService> m_routeService;
    z48Api::CApiPtr<z48Api::IRouteList> m_routes;
    z48Api::CApiPtr<z48Api::IRoutePreferences> m_preferences;
    z48Api::CApiPtr<z48Api::ILandmark> m_departure;
    z48Api::CApiPtr<z48Api::ILandmarkList> m_destinations;
    z48Api::CApiPtr<z48Api::ILandmarkList> m_waypoints;  // of the last request
    bool m_isPlanDriven = false;  // guidance has begun since the last calculation, and has no route yet

    PromptPlayer m_prompts{m_engine};
    NavigationAlarms m_alarms{m_engine};
};
