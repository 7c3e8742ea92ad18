// A link as the search for a route sees it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "SearchSys/src/Common/MapRecords.h"

// The search grows from both ends of a leg: along the direction of travel, and against it.
enum ESearchSide : uint8_t { FromStart = 0, FromEnd = 1 };

constexpr ESearchSide GetOtherSide(ESearchSide side) {
    return side == FromStart ? FromEnd : FromStart;
}

// Its high bits are the good ones.
constexpr uint32_t HashLink(const TLinkRef& link) {
    return static_cast<uint32_t>((uint64_t{link.tile.GetWord()} << 32 | link.record) * 0x9E3779B97F4A7C15 >> 32);
}

struct TRoadLink {
    enum EOneWay : uint8_t { BothWays = 0, OnlyAlong = 1, OnlyAgainst = 2 };
    static constexpr uint8_t kNoLayer = UINT8_MAX;  // of composed links
    static constexpr uint8_t kLocalLayer = 3;

    // As the map has it.
    TLinkRef link;
    uint32_t length = 0;                  // metres
    uint32_t composed = TLinkRef::kNone;  // the record that it is a part of; of a composed link, the list of its parts
    const TConnection* connections = nullptr;  // those at its start, then those at its end
    const TCdmEntry* restrictions = nullptr;
    uint8_t connectionCounts[2] = {};
    uint8_t restrictionCount = 0;
    uint8_t layer = kNoLayer;
    uint16_t attributes = 0;  // TLinkAttributes
    uint8_t drawnClass = UINT8_MAX;
    bool isThere = false;  // its tile is; nothing else is known otherwise
    bool isComposed = false;
    bool isUsable = true;  // a composed link may not be

    // For this traveller, now.
    uint8_t oneWay = BothWays;
    bool isClosed = false;
    bool isForResidents = false;  // closed to through traffic
    bool isBlocked = false;       // by the traffic
    float factor = 1;             // what a metre of it costs
    int32_t cost = 0;             // and all of it

    // Its ferries are not those of ERoadClass.
    uint32_t GetSpeedClass() const { return attributes >> TLinkAttributes::kFirstSpeedBit; }
    bool IsFerry() const { return GetSpeedClass() == 10 || GetSpeedClass() == 11; }
    bool Allows(bool against) const { return oneWay == BothWays || oneWay == (against ? OnlyAgainst : OnlyAlong); }
    std::span<const TCdmEntry> GetRestrictions() const { return {restrictions, restrictionCount}; }
    std::span<const TConnection> GetConnections(bool atEnd) const {
        return {connections + (atEnd ? connectionCounts[0] : 0), connectionCounts[atEnd]};
    }
    bool Meets(const TLinkRef& other, bool atEnd) const {
        return std::ranges::any_of(GetConnections(atEnd), [&](const TConnection& at) { return at.link == other; });
    }

    // Which of its ends lie where another link has that one of its own: both of a loop.
    struct TEnds {
        bool start;
        bool end;
    };
    TEnds GetEndsAt(const TRoadLink& other, bool otherAtEnd) const {
        if (!Meets(other.link, false)) return {false, true};
        if (!Meets(other.link, true)) return {true, false};
        // The two run side by side. Junctions have no names: they differ in who else is there.
        const bool end = HasSameJunction(true, other, otherAtEnd);
        return {!end || HasSameJunction(false, other, otherAtEnd), end};
    }

private:
    bool HasSameJunction(bool atEnd, const TRoadLink& other, bool otherAtEnd) const {
        const auto isAmong = [](const TRoadLink& a, bool aAtEnd, const TRoadLink& b, bool bAtEnd) {
            return std::ranges::all_of(a.GetConnections(aAtEnd), [&](const TConnection& at) {
                return at.link == b.link || b.Meets(at.link, bAtEnd);
            });
        };
        return isAmong(*this, atEnd, other, otherAtEnd) && isAmong(other, otherAtEnd, *this, atEnd);
    }
};

// A link of a way, and whether it is travelled from its end to its start.
struct TWayStep {
    TLinkRef link;
    bool against = false;
};
