// The engine's log and memory figures for the host.
#pragma once

#include "Engine/Api/DebugInfo.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48ApiImpl {

class CDebugInfoImpl final : public z48Api::IDebugInfo, public z48PHeapObject {
public:
    void Log(ELogLevel level, z48PATextRef text) override;
    void LogW(ELogLevel level, z48PWTextRef text) override;

    int32_t GetUsedMemory() const override;
    int32_t GetFreeSystemMemory() const override;
    int32_t GetMaxUsedMemory() const override;
    void ResetMaxUsedMemory() override;
    void StartTrackLog() override;
};

}  // namespace z48ApiImpl
