// How guidance stands, and what makes it go on: the states, the events, and the table of where each event leads.
#pragma once

#include <cstdint>

enum class ENavigationState : int32_t {
    Idle = 0,              // no route is followed, or there is none and the driver has been told
    NoRouteYet = 1,        // there is none from here, but perhaps from farther on. He has not been told
    AwaitingRoute = 2,     // the first route, or another after a failure, has been asked for
    OffRoute = 3,          // the driver could turn around. The new route may lead back, and then he is asked to
    RecalculationDue = 4,  // the driver goes his own way, and a new route goes on from there
    TrafficChanged = 5,    // a road block has turned up ahead, or one that was avoided is gone: a new route is due
    Rejoining = 6,         // perhaps on the route: the next fixes tell
    WrongWay = 7,          // away from a route that begins behind him, since no road leads on
    RouteToCheck = 8,      // a new one, or the old one again, before it is followed
    OnRoute = 9,
};

// Whether one is held, however the vehicle stands to it.
constexpr bool HasRoute(ENavigationState state) {
    using enum ENavigationState;
    return state != Idle && state != NoRouteYet && state != AwaitingRoute;
}

// What the steps of guidance find out.
enum class ENavigationEvent : uint8_t {
    Stopped,  // the route is dropped, or the driver has been told that there is none

    // The first route, from where the vehicle is.
    Requested,  // or there can't be any yet
    Arrived,
    ArrivedBackwards,  // it begins in the direction that the vehicle comes from
    NotFound,          // but there may be one from where the driver gets to

    // The vehicle on its way.
    IsRouteMatched,    // it may be on it
    AlongRoute,        // in the right direction after all
    FirmlyOnRoute,     // so that the driver can be guided
    ShouldTurnAround,  // it has left the route, or runs past a waypoint
    GoesOwnWay,        // the same, but turning around is no advice
    AgainstRoute,      // which begins behind it
    LostRoute,         // while it drove against it
    RoadBlockAhead,    // or one that was avoided is gone

    // A route that has arrived, against the one before.
    Accepted,
    IsLonger,
    IsDetour,  // turning around would be much shorter
};

class CNavigationState {
public:
    ENavigationState Get() const { return m_state; }
    bool operator==(ENavigationState state) const { return m_state == state; }

    // An event that means nothing in the present state changes nothing.
    void Take(ENavigationEvent event);

    // No route has been asked for.
    bool IsAtRest() const { return m_state == ENavigationState::Idle || m_state == ENavigationState::NoRouteYet; }
    bool IsBesideRoute() const {
        using enum ENavigationState;
        return m_state == OffRoute || m_state == RecalculationDue || m_state == WrongWay;
    }

private:
    ENavigationState m_state = ENavigationState::Idle;
};

// What the smoother has to know of guidance.
struct TGuidanceNow {
    ENavigationState state = ENavigationState::Idle;
    bool isTurnPassed = false;   // a moment ago
    int32_t distanceToTurn = 0;  // metres
};
