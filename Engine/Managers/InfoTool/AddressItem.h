// Which address does a finger mean?
#pragma once

#include <optional>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"

class CLink;
class CSceneMgr;

// The nearest road that the active view shows, named after its street and, where the map knows one, after the house
// beside it. The area is what the finger covers. None without a current map, and when no road is near enough for the
// height of the camera.
std::optional<z48ApiImpl::CLandmarkImpl> BuildAddressInfo(CSceneMgr& scene, const vec2i& place, const recti& area);

// Where a house stands beside a road. The foot and the answer are in 1/32 map units.
struct THouseBesideRoad {
    vec2i foot;
    uint32_t segment = 0;
    float roadWidth = 0;  // map units
    bool isLeft = false;  // along the points of the link
};
vec2i ComputeHouseNoWorldPos(const CLink& link, const THouseBesideRoad& house);
