/*
 * Packs texts into bits and puts in front of them what is needed to unpack them: the codes of the
 * symbols and the dictionary. All of it happens in the constructor, which first gathers the
 * symbols of texts and words, as the length of a code depends on how many there are. It leaves the
 * finished table in bytes, and in bitOffsets the start of each text, counted in bits from the
 * first packed text.
 */
#include "sample/datasets/StringTable.h"

#include <algorithm>
#include <bit>
#include <set>
#include <string_view>
#include <type_traits>

#include "sample/Bytes.h"

template <class Symbol>
StringTable<Symbol>::StringTable(const std::vector<TText>& texts, const std::vector<TText>& words) {
    // Symbols count as unsigned numbers, and each one's code is its place among those in use.
    const auto number = [](Symbol symbol) { return uint32_t(std::make_unsigned_t<Symbol>(symbol)); };
    // Both are in use even without texts, since they end texts and runs, so a code has at least
    // one bit.
    std::set<uint32_t> symbols = {0, ' '};
    for (const auto* list : {&texts, &words}) {
        for (const TText& text : *list) {
            for (Symbol symbol : text) symbols.insert(number(symbol));
        }
    }
    const uint32_t codeLength = std::bit_width(symbols.size() - 1);
    const auto putSymbol = [&](BitWriter& bits, Symbol symbol) {
        // For the single text "a b" the symbols 0, blank, a and b get the codes 0 to 3, in two
        // bits each.
        bits.Write(static_cast<uint32_t>(std::distance(symbols.begin(), symbols.find(number(symbol)))), codeLength);
    };

    constexpr uint32_t kLengthWidth = 5;
    const uint32_t symbolCount = *symbols.rbegin() + 1;
    BitWriter codes, dictionary, packed;
    // Codes count up in the order of the set and so match the places that putSymbol writes. An
    // unused symbol gets the length 0 and no code.
    for (uint32_t symbol = 0, code = 0; symbol < symbolCount; ++symbol) {
        const bool used = symbols.count(symbol) > 0;
        codes.Write(used ? codeLength : 0, kLengthWidth);
        if (used) codes.Write(code++, codeLength);
    }
    for (const TText& word : words) {
        for (Symbol symbol : word + Symbol(0)) putSymbol(dictionary, symbol);
    }
    const uint32_t indexWidth = words.size() > 1 ? std::bit_width(words.size() - 1) : 0;
    for (const TText& text : texts) {
        bitOffsets.push_back(packed.GetCount());
        std::basic_string_view<Symbol> rest(text.c_str(), text.size() + 1);
        // With "b" as the only word, "a b" takes 8 bits: flag 0, a, blank, then flag 1, an index
        // of no bits, and the closing 0.
        while (!rest.empty()) {
            // The first word that fits wins, so a longer one must stand before a word that it
            // begins with.
            const auto word =
                std::find_if(words.begin(), words.end(), [&](const TText& w) { return rest.starts_with(w); });
            packed.Write(word != words.end(), 1);
            if (word != words.end()) {
                packed.Write(static_cast<uint32_t>(word - words.begin()), indexWidth);
                rest.remove_prefix(word->size());
            }
            // A run goes up to the next blank or the end.
            Symbol last;
            do {
                last = rest.front();
                rest.remove_prefix(1);
                putSymbol(packed, last);
            } while (last != 0 && last != ' ');
        }
    }

    constexpr uint32_t kLongestText = 64, kInputBuffer = 16, kTerminators = 1;  // the last besides 0
    ByteWriter to;
    to.Write<uint32_t>(kLongestText).Write<uint32_t>(kInputBuffer);
    to.Write<uint16_t>(static_cast<uint16_t>(symbolCount)).Write<uint8_t>(kLengthWidth);
    to.Write<uint32_t>(static_cast<uint32_t>(codes.GetBytes().size())).WriteBytes(codes.GetBytes());
    to.Write<uint32_t>(kTerminators).Write<Symbol>(' ');
    to.Write<uint32_t>(static_cast<uint32_t>(words.size()));
    to.Write<uint32_t>(static_cast<uint32_t>(dictionary.GetBytes().size())).WriteBytes(dictionary.GetBytes());
    bytes = to.WriteBytes(packed.GetBytes()).bytes;
}

template struct StringTable<char>;
template struct StringTable<char16_t>;
