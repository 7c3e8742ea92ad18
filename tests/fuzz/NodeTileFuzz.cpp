// The points of a tile and its administrative areas, whatever their bytes.
#include "Engine/MapRes/NodTileData.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    TTileHeader header;
    header.id = {1, 2, 5};
    const recti rect = {0, 0, 1024, 1024};
    // The same bytes are loaded as a tile of the finest level and of another one. Nodes are asked
    // for even if the load failed.
    for (const bool finestLevel : {false, true}) {
        CNodTileData nodes;
        const TTileContext tile = {.header = header, .rect = rect, .finestLevel = finestLevel, .names = header};
        nodes.Load(tile, z48PByteCursor(data, size));
        for (uint32_t type = 0; type < CNodTileData::m_nbNodeTypes; ++type) nodes.GetNodes(type);
    }
    // Starts again at the first byte, now taking the input as areas one behind the other.
    z48PByteCursor areas(data, size);
    while (!areas.AtEnd()) TAdminArea().Read(areas);
    return 0;
}
