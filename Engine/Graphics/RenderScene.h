// What the renderer asks of the scene that it draws. The scene manager implements it.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Geometry/Envelope.h"

// Places on the map are drawn relative to the camera, in 1/32 map units: x eastward, the height upward, z northward.
// Heights are absolute.
struct TCameraOrigin {
    int32_t x = 0;  // 1/32 map units
    int32_t z = 0;
    // How far the camera stands from there. Applies to integer places.
    float offsetX = 0;
    float offsetZ = 0;
    float scale = 1;  // of everything that is drawn relative to the camera
    // Whether what lies more than half the world away is drawn on the camera's other side.
    bool wraps = false;

    float unitsPerPixel = 1;   // map units that a pixel covers on the ground
    float longitudeScale = 1;  // a map unit eastward, in map units northward
};

// Sizes of symbols on a screen with the scale 1.
struct TSymbolMetrics {
    float anchorX = 50;  // percent of the symbol
    float anchorY = 86;
    z48Api::TScreenSize large = {46, 60};
    z48Api::TScreenSize small = {24, 24};
};

class IRenderScene {
public:
    virtual ~IRenderScene() = default;

    // The drawing surface, null while none is attached.
    virtual z48Api::IOpenGLContext* GetOpenGLContext() const = 0;
    // 0 to 3 quarter turns of the screen.
    virtual int32_t GetSurfaceOrientation() const = 0;
    virtual vec2i GetDisplayDpi() const = 0;

    // Transparent black below the globe and below satellite images, otherwise the colour of the sea.
    virtual TRgba GetBackgroundColor() const = 0;
    virtual const TCameraOrigin& GetCameraOrigin() const = 0;
    // Pixels of places on the map. With `exact` unrounded positions count, otherwise the camera's fast way is taken.
    virtual void ProjectPoints(const vec2i* places, vec2i* pixels, int32_t count, bool exact) const = 0;

    // Lighter and darker colours across the screen.
    virtual bool IsScreenShadingOn() const = 0;
    // Shades the colour for each vertex, which is three floats relative to the camera. On the ground heights don't
    // count.
    virtual void ShadeVertices(TRgba color, bool onGround, const float* vertices, int32_t count,
                               TRgba* colors) const = 0;

    // For balloons: an icon in the renderer's colour, and "120 m" in the user's units.
    virtual void DrawIcon(int32_t icon, const recti& box) = 0;
    virtual void FormatShortDistance(z48PWStringBase& text, int32_t metres) const = 0;

    // Steps of a frame.
    virtual void PrepareLabels() = 0;
    virtual void DrawScene() = 0;
    // What lies on top; in a snapshot without what belongs to the screen only.
    virtual void DrawOverlays(bool snapshot) = 0;
    // How well the maps cover the view, for whoever takes a snapshot.
    virtual int32_t GetMapCoverage(bool atCentre) const = 0;

    // The renderer's view has another size: map controller, labels and their raster follow.
    virtual void OnViewportChanged() = 0;
    // The renderer's scale factors have been set: labels, overlays and the navigation's drawing follow.
    virtual void OnScreenAdjusted(const TSymbolMetrics& symbols) = 0;
    virtual void ResetViewOffset() = 0;
    // Marks what has to be done anew before the next frame; the bits are the scene's.
    virtual void RequestUpdate(uint32_t what) = 0;
};
