// Names that are centred on a point and have no symbol: those of parks, waters and other areas, of countries and seas.
#pragma once

#include "Engine/Managers/Labels/Geometry/AreaAnchor.h"
#include "Engine/Managers/Labels/LabelScene.h"
#include "Engine/Managers/Labels/Points/TwoLineName.h"

class CAreaNames {
public:
    explicit CAreaNames(const CLabelScene& scene) : m_scene(scene) {}

    void BeginFrame() { m_worldWaters.clear(); }
    // The name stays at its place in the area for as long as that is well on the screen.
    EPlacement PlaceInArea(CLabelFrame& frame, CAreaLabel& label);
    // Of the places that have the same name, only the first is tried.
    EPlacement DrawWorldWaterName(CLabelFrame& frame, const CLabel& label);
    // At the label's position.
    EPlacement DrawAreaName(CLabelFrame& frame, const CLabel& label);

private:
    static bool IsAnchorOnScreen(const CLabelFrame& frame, const CLabel& label);
    static bool DrawOneLine(CLabelFrame& frame, const CLabel& label, const vec2i& pixel, int32_t spacing);

    const CLabelScene& m_scene;
    CAreaAnchorFinder m_anchors;
    CTwoLineName m_twoLines;
    z48std::vector<uint32_t> m_worldWaters;  // the hashes of those that were tried in this frame, ascending
};
