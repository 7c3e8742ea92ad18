// Texts of a map dataset, compressed as one table: a Huffman code over symbols, a dictionary of frequent words, and
// bit-packed strings made of both. A text is known by the offset of its first bit.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/StreamBase.h"

// Symbols are bytes of UTF-8 (char) or units of UTF-16 (char16_t).
template <class Symbol>
class HuffmanUncompressor {
public:
    // The stream stands at the table.
    bool Load(z48PStream& stream);
    // The text that begins at the bit, out of the same file; valid until the next call. Its data is null on failure.
    std::basic_string_view<Symbol> GetString(uint64_t bitOffset, z48PStream& stream);
};
