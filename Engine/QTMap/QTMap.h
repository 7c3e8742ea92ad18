// How the tiles of an open map lie: the grid of its coarsest tiles, each of them divided into four again and again.
//
// Coordinates are map units. It does not change while the map is open, so that any thread may ask.
#pragma once

#include <algorithm>

#include "Engine/MapRes/Data/TileId.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Geometry/LocalProjection.h"

class CQTMap : public CLocalProjection {
public:
    // False for a grid that no map can have.
    bool InitMap(const recti& rect, uint32_t columns, uint32_t rows, uint32_t depth);

    const recti& GetMapRect() const { return m_rect; }
    uint32_t GetDepth() const { return m_depth; }  // the finest level
    // Whether the map can have such a tile. Those beyond the edge of the world have no data.
    bool HasTile(TTileId tile) const;
    recti GetTileRect(TTileId tile) const;
    // None for a place outside the map.
    TTileId GetTileIdAt(const vec2i& position, uint32_t level) const;

    // Calls visit(tile) for the tiles of a level that meet the rectangle or touch it, in rows from the south-west.
    template <class Visit>
    void ForEachTile(const recti& rect, uint32_t level, Visit visit) const;

private:
    int32_t GetTileSize(uint32_t level) const { return m_topTileSize >> level; }
    // The first tile along an axis that reaches to the place, and the last one.
    static uint32_t FirstTile(int64_t place, int32_t size) {
        return static_cast<uint32_t>(std::max<int64_t>(place - 1, 0) / size);
    }
    static uint32_t LastTile(int64_t place, int32_t size, uint32_t count) {
        return static_cast<uint32_t>(std::min<int64_t>(place / size, count - 1));
    }

    recti m_rect;
    uint32_t m_columns = 0;  // of the coarsest level
    uint32_t m_rows = 0;
    uint32_t m_depth = 0;
    int32_t m_topTileSize = 0;
};

template <class Visit>
void CQTMap::ForEachTile(const recti& rect, uint32_t level, Visit visit) const {
    if (m_columns == 0 || level > m_depth || !rect.Intersects(m_rect)) return;
    const int32_t size = GetTileSize(level);
    const auto firstColumn = FirstTile(int64_t{rect.minX} - m_rect.minX, size);
    const auto firstRow = FirstTile(int64_t{rect.minY} - m_rect.minY, size);
    const auto lastColumn = LastTile(int64_t{rect.maxX} - m_rect.minX, size, m_columns << level);
    const auto lastRow = LastTile(int64_t{rect.maxY} - m_rect.minY, size, m_rows << level);
    for (uint32_t row = firstRow; row <= lastRow; ++row) {
        for (uint32_t column = firstColumn; column <= lastColumn; ++column) visit(TTileId(column, row, level));
    }
}
