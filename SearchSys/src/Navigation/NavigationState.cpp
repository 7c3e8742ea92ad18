#include "SearchSys/src/Navigation/NavigationState.h"

#include <algorithm>
#include <iterator>

void CNavigationState::Take(ENavigationEvent event) {
    using enum ENavigationState;
    using enum ENavigationEvent;
    constexpr auto kIn = [](auto... states) { return (0u | ... | (1u << static_cast<uint32_t>(states))); };
    constexpr uint32_t kAnywhere = ~0u;
    struct TTransition {
        ENavigationEvent event;
        uint32_t from;
        ENavigationState to;
    };
    // A line for each event.
    static constexpr TTransition kTransitions[] = {
        {Stopped, kAnywhere, Idle},

        {Requested, kIn(Idle), AwaitingRoute},
        {Arrived, kIn(AwaitingRoute), RouteToCheck},
        {ArrivedBackwards, kIn(AwaitingRoute), RecalculationDue},
        {NotFound, kAnywhere, NoRouteYet},

        {IsRouteMatched, kIn(OffRoute, RecalculationDue, TrafficChanged), Rejoining},
        {AlongRoute, kIn(WrongWay), Rejoining},
        {FirmlyOnRoute, kIn(Rejoining), RouteToCheck},
        {ShouldTurnAround, kAnywhere, OffRoute},
        {GoesOwnWay, kAnywhere, RecalculationDue},
        {AgainstRoute, kIn(Rejoining, OnRoute), WrongWay},
        {LostRoute, kIn(WrongWay), Rejoining},
        {RoadBlockAhead, kAnywhere, TrafficChanged},

        {Accepted, kIn(RouteToCheck), OnRoute},
        {IsLonger, kIn(RouteToCheck), RecalculationDue},
        {IsDetour, kIn(RouteToCheck), OffRoute},
    };
    const auto* const transition = std::ranges::find(kTransitions, event, &TTransition::event);
    if (transition->from & kIn(m_state)) m_state = transition->to;
}
