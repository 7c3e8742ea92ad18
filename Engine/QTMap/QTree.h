// A tile that a view shows: what of it is in memory, and its part in the current frame.
//
// Each kind of data is decoded once and stays until the tile is released or its bytes have changed. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/MapRes/AraTileData.h"
#include "Engine/MapRes/NodTileData.h"
#include "Engine/MapRes/RoaTileData.h"
#include "Engine/QTMap/QTMapLoader.h"

class CBuildingDataset;
class CTileBuildings;
class ITileView;
struct TBuildingSight;

class CQTreeNode : public z48PHeapObject {
public:
    using ETileState = CQTMapLoader::ETileState;
    using TRoadClasses = CRoaTileData::TClasses;

    CQTreeNode(const CQTMap& map, TTileId tile);
    ~CQTreeNode();

    const TTileId id;
    const recti rect;

    // Given anew in each update.
    struct TRole {
        bool isVisible = false;
        // On the level above the finest, whose tiles hold the areas and points of those below them.
        bool isAreaCarrier = false;
        bool isFallback = false;  // drawn in place of tiles below it that have not arrived
        bool isCovered = false;   // lies below such a tile, and is drawn over it
        // What it has and the view may show.
        bool areas = false;
        bool roads = false;
        bool points = false;
        bool buildings = false;
    };
    TRole role;

    // Looks whether the tile has arrived or was replaced. What was made of other bytes goes away.
    void Update(CQTMapLoader& map);
    bool HasData() const { return m_tile.HasData(); }
    const TTileHeader& GetHeader() const { return m_tile.header; }
    bool IsFinest() const { return m_levelsBelow == 0; }
    const TTileSection& GetRoads() const { return IsFinest() ? GetHeader().roads : GetHeader().upperRoads; }
    // Buildings are stored apart, and later than the rest of the tile.
    bool LacksBuildings() const { return m_tile.state == ETileState::There && GetHeader().buildings.position == 0; }
    bool HasBuildings() const { return GetHeader().buildings.IsPresent() && !LacksBuildings(); }

    // Decodes what the role asks for and is not there yet; of the roads the given classes. Damaged data are logged, and
    // what can be read of them is there then.
    void LoadResources_Offbrd(CMapDB& map, TRoadClasses roadClasses);
    // A read has failed in that, and is tried again the next time.
    bool HasUnreadSection() const { return m_hasUnreadSection; }
    bool IsDamaged() const { return m_isDamaged; }
    void LoadNodes(CMapDB& map);
    // Classes that are there already are not read again.
    void LoadRoads(CMapDB& map, TRoadClasses roadClasses);
    // The quarters that the view shows. Without a dataset nothing can be read.
    void LoadBuildings(CMapDB& map, const CBuildingDataset* dataset, const TBuildingSight& sight);
    void ReleaseUnseenBuildings(const TBuildingSight& sight);
    bool HasResources() const { return m_roads || m_areas || m_points || m_buildings; }
    void ReleaseResources();
    // Names are read anew, in another language.
    void ResetTileData();

    // Null as long as they are not loaded.
    CRoaTileData* GetRoaTileData() const { return m_roads.get(); }
    CAraTileData* GetAraTileData() const { return m_areas.get(); }
    CNodTileData* GetNodTileData() const { return m_points.get(); }
    CTileBuildings* GetBuildingData() const { return m_buildings.get(); }

    // Marks what the view shows and adds the roads to the lists.
    // True when a weather station is visible.
    bool Culling(IMapView& view, const ITileView& tiles, CMapDB& map, TVisibleLinks& links);

private:
    struct TKind;

    // The bytes of a section; none of one that can never be read. No answer when this read has failed.
    std::optional<std::span<const uint8_t>> ReadSection(CMapDB& map, const TTileSection& section, const TKind& kind);
    void ReportFailure(const TKind& kind, z48PException::PTypes error) const;
    void ReportDamage(const TKind& kind);
    void LoadAreas(CMapDB& map);
    TTileContext GetContext() const { return {m_tile.header, rect, IsFinest(), m_levelsBelow, m_names.header}; }
    bool AreAllCornersVisible(const ITileView& tiles) const;
    ETileRelation GetDetailClass(const ITileView& tiles) const;

    const uint8_t m_levelsBelow;
    bool m_hasUnreadSection = false;
    bool m_isDamaged = false;
    CQTMapLoader::TTile m_tile;
    CQTMapLoader::TTile m_names;  // the tile that holds its names
    std::unique_ptr<CRoaTileData> m_roads;
    std::unique_ptr<CAraTileData> m_areas;
    std::unique_ptr<CNodTileData> m_points;
    std::unique_ptr<CTileBuildings> m_buildings;
};
