// What engine and scene ask of whoever owns a view of the map, and what they tell it. The map service implements it.
// Engine thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "Engine/Api/Forward.h"
#include "Engine/MapRes/Route/RouteLook.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

class CLayerMgr;
class COffboardCommObserver;
class CPathList;
class ILandmarkSources;
struct TScaleIndicator;
struct TVisualAlarms;

// A route that a view shows.
struct TShownRoute {
    uint32_t id = 0;
    TRouteColors colors;
    int32_t markerMode = 0;
};

// The number at a corner of a symbol.
struct TBadgeStyle {
    uint32_t color = 0;
    int32_t fontSize = -1;    // -1 for that of the symbol's kind
    int32_t background = -1;  // an icon; -1 for the usual one
    bool isLeft = false;
    bool isLow = false;
};

class IViewOwner {
public:
    // --- What the view is drawn with. Both live as long as the view.

    virtual z48Api::IOpenGLContext& GetRenderingArea() const = 0;
    virtual CLayerMgr& GetLayerMgr() const = 0;

    // --- What the host wants

    // Also while a single frame is drawn on demand.
    virtual bool IsRendering() const = 0;
    virtual bool IsFollowingPosition() const = 0;
    // While it follows, the speed chooses the altitude.
    virtual bool IsAutoZoomOn() const = 0;
    virtual int32_t GetPositionIconMode() const = 0;
    // 0 to 3 quarter turns.
    virtual int32_t GetScreenOrientation() const = 0;
    // Of the vehicle, in radians. It turns with the surface, not with the screen.
    virtual double RotateHeadingForSurface(double heading) const = 0;
    // As the API counts zoom levels.
    virtual int32_t GetZoomRangeMin() const = 0;
    virtual int32_t GetZoomRangeMax() const = 0;
    // Whether the flight at the start is to end in a tilted view.
    virtual bool Wants3DView() const = 0;
    virtual bool IsNightMode() const = 0;
    // Railways are drawn over the roads.
    virtual bool GetAreaPrePass() const = 0;
    // Of the map's own points of interest: by their type, and by a text that their name has to hold, if there is one.
    virtual bool IsPoiTypeShown(uint32_t type) const = 0;
    virtual z48PWTextRef GetPoiNameFilter() const = 0;
    // Of landmarks, traffic messages among them. What the map itself holds counts as stores, too.
    virtual bool IsStoreShown(int32_t storeId) const = 0;
    virtual ILandmarkSources& GetLandmarkSources() = 0;
    // The simple points of interest are shown only along the route that guidance has.
    virtual bool GetPoisAlongRouteOnly() const = 0;
    virtual const CPathList& GetPaths() const = 0;
    // The lowest first; none behind the last one.
    virtual std::optional<TShownRoute> GetShownRoute(int32_t index) const = 0;

    // The map's own points of interest stand in pins.
    virtual bool ShowsPoisInPins() const = 0;
    virtual TBadgeStyle GetBadgeStyle(bool highlighted) const = 0;
    virtual bool NumbersLandmarksOf(int32_t storeId) const = 0;
    // Of scale bar, frame rate or compass, in pixels of the screen; none for what is not shown.
    virtual std::optional<recti> GetFeatureBox(uint32_t feature) const = 0;

    // Where the scale bar stands and what its text looks like. False when there is to be none.
    virtual bool DescribeScaleIndicator(TScaleIndicator& indicator) const = 0;
    // The line that tells where the map comes from: whether it is yet to fade, and how opaque it is now.
    virtual bool IsWatermarkVisible() const = 0;
    virtual uint8_t GetWatermarkAlpha() = 0;

    // What the host warns of over the map.
    virtual const TVisualAlarms& GetVisualAlarms() const = 0;

    // A map has been asked of the server and has not come yet.
    virtual bool HasPendingMap() const = 0;
    // Counts what the map server sends for the view.
    virtual COffboardCommObserver& GetTransfers() = 0;
    // How well the maps cover the view, for whoever takes a snapshot.
    virtual int32_t GetMapCoverage(bool atCentre) const = 0;

    // --- For what lies under the cursor

    virtual vec2i GeoToScreen(double latitude, double longitude) const = 0;
    // The installed map there or near it.
    virtual std::optional<uint32_t> GetMapIdAt(const vec2i& place) const = 0;
    // What the place is called, as far as that can be found.
    virtual void AddPlacesAt(const vec2i& place, z48Api::ILandmarkList& landmarks) = 0;

    // --- What has happened. The view must outlast these calls: the host is to hear of them after the frame.

    // Complete when nothing that the view shows is still to arrive.
    virtual void OnFrameDrawn(bool complete) = 0;
    virtual void OnStartUpAnimationEnded() = 0;
    // An animation has been played to its end.
    virtual void OnAnimationCompleted() = 0;
    // A flight has: the view is to follow the vehicle from now on, at that zoom level or at -1, the present one.
    virtual void OnArrivedAtVehicle(int32_t level) = 0;
    // The speed of the vehicle has changed the zoom level.
    virtual void OnAutomaticZoom() = 0;
    virtual void OnSelectionChanged() = 0;
    // The user moves the view, which no longer follows the vehicle then.
    virtual void OnMovedByHand() = 0;

protected:
    ~IViewOwner() = default;
};
