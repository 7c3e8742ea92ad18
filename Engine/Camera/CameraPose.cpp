/*
 * Converts camera angles to and from a quaternion and ties a pose to the point it looks at.
 * LookingAt undoes GetTarget if it gets the same angles and longitudeScale, and the altitude
 * divided by GetDescent as its distance.
 */
#include "Engine/Camera/CameraPose.h"

TCameraAngles TCameraAngles::FromOrientation(const z48PQuaternion<float>& orientation) {
    // A pitch above the horizon may arrive as a large positive angle: 350 degrees becomes -10.
    const vec3 degrees = orientation.GetEulerAngles();
    return {ToRadians(degrees.x > 180 ? degrees.x - 360 : degrees.x), ToRadians(degrees.y)};
}

z48PQuaternion<float> TCameraAngles::GetOrientation() const {
    z48PQuaternion<float> orientation;
    orientation.SetFromAxisAngle(heading, vec3::UnitY());
    orientation.Rotate(pitch, vec3::UnitX());
    return orientation;
}

vec3d TCameraAngles::GetForward() const {
    return {std::sin(heading) * std::cos(pitch), -std::sin(pitch), std::cos(heading) * std::cos(pitch)};
}

double TCameraAngles::GetDescent() const {
    // The lower bound keeps GetTarget from dividing by zero when the sight is level or rising; its
    // way is then 6.6 altitudes long.
    return std::max(std::sin(pitch), 1 / kMaxGroundDepth);
}

TCameraAngles TCameraAngles::Normalized() const {
    constexpr double kTurn = 2 * std::numbers::pi, kTolerance = ToRadians(0.001);
    // fmod keeps the sign, so -90 degrees stays negative here and becomes 270 below.
    const double turned = std::fmod(heading, kTurn);
    return {pitch > kStraightDown - kTolerance ? kStraightDown : std::max(pitch, -kStraightDown),
            turned < 0 ? turned + kTurn : turned};
}

vec3d TCameraPose::GetTarget(double longitudeScale) const {
    const vec3d way = angles.GetForward() * (position.y / angles.GetDescent());
    return position + vec3d(way.x / longitudeScale, way.y, way.z);
}

TCameraPose TCameraPose::LookingAt(const vec3d& target, double distance, const TCameraAngles& angles,
                                   double longitudeScale) {
    const vec3d way = angles.GetForward() * distance;
    return {target - vec3d(way.x / longitudeScale, way.y, way.z), angles};
}
