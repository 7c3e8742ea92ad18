#include "native/Search/Kinds/PoiSearches.h"

#include "Platform/Core/Numbers.h"
#include "native/ApiValues.h"
#include "native/Log.h"

using namespace z48Api;

int32_t PoiSearch::Run() {
    AdminCacheManager& pool = m_session.GetPool();
    pool.dumpAdminByIndex(m_request.adminID);
    m_wantedGroups = PoiCategories::setCategory(m_request.categories);
    BRIDGE_LOG("POILocationSearch : adminID %d, g_adminPoolIndex %d , grouping Type %d, result Type %d",
               m_request.adminID, pool.GetCount(), m_request.groupingType, m_request.returnType);
    if (m_request.adminID >= 0) {
        BRIDGE_LOG("POILocationSearch : do search");
        return POILocationSearchConti(m_request.adminID);
    }

    if (!KnowsCurrentAdmin()) {
        BRIDGE_LOG("POILocationSearch : get admin");
        return GetCurrentAdmin(true);
    }
    BRIDGE_LOG("POILocationSearch : NULL != currentAdminAreas");
    BRIDGE_LOG("lat == currentLat && lon == currentLon");
    const IAdminArea* country = m_session.GetCurrentAreas().GetAdmin(IAdminArea::TAdminLevel::Country);
    return POILocationSearchConti(country ? pool.addAdmin2Pool(*country, pool.kNone) : pool.kNone);
}

bool PoiSearch::PreparePoiStep(int32_t adminID, PoiCategories::TGroups groups, int32_t maxResults) {
    m_session.GetCategories().EnablePOICategorySearch(*m_preferences, groups);
    m_session.GetPool().dumpAdminByIndex(adminID);
    m_preferences->SetNumberA(maxResults);
    m_searchedArea = adminID;
    return m_request.position.IsValid() && adminID != TSearchRequest::kNoArea && PrepareStep(adminID);
}

int32_t PoiSearch::POIKeywordSearch(int32_t adminID, PoiCategories::TGroups groups, int32_t maxResults) {
    BRIDGE_LOG("!!!%d adminID", adminID);
    if (!PreparePoiStep(adminID, groups, maxResults)) return Fail();
    BRIDGE_LOG("!!!%d adminID", adminID);
    m_listsAreas = false;
    BRIDGE_LOG("!!!Start keyword search");
    const TListener listener = {"location search start", "location search progress ",
                                "location search complete; reason #"};
    if (StartStep(listener, m_request.keyword, IStepSearch::EKeyword | IStepSearch::EStreets) == kFailed)
        return kFailed;
    BRIDGE_LOG("!!!Final keyword search");
    return kStarted;
}

int32_t PoiSearch::POIKeywordSearchAdmin(int32_t adminID) {
    if (!PreparePoiStep(adminID, m_wantedGroups, 1)) return Fail();
    BRIDGE_LOG("%d adminID", adminID);
    m_listsAreas = true;
    BRIDGE_LOG("!!!Start Admin search with POI keyword");
    const TListener listener = {"POIAdminProgress admin start", "POIAdminProgress admin progress ",
                                " POIAdminProgresListener::NotifyComplete reason : "};
    if (StartStep(listener, m_request.keyword, IStepSearch::EKeyword | IStepSearch::ESubAreas) == kFailed)
        return kFailed;
    BRIDGE_LOG("!!!Final Admin search with POI keyword");
    return kStarted;
}

void PoiSearch::CallBackLocAdminResults() {
    const int32_t count = GetLocAdminCount();
    m_report.StartAdminGroup(count, m_searchedArea);
    for (int32_t i = 0; i < count; ++i) {
        BRIDGE_LOG("processing admin area #%d", i);
        m_report.CallBackOneAdmin(m_session.GetPool().addAdmin2Pool(*m_within->Get(i), m_searchedArea));
    }
    m_report.EndAdminGroup(count, m_searchedArea);
}

// --- In one list

int32_t UngroupedPoiSearch::POILocationSearchConti(int32_t adminID) {
    if (m_request.groupingType != TSearchRequest::POI_NO_GROUPING) {
        BRIDGE_LOG("wrong grouping type");
        return Fail();
    }
    if (m_request.returnType == TSearchRequest::LS_RETURN_TYPE_SUBADMIN) return POIKeywordSearchAdmin(adminID);
    return POIKeywordSearch(adminID, m_wantedGroups, m_request.maxCount);
}

void UngroupedPoiSearch::OnComplete(int32_t) {
    m_session.setPOILocResultList(m_places.Get());
    if (m_listsAreas) {
        BRIDGE_LOG("POIAdminProgressListener complete");
        m_report.CallBackStart(GetLocAdminCount());
        CallBackLocAdminResults();
    } else if (m_places) {
        const int32_t count = m_places->GetCount();
        m_report.CallBackStart(count);
        m_report.StartCategoryGroup(count, 0);
        BRIDGE_LOG("!!!grouping found %d landmarks", count);
        m_report.CallBackPOIs(*m_places);
        m_report.EndCategoryGroup(count);  // this one group ends with its count
    }
    Finish();
}

// --- By category

int32_t PoiByCategorySearch::POILocationSearchConti(int32_t adminID) {
    constexpr int32_t kFirstRequest = 300;
    if (m_passes == 0) {
        BRIDGE_LOG("!!!keyword search search ALL");
        m_openGroups = m_wantedGroups;
        m_requestedPOICount = kFirstRequest;
    } else {
        for (int32_t group = 0; group < PoiCategories::kGroupCount; ++group) {
            if (m_openGroups[group]) BRIDGE_LOG("!!!keyword search category %d", group);
        }
        m_requestedPOICount = z48Saturate<int32_t>(m_request.maxCount * (uint64_t{m_openGroups.count()} + 1));
    }
    return POIKeywordSearch(adminID, m_openGroups, m_requestedPOICount);
}

void PoiByCategorySearch::OnComplete(int32_t) {
    constexpr int32_t kMostPasses = 5;
    m_session.setPOILocResultList(m_places.Get());
    const bool isFirst = ++m_passes == 1;
    if (isFirst && !m_places) return Finish();

    const size_t openBefore = m_openGroups.count();
    if (m_places) groupingPOI();
    const bool hasAll = !m_places || m_places->GetCount() < m_requestedPOICount;
    const bool isStuck = !isFirst && m_openGroups.count() == openBefore;
    if (hasAll || isStuck || m_passes == kMostPasses) m_openGroups.reset();

    if (isFirst) m_report.CallBackStart(SearchReport::kGroupsFollow);
    CallBackPOILocationResults();
    if (m_openGroups.any()) BRIDGE_LOG("isPOICategorySearch[i] && (!isPOICategoryReturn[i])");
    BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!!!!!searchManager->POILocStateMachine %d", m_openGroups.any() ? m_passes + 1 : -1);
    m_openGroups.any() ? Continue() : Finish();
}

void PoiByCategorySearch::groupingPOI() {
    constexpr int32_t kMostInGroup = 10;
    const int32_t wanted = std::min(m_request.maxCount, kMostInGroup);
    BRIDGE_LOG("!!!groupingPOI() : total landmark count %d", m_places->GetCount());

    // A pass finds again what the one before has found of a group, unless that is crowded out now.
    decltype(m_groupLandmarks) found;
    int32_t number = 0;
    for (const ILandmark& place : *m_places) {
        BRIDGE_LOG("processing landmark #%d", number++);
        const int32_t group = m_session.GetCategories().GetPOICategory(place).group;
        if (group < 0 || group >= PoiCategories::kGroupCount || !m_openGroups[group]) continue;
        if (std::ssize(found[group]) < wanted) found[group].emplace_back(ProduceValue<ILandmark>())->Assign(place);
    }
    for (int32_t group = 0; group < PoiCategories::kGroupCount; ++group) {
        if (std::ssize(found[group]) == wanted) m_openGroups.reset(group);
        if (found[group].size() >= m_groupLandmarks[group].size()) m_groupLandmarks[group] = std::move(found[group]);
    }
}

void PoiByCategorySearch::CallBackPOILocationResults() {
    for (int32_t group = 0; group < PoiCategories::kGroupCount; ++group) {
        if (!m_wantedGroups[group] || m_openGroups[group]) continue;
        const auto places = std::exchange(m_groupLandmarks[group], {});
        const auto count = static_cast<int32_t>(places.size());
        BRIDGE_LOG("!!!!!!CallBackPOILocationResults: category id %d, landmarkcount %d", group, count);
        if (count == 0) continue;
        const int32_t groupId = TCategoryCode::Make(TCategoryCode::Poi, group);
        m_report.StartCategoryGroup(count, groupId);
        for (int32_t i = 0; i < count; ++i) m_report.CallBackOnePOI(*places[i], SearchReport::EPlaceKind::Poi, i);
        m_report.EndCategoryGroup(groupId);
    }
}

// --- By sub-area

int32_t PoiByAdminSearch::POILocationSearchConti(int32_t adminID) {
    if (m_hasStack) return SearchNextArea();
    BRIDGE_LOG("POI_ADMINAREA_GROUPING == g_groupingType && 0 == AdminLocStateMachine");
    m_report.CallBackStart(SearchReport::kGroupsFollow);
    return checkCancel() ? kAccepted : POIKeywordSearchAdmin(adminID);
}

int32_t PoiByAdminSearch::SearchNextArea() {
    if (m_adminStack.empty()) {
        BRIDGE_LOG("stack is empty");
        Finish();
        return kAccepted;
    }
    const int32_t area = m_adminStack.back();
    m_adminStack.pop_back();
    BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!!!!!!!%d", static_cast<int>(m_adminStack.size()));
    switch (m_request.returnType) {
        case TSearchRequest::LS_RETURN_TYPE_SUBADMIN:
            BRIDGE_LOG("POI_ADMINAREA_GROUPING == g_groupingType && LS_RETURN_TYPE_SUBADMIN == g_returnType");
            return POIKeywordSearchAdmin(area);
        case TSearchRequest::LS_RETURN_TYPE_NORMAL:
            BRIDGE_LOG("POI_ADMINAREA_GROUPING == g_groupingType && LS_RETURN_TYPE_NORMAL == g_returnType");
            return POIKeywordSearch(area, m_wantedGroups, m_request.maxCount);
        default:
            BRIDGE_LOG(
                "POI_ADMINAREA_GROUPING == g_groupingType && LS_RETURN_TYPE_NORMAL != g_returnType && "
                "LS_RETURN_TYPE_SUBADMIN != g_returnType");
            Finish();
            return kFailed;
    }
}

void PoiByAdminSearch::OnComplete(int32_t) {
    m_session.setPOILocResultList(m_places.Get());
    if (m_listsAreas) BRIDGE_LOG("POIAdminProgressListener complete");
    if (!m_hasStack) {
        FillAdminStack();
        return Continue();
    }
    m_listsAreas ? CallBackLocAdminResults() : CallBackPOIbyAdminResults();
    m_adminStack.empty() ? Finish() : Continue();
}

void PoiByAdminSearch::FillAdminStack() {
    constexpr int32_t kMostAreas = 200;
    while (m_within->GetCount() > kMostAreas) m_within->Remove(m_within->GetCount() - 1);
    const auto indices =
        m_session.GetPool().addList2AdminPool(*m_within, m_searchedArea, AdminCacheManager::EParents::Root);
    if (indices) m_adminStack = *indices;
    m_hasStack = true;
}

void PoiByAdminSearch::CallBackPOIbyAdminResults() {
    if (!m_places) return;
    // Java has heard this in the first pass, and expects it once more.
    if (!std::exchange(m_hasReportedPlaces, true)) m_report.CallBackStart(SearchReport::kGroupsFollow);
    BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!!!!!searchManager->g_adminStackIndex %d", static_cast<int>(m_adminStack.size()));
    const int32_t count = m_places->GetCount();
    BRIDGE_LOG("!!!grouping found %d landmarks", count);
    m_report.StartAdminGroup(count, m_searchedArea);
    m_report.CallBackPOIs(*m_places);
    m_report.EndAdminGroup(count, m_searchedArea);
}
