/*
 * Tries a chain of sources and stops at the first one that settles the matter. KNotFound is the
 * signal that hands the search on, from AddPlaceOfMap to AddPlaceOfWorld; every other code,
 * success or error, goes back to the caller. Within the map, a tile of the deepest level at the
 * position decides between matching a road and looking for a town.
 */
#include "Engine/JSR293/Map/PlacesAt.h"

#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/NodeLandmark.h"
#include "Engine/MapRes/WorldMap/Data/WorldCitySearch.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Routing/PRRouting.h"

using z48ApiImpl::CLandmarkImpl;

namespace {

// The engine lives for this one match. The chain stops at the first step that fails, and the
// waypoint becomes a landmark only after DoMatchForWaypoint has worked on it.
bool AddNearestRoad(CSceneMgr& scene, CQTMapMgr& map, const vec2i& position, z48Api::ILandmarkList& places) {
    constexpr int32_t kAddressIcon = 107;
    CBaseWaypoint waypoint;
    waypoint.position = position;
    waypoint.iconId = kAddressIcon;
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    return engine->Init(&map, &scene.GetStringResources(), nullptr, map.GetMapId()) &&
           engine->DoMatchForWaypoint(waypoint, nullptr) && AddAsLandmark(places, waypoint) == z48Api::KNoError;
}

// Among the towns in the tiles of a level around the position. The tiles are read for this search alone.
z48Api::EApiResult FindNearestTown(CQTMapMgr& map, const vec2i& position, uint32_t level, CLandmarkImpl& town) {
    CMapDB& data = map.GetMapDBReader();
    const int32_t reach = data.GetMapBaseValues().GetTileSize(level);
    // The start value also means that no town was found, which the last line relies on.
    int32_t least = INT32_MAX;
    bool hasFailed = false;
    map.ForEachTile(recti(position, reach, reach), level, [&](TTileId id) {
        CQTreeNode tile(map, id);
        tile.Update(map);
        if (!tile.HasData()) return;
        tile.LoadNodes(data);
        // A tile with an unread section doesn't stop the walk, but it spoils the result: the
        // section might hold a nearer town, so the answer is KNotAvailable even if a town was
        // found.
        hasFailed |= tile.HasUnreadSection();
        for (uint32_t type = 0; type < CNodTileData::LastPlace && tile.GetNodTileData(); ++type) {
            for (const CNodData& node : tile.GetNodTileData()->GetNodes(type)) {
                const int32_t distance = node.position.GetDistance(position);
                // Nodes without a name are of no use here. Of two at the same distance the first
                // one met stays.
                if (distance >= least || node.nameCount == 0) continue;
                least = distance;
                // The same landmark is filled again for each nearer node, so what the last one
                // left must go first.
                town.Clear();
                FillLandmark(node, type, data, {}, town);
            }
        }
    });
    return hasFailed ? z48Api::KNotAvailable : least == INT32_MAX ? z48Api::KNotFound : z48Api::KNoError;
}

// KNotFound leaves it to the world map.
z48Api::EApiResult AddPlaceOfMap(CSceneMgr& scene, const vec2i& position, z48Api::ILandmarkList& places) {
    CQTMapMgr* const map = scene.GetCurrentMap();
    if (!map || !map->IsPositionInMap(position)) return z48Api::KNotFound;
    // With the detailed tile there, a failed match goes straight on to the world map; the towns of
    // the coarser levels are not tried.
    if (map->IsTileAvailableAt(position, map->GetDepth())) {
        return AddNearestRoad(scene, *map, position, places) ? z48Api::KNoError : z48Api::KNotFound;
    }
    // The level is unsigned, so it is compared before it is lowered. A depth of 3 gives the levels
    // 2, 1 and 0, and a depth of 0 gives none.
    for (uint32_t level = map->GetDepth(); level-- > 0;) {
        CLandmarkImpl town;
        const z48Api::EApiResult code = FindNearestTown(*map, position, level, town);
        if (code == z48Api::KNoError) return places.Add(town) == z48Api::KNoError ? code : z48Api::KNotFound;
        // KNotAvailable ends the search here, and the world map is not asked either.
        if (code != z48Api::KNotFound) return code;
    }
    return z48Api::KNotFound;
}

z48Api::EApiResult AddPlaceOfWorld(CWorldData& world, const vec2i& position, z48Api::ILandmarkList& places) {
    using z48Api::IAddressInfo;
    constexpr int32_t kCoastReach = 15000, kCityIcon = 179;
    const int32_t country = world.GetCountryAtPoint(position, kCoastReach);
    // No country within reach counts as success with nothing added.
    if (country < 0) return z48Api::KNoError;
    TWorldCityItem city;
    if (!world.GetReader() || !world.GetReader()->FindCityAtScreenPoint(position, true, country, city)) {
        return z48Api::KFailed;
    }

    CLandmarkImpl place;
    z48ApiImpl::CAddressInfoImpl& address = place.GetAddressInfo();
    // The search can succeed without a city. The landmark then has only the country, and lies at
    // the position asked for instead of at the city.
    const bool hasCity = city.position != TWorldCityItem::kNowhere;
    if (hasCity) address.SetField(z48PWTextRef(city.text), IAddressInfo::City);
    const vec2d degrees = vec2d(hasCity ? city.position : position) / kMapUnitsPerDegree;
    place.GetQualifiedCoordinates().GetCoordinates().Set(degrees.y, degrees.x, 0);
    const auto row = static_cast<uint8_t>(country);
    address.SetField(z48PWTextRef(z48PWString(z48PATextRef(CZ48WwmReader::GetCountryName(row)))),
                     IAddressInfo::Country);
    address.SetField(z48PWTextRef(z48PWString(z48PATextRef(CZ48WwmReader::GetCountryIso3(row)))),
                     IAddressInfo::CountryCode);
    place.SetIcon(z48Api::IconImpl(kCityIcon));
    return places.Add(place);
}

}  // namespace

// Running out of memory anywhere below becomes a result code; other exceptions pass through.
z48Api::EApiResult FindPlacesAt(CSceneMgr& scene, const vec2i& position, z48Api::ILandmarkList& places) try {
    const z48Api::EApiResult code = AddPlaceOfMap(scene, position, places);
    return code == z48Api::KNotFound ? AddPlaceOfWorld(scene.GetWorldMap().GetWorldData(), position, places) : code;
} catch (const std::bad_alloc&) {
    return z48Api::KOutOfMemory;
}
