/*
 * Runs the searches for streets, postcodes, house numbers and the address at a position. Each
 * checks the position, prepares a step, sets its preferences and starts it with a keyword and a
 * combination of scenario flags; OnComplete then passes the places to the session and reports the
 * results. The list in the session links one search to the next: HouseNumberSearch takes its
 * street from it, and PrepareAddressStep looks at it to decide whether to create a result list.
 * TwoStepReverseSearch goes through this cycle twice within one command.
 */
#include "native/Search/Kinds/AddressSearches.h"

#include "native/ApiValues.h"
#include "native/Log.h"

using namespace z48Api;

namespace {

constexpr int32_t kStreetScenario = IStepSearch::EKeyword | IStepSearch::EStreets;

void LogStreetSearch() {
    BRIDGE_LOG("SearchManager::AS_RESULT_TYPE_STREET == matchType, do _SearchStreet");
    BRIDGE_LOG("SearchManager::_SearchStreet()");
}

}  // namespace

bool AddressSearch::PrepareAddressStep(int32_t adminID) {
    // Asked before PrepareStep, so nothing done there can change the answer.
    const bool hadList = m_session.GetPOILocResultList();
    if (!PrepareStep(adminID)) return false;
    if (hadList) m_places = ProduceValue<ILandmarkList>();
    m_preferences->SetSwitchB(true);
    m_preferences->SetNumberA(m_request.maxCount);
    return true;
}

int32_t AddressSearch::StartAddressStep(const IString& keyword, int32_t scenario) {
    return StartStep({"Get street start", "Get street progress ", " AddressProgressListener::NotifyComplete reason : "},
                     keyword, scenario);
}

// The reason code is ignored: after an error or a cancellation, whatever the list holds is
// reported too. Without a list no start is reported; an empty list reports a start with count 0.
void AddressSearch::OnComplete(int32_t) {
    m_session.setPOILocResultList(m_places.Get());
    if (!m_places) return Finish();
    m_report.CallBackStart(m_places->GetCount());
    BRIDGE_LOG("found %d landmarks", m_places->GetCount());
    int32_t id = 0;
    // The ID is the position in the list that the session has just received, the same kind of
    // index by which HouseNumberSearch picks its street.
    for (const ILandmark& place : *m_places) m_report.CallBackOnePOI(place, SearchReport::EPlaceKind::Address, id++);
    Finish();
}

// --- Streets and postcodes

int32_t StreetSearch::Run() {
    if (!m_request.position.IsValid()) return Fail();
    LogStreetSearch();
    if (!PrepareAddressStep(m_request.adminID)) return Fail();
    BRIDGE_LOG("SearchManager::%d adminID", m_request.adminID);
    BRIDGE_LOG("SearchManager::Start street search");
    const int32_t answer = StartAddressStep(m_request.keyword, kStreetScenario);
    BRIDGE_LOG("SearchManager::Final street search");
    return answer;
}

int32_t StreetAreaSearch::Run() {
    if (!m_request.position.IsValid()) return Fail();
    LogStreetSearch();
    if (!PrepareStep(m_request.adminID)) return Fail();
    BRIDGE_LOG("SearchManager::%d adminID", m_request.adminID);
    // Set here by hand, because this class descends from AdminEnumSearch and has no
    // PrepareAddressStep.
    m_preferences->SetSwitchB(true);
    m_preferences->SetNumberA(m_request.maxCount);
    BRIDGE_LOG("SearchManager::Start street search");
    const int32_t answer = StartStep(GetListener(), m_request.keyword, kStreetScenario | IStepSearch::ESubAreas);
    BRIDGE_LOG("SearchManager::Final street search");
    return answer;
}

// The session gets the places first; the rest of the completion is left to the base class.
void StreetAreaSearch::OnComplete(int32_t code) {
    m_session.setPOILocResultList(m_places.Get());
    AdminEnumSearch::OnComplete(code);
}

int32_t ZipCodeSearch::Run() {
    if (!m_request.position.IsValid()) return Fail();
    BRIDGE_LOG("SearchManager::AS_RESULT_TYPE_ZIPCODE == matchType, do _SearchZipCode");
    BRIDGE_LOG("SearchManager:: _SearchZipCode()");
    if (!PrepareAddressStep(m_request.adminID)) {
        BRIDGE_LOG(
            "SearchManager::(-1 != adminID) && ((NULL == adminPool[adminID]) || (0 == adminPoolManager[adminID]))");
        return Fail();
    }
    BRIDGE_LOG("SearchManager::%d adminID", m_request.adminID);
    BRIDGE_LOG("SearchManager::start zip code search");
    // A street search with postcodes added to the scenario, so the keyword may match either.
    const int32_t answer = StartAddressStep(m_request.keyword, kStreetScenario | IStepSearch::EPostcodes);
    BRIDGE_LOG("SearchManager::final zip code search");
    return answer;
}

// --- House numbers

int32_t HouseNumberSearch::Run() {
    BRIDGE_LOG("LocationHouseNoSearch +");
    if (!m_request.position.IsValid()) return Fail();
    const ILandmarkList* streets = m_session.GetPOILocResultList();
    if (!streets) {
        BRIDGE_LOG("SearchManager::ERROR No KeywordResultList, can not do _SearchHouseNumber");
        return Fail();
    }
    const auto street = ProduceValue<ILandmark>();
    // An error from Get is what turns down an index outside the list. The street is fetched into
    // an object of its own, apart from the session's list, which this search will replace.
    if (streets->Get(*street, m_request.street) != KNoError) {
        BRIDGE_LOG("SearchManager::ERROR: KeywordResultList->GetCount() < index, can not do _SearchHouseNumber");
        return Fail();
    }
    // m_places can be used without a check: the session's list was found above, so
    // PrepareAddressStep has created one. The chosen street must be in it before the step starts.
    if (!PrepareAddressStep(TSearchRequest::kNoArea) || m_places->Add(*street) != KNoError) return Fail();

    BRIDGE_LOG("SearchManager::Start house number search");
    const int32_t answer = StartAddressStep(m_request.keyword, IStepSearch::EStreets | IStepSearch::EHouseNumbers);
    BRIDGE_LOG("SearchManager::Final house number search");
    return answer;
}

// --- At a position

int32_t ReverseGeoCodeSearch::Run() {
    constexpr int32_t kRadiusMetres = 200;
    BRIDGE_LOG("SearchManager::ReverseGeoCode +");
    if (!m_request.position.IsValid()) return Fail();
    // If the connection check fails, the answer is still kAccepted, and no step is started here.
    if (!checkMapConnectionStatus(m_request.position)) return kAccepted;
    BRIDGE_LOG("!!!reverseGeoCodeV2");
    // Must come before PrepareAddressStep, which would otherwise see the old list and create an
    // empty one for this search.
    m_session.setPOILocResultList(nullptr);
    if (!PrepareAddressStep(TSearchRequest::kNoArea)) return Fail();
    m_preferences->SetNumberC(kRadiusMetres);
    m_preferences->SetSwitchI(m_isOnBoardOnly);
    return StartAddressStep(TString(), IStepSearch::EStreets | IStepSearch::EAddressAtPosition);
}

// The flag selects the pass: false looks up the area at the position, true searches for streets in
// it. OnComplete sets it between the two.
int32_t TwoStepReverseSearch::Run() {
    BRIDGE_LOG(m_isStep2AdminDone ? "!!!Start street match" : "!!!Start regIsGetAdmin");
    return m_isStep2AdminDone ? MatchStreet() : GetStep2Admin();
}

int32_t TwoStepReverseSearch::GetStep2Admin() {
    BRIDGE_LOG("SearchManager::_GetStep2Admin");
    if (!m_request.position.IsValid()) {
        BRIDGE_LOG("SearchManager:: WRONG geo-code");
        return Fail();
    }
    return StartAreasAt({"SearchManager::step2AdminProgressListener::NotifyStart",
                         "SearchManager::get admin for step2 using: progress ",
                         "SearchManager::step2AdminProgressListener NotifyComplete reason : "},
                        true);
}

int32_t TwoStepReverseSearch::MatchStreet() {
    BRIDGE_LOG("!!!Start  MatchStreet scope");
    // Taken out of the member before the second step is prepared, so the areas of the first pass
    // stay alive in this function whatever happens to m_areas.
    const CApiPtr<IAdminAreaList> areas = std::move(m_areas);
    if (!m_request.position.IsValid() || !PrepareAddressStep(TSearchRequest::kNoArea)) return Fail();
    // OnComplete lets only a list with at least one area through, so Get(0) is there. The step was
    // prepared with kNoArea, so this first area is what confines the search.
    if (m_within->Add(*areas->Get(0)) != KNoError) return Fail();
    // Has to follow PrepareAddressStep, which sets the same switch to true.
    m_preferences->SetSwitchB(false);
    return StartAddressStep(TString(), kStreetScenario);
}

void TwoStepReverseSearch::OnComplete(int32_t code) {
    if (m_isStep2AdminDone) return AddressSearch::OnComplete(code);
    // If the first pass fails or finds no area, the command ends without reporting places, and the
    // session's list is left alone.
    if (code != KNoError || !m_areas || m_areas->GetCount() == 0) return Finish();
    // Set before Continue; otherwise Run would choose the area lookup again.
    m_isStep2AdminDone = true;
    Continue();
}

// During the first pass there are no places to report, so the plain cancellation is used. In the
// second, AddressSearch::OnCancelled calls OnComplete, which with the flag set reports the list.
void TwoStepReverseSearch::OnCancelled() {
    m_isStep2AdminDone ? AddressSearch::OnCancelled() : SearchCommand::OnCancelled();
}
