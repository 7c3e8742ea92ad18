// A code tree of a map, for numbers and texts that are stored as symbols of different lengths.
#pragma once

#include <cstdint>

#include "Platform/ByteCursor.h"
#include "Platform/Z48Std.h"

// Takes bits out of bytes, the lowest of each byte first. Like the byte cursor it answers 0 beyond the end and stays
// failed.
class CBitCursor {
public:
    explicit CBitCursor(z48PByteCursor from) : m_from(from) {}

    uint32_t ReadBit() {
        if (m_left == 0) {
            m_byte = m_from.Read<uint8_t>();
            m_left = 8;
        }
        const uint32_t bit = m_byte & 1;
        m_byte >>= 1;
        --m_left;
        return bit;
    }
    // Up to 32 bits, the lowest first.
    uint32_t ReadBits(uint32_t count) {
        uint32_t value = 0;
        for (uint32_t i = 0; i < count; ++i) value |= ReadBit() << i;
        return value;
    }
    bool Ok() const { return m_from.Ok(); }
    // Goes on with whole bytes, behind the last one that a bit was taken from.
    const z48PByteCursor& GetBytes() const { return m_from; }

private:
    z48PByteCursor m_from;
    uint32_t m_byte = 0;
    uint32_t m_left = 0;
};

class CHuffman : public z48PHeapObject {
public:
    // Replaces the tree. False when the record is damaged: the tree is then empty.
    bool Load(z48PByteCursor& from);

    // The next symbol. Bits that lead nowhere fail the cursor.
    uint16_t DecodeSymbol(CBitCursor& from) const;
    // A number of one or two symbols.
    uint32_t DecodeLongValue(CBitCursor& from) const;

private:
    struct TNode {
        uint32_t child[2] = {};  // 0 for none: nothing leads back to the root
        uint16_t symbol = 0;
        bool IsLeaf() const { return (child[0] | child[1]) == 0; }
    };
    z48std::vector<TNode> m_nodes;  // the first is the root
};
