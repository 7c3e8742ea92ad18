/*
 * Packs integers into one to four bytes and reads them back, from memory or a stream. Writers let
 * z48PCompactSize choose the length and Encode put the value above the length bits. Stream readers
 * Fetch just the bytes that the first one announces and pass them to the decoders in memory
 * through a cursor, whose state tells whether the value was complete. z48PDecodeNumber5 handles a
 * separate form with the highest byte first.
 */
#include "Platform/IO/CompactInt.h"

#include <cstring>

#include "Platform/IO/StreamBase.h"

namespace {

constexpr int32_t kMost32 = 3;  // bytes after the first
constexpr int32_t kMost16 = 1;

// Answers the bytes written, or -1.
int32_t Encode(uint8_t* to, uint32_t value, int32_t lengthBits, int32_t most, bool isSigned) {
    const int32_t more = z48PCompactSize(value, lengthBits, isSigned);
    if (more < 0 || more > most) return -1;
    // 300 with 2 length bits needs one more byte: 300 << 2 | 1 is 0x4B1, stored as B1 04. For a
    // negative value the shift and the shorter copy drop only copies of the sign.
    const uint32_t word = value << lengthBits | static_cast<uint32_t>(more);
    // Copies just the bytes in use, since the target may hold only 2; the low bytes come first on
    // a little-endian machine.
    std::memcpy(to, &word, static_cast<size_t>(more) + 1);
    return more + 1;
}

bool Write(z48PStream& stream, uint32_t value, int32_t lengthBits, int32_t most, bool isSigned) {
    uint8_t bytes[4];
    const int32_t count = Encode(bytes, value, lengthBits, most, isSigned);
    return count > 0 && stream.Write(bytes, static_cast<uint32_t>(count)) == static_cast<uint32_t>(count);
}

// The bytes of one value; the cursor over them is failed when the stream ended early.
z48PByteCursor Fetch(z48PStream& stream, uint8_t (&bytes)[4], uint32_t lengthMask) {
    if (!stream.Read(bytes[0])) return {};
    const uint32_t more = bytes[0] & lengthMask;
    // After a short read the cursor covers fewer bytes than the first one announces, so decoding
    // fails. It points into the caller's array, which must outlive it.
    return {bytes, 1 + (more > 0 ? stream.Read(bytes + 1, more) : 0)};
}

bool Skip(z48PStream& stream, uint32_t lengthMask) {
    uint8_t first;
    if (!stream.Read(first)) return false;
    uint8_t rest[3];
    const uint32_t more = first & lengthMask;
    return more == 0 || stream.Read(rest, more) == more;
}

}  // namespace

uint64_t z48PDecodeNumber5(z48PByteCursor& from) {
    const uint8_t first = from.Read<uint8_t>();
    uint64_t value = first & 31;
    // At most 7 bytes follow, so 61 bits fit the result. 41 02 03 announces two bytes and gives
    // 0x010203, or 66051.
    for (uint8_t byte : from.ReadBytes(first >> 5)) value = value << 8 | byte;
    return from.Ok() ? value : 0;
}

int32_t z48PCompactSize(uint32_t value, int32_t lengthBits, bool isSigned) {
    for (int32_t more = 0; more < 4; ++more) {
        const int32_t unused = 32 - (8 * (more + 1) - lengthBits);
        // A value fits when cutting it to the bits of the form and extending it again changes
        // nothing. With 2 length bits, 32 fits one byte unsigned, but signed it needs two, as 6
        // bits reach only from -32 to 31.
        const uint32_t kept = isSigned ? static_cast<uint32_t>(static_cast<int32_t>(value << unused) >> unused)
                                       : value << unused >> unused;
        if (kept == value) return more;
    }
    return -1;
}

int32_t z48PCompactInt32Length(uint32_t value) {
    const int32_t more = z48PCompactSize(value, 2, false);
    return more < 0 ? -1 : more + 1;
}

int32_t z48PEncodeCompactInt32(uint8_t* to, uint32_t value) {
    return Encode(to, value, 2, kMost32, false);
}

int32_t z48PEncodeCompactInt32Signed(uint8_t* to, int32_t value) {
    return Encode(to, static_cast<uint32_t>(value), 2, kMost32, true);
}

int32_t z48PEncodeCompactInt16(uint8_t* to, uint32_t value) {
    return Encode(to, value, 1, kMost16, false);
}

int32_t z48PEncodeCompactInt16Signed(uint8_t* to, int32_t value) {
    return Encode(to, static_cast<uint32_t>(value), 1, kMost16, true);
}

bool ReadCompactInt(z48PStream& stream, uint32_t& value, bool isSigned) {
    uint8_t bytes[4];
    z48PByteCursor from = Fetch(stream, bytes, 3);
    // When the bytes end early the value becomes 0 and the answer is false.
    value = isSigned ? static_cast<uint32_t>(DecodeCompactIntSigned(from)) : DecodeCompactInt(from);
    return from.Ok();
}

bool WriteCompactInt(z48PStream& stream, uint32_t value, bool isSigned) {
    return Write(stream, value, 2, kMost32, isSigned);
}

bool SkipCompactInt(z48PStream& stream) {
    return Skip(stream, 3);
}

bool ReadCompactInt16(z48PStream& stream, uint16_t& value, bool isSigned) {
    uint8_t bytes[4];
    z48PByteCursor from = Fetch(stream, bytes, 1);
    // A signed -1 arrives as 65535; the caller turns it back into a signed number.
    value = isSigned ? static_cast<uint16_t>(z48PDecodeCompactInt16Signed(from)) : z48PDecodeCompactInt16(from);
    return from.Ok();
}

bool WriteCompactInt16(z48PStream& stream, uint32_t value, bool isSigned) {
    // A signed value must come extended to 32 bits: 65535 does not fit the signed form, while
    // 0xFFFFFFFF is -1 and takes one byte.
    return Write(stream, value, 1, kMost16, isSigned);
}

bool SkipCompactInt16(z48PStream& stream) {
    return Skip(stream, 1);
}
