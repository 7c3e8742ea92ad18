// The way into the engine: starts and ends it, makes every object of the API and hands out its services.
//
//     IServicesManager::TStartOptions options;
//     options.timerService = &timer;
//     options.phonePath = &folder;
//     if (EApiResult code = IServicesManager::CreateServicesManager(options)) return code;
//
// All calls belong on the thread that created the manager, the engine thread. Another thread needs an IEngineLock.
#pragma once

#include <cstdint>

#include "Engine/Api/Extensible.h"
#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

class z48PListenerRelay;

namespace z48Api {

class DM;

// Its extensions are IStepSearch, IDebugInfo, DM, IFrameRecorderSettings, IStringResources, IServicesEndpoint,
// IWLBSService and the third IPoiCategoryScheme.
class IServicesManager : public IExtensible {
public:
    using TDataSavePolicy = z48Api::TDataSavePolicy;

    // The objects must live until the engine has ended; the texts are copied.
    struct TStartOptions {
        ITimerService* timerService = nullptr;
        IApiCallLogger* logger = nullptr;

        // At least one of the two storage folders.
        const IString* phonePath = nullptr;
        const IString* cardPath = nullptr;
        TDataSavePolicy savePolicy = TDataSavePolicy::Primary;

        // At least 12 characters, or null.
        const IString* deviceId = nullptr;
        // The edition in the low half, its variant in the high one.
        uint32_t appVariant = 0;
        // Of the landmark stores that this host makes and sees.
        int32_t ownerTag = 0;
        // Trusts the graphics library: borders and streams are its lines, and it keeps the copy of a still view.
        bool plainLines = false;

        // Starts on a thread of its own while the listener hears how far it is.
        bool asynchronous = false;
        IProgressListener* listener = nullptr;
    };

    // There is one engine: when it runs already, it goes on with the new paths.
    static EApiResult CreateServicesManager(const TStartOptions& options);
    // Null before the start and after the end. While an asynchronous start goes on, the engine thread waits for it or
    // gets null.
    static IServicesManager* ServicesManager(bool wait);
    // Ends a start that still goes on, too; its listener hears KFailed. Not to be called while the engine calls the
    // host. All that was produced has to be released before: nothing may be afterwards.
    static void ReleaseServicesManager();

    // What Produce makes belongs to the caller, who gives it back with Release. When it fails, the pointer is null. A
    // null pointer needs no release.
    template <class T>
    static void Release(T* object);

    // Values
    virtual EApiResult Produce(IString*& object) = 0;
    virtual EApiResult Produce(ITime*& object) = 0;
    virtual EApiResult Produce(ICoordinates*& object) = 0;
    virtual EApiResult Produce(IQualifiedCoordinates*& object) = 0;
    virtual EApiResult Produce(ICircleGeographicArea*& object) = 0;
    virtual EApiResult Produce(IPolygonGeographicArea*& object) = 0;
    virtual EApiResult Produce(IRectangleGeographicArea*& object) = 0;
    virtual EApiResult Produce(ILanguageCode*& object) = 0;
    virtual EApiResult Produce(IAdminArea*& object) = 0;
    virtual EApiResult Produce(IAdminArea*& object, const ILanguageCode& country) = 0;
    virtual EApiResult Produce(ITextFilter*& object) = 0;
    virtual EApiResult Produce(IVolumeSettings*& object) = 0;
    virtual EApiResult Produce(ISatelliteInfo*& object) = 0;
    virtual EApiResult Produce(IExtrasParams*& object) = 0;
    virtual EApiResult Produce(IContentStoreItem*& object) = 0;
    virtual EApiResult Produce(IByteBuffer*& object) = 0;
    virtual EApiResult Produce(IEngineLock*& object) = 0;
    // Hands the ticks of a source on (Platform/Core/ListenerRelay.h).
    virtual EApiResult Produce(z48PListenerRelay*& object) = 0;

    // Places, and icons: an empty one, or that of an image file.
    virtual EApiResult Produce(ILandmark*& object) = 0;
    virtual EApiResult Produce(ILandmarkCategory*& object) = 0;
    virtual EApiResult Produce(IAddressInfo*& object) = 0;
    virtual EApiResult Produce(IContactInfo*& object) = 0;
    virtual EApiResult Produce(IIcon*& object) = 0;
    virtual EApiResult Produce(IIcon*& object, const IString& path) = 0;
    virtual EApiResult Produce(IRecentLandmarkList*& object, const IString& path) = 0;

    // Routes. A path comes from coordinates and perhaps its waypoints, or from a recorded track.
    virtual EApiResult Produce(IRoute*& object) = 0;
    virtual EApiResult Produce(IRouteSegment*& object) = 0;
    virtual EApiResult Produce(IRouteInstruction*& object) = 0;
    virtual EApiResult Produce(IRoutePreferences*& object) = 0;
    virtual EApiResult Produce(IRoutesFolder*& object, const IString& path, bool create) = 0;
    virtual EApiResult Produce(IPath*& object, const IList<ICoordinates>& points, const ILandmarkList* waypoints) = 0;
    virtual EApiResult Produce(IPath*& object, IPositionStream* track) = 0;
    virtual EApiResult Produce(IPositionStream*& object, const IString& path) = 0;
    virtual EApiResult Produce(ITimeInterval*& object, IPositionStream* track) = 0;

    // Lists
    virtual EApiResult Produce(IList<uint32_t>*& object) = 0;
    virtual EApiResult Produce(IList<IString>*& object) = 0;
    virtual EApiResult Produce(IList<ICoordinates>*& object) = 0;
    virtual EApiResult Produce(IList<ICircleGeographicArea>*& object) = 0;
    virtual EApiResult Produce(IList<IPolygonGeographicArea>*& object) = 0;
    virtual EApiResult Produce(IList<IRectangleGeographicArea>*& object) = 0;
    virtual EApiResult Produce(IList<ISatelliteInfo>*& object) = 0;
    virtual EApiResult Produce(IList<ILandmarkCategory>*& object) = 0;
    virtual EApiResult Produce(ILandmarkList*& object) = 0;
    virtual EApiResult Produce(IAdminAreaList*& object) = 0;
    virtual EApiResult Produce(IRouteList*& object) = 0;
    virtual EApiResult Produce(IList<IRouteSegment>*& object) = 0;
    virtual EApiResult Produce(IList<IRouteInstruction>*& object) = 0;

    // Services of their own for each caller. The settings are a file, by default the engine's own.
    virtual EApiResult Produce(IMapService*& service, IMapServiceListener* listener) = 0;
    virtual EApiResult Produce(IAlarmService*& service) = 0;
    virtual EApiResult Produce(IMapDownloaderService*& service) = 0;
    virtual EApiResult Produce(IContentStore*& service) = 0;
    virtual EApiResult Produce(ISoundPlayingService*& service) = 0;
    virtual EApiResult Produce(ISoundPlayer*& player) = 0;
    virtual EApiResult Produce(ISearchPreferences*& preferences) = 0;
    virtual EApiResult Produce(ISettingsService*& service, const IString* path) = 0;

    // Services that everyone shares. The position source replaces the present one, unless it is null.
    virtual EApiResult Produce(IRouteService*& service) = 0;
    virtual EApiResult Produce(INavigationService*& service) = 0;
    virtual EApiResult Produce(ISimulationService*& service) = 0;
    virtual EApiResult Produce(ISearchService*& service) = 0;
    virtual EApiResult Produce(IAddressSearch*& service) = 0;
    virtual EApiResult Produce(IPositionService*& service, IPositionSource* source) = 0;

    // The manager keeps what these hand out, until it ends. Null when making it failed.
    virtual ICommonSettings* GetCommonSettings() = 0;
    virtual IIconDatabase* GetIconDatabase() = 0;
    virtual ILandmarkStoreManager* GetLandmarkStoreManager() = 0;
    virtual ILmxConverter* GetLmxConverter() = 0;
    virtual ITripFileService* GetTripFileService() = 0;
    virtual IPoiCategoryScheme* GetPoiCategoryScheme() = 0;
    virtual IPoiCategoryScheme* GetPoiCategoryScheme2() = 0;
    virtual ICompassService* GetCompassService() = 0;
    virtual ICountryInfoService* GetCountryInfo() = 0;
    virtual IOnlineServicesManager* GetOnlineServicesManager() = 0;
    virtual DM* GetLocationMessageCodec() = 0;
    virtual ITextImageRenderer* GetTextRenderer() = 0;
    virtual IValueFormatter* GetValueFormatter() = 0;
    virtual IEngineOptions* GetEngineOptions() = 0;

    struct TSdkVersion {
        uint8_t major = 0;
        uint8_t minor = 0;
        uint8_t build = 0;
        const char* revision = nullptr;
    };
    virtual TSdkVersion GetSdkVersion() const = 0;

    // While the storage card is away: the engine stands still and has closed its files there.
    virtual void SetSuspended(bool suspended) = 0;

    // Whatever the host wants to find here again.
    virtual void SetHostObject(void* object) = 0;
    virtual void* GetHostObject() const = 0;
};

template <class T>
void IServicesManager::Release(T* object) {
    static_assert(sizeof(T) > 0, "include the header of the object that is released");
    if constexpr (requires { object->Release(); }) {
        if (object) object->Release();
    } else {
        delete object;
    }
}

}  // namespace z48Api
