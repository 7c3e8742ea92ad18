// The landmark categories that are shown on a map, watched by an alarm service or searched.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// Pairs of a landmark store and one of its categories. The map's points of interest have the categories 256 to 343.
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
