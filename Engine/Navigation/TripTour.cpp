/*
 * Simulates a vehicle on a tour. A timer asks for a new location: without a route the vehicle
 * stands at the current waypoint, and with one CTourWalk carries it along the route's links by the
 * time that has passed. StartFly comes first and starts the timer, then Init supplies the route,
 * and RedoSimulation takes it away again until the next Init. Progress between waypoints comes
 * from outside, through SetWaypointDistance and WaypointReached.
 */
#include "Engine/Navigation/TripTour.h"

#include <cmath>

#include "Engine/Api/RoutePreferences.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/Navigation/GPSLogGenerator.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/src/Routing/PRRouting.h"

using Z48::TAdvancedLocation;
using z48Api::EApiResult;

namespace {

constexpr double kMsPerKmh = 0.277777;
// A factor of nothing would never come to an end.
constexpr double kLowestFactor = 0.00001;

// North is 360 degrees, not 0.
double ToCourse(const vec2d& way) {
    // With x before y the angle counts clockwise from north: east gives 90, west gives -90 and so
    // 270, and due north gives 0 and so 360.
    const double degrees = std::atan2(way.x, way.y) * (180 / std::numbers::pi);
    return degrees > 0 ? degrees : degrees + 360;
}

}  // namespace

// --- The walk

void CTourWalk::SetRoute(CRouteDrawingData* drawing) {
    *this = {};
    m_route = drawing;
    // Starts at the number of links, because GoToNextLink works its way down to 0.
    if (drawing) m_link = static_cast<uint32_t>(drawing->GetGeometry().GetPathLinks().size());
}

// Spends the time segment by segment. At 10 m/s, with 2 seconds to go and 5 metres left, half a
// second is used up here and the other 1.5 go to the next segment.
void CTourWalk::Advance(double seconds, const TPace& pace) {
    m_isHeld = false;
    if (m_points.empty() && !GoToNextPoint()) return;
    while (true) {
        // Asked anew in each round, as the next link may have another road speed.
        const double speed = GetSpeed(pace);
        const double left = m_length - m_driven;
        if (speed * seconds < left) {
            m_driven += speed * seconds;
            return;
        }
        // A segment without length gets here even at speed 0, and the division would then be 0 by
        // 0.
        if (speed > 0) seconds -= left / speed;
        m_driven = m_length;
        if (!GoToNextPoint()) return;
    }
}

// False at the end of what can be driven now. The vehicle stays there.
bool CTourWalk::GoToNextPoint() {
    // The vehicle is between m_point and m_point + 1, so both must exist. Of three points, index 1
    // is the last that can begin a segment.
    if (m_point + 2 < m_points.size()) {
        ++m_point;
    } else if (!GoToNextLink()) {
        return false;
    }
    constexpr double kMetresPerUnit = 1.1106;
    const vec2d& from = m_points[m_point];
    vec2d way = m_points[m_point + 1] - from;
    // Degrees of longitude get shorter away from the equator. Length and heading both need the
    // corrected way.
    way.x *= GetClampedLatitudeCos(from.y);
    m_length = way.GetLength() * kMetresPerUnit;
    m_driven = 0;
    // Two equal points have no direction; the heading stays that of the segment before.
    if (m_length > 0) m_heading = ToCourse(way);
    return true;
}

bool CTourWalk::GoToNextLink() {
    uint32_t index = m_link;
    while (index > 0) {
        // Nothing else in the loop changes index, so this call has to move it on for the loop to
        // end.
        const CRouteLink* const link = m_route->GetForwardSimulationLink(index);
        if (!link) continue;
        m_isHeld = link->GetSource() == CRouteLink::ESource::MissingTile;
        // Leaves before m_link is set, so the next Advance asks for the same link again. The
        // vehicle waits at the end of its last segment until the tile is there.
        if (m_isHeld) return false;
        m_link = index;
        // A single point makes no segment. The link counts as passed nevertheless.
        if (link->GetPoints().size() < 2) continue;
        m_points.clear();
        for (size_t i = 0; i < link->GetPoints().size(); ++i) {
            m_points.push_back(vec2d(link->GetFinePoint(i, true)) / kFineUnits);
        }
        m_point = 0;
        m_roadSpeed = GetRoadSpeed(*link);
        return true;
    }
    return false;
}

double CTourWalk::GetRoadSpeed(const CRouteLink& link) const {
    constexpr double kSlowest = 1.38;
    const TRoutePreferences& preferences = m_route->GetRoutePathAdapter().GetRoutingEngine().GetPreferences();
    const z48Api::IRoutePreferences* const choices = preferences.GetChoices();
    if (choices && choices->GetTransportMode() == z48Api::IRoutePreferences::Walking) {
        return preferences.GetSpeed(TRoutePreferences::kWalkingClass) * kMsPerKmh;
    }
    const double speed = link.GetSpeed() * kMsPerKmh;
    // A link without a usable speed would bring the vehicle to a halt. A speed of 3 km/h is 0.83
    // m/s and is raised to 1.38, while 50 km/h stays 13.9.
    return speed < 1 ? kSlowest : speed;
}

vec2d CTourWalk::GetPosition() const {
    if (m_points.empty()) return {};
    const vec2d &from = m_points[m_point], &to = m_points[m_point + 1];
    // A segment without length has no share to work out, so its end is the answer.
    return m_length > 0 ? from + (to - from) * (m_driven / m_length) : to;
}

// --- The tour

CTripTour::CTripTour() : m_waypoints(IWaypointsEng::Create()) {
    m_timer.AddObserver(this);
}
CTripTour::~CTripTour() = default;

// The copy is complete before anything changes, so a failure leaves the old waypoints and the
// progress along them as they were. The largest distance stands for one that isn't known yet, and
// keeps FindWaypointToReach from choosing a waypoint.
bool CTripTour::TakeWaypoints(const IWaypointsEng& waypoints) {
    std::unique_ptr<IWaypointsEng> copy = IWaypointsEng::Create();
    if (!copy->CopyFrom(waypoints)) return false;
    m_waypoints = std::move(copy);
    m_waypoint = 0;
    m_waypointDistance = INT32_MAX;
    m_isAtWaypoint = false;
    return true;
}

EApiResult CTripTour::StartFly(const IWaypointsEng& waypoints, float heading) {
    constexpr uint32_t kPeriodMs = 950;
    if (IsStarted()) return z48Api::KInUse;
    if (waypoints.GetCount() < 2) return z48Api::KBadArgument;
    if (!TakeWaypoints(waypoints)) return z48Api::KOutOfMemory;
    m_isPaused = false;
    // Without a route the timer holds the vehicle at the first waypoint, facing startHeading.
    m_walk.SetRoute(nullptr);
    m_pace.factor = 1;
    m_startHeading = std::clamp(heading, 0.0f, 360.0f);
    m_location = {};
    return m_timer.StartRepeating(kPeriodMs) ? z48Api::KNoError : z48Api::KOutOfMemory;
}

bool CTripTour::Init(CRouteDrawingData& drawing, const IWaypointsEng& waypoints) {
    if (!Z48_LOG_UNLESS(waypoints.GetCount() > 0 && TakeWaypoints(waypoints), "Init failed!")) return false;
    m_walk.SetRoute(&drawing);
    // The first step then counts from here, not from an earlier drive.
    m_lastUpdate = z48PClock::Steady();
    SetGpsLogEnabled(m_isLogEnabled);
    return true;
}

bool CTripTour::RedoSimulation(const IWaypointsEng& waypoints) {
    if (!Z48_LOG_UNLESS(waypoints.GetCount() > 0 && TakeWaypoints(waypoints), "RedoSimulation failed!")) return false;
    // Has to be read before SetRoute, which resets the walk along with its heading.
    m_startHeading = m_walk.GetHeading();
    m_walk.SetRoute(nullptr);
    return true;
}

void CTripTour::Pause() {
    m_isPaused = true;
    // The timer does nothing during a pause, so the last fix remains and would go on showing the
    // old speed.
    m_location.speed = 0;
}

void CTripTour::Resume() {
    m_isPaused = false;
    // Otherwise the first step would also drive the time of the pause.
    m_lastUpdate = z48PClock::Steady();
    Z48_LOG(Error, "Simulation resumed!");
}

void CTripTour::Stop() {
    m_timer.Stop();
    m_isPaused = false;
    m_walk.SetRoute(nullptr);
    m_location = {};
    m_log.reset();
}

bool CTripTour::WaypointReached() {
    m_waypointDistance = INT32_MAX;
    m_isAtWaypoint = true;
    // True while another waypoint follows. With three waypoints the first call answers true and
    // the second false.
    return ++m_waypoint + 1 < m_waypoints->GetCount();
}

// As long as the fix stays that reached a waypoint, it is the distance to that one.
void CTripTour::SetWaypointDistance(int32_t metres) {
    if (!m_isAtWaypoint) m_waypointDistance = metres;
}

void CTripTour::SetSpeedLevel(int32_t level) {
    // Level 2 is the normal pace and level 1 half of it; 0 and below all but stop the vehicle.
    m_pace.factor = level > 0 ? level * 0.5 : kLowestFactor;
}

EApiResult CTripTour::SetSpeed(double speed) {
    constexpr double kSlowest = 0.0001, kFastest = 1000;
    // Written as a negated comparison so that NaN is turned down too. The value -1 is let through
    // and stored unclamped, while 0 is raised to the slowest speed.
    if (speed != -1 && !(speed >= 0)) return z48Api::KBadArgument;
    m_pace.speed = speed == -1 ? speed : std::clamp(speed, kSlowest, kFastest);
    return z48Api::KNoError;
}

// --- Its fixes

void CTripTour::TimerEvent() {
    if (m_isPaused) return;
    if (!m_walk.GetRoute()) {
        HoldAtWaypoint();
    } else if (!m_walk.GetRoute()->GetRoutePathAdapter().IsComputing()) {
        Drive();
    }
}

void CTripTour::HoldAtWaypoint() {
    const TWayPoint* const place = m_waypoints->GetWaypoint(m_waypoint);
    if (!Z48_LOG_UNLESS(place, "Invalid local waypoints model")) return;
    SetFix(vec2d(place->position), TAdvancedLocation::EDimension::Three, 0);
    m_location.course = static_cast<float>(m_startHeading);
}

void CTripTour::Drive() {
    const int64_t now = z48PClock::Steady();
    m_walk.Advance(static_cast<double>(now - std::exchange(m_lastUpdate, now)) / z48PTime::kPerSecond, m_pace);
    if (!m_walk.HasBegun()) return HoldAtWaypoint();
    const double speed = m_walk.IsHeld() ? 0 : m_walk.GetSpeed(m_pace);
    const std::optional<vec2d> waypoint = FindWaypointToReach(speed);
    // Cleared after the search, so that SetWaypointDistance takes new distances again from this
    // fix on.
    m_isAtWaypoint = false;
    SetFix(waypoint.value_or(m_walk.GetPosition()),
           waypoint ? TAdvancedLocation::EDimension::None : TAdvancedLocation::EDimension::Three, speed);
    m_location.course = static_cast<float>(m_walk.GetHeading());
    if (m_isLogEnabled) WriteLog();
}

std::optional<vec2d> CTripTour::FindWaypointToReach(double speed) const {
    // Metres against metres per second: the waypoint is chosen when it is no more than a second
    // away. At 14 m/s, a distance of 12 puts the fix right on it, and one of 20 does not.
    if (m_waypointDistance > speed) return std::nullopt;
    // At the last waypoint the index stays there instead of running past the end.
    const TWayPoint* const next = m_waypoints->GetWaypoint(std::min(m_waypoint + 1, m_waypoints->GetCount() - 1));
    return next ? std::optional(vec2d(next->position)) : std::nullopt;
}

void CTripTour::SetFix(const vec2d& place, TAdvancedLocation::EDimension dimension, double speed) {
    constexpr int32_t kSatellites = 32;
    m_location.latitude = place.y / kMapUnitsPerDegree;
    m_location.longitude = place.x / kMapUnitsPerDegree;
    m_location.altitude = 0;
    m_location.fixTime = m_location.satelliteTime = z48PTime::GetCurrentTime();
    m_location.satellitesUsed = kSatellites;
    m_location.speed = static_cast<float>(speed);
    m_location.hasSpeed = m_location.hasCourse = true;
    m_location.kind = TAdvancedLocation::EKind::Emulator;
    m_location.dimension = dimension;
    m_location.isValid = true;
    m_location.horizontalAccuracy = 1;
}

// --- The log

void CTripTour::SetGpsLogEnabled(bool enabled) {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    // A file of this name switches the log on even if the caller doesn't, and an empty one is
    // enough, as its size is 0.
    m_isLogEnabled = enabled || z48PFileUtils::GetFileSize(folder + u"gengpslog.txt") >= 0;
}

void CTripTour::WriteLog() {
    const z48PTime now = z48PTime::GetCurrentTime();
    // Begun with the first fix that is driven, since the header has to precede the sentences. Stop
    // drops the log, so the next tour begins another. Failures are logged and don't hold up the
    // drive.
    if (!m_log) {
        m_log.reset(new GPSLogGenerator(GPSLogGenerator::MakePath(u"TripTour_")));
        const auto getName = [this](int32_t index) {
            const TWayPoint* const place = m_waypoints->GetWaypoint(index);
            return place ? place->GetText(CBaseWaypoint::Name) : z48PWString();
        };
        Z48_LOG_UNLESS(m_log->Init(), "Failed to initialize GPSLogGenerator!");
        Z48_LOG_UNLESS(
            m_log->AddHeader(now, CZ48WwmReader::GetCountryName(0), getName(0), getName(m_waypoints->GetCount() - 1)),
            "Failed to add header to log file!");
    }
    Z48_LOG_UNLESS(m_log->AddFixQuality(now, m_location), "Failed to add GPGGA sentence to file!");
    Z48_LOG_UNLESS(m_log->AddFix(now, m_location), "Failed to add GPRMC sentence to file!");
}
