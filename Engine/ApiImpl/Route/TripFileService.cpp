/*
 * Carries lists of landmarks to and from trip files by way of a CSSWaypoints that lives for one
 * call. Loading fills the trip from the file and turns it into landmarks; saving goes the other
 * way and leaves the file to SaveTrip, which turns the outcome into an API code.
 */
#include "Engine/ApiImpl/Route/TripFileService.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "SearchSys/src/Routing/PRWaypoints.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CTripFileService::Load(ILandmarkList& waypoints, const IString& path) {
    return CatchOutOfMemory([&] {
        CSSWaypoints trip;
        // Whatever keeps the file from being read, the caller gets KBadArgument.
        return trip.Load(TextOf(path)) ? AddAsLandmarks(waypoints, trip) : KBadArgument;
    });
}

EApiResult CTripFileService::Load(ILandmarkList*& waypoints, const IString& path) {
    const EApiResult code = Make<CLandmarkList>(waypoints);
    // A list that was made stays in waypoints even when reading the file then fails.
    return code ? code : Load(*waypoints, path);
}

EApiResult CTripFileService::Save(const IString& path, const ILandmarkList& waypoints, bool overwrite) {
    return CatchOutOfMemory([&] {
        CSSWaypoints trip;
        return InsertTripWaypoints(trip, waypoints) ? SaveTrip(trip, TextOf(path), overwrite) : KOutOfMemory;
    });
}

EApiResult SaveTrip(const IWaypointsEng& trip, z48PWTextRef path, bool overwrite) {
    const IWaypointsEng::TSaveResult result = trip.Save(path, overwrite);
    if (result == IWaypointsEng::TSaveResult::Saved) return KNoError;
    // The last error belongs to the failed save, so nothing may come between the two that could
    // replace it.
    return result == IWaypointsEng::TSaveResult::Exists ? KAlreadyExists : z48GetLastErrorCode();
}

}  // namespace z48ApiImpl
