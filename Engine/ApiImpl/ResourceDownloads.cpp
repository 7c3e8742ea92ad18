// The way to the resource updater for a host that has no engine yet. It then gets a platform of its own.
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesEndpointImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/DynamicMapContent/ResourceDownloader.h"
#include "Engine/Utils/WebServices.h"
#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Text/LanguageCode.h"

namespace z48Api {
namespace {

z48PAString GetUpdateUrl() {
    constexpr char kPath[] = "update/";
    if (CServicesManager* const engine = z48GetServicesManager()) return MakeServiceUrl(*engine, kPath);
    z48PAString url("https://");
    url.AppendW(z48ApiImpl::CServicesEndpointImpl().GetServicesHost().GetData()).Append("/").Append(kPath);
    return url;
}

// The platform of the downloaders that were made before an engine, and its only host: all that it has to give is the
// beat. It goes with the last of them.
class CTimerHost final : public z48PHeapObject, public CPlatformCallbacks, private ITimerListener {
public:
    // Null without memory, and while there is a platform of somebody else.
    static CTimerHost* Join(ITimerService* timers, uint32_t edition);
    void Leave();

    bool FreeMemory() override { return false; }
    void GetLanguage(TLanguageCode& language) override { language = {}; }
    int64_t GetTime(bool) override { return 0; }
    bool GetRendererFlag() override { return false; }
    void LockUpdate() override {}
    void UnlockUpdate() override {}

    bool StartTimer(uint32_t periodMs, ITimerListener* listener) override {
        if (!CanStartTimer()) return false;
        m_listener = listener;
        return m_timers->StartTimer(static_cast<int32_t>(periodMs)) == 0;
    }
    void StopTimer(ITimerListener* listener) override {
        if (!m_listener || listener != m_listener) return;
        m_listener = nullptr;
        m_timers->StopTimer();
    }
    bool CanStartTimer() override { return m_timers && !m_listener; }

private:
    explicit CTimerHost(ITimerService* timers);
    ~CTimerHost() override;

    void OnTimer() override;
    void EndIfUnused();

    static CTimerHost* s_host;

    ITimerService* const m_timers;
    ITimerListener* m_listener = nullptr;
    int32_t m_users = 0;
    bool m_isTicking = false;
};

CTimerHost* CTimerHost::s_host = nullptr;

uint32_t GetKnownEdition(uint32_t edition) {
    return z48Platform::FindEdition(edition).id == z48Platform::EEdition::Unknown ? 0 : edition;
}

CTimerHost::CTimerHost(ITimerService* timers) : m_timers(timers) {
    if (m_timers) m_timers->RegisterListener(this);
    z48Platform::SetHostServices(this);
}

// An engine that has started meanwhile has a host of its own, perhaps on the same timer.
CTimerHost::~CTimerHost() {
    s_host = nullptr;
    if (z48Platform::GetHostServices() != this) return;
    z48Platform::SetHostServices(nullptr);
    if (m_timers) m_timers->UnregisterListener();
}

CTimerHost* CTimerHost::Join(ITimerService* timers, uint32_t edition) {
    if (!z48Platform::IsInitialized()) {
        s_host = nullptr;
        if (!z48Platform::Init()) return nullptr;
        z48Platform::SetAppVariant(GetKnownEdition(edition));
        if (!z48PTryStep([&] { s_host = new CTimerHost(timers); })) z48Platform::Done();
    }
    if (s_host) ++s_host->m_users;
    return s_host;
}

void CTimerHost::Leave() {
    --m_users;
    EndIfUnused();
}

// The platform that ticks can't go in the middle of that.
void CTimerHost::EndIfUnused() {
    if (m_users > 0 || m_isTicking) return;
    delete this;
    if (!z48IsApiContextReady()) z48Platform::Done();
}

void CTimerHost::OnTimer() {
    if (m_isTicking) return;
    {
        const z48PScopeExit ticked([this, outer = std::exchange(m_isTicking, true)] { m_isTicking = outer; });
        if (m_listener) m_listener->OnTimer();
    }
    EndIfUnused();
}

// What the host gets. It may release the downloader at any moment, also when its listener is called: whoever calls that
// still works on the downloader then, which goes at the end of the tick.
class CProducedDownloader final : public z48PHeapObject,
                                  public IResourceDownloader,
                                  private IProgressListener,
                                  private z48PTimerObserver {
public:
    explicit CProducedDownloader(CTimerHost* host) : m_host(host) { m_farewell.AddObserver(this); }

    bool StartUpdate(const IString* primaryFolder, const IString* secondaryFolder, bool useSecondary,
                     const IString& deviceModel, const IString& applicationName, IProgressListener* listener) override {
        if (m_isRunning) return false;
        m_isRunning =
            m_downloader.StartUpdate(primaryFolder, secondaryFolder, useSecondary, deviceModel, applicationName, this);
        if (m_isRunning) m_listener = listener;
        return m_isRunning;
    }

    void Release() {
        m_listener = nullptr;
        if (!m_isTelling) return Delete();
        constexpr uint32_t kInThisTick = 0;
        m_farewell.StartOnce(kInThisTick);
    }

private:
    void NotifyStart(bool determinate) override {
        Tell([=](IProgressListener& listener) { listener.NotifyStart(determinate); });
    }
    void NotifyProgress(int32_t percent) override {
        Tell([=](IProgressListener& listener) { listener.NotifyProgress(percent); });
    }
    void NotifyComplete(int32_t code, const IString* text) override {
        m_isRunning = false;
        Tell([=](IProgressListener& listener) { listener.NotifyComplete(code, text); });
    }
    template <class Call>
    void Tell(Call call) {
        if (!m_listener) return;
        const z48PScopeExit told([this, outer = std::exchange(m_isTelling, true)] { m_isTelling = outer; });
        call(*m_listener);
    }

    void TimerEvent() override { Delete(); }
    void Delete() {
        CTimerHost* const host = m_host;
        delete this;
        if (host) host->Leave();
    }

    CTimerHost* const m_host;  // null when there was a platform
    IProgressListener* m_listener = nullptr;
    bool m_isRunning = false;
    bool m_isTelling = false;
    z48PTimer m_farewell;
    CResourceDownloader m_downloader{GetUpdateUrl()};
};

}  // namespace

IResourceDownloader* IResourceDownloader::Produce(ITimerService* timers, uint32_t edition) {
    CTimerHost* const host = CTimerHost::Join(timers, edition);
    if (!host && !z48Platform::IsInitialized()) return nullptr;
    IResourceDownloader* downloader = nullptr;
    if (!z48PTryStep([&] { downloader = new CProducedDownloader(host); }) && host) host->Leave();
    return downloader;
}

void IResourceDownloader::Release(IResourceDownloader* downloader) {
    if (downloader) static_cast<CProducedDownloader*>(downloader)->Release();
}

}  // namespace z48Api
