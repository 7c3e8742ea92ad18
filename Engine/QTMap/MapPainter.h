// Draws what the last update of a map has found visible, from the ground upward: areas, road blocks, tunnels, roads,
// motorways, borders, and a pattern where tiles are still to come. The layers tell every colour and width.
//
// What has one colour goes to the device in one batch, from all tiles together. A painter is made for one frame.
// Engine thread only.
#pragma once

#include "Engine/Layers/LayerMgr.h"
#include "Engine/QTMap/QTMapMgr.h"

class CScreenShading;

// What drawing has to know of the view and the engine, beside the layers.
struct TMapPainting {
    IMapView& view;
    const CLayerMgr& layers;
    CScreenShading& shading;

    uint8_t fadeLevel = 255;     // how opaque areas are
    bool isOverImagery = false;  // which filled areas would hide
    bool hasRailwaysAboveRoads = false;
    // Layers may do without their outlines then.
    bool isMoving = false;
    // A flat look from high above glides over the map: small roads that are far away need not be exact.
    bool allowsFastLinks = false;

    // Tiles that have not arrived are marked, as far as they lie in the box.
    bool marksMissingTiles = false;
    recti visibleBox = {};
    bool isTopDown = true;
};

// Of a road block by its value: how slow the traffic is, or that the road is closed.
int32_t GetRoadBlockColorClass(uint8_t value);
TRgba GetRoadBlockColor(const CLayerMgr& layers, int32_t colorClass);
void SetRoadBlockColor(CLayerMgr& layers, int32_t colorClass, TRgba color);

class CMapPainter {
public:
    // The boxes are memory to work in.
    CMapPainter(const CQTMapMgr& map, const TMapPainting& painting, z48std::vector<recti>& arrowBoxes);
    ~CMapPainter();
    CMapPainter(const CMapPainter&) = delete;
    CMapPainter& operator=(const CMapPainter&) = delete;

    // The first thing that can't be drawn ends it.
    bool Render();

private:
    // Classes of roads that cross each other at one level: all their outlines lie below all their lines.
    struct TPass {
        bool isTunnels;
        uint32_t lowestClass;
        uint32_t highestClass;
    };

    bool RenderAreas();
    bool RenderAreasPostLinks();
    void RenderChildMask();
    void UseChildMask(bool on);
    bool RenderAreas(uint32_t type);
    template <class Draw>
    bool ForEachTileWithAreas(Draw draw);
    std::optional<TRgba> GetAreaColor(uint32_t type) const;
    bool RenderAreasOfTile(CAraTileData& areas, uint32_t type);
    void RenderRailwayInnerLines();
    void RenderDashes(std::span<const vec2i> dashes);

    bool RenderLinks();
    bool DoRenderRoadBlocks();
    bool RenderLinks(const TPass& pass);
    bool RenderOuterLinks(const TPass& pass);
    bool RenderInnerLinks(const TPass& pass);
    bool RenderClass(const TPass& pass, uint32_t roadClass, CLayerMgr::ELine line);
    bool DoRenderOuterLink(const CLink& link, uint32_t roadClass, const TOutlineForm& form);
    bool DoRenderInnerLink(const CLink& link, uint32_t roadClass, const TOutlineForm& form);
    void RenderOneWayArrows(const TPass& pass);

    void RenderMissingTiles();
    bool IsMissing(TTileId tile) const;
    void RenderNoDataPattern(const recti& tile);

    // Transparent black for a layer that has none.
    TRgba GetColor(ELayerGroup group, uint32_t layer, CLayer::EProperty property) const;
    // Of a line with its outline, in map units.
    float GetFullWidth(ELayerGroup group, uint32_t layer) const;
    // What is drawn from now on has this colour. What was drawn before is below it.
    void BeginBatch(TRgba color, bool shaded = true);
    void DrawRect(const recti& rect, uint32_t flags);

    const CQTMapMgr& m_map;
    const TMapPainting& m_painting;
    IMapView& m_view;
    const CLayerMgr& m_layers;
    CRenderer& m_renderer;
    z48std::vector<recti>& m_arrowBoxes;
    const bool m_showsTunnels;
    const bool m_marksTollRoads;
    bool m_hasChildMask = false;
};
