// What exists once while the platform runs. Platform.cpp builds it, step by step, and takes it down in reverse;
// everyone else reaches it through the functions of Platform/Core/Platform.h.
#pragma once

#include <pthread.h>

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "Platform/Core/BlockAlloc.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/MainThreadDispatcher.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/IO/ActiveFiles.h"
#include "Platform/Image/CVGRenderer.h"
#include "Platform/Image/ScanRasterizer.h"
#include "Platform/Internet/HttpRegistry.h"
#include "Platform/Internet/TrafficCounter.h"
#include "Platform/Time/Timers.h"

struct z48PlatformContext {
    // How many steps of the start have been taken.
    size_t steps = 0;

    // Leads each thread to its z48PThreadData.
    pthread_key_t threadKey = ~pthread_key_t{0};  // none yet
    std::atomic<pthread_t> engineThread = pthread_self();
    // The engine thread's, whichever thread that is.
    std::unique_ptr<z48PThreadData> engineThreadData;
    // Lent to one foreign thread at a time, the one that holds the lock.
    z48PMutex apiLock;
    std::unique_ptr<z48PThreadData> apiThreadData;

    // In the order in which they are built.
    std::unique_ptr<z48PActiveFileList> activeFiles;
    std::unique_ptr<z48PSystem> system;
    std::unique_ptr<z48PLog> log;
    std::unique_ptr<z48PBlockAllocMgr> blockAllocMgr;
    std::unique_ptr<z48PScanRasterizer> scanRasterizer;
    std::unique_ptr<CCVGRenderer> vectorRenderer;
    std::unique_ptr<z48PTimerManager> timerManager;
    std::unique_ptr<HttpRegistry> httpRegistry;
    std::unique_ptr<z48PTrafficCounter> trafficCounter;
    std::unique_ptr<z48PMainThreadDispatcher> dispatcher;

    // What z48Platform::BlockAlloc draws on.
    z48PBlockAllocMgr::PAllocator* currentAllocator = nullptr;
    std::atomic<z48Api::CPlatformCallbacks*> hostServices = nullptr;
    std::atomic<uint32_t> appVariant = 0;
    std::atomic<uint32_t> contextValue = 0;
    std::array<void*, static_cast<size_t>(z48Platform::ESubsystem::Count)> subsystems{};
};

namespace z48Platform {
void SetContext(z48PlatformContext* context);
}
