/*
 * Finds crossings by walking along the chosen street, link by link. The links around the input
 * place that bear its name and lie in its area are the starting points; from each, the connections
 * at both ends are put on a stack, m_waiting. A link taken from it that has the street's name is
 * followed further, and one with another name becomes a crossing at the junction where it was
 * reached. m_link holds the link being looked at, so FollowStreet and TakeCrossing have to run
 * before the next one is read.
 */
#include "SearchSys/src/Location/Steps/Streets/CrossingStep.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/Steps/Streets/AddressResults.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// Of a list with commas.
bool IsNameItem(std::u16string_view item, std::u16string_view list) {
    const size_t at = list.find(item), end = at + item.size();
    return at != list.npos && (at == 0 || list[at - 1] == u',') && (end == list.size() || list[end] == u',');
}

// Works on a copy. Nothing may be left of the name, so callers have to allow for an empty text.
z48PWString WithoutRoadNumbers(std::u16string_view name) {
    z48PWString text{z48PWTextRef(name)};
    CHelperFunctions::NormalizeHouseNumber(text);
    return text;
}

}  // namespace

CCrossingStep::CCrossingStep(CSearchContext& context, const CStepTokens& tokens)
    : m_context(context), m_filter(NameParts::Normalize(tokens.GetTyped())) {}

// A street that knows its houses by their places tells no links.
bool CCrossingStep::AddressSearchCrossing() {
    const TSearchInput& input = m_context.input;
    if (input.area.level != 0) return true;
    if (!GetInputStreetName(m_context, m_street)) {
        Z48_LOG(Error, "CLocationEngine::GetInputStreetName failed!");
        return false;
    }
    if (!AddressSearchCrossing_AddCrossBaseResult()) {
        Z48_LOG(Error, "CLocationEngine::AddressSearchCrossing_AddCrossBaseResult failed!");
        return false;
    }
    if (!FindLinksOfStreet() || !CollectCrossings()) return false;

    CSearchResults& results = m_context.results;
    // The item of the chosen street counts too: with a maximum of 10, nine crossings are enough
    // for the hint.
    if (input.Has(TSearchInput::AllNames) && results.GetItemCount() >= input.maxResults) {
        m_context.status.nHint = TAlgErrors::TooManyFound;
    }
    results.Sort(CSearchResults::EOrder::Rank);
    results.CutItems(input.maxResults);
    FinishAddressResults(results);
    return true;
}

bool CCrossingStep::AddressSearchCrossing_AddCrossBaseResult() {
    // The highest possible rank sets this item apart from the crossings, which have kHouseRank,
    // when the results are sorted and cut.
    TLocationData item{
        .position = {}, .rank = UINT8_MAX, .kind = LocationKind::kChosenStreet, .category = 0, .subCategory = 0};
    item.SetName(WithoutRoadNumbers(m_street.name).Append(m_street.areas));
    return m_context.AddItem(item);
}

bool CCrossingStep::FindLinksOfStreet() {
    constexpr int32_t kMetres = 10000;
    IReader& reader = m_context.reader;
    CLinksAround links(m_context, "AddressSearchCrossing()", kRLT_ADDRESS | kRLT_MASTERDATA | kRLT_DRAW, kMetres);
    bool hasName = false;
    while (links.Next()) {
        const TLinkAllData& link = links.Get();
        // Links that share a name come without a new one, so the last answer is kept for them.
        if (links.HasNewName())
            hasName = IsSameStreetName(reader.ReadString(link.namePosition, links.GetNameTile()).View());
        IReader::TAdminTreePlace area;
        if (hasName && reader.GetAdminTreeOff(link.adminPosition, links.GetNameTile(), area) &&
            area.offset == m_street.area) {
            // The junction stays zero here; it is used only for a link with another name.
            m_waiting.push_back({link.link});
        }
    }
    return !links.HasFailed();
}

// What can't be read is passed over.
bool CCrossingStep::CollectCrossings() {
    constexpr uint16_t kFlags = kRLT_POINTS | kRLT_NAME | kRLT_NAMEFIELDS | kRLT_NAMETEXT | kRLT_DRAW;
    TLinkRoutingData route;
    while (!m_waiting.empty()) {
        if (!m_context.GoesOn()) return false;
        // Copied, not referenced, as pop_back destroys the element. Taking from the back means
        // that one branch is followed to its end before the next.
        const auto [link, junction, isWalked] = m_waiting.back();
        m_waiting.pop_back();
        // Only links of the street itself are marked as visited, which ends the walk on a ring. A
        // side street may come up at several junctions; m_found sorts that out by name.
        if (m_visited.count(link.GetKey()) || m_context.map.ReadLinkDraw(link, kFlags, m_link) != IReader::Success ||
            m_link.name.IsEmpty() || m_link.points.empty()) {
            continue;
        }
        if (!IsSameStreetName(m_link.name)) {
            // A side street counts wherever its link lies, even in another tile; only following
            // the street needs isWalked.
            if (!TakeCrossing(junction)) return false;
        } else if (isWalked && m_context.map.ReadLinkRouteData(route, link)) {
            m_visited.insert(link.GetKey());
            FollowStreet(route);
        }
    }
    return true;
}

void CCrossingStep::FollowStreet(const TLinkRoutingData& route) {
    for (uint32_t i = 0; i < uint32_t{route.connectionsAtStart} + route.connectionsAtEnd; ++i) {
        const TLinkRef& next = route.connections[i].link;
        // The connections at the start come first in the list. With 2 at the start and 3 at the
        // end, numbers 0 and 1 get the first point of the link and 2 to 4 the last.
        // CollectCrossings has made sure that there are points.
        const vec2i& junction = i < route.connectionsAtStart ? m_link.points.front() : m_link.points.back();
        m_waiting.push_back({next, m_context.map.ToAbsolute(junction), next.tile == route.link.tile});
    }
}

bool CCrossingStep::TakeCrossing(const vec2i& junction) {
    const std::u16string_view whole = m_link.name;
    // What stands before the first comma is left out of the comparison; without a comma npos + 1
    // is 0 and the whole name is used.
    const z48PWString form = NameParts::Normalize(WithoutRoadNumbers(whole.substr(whole.find(u',') + 1)));
    if (form.IsEmpty() || IsCrossingFiltered(form) ||
        std::ranges::count(m_found, form.View(), &z48PWString::View) > 0) {
        // True here means that the walk goes on. Of several junctions with the same street, the
        // first one reached is kept.
        return true;
    }
    m_found.push_back(form);
    TLocationData item{
        .position = junction, .rank = kHouseRank, .kind = LocationKind::kCrossing, .category = 0, .subCategory = 0};
    const z48PWString name = WithoutRoadNumbers(whole);
    item.SetName(name.IsEmpty() ? whole : name.View());
    return m_context.AddItem(item);
}

// Whatever road numbers it bears. A name that begins with a digit has zeros before it.
bool CCrossingStep::IsSameStreetName(std::u16string_view name) const {
    const std::u16string_view own = m_street.name;
    // "005th" is the same as "5th", as the first character other than a zero is at 2, where "5th"
    // begins; in "105th" it is at 0. The test of ends_with comes first so that the subtraction
    // can't wrap around.
    const bool isPadded = name.ends_with(own) && name.find_first_not_of(u'0') >= name.size() - own.size();
    if (IsNameItem(own, name) || isPadded) return true;
    const z48PWString bare = WithoutRoadNumbers(own);
    // Two names that consist of road numbers alone would both be empty and seem equal, so an empty
    // one is refused.
    return !bare.IsEmpty() && name.ends_with(bare.View()) && WithoutRoadNumbers(name).View() == bare.View();
}

bool CCrossingStep::IsCrossingFiltered(std::u16string_view name) const {
    // Without a typed text all crossings pass. Otherwise it has to fill a whole item between
    // commas, or, if whole words aren't wanted, stand anywhere in the name.
    if (m_filter.IsEmpty()) return false;
    return m_context.input.WantsWholeWords() ? !IsNameItem(m_filter, name) : name.find(m_filter.View()) == name.npos;
}
