/*
 * Sets up the renderer with a viewport and a camera before each test, and puts a test's drawing
 * between the start and end of a frame.
 */
#include "tests/support/Engine/TestRenderer.h"

RendererTest::RendererTest(int32_t width, int32_t height, GlSurface::EEncoding encoding)
    : m_surface(width, height, encoding), m_scene(m_surface) {
    m_renderer.SetViewport(0, 0, {width, height}, {width, height});
    EXPECT_TRUE(m_renderer.InitRenderingAPI());
    Look({0, 0}, 100);
    // Drops whatever setup has logged, so that a test finds only its own lines.
    m_platform.log.Clear();
}

void RendererTest::Draw(const std::function<void()>& draw) {
    m_renderer.BeginFrame();
    draw();
    m_renderer.EndFrame();
}

void RendererTest::DrawOnScreen(const std::function<void()>& draw) {
    Draw([&] {
        m_renderer.Set2DProjection(true);
        draw();
        m_renderer.Set2DProjection(false);
    });
}
