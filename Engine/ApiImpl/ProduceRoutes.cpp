// What Produce makes of routes, tracks and their lists.
#include "Engine/ApiImpl/Produce.h"
#include "Engine/ApiImpl/RoutePreferencesImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Platform/Unbuilt.h"

using namespace z48ApiImpl;

namespace z48Api {

EApiResult CServicesManager::Produce(IRoute*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRouteSegment*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRouteInstruction*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRoutePreferences*& object) {
    return Make<CRoutePreferencesImpl>(object);
}
EApiResult CServicesManager::Produce(IRoutesFolder*& object, const IString&, bool) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPath*& object, const IList<ICoordinates>&, const ILandmarkList*) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPath*& object, IPositionStream*) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPositionStream*& object, const IString&) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ITimeInterval*& object, IPositionStream*) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRouteList*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<IRouteSegment>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<IRouteInstruction>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}

}  // namespace z48Api
