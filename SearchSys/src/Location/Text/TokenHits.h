// Looks the tokens of a text up in the index of every location file, and finds the one that leads to the fewest
// locations. Its hits are the bytes of its lists, which are never fewer than the locations in them.
#pragma once

#include "SearchSys/src/Location/Index/CategoryWords.h"
#include "SearchSys/src/Location/Text/Candidates.h"

class CTokenHits {
public:
    struct TList {
        TLocIndexEntry entry;
        int32_t file = 0;
        bool isOfCategory = false;   // that the token names, not of the token itself
        bool hasCategories = false;  // the file has such a list for the token
    };

    CTokenHits(CSearchContext& context, TTextSearch& search)
        : m_context(context), m_search(search), m_index(context), m_categories(context.map) {}

    [[nodiscard]] bool CountTokenHits();
    // Makes the token from which the candidates come the first one. False when none can be.
    bool ChooseLeader();
    // File by file.
    std::span<const TList> GetLists(const TLocationSearchToken& token) const { return m_lists[token.index]; }

private:
    bool CountInFile(TLocationSearchToken& token, int32_t file);
    bool IsExact(const TIndexWord& word) const;
    bool AddLists(TLocationSearchToken& token, const TLocIndexRange& range, TList list);
    bool ChooseCharacter();

    CSearchContext& m_context;
    TTextSearch& m_search;
    CLocationIndex m_index;
    CCategoryWords m_categories;
    std::array<z48std::vector<TList>, TSearchTokens::kMost> m_lists;
};
