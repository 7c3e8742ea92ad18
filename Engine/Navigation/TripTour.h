// Drives along a calculated route by itself, as fast as its roads allow, so that guidance can be seen without leaving
// the house. It writes a fix every second; whoever asks for positions takes that one in place of the phone's.
//
//     tour.StartFly(waypoints, heading);  // holds the vehicle at the start, while the route is calculated
//     tour.Init(drawing);                 // drives
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Time/Timers.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

class GPSLogGenerator;

// The way over the links of a drawn route, from its start to its destination.
class CTourWalk {
public:
    // Null for none.
    void SetRoute(CRouteDrawingData* drawing);
    CRouteDrawingData* GetRoute() const { return m_route; }

    // The speed is that of the roads unless one is given, in metres per second.
    struct TPace {
        double factor = 1;
        double speed = -1;
    };
    void Advance(double seconds, const TPace& pace);
    double GetSpeed(const TPace& pace) const { return pace.speed >= 0 ? pace.speed : m_roadSpeed * pace.factor; }
    // It waits where the map has not arrived yet.
    bool IsHeld() const { return m_isHeld; }
    // Not before the map of the start is there.
    bool HasBegun() const { return !m_points.empty(); }

    // In map units; degrees clockwise from north, above 0.
    vec2d GetPosition() const;
    double GetHeading() const { return m_heading; }

private:
    bool GoToNextPoint();
    bool GoToNextLink();
    double GetRoadSpeed(const CRouteLink& link) const;

    CRouteDrawingData* m_route = nullptr;
    uint32_t m_link = 0;
    z48std::vector<vec2d> m_points;  // of that link
    size_t m_point = 0;              // the one that it drives from
    double m_length = 0;             // metres, up to the next point
    double m_driven = 0;
    double m_heading = 360;
    double m_roadSpeed = 0;
    bool m_isHeld = false;
};

class CTripTour final : public z48PHeapObject, public IRouteSimulation, private z48PTimerObserver {
public:
    CTripTour();
    ~CTripTour() override;

    // The drive is to begin at the first waypoint, with that heading in degrees. Its speed factor is the usual one.
    z48Api::EApiResult StartFly(const IWaypointsEng& waypoints, float heading);
    // The route is ready: with all the waypoints that are still ahead of it.
    bool Init(CRouteDrawingData& drawing, const IWaypointsEng& waypoints);
    // It has to be calculated anew, from where the vehicle is. The vehicle waits there, but without memory it drives on.
    bool RedoSimulation(const IWaypointsEng& waypoints);
    void Pause();
    void Resume();
    void Stop();
    // False when that was the last one.
    bool WaypointReached();

    bool IsStarted() const { return m_timer.IsRunning(); }
    bool IsPaused() const { return m_isPaused; }
    bool IsDriving() const { return IsStarted() && !m_isPaused && m_walk.GetRoute(); }

    const Z48::TAdvancedLocation& GetLocation() const { return m_location; }
    // As the map matcher has it, in metres. Near a waypoint the vehicle jumps there, so that it is not missed.
    void SetWaypointDistance(int32_t metres);

    // --- How fast it drives

    static constexpr int32_t kSpeedLevels = 20;
    // In halves of the usual speed.
    int32_t GetSpeedLevel() const { return static_cast<int32_t>(m_pace.factor * 2); }
    void SetSpeedLevel(int32_t level);
    void Slower() { SetSpeedLevel(GetSpeedLevel() - 1); }
    void Faster() { SetSpeedLevel(std::min(GetSpeedLevel() + 1, kSpeedLevels)); }
    // Metres per second; -1 for that of the roads.
    z48Api::EApiResult SetSpeed(double speed);
    double GetSpeed() const { return m_pace.speed; }

    // --- The log of its fixes, for whoever looks into a fault

    void SetGpsLogEnabled(bool enabled);

    // IRouteSimulation
    const CRouteDrawingData* GetRouteDrawing() const override { return m_walk.GetRoute(); }
    bool IsSimulating() const override { return IsStarted(); }
    const IWaypointsEng& GetWaypoints() const override { return *m_waypoints; }

private:
    void TimerEvent() override;
    void HoldAtWaypoint();
    void Drive();
    std::optional<vec2d> FindWaypointToReach(double speed) const;
    void SetFix(const vec2d& place, Z48::TAdvancedLocation::EDimension dimension, double speed);
    void WriteLog();
    bool TakeWaypoints(const IWaypointsEng& waypoints);

    z48PTimer m_timer;
    int64_t m_lastUpdate = 0;  // of the steady clock
    bool m_isPaused = false;
    CTourWalk m_walk;
    CTourWalk::TPace m_pace;
    double m_startHeading = 360;  // until there is a route

    // The first one is where the vehicle started.
    std::unique_ptr<IWaypointsEng> m_waypoints;
    int32_t m_waypoint = 0;  // the last one that it has passed
    int32_t m_waypointDistance = INT32_MAX;
    bool m_isAtWaypoint = false;  // with its last fix

    Z48::TAdvancedLocation m_location;
    bool m_isLogEnabled = false;
    std::unique_ptr<GPSLogGenerator> m_log;
};
