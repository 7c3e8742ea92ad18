/*
 * Picks the header section for a type of the search; a value that no case returns for ends at the
 * administrative section.
 */
#include "Engine/QTMap/Data/Reader.h"

const TTileSection& TSearchSysTileData::GetSection(TTileType type) const {
    switch (type) {
        case UpperRoads:
            return header.upperRoads;
        case Nodes:
            return header.nodes;
        case Roads:
            return header.roads;
        case Strings:
            return header.strings;
        case Administrative:
            break;
    }
    return header.administrative;
}
