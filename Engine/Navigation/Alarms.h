// Guidance and those who warn the driver: what they ask of it, and what it tells them. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Api/Forward.h"
#include "Platform/Geometry/Vector2.h"

// The vehicle, as guidance knows it. The route that it follows is told by IRouteGuidance.
class IAlarmVehicle {
public:
    // In map units; none as long as the place is not known.
    virtual std::optional<vec2i> GetPlace() const = 0;
    // Radians, clockwise from north. The last one that was known, or 0.
    virtual double GetHeading() const = 0;
    virtual const z48Api::IPosition& GetPosition() const = 0;

protected:
    ~IAlarmVehicle() = default;
};

// All services that warn of something. Each tells its listener, who may release it or others meanwhile.
class IAlarmMonitors {
public:
    // The most metres that any of them looks ahead.
    virtual int32_t GetLookAhead() const = 0;

    virtual void NotifyTunnelEntered() = 0;
    virtual void NotifyTunnelLeft() = 0;
    virtual void NotifySunrise() = 0;
    virtual void NotifySunset() = 0;
    // Whether there is a position to rely on. Listeners hear only of changes.
    virtual void NotifyMonitoringState(bool isOn) = 0;
    // Both in km/h; the limit is that of the road, if it is known.
    virtual void CheckSpeedAlarms(double speed, std::optional<int32_t> limit) = 0;

protected:
    ~IAlarmMonitors() = default;
};
