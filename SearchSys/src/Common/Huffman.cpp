/*
 * Builds a binary tree from a record of symbols and their codes, and turns bits back into symbols,
 * numbers and texts. Loading also fills a table indexed by the next 11 bits, so short codes need
 * no walk and longer ones go on from the node it names. After a damaged record both are empty, and
 * decoding fails the cursor.
 */
#include "SearchSys/src/Common/Huffman.h"

#include "Platform/Core/Log.h"

bool CHuffman::Load(z48PByteCursor& from) {
    constexpr uint32_t kHeader = 8;
    const uint32_t size = from.Read<uint32_t>();
    const uint32_t nodeCount = from.Read<uint32_t>();
    // The size includes the eight bytes just read. A smaller one would wrap around in the
    // subtraction, so it asks for UINT32_MAX bytes instead.
    z48PByteCursor codes(from.ReadBytes(size < kHeader ? UINT32_MAX : size - kHeader));
    m_nodes.clear();
    bool isSound = from.Ok();
    while (isSound && !codes.AtEnd()) {
        const uint16_t symbol = codes.Read<uint16_t>();
        const uint8_t length = codes.Read<uint8_t>();
        // Made before the skip, because the bits of the code begin here.
        const CBitCursor code(codes);
        codes.Skip((length + 7) / 8);
        isSound = codes.Ok() && AddCode(symbol, code, length);
    }
    if (!isSound || m_nodes.size() != nodeCount) {
        Z48_LOG(Error, "Loading huffman tree: there are too few or too much nodes created");
        m_nodes.clear();
        isSound = false;
    }
    FillSteps();
    return isSound;
}

// No code may be the beginning of another one.
bool CHuffman::AddCode(uint16_t symbol, CBitCursor code, uint32_t length) {
    if (length == 0) return false;
    if (m_nodes.empty()) m_nodes.emplace_back();
    size_t node = 0;
    for (uint32_t i = 0; i < length; ++i) {
        const uint32_t bit = code.ReadBit();
        const uint32_t next = m_nodes[node].child[bit];
        // A leaf on the way means that an earlier code begins this one; a child already there at
        // the last bit, that this one begins or repeats an earlier code.
        if (m_nodes[node].isLeaf || (next != 0 && i + 1 == length)) return false;
        if (next == 0) {
            m_nodes[node].child[bit] = static_cast<uint32_t>(m_nodes.size());
            m_nodes.emplace_back();
        }
        node = m_nodes[node].child[bit];
    }
    m_nodes[node].symbol = symbol;
    m_nodes[node].isLeaf = true;
    return true;
}

void CHuffman::FillSteps() {
    // A code shorter than 11 bits fills each entry whose lowest bits match it: one of 3 bits takes
    // 256.
    for (uint32_t bits = 0; bits < m_steps.size(); ++bits) {
        TStep& step = m_steps[bits];
        step = {};
        while (!m_nodes.empty() && step.length < kShort && !m_nodes[step.node].isLeaf) {
            const uint32_t next = m_nodes[step.node].child[bits >> step.length & 1];
            if (next == 0) {
                step = {};
                break;
            }
            step = {next, m_nodes[next].symbol, static_cast<uint8_t>(step.length + 1), m_nodes[next].isLeaf};
        }
    }
}

uint16_t CHuffman::DecodeLongCode(CBitCursor& from, TStep step) const {
    if (step.length == 0) {
        from.Fail();
        return 0;
    }
    const TNode* node = &m_nodes[step.node];
    from.Skip(step.length);
    while (!node->isLeaf && from.Ok()) {
        constexpr uint32_t kMost = 24;  // bits that are there at once
        uint32_t bits = from.Peek(), length = 0;
        for (; !node->isLeaf && length < kMost; ++length, bits >>= 1) {
            const uint32_t next = node->child[bits & 1];
            if (next == 0) {
                from.Fail();
                return 0;
            }
            node = &m_nodes[next];
        }
        // Zeros from beyond the end may have led to a leaf; this skip then fails.
        from.Skip(length);
    }
    return from.Ok() ? node->symbol : uint16_t{0};
}

uint32_t CHuffman::DecodeLongValue(CBitCursor& from) const {
    // An odd first symbol calls for a second: 7 and 2 give 3 | 32768 = 32771, while 6 alone gives
    // 3.
    const uint32_t first = DecodeSymbol(from);
    return first & 1 ? first >> 1 | uint32_t{DecodeSymbol(from)} << 14 : first >> 1;
}

bool CHuffman::DecodeText(z48PByteCursor& from, z48PAStringBase& text) const {
    text.Clear();
    CBitCursor bits(from);
    for (;;) {
        const uint16_t symbol = DecodeSymbol(bits);
        const char bytes[] = {static_cast<char>(symbol), static_cast<char>(symbol >> 8), 0};
        if (!bits.Ok() || !text.AppendN(bytes)) return false;
        // Checked after appending, so that a last single character is kept: 0x0041 adds "A" and
        // ends the text.
        if (bytes[0] == 0 || bytes[1] == 0) break;
    }
    from = bits.GetBytes();
    return true;
}
