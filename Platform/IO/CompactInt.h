// Numbers that take as many bytes as they need. The lowest bits of the first byte tell how many follow:
//
//     compact 32   2 bits, 0 to 3 more bytes   6, 14, 22 or 30 bits of value
//     compact 24   1 bit,  0 or 2 more bytes   7 or 23 bits, unsigned only
//     compact 16   1 bit,  0 or 1 more byte    7 or 15 bits
//
// The bytes together are a little-endian number; the value stands above the length bits, signed ones as two's
// complement. Writers take the shortest form that holds the value.
#pragma once

#include <cstdint>

#include "Platform/IO/ByteCursor.h"

class z48PStream;

namespace z48CompactIntDetail {

// Word is uint32_t or int32_t. Step is how many more bytes each length stands for.
template <class Word, uint32_t LengthBits, uint32_t Step = 1>
inline Word Decode(z48PByteCursor& from) {
    uint32_t word = 0;
    if (from.Remaining() >= sizeof word) [[likely]] {
        word = z48LoadUnaligned<uint32_t>(from.Current());
    } else {
        for (uint32_t i = 0; i < from.Remaining(); ++i) word |= uint32_t(from.Current()[i]) << 8 * i;
    }
    const uint32_t length = 1 + (word & ((1u << LengthBits) - 1)) * Step;
    if (!from.Skip(length)) return 0;
    // To the top and back: that drops the bytes of the next value and extends the sign.
    const uint32_t unused = 8 * (sizeof word - length);
    return static_cast<Word>(word << unused) >> (unused + LengthBits);
}

}  // namespace z48CompactIntDetail

// From memory. The cursor fails when the bytes end before the value does.
inline uint32_t DecodeCompactInt(z48PByteCursor& from) {
    return z48CompactIntDetail::Decode<uint32_t, 2>(from);
}
inline int32_t DecodeCompactIntSigned(z48PByteCursor& from) {
    return z48CompactIntDetail::Decode<int32_t, 2>(from);
}
inline uint32_t z48PDecodeCompactInt24(z48PByteCursor& from) {
    return z48CompactIntDetail::Decode<uint32_t, 1, 2>(from);
}
inline uint16_t z48PDecodeCompactInt16(z48PByteCursor& from) {
    return static_cast<uint16_t>(z48CompactIntDetail::Decode<uint32_t, 1>(from));
}
inline int16_t z48PDecodeCompactInt16Signed(z48PByteCursor& from) {
    return static_cast<int16_t>(z48CompactIntDetail::Decode<int32_t, 1>(from));
}
// The top 3 bits of the first byte tell how many follow; all others are the value, the highest first.
uint64_t z48PDecodeNumber5(z48PByteCursor& from);

// Into memory that holds 4 or 2 bytes. They answer the bytes written, or -1 when the value does not fit the form.
int32_t z48PEncodeCompactInt32(uint8_t* to, uint32_t value);
int32_t z48PEncodeCompactInt32Signed(uint8_t* to, int32_t value);
int32_t z48PEncodeCompactInt16(uint8_t* to, uint32_t value);
int32_t z48PEncodeCompactInt16Signed(uint8_t* to, int32_t value);

// The bytes that follow the first when the form has that many length bits (1 or 2), or -1 when the value does not fit.
int32_t z48PCompactSize(uint32_t value, int32_t lengthBits, bool isSigned);
// All bytes of an unsigned value in compact 32, or -1.
int32_t z48PCompactInt32Length(uint32_t value);

// From and to a stream. Signed values travel as their bits.
bool ReadCompactInt(z48PStream& stream, uint32_t& value, bool isSigned);
bool WriteCompactInt(z48PStream& stream, uint32_t value, bool isSigned);
bool SkipCompactInt(z48PStream& stream);
bool ReadCompactInt16(z48PStream& stream, uint16_t& value, bool isSigned);
bool WriteCompactInt16(z48PStream& stream, uint32_t value, bool isSigned);
bool SkipCompactInt16(z48PStream& stream);
