// Reads or writes single bits, bytes and compact integers on a stream, through a buffer lent by the caller if there is
// one. Bits are taken from and put into each byte from the lowest on.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/IO/CompactInt.h"
#include "Platform/IO/StreamBase.h"

class z48PBitStream {
public:
    enum EMode { Reading, Writing };

    explicit z48PBitStream(z48PStream& stream, std::span<uint8_t> buffer = {}, EMode mode = Reading);
    z48PBitStream(const z48PBitStream&) = delete;
    z48PBitStream& operator=(const z48PBitStream&) = delete;
    // Writes what is pending. Call Flush to learn whether it arrived.
    ~z48PBitStream();

    // Goes on with another stream and buffer. What is pending is written first.
    void Attach(z48PStream& stream, std::span<uint8_t> buffer = {});

    // Bytes and compact integers begin at a whole byte; the bits left in the current one are passed over.
    bool ReadByte(uint8_t& value);
    bool ReadBytes(void* to, uint32_t count);
    // Fills the bytes from their lowest bit on; what remains of the last one is 0.
    bool ReadBits(void* to, uint32_t count);
    bool ReadCompactInt16(uint16_t& value, bool isSigned);
    bool ReadCompactInt32(uint32_t& value, bool isSigned);
    bool Skip(uint32_t count);
    // For streams that cannot skip.
    bool SkipByReading(uint32_t count);

    bool WriteBytes(const void* from, uint32_t count);
    bool WriteBits(const void* from, uint32_t count);
    bool WriteCompactInt16(uint32_t value, bool isSigned);
    bool WriteCompactInt32(uint32_t value, bool isSigned);
    bool Flush();

    // As the caller sees it: without what is buffered ahead, with what is not written yet. Pending bits do not count.
    int64_t Tell() const;

private:
    bool Refill();
    z48PByteCursor Fetch(uint8_t (&bytes)[4], uint32_t lengthMask);
    bool Store(const void* from, uint32_t count);
    bool WriteBuffer();
    bool WritePendingBits();

    z48PStream* m_stream;
    std::span<uint8_t> m_buffer;
    uint32_t m_cursor = 0;  // in the buffer
    uint32_t m_end = 0;     // reading: where its bytes end
    uint8_t m_byte = 0;     // the one being taken apart or put together
    uint8_t m_bits = 0;     // reading: how many of its bits are left; writing: how many it has
    EMode m_mode;
};
