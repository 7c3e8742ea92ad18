/*
 * Unpacks single texts from a compressed stream by walking a binary tree bit by bit. Load takes
 * the parts in their stored order, and the tree must come before the dictionary, whose words are
 * coded with it. It also notes where the packed texts begin. GetString then seeks from there by a
 * bit offset and joins dictionary words and coded runs until a run ends in 0.
 */
#include "Platform/IO/HuffmanUncompressor.h"

#include <algorithm>
#include <bit>
#include <type_traits>

namespace {

// Far above what any table needs, so that a spoiled one cannot take all memory.
constexpr size_t kMostNodes = 1 << 19;
constexpr size_t kLongestText = 1 << 16;
constexpr size_t kLongestDictionary = 1 << 22;
constexpr uint32_t kSmallestRead = 64;
constexpr uint32_t kLargestRead = 1 << 16;

template <class Symbol>
size_t ToIndex(Symbol symbol) {
    // Goes through the unsigned type, as a plain cast would turn a negative char into a huge
    // index: -61 becomes 195.
    return static_cast<std::make_unsigned_t<Symbol>>(symbol);
}

}  // namespace

template <class Symbol>
bool HuffmanUncompressor<Symbol>::Load(z48PStream& stream) {
    uint32_t outputSize;  // the longest text to be expected; ours grows as it must
    if (!stream.Read(outputSize) || !stream.Read(m_readSize)) return false;
    m_readSize = std::clamp(m_readSize, kSmallestRead, kLargestRead);
    return LoadTree(stream) && LoadTerminators(stream) && LoadDictionary(stream);
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::LoadTree(z48PStream& stream) {
    uint16_t symbolCount;
    uint8_t lengthWidth;
    uint32_t size;
    if (!stream.Read(symbolCount) || !stream.Read(lengthWidth) || !stream.Read(size) || !StartBlock(stream, size)) {
        return false;
    }
    m_tree.assign(1, {});
    for (uint32_t symbol = 0; symbol < symbolCount; ++symbol) {
        uint64_t length;
        // Each symbol is stored as the length of its code, in lengthWidth bits, and then the code
        // itself.
        if (!ReadBits(lengthWidth, length) || !AddCode(static_cast<Symbol>(symbol), length)) return false;
    }
    return true;
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::AddCode(Symbol symbol, uint64_t length) {
    uint64_t code;
    if (!ReadBits(length, code)) return false;
    // A symbol of length 0 has no code and leaves the tree as it is.
    if (length == 0) return true;
    uint32_t node = 0;
    for (; length > 0; --length, code >>= 1) {
        // The lowest bit is the first step from the root, the one DecodeRun takes with the first
        // bit it reads. Code 110 of length 3 goes to child 0, then 1, then 1.
        uint32_t child = m_tree[node].child[code & 1];
        if (child == 0) {
            if (m_tree.size() == kMostNodes) return false;
            child = static_cast<uint32_t>(m_tree.size());
            m_tree[node].child[code & 1] = child;
            m_tree.emplace_back();
        }
        node = child;
    }
    m_tree[node].symbol = symbol;
    return true;
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::LoadTerminators(z48PStream& stream) {
    uint32_t count;
    if (!stream.Read(count)) return false;
    m_terminators.reset();
    // 0 ends a run whatever the table lists, because GetString finds the end of a text by it.
    m_terminators.set(0);
    for (; count > 0; --count) {
        Symbol symbol;
        if (!stream.Read(symbol)) return false;
        m_terminators.set(ToIndex(symbol));
    }
    return true;
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::LoadDictionary(z48PStream& stream) {
    uint32_t count, size;
    // Each word takes a bit at least.
    if (!stream.Read(count) || !stream.Read(size) || !StartBlock(stream, size) || count > uint64_t(size) * 8)
        return false;
    m_words.clear();
    m_dictionary.clear();
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t begin = static_cast<uint32_t>(m_words.size());
        if (!DecodeRun(m_words, kLongestDictionary, true)) return false;
        // The closing 0 is dropped, so the words lie end to end and each is known only by its
        // begin and length. These are indices because m_words may move while it grows.
        m_words.pop_back();
        m_dictionary.push_back({begin, static_cast<uint32_t>(m_words.size()) - begin});
    }
    // Wide enough for the largest index: 5 words go up to index 4, which takes 3 bits. A single
    // word needs no index bits, only the flag before it.
    m_indexWidth = count > 1 ? static_cast<uint32_t>(std::bit_width(count - 1)) : 0;
    m_textsPosition = stream.Tell() - GetUnusedBytes();
    return stream.Seek(m_textsPosition, z48PStream::Begin);
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::DecodeRun(TSymbols& to, size_t limit, bool wholeWord) {
    while (to.size() < limit) {
        const TNode* node = &m_tree[0];
        // Takes a bit before it looks for a leaf. A root without children would count as a leaf
        // itself; this way an empty tree fails instead of yielding symbols that cost no bits.
        do {
            const int32_t bit = ReadBit();
            if (bit < 0 || node->child[bit] == 0) return false;
            node = &m_tree[node->child[bit]];
        } while (!node->IsLeaf());
        to.push_back(node->symbol);
        if (wholeWord ? node->symbol == 0 : m_terminators[ToIndex(node->symbol)]) return true;
    }
    return false;
}

template <class Symbol>
bool HuffmanUncompressor<Symbol>::GetString(uint64_t bitOffset, z48PStream& stream, z48PWStringBase& text) {
    text.Clear();
    m_text.clear();
    uint64_t skipped;
    // The offset is split into whole bytes to seek and the bits left over to skip: 21 means byte 2
    // and then 5 bits.
    if (m_tree.empty() || !stream.Seek(m_textsPosition + static_cast<int64_t>(bitOffset / 8), z48PStream::Begin) ||
        !StartStream(stream, m_readSize) || !ReadBits(bitOffset % 8, skipped)) {
        return false;
    }
    do {
        uint64_t hasWord, index;
        if (!ReadBits(1, hasWord)) return false;
        if (hasWord) {
            if (!ReadBits(m_indexWidth, index) || index >= m_dictionary.size()) return false;
            const auto word = m_words.begin() + m_dictionary[index].begin;
            m_text.insert(m_text.end(), word, word + m_dictionary[index].length);
        }
        // The limit covers the whole text, not just this run. If words have already filled it,
        // this fails, so spoiled data can't keep the loop going.
        if (!DecodeRun(m_text, kLongestText, false)) return false;
    } while (m_text.back() != 0);

    const uint32_t length = static_cast<uint32_t>(m_text.size()) - 1;
    if constexpr (sizeof(Symbol) == 1) {
        return text.AssignAN(m_text.data(), length);
    } else {
        return text.AssignN(m_text.data(), length);
    }
}

// The members are defined only in this file, so another symbol type needs a line here and one in
// the header.
template class HuffmanUncompressor<char>;
template class HuffmanUncompressor<char16_t>;
