/*
 * Delivers the bits of packed texts from a buffer that works in two ways. StartStream keeps the
 * stream, and NextByte refills the buffer from it when it runs out; StartBlock loads a fixed size
 * once and leaves m_pStream null, so that the bits end there. One of the two has to succeed before
 * bits are read.
 */
#include "Platform/IO/StringUncompressorBase.h"

#include "Platform/Core/Assert.h"
#include "Platform/IO/HuffmanUncompressor.h"

std::unique_ptr<StringUncompressorBase> StringUncompressorBase::Create(uint8_t stringKind) {
    if (stringKind == 0) return std::unique_ptr<StringUncompressorBase>(new HuffmanUncompressor<char16_t>);
    return std::unique_ptr<StringUncompressorBase>(new HuffmanUncompressor<char>);
}

bool StringUncompressorBase::StartStream(z48PStream& stream, uint32_t bufferSize) {
    m_pStream = &stream;
    m_bitsLeft = 0;
    return z48std::TryResize(m_buffer, bufferSize) && Refill();
}

bool StringUncompressorBase::StartBlock(z48PStream& stream, uint32_t size) {
    m_pStream = nullptr;
    m_bitsLeft = 0;
    // Clearing these keeps a failed load from serving bytes of an earlier one.
    m_at = m_end = nullptr;
    if (size > stream.GetRemaining() || !z48std::TryResize(m_buffer, size)) return false;
    if (size > 0 && stream.Read(m_buffer.data(), size) != size) return false;
    m_at = m_buffer.data();
    m_end = m_at + size;
    return true;
}

bool StringUncompressorBase::Refill() {
    if (!Z48_ASSERT_AS(m_pStream != nullptr, "m_pStream != NULL")) return false;
    const uint32_t count = m_pStream->Read(m_buffer.data(), static_cast<uint32_t>(m_buffer.size()));
    m_at = m_buffer.data();
    m_end = m_at + count;
    return count > 0;
}

bool StringUncompressorBase::NextByte() {
    if (m_at == m_end && (!m_pStream || !Refill())) return false;
    m_byte = *m_at++;
    m_bitsLeft = 8;
    return true;
}

bool StringUncompressorBase::ReadBits(uint64_t count, uint64_t& value) {
    if (!Z48_ASSERT_AS(count < 8 * sizeof(int64_t), "nBits < 8 * sizeof( int64 )")) return false;
    value = 0;
    for (uint64_t i = 0; i < count; ++i) {
        const int32_t bit = ReadBit();
        if (bit < 0) return false;
        // The first bit read is the lowest: 1, 0, 1 gives 5.
        value |= static_cast<uint64_t>(bit) << i;
    }
    return true;
}
