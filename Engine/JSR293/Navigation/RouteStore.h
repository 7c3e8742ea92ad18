// Every route that exists in the engine, from its request until nobody refers to it any more.
//
// Whoever is told something about a route may delete it. So routes are known by their ids, which are never given twice,
// and a pointer to one is not kept across a call of a listener.
//
// Engine thread only.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/Api/Forward.h"
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/Core/Z48Std.h"
#include "SearchSys/src/Routing/RouteChoices.h"

class CRouteDrawingData;
class CRoutingEngine;

using TRouteId = uint32_t;
inline constexpr TRouteId kNoRouteId = UINT32_MAX;

struct TRouteInstance : z48PHeapObject {
    enum class EState { Idle, Requested, Calculating };

    TRouteInstance();
    // Stops a calculation and waits for it.
    ~TRouteInstance();

    TRouteId id = kNoRouteId;
    uint32_t mapId = UINT32_MAX;
    bool holdsMap = false;   // it counts among the users of the open map
    int32_t references = 0;  // of route objects

    // The engine looks at the preferences, and the drawing at both.
    z48ApiImpl::CRoutePreferencesImpl preferences;
    std::unique_ptr<CRoutingEngine> engine;      // never null
    std::unique_ptr<CRouteDrawingData> drawing;  // from the end of the first calculation on

    EState state = EState::Idle;
    TRouteCalcMode mode = TRouteCalcMode::Route;
    bool isAnswerComplete = false;  // the map server's
    bool awaitsServer = false;      // guidance goes on without a route until that is within reach again
    bool lacksTiles = false;        // each search from where the vehicle is ends at tiles that only the server has
    z48Api::IProgressListener* listener = nullptr;
    z48Api::IRouteList* routeList = nullptr;  // the caller's, which is still to get the route

    std::unique_ptr<TRouteInstance> nextDeleted;
};

class CRouteStore {
public:
    // With an engine that has no map yet.
    TRouteInstance& Create(z48Api::IProgressListener* listener);
    // The route is in the store no more while it is being destroyed.
    std::unique_ptr<TRouteInstance> Take(TRouteId id);

    TRouteInstance* Find(TRouteId id) const;
    // The oldest one for which the test holds, or null.
    template <class Test>
    TRouteInstance* FindIf(Test test) const {
        for (const auto& route : m_routes) {
            if (test(*route)) return route.get();
        }
        return nullptr;
    }

    // In the order of their ids.
    auto begin() const { return m_routes.begin(); }
    auto end() const { return m_routes.end(); }
    bool IsEmpty() const { return m_routes.empty(); }

private:
    z48std::vector<std::unique_ptr<TRouteInstance>> m_routes;
    TRouteId m_lastId = 0;
};
