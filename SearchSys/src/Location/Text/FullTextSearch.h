// Finds whatever a free text names, in all location files of the map: towns, streets and houses, postcodes, points of
// interest.
//
// A pass cuts the text into tokens, looks them up, collects the locations of the rarest one and keeps those that the
// others lead to as well. It is repeated with another token in the lead when nothing is left, and for a text in Han
// script with other ways to part it. Then the best candidates are read and put in order.
#pragma once

#include "SearchSys/src/Location/Index/CountryRanges.h"
#include "SearchSys/src/Location/Text/TokenHits.h"

class CImportantLocations;

class CFullTextSearch {
public:
    explicit CFullTextSearch(CSearchContext& context, uint32_t mostCandidates = CLocationHashTable::kMostCandidates);

    // Where the rectangle of the search leaves the location files, the tiles are searched instead.
    bool SearchLocationsMultiMap();

private:
    enum class TFuncResult : uint8_t { Done, Failed, Again };

    bool SearchFilesOrTiles();
    void SearchLocations();
    bool FindCandidates();
    TFuncResult RunPass();
    bool ListAllFilesAgain(size_t savedBefore);
    bool SplitTokens();
    TFuncResult CollectCandidates();
    bool MayHaveMissedOthers(bool isShortForm) const;
    TFuncResult TryWithSecondRarest(bool isShortForm);
    void CompareWithRarest();
    TFuncResult GoOnWithoutHits(bool mayRetry);
    bool SavesForAnotherPass();
    bool ReadResults();
    void OrderResults(CImportantLocations& important);

    CSearchContext& m_context;
    TTextSearch m_search;
    CCJAdminRules m_rules;
    CCountryRanges m_countries;
    CTokenHits m_hits;
    CLocationHashTable m_table;
    TCandidates m_found;
    // What the rarest token has led to, when another one is tried after it: the first of those that are saved.
    struct {
        size_t count = 0;
        int32_t mostMatched = 0;
        bool isShortForm = false;
    } m_ofRarest;
    size_t m_mostFound = 0;  // in any pass
};
