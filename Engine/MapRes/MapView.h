// The view, as those see it who draw what a map holds. The scene implements it. Engine thread only.
#pragma once

#include <cstddef>
#include <cstdint>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

class CLineOffsets;
class CLink;
class CRenderer;

// How exactly the area of a line is made, by its distance.
enum class ELineDetail : uint8_t { Full, Reduced, Straight };
struct TOutlineForm {
    ELineDetail detail = ELineDetail::Full;
    bool reversed = false;  // the sides change places, and the line begins without a tip
};

// How routes are drawn: a line with an outline.
struct TRouteStyle {
    uint32_t innerColor = 0;  // red in the lowest byte
    uint32_t outerColor = 0;
    float width = 0;  // map units
    float outline = 0;
};

class IMapView {
public:
    virtual ~IMapView() = default;

    virtual bool IsRectVisible(const recti& box) const = 0;
    // Whether it lies where coarser tiles are shown.
    virtual bool IsRectFar(const recti& box) const = 0;
    // For a line that need not be exact.
    virtual TOutlineForm GetOutlineForm(const recti& box) const = 0;
    virtual bool IsRoadClassVisible(size_t roadClass) const = 0;
    // Seen from far above, the world map chooses among the links.
    virtual bool IsWorldView() const = 0;
    virtual bool IsLinkInWorldView(const CLink& link, size_t roadClass) const = 0;

    // By the layers that are switched on.
    virtual bool IsAreaTypeVisible(uint32_t type) const = 0;
    virtual bool IsCategoryVisible(uint32_t type, uint8_t category) const = 0;
    // Of a place or another point.
    virtual bool IsPointVisible(const vec2i& point, bool isPlace) const = 0;
    // The simple points of interest may be shown along the route only.
    virtual bool IsNearShownRoute(const vec2i& point) const = 0;
    // Points of interest are shown when a name of theirs holds it. Empty for all.
    virtual z48PWTextRef GetPoiFilter() const = 0;

    virtual float GetCameraAltitude() const = 0;
    // How large things are at a row of the screen, in pixels.
    virtual float GetScaleAtRow(int32_t row) const = 0;

    // Of borders, by the type of the area.
    virtual float GetBorderWidth(uint32_t type) const = 0;
    // Map units that a dash takes on the screen.
    virtual float GetDashLength() const = 0;
    // For the two widths of the lines that are drawn next.
    virtual CLineOffsets& GetLineOffsets() = 0;
    // For the outline of a line; its memory stays from one to the next.
    virtual z48std::vector<vec2i>& GetOutlineBuffer() = 0;
    virtual CRenderer& GetRenderer() = 0;
    virtual TRouteStyle GetRouteStyle() const = 0;

    // A part of the screen, for which labels make room.
    virtual void KeepLabelsAway(const recti& box) = 0;
    virtual void DrawIcon(int32_t icon, const recti& box) = 0;
};
