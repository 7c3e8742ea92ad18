// Where the phone is, and who tells it.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ISatelliteInfo {
public:
    virtual ~ISatelliteInfo() = default;
    virtual void Assign(const ISatelliteInfo& other) = 0;
    virtual bool GetInUse() const = 0;
    virtual int32_t GetAzimuth() const = 0;    // degrees
    virtual int32_t GetElevation() const = 0;  // degrees
    virtual int32_t GetSatelliteId() const = 0;
    virtual int32_t GetSignalStrength() const = 0;
};

// One fix. The phone's fixes are the host's objects, all others the engine's.
class IPosition {
public:
    enum class EMethod : int32_t { Unknown = 0, Emulator = 1, Satellite = 3, NetworkCell = 4, NetworkWifi = 5 };

    virtual ~IPosition() = default;
    virtual EMethod GetMethod() const = 0;
    virtual int32_t GetStatus() const = 0;
    virtual bool IsValid() const = 0;
    virtual const IQualifiedCoordinates& GetQualifiedCoordinates() const = 0;

    virtual bool HasCourse() const = 0;
    virtual double GetCourse() const = 0;  // degrees clockwise from north
    virtual bool HasSpeed() const = 0;
    virtual double GetSpeed() const = 0;  // metres per second

    // When the phone took the fix, and the satellites' own time of it.
    virtual const ITime& GetFixTime() const = 0;
    virtual const ITime& GetSatelliteTime() const = 0;
    virtual int32_t GetNumberOfSatellitesUsed() const = 0;
    virtual const IList<ISatelliteInfo>& GetSatellites() const = 0;

    // The place where the vehicle is, when the engine knows it.
    virtual const IAddressInfo* GetAddressInfo() const { return nullptr; }
};

// The host's source of positions, which the engine asks in every frame.
class IPositionSource {
public:
    enum class TStatus : int32_t { Available = 0, NoFix = 1, OutOfService = 2 };

    virtual ~IPositionSource() = default;
    virtual TStatus GetStatus() const = 0;
    virtual int32_t GetUpdateIntervalMs() const = 0;
    virtual const IPosition& GetPosition() = 0;
    virtual const IPosition* GetLastKnownPosition() = 0;
    // Whose course is preferred to that of the last known position.
    virtual const IPosition* GetCoursePosition() { return nullptr; }
    // By how many milliseconds guidance is to be ahead of the fixes.
    virtual int32_t GetLookAheadTime() const { return 0; }
};

class IAccelerationSource {
public:
    virtual ~IAccelerationSource() = default;
    // KNotFound without a new sample.
    virtual EApiResult GetAcceleration(double& x, double& y, double& z, ITime& time) = 0;
};

class IPositionListener {
public:
    virtual ~IPositionListener() = default;
    virtual void PositionInfoUpdated(const IPosition& position, IPositionSource::TStatus status) = 0;
};

class ITravelStatistics {
public:
    virtual ~ITravelStatistics() = default;
    virtual void Reset() = 0;
    virtual double GetAverageSpeed() const = 0;
    virtual double GetMaximumSpeed() const = 0;
    virtual double GetDistance() const = 0;     // metres
    virtual int32_t GetTravelTime() const = 0;  // seconds
};

class IPositionService {
public:
    virtual ~IPositionService() = default;

    // The listener hears of a position when more than the interval has passed since the last one.
    virtual EApiResult AddPositionListener(IPositionListener* listener, int32_t intervalMs) = 0;
    virtual EApiResult RemovePositionListener(IPositionListener* listener) = 0;
    // The shortest interval of all listeners; 0 without any.
    virtual int32_t GetUpdateInterval() const = 0;

    virtual const IPosition& GetPosition() const = 0;
    virtual const IPosition& GetLastValidPosition() const = 0;
    virtual IPositionSource::TStatus GetStatus() const = 0;
    virtual ITravelStatistics& GetMotionStatistics() = 0;

    virtual EApiResult SetAccelerationSource(IAccelerationSource* source) = 0;
    // Detaches the sources.
    virtual void Stop() = 0;
    virtual void Release() = 0;
};

}  // namespace z48Api
