/*
 * Runs a search on one installed map. Start opens the map, sets up a location engine with the
 * category filter and lets it search on its own thread, which reports to m_progress while the
 * engine thread reads it. Each failure on the way goes through EndWith, which drops engine and map
 * and marks the search as finished. The engine must always go before the map, since its thread
 * reads from it.
 */
#include "Engine/ApiImpl/Search/OfflineMapLocationsSearchModel.h"

#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"

void COfflineSearchProgress::SetRange(int32_t total, int32_t step) {
    // Reset before the total changes, so that a reader who sees the new total no longer finds the
    // old position.
    m_current = 0;
    m_total = total;
    m_step = step;
}

void COfflineSearchProgress::NotifyProgress(int32_t value) {
    const int32_t gap = value - m_current;
    // Small steps are left out, but the last one always counts. With a total of 200, a step of 10
    // and the position at 50, 55 is ignored, 60 is taken, and so is 200 from 195.
    if (gap > 0 && (gap >= m_step || value == m_total)) m_current = value;
}

int32_t COfflineSearchProgress::GetPercent() const {
    // Read once, as the other thread may change it between the test and the division.
    const int32_t total = m_total;
    // In 64 bits, because a position above 21474836 times 100 would overflow an int32_t.
    return total < 1 ? 0 : static_cast<int32_t>(int64_t{m_current} * 100 / total);
}

// Scene and request are kept as references and have to outlive the model.
COfflineMapLocationsSearchModel::COfflineMapLocationsSearchModel(CSceneMgr& scene, const TSearchInput& request)
    : CMapLocationsSearchModel(scene.GetStringResources()), m_scene(scene), m_request(request), m_map(GetOpenMaps()) {
    GetOpenMaps().AddObserver(*this);
}

COfflineMapLocationsSearchModel::~COfflineMapLocationsSearchModel() {
    // The engine sits in the base class and would be destroyed only after m_progress, to which its
    // thread still writes. So it has to end here.
    ReleaseMap();
    GetOpenMaps().RemoveObserver(*this);
}

CQTMultiMapMgr& COfflineMapLocationsSearchModel::GetOpenMaps() const {
    return m_scene.GetMaps().GetOpenMaps();
}

void COfflineMapLocationsSearchModel::AsyncSearchAround(const vec2i&, ISearchListener*, const z48Api::IString*) {
    Z48_ASSERT_AS(!m_pRoutingObj, "NULL == m_pRoutingObj");
    Start();
}

void COfflineMapLocationsSearchModel::AsyncSearchText(const z48ApiImpl::CStringImpl&, ISearchListener*) {
    Start();
}

void COfflineMapLocationsSearchModel::Start() try {
    // On false, EndWith has already closed the search.
    if (!Initialize()) return;
    m_pLocationEngine->SetRoutingObject(m_pRoutingObj);
    if (!m_pLocationEngine->StartSearch(m_request, &m_progress)) EndWith(TAlgErrors::NoMemoryForSearch);
} catch (const std::bad_alloc&) {
    EndWith(TAlgErrors::NoMemoryForSearch);
}

// Where the device has no map nothing is found, and other searchables have their say. A map that it has and can't
// open is a failure.
bool COfflineMapLocationsSearchModel::Initialize() {
    if (m_request.deviceMapId == INT32_MAX) {
        Z48_LOG(Error, "COfflineMapLocationsSearchModel::Initialize - no offline map!");
        return EndWith(TAlgErrors::None);
    }
    const auto mapId = static_cast<uint32_t>(m_request.deviceMapId);
    if (!m_map.Open(mapId)) {
        Z48_LOG(Error, "COfflineMapLocationsSearchModel::Initialize - CreateMap failed(m_nCachedMapIdx=%d)", mapId);
        // An entry marked as present means the map is installed but would not open.
        const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
        const CInstalledMapsList::TMapEntry* const entry = maps.GetEntry(maps.FindMap(mapId));
        return EndWith(entry && entry->isPresent ? TAlgErrors::SearchFailed : TAlgErrors::None);
    }

    m_pLocationEngine = CLocationEngine::Create();
    if (!m_pLocationEngine->Init(GetOpenMaps().GetMap(mapId), &m_scene.GetStringResources(), mapId, false)) {
        Z48_LOG(Error, "COfflineMapLocationsSearchModel::Initialize - location engine object initialization failed");
        return EndWith(TAlgErrors::SearchFailed);
    }
    CopyCategoryFilter();
    return true;
}

void COfflineMapLocationsSearchModel::CopyCategoryFilter() {
    if (!m_request.poiCategories) return;
    for (int32_t category = 0; category < TLocationData::kCategories; ++category) {
        // One bit for each category, lowest first: category 13 is bit 5 of byte 1.
        const uint8_t bits = (*m_request.poiCategories)[static_cast<size_t>(category / 8)];
        m_pLocationEngine->SetCategoryFilter(category, bits >> category % 8 & 1);
    }
}

// The engine stays, and GetError goes on asking it; the error given here is not used.
void COfflineMapLocationsSearchModel::Cancel(TAlgErrors) {
    if (m_pLocationEngine) m_pLocationEngine->Cancel();
}

void COfflineMapLocationsSearchModel::ReleaseMap() {
    m_pLocationEngine.reset();  // waits for the thread, which reads the map
    m_map.Release();
}

bool COfflineMapLocationsSearchModel::EndWith(TAlgErrors error) {
    ReleaseMap();
    // Counts only now that the engine is gone, as GetError asks the engine while there is one.
    m_error = error;
    m_progress.NotifyComplete();
    return false;
}

void COfflineMapLocationsSearchModel::OnMapClosing(uint32_t mapId) {
    // A finished search is hit too while its engine exists: its results are dropped and it turns
    // into a failure.
    if (m_pLocationEngine && mapId == static_cast<uint32_t>(m_request.deviceMapId)) {
        EndWith(TAlgErrors::SearchFailed);
    }
}
