// Where the vehicle is on its route.
#pragma once

#include "SearchSys/src/Common/MapRecords.h"
#include "SearchSys/src/Navigation/NavInfo.h"
#include "SearchSys/src/Routing/PathSegment.h"

// Distances are metres, times seconds.
struct TRoutePosition {
    static constexpr int32_t kNone = -1;
    static constexpr int32_t kNoPathLink = TLinkMapMatchInfo::kNoPathLink;

    // Side roads to the side of a manoeuvre that come before it: all, and those that are easily taken for it.
    struct TSameTurns {
        int32_t all = 0;
        int32_t likely = 0;
    };

    int32_t pathLink = kNoPathLink;  // under the vehicle; none beside the route
    // At this fix. Otherwise all that follows is as it was when the vehicle was on the route last.
    bool isFollowed = false;
    bool isAtWaypoint = false;    // the link has one, which is near or has just been passed
    bool isNearWaypoint = false;  // by the way that is left
    bool isPastWaypoint = false;  // too far to have stopped there

    // Segments of the route.
    int32_t nextTurn = kNone;
    int32_t followingTurn = kNone;
    int32_t passedTurn = kNone;  // while isTurnPassed
    // A moment ago. Until the vehicle is firmly on the next road, the manoeuvre behind it stays the one that is told.
    bool isTurnPassed = false;

    uint32_t turnAt = 0;     // the next turn, from the start of the route. Its index may change
    int32_t leftOnLink = 0;  // negative behind a waypoint
    int32_t distanceToTurn = 0;
    int32_t sameCountDistance = 0;        // until the next of those side roads is passed
    int32_t clearDistance = 0;            // without any, before the manoeuvre
    int32_t distanceBetween = INT32_MAX;  // the next manoeuvre and the following one
    TNavInfo::TLeft toWaypoint;
    TNavInfo::TLeft toDestination;

    TSameTurns sameTurns;
    TSameTurns followingSameTurns;
    uint16_t linkFlags = 0;  // TLinkPathData::flags under the vehicle

    // Of the road behind the next manoeuvre.
    uint8_t classAfter = UINT8_MAX;
    bool isRampAfter = false;
    bool isControlledAfter = false;

    bool isTurnOff = false;  // TPathSegment::TurnOff of the next manoeuvre, and of the following one
    bool isFollowingTurnOff = false;
    bool isMotorwayAhead = false;     // between the two
    bool isWithoutCrossings = false;  // between them, or there is no following one
    int32_t distanceAfterTunnel = INT32_MAX;

    // Exits and forks are where the roads part, some way before the point from which the route counts them. Some
    // suppliers of maps put that point nearer.
    bool hasLateForks = false;
    int32_t GetTurnLead(EManoeuvre kind) const;
    // Metres from the next manoeuvre to the following one, which is of that kind.
    int32_t GetToldDistanceBetween(EManoeuvre following) const;

    bool HasPathLink() const { return pathLink != kNoPathLink; }
    bool HasNextTurn() const { return nextTurn != kNone; }
};
