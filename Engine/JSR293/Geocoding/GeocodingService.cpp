/*
 * Turns each API call into one search object and hands it to the queue of the client's server. The
 * calls share a path: check the arguments, fill a local set of preferences, choose device or
 * server, build the search, give it its listener and lists, and state the request last. Only a
 * search that accepts its request is queued; otherwise its own result code goes back to the
 * caller. The steps and the form fields share one set-up for guided searches, and the form fields
 * add what is special to them through a callable.
 */
#include "Engine/JSR293/Geocoding/GeocodingService.h"

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/JSR293/Geocoding/AddressSearchObj.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Platform/Core/Log.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

namespace FormFields {
// The common part of the forms for city, street, house number and crossing. These masks go to the
// search as they stand; SearchField does not send them through AdjustScenarioMasks.
constexpr uint16_t kAnyPlace = TSearchInput::AddressMode | TSearchInput::PlacesWithoutText | TSearchInput::AllNames;
// Not built on kAnyPlace, as a country is an area: its text is matched against areas, and
// SearchCountry collects admin areas instead of landmarks.
constexpr uint16_t kCountry = TSearchInput::AddressMode | TSearchInput::TextForAreas;
constexpr uint16_t kCity = kAnyPlace | TSearchInput::TextForPlaces | TSearchInput::AddressPlaces;
// Differs from kCity in the last flag only, so a change to what both share belongs in both.
constexpr uint16_t kStreet = kAnyPlace | TSearchInput::TextForPlaces | TSearchInput::AddressStreets;
// Has no TextForPlaces, unlike kCrossing, though both start from the landmark of a street and both
// include SubAreas.
constexpr uint16_t kHouseNumber = kAnyPlace | TSearchInput::SubAreas | TSearchInput::HouseNumbers;
constexpr uint16_t kCrossing =
    kAnyPlace | TSearchInput::TextForPlaces | TSearchInput::SubAreas | TSearchInput::Crossings;
}  // namespace FormFields

// Serves landmark and area lists alike. The pointer comes by value, so the caller keeps its list
// object and loses only the entries.
template <class Item>
void EmptyList(IList<Item>* list) {
    // Callers may have no list yet, and a null one is then left for the search to deal with.
    if (list) list->Clear();
}

// An empty string counts as a missing field; the content is not looked at.
bool HasField(const IAddressInfo& address, int32_t field) {
    return address.GetField(field).GetLength() > 0;
}

}  // namespace

// --- CGeocodingService

CLandmarkStoreMgr& CGeocodingService::GetStores() const {
    return m_client.GetLandmarkStoreMgr();
}

// In this order the listener can cancel it at once, and hears of no start that will have no end.
EApiResult CGeocodingService::Queue(std::unique_ptr<CSearchCommand> search) {
    // Taken before the pointer is moved away, because Announce needs the object when the server
    // already owns it.
    CSearchCommand& queued = *search;
    if (!m_client.GetServer().QueueCommand(std::move(search))) return KOutOfMemory;
    queued.Announce();
    return KNoError;
}

// --- What all operations need

bool CAPISearchImpl::CreateMyPreferences(CSearchPreferencesImpl& own, const ISearchPreferences* given) const {
    // Given preferences replace all of the defaults below; the two are not merged. A failed copy
    // gives false, which most callers report as KOutOfMemory.
    if (given) {
        return Z48_LOG_UNLESS(own.Take(*given) == KNoError,
                              "CAPISearchImpl::CreateMyPreferences - failed to copy category selection!");
    }
    // Defaults for a caller without preferences: the origin as position, places wanted, and the
    // map's own points of interest as the one store added. The origin is only a filler: SearchText
    // removes it again, and SearchAround is given its position separately.
    const CCoordinatesImpl origin(0, 0);
    own.SetPosition(&origin);
    own.findsPlaces = true;
    return own.GetStoreSelection().AddStore(StoreId::kMapPois) == KNoError;
}

// The server is chosen only when the engine is online and the search is not bound to the device;
// the other three combinations give the device. The connection is looked at now, before the search
// is queued. The reference points to a member of the service and is good for as long as that
// lives.
const ISearchSite& CAPISearchImpl::ChooseSite(bool onlyOnDevice) const {
    const bool isOnline = m_service.GetEngine().IsOnline();
    return isOnline && !onlyOnDevice ? m_service.GetServer() : m_service.GetDevice();
}

// Names no search, so it cannot be narrowed to a single one: it asks the client's server to cancel
// its queued requests.
void CAPISearchImpl::Cancel() {
    m_service.GetClient().GetServer().CancelQueuedRequests();
}

// --- Searches in one go

EApiResult CAPISearchImpl::FreeTextSearch(ILandmarkList& results, IProgressListener* listener, const IString& keyword,
                                          const IGeographicArea* area, const ISearchPreferences* preferences,
                                          TCommandPriority priority) {
    // Both forms of the call differ only in what the target is made from: the list itself here,
    // the caller's pointer to a list in the other.
    return CatchOutOfMemory([&] { return SearchText(results, {listener, preferences, priority}, keyword, area); });
}

EApiResult CAPISearchImpl::FreeTextSearch(ILandmarkList*& results, IProgressListener* listener, const IString& keyword,
                                          const IGeographicArea* area, const ISearchPreferences* preferences,
                                          TCommandPriority priority) {
    return CatchOutOfMemory([&] { return SearchText(results, {listener, preferences, priority}, keyword, area); });
}

// Needs to know where to search, either from an area or from a valid position in the preferences.
// The request comes last, when the search already has its preferences, area, listener and list.
EApiResult CAPISearchImpl::SearchText(const TLandmarkTarget& target, const TCaller& caller, const IString& keyword,
                                      const IGeographicArea* area) {
    // With no area, null preferences are refused, and so are preferences whose position is
    // invalid. One of the two sources is enough, so an area with an invalid position passes.
    if (!area && !(caller.preferences && caller.preferences->GetPosition().IsValid())) return KBadArgument;
    CSearchPreferencesImpl own(&m_service.GetStores());
    if (!CreateMyPreferences(own, caller.preferences)) return KOutOfMemory;
    // The check above guarantees an area here. Without this line the origin set by
    // CreateMyPreferences would stay as the position of the search.
    if (!caller.preferences) own.SetPosition(nullptr);  // the area tells where

    const ISearchSite& site = ChooseSite(own.onlyOnDevice);
    auto search = std::make_unique<CAtomicSearchObj>(m_service, site, caller.priority);
    if (!search->SetPreferences(own)) return KOutOfMemory;
    // The area may be null here, when the position of the preferences tells where to search.
    if (!search->SetSearchArea(area)) return KFailed;
    search->SetListener(caller.listener);
    search->SetResultList(target);
    // A refused request is never queued: the search is destroyed on return, after its result has
    // been read.
    return search->SearchText(keyword) ? m_service.Queue(std::move(search)) : search->GetResult();
}

EApiResult CAPISearchImpl::SearchAround(ILandmarkList& results, IProgressListener* listener,
                                        const ICoordinates& position, const ISearchPreferences* preferences,
                                        TCommandPriority priority) {
    return CatchOutOfMemory([&] { return SearchAround(results, {listener, preferences, priority}, position); });
}

EApiResult CAPISearchImpl::SearchAround(ILandmarkList*& results, IProgressListener* listener,
                                        const ICoordinates& position, const ISearchPreferences* preferences,
                                        TCommandPriority priority) {
    return CatchOutOfMemory([&] { return SearchAround(results, {listener, preferences, priority}, position); });
}

// This one and that of an address go to the server whenever it is there, whatever the preferences say.
EApiResult CAPISearchImpl::SearchAround(const TLandmarkTarget& target, const TCaller& caller,
                                        const ICoordinates& position) {
    // The preferences still matter for what is searched, while the place comes from the separate
    // position argument.
    CSearchPreferencesImpl own(&m_service.GetStores());
    if (!CreateMyPreferences(own, caller.preferences)) return KOutOfMemory;
    auto search = std::make_unique<CAtomicSearchObj>(m_service, ChooseSite(false), caller.priority);
    if (!search->SetPreferences(own)) return KOutOfMemory;
    search->SetListener(caller.listener);
    search->SetResultList(target);
    return search->SearchAroundPoint(position) ? m_service.Queue(std::move(search)) : search->GetResult();
}

EApiResult CAPISearchImpl::SearchAlongRoute(ILandmarkList& results, IProgressListener* listener, const IRoute& route,
                                            const IString* keyword, const ISearchPreferences& preferences,
                                            TCommandPriority priority) {
    // The preferences are a reference here, so the defaults of CreateMyPreferences are not used
    // for searches along a route.
    return CatchOutOfMemory([&] {
        return SearchAlongRoute(results, {listener, &preferences, priority}, route, keyword);
    });
}

EApiResult CAPISearchImpl::SearchAlongRoute(ILandmarkList*& results, IProgressListener* listener, const IRoute& route,
                                            const IString* keyword, const ISearchPreferences& preferences,
                                            TCommandPriority priority) {
    return CatchOutOfMemory([&] {
        return SearchAlongRoute(results, {listener, &preferences, priority}, route, keyword);
    });
}

// Prefers the device when it already has the tiles along the route, even if the server could be
// reached.
EApiResult CAPISearchImpl::SearchAlongRoute(const TLandmarkTarget& target, const TCaller& caller, const IRoute& route,
                                            const IString* keyword) {
    const TRouteId routeId = CRouteImpl::From(route).GetRouteId();
    // Has to come first: it also makes sure that there is a navigation service, which is
    // dereferenced below without another check. The condition relies on KNoError being zero.
    if (const EApiResult code = CheckRouteValidity(routeId)) return code;
    CSearchPreferencesImpl own(&m_service.GetStores());
    if (!CreateMyPreferences(own, caller.preferences)) return KOutOfMemory;

    const CNavigationService& navigation = *m_service.GetClient().GetNavigationService(false);
    // The tiles are asked for only if the server would be chosen. For example, online and not
    // bound to the device, available tiles make this true and ChooseSite(true) gives the device;
    // missing tiles make it false and ChooseSite(false) gives the server.
    const bool isLeftToDevice = !ChooseSite(own.onlyOnDevice).IsForServer() || navigation.RouteTilesAvailable(routeId);
    const ISearchSite& site = ChooseSite(isLeftToDevice);
    auto search = std::make_unique<CAtomicSearchObj>(m_service, site, caller.priority);
    if (!search->SetPreferences(own)) return KOutOfMemory;
    search->SetListener(caller.listener);
    search->SetResultList(target);
    // A null keyword is allowed and becomes an empty text.
    if (!search->SearchAlongRoute(route, keyword ? *keyword : NoText())) return search->GetResult();
    return m_service.Queue(std::move(search));
}

// Tells two failures apart: KBadArgument for a route that cannot be found, KNotAllowed for one
// that is known but not ready.
EApiResult CAPISearchImpl::CheckRouteValidity(uint32_t routeId) const {
    const CNavigationService* const navigation = m_service.GetClient().GetNavigationService(false);
    // Without a navigation service there can be no route, so that case is answered like an unknown
    // id.
    if (!navigation || !navigation->GetRoutes().Find(routeId)) {
        Z48_LOG(Error, "CAPISearchImpl::SearchAlongRoute - route is not available (nRouteIndex:%d)", routeId);
        return KBadArgument;
    }
    if (navigation->IsRouteReady(routeId, false)) return KNoError;
    Z48_LOG(Error, "CAPISearchImpl::SearchAlongRoute - route is not valid (nRouteIndex:%d)", routeId);
    return KNotAllowed;
}

EApiResult CAPISearchImpl::SearchAddress(ILandmarkList& results, IProgressListener* listener,
                                         const IAddressInfo& address, const IGeographicArea* area,
                                         const ISearchPreferences* preferences, TCommandPriority priority) {
    if (!HasField(address, IAddressInfo::City) || !HasField(address, IAddressInfo::Street)) return KBadArgument;
    return CatchOutOfMemory([&] { return SearchAddress(results, {listener, preferences, priority}, address, area); });
}

EApiResult CAPISearchImpl::SearchAddress(ILandmarkList*& results, IProgressListener* listener,
                                         const IAddressInfo& address, const IGeographicArea* area,
                                         const ISearchPreferences* preferences, TCommandPriority priority) {
    if (!HasField(address, IAddressInfo::City) && !HasField(address, IAddressInfo::Street)) return KBadArgument;
    return CatchOutOfMemory([&] { return SearchAddress(results, {listener, preferences, priority}, address, area); });
}

EApiResult CAPISearchImpl::SearchAddress(const TLandmarkTarget& target, const TCaller& caller,
                                         const IAddressInfo& address, const IGeographicArea* area) {
    // Either form of the country will do. A city and a street with neither of them are refused,
    // since this check comes on top of those of the two public forms.
    if (!HasField(address, IAddressInfo::Country) && !HasField(address, IAddressInfo::CountryCode)) return KBadArgument;
    CSearchPreferencesImpl own(&m_service.GetStores());
    if (!CreateMyPreferences(own, caller.preferences)) return KOutOfMemory;
    const CCoordinatesImpl origin(0, 0);
    // Replaces the position even when the caller's preferences had one, so that position has no
    // influence on an address search.
    own.SetPosition(&origin);

    auto search = std::make_unique<CAddressSearchObj>(m_service, ChooseSite(false), caller.priority);
    if (!search->SetPreferences(own)) return KOutOfMemory;
    // An area that is not accepted counts as a bad argument here, while the text search answers
    // KFailed.
    if (!search->SetSearchArea(area)) return KBadArgument;
    search->SetListener(caller.listener);
    search->SetResultList(target);
    // Gives no answer to check, so the search is queued in any case and a failure to resolve the
    // address can only show later.
    search->ResolveAddress(address);
    return m_service.Queue(std::move(search));
}

// --- Steps

EApiResult CAPISearchImpl::InitializeGenericGuidedSearchParameters(std::unique_ptr<CGuidedSearchObj>& search,
                                                                   const TCaller& caller) const {
    // Null preferences are no error, as CreateMyPreferences then sets defaults. What fails is the
    // copying of given ones or the adding of the default store.
    CSearchPreferencesImpl own(&m_service.GetStores());
    if (!CreateMyPreferences(own, caller.preferences)) {
        Z48_LOG(Error, "CAPISearchImpl::InitializeGenericGuidedSearchParameters - preferences parameter is NULL!");
        return KBadArgument;
    }
    // Lists, area and landmark are still missing after this; the caller sets them before it calls
    // Search.
    search.reset(new CGuidedSearchObj(m_service, ChooseSite(own.onlyOnDevice), caller.priority));
    if (!search->SetPreferences(own)) {
        Z48_LOG(Error,
                "CAPISearchImpl::InitializeGenericGuidedSearchParameters - could not create guided search object!");
        return KFailed;
    }
    search->SetListener(caller.listener);
    return KNoError;
}

// Reduces the scenario of the API to the flags that are passed on, and completes those that
// concern areas. AreaPaths alone, for example, comes out as AreaPaths with AddressAreas, AllNames,
// AddressPlaces and AddressMode.
uint16_t CAPISearchImpl::AdjustScenarioMasks(int32_t scenario) {
    constexpr int32_t kPassed = 0x18FB;
    constexpr int32_t kOfAreas = TSearchInput::AddressAreas | TSearchInput::AreaPaths;
    constexpr int32_t kImplied =
        TSearchInput::AddressAreas | TSearchInput::AllNames | TSearchInput::AddressPlaces | TSearchInput::AddressMode;
    // Unknown flags are only logged here. The search goes on without them, because the mask in the
    // return statement drops them.
    if (scenario & ~(kPassed | kOfAreas)) {
        Z48_LOG(Error,
                "CGeocodingService::AdjustScenarioMasks - there are new masks that are not handled, this may cause "
                "undesired search behavior!");
    }
    return static_cast<uint16_t>((scenario & (kPassed | kOfAreas)) | (scenario & kOfAreas ? kImplied : 0));
}

// One entry for two kinds of step. For house numbers the landmark list holds the street and later
// the results; otherwise the list of areas may hold the choice made so far. The scenario decides
// which lists the search fills.
EApiResult CAPISearchImpl::StepSearch(ILandmarkList*& landmarks, IAdminAreaList*& areas, IAdminAreaList*& within,
                                      IProgressListener* listener, const IString& keyword,
                                      const ISearchPreferences* preferences, int32_t scenario,
                                      TCommandPriority priority) {
    return CatchOutOfMemory([&] {
        std::unique_ptr<CGuidedSearchObj> search;
        if (const EApiResult code =
                InitializeGenericGuidedSearchParameters(search, {listener, preferences, priority})) {
            Z48_LOG(Error, "CAPISearchImpl::StepSearch - initializing generic guided search variables failed!");
            return code;
        }
        if (scenario & EHouseNumbers) {
            // The single entry is the starting point, so an empty list and one with two entries
            // are refused alike. The lists are still untouched at this point.
            if (!landmarks || landmarks->GetCount() != 1) return KBadArgument;
            search->SetLandmark(*landmarks->Get(0));
            search->SetResultList(landmarks);
        } else {
            // EAreas is compared as a whole value, AddressAreas as a flag among others. If either
            // holds, the areas go to their own list and no landmarks are collected; if not, areas
            // go to the list that also carried the choice.
            const bool isForAreas = scenario == EAreas || (scenario & TSearchInput::AddressAreas);
            search->SetAdminAreaList(isForAreas ? areas : within);
            if (!isForAreas) search->SetResultList(landmarks);
            // Only the first area limits the search. A null or empty list means that no area is
            // set.
            if (within && within->GetCount() > 0) search->SetAdminArea(*within->Get(0));
        }
        const CStringImpl text(keyword);  // it may be a name in one of the lists
        // Emptied only after the choice has been read from them. This happens before the request
        // is judged, so a refusal by Search leaves the caller with empty lists.
        EmptyList(within);
        EmptyList(landmarks);
        EmptyList(areas);
        // The tests above use the scenario as the caller gave it; only the search gets the
        // adjusted one.
        if (!search->Search(text, AdjustScenarioMasks(scenario))) return search->GetResult();
        return m_service.Queue(std::move(search));
    });
}

// Takes no preferences and sets none on the search; the caller only decides whether to stay on the
// device. The priority is fixed to normal.
EApiResult CAPISearchImpl::SearchAdminAreasAt(IAdminAreaList*& areas, const ICoordinates& position,
                                              IProgressListener* listener, bool onDevice) {
    if (!position.IsValid()) return KBadArgument;
    return CatchOutOfMemory([&] {
        auto search = std::make_unique<CGuidedSearchObj>(m_service, ChooseSite(onDevice), kNormalPriority);
        search->SetListener(listener);
        search->SetAdminAreaList(areas);
        if (!search->SearchAreaAtPoint(position)) return search->GetResult();
        // Emptied only once the request is accepted, so a refusal leaves the caller's list as it
        // was, unlike in StepSearch.
        EmptyList(areas);
        return m_service.Queue(std::move(search));
    });
}

EApiResult CAPISearchImpl::ProduceAdminArea(IAdminArea*& area) {
    return Make<CAdminAreaImpl>(area);
}

EApiResult CAPISearchImpl::ProduceAdminAreaList(IAdminAreaList*& areas) {
    return Make<CAdminAreaList>(areas);
}

// --- The fields of a form

template <class SetUp>
EApiResult CAPISearchImpl::SearchField(const TFormField& field, const void* results, const TCaller& caller,
                                       SetUp setUp) {
    // The pointer is only tested and logged, never followed, so a plain void pointer serves for
    // both types of list. An existing list is refused rather than emptied and used again.
    if (results) {
        Z48_LOG(Error, "CAPISearchImpl::%s - the provided list for search result has to be NULL! (instead of:%p)",
                field.operation, results);
        return KBadArgument;
    }
    return CatchOutOfMemory([&] {
        std::unique_ptr<CGuidedSearchObj> search;
        if (const EApiResult code = InitializeGenericGuidedSearchParameters(search, caller)) {
            Z48_LOG(Error, "CAPISearchImpl::%s - initializing generic guided search variables failed!",
                    field.operation);
            return code;
        }
        // Runs after the preferences and the listener are set and before Search, which must
        // already find its list and starting point.
        setUp(*search);
        return search->Search(field.text, field.scenario) ? m_service.Queue(std::move(search)) : search->GetResult();
    });
}

EApiResult CAPISearchImpl::SearchCountry(IAdminAreaList*& results, const IString& text, IProgressListener* listener,
                                         const ISearchPreferences* preferences) {
    // The list is passed twice: by value for the null check, and by reference inside the lambda,
    // so that the search gets the caller's own pointer variable.
    return SearchField({"SearchCountry", FormFields::kCountry, text}, results, {listener, preferences},
                       [&](CGuidedSearchObj& search) { search.SetAdminAreaList(results); });
}

EApiResult CAPISearchImpl::SearchCity(ILandmarkList*& results, const IAdminArea& country, const IString& text,
                                      IProgressListener* listener, const ISearchPreferences* preferences) {
    // The choice is an admin area here, not a landmark, so FromLandmark does not fit.
    const auto setUp = [&](CGuidedSearchObj& search) {
        search.SetAdminArea(country);
        search.SetResultList(results);
    };
    return SearchField({"SearchCity", FormFields::kCity, text}, results, {listener, preferences}, setUp);
}

namespace {

// Both parameters must stay references. The lambda then refers to the caller's objects and remains
// valid after this function returns; parameters taken by value would be gone by the time it is
// called.
auto FromLandmark(const ILandmark& chosen, ILandmarkList*& results) {
    return [&](CGuidedSearchObj& search) {
        search.SetLandmark(chosen);
        search.SetResultList(results);
    };
}

}  // namespace

EApiResult CAPISearchImpl::SearchStreet(ILandmarkList*& results, const ILandmark& city, const IString& text,
                                        IProgressListener* listener, const ISearchPreferences* preferences) {
    // The city is a landmark, such as one from the results of SearchCity.
    return SearchField({"SearchStreet", FormFields::kStreet, text}, results, {listener, preferences},
                       FromLandmark(city, results));
}

EApiResult CAPISearchImpl::SearchHouseNumber(ILandmarkList*& results, const ILandmark& street, const IString& text,
                                             IProgressListener* listener, const ISearchPreferences* preferences) {
    return SearchField({"SearchHouseNumber", FormFields::kHouseNumber, text}, results, {listener, preferences},
                       FromLandmark(street, results));
}

EApiResult CAPISearchImpl::SearchCrossing(ILandmarkList*& results, const ILandmark& street, const IString& text,
                                          IProgressListener* listener, const ISearchPreferences* preferences) {
    // Starts from a street just as SearchHouseNumber does; the scenario alone makes it look for
    // crossings.
    return SearchField({"SearchCrossing", FormFields::kCrossing, text}, results, {listener, preferences},
                       FromLandmark(street, results));
}
