#include "Engine/Managers/Position/VehicleOnMap.h"

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"

bool CVehicleOnMap::TurnsWithVehicle(const IViewOwner& owner) {
    return owner.GetPositionIconMode() == 4 || TurnsWithCompass(owner);
}

bool CVehicleOnMap::TurnsWithCompass(const IViewOwner& owner) {
    return owner.GetPositionIconMode() == 3;
}

void CVehicleOnMap::MoveTo(const CNavigationArrow::TFix& fix, float viewDistance) {
    m_motion = {.heading = static_cast<float>(fix.heading.value_or(m_motion.heading)),
                .speed = viewDistance,
                .hasUsableSpeed = true};
    m_hasHeading |= fix.heading.has_value();
    const std::optional<vec2d> last = m_arrow.GetPosition();
    m_arrow.UpdateFix(fix);
    if (IEngineServices* services = m_scene.GetEngine().GetOwner().GetServices()) {
        const vec2d degrees = fix.position / kMapUnitsPerDegree;
        services->SetPositionOnMapServices(z48ApiImpl::CCoordinatesImpl(degrees.y, degrees.x));
    }
    for (CSceneView* view : m_scene.GetViews()) {
        view->controller->FollowGpsUpdate(fix.position, GetMotion(*view).heading, viewDistance);
        RequestUpdate(*view, last);
    }
}

TVehicleMotion CVehicleOnMap::GetMotion(const CSceneView& view) const {
    TVehicleMotion motion = m_motion;
    if (!TurnsWithVehicle(view.owner)) motion.heading = static_cast<float>(view.controller->GetCameraAngles().heading);
    return motion;
}

void CVehicleOnMap::Remove() {
    m_motion.hasUsableSpeed = false;
    if (!m_arrow.GetPosition()) return;
    m_arrow.SetPosition(std::nullopt);
    m_scene.RequestUpdateOfAllViews(SU_LIGHT | SU_POSITION);
}

void CVehicleOnMap::PrepareFrame() {
    if (!m_motion.hasUsableSpeed) {
        const CGpsSys& gps = m_scene.GetEngine().GetGpsSys();
        const std::optional<vec2i> place = gps.GetLastKnownPosition();
        m_arrow.SetPosition(place ? std::optional(vec2d(*place)) : std::nullopt);
        if (const auto kind = gps.GetLastKnownPositionKind()) m_arrow.SetPositionKind(*kind);
    }
    const int32_t mode = m_scene.GetViewOwner()->GetPositionIconMode();
    m_arrow.PrepareFrame(m_motion.hasUsableSpeed, m_hasHeading && (mode == 2 || mode == 3));
}

// It may have gone out of the view, or come into it.
void CVehicleOnMap::RequestUpdate(CSceneView& view, const std::optional<vec2d>& last) const {
    const CMapController& controller = *view.controller;
    const auto isVisible = [&](const std::optional<vec2d>& place) {
        return place && controller.IsPointVisible(vec2i(*place));
    };
    if (!view.IsAtRest()) return;
    if (!isVisible(last) && !isVisible(m_arrow.GetPosition())) return;
    view.RequestUpdate(SU_POSITION | SU_LIGHT);
    if (view.owner.IsFollowingPosition()) view.RequestUpdate(SU_FULL);
}

void CVehicleOnMap::CenterOnVehicle(CSceneView& view, bool animate, int32_t level) const {
    constexpr int32_t kCountryLevel = 58;
    constexpr float kStanding = 0.001f;
    if (!m_arrow.GetPosition()) return;
    const vec2i place(*m_arrow.GetPosition());
    CMapController& controller = *view.controller;
    // Maps reach across the borders of their countries, which the world map tells coarsely.
    const bool isInMap = m_scene.GetNavigationSys()->HasUsableFix(true) ||
                         m_scene.GetMaps().GetList()->GetMapIndexAtPosition(place) >= 0;
    float altitude = controller.GetCameraAltitude();
    if (level != -1) {
        altitude = controller.GetZoomLevelValue(level);
    } else if (!isInMap) {
        altitude = ZoomLevels::GetAltitude(kCountryLevel);
    } else if (m_motion.speed > kStanding) {
        altitude = controller.GetAltitudeForSpeed(m_motion.speed);
    }
    controller.FollowPosition(place, altitude, GetMotion(view).heading, animate,
                              level != -1 || !isInMap || m_motion.speed <= kStanding);
}
