/*
 * Carries out one step of the guided search. SearchLocationsStep wraps RunStep and sees to the
 * cleaning up and to an error code; RunStep settles the area, then hands over to the search by
 * point, house, address or crossing, or goes through areas and places itself. The methods share
 * m_input, a reference to the context's request, and rewrite it on the way, so the area, text,
 * scenario and result mask that a later one reads may not be those that came in. m_tokens is cut
 * from the text only after the area is settled.
 */
#include "SearchSys/src/Location/Steps/StepSearch.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Location/Nearby/AreasAtPoint.h"
#include "SearchSys/src/Location/Steps/AdminList.h"
#include "SearchSys/src/Location/Steps/AreaStep.h"
#include "SearchSys/src/Location/Steps/ChosenArea.h"
#include "SearchSys/src/Location/Steps/Places/PlaceStep.h"
#include "SearchSys/src/Location/Steps/Places/PointSearch.h"
#include "SearchSys/src/Location/Steps/Streets/AddressStep.h"
#include "SearchSys/src/Location/Steps/Streets/CrossingStep.h"
#include "SearchSys/src/Location/Steps/Streets/HouseNumberStep.h"

bool CStepSearch::SearchLocationsStep() {
    const bool isDone = RunStep();
    // Done before the outcome is looked at, so that the files are let go after a failure as well.
    m_context.files.Clear();
    if (isDone) return true;
    m_context.results.ClearItems();
    // Not every step tells why, and no failure may look like a search that has found nothing.
    const TAlgErrors error = m_context.status.nError;
    m_context.Fail(error == TAlgErrors::None ? TAlgErrors::SearchFailed : error);
    Z48_LOG(Error, "SearchLocationsStep failed!");
    return false;
}

// The order counts: CheckInputArea turns a bare country code into a real record before
// FindChosenArea runs, and TakeCurrentArea empties the text before SplitStepTokens copies it. A
// request with the flags of several steps gets the first that is tested here: house numbers, then
// address steps, then crossings.
bool CStepSearch::RunStep() {
    if (!CheckInputArea()) return m_context.Fail(TAlgErrors::InvalidSearch);
    if (!FindChosenArea(m_context)) return false;
    if (m_input.Has(TSearchInput::Postcodes)) m_input.resultMask = TSearchInput::Addresses;
    bool isOnlyByPoint = false;
    if (m_input.Has(TSearchInput::CurrentArea) && !TakeCurrentArea(isOnlyByPoint)) return false;
    // TakeCurrentArea may have left the areas of its walk in the results, and these are not part
    // of the answer.
    m_context.results.Clear();
    if (isOnlyByPoint) return CPointSearch(m_context).StepSearchByPoint();

    if (!m_tokens.SplitStepTokens(true)) return false;
    const char16_t* const text = m_input.text.c_str();
    if (m_input.Has(TSearchInput::HouseNumbers)) {
        Z48_LOGW(Info, u"Location step searching by house started after string [%s]", text);
        return CHouseNumberStep(m_context, m_tokens).StepSearchByHouseNr();
    }
    if (m_input.Has(TSearchInput::kAddressSteps)) {
        Z48_LOGW(Info, u"Address search after string [%s]", text);
        return CAddressStep(m_context, m_tokens).AddressStep();
    }
    if (m_input.Has(TSearchInput::Crossings)) {
        Z48_LOGW(Info, u"Location step searching by crossings after string [%s]", text);
        return CCrossingStep(m_context, m_tokens).AddressSearchCrossing();
    }
    return SearchAreasAndPlaces();
}

// An area that the map server has found is known by its country alone, whose code stands in place of its size.
bool CStepSearch::CheckInputArea() {
    constexpr int32_t kOnlyCountry = -2;
    TAdminData& chosen = m_input.area;
    if (chosen.offset != kOnlyCountry) return true;
    IReader& reader = m_context.reader;
    TAdminData country;
    for (int32_t region = 0; region < reader.GetRegionCount(); ++region) {
        if (!reader.ReadRegionCountry(region, country, true, nullptr) || country.kind == 0) continue;
        const int32_t code = TLanguageCode::Pack(m_context.files.GetCountryCode(reader.GetRegionOfAdmin(country)));
        // Either form of the code will do, the one in the country's record or the packed letters.
        // The record that matches replaces the whole area of the request, so its size is a size
        // again.
        if (chosen.size != country.countryCode && chosen.size != static_cast<uint32_t>(code)) continue;
        chosen = country;
        return true;
    }
    return false;
}

// Rewrites the request to ask for one street at the place, whatever scenario it came with; an area
// that has been picked stays. isOnlyByPoint tells RunStep to go by the point alone, without areas
// and lists.
bool CStepSearch::TakeCurrentArea(bool& isOnlyByPoint) {
    m_input.scenario = TSearchInput::CurrentArea | TSearchInput::PlacesWithoutText;
    m_input.maxResults = 1;
    m_input.text.Clear();
    m_input.resultMask = TSearchInput::Addresses;
    if (m_input.HasArea()) return true;

    m_context.results.Clear();
    if (!CAreasAtPoint(m_context).WalkAdminAreasAtPoint(m_input.absolutePlace, false)) return false;
    if (m_context.results.GetAdminCount() > 0) {
        m_input.area = m_context.results.GetAdmins().front();
        return true;
    }
    if (!m_context.LoadFiles(IMapLocationFiles::kAnyCountry)) return false;
    // With no area at the place, the search can go on only if the place lies outside the locations
    // area. Inside it, the missing area makes the request invalid.
    isOnlyByPoint = m_context.IsOutsideLocationsArea();
    return isOnlyByPoint || m_context.Fail(TAlgErrors::InvalidSearch);
}

// The text is cleared in two stages: before the area step when neither areas nor places are
// searched by it, and after that step when it was meant for areas alone. An empty text makes
// SearchPlaces list instead of looking up words.
bool CStepSearch::SearchAreasAndPlaces() {
    if (!m_input.Has(TSearchInput::TextForAreas | TSearchInput::TextForPlaces)) m_input.text.Clear();
    if (!CAreaStep(m_context, m_tokens).StepSearchByAdmin()) return false;
    if (!m_input.Has(TSearchInput::TextForPlaces)) m_input.text.Clear();

    const bool listsPlaces = m_input.Has(TSearchInput::PlacesWithoutText) ||
                             (m_input.Has(TSearchInput::SubAreas) && !m_input.text.IsEmpty());
    if (!listsPlaces || !m_input.HasArea()) {
        OrderAreas();
        return true;
    }
    if (!PreparePlaces() || !SearchPlaces()) return false;
    FinishPlaces();
    return true;
}

// A tree is numbered here rather than sorted. A plain list goes by distance, one in address mode
// by name, and there namesakes are told apart once an area has been picked.
void CStepSearch::OrderAreas() {
    if (m_input.WantsAreaTree() && m_input.HasArea()) return AdminList::NumberAdminTree(m_context.results);
    z48std::vector<TAdminData>& areas = m_context.results.GetAdmins();
    if (!m_input.Has(TSearchInput::AddressMode)) return AdminList::SortByDistance(areas);
    AdminList::SortByBareName(areas);
    if (m_input.HasArea()) AdminList::TellNamesakesApart(areas);
}

bool CStepSearch::PreparePlaces() {
    const int32_t country = m_context.reader.GetRegionOfAdmin(m_input.area);
    if (!m_context.LoadFiles(country)) return false;
    if (m_input.resultMask == TSearchInput::Pois) {
        // A filter without any category is the same as none. It is reset because MayListByPoint
        // takes a filter that is set as a reason not to list by point.
        if (m_input.poiCategories == TPoiFilter::TCategories()) m_input.poiCategories.reset();
        // RunStep has cut the text for areas, where Han words stay whole; for points of interest
        // it is cut again by characters.
        return !m_tokens.HasIdeographs() || m_tokens.SplitStepTokens(false);
    }
    const bool isTaiwan = std::string_view(m_context.files.GetCountryCode(country)) == "TWN";
    const bool hasRunningText = m_tokens.HasIdeographs() && !m_input.text.IsEmpty();
    // The address is split only when all three conditions hold. Otherwise there is nothing to do,
    // which is a success.
    return !(hasRunningText && isTaiwan && m_context.files.HasRangedFiles()) || m_tokens.SplitTaiwanAddress();
}

bool CStepSearch::SearchPlaces() {
    m_context.progress.SetStages(1);
    // Having no tiles is an empty answer, not a failure.
    if (m_context.files.GetCount() == 0) {
        Z48_LOG(Info, "No valid location tiles have been found");
        return true;
    }
    bool isByPoint = false;
    if (!MayListByPoint(isByPoint) || !m_context.GoesOn()) return false;
    m_context.progress.NextStage();

    // With a text, MayListByPoint has left isByPoint false, so the words are looked up in the
    // indexes at once.
    if (!m_input.text.IsEmpty()) {
        Z48_LOGW(Info, u"Location step searching by indexes started after string [%s]", m_input.text.c_str());
        return CPlaceStep(m_context).StepSearchByIndex(m_tokens);
    }
    bool isEnough = false;
    if (isByPoint && !ListByPoint(isEnough)) return false;
    if (isEnough) return true;

    CSearchResults& results = m_context.results;
    results.ClearItems();  // what lies around the point is in the lists too
    // FinishPlaces keeps areas by their mark, so marks from before must not outlive the items that
    // have just been dropped.
    for (TAdminData& area : results.GetAdmins()) area.mark = 0;
    results.nPlainAdminCount = static_cast<uint32_t>(results.GetAdminCount());
    Z48_LOG(Info, "Location step searching by LSD started");
    return CPlaceStep(m_context).StepSearchByLsd();
}

// Who stands in the area is served sooner by the tiles around him than by the lists of the whole area.
bool CStepSearch::MayListByPoint(bool& mayDo) {
    // The return value tells of failures, mayDo holds the answer.
    mayDo = false;
    const bool isFiltered = m_input.resultMask == TSearchInput::Pois && m_input.poiCategories;
    if (!m_input.text.IsEmpty() || isFiltered || m_input.Has(TSearchInput::AddressMode)) return true;
    if (!CAreasAtPoint(m_context).IsInInputArea(m_input.absolutePlace, false, mayDo)) return false;
    // CPointSearch leaves out streets that have only numbers, so where these may be wanted the
    // lists have to be read. The current area does without them.
    const bool wantsNumberedStreets =
        !m_input.Has(TSearchInput::CurrentArea) && m_input.WantsAddresses() && m_context.files.HasRangedFiles();
    mayDo &= !wantsNumberedStreets && !m_input.Has(TSearchInput::Postcodes);
    return true;
}

bool CStepSearch::ListByPoint(bool& isEnough) {
    Z48_LOG(Info, "Location step searching by point started");
    if (!CPointSearch(m_context).StepSearchByPoint()) return false;
    constexpr int32_t kFew = 10;
    // For more than ten results, six tenths of them will do: 30 of 50, or 6 of 11, but all 10 of
    // 10. With fewer, SearchPlaces drops what was found and goes on to the lists.
    const int32_t wanted = m_input.maxResults > kFew ? m_input.maxResults * 6 / 10 : m_input.maxResults;
    isEnough = m_input.Has(TSearchInput::CurrentArea) || !(m_input.WantsAddresses() || m_input.WantsPois()) ||
               m_context.results.GetItemCount() >= wanted;
    return true;
}

// The areas in which nothing has been found go.
void CStepSearch::FinishPlaces() {
    z48std::vector<TAdminData>& areas = m_context.results.GetAdmins();
    std::erase_if(areas, [](const TAdminData& area) { return area.mark != TAdminData::kMatch; });
    AdminList::SortByDistance(areas);
    m_context.status.nResultState = 0;
}
