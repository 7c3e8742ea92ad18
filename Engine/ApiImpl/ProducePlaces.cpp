// What Produce makes of places, icons and their lists.
#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/ContactInfoImpl.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Landmarks/RecentLandmarkList.h"
#include "Platform/Api/String.h"
#include "Platform/IO/FileUtils.h"

using namespace z48ApiImpl;

namespace z48Api {

EApiResult CServicesManager::Produce(ILandmark*& object) {
    return Make<CLandmarkImpl>(object);
}
EApiResult CServicesManager::Produce(ILandmarkCategory*& object) {
    return Make<CLandmarkCategoryImpl>(object);
}
EApiResult CServicesManager::Produce(IAddressInfo*& object) {
    return Make<CAddressInfoImpl>(object);
}
EApiResult CServicesManager::Produce(IContactInfo*& object) {
    return Make<CContactInfoImpl>(object);
}
EApiResult CServicesManager::Produce(IIcon*& object) {
    return Make<CIconContainer>(object);
}
// A file that can't be sized gives KNotFound; an empty one has size 0 and passes this test.
EApiResult CServicesManager::Produce(IIcon*& object, const IString& path) {
    object = nullptr;
    if (z48PFileUtils::GetFileSize(path.GetData()) < 0) return KNotFound;
    // The icon file is built as an argument, before Make is entered, so the outer catch has to
    // cover it as well.
    return CatchOutOfMemory([&] { return Make<CIconContainer>(object, IconFileImpl(path.GetData())); });
}
EApiResult CServicesManager::Produce(IRecentLandmarkList*& object, const IString& path) {
    // Set first, so that the caller holds null whenever loading fails or memory runs out.
    object = nullptr;
    return CatchOutOfMemory([&] {
        // The list is owned here until Load has succeeded. With an error code it is destroyed on
        // the way out and the caller gets the code alone; only on KNoError, which is zero, does it
        // pass to him.
        auto list = std::make_unique<CRecentLandmarkList>(TextOf(path));
        const EApiResult code = list->Load();
        if (!code) object = list.release();
        return code;
    });
}
// Besides the place for the result, the preferences need the landmark store manager of this
// services manager.
EApiResult CServicesManager::Produce(ISearchPreferences*& preferences) {
    return Make<CSearchPreferencesImpl>(preferences, GetLandmarkStoreManager());
}
EApiResult CServicesManager::Produce(IList<ILandmarkCategory>*& object) {
    return Make<CLandmarkCategoryList>(object);
}
EApiResult CServicesManager::Produce(ILandmarkList*& object) {
    return Make<CLandmarkList>(object);
}

}  // namespace z48Api
