/*
 * Turns the stores and categories of the preferences into what a search uses: landmark stores
 * fetched from the manager, and one set of bits for the categories of places on the map. Select
 * builds both anew, AddStoresTo hands the stores to a search, and ReleaseStores gives them back to
 * the manager.
 */
#include "Engine/JSR293/Geocoding/SearchSelection.h"

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Search/Search.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"
#include "Platform/Core/Assert.h"

void CSearchSelection::Select(const z48ApiImpl::CSearchPreferencesImpl& preferences) {
    ReleaseStores();
    m_PoiCategoryBits = {};
    const z48Api::ICategoryFilter& filter = preferences.GetStoreSelection();
    for (int32_t i = 0; i < filter.GetStoreCount(); ++i) {
        const int32_t storeId = filter.GetStoreId(i);
        const int32_t storeClass = m_manager.GetLandmarkStoreType(storeId);
        Z48_ASSERT_AS(storeClass != z48Api::ILandmarkStoreManager::EPrivate, "false");
        if (storeClass == z48Api::ILandmarkStoreManager::EFile) SelectLandmarks(filter, storeId);
        const bool isMap = storeId == m_manager.GetMapPoiStoreId() || storeId == m_manager.GetPoiAliasStoreId();
        if (isMap && preferences.findsPlaces) SelectPois(filter, storeId);
    }
}

void CSearchSelection::SelectPois(const z48Api::ICategoryFilter& filter, int32_t storeId) {
    for (int32_t i = 0; i < filter.GetCategoryCount(storeId); ++i) {
        const int32_t id = filter.GetCategoryId(storeId, i);
        // Ids outside the range are skipped, as the subtraction below would otherwise lead outside
        // the bits.
        if (id < CMapPoiLandmarkStore::kFirstCategory || id > CMapPoiLandmarkStore::kLastCategory) continue;
        const auto type = static_cast<size_t>(id - CMapPoiLandmarkStore::kFirstCategory);
        // One bit for each category: offset 10 is bit 2 of byte 1, since 10 / 8 is 1 and 10 % 8 is
        // 2.
        m_PoiCategoryBits[type / 8] |= static_cast<uint8_t>(1 << type % 8);
    }
}

void CSearchSelection::SelectLandmarks(const z48Api::ICategoryFilter& filter, int32_t storeId) {
    // The entry is made before the store is fetched; if memory runs out here, there is no store
    // yet to give back.
    TStore& selected = m_Stores.emplace_back();
    z48Api::ILandmarkStore* const store = m_manager.GetLandmarkStore(storeId);
    selected.store = dynamic_cast<CLandmarkStoreBase*>(store);
    if (!selected.store) {
        // A store of another kind cannot be searched, so it goes back at once and its entry with
        // it.
        m_manager.ReleaseLandmarkStore(store);
        return m_Stores.pop_back();
    }
    z48ApiImpl::CLandmarkCategoryImpl category;
    for (int32_t i = 0; i < filter.GetCategoryCount(storeId); ++i) {
        const bool isKnown = store->GetCategory(category, filter.GetCategoryId(storeId, i)) == z48Api::KNoError;
        // Unknown categories are passed over. When this throws, the store is already in m_Stores,
        // where ReleaseStores finds it.
        if (isKnown && selected.categories.Add(category)) throw std::bad_alloc();
    }
}

void CSearchSelection::AddStoresTo(CSearch& search) const {
    for (const auto& [store, categories] : m_Stores) {
        // Filter and distance are set on the store itself, before the search gets it.
        store->SetCategoryFilter(categories);
        store->SetMaxDistance(CLandmarkStoreBase::kUsualDistance);
        search.AddSearchable(*store);
    }
}

void CSearchSelection::ReleaseStores() {
    for (const TStore& selected : m_Stores) m_manager.ReleaseLandmarkStore(selected.store);
    // Emptied so that a second call does not release the same stores again.
    m_Stores.clear();
}
