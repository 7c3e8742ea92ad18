// Puts the engine's camera somewhere, without a view controller.
#pragma once

#include <cmath>
#include <numbers>

#include "Engine/Camera/3DCamera.h"

// From that height it looks at the place, which is in the middle of the screen then: down by the pitch and in the
// direction of the heading. The opening angle is 50 degrees from top to bottom.
inline void LookAt(C3DCamera& camera, const vec2i& screen, const vec2i& place, double height, double pitch = 90,
                   double heading = 0) {
    constexpr double kDegree = std::numbers::pi / 180;
    constexpr float kHalfAngle = 25;
    const auto side = static_cast<float>(std::atan(std::tan(kHalfAngle * kDegree) * screen.x / screen.y) / kDegree);
    camera.SetOverview();
    camera.SetViewport(screen.x, screen.y);
    camera.SetProjectionAngles(kHalfAngle, kHalfAngle, side, side, 1, 100);
    if (pitch != 90) camera.ClearTopDown();
    camera.Rotate((pitch - 90) * kDegree, C3DCamera::TAxe::X);
    camera.Rotate(heading * kDegree, C3DCamera::TAxe::Y);
    camera.SetPosition({static_cast<double>(place.x), height, static_cast<double>(place.y)});
    camera.Update();
    const double back = height / std::tan(pitch * kDegree);
    camera.SetPosition({place.x - std::sin(heading * kDegree) * back / camera.GetLongitudeScale(), height,
                        place.y - std::cos(heading * kDegree) * back});
    camera.Update();
}
