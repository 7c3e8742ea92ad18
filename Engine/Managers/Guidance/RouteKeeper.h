// What guidance asks of whoever keeps the routes and knows the host's listener, and what it tells him: the navigation
// service. The route may be gone after any of these calls. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "SearchSys/src/Routing/RouteChoices.h"

namespace Z48 {
struct TAdvancedLocation;
}

class IRouteKeeper {
public:
    // From the current position, for the route that guidance has. False when that can't be begun.
    virtual bool ComputeRoute(uint32_t routeId, TRouteCalcMode mode) = 0;
    // A calculation that looks at the traffic goes on.
    virtual bool IsTrafficInUse() const = 0;
    // In every frame: a route whose preferences or road blocks have changed is calculated anew.
    virtual void UpdateNavigation() = 0;

    // Null when nobody listens.
    virtual z48Api::INavigationListener* GetListener() const = 0;
    virtual void NotifyInstructionUpdated(const z48Api::INavigationInstruction& instruction) = 0;
    // At each fix. The listener hears only of changes.
    virtual void OffRoute(bool isOffRoute) = 0;
    virtual void NotifyRoutePicture() = 0;
    // 0 for the destination; negative when guidance can't go on.
    virtual void WaypointReached(int32_t remaining) = 0;

    // Null unless a drive is simulated, also while it is paused.
    virtual const Z48::TAdvancedLocation* GetSimulatedLocation() const = 0;
    // So that the simulated vehicle does not miss the waypoint. In metres.
    virtual void SetWaypointDistance(int32_t metres) = 0;

protected:
    ~IRouteKeeper() = default;
};
