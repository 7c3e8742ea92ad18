// Weather at the places of the user.
//
// Values come in the units of the common settings; one that the server has not told answers KNotFound. While an update
// runs the values change under the service's lock.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"

class z48PMutex;

namespace z48Api {

class IWeatherConditions {
public:
    virtual ~IWeatherConditions() = default;
    virtual EApiResult GetIcon(int32_t& icon) const = 0;
    virtual EApiResult GetTemperature(double& degrees) const = 0;
    virtual EApiResult GetComfortTemperature(double& degrees) const = 0;  // as it feels
    virtual EApiResult GetDewPoint(double& degrees) const = 0;
    virtual EApiResult GetWindDirection(int32_t& degrees) const = 0;
    virtual EApiResult GetWindSpeed(double& speed) const = 0;
    virtual EApiResult GetHumidity(double& percent) const = 0;
    virtual EApiResult GetVisibility(double& distance) const = 0;
    virtual const ITime& GetTime() const = 0;
};

class IWeatherCurrent : public IWeatherConditions {
public:
    enum class ETendency : int32_t { Steady = 0, Falling = 1, Rising = 2 };

    virtual const IString& GetCityName() const = 0;
    virtual EApiResult GetPressure(double& pressure) const = 0;
    virtual EApiResult GetPressureTendency(ETendency& tendency) const = 0;
};

// Of a day, a night or an hour. Its time is that of the last update.
class IWeatherForecast : public IWeatherConditions {
public:
    virtual const ITime& GetDate() const = 0;
    virtual EApiResult GetHighTemperature(double& degrees) const = 0;
    virtual EApiResult GetLowTemperature(double& degrees) const = 0;
    virtual EApiResult GetPrecipitation(double& amount) const = 0;
    virtual EApiResult GetPrecipitationProbability(double& percent) const = 0;
    virtual EApiResult GetUvIndex(int32_t& index) const = 0;
};

class IWeatherLocation {
public:
    virtual ~IWeatherLocation() = default;
    virtual void Assign(const ILandmark& place) = 0;
    // These are null for what is not known.
    virtual const IWeatherCurrent* GetCurrent() const = 0;
    virtual int32_t GetDayCount() const = 0;
    virtual const IWeatherForecast* GetDay(int32_t day, bool daylight) const = 0;
    virtual int32_t GetHourCount(int32_t day) const = 0;
    virtual const IWeatherForecast* GetHour(int32_t day, int32_t index) const = 0;
    virtual void Release() = 0;
};

// The places whose weather is kept up to date.
class IWeatherLocationList {
public:
    virtual ~IWeatherLocationList() = default;
    virtual ILandmarkList& GetLandmarks() = 0;
    virtual IWeatherLocation* GetLocation(int32_t index) = 0;
    virtual EApiResult Load(const IString& path) = 0;
    virtual EApiResult Save(const IString& path) = 0;
};

class IWeatherService : public IExtrasList {
public:
    virtual IWeatherLocationList& GetLocationList() = 0;

    virtual EApiResult Update(IProgressListener* listener) = 0;
    // The new location belongs to the caller, who keeps it until the listener has been told the end.
    virtual EApiResult UpdateAt(IWeatherLocation*& location, const ICoordinates& position,
                                IProgressListener* listener) = 0;
    virtual EApiResult Cancel(IProgressListener* listener) = 0;
    virtual EApiResult SetAutoUpdate(bool on, IProgressListener* listener) = 0;
    virtual bool IsAutoUpdate() const = 0;
    // Seconds, 600 to 2592000.
    virtual EApiResult SetUpdatePeriod(int32_t seconds) = 0;
    virtual int32_t GetUpdatePeriod() const = 0;
    virtual const ITime& GetLastRequestTime() const = 0;

    virtual z48PMutex& GetLock() = 0;

    // Of the map server, from which no weather comes: always 0.
    virtual const ITransferStatistics& GetTransferStatistics() const = 0;
};

}  // namespace z48Api
