// The services that everyone shares. Each is made when it is first asked for and lives as long as the manager.
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Platform/System.h"
#include "Platform/Unbuilt.h"

namespace z48Api {

ICommonSettings* CServicesManager::GetCommonSettings() {
    Z48_UNBUILT(nullptr);
}
IIconDatabase* CServicesManager::GetIconDatabase() {
    Z48_UNBUILT(nullptr);
}
ILandmarkStoreManager* CServicesManager::GetLandmarkStoreManager() {
    Z48_UNBUILT(nullptr);
}
ILmxConverter* CServicesManager::GetLmxConverter() {
    Z48_UNBUILT(nullptr);
}
ITripFileService* CServicesManager::GetTripFileService() {
    Z48_UNBUILT(nullptr);
}
IPoiCategoryScheme* CServicesManager::GetPoiCategoryScheme() {
    Z48_UNBUILT(nullptr);
}
IPoiCategoryScheme* CServicesManager::GetPoiCategoryScheme2() {
    Z48_UNBUILT(nullptr);
}
ICompassService* CServicesManager::GetCompassService() {
    Z48_UNBUILT(nullptr);
}
ICountryInfoService* CServicesManager::GetCountryInfo() {
    Z48_UNBUILT(nullptr);
}
IOnlineServicesManager* CServicesManager::GetOnlineServicesManager() {
    Z48_UNBUILT(nullptr);
}
DM* CServicesManager::GetLocationMessageCodec() {
    Z48_UNBUILT(nullptr);
}
ITextImageRenderer* CServicesManager::GetTextRenderer() {
    Z48_UNBUILT(nullptr);
}
IValueFormatter* CServicesManager::GetValueFormatter() {
    Z48_UNBUILT(nullptr);
}
IEngineOptions* CServicesManager::GetEngineOptions() {
    Z48_UNBUILT(nullptr);
}

IServicesManager::TSdkVersion CServicesManager::GetSdkVersion() const {
    return {.major = z48GetVersionMajor(),
            .minor = z48GetVersionMinor(),
            .build = z48GetVersionBuild(),
            .revision = z48PSystem::GetBuildTag()};
}

void* CServicesManager::GetExtension(int32_t) {
    Z48_UNBUILT(nullptr);
}

void CServicesManager::SetSuspended(bool) {
    Z48_UNBUILT();
}

}  // namespace z48Api
