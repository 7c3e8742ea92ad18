#include "Engine/Managers/SceneWorld.h"

#include "Platform/Unbuilt.h"

bool CSceneWorld::IsCountryShown(uint8_t) const {
    Z48_UNBUILT(false);
}
bool CSceneWorld::IsCountryInstalled(uint8_t, int32_t) const {
    Z48_UNBUILT(false);
}
float CSceneWorld::GetDotsPerInch() const {
    Z48_UNBUILT(0);
}
vec2i CSceneWorld::MapToScreen(const vec2i&) const {
    Z48_UNBUILT({});
}
vec2i CSceneWorld::ScreenToMap(const vec2i&) const {
    Z48_UNBUILT({});
}
