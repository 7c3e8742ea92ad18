// Seen aslant, what lies far away is shown by coarser tiles and with less detail. This cuts the visible area into bands
// by the distance from its near edge. A view that is steep or straight down has none, and nothing lies beyond them.
#pragma once

#include "Engine/Camera/VisibleArea.h"

class CMapBaseValues;

class CTileDisplayController {
public:
    // The level whose tiles suit the camera; 0 without a map.
    static uint32_t GetTileLevel(const C3DCamera& camera, const CMapBaseValues* map);

    // With less than full detail the bands are half as deep. True when that is a change: they are to be computed anew.
    bool SetFullDetail(bool full);
    void Compute(const C3DCamera& camera, const CVisibleArea& area, const CMapBaseValues* map);
    uint32_t GetBandCount() const { return m_bandCount; }

    // All tests are for the whole rectangle. Whether it is so far away that tiles so many levels coarser will do.
    bool IsRectBeyondBand(uint32_t levels, const recti& rect) const {
        return levels > 0 && levels <= m_bandCount && m_bands[levels - 1].HasBeyond(rect);
    }
    // The near boundary lies at 60 to 100 % of the depth of the area.
    bool IsRectBeyondNear(const recti& rect) const { return m_near.HasBeyond(rect); }
    bool IsPointBeyondNear(const vec2i& point) const { return m_near.HasBeyond({point, point}); }
    // Against a straight line across the view: that of the near boundary (0) or the one at a quarter of the depth.
    bool IsRectBeyondNearCut(const recti& rect, int32_t which) const {
        return (which == 0 ? m_near : m_quarter).middle.HasOnRight(rect);
    }
    // The line at a quarter of the depth (1) or the one at half of it.
    bool IsRectBeyondFarCut(const recti& rect, int32_t which) const {
        return (which == 1 ? m_quarter : m_half).middle.HasOnRight(rect);
    }

private:
    // Runs from the right side of the area to the left one: the near edge moved into the distance, and the shortest
    // ways from its ends to the sides. One that does not exist has edges without length.
    struct TBoundary {
        TGroundEdge right;
        TGroundEdge middle;
        TGroundEdge left;

        bool HasBeyond(const recti& rect) const {
            return middle.HasOnRight(rect) || left.HasOnRight(rect) || right.HasOnRight(rect);
        }
    };
    class CRuler;

    std::array<TBoundary, 32> m_bands;  // tiles double from band to band, so no more fit into the world
    uint32_t m_bandCount = 0;
    TBoundary m_near;
    TBoundary m_quarter;
    TBoundary m_half;
    bool m_fullDetail = true;
};
