// What the platform asks of the program above it. The services manager implements it and installs it with
// z48Platform::SetHostServices.
#pragma once

#include <cstdint>

#include "Platform/Api/TimerService.h"

struct TLanguageCode;

namespace z48Api {

class CPlatformCallbacks {
public:
    virtual ~CPlatformCallbacks() = default;

    // Asked after a refused allocation. True when memory was given back and the request is worth another try.
    virtual bool FreeMemory() = 0;
    virtual void GetLanguage(TLanguageCode& language) = 0;
    // Seconds since 1970-01-01: of the satellites, 0 when they tell none, or of the phone's local time.
    virtual int64_t GetTime(bool satellite) = 0;
    virtual bool GetRendererFlag() = 0;
    // While locked no frame runs. Locks count.
    virtual void LockUpdate() = 0;
    virtual void UnlockUpdate() = 0;

    // One listener at a time. False when there is no host timer or it has a listener already.
    virtual bool StartTimer(uint32_t periodMs, ITimerListener* listener) = 0;
    virtual void StopTimer(ITimerListener* listener) = 0;
    virtual bool CanStartTimer() = 0;
};

}  // namespace z48Api
