// What Produce makes of routes, tracks and their lists.
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Engine/MapRes/Paths.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Unbuilt.h"
#include "Platform/IO/FileUtils.h"

using namespace z48ApiImpl;

namespace z48Api {
namespace {

EApiResult CreateRoutesFolder(const IString& path) {
    if (path.GetLength() == 0) {
        Z48_LOG(Fatal, "CServicesManager::Produce(IRoutesFolder...): Want to create path, but path is empty!");
        return KBadArgument;
    }
    if (z48PFileUtils::CreateFolder(z48PWString(path.GetData()) + u"/")) return KNoError;
    Z48_LOG(Fatal, "CServicesManager::Produce(IRoutesFolder...): Could not create path (%s)!",
            z48PAString(path.GetData()).c_str());
    return z48GetLastErrorCode();
}

}  // namespace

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
EApiResult CServicesManager::Produce(IRoutesFolder*& object, const IString& path, bool create) {
    object = nullptr;
    if (const EApiResult result = create ? CreateRoutesFolder(path) : KNoError) {
        z48GetEngineError().SetCode(result);
        return result;
    }
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPath*& object, const IList<ICoordinates>& points,
                                     const ILandmarkList* waypoints) {
    return Make<CCoordinatesPath>(object, points, waypoints);
}
EApiResult CServicesManager::Produce(IPath*& object, IPositionStream* track) {
    object = nullptr;
    if (!track) return KBadArgument;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPositionStream*& object, const IString&) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ITimeInterval*& object, IPositionStream* track) {
    object = nullptr;
    if (!track) return KBadArgument;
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
