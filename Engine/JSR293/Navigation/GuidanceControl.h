// Guidance and simulation, as far as the life of a route has to do with them. At most one route is "navigated": the one
// that they follow. Engine thread only.
#pragma once

#include "Engine/JSR293/Navigation/RouteStore.h"
#include "Platform/Core/Unbuilt.h"
#include "Platform/Text/DString.h"

class CBaseWaypoint;
class IRouteSimulation;

class CGuidanceControl {
public:
    // --- Questions

    bool IsNavigated(TRouteId) const { Z48_UNBUILT(false); }
    // The navigated route has been calculated to its end.
    bool HasCompleteRoute() const { Z48_UNBUILT(false); }
    bool IsTmcUpdateInProgress() const { Z48_UNBUILT(false); }
    // Null unless that route is being simulated.
    const CBaseWaypoint* GetSimulationStart(TRouteId) const { Z48_UNBUILT(nullptr); }
    IRouteSimulation* GetSimulation() const { Z48_UNBUILT(nullptr); }
    z48Api::INavigationListener* GetListener() const { Z48_UNBUILT(nullptr); }
    // Empty for an index that no traffic message has.
    z48PWString GetTrafficMessage(int32_t) const { Z48_UNBUILT({}); }

    // --- The life of a route

    // It has its waypoints and preferences. Its engine becomes that of the map matcher, which knows the traffic.
    void OnRoutePrepared(TRouteInstance&) { Z48_UNBUILT(); }
    // It has been found and drawn. A simulation is prepared over it, and guidance begins unless it is a plain route.
    void OnRouteCalculated(TRouteInstance&) { Z48_UNBUILT(); }
    // Its listener has heard of that. No start is pending any more, and guidance tells its own listener.
    void OnRouteReported(TRouteId) { Z48_UNBUILT(); }
    // It is about to be deleted: a simulation stops, and guidance and the matcher let go of its engine.
    void OnRouteDeleted(TRouteInstance&) { Z48_UNBUILT(); }
    // The navigated route is gone. The listener of guidance hears why, and is forgotten.
    void ReportError(z48Api::EApiResult) { Z48_UNBUILT(); }
    // Its routes are gone. The matcher goes on without it.
    void OnMapClosing(uint32_t) { Z48_UNBUILT(); }

    // --- Road blocks of the user

    z48Api::EApiResult AvoidLeg(TRouteInstance&, int32_t) { Z48_UNBUILT(z48Api::KNotSupported); }
    void ClearTrafficMessages() { Z48_UNBUILT(); }
};
