#include "SearchSys/src/Routing/Calculation/RouteCache.h"

#include <bit>

#include "Engine/StringRes/UIString.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Routing/StoredRoute.h"

namespace {

// Of everything that is added, in its order. Never 0.
class CRouteKey {
public:
    template <class... Values>
    void Add(Values... values) {
        (Mix(static_cast<uint32_t>(values)), ...);
    }
    uint64_t Get() const { return m_key | 1; }

private:
    void Mix(uint32_t value) { m_key = std::rotl((m_key ^ value) * 0x9E3779B97F4A7C15, 29); }

    uint64_t m_key = 1;
};

// The first place, when there is one, comes before the waypoints.
uint64_t ComputeRouteKey(const CRoutingEngine& engine, const TRouteChoices& choices, const TWayPoint* first) {
    CRouteKey key;
    if (first) key.Add(first->position.x, first->position.y);
    const CSSWaypoints& waypoints = engine.GetWaypoints();
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        key.Add(waypoints.GetWaypoint(i)->position.x, waypoints.GetWaypoint(i)->position.y);
    }
    for (const double speed : choices.speeds) key.Add(std::bit_cast<uint32_t>(static_cast<float>(speed)));
    key.Add(choices.avoidsMotorways, choices.avoidsTollRoads, choices.avoidsFerries, choices.usesTraffic,
            choices.routeType, choices.transportMode, choices.isImperial, choices.mapLanguage);
    const uint64_t traffic = CRouteCache::ComputeTrafficKey(engine, choices);
    key.Add(traffic, traffic >> 32);
    if (const C3DFile* map = engine.GetDBReader()) {
        if (const IReader* reader = map->GetReader()) key.Add(reader->GetDataVersion());
        if (const IUIString* strings = map->GetUIString()) {
            const TLanguageCode code = strings->GetLanguage();
            key.Add(code.language, code.region, code.script, code.variant);
        }
    }
    return key.Get();
}

template <class Equal>
bool HaveEqualWaypoints(const CSSWaypoints& a, const CSSWaypoints& b, Equal equal) {
    if (a.GetCount() != b.GetCount()) return false;
    for (int32_t i = 0; i < a.GetCount(); ++i) {
        if (!equal(*a.GetWaypoint(i), *b.GetWaypoint(i))) return false;
    }
    return true;
}

// The vehicle has hardly moved from where the route began.
bool FitsRecalculation(const CRoutingEngine& engine, const TRouteChoices& choices, const TStoredRoute& stored,
                       bool& isSameStart) {
    constexpr int32_t kFarthest = 1000, kSamePlace = 4;  // metres
    const TWayPoint &oldStart = *stored.waypoints.GetWaypoint(0), &vehicle = engine.GetCurrentPosition();
    const TWayPoint* first = engine.GetWaypoints().GetWaypoint(0);
    const C3DFile* map = engine.GetDBReader();
    if (!map || !first || engine.GetRoutingInfo().radius != TRoutingInfo::kNoRadius) return false;
    if (oldStart.position == vec2i(CBaseWaypoint::kUnset, CBaseWaypoint::kUnset)) return false;
    const int32_t distance =
        map->GetDistances().GetApproxDistM(map->ToMapRelative(vehicle.position), map->ToMapRelative(oldStart.position));
    if (distance > kFarthest) return false;
    isSameStart = distance < kSamePlace || vehicle.match.link == oldStart.match.link;
    return stored.key == ComputeRouteKey(engine, choices, first->position != oldStart.position ? &oldStart : nullptr);
}

bool Fits(const CRoutingEngine& engine, const TRouteChoices& choices, const TStoredRoute& stored, bool& isSameStart) {
    isSameStart = false;
    if (stored.links.empty() || stored.segments.empty() || stored.waypoints.GetCount() == 0) return false;
    if (stored.mapId != engine.GetMapId()) return false;
    if (engine.GetRoutingInfo().bGPSMode) return FitsRecalculation(engine, choices, stored, isSameStart);
    isSameStart = HaveEqualWaypoints(engine.GetWaypoints(), stored.waypoints,
                                     [](const TWayPoint& a, const TWayPoint& b) { return a.position == b.position; });
    return isSameStart && stored.key == ComputeRouteKey(engine, choices, nullptr);
}

bool HasExpired(const TStoredRoute& stored) {
    const int64_t age = z48PTime::GetCurrentLocalTime().GetMicroseconds() - stored.start.GetMicroseconds();
    return stored.start == z48PTime() || stored.validity < z48PTime::kPerSecond || age > stored.validity;
}

void NumberByIndex(CSSWaypoints& waypoints) {
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) waypoints.GetWaypoint(i)->match.number = static_cast<int16_t>(i);
}

}  // namespace

uint64_t CRouteCache::ComputeTrafficKey(const CRoutingEngine& engine, const TRouteChoices& choices) {
    const ITmcBlocks* const traffic = choices.usesTraffic ? engine.GetTmc() : nullptr;
    if (!traffic) return 0;
    z48PMutexLock lock(traffic->GetLock());
    CRouteKey key;
    for (const TRoadBlock& block : traffic->GetTmcBlocks()) {
        key.Add(block.link.record, block.link.tile.GetWord(), std::bit_cast<uint32_t>(block.reduceFactor),
                block.message, block.vehicles);
    }
    return traffic->GetTmcBlocks().empty() ? 0 : key.Get();
}

bool CRouteCache::IsCachedRouteValid(const CRoutingEngine& engine, const TRouteChoices& choices, bool& isSameStart) {
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    return Fits(engine, choices, search.GetStoredRoute(), isSameStart);
}

bool CRouteCache::TakeRouteFromCache(CRoutingEngine& engine) {
    CSearchSys& search = *CSearchSys::GetInstance();
    TStoredRoute stored;
    bool isSameStart = false;
    {
        z48PMutexLock lock(search.GetLock());
        const TStoredRoute& shared = search.GetStoredRoute();
        if (!Fits(engine, engine.GetChoices(), shared, isSameStart) || HasExpired(shared)) return false;
        stored = shared;
    }
    return engine.GetRoutingInfo().bGPSMode ? TakeAsOldRoute(engine, stored, isSameStart) : TakeWhole(engine, stored);
}

bool CRouteCache::TakeWhole(CRoutingEngine& engine, TStoredRoute& stored) {
    // The manoeuvres tell the names of the waypoints, and a street decides which link is matched.
    const auto areAlike = [](const TWayPoint& a, const TWayPoint& b) { return a.LooksLike(b); };
    if (!HaveEqualWaypoints(engine.m_waypoints, stored.waypoints, areAlike)) return false;
    engine.m_progress.Reset(0);
    engine.m_waypoints = stored.waypoints;
    NumberByIndex(engine.m_waypoints);
    engine.m_route = std::move(stored);
    engine.UpdateTurnTexts();
    return true;
}

bool CRouteCache::TakeAsOldRoute(CRoutingEngine& engine, TStoredRoute& stored, bool isSameStart) {
    constexpr uint32_t kShortRoute = 5000;                  // metres, as the next ones
    constexpr int32_t kRadius = 5000, kWideRadius = 25000;  // fast roads have few places to come back at
    constexpr uint8_t kLastFastClass = 1;
    const IRouteMatcher::TTotals totals{stored.segments.back().distanceFromStart, stored.segments.back().timeFromStart};
    if (totals.distance <= kShortRoute) return false;

    TRoute& route = engine.m_route;
    CSSWaypoints& waypoints = engine.m_waypoints;
    if (isSameStart) {
        engine.m_currentPosition = *stored.waypoints.GetWaypoint(0);
        engine.m_currentPosition.match.number = TWaypointMatchData::kNoNumber;
        stored.waypoints.RemoveWaypoint(0, false);
        waypoints = stored.waypoints;
        route.result = stored.result;
        route.info = stored.info;
    }
    route.links = std::move(stored.links);
    route.connections = std::move(stored.connections);
    route.segments = std::move(stored.segments);
    NumberByIndex(waypoints);
    if (route.links[0].waypoint != waypoints.GetCount() - 1) ForgetFirstWaypoint(route.links);

    IRouteMatcher* matcher = engine.GetMatcher();
    const bool isFast =
        route.links[0].roadClass <= kLastFastClass || (matcher && matcher->GetMatch().roadClass <= kLastFastClass);
    route.info.radius = isFast ? kWideRadius : kRadius;
    if (matcher) matcher->SetOldTotals(totals);
    return isSameStart;
}

void CRouteCache::UpdateRouteCache(const CRoutingEngine& engine, const TRouteChoices& choices) {
    if (engine.GetRoutingInfo().bGPSMode) return ResetRouteCache();
    try {
        StoreRouteInCache(engine, choices);
    } catch (const std::bad_alloc&) {
        ResetRouteCache();
    }
}

void CRouteCache::StoreRouteInCache(const CRoutingEngine& engine, const TRouteChoices& choices) {
    const uint64_t key = ComputeRouteKey(engine, choices, nullptr);
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    TStoredRoute& stored = search.GetStoredRoute();
    stored.key = 0;  // until it is whole
    static_cast<TRoute&>(stored) = engine.m_route;
    stored.waypoints = engine.m_waypoints;
    stored.mapId = engine.GetMapId();
    stored.start = engine.m_start;
    stored.validity = engine.m_validity;
    stored.key = key;
}

void CRouteCache::ResetRouteCache() {
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    search.ResetSharedRoute();
}
