// The road links that a route runs over.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Routing/WayPoint.h"

struct TLinkPathData {
    static constexpr uint8_t kUnknownClass = 15;

    enum EFlags : uint16_t {
        Exit = 0x0001,             // a slip road branches off beside a main road
        AgainstLink = 0x0002,      // from the link's end to its start
        InsideManoeuvre = 0x0004,  // of a complex junction, or of two turns that are told as one
        NearManoeuvre = 0x0010,
        Restricted = 0x0020,  // closed to the route's transport mode, or only open to those who live there
        // 0x0040 is a flag of the map server, see CLinkRecords.

        // As the map tells them.
        Tunnel = 0x0080,
        Ramp = 0x0100,
        InJunction = 0x0200,
        Connector = 0x0400,
        ControlledAccess = 0x0800,
        TollRoad = 0x1000,
        RoadBlock = 0x2000,
    };

    TLinkRef link;
    recti box;               // of the part that the route uses, in absolute map units
    vec2i firstPoint;        // in the direction of travel, as absolute
    int32_t linkLength = 0;  // metres, of the whole link
    int32_t distance = 0;    // metres, travelled on it
    int32_t time = 0;        // seconds, with those that the turn into it takes
    int32_t nextTurn = -1;   // the path segment that holds it
    // The links that meet where the route leaves this one, among those that its engine keeps.
    uint32_t firstConnection = 0;
    uint8_t connectionCount = 0;
    int16_t waypoint = TWaypointMatchData::kNoNumber;
    uint16_t flags = 0;
    // Side roads where the route enters the link.
    uint8_t rightTurns = 0;
    uint8_t leftTurns = 0;
    uint8_t roadClass = kUnknownClass;
    uint8_t trafficClass = 0;  // of a road block
    uint8_t speed = 0;         // km/h
    // Turns to the same side up to the next manoeuvre: all, and those that are easily taken for it.
    uint8_t sameTurns = 0;
    uint8_t likelySameTurns = 0;

    bool IsAgainstLink() const { return flags & AgainstLink; }
};

// In reverse order of travel: the first one is that of the destination.
using CPathLinkArray = z48std::vector<TLinkPathData>;

// A link without a length only connects, and has no point of its own.
inline void PlaceConnectors(CPathLinkArray& links) {
    for (size_t i = links.size(); i-- > 1;) {
        if (links[i - 1].linkLength == 0) links[i - 1].firstPoint = links[i].firstPoint;
    }
}

// The first waypoint is no longer among those of the route; the others move up by one.
inline void ForgetFirstWaypoint(CPathLinkArray& links) {
    for (TLinkPathData& link : links) {
        if (link.waypoint == TWaypointMatchData::kNoNumber) continue;
        link.waypoint = link.waypoint == 0 ? TWaypointMatchData::kNoNumber : static_cast<int16_t>(link.waypoint - 1);
    }
}

// A link at the junction where the route leaves one of its own. That on which it goes on is among them.
struct TConLinkInfo {
    enum EFlags : uint8_t {
        ForbiddenTurn = 0x01,
        WrongWay = 0x02,   // of a one-way road
        HasRemark = 0x04,  // the map tells something about the turn, but does not forbid it
        Stub = 0x08,       // shorter than 20 metres, and leads nowhere
        Gate = 0x10,       // as short, and with restrictions that make it the entrance to something
    };

    TLinkRef link;
    uint8_t flags = 0;
};

using CConLinkInfoArray = z48std::vector<TConLinkInfo>;
