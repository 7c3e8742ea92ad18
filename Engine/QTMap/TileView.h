// How a view of the map chooses its tiles. The view controller implements it. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/MapRes/Data/TileId.h"
#include "Platform/Geometry/Envelope.h"

class ITileView {
public:
    virtual ~ITileView() = default;

    // The level whose tiles suit the height of the camera.
    virtual uint32_t GetTileLevel() const = 0;
    virtual bool IsPointInView(const vec2i& point) const = 0;

    // Seen aslant, what lies far away is shown by coarser tiles and with less detail. None of this holds in a flat
    // view. Whether the rectangle is so far away that tiles so many levels coarser will do for it.
    virtual bool IsRectBeyondBand(uint32_t levels, const recti& rect) const = 0;
    virtual bool IsRectBeyondNear(const recti& rect) const = 0;
    virtual bool IsPointBeyondNear(const vec2i& point) const = 0;

    // While the view moves, or the connection has no room, nothing is asked for.
    virtual bool CanRequestTiles() const = 0;
    // Whether another frame follows soon: what this one has no time to read is left to it.
    virtual bool IsPaced() const = 0;
    virtual bool ShowsBuildings() const = 0;
    // Whether small roads may be loaded before they are shown: the view rests close above the ground.
    virtual bool MayPreloadMinorRoads() const = 0;
    // Whether another view shows the tile.
    virtual bool IsTileInUse(uint32_t mapId, TTileId tile) const = 0;
};
