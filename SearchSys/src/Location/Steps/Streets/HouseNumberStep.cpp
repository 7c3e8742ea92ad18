/*
 * Finds houses of a street, either all whose numbers fit the typed text or the single best match.
 * Links with the street's name are read in a growing square around the input place and grouped in
 * m_streets by the text of their areas, since streets of the same name may lie in several towns. A
 * listing adds its items while the links are read; a search for one house keeps the best of each
 * street and adds one only in Finish, when it is known which street is nearest. ReadName leaves
 * the name and its language in members that TakeLink uses for all links sharing that name, so it
 * has to run first. Areas of another level go to CNumberPoints instead.
 */
#include "SearchSys/src/Location/Steps/Streets/HouseNumberStep.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/Steps/Places/PointCandidates.h"
#include "SearchSys/src/Location/Steps/Streets/AddressResults.h"
#include "SearchSys/src/Location/Steps/Streets/NumberPoints.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// So near must the street come to the reference point, and by so much at a time it is followed from there.
constexpr int32_t kMetresToStreet = 4000;
constexpr int32_t kMetresAlongStreet = 10 * kMetresToStreet;

}  // namespace

CHouseNumberStep::CHouseNumberStep(CSearchContext& context, const CStepTokens& tokens)
    : m_context(context),
      m_tokens(tokens),
      m_isListing(context.input.Has(TSearchInput::AddressMode)),
      m_wording(u"\r") {
    m_wording += NameParts::Normalize(tokens.GetStreet());
}

bool CHouseNumberStep::StepSearchByHouseNr() {
    if (m_context.input.area.level != 0) {
        return CNumberPoints(m_context, m_tokens.GetTyped()).StepSearchByHouseNrInRecord();
    }
    // Without a street name there is nothing to look for, and the step succeeds with no results.
    return ChooseStreet() && (m_chosen.name.IsEmpty() || (SearchLinks() && Finish()));
}

// Only the address step tells a link of it.
bool CHouseNumberStep::ChooseStreet() {
    if (!m_isListing) {
        m_chosen.name = m_tokens.GetStreet();
        return true;
    }
    if (!GetInputStreetName(m_context, m_chosen)) {
        Z48_LOG(Error, "CLocationEngine::GetInputStreetName failed!");
        return false;
    }
    // ReadName compares with names that have been through the same function.
    CHelperFunctions::NormalizeHouseNumber(m_chosen.name);
    return true;
}

// In squares that grow as long as the street runs out of them.
bool CHouseNumberStep::SearchLinks() {
    constexpr uint16_t kFlags = kRLT_POINTS | kRLT_ADDRESS | kRLT_MASTERDATA | kRLT_NAMEFIELDS;
    CLinksAround links(m_context, "StepSearchByPoint()", kFlags, kMetresToStreet);
    // Grows from 4,000 to at most 40,000 metres, in ten rounds. If the links found at 4,000 reach
    // 4,600, the square goes to 8,000; if they then reach no farther than 7,000, the search ends.
    // A deviation of 0 ends it too, as no later house can be better. False comes only from a
    // failed or interrupted reading of links.
    for (int32_t metres = kMetresToStreet; TakeLinks(links); links.Widen(metres += kMetresToStreet)) {
        const TStreet* const street = GetStreet();
        const bool runsOn = street && street->extent >= m_context.FromMetres(metres);
        if (!runsOn || street->deviation == 0 || metres == kMetresAlongStreet) return true;
    }
    return false;
}

bool CHouseNumberStep::TakeLinks(CLinksAround& links) {
    bool isOfStreet = false;
    while (links.Next()) {
        // The answer holds for the links that follow until another name comes up.
        if (links.HasNewName()) isOfStreet = ReadName(links.Get(), links.GetNameTile());
        if (isOfStreet && !TakeLink(links)) return false;
    }
    return !links.HasFailed();
}

// Of those with the name that come near enough, the one whose houses come nearest.
const CHouseNumberStep::TStreet* CHouseNumberStep::GetStreet() const {
    // False sorts before true, so streets that come near are ahead of the others and the distance
    // decides among them. If the first isn't near, none is. Ask again after more links have been
    // taken, as another street may have become the nearest.
    const auto nearest = std::ranges::min_element(
        m_streets, {}, [](const TStreet& street) { return std::tuple(!street.isNear, street.distance); });
    return nearest != m_streets.end() && nearest->isNear ? &*nearest : nullptr;
}

// Whether it is that of the street, in the user's language or in the one in which the street has been found.
bool CHouseNumberStep::ReadName(const TLinkAllData& link, TTileId nameTile) {
    bool fromStart = true;
    z48PWString usual(m_context.reader.ReadString(link.namePosition, nameTile));
    m_name = m_context.reader.ReadStringMatching(m_wording, 0, fromStart, &m_language, link.namePosition, nameTile);
    CHelperFunctions::NormalizeHouseNumber(usual);
    CHelperFunctions::NormalizeHouseNumber(m_name);
    return usual.View() == m_chosen.name.View() || m_name.View() == m_chosen.name.View();
}

bool CHouseNumberStep::TakeLink(CLinksAround& links) {
    constexpr int32_t kFirstMapLanguage = 2;
    const int32_t language = m_language >= kFirstMapLanguage ? m_language : 0;
    const TLinkAllData& link = links.Get();
    z48PWString areas;
    TAdminTextSource source;
    // A link whose areas can't be named is passed over without ending the search.
    if (!m_context.map.GetAdminAreaName(link.adminPosition, links.GetNameTile(), areas, {}, language, &source))
        return true;
    // Only in a listing is the area known; otherwise streets of all areas are gathered and
    // GetStreet chooses.
    if (m_isListing && source.treeOffset != m_chosen.area) return true;
    // Links without houses are added as well: they have none to offer, but they show how far the
    // street runs and whether it comes near.
    TStreet& street = AddToStreet(link, areas);
    if (!link.hasHouses) return true;

    z48PWString text = m_name;
    text.Append(text.IsEmpty() ? u"" : u" ").Append(areas).Append(HasRTLChar(m_name) ? u"\u200F" : u"");
    const CHousesOfLink houses(m_context.map, link, links.GetAddress());
    if (m_isListing) return ListHouses(houses, text);

    const std::optional<THouse> house = houses.MatchHouseNumberOnLink(m_tokens.GetTyped());
    // Of equally good houses the first is kept, since only a smaller deviation replaces it.
    if (!house || house->deviation >= street.deviation) return true;
    street.deviation = house->deviation;
    street.best = MakeResult(houses, *house, GetHouseUnit(source.country, text), text);
    return true;
}

CHouseNumberStep::TStreet& CHouseNumberStep::AddToStreet(const TLinkAllData& link, const z48PWString& areas) {
    auto street = std::ranges::find(m_streets, areas.View(), [](const TStreet& any) { return any.areas.View(); });
    if (street == m_streets.end()) street = m_streets.insert(street, {areas});

    const vec2i& here = m_context.input.absolutePlace;
    const int32_t distance = FindFootOnLink(m_context.map, link.points, here).distance;
    street->isNear |= distance <= m_context.FromMetres(kMetresToStreet);
    // Unlike isNear, the distance counts only links with houses, so a street that passes close by
    // but has its houses far off doesn't win by that.
    if (link.hasHouses) street->distance = std::min(street->distance, distance);
    for (const vec2i& point : link.points) {
        const vec2d way = vec2d(m_context.map.ToAbsolute(point)) - vec2d(here);
        // The larger of the two axes is taken, as the search area is a square: a point 3 to the
        // east and 4 to the north gives 4, not 5.
        street->extent = std::max({street->extent, std::abs(way.x), std::abs(way.y)});
    }
    return *street;
}

bool CHouseNumberStep::ListHouses(const CHousesOfLink& houses, const z48PWString& street) {
    for (const THouse& house : houses.ListHouseNumbersOfLink()) {
        if (!IsListed(houses.GetText(house))) continue;
        TLocationData item = MakeResult(houses, house, {}, street);
        item.linkOrArea = static_cast<int32_t>(house.deviation);
        // Replaces the distance in metres that MakeResult has set. Finish sorts by this key, and
        // FinishAddressResults then clears it.
        item.distance = houses.HouseNumberSortKey(house);
        if (!m_context.GoesOn() || !m_context.AddItem(item)) return false;
    }
    return true;
}

// "2" begins 2, 21 and 1-2, but not 12.
bool CHouseNumberStep::IsListed(const z48PWStringBase& number) const {
    const z48PWString& typed = m_tokens.GetTyped();
    if (typed.IsEmpty()) return true;
    if (m_context.input.WantsWholeWords()) return number.CompareNoCase(typed) == 0;
    // A hit right behind a digit is inside a longer number, so the next one is tried. In "12-2"
    // the "2" at 1 is refused and the one at 3 is taken; in "12" none is left and the result is
    // -1.
    int32_t at = number.FindNoCase(typed);
    while (at > 0 && z48IsDigit(number[at - 1])) at = number.FindNoCase(typed, at + 1);
    return at >= 0;
}

TLocationData CHouseNumberStep::MakeResult(const CHousesOfLink& houses, const THouse& house, std::u16string_view unit,
                                           const z48PWString& street) const {
    TLocationData item{.rank = kHouseRank, .category = 0, .subCategory = 0};
    // Has to come before the distance is measured, which needs the position of the house.
    houses.Place(house, item);
    z48PWString text(u"<");
    // Number 12 without a unit, on "A B", becomes "<12>A B".
    item.SetName(text.Append(houses.GetText(house)).Append(unit).Append(u">").Append(street));
    item.distance = CWGS84Utils::GetExactDistM(item.position, m_context.input.houseOrigin);
    return item;
}

bool CHouseNumberStep::Finish() {
    const TSearchInput& input = m_context.input;
    CSearchResults& results = m_context.results;
    if (m_isListing) {
        if (input.Has(TSearchInput::AllNames) && results.GetItemCount() >= input.maxResults) {
            m_context.status.nHint = TAlgErrors::TooManyFound;
        }
        // Numbers above 21,474 all have the same key: their names order them.
        results.Sort(CSearchResults::EOrder::Distance);
        results.RemoveDuplicates(true);
        // Only the listing loses its distances; a single house keeps its own, in metres.
        FinishAddressResults(results);
    } else if (const TStreet* const street = GetStreet(); street && IsPlaceSet(street->best.position)) {
        // An unset position means that no house of the nearest street has matched. Nothing is
        // added then, even if a street of the same name farther away has one.
        if (!m_context.AddItem(street->best)) return false;
    }
    results.CutItems(input.maxResults);
    return true;
}
