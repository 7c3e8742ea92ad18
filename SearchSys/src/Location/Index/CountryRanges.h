// The locations of the countries that a search names. The index doesn't list a country's name for all that lies in it.
#pragma once

#include "SearchSys/src/Location/Index/AreaRanges.h"

class CCountryRanges {
public:
    explicit CCountryRanges(CSearchContext& context) : m_context(context) {}

    // For the files that are listed: of the country in the search's tag or, without one, of those whose names are among
    // the tokens. These are marked.
    [[nodiscard]] bool StoreLsdRangesForTokens(std::span<TLocationSearchToken> tokens);
    // Whether the tag, if there is one, lets the location through.
    bool IsWanted(const TLocationKey& key) const {
        return m_context.country.id == IMapLocationFiles::kAnyCountry || Contains(key);
    }
    bool IsInTokenLsdRanges(const TLocationKey& key) const { return m_context.country.code.IsEmpty() && Contains(key); }

private:
    struct TFileRanges {
        uint32_t file;
        TAreaRanges ranges;
    };

    z48std::vector<TAdminData> FindCountries(std::span<TLocationSearchToken> tokens);
    bool IsRegionIsoCode(const z48PWString& label) const;
    bool Contains(const TLocationKey& key) const;

    CSearchContext& m_context;
    z48std::vector<TFileRanges> m_ranges;  // by their files
};
