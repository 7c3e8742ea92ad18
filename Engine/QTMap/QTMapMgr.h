// An open map as views show it. In each frame it chooses the tiles that the view needs, asks the server for those that
// are missing, lets go of what nobody shows any more, and tells what is visible of the rest.
//
// Engine thread only. Other threads read the map through IReader meanwhile.
#pragma once

#include <functional>

#include "Engine/MapRes/WeatherExtension.h"
#include "Engine/QTMap/QTMapLoader.h"
#include "Engine/QTMap/QTree.h"
#include "Engine/QTMap/TileView.h"
#include "SearchSys/src/Traffic/TmcData.h"

struct TMapPainting;

class CQTMapMgr : public CQTMapLoader {
public:
    using CQTMapLoader::CQTMapLoader;

    // At the stations of this map. A map may go without.
    void SetWeather(std::unique_ptr<CWeatherExtension> weather) { m_weather = std::move(weather); }
    CWeatherExtension* GetWeather() const { return m_weather.get(); }

    // --- The frame

    // Afterwards complete tells whether all that the view shows has arrived.
    void Culling(IMapView& view, const ITileView& tiles, bool& complete);
    // The same for the buildings of the tiles that it has chosen. False when some could not be read yet.
    bool CullBuildings(const TBuildingSight& sight, const ITileView& tiles);
    // What the last culling has found; see MapPainter.h.
    bool Render(const TMapPainting& painting);
    // The last update was paced, and has left tiles to the next one.
    bool HasMoreToLoad() const { return m_hasMoreToLoad; }
    // From coarse to fine. Tiles without data are among them.
    std::span<CQTreeNode* const> GetVisibleNodes() const { return m_visible; }
    // Tiles that are drawn over a coarser one, which stands in for their neighbours.
    std::span<CQTreeNode* const> GetCoveredNodes() const { return m_covered; }
    const TVisibleLinks& GetVisibleLinks() const { return m_links; }
    // Around the one-way arrows that were drawn last, in 1/32 map units.
    std::span<const recti> GetArrowBoxes() const { return m_arrowBoxes; }
    bool IsVisibleDataComplete(bool withBuildings) const;
    // Small roads are loaded early where tiles are small. The view shows them then, whatever its layers say.
    bool PreloadsMinorRoads() const { return m_preloadsMinorRoads; }
    bool PreloadsRoadClass(size_t roadClass) const;
    // In bytes, of a visible tile on the finest level.
    uint32_t GetLargestRoads() const { return m_largestRoads; }

    // Tiles that the last culling has missed and that have not come since, as far as the connection has room for them.
    void RequestRest();
    // Roads that have come to be shown while the tiles stay the same.
    void LoadRemainingRoads(const IMapView& view);
    void ClearDrawLists();
    // The map is not drawn any more. What other views show stays.
    void ReleaseNodes(const std::function<bool(TTileId)>& isInUse);
    // Names are read anew, in another language.
    void ResetTileData();

    // --- Roads that are visible now

    struct TRoadBlockLink {
        CLink* link;
        uint32_t tag;  // of whoever added it
        uint8_t roadClass;
        uint8_t value;
    };
    // Answers how many of them are visible. They are forgotten in the next frame.
    size_t AddRoadBlocks(std::span<const TRoadBlockItem> items, uint32_t tag);
    void ClearRoadBlocks() { m_roadBlocks.clear(); }
    // The worst first.
    void SortRoadBlocks();
    std::span<const TRoadBlockLink> GetRoadBlocks() const { return m_roadBlocks; }

    // Places and distances are in 1/32 map units.
    struct TNearestLink {
        CLink* link = nullptr;
        TTileId tile;
        size_t roadClass = 0;
        CLink::TNearest nearest;
    };
    TNearestLink FindNearestLink(const vec2i& place, int32_t mostDistance) const;

private:
    struct TView {
        IMapView& map;
        const ITileView& tiles;
        uint32_t level;
    };

    // Steps of an update.
    void UpdateResData(const TView& view, bool& complete);
    // Complete is cleared when a tile has not arrived.
    void CollectVisibleNodes(const TView& view, TTileId tile, bool& complete);
    CQTreeNode& AddVisibleNode(TTileId tile);
    void ClearVisibleNodes();
    void ComputeChildrenWithoutData();
    void GiveRoles(const TView& view, bool& complete);
    void LoadVisibleNodes(const TView& view, uint32_t loadsAtStart);
    bool MayLoadMore();
    void RequestMissing();
    void RenewDamaged(const TView& view);
    void ReleaseUnused(const std::function<bool(TTileId)>& isInUse);
    void UpdateMinorRoadsPreload(const TView& view);

    CQTreeNode::TRoadClasses GetVisibleRoadClasses(const IMapView& view) const;

    // How much an update may read.
    struct TBudget {
        bool isLimited = false;
        uint32_t loadsAtStart = 0;  // see CountChunkLoads
        uint32_t loadsWithHeaders = 0;
        int64_t end = 0;  // on the steady clock
    };

    z48std::unordered_map<TTileId, CQTreeNode> m_nodes;  // that this view or another one shows
    z48std::vector<CQTreeNode*> m_visible;               // by their ids
    z48std::vector<CQTreeNode*> m_covered;
    z48std::vector<TTileId> m_missing;
    z48std::vector<TTileId> m_missingBuildings;
    z48std::vector<TTileId> m_damaged;
    uint32_t m_largestRoads = 0;
    bool m_preloadsMinorRoads = false;
    TBudget m_budget;
    bool m_hasMoreToLoad = false;

    TVisibleLinks m_links;
    CQTreeNode::TRoadClasses m_sorted;  // lists of links that are ordered by their records
    z48std::vector<TRoadBlockLink> m_roadBlocks;
    std::unique_ptr<CWeatherExtension> m_weather;
    z48std::vector<recti> m_arrowBoxes;  // keeps its room from one frame to the next
};
