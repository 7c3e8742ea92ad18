/*
 * Turns each of Java's commands into a kind of SearchCommand and passes it to Run, which either
 * continues the waiting command or ends the last one and begins another. The manager keeps the
 * last command even when it is over, so being idle means having none or a finished one. The
 * indexes of recent searches and saved places are open for as long as the manager lives.
 */
#include "native/Search/SearchManager.h"

#include "Engine/Api/OnlineServices.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Search/Kinds/AddressSearches.h"
#include "native/Search/Kinds/FreeTextSearch.h"
#include "native/Search/Kinds/NearbySearch.h"
#include "native/Search/Kinds/PoiSearches.h"

using namespace z48Api;

SearchManager::SearchManager(JNIEngine& engine) : m_session(engine) {
    BRIDGE_LOG("SearchManager start ############");
    OpenLocalIndexes();
}

SearchManager::~SearchManager() {
    CloseLocalIndexes();
}

template <class Kind, class... Arguments>
int32_t SearchManager::Run(TSearchRequest request, Arguments&&... arguments) {
    // Done before the comparison: a request with -1 is stored with 0, and its next pass must be
    // found equal to that.
    request.maxCount = std::max(request.maxCount, 0);
    // This copy keeps the old command alive while its callbacks may lead Java to replace
    // m_current.
    const std::shared_ptr<SearchCommand> last = m_current;
    // A waiting command goes on only for the same kind and an equal request, position aside. With
    // no last command the cast gives null and a new one begins.
    if (dynamic_cast<Kind*>(last.get()) && last->IsContinuedBy(request)) return last->RunPass(request.position);

    if (last) last->GiveWay();
    // What Java has begun as it heard that end is the later wish.
    if (!IsSearchIdle()) return SearchCommand::kFailed;
    const auto next = std::make_shared<Kind>(m_session, request, arguments...);
    // Stored before the first pass, so that a cancel or a new command from one of its callbacks
    // finds it.
    m_current = next;
    return next->RunPass(request.position);
}

int32_t SearchManager::FreeTextSearch(const TSearchRequest& request) {
    return Run<OneLineSearch>(request);
}

int32_t SearchManager::LocationAddressSearch(const TSearchRequest& request) {
    constexpr int32_t kStreetsThemselves = 1;
    // For streets the return level decides as well: 1 gives the streets, any other value their
    // areas. Match types without a case of their own search for areas.
    switch (request.matchType) {
        case TSearchRequest::AS_RESULT_TYPE_STREET:
            return request.returnLevel == kStreetsThemselves ? Run<StreetSearch>(request)
                                                             : Run<StreetAreaSearch>(request);
        case TSearchRequest::AS_RESULT_TYPE_ZIPCODE:
            return Run<ZipCodeSearch>(request);
        case TSearchRequest::AS_RESULT_TYPE_CITY:
            return Run<CityMergeSearch>(request);
        default:
            return Run<AdminSearch>(request);
    }
}

int32_t SearchManager::LocationHouseNoSearch(const TSearchRequest& request) {
    return Run<HouseNumberSearch>(request);
}

int32_t SearchManager::ReverseGeoCode(const TSearchRequest& request) {
    return Run<ReverseGeoCodeSearch>(request);
}

int32_t SearchManager::ReverseGeoCodeInTwoSteps(const TSearchRequest& request) {
    return Run<TwoStepReverseSearch>(request);
}

int32_t SearchManager::POILocationSearch(const TSearchRequest& request) {
    // The source is tested before the grouping, so a request for recent searches runs RecentSearch
    // even if it asks for groups by category.
    if (request.BeginsWithSource(TCategoryCode::Recent)) return Run<RecentSearch>(request);
    if (request.BeginsWithSource(TCategoryCode::Wendmark)) return Run<WendmarkSearch>(request);
    switch (request.groupingType) {
        case TSearchRequest::POI_CATEGORY_GROUPING:
            return Run<PoiByCategorySearch>(request);
        case TSearchRequest::POI_ADMINAREA_GROUPING:
            return Run<PoiByAdminSearch>(request);
        default:
            return Run<UngroupedPoiSearch>(request);
    }
}

int32_t SearchManager::NearbySearch(const TSearchRequest& request) {
    return Run<NearbyPlacesSearch>(request);
}

int32_t SearchManager::adminEnum(int32_t adminID, bool isOnBoardOnly) {
    TSearchRequest request;
    // Java gives no position here. The session's last one is used, because RunPass writes the
    // request's position back into the session.
    request.position = m_session.GetPosition();
    request.adminID = adminID;
    request.isOnBoardOnly = isOnBoardOnly;
    return Run<AdminEnumSearch>(request);
}

int32_t SearchManager::GetCurrentAdmin(const TSearchRequest& request) {
    return Run<CurrentAdminSearch>(request);
}

int32_t SearchManager::StepSearch(const IString& keyword, int32_t index) {
    TSearchRequest request;
    request.position = m_session.GetPosition();
    request.keyword = TString(keyword);
    // m_stepPath is declared before m_current and is therefore destroyed after it, so the path
    // outlives the command that the manager holds.
    return Run<GenericStepSearch>(request, m_stepPath, index);
}

void SearchManager::cancel() {
    if (IsSearchIdle()) {
        BRIDGE_LOG("SearchManager:: invaild cancel");
    } else {
        m_current->Cancel();
    }
}

void SearchManager::resetSearchVariable() {
    // A search that the engine is still running is left alone.
    if (m_current && m_current->IsWaiting()) m_current->Abandon();
}

int32_t SearchManager::getMapCoverge(TSearchPosition position) {
    // An invalid position also drops a waiting search, and the coverage is still asked for.
    if (!position.IsValid()) resetSearchVariable();
    return m_session.getMapCoverge(position);
}

int32_t SearchManager::isOnBoardCountry(int64_t mapId, int64_t otherMapId) const {
    IOnlineServicesManager* services = m_session.GetEngine().GetServicesManager().GetOnlineServicesManager();
    const IExtrasList* maps = services ? services->GetService(ERoadMap, true) : nullptr;
    // Without the service or its list the answer is the same as for a map that was found.
    if (!maps) return MAP_OFF_LINE;
    BRIDGE_LOG("isOnBoardCountry::list->GetCount() %d", maps->GetCount());
    for (int32_t i = 0; i < maps->GetCount(); ++i) {
        const IExtrasItem* map = maps->GetAt(i);
        // A listed map counts only once its content is there. If ids 5 and 7 are asked for and
        // just 7 is available, the answer is MAP_OFF_LINE; if both are listed without content, it
        // is MAP_ON_LINE.
        if (!map || !map->IsContentAvailable()) {
            BRIDGE_LOG("isOnBoardCountry NULL == item || !item->IsCompleted()");
        } else if (map->GetId() == mapId || map->GetId() == otherMapId) {
            return MAP_OFF_LINE;
        }
    }
    return MAP_ON_LINE;
}

int32_t SearchManager::reBuildIndexTable(int32_t which) {
    BRIDGE_LOG("SearchManager::reBuildIndexTable(%d) [1 for recent, 2 for wendmark]", which);
    // Any number other than that of the saved places rebuilds the recent searches, so an unknown
    // one is not refused.
    RebuildLocalIndex(which == TCategoryCode::Wendmark ? TCategoryCode::Wendmark : TCategoryCode::Recent);
    return 1;
}
