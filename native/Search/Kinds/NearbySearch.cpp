#include "native/Search/Kinds/NearbySearch.h"

#include "native/ApiValues.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Search/DisplayTexts.h"

using namespace z48Api;

int32_t NearbyPlacesSearch::Run() {
    const TSearchPosition position = m_request.position;
    m_session.getMapCoverge(position);  // for the log
    Velmor::CLogTick("SearchManager")
        .LogD("SearchManager::NearbySearch() : (%f, %f)", position.latitude, position.longitude);
    if (m_request.categories.size() == 1 && m_request.BeginsWithSource(TCategoryCode::Recent)) {
        ssBrowserRecent(m_report);
        Finish();
        return kAccepted;
    }
    if (!m_wendmarkHits && AsksForWendmarks(m_request)) {
        BRIDGE_LOG("    wmCategoryIdMask has value, do wendmark nearby search.");
        m_wendmarkHits = wmNearbySearch(m_request);
    }
    if (!m_request.HasSource(TCategoryCode::Poi)) {
        BRIDGE_LOG("    No need to do POI nearby search.");
        CallBackNearby();
        return kStarted;
    }

    BRIDGE_LOG("SearchManager::POI nearby search +");
    if (!position.IsValid()) return Fail();
    if (!checkMapConnectionStatus(position)) return kAccepted;
    const CurrentAdminAreas& current = m_session.GetCurrentAreas();
    if (current.GetCurrentAdminAreaList())
        BRIDGE_LOG("SearchManager::check current admin areas: %d", current.GetCount());
    return KnowsCurrentAdmin() ? NearbySearchConti() : GetCurrentAdmin(m_isOnBoardOnly);
}

int32_t NearbyPlacesSearch::NearbySearchConti() {
    m_session.GetCategories().EnablePOICategorySearch(*m_preferences, PoiCategories::setCategory(m_request.categories));
    m_preferences->SetNumberA(m_request.maxCount);
    m_preferences->SetSwitchI(m_isOnBoardOnly);

    CurrentAdminAreas& current = m_session.GetCurrentAreas();
    BRIDGE_LOG("!!!Nearby %d", current.GetCount());
    const IAdminArea* country = current.GetCount() > 1 ? current.GetAdmin(IAdminArea::TAdminLevel::Country) : nullptr;
    if (country) PrintIString(country->GetName());
    m_within = ProduceValue<IAdminAreaList>();
    if (m_within->Add(country ? *country : *current.GetCurrentAdminAreaList()->Get(0)) != KNoError) return Fail();
    current.DropList();

    BRIDGE_LOG("!!!Start Nearby");
    return StartStep(
        {"step search start", "step search progress ", " NearbyProgressListener::NotifyComplete  reason : "},
        m_request.keyword, IStepSearch::EKeyword | IStepSearch::EStreets);
}

void NearbyPlacesSearch::OnComplete(int32_t code) {
    BRIDGE_LOG("step search complete; reason #%d", code);
    CallBackNearby();
}

void NearbyPlacesSearch::OnNoCurrentAdmin() {
    m_wendmarkHits ? CallBackNearby() : Finish();
}

// As many as the longer of the two lists has. At the same distance the point of interest goes first.
void NearbyPlacesSearch::CallBackNearby() {
    BRIDGE_LOG("JNIEngine::CallBackNearby()");
    const std::vector<TWendmarkHit> hits = m_wendmarkHits.value_or(std::vector<TWendmarkHit>());
    const int32_t total = std::max(m_places ? m_places->GetCount() : 0, static_cast<int32_t>(hits.size()));
    m_report.CallBackStart(total);

    auto hit = hits.begin();
    for (int32_t step = 0, index = 0; step < total; ++step) {
        BRIDGE_LOG("cbCount %d, maxCount %d", step, total);
        const ILandmark* place = m_places ? m_places->Get(index) : nullptr;
        if (hit != hits.end() && (!place || hit->distance < m_report.GetDistance(*place))) {
            BRIDGE_LOG("    callback wendmark");
            m_report.CallBackOneWendmark(hit->name, hit->externalId, hit->distance);
            ++hit;
        } else if (place) {
            BRIDGE_LOG("    callback POI");
            m_report.CallBackOnePOI(*place, SearchReport::EPlaceKind::Poi, index++);
        }
    }
    Finish();
}
