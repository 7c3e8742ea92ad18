// Keeps the candidates that match enough tokens: all that lead anywhere or, failing that, all but one. A country in
// which a candidate lies counts as matched, and so does a house number that its street has.
#pragma once

#include "SearchSys/src/Location/Index/CountryRanges.h"
#include "SearchSys/src/Location/Text/Candidates.h"

class CFoundCandidates {
public:
    CFoundCandidates(CSearchContext& context, TTextSearch& search, const CCountryRanges& countries,
                     TCandidates& candidates);

    // Also puts the tokens back into the order in which they were typed.
    [[nodiscard]] bool DetermineNumLocFound();
    // One word in Han script may leave very many.
    void LimitCandidates();

private:
    // Reading is costly: once as many as the search wants have been read, only nearer candidates are.
    struct TReadLimit {
        bool Allows(const TLocMainIndex& candidate) const { return candidate.distance <= distance; }
        uint32_t distance = UINT32_MAX;
        bool IsSet() const { return distance != UINT32_MAX; }
    };

    void CountTokens();
    bool AddBonuses();
    void Raise(TLocMainIndex& candidate);
    void AddStreetBonus(const TLocMainIndex& candidate);
    bool AddHouseNumber(TLocMainIndex& candidate);
    bool IsStreetNamed(TLocMainIndex& candidate, bool& isNamed);
    bool DoWithoutNumber();
    bool RaiseThreshold(TLocMainIndex& candidate);
    bool Relax();
    bool Stays(const TLocMainIndex& candidate) const;
    bool HasEnoughOwnWords(const TLocMainIndex& candidate) const;
    bool RemoveOthers();

    bool ReadName(const TLocMainIndex& candidate, bool& isRead);
    bool ReadRecord(const TLocMainIndex& candidate, bool& isRead);
    int32_t CountAreaWords(const z48PWString& name) const;
    bool RecountNameHits(TLocMainIndex& candidate);

    CSearchContext& m_context;
    TTextSearch& m_search;
    const CCountryRanges& m_countries;
    TCandidates& m_candidates;
    const bool m_isNewMap;
    z48std::vector<z48PWString> m_forms;  // of the tokens
    int32_t m_hitTokens = 0;
    int32_t m_numbers = 0;
    int32_t m_numbersWithoutHits = 0;
    bool m_hasUnknownWords = false;  // that lead nowhere

    int32_t m_need = 0;
    int32_t m_needOfStreets = 0;  // numbered ones, whose houses are looked at only when they are read
    bool m_hasStreetBonus = false;
    bool m_hasAddress = false;
    bool m_hasWholeStreet = false;  // with all that it needs, before its houses are looked at
    bool m_isStrict = true;
    // The most tokens that any has in its own name.
    int32_t m_linkThreshold = 0;
    int32_t m_poiThreshold = 0;

    TReadLimit m_addressLimit;
    TReadLimit m_poiLimit;
    TReadLimit m_linkLimit;
    int32_t m_addressCount = 0;
    int32_t m_nameCount = 0;
    TLocRecord m_record;
};
