// A scene that shows and draws what a test says.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "Engine/Graphics/RenderMatrices.h"
#include "Engine/Graphics/RenderScene.h"
#include "tests/support/Engine/GlSurface.h"

class TestScene : public IRenderScene {
public:
    explicit TestScene(GlSurface& newSurface) : surface(&newSurface) {}

    // The camera stands that many map units above the place and looks down by the pitch (90 is straight down) in the
    // direction of the heading. Both opening angles are 90 degrees.
    void Look(IRenderMatrices& renderer, const vec2i& place, float height, double pitch = 90, double heading = 0);

    z48Api::IOpenGLContext* GetOpenGLContext() const override { return surface; }
    int32_t GetSurfaceOrientation() const override { return orientation; }
    vec2i GetDisplayDpi() const override { return dpi; }
    TRgba GetBackgroundColor() const override { return background; }
    const TCameraOrigin& GetCameraOrigin() const override { return camera; }
    void ProjectPoints(const vec2i* places, vec2i* pixels, int32_t count, bool) const override {
        std::copy_n(places, count, pixels);
    }
    bool IsScreenShadingOn() const override { return shading; }
    void ShadeVertices(TRgba color, bool onGround, const float* vertices, int32_t count, TRgba* colors) const override;

    void DrawIcon(int32_t, const recti& box) override { icons.push_back(box); }
    void FormatShortDistance(z48PWStringBase& text, int32_t metres) const override { text.Format(u"%d m", metres); }

    void PrepareLabels() override {}
    void DrawScene() override { drawScene(); }
    void DrawOverlays(bool) override { drawOverlays(); }
    int32_t GetMapCoverage(bool atCentre) const override { return atCentre ? 0 : 2; }

    void OnViewportChanged() override {}
    void OnScreenAdjusted(const TSymbolMetrics&) override { ++screenAdjustments; }
    void ResetViewOffset() override {}
    void RequestUpdate(uint32_t what) override { requestedUpdates |= what; }

    GlSurface* surface;
    int32_t orientation = 0;
    vec2i dpi = {140, 140};
    TRgba background = z48MakeRgba(0, 0, 64);
    TCameraOrigin camera;
    bool shading = false;
    std::function<void()> drawScene = [] {};
    std::function<void()> drawOverlays = [] {};
    std::vector<recti> icons;  // where any were to be drawn
    int32_t screenAdjustments = 0;
    uint32_t requestedUpdates = 0;
};
