// How tiles are grouped into the files that keep them.
//
// A zone is a tile on level 0, 3 or 6 with those of its descendants that lie above the next such level; the last ones
// reach down to the finest level. In a zone the tiles are numbered from the finest level to the coarsest, each level in
// rows from the south, so that the zone's own tile is the last.
#pragma once

#include <array>
#include <cstdint>

#include "Engine/MapRes/Data/TileId.h"

class TZoneLayout {
public:
    struct TPlace {
        TTileId zone;
        uint32_t index = 0;
        bool operator==(const TPlace&) const = default;
    };

    // False for a finest level that has no layout.
    bool Init(uint32_t finestLevel);

    // No zone for a tile that the map cannot have.
    TPlace GetZone(TTileId tile) const;
    // No tile for an index that the zone does not have.
    TTileId GetTileId(TTileId zone, uint32_t index) const;
    uint32_t GetTileCount(TTileId zone) const;
    uint32_t GetMaxTilesPerZone() const { return m_nMaxTiles; }
    // The bytes of a zone's file before its first tile: where each lies, in whole sectors.
    uint32_t GetTableSize() const;

private:
    struct TBand {
        uint32_t first = 0;
        uint32_t last = 0;
        uint32_t GetTileCount() const;
    };

    const TBand& GetBand(uint32_t level) const;

    std::array<TBand, 3> m_bands;
    uint32_t m_nMaxTiles = 0;
};
