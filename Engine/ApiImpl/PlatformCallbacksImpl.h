// What the platform asks of the engine, and its way to the host's timer.
//
// While the engine starts in the background its state belongs to the thread that starts. Until the start has ended the
// answers here are therefore those for a platform without an engine.
#pragma once

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48Api {
class CServicesManager;
}

class CEngine;

namespace z48ApiImpl {

// Serves the platform as long as it lives.
class CPlatformCallbacksImpl final : public z48PHeapObject,
                                     public z48Api::CPlatformCallbacks,
                                     private z48Api::ITimerListener {
public:
    // Without a timer service the platform has to be ticked by other means.
    CPlatformCallbacksImpl(const z48Api::CServicesManager& manager, z48Api::ITimerService* timerService);
    ~CPlatformCallbacksImpl() override;

    bool FreeMemory() override;
    void GetLanguage(TLanguageCode& language) override;
    int64_t GetTime(bool satellite) override;
    bool GetRendererFlag() override;
    void LockUpdate() override;
    void UnlockUpdate() override;

    bool StartTimer(uint32_t periodMs, z48Api::ITimerListener* listener) override;
    void StopTimer(z48Api::ITimerListener* listener) override;
    bool CanStartTimer() override { return m_timerService && !m_listener; }

private:
    CEngine* GetEngine() const;
    void OnTimer() override;

    const z48Api::CServicesManager& m_manager;
    z48Api::ITimerService* m_timerService;
    z48Api::ITimerListener* m_listener = nullptr;
};

}  // namespace z48ApiImpl
