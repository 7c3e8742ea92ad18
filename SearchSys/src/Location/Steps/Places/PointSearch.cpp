/*
 * Turns the streets and nodes that CPointCandidates has gathered around a place into result items
 * with their texts, distances and house numbers. StepSearchByPoint fills the result list, or picks
 * one street for the current area; CompleteMarkedResult replaces an item that is already in the
 * list. Both set m_query before they call MakeResult, which measures from its place, and
 * AddHouseNumber looks for the house there. m_postcode is filled by the completion alone and ends
 * up in the text that MakeResult builds.
 */
#include "SearchSys/src/Location/Steps/Places/PointSearch.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/ResultTexts.h"
#include "SearchSys/src/Location/Steps/Streets/HousesOfLink.h"
#include "SearchSys/src/Location/Words/NameParts.h"

bool CPointSearch::StepSearchByPoint() {
    const TSearchInput& input = m_context.input;
    const bool isCurrentArea = input.Has(TSearchInput::CurrentArea);
    m_query = {isCurrentArea ? TPointQuery::EMode::CurrentArea : TPointQuery::EMode::Listing, input.absolutePlace,
               input.maxDistance};
    CPointCandidates found(m_context, m_query);
    if (!found.Collect() || !AddResults(found.GetList())) return Fail();

    CSearchResults& results = m_context.results;
    // No street has given an item, so the area of the nearest node stands in. This candidate has
    // no name record, so its text starts with the area names, and with the place itself as foot it
    // passes the check of the reach in MakeResult.
    if (const std::optional<TPointCandidate>& node = found.GetNearestNode(); node && results.GetItemCount() == 0) {
        const TPointCandidate area{.kind = LocationKind::kSimplePoi,
                                   .category = TLocationData::kAreaCategory,
                                   .distance = 0,
                                   .foot = m_query.place,
                                   .gridTile = node->gridTile,
                                   .area = node->area};
        if (!AddResults({&area, 1})) return Fail();
    }
    using enum CSearchResults::EOrder;
    // The parts of a street need not be neighbours by their distances.
    results.Sort(Name);
    results.RemoveDuplicates(true);
    // The order by name served the merging. Rank and distance have to rule again before CutItems,
    // or the cut would keep the first names instead of the best places. Postcodes stay in the
    // order of their names.
    if (!input.Has(TSearchInput::Postcodes)) results.Sort(RankAndDistance);
    results.CutItems(input.maxResults);
    return true;
}

// A listing collects more than is wanted, since merging by name shrinks it. The other modes end at
// the first candidate that gives an item.
bool CPointSearch::AddResults(std::span<const TPointCandidate> candidates) {
    constexpr size_t kLeastListed = 50;
    CSearchResults& results = m_context.results;
    // For 20 wanted results the limit is 50, for 100 it is 150.
    const size_t wanted = m_context.input.maxResults, limit = std::max(kLeastListed, wanted * 3 / 2);
    for (const TPointCandidate& candidate : candidates) {
        TLocationData item;
        const IReader::TReadMapError error = MakeResult(candidate, item);
        if (error == IReader::NoResult) continue;
        if (error != IReader::Success || !m_context.AddItem(item)) return false;
        if (!m_query.IsListing()) break;
        // With 100 wanted, the 151st item starts a merge. If 101 or more are left, the remaining
        // candidates, none of them nearer, are not read; otherwise collecting goes on until the
        // limit is passed again.
        if (results.GetItems().size() > limit) {
            results.Sort(CSearchResults::EOrder::Name);
            results.RemoveDuplicates(true);
            if (results.GetItems().size() > wanted) break;
        }
        if (!m_context.GoesOn()) return false;
    }
    return true;
}

// Nothing may be added to the results between the search for the marked item and the writing over
// it, as marked is an iterator into their vector.
void CPointSearch::CompleteMarkedResult() {
    constexpr int32_t kReach = 500;
    m_context.results.Sort(CSearchResults::EOrder::Mark);
    z48std::vector<TLocationData>& items = m_context.results.GetItems();
    const auto marked = std::ranges::find(items, TLocationData::StreetAtPoi, &TLocationData::mark);
    if (marked == items.end()) return;
    z48PWString street{z48PWTextRef(NameParts::GetBaseName(marked->name))}, name;
    street.Trim();

    m_query = {TPointQuery::EMode::Completion, marked->position, kReach};
    CPointCandidates found(m_context, m_query);
    if (!found.Collect()) {
        Fail();
        return;
    }
    const std::optional<TPointCandidate>& postcode = found.GetNearestNode();
    // The postcode has to be known before the loop, since MakeResult appends it. At a distance of
    // 500 it still counts, at 501 it doesn't.
    if (postcode && CWGS84Utils::GetExactDistM(postcode->foot, m_query.place) <= kReach && ReadName(*postcode, name)) {
        m_postcode = name;
    }
    for (const TPointCandidate& candidate : found.GetList()) {
        if (!ReadName(candidate, name) || name.View() != street.View()) continue;
        TLocationData item;
        const IReader::TReadMapError error = MakeResult(candidate, item);
        if (error == IReader::NoResult) continue;
        if (error == IReader::Success) {
            // MakeResult has measured from the marked item's own position, so the distance is
            // taken from the context instead, and it may not grow: 300 before and 340 now stays
            // 300. The assignment then replaces the mark as well.
            item.distance = std::min(marked->distance, m_context.GetDistanceM(item.position));
            *marked = item;
        } else {
            Fail();
        }
        return;
    }
}

// "<12> Name [areas]", then for a point of interest lines with its address and its categories.
IReader::TReadMapError CPointSearch::MakeResult(const TPointCandidate& candidate, TLocationData& item) {
    constexpr uint8_t kMiddle = 50;
    item = {.position = candidate.foot,
            .locationRecord = candidate.name,
            .distance = CWGS84Utils::GetExactDistM(candidate.foot, m_query.place),
            .kind = candidate.kind,
            .category = candidate.category,
            .subCategory = candidate.subCategory,
            .percent = kMiddle};
    z48PWString text, areas;
    // The reach is compared with the exact distance, not with the candidate's own in map units:
    // with a reach of 500, a foot 501 away is no result. The tile is checked before ReadName reads
    // a string from it.
    if ((!m_query.IsListing() && item.distance > m_query.reach) ||
        !m_context.reader.IsTileAvailable(candidate.gridTile) || !ReadName(candidate, text)) {
        return IReader::NoResult;
    }
    TAdminTextSource source;
    if (candidate.area != TTileSection::kNone) {
        // The source also brings the country, which AddHouseNumber needs for the unit.
        if (!m_context.map.GetAdminAreaName(candidate.area, candidate.gridTile, areas, {}, 0, &source))
            return IReader::Failure;
        // Tested before the area names are added, so the script of the name itself decides whether
        // a right-to-left mark closes the line.
        const bool isRightToLeft = HasRTLChar(text);
        text.Append(text.IsEmpty() ? u"" : u" ").Append(areas).Append(isRightToLeft ? u"\u200F" : u"");
    }
    if (candidate.address != TTileSection::kNone) {
        const std::u16string_view address = m_context.reader.ReadString(candidate.address, candidate.gridTile).View();
        if (!address.starts_with(u'[')) text.AppendChar(u'\r').Append(address);
    }
    if (LocationKind::IsPoi(item.kind))
        CResultTexts(m_context.map).AddCategories(item.category, item.subCategory, text);
    if (!m_postcode.IsEmpty()) text.Append(u"\r(").Append(m_postcode).Append(u")");
    // Comes last because the number goes in front of the finished text, which GetHouseUnit is
    // given as well.
    if (candidate.link.IsValid() && !AddHouseNumber(candidate, source.country, text)) return IReader::Failure;
    item.SetName(text);
    return IReader::Success;
}

// False for what is not listed: a street that has only numbers, and a postcode where sectors are wanted.
bool CPointSearch::ReadName(const TPointCandidate& candidate, z48PWString& name) {
    name =
        candidate.name == TTileSection::kNone ? u"" : m_context.reader.ReadString(candidate.name, candidate.gridTile);
    // A node is not refused for an empty name, which the item for a bare area relies on.
    if (!candidate.IsStreet()) return !m_context.patterns.IsFullPostcodeRecord(m_context.input, candidate.kind, name);
    CHelperFunctions::NormalizeHouseNumber(name);
    return !name.IsEmpty();
}

// False means that the link could not be read. No house at the place is a success that leaves the
// text without a number.
bool CPointSearch::AddHouseNumber(const TPointCandidate& street, uint8_t country, z48PWString& text) {
    TLocAddressRecord address;
    if (m_context.map.ReadLinkDraw(street.link, kRLT_POINTS | kRLT_ADDRESS, m_link, &address) != IReader::Success) {
        Z48_LOG(Error, "StepSearchByPoint() : Route record at offset %i could not be read! ", street.link.record);
        return false;
    }
    const CHousesOfLink houses(m_context.map, m_link, address);
    const std::optional<THouse> house = houses.GetHouseNumberAtPoint(m_query.place, street.foot, street.segment);
    if (!house) return true;
    const std::u16string_view unit = GetHouseUnit(country, text);
    z48PWString number;
    if (unit.empty()) {
        number.Format(u"<%s> ", houses.GetText(*house).c_str());
    } else {
        number.Format(u"<%d%s> ", house->number, unit.data());
    }
    text.Insert(number, 0);
    return true;
}

// Leaves an invalid or cancelled search as it is, without a log entry. A failure that has no
// reason yet gets NoAreaFound.
bool CPointSearch::Fail() {
    const TAlgErrors error = m_context.status.nError;
    if (error == TAlgErrors::InvalidSearch || error == TAlgErrors::SearchCancelled) return false;
    Z48_LOGW(Error, u"Execute(): try-catch: Location(%s) searching failed!", m_context.input.text.c_str());
    return m_context.Fail(error == TAlgErrors::None ? TAlgErrors::NoAreaFound : error);
}
