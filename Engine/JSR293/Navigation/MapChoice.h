// On which of the installed maps do these places lie?
//
// A place that lies in none is probed at the corners of ever larger squares around it, until a probe hits a map; so a
// place off the coast belongs to the map that most of its surroundings belong to. The map with the most hits is chosen,
// the first of the list when several have as many.
//
// A route lies on one map. Near a border two maps may hold a place, or be as near to it: each of them will do.
#pragma once

#include <cstdint>
#include <optional>

#include "Engine/Api/Forward.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

class CInstalledMapsList;

class CMapChoice {
public:
    static constexpr int32_t kFarthest = 250000;  // map units

    // None when there is no map that all of them are on, or near. Online it is the one that most of them are on: the
    // server may know the rest. The vehicle has to be on it, too, unless it is far from all maps.
    static std::optional<uint32_t> ChooseMapForWaypoints(const CInstalledMapsList& maps,
                                                         const z48Api::ILandmarkList& waypoints,
                                                         const std::optional<vec2i>& vehicle = {},
                                                         bool isOnline = false);
    static std::optional<uint32_t> GetMapIdAtPosition(const CInstalledMapsList& maps, const vec2i& position,
                                                      int32_t maxRadius);

private:
    explicit CMapChoice(const CInstalledMapsList& maps) : m_maps(maps) {}

    using THits = z48std::map<int32_t, int32_t>;  // by the index of the map

    THits FindMapsAtPosition(const vec2i& position, int32_t maxRadius) const;
    THits FindAllMapsAtPosition(const vec2i& position) const;
    std::optional<uint32_t> Choose(const THits& hits) const;

    const CInstalledMapsList& m_maps;
};
