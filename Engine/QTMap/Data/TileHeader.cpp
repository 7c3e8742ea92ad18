/*
 * Turns the packed beginning of a stored tile into its sections, and patches it when buildings
 * arrive later. The record gives just an offset and a position for each section, so sizes are
 * worked out from where the next section begins. Read fills a local header and copies it over at
 * the end, which leaves the object as it was when the bytes are refused.
 */
#include "Engine/QTMap/Data/TileHeader.h"

#include <cstring>

#include "Platform/Core/Log.h"
#include "Platform/IO/ByteCursor.h"

bool TTileHeader::Read(std::span<const uint8_t> bytes, bool finestLevel) {
    z48PByteCursor from(bytes);
    TTileHeader read;
    const uint32_t total = from.Read<uint32_t>();
    const uint32_t place = from.Read<uint32_t>();
    const uint8_t level = from.Read<uint8_t>();
    read.id = {place, place >> 16, level};
    read.empty = total == kEmptySize;
    if (!from.Ok() || total < kEmptySize) return false;
    if (read.empty) {
        *this = read;
        return true;
    }

    read.serial = from.Read<uint32_t>();
    read.roadInfo = from.Read<uint32_t>();
    // In the order of the record, which is also the order that the offsets must keep.
    TTileSection* const sections[] = {&read.strings,        finestLevel ? &read.buildings : &read.areas,
                                      &read.upperRoads,     &read.nodes,
                                      &read.administrative, &read.roads};
    for (TTileSection* section : sections) {
        section->offset = from.Read<uint32_t>();
        section->position = from.Read<uint32_t>();
    }
    if (!from.Ok() || total < kSize) return false;

    // Each reaches to the next. Buildings may have been added behind the tile: then they end with the file.
    uint32_t end = total;
    // From the back: with a total of 1000, roads at 800 get 200 bytes and administrative at 700
    // gets 100. An absent section leaves the end where it is.
    for (size_t i = std::size(sections); i-- > 0;) {
        TTileSection& section = *sections[i];
        if (section.offset == TTileSection::kNone) continue;
        // Their size stays 0 here, and the end must not move for the sections before them.
        if (section.offset > end && &section == &read.buildings) continue;
        if (section.offset > end || section.offset < kSize) return false;
        section.size = end - section.offset;
        end = section.offset;
    }
    *this = read;
    return true;
}

bool TTileHeader::UpdateTileData(std::span<uint8_t, kSize> stored, std::span<const uint8_t, kSize> added,
                                 uint32_t distance) {
    // After 17 bytes of fixed fields and 8 for the strings.
    constexpr size_t kBuildings = 25;  // their offset, then their position
    TTileHeader tile;
    if (!tile.Read(stored, true) || tile.empty) return false;
    z48PByteCursor from(added);
    from.Skip(sizeof(uint32_t));
    const uint32_t place = from.Read<uint32_t>();
    const TTileId updated(place, place >> 16, from.Read<uint8_t>());
    if (updated != tile.id) {
        Z48_LOG(Error, "Invalid update grid index (%u) != (%u)", updated.GetWord(), tile.id.GetWord());
        return false;
    }
    from.Seek(kBuildings);
    uint32_t offset = from.Read<uint32_t>();
    const uint32_t position = from.Read<uint32_t>();
    // From now on it counts from the beginning of the tile. kNone must stay as it is, since a sum
    // would wrap round to what looks like a place.
    if (offset != TTileSection::kNone) offset += distance;
    std::memcpy(stored.data() + kBuildings, &offset, sizeof offset);
    std::memcpy(stored.data() + kBuildings + sizeof offset, &position, sizeof position);
    return true;
}

const TTileSection* TTileHeader::GetSection(TMapDataTypes kind) const {
    switch (kind) {
        case TMapDataTypes::UpperRoads:
            return &upperRoads;
        case TMapDataTypes::Roads:
            return &roads;
        case TMapDataTypes::Nodes:
            return &nodes;
        case TMapDataTypes::Areas:
            return &areas;
        case TMapDataTypes::Strings:
            return &strings;
        case TMapDataTypes::Administrative:
            return &administrative;
        default:
            return nullptr;
    }
}
