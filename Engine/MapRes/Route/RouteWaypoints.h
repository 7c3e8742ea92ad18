// The markers of a route's waypoints. They are copies, so that they stay while the route is calculated anew. The label
// manager draws them. Engine thread only.
#pragma once

#include <optional>

#include "Engine/MapRes/Route/RouteScene.h"
#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Routing/BaseWaypoint.h"

class CRoutePathAdapter;

struct TRouteWaypoint {
    CBaseWaypoint place;   // its position, icon, number and address
    vec2i foot;            // the nearest point of the route, if it is valid
    z48PWString name;      // "3. " and its address
    bool isValid = false;  // it has found a road
    bool isVisible = false;
};

class CRouteWaypoints {
public:
    // The path knows where their places lie. False when one of them is missing; those before it stay.
    bool Build(const IWaypointsEng& waypoints, const CRoutePathAdapter& path, const IRouteScene& scene);
    void Clear() { m_waypoints.clear(); }
    bool LookLike(const IWaypointsEng& waypoints, const CRoutePathAdapter& path) const;
    // For the active view.
    void Culling(const IRouteScene& scene);
    void HideAll();

    uint32_t GetNumWaypoints() const { return static_cast<uint32_t>(m_waypoints.size()); }
    // An index that is too big is logged, and answered with none, null or false.
    std::optional<vec2i> GetWaypointPos(uint32_t index) const;
    const vec2i* GetWaypointFootPtr(uint32_t index) const;
    const z48PWString* GetWaypointName(uint32_t index) const;
    // Also none for a waypoint that has none.
    std::optional<int32_t> GetWaypointNumber(uint32_t index) const;
    std::optional<int32_t> GetWaypointIcon(uint32_t index) const;
    // Copies its texts.
    bool GetWaypointFields(uint32_t index, CBaseWaypoint& waypoint) const;
    bool IsWaypointVisible(uint32_t index) const;
    bool IsWaypointValid(uint32_t index) const;

private:
    bool Has(uint32_t index) const;

    z48std::vector<TRouteWaypoint> m_waypoints;
};
