// The route of an engine for a test that bends it. In the program only routing changes it.
#pragma once

#include "SearchSys/src/Routing/PRRouting.h"

inline TRoute& EditRoute(const CRoutingEngine& engine) {
    return const_cast<TRoute&>(engine.GetRoute());
}

inline CSSWaypoints& EditWaypoints(const CRoutingEngine& engine) {
    return const_cast<CSSWaypoints&>(engine.GetWaypoints());
}
