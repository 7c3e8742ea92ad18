/*
 * Checks what the renderer derives from its surroundings: scales from the density of the screen,
 * rectangles cut to its size, and how it fares without a surface. The tests change the fixture's
 * scene or surface and then draw a frame or initialise again, so that the renderer takes up the
 * change. The later ones swap view states and read colours back from surfaces with different pixel
 * formats.
 */
#include "Engine/Graphics/Renderer.h"

#include <gtest/gtest.h>

#include "Platform/Core/System.h"
#include "tests/support/Engine/TestRenderer.h"

using Renderer = RendererTest;

TEST_F(Renderer, GrowsWithTheDensityOfTheScreen) {
    const struct {
        int32_t dpi;
        float scale, fontScale;
    } cases[] = {{100, 1, 1},       {140, 1, 1},       {160, 1.1f, 1},    {182, 1.3f, 1.1f},
                 {250, 1.8f, 1.5f}, {280, 2.0f, 1.8f}, {400, 2.9f, 3.0f}, {385, 2.8f, 2.5f}};
    for (const auto& test : cases) {
        // The two densities differ so that a mix-up shows. The scale follows the second: dpi / 140
        // rounded to tenths and at least 1, as 250 / 140 = 1.79 gives 1.8.
        m_scene.dpi = {test.dpi + 20, test.dpi};
        m_renderer.RequestScreenAdjust();
        Draw([] {});
        EXPECT_EQ(m_renderer.GetScale(), test.scale) << test.dpi;
        EXPECT_EQ(m_renderer.GetFontScale(), test.fontScale) << test.dpi;
    }
    EXPECT_EQ(m_scene.screenAdjustments, static_cast<int32_t>(std::size(cases)) + 1);
    EXPECT_EQ(m_renderer.GetMetresPerPixel(), 1 / 16000.0);  // 240 pixels in 15 mm

    // A density of 0 must not be divided by: the size of a pixel becomes 0 and the scale falls
    // back to 1.
    m_scene.dpi = {0, 0};
    m_renderer.RequestScreenAdjust();
    Draw([] {});
    EXPECT_EQ(m_renderer.GetMetresPerPixel(), 0);
    EXPECT_EQ(m_renderer.GetScale(), 1);
}

TEST_F(Renderer, CutsRectanglesToTheScreen) {
    // Corners in the wrong order are swapped, and an all-zero rectangle gives the whole screen.
    // One beside the screen yields false; its cut form is empty or reversed, such as 0 to -5.
    const struct {
        recti rect, clipped;
        bool isLeft;
    } cases[] = {
        {{10, 20, 30, 40}, {10, 20, 30, 40}, true},   {{30, 40, 10, 20}, {10, 20, 30, 40}, true},
        {{-5, -5, 900, 900}, {0, 0, 320, 240}, true}, {{0, 0, 0, 0}, {0, 0, 320, 240}, true},
        {{-20, 0, -5, 100}, {0, 0, -5, 100}, false},  {{320, 0, 400, 100}, {320, 0, 320, 100}, false},
    };
    for (const auto& test : cases) {
        recti clipped;
        EXPECT_EQ(m_renderer.ClipToScreen(test.rect, clipped), test.isLeft);
        EXPECT_EQ(clipped, test.clipped);
    }
    int32_t drawn = 0;
    m_scene.drawScene = [&] { ++drawn; };
    EXPECT_EQ(m_renderer.MakeSnapshot(u"/tmp/picture.jpg", {-20, 0, -5, 100}), z48Api::KBadArgument);
    EXPECT_EQ(m_renderer.MakeSnapshot(nullptr, {0, 0, 5, 5}), z48Api::KBadArgument);
    EXPECT_EQ(drawn, 0);
}

TEST_F(Renderer, SurvivesWithoutAContext) {
    const auto failsWith = [&](int32_t step) {
        m_log.Clear();
        EXPECT_FALSE(m_renderer.InitRenderingAPI());
        EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excExternal);
        EXPECT_EQ(m_log.Count("InitializeDefault: Failed HW initialization. Engine ref " + std::to_string(step)), 1u);
    };
    // The number in the log tells how far initialising came: 3 when the surface refuses, 1 when
    // there is none.
    m_surface.refuses = true;
    failsWith(3);
    m_renderer.ResetContext();
    EXPECT_EQ(m_log.Count("ResetContext failed because MakeCurrent failed! "), 1u);
    m_scene.surface = nullptr;
    failsWith(1);
    int32_t overlays = 0;
    m_scene.drawOverlays = [&] { ++overlays; };
    Draw([] {});
    EXPECT_EQ(overlays, 0);
    EXPECT_GT(m_log.Count("No OpenGL Context"), 0u);

    m_scene.surface = &m_surface;
    m_surface.refuses = false;
    EXPECT_TRUE(m_renderer.InitRenderingAPI());
    Draw([] {});
    EXPECT_EQ(overlays, 1);
    EXPECT_EQ(m_surface.GetPixel(5, 5), m_scene.background);
}

// Each view of the map is drawn with what it was left with.
TEST_F(Renderer, SwitchesBetweenViews) {
    TRenderViewState first, second;
    m_renderer.SetColor(7);
    // Loading another view replaces the colour too, so the 7 has to be saved first to come back
    // later.
    m_renderer.SaveViewState(first);
    m_renderer.InitViewState(second, 10, 20, {320, 240}, {100, 50});
    m_renderer.LoadViewState(second);
    EXPECT_EQ(m_renderer.GetScreenRect(), recti(10, 20, 110, 70));
    EXPECT_EQ(m_renderer.GetViewportRect(), recti(0, 0, 100, 50));
    EXPECT_EQ(m_renderer.GetViewportRect(true), recti(0, 0, 320, 240));
    EXPECT_EQ(m_renderer.GetColor(), 0u);
    m_renderer.LoadViewState(first);
    EXPECT_EQ(m_renderer.GetColor(), 7u);
    EXPECT_EQ(m_renderer.GetViewportRect(), recti(0, 0, 320, 240));
}

TEST(RendererSurfaces, HaveTheirOwnDepths) {
    using EEncoding = GlSurface::EEncoding;
    // The 16 bit values fit five bits of red and blue and six of green: 100 becomes 12 of 31,
    // which is 99, and 25 of 63, which is 101.
    const struct {
        EEncoding encoding;
        int32_t depth;
        TRgba shown;
    } cases[] = {{EEncoding::Rgb24, 24, z48MakeRgba(100, 100, 100)},
                 {EEncoding::Rgb16, 16, z48MakeRgba(99, 101, 99)},
                 {EEncoding::Rgba32, 32, z48MakeRgba(100, 100, 100)}};
    const TestPlatform platform;
    for (const auto& test : cases) {
        // The renderer is built on the scene and the scene on the surface, so this order also
        // destroys them from the user down to what it uses.
        GlSurface surface(16, 16, test.encoding);
        TestScene scene(surface);
        scene.background = z48MakeRgba(100, 100, 100);
        COpenGLRenderer renderer(scene);
        renderer.SetViewport(0, 0, {16, 16}, {16, 16});
        ASSERT_TRUE(renderer.InitRenderingAPI());
        renderer.BeginFrame();
        renderer.EndFrame();
        EXPECT_EQ(renderer.GetScreenColorDepth(), test.depth);
        EXPECT_EQ(surface.GetPixel(8, 8), test.shown) << test.depth;
    }
}
