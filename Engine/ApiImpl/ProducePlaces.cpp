// What Produce makes of places, icons and their lists.
#include "Engine/ApiImpl/Produce.h"
#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Platform/Unbuilt.h"

using z48ApiImpl::Make;

namespace z48Api {

EApiResult CServicesManager::Produce(ILandmark*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ILandmarkCategory*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IAddressInfo*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IContactInfo*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IIcon*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IIcon*& object, const IString&) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRecentLandmarkList*& object, const IString&) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ISearchPreferences*& preferences) {
    return Make<CSearchPreferencesImpl>(preferences, GetLandmarkStoreManager());
}
EApiResult CServicesManager::Produce(IList<ILandmarkCategory>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ILandmarkList*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}

}  // namespace z48Api
