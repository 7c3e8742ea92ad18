#include "Engine/MapRes/AlarmSearch.h"

#include "Engine/MapRes/MapResExt.h"

bool IAlarmSearch::HasStore(int32_t storeId) const {
    for (int32_t i = 0; i < GetStoreCount(); ++i) {
        if (GetStoreId(i) == storeId) return true;
    }
    return false;
}

std::optional<int32_t> IAlarmSearch::Measure(const IMapResExtScene& scene, const vec2i& place,
                                             int32_t routeQuery) const {
    if (MeasuresAlongRoute() && scene.IsRouteActive()) return scene.GetDistanceAlongRoute(place, routeQuery);
    return GetDistanceTo(place);
}

z48ApiImpl::CLandmarkImpl* IAlarmSearch::Report(const IMapResExtScene& scene, const vec2i& place, EKind kind,
                                                int32_t routeQuery) {
    if (!IsInSearchArea(place) || !IsPointAhead(place)) return nullptr;
    const std::optional<int32_t> distance = Measure(scene, place, routeQuery);
    return distance && *distance < GetMaxDistance() ? AddAlarm(*distance, kind) : nullptr;
}
