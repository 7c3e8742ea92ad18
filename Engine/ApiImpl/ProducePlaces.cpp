// What Produce makes of places, icons and their lists.
#include "Engine/ApiImpl/AddressInfoImpl.h"
#include "Engine/ApiImpl/ContactInfoImpl.h"
#include "Engine/ApiImpl/Produce.h"
#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Platform/Unbuilt.h"

using namespace z48ApiImpl;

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
    return Make<CAddressInfoImpl>(object);
}
EApiResult CServicesManager::Produce(IContactInfo*& object) {
    return Make<CContactInfoImpl>(object);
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
