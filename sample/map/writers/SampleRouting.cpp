#include <algorithm>
#include <cstdio>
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
    Toll = 0x0400,
    IsComposed = 0x0800,  // a part of a composed link
    FirstClassBit = 12,
};

enum EManoeuvre : uint16_t {
    AppliesToVehicles = 0x000C,
    OnTheWayThere = 0x0010,  // must not go on to the other link
    OnTheWayBack = 0x0020,   // must not be reached from it
    HasTimes = 0x0100,
    TellsAccess = 0x0200,
    TellsOneWay = 0x0400,
};

// The bell, a unit with the number of lanes and the way that they are for, and four hexadecimal digits for each.
std::u16string WriteLanes(const std::vector<uint16_t>& lanes, bool isAgainstLink) {
    constexpr uint32_t kUnread = 0x100;  // keeps the unit from being a marker or a separator
    std::u16string text = {u'\a', static_cast<char16_t>(kUnread | isAgainstLink << 7 | lanes.size())};
    for (const uint16_t lane : lanes) {
        char digits[5];
        std::snprintf(digits, sizeof digits, "%04X", lane);
        text.append(digits, digits + 4);
    }
    return text;
}

// A tile up to seven away in eight bits: the column, then the row, each with its sign first.
uint32_t GetFarStep(TTileId from, TTileId to) {
    const auto step = [](uint32_t a, uint32_t b) {
        if (std::max(a, b) - std::min(a, b) > 7) std::abort();
        return a < b ? (b - a) << 1 : (a - b) << 1 | (a != b);
    };
    return step(from.GetColumn(), to.GetColumn()) | step(from.GetRow(), to.GetRow()) << 4;
}

}  // namespace

uint32_t GetTileStep(TTileId from, TTileId to) {
    const auto step = [](uint32_t a, uint32_t b) {
        if (a != b && a + 1 != b && a != b + 1) std::abort();
        return a == b ? 0u : a < b ? 1u : 2u;
    };
    return step(from.GetColumn(), to.GetColumn()) | step(from.GetRow(), to.GetRow()) << 2;
}

uint32_t GetRoadLength(const SampleLink& link) {
    return std::max(z48Round<uint32_t>(GetLengthInMetres(link.points)), 1u);
}

uint16_t GetRoadAttributes(const SampleRegion& region, int32_t link) {
    const bool hasTurns = std::ranges::any_of(region.forbiddenTurns, [&](const SampleForbiddenTurn& turn) {
        return turn.fromLink == link || turn.toLink == link;
    });
    return GetRoadAttributes(region.links[link], hasTurns || !region.links[link].conditions.empty());
}

uint16_t GetRoadAttributes(const SampleLink& link, bool hasManoeuvres) {
    // Of the speeds that routes are calculated with; 10 and 11 are ferries. Nobody races along a slip road.
    static constexpr uint16_t kSpeedClasses[] = {0, 1, 2, 3, 4, 5, 6, 9, 9, 10, 11};
    const SampleLink::EClass speed = link.slipRoad ? std::max(link.roadClass, SampleLink::LinkRoad) : link.roadClass;
    uint32_t attributes = kSpeedClasses[speed] << FirstClassBit;
    if (link.way != SampleLink::Both) attributes |= link.way == SampleLink::Forward ? ForwardOnly : BackwardOnly;
    if (hasManoeuvres) attributes |= HasManoeuvres;
    attributes |= link.roadClass == SampleLink::Motorway ? Motorway : ForPedestrians;
    if (link.IsForCars()) attributes |= ForCars | ForLorries;
    if (link.IsForCars() && link.throughTraffic) attributes |= ForThroughTraffic;
    if (link.tunnel) attributes |= Tunnel;
    if (link.toll) attributes |= Toll;
    if (HasComposedLink(link)) attributes |= IsComposed;
    return static_cast<uint16_t>(attributes);
}

std::string WriteFerryValues(const SampleLink& link) {
    if (link.roadClass < SampleLink::Ferry) return {};
    return ByteWriter().WriteCompact(0).WriteCompact(0).WriteCompactSigned(0).WriteCompactSigned(0).bytes;
}

std::vector<SampleManoeuvre> GetManoeuvres(const SampleMap& map, int32_t link) {
    std::vector<SampleManoeuvre> manoeuvres;
    for (const SampleForbiddenTurn* turn : map.turnsOfLinks[link]) {
        if (turn->fromLink == link) manoeuvres.push_back({OnTheWayThere, turn->toLink, 0, turn->times});
        if (turn->toLink == link) manoeuvres.push_back({OnTheWayBack, turn->fromLink, 0, turn->times});
    }
    for (const auto& [kind, times] : map.region.links[link].conditions) {
        constexpr uint32_t kClosed = 1;
        const uint32_t way = kind == SampleCondition::ForwardOnly ? ForwardOnly : BackwardOnly;
        manoeuvres.push_back(kind == SampleCondition::Closed ? SampleManoeuvre{TellsAccess, -1, kClosed, times}
                                                             : SampleManoeuvre{TellsOneWay, -1, way, times});
    }
    for (SampleManoeuvre& manoeuvre : manoeuvres) {
        manoeuvre.word |= manoeuvre.times ? AppliesToVehicles | HasTimes : AppliesToVehicles;
    }
    return manoeuvres;
}

std::string WriteManoeuvres(const std::vector<SampleManoeuvre>& manoeuvres) {
    if (manoeuvres.empty()) return {};
    ByteWriter to;
    to.Write<uint8_t>(static_cast<uint8_t>(manoeuvres.size()));
    for (const SampleManoeuvre& manoeuvre : manoeuvres) {
        to.Write<uint16_t>(manoeuvre.word);
        if (!manoeuvre.times) continue;
        enum : uint8_t { TellsFrom = 0x80, TellsTo = 0x40, TellsWeekdays = 0x02 };
        to.Write<uint8_t>(1).Write<uint8_t>(TellsFrom | TellsTo | TellsWeekdays);
        to.Write<uint16_t>(manoeuvre.times->from).Write<uint16_t>(manoeuvre.times->to);
        to.Write<uint8_t>(manoeuvre.times->weekdays);
    }
    return to.bytes;
}

uint32_t GetManoeuvreTarget(const SampleManoeuvre& manoeuvre, TTileId tile, const SampleMap::LinkPlace& other) {
    return manoeuvre.otherLink < 0 ? manoeuvre.value : (other.record + 1) << 4 | GetTileStep(tile, other.tile);
}

std::vector<StoredSign> GetStoredSigns(const SampleRegion& region, const SampleLink& link) {
    std::vector<StoredSign> signs;
    for (const SampleSign& sign : link.signs) {
        signs.push_back({{sign.exitNumber}, {sign.roadNumber}, sign.destination, sign.fromLink});
    }
    for (const auto& [next, lanes] : link.lanes) {
        // In place of the exit: how many links lie between this one and the target.
        signs.push_back({{u"0"}, {}, {WriteLanes(lanes, !region.links[next].Touches(link.to))}, next});
    }
    return signs;
}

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
            values.push_back((place.record << 4 | GetTileStep(tile, place.tile)) << 2 |
                             GetRoadLayer(map.region.links[other]));
        }
        std::sort(values.begin(), values.end());
        uint32_t before = 0;
        for (const uint32_t value : values) {
            to.WriteCompact(value - before);
            before = value;
        }
    }
    const auto getPlace = [&](int32_t other) { return other < 0 ? SampleMap::LinkPlace() : map.linkPlaces[other]; };
    for (const SampleManoeuvre& manoeuvre : GetManoeuvres(map, index)) {
        to.WriteCompact(GetManoeuvreTarget(manoeuvre, tile, getPlace(manoeuvre.otherLink)));
    }
    for (const StoredSign& sign : GetStoredSigns(map.region, link)) {
        constexpr uint32_t kNoTarget = 0x3FFFFFFF;
        const SampleMap::LinkPlace place = getPlace(sign.target);
        to.WriteCompact(sign.target < 0      ? kNoTarget
                        : place.tile == tile ? place.record << 1
                                             : place.record << 9 | GetFarStep(tile, place.tile) << 1 | 1);
    }
    return to.bytes;
}

// Messages refer to the motorways, link by link.
void WriteTrafficPlaces(SampleMap& map) {
    ByteWriter to;
    const auto write24 = [&](uint32_t value) {
        to.Write<uint16_t>(static_cast<uint16_t>(value)).Write<uint8_t>(static_cast<uint8_t>(value >> 16));
    };
    uint32_t number = 0;
    for (size_t i = 0; i < map.region.links.size(); ++i) {
        if (map.region.links[i].roadClass != SampleLink::Motorway) continue;
        const SampleMap::LinkPlace& place = map.linkPlaces[i];
        constexpr uint32_t kDirection = 1, kNone = 0x3FFFFF;
        to.Write<uint8_t>(0).Write<uint32_t>(map.GetCell(place.tile) << 2 | kDirection);
        write24(place.record);
        write24(kNone);
        write24(++number);
    }
    map.trafficPlaces = to.bytes;
}
