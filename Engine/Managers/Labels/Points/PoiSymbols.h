// The symbol of a point of interest, a landmark or a waypoint: alone or in a pin, with or without a number.
#pragma once

#include "Engine/Managers/Labels/LabelScene.h"

// One symbol that someone wants to show.
struct PoiDrawStructure {
    // Where it stands of its point.
    enum class ESide : int32_t {
        Centre = 0,
        BelowRight = 1,
        AboveLeft = 2,
        BelowLeft = 3,
        AboveRight = 4,
        AlsoAboveRight = 5,
        InPin = 6,
        AsPin = 7,  // the icon is the pin
    };

    int32_t icon = -1;
    vec2i position;
    EPointUnits units = EPointUnits::Map;
    std::optional<vec2i> pixel = {};  // if it is known already
    ESide side = ESide::Centre;
    int32_t percent = 100;   // of its usual size
    int32_t layerSize = -1;  // with one, it grows and shrinks with the map
    int32_t badgeNumber = -1;
    int32_t selectionId = -1;

    const CLabel* source = nullptr;
    bool wasDrawn = false;
    bool isHighlighted = false;  // stands anywhere, in other colours, and for one frame
    bool standsForGroup = false;
    bool isOnTop = false;  // painted after all other labels
    bool usesRaster = true;
    bool hasMargin = true;
};

PoiDrawStructure DescribeOwnedPoi(const TOwnedPoi& poi, const CLayerMgr& layers);

// In pixels of this screen.
struct TSymbolSizes {
    vec2i symbol = {20, 20};
    vec2i pin;
    vec2i anchor;  // the point of a pin that stands on its place, in percent of its size
};

class CPoiSymbols {
public:
    struct TResult {
        bool isDrawn = false;
        bool isOffArea = false;  // it is not its neighbours that keep it from being drawn
        recti box = {};
    };

    CPoiSymbols(const CLabelScene& scene, CLabelFrame& frame, const TSymbolSizes& sizes)
        : m_scene(scene), m_frame(frame), m_sizes(sizes), m_selection(scene.GetSelection()) {}

    // As a symbol of the frame's current kind. One without an icon counts as drawn.
    TResult DrawPoi(const PoiDrawStructure& poi) const;
    // Where it would be, whether it has room or not.
    TResult GetBox(const PoiDrawStructure& poi) const;

    // Symbols get smaller toward the horizon, and are never larger than their layer says.
    int32_t GetSymbolSizeAtRow(int32_t row, int32_t layerSize) const;

private:
    struct TLayout {
        recti box = {};
        recti room = {};  // the same, but for a symbol that beats
        recti icon = {};  // in a pin
        int32_t margin = 0;
        bool isSelected = false;
    };

    bool IsWaypoint() const { return m_frame.GetCurrentKind() == ELabelKind::Waypoint; }
    float GetFullSize() const;
    int32_t GetUsualSize(const PoiDrawStructure& poi) const;
    vec2i GetPixel(const PoiDrawStructure& poi) const;
    // None when it is not to be drawn; the result tells why.
    std::optional<TLayout> LayOut(const PoiDrawStructure& poi, TResult& result) const;
    recti OffsetRectByAnchor(const vec2i& pixel, const vec2i& size) const;
    vec2i ShrinkForPerspective(const vec2i& pixel, vec2i size) const;
    bool HasRoom(const PoiDrawStructure& poi, const TLayout& layout, TResult& result) const;
    void AddIcons(const PoiDrawStructure& poi, const TLayout& layout) const;
    void AddBadge(const PoiDrawStructure& poi, const recti& symbol) const;

    const CLabelScene& m_scene;
    CLabelFrame& m_frame;
    const TSymbolSizes& m_sizes;
    const std::optional<TLabelSelection> m_selection;
};
