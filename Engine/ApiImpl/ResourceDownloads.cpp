// The way to the resource updater for a host that has no engine yet. It then gets a platform of its own.
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesEndpointImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/DynamicMapContent/ResourceDownloader.h"
#include "Engine/Utils/WebServices.h"
#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Edition.h"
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

// The platform's only host while there is no engine. All that it has to give is the beat.
class CTimerHost final : public z48PHeapObject, public CPlatformCallbacks, private ITimerListener {
public:
    explicit CTimerHost(ITimerService* timers) : m_timers(timers) {
        if (m_timers) m_timers->RegisterListener(this);
        z48Platform::SetHostServices(this);
    }
    ~CTimerHost() override {
        if (m_listener) StopTimer(m_listener);
        if (m_timers) m_timers->UnregisterListener();
        z48Platform::SetHostServices(nullptr);
    }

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
    void OnTimer() override {
        if (m_listener) m_listener->OnTimer();
    }

    ITimerService* const m_timers;
    ITimerListener* m_listener = nullptr;
};

class CProducedDownloader final : public CResourceDownloader {
public:
    using CResourceDownloader::CResourceDownloader;

    std::unique_ptr<CTimerHost> host;  // null when there was a platform
};

uint32_t GetKnownEdition(uint32_t edition) {
    using z48Platform::EEdition;
    for (const EEdition known : {EEdition::Own, EEdition::Licensed, EEdition::Kvo, EEdition::Any}) {
        if (z48Platform::EditionOf(edition) == known) return edition;
    }
    return 0;
}

}  // namespace

IResourceDownloader* IResourceDownloader::Produce(ITimerService* timers, uint32_t edition) {
    const bool isAlone = !z48Platform::IsInitialized();
    if (isAlone) {
        if (!z48Platform::Init()) return nullptr;
        z48Platform::SetAppVariant(GetKnownEdition(edition));
    }
    std::unique_ptr<CTimerHost> host(isAlone ? new CTimerHost(timers) : nullptr);
    auto* const downloader = host || !isAlone ? new CProducedDownloader(GetUpdateUrl()) : nullptr;
    if (downloader) {
        downloader->host = std::move(host);
    } else if (isAlone) {
        host.reset();
        z48Platform::Done();
    }
    return downloader;
}

void IResourceDownloader::Release(IResourceDownloader* downloader) {
    if (!downloader) return;
    std::unique_ptr<CTimerHost> host = std::move(static_cast<CProducedDownloader*>(downloader)->host);
    delete downloader;
    if (!host) return;
    host.reset();
    z48Platform::Done();
}

}  // namespace z48Api
