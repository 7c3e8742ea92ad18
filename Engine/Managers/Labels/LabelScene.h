// What labels ask of the scene and its active view, beside the map: routes, the selection, the globe, and what the host
// wants. Only while a view is active. Engine thread only.
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"
#include "Engine/Managers/Labels/LabelFrame.h"
#include "Engine/Managers/Scene/ViewOwner.h"

class CRouteDrawingData;
class CRouteTurnArrow;
class CSceneMgr;

// What the user has picked on the map. Its symbol beats for a while.
struct TLabelSelection {
    int32_t id = -1;
    int32_t percent = 100;  // of its usual size
};

class CLabelScene {
public:
    explicit CLabelScene(CSceneMgr& scene) : m_scene(scene) {}

    CSceneMgr& GetSceneMgr() const { return m_scene; }
    const IViewOwner& GetOwner() const;

    // As far as they follow from the view alone.
    TLabelConditions GetConditions(const recti& screen) const;
    // Nothing moves the view, and it does not follow the vehicle.
    bool IsAtRest() const;
    // -1 for none, and while no street has a name.
    int32_t GetCountryInView() const;
    // Whether the map's points of interest stand in pins.
    bool CheckDisplayMode() const;
    // Of the compass and the scale bar, which are drawn over the labels. Empty for one that is not shown.
    std::array<recti, 2> GetOverlayBoxes() const;

    // --- Routes

    void CollectRouteLabels(CLabelCandidates& candidates) const;
    // The arrow at the next turn stays free. Null when none is shown.
    const CRouteTurnArrow* GetRouteObstacle() const;
    void AddRouteObstacle(CLabelRaster& raster, z48std::vector<vec2i>& pixels) const;
    // Whether balloons point at the safety cameras ahead.
    bool IsRouteRankingActive() const;

    // --- The selection

    // None unless its symbol beats.
    std::optional<TLabelSelection> GetSelection() const;
    // The side of the symbol that marks a picked place, in pixels.
    int32_t GetCursorIconSize() const;

    // --- The globe

    // None on its far side.
    std::optional<vec2i> ProjectOnGlobe(const vec2i& place) const;
    bool IsOnGlobe(const vec2i& pixel) const;

private:
    CSceneMgr& m_scene;
};
