/*
 * Collects alarms from the points held in the tiles around the vehicle. A search first settles
 * which map lies under the vehicle, then updates the tiles of the search area and passes their
 * node data on. The map's id and the tile table outlive a search and are dropped together, on a
 * change of map or when the map closes.
 */
#include "Engine/MapRes/MapPOIAlarm.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/MapRes/AlarmSearch.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/MapRes/NodeLandmark.h"
#include "Platform/Core/Log.h"

CMapPoiAlarm::CMapPoiAlarm(CQTMultiMapMgr& maps, const CInstalledMapsList& list, const IMapResExtScene& scene)
    : m_maps(maps), m_list(list), m_scene(scene) {
    m_maps.AddObserver(*this);
}

CMapPoiAlarm::~CMapPoiAlarm() {
    m_maps.RemoveObserver(*this);
    ReleaseMap();
}

bool CMapPoiAlarm::SearchAlarm(IAlarmSearch& search) {
    if (!search.HasStore(StoreId::kMapPois)) return true;
    if (!Z48_LOG_UNLESS(SelectMap(search.GetVehicle()), "Error selecting map for POI alarms")) return false;
    if (m_mapId == 0) return true;
    CQTMapMgr* const map = m_maps.GetMap(m_mapId);
    return Z48_LOG_UNLESS(map, "Error getting map for POI alarms") && SearchTiles(*map, search);
}

bool CMapPoiAlarm::SearchTiles(CQTMapMgr& map, IAlarmSearch& search) {
    for (auto& [id, tile] : m_tiles) tile.isInArea = false;
    bool isRead = true;
    map.ForEachTile(search.GetSearchEnvelope(), map.GetDepth(), [&](TTileId id) {
        if (!isRead || !search.MeetsSearchArea(map.CQTMap::GetTileRect(id))) return;
        TTile& tile = m_tiles.try_emplace(id, map, id).first->second;
        // Set before the data is checked, so that a tile still waiting for its data survives the
        // clean-up below.
        tile.isInArea = true;
        tile.node.Update(map);
        if (!tile.node.HasData()) return;
        CMapDB& data = map.GetMapDBReader();
        tile.node.LoadNodes(data);
        CNodTileData* const points = tile.node.GetNodTileData();
        // Those that have yet to arrive are looked for at the next search.
        const bool hasFailed = !points && tile.node.GetHeader().nodes.IsPresent() && data.IsTileCached(id);
        isRead = Z48_LOG_UNLESS(!hasFailed, "Error loading nodes for POI alarms");
        if (points) CollectAlarmItems(*points, data, map.GetDataSupplier(), m_scene, search);
    });
    // After a failure the tiles not reached are still marked as outside, so nothing is erased
    // then.
    if (isRead) std::erase_if(m_tiles, [](const auto& tile) { return !tile.second.isInArea; });
    return isRead;
}

int32_t CMapPoiAlarm::DistanceToRect(const vec2i& point, const z48PEnvelopei& rect,
                                     const CLocalProjection* projection) {
    // Clamping gives the nearest point of the rectangle: with 0 to 10 on both axes, (5, 20)
    // becomes (5, 10). No minimum may exceed its maximum.
    const vec2i nearest(std::clamp(point.x, rect.minX, rect.maxX), std::clamp(point.y, rect.minY, rect.maxY));
    return projection ? projection->GetDistance(point, nearest) : -1;
}

// --- The map

bool CMapPoiAlarm::SelectMap(const vec2i& place) {
    const CInstalledMapsList::TMapEntry* const entry = m_list.GetEntry(m_list.GetMapIndexAtPosition(place));
    if (!entry || !entry->isPresent) {
        ReleaseMap();
        return true;
    }
    if (entry->id == m_mapId) return true;
    ReleaseMap();
    // A failure leaves the id at 0, so the next search tries again.
    if (!m_maps.CreateMap(entry->id)) return false;
    m_mapId = entry->id;
    return true;
}

void CMapPoiAlarm::ReleaseMap() {
    const uint32_t mapId = m_mapId;
    // Tiles go before their map, and with the id cleared OnMapClosing finds no match if the
    // release triggers it.
    Reset();
    if (mapId) m_maps.ReleaseMap(mapId);
}

void CMapPoiAlarm::Reset() {
    m_mapId = 0;
    m_tiles.clear();
}

void CMapPoiAlarm::OnMapClosing(uint32_t mapId) {
    if (mapId == m_mapId) Reset();
}
