/*
 * Finds the categories whose displayed names contain a word of the search. On first use the words
 * of all names are joined into one string for each of the two levels, with the end of each name
 * kept beside it. A plain text search then finds words, and the ends turn a position back into the
 * number of a category, which is formatted into the token.
 */
#include "SearchSys/src/Location/Index/CategoryWords.h"

#include <algorithm>

#include "SearchSys/src/Location/ResultTexts.h"
#include "SearchSys/src/Location/Words/NameParts.h"
#include "SearchSys/src/Location/Words/SearchTokens.h"

void CCategoryWords::Read(TNames& names, int32_t firstText, int32_t lastText) const {
    z48PWString word;
    for (int32_t id = firstText; id <= lastText; ++id) {
        const z48PWString name = m_map.GetStringUI(id);
        for (std::u16string_view rest = name.View(); !rest.empty();) {
            const size_t length = std::min(rest.find_first_of(u" /&"), rest.size());
            word = rest.substr(0, length);
            CMapDB::NormalizeName(word, false);
            // The newline in front marks where a word begins, so that a search never matches
            // inside one. If normalizing keeps the lengths, "Bar/Pub" and "Zoo" take 8 and 4
            // units, and the ends are 8 and 12.
            names.words.AppendChar(u'\n').Append(word);
            rest.remove_prefix(std::min(length + 1, rest.size()));
        }
        names.ends.push_back(names.words.GetLength());
    }
    // Closes the last word, which could not be found as a whole one otherwise.
    names.words.AppendChar(u'\n');
}

void CCategoryWords::AddCategoryIndexWords(TLocationSearchToken& token, bool exact) {
    constexpr int32_t kShortestBeginning = 4, kNamedCategories = 82;
    if (m_categories.ends.empty()) {
        constexpr int32_t kFirst = CResultTexts::kFirstCategoryText, kFirstSub = CResultTexts::kFirstSubCategoryText;
        Read(m_categories, kFirst, kFirst + kNamedCategories - 1);
        Read(m_subCategories, kFirstSub, kFirstSub + CResultTexts::kLastSubCategory);
    }
    token.categoryWords.clear();
    const z48PWString text = NameParts::Normalize(token.text.View().substr(0, TIndexWord::kLongest));
    if (text.IsEmpty()) return;
    const bool isCut = token.text.GetLength() > TIndexWord::kLongest;
    // Texts below four units must match a whole word: "bar" does not find "barber". A text that
    // was cut can only be compared as a beginning, even if an exact match is asked for.
    const bool isWhole = (exact && !isCut) || text.GetLength() < kShortestBeginning;
    const z48PWString wanted = z48PWString(u"\n") + text + (isWhole ? u"\n" : u"");
    for (const TNames* names : {&m_categories, &m_subCategories}) {
        for (int32_t at = names->words.Find(wanted); at >= 0;) {
            // An end is also where the next name begins, so the first end above the position is
            // needed: with ends 8 and 12, a match at 4 belongs to name 0 and one at 8 to name 1.
            const auto end = std::ranges::upper_bound(names->ends, at);
            if (end == names->ends.end()) break;
            token.categoryWords.emplace_back().Format(names->format, static_cast<int32_t>(end - names->ends.begin()));
            // Going on at the end of the name skips its other words, so a category is added once
            // for each level at most.
            at = names->words.Find(wanted, *end);
        }
    }
}
