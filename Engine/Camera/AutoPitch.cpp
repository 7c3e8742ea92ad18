/*
 * Sets the view's pitch by altitude: the default low down, straight down high up, and in between a
 * blend whose range moves when another pitch is chosen.
 */
#include "Engine/Camera/AutoPitch.h"

#include "Engine/Camera/CameraPose.h"

void CAutoPitch::SetDefaultPitch(float degrees, bool force, float altitude, float globeAltitude) {
    constexpr float kSamePitch = 0.001f, kCustomReach = 4;
    const bool chosen = force || std::abs(degrees - m_defaultPitch) > kSamePitch;
    m_defaultPitch = degrees;
    if (!chosen) return;
    m_enabled = false;
    if (altitude <= kRange.near) return;
    // std::clamp requires globeAltitude to be at least kRange.far. Chosen at 1,000,000, the range
    // ends at 4,000,000, or at globeAltitude if that is lower.
    m_customRange = {altitude, std::clamp(kCustomReach * altitude, kRange.far, globeAltitude)};
}

double CAutoPitch::GetPitch(float altitude) const {
    if (altitude >= kRange.far) return TCameraAngles::kStraightDown;
    const double lowest = ToRadians(m_defaultPitch);
    if (altitude <= kRange.near) return lowest;
    const TRange range = m_customRange.value_or(kRange);
    const double squared = double{altitude} * altitude;
    return std::lerp(lowest, TCameraAngles::kStraightDown, squared / (squared + double{range.near} * range.far));
}
