#include "Platform/Core/PlatformContext.h"

namespace {

std::atomic<z48PlatformContext*> g_context = nullptr;

}  // namespace

namespace z48Platform {

z48PlatformContext* GetContext() {
    return g_context.load(std::memory_order_acquire);
}

void SetContext(z48PlatformContext* context) {
    g_context.store(context, std::memory_order_release);
}

bool IsInitialized() {
    return GetContext() != nullptr;
}

z48PMemMgr* GetMemMgr() {
    return IsInitialized() ? &z48PMemMgr::Get() : nullptr;
}

// An object of the running platform.
template <class T>
static T* Look(std::unique_ptr<T> z48PlatformContext::*member) {
    z48PlatformContext* context = GetContext();
    return context ? (context->*member).get() : nullptr;
}

z48PSystem* GetSystem() {
    return Look(&z48PlatformContext::system);
}

z48PLog* GetLog() {
    return Look(&z48PlatformContext::log);
}

z48PBlockAllocMgr* GetBlockAllocMgr() {
    return Look(&z48PlatformContext::blockAllocMgr);
}

z48PScanRasterizer* GetScanRasterizer() {
    return Look(&z48PlatformContext::scanRasterizer);
}

CCVGRenderer* GetVectorRenderer() {
    return Look(&z48PlatformContext::vectorRenderer);
}

z48Api::CPlatformCallbacks* GetHostServices() {
    z48PlatformContext* context = GetContext();
    return context ? context->hostServices.load() : nullptr;
}

void SetHostServices(z48Api::CPlatformCallbacks* services) {
    z48PlatformContext* context = GetContext();
    if (!context) return;
    // Each host ticks the timers itself.
    z48PTimerManager* timers = context->timerManager.get();
    if (timers) timers->Stop();
    context->hostServices = services;
    if (timers && services) timers->EnsureRunning();
}

z48PTimerManager* GetTimerManager() {
    z48PTimerManager* timers = Look(&z48PlatformContext::timerManager);
    if (timers) timers->EnsureRunning();
    return timers;
}

void SetTimerResolution(uint32_t periodMs) {
    z48PlatformContext* context = GetContext();
    if (context && context->timerManager) {
        context->timerManager->SetPeriod(periodMs ? periodMs : z48PTimerManager::kPeriodMs);
    }
}

z48PMainThreadDispatcher* GetMainThreadDispatcher() {
    return Look(&z48PlatformContext::dispatcher);
}

uint32_t GetAppVariant() {
    z48PlatformContext* context = GetContext();
    return context ? context->appVariant.load() : 0;
}

void SetAppVariant(uint32_t variant) {
    if (z48PlatformContext* context = GetContext()) context->appVariant = variant;
}

void SetSubsystemSlot(ESubsystem index, void* object) {
    if (z48PlatformContext* context = GetContext()) context->subsystems[static_cast<size_t>(index)] = object;
}

void* GetSubsystemSlot(ESubsystem index) {
    z48PlatformContext* context = GetContext();
    return context ? context->subsystems[static_cast<size_t>(index)] : nullptr;
}

void SetContextValueOnce(uint32_t value) {
    uint32_t unset = 0;
    if (z48PlatformContext* context = GetContext()) context->contextValue.compare_exchange_strong(unset, value);
}

uint32_t GetContextValue() {
    z48PlatformContext* context = GetContext();
    return context ? context->contextValue.load() : 0;
}

}  // namespace z48Platform
