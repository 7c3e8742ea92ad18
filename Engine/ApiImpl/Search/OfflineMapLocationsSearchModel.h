// Searches one installed map, on the thread of a location engine.
//
// It holds the map from its start until ReleaseMap or its own end. When the map is closed before that, the search is
// stopped and has failed. A search that can't begin is finished at once.
#pragma once

#include <atomic>

#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/QTMap/HeldMap.h"

class CSceneMgr;

// The search's thread tells, the engine thread looks now and then.
class COfflineSearchProgress final : public IProgress {
public:
    void NotifyStart() override { m_current = 0; }
    void SetRange(int32_t total, int32_t step) override;
    // It never goes back.
    void NotifyProgress(int32_t value) override;
    void NotifyComplete() override { m_isFinished = true; }

    int32_t GetPercent() const;
    bool IsFinished() const { return m_isFinished; }

private:
    std::atomic<int32_t> m_total = 0;
    std::atomic<int32_t> m_current = 0;
    int32_t m_step = 0;  // the search's own
    std::atomic<bool> m_isFinished = false;
};

class COfflineMapLocationsSearchModel final : public CMapLocationsSearchModel, private IMapObserver {
public:
    // The request holds all that is searched for: what the operations that start it are given is not looked at.
    COfflineMapLocationsSearchModel(CSceneMgr& scene, const TSearchInput& request);
    ~COfflineMapLocationsSearchModel() override;

    // For a search along its route, which is copied at the start.
    void SetRoutingObject(CRoutingEngine* routing) { m_pRoutingObj = routing; }

    void AsyncSearchAround(const vec2i&, ISearchListener*, const z48Api::IString*) override;
    void AsyncSearchText(const z48ApiImpl::CStringImpl&, ISearchListener*) override;
    // Waits for the thread.
    void Cancel(TAlgErrors) override;

    std::optional<int32_t> GetProgressPercent() const override { return m_progress.GetPercent(); }
    bool IsFinished() const override { return m_progress.IsFinished(); }
    bool IsResultReady() const override { return !m_pLocationEngine || !m_pLocationEngine->IsStarted(); }
    TAlgErrors GetError() const override { return m_pLocationEngine ? m_pLocationEngine->GetError() : m_error; }
    TAlgErrors GetHint() const override { return m_pLocationEngine ? m_pLocationEngine->GetHint() : TAlgErrors::Found; }
    void ReleaseMap() override;

private:
    CQTMultiMapMgr& GetOpenMaps() const;
    void Start();
    bool Initialize();
    void CopyCategoryFilter();
    // Without engine and map. Answers false.
    bool EndWith(TAlgErrors error);
    void OnMapClosing(uint32_t mapId) override;

    CSceneMgr& m_scene;
    const TSearchInput& m_request;
    CRoutingEngine* m_pRoutingObj = nullptr;
    CHeldMap m_map;
    COfflineSearchProgress m_progress;
    TAlgErrors m_error = TAlgErrors::None;  // while there is no engine to tell
};
