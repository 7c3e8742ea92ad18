// Builds the compressed string table of a dataset. Every symbol gets a code of the same length, blanks end a run, and a
// word of the dictionary is used wherever the text after a blank begins with it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

template <class Symbol>
struct StringTable {
    using TText = std::basic_string<Symbol>;

    explicit StringTable(const std::vector<TText>& texts, const std::vector<TText>& words = {});

    std::string bytes;
    // Where each text begins.
    std::vector<uint32_t> bitOffsets;
};

extern template struct StringTable<char>;
extern template struct StringTable<char16_t>;
