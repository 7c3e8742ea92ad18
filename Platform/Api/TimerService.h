// The host's timer: the only clockwork that the engine has. The host calls OnTimer on the engine thread about once per
// period.
#pragma once

#include <cstdint>

namespace z48Api {

class ITimerListener {
public:
    virtual ~ITimerListener() = default;
    virtual void OnTimer() = 0;
};

class ITimerService {
public:
    virtual ~ITimerService() = default;
    virtual void RegisterListener(ITimerListener* listener) = 0;
    virtual void UnregisterListener() = 0;
    // 0 when the timer has started.
    virtual int32_t StartTimer(int32_t periodMs) = 0;
    virtual void StopTimer() = 0;
};

}  // namespace z48Api
