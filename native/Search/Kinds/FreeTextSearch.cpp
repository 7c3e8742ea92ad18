/*
 * Runs a free text search in one country and prepares its result for Java. Run finds the area,
 * SearchIn checks the map, reports the saved places and starts the engine's query with the room
 * that is left. When that completes, OnComplete may start a second query with blanks put into the
 * keyword, and only the completion after it reaches the report. m_hasQueried and
 * m_needMergeResults record how far this has gone and decide which notifications are passed on and
 * whether the places are merged.
 */
#include "native/Search/Kinds/FreeTextSearch.h"

#include <cmath>

#include "Engine/Api/Language.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Search/Kinds/LocalSearches.h"

using namespace z48Api;

namespace {

// Holds a pointer into the list being merged, so it must not outlive that list.
struct MergeItem {
    const ILandmark* place;
    double distance;  // whole metres

    const ICoordinates& GetPosition() const { return place->GetQualifiedCoordinates().GetCoordinates(); }

    // The id alone does not decide: the name must be equal too, and both coordinates must agree
    // within 0.00001 degrees, about a metre of latitude. The tolerance absorbs small differences
    // between two answers for one place.
    bool isTheSame(const MergeItem& other) const {
        constexpr double kDegrees = 0.00001;
        return place->GetId() == other.place->GetId() &&
               std::u16string_view(place->GetName().GetData()) == other.place->GetName().GetData() &&
               std::abs(GetPosition().GetLatitude() - other.GetPosition().GetLatitude()) < kDegrees &&
               std::abs(GetPosition().GetLongitude() - other.GetPosition().GetLongitude()) < kDegrees;
    }
};

}  // namespace

std::optional<TString> getChineseQuery(const IString& query) {
    constexpr std::u16string_view kEndsOfNames = u"\u7E23\u7701\u5E02\u9109\u93AE\u5340";
    // The log gets the text so far for each unit, which for a long one is more than it is worth.
    constexpr size_t kLoggedUnits = 64;
    const std::u16string_view units = query.GetData();
    std::u16string split;
    for (size_t i = 0; i < units.size(); ++i) {
        split += units[i];
        if (i < kLoggedUnits) BRIDGE_LOG("getChineseQuery current string: '%s'", ToUtf8(split).c_str());
        // A sign at the very end gets no blank, as nothing follows it to be parted from. With S
        // for such a sign, xSyS becomes "xS yS", while xyS stays as it is.
        if (i + 1 == units.size() || kEndsOfNames.find(units[i]) == kEndsOfNames.npos) continue;
        split += u' ';
        BRIDGE_LOG("getChineseQuery find special symbol: %i", units[i]);
    }
    // Blanks are the only addition, so an equal length means that nothing was split. Empty text
    // ends here as well.
    if (split.size() == units.size()) return std::nullopt;
    BRIDGE_LOG("getChineseQuery new keyword: %s", ToUtf8(split).c_str());
    return TString(split.c_str());
}

// Keeps the first of equal places, then sorts by distance and builds a new list; the given one is
// left unchanged. Each place is compared with all those kept, so the cost grows with the square of
// the length.
CApiPtr<ILandmarkList> mergeCurrentItems(const ILandmarkList& places, TSearchPosition reference) {
    BRIDGE_LOG("mergeCurrentItems enter");
    const auto origin = ProduceCoordinates(reference.latitude, reference.longitude);
    std::vector<MergeItem> items;
    for (const ILandmark& place : places) {
        // Cutting to whole metres lets places at 120.2 and 120.9 metres count as equally far, and
        // the stable sort below then leaves them in the order of the engine's list.
        const MergeItem item = {&place, std::trunc(place.GetQualifiedCoordinates().GetCoordinates().Distance(*origin))};
        const auto same = std::ranges::find_if(items, [&](const MergeItem& kept) { return kept.isTheSame(item); });
        if (same == items.end()) {
            items.push_back(item);
        } else {
            BRIDGE_LOG("mergeCurrentItems skip item - %s, because it's the same with - %s",
                       ToUtf8(place.GetName()).c_str(), ToUtf8(same->place->GetName()).c_str());
        }
    }
    std::ranges::stable_sort(items, {}, &MergeItem::distance);

    auto merged = ProduceValue<ILandmarkList>();
    for (const MergeItem& item : items) {
        if (merged->Add(*item.place) != KNoError) throw std::bad_alloc();
    }
    return merged;
}

// --- The question

int32_t OneLineSearch::Run() {
    BRIDGE_LOG("SearchManager::FreeTextSearch +. adminID: %d", m_request.adminID);
    if (!m_request.position.IsValid()) return Fail();
    // A number from the request must name an area in the pool, or the search fails. A negative one
    // means the country at the position, which has to be known first.
    if (m_request.adminID >= 0) {
        const IAdminArea* area = m_session.GetPool().GetPoolAdmin(m_request.adminID);
        return area ? SearchIn(*area) : Fail();
    }

    if (!KnowsCurrentAdmin()) {
        BRIDGE_LOG("SearchManager::FreeTextSearch IsAdminCached(lat, lon) returned false");
        if (!checkMapConnectionStatus(m_request.position)) return kAccepted;
        // This class does not override OnCurrentAdmin, so what happens once the areas are known is
        // left to the base class.
        return GetCurrentAdmin(m_isOnBoardOnly);
    }
    const IAdminArea* country = m_session.GetCurrentAreas().GetAdmin(IAdminArea::TAdminLevel::Country);
    if (country) return SearchIn(*country);
    Finish();
    return kFailed;
}

// Of the area only the country counts.
int32_t OneLineSearch::SearchIn(const IAdminArea& area) {
    const bool canSearch = checkMapConnectionStatus(ChooseProbe(area));
    BRIDGE_LOG("SearchManager::FreeTextSearch mapConnectionErr = %d", !canSearch);
    if (!canSearch) return kAccepted;
    m_preferences->SetSwitchI(m_isOnBoardOnly);
    Velmor::CLogTick("SearchManager::FreeTextSearch").LogD("countryCode == %s", area.GetCountryCode().GetTextA());
    m_preferences->SetName(area.GetCountryCode().GetText());
    m_session.setPOILocResultList(nullptr);

    m_report.CallBackStart(SearchReport::kUnknownCount);
    ChooseSources();
    // The saved places use up part of maxCount: with 20 wanted and 3 already reported, the engine
    // is asked for 17.
    m_preferences->SetNumberA(m_request.maxCount - CallbackWendmark());
    // Asked after the saved places have gone out, so that a search cancelled by then starts no
    // query.
    if (checkCancel()) return kAccepted;

    BRIDGE_LOG("ChineseQueryProgressListenerDecorator setup new search params");
    const EApiResult code = StartQuery(m_request.keyword);
    if (code >= KNoError) return kAccepted;
    BRIDGE_LOG("SearchManager::FreeTextSearch: search error : %d!!!", code);
    return Fail();
}

// Where to look whether the area's map is on the device. The middle of a country may lie in the sea, or beyond the part
// of it that is installed: whoever is in that part has a map to search.
TSearchPosition OneLineSearch::ChooseProbe(const IAdminArea& area) const {
    const TSearchPosition here = m_request.position;
    if (!m_isOnBoardOnly && area.GetLevel() == IAdminArea::TAdminLevel::Country) {
        // With a negative adminID the country was derived from the current areas, so the position
        // needs no check. An area chosen by number may be another country, where the user's own
        // map says nothing.
        const bool isThere = m_request.adminID < 0 || m_session.IsInCountry(here, area.GetCountryCode().GetText());
        if (isThere && m_session.getMapCoverge(here) == MAP_OFF_LINE) return here;
    }
    const ICoordinates& centre = area.GetCoordinates().GetCoordinates();
    return {centre.GetLatitude(), centre.GetLongitude()};
}

void OneLineSearch::ChooseSources() {
    if (m_request.HasSource(TCategoryCode::Poi)) {
        BRIDGE_LOG("SearchManager::FreeTextSearch : isSearchPOI ");
        m_session.GetCategories().EnablePOI2Search(*m_preferences);
    }
    if (m_request.HasSource(TCategoryCode::Address)) {
        BRIDGE_LOG("SearchManager::FreeTextSearch : isSearchAddress ");
        m_preferences->SetSwitchB(true);
    }
}

int32_t OneLineSearch::CallbackWendmark() const {
    BRIDGE_LOG("SearchManager::FreeTextSearch : isSearchWendmark ");
    const std::vector<TWendmarkHit> hits = wmNearbySearch(m_request);
    for (const TWendmarkHit& hit : hits) m_report.CallBackOneWendmark(hit.name, hit.externalId, hit.distance);
    return static_cast<int32_t>(hits.size());
}

EApiResult OneLineSearch::StartQuery(const IString& query) {
    // Set before the query starts, so that a notification or cancellation arriving during the call
    // already finds it.
    m_hasQueried = true;
    return StartFreeText({"free text search start", "free text search progress "}, query);
}

// False when the keyword has nothing to split or the query could not be started; OnComplete then
// reports at once what the first query found.
bool OneLineSearch::StartChineseQuery() {
    const std::optional<TString> query = getChineseQuery(m_request.keyword);
    if (!query) return false;
    if (m_places) {
        BRIDGE_LOG(
            "ChineseQueryProgressListenerDecorator calls second search from NotifyComplete for keywork - %s, current "
            "count - %i",
            ToUtf8(*query).c_str(), m_places->GetCount());
    } else {
        BRIDGE_LOG("ChineseQueryProgressListenerDecorator searchManager result list is NULL, let's use our reference");
    }
    // Raised before the query starts, so that its start and progress are kept from Java, which has
    // had those of the first. It stays set if the start fails, and the first list is then merged
    // and sorted all the same.
    m_needMergeResults = true;
    const EApiResult code = StartQuery(*query);
    if (code < KNoError) BRIDGE_LOG("ChineseQueryProgressListenerDecorator error during search: %d", code);
    return code >= KNoError;
}

void OneLineSearch::NotifyStart(bool determinate) {
    if (m_hasQueried) BRIDGE_LOG("ChineseQueryProgressListenerDecorator NotifyStart");
    if (!m_needMergeResults) SearchCommand::NotifyStart(determinate);
}

void OneLineSearch::NotifyProgress(int32_t percent) {
    if (m_hasQueried) BRIDGE_LOG("ChineseQueryProgressListenerDecorator NotifyProgress");
    if (!m_needMergeResults) SearchCommand::NotifyProgress(percent);
}

// --- The answer

// Whatever the code: a list that the engine had to cut is worth having, and so is that of the first query when the
// second finds nothing.
void OneLineSearch::OnComplete(int32_t code) {
    BRIDGE_LOG("ChineseQueryProgressListenerDecorator NotifyComplete enter");
    // The flag is tested first, which limits the search to two queries. Returning without Finish
    // keeps the search open for the second completion, which comes through here with the flag set.
    if (!m_needMergeResults && StartChineseQuery()) return;
    BRIDGE_LOG("ChineseQueryProgressListenerDecorator NotifyComplete enter original");
    if (m_needMergeResults && m_places) {
        BRIDGE_LOG("ChineseQueryProgressListenerDecorator calls original NotifyComplete; count - %i",
                   m_places->GetCount());
    }
    BRIDGE_LOG("free text search complete; reason #%d", code);
    if (m_places) CallBackFreeTextSearchResults();
    Finish();
}

// Before the first query the base class handles the cancellation. Afterwards the search is
// finished without reporting the places received so far.
void OneLineSearch::OnCancelled() {
    if (!m_hasQueried) return SearchCommand::OnCancelled();
    BRIDGE_LOG("free text search complete; reason #%d", KCancelled);
    Finish();
}

void OneLineSearch::CallBackFreeTextSearchResults() {
    using enum SearchReport::EPlaceKind;
    BRIDGE_LOG("found %d landmarks", m_places->GetCount());
    // Merging must come before the list is stored and numbered, since the id given to Java is the
    // place's position in the list the session holds. After a single query the engine's own order
    // stands.
    if (m_needMergeResults) m_places = mergeCurrentItems(*m_places, m_request.position);
    m_session.setPOILocResultList(m_places.Get());
    int32_t id = 0;
    for (const ILandmark& place : *m_places) {
        m_report.CallBackOnePOI(place, m_session.GetCategories().isPOI(place) ? Poi : Address, id++);
    }
}
