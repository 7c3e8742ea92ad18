#include "Engine/Graphics/SceneLight.h"

#include "Platform/Unbuilt.h"

bool CSceneLight::CreatePools() {
    Z48_UNBUILT(true);
}

bool CSceneLight::NeedsRefresh() const {
    Z48_UNBUILT(false);
}
bool CSceneLight::IsLightOld() const {
    Z48_UNBUILT(false);
}
void CSceneLight::SetLight(const vec3&) {
    Z48_UNBUILT();
}

void CSceneLight::SetDateTime(z48PTime) {
    Z48_UNBUILT();
}
void CSceneLight::SetSunMode(int32_t) {
    Z48_UNBUILT();
}
void CSceneLight::EnableSun() {
    Z48_UNBUILT();
}
void CSceneLight::DisableSun() {
    Z48_UNBUILT();
}
void CSceneLight::UpdateSun(const vec2i&) {
    Z48_UNBUILT();
}
vec3 CSceneLight::SunDirection(double, double) {
    Z48_UNBUILT(vec3());
}
