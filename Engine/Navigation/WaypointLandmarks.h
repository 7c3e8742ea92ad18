// Places come and go through the API as landmarks; routes and trips keep them as waypoints.
#pragma once

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

class CBaseWaypoint;
class CRoutingEngine;
class IWaypointsEng;

namespace z48ApiImpl {
class CLandmarkImpl;
}

CBaseWaypoint LandmarkToWaypoint(const z48Api::ILandmark& landmark);
// On any thread.
void WaypointToAddress(z48Api::IAddressInfo& address, const CBaseWaypoint& waypoint);
// One without a name is called after its street and city. Engine thread only: it asks the icon database.
void WaypointToLandmark(z48ApiImpl::CLandmarkImpl& landmark, const CBaseWaypoint& waypoint);

// These add to a list. After a failure it holds those that came before.
z48Api::EApiResult AddAsLandmark(z48Api::ILandmarkList& landmarks, const CBaseWaypoint& waypoint);
z48Api::EApiResult AddAsLandmarks(z48Api::ILandmarkList& landmarks, const IWaypointsEng& waypoints);
[[nodiscard]] bool InsertTripWaypoints(IWaypointsEng& trip, const z48Api::ILandmarkList& landmarks);
// Those of a route may be named after the road that they are matched with.
[[nodiscard]] bool InsertRouteWaypoints(CRoutingEngine& route, const z48Api::ILandmarkList& landmarks);
