/*
 * Looks words up in the index of each location file and narrows down the locations that have them
 * all. FindAdminWords lets the first word collect candidates by their own names, and each further
 * word keeps those that are also listed under it. The candidates, the count and the smallest kind
 * are members that the steps for single words update, so one object can serve only one such search
 * at a time.
 */
#include "SearchSys/src/Location/Index/AdminWords.h"

#include <algorithm>

#include "SearchSys/src/Location/Words/NameParts.h"
#include "SearchSys/src/Location/Words/SearchTokens.h"

namespace {

z48PWString GetAdminWordForm(const z48PWString& word) {
    // Cutting comes before normalizing, so a longer word is looked up by its beginning. The result
    // may be empty, which both callers check.
    return NameParts::Normalize(word.View().substr(0, TIndexWord::kLongest));
}

int8_t GetAdminKind(const TOffsetItem& item) {
    constexpr int32_t kFirstProvince = 6, kProvinces = 3;
    // Bits 1 to 4 of the trait hold the number. 6, 7 and 8 become the kinds -3, -2 and -1: a trait
    // of 0x0E gives 7, then 1, then -2. Other numbers leave the kind to GetAreaKind.
    const int32_t province = ((item.trait & 0x1F) >> 1) - kFirstProvince;
    switch (item.locationClass) {
        case ELocationClass::Area:
            return static_cast<int8_t>(province >= 0 && province < kProvinces ? province - kProvinces
                                                                              : item.GetAreaKind());
        case ELocationClass::Other:
            return LocationKind::kLastTown;
        case ELocationClass::NumberedStreet:
            return CAdminWords::kStreet;
        default:
            return CAdminWords::kNoKind;
    }
}

}  // namespace

// The return value tells only whether the index could be read; a word that is missing still gives
// true. An empty form skips the files and counts as missing.
bool CAdminWords::HasWord(const z48PWString& word, bool& isThere) {
    isThere = false;
    const z48PWString form = GetAdminWordForm(word);
    for (int32_t file = 0; file < m_context.files.GetCount() && !form.IsEmpty() && !isThere; ++file) {
        TLocIndexRange range;
        if (!m_context.SelectFile(file) || !m_index.Find(form, true, range)) return false;
        isThere = range.last >= 0;
    }
    return true;
}

bool CAdminWords::FindAdminWords(std::span<const z48PWString> words, uint32_t& found, int8_t& kind) {
    found = 0;
    // The caller's kind is both the lower limit and the result. Resetting it at once leaves it
    // defined if the search fails. A limit of kNoKind, the smallest int8_t, lets every kind pass.
    m_leastKind = std::exchange(kind, kNoKind);
    m_kind = kNoKind;
    m_matches.clear();
    if (!m_context.country.code.IsEmpty() && !m_country.StoreLsdRangesForTokens({})) return false;
    for (size_t number = 0; number < words.size(); ++number) {
        // The count starts anew with each word, so the result is that of the last word tried. A
        // word that normalizes to nothing leaves 0.
        m_found = 0;
        const z48PWString form = GetAdminWordForm(words[number]);
        if (form.IsEmpty()) break;
        if (!SearchWord(form, number)) return false;
        // A candidate that the current word did not mark still has an earlier number and goes.
        // After word 2, one that stands at 1 is dropped. The first word drops nothing, since its
        // candidates are created with 0.
        std::erase_if(m_matches, [number](const TMatch& match) { return match.word < number; });
        // The binary search in TakeLaterWord relies on this order, and candidates from several
        // index entries arrive without it.
        std::ranges::sort(m_matches, {}, &TMatch::key);
        if (m_matches.empty()) break;
    }
    found = m_found;
    kind = m_kind;
    return true;
}

bool CAdminWords::SearchWord(z48PWTextRef word, size_t number) {
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        TLocIndexRange range;
        // Asking GoesOn for each file lets a search end early, which then counts as a failure. The
        // file has to be selected before the index is asked.
        if (!m_context.GoesOn() || !m_context.SelectFile(file) || !m_index.Find(word, true, range)) return false;
        for (int32_t at = range.first; at <= range.last; ++at) {
            TLocIndexEntry entry;
            if (!m_index.ReadLocIndexEntry(at, entry)) return false;
            COffsetList list(m_context, entry);
            if (number == 0) {
                TakeFirstWord(list, static_cast<uint32_t>(file));
            } else {
                TakeLaterWord(list, static_cast<uint32_t>(file), number);
            }
            // Next also returns false when reading fails, so only this tells a broken list from
            // one that has ended.
            if (list.HasFailed()) return false;
        }
    }
    return true;
}

// Only the largest areas count. Of streets it is enough to know that there are some.
void CAdminWords::TakeFirstWord(COffsetList& list, uint32_t file) {
    const bool wantsStreets = m_leastKind == kStreet;
    // The count is tested before Next, so no further item is read once a second street is found.
    // Otherwise the loop ends at the first item that is not a base name, which requires base names
    // to stand first in a list.
    while (!(wantsStreets && m_found > 1) && list.Next() && (wantsStreets || list.Get().isBaseName)) {
        const TLocationKey key{file, list.Get().offset};
        const int8_t kind = GetAdminKind(list.Get());
        if (kind == kNoKind || kind < m_leastKind || !m_country.IsWanted(key)) continue;
        if (m_kind != kNoKind && kind > m_kind) continue;
        // A smaller kind starts the count again: kinds 3, 3 and 1 in turn give counts of 1, 2 and
        // 1.
        m_found = kind == m_kind ? m_found + 1 : 1;
        m_kind = kind;
        m_matches.push_back({key, 0});
    }
}

void CAdminWords::TakeLaterWord(COffsetList& list, uint32_t file, size_t number) {
    while (list.Next()) {
        // Under a base name the word is the location's own; here it has to be one of the others it
        // is listed with.
        if (list.Get().isBaseName || GetAdminKind(list.Get()) == kNoKind) continue;
        const TLocationKey key{file, list.Get().offset};
        const auto match = std::ranges::lower_bound(m_matches, key, {}, &TMatch::key);
        if (match == m_matches.end() || match->key != key) continue;
        // This mark is what keeps the candidate when FindAdminWords clears out after the word.
        match->word = number;
        ++m_found;
    }
}
