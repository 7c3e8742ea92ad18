// The renderer on a surface without a screen.
//
//     class Shapes : public RendererTest {};
//     TEST_F(Shapes, FillsRectangles) {
//         Draw([&] { m_renderer.FillRect({10, 10, 20, 20}); });
//         EXPECT_EQ(m_surface.GetPixel(15, 15), ...);
//     }
#pragma once

#include <functional>

#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "tests/support/Engine/TestScene.h"
#include "tests/support/TestPlatform.h"

constexpr z48Api::TRgba kRed = z48MakeRgba(255, 0, 0);
constexpr z48Api::TRgba kGreen = z48MakeRgba(0, 255, 0);

class RendererTest : public PlatformTest {
protected:
    explicit RendererTest(int32_t width = 320, int32_t height = 240,
                          GlSurface::EEncoding encoding = GlSurface::EEncoding::Rgba32);

    // One frame. The second kind draws in pixels of the screen.
    void Draw(const std::function<void()>& draw);
    void DrawOnScreen(const std::function<void()>& draw);

    void Look(const vec2i& place, float height, double pitch = 90, double heading = 0) {
        m_scene.Look(m_renderer, place, height, pitch, heading);
    }

    GlSurface m_surface;
    TestScene m_scene;
    COpenGLRenderer m_renderer{m_scene};
};
