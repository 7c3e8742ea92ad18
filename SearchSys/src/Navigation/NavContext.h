// What the steps of the navigation core share. Each has a state of its own besides; z48GpsAndNav orders them.
#pragma once

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Prompt.h"
#include "Engine/Api/RoutePreferences.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Navigation/GpsInfo.h"
#include "SearchSys/src/Navigation/Matching/Smoother.h"
#include "SearchSys/src/Navigation/NavInfo.h"
#include "SearchSys/src/Navigation/NavigationEng.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"

// Where the vehicle is on its route. Distances are metres, times seconds.
struct TRoutePosition {
    static constexpr int32_t kNone = -1;

    // Side roads to the side of a manoeuvre that come before it: all, and those that are easily taken for it.
    struct TSameTurns {
        int32_t all = 0;
        int32_t likely = 0;
    };

    // Segments of the route.
    int32_t nextTurn = kNone;
    int32_t followingTurn = kNone;
    int32_t passedTurn = kNone;  // while CGPSInfo::isTurnPassed

    int32_t leftOnLink = 0;  // negative behind a waypoint
    int32_t distanceToTurn = 0;
    int32_t sameCountDistance = 0;        // until the next of those side roads is passed
    int32_t clearDistance = 0;            // without any, before the manoeuvre
    int32_t distanceBetween = INT32_MAX;  // the next manoeuvre and the following one
    TNavInfo::TLeft toWaypoint;

    TSameTurns sameTurns;
    TSameTurns followingSameTurns;
    uint16_t linkFlags = 0;  // TLinkPathData::flags under the vehicle

    // Of the road behind the next manoeuvre.
    uint8_t classAfter = UINT8_MAX;
    bool isRampAfter = false;
    bool isControlledAfter = false;

    bool isTurnOff = false;  // TPathSegment::TurnOff of the next manoeuvre, and of the following one
    bool isFollowingTurnOff = false;
    bool isTrafficMoving = false;     // in the event before the next one
    bool isMotorwayAhead = false;     // between the two
    bool isWithoutCrossings = false;  // between them, or there is no following one
    int32_t distanceAfterTunnel = INT32_MAX;

    bool HasNextTurn() const { return nextTurn != kNone; }
};

struct TNavContext {
    static constexpr int32_t kNoPathLink = TLinkMapMatchInfo::kNoPathLink;
    static constexpr int32_t kNearMargin = 80;  // metres

    // --- Partners. The map, the smoother and the traffic belong to the core.

    CRoutingEngine* routing = nullptr;
    TRoutePreferences* preferences = nullptr;  // never null once the core exists
    INavigationEng* guidance = nullptr;
    z48Api::Audio::IPrompt* prompt = nullptr;
    std::unique_ptr<C3DFile> map;  // calculations and searches share another one, whose scale is that of their places
    std::unique_ptr<CSmoother> smoother;
    std::unique_ptr<CTmc> traffic;

    // --- The vehicle

    CGPSInfo gps;
    TNavFix fix;
    int32_t lookAheadMs = 0;  // the shown position is ahead by so much
    vec2d corridor{Z48::TAdvancedLocation::kUndefined, Z48::TAdvancedLocation::kUndefined};  // absolute map units
    bool isNoRoad = false;                                                                   // far and wide
    bool isPositionKnown = false;
    bool isGpsLost = false;  // while it was guided
    bool isFollowingRoute = false;
    bool isRouteMatched = false;  // the last fix has been matched with the present route

    // --- The route

    TRoutePosition place;
    TNavInfo info;

    // --- Questions

    bool HasMap() const { return map && map->GetReader(); }
    bool HasCorridor() const { return corridor.x != Z48::TAdvancedLocation::kUndefined; }
    // The calculation has the route while it runs.
    bool HasRoute(bool complete) const { return routing && routing->HasRoute(complete); }
    // A calculation may also end while a fix is worked on. Nothing can be said about the vehicle and that route yet.
    bool HasMatchedRoute() const { return isRouteMatched && HasRoute(true); }
    bool HasSegments() const { return HasRoute(false) && !routing->GetPathSegments().empty(); }
    const CPathLinkArray& GetLinks() const { return routing->GetPathLinks(); }
    const CPathSegmentArray& GetSegments() const { return routing->GetPathSegments(); }
    // Of the leg that begins with that segment. No link leads to a turn-around at the waypoint itself.
    int32_t GetFirstTurn(int32_t start) const;

    int32_t GetPathLink() const { return static_cast<int32_t>(gps.match.current.nPathLinkID); }
    void SetPathLink(int32_t link) { gps.match.current.nPathLinkID = static_cast<uint32_t>(link); }
    void ForgetPathLink() { SetPathLink(kNoPathLink); }

    bool IsWalking() const {
        return preferences->GetChoices() && preferences->GetChoices()->GetTransportMode() == TRouteChoices::Walking;
    }
    bool AvoidsTurnArounds() const {
        return preferences->GetChoices() && preferences->GetChoices()->GetAvoidTurnArounds();
    }
    bool UsesTraffic() const { return preferences->GetChoices() && preferences->GetChoices()->GetUseTraffic(); }
    bool IsImperial() const { return preferences->GetSettings() && preferences->GetSettings()->GetUseImperial(); }
    bool IsShownToDriver() const { return guidance && guidance->IsNavigationViewActive(); }
    // Who walks is always as slow as a vehicle that is about to stand.
    bool IsDriven() const { return IsShownToDriver() && !IsWalking(); }
    bool IsPromptBusy() const { return !prompt || prompt->IsBusy(); }

    // Exits and forks are where the roads part, some way before the point from which the route counts them.
    int32_t GetTurnLead(EManoeuvre kind) const;
    // Some suppliers of maps put that point nearer.
    bool HasLateForks() const {
        const int32_t supplier = HasMap() ? map->GetReader()->GetDataSupplier() : 0;
        return supplier == 3 || supplier == 13;
    }
    // Metres from the next manoeuvre to the following one, which is of that kind.
    int32_t GetToldDistanceBetween(EManoeuvre following) const {
        constexpr int32_t kLead = 50;
        const int32_t between = place.distanceBetween;
        const bool hasLead = IsExit(following) || (IsFork(following) && place.isFollowingTurnOff);
        if (!hasLead || between == INT32_MAX) return between;
        return between < kLead ? between / 2 : between - kLead;
    }

    // In metres. At a junction that is nearer the driver has decided where to go.
    double GetDecidedDistance() const {
        constexpr double kFast = 50;  // km/h
        const int32_t seconds = fix.speed < kFast && !gps.road.traits.IsControlled() ? 2 : 5;
        return fix.speed / kKmhPerMs * seconds;
    }

    // The whole route is as far as its last segment.
    TNavInfo::TLeft GetTotals() const {
        if (!HasSegments()) return {};
        const TPathSegment& last = GetSegments().back();
        return {static_cast<int32_t>(last.distanceFromStart), static_cast<int32_t>(last.timeFromStart)};
    }

    static int64_t GetMilliseconds() { return z48PClock::Steady() / 1000; }
};

inline int32_t TNavContext::GetTurnLead(EManoeuvre kind) const {
    const bool isOntoMotorway = place.classAfter == kMotorwayClass && !place.isRampAfter;
    if (IsExit(kind)) {
        if (HasLateForks()) return 20;
        if (isOntoMotorway) return 300;
        return place.classAfter == kMotorwayClass + 1 && !place.isRampAfter ? 150 : 50;
    }
    if (!IsFork(kind)) return 0;
    if (HasLateForks()) return place.isTurnOff ? 20 : 0;
    if (!place.isTurnOff) return place.classAfter == kMotorwayClass || place.isRampAfter ? 150 : 0;
    if (!isOntoMotorway) return 50;
    return place.isControlledAfter ? 600 : 300;
}

inline int32_t TNavContext::GetFirstTurn(int32_t start) const {
    const std::span<const TPathSegment> leg = std::span(GetSegments()).subspan(static_cast<size_t>(start));
    if (leg.size() > 1 && IsTurningAround(leg[1].kind) && leg[1].link == leg[0].link) return start + 1;
    return GetLinks()[static_cast<size_t>(leg[0].link)].nextTurn;
}
