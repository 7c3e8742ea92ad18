/*
 * Keeps bytes in one block: writes append, reads advance the front, and the space in front of the
 * read position comes back when Compact or Remove moves the rest down.
 */
#include "Platform/Sockets/SockBuffer.h"

#include <cstring>

bool z48PSockBuffer::Resize(uint32_t size, uint32_t slack) {
    if (size == m_capacity) return true;
    auto* data = size ? static_cast<uint8_t*>(z48PHeapAllocate(size_t{size} + slack)) : nullptr;
    m_capacity = data ? size : 0;
    // Clamped before the copy: shrinking 100 to 50 with 80 written keeps 50, and without new
    // memory nothing is copied.
    m_write = std::min(m_write, m_capacity);
    m_read = std::min(m_read, m_write);
    if (m_write) std::memcpy(data, m_data, m_write);
    z48PHeapFree(m_data);
    m_data = data;
    return m_capacity == size;
}

bool z48PSockBuffer::Write(const void* bytes, uint32_t count) {
    if (count > m_capacity - m_write) return false;
    if (count) std::memcpy(m_data + m_write, bytes, count);
    m_write += count;
    return true;
}

bool z48PSockBuffer::Read(void* bytes, uint32_t count) {
    if (count > m_write - m_read) return false;
    if (count) std::memcpy(bytes, m_data + m_read, count);
    m_read += count;
    return true;
}

uint32_t z48PSockBuffer::Compact() {
    return Remove(0, m_read);
}

uint32_t z48PSockBuffer::Remove(uint32_t position, uint32_t count) {
    if (position >= m_read) return 0;
    // With 10 read, Remove(2, 20) takes out 8; the unread bytes move down too.
    count = std::min(count, m_read - position);
    std::memmove(m_data + position, m_data + position + count, m_write - position - count);
    m_read -= count;
    m_write -= count;
    return count;
}
