// The services that everyone shares. Each is made when it is first asked for and lives as long as the manager.
#include "Engine/Api/CommandLog.h"
#include "Engine/Api/LocationMessage.h"
#include "Engine/Api/PoiCategoryScheme.h"
#include "Engine/Api/Search.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/StringResources.h"
#include "Engine/Api/WebLocation.h"
#include "Engine/ApiImpl/CommonSettingsImpl.h"
#include "Engine/ApiImpl/CompassService.h"
#include "Engine/ApiImpl/Countries/CountryInfoServiceImpl.h"
#include "Engine/ApiImpl/DebugInfoImpl.h"
#include "Engine/ApiImpl/DmSmsImpl.h"
#include "Engine/ApiImpl/Online/OnlineServicesManager.h"
#include "Engine/ApiImpl/PoiCategorySchemeImpl.h"
#include "Engine/ApiImpl/Route/TripFileService.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesEndpointImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/TextImageRendererImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Engine/Utils/Server/OffboardOwner.h"
#include "Icon/Icon_Service.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/ActiveFiles.h"
#include "WebLBS/WLBS_Service.h"

using namespace z48ApiImpl;

namespace z48Api {

namespace {

constexpr char16_t kReadOnlyIcons[] = u"Data/Res/Icon.db";
constexpr char16_t kUserIcons[] = u"Data/Res/RWIcon.db";

z48PWString GetCardFolder() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    return folder;
}

}  // namespace

ICommonSettings* CServicesManager::GetCommonSettings() {
    return m_engine ? &m_engine->GetCommonSettings() : nullptr;
}
IIconDatabase* CServicesManager::GetIconDatabase() {
    if (!m_iconService) {
        if (const EApiResult code = OpenIconDatabase()) z48GetEngineError().SetCode(code);
    }
    return m_iconService.get();
}
ILandmarkStoreManager* CServicesManager::GetLandmarkStoreManager() {
    return m_jsrServer ? &m_jsrServer->GetClient().GetLandmarkStoreMgr() : nullptr;
}
ILmxConverter* CServicesManager::GetLmxConverter() {
    ILandmarkStoreManager* const stores = GetLandmarkStoreManager();
    return stores ? MakeOnce<CLmxConverter>(m_lmxConverter, stores) : nullptr;
}
ITripFileService* CServicesManager::GetTripFileService() {
    return MakeOnce<CTripFileService>(m_tripFiles);
}
IPoiCategoryScheme* CServicesManager::GetPoiCategoryScheme() {
    return MakeOnce<CPoiCategorySchemeImpl>(m_poiSchemes[0], CPoiCategorySchemeImpl::kSchemeA);
}
IPoiCategoryScheme* CServicesManager::GetPoiCategoryScheme2() {
    return MakeOnce<CPoiCategorySchemeImpl>(m_poiSchemes[1], CPoiCategorySchemeImpl::kSchemeB);
}
void CServicesManager::ResetPoiCategorySchemes() {
    for (const auto& scheme : m_poiSchemes) {
        if (scheme) scheme->Reset();
    }
}
ICompassService* CServicesManager::GetCompassService() {
    return MakeOnce<CCompassService>(m_compassService);
}
ICountryInfoService* CServicesManager::GetCountryInfo() {
    return MakeOnce<CCountryInfoServiceImpl>(m_countryInfo);
}
// One that is being made is not there yet for the engine.
IOnlineServicesManager* CServicesManager::GetOnlineServicesManager() {
    return m_jsrServer ? MakeOnce<COnlineServicesManager>(m_onlineServices, *m_engine) : nullptr;
}
COnlineServicesManager* CServicesManager::FindOnlineServices() const {
    return static_cast<COnlineServicesManager*>(m_onlineServices.get());
}
void CServicesManager::RefreshInstalledItems() {
    if (COnlineServicesManager* const services = FindOnlineServices()) services->RefreshInstalledItems();
}
void CServicesManager::RefreshInstalledItemTexts() {
    if (COnlineServicesManager* const services = FindOnlineServices()) services->RefreshInstalledItemTexts();
}
DM* CServicesManager::GetLocationMessageCodec() {
    return MakeOnce<CDmSmsImpl>(m_messageCodec);
}
ITextImageRenderer* CServicesManager::GetTextRenderer() {
    constexpr auto findFont = []() -> z48PFontRenderer* {
        const CRenderer* renderer = z48GetRenderer();
        return renderer ? renderer->GetFontRenderer() : nullptr;
    };
    return MakeOnce<CTextImageRenderer>(m_textRenderer, findFont);
}

IServicesManager::TSdkVersion CServicesManager::GetSdkVersion() const {
    return {.major = z48GetVersionMajor(),
            .minor = z48GetVersionMinor(),
            .build = z48GetVersionBuild(),
            .revision = z48PSystem::GetBuildTag()};
}

EApiResult CServicesManager::OpenIconDatabase() {
    const z48PWString folder = GetCardFolder();
    z48PWString path = folder + kReadOnlyIcons;
    if (!z48PSystem::FindFirstFile(path)) {
        Z48_LOG(Fatal, "Can't find icon database %s", z48PAString(folder).c_str());
        return KResourceMissing;
    }
    auto icons = std::make_unique<Icon::Service>();
    if (const EApiResult code = icons->OpenReadOnlyResource(path)) {
        Z48_LOG(Fatal, "Can't open RO icon resource");
        return code;
    }
    // Without it new pins have no pictures of their own, and that is all.
    if (!icons->RegisterIconResource(folder + kUserIcons)) Z48_LOG(Error, "Fail to register RW icon resource");
    m_iconService = std::move(icons);
    z48SetIconService(m_iconService.get());
    return KNoError;
}

// The pointer must be of the very type that the extension's id stands for.
void* CServicesManager::GetExtension(int32_t id) {
    switch (id) {
        case IStringResources::kExtensionId:
            return static_cast<IStringResources*>(z48GetStringResourceManager());
        case IServicesEndpoint::kExtensionId:
            return MakeOnce<CServicesEndpointImpl>(m_servicesEndpoint);
        case IStepSearch::kExtensionId: {
            CGeocodingService* const geocoding = m_jsrServer ? m_jsrServer->GetClient().GetGeocodingService() : nullptr;
            return geocoding ? static_cast<IStepSearch*>(&geocoding->GetSearch()) : nullptr;
        }
        case IDebugInfo::kExtensionId:
            return MakeOnce<CDebugInfoImpl>(m_debugInfo);
        case DM::kExtensionId:
            return GetLocationMessageCodec();
        case IFrameRecorderSettings::kExtensionId:
            return m_engine ? static_cast<IFrameRecorderSettings*>(&m_engine->GetCommonSettings()) : nullptr;
        case IWLBSService::kExtensionId:
            return MakeOnce<CWLBSService>(m_webLocation, *this);
        case IPoiCategoryScheme::kExtensionId:
            return static_cast<IPoiCategoryScheme*>(
                MakeOnce<CPoiCategorySchemeImpl>(m_poiSchemes[2], CPoiCategorySchemeImpl::kSchemeC));
        default:
            return nullptr;
    }
}

TServerEndpoint CServicesManager::GetServerEndpoint() {
    if (!MakeOnce<CServicesEndpointImpl>(m_servicesEndpoint)) return {};
    const auto& endpoint = static_cast<const CServicesEndpointImpl&>(*m_servicesEndpoint);
    return {z48PWString(endpoint.GetServerAddress().GetData()), endpoint.IsExplicitServerAddress(),
            endpoint.GetConnectionBroker()};
}

void CServicesManager::SetSuspended(bool suspended) {
    if (!m_engine) return;
    if (suspended) {
        if (m_engine->ReleaseFonts() || CEngine::AnyResourcePresent()) m_engine->StopAutoUpdateMode();
        z48Platform::SuspendActiveFiles();
    } else {
        z48PTryStep([this] { TakeCardBack(); });
        // What was asked for in vain meanwhile, down to the name of a street, is loaded anew as after refused memory.
        m_engine->OnMemoryRefused();
        m_engine->RestoreFonts();
        m_engine->GetSceneMgr().GetWorldMap().GetSatelliteData().OnCardReturned();
        m_engine->StartAutoUpdateMode();
    }
}

// Nothing that is in memory of one card may be written to another.
void CServicesManager::TakeCardBack() {
    CLandmarkStoreMgr* const stores = m_jsrServer ? &m_jsrServer->GetClient().GetLandmarkStoreMgr() : nullptr;
    if (!z48Platform::NoticeOtherCard()) {
        if (stores) stores->SaveLandmarkStores();
        return;
    }
    Z48_LOG(Info, "Another storage card");
    if (m_iconService) m_iconService->Reopen(GetCardFolder() + kReadOnlyIcons);
    if (stores) stores->ReloadLandmarkStores();
    m_engine->GetSceneMgr().GetMaps().GetList()->Reload(false);
    RefreshInstalledItems();
}

}  // namespace z48Api
