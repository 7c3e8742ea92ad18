#include "Engine/JSR293/Navigation/RouteStore.h"

#include <algorithm>

#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "SearchSys/src/Routing/PRRouting.h"

TRouteInstance::TRouteInstance() = default;
TRouteInstance::~TRouteInstance() = default;

TRouteInstance* CRouteStore::Create(z48Api::IProgressListener* listener) {
    std::unique_ptr<TRouteInstance> route(new TRouteInstance);
    if (!route) return nullptr;
    route->engine = CRoutingEngine::Create();
    if (!route->engine || !route->engine->Init(nullptr, nullptr, nullptr, CRoutingEngine::kNoMap)) return nullptr;
    if (!z48std::TryResize(m_routes, m_routes.size() + 1)) return nullptr;
    route->id = ++m_lastId;
    route->listener = listener;
    m_routes.back() = std::move(route);
    return m_routes.back().get();
}

std::unique_ptr<TRouteInstance> CRouteStore::Take(TRouteId id) {
    const auto found = std::ranges::find(m_routes, id, &TRouteInstance::id);
    if (found == m_routes.end()) return nullptr;
    std::unique_ptr<TRouteInstance> route = std::move(*found);
    m_routes.erase(found);
    return route;
}

TRouteInstance* CRouteStore::Find(TRouteId id) const {
    return FindIf([id](const TRouteInstance& route) { return route.id == id; });
}
