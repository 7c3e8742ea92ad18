// For each character, the entries whose name has it. A keyword matches the names that have all its characters, in any
// order. Blanks don't count, nor does what comes after the first 300 other characters.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string_view>
#include <vector>

class KeywordIndex {
public:
    using TNameSource = std::function<std::u16string_view(uint16_t entry)>;

    bool IsBuilt() const { return m_isBuilt; }
    void Clear() { *this = {}; }
    // Of at most 65536 entries.
    void ssIndexer(uint32_t entries, const TNameSource& getName);
    // Ascending. The keyword is normalised already.
    std::vector<uint16_t> ssSearch(std::u16string_view keyword) const;

private:
    std::span<const uint16_t> ssSearchOneWord(char16_t character) const;

    bool m_isBuilt = false;
    uint32_t m_entries = 0;
    std::map<char16_t, std::vector<uint16_t>> m_postings;  // ascending, each entry once
};
