// The towns of a country, or the streets of a town, whose words begin as those of the text do; in the order of the
// index. Each result carries what the next step needs to find it again.
#pragma once

#include "SearchSys/src/Location/Steps/Streets/AddressCandidates.h"

class CAddressStep {
public:
    CAddressStep(CSearchContext& context, const CStepTokens& tokens)
        : m_context(context),
          m_input(context.input),
          m_tokens(tokens),
          m_candidates(context, tokens),
          m_index(context) {}

    [[nodiscard]] bool AddressStep();

private:
    struct TFound : TAddressCandidate {
        z48PWString word;  // that of its entry
    };

    bool PrepareAddressStep();
    bool CollectFiles();
    bool TakeCandidates();
    void KeepBestTowns();
    bool ReadResults();
    bool ReadRecord(const TFound& found, bool& isThere);
    bool AddLocationResult(const TFound& found);
    bool AddAreaResult();

    CSearchContext& m_context;
    const TSearchInput& m_input;
    const CStepTokens& m_tokens;
    CAddressCandidates m_candidates;
    CLocationIndex m_index;

    bool m_searchesAllFiles = false;  // for towns; the streets of one lie in one file
    z48std::vector<TFound> m_found;
    bool m_isPartial = false;  // no town has all words in its own name
    bool m_areTooMany = false;
    TLocRecord m_record;
};
