/*
 * Passes the host's log lines to the platform log and reads memory figures from the memory manager
 * and the system. The object holds no state, so the peak that ResetMaxUsedMemory resets is the one
 * shared by the whole process.
 */
#include "Engine/ApiImpl/DebugInfoImpl.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Managers/Engine.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/System.h"
#include "Platform/Text/DString.h"

namespace z48ApiImpl {

void CDebugInfoImpl::Log(ELogLevel level, z48PATextRef text) {
    const z48PAString line(text);  // ends in a zero
    // The text goes in as an argument of "%s", so a percent sign within it is printed as it is.
    z48PLog::Write({.level = level, .function = {}, .file = {}, .line = 0, .tag = "U"}, "%s", line.c_str());
}

void CDebugInfoImpl::LogW(ELogLevel level, z48PWTextRef text) {
    Log(level, z48PAString(text));
}

int32_t CDebugInfoImpl::GetUsedMemory() const {
    return z48Saturate<int32_t>(z48PMemMgr::Get().GetCurrent());
}

int32_t CDebugInfoImpl::GetFreeSystemMemory() const {
    return z48Saturate<int32_t>(z48PSystem::GetFreeMemory());
}

int32_t CDebugInfoImpl::GetMaxUsedMemory() const {
    return z48Saturate<int32_t>(z48PMemMgr::Get().GetPeak());
}

void CDebugInfoImpl::StartTrackLog() {
    // Without a running engine the call does nothing.
    if (const CEngine* engine = z48GetEngine()) engine->GetGpsSys().StartTrackLog();
}

void CDebugInfoImpl::ResetMaxUsedMemory() {
    z48PMemMgr::Get().ResetPeak();
}

}  // namespace z48ApiImpl
