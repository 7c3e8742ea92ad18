// Shows a new route on the map, step by step. Java asks for each step and hears when it has ended. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/Api/List.h"
#include "Engine/Api/Route.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/ProgressListener.h"

class JNIEngine;

class AnimationManager final : private z48Api::IProgressListener {
public:
    enum EStep : int32_t { ToDestination = 0, ToWholeRoute = 1, AlongRoute = 2, ToDeparture = 3 };

    explicit AnimationManager(JNIEngine& engine);

    // Java gets both numbers back with the end of the move. A step that can't be shown has no end.
    void RoutingAnimation(int32_t value, int32_t step);
    // Those that the whole route was last shown of, in place of the ones that are on the map.
    void CopyRoutesToMap();
    void ForgetRoutes() { m_routes->Clear(); }
    // Guidance has its first route. Whoever looks at the planned one goes on with that.
    void OnFirstRoute(const z48Api::IRoute& route);
    // Whether those are they.
    bool HasShown(const z48Api::IRouteList& routes) const;
    // Asks Java to give up its sequence.
    bool StopRoutingAnimation() const;

private:
    void FlyToDestination();
    void FlyToWholeRoute();
    void DrawAlongRoute();
    void FlyToDeparture();
    void FlyTo(const z48Api::ILandmark& place, int32_t detailLevel);
    z48Api::TScreenPoint GetScreenCentre() const;

    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    JNIEngine& m_engine;
    int32_t m_value = 0;
    int32_t m_step = 0;
    z48Api::CApiPtr<z48Api::IRouteList> m_routes;
};
