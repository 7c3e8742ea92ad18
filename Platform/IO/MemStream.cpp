/*
 * Reads and writes bytes in memory, held in a heap buffer of its own or by the caller. What adds
 * data asks Reserve for room first, and only a buffer of its own can grow there. Bytes attached as
 * const have a capacity of 0, so a write to them ends in GrowBuffer's refusal. The position must
 * stay within the size, because Read and ReadValue subtract the two as unsigned numbers.
 */
#include "Platform/IO/MemStream.h"

#include <algorithm>

#include "Platform/Core/Exception.h"

namespace {

constexpr uint64_t kGrowthStep = 64;
constexpr uint64_t kMostReserve = 1 << 20;

// What a buffer is given when it must hold size bytes: always a little more, and half as much again up to a limit, so
// that many small writes rarely move it.
uint32_t GetGrownCapacity(uint64_t size, uint64_t capacity) {
    // An empty buffer that must hold 100 bytes gets 128; one of 1024 that must hold 1025 gets
    // 1600. From 2 MB on it grows by about 1 MB at a time.
    const uint64_t wanted = std::max(size, capacity + std::min(capacity / 2, kMostReserve));
    return static_cast<uint32_t>(std::min<uint64_t>(wanted / kGrowthStep * kGrowthStep + kGrowthStep, UINT32_MAX));
}

}  // namespace

z48PBinMem& z48PBinMem::operator=(z48PBinMem&& other) noexcept {
    if (this == &other) return *this;
    Close();
    m_data = std::exchange(other.m_data, nullptr);
    m_size = std::exchange(other.m_size, 0);
    m_capacity = std::exchange(other.m_capacity, 0);
    m_position = std::exchange(other.m_position, 0);
    // The other stream is left as after Close, without a buffer but ready to make one of its own.
    m_ownsBuffer = std::exchange(other.m_ownsBuffer, true);
    return *this;
}

bool z48PBinMem::Close() {
    if (m_ownsBuffer) z48PHeapFree(m_data);
    m_data = nullptr;
    m_size = m_capacity = m_position = 0;
    m_ownsBuffer = true;
    return true;
}

bool z48PBinMem::Create(uint32_t capacity, bool empty) {
    if (!m_ownsBuffer) Close();
    // A buffer of its own is used again if it is large enough. With the size at 0 first, GrowTo
    // clears all of it, old data included.
    m_size = m_position = 0;
    return empty ? Reserve(capacity) : Reserve(capacity) && GrowTo(capacity);
}

bool z48PBinMem::Attach(void* buffer, uint32_t capacity, bool keepSize) {
    // Taken before Close, which resets the size. Data in a buffer of its own is not carried over,
    // so its length counts as 0.
    const uint32_t keptSize = m_ownsBuffer ? 0 : std::min(m_size, capacity);
    Close();
    m_data = static_cast<uint8_t*>(buffer);
    m_size = keepSize ? keptSize : capacity;
    m_capacity = capacity;
    m_ownsBuffer = false;
    return true;
}

bool z48PBinMem::Attach(const void* buffer, uint32_t size) {
    Attach(const_cast<void*>(buffer), size);
    m_capacity = 0;
    return true;
}

bool z48PBinMem::Compact(uint32_t capacity) {
    if (!m_ownsBuffer) {
        Z48_RAISE(excBufferOverflow, 0);
        return false;
    }
    capacity = std::max(capacity, m_size);
    if (capacity >= m_capacity) return true;
    // Only reached without data, since the capacity was raised to the size above. The stream is
    // not open afterwards.
    if (capacity == 0) return Close();
    void* data = z48PHeapReallocate(m_data, capacity);
    if (!data) return false;
    m_data = static_cast<uint8_t*>(data);
    m_capacity = capacity;
    return true;
}

bool z48PBinMem::GrowBuffer(uint64_t end) {
    if (!m_ownsBuffer || end > UINT32_MAX) {
        Z48_RAISE(excBufferOverflow, 0);
        return false;
    }
    const uint32_t capacity = GetGrownCapacity(end, m_capacity);
    void* data = z48PHeapReallocate(m_data, capacity);
    // The members change only after success, so a failed growth leaves the stream as it was.
    if (!data) return false;
    m_data = static_cast<uint8_t*>(data);
    m_capacity = capacity;
    return true;
}

bool z48PBinMem::GrowTo(uint64_t end) {
    if (end <= m_size) return true;
    if (!Reserve(end)) return false;
    // The room behind the size may still hold bytes from before the data was shortened, so it is
    // cleared here.
    std::memset(m_data + m_size, 0, end - m_size);
    m_size = static_cast<uint32_t>(end);
    return true;
}

bool z48PBinMem::SetSize(int64_t size) {
    if (size < 0 || !GrowTo(static_cast<uint64_t>(size))) return false;
    // GrowTo does nothing for a smaller size; the data is shortened here, and the buffer keeps its
    // capacity.
    m_size = static_cast<uint32_t>(size);
    m_position = std::min(m_position, m_size);
    return true;
}

bool z48PBinMem::Seek(int64_t offset, int32_t origin) {
    int64_t target;
    switch (origin) {
        case Begin:
            target = offset;
            break;
        case Current:
            target = m_position + offset;
            break;
        case End:
            target = m_size + offset;
            break;
        default:
            Z48_RAISE(excInvalidValue, 0);
            return false;
    }
    // A target behind the end lengthens the data: with 10 bytes, Seek(4, End) leaves 14 and the
    // position at 14. It fails where the buffer can't grow that far.
    if (target < 0 || !GrowTo(static_cast<uint64_t>(target))) return false;
    m_position = static_cast<uint32_t>(target);
    return true;
}

uint32_t z48PBinMem::Read(void* buffer, uint32_t count) {
    count = std::min(count, m_size - m_position);
    if (count == 0) return 0;
    std::memcpy(buffer, m_data + m_position, count);
    m_position += count;
    return count;
}

uint32_t z48PBinMem::Write(const void* buffer, uint32_t count) {
    // Added in 64 bits, so that an end beyond 4 GB is refused and does not wrap to a small one.
    if (count == 0 || !Reserve(uint64_t(m_position) + count)) return 0;
    std::memcpy(m_data + m_position, buffer, count);
    m_position += count;
    m_size = std::max(m_size, m_position);
    return count;
}

bool z48PBinMem::CopyTo(z48PStream& target, int64_t sourceOffset, int64_t targetOffset, uint32_t size) {
    if (sourceOffset < 0 || sourceOffset > m_size || size > m_size - sourceOffset) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    // A size of 0 stands for all that follows the offset.
    if (size == 0) size = static_cast<uint32_t>(m_size - sourceOffset);
    if (!target.Seek(targetOffset, Begin)) return false;
    if (target.Write(m_data + sourceOffset, size) != size) {
        Z48_RAISE(excPointer, 0);
        return false;
    }
    return true;
}

bool z48PBinMem::CopyFrom(z48PStream& source, int64_t sourceOffset, int64_t targetOffset, uint32_t size) {
    // Here too 0 means the rest of the source.
    const int64_t count = size > 0 ? size : source.GetSize() - sourceOffset;
    if (count < 0 || targetOffset < 0 || targetOffset > UINT32_MAX || !source.Seek(sourceOffset, Begin)) return false;
    const uint64_t end = static_cast<uint64_t>(targetOffset + count);
    if (!GrowTo(static_cast<uint64_t>(targetOffset)) || !Reserve(end)) return false;
    const uint32_t copied = source.Read(m_data + targetOffset, static_cast<uint32_t>(count));
    // After a short read the bytes that did arrive still count as data, though the call fails.
    m_size = std::max(m_size, static_cast<uint32_t>(targetOffset) + copied);
    if (copied != count) {
        Z48_RAISE(excPointer, 0);
        return false;
    }
    // Moves on from where it stood, not from targetOffset, so a caller that wants to read the
    // copied bytes must seek first.
    m_position = static_cast<uint32_t>(std::min<int64_t>(m_position + count, m_size));
    return true;
}
