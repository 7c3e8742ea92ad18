/*
 * Keeps landmarks in a list in memory and searches it by walking from front to back. A search
 * notes only places in that list, and the result source looks the landmarks up there when they are
 * asked for. The last results go as soon as the next search begins.
 */
#include "Engine/JSR293/Landmarks/PrivateLandmarkStore.h"

#include <algorithm>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// The cast relies on the list keeping its items as CLandmarkImpl. A null stays null.
const CLandmarkImpl* GetListed(const CLandmarkList& list, int32_t index) {
    return static_cast<const CLandmarkImpl*>(list.Get(index));
}

}  // namespace

bool CLandmarkSelection::FillResult(int32_t index, CLandmarkImpl& landmark, uint32_t) {
    if (index < 0 || index >= GetCount()) return false;
    // The index counts the results, not the list: with places 2 and 5 found, index 1 gives the
    // landmark at place 5.
    const CLandmarkImpl* found = GetListed(m_list, m_indexes[static_cast<size_t>(index)]);
    if (found) landmark = *found;
    return found;
}

EApiResult CPrivateLandmarkStore::Open() {
    // The id is only looked up here, not taken, so it stays free for others until the store is
    // registered.
    m_id = m_manager.FindFreeStoreId(ILandmarkStoreManager::EPrivate);
    return m_id < 0 ? KOutOfMemory : KNoError;
}

// ---- Landmarks

const CLandmarkImpl* CPrivateLandmarkStore::GetAt(int32_t index) const {
    return GetListed(m_landmarks, index);
}

EApiResult CPrivateLandmarkStore::AddLandmark(ILandmark& landmark, int32_t categoryId) {
    return categoryId == kWholeStore ? m_landmarks.Add(landmark) : KNotSupported;
}

EApiResult CPrivateLandmarkStore::GetCount(int32_t& count, int32_t categoryId) {
    if (categoryId != kWholeStore) return KNotSupported;
    count = m_landmarks.GetCount();
    return KNoError;
}

EApiResult CPrivateLandmarkStore::FillLandmarks(ILandmarkList& landmarks, int32_t categoryId) {
    if (categoryId != kWholeStore) return KNotAllowed;
    for (const ILandmark& landmark : m_landmarks) {
        if (const EApiResult code = landmarks.Add(landmark)) return code;
    }
    return KNoError;
}

EApiResult CPrivateLandmarkStore::GetLandmarks(ILandmarkList*& landmarks, int32_t categoryId) {
    const EApiResult code = Make<CLandmarkList>(landmarks);
    return code ? code : FillLandmarks(*landmarks, categoryId);
}

// ---- Searches

void CPrivateLandmarkStore::SelectInEnvelope(const z48PEnvelopei& area, z48std::vector<int32_t>& indexes) const {
    for (int32_t i = 0; i < m_landmarks.GetCount(); ++i) {
        const CLandmarkImpl& landmark = *GetAt(i);
        // One without valid coordinates is left out, whatever its envelope says.
        const bool hasPlace = landmark.GetQualifiedCoordinates().GetCoordinates().IsValid();
        if (hasPlace && area.Intersects(landmark.GetMapEnvelope())) indexes.push_back(i);
    }
}

bool CPrivateLandmarkStore::BeginSearch() {
    // Cleared before the filter is asked, so a store that is ruled out shows no results of an
    // earlier search.
    m_results.GetIndexes().clear();
    return std::ranges::count(m_categoryFilter, kOnlyCategory) > 0;
}

void CPrivateLandmarkStore::AsyncSearchAround(const vec2i& point, ISearchListener*, const IString*) {
    if (BeginSearch() && z48GetCurrentMap()) SelectInEnvelope(GetSquareAround(point), m_results.GetIndexes());
}

void CPrivateLandmarkStore::AsyncSearchText(const CStringImpl& text, ISearchListener* listener) {
    if (!BeginSearch()) return;
    const std::u16string_view wanted = text.Text().View();
    // An empty text would be found in every name, so it is made to match none.
    for (int32_t i = 0; !wanted.empty() && i < m_landmarks.GetCount(); ++i) {
        if (GetAt(i)->GetName().Text().View().find(wanted) != wanted.npos) m_results.GetIndexes().push_back(i);
    }
    // Told also when nothing was found, but not when the filter has ruled the store out.
    TellFinished(listener);
}
