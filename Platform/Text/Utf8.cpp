// The converters between UTF-16 and UTF-8. Most text is ASCII, which goes through in blocks.
#include <bit>
#include <cstring>

#include "Platform/IO/ByteCursor.h"
#include "Platform/Text/StrOps.h"

namespace {

constexpr size_t kBlock = 16;

// Takes the produced units: stores them, or only counts them.
template <class Char>
class CStore {
public:
    CStore(Char* to, uint32_t limit) : m_to(to), m_at(to), m_end(to + limit) {}

    // False when there is no room for so many.
    bool HasRoom(size_t count) const { return static_cast<size_t>(m_end - m_at) >= count; }
    void Put(uint32_t unit) { *m_at++ = static_cast<Char>(unit); }
    template <class From>
    void PutBlock(const From (&units)[kBlock]) {
        for (size_t i = 0; i < kBlock; ++i) m_at[i] = static_cast<Char>(units[i]);
        m_at += kBlock;
    }
    uint32_t Finish(bool complete) {
        if (!complete) m_at = m_to;
        *m_at = 0;
        return static_cast<uint32_t>(m_at - m_to);
    }

private:
    Char* m_to;
    Char* m_at;
    Char* m_end;
};

class CCount {
public:
    bool HasRoom(size_t) const { return true; }
    void Put(uint32_t) { ++m_count; }
    template <class From>
    void PutBlock(const From (&)[kBlock]) {
        m_count += kBlock;
    }
    uint32_t Finish(bool) const { return m_count; }

private:
    uint32_t m_count = 0;
};

bool IsAscii(const uint8_t (&bytes)[kBlock]) {
    constexpr uint64_t kTop = 0x8080808080808080;
    return ((z48LoadUnaligned<uint64_t>(bytes) | z48LoadUnaligned<uint64_t>(bytes + 8)) & kTop) == 0;
}

// Neither beyond ASCII nor the end of the text.
bool IsAscii(const char16_t (&units)[kBlock]) {
    constexpr uint64_t kTop = 0x8000800080008000;
    uint64_t high = 0, aboveZero = kTop;
    for (size_t i = 0; i < kBlock; i += 4) {
        const uint64_t four = z48LoadUnaligned<uint64_t>(units + i);
        high |= four;
        aboveZero &= four + ~kTop;  // the top bit of each, as long as none is beyond ASCII
    }
    return (high & 0xFF80FF80FF80FF80) == 0 && aboveZero == kTop;
}

constexpr bool IsContinuation(uint8_t byte) {
    return (byte & 0xC0) == 0x80;
}

// The character that starts with the byte at `at`, which is not ASCII; moves behind it. -1 when there is none.
//
// Malformed text is told apart as the engine's files expect: bytes without a lead byte are passed over, a sequence that
// another lead byte cuts short gives what it has collected and costs that lead byte, one that ASCII cuts short is lost.
int64_t DecodeSequence(const uint8_t*& at, const uint8_t* end) {
    const uint8_t lead = *at++;
    const int length = std::countl_one(lead);
    if (length == 1) return -1;
    uint32_t value = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if (at == end || *at < 0x80) return -1;
        const uint8_t next = *at++;
        if (!IsContinuation(next)) break;
        value = value << 6 | (next & 0x3F);
    }
    return value <= 0x10FFFF ? value : 0xFFFD;
}

// The next character, which may be none. Well-formed ones are taken apart right here.
inline int64_t DecodeNext(const uint8_t*& at, const uint8_t* end) {
    const uint32_t lead = *at;
    if (lead < 0x80) return *at++;
    if (lead >> 5 == 6 && end - at > 1 && IsContinuation(at[1])) {
        at += 2;
        return (lead & 0x1F) << 6 | (at[-1] & 0x3F);
    }
    if (lead >> 4 == 14 && end - at > 2 && IsContinuation(at[1]) && IsContinuation(at[2])) {
        at += 3;
        return (lead & 0xF) << 12 | (at[-2] & 0x3F) << 6 | (at[-1] & 0x3F);
    }
    return DecodeSequence(at, end);
}

template <class Output>
uint32_t Decode(const char* from, uint32_t count, Output output) {
    const uint8_t* at = reinterpret_cast<const uint8_t*>(from);
    const uint8_t* const end = at + count;
    while (at < end) {
        // No byte gives more than one unit, but for the last sequence of a block.
        const bool isBlock = static_cast<size_t>(end - at) >= kBlock && output.HasRoom(kBlock + 1);
        if (isBlock) {
            uint8_t block[kBlock];
            std::memcpy(block, at, kBlock);
            if (IsAscii(block)) {
                output.PutBlock(block);
                at += kBlock;
                continue;
            }
        }
        const uint8_t* const stop = at + (isBlock ? kBlock : 1);
        while (at < stop) {
            const int64_t character = DecodeNext(at, end);
            if (character < 0) continue;
            const uint32_t value = static_cast<uint32_t>(character);
            if (!isBlock && !output.HasRoom(value > 0xFFFF ? 2 : 1)) return output.Finish(false);
            if (value > 0xFFFF) output.Put(0xD7C0 + (value >> 10));
            output.Put(value > 0xFFFF ? 0xDC00 | (value & 0x3FF) : value);
        }
    }
    return output.Finish(true);
}

template <class Output>
void EncodeNext(uint32_t unit, Output& output) {
    if (unit < 0x80) return output.Put(unit);
    if (unit < 0x800) {
        output.Put(0xC0 | unit >> 6);
    } else {
        output.Put(0xE0 | unit >> 12);
        output.Put(0x80 | (unit >> 6 & 0x3F));
    }
    output.Put(0x80 | (unit & 0x3F));
}

template <class Output>
uint32_t Encode(const char16_t* from, uint32_t count, Output output) {
    const char16_t* at = from;
    const char16_t* const end = from + count;
    while (at < end) {
        const bool isBlock = static_cast<size_t>(end - at) >= kBlock && output.HasRoom(3 * kBlock);
        if (isBlock) {
            char16_t block[kBlock];
            std::memcpy(block, at, sizeof block);
            if (IsAscii(block)) {
                output.PutBlock(block);
                at += kBlock;
                continue;
            }
        }
        const char16_t* const stop = at + (isBlock ? kBlock : 1);
        for (; at < stop; ++at) {
            if (*at == 0) return output.Finish(true);
            if (!isBlock && !output.HasRoom(*at < 0x80 ? 1 : *at < 0x800 ? 2 : 3)) return output.Finish(false);
            EncodeNext(*at, output);
        }
    }
    return output.Finish(true);
}

}  // namespace

uint32_t z48Utf16ToUtf8(const char16_t* from, uint32_t count, char* to, uint32_t limit) {
    return limit ? Encode(from, count, CStore<char>(to, limit)) : Encode(from, count, CCount());
}

uint32_t z48Utf8ToUtf16(const char* from, uint32_t count, char16_t* to, uint32_t limit) {
    return limit ? Decode(from, count, CStore<char16_t>(to, limit)) : Decode(from, count, CCount());
}
