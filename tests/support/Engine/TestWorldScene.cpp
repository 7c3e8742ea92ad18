/*
 * Gives a world map a camera that looks straight down. The constructor fixes the lens from the
 * surface's size, and Look then keeps the camera, the scene and the visible bounds in step;
 * ScreenToMap relies on those bounds.
 */
#include "tests/support/Engine/TestWorldScene.h"

#include "Engine/Graphics/Renderer.h"

TestWorldScene::TestWorldScene(CRenderer& renderer, TestScene& scene) : m_renderer(renderer), m_scene(scene) {
    language = TLanguageCode::FromString("eng");
    language.Normalize(0);
    scene.background = kWater;
    m_camera.SetRenderer(&renderer);
    m_camera.SetViewport(scene.surface->Viewport().width, scene.surface->Viewport().height);
    m_camera.SetOverview();
    // Upward and downward angles are 45 degrees, so a height of span / 2 shows the whole span.
    // Sideways, 800 by 400 pixels give atan(2), about 63.4 degrees.
    const auto sideward = static_cast<float>(std::atan2(m_camera.GetViewport().x, m_camera.GetViewport().y) * 57.29578);
    m_camera.SetProjectionAngles(45, 45, sideward, sideward, 1, 1e8f);
}

void TestWorldScene::Look(const vec2i& centre, double span) {
    sight.height = span / 2;
    m_camera.SetPosition(vec3d(centre.x, sight.height, centre.y));
    m_camera.Update();
    m_scene.camera = m_camera.GetOrigin();
    const double width = span * m_camera.GetViewport().x / m_camera.GetViewport().y / m_camera.GetLongitudeScale();
    sight.bounds.SetCenter(centre, static_cast<int32_t>(width / 2), static_cast<int32_t>(span / 2));
}

vec2i TestWorldScene::ScreenToMap(const vec2i& pixel) const {
    const vec2d share(static_cast<double>(pixel.x) / m_camera.GetViewport().x,
                      static_cast<double>(pixel.y) / m_camera.GetViewport().y);
    // Pixels count downwards and map y northwards, so row 0 is maxY.
    return vec2i(vec2d(sight.bounds.minX + share.x * sight.bounds.GetWidth(),
                       sight.bounds.maxY - share.y * sight.bounds.GetHeight()));
}
