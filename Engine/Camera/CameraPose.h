// Where the camera stands and looks, as a value. It never rolls.
#pragma once

#include <numbers>

#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Quaternion.h"
#include "Platform/Geometry/Vector2.h"

constexpr double ToRadians(double degrees) {
    return degrees * (std::numbers::pi / 180);
}
constexpr double ToDegrees(double radians) {
    return radians * (180 / std::numbers::pi);
}

// Along the line of sight the map is drawn this many altitudes far, at the most.
constexpr double kMaxGroundDepth = 6.6;

// The same meridian, in the copy of the world where it lies nearest to another one.
inline double GetNearestCopy(double x, double near) {
    return near + std::remainder(x - near, kWorldWidth);
}

inline bool IsFinite(const vec3d& point) {
    return vec3d::All([](double part) { return std::isfinite(part); }, point);
}

// In radians.
struct TCameraAngles {
    static constexpr double kStraightDown = std::numbers::pi / 2;

    double pitch = kStraightDown;  // below the horizon
    double heading = 0;            // from north toward east

    bool operator==(const TCameraAngles&) const = default;

    bool IsFinite() const { return std::isfinite(pitch) && std::isfinite(heading); }
    bool IsStraightDown() const { return pitch >= kStraightDown; }
    // The pitch within a quarter turn, and straight down if it nearly is; the heading from 0 up to a whole turn.
    TCameraAngles Normalized() const;

    // What the orientation has of a roll is dropped.
    static TCameraAngles FromOrientation(const z48PQuaternion<float>& orientation);
    z48PQuaternion<float> GetOrientation() const;
    // The line of sight in the world as it is drawn, of length 1.
    vec3d GetForward() const;
    // By how much it sinks. One that does not meet the ground where the map is drawn counts as one that just does.
    double GetDescent() const;
};

struct TCameraPose {
    vec3d position;  // map units: x eastward, y the altitude, z northward
    TCameraAngles angles;

    bool operator==(const TCameraPose&) const = default;

    // What the camera looks at: on the ground, unless that is too far away.
    vec3d GetTarget(double longitudeScale) const;
    static TCameraPose LookingAt(const vec3d& target, double distance, const TCameraAngles& angles,
                                 double longitudeScale);
    // The same pose, on this or the other side of the date line.
    TCameraPose GetCopyNear(const TCameraPose& other) const {
        return {{GetNearestCopy(position.x, other.position.x), position.y, position.z}, angles};
    }
};

// From the line of sight to the edges of the screen, in degrees.
struct TViewAngles {
    float top = 0;
    float bottom = 0;
    float left = 0;
    float right = 0;
};
