// What the navigation core asks of guidance, and what it tells it.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Geometry/Vector2.h"
#include "SearchSys/src/Routing/RouteChoices.h"

// Called on the engine thread, from within the core's work for a fix. What follows for the core (another route, or
// none) is done when that work has ended.
class INavigationEng {
public:
    // In place of the number of waypoints that are left.
    static constexpr int32_t kNoRoadNear = -2;
    static constexpr int32_t kNoRoute = -4;

    // The core has a new position, or other news in its TNavInfo.
    virtual void UpdateNavigationView() = 0;
    // Starts a calculation from the current position, for which the core has prepared the routing engine. Whether it
    // takes the place of a route that is being followed.
    virtual bool ComputeRoute(TRouteCalcMode mode, bool recalculates) = 0;
    // 0 for the destination; negative when guidance can't go on.
    virtual void WaypointReached(int32_t remaining) = 0;
    virtual void NotifyTunnelEntered() = 0;
    virtual void NotifyTunnelLeft() = 0;

    // Somebody is guided, or drives with the map in view.
    virtual bool IsNavigationViewActive() const = 0;
    // Whether the map zooms with the speed.
    virtual bool GetMapServiceOption() const = 0;
    virtual bool Is3DView() const = 0;
    // Who walks with the phone in his hand turns the map with its compass.
    virtual bool IsInHand() const = 0;

    // The course in degrees and the place, in absolute map units, that the device knew last.
    virtual std::optional<double> GetGpsValue() const = 0;
    virtual std::optional<vec2i> GetLastValidPosition() const = 0;

protected:
    ~INavigationEng() = default;
};
