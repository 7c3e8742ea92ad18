/*
 * Finds the address records that the words of the text lead to, within the ranges that belong to
 * the picked area. LoadAddressRanges has to come first, since it fills m_ranges, against which the
 * offsets are checked. Collect then goes through the words: the first creates the candidates, the
 * later ones only add their bits to those known, and what lacks a bit at the end is removed.
 */
#include "SearchSys/src/Location/Steps/Streets/AddressCandidates.h"

#include <algorithm>

#include "SearchSys/src/Location/Steps/StepDistance.h"
#include "SearchSys/src/Location/Words/SearchTokens.h"

CAddressCandidates::CAddressCandidates(CSearchContext& context, const CStepTokens& tokens)
    : m_context(context), m_input(context.input), m_textLength(tokens.GetText().GetLength()), m_index(context) {
    const std::span<const TLocationSearchToken> words = tokens.GetList();
    // Words beyond kMostWords are not searched for. A word has one bit in a mask of 16, which
    // bounds kMostWords too.
    m_words.assign(words.begin(), words.begin() + std::min<std::ptrdiff_t>(std::ssize(words), kMostWords));
}

bool CAddressCandidates::LoadAddressRanges(bool& hasAny) {
    m_ranges.clear();
    TAreaRanges area;
    const IReader::TReadMapError error = ReadAreaRanges(m_context, m_input.area, area);
    if (error == IReader::Success) {
        // Only the picked area decides this, not its namesakes. CollectTokenCandidates then lets
        // words other than base names count for streets.
        m_hasNumberedStreets = area[ELocationClass::NumberedStreet].size > 0;
        AddRanges(area);
        if (m_input.Has(TSearchInput::AddressStreets) && !AddRangesOfNamesakes()) return false;
    }
    hasAny = !m_ranges.empty();
    // An outcome that is neither Success nor Failure returns true with hasAny false.
    return error != IReader::Failure;
}

void CAddressCandidates::AddRanges(const TAreaRanges& area) {
    using enum ELocationClass;
    constexpr size_t kMostRanges = 6;
    // The picked area comes before its namesakes and takes four ranges at most, so when the six
    // places run out it is theirs that are left out.
    for (const ELocationClass of : {Other, Area, LinkedStreet, NumberedStreet}) {
        const bool isWanted = m_input.Has(of <= Other ? TSearchInput::AddressPlaces : TSearchInput::AddressStreets);
        if (isWanted && area[of].size > 0 && m_ranges.size() < kMostRanges) m_ranges.push_back(area[of]);
    }
}

// A town that lies in two municipalities, or beside a village of its name, is one town to those who live there.
bool CAddressCandidates::AddRangesOfNamesakes() {
    constexpr uint32_t kLowestCounty = 2;
    constexpr int32_t kNear = 50000;
    if (m_input.area.level == 0) return true;
    uint32_t length = 0;
    const auto read = [&](uint32_t offset, TAdminData& area) {
        return m_context.reader.ReadAdminRecord(m_input.area.GetCountryRow(), offset, area, length, true, nullptr) ||
               m_context.Fail(TAlgErrors::SearchFailed);
    };
    TAdminData chosen, parent, area;
    const auto own = static_cast<uint32_t>(m_input.area.offset);
    if (!read(own, chosen)) return false;
    // parentRef is the way back to the parent: a record at 1000 with a parentRef of 200 has its
    // parent at 800.
    const uint32_t begin = own - static_cast<uint32_t>(chosen.parentRef);
    if (chosen.level <= kLowestCounty) return true;
    // Has to be the last read before the loop, which needs the length of the parent's record to
    // start right behind it.
    if (!read(begin, parent)) return false;
    for (uint32_t offset = begin + length; offset < begin + parent.size;) {
        if (!m_context.GoesOn() || !read(offset, area)) return false;
        const bool isNamesake = offset != own && area.level > kLowestCounty && area.name.View() == chosen.name.View() &&
                                GetUnitsBetween(area.position, chosen.position) <= kNear;
        // Goes record by record, so areas within other areas are met too, but jumps over the
        // picked area by its whole size.
        offset += offset == own ? area.size : length;
        if (!isNamesake) continue;
        TAreaRanges ranges;
        if (ReadAreaRanges(m_context, area, ranges) == IReader::Failure) return false;
        AddRanges(ranges);
    }
    return true;
}

bool CAddressCandidates::Collect(uint32_t file) {
    m_list.clear();
    // Only the first word creates candidates, so the rarest goes first to keep the list short.
    // With places the words stay in their order, because CollectTokenCandidates holds the first
    // one to base names.
    if (!m_input.Has(TSearchInput::AddressPlaces) && !RankTokensByHits()) return false;
    for (size_t number = 0; number < m_words.size(); ++number) {
        if (!CollectTokenCandidates(number, file)) return false;
        if (number > 0) continue;
        // For the later words AddAddressCandidate finds offsets by a binary search, which needs
        // this order. Nothing is added to the list after that.
        std::ranges::sort(m_list, {}, [](const TAddressCandidate& of) { return std::pair(of.offset, of.entry); });
    }
    // Three words give 7, so a candidate needs the bits 1, 2 and 4.
    const uint32_t all = (1u << m_words.size()) - 1;
    std::erase_if(m_list, [all](const TAddressCandidate& candidate) { return candidate.words != all; });
    return true;
}

bool CAddressCandidates::RankTokensByHits() {
    for (TLocationSearchToken& word : m_words) {
        TLocIndexRange range;
        if (!FindWord(word, range)) return false;
        // The last position belongs to the range, so 5 to 9 gives 4, one less than there are
        // entries, which will do for ranking.
        word.hits = static_cast<uint32_t>(std::max(range.last - range.first, 0));
    }
    std::ranges::sort(m_words, {}, [](const TLocationSearchToken& word) { return std::pair(word.hits, word.index); });
    return true;
}

// Without any text the whole index is gone through, as far as there is room.
bool CAddressCandidates::FindWord(const TLocationSearchToken& token, TLocIndexRange& range) {
    const TIndexWord word(token);
    // A word that is left empty although something was typed must not open the whole index, so "a"
    // is looked up in its place.
    return m_index.Find(word.text.IsEmpty() && m_textLength > 0 ? u"a" : word.text.c_str(), false, range);
}

bool CAddressCandidates::CollectTokenCandidates(size_t number, uint32_t file) {
    const auto bit = static_cast<uint16_t>(1u << number);
    const bool takesAreaWords = (m_input.Has(TSearchInput::AddressStreets) && m_hasNumberedStreets) ||
                                (m_input.Has(TSearchInput::AddressPlaces) && number > 0);
    const z48PAString typed{z48PWTextRef(TIndexWord(m_words[number]).text)};
    TLocIndexRange range;
    if (!FindWord(m_words[number], range)) return false;
    for (int32_t at = range.first; at <= range.last; ++at) {
        TLocIndexEntry entry;
        if (!m_index.ReadWholeEntry(at, entry)) return false;
        const bool isWhole = m_index.GetWord() == typed;
        COffsetList list(m_context, entry);
        // Without takesAreaWords, the first item that is no base name ends the list; it is not
        // just skipped.
        while (list.Next() && (takesAreaWords || list.Get().isBaseName)) {
            const TOffsetItem& item = list.Get();
            const auto holds = [&](const TLsdRange& wanted) { return wanted.Contains(item.offset); };
            if (std::ranges::none_of(m_ranges, holds)) continue;
            // For the third word the bit is 4. A base name gets it in ownWords, and in wholeWords
            // too if the index word equals the typed one; another item gets it in words alone.
            const uint16_t own = item.isBaseName ? bit : 0;
            // False means here that the list is full, not that something has failed.
            if (!AddAddressCandidate(number, {at, item.offset, file, bit, own, isWhole ? own : uint16_t{0}}))
                return true;
        }
        if (list.HasFailed()) return false;
    }
    return true;
}

bool CAddressCandidates::AddAddressCandidate(size_t number, const TAddressCandidate& candidate) {
    if (number > 0) {
        // Of several candidates with the same offset, the one with the lowest entry gathers the
        // bits, and Collect removes the others.
        const auto known = std::ranges::lower_bound(m_list, candidate.offset, {}, &TAddressCandidate::offset);
        if (known == m_list.end() || known->offset != candidate.offset) return true;
        known->words |= candidate.words;
        known->ownWords |= candidate.ownWords;
        known->wholeWords |= candidate.wholeWords;
        return true;
    }
    // The list is not sorted yet, so this catches a repeat only right behind the first, whose bits
    // stay as they are.
    if (!m_list.empty() && m_list.back().entry == candidate.entry && m_list.back().offset == candidate.offset)
        return true;
    m_list.push_back(candidate);
    // The first letters fit so much that the first few will do.
    constexpr size_t kMost = 400000, kMoreForLongTexts = 16;
    constexpr int32_t kShortText = 2;
    if (m_words.size() > 1) return m_list.size() < kMost;
    // For 20 results, a single word stops at 320 candidates when the text has three or more
    // characters, and at 20 when it is shorter. Several words get the full room, as later ones
    // still thin out the list.
    const bool isFull =
        m_list.size() >= std::min(m_input.maxResults * (m_textLength > kShortText ? kMoreForLongTexts : 1), kMost);
    m_areTooMany |= isFull;
    return !isFull;
}
