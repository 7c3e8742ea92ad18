/*
 * Finds the countries that a search names and stores where their locations lie in each file.
 * FindCountries goes through the regions of the map and either takes the one country that fits the
 * code in the search's tag or matches the labels with the tokens and marks those that it uses.
 * StoreLsdRangesForTokens then reads each country's ranges file by file into m_ranges, which
 * Contains searches. It has to run before Contains can answer for a search.
 */
#include "SearchSys/src/Location/Index/CountryRanges.h"

#include <algorithm>

#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

using TTokenList = z48std::vector<TLocationSearchToken*>;

// The tokens that spell a name, word for word. Those that name a country already don't stand in the way.
TTokenList MatchName(const z48PWString& name, std::span<TLocationSearchToken> tokens) {
    z48std::deque<z48PWString> words;
    NameParts::Normalize(name).Split(&words, u" ", true);
    TTokenList matched;
    for (TLocationSearchToken& token : tokens) {
        // A name without words ends here at once and gives an empty list, which callers take as no
        // match.
        if (matched.size() == words.size()) break;
        if (token.flags & TLocationSearchToken::IsCountry) continue;
        const z48PWString text = NameParts::Normalize(token.text);
        // A mismatch throws away what was matched, so the next line compares the same token with
        // the first word again. For "new zealand" in "new new zealand", the second "new" fails
        // against "zealand" but begins a fresh match.
        if (text.View() != words[matched.size()].View()) matched.clear();
        if (text.View() == words[matched.size()].View()) matched.push_back(&token);
    }
    return matched.size() == words.size() ? matched : TTokenList();
}

// The label has the country's names in all languages and its code, parted by "|".
TTokenList MatchRegionNameTokens(const z48PWString& label, std::span<TLocationSearchToken> tokens) {
    z48std::deque<z48PWString> names;
    label.Split(&names, u"|", true);
    for (const z48PWString& name : names) {
        if (TTokenList matched = MatchName(name, tokens); !matched.empty()) return matched;
    }
    return {};
}

}  // namespace

bool CCountryRanges::IsRegionIsoCode(const z48PWString& label) const {
    return NameParts::Behind(label, u'|') == m_context.country.code.View();
}

z48std::vector<TAdminData> CCountryRanges::FindCountries(std::span<TLocationSearchToken> tokens) {
    // A country that a region only touches counts for somebody who is near it.
    constexpr int32_t kNear = 500000;
    // Marks left by an earlier search would make MatchName pass over these tokens.
    for (TLocationSearchToken& token : tokens) token.flags &= ~TLocationSearchToken::IsCountry;
    z48std::vector<TAdminData> countries;
    TAdminData country;
    z48PWString label;
    for (int32_t region = 0, count = m_context.reader.GetRegionCount(); region < count; ++region) {
        if (!m_context.reader.ReadRegionCountry(region, country, false, &label)) continue;
        // With a code in the tag the tokens are neither compared nor marked, and the first region
        // that fits and has a kind other than 0 gives the only country.
        if (!m_context.country.code.IsEmpty()) {
            if (IsRegionIsoCode(label) && country.kind != 0) return {country};
            continue;
        }
        const TTokenList matched = MatchRegionNameTokens(label, tokens);
        // This comes before the marking, so a country that is dropped, say of kind 0 and 600 km
        // away, leaves its tokens free for a later region.
        if (matched.empty() || (country.kind == 0 && m_context.GetDistanceM(country.position) > kNear)) continue;
        for (TLocationSearchToken* token : matched) token->flags |= TLocationSearchToken::IsCountry;
        countries.push_back(country);
    }
    return countries;
}

bool CCountryRanges::StoreLsdRangesForTokens(std::span<TLocationSearchToken> tokens) {
    m_ranges.clear();
    const z48std::vector<TAdminData> countries = FindCountries(tokens);
    // Files are taken in rising order, which keeps m_ranges sorted for the binary search in
    // Contains. Without countries no file is selected, and the answer is still true.
    for (int32_t file = 0; file < m_context.files.GetCount() && !countries.empty(); ++file) {
        if (!m_context.SelectFile(file)) return false;
        for (const TAdminData& country : countries) {
            TAreaRanges ranges;
            const IReader::TReadMapError error = ReadAreaRanges(m_context, country, ranges);
            if (error == IReader::Failure) return false;
            // A result that is neither Failure nor Success only means that this country adds no
            // ranges for this file.
            if (error == IReader::Success) m_ranges.push_back({static_cast<uint32_t>(file), ranges});
        }
    }
    return true;
}

bool CCountryRanges::Contains(const TLocationKey& key) const {
    // Several countries can have ranges in one file, so the search finds the first entry of the
    // file and the loop tries the rest.
    auto at = std::ranges::lower_bound(m_ranges, key.file, {}, &TFileRanges::file);
    for (; at != m_ranges.end() && at->file == key.file; ++at) {
        if (at->ranges.Contains(key.offset)) return true;
    }
    return false;
}
