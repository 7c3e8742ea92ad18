/*
 * Matches items against a filter by the beginnings of words. SetText cuts the filter's text into
 * at most ten words, and Matches strikes each off when a word of the item begins with it. Two
 * filters are compared word by word in their order, with the other one's text cut afresh for each
 * call. The words are views, so they hold only as long as the text they were cut from.
 */
#include "Engine/ApiImpl/Values/TextFilterImpl.h"

#include <algorithm>

#include "Platform/Text/CharClassTable.h"
#include "Platform/Text/Folding.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

using TView = std::u16string_view;

// Takes the next word off the text; empty at its end.
TView TakeWord(TView& text) {
    // Leading separators are skipped first, so a word comes out empty only when nothing but
    // separators is left. The loops over words end on that.
    const auto isSeparator = [](char16_t unit) { return CCharClassTable::Flags(unit) != 0; };
    const auto begin = std::find_if_not(text.begin(), text.end(), isSeparator);
    const auto end = std::find_if(begin, text.end(), isSeparator);
    const TView word(begin, end);
    text = TView(end, text.end());
    return word;
}

bool IsSameLetter(char16_t a, char16_t b) {
    return a == b || StrOps::MapChar(a) == StrOps::MapChar(b);
}

bool BeginsWith(TView word, TView beginning) {
    return word.size() >= beginning.size() &&
           std::equal(beginning.begin(), beginning.end(), word.begin(), IsSameLetter);
}

}  // namespace

CTextFilterImpl::TWords::TWords(TView text) {
    // Counts the words kept, not those read: a word that Add drops takes no place.
    while (count < kMaxCount) {
        const TView word = TakeWord(text);
        if (word.empty()) return;
        Add(word);
    }
}

void CTextFilterImpl::TWords::Add(TView word) {
    // No kept word begins another, so the first hit settles it. After "ber", "berlin" takes its
    // place; a further "be" is dropped.
    for (TView& kept : std::span(words).first(count)) {
        if (BeginsWith(kept, word)) return;
        if (BeginsWith(word, kept)) {
            kept = word;
            return;
        }
    }
    words[count++] = word;
}

void CTextFilterImpl::SetText(const IString& text) {
    // The words point into m_text, so it has to be replaced first and the words cut from it, not
    // from the argument, which belongs to the caller.
    m_text.Text() = TextOf(text);
    m_words = TWords(m_text.Text());
}

bool CTextFilterImpl::Matches(const ITextSource& item) const {
    std::array<TView, TWords::kMaxCount> missing = m_words.words;
    size_t count = m_words.count;
    for (int32_t i = 0; count > 0 && i < item.GetTextCount(); ++i) {
        const IString* string = item.GetText(i);
        if (!string) continue;
        TView text = TextOf(*string).View();
        for (TView word = TakeWord(text); count > 0 && !word.empty(); word = TakeWord(text)) {
            const auto end = missing.begin() + count;
            const auto found =
                std::find_if(missing.begin(), end, [&](TView wanted) { return BeginsWith(word, wanted); });
            // The last missing word fills the gap, as their order doesn't matter here. With three
            // missing and the first found, the third moves to the front and two remain. A word of
            // the item can't begin with two of them, since no kept word begins another.
            if (found != end) *found = missing[--count];
        }
    }
    // A filter without words has nothing missing and matches every item.
    return count == 0;
}

// Order counts: "berlin street" extends "ber str", but "street berlin" does not.
bool CTextFilterImpl::Extends(const TWords& words) const {
    return words.count <= m_words.count &&
           std::equal(words.words.begin(), words.words.begin() + words.count, m_words.words.begin(),
                      [](TView beginning, TView word) { return BeginsWith(word, beginning); });
}

bool CTextFilterImpl::IsEqual(const ITextFilter& other) const {
    const TWords words(TextOf(other.GetText()).View());
    const auto isAsLong = [](TView a, TView b) { return a.size() == b.size(); };
    // A beginning as long as the word is the whole word, so this leaves only differences that
    // IsSameLetter ignores.
    return words.count == m_words.count && Extends(words) &&
           std::equal(words.words.begin(), words.words.begin() + words.count, m_words.words.begin(), isAsLong);
}

bool CTextFilterImpl::IsNarrowerThan(const ITextFilter& other) const {
    const TWords words(TextOf(other.GetText()).View());
    // "new york" is narrower than "new", but nothing is narrower than a filter without words.
    return words.count > 0 && Extends(words) && !IsEqual(other);
}

}  // namespace z48ApiImpl
