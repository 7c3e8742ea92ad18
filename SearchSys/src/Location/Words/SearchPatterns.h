// What is taken out of the text of a search, or written anew, before any search sees it: British postcodes, and the tag
// by which a caller limits the search to one country, "<ISO>FRA<\ISO>".
#pragma once

#include "Engine/MapRes/Data/MapLocationFiles.h"
#include "SearchSys/inc/Location/SearchInput.h"
#include "SearchSys/src/Location/Words/RegExpMatcher.h"

struct TCountryFilter {
    z48PWText<4> code;                            // empty without a tag
    int32_t id = IMapLocationFiles::kAnyCountry;  // also for a code that no country has
};

class CSearchPatterns {
public:
    CSearchPatterns();

    // Changes the text of the request.
    TCountryFilter PrepareSearchString(TSearchInput& input, IMapLocationFiles& files);
    // Whether a location is left out because only the sectors of postcodes are wanted.
    bool IsFullPostcodeRecord(const TSearchInput& input, uint8_t kind, z48PWTextRef name);

private:
    void NormalizeUkPostcodes(TSearchInput& input);
    TCountryFilter ExtractIsoTag(z48PWString& text, IMapLocationFiles& files);

    CRegExpMatcher m_postcode;
    CRegExpMatcher m_outwardCode;
    CRegExpMatcher m_countryTag;
};
