// Sorts the 88 types of points of interest into a dozen groups that a user can choose from.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IPoiCategoryScheme {
public:
    // Of the third scheme. The services manager has getters for the other two.
    static constexpr int32_t kExtensionId = 20110719;

    virtual ~IPoiCategoryScheme() = default;

    // The groups, each as a category with its name and icon. A group without types is left out.
    virtual const IList<ILandmarkCategory>* GetCategories() = 0;
    virtual const ILandmarkCategory* GetCategory(int32_t group) = 0;
    // The types of a group, by name.
    virtual const IList<ILandmarkCategory>* GetTypeCategories(int32_t group) = 0;
    // -1 for a type without group.
    virtual int32_t GetGroupOfType(int32_t type) = 0;

    virtual void GetGroupRange(int32_t& first, int32_t& last) const = 0;
    virtual void GetTypeRange(int32_t& first, int32_t& last) const = 0;
    // Adds the groups to the list.
    virtual EApiResult FillCategories(IList<ILandmarkCategory>& categories) = 0;
    virtual EApiResult FillTypeCategory(ILandmarkCategory& category, int32_t type) = 0;
};

}  // namespace z48Api
