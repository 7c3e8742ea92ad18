// Names, shields and symbols on the map: collects those of a frame, finds places for them and paints them.
//
// It orders the work. CLabelCollector finds the candidates, CLabelCache tells which labels of the last frame stay,
// CLabelPlacer gives room to the others, and CLabelPainter paints what has been placed.
//
// There is one, which the scene owns. It works for one view at a time, and it must go before the renderer does.
// Engine thread only.
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCollector.h"
#include "Engine/Managers/Labels/LabelPlacer.h"
#include "Engine/Managers/Labels/Painting/LabelPainter.h"
#include "Engine/Managers/Labels/Streets/RoadLabels.h"

class CLabelMgr final : public z48PHeapObject {
public:
    CLabelMgr(CSceneMgr& scene, CRenderer& renderer);
    CLabelMgr(const CLabelMgr&) = delete;
    CLabelMgr& operator=(const CLabelMgr&) = delete;

    // --- Set-up

    // Needs no graphics context. False without memory.
    bool Init() { return m_painter.Init(); }
    // That of the scene's active view; null for none. The state must stay until another is chosen.
    void SetView(TLabelViewState* view) { m_view = view ? view : &m_noView; }
    // Font sizes are millimetres. The larger density counts, and 96 at least.
    void SetDpi(const vec2i& dpi);
    int32_t GetDpi() const { return m_dpi; }
    void SetSymbolMetrics(const TSymbolMetrics& symbols);
    const TSymbolSizes& GetSymbolSizes() const { return m_symbolSizes; }

    // --- Where labels may stand, in pixels of the screen

    void SetScreenRect(const recti& rect) { m_view->screen = rect; }
    // For a camera that looks straight down: the screen, and around it the points whose names may reach into it.
    void UpdateViewRect();
    // In both the place on the map becomes its pixel. The second is for waypoints, whose names are wider.
    bool IsInViewRect(vec2i& point) const;
    bool IsNearScreen(vec2i& point) const;
    // The map service has turned them with the screen.
    void SetNoLabelsRectangles(std::span<const recti> rects) {
        m_view->noLabelRects.assign(rects.begin(), rects.end());
    }
    std::span<const recti> GetNoLabelsRectangles() const { return m_view->noLabelRects; }
    // For something that this frame has drawn before its labels.
    void KeepLabelsAway(const recti& box) { m_reserved.push_back(box); }

    // --- What is named

    // Off while the view shows more roads than can be named in the time of a frame.
    void SetStreetNameSwitch(bool on) { m_streetNames = on; }
    // The street that the vehicle is on is not named while the view follows it.
    void SetFilterText(z48PWTextRef street);
    // No other cities and countries are named than now: while the view flies in, and while fingers zoom it.
    void RequestNamesOnMove() { m_view->heldNames.RequestNamesOnMove(GetPlacedLabels()); }
    void RequestNamesOnRefresh() { m_view->heldNames.RequestNamesOnRefresh(GetPlacedLabels()); }

    // --- The frame, in this order

    // Whether all that the view shows has arrived.
    void SetViewComplete(bool isComplete);
    void CollectLabels();
    // While they are collected, by the world map.
    void AddWorldLabel(const TWorldLabel& label) { m_collector.AddWorldLabel(m_view->candidates, label); }
    void PrepareFrame() { m_reserved.clear(); }
    // While the view moves, streets and areas go without their names.
    void Draw(bool streetPass, bool areaPass);
    void DrawDeferredPois();

    // --- The labels that have been collected

    // With their places.
    void ClearLabels();
    // Tiles may have gone, or another view has marked what it shows in them.
    void RemoveStaleLabels() { m_view->needsCollection = true; }
    void RemoveOwnedLabels();      // of the map's extensions and of landmarks, in all views
    void RemoveRoadBlockLabels();  // in all views
    void RemoveSpecialLabels();    // of the world map

    // Null for a point that is no candidate, or no point of interest.
    CNodeLabel* FindPoiLabelBySource(const CNodData& node) const;
    // See CPoiGroups.
    void FindPoiGroup(const CNodeLabel& label, z48std::vector<const CNodeLabel*>& group) const {
        CPoiGroups::FindPoiGroup(m_view->candidates, label, group);
    }
    // Whether the last frame has shown the icon.
    bool IsDrawn(const TOwnedPoi& poi) const;

    // --- The places that they have got

    const CPlacedLabels& GetPlacedLabels() const { return m_view->cache.GetPlaced(); }
    // The next frame places all of them anew.
    void ClearLabelCache() { m_view->cache.Invalidate(); }
    // The map has moved by so many pixels.
    void ShiftLabels(int32_t dx, int32_t dy) { m_view->cache.ShiftLabels({dx, dy}); }

    // --- For others who draw symbols, while a view is active

    // At once and over whatever is there. False when it is too small or off the screen.
    bool DrawPoi(const PoiDrawStructure& poi);
    CPoiSymbols::TResult GetPoiBox(const PoiDrawStructure& poi);
    // What the icon would cover, whether it finds room or not. None when it is too small to be drawn.
    std::optional<recti> GetPoiBox(const TOwnedPoi& poi);
    int32_t GetSymbolSizeAtRow(int32_t row, int32_t layerSize);
    bool CheckDisplayMode() const { return m_scene.CheckDisplayMode(); }
    bool IsRouteRankingActive() const { return m_scene.IsRouteRankingActive(); }
    // In the renderer's colour, while it draws on the screen.
    void DrawIcon(int32_t icon, const recti& box);
    // See CLabelPainter.
    uint32_t GetSymbolTexture(const z48Api::IIcon& icon, const TTextureParam& param) {
        return m_painter.GetSymbolTexture(icon, param);
    }

private:
    static constexpr int32_t kLeastDpi = 96;

    bool IsViewReady() const;
    void FollowLanguage();
    void ForgetPlacesAfterJump();
    CLabelCache::TSight GetSight(bool streetPass, bool areaPass) const;
    void GatherReservedRoom();
    void PlaceLabels(const CLabelCache::TSight& sight);
    // False without memory.
    bool ClearRoom(const TLabelConditions& conditions);
    void ReleaseChangedSymbols(const CLabelCache::TSight& sight);
    CLabelFrame MakeFrame(const TLabelConditions& conditions, CPlacedLabels& placed);
    void DrawRouteMarkers();
    template <class IsOfKind>
    void RemoveFromAllViews(IsOfKind isOfKind);

    CRenderer& m_renderer;
    TLabelViewState m_noView;
    TLabelViewState* m_view = &m_noView;

    CLabelScene m_scene;
    CRoadLabels m_roads;
    CLabelCollector m_collector{m_scene, m_roads};
    CLabelPlacer m_placer{m_scene, m_roads};
    CLabelPainter m_painter;

    int32_t m_dpi = kLeastDpi;
    TSymbolSizes m_symbolSizes;
    bool m_streetNames = true;
    z48PWString m_currentStreet;

    // Of the frame that is being drawn. Their memory stays.
    TLabelRoom m_room;
    z48std::vector<recti> m_reserved;
    z48std::vector<vec2i> m_routePixels;
    CPlacedLabels m_singleSymbol;
};
