/*
 * Maps the ids of stores to ascending lists of category ids and tells one observer when there may
 * be more or less to show. Everything that is added goes through Add, which keeps the order that
 * the binary searches need and lets no category in twice. The set listens to the manager from its
 * construction to its destruction, so the manager has to outlive it. What happens to the stores
 * there is only passed on to the observer; the entries here stay as they are.
 */
#include "Engine/JSR293/Map/CategoryFilterSet.h"

#include <algorithm>
#include <iterator>

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"

using namespace z48Api;

CCategoryFilterSet::CCategoryFilterSet(ILandmarkStoreManager* stores) : m_manager(stores) {
    if (m_manager) m_manager->AddListener(this);
}

CCategoryFilterSet::~CCategoryFilterSet() {
    if (m_manager) m_manager->RemoveListener(this);
}

auto CCategoryFilterSet::Find(int32_t storeId) const -> const TCategories* {
    const auto found = m_stores.find(storeId);
    return found != m_stores.end() ? &found->second : nullptr;
}

void CCategoryFilterSet::TellChanged() {
    if (m_observer) m_observer->OnDisplayContentChanged();
}

void CCategoryFilterSet::TellCleared() {
    if (m_observer) m_observer->OnDisplayContentCleared();
}

bool CCategoryFilterSet::Contains(int32_t storeId, int32_t categoryId) const {
    const TCategories* categories = Find(storeId);
    return categories && std::binary_search(categories->begin(), categories->end(), categoryId);
}

int32_t CCategoryFilterSet::GetStoreId(int32_t index) const {
    // Map iterators go one step at a time, so a high index takes as many steps.
    return index >= 0 && index < GetStoreCount() ? std::next(m_stores.begin(), index)->first : KOutOfRange;
}

int32_t CCategoryFilterSet::GetCategoryCount(int32_t storeId) const {
    const TCategories* categories = Find(storeId);
    return categories ? static_cast<int32_t>(categories->size()) : KNotFound;
}

int32_t CCategoryFilterSet::GetCategoryId(int32_t storeId, int32_t index) const {
    const int32_t count = GetCategoryCount(storeId);
    // A negative count is KNotFound, handed on as it is. This relies on error codes being below
    // zero.
    if (count < 0) return count;
    return index >= 0 && index < count ? (*Find(storeId))[static_cast<size_t>(index)] : KOutOfRange;
}

EApiResult CCategoryFilterSet::Add(int32_t storeId, int32_t categoryId) {
    using TMapPois = CMapPoiLandmarkStore;
    const bool isMapPoi = categoryId >= TMapPois::kFirstCategory && categoryId <= TMapPois::kLastCategory;
    // Only this store has its category ids checked; others take any number.
    if (storeId == StoreId::kMapPois && !isMapPoi) return KOutOfRange;
    try {
        const auto store = m_stores.find(storeId);
        if (store == m_stores.end()) {
            m_stores.emplace(storeId, TCategories{categoryId});
        } else {
            TCategories& categories = store->second;
            // The first place that isn't below the new id: in 3, 7, 9 an 8 goes before the 9,
            // while a 7 meets itself and is refused.
            const auto place = std::lower_bound(categories.begin(), categories.end(), categoryId);
            if (place != categories.end() && *place == categoryId) return KAlreadyExists;
            categories.insert(place, categoryId);
        }
    } catch (const std::bad_alloc&) {
        return KOutOfMemory;
    }
    TellChanged();
    return KNoError;
}

EApiResult CCategoryFilterSet::AddList(int32_t storeId, const IList<ILandmarkCategory>& categories) {
    for (const ILandmarkCategory& category : categories) {
        const EApiResult code = Add(storeId, category.GetId());
        // One that is there already doesn't stop the rest. After any other failure, those added
        // before it stay.
        if (code != KNoError && code != KAlreadyExists) return code;
    }
    return KNoError;
}

EApiResult CCategoryFilterSet::AddStore(int32_t storeId) {
    EApiResult code;
    if (ILandmarkStore* store = m_manager ? m_manager->GetLandmarkStore(storeId) : nullptr) {
        z48ApiImpl::CLandmarkCategoryList categories;
        code = store->EnumerateCategories(categories);
        if (!code) code = AddList(storeId, categories);
        // It has no categories that could stand for it.
        const int32_t storeClass = store->GetStoreClass();
        if (storeClass == ILandmarkStoreManager::EPrivate || storeClass == ILandmarkStoreManager::ELocalSearch) {
            // Category 0 stands for the whole store; a private store is searched only when its
            // filter holds it.
            code = Add(storeId, 0);
        }
        // Gives back what GetLandmarkStore has handed out; a store that is still held keeps its
        // file open.
        m_manager->ReleaseLandmarkStore(store);
    } else {
        // A store that can't be had is entered all the same, with 0 as its category.
        code = Add(storeId, 0);
    }
    TellChanged();
    // Other codes are dropped, so adding a store a second time succeeds.
    return code == KOutOfMemory ? code : KNoError;
}

EApiResult CCategoryFilterSet::Remove(int32_t storeId, int32_t categoryId) {
    const auto store = m_stores.find(storeId);
    if (store == m_stores.end()) return KNotFound;
    TCategories& categories = store->second;
    const auto place = std::lower_bound(categories.begin(), categories.end(), categoryId);
    if (place == categories.end() || *place != categoryId) return KNotFound;
    // The store stays in the map even when its last category goes, and HasStore still answers true
    // until RemoveStore.
    categories.erase(place);
    TellCleared();
    return KNoError;
}

EApiResult CCategoryFilterSet::RemoveStore(int32_t storeId) {
    if (m_stores.erase(storeId) == 0) return KNotFound;
    TellCleared();
    return KNoError;
}

EApiResult CCategoryFilterSet::TakeStores(const ICategoryFilter& other) {
    // Backwards, because removing a store moves all later ones down by one index.
    for (int32_t i = GetStoreCount() - 1; i >= 0; --i) {
        if (const int32_t storeId = GetStoreId(i); !other.HasStore(storeId)) RemoveStore(storeId);
    }
    for (int32_t i = 0; i < other.GetStoreCount(); ++i) {
        const int32_t storeId = other.GetStoreId(i);
        if (HasStore(storeId)) continue;
        // A store comes in with its first category, so one that has none in the other filter isn't
        // taken over.
        for (int32_t k = 0; k < other.GetCategoryCount(storeId); ++k) {
            if (const EApiResult code = Add(storeId, other.GetCategoryId(storeId, k))) return code;
        }
    }
    return KNoError;
}
