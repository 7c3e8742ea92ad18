/*
 * Sets and reads the field of view of the camera, and passes a few values of the host to the map
 * controller. The controller belongs to the view, so these operations first ask whether a
 * rendering area is attached; without one, setters drop their values and getters return 0.
 * Changing the frustum also needs the engine to work for this service, so that one holds a
 * TRenderStateSwitch.
 */
#include "Engine/JSR293/Map/MapPreferences3.h"

#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Unbuilt.h"

using namespace z48Api;

// --- Of guidance and positions

EApiResult CMapPreferences3::GetLinkDebugInfo(TLinkDebugInfo&) {
    Z48_UNBUILT(KNotSupported);
}
CGpsSys* CMapPreferences3::GetGpsSystem() {
    Z48_UNBUILT(nullptr);
}
void CMapPreferences3::SetTripTourValue(int32_t) {
    Z48_UNBUILT();
}

// --- Of the satellite pictures and the globe

void CMapPreferences3::ToggleSky() {
    Z48_UNBUILT();
}
void CMapPreferences3::ToggleSatelliteUpdates() {
    Z48_UNBUILT();
}
void CMapPreferences3::ToggleWorldMapFlag() {
    Z48_UNBUILT();
}
int32_t CMapPreferences3::GetSatelliteMemory() const {
    Z48_UNBUILT(0);
}

// --- The field of view

void CMapPreferences3::SetFrustumAngles(float top, float bottom, float right, float left) {
    if (!m_service.IsAttached()) return;
    const CMapService::TRenderStateSwitch active(m_service);
    CMapController& controller = m_service.GetController();
    // The controller takes size and angles together, so the present size is read and handed back
    // unchanged.
    const vec2i screen = controller.GetCamera().GetViewport();
    // The parameters come as right then left, the fields as left then right. Naming the fields
    // keeps the two sides from being swapped.
    controller.SetScreenSize(screen.x, screen.y,
                             TViewAngles{.top = top, .bottom = bottom, .left = left, .right = right});
}

// The pointer to a member picks the side, so the four getters below share a single check for
// attachment.
float CMapPreferences3::GetFrustumAngle(float TFrustumParams::*side) const {
    return m_service.IsAttached() ? m_service.GetController().GetCamera().GetFrustum().GetParams().*side : 0;
}

float CMapPreferences3::GetFrustumTop() const {
    return GetFrustumAngle(&TFrustumParams::top);
}
float CMapPreferences3::GetFrustumBottom() const {
    return GetFrustumAngle(&TFrustumParams::bottom);
}
float CMapPreferences3::GetFrustumRight() const {
    return GetFrustumAngle(&TFrustumParams::right);
}
float CMapPreferences3::GetFrustumLeft() const {
    return GetFrustumAngle(&TFrustumParams::left);
}

float CMapPreferences3::GetVerticalViewAngle() const {
    if (!m_service.IsAttached()) return 0;
    const float forced = m_service.GetController().GetForcedFovAngle();
    // A forced angle below 1 counts as none. With none forced, a top of 20 and a bottom of 25 give
    // 45; with 60 forced the result is 60, whatever the sides are.
    return forced >= 1 ? forced : GetFrustumTop() + GetFrustumBottom();
}

// Both arguments are ignored and the view stays as it is; the log names the call to use instead.
void CMapPreferences3::SetHorizontalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetHorizontalViewAngle obsolete - call SetForcedFovAngle");
}

void CMapPreferences3::SetVerticalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetVerticalViewAngle obsolete - call SetForcedFovAngle");
}

// --- Kept for the host

void CMapPreferences3::SetCameraFactor(float factor) {
    // Written through the reference straight into the controller's own values. No update is
    // requested.
    if (m_service.IsAttached()) m_service.GetController().GetHostValues().factor = factor;
}

float CMapPreferences3::GetCameraFactor() const {
    return m_service.IsAttached() ? m_service.GetController().GetHostValues().factor : 0;
}

void CMapPreferences3::SetCameraFlag(bool on) {
    if (m_service.IsAttached()) m_service.GetController().GetHostValues().flag = on;
}

void CMapPreferences3::SetCameraAngles(float first, float second) {
    if (!m_service.IsAttached()) return;
    CMapController::THostValues& values = m_service.GetController().GetHostValues();
    // Stored as they come, with no check of their range.
    values.angles[0] = first;
    values.angles[1] = second;
}
