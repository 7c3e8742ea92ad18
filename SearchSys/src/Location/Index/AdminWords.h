// Asks the index of all location files whether a word names an area or a street, and one that lies in certain areas.
#pragma once

#include "SearchSys/src/Location/Index/CountryRanges.h"

class CAdminWords {
public:
    // The larger an area, the smaller its kind: provinces are below 0, towns from 0 to 7.
    static constexpr int8_t kNoKind = INT8_MIN;
    static constexpr int8_t kStreet = LocationKind::kNumberedStreet;

    explicit CAdminWords(CSearchContext& context) : m_context(context), m_index(context), m_country(context) {}

    [[nodiscard]] bool HasWord(const z48PWString& word, bool& isThere);
    // Counts the locations whose names have the first word and whose areas have the others. Those of a kind below the
    // given one are passed over; it receives the smallest that the first word names.
    [[nodiscard]] bool FindAdminWords(std::span<const z48PWString> words, uint32_t& found, int8_t& kind);

private:
    struct TMatch {
        TLocationKey key;
        size_t word;  // the last one that it has
    };

    bool SearchWord(z48PWTextRef word, size_t number);
    void TakeFirstWord(COffsetList& list, uint32_t file);
    void TakeLaterWord(COffsetList& list, uint32_t file, size_t number);

    CSearchContext& m_context;
    CLocationIndex m_index;
    CCountryRanges m_country;
    z48std::vector<TMatch> m_matches;  // between words, in the order of their keys
    uint32_t m_found = 0;
    int8_t m_leastKind = kNoKind;
    int8_t m_kind = kNoKind;
};
