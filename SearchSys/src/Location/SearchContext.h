// What every kind of search works with: the request, the map, and where its results and its outcome go. It lives for
// one search, on that search's thread.
//
// A search and its steps answer false when they have failed, and have then told why: `return context.Fail(error)`.
// Each keeps its buffers as members of its own, so that searches and routes on one map don't get in each other's way;
// std::bad_alloc may leave it, and ends the search as one without enough memory.
#pragma once

#include <atomic>

#include "Engine/MapRes/Data/MapLocationFiles.h"
#include "Platform/Core/Edition.h"
#include "SearchSys/inc/Common/AlgErrors.h"
#include "SearchSys/inc/Location/SearchInput.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Location/SearchProgress.h"
#include "SearchSys/src/Location/SearchResults.h"
#include "SearchSys/src/Location/Words/SearchPatterns.h"

// Any thread reads it.
struct TSearchStatus {
    std::atomic<int32_t> nResultState = -1;  // 0 when the search has run to its end
    std::atomic<bool> bCancel = false;
    std::atomic<bool> bBusy = false;
    std::atomic<TAlgErrors> nError = TAlgErrors::None;
    std::atomic<TAlgErrors> nHint = TAlgErrors::None;
};

class CSearchContext {
public:
    // No point of interest is searched for further away, in metres.
    static constexpr int32_t kMaxPoiDistance = 100000;
    // With so many points of interest the user is told that there are more.
    static constexpr int32_t kTooMany = 2000;

    // The map has a reader.
    CSearchContext(TSearchInput& request, TSearchStatus& outcome, CSearchResults& found, C3DFile& file,
                   CSearchPatterns& textPatterns, IProgress* sink);

    TSearchInput& input;
    TSearchStatus& status;
    CSearchResults& results;
    C3DFile& map;
    IReader& reader;
    IMapLocationFiles& files;
    CSearchPatterns& patterns;
    CSearchProgress progress;
    TCountryFilter country;  // that the text has named in a tag
    const z48Platform::TEdition& edition;

    // Answers false. A search that has been cancelled has failed for that reason, whatever it has run into since.
    bool Fail(TAlgErrors error);
    // False, with the error set, when the search has been cancelled.
    [[nodiscard]] bool GoesOn() {
        return !status.bCancel.load(std::memory_order_relaxed) || Fail(TAlgErrors::SearchCancelled);
    }
    bool IsInvalidInput() const { return status.nError == TAlgErrors::InvalidSearch; }
    // Whether anything has been found, and whether it was too much.
    void SetHint(bool hasFound);

    [[nodiscard]] bool AddItem(const TLocationData& item);
    // Lists the location files of a country, those nearest to the reference point first. Sets no error.
    [[nodiscard]] bool LoadFiles(int32_t countryId);
    [[nodiscard]] bool SelectFile(int32_t index);

    // What the search covers, map-relative and as far as it lies on the map. False, and empty, when the request has
    // neither a rectangle nor a reference point.
    bool GetSearchRect(recti& rect) const;
    // Whether that is a rectangle of which the location files that are listed don't hold all.
    bool IsOutsideLocationsArea() const;
    // From the reference point to an absolute place; INT32_MAX without one.
    int32_t GetDistanceM(const vec2i& place) const;
    // Lengths in the plane of CWGS84Utils are metres but for a factor of the map.
    int32_t ToMetres(int32_t length) const;
    int32_t FromMetres(int32_t metres) const;
};
