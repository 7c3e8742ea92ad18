/*
 * Turns a tile into its zone and its index there, and back. Init splits the levels into three
 * bands and must have succeeded before the rest is used. GetZone and GetTileId are inverses that
 * both count the finer levels first, so a change to the numbering has to go into both.
 */
#include "Engine/Utils/OffboardCaches.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/System.h"

namespace {

constexpr uint32_t kSmallestDepth = 6;
constexpr uint32_t kLargestDepth = 14;  // a zone of more levels has too many tiles for its table

// Tiles on a level of a zone that lies that many steps below the zone's own tile.
constexpr uint32_t GetTilesAtDepth(uint32_t depth) {
    return 1u << 2 * depth;
}

}  // namespace

uint32_t TZoneLayout::TBand::GetTileCount() const {
    uint32_t count = 0;
    for (uint32_t depth = 0; depth <= last - first; ++depth) count += GetTilesAtDepth(depth);
    return count;
}

bool TZoneLayout::Init(uint32_t finestLevel) {
    if (!Z48_ASSERT_AS(finestLevel >= kSmallestDepth && finestLevel <= kLargestDepth, "false")) return false;
    m_bands = {{{0, 2}, {3, 5}, {6, finestLevel}}};
    m_nMaxTiles = 0;
    // With a finest level of 14 the last band has depths 0 to 8 and 87381 tiles. With 6 it has a
    // single one, and the 21 tiles of each other band decide.
    for (const TBand& band : m_bands) m_nMaxTiles = std::max(m_nMaxTiles, band.GetTileCount());
    return true;
}

const TZoneLayout::TBand& TZoneLayout::GetBand(uint32_t level) const {
    return m_bands[level >= m_bands[2].first ? 2 : level >= m_bands[1].first ? 1 : 0];
}

uint32_t TZoneLayout::GetTileCount(TTileId zone) const {
    return GetBand(zone.GetLevel()).GetTileCount();
}

uint32_t TZoneLayout::GetTableSize() const {
    constexpr uint32_t kSector = z48PSystem::GetSectorSize();
    const auto size = static_cast<uint32_t>(m_nMaxTiles * sizeof(uint32_t));
    return (size + kSector - 1) / kSector * kSector;
}

TZoneLayout::TPlace TZoneLayout::GetZone(TTileId tile) const {
    const TBand& band = GetBand(tile.GetLevel());
    if (tile.GetLevel() > band.last) return {};
    const uint32_t depth = tile.GetLevel() - band.first;
    const uint32_t across = 1u << depth;
    uint32_t index = (tile.GetColumn() & (across - 1)) + across * (tile.GetRow() & (across - 1));
    // A tile of level 4 in an even column and an odd row gets 0 + 2 * 1 = 2, plus 16 for level 5,
    // thus 18.
    for (uint32_t finer = depth + 1; finer <= band.last - band.first; ++finer) index += GetTilesAtDepth(finer);
    return {tile.GetAncestor(band.first), index};
}

TTileId TZoneLayout::GetTileId(TTileId zone, uint32_t index) const {
    const TBand& band = GetBand(zone.GetLevel());
    if (zone.GetLevel() != band.first || index >= band.GetTileCount()) return {};
    uint32_t depth = band.last - band.first;
    // Ends at depth 0 at the latest, as index is below the band's total. In the middle band 18
    // loses the 16 of level 5, and the 2 left is column 0, row 1 on level 4.
    for (; index >= GetTilesAtDepth(depth); --depth) index -= GetTilesAtDepth(depth);
    const uint32_t across = 1u << depth;
    return {(zone.GetColumn() << depth) + index % across, (zone.GetRow() << depth) + index / across,
            band.first + depth};
}
