/*
 * Joins the online services and the content store to the engine. A service is looked up by its
 * type in m_services and made on demand; the store reports items that come and go, and these are
 * passed to the service of their type if it exists. In the other direction the store and the
 * services reach the engine through this class, which tests files before use, reloads maps, finds
 * camera datasets and moves files. The services refer to the store and its items, so the store
 * must outlive them.
 */
#include "Engine/ApiImpl/Online/OnlineServicesManager.h"

#include <utility>

#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/Api/Weather.h"
#include "Engine/ApiImpl/Online/TrafficOnlineService.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesEndpointImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Weather/WeatherService.h"
#include "Engine/Extras/ContentDownloadService.h"
#include "Engine/Extras/TravelGuideService.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Layers/ColorScheme.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Data/InstalledRegion.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Engine/QTMap/QTMapLoader.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "Sound/Sound_BundleFile.h"

using namespace z48Api;

namespace z48ApiImpl {

COnlineServicesManager::COnlineServicesManager(CEngine& engine) : m_engine(engine), m_store(*this) {
    // m_store is constructed before m_services, so its constructor must not lead back to the
    // services. By the time of Init all members exist.
    m_store.Init();
}

// --- The services

IOnlineService* COnlineServicesManager::FindService(EExtrasType type) const {
    const auto found = m_services.find(type);
    return found == m_services.end() ? nullptr : found->second.get();
}

std::unique_ptr<IOnlineService> COnlineServicesManager::MakeService(EExtrasType type) {
    switch (type) {
        case ESafetyCamera:
            return std::make_unique<CContentDownloadService>(GetEngine(), m_store);
        case ETravelGuide:
            return std::make_unique<CTravelGuideService>(m_store.GetItems());
        case ETraffic:
            return std::make_unique<CTrafficOnlineService>(m_engine,
                                                           z48GetJSRServer()->GetClient().GetLandmarkStoreMgr());
        case EWeather:
            return std::make_unique<CWeatherService>(GetEngine());
        default:
            return std::make_unique<COnlineService<>>();
    }
}

IExtrasList* COnlineServicesManager::GetService(EExtrasType type, bool create) try {
    // A service that exists is returned even when create is false; that flag and the range of
    // types matter only for making a new one.
    if (IOnlineService* const service = FindService(type)) return &service->GetList();
    if (!create || type < ERoadMap || type > EAll) return nullptr;
    std::unique_ptr<IOnlineService> service = MakeService(type);
    IExtrasList& list = service->GetList();
    // The service must be in the map before the items are registered, because OnItemAdded finds it
    // there. The list taken above stays valid, since moving the pointer does not move the service.
    m_services[type] = std::move(service);
    m_store.GetItems().RegisterItemsOfType(type);
    return &list;
} catch (const std::bad_alloc&) {
    // Does nothing if the service never got into the map. The next call makes it afresh.
    m_services.erase(type);  // it may lack some of its items
    return nullptr;
}

// The cast is unchecked: it holds only as long as MakeService makes, for this type, a service that
// implements Interface. A null from GetService stays null.
template <class Interface>
Interface* COnlineServicesManager::GetAs(EExtrasType type) {
    return static_cast<Interface*>(GetService(type, true));
}

// Kept under the type of the safety cameras, so GetService(ESafetyCamera) gives the same object.
// Like the three getters below, it returns null when memory runs out.
IContentDownloadService* COnlineServicesManager::GetContentDownloadService() {
    return GetAs<IContentDownloadService>(ESafetyCamera);
}
ITravelGuideService* COnlineServicesManager::GetTravelGuideService() {
    return GetAs<ITravelGuideService>(ETravelGuide);
}
ITraffic* COnlineServicesManager::GetTrafficService() {
    return GetAs<ITraffic>(ETraffic);
}
IWeatherService* COnlineServicesManager::GetWeatherService() {
    return GetAs<IWeatherService>(EWeather);
}

// --- Installed content

IExtrasItem* COnlineServicesManager::GetInstalledItem(int64_t id) {
    CContentStoreItem* const item = m_store.GetItems().GetItemByKey(id);
    // An item that the store knows but that has no content counts as not installed.
    return item && item->HasContent() ? item : nullptr;
}

EApiResult COnlineServicesManager::AddInstalledItemFromFile(const IString& path) {
    return m_store.GetItems().ImportContentFile(TextOf(path));
}

void COnlineServicesManager::OnItemAdded(CContentStoreItem& item) {
    // Without a service nothing is lost: GetService registers the items of the type when it makes
    // one.
    if (IOnlineService* const service = FindService(item.GetType())) service->AddItem(item);
    if (item.GetType() == EHumanVoice || item.GetType() == EComputerVoice) FindVoiceInUse();
}

// The new version of a voice may lie in another file.
void COnlineServicesManager::FindVoiceInUse() const {
    CApiPtr<IVoice> voice;
    // Nothing to do if no voice is set or its file still exists; a negative size means that it
    // does not. The voice may be used only after GetVoice has returned zero, so the order of the
    // two tests matters.
    if (GetSettings().GetVoice(voice.Out()) || z48PFileUtils::GetFileSize(TextOf(voice->GetFile())) >= 0) return;
    CApiPtr<IList<IVoice>> voices;
    GetSettings().GetVoices(voices.Out());  // the settings find it again when they look at all
}

void COnlineServicesManager::OnItemRemoved(CContentStoreItem& item) {
    if (IOnlineService* const service = FindService(item.GetType())) service->RemoveItem(item);
}

// --- The engine around them

IOnlineEngine& COnlineServicesManager::GetEngine() const {
    // This object is itself the engine that the items see. The cast is needed because the method
    // is const but its result is not.
    return const_cast<COnlineServicesManager&>(*this);
}

z48PAString COnlineServicesManager::GetServicesUrl() const {
    auto* const endpoint =
        static_cast<IServicesEndpoint*>(z48GetServicesManager()->GetExtension(IServicesEndpoint::kExtensionId));
    // The address is empty when the extension is not registered.
    return endpoint ? static_cast<const CServicesEndpointImpl*>(endpoint)->GetHttpsServicesUrl() : z48PAString();
}

ICommonSettings& COnlineServicesManager::GetSettings() const {
    return m_engine.GetCommonSettings();
}

TDataSavePolicy COnlineServicesManager::GetSavePolicy() const {
    return z48GetServicesManager()->GetDataSavePolicy();
}

CInstalledMapsList* COnlineServicesManager::GetInstalledMaps() const {
    return m_engine.GetSceneMgr().GetMaps().GetList();
}

// Tries a file with the reader for its type, so that one that cannot be read is turned down. Types
// without a test here are accepted.
bool COnlineServicesManager::CanUse(int32_t contentType, z48PWTextRef path) const {
    switch (contentType) {
        case StoreType::kRoadMap:
            return CanUseMap(path);
        case StoreType::kSafetyCameras: {
            CSafetyCamera* const cameras = GetCameras();
            // The dataset is a temporary, dropped after the test. Without a camera object there is
            // nothing to load it with, and the file is accepted.
            return !cameras || CSafetyCameraDataset(*cameras).Load(path);
        }
        case StoreType::kVoice: {
            Sound::Bundle voice;
            return voice.Open(path) == KNoError && voice.IsVoice();
        }
        case StoreType::kColorScheme:
            return CColorScheme::CanRead(path);
        default:
            return true;
    }
}

// What can be read without going through all of its tiles. Those that have turned out to be damaged are known.
bool COnlineServicesManager::CanUseMap(z48PWTextRef path) const {
    TRegion region;
    region.file = std::make_shared<CRegionFile>();
    z48std::vector<CRegionFile::TZone> zones;
    // Each test needs the one before: the region and its zones can be read only from an open file.
    // The zones themselves are not used, only whether they can be read.
    if (region.file->Open(path) != CRegionFile::EForm::Valid || !region.Load() || !region.file->ReadZones(zones)) {
        return false;
    }
    const z48std::vector<uint8_t> bytes = region.file->ReadPackage();
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    CInitMapData package;
    if (!package.Load(stream) || !CQTMapLoader::IsWhole(package)) return false;
    const CInstalledMapsList* const maps = GetInstalledMaps();
    // Without a list of installed maps there is nothing to compare with, so a readable file
    // passes.
    return !maps || (!maps->IsOutdated(*region.file) && !maps->IsDamaged(path));
}

// The list knows a region by the size of its file, which a new version may share: it reads all of them.
bool COnlineServicesManager::ReloadMaps() {
    if (!GetInstalledMaps()->Reload(true)) return false;
    // A view may still wait for a map of the server: that is another matter.
    if (IEngineServices* const services = m_engine.GetOwner().GetServices()) services->RequestMapsOfViews();
    // Only a failed reload counts as failure; having no services to ask does not.
    return true;
}

bool COnlineServicesManager::ImportExtras(z48PWTextRef path) {
    return m_engine.GetSceneMgr().ImportExtRes(path);
}

bool COnlineServicesManager::RemoveDataset(int32_t contentType, z48PWTextRef path) {
    return m_engine.GetSceneMgr().GetExtensions().GetManager().RemoveDataset(contentType, path);
}

CSafetyCamera* COnlineServicesManager::GetCameras() const {
    CMapResExtMgr& datasets = m_engine.GetSceneMgr().GetExtensions().GetManager();
    return static_cast<CSafetyCamera*>(datasets.GetDataset(CMapResExt::SafetyCameras));
}

std::optional<int32_t> COnlineServicesManager::FindSafetyCameras(const vec2i& place) const {
    CSafetyCamera* const cameras = GetCameras();
    const CSafetyCameraDataset* const found = cameras ? cameras->FindDatasetAt(place) : nullptr;
    // No camera data at all and none for this place give the same answer.
    if (!found) return std::nullopt;
    return static_cast<int32_t>(found->GetHeader().contentId);
}

bool COnlineServicesManager::DrainCommands() {
    CJSRServer* const server = z48GetJSRServer();
    // Without a server there are no commands to wait for, which counts as drained.
    return !server || server->DrainCommands();
}

bool COnlineServicesManager::RelocateFile(z48PWTextRef source, z48PWTextRef target) {
    // Held until the move is over, so that other code that takes the scene's mutex does not meet
    // the file halfway.
    z48PMutexLock lock(m_engine.GetSceneMgr().GetMutex());
    return z48Platform::RelocateActiveFile(source, target, false);
}

}  // namespace z48ApiImpl
