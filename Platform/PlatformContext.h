// What exists once while the platform runs. Platform.cpp builds it, step by step, and takes it down in reverse; everyone
// else reaches it through the functions of Platform/Platform.h.
#pragma once

#include <pthread.h>

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "Platform/Log.h"
#include "Platform/Platform.h"
#include "Platform/ThreadSync.h"

struct z48PlatformContext {
    // How many steps of the start have been taken.
    size_t steps = 0;

    // Held by the one foreign thread that works on the API thread data.
    z48PMutex apiLock;

    std::atomic<pthread_t> engineThread = pthread_self();
    // The engine thread's, whichever thread that is.
    std::unique_ptr<z48PThreadData> engineThreadData;
    std::unique_ptr<z48PThreadData> apiThreadData;

    std::unique_ptr<z48PLog> log;

    z48Api::CPlatformCallbacks* hostServices = nullptr;
    std::atomic<uint32_t> appVariant = 0;
    std::atomic<uint32_t> contextValue = 0;
    std::array<void*, static_cast<size_t>(z48Platform::ESubsystem::Count)> subsystems{};
};
