// Lets a map show its buildings, and the sun shine on them.
#pragma once

#include "Engine/Api/MapLayers.h"
#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "tests/support/Engine/TestMap.h"

// As the API numbers them. The first is that of all buildings; unless the second is shown too, only the models are.
enum EBuildingLayer : int32_t { kAllBuildings = 12, kPlainBuildings = 13 };

inline void ShowLayer(TestMap& map, EBuildingLayer layer, bool isShown) {
    constexpr auto kAreas = z48Api::ILayerManager::eAreas;
    z48Api::ILayerManager& layers = map.GetPreferences().GetLayerManager();
    const int32_t level = isShown ? layers.GetDefaultStillViewLevel(kAreas, kAllBuildings) : -1;
    layers.SetStillViewLevel(kAreas, layer, level);
    layers.SetMovingLevel(kAreas, layer, level);
    layers.SetZoomingLevel(kAreas, layer, level);
    map.Settle();
}

// On a day in May, by the sun's own clock in the sample town.
inline void LetSunShine(TestMap& map, int32_t hour) {
    auto& look = *map->GetExtension<z48Api::IMapPreferences2>();
    look.SetSceneLightTime(z48ApiImpl::CTimeImpl(z48PTime::FromFields(2024, 5, 1, hour - 1, 30, 0, 0)));
    look.SetSceneLight(true, 0);
    map.Settle();
}

inline void LookAslant(TestMap& map, int32_t angle) {
    map.GetPreferences().Set3DMode(true, false, nullptr);
    map.GetPreferences().Set3DViewAngle(angle);
}
