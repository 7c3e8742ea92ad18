/*
 * Finds the street of an earlier step again from two packed numbers, and walks the named links
 * around the reference point. PackTileOffset and FindTileOfStreet are inverses up to rounding and
 * must use the same step. CLinksAround opens one tile at a time and passes on its links until the
 * tiles run out, a read fails or the search is cancelled; a failure is kept and ends the walk for
 * good.
 */
#include "SearchSys/src/Location/Steps/Streets/InputStreet.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Location/Steps/StepDistance.h"

namespace {

// What is lost in a step must not lead out of the tile.
int32_t GetTileOffsetStep(const CMapBaseValues& map) {
    constexpr int32_t kSTEP_SEARCH_MIN_TILE_RADIUS = 1000;
    // Less than one step is lost in each direction, and a step is less than half a tile, so the
    // point found again stays in the tile. A tile size of 600 gives 298.
    return std::max(std::min(kSTEP_SEARCH_MIN_TILE_RADIUS, map.GetTileSize(map.levelCount) / 2) - 2, 1);
}

TTileId FindTileOfStreet(CSearchContext& context) {
    const uint32_t packed = context.input.area.country;
    const int64_t step = GetTileOffsetStep(context.reader.GetMapBaseValues());
    // With a step of 998, an offset of 5000 was packed as 5, so 4990 is subtracted here and the
    // point lies 10 units from the middle. The halves are signed, and 64 bits keep the subtraction
    // from overflowing.
    const vec2i& from = context.input.absolutePlace;
    const int64_t x = from.x - step * static_cast<int16_t>(packed),
                  y = from.y - step * static_cast<int16_t>(packed >> 16);
    // One unit wide and high, so that it normally meets a single tile. Any other number of tiles
    // is refused below.
    const recti rect(z48Saturate<int32_t>(x - 1), z48Saturate<int32_t>(y), z48Saturate<int32_t>(x),
                     z48Saturate<int32_t>(y + 1));
    IReader& reader = context.reader;
    reader.ClearVisibleTiles();
    if (!reader.CollectVisibleTiles(rect, {.parentLevel = false})) {
        Z48_LOG(Error, "GetInputStreetName failed - CollectVisibleTiles failed with(%i, %i, %i, %i)!", rect.minX,
                rect.maxY, rect.maxX, rect.minY);
        return {};
    }
    const std::span<const TTileId> tiles = reader.GetVisibleTiles();
    if (tiles.size() == 1) return tiles[0];
    Z48_LOG(Error, "GetInputStreetName failed - unVecSize(%i)", static_cast<int32_t>(tiles.size()));
    return {};
}

}  // namespace

uint32_t PackTileOffset(const CMapBaseValues& map, const vec2i& offset) {
    const vec2i steps = offset / GetTileOffsetStep(map);
    Z48_ASSERT_AS(steps.x < INT16_MAX, "vOffset.x / ( kSTEP_SEARCH_MIN_TILE_RADIUS - 2 ) < Z48SHORT_MAX");
    Z48_ASSERT_AS(steps.y < INT16_MAX, "vOffset.y / ( kSTEP_SEARCH_MIN_TILE_RADIUS - 2 ) < Z48SHORT_MAX");
    // The x half goes through uint16_t, or the sign bits of a negative x would overwrite y. Steps
    // of -3 and 2 give 0x0002FFFD.
    return static_cast<uint16_t>(steps.x) | static_cast<uint32_t>(steps.y) << 16;
}

bool GetInputStreetName(CSearchContext& context, TInputStreet& street) {
    const TTileId tile = FindTileOfStreet(context);
    if (!tile.IsValid()) return false;
    if (!context.reader.GetSearchSysTileData(tile).valid) {
        Z48_LOG(Error, "GetInputStreetName failed - tile(%i) - not valid", tile.GetWord());
        return false;
    }
    const int32_t record = context.input.area.offset;
    constexpr uint16_t kName = kRLT_NAME | kRLT_NAMEFIELDS | kRLT_NAMETEXT | kRLT_DRAW;
    TLinkAllData link;
    if (context.map.ReadLinkDraw({static_cast<uint32_t>(record), tile}, kName, link) != IReader::Success) {
        Z48_LOG(Error, "GetInputStreetName failed - ReadLinkDraw(off(%i),tileId(%i)) failed!", record, tile.GetWord());
        return false;
    }
    if (link.name.IsEmpty()) {
        Z48_LOG(Error, "GetInputStreetName failed - string empty!");
        return false;
    }
    // Set before the areas are read, so the name may be filled in even when the result is false.
    street.name = link.name;
    TAdminTextSource source;
    if (!context.map.GetAdminAreaName(link.adminPosition, context.map.MakeGridTileId(tile), street.areas, {}, 0,
                                      &source)) {
        return false;
    }
    street.area = source.treeOffset;
    return true;
}

CLinksAround::CLinksAround(CSearchContext& context, const char* search, uint16_t flags, int32_t metres)
    : m_context(context), m_square(context.map), m_links(context.map, search, flags) {
    Widen(metres);
}

void CLinksAround::Widen(int32_t metres) {
    // An earlier failure must not be lost, hence the |=.
    m_hasFailed |= !m_square.Grow(GetSquareAround(m_context.input.absolutePlace, m_context.FromMetres(metres)));
    m_nextTile = 0;
}

bool CLinksAround::Next() {
    while (!m_hasFailed) {
        if (!m_links.Next()) {
            // Cancelling is noticed here, between tiles, and not at each link.
            m_hasFailed = m_links.IsBroken() || !m_context.GoesOn();
            if (m_hasFailed || !OpenNextTile()) return false;
        } else if (Get().namePosition != TTileSection::kNone) {
            // The first named link of a tile always counts as new, because OpenNextTile resets
            // m_name; a name position means nothing in another tile.
            m_hasNewName = std::exchange(m_name, Get().namePosition) != Get().namePosition;
            return true;
        }
    }
    return false;
}

bool CLinksAround::OpenNextTile() {
    if (m_nextTile == m_square.GetTiles().size()) return false;
    const TTileId tile = m_square.GetTiles()[m_nextTile++];
    m_name = TTileSection::kNone;
    // Only Failure ends the walk. After any other result Next asks the tile for links and moves on
    // when there are none.
    m_hasFailed = m_links.Open(tile) == IReader::Failure;
    if (m_hasFailed) Z48_LOG(Error, "StepSearchByPoint : Tile at offset %i could not be read! ", tile.GetWord());
    return !m_hasFailed;
}
