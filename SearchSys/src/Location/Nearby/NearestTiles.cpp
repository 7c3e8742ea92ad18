/*
 * Two lazy queues, one feeding the other, hand out the tiles of a rectangle and then their points
 * by distance. Peek widens the searched square through Grow until the nearest waiting tile is
 * certain, and Pop removes that tile. Next reads a tile while it could hold something nearer than
 * the best waiting point, and otherwise hands out that point. The pointer from Peek leads into
 * m_waiting, so it holds only until the next Peek or Pop.
 */
#include "SearchSys/src/Location/Nearby/NearestTiles.h"

#include <algorithm>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"

namespace {

// The standard heap functions keep the largest element on top, so ordering by "farther" puts the
// nearest point there.
bool IsFartherPoi(const CNearestPois::TPoi& a, const CNearestPois::TPoi& b) {
    return a.distance > b.distance;
}

}  // namespace

CNearestTiles::CNearestTiles(CSearchContext& context, const recti& rect, const char* search)
    : m_context(context),
      m_search(search),
      m_rect(rect),
      m_centre(IsPlaceSet(context.input.place) ? context.input.place : rect.GetCenter()) {
    const CMapBaseValues& map = context.reader.GetMapBaseValues();
    m_tileSize = std::max(map.GetTileSize(map.levelCount), 1);
}

int32_t CNearestTiles::GetDistance(const vec2i& place) const {
    return m_context.map.GetDistances().GetApproxDistM(m_centre, place);
}

int32_t CNearestTiles::GetProgress(int32_t all) const {
    // The number of tiles is an estimate. For a width and height of 1000 and tiles of 100 it is 12
    // * 12 = 144, so 36 taken tiles with all = 40 give 10. The cap holds when more tiles turn up
    // than estimated.
    const double tiles = (m_rect.GetWidth() / m_tileSize + 2.0) * (m_rect.GetHeight() / m_tileSize + 2.0);
    return std::min(z48Saturate<int32_t>(static_cast<double>(m_seen.size() - m_waiting.size()) * all / tiles), all);
}

const CNearestTiles::TTile* CNearestTiles::Peek() {
    while (!m_hasFailed && m_covered != INT32_MAX && (m_waiting.empty() || m_waiting.back().distance > m_covered))
        Grow();
    return m_hasFailed || m_waiting.empty() ? nullptr : &m_waiting.back();
}

void CNearestTiles::Pop() {
    m_waiting.pop_back();
}

void CNearestTiles::Grow() {
    // With tiles of 1000 the reach goes 501, 1002, 1503, 2254: steps of half a tile at first, then
    // of half the reach.
    m_reach += std::max<int64_t>(m_reach / 2, m_tileSize / 2 + 1);
    const auto move = [&](int32_t from, int64_t by) { return z48Saturate<int32_t>(from + by); };
    const recti square(move(m_centre.x, -m_reach), move(m_centre.y, -m_reach), move(m_centre.x, m_reach),
                       move(m_centre.y, m_reach));
    const recti part(std::max(square.minX, m_rect.minX), std::max(square.minY, m_rect.minY),
                     std::min(square.maxX, m_rect.maxX), std::min(square.maxY, m_rect.maxY));
    const int32_t covered = std::min(GetDistance({square.maxX, m_centre.y}), GetDistance({m_centre.x, square.maxY}));
    // INT32_MAX is kept for "the whole rectangle is covered", which ends the loop in Peek, so a
    // measured distance stops one below it. An empty part is no end: the reference point may lie
    // outside the rectangle, and Peek goes on growing.
    m_covered = part == m_rect ? INT32_MAX : std::min(covered, INT32_MAX - 1);
    if (part.minX > part.maxX || part.minY > part.maxY) return;

    C3DFile& map = m_context.map;
    IReader& reader = m_context.reader;
    if (!reader.CollectVisibleTiles(map.ToAbsolute(part), {.parentLevel = false})) {
        Z48_LOG(Error, "%s(): GetVisibleTiles(Rect(%i,%i,%i,%i)) failed!", m_search, m_rect.minX, m_rect.minY,
                m_rect.maxX, m_rect.maxY);
        Z48_RAISE(excExternal, 0);
        m_hasFailed = true;
        return;
    }
    for (const TTileId tile : reader.GetVisibleTiles()) {
        if (!m_seen.insert(tile).second) continue;
        const recti absolute = reader.GetSearchSysTileData(tile).rect;
        const recti box(map.ToMapRelative(absolute.GetMin()), map.ToMapRelative(absolute.GetMax()));
        // Clamping the reference point into the box gives the box's nearest point, which is the
        // reference point itself when it lies inside.
        const vec2i nearest(std::clamp(m_centre.x, box.minX, box.maxX), std::clamp(m_centre.y, box.minY, box.maxY));
        m_waiting.push_back({tile, GetDistance(nearest), box.GetCenter().GetDistance(m_centre) <= kNear});
    }
    // Descending, so that Pop can take the nearest from the back. Equal distances are ordered by
    // id, which keeps the sequence the same from run to run.
    std::ranges::sort(m_waiting, [](const TTile& a, const TTile& b) {
        return std::tie(a.distance, a.id) > std::tie(b.distance, b.id);
    });
    m_hasFailed = !m_context.GoesOn();
}

bool CNearestPois::ReadTile(const CNearestTiles::TTile& tile) {
    TPoiFilter filter = m_filter;
    if (!tile.isNear && !m_takesAllFarOnes) filter.lastType = LocationKind::kImportantPoi;
    m_records.clear();
    if (!m_context.map.GetTilePOIs(tile.id, filter, CNearestTiles::kMostRecords, m_records)) {
        Z48_LOG(Error, "%s(): GetTilePOIs(%i) failed", m_tiles.GetSearchName(), tile.id.GetWord());
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    const TTileId gridTile = m_context.map.MakeGridTileId(tile.id);
    for (const TPoiStruct& record : m_records) {
        m_waiting.push_back({record, m_tiles.GetDistance(record.position), gridTile, tile.isNear});
        std::ranges::push_heap(m_waiting, IsFartherPoi);
    }
    return true;
}

// A point's turn has come when no tile that is left can hold a nearer one.
bool CNearestPois::Next() {
    for (;;) {
        m_hasFailed = !m_context.GoesOn();
        const CNearestTiles::TTile* const tile = m_tiles.Peek();
        if (HasFailed()) return false;
        // At equal distance the point goes first, as nothing in the tile can be nearer than it.
        if (tile && (m_waiting.empty() || tile->distance < m_waiting.front().distance)) {
            m_hasFailed = !ReadTile(*tile);
            if (m_hasFailed) return false;
            m_tiles.Pop();
            continue;
        }
        if (m_waiting.empty()) return false;
        std::ranges::pop_heap(m_waiting, IsFartherPoi);
        m_current = m_waiting.back();
        m_waiting.pop_back();
        // Points read before LeaveOutSimplePois was called may still be waiting, so the type is
        // checked again here.
        if (m_current.record.type <= m_filter.lastType) return true;
    }
}

TLocationData MakeTileResult(const C3DFile& map, const TNodeAllData& record) {
    return {.position = map.ToAbsolute(record.position),
            .kind = record.type,
            .category = record.category,
            .subCategory = record.subCategory};
}
