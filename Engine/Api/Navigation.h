// Calculating routes, guiding along them and simulating the drive.
//
// All of it goes on after the call has returned. Listeners are called on the engine thread while no frame runs, and
// must live until they have been told the end or have been cancelled. Guidance and a simulated drive tell their
// progress listener of each route that they need on the way: it must live until they are over.
#pragma once

#include <cstdint>

#include "Engine/Api/Extensible.h"
#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class INavigationListener {
public:
    virtual ~INavigationListener() = default;
    virtual void NavigationInstructionUpdated(const INavigationInstruction& instruction) = 0;
    virtual void WaypointReached(const ILandmark& waypoint) = 0;
    virtual void DestinationReached(const ILandmark& destination) = 0;
    // The end of guidance: KCancelled when it was stopped. The engine forgets the listener.
    virtual void NavigationError(int32_t code) = 0;
    virtual void RouteUpdated() = 0;

    // Asked before a prompt is put together.
    virtual bool CanPlayNavigationSound() = 0;
    virtual void NavigationSound(const ISound& sound) = 0;

    virtual void OffRouteChanged(bool) {}
};

class IRouteService {
public:
    virtual ~IRouteService() = default;

    // The list is filled when the calculation has ended, just before the listener hears of it.
    virtual EApiResult CalculateRoute(IRouteList& routes, const ILandmarkList& waypoints,
                                      const IRoutePreferences& preferences, IProgressListener* listener,
                                      TCommandPriority priority) = 0;
    virtual void CancelRouteCalculation(IProgressListener* listener) = 0;

    virtual EApiResult AvoidRouteSegment(const IRouteSegment& segment) = 0;
    virtual void ClearTrafficMessages() = 0;

    virtual const ITransferStatistics& GetMapServerObserver() const = 0;

    // The engine keeps the service.
    virtual void Release() = 0;
};

// Guides along one route at a time. IRoutePicture is an extension.
class INavigationService : public IExtensible {
public:
    // Calculates the way from the current position first and reports that to the progress listener.
    virtual EApiResult StartNavigation(const ILandmarkList& waypoints, const IRoutePreferences& preferences,
                                       INavigationListener* navigationListener, IProgressListener* listener) = 0;
    virtual void StopNavigation() = 0;
    virtual bool IsNavigationActive() const = 0;
    // Whether the host shows the map to drive by, as it does at first, or only to be looked at. It counts while nobody
    // is guided: who looks at a map is not warned of cameras.
    virtual void SetDriversView(bool isDriversView) = 0;
    virtual EApiResult GetCurrentRoute(IRoute& route) const = 0;

    // Finds a way around the next so many metres, or around a leg, if the preferences use the traffic.
    virtual EApiResult BlockRoadAhead(int32_t metres) = 0;
    virtual EApiResult BlockRouteSegment(const IRouteSegment& segment) = 0;

    // Gives the current instruction and its prompt again.
    virtual void RefreshGuidance() = 0;

    virtual const ITransferStatistics& GetMapServerObserver() const = 0;

    // The engine keeps the service.
    virtual void Release() = 0;
};

// Drives along a route without moving the phone. IRoutePicture is an extension here, too.
class ISimulationService : public IExtensible {
public:
    virtual EApiResult StartSimulation(const ILandmarkList& waypoints, const IRoutePreferences& preferences,
                                       INavigationListener* navigationListener, IProgressListener* listener) = 0;
    virtual void StopSimulation() = 0;
    virtual EApiResult PauseSimulation() = 0;
    virtual EApiResult ResumeSimulation() = 0;
    // Also while it is paused.
    virtual bool IsSimulationRunning() const = 0;
    virtual bool IsSimulationPaused() const = 0;
    virtual EApiResult GetSimulatedRoute(IRoute& route) const = 0;

    // Metres per second; -1 drives as fast as the roads allow.
    virtual EApiResult SetSimulationSpeed(double speed) = 0;
    virtual double GetSimulationSpeed() const = 0;
    // In halves of that speed: 2 drives at the usual one.
    virtual EApiResult SetSpeedFactor(int32_t factor) = 0;
    virtual int32_t GetSpeedFactor() const = 0;
    virtual int32_t GetMaxSpeedFactor() const = 0;

    virtual EApiResult BlockSimulatedRoadAhead(int32_t metres) = 0;
    virtual EApiResult BlockSimulatedRouteSegment(const IRouteSegment& segment) = 0;
    virtual void RefreshSimulationGuidance() = 0;

    // The engine keeps the service.
    virtual void Release() = 0;
};

}  // namespace z48Api
