// Sets of buffers that outlive their users, so that hot paths need not go to the heap each time.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"

// A pool of buffers that grow with what is asked of them. One thread uses it.
class BuffSystem : public z48PHeapObject {
public:
    BuffSystem() = default;
    ~BuffSystem() { ReleaseAll(); }
    BuffSystem(const BuffSystem&) = delete;
    BuffSystem& operator=(const BuffSystem&) = delete;

    // Starts with count buffers of that size. A buffer that is too small grows by at least growth bytes; with allowNew
    // the pool makes another one when all are lent.
    bool Init(size_t count, size_t bufferSize, size_t growth, bool allowNew);
    void ReleaseAll();

    // Null when no buffer is free or memory runs out.
    void* Alloc(size_t size);
    // Keeps the contents. A buffer that cannot grow stays as it was and null comes back.
    void* Realloc(void* data, size_t size);
    void Free(void* data);

    size_t GetCount() const { return m_buffers.size(); }
    size_t GetFreeCount() const;
    size_t GetCapacity() const;  // bytes of all buffers

private:
    struct TBuffer;

    bool Add();
    TBuffer* Grow(TBuffer* buffer, size_t size);

    z48std::vector<TBuffer*> m_buffers;
    TBuffer* m_free = nullptr;
    size_t m_bufferSize = 0;
    size_t m_growth = 0;
    bool m_allowNew = false;
};

// Four buffers, each with a lock of its own: z48PScopedLock(buffers, index) holds one. Whoever needs several locks them
// in the order of their indices.
class z48PLockedBuffers : public z48PHeapObject, public z48PLockable {
public:
    static constexpr size_t kCount = 4;

    z48PMutex* GetMutex(int32_t key) override;

    // Replaces the buffers, unless they have these sizes already. One that there is no memory for has the size 0.
    void SetSizes(const std::array<size_t, kCount>& sizes);

    std::span<uint8_t> GetBuffer(size_t index) const {
        return {m_buffers[index].data.GetData(), m_buffers[index].data.GetSize()};
    }
    // How many bytes from the start are taken by whoever holds the lock. A count beyond the buffer is refused.
    size_t GetUsed(size_t index) const { return m_buffers[index].used; }
    bool SetUsed(size_t index, size_t used);

private:
    struct TBuffer {
        z48PMutex lock;
        CMemBuffer data;
        size_t used = 0;
    };
    std::array<TBuffer, kCount> m_buffers;
};

// Three buffers, each either of its own or borrowed.
class z48POwnedBuffers : public z48PHeapObject {
public:
    static constexpr size_t kCount = 3;

    // A new buffer of the set's own; 0 only forgets the old one.
    bool Allocate(size_t index, size_t size);
    void Borrow(size_t index, std::span<uint8_t> bytes);
    std::span<uint8_t> Get(size_t index) const { return m_buffers[index].bytes; }
    void Reset();

private:
    struct TBuffer {
        CMemBuffer own;
        std::span<uint8_t> bytes;
    };
    std::array<TBuffer, kCount> m_buffers;
};
