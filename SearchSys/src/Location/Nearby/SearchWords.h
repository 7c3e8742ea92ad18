// The words of a search that reads tiles, and whether the text of a point or a street has them.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

class CSearchWords {
public:
    // Brings the text of the request into the form in which it is searched.
    explicit CSearchWords(CSearchContext& context);

    bool IsEmpty() const { return m_words.empty(); }
    std::span<const TLocationSearchToken> Get() const { return m_words; }

    // For a text of CResultTexts. With the phone's edition, or with one word, its areas alone won't do.
    bool MatchPoiText(z48PWTextRef text, const TPoiStruct& record);
    // Each begins a word, anywhere in the text.
    bool AreAllIn(z48PWTextRef text);

private:
    void SplitSearchWords(std::u16string_view text);

    const bool m_wholeWords;
    const bool m_needsOwnWord;
    z48std::vector<TLocationSearchToken> m_words;
    z48std::vector<z48PWString> m_forms;  // as they stand in names, which have no dashes
    // Of the text in hand.
    z48PWString m_name;
    z48PWString m_areas;
    z48PWString m_address;
};
