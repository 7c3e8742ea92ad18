// Finds landmark stores of the engine, and opens one for a moment: it goes back to its manager with its holder.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Api/LandmarkStore.h"

struct TStoreRelease {
    z48Api::ILandmarkStoreManager* stores = nullptr;

    void operator()(z48Api::ILandmarkStore* store) const { stores->ReleaseLandmarkStore(store); }
};
using TOpenStore = std::unique_ptr<z48Api::ILandmarkStore, TStoreRelease>;

// Null when it can't be had.
inline TOpenStore OpenStore(z48Api::ILandmarkStoreManager& stores, int32_t id) {
    return TOpenStore(stores.GetLandmarkStore(id), TStoreRelease{&stores});
}

// Of all stores of a type, see ILandmarkStoreManager::EStoreType. The manager's own list changes with any call.
inline std::vector<int32_t> GetStoreId(z48Api::ILandmarkStoreManager& stores, int32_t type) {
    constexpr int32_t kOwnStores = -1;
    const z48Api::ILandmarkStoreIdList& all = stores.GetLandmarkStores(kOwnStores);
    std::vector<int32_t> ids;
    for (int32_t i = 0; i < all.GetCount(); ++i) {
        if (stores.GetLandmarkStoreType(all.GetAt(i)) == type) ids.push_back(all.GetAt(i));
    }
    return ids;
}
