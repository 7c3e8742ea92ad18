// The searches for points of interest by keyword inside an area: in one list, by category or by sub-area.
#pragma once

#include <array>
#include <vector>

#include "native/Search/SearchCommand.h"

// What they share. Without an area they search the country of the position, which may take a pass of its own.
class PoiSearch : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

protected:
    virtual int32_t POILocationSearchConti(int32_t adminID) = 0;

    // Into the places.
    int32_t POIKeywordSearch(int32_t adminID, PoiCategories::TGroups groups, int32_t maxResults);
    // The sub-areas that have such places.
    int32_t POIKeywordSearchAdmin(int32_t adminID);
    // Those sub-areas, as the group of the area that was searched.
    void CallBackLocAdminResults();
    int32_t GetLocAdminCount() const { return std::min(m_within->GetCount(), m_request.maxCount); }

    PoiCategories::TGroups m_wantedGroups;
    int32_t m_searchedArea = AdminCacheManager::kNone;  // in this pass
    bool m_listsAreas = false;                          // in this pass

private:
    int32_t Run() final;
    bool PreparePoiStep(int32_t adminID, PoiCategories::TGroups groups, int32_t maxResults);
};

// Also takes the groupings that don't exist, and fails.
class UngroupedPoiSearch final : public PoiSearch {
public:
    using PoiSearch::PoiSearch;

private:
    int32_t POILocationSearchConti(int32_t adminID) override;
    void OnComplete(int32_t code) override;
};

// The first few of each group of categories. Common groups crowd the rare ones out of the engine's list, so each
// further pass searches only the groups that are still short of places.
class PoiByCategorySearch final : public PoiSearch {
public:
    using PoiSearch::PoiSearch;

private:
    int32_t POILocationSearchConti(int32_t adminID) override;
    void OnComplete(int32_t code) override;
    void groupingPOI();
    void CallBackPOILocationResults();

    int32_t m_passes = 0;  // that have ended
    int32_t m_requestedPOICount = 0;
    PoiCategories::TGroups m_openGroups;
    // A group is emptied when it has been reported.
    std::array<std::vector<z48Api::CApiPtr<z48Api::ILandmark>>, PoiCategories::kGroupCount> m_groupLandmarks;
};

// The first pass finds the sub-areas that have such places; each further one reports one of them.
class PoiByAdminSearch final : public PoiSearch {
public:
    using PoiSearch::PoiSearch;

private:
    int32_t POILocationSearchConti(int32_t adminID) override;
    void OnComplete(int32_t code) override;
    int32_t SearchNextArea();
    void FillAdminStack();
    void CallBackPOIbyAdminResults();

    bool m_hasStack = false;
    std::vector<int32_t> m_adminStack;
    bool m_hasReportedPlaces = false;
};
