/*
 * Holds the one pointer through which the running platform is found. The accessors load it once
 * and answer null while it is unset.
 */
#include "Platform/PlatformContext.h"

namespace {

std::atomic<z48PlatformContext*> g_context = nullptr;

}  // namespace

namespace z48Platform {

z48PlatformContext* GetContext() {
    return g_context.load(std::memory_order_acquire);
}

void SetContext(z48PlatformContext* context) {
    // Release pairs with the acquire in GetContext: whoever sees the pointer also sees what was
    // written to the context before.
    g_context.store(context, std::memory_order_release);
}

bool IsInitialized() {
    return GetContext() != nullptr;
}

z48PMemMgr* GetMemMgr() {
    return IsInitialized() ? &z48PMemMgr::Get() : nullptr;
}

z48PLog* GetLog() {
    z48PlatformContext* context = GetContext();
    return context ? context->log.get() : nullptr;
}

z48Api::CPlatformCallbacks* GetHostServices() {
    z48PlatformContext* context = GetContext();
    return context ? context->hostServices : nullptr;
}

void SetHostServices(z48Api::CPlatformCallbacks* services) {
    // Without a context the services are not kept.
    if (z48PlatformContext* context = GetContext()) context->hostServices = services;
}

}  // namespace z48Platform
