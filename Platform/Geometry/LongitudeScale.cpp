#include "Platform/Geometry/LongitudeScale.h"

#include <algorithm>
#include <cmath>
#include <numbers>

double GetLongitudeScale(double latitude, double altitude, bool inSteps) {
    constexpr double kMinScale = 0.34;
    constexpr double kWorldScale = 0.8, kWorldAltitude = 1000000, kBlendAltitude = 500000;
    constexpr double kStepsOfOne = 20;

    if (altitude > kWorldAltitude) return kWorldScale;
    // A line of sight may meet the plane of the map beyond the poles.
    const double angle = std::clamp(latitude, -90.0, 90.0) * (std::numbers::pi / 180);
    double scale = std::max(std::cos(angle), kMinScale);
    if (altitude > kBlendAltitude) {
        scale += (kWorldScale - scale) * (altitude - kBlendAltitude) / (kWorldAltitude - kBlendAltitude);
    }
    // The nearest step, of two the lower one.
    return inSteps ? std::ceil(scale * kStepsOfOne - 0.5) / kStepsOfOne : scale;
}
