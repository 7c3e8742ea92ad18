#include "Engine/JSR293/Map/MapDebugPreferences.h"

#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Unbuilt.h"

using namespace z48Api;

// --- Of guidance and positions

EApiResult CMapDebugPreferences::GetLinkDebugInfo(TLinkDebugInfo&) {
    Z48_UNBUILT(KNotSupported);
}
CGpsSys* CMapDebugPreferences::GetGpsSystem() {
    Z48_UNBUILT(nullptr);
}
void CMapDebugPreferences::SetTripTourValue(int32_t) {
    Z48_UNBUILT();
}

// --- Of the satellite pictures and the globe

void CMapDebugPreferences::ToggleSky() {
    Z48_UNBUILT();
}
void CMapDebugPreferences::ToggleSatelliteUpdates() {
    Z48_UNBUILT();
}
void CMapDebugPreferences::ToggleWorldMapFlag() {
    Z48_UNBUILT();
}
int32_t CMapDebugPreferences::GetSatelliteMemory() const {
    Z48_UNBUILT(0);
}

// --- The field of view

void CMapDebugPreferences::SetFrustumAngles(float top, float bottom, float right, float left) {
    if (!m_service.IsAttached()) return;
    const CMapService::TRenderStateSwitch active(m_service);
    CMapController& controller = m_service.GetController();
    const vec2i screen = controller.GetCamera().GetViewport();
    controller.SetScreenSize(screen.x, screen.y,
                             TViewAngles{.top = top, .bottom = bottom, .left = left, .right = right});
}

float CMapDebugPreferences::GetFrustumAngle(float TFrustumParams::*side) const {
    return m_service.IsAttached() ? m_service.GetController().GetCamera().GetFrustum().GetParams().*side : 0;
}

float CMapDebugPreferences::GetFrustumTop() const {
    return GetFrustumAngle(&TFrustumParams::top);
}
float CMapDebugPreferences::GetFrustumBottom() const {
    return GetFrustumAngle(&TFrustumParams::bottom);
}
float CMapDebugPreferences::GetFrustumRight() const {
    return GetFrustumAngle(&TFrustumParams::right);
}
float CMapDebugPreferences::GetFrustumLeft() const {
    return GetFrustumAngle(&TFrustumParams::left);
}

float CMapDebugPreferences::GetVerticalViewAngle() const {
    if (!m_service.IsAttached()) return 0;
    const float forced = m_service.GetController().GetForcedFovAngle();
    return forced >= 1 ? forced : GetFrustumTop() + GetFrustumBottom();
}

void CMapDebugPreferences::SetHorizontalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetHorizontalViewAngle obsolete - call SetForcedFovAngle");
}

void CMapDebugPreferences::SetVerticalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetVerticalViewAngle obsolete - call SetForcedFovAngle");
}

// --- Kept for the host

void CMapDebugPreferences::SetCameraFactor(float factor) {
    if (m_service.IsAttached()) m_service.GetController().GetHostValues().factor = factor;
}

float CMapDebugPreferences::GetCameraFactor() const {
    return m_service.IsAttached() ? m_service.GetController().GetHostValues().factor : 0;
}

void CMapDebugPreferences::SetCameraFlag(bool on) {
    if (m_service.IsAttached()) m_service.GetController().GetHostValues().flag = on;
}

void CMapDebugPreferences::SetCameraAngles(float first, float second) {
    if (!m_service.IsAttached()) return;
    CMapController::THostValues& values = m_service.GetController().GetHostValues();
    values.angles[0] = first;
    values.angles[1] = second;
}
