#include "SearchSys/src/Location/Steps/Places/PlaceStep.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Text/Folding.h"
#include "SearchSys/src/Location/ResultTexts.h"
#include "SearchSys/src/Location/Steps/Places/IndexCollector.h"
#include "SearchSys/src/Location/Steps/Places/LsdCollector.h"
#include "SearchSys/src/Location/Steps/StepDistance.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// The category of a numbered street is the length of its own name.
bool IsInStreetOrder(const TLocationData& a, const TLocationData& b) {
    if (a.subCategory != b.subCategory) return a.subCategory < b.subCategory;
    const int32_t order =
        StrOps::CompareMapped(a.name.View().substr(0, a.category), b.name.View().substr(0, b.category));
    if (order != 0) return order < 0;
    return std::tie(a.category, a.distance, a.locationRecord) < std::tie(b.category, b.distance, b.locationRecord);
}

}  // namespace

bool CPlaceStep::StepSearchByLsd() {
    if (!Collect() || !ReadCandidates(m_context.input.maxResults)) return Fail();
    OrderResults();
    return true;
}

bool CPlaceStep::StepSearchByIndex(const CStepTokens& tokens) {
    m_tokens = &tokens;
    if (!tokens.GetList().empty()) {
        const auto getLength = [](const TLocationSearchToken& token) { return token.text.GetLength(); };
        m_wording = u"\r";  // anywhere in it
        m_wording += NameParts::Normalize(std::ranges::max_element(tokens.GetList(), {}, getLength)->text);
    }
    constexpr size_t kLeastRead = 50;
    if (!Collect() || !ReadCandidates(std::max<size_t>(kLeastRead, m_context.input.maxResults * 3 / 2))) {
        m_context.results.Clear();
        return Fail();
    }
    OrderResults();
    return true;
}

bool CPlaceStep::Fail() {
    const TAlgErrors error = m_context.status.nError;
    if (error != TAlgErrors::InvalidSearch && error != TAlgErrors::SearchCancelled) {
        Z48_LOGW(Error, u"Execute(): try-catch: Location(%s) searching failed!", m_context.input.text.c_str());
    }
    return false;
}

bool CPlaceStep::Collect() {
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        if (!m_found.IsWorthSearching(file)) continue;
        if (!m_context.GoesOn() || !m_context.SelectFile(file) || !m_ranges.LoadAreaRanges(!m_tokens)) return false;
        if (m_ranges.GetClasses().empty()) continue;
        m_found.BeginFile(file);
        const bool isCollected = m_tokens
                                     ? CIndexCollector(m_context, *m_tokens, m_ranges, m_found).CollectIndexCandidates()
                                     : CLsdCollector(m_context, m_ranges, m_found).CollectLsdCandidates();
        if (!isCollected) return false;
    }
    return true;
}

// It ends only between cells: within one, any may be the nearest. Once there are enough points of interest, the cells
// that may still hold a nearer one are read too.
bool CPlaceStep::ReadCandidates(size_t limit) {
    const z48std::vector<TLocationData>& items = m_context.results.GetItems();
    const TStepCandidate* before = nullptr;
    std::optional<int32_t> reach;
    for (const TStepCandidate& candidate : m_found.list) {
        if (reach && candidate.distance > *reach) continue;
        if ((!before || before->file != candidate.file) &&
            !m_context.SelectFile(static_cast<int32_t>(candidate.file))) {
            return false;
        }
        const bool opensGroup = !before || candidate.distance > before->distance;
        before = &candidate;
        if (!ReadCandidate(candidate) || !m_context.GoesOn()) return false;
        if (reach || !opensGroup || items.size() <= limit) continue;
        OrderWhileReading();
        if (items.size() <= limit) continue;
        if (!m_context.input.WantsPois() || !IsPlaceSet(m_context.input.absolutePlace)) break;
        reach = GetReachOf(items[limit]);
    }
    return true;
}

// How many units away the centre of a cell may be that has a place as near as this one. Units are shortest eastward.
int32_t CPlaceStep::GetReachOf(const TLocationData& item) const {
    constexpr int32_t kYardstick = 1000;
    constexpr double kHalfDiagonal = 0.71;
    const vec2i& here = m_context.input.absolutePlace;
    const int32_t metres = m_context.GetDistanceM({z48Saturate<int32_t>(int64_t{here.x} + kYardstick), here.y});
    const int32_t cellSize = GetUnitsBetween(m_context.map.GetTileCentre(0), m_context.map.GetTileCentre(1));
    return z48Saturate<int32_t>(double{kYardstick} * item.distance / std::max(metres, 1) + kHalfDiagonal * cellSize);
}

bool CPlaceStep::ReadCandidate(const TStepCandidate& candidate) {
    constexpr uint8_t kMiddle = 50;
    const TLocationQuery query{.searchText = m_wording, .isStep = true};
    bool matches = false;
    const IReader::TReadMapError error = m_context.map.ReadLocationData(candidate.offset, query, m_record, matches);
    if (error != IReader::Success) return error != IReader::Failure || m_context.Fail(TAlgErrors::SearchFailed);

    TLocationData item{.position = m_record.position,
                       .locationRecord = candidate.offset,
                       .kind = m_record.type,
                       .category = m_record.category,
                       .subCategory = m_record.subCategory,
                       .percent = kMiddle};
    z48PWString text;
    if (!TakeRecord(text, item)) return true;
    item.SetName(text);
    item.distance = m_context.GetDistanceM(item.position);
    if (item.kind == LocationKind::kNumberedStreet) {
        // For the step that looks for its houses.
        item.linkOrArea = static_cast<int32_t>(candidate.offset);
        item.tileOrCountry = static_cast<int32_t>(m_context.input.area.country);
    }
    return (m_tokens && !FitsText(item)) || m_context.AddItem(item);
}

// False for one that is not listed. A numbered street lies at its nearest house.
bool CPlaceStep::TakeRecord(z48PWString& text, TLocationData& item) {
    if (!m_record.points.empty()) {
        m_hasNumberedStreets = true;
        const auto getDistance = [&](const TLocRecord::TPoint& house) {
            return m_context.GetDistanceM(house.position);
        };
        const TLocRecord::TPoint& nearest = *std::ranges::min_element(m_record.points, {}, getDistance);
        item.position = nearest.position;
        if (m_context.input.Has(TSearchInput::CurrentArea)) {
            text.Append(u"<").Append(m_context.reader.ReadString(nearest.text, {})).Append(u"> ");
            text.ReplaceAll(u"\r", u"");
        }
    } else if (m_context.patterns.IsFullPostcodeRecord(m_context.input, item.kind, m_record.text)) {
        return false;
    }
    text.Append(m_record.text);
    if (LocationKind::IsPoi(item.kind))
        CResultTexts(m_context.map).AddCategories(item.category, item.subCategory, text);
    return !m_record.text.IsEmpty();
}

// Also tells how well: a street whose whole name has been typed comes first.
bool CPlaceStep::FitsText(TLocationData& item) const {
    const TSearchInput& input = m_context.input;
    const std::u16string_view name = NameParts::GetBaseName(item.name);
    if (input.WantsWholeWords() &&
        NameParts::Normalize(name).View() != NameParts::Normalize(m_tokens->GetText()).View()) {
        return false;
    }
    z48PWString whole = input.text;
    whole += u" [";
    item.rank = !input.WantsPois() && whole.CompareNoCase(item.name.View().substr(0, whole.View().size())) == 0;
    if (item.kind == LocationKind::kNumberedStreet) {
        item.category =
            name.size() < item.name.View().size() ? static_cast<uint8_t>(name.size()) : TLocationData::kNone;
    }
    return true;
}

void CPlaceStep::OrderWhileReading() {
    using enum CSearchResults::EOrder;
    m_context.results.Sort(m_tokens && m_hasNumberedStreets ? Name : RankAndDistance);
    if (!m_hasNumberedStreets) m_context.results.RemoveDuplicates(false);
}

void CPlaceStep::OrderResults() {
    CSearchResults& results = m_context.results;
    const bool isByName = m_context.input.Has(TSearchInput::AddressMode | TSearchInput::Postcodes);
    if (m_hasNumberedStreets && (m_tokens || !isByName)) {
        std::ranges::sort(results.GetItems(), IsInStreetOrder);
        if (m_tokens) results.RemoveDuplicates(true);
    } else {
        results.Sort(isByName ? CSearchResults::EOrder::Name : CSearchResults::EOrder::RankAndDistance);
        results.RemoveDuplicates(isByName);
    }
    results.CutItems(m_context.input.maxResults);
}
