// A code tree of a map, for numbers and texts that are stored as symbols of different lengths.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Text/StringBaseA.h"

// Takes bits out of bytes, the lowest of each byte first. Like the byte cursor it answers 0 beyond the end and stays
// failed.
class CBitCursor {
public:
    // The bits begin where the cursor stands.
    explicit CBitCursor(const z48PByteCursor& from) : m_from(from) {}

    uint32_t ReadBit() { return ReadBits(1); }
    // Up to 24 bits, the lowest first.
    uint32_t ReadBits(uint32_t count) {
        const uint32_t value = Peek() & ((1u << count) - 1);
        return Skip(count) ? value : 0;
    }
    // The next 25 bits at least. What lies beyond the end is 0.
    uint32_t Peek() const {
        const size_t byte = m_bit / 8;
        const size_t left = m_from.Remaining() - std::min(byte, m_from.Remaining());
        uint32_t word = 0;
        if (left >= sizeof word) [[likely]] {
            word = z48LoadUnaligned<uint32_t>(m_from.Current() + byte);
        } else {
            for (size_t i = 0; i < left; ++i) word |= uint32_t{m_from.Current()[byte + i]} << 8 * i;
        }
        return word >> m_bit % 8;
    }
    bool Skip(uint64_t count) {
        if (count > m_from.Remaining() * 8 - m_bit) Fail();
        if (Ok()) m_bit += count;
        return Ok();
    }

    bool Ok() const { return m_from.Ok(); }
    void Fail() {
        m_from.Fail();
        m_bit = 0;
    }
    // Goes on with whole bytes, behind the last one that a bit was taken from.
    z48PByteCursor GetBytes() const {
        z48PByteCursor bytes = m_from;
        bytes.Skip((m_bit + 7) / 8);
        return bytes;
    }

private:
    z48PByteCursor m_from;
    uint64_t m_bit = 0;  // the next one
};

class CHuffman : public z48PHeapObject {
public:
    // Replaces the tree. False when the record is damaged: the tree is then empty.
    bool Load(z48PByteCursor& from);

    // The next symbol. Bits that lead nowhere fail the cursor.
    uint16_t DecodeSymbol(CBitCursor& from) const {
        const TStep step = m_steps[from.Peek() & (m_steps.size() - 1)];
        if (!step.isLeaf) [[unlikely]] {
            // On a copy: a cursor that nobody points to stays in registers.
            CBitCursor rest = from;
            const uint16_t symbol = DecodeLongCode(rest, step);
            from = rest;
            return symbol;
        }
        return from.Skip(step.length) ? step.symbol : uint16_t{0};
    }
    // A number of one or two symbols.
    uint32_t DecodeLongValue(CBitCursor& from) const;
    // A text whose bytes are stored two to a symbol; it ends with a zero byte. The cursor goes on behind its last byte.
    bool DecodeText(z48PByteCursor& from, z48PAStringBase& text) const;

private:
    static constexpr uint32_t kShort = 11;  // bits of codes that are found at once

    struct TNode {
        uint32_t child[2] = {};  // 0 for none: nothing leads back to the root
        uint16_t symbol = 0;
        bool isLeaf = false;
    };
    // Where the next bits lead: to a symbol, or to the node from which it goes on.
    struct TStep {
        uint32_t node = 0;
        uint16_t symbol = 0;
        uint8_t length = 0;  // 0: nowhere
        bool isLeaf = false;
    };

    uint16_t DecodeLongCode(CBitCursor& from, TStep step) const;
    bool AddCode(uint16_t symbol, CBitCursor code, uint32_t length);
    void FillSteps();

    z48std::vector<TNode> m_nodes;  // the first is the root
    std::array<TStep, 1 << kShort> m_steps{};
};
