// The waypoints behind a route of the map server.
#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"
#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Routing/PRWaypoints.h"

namespace {

constexpr uint32_t kStoredTexts = 19;  // the last one is of no use here

bool ReadWaypointRecord(z48PStream& from, TWayPoint& waypoint) {
    int32_t icon = 0;
    if (!ReadFields(from, waypoint.position.x, waypoint.position.y, icon)) return false;
    z48PWString text;
    for (uint32_t i = 0; i < kStoredTexts; ++i) {
        if (!from.Read(text)) return false;
        waypoint.SetText(i, text);
    }
    TWaypointMatchData& match = waypoint.match;
    uint8_t flags = 0, routingPossible = 0;
    std::array<int16_t, 8> time{};
    uint32_t tile = 0;
    const bool isRead =
        ReadFields(from, flags, match.distanceToStart, match.distanceToEnd, match.linkLength, match.ownPosition.x,
                   match.ownPosition.y, match.matchedPosition.x, match.matchedPosition.y) &&
        std::ranges::all_of(time, [&](int16_t& field) { return from.Read(field); }) &&
        ReadFields(from, match.link.record, tile, match.segment, match.bearing, routingPossible, match.number,
                   match.ownHeight, match.matchedHeight);
    waypoint.flags = flags;
    match.link.tile = TTileId::FromWord(tile);
    match.routingPossible = routingPossible;
    if (!(match.linkLength > 0)) match.linkLength = 1;
    return isRead;
}

bool WriteWaypointRecord(z48PStream& to, const TWayPoint& waypoint) {
    const TWaypointMatchData& match = waypoint.match;
    if (!WriteFields(to, waypoint.position.x, waypoint.position.y, waypoint.iconId)) return false;
    for (uint32_t i = 0; i < kStoredTexts; ++i) {
        if (!to.Write(waypoint.GetText(i))) return false;
    }
    constexpr int64_t kNoTime = 0;
    return WriteFields(to, static_cast<uint8_t>(waypoint.flags), match.distanceToStart, match.distanceToEnd,
                       match.linkLength, match.ownPosition.x, match.ownPosition.y, match.matchedPosition.x,
                       match.matchedPosition.y, kNoTime, kNoTime, match.link.record, match.link.tile.GetWord(),
                       match.segment, match.bearing, static_cast<uint8_t>(match.routingPossible), match.number,
                       match.ownHeight, match.matchedHeight);
}

// Where the vehicle is goes along once it is known.
bool IsInUse(const TWayPoint* gps) {
    return gps && gps->position.x != CBaseWaypoint::kUnset;
}

}  // namespace

bool CSSWaypoints::Load(z48PStream& stream) {
    uint32_t count = 0;
    // No record is shorter than its texts.
    if (!stream.Read(count) || count > stream.GetRemaining() / (kStoredTexts * sizeof(uint32_t))) return false;
    z48std::vector<TWayPoint> loaded;
    if (!Z48_LOG_UNLESS(z48std::TryResize(loaded, count),
                        "m_ListWayPoints.push_back() failed! Stl allocation error!")) {
        return false;
    }
    for (TWayPoint& waypoint : loaded) {
        if (!ReadWaypointRecord(stream, waypoint)) return false;
    }
    if (loaded.size() == m_waypoints.size()) {
        for (size_t i = 0; i < loaded.size(); ++i) {
            loaded[i].iconId = m_waypoints[i].iconId;
            loaded[i].hashNumber = m_waypoints[i].hashNumber;
        }
    }
    if (count > 0) m_waypoints.swap(loaded);
    TWayPoint* const gps = GetGPSWaypoint();
    return !IsInUse(gps) || stream.IsEOF() || ReadWaypointRecord(stream, *gps);
}

bool CSSWaypoints::Save(z48PStream& stream) const {
    const TWayPoint* const gps = GetGPSWaypoint();
    return stream.Write(static_cast<uint32_t>(m_waypoints.size())) &&
           std::ranges::all_of(m_waypoints,
                               [&](const TWayPoint& waypoint) { return WriteWaypointRecord(stream, waypoint); }) &&
           (!IsInUse(gps) || WriteWaypointRecord(stream, *gps));
}
