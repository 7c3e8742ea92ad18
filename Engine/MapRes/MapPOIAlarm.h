// Looks for the map's points of interest that the driver wants to be warned of. The tiles of the search area stay
// loaded from one search to the next, and so does the map. Engine thread only.
#pragma once

#include "Engine/QTMap/QTMultiMapMgr.h"

class CInstalledMapsList;
class IAlarmSearch;
class IMapResExtScene;

class CMapPoiAlarm final : public z48PHeapObject, private IMapObserver {
public:
    CMapPoiAlarm(CQTMultiMapMgr& maps, const CInstalledMapsList& list, const IMapResExtScene& scene);
    ~CMapPoiAlarm() override;
    CMapPoiAlarm(const CMapPoiAlarm&) = delete;
    CMapPoiAlarm& operator=(const CMapPoiAlarm&) = delete;

    // False when something can't be read. What has been found until then is reported.
    bool SearchAlarm(IAlarmSearch& search);
    // In metres: 0 inside and on the edge, -1 without a projection.
    static int32_t DistanceToRect(const vec2i& point, const z48PEnvelopei& rect, const CLocalProjection* projection);

private:
    struct TTile {
        TTile(const CQTMap& map, TTileId id) : node(map, id) {}

        CQTreeNode node;
        bool isInArea = false;
    };

    // The map of the place, or none. False when it can't be opened.
    bool SelectMap(const vec2i& place);
    void ReleaseMap();
    void Reset();
    void OnMapClosing(uint32_t mapId) override;

    bool SearchTiles(CQTMapMgr& map, IAlarmSearch& search);

    CQTMultiMapMgr& m_maps;
    const CInstalledMapsList& m_list;
    const IMapResExtScene& m_scene;
    uint32_t m_mapId = 0;
    z48std::unordered_map<TTileId, TTile> m_tiles;
};
