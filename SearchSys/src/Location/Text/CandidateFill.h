// Collects the candidates of a text: the first token brings them in, each further one marks those that it leads to too.
//
// All tokens together make one sweep. When the table runs full, the next sweep keeps to a smaller ring around the
// reference point, and then to the locations that have a token in their own names. Towns and important points of
// interest count wherever they are.
#pragma once

#include "SearchSys/src/Location/Index/CountryRanges.h"
#include "SearchSys/src/Location/Text/TokenHits.h"

class CCandidateFill {
public:
    CCandidateFill(CSearchContext& context, TTextSearch& search, const CTokenHits& hits,
                   const CCountryRanges& countries, CLocationHashTable& table);

    [[nodiscard]] bool FillUpHashTableCoreSL();

private:
    // Where a list of a token meets a location.
    struct THit {
        TLocationKey key;
        uint8_t kind = 0;
        uint8_t wordPosition = 0;
        bool isBaseName = false;
        bool isCategoryOnly = false;
        bool hasCategories = false;
    };

    bool ReadOldMapPois();
    uint8_t GetFirstRing() const;
    bool IsOneWord() const;
    bool PlansAnotherSweep();

    bool Sweep();
    bool ReadToken();
    bool IsFileInReach(int32_t file) const;
    bool ReadList(const CTokenHits::TList& list);
    bool Classify(const TOffsetItem& item, const TLocationFile& file, THit& hit) const;
    bool ClassifyPoi(const TOffsetItem& item, THit& hit) const;
    bool IsWanted(const THit& hit) const;
    bool IsInRing(const THit& hit, uint32_t cell);
    uint32_t GetDistance(uint32_t cell);

    void Insert(const THit& hit, uint32_t cell);
    void Mark(const THit& hit, TLocMainIndex& candidate);
    uint8_t GetEarlierPosition(uint8_t a, uint8_t b) const;
    void Count(const THit& hit, TLocMainIndex& candidate);
    void CountAsOwn(const THit& hit, TLocMainIndex& candidate);

    CSearchContext& m_context;
    TTextSearch& m_search;
    const CTokenHits& m_hits;
    const CCountryRanges& m_countries;
    CLocationHashTable& m_table;
    const TPoiFilter m_filter;
    const int32_t m_hitTokens;
    const bool m_isNearestFirst;
    bool m_hasCategoryToken = false;

    // The index of old maps doesn't tell the categories 0 and 6 apart; one of them has the two kinds mixed up, too.
    bool m_isMixedMap = false;
    std::optional<z48std::vector<TLocationKey>> m_poisOfFirstCategory;

    // Of the sweep.
    uint8_t m_ring = 0;
    uint32_t m_radius = 0;
    bool m_readsAreas = false;  // the second half of one that has read only base names: the other blocks
    bool m_usesCategories = true;
    bool m_hasSaved = false;
    bool m_isFull = false;

    // Of the token.
    const TLocationSearchToken* m_token = nullptr;
    uint8_t m_number = 0;
    bool m_inserts = false;
    uint32_t m_bestReached = 0;  // candidates that it has made as good as any
    uint32_t m_ownMatches = 0;   // that have it in their names, or as their category

    uint32_t m_cell = UINT32_MAX;
    uint32_t m_cellDistance = 0;
};
