// What a drawn route asks of the engine around it. Engine thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/StringBaseW.h"

class CBaseWaypoint;
class CLayerMgr;
class CMapController;
class CQTMapMgr;
class CRouteDrawingData;
class IMapView;
class IWaypointsEng;

// Tells the views of the map apart; 0 is none.
using TViewKey = uintptr_t;

// A route has two arrows in each view.
enum class ETurnArrow : uint8_t {
    Next,         // at the manoeuvre that guidance announces
    Description,  // at the one that the user has picked from the list
};

// Guidance, which follows the vehicle along one of the routes.
class IRouteGuidance {
public:
    // A segment of a path link, counted along the points of its road.
    struct TMatch {
        uint32_t link = 0;
        int32_t segment = 0;
    };

    // Null when it has none.
    virtual CRouteDrawingData* GetCurrentRouteDrawing() const = 0;
    virtual bool IsFollowingRoute() const = 0;
    virtual bool IsRouteReady() const = 0;
    virtual bool HasUsableFix(bool strict) const = 0;
    // Where on that route the vehicle is.
    virtual std::optional<uint32_t> GetCurrentLinkIndex() const = 0;
    virtual std::optional<TMatch> GetMatchedLinkVertex() const = 0;
    virtual vec2i GetVehiclePosition() const = 0;
    // The most metres that any alarm looks ahead.
    virtual int32_t GetAlarmLookAhead() const = 0;

    // The smoothed route near the vehicle, for the view through the windscreen. Its state changes whenever it does.
    virtual bool HasSpline() const = 0;
    virtual uint32_t GetSplineState() const = 0;
    virtual bool IsPathLinkInSplineChain(uint32_t link) const = 0;
    // In 1/32 map units and in the order of travel; good until the next call.
    virtual std::optional<std::span<const vec2i>> GetSplinePts(uint32_t link) = 0;

    // Builds the arrow at a path segment, in the selected view of the drawing.
    virtual void UpdateTurnArrow(CRouteDrawingData& drawing, ETurnArrow arrow, int32_t segment) = 0;
    // The segment that the view describes has moved down by so many; without a number it is gone.
    virtual void OnSegmentsDropped(TViewKey view, std::optional<int32_t> count) = 0;

protected:
    ~IRouteGuidance() = default;
};

// A vehicle that drives along one of the routes by itself.
class IRouteSimulation {
public:
    virtual const CRouteDrawingData* GetRouteDrawing() const = 0;
    virtual bool IsSimulating() const = 0;
    // Those of the route, with its start in front.
    virtual const IWaypointsEng& GetWaypoints() const = 0;

protected:
    ~IRouteSimulation() = default;
};

class IRouteScene {
public:
    // A drawing is part of the scene for as long as it lives.
    virtual void AddDrawing(CRouteDrawingData& drawing) = 0;
    virtual void RemoveDrawing(CRouteDrawingData& drawing) = 0;

    // Null for a map that is not open.
    virtual CQTMapMgr* GetMap(uint32_t mapId) const = 0;
    virtual bool IsOnline() const = 0;
    virtual void GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) const = 0;
    // Null as long as there is none.
    virtual IRouteGuidance* GetGuidance() const = 0;

    // --- Any view

    // Null for a view that has no surface.
    virtual CMapController* GetController(TViewKey view) const = 0;
    virtual void RequestUpdate(TViewKey view) = 0;
    virtual void RequestUpdateOfAllViews() = 0;
    // In every view they are collected and placed anew.
    virtual void RemoveWaypointLabels() = 0;

    // --- The active view. Only the first may be asked while there is none.

    virtual TViewKey GetActiveView() const = 0;
    virtual IMapView& GetMapView() const = 0;
    virtual const CLayerMgr& GetLayers() const = 0;
    // Through the windscreen.
    virtual bool IsFirstPerson() const = 0;
    // It is there to drive by.
    virtual bool IsNavigationViewActive() const = 0;
    // 255 unless the map is fading.
    virtual uint8_t GetFadeLevel() const = 0;
    // Whether the label of a place may reach into the screen.
    virtual bool IsNearScreen(const vec2i& place) const = 0;
    // It repeats itself along its width, and is good until the next one is asked for.
    virtual uint32_t GetSymbolTexture(int32_t icon, const vec2i& size) = 0;

protected:
    ~IRouteScene() = default;
};
