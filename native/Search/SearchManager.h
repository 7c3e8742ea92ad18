// Runs the searches that Java asks for, one at a time. Engine thread only.
//
// A command is the next pass of the search that waits for it, or else begins a new search, for which the one that is
// under way ends at once. Commands answer -1 when they fail, else 0 or 1; results come through the callbacks.
#pragma once

#include <cstdint>
#include <memory>

#include "native/Search/Kinds/GenericStepSearch.h"
#include "native/Search/SearchRequest.h"
#include "native/Search/SearchSession.h"

class SearchManager {
public:
    explicit SearchManager(JNIEngine& engine);
    ~SearchManager();

    int32_t FreeTextSearch(const TSearchRequest& request);
    // Areas of a level, streets or postcodes, by the match type.
    int32_t LocationAddressSearch(const TSearchRequest& request);
    int32_t LocationHouseNoSearch(const TSearchRequest& request);
    int32_t ReverseGeoCode(const TSearchRequest& request);
    int32_t ReverseGeoCodeInTwoSteps(const TSearchRequest& request);
    // Recent searches, saved places or points of interest, by the first category.
    int32_t POILocationSearch(const TSearchRequest& request);
    int32_t NearbySearch(const TSearchRequest& request);
    int32_t adminEnum(int32_t adminID, bool isOnBoardOnly);
    int32_t GetCurrentAdmin(const TSearchRequest& request);

    // Its results stay here.
    int32_t StepSearch(const z48Api::IString& keyword, int32_t index);
    const TStepPath& GetStepPath() const { return m_stepPath; }

    void cancel();
    // Forgets a search that waits for its next pass.
    void resetSearchVariable();

    // An EMapCoverage
    int32_t getMapCoverge(TSearchPosition position);
    // 0 when one of the two maps is on the device, or none can be; else 2.
    int32_t isOnBoardCountry(int64_t mapId, int64_t otherMapId) const;
    // 2 is the index of the saved places, all else that of the recent searches.
    int32_t reBuildIndexTable(int32_t which);

private:
    template <class Kind, class... Arguments>
    int32_t Run(TSearchRequest request, Arguments&&... arguments);
    bool IsSearchIdle() const { return !m_current || m_current->IsOver(); }

    TStepPath m_stepPath;
    SearchSession m_session;
    std::shared_ptr<SearchCommand> m_current;  // the last one, which may be over
};
