/*
 * Packs what route calculation and traffic messages need to know about the links of a region:
 * attribute words, layers, lengths, forbidden turns, connections and sign targets. The links come
 * from the region, while SampleMap::linkPlaces tells in which tile and record each one is stored,
 * so the places must be known before WriteConnections or WriteTrafficPlaces runs. GetManoeuvres is
 * the common source of the attribute flag, the manoeuvre words and the manoeuvre targets, which
 * keeps the three in step. WriteTrafficPlaces leaves its result in the map, the others return
 * theirs.
 */
#include <algorithm>
#include <cstdlib>

#include "sample/map/SampleMap.h"

namespace {

enum EAttribute : uint16_t {
    ForwardOnly = 0x0001,
    BackwardOnly = 0x0002,
    HasManoeuvres = 0x0004,
    ForPedestrians = 0x0008,
    ForCars = 0x0020,
    ForLorries = 0x0040,
    ForThroughTraffic = 0x0080,
    Tunnel = 0x0100,
    Motorway = 0x0200,
    IsComposed = 0x0800,  // a part of a composed link
    // A shift and not a mask: the class takes the top four bits of the word, so it must stay below
    // 16.
    FirstClassBit = 12,
};

enum EManoeuvre : uint16_t {
    AppliesToVehicles = 0x000C,
    OnTheWayThere = 0x0010,  // must not go on to the other link
    OnTheWayBack = 0x0020,   // must not be reached from it
};

struct Manoeuvre {
    int32_t otherLink;
    uint16_t word;
};

// A forbidden turn is told at both of its links. A turn from link 3 to link 5 gives link 3 the
// entry {5, 0x001C} and link 5 the entry {3, 0x002C}. The entries follow the order of
// forbiddenTurns, and WriteManoeuvres and WriteConnections both rely on that: the words of one and
// the targets of the other correspond by position.
std::vector<Manoeuvre> GetManoeuvres(const SampleRegion& region, int32_t link) {
    std::vector<Manoeuvre> manoeuvres;
    for (const SampleForbiddenTurn& turn : region.forbiddenTurns) {
        if (turn.fromLink == link) manoeuvres.push_back({turn.toLink, AppliesToVehicles | OnTheWayThere});
        if (turn.toLink == link) manoeuvres.push_back({turn.fromLink, AppliesToVehicles | OnTheWayBack});
    }
    return manoeuvres;
}

// A tile up to seven away in eight bits: the column, then the row, each with its sign first.
uint32_t GetFarStep(TTileId from, TTileId to) {
    // The sign is the lowest bit and the distance the three above it: from 5 to 8 gives 6, from 8
    // to 5 gives 7. Equal numbers take the second branch, where a != b keeps the sign at 0.
    const auto step = [](uint32_t a, uint32_t b) {
        if (std::max(a, b) - std::min(a, b) > 7) std::abort();
        return a < b ? (b - a) << 1 : (a - b) << 1 | (a != b);
    };
    return step(from.GetColumn(), to.GetColumn()) | step(from.GetRow(), to.GetRow()) << 4;
}

}  // namespace

// Two bits for each axis: 0 for the same number, 1 for one more, 2 for one less. From column 4,
// row 7 to column 5, row 6 that is 1 | 2 << 2 = 9. Tiles further apart abort, so links that
// connect or share a forbidden turn must lie in the same tile or in adjoining ones.
uint32_t GetTileStep(TTileId from, TTileId to) {
    const auto step = [](uint32_t a, uint32_t b) {
        if (a != b && a + 1 != b && a != b + 1) std::abort();
        return a == b ? 0u : a < b ? 1u : 2u;
    };
    return step(from.GetColumn(), to.GetColumn()) | step(from.GetRow(), to.GetRow()) << 2;
}

// The table is indexed by the road class and needs an entry for each. No layer may exceed 3, as
// WriteConnections leaves two bits for it.
uint8_t GetRoadLayer(const SampleLink& link) {
    static constexpr uint8_t kLayers[] = {0, 1, 1, 2, 3, 3, 3, 3, 3, 2, 2};
    return kLayers[link.roadClass];
}

// The axes are scaled separately before measuring: 100 units along x count as 76.12, along y as
// 111.32. The sum is cut to a whole number only at the end, so that many short steps don't each
// lose their fraction. Fewer than two points give 0.
uint32_t GetRoadLength(const SampleLink& link) {
    double length = 0;
    for (size_t i = 1; i < link.points.size(); ++i) {
        const vec2d way = vec2d(link.points[i] - link.points[i - 1]);
        length += vec2d(way.x * 0.7612, way.y * 1.1132).GetLength();
    }
    return static_cast<uint32_t>(length);
}

uint16_t GetRoadAttributes(const SampleRegion& region, int32_t index) {
    const SampleLink& link = region.links[index];
    // Of the speeds that routes are calculated with; 10 and 11 are ferries.
    static constexpr uint16_t kClasses[] = {0, 1, 2, 3, 4, 5, 6, 9, 9, 10, 11};
    uint32_t attributes = kClasses[link.roadClass] << FirstClassBit;
    if (link.way != SampleLink::Both) attributes |= link.way == SampleLink::Forward ? ForwardOnly : BackwardOnly;
    if (!GetManoeuvres(region, index).empty()) attributes |= HasManoeuvres;
    if (link.roadClass == SampleLink::Motorway) attributes |= Motorway;
    // Ferries meet neither exclusion, so they are open to pedestrians and to vehicles alike.
    if (link.roadClass != SampleLink::Motorway) attributes |= ForPedestrians;
    if (link.roadClass != SampleLink::Path && link.roadClass != SampleLink::PedestrianArea) {
        attributes |= ForCars | ForLorries | ForThroughTraffic;
    }
    if (link.tunnel) attributes |= Tunnel;
    if (HasComposedLink(link)) attributes |= IsComposed;
    return static_cast<uint16_t>(attributes);
}

// Without forbidden turns not even a count is written. The HasManoeuvres attribute is set under
// the same condition, so it tells whether the count byte is there.
std::string WriteManoeuvres(const SampleMap& map, int32_t link) {
    const std::vector<Manoeuvre> manoeuvres = GetManoeuvres(map.region, link);
    if (manoeuvres.empty()) return {};
    ByteWriter to;
    to.Write<uint8_t>(static_cast<uint8_t>(manoeuvres.size()));
    for (const Manoeuvre& manoeuvre : manoeuvres) to.Write<uint16_t>(manoeuvre.word);
    return to.bytes;
}

// The order is fixed: the composed link if there is one, the connections at the start, those at
// the end, the manoeuvre targets, then the sign targets. None of these lists carries its length
// here.
std::string WriteConnections(const SampleMap& map, int32_t index) {
    const SampleLink& link = map.region.links[index];
    const TTileId tile = map.linkPlaces[index].tile;
    ByteWriter to;
    if (map.composedOfLink[index] >= 0) to.WriteCompact(map.composed[map.composedOfLink[index]].record);
    for (const bool atEnd : {false, true}) {
        // Each is told by how much it is more than the one before.
        std::vector<uint32_t> values;
        for (const int32_t other : map.region.GetConnections(index, atEnd)) {
            const SampleMap::LinkPlace& place = map.linkPlaces[other];
            // The layer takes bits 0 and 1, the tile step bits 2 to 5, and the record the rest.
            // Record 10 in the same tile with layer 1 gives 641.
            values.push_back((place.record << 4 | GetTileStep(tile, place.tile)) << 2 |
                             GetRoadLayer(map.region.links[other]));
        }
        // Sorting keeps the differences from going below zero, which unsigned numbers couldn't
        // hold. 641 and 705 are written as 641 and 64, and the count starts again from 0 at the
        // other end of the link.
        std::sort(values.begin(), values.end());
        uint32_t before = 0;
        for (const uint32_t value : values) {
            to.WriteCompact(value - before);
            before = value;
        }
    }
    for (const Manoeuvre& manoeuvre : GetManoeuvres(map.region, index)) {
        const SampleMap::LinkPlace& place = map.linkPlaces[manoeuvre.otherLink];
        // Unlike in the connections, the record is raised by one and there is no layer: record 10
        // in the same tile gives 176.
        to.WriteCompact((place.record + 1) << 4 | GetTileStep(tile, place.tile));
    }
    for (const SampleSign& sign : link.signs) {
        constexpr uint32_t kNoTarget = 0x3FFFFFFF;
        // A sign without a target gets a default place, so that linkPlaces isn't indexed with a
        // negative number.
        const SampleMap::LinkPlace place = sign.toLink < 0 ? SampleMap::LinkPlace() : map.linkPlaces[sign.toLink];
        // The lowest bit tells the two forms of a target apart. Record 10 in the same tile gives
        // 20; one column further on it gives 10 << 9 | 2 << 1 | 1 = 5125. Signs may point up to
        // seven tiles away, hence the far step.
        to.WriteCompact(sign.toLink < 0      ? kNoTarget
                        : place.tile == tile ? place.record << 1
                                             : place.record << 9 | GetFarStep(tile, place.tile) << 1 | 1);
    }
    return to.bytes;
}

// Messages refer to the motorways, link by link.
void WriteTrafficPlaces(SampleMap& map) {
    const auto columns = static_cast<uint32_t>(map.region.area.GetWidth() / SampleRegion::kTileSize);
    ByteWriter to;
    // The lower 16 bits go first, then the next eight; what lies above 24 bits is dropped.
    const auto write24 = [&](uint32_t value) {
        to.Write<uint16_t>(static_cast<uint16_t>(value)).Write<uint8_t>(static_cast<uint8_t>(value >> 16));
    };
    uint32_t number = 0;
    for (size_t i = 0; i < map.region.links.size(); ++i) {
        if (map.region.links[i].roadClass != SampleLink::Motorway) continue;
        const SampleMap::LinkPlace& place = map.linkPlaces[i];
        // Cells are counted row by row: with 20 columns, column 3 of row 2 is cell 43, which is
        // stored as 43 << 2 | 1 = 173.
        const uint32_t cell = place.tile.GetRow() * columns + place.tile.GetColumn();
        constexpr uint32_t kDirection = 1, kNone = 0x3FFFFF;
        to.Write<uint8_t>(0).Write<uint32_t>(cell << 2 | kDirection);
        write24(place.record);
        write24(kNone);
        // Numbers start at 1 and count motorway links only, so adding or moving a motorway
        // renumbers those after it.
        write24(++number);
    }
    map.trafficPlaces = to.bytes;
}
