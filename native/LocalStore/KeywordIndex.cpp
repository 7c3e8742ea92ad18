/*
 * Builds a list of entries for each normalised character of the names, and answers a keyword by
 * intersecting the lists of its characters. ssIndexer has to run first, as ssSearch starts from
 * the number of entries it leaves behind.
 */
#include "native/LocalStore/KeywordIndex.h"

#include <algorithm>
#include <numeric>

#include "native/LocalStore/SearchUtils.h"

namespace {

// The characters that count.
std::u16string ssStrParser(std::u16string_view text) {
    constexpr size_t kMaxCharacters = 300;
    std::u16string characters;
    for (size_t i = 0; i < text.size() && characters.size() < kMaxCharacters; ++i) {
        if (text[i] != u' ') characters += text[i];
    }
    return characters;
}

std::vector<uint16_t> ssGetJoinSort(std::span<const uint16_t> a, std::span<const uint16_t> b) {
    std::vector<uint16_t> common;
    std::ranges::set_intersection(a, b, std::back_inserter(common));
    return common;
}

}  // namespace

void KeywordIndex::ssIndexer(uint32_t entries, const TNameSource& getName) {
    Clear();
    for (uint32_t i = 0; i < entries; ++i) {
        const auto entry = static_cast<uint16_t>(i);
        for (const char16_t character : ssStrParser(getName(entry))) {
            std::vector<uint16_t>& postings = m_postings[SearchUtils::u16Normalize(character)];
            // Entries come in ascending order, so a look at the last one is enough to keep out
            // repeats and the list stays sorted, as set_intersection needs it.
            if (postings.empty() || postings.back() != entry) postings.push_back(entry);
        }
    }
    m_entries = entries;
    m_isBuilt = true;
}

std::vector<uint16_t> KeywordIndex::ssSearch(std::u16string_view keyword) const {
    // Starts with all entries, so a keyword that is empty or blank matches every one.
    std::vector<uint16_t> matches(m_entries);
    std::iota(matches.begin(), matches.end(), 0);
    for (const char16_t character : ssStrParser(keyword)) matches = ssGetJoinSort(matches, ssSearchOneWord(character));
    return matches;
}

std::span<const uint16_t> KeywordIndex::ssSearchOneWord(char16_t character) const {
    const auto found = m_postings.find(character);
    // The span views the list inside m_postings and doesn't outlive a Clear.
    return found == m_postings.end() ? std::span<const uint16_t>() : found->second;
}
