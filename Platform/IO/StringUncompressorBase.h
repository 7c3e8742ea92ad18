// What reads the compressed texts of a dataset: the bits, from the lowest of each byte on, out of a buffer that is
// filled from the dataset's stream.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/StreamBase.h"

class StringUncompressorBase : public z48PHeapObject {
public:
    virtual ~StringUncompressorBase() = default;

    // For the kind that the dataset tells: 0 means symbols of 16 bits, any other of 8.
    static std::unique_ptr<StringUncompressorBase> Create(uint8_t stringKind);

    // The stream stands at the table, and afterwards at the packed texts.
    virtual bool Load(z48PStream& stream) = 0;
    // The text that begins at that bit of the packed texts. Moves the stream.
    virtual bool GetString(uint64_t bitOffset, z48PStream& stream, z48PWStringBase& text) = 0;

protected:
    // Reads on from the stream whenever the buffer runs out.
    bool StartStream(z48PStream& stream, uint32_t bufferSize);
    // Takes exactly the next bytes of the stream, which must have them.
    bool StartBlock(z48PStream& stream, uint32_t size);
    // Block only: the whole bytes that no bit has been taken from.
    uint32_t GetUnusedBytes() const { return static_cast<uint32_t>(m_end - m_at); }

    // 0 or 1; -1 at the end.
    int32_t ReadBit() {
        if (m_bitsLeft == 0 && !NextByte()) return -1;
        const int32_t bit = m_byte & 1;
        m_byte = static_cast<uint8_t>(m_byte >> 1);
        --m_bitsLeft;
        return bit;
    }
    bool ReadBits(uint64_t count, uint64_t& value);

private:
    bool NextByte();
    bool Refill();

    z48PStream* m_pStream = nullptr;  // null while the buffer holds all there is
    z48std::vector<uint8_t> m_buffer;
    const uint8_t* m_at = nullptr;
    const uint8_t* m_end = nullptr;
    uint8_t m_byte = 0;
    uint8_t m_bitsLeft = 0;
};
