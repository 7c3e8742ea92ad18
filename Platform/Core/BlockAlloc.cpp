/*
 * Carves small pieces out of large blocks, which move between the manager's free list and the
 * lists of its allocators. A request is served from an allocator's first block, then from its
 * roomiest one, then from a free block of the manager, and last from a new block in the buffer or
 * on the heap. FreeAll returns blocks to the free list, where they stay counted in m_total and
 * m_free until they are released. A scope object enters its allocator in the platform context, and
 * BlockAlloc draws on that one.
 */
#include "Platform/Core/BlockAlloc.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/PlatformContext.h"

namespace {

// Pieces are multiples of this, so the end of one is an aligned start for the next.
constexpr size_t kGranularity = 16;
static_assert(kGranularity % alignof(std::max_align_t) == 0);

}  // namespace

// A block is in one list at a time, the manager's or an allocator's, so one link is enough. The
// alignment also rounds up the size of this record, which makes the bytes behind it start aligned.
struct alignas(std::max_align_t) z48PBlockAllocMgr::TBlock {
    TBlock* next;
    size_t size;  // of what follows this record
    size_t free;
    bool isInBuffer;  // of the manager, not on the heap

    size_t GetUsed() const { return size - free; }
    uint8_t* GetEnd() { return reinterpret_cast<uint8_t*>(this + 1) + size; }
    const char* GetOrigin() const { return isInBuffer ? "buffer" : "heap"; }
    // The caller has checked that count fits; otherwise free would wrap around.
    void* Take(size_t count) {
        uint8_t* piece = reinterpret_cast<uint8_t*>(this + 1) + GetUsed();
        free -= count;
        return piece;
    }
};

z48PBlockAllocMgr::~z48PBlockAllocMgr() {
    if (m_free != m_total) Z48_LOG(Fatal, "Block allocator leaks detected");
    while (PAllocator* allocator = m_allocators) {
        // Has to come before m_manager is cleared, because the blocks go back through it. An
        // allocator that outlives the manager then answers null to Alloc.
        allocator->FreeAll();
        m_allocators = allocator->m_next;
        allocator->m_manager = nullptr;
    }
    ReleaseFreeBlocks();
}

z48PBlockAllocMgr::TBlock* z48PBlockAllocMgr::GetBlock(size_t size) {
    // The list runs from small to large, so the first block that fits is also the smallest that
    // does.
    TBlock** link = &m_freeBlocks;
    while (*link && (*link)->size < size) link = &(*link)->next;
    TBlock* block = *link;
    if (!block) return NewBlock(std::max(size, m_blockSize));
    *link = block->next;
    m_free -= block->size;
    return block;
}

z48PBlockAllocMgr::TBlock* z48PBlockAllocMgr::NewBlock(size_t size) {
    // No block is added without this check, so m_total stays within the limit and the subtraction
    // can't wrap. With a limit of 100000 and 65536 bytes held, 34464 are left and another 65536
    // are refused. Block records don't count.
    if (m_limit != 0 && size > m_limit - m_total) return nullptr;
    void* const inBuffer = TakeFromBuffer(sizeof(TBlock) + size);
    TBlock* block = static_cast<TBlock*>(inBuffer ? inBuffer : z48PHeapAllocate(sizeof(TBlock) + size));
    if (!block) return nullptr;
    *block = {nullptr, size, size, inBuffer != nullptr};
    m_total += size;
    return block;
}

void* z48PBlockAllocMgr::TakeFromBuffer(size_t size) {
    void* place = m_bufferRest.data();
    size_t left = m_bufferRest.size();
    // std::align moves place up to the alignment and takes the padding off left. If place is 8
    // bytes past a 16-byte boundary with 1000 left, 992 remain, and a request for 544 leaves a
    // rest of 448.
    if (!std::align(alignof(TBlock), size, place, left)) return nullptr;
    m_bufferRest = m_bufferRest.last(left - size);
    return place;
}

void z48PBlockAllocMgr::ReturnBlock(TBlock* block) {
    TBlock** link = &m_freeBlocks;
    while (*link && (*link)->size < block->size) link = &(*link)->next;
    // Forgets all pieces at once; pointers to them must not be used any more.
    block->free = block->size;
    block->next = *link;
    *link = block;
    m_free += block->size;
}

// Gives free blocks back to the heap, the smallest first, until that many bytes have gone.
void z48PBlockAllocMgr::Release(size_t size) {
    size_t released = 0;
    for (TBlock** link = &m_freeBlocks; *link && released < size;) {
        TBlock* block = *link;
        // Such a block is no heap allocation of its own and must not be freed as one.
        if (block->isInBuffer) {
            link = &block->next;
            continue;
        }
        *link = block->next;
        // Blocks go whole, so more than the wanted size may be released: 70000 wanted from two
        // blocks of 65536 frees both.
        released += block->size;
        z48PHeapFree(block);
    }
    m_total -= released;
    m_free -= released;
}

void z48PBlockAllocMgr::ReleaseFreeBlocks() {
    Release(m_free);
    // The rest of the buffer begins behind the last of its blocks that is lent.
    uint8_t* rest = m_buffer.data();
    for (const PAllocator* allocator = m_allocators; allocator; allocator = allocator->m_next) {
        for (TBlock* block = allocator->m_blocks; block; block = block->next) {
            if (block->isInBuffer) rest = std::max(rest, block->GetEnd());
        }
    }
    for (TBlock** link = &m_freeBlocks; TBlock* block = *link;) {
        // A free block in front of a lent one has to stay on the list, since the rest is one piece
        // at the end of the buffer. With blocks A, B and C in a row and B lent, A stays and the
        // room of C joins the rest.
        if (block->GetEnd() <= rest) {
            link = &block->next;
            continue;
        }
        *link = block->next;
        m_total -= block->size;
        m_free -= block->size;
    }
    m_bufferRest = m_buffer.subspan(static_cast<size_t>(rest - m_buffer.data()));
}

void z48PBlockAllocMgr::Trim(float ratio, size_t limit) {
    // With 100000 bytes used, 80000 free, a ratio of 0.5 and a limit of 160000, the ratio asks for
    // 30000 and the limit for 20000. The smaller amount is released, as meeting either condition
    // is enough.
    const size_t wanted = static_cast<size_t>(static_cast<float>(m_total - m_free) * ratio);
    if (m_total > limit && m_free > wanted) Release(std::min(m_free - wanted, m_total - limit));
}

void z48PBlockAllocMgr::ReportAllocStatus() const {
    int freeCount = 0;
    int usedCount = 0;
    size_t unused = 0;
    Z48_LOG(Info, "Block allocator manager report");
    for (const TBlock* block = m_freeBlocks; block; block = block->next) {
        Z48_LOG(Info, "%d. %zu ( free / %s)", ++freeCount, block->size, block->GetOrigin());
    }
    for (const PAllocator* allocator = m_allocators; allocator; allocator = allocator->m_next) {
        for (const TBlock* block = allocator->m_blocks; block; block = block->next) {
            Z48_LOG(Info, "%d. %zu ( alloc / %s )", freeCount + ++usedCount, block->size, block->GetOrigin());
        }
        unused += allocator->GetFreeSpace();
    }
    Z48_LOG(Info, "Total chunks no.: %d", freeCount + usedCount);
    Z48_LOG(Info, "Total allocated chunks: %d Size: %zu ", usedCount, m_total - m_free);
    Z48_LOG(Info, "Total free chunks: %d Size: %zu ", freeCount, m_free);

    int number = 0;
    for (const PAllocator* allocator = m_allocators; allocator; allocator = allocator->m_next, ++number) {
        // Allocators without blocks are skipped but counted, so the number is the place in the
        // list.
        if (!allocator->m_blocks) continue;
        Z48_LOG(Info, "Block allocator %d report", number);
        allocator->ReportAllocStatus();
    }
    Z48_LOG(Info, "Unused allocators space: %zu", unused);
}

z48PBlockAllocMgr::PAllocator::PAllocator(bool resetWithScope)
    : PAllocator(z48Platform::GetBlockAllocMgr(), resetWithScope) {}

z48PBlockAllocMgr::PAllocator::PAllocator(z48PBlockAllocMgr* manager, bool resetWithScope)
    : m_manager(manager), m_resetWithScope(resetWithScope) {
    if (!Z48_ASSERT_AS(m_manager, "m_pMgr != NULL")) return;
    m_next = m_manager->m_allocators;
    if (m_next) m_next->m_previous = this;
    m_manager->m_allocators = this;
}

z48PBlockAllocMgr::PAllocator::~PAllocator() {
    // The manager went first and has taken the blocks back; m_previous and m_next may point to
    // allocators that are gone.
    if (!m_manager) return;
    FreeAll();
    (m_previous ? m_previous->m_next : m_manager->m_allocators) = m_next;
    if (m_next) m_next->m_previous = m_previous;
}

void* z48PBlockAllocMgr::PAllocator::Alloc(size_t size) {
    // The upper bound keeps the rounding below from overflowing.
    if (!m_manager || size > SIZE_MAX / 2) return nullptr;
    // Rounds up to a multiple of 16: 20 becomes 32, and 32 stays.
    const size_t needed = (size + kGranularity - 1) & ~(kGranularity - 1);
    if (!m_blocks || m_blocks->free < needed) {
        // Only the first block shrinks, so the others are still in order. Once it is sorted in,
        // the roomiest block is in front, and if that is too small none fits.
        SortFront();
        if (!m_blocks || m_blocks->free < needed) {
            TBlock* block = m_manager->GetBlock(needed);
            if (!block) return nullptr;
            Push(block);
        }
    }
    return m_blocks->Take(needed);
}

void z48PBlockAllocMgr::PAllocator::Push(TBlock* block) {
    block->next = m_blocks;
    m_blocks = block;
}

// Moves the first block to its place among the others.
void z48PBlockAllocMgr::PAllocator::SortFront() {
    TBlock* block = m_blocks;
    if (!block) return;
    m_blocks = block->next;
    TBlock** link = &m_blocks;
    while (*link && (*link)->free > block->free) link = &(*link)->next;
    block->next = *link;
    *link = block;
}

size_t z48PBlockAllocMgr::PAllocator::Reserve(size_t size) {
    size_t reserved = 0;
    while (m_manager && reserved < size) {
        // Any block will do, and what the allocator still has free doesn't count. With blocks of
        // 65536 and none free, Reserve(100000) takes two and answers 131072.
        TBlock* block = m_manager->GetBlock(1);
        if (!block) {
            Z48_RAISE(excMemory, 0);
            break;
        }
        reserved += block->size;
        // Sorting before the push keeps everything behind the new first block in order, which
        // Alloc relies on.
        SortFront();
        Push(block);
    }
    return reserved;
}

void z48PBlockAllocMgr::PAllocator::FreeAll() {
    while (TBlock* block = m_blocks) {
        // Read before ReturnBlock, which overwrites next with the link of the free list.
        m_blocks = block->next;
        m_manager->ReturnBlock(block);
    }
}

// A sum over separate blocks: with 48 bytes free in each of two, this answers 96, yet a request
// for 64 needs another block.
size_t z48PBlockAllocMgr::PAllocator::GetFreeSpace() const {
    size_t free = 0;
    for (const TBlock* block = m_blocks; block; block = block->next) free += block->free;
    return free;
}

void z48PBlockAllocMgr::PAllocator::ReportAllocStatus() const {
    int number = 0;
    size_t used = 0;
    for (const TBlock* block = m_blocks; block; block = block->next) {
        Z48_LOG(Info, "Block %d: Alloc size: %zu , Free size: %zu", ++number, block->GetUsed(), block->free);
        used += block->GetUsed();
    }
    Z48_LOG(Info, "Total chunks no.: %d", number);
    Z48_LOG(Info, "Total alloc size: %zu", used);
    Z48_LOG(Info, "Total free size: %zu", GetFreeSpace());
}

z48PBlockAllocMgr::TCurrentAllocator::TCurrentAllocator(PAllocator& allocator) : m_allocator(allocator) {
    if (z48PlatformContext* context = z48Platform::GetContext()) {
        m_previous = std::exchange(context->currentAllocator, &allocator);
    }
}

z48PBlockAllocMgr::TCurrentAllocator::~TCurrentAllocator() {
    // This drops everything the allocator holds, including pieces made before the scope began.
    if (m_allocator.m_resetWithScope) m_allocator.FreeAll();
    if (z48PlatformContext* context = z48Platform::GetContext()) context->currentAllocator = m_previous;
}

void* z48Platform::BlockAlloc(size_t size) {
    z48PlatformContext* context = GetContext();
    z48PBlockAllocMgr::PAllocator* allocator = context ? context->currentAllocator : nullptr;
    // Without a current allocator the failed check is logged and the caller gets null.
    return Z48_ASSERT_AS(allocator, "Data.pCurrBlockAlloc != NULL") ? allocator->Alloc(size) : nullptr;
}
