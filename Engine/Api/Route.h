// Calculated routes. A route lives as long as an object refers to it; its legs and turns don't keep it.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The way between two waypoints.
class IRouteSegment {
public:
    virtual ~IRouteSegment() = default;
    virtual void Assign(const IRouteSegment& other) = 0;
    virtual void GetName(IString& name) const = 0;
    virtual void GetBoundingBox(IRectangleGeographicArea& box) const = 0;
    virtual uint32_t GetLength() const = 0;    // metres
    virtual uint32_t GetDuration() const = 0;  // seconds
    virtual bool HasFlaggedLinks() const = 0;  // any of its roads takes a toll

    // These add to the list.
    virtual EApiResult GetPoints(IList<ICoordinates>& points) const = 0;
    virtual EApiResult GetInstructions(IList<IRouteInstruction>& instructions) const = 0;

    // Only a whole route tells them: KNotSupported. The second form makes a list for the caller all the same.
    virtual EApiResult GetWaypoints(ILandmarkList& waypoints) const = 0;
    virtual EApiResult GetWaypoints(ILandmarkList*& waypoints) const = 0;
};

class IRoute {
public:
    virtual ~IRoute() = default;
    virtual void Assign(const IRoute& other) = 0;
    virtual bool IsEqual(const IRoute& other) const = 0;

    virtual void GetName(IString& name) const = 0;
    virtual void GetBoundingBox(IRectangleGeographicArea& box) const = 0;
    virtual uint32_t GetLength() const = 0;    // metres
    virtual uint32_t GetDuration() const = 0;  // seconds
    virtual bool HasFlaggedLinks() const = 0;  // any of its roads takes a toll
    // As in the preferences that it was calculated with.
    virtual uint32_t GetRouteType() const = 0;
    virtual uint32_t GetTransportMode() const = 0;

    // These replace what the list held. The second form makes a list for the caller.
    virtual EApiResult GetWaypoints(ILandmarkList& waypoints) const = 0;
    virtual EApiResult GetWaypoints(ILandmarkList*& waypoints) const = 0;
    virtual EApiResult GetSegments(IList<IRouteSegment>& segments) const = 0;
};

// How a map shows the places of each landmark store.
class ILandmarkDisplayCustomization {
public:
    // Icons and pins are large and each place has its own.
    enum class TDisplayMode : int32_t { Symbol = 0, Icon = 1, Pin = 2 };

    virtual ~ILandmarkDisplayCustomization() = default;
    virtual TDisplayMode GetDisplayMode(int32_t storeId) const = 0;
    virtual void SetDisplayMode(int32_t storeId, TDisplayMode mode) = 0;
    // Of all stores; what was set for single ones is forgotten.
    virtual void SetDefaultDisplayMode(TDisplayMode mode) = 0;
};

// The routes that a map shows.
class IRoutesCollection {
public:
    virtual ~IRoutesCollection() = default;
    virtual int32_t GetCount() const = 0;
    virtual IRoute* GetRoute(int32_t index) const = 0;
    // Of the outline, the way ahead and the way driven. 0 stands for the colour of the map's colour scheme.
    virtual TRgba GetFirstColour(int32_t index) const = 0;
    virtual TRgba GetSecondColour(int32_t index) const = 0;
    virtual TRgba GetThirdColour(int32_t index) const = 0;
    // Of the waypoints.
    virtual ILandmarkDisplayCustomization::TDisplayMode GetDisplayMode(int32_t index) const = 0;

    virtual EApiResult AddRoute(const IRoute& route, TRgba first, TRgba second, TRgba third,
                                ILandmarkDisplayCustomization::TDisplayMode mode) = 0;
    virtual EApiResult RemoveRoute(int32_t index) = 0;
};

}  // namespace z48Api
