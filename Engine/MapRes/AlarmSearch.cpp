#include "Engine/MapRes/AlarmSearch.h"

#include "Engine/MapRes/MapResExt.h"

bool IAlarmSearch::HasStore(int32_t storeId) const {
    for (int32_t i = 0; i < GetStoreCount(); ++i) {
        if (GetStoreId(i) == storeId) return true;
    }
    return false;
}

// A route tells by itself what lies ahead: in a bend the vehicle points elsewhere.
bool IAlarmSearch::IsOnRoute(const IMapResExtScene& scene) const {
    return MeasuresAlongRoute() && scene.IsRouteActive();
}

std::optional<TPlaceAhead> IAlarmSearch::FindAhead(const IMapResExtScene& scene, const vec2i& place,
                                                   int32_t tolerance) const {
    if (IsOnRoute(scene)) return scene.FindAheadOnRoute(place, tolerance);
    if (!IsPointAhead(place)) return std::nullopt;
    return TPlaceAhead{GetDistanceTo(place), place - GetVehicle()};
}

z48ApiImpl::CLandmarkImpl* IAlarmSearch::ReportNearest(const IMapResExtScene& scene, std::span<const vec2i> places,
                                                       EKind kind, int32_t tolerance) {
    std::optional<int32_t> nearest;
    for (const vec2i& place : places) {
        if (!IsOnRoute(scene) && !IsInSearchArea(place)) continue;
        const std::optional<TPlaceAhead> ahead = FindAhead(scene, place, tolerance);
        if (ahead && (!nearest || ahead->distance < *nearest)) nearest = ahead->distance;
    }
    return nearest && *nearest < GetMaxDistance() ? AddAlarm(*nearest, kind) : nullptr;
}
