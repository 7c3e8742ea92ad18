/*
 * Keeps a list of markers copied from the waypoints of a route and answers questions about them by
 * index. Build replaces the list as a whole, Culling then decides for each marker whether it is
 * visible, and the getters read what these two have left. LookLike compares the list with a set of
 * waypoints and changes nothing. Each lookup by index goes through Has first, so the bounds are
 * checked in one place.
 */
#include "Engine/MapRes/Route/RouteWaypoints.h"

#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Route/RoutePathAdapter.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

bool CRouteWaypoints::Build(const IWaypointsEng& waypoints, const CRoutePathAdapter& path, const IRouteScene& scene) {
    m_waypoints.clear();
    z48PWString address;
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        const TWayPoint* const waypoint = waypoints.GetWaypoint(i);
        // Checked before emplace_back, so that no marker without a place gets into the list.
        if (!Z48_LOG_UNLESS(waypoint, "Computing of the waypoint position failed!")) return false;
        TRouteWaypoint& marker = m_waypoints.emplace_back();
        marker.place = *waypoint;
        marker.foot = path.ToAbsolute(waypoint->match.matchedPosition);
        marker.isValid = waypoint->match.routingPossible;
        address.Clear();
        scene.GetWaypointAddressText(*waypoint, address);
        // The name counts from 1 while the getters count from 0: the marker at index 2 is named
        // "3. " and its address.
        marker.name.Format(u"%i. %s", i + 1, address);
    }
    return true;
}

bool CRouteWaypoints::LookLike(const IWaypointsEng& waypoints, const CRoutePathAdapter& path) const {
    // Equal counts also keep m_waypoints[i] in range below.
    if (waypoints.GetCount() != std::ssize(m_waypoints)) return false;
    for (int32_t i = 0; i < waypoints.GetCount(); ++i) {
        // A calculation may have led it to another road.
        const TWayPoint& waypoint = *waypoints.GetWaypoint(i);
        const bool hasSameFoot = m_waypoints[i].foot == path.ToAbsolute(waypoint.match.matchedPosition);
        if (!hasSameFoot || !m_waypoints[i].place.LooksLike(waypoint)) return false;
    }
    return true;
}

void CRouteWaypoints::Culling(const IRouteScene& scene) {
    const CMapController& controller = *scene.GetController(scene.GetActiveView());
    const auto isInView = [&](const vec2i& place) { return controller.IsRectVisible({place, 1, 1}); };
    const bool labelsReachIn = controller.IsTopDown() && !controller.IsFollowingPosition();
    for (TRouteWaypoint& marker : m_waypoints) {
        const vec2i& position = marker.place.position;
        // The place is tested as a box of one unit. The foot counts only for a valid marker, since
        // otherwise it is no point of the route.
        marker.isVisible = isInView(position) || (marker.isValid && isInView(marker.foot)) ||
                           (labelsReachIn && scene.IsNearScreen(position));
    }
}

void CRouteWaypoints::HideAll() {
    for (TRouteWaypoint& marker : m_waypoints) marker.isVisible = false;
}

bool CRouteWaypoints::Has(uint32_t index) const {
    // The index is unsigned, so a negative number that a caller converts arrives as a huge one and
    // fails here too.
    return Z48_LOG_UNLESS(Z48_ASSERT_AS(index < m_waypoints.size(), "uIndex < m_pWaypoint.size()"),
                          "Waypoint index %d is too big!", index);
}

std::optional<vec2i> CRouteWaypoints::GetWaypointPos(uint32_t index) const {
    if (!Has(index)) return std::nullopt;
    return m_waypoints[index].place.position;
}

// The pointer leads into the list, so it must not be kept beyond the next Build or Clear.
const vec2i* CRouteWaypoints::GetWaypointFootPtr(uint32_t index) const {
    return Has(index) ? &m_waypoints[index].foot : nullptr;
}

const z48PWString* CRouteWaypoints::GetWaypointName(uint32_t index) const {
    return Has(index) ? &m_waypoints[index].name : nullptr;
}

std::optional<int32_t> CRouteWaypoints::GetWaypointNumber(uint32_t index) const {
    if (!Has(index) || m_waypoints[index].place.hashNumber == -1) return std::nullopt;
    return m_waypoints[index].place.hashNumber;
}

std::optional<int32_t> CRouteWaypoints::GetWaypointIcon(uint32_t index) const {
    if (!Has(index)) return std::nullopt;
    const int32_t icon = m_waypoints[index].place.iconId;
    // Both kUnset and -1 stand for no icon.
    return icon == CBaseWaypoint::kUnset || icon == -1 ? std::nullopt : std::optional(icon);
}

// Only the texts are set; the other fields of the target stay as they were. A bad index leaves it
// untouched.
bool CRouteWaypoints::GetWaypointFields(uint32_t index, CBaseWaypoint& waypoint) const {
    if (!Has(index)) return false;
    for (uint32_t i = 0; i < CBaseWaypoint::kTextCount; ++i) waypoint.SetText(i, m_waypoints[index].place.GetText(i));
    return true;
}

bool CRouteWaypoints::IsWaypointVisible(uint32_t index) const {
    return Has(index) && m_waypoints[index].isVisible;
}

bool CRouteWaypoints::IsWaypointValid(uint32_t index) const {
    return Has(index) && m_waypoints[index].isValid;
}
