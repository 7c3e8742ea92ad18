/*
 * Passes the platform's questions to the engine through GetEngine and lends the platform the
 * host's single timer. Ticks come from the timer service to OnTimer and go on to the listener that
 * StartTimer stored. StopTimer forgets that listener, after which another can start.
 */
#include "Engine/ApiImpl/PlatformCallbacksImpl.h"

#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Platform.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Time/Time.h"

namespace z48ApiImpl {

CPlatformCallbacksImpl::CPlatformCallbacksImpl(const z48Api::CServicesManager& manager,
                                               z48Api::ITimerService* timerService)
    : m_manager(manager), m_timerService(timerService) {
    if (m_timerService) m_timerService->RegisterListener(this);
    // Comes last, when the members that the answers need are set; the destructor takes it back
    // first.
    z48Platform::SetHostServices(this);
}

CPlatformCallbacksImpl::~CPlatformCallbacksImpl() {
    z48Platform::SetHostServices(nullptr);
    if (m_timerService) m_timerService->UnregisterListener();
}

CEngine* CPlatformCallbacksImpl::GetEngine() const {
    return m_manager.GetInitState() == z48Api::CServicesManager::EInitState::Ready ? m_manager.GetEngine() : nullptr;
}

// Nothing can be freed in the middle of whatever has asked. The next frame will.
bool CPlatformCallbacksImpl::FreeMemory() {
    if (CEngine* engine = GetEngine()) engine->OnMemoryRefused();
    return false;
}

void CPlatformCallbacksImpl::GetLanguage(TLanguageCode& language) {
    if (CEngine* engine = GetEngine()) {
        language = engine->GetSceneMgr().GetUILanguage();
    } else {
        language = {.language = TLanguageCode::Pack("eng")};
    }
}

// A satellite time of 0 stands for none: there is no engine, the last fix is invalid, or it came
// from another kind of source.
int64_t CPlatformCallbacksImpl::GetTime(bool satellite) {
    if (!satellite) return z48PTime::GetCurrentLocalTime().GetSeconds();
    const CEngine* engine = GetEngine();
    if (!engine) return 0;
    const Z48::TAdvancedLocation& fix = engine->GetGpsSys().GetLastLocation();
    const bool isOfSatellites = fix.isValid && fix.kind == Z48::TAdvancedLocation::EKind::Satellite;
    return isOfSatellites ? fix.satelliteTime.GetSeconds() : 0;
}

bool CPlatformCallbacksImpl::GetRendererFlag() {
    const CEngine* engine = GetEngine();
    return engine && engine->KeepsFrames();
}

void CPlatformCallbacksImpl::LockUpdate() {
    if (CEngine* engine = GetEngine()) engine->SetUpdateLock(true);
}

void CPlatformCallbacksImpl::UnlockUpdate() {
    if (CEngine* engine = GetEngine()) engine->SetUpdateLock(false);
}

bool CPlatformCallbacksImpl::StartTimer(uint32_t periodMs, z48Api::ITimerListener* listener) {
    if (!CanStartTimer()) return false;
    // Stored before the start, so a tick that comes at once finds its listener.
    m_listener = listener;
    return m_timerService->StartTimer(static_cast<int32_t>(periodMs)) == 0;
}

void CPlatformCallbacksImpl::StopTimer(z48Api::ITimerListener* listener) {
    // A stored listener implies a timer service, since StartTimer checks for one first. Without
    // the null test, StopTimer(nullptr) would match the idle state and could call a service that
    // is not there.
    if (!m_listener || listener != m_listener) return;
    m_listener = nullptr;
    m_timerService->StopTimer();
}

void CPlatformCallbacksImpl::OnTimer() {
    if (m_listener) m_listener->OnTimer();
}

}  // namespace z48ApiImpl
