// The engine's log and memory figures for the host's debug functions.
#pragma once

#include <cstdint>

#include "Platform/Core/Log.h"
#include "Platform/Text/TextRef.h"

namespace z48Api {

class IDebugInfo {
public:
    static constexpr int32_t kExtensionId = 20091130;

    virtual ~IDebugInfo() = default;
    virtual void Log(ELogLevel level, z48PATextRef text) = 0;
    virtual void LogW(ELogLevel level, z48PWTextRef text) = 0;

    // Bytes, at most 2147483647.
    virtual int32_t GetUsedMemory() const = 0;
    virtual int32_t GetFreeSystemMemory() const = 0;
    virtual int32_t GetMaxUsedMemory() const = 0;
    virtual void ResetMaxUsedMemory() = 0;

    // If the storage card has a file "TrackGPS.txt", all positions are written down beside it from now on. Any
    // application may put one there, so the user has to agree.
    virtual void StartTrackLog() = 0;
};

}  // namespace z48Api
