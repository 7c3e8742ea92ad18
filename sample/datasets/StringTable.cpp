#include "sample/datasets/StringTable.h"

#include <algorithm>
#include <bit>
#include <set>
#include <string_view>
#include <type_traits>

namespace {

class TBits {
public:
    void Put(uint64_t value, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i, ++m_count) {
            if (m_count % 8 == 0) m_bytes.push_back(0);
            m_bytes.back() = static_cast<char>(m_bytes.back() | (value >> i & 1) << m_count % 8);
        }
    }
    uint32_t GetCount() const { return m_count; }
    const std::string& GetBytes() const { return m_bytes; }

private:
    std::string m_bytes;
    uint32_t m_count = 0;
};

template <class T>
void Append(std::string& bytes, T value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

template <class Symbol>
StringTable<Symbol>::StringTable(const std::vector<TText>& texts, const std::vector<TText>& words) {
    // Symbols count as unsigned numbers, and each one's code is its place among those in use.
    const auto number = [](Symbol symbol) { return uint32_t(std::make_unsigned_t<Symbol>(symbol)); };
    std::set<uint32_t> symbols = {0, ' '};
    for (const auto* list : {&texts, &words}) {
        for (const TText& text : *list) {
            for (Symbol symbol : text) symbols.insert(number(symbol));
        }
    }
    const uint32_t codeLength = std::bit_width(symbols.size() - 1);
    const auto putSymbol = [&](TBits& bits, Symbol symbol) {
        bits.Put(static_cast<uint64_t>(std::distance(symbols.begin(), symbols.find(number(symbol)))), codeLength);
    };

    constexpr uint32_t kLengthWidth = 5;
    const uint32_t symbolCount = *symbols.rbegin() + 1;
    TBits codes, dictionary, packed;
    for (uint32_t symbol = 0, code = 0; symbol < symbolCount; ++symbol) {
        const bool used = symbols.count(symbol) > 0;
        codes.Put(used ? codeLength : 0, kLengthWidth);
        if (used) codes.Put(code++, codeLength);
    }
    for (const TText& word : words) {
        for (Symbol symbol : word + Symbol(0)) putSymbol(dictionary, symbol);
    }
    const uint32_t indexWidth = words.size() > 1 ? std::bit_width(words.size() - 1) : 0;
    for (const TText& text : texts) {
        bitOffsets.push_back(packed.GetCount());
        std::basic_string_view<Symbol> rest(text.c_str(), text.size() + 1);
        while (!rest.empty()) {
            const auto word =
                std::find_if(words.begin(), words.end(), [&](const TText& w) { return rest.starts_with(w); });
            packed.Put(word != words.end(), 1);
            if (word != words.end()) {
                packed.Put(static_cast<uint64_t>(word - words.begin()), indexWidth);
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

    Append(bytes, uint32_t(64));  // the longest text
    Append(bytes, uint32_t(16));  // the input buffer
    Append(bytes, static_cast<uint16_t>(symbolCount));
    Append(bytes, static_cast<uint8_t>(kLengthWidth));
    Append(bytes, static_cast<uint32_t>(codes.GetBytes().size()));
    bytes += codes.GetBytes();
    Append(bytes, uint32_t(1));  // terminators besides 0
    Append(bytes, Symbol(' '));
    Append(bytes, static_cast<uint32_t>(words.size()));
    Append(bytes, static_cast<uint32_t>(dictionary.GetBytes().size()));
    bytes += dictionary.GetBytes() + packed.GetBytes();
}

template struct StringTable<char>;
template struct StringTable<char16_t>;
