/*
 * Creates, finds and gives away route instances, each owned through its own pointer, so a
 * reference from Create stays good while other routes come and go.
 */
#include "Engine/JSR293/Navigation/RouteStore.h"

#include <algorithm>

#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "SearchSys/src/Routing/PRRouting.h"

TRouteInstance::TRouteInstance() = default;
TRouteInstance::~TRouteInstance() = default;

TRouteInstance& CRouteStore::Create(z48Api::IProgressListener* listener) {
    auto route = std::make_unique<TRouteInstance>();
    route->engine = CRoutingEngine::Create();
    // Counts up with each route and is not set back by Take, so an old id does not find a newer
    // route.
    route->id = ++m_lastId;
    route->listener = listener;
    return *m_routes.emplace_back(std::move(route));
}

std::unique_ptr<TRouteInstance> CRouteStore::Take(TRouteId id) {
    const auto found = std::ranges::find(m_routes, id, &TRouteInstance::id);
    if (found == m_routes.end()) return nullptr;
    // Moved out before the erase, which would otherwise destroy the route. The caller then owns
    // it.
    std::unique_ptr<TRouteInstance> route = std::move(*found);
    m_routes.erase(found);
    return route;
}

TRouteInstance* CRouteStore::Find(TRouteId id) const {
    return FindIf([id](const TRouteInstance& route) { return route.id == id; });
}
