// Traffic messages from the server.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"

namespace z48Api {

// Values outside their range are limited to it.
class ITrafficPreferences {
public:
    virtual ~ITrafficPreferences() = default;
    virtual int32_t GetRadius() const = 0;  // metres, 1000 to 1000000
    virtual void SetRadius(int32_t metres) = 0;
    virtual int32_t GetUpdateInterval() const = 0;  // seconds, 600 to 2592000
    virtual void SetUpdateInterval(int32_t seconds) = 0;
};

class ITraffic : public IExtrasList {
public:
    virtual ITrafficPreferences& GetPreferences() = 0;

    virtual EApiResult UpdateAroundPosition(const ICoordinates& position, IProgressListener* listener) = 0;
    virtual EApiResult Cancel() = 0;
    // Around the vehicle. The listener hears of each update.
    virtual EApiResult SetAutomaticUpdate(bool on, IProgressListener* listener) = 0;
    virtual bool IsAutomaticUpdate() const = 0;

    // The events as they are now: name, description and time of each. The list is the service's own.
    virtual const ILandmarkList* GetTrafficEvents() = 0;
    virtual const ITransferStatistics& GetTransferStatistics() const = 0;
};

}  // namespace z48Api
