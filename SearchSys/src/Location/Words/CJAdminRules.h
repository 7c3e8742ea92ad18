// Addresses in Han script are written without blanks. These rules part such a text into its words: the areas and
// streets that the index of locations knows, then lanes, sections and house numbers.
#pragma once

#include "SearchSys/src/Location/Index/AdminWords.h"
#include "SearchSys/src/Location/SearchContext.h"

// A search for such a text takes several passes, as long as they find nothing or little.
enum ECJSearchState : uint8_t {
    ELOC_CJ_SEARCH_ADMIN_RULE1_WORD,  // words of two characters and more
    ELOC_CJ_SEARCH_ADMIN_RULE1_NEXT,  // the same, and points of interest character by character
    ELOC_CJ_SEARCH_ADMIN_RULE2_WORD,  // words of three characters and more
    ELOC_CJ_SEARCH_ADMIN_RULE2_NEXT,
    ELOC_CJ_SEARCH_LAST,  // the text as it was typed
};

struct TCJSearch {
    ECJSearchState state = ELOC_CJ_SEARCH_ADMIN_RULE1_WORD;
    bool areRulesApplied = false;  // the text is in Han script
    bool hasAddressNumber = false;

    bool IsByCharacters() const {
        return state != ELOC_CJ_SEARCH_ADMIN_RULE1_WORD && state != ELOC_CJ_SEARCH_ADMIN_RULE2_WORD;
    }
    // On to the next pass. False when there is none.
    bool AdvanceNoHitState(bool wantsPois);
};

class CCJAdminRules {
public:
    explicit CCJAdminRules(CSearchContext& context);

    // Leaves other texts as they are. The rule is that of the state, which is not the last one. In the first pass of a
    // rule a country may stand in front: it is taken away, and only its location files are listed from then on.
    [[nodiscard]] bool ApplyCJAdminRules(z48PWString& text, TCJSearch& search);

private:
    bool TakeRun(z48PWString run, bool mayNameCountry);
    bool StripCountryPrefix(z48PWString& run);
    bool CutRound(z48PWString& rest, bool isFirstRound);
    bool FindPiece(const z48PWString& piece, bool isFirstRound, bool& isFound);
    bool AddWord(const z48PWString& word, z48PWString& text);

    CSearchContext& m_context;
    CAdminWords m_index;
    CRegExpMatcher m_run;
    CRegExpMatcher m_freeNumber;
    CRegExpMatcher m_addressPart;

    bool m_isFirstRule = true;
    z48std::vector<z48PWString> m_words;
    int8_t m_kind = CAdminWords::kNoKind;  // the least that the next word must be, and what the last one was
    bool m_hasFoundWord = false;           // since the last rest that was none
    bool m_joinsNext = false;
};
