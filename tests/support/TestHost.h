// A phone whose timer ticks when the test says so, and the services that the engine asks of its host.
//
//     TestPlatform platform;
//     TestHost host;
//     ...
//     host.Tick(20);  // 20 ms later
//
// The host needs a running platform and installs itself there.
#pragma once

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Api/TimerService.h"
#include "tests/support/TestClock.h"

// The phone's timer.
class HandTimer : public z48Api::ITimerService {
public:
    void RegisterListener(z48Api::ITimerListener* listener) override { m_listener = listener; }
    void UnregisterListener() override { m_listener = nullptr; }
    int32_t StartTimer(int32_t periodMs) override;
    void StopTimer() override { period = 0; }

    void Tick();

    int32_t period = 0;    // 0 while it stands still
    bool refuses = false;  // to start

private:
    z48Api::ITimerListener* m_listener = nullptr;
};

class TestHost : public z48Api::CPlatformCallbacks, private z48Api::ITimerListener {
public:
    explicit TestHost(bool hasTimer = true);
    ~TestHost() override;

    bool FreeMemory() override { return false; }
    void GetLanguage(TLanguageCode& language) override;
    int64_t GetTime(bool satellite) override;
    bool GetRendererFlag() override { return false; }
    void LockUpdate() override { ++updateLocks; }
    void UnlockUpdate() override { --updateLocks; }

    bool StartTimer(uint32_t periodMs, z48Api::ITimerListener* listener) override;
    void StopTimer(z48Api::ITimerListener* listener) override;
    bool CanStartTimer() override { return m_hasTimer && !m_listener; }

    // Lets so much time pass, then ticks once.
    void Tick(int64_t milliseconds = 20);

    TestClock clock;
    HandTimer timer;
    int updateLocks = 0;

private:
    void OnTimer() override;

    const bool m_hasTimer;
    z48Api::ITimerListener* m_listener = nullptr;
};
