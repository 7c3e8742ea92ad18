// What a view of the map shows. These settings belong to one map service and need its rendering area, except where the
// engine only keeps a value.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Api/MapService.h"

namespace z48Api {

class IMapPreferences : public IExtensible {
public:
    // Elements that are drawn over the map: a sum of these.
    enum EMapRenderingFeature : uint32_t { EMRF_MapScale = 1, EMRF_Fps = 2, EMRF_Compass = 4 };

    // Colours
    virtual void SetNightMode(bool night) = 0;
    virtual bool GetNightMode() const = 0;
    // A scheme by its name, or the object that also loads any file.
    virtual bool SetColorScheme(const IString& name) = 0;
    virtual IColorScheme& GetColorScheme() = 0;
    virtual void GetColorSchemeName(IString& name) = 0;
    virtual void GetColorSchemeNames(IList<IString>& names) = 0;

    // Perspective. The listener hears of the change when it is animated.
    virtual void Set3DMode(bool on, bool animate, IProgressListener* listener) = 0;
    virtual bool Get3DMode() const = 0;
    virtual void Set3DViewAngle(int32_t degrees) = 0;
    virtual int32_t Get3DViewAngle() const = 0;
    virtual int32_t GetMin3DViewAngle() const = 0;
    virtual int32_t GetMax3DViewAngle() const = 0;
    // Of the display against the surface: all screen points and rectangles are turned by it.
    virtual EApiResult SetDisplayOrientation(IMapService::TSurfaceOrientation orientation) = 0;
    virtual IMapService::TSurfaceOrientation GetDisplayOrientation() const = 0;

    // Layers, places and lines
    virtual ILayerManager& GetLayerManager() = 0;
    // Draws areas of type 11 in a pass of their own, before the others.
    virtual void SetAreaPrePass(bool on) = 0;
    virtual bool GetAreaPrePass() const = 0;
    virtual ICategoryFilter& GetCategoryFilter() = 0;
    // Only places whose names match are shown; an empty text shows all.
    virtual IString& GetNameFilter() = 0;
    virtual ILandmarkDisplayCustomization& GetDisplayCustomization() = 0;
    virtual void SetPoisAlongRouteOnly(bool on) = 0;
    virtual bool GetPoisAlongRouteOnly() const = 0;
    // The routes on the map, and the same as a list.
    virtual IRoutesCollection* GetRoutes() = 0;
    virtual IRouteList* GetRoutesObject() = 0;
    virtual IPathList* GetPaths() = 0;
    // Satellite pictures: 1 shows them, 0 does not.
    virtual EApiResult SetImageryMode(uint32_t flags) = 0;
    virtual uint32_t GetImageryMode() const = 0;

    // A visible cursor ends following the position.
    virtual void SetCursorVisible(bool visible) = 0;
    virtual bool IsCursorVisible() const = 0;
    virtual void SetCursorIconEnabled(bool on) = 0;
    virtual bool IsCursorIconEnabled() const = 0;
    // Whether an animated start of following keeps the zoom level.
    virtual void SetFollowZoomFlag(bool on) = 0;
    virtual bool GetFollowZoomFlag() const = 0;

    // The screen. Road numbers, direction arrows and long texts keep to the rendering rectangle.
    virtual EApiResult SetRenderingRect(const TRect& rect) = 0;
    // Labels stay out of these.
    virtual void SetNoLabelsRectangles(std::span<const TRect> rects) = 0;
    virtual void EnableMapRenderingFeature(uint32_t features, bool on) = 0;
    virtual bool IsMapRenderingFeatureEnabled(uint32_t features) const = 0;
    virtual void SetMapRenderingFeaturePosition(EMapRenderingFeature feature, const TScreenPoint& position) = 0;
    virtual EApiResult SetMapRenderingFeatureRect(EMapRenderingFeature feature, const TRect& rect) = 0;
    virtual TRect GetMapRenderingFeatureRect(EMapRenderingFeature feature) const = 0;

    // Kept for the host; the engine has no use for them.
    virtual void SetStoredValue(int32_t value) = 0;
    virtual int32_t GetStoredValue() const = 0;
    virtual void SetRedrawFlag(bool on) = 0;  // whether the host shows what it knows of streets
    virtual bool GetRedrawFlag() const = 0;
    virtual int32_t GetOverlayValue() const = 0;
};

}  // namespace z48Api
