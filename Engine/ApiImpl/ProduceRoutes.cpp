// What Produce makes of routes, tracks and their lists.
#include "Engine/ApiImpl/Position/TimeIntervalImpl.h"
#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Route/RoutesFolderImpl.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Engine/MapRes/Paths.h"
#include "Platform/Api/String.h"
#include "Platform/IO/FileUtils.h"

using namespace z48ApiImpl;

namespace z48Api {
namespace {

// Makes the folder for the routes. An empty path is refused before the disk is touched, since with
// the slash added below it would name the root.
EApiResult CreateRoutesFolder(const IString& path) {
    if (path.GetLength() == 0) {
        Z48_LOG(Fatal, "CServicesManager::Produce(IRoutesFolder...): Want to create path, but path is empty!");
        return KBadArgument;
    }
    // The slash is added whatever the path ends with: "routes" is handed on as "routes/".
    if (z48PFileUtils::CreateFolder(z48PWString(path.GetData()) + u"/")) return KNoError;
    Z48_LOG(Fatal, "CServicesManager::Produce(IRoutesFolder...): Could not create path (%s)!",
            z48PAString(path.GetData()).c_str());
    return z48GetLastErrorCode();
}

}  // namespace

EApiResult CServicesManager::Produce(IRoute*& object) {
    return Make<CRouteImpl>(object);
}
EApiResult CServicesManager::Produce(IRouteSegment*& object) {
    return Make<CRouteSegmentImpl>(object);
}
EApiResult CServicesManager::Produce(IRouteInstruction*& object) {
    return Make<CRouteInstructionImpl>(object);
}
EApiResult CServicesManager::Produce(IRoutePreferences*& object) {
    return Make<CRoutePreferencesImpl>(object);
}
EApiResult CServicesManager::Produce(IRoutesFolder*& object, const IString& path, bool create) {
    object = nullptr;
    // Without create the disk isn't touched here and the code is KNoError, which is zero, so that
    // control goes straight on to Make. A failure to create the folder is returned and also kept
    // as the engine error.
    if (const EApiResult result = create ? CreateRoutesFolder(path) : KNoError) {
        z48GetEngineError().SetCode(result);
        return result;
    }
    return Make<CRoutesFolderImpl>(object, path);
}
EApiResult CServicesManager::Produce(IPath*& object, const IList<ICoordinates>& points,
                                     const ILandmarkList* waypoints) {
    return Make<CCoordinatesPath>(object, points, waypoints);
}
EApiResult CServicesManager::Produce(IPath*& object, IPositionStream* track) {
    object = nullptr;
    // The cast is unchecked: the track has to be a CPositionStream, such as the overload with a
    // path makes. Null is refused before it is dereferenced.
    return track ? Make<CPositionStreamPath>(object, static_cast<CPositionStream&>(*track)) : KBadArgument;
}
EApiResult CServicesManager::Produce(IPositionStream*& object, const IString& path) {
    // Held by its own class because Open is called on it, which is no override of the interface.
    CPositionStream* track = nullptr;
    object = nullptr;
    if (const EApiResult result = Make<CPositionStream>(track)) return result;
    // A track that can't be opened is released here, and object is still null then. The caller
    // gets a track only once it is open.
    if (const EApiResult result = track->Open(path.GetData())) {
        track->Release();
        return result;
    }
    object = track;
    return KNoError;
}
// The interval keeps a reference to the track and doesn't own it, so the caller must release the
// interval first. The same unchecked cast applies as for a path made of a track.
EApiResult CServicesManager::Produce(ITimeInterval*& object, IPositionStream* track) {
    object = nullptr;
    return track ? Make<CTimeIntervalImpl>(object, static_cast<CPositionStream&>(*track)) : KBadArgument;
}
EApiResult CServicesManager::Produce(IRouteList*& object) {
    return Make<CRouteList>(object);
}
EApiResult CServicesManager::Produce(IList<IRouteSegment>*& object) {
    // The list is given both the interface its users see and the class that stands behind it.
    return Make<CListImpl<IRouteSegment, CRouteSegmentImpl>>(object);
}
EApiResult CServicesManager::Produce(IList<IRouteInstruction>*& object) {
    return Make<CListImpl<IRouteInstruction, CRouteInstructionImpl>>(object);
}

}  // namespace z48Api
