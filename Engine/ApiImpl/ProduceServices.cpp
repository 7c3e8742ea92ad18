// What Produce makes of services. Each caller gets one of his own, or a way to the one that all share.
#include "Engine/Api/OnlineServices.h"
#include "Engine/ApiImpl/EngineLockImpl.h"
#include "Engine/ApiImpl/MapDownloaderServiceImpl.h"
#include "Engine/ApiImpl/Online/SharedContentStore.h"
#include "Engine/ApiImpl/Position/PositionService.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/SettingsService.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/ExtrasParamsImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/JSR293/Alarms/AlarmService.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Sound/SoundPlayer.h"
#include "Sound/Sound_Service.h"

using namespace z48ApiImpl;

namespace z48Api {

namespace {

// Serves each interface that the one search object of the geocoding service can be converted to.
// The two failures are told apart: without a server the code is KNotAvailable, with a server that
// gives no geocoding service it is KOutOfMemory. In both cases service is null.
template <class Interface>
EApiResult GetSearchService(CJSRServer* server, Interface*& service) {
    CGeocodingService* const geocoding = server ? server->GetClient().GetGeocodingService() : nullptr;
    service = geocoding ? &geocoding->GetSearch() : nullptr;
    if (service) return KNoError;
    return server ? KOutOfMemory : KNotAvailable;
}

// The same for the guidance object of the navigation service, which stands behind both
// INavigationService and ISimulationService. The codes follow the same rule as in
// GetSearchService.
template <class Interface>
EApiResult GetGuidance(CJSRServer* server, Interface*& service) {
    CNavigationService* const navigation = server ? server->GetClient().GetNavigationService(true) : nullptr;
    service = navigation ? &navigation->GetGuidance() : nullptr;
    if (service) return KNoError;
    return server ? KOutOfMemory : KNotAvailable;
}

}  // namespace

// This one and the next two need neither server nor engine, so they work before either is there.
EApiResult CServicesManager::Produce(IContentStoreItem*& object) {
    return Make<CContentStoreItem>(object);
}

EApiResult CServicesManager::Produce(IExtrasParams*& object) {
    return Make<CExtrasParamsImpl>(object);
}
EApiResult CServicesManager::Produce(IEngineLock*& object) {
    return Make<CEngineLockImpl>(object);
}
EApiResult CServicesManager::Produce(IMapService*& service, IMapServiceListener* listener) {
    service = m_jsrServer ? m_jsrServer->GetClient().CreateMapService(listener) : nullptr;
    if (service) return KNoError;
    // Unlike the other services, the reason for a failure is taken from the engine error, so
    // nothing that might change that error may come between CreateMapService and this line.
    return m_jsrServer ? static_cast<EApiResult>(z48GetEngineError().GetCode()) : KNotAvailable;
}
EApiResult CServicesManager::Produce(IAlarmService*& service) {
    service = m_jsrServer ? m_jsrServer->GetClient().GetAlarmServices().Create() : nullptr;
    if (service) return KNoError;
    return m_jsrServer ? KOutOfMemory : KNotAvailable;
}
EApiResult CServicesManager::Produce(IMapDownloaderService*& service) {
    service = nullptr;
    // Depends on the engine and not on the server: the service is built with a reference to the
    // engine, which therefore has to be there.
    return m_engine ? Make<CMapDownloaderServiceImpl>(service, *m_engine) : KNotAvailable;
}
EApiResult CServicesManager::Produce(IContentStore*& service) {
    service = nullptr;
    IOnlineServicesManager* const services = GetOnlineServicesManager();
    // Each caller gets a store object of his own, built on the session interface of the one online
    // services manager. Only when there is no manager does the server decide which code is
    // returned.
    if (services) return Make<CSharedContentStore>(service, services->GetStoreSessionInterface());
    return m_jsrServer ? KOutOfMemory : KNotAvailable;
}
EApiResult CServicesManager::Produce(ISoundPlayingService*& service) {
    return Make<CSoundService>(service);
}
EApiResult CServicesManager::Produce(ISoundPlayer*& player) {
    return Make<CSoundPlayer>(player);
}
// The path is handed on as it is, null included.
EApiResult CServicesManager::Produce(ISettingsService*& service, const IString* path) {
    return Make<CSettingsService>(service, path);
}
EApiResult CServicesManager::Produce(IRouteService*& service) {
    // The navigation service itself is the route service here; the guidance object within it is
    // what the next two overloads give.
    service = m_jsrServer ? m_jsrServer->GetClient().GetNavigationService(true) : nullptr;
    if (service) return KNoError;
    return m_jsrServer ? KOutOfMemory : KNotAvailable;
}
EApiResult CServicesManager::Produce(INavigationService*& service) {
    return GetGuidance(m_jsrServer.get(), service);
}
EApiResult CServicesManager::Produce(ISimulationService*& service) {
    return GetGuidance(m_jsrServer.get(), service);
}
EApiResult CServicesManager::Produce(ISearchService*& service) {
    return GetSearchService(m_jsrServer.get(), service);
}
EApiResult CServicesManager::Produce(IAddressSearch*& service) {
    return GetSearchService(m_jsrServer.get(), service);
}
EApiResult CServicesManager::Produce(IPositionService*& service, IPositionSource* source) {
    // Kept by its own class, since the source is set through it after service has been filled.
    CPositionService* const positions = m_jsrServer ? m_jsrServer->GetClient().GetPositionService(true) : nullptr;
    service = positions;
    if (!positions) return m_jsrServer ? KOutOfMemory : KNotAvailable;
    // The source is handed on at each successful call, null included, so a call without one isn't
    // the same as leaving the present source alone.
    positions->SetPositionSource(source);
    return KNoError;
}

}  // namespace z48Api
