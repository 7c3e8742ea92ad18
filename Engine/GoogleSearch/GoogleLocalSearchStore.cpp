/*
 * Fills in the one category of this store, with a name from the string resources and a fixed icon.
 */
#include "Engine/GoogleSearch/GoogleLocalSearchStore.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/StringRes/StringResourceManager.h"

z48Api::EApiResult CGoogleLocalSearchStore::GetCategory(z48Api::ILandmarkCategory& category, int32_t) {
    constexpr int32_t kName = 4, kIcon = 105;
    const CStringResourceManager* const texts = z48GetStringResourceManager();
    // Without string resources the name is empty, and running out of memory becomes the returned
    // result.
    return z48ApiImpl::CatchOutOfMemory([&] {
        category.SetName(z48ApiImpl::CStringImpl(texts ? texts->GetString(kName) : u""));
        category.SetIcon(z48Api::IconImpl(kIcon));
        return z48Api::KNoError;
    });
}
