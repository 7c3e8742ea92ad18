// One search, from its request to the caller's list: over the maps, the cities of the world and the user's landmarks.
// CGuidedSearchObj is one that is a step towards an address.
#pragma once

#include <optional>

#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/ApiImpl/Search/Search.h"
#include "Engine/JSR293/Geocoding/SearchCommand.h"
#include "Engine/JSR293/Geocoding/SearchSelection.h"
#include "Engine/JSR293/Geocoding/SearchSite.h"

class CGoogleLocalSearch;
class CMapLocationsSearchModel;
class CWorldMapCitySearchModel;

class CAtomicSearchObj : public CSearchCommand, private ISearchOwner {
public:
    CAtomicSearchObj(CGeocodingService& host, const ISearchSite& site, z48Api::TCommandPriority priority);
    ~CAtomicSearchObj() override;

    bool SetPreferences(const z48ApiImpl::CSearchPreferencesImpl& preferences) override;

    // What to search. False while it runs, and for a request that makes no sense.

    // Around the position of the preferences, or the middle of the area. Without a text it lists what is there.
    bool SearchText(const z48Api::IString& text);
    bool SearchAlongRoute(const z48Api::IRoute& route, const z48Api::IString& text);
    // The places of the selected categories; without any, the address at the position.
    bool SearchAroundPoint(const z48Api::ICoordinates& position);
    // What was searched last.
    bool SearchAgain();

    void Announce() override;
    TQOfflineCommandStatus Start() override;
    TQOfflineCommandStatus Step() override;
    // Waits for the thread of the search.
    void Cancel() override;

    // What a step consists of. It is over when it is done, which it tells its listener.
    void Poll();
    bool IsDone();
    void OnComplete();

protected:
    struct TRequest {
        TSearchInput::EType type;
        uint32_t resultMask;
        uint16_t scenario = 0;
        z48PWTextRef text = u"";
        vec2i point = kNoPlace;
    };

    virtual int32_t GetResultCount() const;
    virtual bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark);
    virtual int32_t GetAdminAreaCount() const { return 0; }
    // False when memory runs out.
    [[nodiscard]] virtual bool DeliverResults() { return DeliverLandmarks(); }
    [[nodiscard]] bool DeliverLandmarks();

    bool IsRunning() const { return m_bRunning; }
    std::optional<vec2i> FindReferencePoint() const;
    static vec2i ToMapUnits(const z48Api::ICoordinates& position);
    void PrepareSearchInput(const TRequest& request);
    // It has ended before it began. Answers false.
    bool Fail(z48Api::EApiResult code);

    TSearchInput m_SearchInput;
    // Null until the start, and when nothing of the maps is wanted.
    std::unique_ptr<CMapLocationsSearchModel> m_pModel;

private:
    bool IsInSearchArea(const vec2i& point) const override;
    uint32_t GetResultMask() const;
    void BeginAtVehicle();

    z48Api::EApiResult Run();
    bool CreateSearchables();
    void AddWorldCities();
    void AddLocalSearch();
    void DeleteSearchables();
    bool IsTimedOut() const;
    void CancelWithError(TAlgErrors error);
    TAlgErrors GetLocalSearchError() const;
    z48Api::EApiResult GetOutcome() const;
    z48Api::EApiResult Deliver();

    CSearchSelection m_selection;
    z48ApiImpl::CRouteImpl m_route;  // to search along
    std::unique_ptr<CSearch> m_pSearch;
    std::unique_ptr<CWorldMapCitySearchModel> m_pWorldMapCitySearchModel;
    std::unique_ptr<CGoogleLocalSearch> m_localSearch;
    bool m_isAroundPoint = false;  // as the searchables are asked: otherwise for a text
    bool m_bRunning = false;       // from its queueing to its end
    bool m_bFinished = false;      // cancelled or cut off
    int64_t m_tStart = 0;
    int32_t m_nLastProgress = -1;
};
