// The engine's online services, each of which is also the list of its installed content.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"

namespace z48Api {

class ITravelGuideService : public IExtrasList {
public:
    // KNoError while the listener's operation runs.
    virtual EApiResult CheckRunning(IProgressListener* listener) const = 0;
    virtual EApiResult DeleteGuide() = 0;
    // The document to start with.
    virtual const IString& GetGuidePath() = 0;
};

// Brings safety cameras up to date, one after the other.
class IContentDownloadService : public IExtrasList {
public:
    virtual EApiResult DownloadAll(IProgressListener* listener) = 0;
    virtual EApiResult DownloadAtPosition(const ICoordinates& position, IProgressListener* listener) = 0;
    virtual IExtrasItem* FindItemAtPosition(const ICoordinates& position) = 0;
    virtual EApiResult Cancel() = 0;
};

// Makes each service when it is first asked for. A getter answers null only when memory runs out.
class IOnlineServicesManager {
public:
    virtual ~IOnlineServicesManager() = default;
    virtual IContentStore& GetStoreSessionInterface() = 0;

    virtual IContentDownloadService* GetContentDownloadService() = 0;  // ESafetyCamera
    virtual ITravelGuideService* GetTravelGuideService() = 0;          // ETravelGuide
    virtual ITraffic* GetTrafficService() = 0;                         // ETraffic
    virtual IWeatherService* GetWeatherService() = 0;                  // EWeather
    // Any of them as a list. Without create, null when it has not been made yet.
    virtual IExtrasList* GetService(EExtrasType type, bool create) = 0;

    // Null when it is not on the device.
    virtual IExtrasItem* GetInstalledItem(int64_t id) = 0;
    virtual EApiResult AddInstalledItemFromFile(const IString& path) = 0;
};

}  // namespace z48Api
