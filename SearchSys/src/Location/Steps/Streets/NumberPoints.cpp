/*
 * Finds houses in a street whose record holds a point for each of them. What has been typed is
 * split into parts once, in the constructor. The step then loads the record and either takes the
 * single house with the best score or, in address mode, lists those that contain all the parts,
 * and finally cuts the results to the wanted number.
 */
#include "SearchSys/src/Location/Steps/Streets/NumberPoints.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Location/Steps/StepTokens.h"
#include "SearchSys/src/Location/Steps/Streets/AddressResults.h"
#include "SearchSys/src/Location/Words/NameParts.h"

CNumberPoints::CNumberPoints(CSearchContext& context, const z48PWString& typed) : m_context(context) {
    SplitHouseNumberTokens(typed);
}

// "12-3號" becomes "12" and "3". Each separator is removed together with the part before it, empty
// parts are dropped, and what follows the part numbered CStepTokens::kMost is ignored.
void CNumberPoints::SplitHouseNumberTokens(const z48PWString& typed) {
    for (std::u16string_view rest = typed.View(); !rest.empty() && m_parts.size() < CStepTokens::kMost;) {
        const size_t length = std::min(rest.find_first_of(u" -,號之"), rest.size());
        z48PWString part{z48PWTextRef(rest.substr(0, length))};
        part.Trim();
        if (!part.IsEmpty()) m_parts.push_back(std::move(part));
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
}

// Its record lies in the file that is nearest to it.
bool CNumberPoints::StepSearchByHouseNrInRecord() {
    const TSearchInput& input = m_context.input;
    if (!m_context.LoadFiles(m_context.reader.GetRegionOfAdmin(input.area)) || !m_context.SelectFile(0)) return false;
    const auto location = static_cast<uint32_t>(input.area.offset);
    bool matches = false;
    if (m_context.map.ReadLocationData(location, {.isStep = true}, m_street, matches) != IReader::Success) {
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    // The offset comes from the request, so the record may be of another kind; without this check
    // its points would be read as houses.
    if (m_street.type != LocationKind::kNumberedStreet) return m_context.Fail(TAlgErrors::InvalidSearch);
    if (!(input.Has(TSearchInput::AddressMode) ? ListHouseNumberRanges() : FindHouseNumberRange())) return false;
    m_context.results.CutItems(input.maxResults);
    return true;
}

// With nothing typed, every house scores 0 and the first one is taken, as it is among equal
// scores. A street without points succeeds with no result.
bool CNumberPoints::FindHouseNumberRange() {
    const auto getScore = [&](const TLocRecord::TPoint& house) {
        return m_parts.empty() ? 0 : ScoreHouseNumberRange(ReadNumber(house).View());
    };
    const auto best = std::ranges::min_element(m_street.points, {}, getScore);
    return best == m_street.points.end() || m_context.AddItem(MakeHouseRangeResult(*best));
}

bool CNumberPoints::ListHouseNumberRanges() {
    CSearchResults& results = m_context.results;
    for (const TLocRecord::TPoint& house : m_street.points) {
        if (!m_context.GoesOn()) return false;
        if (HasAllParts(z48PWString(ReadNumber(house))) && !m_context.AddItem(MakeHouseRangeResult(house)))
            return false;
    }
    // Counted before duplicates are removed, so the hint may be set although fewer results remain.
    if (results.GetItemCount() >= m_context.input.maxResults) m_context.status.nHint = TAlgErrors::TooManyFound;
    // The distance field holds the number key from MakeHouseRangeResult here, so this sorts by
    // house number and not by how far away it is.
    results.Sort(CSearchResults::EOrder::Distance);
    results.RemoveDuplicates(true);
    return true;
}

// Sixteen bits for each part, the first one highest.
uint64_t CNumberPoints::ScoreHouseNumberRange(std::u16string_view number) const {
    constexpr size_t kParts = 4;
    // A house without a number is taken only if no other is there.
    if (number.empty()) return UINT64_MAX;
    uint64_t score = 0;
    for (size_t i = 0; i < kParts; ++i) {
        std::u16string_view part = NameParts::Before(number, u'\r');
        number.remove_prefix(std::min(part.size() + 1, number.size()));
        part.remove_prefix(static_cast<size_t>(std::ranges::find_if(part, z48IsDigit<char16_t>) - part.begin()));
        const int64_t own = z48PWString(z48PWTextRef(part)).ToInt(),
                      typed = i < m_parts.size() ? m_parts[i].ToInt() : 0;
        // Typed "12" and "3" against 12, 5 differ by 0, 2, 0, 0, which gives 2 << 32. A missing
        // part counts as 0. Saturating keeps a large difference from spilling into the part before
        // it.
        score = score << 16 | z48Saturate<uint16_t>(std::abs(own - typed));
    }
    return score;
}

// Each begins the number or a part of it that follows a dash, and no two the same.
bool CNumberPoints::HasAllParts(z48PWString number) const {
    // In "12-\r3" the dash stands two units before the 3, with the carriage return between them;
    // that is why the test looks at at - 2. The number is a copy, as it is overwritten below.
    for (const z48PWString& part : m_parts) {
        int32_t at = number.Find(part);
        while (at > 0 && (at < 2 || number[at - 2] != u'-')) at = number.Find(part, at + 1);
        if (at < 0) return false;
        // Blanked out so that the next part can't match here again: "1" typed twice needs two
        // parts that begin with 1.
        std::fill_n(number.Units().begin() + at, part.GetLength(), u'_');
    }
    return true;
}

TLocationData CNumberPoints::MakeHouseRangeResult(const TLocRecord::TPoint& house) const {
    constexpr int64_t kHighFactor = 8192;
    z48PWString number(ReadNumber(house)), text(u"<");
    number.ReplaceAll(u"\r", u"");
    int32_t low = 0, high = 0;
    number.Scan(u"%d-%d", &low, &high);
    // "12-3" gives 12 + 3 * 8192 = 24588, so the second number weighs more, and houses with one
    // number below 8192 come before those with two.
    TLocationData item{.position = house.position,
                       .distance = z48Saturate<int32_t>(low + high * kHighFactor),
                       .rank = kHouseRank,
                       .kind = LocationKind::kNumberedStreet,
                       .category = 0,
                       .subCategory = 0};
    item.SetName(text.Append(number).Append(u"> ").Append(m_street.text));
    return item;
}
