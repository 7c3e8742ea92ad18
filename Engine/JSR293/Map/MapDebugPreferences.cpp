/*
 * Passes debugging requests on to the engine parts that hold the values: navigation, world map,
 * sky and camera controller. Nothing is stored here but the service reference. Most calls need an
 * attached rendering area; without one, setters do nothing and getters return zero or false. Where
 * graphics state is involved, a TRenderStateSwitch is held for the length of the call.
 */
#include "Engine/JSR293/Map/MapDebugPreferences.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Sky.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Log.h"

using namespace z48Api;

// --- Of guidance and positions

bool CMapDebugPreferences::GetLinkDebugInfo(TLinkDebugData& link) {
    // Lives until the return, so the cursor lookup and the matching both run with this view's
    // state active.
    const CMapService::TRenderStateSwitch active(m_service);
    CNavigationService* const navigation = z48GetJSRServer()->GetClient().GetNavigationService(true);
    vec2i place;
    // The order matters: the view is asked only once a rendering area is attached, and place is
    // filled by the cursor lookup before the matching reads it. The first failing step ends the
    // chain with false, and link is then not passed on.
    return navigation && m_service.IsAttached() && m_service.GetView().GetCursorWorldPos(place, true) &&
           navigation->DebugMatchLink(place, link);
}
CGpsSys* CMapDebugPreferences::GetGpsSystem() {
    return &m_service.GetSceneMgr().GetEngine().GetGpsSys();
}
// Whether simulated drives write down their fixes.
void CMapDebugPreferences::SetTripTourValue(int32_t value) {
    CNavigationService* const navigation = z48GetJSRServer()->GetClient().GetNavigationService(true);
    if (navigation) navigation->GetGuidance().GetSimulation().SetGpsLogEnabled(value != 0);
}

// --- Of the satellite pictures and the globe

namespace {

// Common frame for the world map switches: activate the view's state, apply the change, request a
// full update and draw at once, so the result shows without waiting for another frame. Does
// nothing without a rendering area.
template <class F>
void ChangeWorldMap(CMapService& service, F change) {
    if (!service.IsAttached()) return;
    const CMapService::TRenderStateSwitch active(service);
    change(service.GetSceneMgr().GetWorldMap());
    service.GetSceneMgr().RequestUpdate(SU_ALL);
    service.RenderFrame();
}

}  // namespace

// The sky goes while the terrain is drawn by its edges.
void CMapDebugPreferences::ToggleSky() {
    ChangeWorldMap(m_service, [this](CWorldMap& world) {
        // Leaves only the lambda; the update and the frame in ChangeWorldMap still follow.
        if (!(m_service.GetView().satelliteMode & SM_TERRAIN)) return;
        CElvOGLRenderer& terrain = world.GetSatelliteData().GetTerrain().GetElvRenderer();
        terrain.ToggleTexturing();
        // Read after the toggle, so the sky follows the new state: on with textures, off without.
        m_service.GetView().sky->SetEnabled(terrain.IsTextured());
    });
}

void CMapDebugPreferences::ToggleSatelliteUpdates() {
    ChangeWorldMap(m_service, [](CWorldMap& world) { world.GetSatelliteData().ToggleFrozen(); });
}

void CMapDebugPreferences::ToggleWorldMapFlag() {
    ChangeWorldMap(m_service, [](CWorldMap& world) { world.GetGlobe().ToggleBuffers(); });
}

int32_t CMapDebugPreferences::GetSatelliteMemory() const {
    if (!m_service.IsAttached()) return 0;
    const CMapService::TRenderStateSwitch active(m_service);
    return m_service.GetSceneMgr().GetWorldMap().GetSatelliteData().GetMemoryUsage();
}

// --- The field of view

void CMapDebugPreferences::SetFrustumAngles(float top, float bottom, float right, float left) {
    // The controller takes angles together with a screen size, so the current viewport is handed
    // back unchanged. The named fields matter, as left and right come in the opposite order in the
    // parameters.
    if (!m_service.IsAttached()) return;
    const CMapService::TRenderStateSwitch active(m_service);
    CMapController& controller = m_service.GetController();
    const vec2i screen = controller.GetCamera().GetViewport();
    controller.SetScreenSize(screen.x, screen.y,
                             TViewAngles{.top = top, .bottom = bottom, .left = left, .right = right});
}

// The four getters differ only in the member they point to, so the check for a rendering area
// stands here once.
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

// A forced angle counts from 1 upwards; anything below means none is forced. With 0 forced, 20 at
// the top and 25 at the bottom, the result is 45.
float CMapDebugPreferences::GetVerticalViewAngle() const {
    if (!m_service.IsAttached()) return 0;
    const float forced = m_service.GetController().GetForcedFovAngle();
    return forced >= 1 ? forced : GetFrustumTop() + GetFrustumBottom();
}

// Changes nothing: both arguments are ignored and an error is logged.
void CMapDebugPreferences::SetHorizontalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetHorizontalViewAngle obsolete - call SetForcedFovAngle");
}

void CMapDebugPreferences::SetVerticalViewAngle(float, int32_t) {
    Z48_LOG(Error, "CMapService::SetVerticalViewAngle obsolete - call SetForcedFovAngle");
}

// --- Kept for the host

void CMapDebugPreferences::SetCameraFactor(float factor) {
    // Held by the controller, not here, so a value given without a rendering area is dropped. No
    // redraw is requested.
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
