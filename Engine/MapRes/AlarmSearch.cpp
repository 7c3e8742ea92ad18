#include "Engine/MapRes/AlarmSearch.h"

#include "Engine/MapRes/MapResExt.h"

z48ApiImpl::CLandmarkImpl* IAlarmSearch::Report(const IMapResExtScene& scene, const vec2i& place, EKind kind,
                                                int32_t routeQuery) {
    if (!IsInSearchArea(place) || !IsPointAhead(place)) return nullptr;
    const bool alongRoute = MeasuresAlongRoute() && scene.IsRouteActive();
    const std::optional<int32_t> distance =
        alongRoute ? scene.GetDistanceAlongRoute(place, routeQuery) : GetDistanceTo(place);
    return distance && *distance < GetMaxDistance() ? AddAlarm(*distance, kind) : nullptr;
}
