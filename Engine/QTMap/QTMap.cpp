#include "Engine/QTMap/QTMap.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr uint32_t kMaxDepth = 63;

}  // namespace

bool CQTMap::InitMap(const recti& rect, uint32_t columns, uint32_t rows, uint32_t depth) {
    *this = CQTMap();
    const bool hasGrid = columns > 0 && rows > 0 && depth <= kMaxDepth &&
                         uint64_t{std::max(columns, rows)} << std::min(depth, 32u) <= TTileId::kMaxAcross;
    const int64_t width = int64_t{rect.maxX} - rect.minX;
    const int64_t topTileSize = width <= INT32_MAX ? z48Divide<int64_t>(width, columns) : 0;
    if (!hasGrid || topTileSize >> depth <= 0 || topTileSize * rows > INT32_MAX || rect.minY >= rect.maxY) {
        Z48_LOG(Error, "Domain is too small!");
        return false;
    }
    m_rect = rect;
    m_columns = columns;
    m_rows = rows;
    m_depth = depth;
    m_topTileSize = static_cast<int32_t>(topTileSize);
    return true;
}

bool CQTMap::HasTile(TTileId tile) const {
    const uint32_t level = tile.GetLevel();
    return tile.IsValid() && level <= m_depth && tile.GetColumn() < m_columns << level &&
           tile.GetRow() < m_rows << level && (level == 0 || GetTileRect(tile).Intersects(kWorldBox));
}

recti CQTMap::GetTileRect(TTileId tile) const {
    // The coarsest tiles leave no gap at the edges of the map, whatever remains of the division.
    const auto edge = [](int32_t from, int32_t to, uint32_t index, uint32_t count) {
        return static_cast<int32_t>((int64_t{count - index} * from + int64_t{index} * to) / count);
    };
    const uint32_t column = tile.GetColumn(), row = tile.GetRow();
    if (tile.GetLevel() == 0 && column < m_columns && row < m_rows) {
        return {edge(m_rect.minX, m_rect.maxX, column, m_columns), edge(m_rect.minY, m_rect.maxY, row, m_rows),
                edge(m_rect.minX, m_rect.maxX, column + 1, m_columns), edge(m_rect.minY, m_rect.maxY, row + 1, m_rows)};
    }
    // The id may come from a damaged file.
    const int64_t size = GetTileSize(std::min(tile.GetLevel(), 31u));
    const auto line = [size](int32_t origin, uint32_t index) { return z48Saturate<int32_t>(origin + index * size); };
    return {line(m_rect.minX, column), line(m_rect.minY, row), line(m_rect.minX, column + 1),
            line(m_rect.minY, row + 1)};
}

TTileId CQTMap::GetTileIdAt(const vec2i& position, uint32_t level) const {
    if (level > m_depth || !m_rect.Contains(position)) return {};
    const vec2i place = (position - m_rect.GetMin()) / GetTileSize(level);
    const auto column = static_cast<uint32_t>(place.x), row = static_cast<uint32_t>(place.y);
    return column < m_columns << level && row < m_rows << level ? TTileId(column, row, level) : TTileId();
}
