// Memory for many small pieces that die together: a map tile, a set of labels, a frame's batches.
//
// An allocator carves pieces out of large blocks and never frees a single one; FreeAll gives its blocks back at once.
// It lends them from the manager, which keeps returned ones for whoever asks next. Engine thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48MemMgr.h"

class z48PBlockAllocMgr : public z48PHeapObject {
public:
    class PAllocator;
    class TCurrentAllocator;

    // The smallest block has blockSize bytes; the manager holds at most limit bytes, 0 for any number.
    explicit z48PBlockAllocMgr(size_t blockSize = 65536, size_t limit = 0) : m_blockSize(blockSize), m_limit(limit) {}
    // Takes its blocks, and 32 bytes more for each, out of the buffer as long as they fit, then from the heap.
    z48PBlockAllocMgr(std::span<uint8_t> buffer, size_t blockSize, size_t limit = 0)
        : m_blockSize(blockSize), m_limit(limit), m_buffer(buffer), m_bufferRest(buffer) {}
    ~z48PBlockAllocMgr();
    z48PBlockAllocMgr(const z48PBlockAllocMgr&) = delete;
    z48PBlockAllocMgr& operator=(const z48PBlockAllocMgr&) = delete;

    // Gives free blocks back to the heap, the smallest first, until the free bytes are at most the given share of the
    // used ones or no more than limit bytes are held.
    void Trim(float ratio, size_t limit);
    void ReleaseFreeBlocks();
    void ReportAllocStatus() const;
    // Where no block has been made yet.
    std::span<uint8_t> GetBufferRest() const { return m_bufferRest; }

private:
    struct TBlock;

    // A block of at least that size, null when there is none.
    TBlock* GetBlock(size_t size);
    TBlock* NewBlock(size_t size);
    void* TakeFromBuffer(size_t size);
    void ReturnBlock(TBlock* block);
    void Release(size_t size);

    size_t m_blockSize;
    size_t m_limit;
    TBlock* m_freeBlocks = nullptr;  // from small to large
    size_t m_total = 0;              // bytes of all blocks
    size_t m_free = 0;               // bytes of the free ones
    PAllocator* m_allocators = nullptr;
    std::span<uint8_t> m_buffer;
    std::span<uint8_t> m_bufferRest;
};

class z48PBlockAllocMgr::PAllocator : public z48PHeapObject {
public:
    // On the platform's manager. With resetWithScope the end of a TCurrentAllocator gives all blocks back.
    explicit PAllocator(bool resetWithScope = false);
    PAllocator(z48PBlockAllocMgr* manager, bool resetWithScope);
    ~PAllocator();
    PAllocator(const PAllocator&) = delete;
    PAllocator& operator=(const PAllocator&) = delete;

    // Aligned for every standard type. Null when no block can be had.
    void* Alloc(size_t size);
    // Takes blocks for at least that many bytes; answers the bytes obtained.
    size_t Reserve(size_t size);
    void FreeAll();
    size_t GetFreeSpace() const;
    void ReportAllocStatus() const;

private:
    friend class z48PBlockAllocMgr;

    void Push(TBlock* block);
    void SortFront();

    z48PBlockAllocMgr* m_manager;
    bool m_resetWithScope;
    // Requests are served from the first block. Behind it the one with the most free bytes comes first.
    TBlock* m_blocks = nullptr;
    PAllocator* m_previous = nullptr;
    PAllocator* m_next = nullptr;
};

// Makes an allocator the one that z48Platform::BlockAlloc draws on, for a scope. Scopes nest.
class z48PBlockAllocMgr::TCurrentAllocator {
public:
    explicit TCurrentAllocator(PAllocator& allocator);
    ~TCurrentAllocator();
    TCurrentAllocator(const TCurrentAllocator&) = delete;
    TCurrentAllocator& operator=(const TCurrentAllocator&) = delete;

private:
    PAllocator& m_allocator;
    PAllocator* m_previous = nullptr;
};
