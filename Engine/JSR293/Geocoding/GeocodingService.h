// Where the searches of the API begin. Each operation checks what it is given, sets up a search object for the device
// or the map server, and queues it among the server's commands. Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/Search.h"
#include "Engine/JSR293/Geocoding/SearchSite.h"
#include "Engine/Utils/OffboardCommObserver.h"
#include "Platform/Core/Z48MemMgr.h"

// Names are enough here, since the header uses these types only through references and pointers.
// Code that builds a search and calls Queue needs the full type of the search.
class CEngine;
class CGeocodingService;
class CGuidedSearchObj;
class CJSRClient;
class CLandmarkStoreMgr;
class CSearchCommand;
struct TLandmarkTarget;

namespace z48ApiImpl {
class CSearchPreferencesImpl;
}

// One object answers for three interfaces. It keeps nothing between calls but the reference to its
// service; what belongs to a single search lives in the search object that is queued.
class CAPISearchImpl final : public z48Api::ISearchService, public z48Api::IStepSearch, public z48Api::IAddressSearch {
    using EApiResult = z48Api::EApiResult;
    using IAddressInfo = z48Api::IAddressInfo;
    using IAdminAreaList = z48Api::IAdminAreaList;
    using ICoordinates = z48Api::ICoordinates;
    using IGeographicArea = z48Api::IGeographicArea;
    using ILandmark = z48Api::ILandmark;
    using ILandmarkList = z48Api::ILandmarkList;
    using IProgressListener = z48Api::IProgressListener;
    using ISearchPreferences = z48Api::ISearchPreferences;
    using IString = z48Api::IString;
    using TCommandPriority = z48Api::TCommandPriority;

public:
    // Runs while the service itself is still being constructed, so it may store the reference but
    // must not call the service.
    explicit CAPISearchImpl(CGeocodingService& service) : m_service(service) {}

    // The scenario as the location engine is to get it.
    static uint16_t AdjustScenarioMasks(int32_t scenario);

    // ISearchService
    EApiResult FreeTextSearch(ILandmarkList& results, IProgressListener* listener, const IString& keyword,
                              const IGeographicArea* area, const ISearchPreferences* preferences,
                              TCommandPriority priority) override;
    EApiResult FreeTextSearch(ILandmarkList*& results, IProgressListener* listener, const IString& keyword,
                              const IGeographicArea* area, const ISearchPreferences* preferences,
                              TCommandPriority priority) override;
    // The position is an argument of its own, and the one in the preferences does not replace it.
    EApiResult SearchAround(ILandmarkList& results, IProgressListener* listener, const ICoordinates& position,
                            const ISearchPreferences* preferences, TCommandPriority priority) override;
    EApiResult SearchAround(ILandmarkList*& results, IProgressListener* listener, const ICoordinates& position,
                            const ISearchPreferences* preferences, TCommandPriority priority) override;
    // Preferences are required here, unlike in the other searches, while the keyword may be null.
    EApiResult SearchAlongRoute(ILandmarkList& results, IProgressListener* listener, const z48Api::IRoute& route,
                                const IString* keyword, const ISearchPreferences& preferences,
                                TCommandPriority priority) override;
    EApiResult SearchAlongRoute(ILandmarkList*& results, IProgressListener* listener, const z48Api::IRoute& route,
                                const IString* keyword, const ISearchPreferences& preferences,
                                TCommandPriority priority) override;
    EApiResult SearchAddress(ILandmarkList& results, IProgressListener* listener, const IAddressInfo& address,
                             const IGeographicArea* area, const ISearchPreferences* preferences,
                             TCommandPriority priority) override;
    EApiResult SearchAddress(ILandmarkList*& results, IProgressListener* listener, const IAddressInfo& address,
                             const IGeographicArea* area, const ISearchPreferences* preferences,
                             TCommandPriority priority) override;
    void Cancel() override;
    // Does nothing, because the object is a member of CGeocodingService and goes away with it. A
    // caller that releases it does not end its life.
    void Release() override {}

    // IStepSearch
    EApiResult StepSearch(ILandmarkList*& landmarks, IAdminAreaList*& areas, IAdminAreaList*& within,
                          IProgressListener* listener, const IString& keyword, const ISearchPreferences* preferences,
                          int32_t scenario, TCommandPriority priority) override;
    // The list is emptied only when the search accepts the position.
    EApiResult SearchAdminAreasAt(IAdminAreaList*& areas, const ICoordinates& position, IProgressListener* listener,
                                  bool onDevice) override;
    EApiResult ProduceAdminArea(z48Api::IAdminArea*& area) override;
    EApiResult ProduceAdminAreaList(IAdminAreaList*& areas) override;

    // IAddressSearch
    EApiResult SearchCountry(IAdminAreaList*& results, const IString& text, IProgressListener* listener,
                             const ISearchPreferences* preferences) override;
    // The fields build on each other: an area as country gives cities, a city's landmark gives
    // streets, and a street's landmark gives house numbers or crossings. The result pointer has to
    // be null on entry, otherwise the answer is KBadArgument.
    EApiResult SearchCity(ILandmarkList*& results, const z48Api::IAdminArea& country, const IString& text,
                          IProgressListener* listener, const ISearchPreferences* preferences) override;
    EApiResult SearchStreet(ILandmarkList*& results, const ILandmark& city, const IString& text,
                            IProgressListener* listener, const ISearchPreferences* preferences) override;
    EApiResult SearchHouseNumber(ILandmarkList*& results, const ILandmark& street, const IString& text,
                                 IProgressListener* listener, const ISearchPreferences* preferences) override;
    EApiResult SearchCrossing(ILandmarkList*& results, const ILandmark& street, const IString& text,
                              IProgressListener* listener, const ISearchPreferences* preferences) override;

private:
    // What each operation passes on unchanged. It is filled by position in braces, so the order of
    // the members matters. The preferences may be null, in which case defaults are used.
    struct TCaller {
        IProgressListener* listener;
        const ISearchPreferences* preferences;
        // The form fields have no priority argument and rely on this default.
        TCommandPriority priority = z48Api::kNormalPriority;
    };
    // Describes one field of the form for SearchField. The operation is its name for the log, and
    // the scenario goes to the search unaltered.
    struct TFormField {
        const char* operation;
        uint16_t scenario;
        // Only refers to the caller's text, so the struct must not be kept beyond the call.
        const IString& text;
    };

    // The two forms of an operation meet in these.
    EApiResult SearchText(const TLandmarkTarget& target, const TCaller& caller, const IString& keyword,
                          const IGeographicArea* area);
    EApiResult SearchAround(const TLandmarkTarget& target, const TCaller& caller, const ICoordinates& position);
    // Also chooses between device and server by whether the tiles of the route are available.
    EApiResult SearchAlongRoute(const TLandmarkTarget& target, const TCaller& caller, const z48Api::IRoute& route,
                                const IString* keyword);
    EApiResult SearchAddress(const TLandmarkTarget& target, const TCaller& caller, const IAddressInfo& address,
                             const IGeographicArea* area);
    // The step gets its choice and its list from the caller.
    template <class SetUp>
    EApiResult SearchField(const TFormField& field, const void* results, const TCaller& caller, SetUp setUp);

    // Fills own from the given preferences, or with defaults if there are none. After false, own
    // must not be used for a search.
    bool CreateMyPreferences(z48ApiImpl::CSearchPreferencesImpl& own, const ISearchPreferences* given) const;
    // Callers must go by the code and not by the pointer: after a failure the search can be null,
    // or an object without its listener.
    EApiResult InitializeGenericGuidedSearchParameters(std::unique_ptr<CGuidedSearchObj>& search,
                                                       const TCaller& caller) const;
    // Must succeed before the navigation service is used, as it covers the case that there is
    // none.
    EApiResult CheckRouteValidity(uint32_t routeId) const;
    const ISearchSite& ChooseSite(bool onlyOnDevice) const;

    // The owner of this object, which therefore outlives it.
    CGeocodingService& m_service;
};

// Owns the API's search, and is what its search objects know of the engine.
class CGeocodingService final : public z48PHeapObject {
public:
    // Sets only the two references; the other members are built from them by their initializers,
    // in the order of declaration.
    CGeocodingService(CJSRClient& client, CEngine& engine) : m_client(client), m_engine(engine) {}

    CAPISearchImpl& GetSearch() { return m_search; }
    CJSRClient& GetClient() const { return m_client; }
    CEngine& GetEngine() const { return m_engine; }
    // Defined in the source file, because CJSRClient is known here by name only.
    CLandmarkStoreMgr& GetStores() const;

    const ISearchSite& GetDevice() const { return m_device; }
    const ISearchSite& GetServer() const { return m_server; }
    // A search that knows what to search. Its listener hears of the start.
    z48Api::EApiResult Queue(std::unique_ptr<CSearchCommand> search);

private:
    CJSRClient& m_client;
    CEngine& m_engine;
    // Handed to the server site below, so it has to be declared before it.
    COffboardCommObserver m_transfers;
    // Both sites are made once and lent out as const references, so a choice of site copies
    // nothing.
    const COfflineSearchSite m_device{m_engine};
    const COnlineSearchSite m_server{m_engine, m_transfers};
    // Stays last: it receives the service while that is under construction, when all members above
    // are ready, and it is destroyed before them.
    CAPISearchImpl m_search{*this};
};
