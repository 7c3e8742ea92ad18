/*
 * Keeps the direction of the light and decides when it counts as changed. SetLight stores a
 * direction and raises the generation, while UpdateSun merely computes where the sun's light comes
 * from and leaves it in m_sun; handing that on to SetLight is up to the caller. Changed settings
 * ask the scene for an update.
 */
#include "Engine/Graphics/SceneLight.h"

#include <cmath>

#include "Engine/Camera/CameraPose.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/SunInfo.h"

namespace {

// Less than that nobody sees.
bool IsSameLight(const vec3& a, const vec3& b) {
    constexpr float kTolerance = 0.004f;
    return std::abs(a.x - b.x) <= kTolerance && std::abs(a.y - b.y) <= kTolerance && std::abs(a.z - b.z) <= kTolerance;
}

vec3 RaiseGrazingLight(const vec3& direction) {
    constexpr float kLeastSlope = 0.2f;
    constexpr float kHorizontal = 0.8f;
    // Light that points upward or falls steeply enough passes unchanged. (0.6, -0.1, 0.8) becomes
    // about (0.48, -0.2, 0.64), which no longer has length 1.
    if (direction.y > 0 || direction.y <= -kLeastSlope) return direction;
    z48PVec2<float> ground(direction.x, direction.z);
    ground.NormalizeFast();
    return {ground.x * kHorizontal, -kLeastSlope, ground.y * kHorizontal};
}

}  // namespace

bool CSceneLight::IsLightOld() const {
    constexpr double kLifetime = 60000;
    return !m_age.IsRunning() || m_age.GetElapsed(z48PChronometer::Milliseconds) >= kLifetime;
}

void CSceneLight::SetLight(const vec3& direction) {
    m_isDirty = false;
    const vec3 light = RaiseGrazingLight(direction);
    // Compared after raising, as m_light holds raised values. An old light is stored again even if
    // it is the same, which restarts its age and raises the generation.
    if (IsSameLight(light, m_light) && !IsLightOld()) return;
    m_light = light;
    ++m_generation;
    m_age.Reset();
    m_age.Start();
}

void CSceneLight::SetDateTime(std::optional<z48PTime> time) {
    if (m_time != time) RequestUpdate();
    m_time = time;
    m_isDirty = true;
}

void CSceneLight::SetSunMode(int32_t mode) {
    if (m_sunMode != mode) RequestUpdate();
    m_sunMode = mode;
    m_isDirty = true;
}

void CSceneLight::SwitchSun(bool on) {
    if (m_isSunOn != on) RequestUpdate();
    m_isSunOn = on;
}

void CSceneLight::RequestUpdate() {
    constexpr uint32_t kEverything = 3;
    m_scene.RequestUpdate(kEverything);
}

void CSceneLight::UpdateSun(const vec2i& place) {
    TSunInfo info;
    info.longitude = place.x / kMapUnitsPerDegree;
    info.latitude = place.y / kMapUnitsPerDegree;
    info.time = m_time ? *m_time : z48PTime::GetCurrentTime();
    // If the computation fails, the previous sun stays.
    if (ComputeSun(info)) m_sun = SunDirection(info.zenith, info.azimuth);
}

vec3 CSceneLight::SunDirection(double zenith, double azimuth) {
    const double z = ToRadians(zenith), a = ToRadians(azimuth);
    // This is the way the light travels, not the way to the sun: zenith 0 gives (0, -1, 0), and a
    // sun on the horizon at azimuth 90 gives (-1, 0, 0).
    return vec3(z48PVector3<double>(-std::sin(z) * std::sin(a), -std::cos(z), -std::sin(z) * std::cos(a)));
}
