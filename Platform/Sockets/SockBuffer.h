// The bytes of one direction of a connection: written at the end, read from the front, never grown on their own.
//
// Positions count from the begin of the buffer, 0 <= read <= write <= capacity, so they stay what they are when the
// buffer is resized. A frame may be built and read in place through them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48MemMgr.h"

class z48PSockBuffer {
public:
    z48PSockBuffer() = default;
    ~z48PSockBuffer() { z48PHeapFree(m_data); }
    z48PSockBuffer(const z48PSockBuffer&) = delete;
    z48PSockBuffer& operator=(const z48PSockBuffer&) = delete;

    // Keeps what fits. The slack lies behind the capacity, for readers that work in whole sectors; the size 0 frees
    // the memory. When there is none for the new size, the buffer is empty and has no capacity.
    bool Resize(uint32_t size, uint32_t slack = 0);

    uint8_t* GetData() { return m_data; }
    uint32_t GetCapacity() const { return m_capacity; }
    uint32_t GetReadPosition() const { return m_read; }
    uint32_t GetWritePosition() const { return m_write; }
    void SetReadPosition(uint32_t position) { m_read = std::min(position, m_write); }
    void SetWritePosition(uint32_t position) { m_write = std::clamp(position, m_read, m_capacity); }

    std::span<uint8_t> GetUnread() { return {m_data + m_read, m_write - m_read}; }
    std::span<uint8_t> GetFree() { return {m_data + m_write, m_capacity - m_write}; }

    // All or nothing.
    bool Write(const void* bytes, uint32_t count);
    bool Read(void* bytes, uint32_t count);

    void Clear() { m_read = m_write = 0; }
    // Moves the unread bytes to the begin and answers how many were dropped before them.
    uint32_t Compact();
    // Takes bytes out that have been read, at most up to the read position.
    uint32_t Remove(uint32_t position, uint32_t count);

private:
    uint8_t* m_data = nullptr;
    uint32_t m_capacity = 0;
    uint32_t m_read = 0;
    uint32_t m_write = 0;
};
