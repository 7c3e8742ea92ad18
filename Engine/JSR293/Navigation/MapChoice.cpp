#include "Engine/JSR293/Navigation/MapChoice.h"

#include <algorithm>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Platform/Geometry/MapUnits.h"

std::optional<uint32_t> CMapChoice::ChooseMapForWaypoints(const CInstalledMapsList& maps,
                                                          const z48Api::ILandmarkList& waypoints) {
    CMapChoice choice(maps);
    for (const z48Api::ILandmark& waypoint : waypoints) {
        const z48Api::ICoordinates& place = waypoint.GetQualifiedCoordinates().GetCoordinates();
        if (!place.IsValid() || !choice.FindMapsAtPosition(z48ApiImpl::GeoCoordinatesToVec2i(place), kFarthest)) {
            return std::nullopt;
        }
    }
    return choice.Choose();
}

std::optional<uint32_t> CMapChoice::GetMapIdAtPosition(const CInstalledMapsList& maps, const vec2i& position,
                                                       int32_t maxRadius) {
    CMapChoice choice(maps);
    return choice.FindMapsAtPosition(position, maxRadius) ? choice.Choose() : std::nullopt;
}

// The map of the world draws borders with a coarse pen. The regions on the device know better what they hold.
int32_t CMapChoice::FindMapAt(const vec2i& position) const {
    const int32_t ofCountry = m_maps.GetMapIndexAtPosition(position, 0);
    int32_t ofRegion = -1;
    for (const std::shared_ptr<TRegion>& region : m_maps.GetRegions()) {
        if (!region->Contains(position)) continue;
        const int32_t map = m_maps.FindMap(region->GetMapId());
        if (map == ofCountry) return map;
        if (ofRegion < 0) ofRegion = map;
    }
    return ofRegion >= 0 ? ofRegion : ofCountry;
}

bool CMapChoice::FindMapsAtPosition(const vec2i& position, int32_t maxRadius) {
    constexpr int32_t kStep = 5000;
    constexpr vec2i kProbes[] = {{0, 0}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
    // Such as a position that is not set.
    if (!recti(-kWorldWidth, -kWorldWidth, kWorldWidth, kWorldWidth).Contains(position)) return false;

    if (const int32_t map = FindMapAt(position); map >= 0) {
        ++m_hits[map];
        return true;
    }
    bool isFound = false;
    for (int32_t radius = kStep; !isFound && radius <= std::clamp(maxRadius, kStep, kWorldWidth); radius += kStep) {
        for (const vec2i& probe : kProbes) {
            const int32_t map = m_maps.GetMapIndexAtPosition(position + probe * radius, radius);
            if (map < 0) continue;
            ++m_hits[map];
            isFound = true;
        }
    }
    return isFound;
}

std::optional<uint32_t> CMapChoice::Choose() const {
    const auto best = std::ranges::max_element(m_hits, {}, [](const auto& map) { return map.second; });
    if (best == m_hits.end()) return std::nullopt;
    return m_maps.GetEntry(best->first)->id;
}
