/*
 * Turns the visible waypoints of a route into candidates and works out their style, number, icon
 * and place in the order. Labels are found again by key, and SetChanged is called only when
 * something that shows has changed.
 */
#include "Engine/Managers/Labels/Candidates/RouteLabels.h"

#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"

namespace {

CWaypointLabel::EStyle GetWaypointStyle(const CRouteDrawingData& route) {
    // Only modes 1 and 2 are taken over as a style. Any other number means flags.
    const int32_t mode = route.GetWaypointMarkerMode();
    return mode == 1 || mode == 2 ? static_cast<CWaypointLabel::EStyle>(mode) : CWaypointLabel::EStyle::Flags;
}

// The start of a route that is being driven lies behind: its first waypoint is the next one.
int32_t GetWaypointIcon(const CRouteDrawingData& route, uint32_t index) {
    const std::optional<int32_t> own = route.GetWaypoints().GetWaypointIcon(index);
    if (own && GetWaypointStyle(route) != CWaypointLabel::EStyle::Flags) return *own;
    // With three waypoints, a route that is not followed shows start, waypoint, destination. A
    // followed one that is not simulated shows waypoint, waypoint, destination.
    if (index == 0 && (!route.IsFollowed() || route.IsSimulated())) return TurnIcon::kStart;
    return index + 1 == route.GetWaypoints().GetNumWaypoints() ? TurnIcon::kDestination : TurnIcon::kWaypoint;
}

}  // namespace

void CollectWaypointLabels(const CRouteDrawingData& route, CLabelCandidates& candidates) {
    const CRouteWaypoints& waypoints = route.GetWaypoints();
    const auto count = static_cast<int32_t>(waypoints.GetNumWaypoints());
    for (uint32_t i = 0; i < waypoints.GetNumWaypoints(); ++i) {
        if (!waypoints.IsWaypointVisible(i)) continue;
        const vec2i place = *waypoints.GetWaypointPos(i);
        // Place and index are both part of the key, so two waypoints at one place remain two
        // labels, and a moved one becomes a new label. That is why getLook leaves out the
        // position.
        auto& label = candidates.Collect<CWaypointLabel>(
            {.kind = ELabelKind::Waypoint, .item = route.GetRouteId(), .detail = PackLabelKey(place, i)});

        const auto getLook = [&label] { return std::tuple(label.style, label.number, label.icon, label.foot); };
        // The tuple holds copies, so it keeps the old look while the label is overwritten below.
        const auto before = getLook();
        label.position = place;
        label.style = GetWaypointStyle(route);
        // The own number, or else the index plus one. It also leads to sortNumber, of which the
        // higher goes first: for four waypoints the numbers 1, 2, 3, 4 give 4, 2, 3, 5, hence the
        // order 4, 1, 3, 2.
        label.number = waypoints.GetWaypointNumber(i).value_or(static_cast<int32_t>(i) + 1);
        label.icon = GetWaypointIcon(route, i);
        // The destination, then the start, then the others from the last one back.
        label.sortNumber = z48Saturate<uint16_t>(label.number == 1       ? count
                                                 : label.number == count ? count + 1
                                                                         : label.number);
        // A waypoint that is not valid gets no foot, which also removes one that the label had
        // before.
        const vec2i* const foot = waypoints.IsWaypointValid(i) ? waypoints.GetWaypointFootPtr(i) : nullptr;
        label.foot = foot ? std::optional(*foot) : std::nullopt;
        const z48PWString& name = *waypoints.GetWaypointName(i);
        if (before == getLook() && name.View() == label.text.View()) continue;
        label.text = name;
        candidates.SetChanged();
    }
}
