// Tells what lies ahead of the vehicle: safety cameras, traffic events, places and borders of areas.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The present alarms, the most important first.
class ILandmarkAlarms {
public:
    virtual ~ILandmarkAlarms() = default;
    virtual uint32_t GetCount() const = 0;
    virtual EApiResult GetLandmark(ILandmark& landmark, uint32_t index) const = 0;
    virtual double GetDistance(uint32_t index) const = 0;  // metres; -12 for a wrong index
};

class IAlarmListener {
public:
    virtual ~IAlarmListener() = default;
    // Also once with none when the last alarm has gone.
    virtual void LandmarkAlarmsUpdated(const ILandmarkAlarms&) {}
    // Into or out of these areas.
    virtual void BoundaryCrossed(const IList<IGeographicArea>&, const IPosition&) {}
    virtual void MonitoringStateChanged(bool) {}

    virtual void TunnelEntered() {}
    virtual void TunnelLeft() {}
    virtual void Sunrise() {}
    virtual void Sunset() {}

    // Metres per second. The normal speed is told once after each of the others.
    virtual void LowSpeed(double) {}
    virtual void HighSpeed(double) {}
    virtual void NormalSpeed() {}
};

// Looks around while it has a listener.
class IAlarmService {
public:
    virtual ~IAlarmService() = default;
    virtual void SetListener(IAlarmListener* listener) = 0;

    virtual EApiResult SetLookAheadDistance(double metres) = 0;
    virtual double GetLookAheadDistance() const = 0;
    // Only along the route being followed.
    virtual void SetRouteMode(bool on) = 0;
    virtual bool GetRouteMode() const = 0;

    // What is watched: categories, single landmarks and borders of areas.
    virtual ICategoryFilter& GetCategoryFilter() = 0;
    virtual ILandmarkList& GetWatchedLandmarks() = 0;
    virtual EApiResult AddArea(const IGeographicArea& area) = 0;
    virtual EApiResult RemoveArea(const IGeographicArea& area) = 0;

    // Metres per second. A negative maximum stands for the limit of the road, a negative minimum for none.
    virtual void SetMaxSpeed(double speed) = 0;
    virtual double GetMaxSpeed() const = 0;
    virtual void SetMinSpeed(double speed) = 0;
    virtual double GetMinSpeed() const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
