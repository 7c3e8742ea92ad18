// Texts of a dataset, compressed as one table: a Huffman code over symbols, a dictionary of frequent words, and packed
// texts that mix both.
//
// A text is a row of segments: a bit that tells whether a dictionary word follows, the word's index if so, and a run of
// coded symbols up to one of the terminators. The segment whose run ends in 0 is the last.
#pragma once

#include <bitset>

#include "Platform/IO/StringUncompressorBase.h"

// Symbols are bytes of UTF-8 (char) or units of UTF-16 (char16_t).
template <class Symbol>
class HuffmanUncompressor final : public StringUncompressorBase {
public:
    bool Load(z48PStream& stream) override;
    bool GetString(uint64_t bitOffset, z48PStream& stream, z48PWStringBase& text) override;

private:
    struct TNode {
        uint32_t child[2] = {};  // 0 for none: nothing leads back to the root
        Symbol symbol = 0;
        bool IsLeaf() const { return (child[0] | child[1]) == 0; }
    };
    struct TWord {
        uint32_t begin;
        uint32_t length;
    };
    using TSymbols = z48std::vector<Symbol>;

    bool LoadTree(z48PStream& stream);
    bool LoadTerminators(z48PStream& stream);
    bool LoadDictionary(z48PStream& stream);
    bool AddCode(Symbol symbol, uint64_t length);
    // Appends symbols up to the first that ends a run. With wholeWord that is only 0.
    bool DecodeRun(TSymbols& to, size_t limit, bool wholeWord);

    z48std::vector<TNode> m_tree;
    std::bitset<size_t(1) << 8 * sizeof(Symbol)> m_terminators;
    z48std::vector<TWord> m_dictionary;
    TSymbols m_words;  // of the dictionary, one after another
    uint32_t m_indexWidth = 0;
    uint32_t m_readSize = 0;
    int64_t m_textsPosition = 0;
    TSymbols m_text;  // the one being decoded
};

extern template class HuffmanUncompressor<char>;
extern template class HuffmanUncompressor<char16_t>;
