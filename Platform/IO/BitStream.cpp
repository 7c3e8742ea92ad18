/*
 * Moves bits, bytes and compact integers between a caller and a stream, with an optional buffer in
 * between. When reading, Refill loads the buffer, ReadByte and ReadBytes empty it, and ReadBits
 * takes single bytes apart in m_byte. When writing, WriteBits fills m_byte, WritePendingBits hands
 * it to Store, and WriteBuffer sends the buffer to the stream. Calls for whole bytes end a byte
 * that was begun, so a reader has to change between bits and bytes where the writer did.
 */
#include "Platform/IO/BitStream.h"

#include <algorithm>
#include <cstring>
#include <utility>

z48PBitStream::z48PBitStream(z48PStream& stream, std::span<uint8_t> buffer, EMode mode)
    : m_stream(&stream), m_buffer(buffer), m_mode(mode) {}

z48PBitStream::~z48PBitStream() {
    // The stream and the buffer must still exist here, and a failed write goes unnoticed.
    if (m_mode == Writing) Flush();
}

void z48PBitStream::Attach(z48PStream& stream, std::span<uint8_t> buffer) {
    // This still goes to the old stream, so it comes before the members change. When reading,
    // bytes buffered ahead are dropped and the old stream stays past them.
    if (m_mode == Writing) Flush();
    m_stream = &stream;
    m_buffer = buffer;
    m_cursor = m_end = 0;
    m_bits = 0;
}

bool z48PBitStream::Refill() {
    m_cursor = 0;
    // A short read will do; only 0 bytes count as the end. Unread bytes would be overwritten, so
    // callers wait until the cursor has reached the end.
    m_end = m_stream->Read(m_buffer.data(), static_cast<uint32_t>(m_buffer.size()));
    return m_end > 0;
}

bool z48PBitStream::ReadByte(uint8_t& value) {
    m_bits = 0;
    if (m_buffer.empty()) return m_stream->Read(value);
    if (m_cursor == m_end && !Refill()) return false;
    value = m_buffer[m_cursor++];
    return true;
}

bool z48PBitStream::ReadBytes(void* to, uint32_t count) {
    m_bits = 0;
    uint8_t* bytes = static_cast<uint8_t*>(to);
    while (count > 0) {
        // Without a buffer both are 0, and whatever the count, it goes straight to the stream.
        if (m_cursor == m_end) {
            // What would not fit the buffer anyway goes past it.
            if (count >= m_buffer.size()) return m_stream->Read(bytes, count) == count;
            if (!Refill()) return false;
        }
        const uint32_t part = std::min(count, m_end - m_cursor);
        std::memcpy(bytes, m_buffer.data() + m_cursor, part);
        m_cursor += part;
        bytes += part;
        count -= part;
    }
    return true;
}

bool z48PBitStream::ReadBits(void* to, uint32_t count) {
    if (m_mode != Reading) return false;
    uint8_t* bytes = static_cast<uint8_t*>(to);
    for (uint32_t done = 0; done < count;) {
        if (m_bits == 0) {
            if (!ReadByte(m_byte)) return false;
            m_bits = 8;
        }
        const uint32_t at = done % 8;
        // A step ends with the source byte, the request or the target byte. With 5 bits left, a
        // request for 7 takes those 5, then 2 of the next byte, which land at bit 5.
        const uint32_t part = std::min({uint32_t(m_bits), count - done, 8 - at});
        const uint32_t value = m_byte & ((1u << part) - 1);
        bytes[done / 8] = static_cast<uint8_t>(at == 0 ? value : bytes[done / 8] | value << at);
        m_byte = static_cast<uint8_t>(m_byte >> part);
        m_bits = static_cast<uint8_t>(m_bits - part);
        done += part;
    }
    return true;
}

// The bytes of one compact integer; the cursor over them is failed when the stream ended early.
z48PByteCursor z48PBitStream::Fetch(uint8_t (&bytes)[4], uint32_t lengthMask) {
    if (!ReadByte(bytes[0])) return {};
    // The low bits of the first byte tell how many follow: at most 1 or 3 with the masks used
    // here, so four bytes are enough.
    const uint32_t more = bytes[0] & lengthMask;
    return {bytes, ReadBytes(bytes + 1, more) ? 1 + more : 0};
}

bool z48PBitStream::ReadCompactInt16(uint16_t& value, bool isSigned) {
    uint8_t bytes[4];
    z48PByteCursor from = Fetch(bytes, 1);
    value = isSigned ? static_cast<uint16_t>(z48PDecodeCompactInt16Signed(from)) : z48PDecodeCompactInt16(from);
    return from.Ok();
}

bool z48PBitStream::ReadCompactInt32(uint32_t& value, bool isSigned) {
    uint8_t bytes[4];
    z48PByteCursor from = Fetch(bytes, 3);
    value = isSigned ? static_cast<uint32_t>(DecodeCompactIntSigned(from)) : DecodeCompactInt(from);
    return from.Ok();
}

bool z48PBitStream::Skip(uint32_t count) {
    if (m_mode != Reading) return false;
    m_bits = 0;
    const uint32_t buffered = std::min(count, m_end - m_cursor);
    m_cursor += buffered;
    count -= buffered;
    // The length is checked first, so that a skip past the end fails; the buffered bytes are used
    // up by then.
    return count == 0 || (count <= m_stream->GetRemaining() && m_stream->Skip(count));
}

bool z48PBitStream::SkipByReading(uint32_t count) {
    if (m_mode != Reading) return false;
    if (m_buffer.empty()) return Skip(count);
    m_bits = 0;
    while (count > 0) {
        if (m_cursor == m_end && !Refill()) return false;
        const uint32_t part = std::min(count, m_end - m_cursor);
        m_cursor += part;
        count -= part;
    }
    return true;
}

bool z48PBitStream::Store(const void* from, uint32_t count) {
    // What does not fit sends the buffer out first, which keeps the order. Anything longer than
    // the whole buffer then goes past it.
    if (count > m_buffer.size() - m_cursor) {
        if (!WriteBuffer()) return false;
        if (count > m_buffer.size()) return m_stream->Write(from, count) == count;
    }
    std::memcpy(m_buffer.data() + m_cursor, from, count);
    m_cursor += count;
    return true;
}

bool z48PBitStream::WriteBuffer() {
    // The cursor is reset before the write, so bytes that fail to arrive are not sent again.
    const uint32_t count = std::exchange(m_cursor, 0);
    return count == 0 || m_stream->Write(m_buffer.data(), count) == count;
}

bool z48PBitStream::WritePendingBits() {
    if (m_bits == 0) return true;
    // WriteBits ORs into m_byte, which must therefore be 0 again. The unused high bits of a
    // partial byte go out as 0.
    const uint8_t byte = std::exchange(m_byte, uint8_t(0));
    m_bits = 0;
    return Store(&byte, 1);
}

bool z48PBitStream::WriteBytes(const void* from, uint32_t count) {
    return m_mode == Writing && WritePendingBits() && (count == 0 || Store(from, count));
}

bool z48PBitStream::WriteBits(const void* from, uint32_t count) {
    if (m_mode != Writing) return false;
    const uint8_t* bytes = static_cast<const uint8_t*>(from);
    for (uint32_t done = 0; done < count;) {
        const uint32_t at = done % 8;
        // With 3 bits pending, a request for 7 puts 5 into this byte and 2 into the next.
        const uint32_t part = std::min({8 - uint32_t(m_bits), count - done, 8 - at});
        const uint32_t value = bytes[done / 8] >> at & ((1u << part) - 1);
        m_byte = static_cast<uint8_t>(m_byte | value << m_bits);
        m_bits = static_cast<uint8_t>(m_bits + part);
        done += part;
        if (m_bits == 8 && !WritePendingBits()) return false;
    }
    return true;
}

bool z48PBitStream::WriteCompactInt16(uint32_t value, bool isSigned) {
    uint8_t bytes[2];
    const int32_t count = isSigned ? z48PEncodeCompactInt16Signed(bytes, static_cast<int32_t>(value))
                                   : z48PEncodeCompactInt16(bytes, value);
    return count > 0 && WriteBytes(bytes, static_cast<uint32_t>(count));
}

bool z48PBitStream::WriteCompactInt32(uint32_t value, bool isSigned) {
    uint8_t bytes[4];
    const int32_t count = isSigned ? z48PEncodeCompactInt32Signed(bytes, static_cast<int32_t>(value))
                                   : z48PEncodeCompactInt32(bytes, value);
    return count > 0 && WriteBytes(bytes, static_cast<uint32_t>(count));
}

bool z48PBitStream::Flush() {
    // A partial byte is completed here, so bits written after a Flush begin a new one.
    return m_mode == Writing && WritePendingBits() && WriteBuffer();
}

int64_t z48PBitStream::Tell() const {
    const int64_t position = m_stream->Tell();
    // If 64 bytes were buffered from the start of a stream and 10 are used, the stream stands at
    // 64 and the answer is 10.
    return m_mode == Reading ? position - (m_end - m_cursor) : position + m_cursor;
}
