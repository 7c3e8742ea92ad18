// Drawing on top of a view, and flying along a route.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"

namespace z48Api {

// To be called while a frame of the view is drawn.
class IMapDrawing {
public:
    static constexpr int32_t kExtensionId = 20100113;

    virtual ~IMapDrawing() = default;

    // Negative when it fails.
    virtual int32_t CreateTexture(IBitmap& bitmap) = 0;
    virtual void DeleteTexture(int32_t texture) = 0;
    // u and v are the parts of the texture's width and height that are shown.
    virtual void DrawTexture(int32_t texture, const TRect& rect, double u, double v) = 0;

    virtual void SetColor(TRgba colour) = 0;
    virtual void SetBlending(bool on) = 0;
    virtual void DrawRectangle(const TRect& rect, bool filled) = 0;
    // Centred on the point.
    virtual void DrawText(const IString& text, int32_t x, int32_t y) = 0;
    // On before the first of these operations in a frame, off after the last.
    virtual void SetProjection2D(bool on) = 0;

    virtual void SetWatermarkEnabled(bool on) = 0;
};

class IMapRouteAnimation {
public:
    static constexpr int32_t kExtensionId = 20100119;

    virtual ~IMapRouteAnimation() = default;
    virtual void StartRouteAnimation(const IRoute& route, int32_t durationMs, IProgressListener* listener) = 0;
    virtual void StopRouteAnimation() = 0;
};

}  // namespace z48Api
