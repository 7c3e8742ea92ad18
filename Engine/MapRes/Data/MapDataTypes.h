// The kinds of data that a map holds. Each is read by a position of its own, see CMapDB::ReadMapData_Offbrd.
#pragma once

#include <cstdint>

enum class TMapDataTypes : uint8_t {
    // Sections of a tile.
    UpperRoads = 1,       // roads as they are drawn from afar, on all levels but the finest
    Roads = 2,            // every link, on the finest level
    Nodes = 5,            // places, symbols and points of interest
    Areas = 6,            // water, parks, borders
    Strings = 7,          // of the tile and, for the finest level, of its children
    Administrative = 19,  // which district, town and country a place belongs to
    Tile = 24,            // the whole tile, as it is stored

    // Of the map's regions that lie on the device as a whole.
    ComposedLinks = 3,  // long stretches of road that route calculation takes in one step
    TrafficPlaces = 4,  // where traffic messages refer to

    // Of the location file that is selected for the search.
    Locations = 8,
    LocationIndex = 9,
    LocationWords = 10,
    LocationRanges = 11,
    LocationLists = 23,
    LocationStrings = 25,

    // Of a region file by its index; see CMapDB::ReadRegionData.
    RegionAreaNames = 20,
    Region = 26,
    RegionTiles = 27,
};

constexpr bool IsTileSection(TMapDataTypes kind) {
    using enum TMapDataTypes;
    return kind == UpperRoads || kind == Roads || kind == Nodes || kind == Areas || kind == Strings ||
           kind == Administrative;
}
