// The engine heap.
//
// Every engine object and container takes its memory here: classes through z48PHeapObject, containers through the
// aliases of Platform/Core/Z48Std.h, raw buffers through z48PHeapAllocate. The manager sits on the process heap and
// counts the bytes in use. A refused request asks the host to free memory, tries again and logs. Then `new` and the
// containers throw std::bad_alloc; who asks for a buffer, whose size may come from outside, is answered null. Any
// thread may allocate and free.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

class z48PMemMgr {
public:
    // The heap that everything uses. It exists as long as the process, so blocks may be taken and freed before, during
    // and after the platform's life.
    static z48PMemMgr& Get();

    // Begins a new count of the peak. The budget is the host's wish; it is not enforced.
    bool Init(size_t budget);

    // Blocks are aligned as malloc's are: for every standard type.
    void* Allocate(size_t size);
    void* AllocateZeroed(size_t count, size_t elementSize);
    // Null makes it Allocate. A failure leaves the old block as it was.
    void* Reallocate(void* block, size_t size);
    void Free(void* block);

    // Counts memory that lives outside this heap, such as bitmaps: added when made, subtracted when given back.
    void AddExternal(int64_t amount) { Count(amount); }
    // Bytes in use now and at most. What other threads have just taken or freed may be missing, 64 KB a thread.
    size_t GetCurrent();
    size_t GetPeak();
    void ResetPeak();
    // Logs the peak: always, or only when it has grown since it was last logged.
    void TrackAllocations(bool onlyWhenGrown);

    enum class EFatal { Corruption, BadUsage, OutOfMemory };
    static void FatalError(EFatal kind);

    // Exchanges two ranges that must not overlap.
    static void Swap(void* first, void* second, size_t size);

private:
    // Threads that all counted in one place would wait for each other at every block, so each keeps an account of its
    // own and settles it now and then, and at its end.
    struct TAccount;
    static thread_local TAccount t_account;

    constexpr z48PMemMgr() = default;
    void Count(int64_t amount);
    void Settle();
    void Add(int64_t amount, int64_t highest);

    std::atomic<int64_t> m_current = 0;
    std::atomic<int64_t> m_peak = 0;
    std::atomic<size_t> m_reported = 0;
};

// The same without a manager at hand.
void* z48PHeapAllocate(size_t size) noexcept;
void* z48PHeapReallocate(void* block, size_t size) noexcept;
void z48PHeapFree(void* block) noexcept;
// For `new` and the containers. Throws std::bad_alloc.
void* z48PHeapNew(size_t size);

// Reverses the byte order of each element in the first length bytes. Widths below 2 change nothing.
void z48PSwapBytes(void* buffer, size_t length, size_t elementWidth);

// Base of engine classes.
class z48PHeapObject {
public:
    static void* operator new(size_t size) { return z48PHeapNew(size); }
    static void operator delete(void* block) noexcept { z48PHeapFree(block); }
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void*, void*) noexcept {}
};
