// Reads many links for one calculation, on its thread. The records of a tile that is small, or asked for again and
// again, are fetched in one piece, which spares the map's lock several visits for each link.
#pragma once

#include "SearchSys/src/Common/3DFile.h"

class C3DFile::CRouteReader {
public:
    explicit CRouteReader(C3DFile& file);

    // As that of the file.
    bool ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link);

private:
    struct TTile {
        uint32_t reads = 0;
        CMemBuffer buffer;
        std::span<const uint8_t> bytes;  // none before they have been fetched
        TRoads roads;                    // of plain links
        TUFHeaderRec header;             // of composed ones
    };

    TTile& GetTile(TTileId id);
    // When these fail, the links are still read one by one.
    void FetchRoads(TTileId id, TTile& tile, size_t mostBytes);
    void FetchComposedLinks(TTileId id, TTile& tile);
    void Fetch(TTileId id, TTile& tile, uint32_t position, size_t size);

    C3DFile& m_file;
    uint32_t m_composedLevel = CMapBaseValues::kNotGiven;
    z48std::unordered_map<TTileId, TTile> m_tiles;
    size_t m_bytes = 0;  // that they take
    TTileId m_lastId;
    TTile* m_last = nullptr;
};
