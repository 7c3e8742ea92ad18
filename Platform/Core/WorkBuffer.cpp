// The growable buffer and the work buffer that each thread keeps for whoever needs much memory for a moment.

#include "Platform/Core/Assert.h"
#include "Platform/Core/Platform.h"

namespace {

constexpr size_t kWorkerBuffer = 64 * 1024;
constexpr uint32_t kLowerHalf = 1;
constexpr uint32_t kUpperHalf = 2;

std::span<uint8_t> GetBuffer() {
    const z48PThreadData* data = z48Platform::GetThreadData();
    if (!data) return {};
    return {data->workBuffer.GetData(), data->workBuffer.GetSize()};
}

}  // namespace

// When memory runs out, the old block stays in m_data but the size drops to 0, so its content no
// longer counts and a later call with another size can still reallocate it.
bool CMemBuffer::Resize(size_t size) {
    if (size == m_size) return true;
    if (size == 0) {
        z48PHeapFree(m_data);
        m_data = nullptr;
        m_size = 0;
        return true;
    }
    uint8_t* data = static_cast<uint8_t*>(z48PHeapReallocate(m_data, size));
    if (data) m_data = data;
    m_size = data ? size : 0;
    return data != nullptr;
}

// Leaves the span empty when it gets nothing. HalfIfFree accepts that quietly, while the other
// requests assert. With 65536 bytes and the lower half taken (1), a half request gets part 2, the
// bytes 32768 to 65535; a Whole request needs both bits clear.
z48PWorkBuffer::z48PWorkBuffer(EPart part) {
    z48PThreadData* data = z48Platform::GetThreadData();
    if (!data || (GetBuffer().empty() && !Allocate(kWorkerBuffer))) return;

    uint32_t parts = kLowerHalf | kUpperHalf;
    if (part == HalfIfFree && data->workBufferInUse == parts) return;
    if (part != Whole) parts = data->workBufferInUse & kLowerHalf ? kUpperHalf : kLowerHalf;
    if (!Z48_ASSERT_AS(!(data->workBufferInUse & parts), "false")) return;

    const std::span<uint8_t> buffer = GetBuffer();
    const size_t half = buffer.size() / 2;
    m_bytes = part == Whole ? buffer : buffer.subspan(parts == kUpperHalf ? half : 0, half);
    m_parts = parts;
    data->workBufferInUse |= parts;
}

z48PWorkBuffer::~z48PWorkBuffer() {
    // Clears bits in the record of the running thread, so the object must end on the thread that
    // made it and before that thread's data goes.
    if (m_parts) z48Platform::GetThreadData()->workBufferInUse &= ~m_parts;
}

bool z48PWorkBuffer::Allocate(size_t size) {
    z48PThreadData* data = z48Platform::GetThreadData();
    // Resizing would pull the memory from under the spans already handed out.
    if (!data || !Z48_ASSERT(data->workBufferInUse == 0)) return false;
    return data->workBuffer.Resize(0) && data->workBuffer.Resize(size);  // nothing of the old one is kept
}

size_t z48PWorkBuffer::GetSize(EPart part) {
    return part == Whole ? GetBuffer().size() : GetBuffer().size() / 2;
}

bool z48PWorkBuffer::Contains(const void* address) {
    const std::span<uint8_t> buffer = GetBuffer();
    const uintptr_t begin = reinterpret_cast<uintptr_t>(buffer.data());
    // One unsigned comparison tests both ends: an address below the buffer wraps round to a huge
    // number. With a buffer at 0x1000 of 0x100 bytes, 0x10FF gives 0xFF and is inside, 0x1100
    // gives 0x100 and is not. An empty buffer contains nothing.
    return reinterpret_cast<uintptr_t>(address) - begin < buffer.size();
}
