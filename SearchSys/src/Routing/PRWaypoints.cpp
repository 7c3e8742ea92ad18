/*
 * Edits an ordered list of waypoints and keeps the route that owns it in step. An insertion has
 * the owner match the waypoint to a road first, then stores it; insertions, removals, moves and
 * clearing all end in Notify, which passes the change on to the owner. Without an owner the same
 * edits work on a plain list, with no matching and no notice. The GPS waypoint comes from the
 * owner instead of the list, so its methods bypass Notify.
 */
#include "SearchSys/src/Routing/PRWaypoints.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/TryStep.h"

namespace {

constexpr int32_t kWaypointIcon = 85;
constexpr int32_t kGpsIcon = 97;

// Without a road the place itself counts: it is all that such waypoints have. Links without a tile lie in the first
// one.
bool LieAtOnePoint(const TWayPoint& a, const TWayPoint& b) {
    const TLinkRef &first = a.match.link, &second = b.match.link;
    if (first.record != second.record) return false;
    if (!first.IsValid()) return a.position == b.position;
    const auto getTile = [](const TLinkRef& link) { return link.tile.IsValid() ? link.tile.GetWord() : 0; };
    return getTile(first) == getTile(second) && a.match.matchedPosition == b.match.matchedPosition;
}

}  // namespace

std::unique_ptr<IWaypointsEng> IWaypointsEng::Create() {
    return std::unique_ptr<IWaypointsEng>(new CSSWaypoints);
}

// Does not call Notify: the owner hears nothing, and m_isChanged and the preferences stay as they
// were.
CSSWaypoints& CSSWaypoints::operator=(const CSSWaypoints& other) {
    m_waypoints = other.m_waypoints;
    m_name = other.m_name;
    return *this;
}

// Clear drops the path and resets the matcher, Follow only resets the matcher, Keep does neither.
// The flag is set after the callback, so it ends up true whatever the owner did with it there.
// Without an owner it is left as it was.
void CSSWaypoints::Notify(EChange change, ERoute route) {
    if (!m_owner) return;
    if (route == ERoute::Clear) m_owner->ClearPath();
    if (route != ERoute::Keep) m_owner->ResetMatcher();
    m_owner->OnWaypointsChanged(change);
    m_isChanged = true;
}

// The index must lie in 0 to GetCount(), as insert does not check it. Running out of memory
// becomes false, so callers need no handler.
bool CSSWaypoints::Store(TWayPoint&& waypoint, int32_t index) {
    try {
        m_waypoints.insert(m_waypoints.begin() + index, std::move(waypoint));
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

bool CSSWaypoints::InsertWaypoint(const CBaseWaypoint& waypoint, int32_t index) {
    TWayPoint inserted;
    const bool isWhole = z48PTryStep([&] { inserted = TWayPoint(waypoint); });
    if (m_owner) {
        if (inserted.iconId == CBaseWaypoint::kUnset) inserted.iconId = kWaypointIcon;
        const bool mayName = waypoint.flags & CBaseWaypoint::NamedByMap;
        if (!Z48_LOG_UNLESS(m_owner->MatchWaypoint(inserted, mayName), "InsertWaypoint(): SetWaypointData() failed!")) {
            return false;
        }
    }
    // A bad index does not fail the insertion: with three waypoints, 7 becomes 3 and appends,
    // while -1 becomes 0.
    if (!Z48_ASSERT(index >= 0 && index <= GetCount())) {
        Z48_LOG(Error, "InsertWaypoint(): Invalid insertion index(%i)!", index);
        index = std::clamp(index, 0, GetCount());
    }
    if (!Z48_LOG_UNLESS(isWhole && Store(std::move(inserted), index),
                        "InsertWaypoint(): failed! Stl allocation error!")) {
        return false;
    }
    // All waypoints are numbered from 0 in list order, as an insertion in the middle shifts those
    // behind it. This comes before Notify, so the owner sees the final numbers.
    if (m_owner && waypoint.flags & CBaseWaypoint::RenumbersRoute) {
        int16_t number = 0;
        for (TWayPoint& at : m_waypoints) at.match.number = number++;
    }
    Notify(EChange::Inserted, ERoute::Clear);
    return true;
}

bool CSSWaypoints::RemoveWaypoint(int32_t index, bool updateRoute) {
    if (!IsInside(index)) return false;
    // The path is dropped while the list still holds the waypoint, so Follow below only has to
    // reset the matcher.
    if (m_owner && updateRoute) m_owner->ClearPath();
    m_waypoints.erase(m_waypoints.begin() + index);
    Notify(EChange::Removed, updateRoute ? ERoute::Follow : ERoute::Keep);
    return true;
}

bool CSSWaypoints::RemoveAllWaypoints() {
    if (m_waypoints.empty()) return true;
    m_waypoints.clear();
    Notify(EChange::Cleared, ERoute::Clear);
    return true;
}

bool CSSWaypoints::MoveWaypoint(int32_t from, int32_t to) {
    if (!Z48_ASSERT_AS(from < GetCount() && to < GetCount(), "aOldIndex < GetCount() && aNewIndex < GetCount()") ||
        !Z48_ASSERT_AS(from >= 0 && to >= 0, "aOldIndex >= 0 && aNewIndex >= 0")) {
        return false;
    }
    if (from == to) return true;
    // Both indices count in the list as it is before the move. With A B C D, 0 to 2 gives B C A D,
    // and 2 to 0 gives C A B D.
    const auto moved = m_waypoints.begin() + from, target = m_waypoints.begin() + to;
    if (from < to) {
        std::rotate(moved, moved + 1, target + 1);
    } else {
        std::rotate(target, moved, moved + 1);
    }
    Notify(EChange::Moved, ERoute::Follow);
    return true;
}

bool CSSWaypoints::RemoveDuplicateWaypoints() {
    if (m_waypoints.size() < 2) return true;
    // From the end on: of equal neighbours the last one stays.
    const auto repeated = std::unique(m_waypoints.rbegin(), m_waypoints.rend(), LieAtOnePoint);
    // The kept waypoints gather at the back, so the leftovers to erase are at the front: A A B
    // leaves one leftover, and A B remains.
    m_waypoints.erase(m_waypoints.begin(), repeated.base());
    Notify(EChange::Cleared, ERoute::Clear);
    return true;
}

// Copying from itself must stop here, since clearing would empty the source. A failed insertion
// leaves the waypoints copied so far, and an empty source clears the list but returns false.
bool CSSWaypoints::CopyFrom(const IWaypointsEng& source) {
    if (&source == this) return true;
    RemoveAllWaypoints();
    for (int32_t i = 0; i < source.GetCount(); ++i) {
        const CBaseWaypoint& waypoint = *source.GetWaypoint(i);
        const bool isRepeated = m_owner && i > 0 && waypoint.LooksLike(*source.GetWaypoint(i - 1));
        if (!isRepeated && !InsertWaypoint(waypoint, GetCount())) return false;
    }
    return source.GetCount() > 0;
}

// Works on a copy, so neither the list nor the caller's waypoint changes. On failure matched is
// not written.
bool CSSWaypoints::TestWaypoint(const CBaseWaypoint& waypoint, bool& matched) {
    TWayPoint tested(waypoint);
    if (m_owner &&
        !Z48_LOG_UNLESS(m_owner->MatchWaypoint(tested, false), "TestWaypoint(): SetWaypointData() failed!")) {
        return false;
    }
    matched = tested.match.routingPossible;
    return true;
}

bool CSSWaypoints::SetWaypointData(int32_t index) {
    TWayPoint* waypoint = GetWaypoint(index);
    return m_owner && waypoint &&
           Z48_LOG_UNLESS(m_owner->MatchWaypoint(*waypoint, true), "SetWaypointData(): SetWaypointData() failed!");
}

bool CSSWaypoints::RematchWaypoints() {
    for (TWayPoint& waypoint : m_waypoints) {
        // Waypoints that already have a road keep it; only those without one, and inside the map,
        // are tried again. A failed match is ignored, and the next one is still tried.
        if (!m_owner || waypoint.match.link.IsValid() || !m_owner->IsPointInMap(waypoint.position)) continue;
        m_owner->MatchWaypoint(waypoint, true);
    }
    return true;
}

bool CSSWaypoints::InsertGPSWaypoint(const CBaseWaypoint& waypoint) {
    // A GPS waypoint is only found through an owner, so m_owner needs no check of its own in here.
    // Without one nothing happens, and the result is still true.
    if (TWayPoint* gps = GetGPSWaypoint()) {
        gps->SetText(CBaseWaypoint::Name, waypoint.GetText(CBaseWaypoint::Name));
        gps->SetText(CBaseWaypoint::Street, nullptr);
        gps->position = waypoint.position;
        gps->iconId = kGpsIcon;
        const bool mayName = waypoint.flags & CBaseWaypoint::NamedByMap;
        if (!Z48_LOG_UNLESS(m_owner->MatchWaypoint(*gps, mayName), "InsertGPSWaypoint(): SetWaypointData() failed!")) {
            return false;
        }
        m_owner->OnWaypointsChanged(EChange::GpsSet);
    }
    return true;
}

bool CSSWaypoints::UpdateGPSWaypoint() {
    if (TWayPoint* gps = GetGPSWaypoint()) m_owner->MatchWaypoint(*gps, true);
    return true;
}
