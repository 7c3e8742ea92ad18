#include "Engine/ApiImpl/ServicesManagerImpl.h"

#include <new>
#include <utility>

#include "Engine/Api/Compass.h"
#include "Engine/Api/CountryInfoService.h"
#include "Engine/Api/DebugInfo.h"
#include "Engine/Api/LandmarkFiles.h"
#include "Engine/Api/LocationMessage.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/Api/RoutesFolder.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/TextImageRenderer.h"
#include "Engine/Api/WebLocation.h"
#include "Engine/ApiImpl/CommonSettingsImpl.h"
#include "Engine/ApiImpl/PlatformCallbacksImpl.h"
#include "Engine/ApiImpl/PoiCategorySchemeImpl.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Utils/WebServices.h"
#include "Icon/Icon_Service.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/Thread.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Chronometer.h"
#include "Platform/Time/Timers.h"

namespace z48Api {
namespace {

constexpr int32_t kMinDeviceId = 12;
constexpr uint32_t kProgressPeriodMs = 100;
constexpr uint32_t kWaitMs = 20;

bool IsKnownVariant(uint32_t appVariant) {
    const z48Platform::TEdition& edition = z48Platform::FindEdition(appVariant);
    return edition.hasAnyVariant ||
           std::ranges::find(edition.variants, z48Platform::VariantOf(appVariant)) != edition.variants.end();
}

bool IsSavedOnCard(TDataSavePolicy policy) {
    return policy != TDataSavePolicy::Primary && policy != TDataSavePolicy::PrimaryFirst;
}

// Null for a text that is missing or empty.
z48PWTextRef TextOf(const IString* text) {
    return text && text->GetLength() > 0 ? text->GetData() : nullptr;
}

void SetDeviceId(const IString& id) {
    const bool isShort = id.GetLength() == kMinDeviceId;
    const z48PWString prefix(isShort ? z48Platform::GetEdition().shortDeviceIdPrefix : u"");
    z48Platform::GetSystem()->SetApplicationId(prefix + id.GetData());
}

// What each start sets anew, although the engine may run already.
bool SetEnvironment(const IServicesManager::TStartOptions& options) {
    if (!z48Platform::GetSystem()->SetAppResBasePaths(TextOf(options.phonePath), TextOf(options.cardPath))) {
        Z48_LOG(Fatal, "Can't init application paths");
        return false;
    }
    z48Platform::SetAppVariant(IsKnownVariant(options.appVariant) ? options.appVariant : 0);
    if (options.deviceId) SetDeviceId(*options.deviceId);
    return true;
}

// Folders that can't be made are missed where they are used.
void CreateDataFolders() {
    static constexpr const char16_t* kFolders[] = {
        u"Data",           u"Data/AudioRes",   u"Data/Download",
        u"Data/Maps",      u"Data/Res",        u"Data/StringRes",
        u"Data/Temporary", u"Data/Landmarks",  u"Data/ColorSchemes",
        u"Data/Weather",   u"Data/Res/Extras", u"Data/Temporary/Tiles",
    };
    const z48PSystem& system = *z48Platform::GetSystem();
    for (int32_t type : {z48PSystem::Secondary, z48PSystem::Primary}) {
        z48PWString root;
        system.GetAppResBasePathNS(root, type);
        for (const char16_t* folder : kFolders) z48PFileUtils::CreateDirectory(root + folder);
        if (!system.HasResourceFolders()) break;
    }
}

// The device id is the user's own business: its end is enough to tell devices apart.
void LogStart(const IServicesManager::TStartOptions& options) {
    Z48_LOG(P, "CreateServicesManager: AppVariant: %X, PhonePath=%s, MMCPath=%s, MMCWrite=%d, IMEI=%s",
            options.appVariant, z48PAString(TextOf(options.phonePath)).c_str(),
            z48PAString(TextOf(options.cardPath)).c_str(), z48Platform::GetSystem()->GetResourceStorage(),
            z48PAString(z48PWString(TextOf(options.deviceId)).Right(4)).c_str());
}

EApiResult Start(const IServicesManager::TStartOptions& options) {
    if (!z48ApiImpl::InitPlatformForApi(options.logger) || !SetEnvironment(options)) return KOutOfMemory;
    CServicesManager* const manager = new CServicesManager(options);
    z48ApiImpl::SetServicesManager(manager);
    z48Platform::GetSystem()->SetResourceStorage(IsSavedOnCard(options.savePolicy));
    CreateDataFolders();
    LogStart(options);
    return manager->StartInit();
}

}  // namespace

// Runs an asynchronous start on a thread of its own, while a timer tells the listener how far it is.
class CServicesManager::CInitThread final : public z48PThread, private z48PTimerObserver {
public:
    explicit CInitThread(CServicesManager& manager) : m_manager(manager) { m_timer.AddObserver(this); }
    ~CInitThread() override { Join(); }

    bool Begin() { return m_timer.StartRepeating(kProgressPeriodMs) && Start(); }
    // Until the listener has heard of the end.
    bool IsPending() const { return m_timer.IsRunning(); }

private:
    void Run() override { m_manager.RunInit(); }
    void TimerEvent() override;

    CServicesManager& m_manager;
    z48PTimer m_timer;
    int32_t m_reported = 0;
};

void CServicesManager::CInitThread::TimerEvent() {
    // Asked first: the progress is then at least that of this state.
    const EInitState state = m_manager.m_initState;
    IProgressListener* listener = m_manager.m_listener;
    const int32_t progress = m_manager.m_progress;
    if (state != EInitState::Starting) m_timer.Stop();
    if (!listener) return;
    if (progress != std::exchange(m_reported, progress)) listener->NotifyProgress(progress);
    if (state != EInitState::Starting) {
        listener->NotifyComplete(state == EInitState::Ready ? KNoError : KFailed, nullptr);
    }
}

EApiResult IServicesManager::CreateServicesManager(const TStartOptions& options) {
    z48PChronometer duration;
    duration.Start();
    if (TextOf(options.phonePath).IsNull() && TextOf(options.cardPath).IsNull()) return KBadArgument;
    if (options.deviceId && options.deviceId->GetLength() < kMinDeviceId) return KBadArgument;
    if (const CServicesManager* running = z48GetServicesManager()) {
        // The thread that starts it reads the paths.
        if (running->GetInitState() != CServicesManager::EInitState::Starting) SetEnvironment(options);
        return KNoError;
    }

    EApiResult result;
    try {
        result = Start(options);
    } catch (const std::bad_alloc&) {
        result = KOutOfMemory;
    }
    duration.Stop();
    Z48_LOG(Info, "BENCHMARK: IServicesManager::CreateServicesManager took %.2fms",
            duration.GetTotal(z48PChronometer::Milliseconds));
    if (result != KNoError) ReleaseServicesManager();
    return result;
}

IServicesManager* IServicesManager::ServicesManager(bool wait) {
    using EInitState = CServicesManager::EInitState;
    CServicesManager* manager = z48GetServicesManager();
    if (!manager || !manager->IsAsynchronous() || !z48Platform::IsEngineThread()) return manager;
    if (!wait) return manager->GetInitState() == EInitState::Ready ? manager : nullptr;
    while (manager->GetInitState() == EInitState::Starting) z48PThread::Sleep(kWaitMs);
    return manager;
}

void IServicesManager::ReleaseServicesManager() {
    if (!z48IsApiContextReady()) return;
    delete z48GetServicesManager();
    z48ApiImpl::SetServicesManager(nullptr);
    z48ApiImpl::DonePlatformForApi();
}

CServicesManager::CServicesManager(const TStartOptions& options)
    : m_listener(options.listener),
      m_isAsynchronous(options.asynchronous),
      m_savePolicy(options.savePolicy),
      m_ownerTag(options.ownerTag),
      m_trustsGraphicsLibrary(options.plainLines),
      m_platformCallbacks(new z48ApiImpl::CPlatformCallbacksImpl(*this, options.timerService)) {}

CServicesManager::~CServicesManager() {
    m_isEnding = true;
    const bool isPending = m_initThread && m_initThread->IsPending();
    m_initThread.reset();
    m_initState = EInitState::Stopped;
    if (m_jsrServer) m_jsrServer->Stop();
    m_onlineServices.reset();  // while there is an engine
    if (isPending && m_listener) m_listener->NotifyComplete(KFailed, nullptr);
}

EApiResult CServicesManager::StartInit() {
    if (m_listener) m_listener->NotifyStart(true);
    m_initState = EInitState::Starting;
    if (m_isAsynchronous) {
        m_initThread.reset(new CInitThread(*this));
        return m_initThread->Begin() ? KNoError : KOutOfMemory;
    }
    const EApiResult result = RunInit();
    if (m_listener) m_listener->NotifyComplete(result, nullptr);
    return result;
}

void CServicesManager::SetProgress(int32_t percent) {
    m_progress = percent;
    if (!m_isAsynchronous && m_listener) m_listener->NotifyProgress(percent);
}

std::unique_ptr<IEngineSettings> CServicesManager::CreateSettings(CEngine& engine) {
    return std::unique_ptr<IEngineSettings>(new CCommonSettingsImpl(engine));
}

IEngineServices* CServicesManager::GetServices() const {
    return m_jsrServer.get();
}

z48PAString CServicesManager::GetWebServiceUrl(z48PATextRef path) {
    return MakeServiceUrl(*this, path);
}

bool CServicesManager::SavesOnCard() const {
    return IsSavedOnCard(m_savePolicy);
}

bool CServicesManager::DoSurfacesKeepFrames() const {
    const TEngineOption* option = m_engineOptions.GetOption(z48ApiImpl::CEngineOptionsImpl::kRendererOption);
    return option && option->on;
}

EApiResult CServicesManager::RunInit() {
    EApiResult result;
    try {
        result = InitInstance();
    } catch (const std::bad_alloc&) {
        result = KOutOfMemory;
    }
    m_initState = result == KNoError ? EInitState::Ready : EInitState::Stopped;
    return result;
}

EApiResult CServicesManager::InitInstance() {
    static constexpr EApiResult (CServicesManager::*kSteps[])() = {
        &CServicesManager::CheckResources,       &CServicesManager::CreateIconDatabase,
        &CServicesManager::CreateCompassService, &CServicesManager::CreateEngine,
        &CServicesManager::CreateJSRServer,
    };
    SetProgress(10);
    SetProgress(20);
    for (const auto step : kSteps) {
        if (m_isEnding) return KCancelled;
        if (const EApiResult result = (this->*step)()) return result;
    }
    m_engineOptions.Fill();
    SetProgress(100);
    return KNoError;
}

EApiResult CServicesManager::CheckResources() {
    static constexpr char16_t kWorldMap[] = u"Data\\Res\\WWM*.mmd";
    z48PWString path;
    z48PSystem::GetAppResBasePath(path, z48PSystem::Secondary);
    if (z48PSystem::FindFirstFile(path.Append(kWorldMap))) return KNoError;
    Z48_LOG(Fatal, "File not found: %s", z48PAString(kWorldMap).c_str());
    Z48_LOG(Fatal, "Resources missing!");
    return KResourceMissing;
}

EApiResult CServicesManager::CreateIconDatabase() {
    const EApiResult result = OpenIconDatabase();
    if (result != KNoError) Z48_LOG(Fatal, "Can't create icon db!");
    return result;
}

EApiResult CServicesManager::CreateCompassService() {
    if (GetCompassService()) return KNoError;
    Z48_LOG(Fatal, "Can't create compass service!");
    return KOutOfMemory;
}

EApiResult CServicesManager::CreateEngine() {
    if (CEngine::Create(m_engine, *this)) return KNoError;
    const int32_t code = z48GetEngineError().GetCode();
    return code == KNoError ? KOutOfMemory : static_cast<EApiResult>(code);
}

EApiResult CServicesManager::CreateJSRServer() {
    SetProgress(90);
    m_jsrServer.reset(new CJSRServer(*m_engine));
    return m_jsrServer->Init() ? KNoError : KFailed;
}

}  // namespace z48Api
