// The landmark categories that are shown on a map, watched by an alarm service or searched.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The categories of the map's points of interest: the first one and the number that the map has for each.
namespace MapPoi {
inline constexpr int32_t kFirst = 256;
inline constexpr int32_t kFuelStation = 258;
inline constexpr int32_t kRestArea = 268;
inline constexpr int32_t kTollStation = 336;
inline constexpr int32_t kLast = 343;
}  // namespace MapPoi

// Pairs of a landmark store and one of its categories.
class ICategoryFilter {
public:
    virtual ~ICategoryFilter() = default;

    // Both also count a store whose categories have all been removed.
    virtual int32_t GetStoreCount() const = 0;
    virtual bool HasStore(int32_t storeId) const = 0;
    virtual bool Contains(int32_t storeId, int32_t categoryId) const = 0;

    // In ascending order. These answer a negative code when there is no such store or index.
    virtual int32_t GetStoreId(int32_t index) const = 0;
    virtual int32_t GetCategoryCount(int32_t storeId) const = 0;
    virtual int32_t GetCategoryId(int32_t storeId, int32_t index) const = 0;

    // KAlreadyExists when it is there.
    virtual EApiResult Add(int32_t storeId, int32_t categoryId) = 0;
    virtual EApiResult AddList(int32_t storeId, const IList<ILandmarkCategory>& categories) = 0;
    // All categories that the store has now.
    virtual EApiResult AddStore(int32_t storeId) = 0;
    virtual EApiResult Remove(int32_t storeId, int32_t categoryId) = 0;
    virtual EApiResult RemoveStore(int32_t storeId) = 0;
};

}  // namespace z48Api
