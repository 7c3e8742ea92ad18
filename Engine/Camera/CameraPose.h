// Where the camera stands and looks, as a value. It never rolls.
#pragma once

#include <numbers>

#include "Platform/Quaternion.h"
#include "Platform/Vector2.h"

constexpr double ToRadians(double degrees) {
    return degrees * (std::numbers::pi / 180);
}
constexpr double ToDegrees(double radians) {
    return radians * (180 / std::numbers::pi);
}

// Map units once round the world.
constexpr int32_t kWorldWidth = 36000000;

// In radians.
struct TCameraAngles {
    static constexpr double kStraightDown = std::numbers::pi / 2;

    double pitch = kStraightDown;  // below the horizon
    double heading = 0;            // from north toward east

    bool operator==(const TCameraAngles&) const = default;

    // What the orientation has of a roll is dropped.
    static TCameraAngles FromOrientation(const z48PQuaternion<float>& orientation);
    z48PQuaternion<float> GetOrientation() const;
    // The line of sight in the world as it is drawn, of length 1.
    vec3d GetForward() const;
};

struct TCameraPose {
    vec3d position;  // map units: x eastward, y the altitude, z northward
    TCameraAngles angles;

    bool operator==(const TCameraPose&) const = default;
};

// From the line of sight to the edges of the screen, in degrees.
struct TViewAngles {
    float top = 0;
    float bottom = 0;
    float left = 0;
    float right = 0;
};
