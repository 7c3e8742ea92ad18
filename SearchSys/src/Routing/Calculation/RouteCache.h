// Who is given the last route that was calculated: whoever asks for the same one while it is still valid and the
// traffic is what it was, and whoever has left it on the way and needs something to come back to. Any thread may call.
#pragma once

#include "SearchSys/src/Routing/PRRouting.h"

struct TStoredRoute;

class CRouteCache {
public:
    static bool IsCachedRouteValid(const CRoutingEngine& engine, const TRouteChoices& choices, bool& isSameStart);
    // True when the engine has its route. A recalculation may also be left with an old route and a radius.
    static bool TakeRouteFromCache(CRoutingEngine& engine);
    static void UpdateRouteCache(const CRoutingEngine& engine, const TRouteChoices& choices);
    static void ResetRouteCache();
    // Of the road blocks that a route would know now; 0 for none.
    static uint64_t ComputeTrafficKey(const CRoutingEngine& engine, const TRouteChoices& choices);

private:
    static void StoreRouteInCache(const CRoutingEngine& engine, const TRouteChoices& choices);
    static bool TakeWhole(CRoutingEngine& engine, TStoredRoute& stored);
    static bool TakeAsOldRoute(CRoutingEngine& engine, TStoredRoute& stored, bool isSameStart);
};
