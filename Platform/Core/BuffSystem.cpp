/*
 * Lends buffers in three ways. The pool keeps a record in front of each buffer, so that Realloc
 * and Free find it from the bare pointer, and links the free ones into a list. The locked set
 * replaces its four buffers while holding all their locks. The third set points either to memory
 * of its own or to bytes that a caller lends it.
 */
#include "Platform/Core/BuffSystem.h"

#include <algorithm>
#include <cstddef>

#include "Platform/Core/Assert.h"

// What the callers get follows it.
struct alignas(std::max_align_t) BuffSystem::TBuffer {
    size_t capacity;
    uint32_t index;  // in m_buffers
    TBuffer* nextFree;

    void* GetData() { return this + 1; }
    // Valid only for a pointer that GetData gave out, not for one into the middle of a buffer.
    static TBuffer* Of(void* data) { return static_cast<TBuffer*>(data) - 1; }
};

bool BuffSystem::Init(size_t count, size_t bufferSize, size_t growth, bool allowNew) {
    // Pointers lent before this call become invalid.
    ReleaseAll();
    m_bufferSize = bufferSize;
    m_growth = growth;
    m_allowNew = allowNew;
    while (GetCount() < count) {
        if (!Add()) return false;
    }
    return true;
}

void BuffSystem::ReleaseAll() {
    for (TBuffer* buffer : m_buffers) z48PHeapFree(buffer);
    m_buffers.clear();
    m_free = nullptr;
}

// Adds a free buffer.
bool BuffSystem::Add() {
    const size_t index = GetCount();
    // The entry comes first, so that a new buffer is sure to have its place in m_buffers; it is
    // removed again if the allocation fails.
    if (!z48std::TryResize(m_buffers, index + 1)) return false;
    TBuffer* buffer = static_cast<TBuffer*>(z48PHeapAllocate(sizeof(TBuffer) + m_bufferSize));
    if (!buffer) {
        m_buffers.pop_back();
        return false;
    }
    *buffer = {m_bufferSize, static_cast<uint32_t>(index), m_free};
    m_buffers[index] = m_free = buffer;
    return true;
}

BuffSystem::TBuffer* BuffSystem::Grow(TBuffer* buffer, size_t size) {
    if (size <= buffer->capacity) return buffer;
    // With a capacity of 1000 and a growth of 500, a request for 1100 gives 1500 and one for 2000
    // gives exactly 2000.
    const size_t capacity = std::max(size, buffer->capacity + m_growth);
    if (capacity > SIZE_MAX - sizeof(TBuffer)) return nullptr;
    buffer = static_cast<TBuffer*>(z48PHeapReallocate(buffer, sizeof(TBuffer) + capacity));
    if (!buffer) return nullptr;
    buffer->capacity = capacity;
    // The buffer may have moved, and ReleaseAll frees what is entered here.
    m_buffers[buffer->index] = buffer;
    return buffer;
}

void* BuffSystem::Alloc(size_t size) {
    if (!m_free && !(m_allowNew && Add())) return nullptr;
    // Read before Grow, which may move the buffer and leave m_free pointing to its old place. As
    // m_free changes only after success, a failed request leaves the buffer in the list.
    TBuffer* next = m_free->nextFree;
    TBuffer* buffer = Grow(m_free, size);
    if (!buffer) return nullptr;
    m_free = next;
    return buffer->GetData();
}

void* BuffSystem::Realloc(void* data, size_t size) {
    if (!data) return Alloc(size);
    TBuffer* buffer = Grow(TBuffer::Of(data), size);
    return buffer ? buffer->GetData() : nullptr;
}

void BuffSystem::Free(void* data) {
    if (!data) return;
    TBuffer* buffer = TBuffer::Of(data);
    // The buffer keeps the capacity it has grown to and is the next one lent.
    buffer->nextFree = m_free;
    m_free = buffer;
}

size_t BuffSystem::GetFreeCount() const {
    size_t count = 0;
    for (const TBuffer* buffer = m_free; buffer; buffer = buffer->nextFree) ++count;
    return count;
}

size_t BuffSystem::GetCapacity() const {
    size_t capacity = 0;
    for (const TBuffer* buffer : m_buffers) capacity += buffer->capacity;
    return capacity;
}

z48PMutex* z48PLockedBuffers::GetMutex(int32_t key) {
    // The cast turns a negative key into a large number, so one comparison refuses both ends.
    return static_cast<uint32_t>(key) < kCount ? &m_buffers[key].lock : nullptr;
}

void z48PLockedBuffers::SetSizes(const std::array<size_t, kCount>& sizes) {
    const z48PScopedLock locks[] = {z48PScopedLock(*this, 0), z48PScopedLock(*this, 1), z48PScopedLock(*this, 2),
                                    z48PScopedLock(*this, 3)};
    const auto hasSize = [](const TBuffer& buffer, size_t size) { return buffer.data.GetSize() == size; };
    // Equal sizes leave contents and used counts alone.
    if (std::equal(m_buffers.begin(), m_buffers.end(), sizes.begin(), hasSize)) return;
    // All of them go before the first new one comes: together they may be large.
    for (TBuffer& buffer : m_buffers) {
        buffer.data.Resize(0);
        buffer.used = 0;
    }
    for (size_t index = 0; index < kCount; ++index) m_buffers[index].data.Resize(sizes[index]);
}

bool z48PLockedBuffers::SetUsed(size_t index, size_t used) {
    if (!Z48_ASSERT_AS(used <= m_buffers[index].data.GetSize(), "(uint32)val<=m_nSize1")) return false;
    m_buffers[index].used = used;
    return true;
}

bool z48POwnedBuffers::Allocate(size_t index, size_t size) {
    TBuffer& buffer = m_buffers[index];
    buffer.own.Resize(0);
    const bool allocated = buffer.own.Resize(size);
    // Set after a failure too, so that the span doesn't go on pointing to the old buffer.
    buffer.bytes = {buffer.own.GetData(), buffer.own.GetSize()};
    return allocated;
}

// The set doesn't own these bytes; the lender has to keep them alive while they are in use here.
void z48POwnedBuffers::Borrow(size_t index, std::span<uint8_t> bytes) {
    m_buffers[index].own.Resize(0);
    m_buffers[index].bytes = bytes;
}

void z48POwnedBuffers::Reset() {
    for (size_t index = 0; index < kCount; ++index) Borrow(index, {});
}
