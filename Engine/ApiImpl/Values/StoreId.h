// The ids of landmark stores. Landmarks that come from elsewhere have them, too: then they tell what sort it is.
#pragma once

#include "Engine/Api/LandmarkStore.h"

namespace StoreId {

// The top byte tells the class of the store.
constexpr int32_t Make(int32_t storeClass, int32_t number = 0) {
    return storeClass << 24 | number;
}
constexpr int32_t GetClass(int32_t id) {
    return id >> 24;
}

inline constexpr int32_t kMapPois = Make(z48Api::ILandmarkStoreManager::EMapPoi);
inline constexpr int32_t kOtherPlaces = Make(2);  // of the map, addresses among them; opens the store of its POIs
inline constexpr int32_t kArticles = Make(7);
inline constexpr int32_t kTraffic = Make(z48Api::ILandmarkStoreManager::ETrafficEvents);
inline constexpr int32_t kWeather = Make(12);
inline constexpr int32_t kLocalSearch = Make(z48Api::ILandmarkStoreManager::ELocalSearch);

}  // namespace StoreId
