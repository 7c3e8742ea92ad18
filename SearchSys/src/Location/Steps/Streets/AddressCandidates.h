// The towns or the streets of the chosen area that have all words of a text, in the location file that is selected.
#pragma once

#include "SearchSys/src/Location/Index/AreaRanges.h"
#include "SearchSys/src/Location/Steps/StepTokens.h"

struct TAddressCandidate {
    int32_t entry = 0;  // of the index, for the first word
    uint32_t offset = 0;
    uint32_t file = 0;
    // A bit for each word.
    uint16_t words = 0;
    uint16_t ownWords = 0;    // of its name, not only of its areas
    uint16_t wholeWords = 0;  // of these, what has been typed to its end
};

class CAddressCandidates {
public:
    static constexpr size_t kMostWords = 16;

    CAddressCandidates(CSearchContext& context, const CStepTokens& tokens);

    // Whether the area has any such records there.
    [[nodiscard]] bool LoadAddressRanges(bool& hasAny);
    [[nodiscard]] bool Collect(uint32_t file);

    z48std::vector<TAddressCandidate>& GetList() { return m_list; }
    std::span<const TLocationSearchToken> GetWords() const { return m_words; }
    bool AreTooMany() const { return m_areTooMany; }

private:
    void AddRanges(const TAreaRanges& area);
    bool AddRangesOfNamesakes();
    bool RankTokensByHits();
    bool FindWord(const TLocationSearchToken& token, TLocIndexRange& range);
    bool CollectTokenCandidates(size_t number, uint32_t file);
    // False when there are enough.
    bool AddAddressCandidate(size_t number, const TAddressCandidate& candidate);

    CSearchContext& m_context;
    const TSearchInput& m_input;
    const int32_t m_textLength;
    z48std::vector<TLocationSearchToken> m_words;
    CLocationIndex m_index;
    z48std::vector<TLsdRange> m_ranges;
    bool m_hasNumberedStreets = false;
    z48std::vector<TAddressCandidate> m_list;
    bool m_areTooMany = false;
};
