// Searching addresses and places, on the device or at the map server.
//
// An operation answers KNoError when its search has started; the listener hears the end. Results go to a list of the
// caller. Operations that take a reference to a pointer make the list when that is null: the pointer itself must stay
// where it is until the search has ended. Preferences are copied; null takes the usual ones. A search that still
// runs when the engine ends is stopped without a word to its listener.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ISearchService {
public:
    virtual ~ISearchService() = default;

    // Places and addresses that match a keyword, within the area or around the position of the preferences.
    virtual EApiResult FreeTextSearch(ILandmarkList& results, IProgressListener* listener, const IString& keyword,
                                      const IGeographicArea* area, const ISearchPreferences* preferences,
                                      TCommandPriority priority) = 0;
    virtual EApiResult FreeTextSearch(ILandmarkList*& results, IProgressListener* listener, const IString& keyword,
                                      const IGeographicArea* area, const ISearchPreferences* preferences,
                                      TCommandPriority priority) = 0;

    virtual EApiResult SearchAround(ILandmarkList& results, IProgressListener* listener, const ICoordinates& position,
                                    const ISearchPreferences* preferences, TCommandPriority priority) = 0;
    virtual EApiResult SearchAround(ILandmarkList*& results, IProgressListener* listener, const ICoordinates& position,
                                    const ISearchPreferences* preferences, TCommandPriority priority) = 0;

    // The keyword may be null.
    virtual EApiResult SearchAlongRoute(ILandmarkList& results, IProgressListener* listener, const IRoute& route,
                                        const IString* keyword, const ISearchPreferences& preferences,
                                        TCommandPriority priority) = 0;
    virtual EApiResult SearchAlongRoute(ILandmarkList*& results, IProgressListener* listener, const IRoute& route,
                                        const IString* keyword, const ISearchPreferences& preferences,
                                        TCommandPriority priority) = 0;

    // The place of an address that names at least a country and a city or street; both for the first form. The area
    // may be null.
    virtual EApiResult SearchAddress(ILandmarkList& results, IProgressListener* listener, const IAddressInfo& address,
                                     const IGeographicArea* area, const ISearchPreferences* preferences,
                                     TCommandPriority priority) = 0;
    virtual EApiResult SearchAddress(ILandmarkList*& results, IProgressListener* listener, const IAddressInfo& address,
                                     const IGeographicArea* area, const ISearchPreferences* preferences,
                                     TCommandPriority priority) = 0;

    // Stops every search, whoever started it. Their listeners hear KCancelled at one of the next ticks.
    virtual void Cancel() = 0;

    // The engine keeps the service.
    virtual void Release() = 0;
};

// Finds an address step by step: a country, an area in it, a street, a house number.
class IStepSearch {
public:
    static constexpr int32_t kExtensionId = 20091112;

    // What a step looks for: a sum of these.
    enum EScenario : int32_t {
        EAreas = 1,  // alone: areas by keyword, into the first list of areas
        EKeyword = 2,
        ESubAreas = 16,  // alone: what lies in the given area, into the second list
        EStreets = 32,
        EHouseNumbers = 128,  // of the one street that the landmark list holds
        EAddressAtPosition = 2048,
        EPostcodes = 4096,
    };

    virtual ~IStepSearch() = default;

    // The first area of the second list is the one to search in; the list is emptied before results come.
    virtual EApiResult StepSearch(ILandmarkList*& landmarks, IAdminAreaList*& areas, IAdminAreaList*& within,
                                  IProgressListener* listener, const IString& keyword,
                                  const ISearchPreferences* preferences, int32_t scenario,
                                  TCommandPriority priority) = 0;
    // The areas in which the position lies, from the country down.
    virtual EApiResult SearchAdminAreasAt(IAdminAreaList*& areas, const ICoordinates& position,
                                          IProgressListener* listener, bool onDevice) = 0;
    virtual void Cancel() = 0;

    virtual EApiResult ProduceAdminArea(IAdminArea*& area) = 0;
    virtual EApiResult ProduceAdminAreaList(IAdminAreaList*& areas) = 0;
};

// The same for a form with one field after the other. Result pointers must be null.
class IAddressSearch {
public:
    virtual ~IAddressSearch() = default;
    virtual EApiResult SearchCountry(IAdminAreaList*& results, const IString& text, IProgressListener* listener,
                                     const ISearchPreferences* preferences) = 0;
    virtual EApiResult SearchCity(ILandmarkList*& results, const IAdminArea& country, const IString& text,
                                  IProgressListener* listener, const ISearchPreferences* preferences) = 0;
    virtual EApiResult SearchStreet(ILandmarkList*& results, const ILandmark& city, const IString& text,
                                    IProgressListener* listener, const ISearchPreferences* preferences) = 0;
    virtual EApiResult SearchHouseNumber(ILandmarkList*& results, const ILandmark& street, const IString& text,
                                         IProgressListener* listener, const ISearchPreferences* preferences) = 0;
    virtual EApiResult SearchCrossing(ILandmarkList*& results, const ILandmark& street, const IString& text,
                                      IProgressListener* listener, const ISearchPreferences* preferences) = 0;
    virtual void Cancel() = 0;

    // The engine keeps the service.
    virtual void Release() = 0;
};

}  // namespace z48Api
