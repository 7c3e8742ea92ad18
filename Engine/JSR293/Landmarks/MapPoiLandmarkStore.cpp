/*
 * Makes up categories on demand from their ids, with nothing stored: the id gives a type, and the
 * type picks a name from the engine's texts. Listing them all and looking up a point of interest
 * both go through GetCategory, so its range check holds for them too.
 */
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/StringRes/StringResourceManager.h"

using namespace z48Api;

EApiResult CMapPoiLandmarkStore::GetCategory(ILandmarkCategory& category, int32_t categoryId) {
    if (categoryId < kFirstCategory || categoryId > kLastCategory) return KNotFound;
    constexpr int32_t kFirstName = 197;  // in the engine's texts
    // The first category is type 0 and takes text 197, the third is type 2 and takes text 199.
    const int32_t type = categoryId - kFirstCategory;
    const CStringResourceManager* texts = z48GetStringResourceManager();
    return z48ApiImpl::CatchOutOfMemory([&] {
        category.Assign(
            z48ApiImpl::CLandmarkCategoryImpl(categoryId, texts ? texts->GetString(kFirstName + type) : u"", type));
        return KNoError;
    });
}

EApiResult CMapPoiLandmarkStore::EnumerateCategories(IList<ILandmarkCategory>& categories) {
    for (int32_t id = kFirstCategory; id <= kLastCategory; ++id) {
        z48ApiImpl::CLandmarkCategoryImpl category;
        if (const EApiResult code = GetCategory(category, id)) return code;
        if (const EApiResult code = categories.Add(category)) return code;
    }
    return KNoError;
}

// An id outside the range leaves the list empty, since it is cleared before the check.
EApiResult CMapPoiLandmarkStore::GetCategories(IList<ILandmarkCategory>& categories, int32_t landmarkId) {
    categories.Clear();
    z48ApiImpl::CLandmarkCategoryImpl category;
    const EApiResult code = GetCategory(category, landmarkId);
    return code ? code : categories.Add(category);
}
