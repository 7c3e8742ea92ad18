/*
 * Finds the installed map that a set of places points to most strongly, and returns its id. Both
 * entry points wrap the list in a short-lived object and share the probing and the final choice.
 * For a route, the hits of the waypoints are added up per map, then narrowed by the vehicle and by
 * the maps found at every waypoint. Hits are keyed by the map's index in the list, which becomes
 * an id at the very end.
 */
#include "Engine/JSR293/Navigation/MapChoice.h"

#include <algorithm>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Platform/Geometry/MapUnits.h"

std::optional<uint32_t> CMapChoice::ChooseMapForWaypoints(const CInstalledMapsList& maps,
                                                          const z48Api::ILandmarkList& waypoints,
                                                          const std::optional<vec2i>& vehicle, bool isOnline) {
    const CMapChoice choice(maps);
    THits hits, places;
    for (const z48Api::ILandmark& waypoint : waypoints) {
        const z48Api::ICoordinates& place = waypoint.GetQualifiedCoordinates().GetCoordinates();
        const THits here =
            place.IsValid() ? choice.FindAllMapsAtPosition(z48ApiImpl::GeoCoordinatesToVec2i(place)) : THits();
        // One waypoint without a map, or with an invalid position, ends the search, online as well
        // as offline.
        if (here.empty()) return std::nullopt;
        for (const auto& [map, count] : here) {
            hits[map] += count;
            ++places[map];
        }
    }
    if (const THits here = vehicle ? choice.FindAllMapsAtPosition(*vehicle) : THits(); !here.empty()) {
        std::erase_if(hits, [&](const auto& map) { return !here.contains(map.first); });
    }
    THits common = hits;
    // Hits count probes, places count waypoints: of three waypoints, a map found at two has places
    // 2 and drops out of common, however many hits it has.
    std::erase_if(common, [&](const auto& map) { return places[map.first] < waypoints.GetCount(); });
    return choice.Choose(common.empty() && isOnline ? hits : common);
}

std::optional<uint32_t> CMapChoice::GetMapIdAtPosition(const CInstalledMapsList& maps, const vec2i& position,
                                                       int32_t maxRadius) {
    const CMapChoice choice(maps);
    return choice.Choose(choice.FindMapsAtPosition(position, maxRadius));
}

// The maps of regions overlap at borders, and the server may have one map of several countries beside those of each.
CMapChoice::THits CMapChoice::FindAllMapsAtPosition(const vec2i& position) const {
    THits hits = FindMapsAtPosition(position, kFarthest);
    z48std::set<int32_t> onDevice;
    for (const std::shared_ptr<TRegion>& region : m_maps.GetRegions()) {
        const int32_t map = m_maps.FindMap(region->GetMapId());
        onDevice.insert(map);
        // A count of 0 lets a map take part without giving it weight, and try_emplace keeps the
        // count that probing may have found.
        if (map >= 0 && region->Contains(position)) hits.try_emplace(map, 0);
    }
    for (int32_t map = 0; map < m_maps.GetCount(); ++map) {
        if (!onDevice.contains(map) && m_maps.IsMapAtPosition(position, map, 0)) hits.try_emplace(map, 0);
    }
    return hits;
}

CMapChoice::THits CMapChoice::FindMapsAtPosition(const vec2i& position, int32_t maxRadius) const {
    constexpr int32_t kStep = 5000;
    constexpr vec2i kProbes[] = {{0, 0}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
    // Such as a position that is not set.
    if (!recti(-kWorldWidth, -kWorldWidth, kWorldWidth, kWorldWidth).Contains(position)) return {};

    if (const int32_t map = m_maps.GetMapIndexAtPosition(position, 0); map >= 0) return {{map, 1}};
    THits hits;
    // The first ring with a hit ends the search. A maxRadius of 12000 tries 5000 and 10000; one of
    // 0 is raised to 5000, so one ring is tried at least.
    for (int32_t radius = kStep; hits.empty() && radius <= std::clamp(maxRadius, kStep, kWorldWidth); radius += kStep) {
        for (const vec2i& probe : kProbes) {
            const int32_t map = m_maps.GetMapIndexAtPosition(position + probe * radius, radius);
            if (map >= 0) ++hits[map];
        }
    }
    return hits;
}

std::optional<uint32_t> CMapChoice::Choose(const THits& hits) const {
    const auto best = std::ranges::max_element(hits, {}, [](const auto& map) { return map.second; });
    if (best == hits.end()) return std::nullopt;
    return m_maps.GetEntry(best->first)->id;
}
