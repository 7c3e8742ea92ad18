// The converters between UTF-16 and UTF-8. Most text is ASCII, which goes through in blocks.
#include <bit>
#include <cstring>

#include "Platform/ByteCursor.h"
#include "Platform/StrOps.h"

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

// The sequence that starts with the byte at `at`, which is not ASCII; moves behind it. -1 when it gives no character.
//
// Malformed text is told apart as the engine's files expect: bytes without a lead byte are passed over, a sequence that
// another lead byte cuts short gives what it has collected and costs that lead byte, one that ASCII cuts short is lost.
int64_t DecodeSequence(const char*& at, const char* end) {
    const uint8_t lead = static_cast<uint8_t>(*at++);
    const int length = std::countl_one(lead);
    if (length == 1) return -1;
    uint32_t value = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        const uint8_t next = at < end ? static_cast<uint8_t>(*at) : 0;
        if (next < 0x80) return -1;
        ++at;
        if (next >= 0xC0) break;
        value = value << 6 | (next & 0x3F);
    }
    return value;
}

template <class Output>
uint32_t Decode(const char* from, uint32_t count, Output output) {
    const char* at = from;
    const char* const end = from + count;
    while (at < end) {
        if (static_cast<size_t>(end - at) >= kBlock && output.HasRoom(kBlock)) {
            uint8_t block[kBlock];
            std::memcpy(block, at, kBlock);
            if (((z48LoadUnaligned<uint64_t>(block) | z48LoadUnaligned<uint64_t>(block + 8)) & 0x8080808080808080) ==
                0) {
                output.PutBlock(block);
                at += kBlock;
                continue;
            }
        }
        int64_t value = static_cast<uint8_t>(*at) < 0x80 ? *at++ : DecodeSequence(at, end);
        if (value < 0) continue;
        if (value > 0x10FFFF) value = 0xFFFD;
        if (!output.HasRoom(value > 0xFFFF ? 2 : 1)) return output.Finish(false);
        if (value > 0xFFFF) {
            output.Put(static_cast<uint32_t>(0xD7C0 + (value >> 10)));
            value = 0xDC00 | (value & 0x3FF);
        }
        output.Put(static_cast<uint32_t>(value));
    }
    return output.Finish(true);
}

// Four units at a time: each is in 1..0x7F.
bool IsAsciiText(uint64_t units) {
    constexpr uint64_t kTop = 0x8000800080008000;
    return (units & 0xFF80FF80FF80FF80) == 0 && ((units + 0x7FFF7FFF7FFF7FFF) & kTop) == kTop;
}

template <class Output>
uint32_t Encode(const char16_t* from, uint32_t count, Output output) {
    const char16_t* at = from;
    const char16_t* const end = from + count;
    while (at < end) {
        if (static_cast<size_t>(end - at) >= kBlock && output.HasRoom(kBlock)) {
            char16_t block[kBlock];
            std::memcpy(block, at, sizeof block);
            if (IsAsciiText(z48LoadUnaligned<uint64_t>(block)) && IsAsciiText(z48LoadUnaligned<uint64_t>(block + 4)) &&
                IsAsciiText(z48LoadUnaligned<uint64_t>(block + 8)) &&
                IsAsciiText(z48LoadUnaligned<uint64_t>(block + 12))) {
                output.PutBlock(block);
                at += kBlock;
                continue;
            }
        }
        const uint32_t unit = *at++;
        if (unit == 0) break;
        const size_t length = unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
        if (!output.HasRoom(length)) return output.Finish(false);
        if (length == 1) {
            output.Put(unit);
            continue;
        }
        if (length == 3) output.Put(0xE0 | unit >> 12);
        output.Put(length == 3 ? 0x80 | (unit >> 6 & 0x3F) : 0xC0 | unit >> 6);
        output.Put(0x80 | (unit & 0x3F));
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
