// The platform: what exists once in the process, and what each thread has of its own.
//
// Init builds the context, Done takes it down; both run while no other engine thread does. Everything else is reached
// through the functions below. A thread that runs engine code has thread data: the start-up thread from Init, workers
// from z48PThread, foreign threads by borrowing the shared API data with a z48PThreadDataScope.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <utility>

#include "Platform/Core/Exception.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"

namespace z48Api {
class CPlatformCallbacks;
}

class CCVGRenderer;
class z48PBinFile;
class z48PBlockAllocMgr;
class z48PLog;
class z48PMainThreadDispatcher;
class z48PScanRasterizer;
class z48PSystem;
class z48PTimerManager;
struct z48PlatformContext;

// A growable byte buffer. Its contents survive growing.
class CMemBuffer : public z48PHeapObject {
public:
    ~CMemBuffer() { z48PHeapFree(m_data); }
    CMemBuffer() = default;
    CMemBuffer(CMemBuffer&& other) noexcept { Swap(other); }
    CMemBuffer& operator=(CMemBuffer&& other) noexcept {
        Swap(other);
        return *this;
    }

    // False, with the size 0, when memory runs out.
    bool Resize(size_t size);
    uint8_t* GetData() const { return m_data; }
    size_t GetSize() const { return m_size; }
    void Swap(CMemBuffer& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_size, other.m_size);
    }

private:
    uint8_t* m_data = nullptr;
    size_t m_size = 0;
};

// What a thread has of its own.
struct z48PThreadData {
    std::optional<z48PException> error;  // the last failure, once there was one
    // Lent whole or by halves through z48PWorkBuffer.
    CMemBuffer workBuffer;
    uint32_t workBufferInUse = 0;  // bit 0 the lower half, bit 1 the upper one
};

namespace z48Platform {

// True when it runs already. A start that fails leaves nothing behind.
bool Init();
void Done();
bool IsInitialized();
z48PlatformContext* GetContext();

// Null on a thread that has none.
z48PThreadData* GetThreadData();
bool CreateThreadData();
void DeleteThreadData();

// The engine thread is the one that started the platform, later the one that ticks the timers.
bool IsEngineThread();
void SetEngineThread();

// Null while the platform does not run.
z48PMemMgr* GetMemMgr();
z48PSystem* GetSystem();
z48PLog* GetLog();
z48PBlockAllocMgr* GetBlockAllocMgr();
z48PMainThreadDispatcher* GetMainThreadDispatcher();
z48PScanRasterizer* GetScanRasterizer();
CCVGRenderer* GetVectorRenderer();
// Starts the manager when it does not run yet.
z48PTimerManager* GetTimerManager();
void SetTimerResolution(uint32_t periodMs);

z48Api::CPlatformCallbacks* GetHostServices();
void SetHostServices(z48Api::CPlatformCallbacks* services);

// The edition of the application that runs the engine.
uint32_t GetAppVariant();
void SetAppVariant(uint32_t variant);

// Long-lived objects of higher layers, each deleted by its own.
enum class ESubsystem : uint32_t { Api = 0, Search = 1, Count = 16 };
void SetSubsystemSlot(ESubsystem index, void* object);
void* GetSubsystemSlot(ESubsystem index);

// A word of the host, kept as it was first set.
void SetContextValueOnce(uint32_t value);
uint32_t GetContextValue();

// From the current block allocator; the memory comes back with the allocator's blocks.
void* BlockAlloc(size_t size);

// Files that are open, so that all of them can be closed when the storage goes away.
void RegisterActiveFile(z48PBinFile* file);
bool UnregisterActiveFile(z48PBinFile* file);
bool SuspendActiveFiles();
void CloseActiveFile(z48PWTextRef path);
// Puts the source file in the place of the target, or deletes the source; files open on it go on at the target.
bool RelocateActiveFile(z48PWTextRef source, z48PWTextRef target, bool move);

}  // namespace z48Platform

// Gives a foreign thread the shared API thread data for a scope. Such threads run one at a time.
class z48PThreadDataScope {
public:
    z48PThreadDataScope();
    ~z48PThreadDataScope();
    z48PThreadDataScope(const z48PThreadDataScope&) = delete;
    z48PThreadDataScope& operator=(const z48PThreadDataScope&) = delete;

private:
    z48PThreadData* m_previous;
};

// Borrows the calling thread's work buffer, or half of it, for a scope. Empty when it is lent already.
class z48PWorkBuffer {
public:
    // Asking for a part that is lent is a mistake, but for HalfIfFree.
    enum EPart { Whole, Half, HalfIfFree };
    explicit z48PWorkBuffer(EPart part);
    ~z48PWorkBuffer();
    z48PWorkBuffer(const z48PWorkBuffer&) = delete;
    z48PWorkBuffer& operator=(const z48PWorkBuffer&) = delete;

    explicit operator bool() const { return !m_bytes.empty(); }
    std::span<uint8_t> Bytes() const { return m_bytes; }

    // Replaces the thread's buffer by one of that size. It must not be lent.
    static bool Allocate(size_t size);
    static size_t GetSize(EPart part);
    static bool Contains(const void* address);

private:
    std::span<uint8_t> m_bytes;
    uint32_t m_parts = 0;
};
