// Reads many links for one calculation, on its thread. The roads of a tile that is asked for again and again are
// fetched in one piece, which spares the map's lock two visits for each link.
#pragma once

#include <array>

#include "SearchSys/src/Common/3DFile.h"

class C3DFile::CRouteReader {
public:
    explicit CRouteReader(C3DFile& file);

    // As that of the file.
    bool ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link);

private:
    struct TTile {
        TTileId id;
        uint32_t reads = 0;
        TRoads roads;  // with its records once the section has been fetched
        CMemBuffer section;
    };

    TTile& GetTile(TTileId id);
    void Fetch(TTile& tile);
    void Drop(TTile& tile);

    C3DFile& m_file;
    uint32_t m_plainLevel = UINT32_MAX;  // of the links that are not composed
    std::array<TTile, 256> m_tiles;      // by column and row, modulo 16
    size_t m_bytes = 0;
};
