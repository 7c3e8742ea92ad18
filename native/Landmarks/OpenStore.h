// A landmark store of the engine for a moment: it goes back to its manager with its holder.
#pragma once

#include <memory>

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
