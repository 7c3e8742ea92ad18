// The table of contents with which every stored tile begins.
//
// A section is told where it lies in the stored tile, and by the position that its first byte has in the map. Links,
// names and areas are known by such positions, on this device and on the map server: a position less that of its
// section is the place in the section.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Engine/MapRes/Data/TileId.h"

struct TTileSection {
    static constexpr uint32_t kNone = UINT32_MAX;

    uint32_t position = kNone;  // in the map
    uint32_t offset = kNone;    // in the stored tile
    uint32_t size = 0;

    bool IsPresent() const { return position != kNone; }
};

struct TTileHeader {
    static constexpr size_t kSize = 73;
    // What is stored of a tile where there is nothing.
    static constexpr size_t kEmptySize = 9;

    TTileId id;
    bool empty = false;
    uint32_t serial = 0;    // shown in messages
    uint32_t roadInfo = 0;  // how the records of the road section are laid out
    TTileSection strings;
    TTileSection areas;      // not on the finest level
    TTileSection buildings;  // on the finest level only
    TTileSection upperRoads;
    TTileSection nodes;
    TTileSection administrative;
    TTileSection roads;

    // False when the bytes end early, or when sections overlap or leave the tile: then nothing is taken from them.
    bool Read(std::span<const uint8_t> bytes, bool finestLevel);

    // Buildings of a stored tile have been added so far behind its beginning, with a header of their own. Puts their
    // place into the header of the tile. False when they belong to another one.
    static bool UpdateTileData(std::span<uint8_t, kSize> stored, std::span<const uint8_t, kSize> added,
                               uint32_t distance);

    // Null for a kind that is no section of a tile.
    const TTileSection* GetSection(TMapDataTypes kind) const;
};
