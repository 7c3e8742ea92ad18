// The records of the road links in a tile of the finest level, and of composed links.
//
// A record tells the attributes of a link, its manoeuvres, signs and houses. Its points, name and district are those of
// a chain of links: the record that begins the chain tells them, the others tell which of the points are theirs. How a
// link is connected stands in a block of its own, behind all records.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/MapRes/Data/MapDB.h"
#include "SearchSys/src/Common/MapRecords.h"

// How the roads of a tile are laid out, out of the tile's header.
struct TRouteLayout {
    explicit constexpr TRouteLayout(uint32_t roadInfo)
        : fieldSize((roadInfo & 3) + 1), firstRecord(roadInfo >> 2 & 0x1F), connectionsSize(roadInfo >> 7) {}

    uint32_t fieldSize;        // of the first field of each record, 1 to 4 bytes
    uint32_t firstRecord;      // its place; the numbers of the links of each class lie before it
    uint32_t connectionsSize;  // of the connection blocks, which end the section
};

// Where a record comes from, for messages.
struct TRecordPlace {
    const char* reader;
    uint32_t record;
    TTileId tile;
};

// All of its bits are in use: the attributes, the traits, and those of its chain.
struct TRouteRecord {
    enum ETraits : uint8_t {
        LayerMask = 0x03,  // of the road network, as TLinkRoutingData::layer
        NoTurnAroundAgainst = 0x04,
        NoTurnAroundAlong = 0x08,
        HasHouses = 0x10,
        HasName = 0x20,
        HasSigns = 0x40,
        IsReversed = 0x80,
    };

    uint32_t firstField = 0;
    uint32_t linkPosition = 0;      // of composed links
    CMapDB::TConLinks connections;  // at its start and at its end
    bool connectionsTellLayer = false;
    bool beginsChain = false;
    uint8_t traits = 0;
    uint16_t attributes = 0;  // TLinkAttributes
    uint32_t value = 0;       // bits 0 and 1: the connections at its start and at its end may lie in other tiles
    std::array<int32_t, 4> ferryValues{};  // as TLinkRoutingData has them
    uint32_t manoeuvres = 0;
    uint32_t manoeuvreLinks = 0;  // that the connection block tells for them

    uint8_t GetClass() const { return firstField & 0xF; }
    uint32_t GetConnectionPlace() const { return firstField >> 4; }
    // False, with a message, when there are more than a link may have.
    bool CheckConnections(const TRecordPlace& place) const;
};

enum class ERouteForm : uint8_t { Link, ComposedLink };

// The part that all readers need, up to the manoeuvres. These go to the list when there is one. The cursor stands
// behind the manoeuvres afterwards. False, with a message where the map tells more than there may be, for a damaged
// record.
bool ReadRouteRecord(z48PByteCursor& from, ERouteForm form, uint32_t fieldSize, const CMapBaseValues& values,
                     const TRecordPlace& place, TRouteRecord& record, std::span<TCdmEntry> manoeuvres = {});

// The block that tells what a link is connected to, for the record that was read into data. Its own tile is the one
// that the connections start from.
void ReadConnections(z48PByteCursor& from, ERouteForm form, const TRouteRecord& record, TLinkRoutingData& data);
// Where the signs of the link lead, which the same block tells behind everything else.
void ReadSignTargets(z48PByteCursor& from, const TRouteRecord& record, TTileId tile, std::span<TLinkSign> signs);

// How the points of lines are stored on one axis. The lowest bits may hold marks, which nobody reads.
struct TAxisForm {
    uint32_t firstShift;  // of the first point
    uint32_t signBit;     // of the steps to the others

    int32_t Decode(uint32_t step) const {
        const auto length = static_cast<int32_t>(step >> (signBit + 1));
        return step >> signBit & 1 ? -length : length;
    }
};
// For x and y, without marks and with them.
inline constexpr TAxisForm kAxisForms[2][2] = {{{0, 0}, {0, 0}}, {{1, 1}, {2, 2}}};

// What the record that begins a chain tells of all its links. The places count from the sections of the name tile.
struct TChainData {
    static constexpr uint32_t kNone = UINT32_MAX;
    enum ETraits : uint8_t {
        Roundabout = 0x01,
        Ramp = 0x02,
        ControlledAccess = 0x04,
        Private = 0x08,
        Connector = 0x10,
        InJunction = 0x20,
        Carriageway = 0x40,
        LeftHandTraffic = 0x80,
    };

    uint8_t traits = 0;
    bool hasFollowers = false;
    uint32_t ownPoints = 0;  // of the link that the record belongs to: the first ones
    uint32_t name = kNone;
    uint32_t adminArea = kNone;
    uint8_t speeds[2] = {UINT8_MAX, UINT8_MAX};  // along the points and against them, in km/h
};

// The points go to the list; they are counted from the origin. Fails the cursor when the record is damaged, and when
// the chain has more points than the map has announced.
TChainData ReadChain(z48PByteCursor& from, const CHuffman& codes, const TRouteRecord& record, const vec2i& origin,
                     uint32_t maxPoints, z48std::vector<vec2i>& points);

// The points that a link has of its chain.
struct TChainPart {
    uint32_t first = 0;
    uint32_t count = 0;
};
// For a link that does not begin its chain. Answers how many bytes before its own record the chain begins.
uint32_t ReadChainPart(z48PByteCursor& from, const CHuffman& codes, TChainPart& part);
