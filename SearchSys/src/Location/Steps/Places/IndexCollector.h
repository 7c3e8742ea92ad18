// Collects what an area has in the selected file that holds all words of a text, from the index of words.
#pragma once

#include "SearchSys/src/Location/Steps/Places/PlaceCandidates.h"
#include "SearchSys/src/Location/Steps/StepTokens.h"

class CIndexCollector {
public:
    CIndexCollector(CSearchContext& context, const CStepTokens& tokens, CWantedRanges& ranges, CStepCandidates& found);

    [[nodiscard]] bool CollectIndexCandidates();

private:
    struct TWord {
        const TLocationSearchToken* token;
        uint16_t number = 0;            // in the order in which they are looked up
        bool isCharacter = false;       // of a name in Han script
        bool followsCharacter = false;  // at once
    };

    bool OrderWords();
    bool CountHits(const TLocationSearchToken& token, uint32_t& hits);
    bool FindWord(const TLocationSearchToken& token, TLocIndexRange& range);
    bool IntersectIndexWord(const TWord& word);
    bool IsWanted(const TWord& word, const TOffsetItem& item) const;
    void Begin(const TWord& word, const TOffsetItem& item, bool isBegun);
    void Advance(const TWord& word, const TOffsetItem& item, bool isBegun);
    void EndWord(const TWord& word);
    void MergeDuplicates();
    std::span<TStepCandidate> GetOwn() { return std::span(m_found.list).subspan(m_first); }

    CSearchContext& m_context;
    const CStepTokens& m_tokens;
    CWantedRanges& m_ranges;
    CStepCandidates& m_found;
    CLocationIndex m_index;
    const size_t m_first;  // of the candidates, that is of this file
    // Streets are also found by the names of their areas, as long as one word is their own.
    const bool m_takesAreaWords;
    const bool m_isByRank;
    bool m_isExact;
    z48std::vector<TWord> m_words;
};
