#include "tests/support/Engine/TestScene.h"

#include <cmath>
#include <numbers>

// Brighter with the height; on the ground by the place eastward.
void TestScene::ShadeVertices(TRgba color, bool onGround, const float* vertices, int32_t count, TRgba* colors) const {
    for (int32_t i = 0; i < count; ++i, vertices += 3) {
        colors[i] = color + z48MakeRgba(0, static_cast<uint32_t>(std::abs(vertices[onGround ? 0 : 1])) & 0xFF, 0, 0);
    }
}

// As the engine's camera makes them: x to the right, y up and z forward, in 1/32 map units.
void TestScene::Look(IRenderMatrices& renderer, const vec2i& place, float height, double pitch, double heading) {
    constexpr float kUnit = 1.0f / 32;
    constexpr double kRadians = std::numbers::pi / 180;
    z48PQuaternion<float> turn, tilt;
    turn.SetFromAxisAngle(heading * kRadians, vec3::UnitY());
    tilt.SetFromAxisAngle(pitch * kRadians, vec3::UnitX());
    const z48PQuaternion<float> q = turn * tilt;
    z48PMatrix4<float> projection, view;
    projection.SetPerspectiveAngles(45, 45, 45, 45, height / 100, height * 100);
    view.Rotate({-q.x, -q.y, -q.z, q.w});
    view.Translate({0, -height, 0});
    view.Scale({kUnit, kUnit, kUnit});
    camera.x = place.x * 32;
    camera.z = place.y * 32;
    renderer.SetMatrices(projection, view);
}
