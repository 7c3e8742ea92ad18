// The drive: whether somebody is guided, along which route, and whether the host shows him the map for driving.
//
// Whatever goes with a drive asks here: what is said, what is warned of, how routes look. It is never read off a view,
// since a drive has none: it goes on as it was while the map is hidden, turned round or looked at elsewhere. Guidance
// and the host tell it, and it lives as long as the scene. Engine thread only.
#pragma once

#include <cstdint>

class CRoutingEngine;

class CDrive {
public:
    static constexpr uint32_t kNoRoute = UINT32_MAX;

    struct TRoute {
        uint32_t id = kNoRoute;
        uint32_t mapId = 0;
        CRoutingEngine* engine = nullptr;  // there as long as the route is
    };

    // --- For guidance

    void SetRoute(const TRoute& route) { m_route = route; }
    void SetGuided(bool isGuided) { m_isGuided = isGuided; }

    // --- For the host: the map is there to drive by, and not only to be looked at. At first it is.

    void SetDriversView(bool isDriversView) { m_isDriversView = isDriversView; }

    // --- Questions

    // From the start of guidance to its end, also while the way is still looked for.
    bool IsGuided() const { return m_isGuided; }
    bool HasRoute() const { return m_route.engine != nullptr; }
    const TRoute& GetRoute() const { return m_route; }
    // It has been calculated to its end.
    bool IsRouteReady() const;
    // The route is one for walkers.
    bool IsOnFoot() const;
    // Who is guided has the driver's view whatever the map shows.
    bool IsNavigationViewActive() const { return m_isGuided || m_isDriversView; }
    bool WarnsOfCameras() const { return IsNavigationViewActive() && !IsOnFoot(); }

private:
    TRoute m_route;
    bool m_isGuided = false;
    bool m_isDriversView = true;
};
