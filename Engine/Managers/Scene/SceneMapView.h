// The active view, as those see it who choose and draw what a map holds. The scene has one of these for all its views;
// nothing may be asked of it while none is active. Engine thread only.
#pragma once

#include "Engine/MapRes/LineOffsets.h"
#include "Engine/MapRes/MapView.h"
#include "Engine/QTMap/TileView.h"

class CLayerMgr;
class CMapController;
class CQTMapMgr;
class CSceneMgr;

class CSceneMapView final : public z48PHeapObject, public IMapView, private ITileView {
public:
    explicit CSceneMapView(CSceneMgr& scene) : m_scene(scene) {}

    // False while something that the view shows is still to arrive.
    bool Cull(CQTMapMgr& map);
    bool Render(CQTMapMgr& map);

private:
    bool IsRectVisible(const recti& box) const override;
    bool IsRectFar(const recti& box) const override { return IsRectBeyondNear(box); }
    TOutlineForm GetOutlineForm(const recti& box) const override;
    bool IsRoadClassVisible(size_t roadClass) const override;
    bool IsWorldView() const override;
    bool IsLinkInWorldView(const CLink& link, size_t roadClass) const override;
    bool IsAreaTypeVisible(uint32_t type) const override;
    bool IsCategoryVisible(uint32_t type, uint8_t category) const override;
    bool IsPointVisible(const vec2i& point, bool isPlace) const override;
    bool IsNearShownRoute(const vec2i& point) const override;
    z48PWTextRef GetPoiFilter() const override;
    float GetCameraAltitude() const override;
    float GetScaleAtRow(int32_t row) const override;
    float GetBorderWidth(uint32_t type) const override;
    float GetDashLength() const override;
    CLineOffsets& GetLineOffsets() override;
    z48std::vector<vec2i>& GetOutlineBuffer() override { return m_outline; }
    CRenderer& GetRenderer() override;
    TRouteStyle GetRouteStyle() const override;
    void KeepLabelsAway(const recti& box) override;
    void DrawIcon(int32_t icon, const recti& box) override;

    uint32_t GetTileLevel() const override;
    bool IsPointInView(const vec2i& point) const override;
    bool IsRectBeyondBand(uint32_t levels, const recti& rect) const override;
    bool IsRectBeyondNear(const recti& rect) const override;
    bool IsPointBeyondNear(const vec2i& point) const override;
    bool CanRequestTiles() const override;
    bool IsPaced() const override;
    bool ShowsBuildings() const override;
    bool MayPreloadMinorRoads() const override;
    bool IsTileInUse(uint32_t mapId, TTileId tile) const override;

    const CMapController& GetController() const;
    const CLayerMgr& GetLayers() const;
    bool IsOnline() const;
    bool AllowsFastLinks() const;

    CSceneMgr& m_scene;
    CLineOffsets m_offsets;
    z48std::vector<vec2i> m_outline;
};
