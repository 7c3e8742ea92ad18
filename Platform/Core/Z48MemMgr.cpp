/*
 * Serves the engine's heap from malloc and keeps count of the bytes in use and their peak. A head
 * in front of each block holds its size, so that Reallocate and Free can count without being told
 * it. Count gathers the changes in an account of the thread, and Settle hands them to the shared
 * totals when they grow large, when a total is asked for or when the thread ends. The free
 * functions pass on to the one z48PMemMgr, and z48PHeapNew turns its null into bad_alloc.
 */
#include "Platform/Core/Z48MemMgr.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"

namespace {

// Stands in front of every block and keeps what follows it as aligned as malloc's own.
struct alignas(std::max_align_t) TBlockHead {
    // The size asked for, without the head.
    size_t size;
};

constexpr int64_t kAccountLimit = 64 * 1024;
// The largest size to which the head can be added without wrapping round to a small request.
constexpr size_t kMaxSize = SIZE_MAX - sizeof(TBlockHead);

// Holds only for blocks that came from Allocate or Reallocate; for another pointer it would read
// foreign memory as the head.
TBlockHead* HeadOf(void* block) {
    return static_cast<TBlockHead*>(block) - 1;
}

// Asks the process heap, and the host for memory when that refuses, until the request succeeds or the host gives up.
template <class Request>
TBlockHead* AskPatiently(Request request) {
    for (;;) {
        if (void* head = request()) return static_cast<TBlockHead*>(head);
        z48Api::CPlatformCallbacks* host = z48Platform::GetHostServices();
        if (!host || !host->FreeMemory()) return nullptr;
    }
}

void* AllocFail(size_t size) {
    z48PRetry::NoteRefusal();
    // Telling about it may need memory too, and that must not end in telling about it for ever.
    static thread_local bool telling = false;
    if (telling) return nullptr;
    telling = true;
    Z48_LOG(Fatal, "Out of memory allocating %zu bytes", size);
    Z48_ASSERT_AS(false, "false");
    telling = false;
    return nullptr;
}

void Report(const char16_t* text, z48PException::PTypes type) {
    z48PSystem::ShowMessage(u"Error", text, 0);
    z48PRaise(type, 0, __LINE__, Z48_SOURCE, text);
}

}  // namespace

z48PMemMgr& z48PMemMgr::Get() {
    // Constant initialization makes the heap usable by constructors of static objects, before Init
    // has run.
    static constinit z48PMemMgr heap;
    return heap;
}

bool z48PMemMgr::Init(size_t /*budget*/) {
    // Blocks handed out earlier stay counted, so the peak starts at what is in use now and not at
    // 0.
    ResetPeak();
    m_reported.store(0, std::memory_order_relaxed);
    return true;
}

void* z48PMemMgr::Allocate(size_t size) {
    if (size > kMaxSize) return AllocFail(size);
    // A size of 0 still gets a block of its own, as the head is always asked for; null therefore
    // means failure.
    TBlockHead* head = AskPatiently([=] { return std::malloc(sizeof(TBlockHead) + size); });
    if (!head) return AllocFail(size);
    head->size = size;
    Count(static_cast<int64_t>(size));
    return head + 1;
}

void* z48PMemMgr::AllocateZeroed(size_t count, size_t elementSize) {
    size_t size;
    if (__builtin_mul_overflow(count, elementSize, &size)) return nullptr;
    void* block = Allocate(size);
    if (block) std::memset(block, 0, size);
    return block;
}

void* z48PMemMgr::Reallocate(void* block, size_t size) {
    if (!block) return Allocate(size);
    if (size > kMaxSize) return AllocFail(size);
    // Read before the call, because realloc may free the old head.
    const size_t oldSize = HeadOf(block)->size;
    // A refused realloc leaves the old block untouched. That is why it can be tried again, and why
    // the caller still owns the block when null comes back; CMemBuffer::Resize relies on this.
    TBlockHead* head = AskPatiently([=] { return std::realloc(HeadOf(block), sizeof(TBlockHead) + size); });
    if (!head) return AllocFail(size);
    head->size = size;
    Count(static_cast<int64_t>(size) - static_cast<int64_t>(oldSize));
    return head + 1;
}

void z48PMemMgr::Free(void* block) {
    if (!block) return;
    TBlockHead* head = HeadOf(block);
    Count(-static_cast<int64_t>(head->size));
    std::free(head);
}

struct z48PMemMgr::TAccount {
    enum EState : uint8_t { New, Open, Closed };

    int64_t amount = 0;
    // After +40000, +20000 and -50000 the amount is 10000 and this is 60000, so a short rise is
    // not lost to the peak.
    int64_t highest = 0;  // of the amount, since it was last settled
    EState state = New;

    // Sees to the last settlement. Whatever the thread frees even later is counted at once.
    struct TCloser {
        ~TCloser() {
            // Settles before closing. The account has no destructor of its own, so blocks freed by
            // thread-local objects that go later can still read its state.
            z48PMemMgr::Get().Settle();
            t_account.state = Closed;
        }
    };
};

constinit thread_local z48PMemMgr::TAccount z48PMemMgr::t_account;

void z48PMemMgr::Count(int64_t amount) {
    TAccount& account = t_account;
    if (account.state != TAccount::Open) [[unlikely]] {
        if (account.state == TAccount::Closed) return Add(amount, amount);
        // Made on the thread's first count, which registers its destructor for the end of the
        // thread.
        static thread_local TAccount::TCloser closer;
        account.state = TAccount::Open;
    }
    account.amount += amount;
    account.highest = std::max(account.highest, account.amount);
    // Keeps what a thread holds back near 64 KB either way, so the shared totals are touched
    // rarely by small blocks.
    if (account.highest > kAccountLimit || account.amount < -kAccountLimit) Settle();
}

void z48PMemMgr::Settle() {
    TAccount& account = t_account;
    Add(std::exchange(account.amount, 0), std::exchange(account.highest, 0));
}

void z48PMemMgr::Add(int64_t amount, int64_t highest) {
    // fetch_add answers the total before the change, which is what the highest value is relative
    // to. With 1000000 in use, an amount of 10000 and a highest of 60000 give a total of 1010000
    // and a candidate peak of 1060000.
    highest += m_current.fetch_add(amount, std::memory_order_relaxed);
    int64_t peak = m_peak.load(std::memory_order_relaxed);
    // A failed exchange loads the newer peak, so the loop ends once another thread has stored one
    // at least as high.
    while (highest > peak && !m_peak.compare_exchange_weak(peak, highest, std::memory_order_relaxed)) {
    }
}

// Settles the calling thread alone; what others still hold in their accounts is missing. The
// shared sum may even be below zero for a while, when a block's release is settled before its
// allocation, hence the saturation.
size_t z48PMemMgr::GetCurrent() {
    Settle();
    return z48Saturate<size_t>(m_current.load(std::memory_order_relaxed));
}

size_t z48PMemMgr::GetPeak() {
    Settle();
    return z48Saturate<size_t>(m_peak.load(std::memory_order_relaxed));
}

void z48PMemMgr::ResetPeak() {
    // Otherwise a high mark from before the reset would raise the new peak at the next settlement.
    Settle();
    m_peak.store(m_current.load(std::memory_order_relaxed), std::memory_order_relaxed);
}

void z48PMemMgr::TrackAllocations(bool onlyWhenGrown) {
    const size_t peak = GetPeak();
    if (onlyWhenGrown && peak <= m_reported.load(std::memory_order_relaxed)) return;
    Z48_LOG(Info, "Engine memory peak : %zu", peak);
    m_reported.store(peak, std::memory_order_relaxed);
}

void z48PMemMgr::FatalError(EFatal kind) {
    switch (kind) {
        case EFatal::Corruption:
            return Report(u"Memory management fatal error ( memory corruption )", z48PException::excPointer);
        case EFatal::BadUsage:
            return Report(u"Memory management fatal error ( memory bad usage )", z48PException::excPointer);
        case EFatal::OutOfMemory:
            return Report(u"Out of memory", z48PException::excMemory);
    }
}

void z48PMemMgr::Swap(void* first, void* second, size_t size) {
    uint8_t* p1 = static_cast<uint8_t*>(first);
    uint8_t* p2 = static_cast<uint8_t*>(second);
    // The ranges must be the same or lie apart. With a size of 8, p2 = p1 + 4 is refused and p2 =
    // p1 + 8 is accepted.
    if (!Z48_ASSERT_AS((p1 <= p2 || p1 >= p2 + size) && (p2 <= p1 || p2 >= p1 + size),
                       "( p1 <= p2 || p1 >= p2 + nSize ) && ( p2 <= p1 || p2 >= p1 + nSize )")) {
        return;
    }
    if (p1 != p2) std::swap_ranges(p1, p1 + size, p2);
}

void* z48PHeapAllocate(size_t size) noexcept {
    return z48PMemMgr::Get().Allocate(size);
}

void* z48PHeapReallocate(void* block, size_t size) noexcept {
    return z48PMemMgr::Get().Reallocate(block, size);
}

void z48PHeapFree(void* block) noexcept {
    z48PMemMgr::Get().Free(block);
}

void* z48PHeapNew(size_t size) {
    if (void* const block = z48PHeapAllocate(size)) return block;
    throw std::bad_alloc();
}

void z48PSwapBytes(void* buffer, size_t length, size_t elementWidth) {
    // Single bytes have no order to turn, and a width of 0 must not reach the division.
    if (elementWidth < 2) return;
    uint8_t* element = static_cast<uint8_t*>(buffer);
    // The length is in bytes, and a remainder stays as it is: 10 bytes of width 4 turn two
    // elements and leave the last 2 bytes alone.
    for (size_t count = length / elementWidth; count > 0; --count, element += elementWidth) {
        std::reverse(element, element + elementWidth);
    }
}
