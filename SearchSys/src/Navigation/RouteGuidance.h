// Guides along a route. With each fix it finds out where the vehicle is on it, what that means, whether another route
// is needed, and what the driver is shown and told. The steps know nothing of each other: each answers, and this class
// passes the answers on.
//
// It asks for a route when
//   - there is none, and the waypoints have changed or another try is worth it: StartRouteComputing;
//   - the vehicle is firmly on another road, or goes against the route: LeaveRoute;
//   - it has driven past a waypoint: NoteWaypoint;
//   - a road block has turned up ahead, or one that was avoided is gone: CTrafficAhead;
//   - the first route begins behind the vehicle: TakeArrivedRoute;
//   - a new route, or the old one when the vehicle is back on it, is noticeably longer than what was left before, or a
//     detour to someone who could turn around: CompareAndTakeRoute.
// What follows from each stands in the table of CNavigationState. It may have to wait for a request to turn around, for
// a calculation that was asked for before, or for a vehicle that moves reliably: IsRecalculationPossible.
//
// From above, guidance is begun anew, and with it the first route asked for, when
//   - the user has other choices, or has dropped his road blocks, or one lies ahead of a simulated vehicle:
//     CGuidanceControl::UpdateNavigation, by RestartFlag;
//   - the map server is in reach again, or the device has the map again: CGuidanceControl::MarkRouteForServer.
#pragma once

#include "SearchSys/src/Navigation/NavInformation.h"
#include "SearchSys/src/Navigation/Recalculation.h"
#include "SearchSys/src/Navigation/RouteComparison.h"
#include "SearchSys/src/Navigation/RouteTracker.h"
#include "SearchSys/src/Navigation/TrafficAhead.h"
#include "SearchSys/src/Navigation/TurnAround.h"
#include "SearchSys/src/Navigation/VoicePrompts.h"

class CRouteGuidance {
public:
    CRouteGuidance(const TNavPartners& partners, CVehicle& vehicle);

    void OnMapChanged(const CMapBaseValues& map) { m_tracker.ReserveFor(map); }
    void Restart(ERestart extent);
    void StopWaiting() { m_recalculation.StopWaiting(); }
    void StopTurnAroundPrompt() { m_turnAround.Stop(); }

    void SetFollowingRoute(bool follows);
    bool IsFollowingRoute() const { return m_isFollowingRoute; }

    // --- For each fix

    // Before the fix is looked at: a calculation may have ended since the last one.
    void NoticeRoute();
    TGuidanceNow GetNow() const {
        const TRoutePosition& place = m_tracker.GetPosition();
        return {m_state.Get(), place.isTurnPassed, place.distanceToTurn};
    }
    void OnFix(const CVehicle::TNews& news);
    // In each frame that has no other reason to update the view. Whether guidance has one.
    bool OnQuietFrame() { return m_prompts.OnQuietFrame(); }

    // --- What there is to tell

    void AnnounceGuidance();
    void ResetAnnouncement() { m_prompts.Repeat(); }
    const TNavInfo& GetNavInfo() const { return m_information.Get(); }
    const TRoutePosition& GetPosition() const { return m_tracker.GetPosition(); }
    bool IsOnRoute() const;

    // --- For the route's engine

    void OnSegmentsChanged();
    void OnTrafficChanged() { m_traffic.RequestSearch(); }
    CRouteComparison& GetComparison() { return m_comparison; }
    const CRouteComparison& GetComparison() const { return m_comparison; }

private:
    using EEvent = ENavigationEvent;

    // The steps for a fix.
    void FollowVehicle();
    void CheckOffRoute(const TRoutePosition& place);
    bool WalksAgainstRoute(const TRoutePosition& place);
    void NoteWaypoint(const TRoutePosition& place);
    void LeaveRoute(bool isOnRoute);
    bool MayTurnAround() const;
    uint32_t GetMapUnitsToWaypoint() const;
    bool IsFirmlyOnRoute(const TRoutePosition& place) const;
    void FollowRoute(const TRoutePosition& place);
    void ShowWay(const TRoutePosition& place);
    void UpdateNavigationState();
    void HandleLostGps(bool isLostNow);

    // Without a route. Those that answer tell whether the step goes on.
    bool LeaveWrongWay();
    bool HasCalculationFailed() const;
    bool HandleCalculation();
    void HandleFailure(TAlgErrors result);
    bool MayFindRouteLater();
    bool LookForRouteAgain();
    void GiveUp(std::optional<int32_t> reason);
    bool StartRouteComputing();

    // Arrival.
    bool PassWaypoints();
    bool HasReachedWaypoint();
    bool IsAt(const TWayPoint& waypoint) const;
    bool PassesBy(const TWayPoint& waypoint) const;
    void HandleWaypointReached();

    // With the route that there is.
    bool HandleRoute();
    void TakeArrivedRoute();
    bool CompareAndTakeRoute();
    void TakeRoute();
    void AskToTurnAround();
    void HandleRouteRecalculation();
    bool IsRecalculationPossible();

    void AddDestinationNote();
    void PlayQueue();
    void RequestRoute(bool recalculates);
    bool HasMatchedRoute() const { return m_isRouteMatched && m_partners.HasRoute(true); }

    struct TBeginning {
        vec2d place;
        int64_t time = 0;  // of the steady clock, in microseconds
        double accuracy = 0;
    };

    const TNavPartners& m_partners;
    CVehicle& m_vehicle;

    CNavigationState m_state;
    CRouteTracker m_tracker;
    CTurnAround m_turnAround;
    CRouteComparison m_comparison;
    CRecalculation m_recalculation;
    CTrafficAhead m_traffic;
    CNavInformation m_information;
    CVoicePrompts m_prompts;

    bool m_isFollowingRoute = false;
    bool m_isRouteMatched = false;  // the last fix has been matched with the present route
    bool m_hasSeenRoute = false;    // ever since the beginning
    int32_t m_tries = 0;            // to find another one since that was lost
    bool m_isWaypointReached = false;
    bool m_isDestinationNoteDue = true;  // only residents may drive up to it
    bool m_isLossTold = false;
    std::optional<TBeginning> m_against;  // of a walk against the route, perhaps
    bool m_walksAgainst = false;          // for sure
    bool m_hasSpoken = false;             // in this step
};
