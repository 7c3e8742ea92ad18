// Searches one installed map, on a thread of its own: for a text, step by step, around a point or along a route.
//
//     engine->Init(reader, strings, mapId, false);
//     engine->StartSearch(input, progress);
//     ... until !engine->IsBusy(); then GetError, GetHint, GetResults
//
// One thread owns it. The map stays open until the engine is gone. Several engines may search one map at once.
#pragma once

#include <memory>

#include "Platform/Core/Thread.h"
#include "SearchSys/src/Location/Nearby/RouteAhead.h"
#include "SearchSys/src/Location/SearchContext.h"

class CRoutingEngine;
struct TServerForm;

class CLocationEngine final : public z48PThread {
public:
    static constexpr uint32_t kNoMap = UINT32_MAX;
    static constexpr int32_t kAllCategories = -1;

    static std::unique_ptr<CLocationEngine> Create();
    ~CLocationEngine() override;

    // Without a map it only keeps results, those of the map server.
    bool Init(IReader* reader, IUIString* strings, uint32_t mapId, bool noMap);
    // Which points of interest the searches around a point and along a route list; none to begin with.
    bool SetCategoryFilter(int32_t category, bool wanted);
    // Its route is copied when a search along it starts.
    void SetRoutingObject(CRoutingEngine* routing) { m_routing = routing; }

    // False without a map, while a search runs, or when there is no thread to be had. The progress may be null; the
    // search's thread tells it, and is busy until a moment after NotifyComplete.
    bool StartSearch(const TSearchInput& input, IProgress* progress);
    // Waits for the thread, which needs the scene's lock: the caller doesn't hold that.
    void Cancel();
    bool IsBusy() const { return m_status.bBusy; }
    TAlgErrors GetError() const { return m_status.nError; }
    TAlgErrors GetHint() const { return m_status.nHint; }

    // The results of the map server, in place of those that it has. Save writes its own as the server would.
    bool Load(z48PStream& stream);
    bool Save(z48PStream& stream, const TServerForm& form);
    // Of a search at the server that has come to nothing.
    void SetFailure(TAlgErrors error);

    // The rest while it is not busy.
    CSearchResults& GetResults() { return m_results; }
    void Reset() { m_results.Clear(); }
    // Where a result lies that is on a link; see CResultPlace.
    bool ComputeLocationInfo(vec2i& position, const TLocationData& item, bool storedPositions) const;

private:
    CLocationEngine() = default;

    void TakeRequest(const TSearchInput& input);
    void WaitForThread();

    void Run() override { Execute(); }
    void OnExit() override;
    void Execute();
    void CompleteRequest();
    void LogRequest() const;
    void Search();
    void SearchAroundPoint(CSearchContext& context);
    void SearchStep(CSearchContext& context);

    C3DFile* m_map = nullptr;  // counted by its class
    TPoiFilter::TCategories m_categories{};
    CRoutingEngine* m_routing = nullptr;
    CSearchPatterns m_patterns;

    TSearchInput m_input;
    TRouteAhead m_route;
    IProgress* m_progress = nullptr;
    bool m_hasSearched = false;
    TSearchStatus m_status;
    CSearchResults m_results{this};
};
