// The engine as its host and its other parts see it: what stands behind IServicesManager.
//
// It starts the engine, keeps the services that everyone shares and makes the objects of the API. What Produce makes
// stands in sources of its own, one for each family; the shared services are in SharedServices.cpp.
#pragma once

#include <atomic>
#include <memory>

#include "Engine/Api/ServicesManager.h"
#include "Engine/ApiImpl/EngineOptionsImpl.h"
#include "Engine/ApiImpl/ValueFormatterImpl.h"
#include "Engine/Managers/EngineOwner.h"

class CJSRServer;

namespace z48ApiImpl {
class COnlineServicesManager;
class CPlatformCallbacksImpl;
class CPoiCategorySchemeImpl;
}  // namespace z48ApiImpl

namespace z48Api {

class IDebugInfo;
class IServicesEndpoint;
class IWLBSService;
namespace Icon {
class Service;
}

class CServicesManager final : public z48PHeapObject, public IServicesManager, private IEngineOwner {
public:
    // While a start goes on in the background the engine belongs to the thread that starts it.
    enum class EInitState : int32_t { Stopped, Starting, Ready };

    explicit CServicesManager(const TStartOptions& options);
    // Waits for a start that still goes on. Its listener hears that it has failed.
    ~CServicesManager() override;

    // Starts the engine, or begins to when that happens in the background.
    EApiResult StartInit();
    EInitState GetInitState() const { return m_initState; }
    bool IsAsynchronous() const { return m_isAsynchronous; }

    TDataSavePolicy GetDataSavePolicy() const { return m_savePolicy; }
    int32_t GetOwnerTag() const { return m_ownerTag; }

    // Null until the start has made them.
    CEngine* GetEngine() const { return m_engine.get(); }
    CJSRServer* GetJSRServer() const { return m_jsrServer.get(); }

    // ProduceValues.cpp
    EApiResult Produce(IString*& object) override;
    EApiResult Produce(ITime*& object) override;
    EApiResult Produce(ICoordinates*& object) override;
    EApiResult Produce(IQualifiedCoordinates*& object) override;
    EApiResult Produce(ICircleGeographicArea*& object) override;
    EApiResult Produce(IPolygonGeographicArea*& object) override;
    EApiResult Produce(IRectangleGeographicArea*& object) override;
    EApiResult Produce(ILanguageCode*& object) override;
    EApiResult Produce(IAdminArea*& object) override;
    EApiResult Produce(IAdminArea*& object, const ILanguageCode& country) override;
    EApiResult Produce(ITextFilter*& object) override;
    EApiResult Produce(IVolumeSettings*& object) override;
    EApiResult Produce(ISatelliteInfo*& object) override;
    EApiResult Produce(IByteBuffer*& object) override;
    EApiResult Produce(z48PListenerRelay*& object) override;
    EApiResult Produce(IList<uint32_t>*& object) override;
    EApiResult Produce(IList<IString>*& object) override;
    EApiResult Produce(IList<ICoordinates>*& object) override;
    EApiResult Produce(IList<ICircleGeographicArea>*& object) override;
    EApiResult Produce(IList<IPolygonGeographicArea>*& object) override;
    EApiResult Produce(IList<IRectangleGeographicArea>*& object) override;
    EApiResult Produce(IList<ISatelliteInfo>*& object) override;
    EApiResult Produce(IAdminAreaList*& object) override;

    // ProducePlaces.cpp
    EApiResult Produce(ILandmark*& object) override;
    EApiResult Produce(ILandmarkCategory*& object) override;
    EApiResult Produce(IAddressInfo*& object) override;
    EApiResult Produce(IContactInfo*& object) override;
    EApiResult Produce(IIcon*& object) override;
    EApiResult Produce(IIcon*& object, const IString& path) override;
    EApiResult Produce(IRecentLandmarkList*& object, const IString& path) override;
    EApiResult Produce(IList<ILandmarkCategory>*& object) override;
    EApiResult Produce(ILandmarkList*& object) override;
    EApiResult Produce(ISearchPreferences*& preferences) override;

    // ProduceRoutes.cpp
    EApiResult Produce(IRoute*& object) override;
    EApiResult Produce(IRouteSegment*& object) override;
    EApiResult Produce(IRouteInstruction*& object) override;
    EApiResult Produce(IRoutePreferences*& object) override;
    EApiResult Produce(IRoutesFolder*& object, const IString& path, bool create) override;
    EApiResult Produce(IPath*& object, const IList<ICoordinates>& points, const ILandmarkList* waypoints) override;
    EApiResult Produce(IPath*& object, IPositionStream* track) override;
    EApiResult Produce(IPositionStream*& object, const IString& path) override;
    EApiResult Produce(ITimeInterval*& object, IPositionStream* track) override;
    EApiResult Produce(IRouteList*& object) override;
    EApiResult Produce(IList<IRouteSegment>*& object) override;
    EApiResult Produce(IList<IRouteInstruction>*& object) override;

    // ProduceServices.cpp
    EApiResult Produce(IExtrasParams*& object) override;
    EApiResult Produce(IContentStoreItem*& object) override;
    EApiResult Produce(IEngineLock*& object) override;
    EApiResult Produce(IMapService*& service, IMapServiceListener* listener) override;
    EApiResult Produce(IAlarmService*& service) override;
    EApiResult Produce(IMapDownloaderService*& service) override;
    EApiResult Produce(IContentStore*& service) override;
    EApiResult Produce(ISoundPlayingService*& service) override;
    EApiResult Produce(ISoundPlayer*& player) override;
    EApiResult Produce(ISettingsService*& service, const IString* path) override;
    EApiResult Produce(IRouteService*& service) override;
    EApiResult Produce(INavigationService*& service) override;
    EApiResult Produce(ISimulationService*& service) override;
    EApiResult Produce(ISearchService*& service) override;
    EApiResult Produce(IAddressSearch*& service) override;
    EApiResult Produce(IPositionService*& service, IPositionSource* source) override;

    // SharedServices.cpp
    ICommonSettings* GetCommonSettings() override;
    IIconDatabase* GetIconDatabase() override;
    ILandmarkStoreManager* GetLandmarkStoreManager() override;
    ILmxConverter* GetLmxConverter() override;
    ITripFileService* GetTripFileService() override;
    IPoiCategoryScheme* GetPoiCategoryScheme() override;
    IPoiCategoryScheme* GetPoiCategoryScheme2() override;
    ICompassService* GetCompassService() override;
    ICountryInfoService* GetCountryInfo() override;
    IOnlineServicesManager* GetOnlineServicesManager() override;
    DM* GetLocationMessageCodec() override;
    ITextImageRenderer* GetTextRenderer() override;
    IValueFormatter* GetValueFormatter() override { return &m_formatter; }
    z48ApiImpl::CEngineOptionsImpl* GetEngineOptions() override { return &m_engineOptions; }
    // Their names are in the user's language, which has changed.
    void ResetPoiCategorySchemes();
    void RefreshInstalledItemTexts();
    TSdkVersion GetSdkVersion() const override;
    void* GetExtension(int32_t id) override;

    void SetSuspended(bool suspended) override;

    void SetHostObject(void* object) override { m_hostObject = object; }
    void* GetHostObject() const override { return m_hostObject; }

private:
    class CInitThread;

    // For the engine
    std::unique_ptr<IEngineSettings> CreateSettings(CEngine& engine) override;
    void SetProgress(int32_t percent) override;
    bool IsReady() const override { return m_initState == EInitState::Ready; }
    IEngineServices* GetServices() const override;
    void RefreshInstalledItems() override;
    TServerEndpoint GetServerEndpoint() override;
    z48PAString GetWebServiceUrl(z48PATextRef path) override;
    bool SavesOnCard() const override;
    bool TrustsGraphicsLibrary() const override { return m_trustsGraphicsLibrary; }
    bool DoSurfacesKeepFrames() const override;

    EApiResult RunInit();
    EApiResult InitInstance();
    // Its steps
    EApiResult CheckResources();
    EApiResult CreateIconDatabase();
    EApiResult CreateCompassService();
    EApiResult CreateEngine();
    EApiResult CreateJSRServer();

    EApiResult OpenIconDatabase();                                   // SharedServices.cpp
    void TakeCardBack();                                             // SharedServices.cpp
    z48ApiImpl::COnlineServicesManager* FindOnlineServices() const;  // null before anybody has asked for them

    IProgressListener* const m_listener;
    const bool m_isAsynchronous;
    const TDataSavePolicy m_savePolicy;
    const int32_t m_ownerTag;
    const bool m_trustsGraphicsLibrary;

    std::atomic<EInitState> m_initState = EInitState::Stopped;
    std::atomic<int32_t> m_progress = 0;
    std::atomic<bool> m_isEnding = false;
    void* m_hostObject = nullptr;
    z48ApiImpl::CValueFormatterImpl m_formatter{*this};
    z48ApiImpl::CEngineOptionsImpl m_engineOptions;

    // They go from the last to the first.
    std::unique_ptr<ILmxConverter> m_lmxConverter;
    std::unique_ptr<IServicesEndpoint> m_servicesEndpoint;
    std::unique_ptr<DM> m_messageCodec;
    std::unique_ptr<IDebugInfo> m_debugInfo;
    std::unique_ptr<z48ApiImpl::CPoiCategorySchemeImpl> m_poiSchemes[3];
    std::unique_ptr<ITripFileService> m_tripFiles;
    std::unique_ptr<ICompassService> m_compassService;
    std::unique_ptr<ICountryInfoService> m_countryInfo;
    std::unique_ptr<ITextImageRenderer> m_textRenderer;
    std::unique_ptr<CJSRServer> m_jsrServer;
    std::unique_ptr<IOnlineServicesManager> m_onlineServices;
    std::unique_ptr<z48ApiImpl::CPlatformCallbacksImpl> m_platformCallbacks;
    std::unique_ptr<CEngine> m_engine;
    std::unique_ptr<Icon::Service> m_iconService;
    std::unique_ptr<CInitThread> m_initThread;  // of an asynchronous start
    std::unique_ptr<IWLBSService> m_webLocation;
};

}  // namespace z48Api
