/*
 * Answers the map's questions about landmarks from two sorts of stores, files with a spatial index
 * and private lists. Stores are fetched on first use through Hold and kept in m_held, while
 * m_surroundings caches what was read from the index of a file. Changes reported by the stores and
 * the filter drop what is stale, and mostly raise the revision too, before a redraw is requested.
 */
#include "Engine/JSR293/Map/ShownLandmarks.h"

#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/PrivateLandmarkStore.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Geometry/MapUnits.h"

// --- The stores

template <class Goes>
void CShownLandmarks::ReleaseIf(Goes goes) {
    std::erase_if(m_held, [&](const auto& held) {
        if (!goes(held.first)) return false;
        // The cached spots go with their store, so that none outlive it.
        m_surroundings.erase(held.first);
        m_stores.ReleaseLandmarkStore(held.second);
        return true;
    });
}

CShownLandmarks::CShownLandmarks(CMapService& service, z48Api::ILandmarkStoreManager& stores)
    : m_service(service), m_stores(stores), m_filter(&stores) {
    m_filter.AddStore(stores.GetType7StoreId());
    m_filter.AddStore(stores.GetType12StoreId());
    // The observer is set only after both stores are in, so that adding them can't call back into
    // a half-built object.
    m_filter.SetObserver(this);
    m_stores.AddListener(this);
}

CShownLandmarks::~CShownLandmarks() {
    // Listening ends first, so that releasing the stores can't lead back here.
    m_stores.RemoveListener(this);
    ReleaseIf([](int32_t) { return true; });
}

z48Api::ILandmarkStore* CShownLandmarks::Hold(int32_t storeId, int32_t type) {
    if (m_stores.GetLandmarkStoreType(storeId) != type) return nullptr;
    // A new entry starts as null. A file that can't be opened keeps that null, so that later
    // frames don't try it again; a private store loses its entry and is asked for each time.
    const auto [held, isNew] = m_held.try_emplace(storeId);
    if (isNew) held->second = m_stores.GetLandmarkStore(storeId);
    // Nobody is told when a private store is made, and asking for one costs no look at the disk.
    if (held->second || type != z48Api::ILandmarkStoreManager::EPrivate) return held->second;
    m_held.erase(held);
    return nullptr;
}

CLandmarkStore* CShownLandmarks::HoldFile(int32_t storeId) {
    // The cast rests on the type check in Hold, which gives null for a store of another sort.
    return static_cast<CLandmarkStore*>(Hold(storeId, z48Api::ILandmarkStoreManager::EFile));
}

CPrivateLandmarkStore* CShownLandmarks::HoldList(int32_t storeId) {
    return static_cast<CPrivateLandmarkStore*>(Hold(storeId, z48Api::ILandmarkStoreManager::EPrivate));
}

// This serves newly created stores too: the id may still be held as null, and erasing it allows
// another attempt.
void CShownLandmarks::LetGo(int32_t storeId) {
    ReleaseIf([storeId](int32_t held) { return held == storeId; });
    Outdate();
    Redraw();
}

// --- What the map asks

auto CShownLandmarks::GetDisplayMode(int32_t storeId) const -> TDisplayMode {
    return m_service.GetPreferences().GetDisplayCustomization().GetDisplayMode(storeId);
}

bool CShownLandmarks::FindInEnvelope(int32_t storeId, const z48PEnvelopei& area, TIds& ids) {
    if (const CPrivateLandmarkStore* list = HoldList(storeId)) list->SelectInEnvelope(area, ids);
    CLandmarkStore* file = HoldFile(storeId);
    z48PEnvelopei onEarth = area;
    // An area wholly off the world is a success without hits. Only an index that can't be read
    // gives false.
    if (!file || !onEarth.Intersect(kWorldBox)) return true;
    const TSurroundings* surroundings = GetSurroundings(*file, onEarth);
    if (!surroundings) return false;
    for (const TLandmarkSpot& spot : surroundings->spots) {
        if (area.Contains(spot.place)) ids.push_back(spot.id);
    }
    return true;
}

auto CShownLandmarks::GetSurroundings(CLandmarkStore& file, const z48PEnvelopei& area) -> const TSurroundings* {
    constexpr int32_t kWidestInViews = 6;  // they begin with three
    TSurroundings& known = m_surroundings[file.GetId()];
    // A view 100 wide is looked up with its own width added on either side, so 300. That serves
    // while the view stays inside and is at least 50 wide; zoomed in further, a smaller area is
    // read, to have fewer spots to go through.
    if (known.area.Contains(area) && known.area.GetWidth() <= kWidestInViews * area.GetWidth()) return &known;

    TSurroundings found = {area, {}};
    found.area.Inflate(area.GetWidth(), area.GetHeight());
    const bool isRead = file.GetDatabase().GetPlaces().Query(found.area, [&](const TLandmarkSpot& spot) {
        if (found.area.Contains(spot.place)) found.spots.push_back(spot);
        return true;
    });
    // A failed read leaves the earlier surroundings as they were. The pointer is good until the
    // entry is erased.
    return isRead ? &(known = std::move(found)) : nullptr;
}

bool CShownLandmarks::GetCategories(const TLandmarkKey& key, TIds& ids) {
    CLandmarkStore* file = HoldFile(key.storeId);
    // A store that isn't a file succeeds with no categories added.
    return !file || file->GetDatabase().GetCategories().GetCategoriesOf(key.id, ids);
}

bool CShownLandmarks::Read(const TLandmarkKey& key, z48ApiImpl::ELandmarkFields fields,
                           z48ApiImpl::CLandmarkImpl& landmark) {
    if (CLandmarkStore* file = HoldFile(key.storeId)) return file->GetDatabase().ReadLandmark(key.id, landmark, fields);
    const CPrivateLandmarkStore* list = HoldList(key.storeId);
    // For a private list the id of the key serves as the index, and the whole landmark is copied,
    // whatever fields were asked for.
    const z48ApiImpl::CLandmarkImpl* listed = list ? list->GetAt(key.id) : nullptr;
    if (!listed) return false;
    landmark = *listed;
    landmark.SetStoreId(key.storeId);
    return true;
}

// --- What has changed

void CShownLandmarks::OnDisplayContentCleared() {
    ReleaseIf([this](int32_t storeId) { return !m_filter.HasStore(storeId); });
    RenewLabels();
}

void CShownLandmarks::LandmarkCreated(int32_t storeId, int32_t) {
    m_surroundings.erase(storeId);
    RenewLabels();
}

void CShownLandmarks::LandmarkRemoved(int32_t storeId, int32_t) {
    m_surroundings.erase(storeId);
    Redraw();
}

void CShownLandmarks::LandmarkUpdated(int32_t storeId, int32_t) {
    // The spots are dropped even if the store is not shown now, because it may be shown again
    // while still held.
    m_surroundings.erase(storeId);
    if (!m_filter.HasStore(storeId)) return;
    Outdate();
    Redraw();
}

void CShownLandmarks::RenewLabels() {
    std::erase_if(m_held, [](const auto& held) { return !held.second; });  // they get another try
    Outdate();
    m_service.InvalidateLabelCache();
    Redraw();
}

void CShownLandmarks::Redraw() {
    m_service.Redraw();
}
