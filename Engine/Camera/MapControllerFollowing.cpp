// How does the view go after the vehicle?
#include "Engine/Camera/MapController.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr float kStandstill = 0.001f;

}  // namespace

// ---- The automatic zoom

void CMapController::ResetInteractionTime() {
    m_follow.autoZoomArmed = false;
    m_follow.lastInteraction = z48PClock::Steady();
}

void CMapController::ClearAutoZoom() {
    m_follow.autoZoomArmed = false;
    m_follow.lastInteraction.reset();
}

void CMapController::ArmAutoZoom() {
    constexpr int64_t kPatience = 10'000'000;  // microseconds
    const std::optional<int64_t>& last = m_follow.lastInteraction;
    m_follow.autoZoomArmed = m_scene.IsAutoZoomOn() && (!last || z48PClock::Steady() - *last > kPatience);
}

// A flat view reaches far ahead from low down: up to a pitch of 24 degrees a twelfth of the altitude will do.
float CMapController::GetAltitudeForSpeed(float speed) const {
    constexpr double kFlatSine = 0.406737, kFlatFactor = 1.0 / 12;
    const double steepness = std::max(std::sin(GetCameraAngles().pitch) - kFlatSine, 0.0) / (1 - kFlatSine);
    return std::max(GetMinAltitude(), static_cast<float>(speed * std::lerp(kFlatFactor, 1.0, steepness)));
}

double CMapController::ChooseFollowAltitude(float speed) const {
    constexpr int32_t kOverviewLevel = 80;
    if (!m_follow.autoZoomArmed) return m_camera.GetHeight();
    if (!m_scene.GetMapBaseValues() || !m_scene.GetVehicleMotion().hasUsableSpeed) {
        return ZoomLevels::GetAltitude(kOverviewLevel);
    }
    return speed > kStandstill ? LimitAltitude(GetAltitudeForSpeed(speed)) : m_camera.GetHeight();
}

// ---- Following

double CMapController::GetFollowHeading(double altitude, double heading) const {
    return ZoomLevels::FindNearestZoomLevel(static_cast<float>(altitude)) < kFirstTurningLevel ? 0 : heading;
}

void CMapController::SetFirstPersonView(float pitch, float headingOffset) {
    if (!std::isfinite(pitch) || !std::isfinite(headingOffset)) return;
    m_follow.firstPersonPitch = pitch;
    m_follow.headingOffset = headingOffset;
}

void CMapController::FollowPosition(const vec2i& place, float altitude, float heading, bool animate, bool keepFollow) {
    constexpr int32_t kFirstLevel = 105;
    if (!(altitude > 0)) altitude = m_follow.altitude > 0 ? m_follow.altitude : ZoomLevels::GetAltitude(kFirstLevel);
    altitude = static_cast<float>(LimitAltitude(altitude));
    if (animate) {
        m_follow.keepAfterFlight = keepFollow;
    } else {
        ResetInteractionTime();
    }
    CentreOnMapPoint(place, GetCursorPoint(), animate ? EMoveMode::Fly : EMoveMode::Jump, altitude,
                     TCameraAngles{GetCameraAngles().pitch, GetFollowHeading(altitude, heading)}, true);
}

void CMapController::FollowGpsUpdate(const vec2d& position, float heading, float speed) {
    if (!IsFinite({position.x, 0, position.y})) return;
    if (!std::isfinite(heading)) heading = static_cast<float>(GetCameraAngles().heading);
    m_follow.target = position;

    if (IsAnimationActive() && !IsViewSwitchActive()) {
        if (!m_run->follows) return;
        AimFlightAt(position, heading);
        SelectCurrentMapForView();
    } else if (m_scene.IsFollowingPosition()) {
        FollowVehicle(position, heading, speed);
    }
}

// As well as can be seen: less than a pixel is no reason to draw the whole map anew.
bool CMapController::ShowsVehicle(const vec2d& position, double heading, double altitude) const {
    constexpr double kSameHeading = ToRadians(0.05), kSameAltitude = 0.001;
    const double height = m_camera.GetHeight();
    return !IsDirty() && !m_scene.IsFirstPerson() &&
           GetScreenPoint({ToFine(position.x), ToFine(position.y)}) == GetCursorPoint() &&
           std::abs(std::remainder(heading - GetCameraAngles().heading, 2 * std::numbers::pi)) < kSameHeading &&
           std::abs(altitude - height) < kSameAltitude * height;
}

void CMapController::FollowVehicle(const vec2d& position, float heading, float speed) {
    const int32_t level = GetZoomLevel();
    SelectCurrentMapForView();
    ArmAutoZoom();
    const TCameraAngles angles = {GetCameraAngles().pitch,
                                  GetFollowHeading(m_camera.GetHeight(), heading) + ToRadians(m_follow.headingOffset)};
    if (ShowsVehicle(position, angles.heading, ChooseFollowAltitude(speed))) return m_scene.LoadTiles();
    SetAngles(angles);
    if (m_scene.IsFirstPerson()) {
        StandAt(position);
    } else {
        Centre({position.x, ChooseFollowAltitude(speed), position.y}, GetCursorPoint(), EMoveMode::Jump,
               GetCameraAngles());
        m_follow.altitude = GetCameraAltitude();
    }
    m_scene.LoadTiles();
    if (GetZoomLevel() != level) m_scene.OnZoomLevelChanged();
}

// Eyes are lower than the camera may otherwise go, and so near to the ground even 1/32 of a unit would be a jolt.
void CMapController::StandAt(const vec2d& position) {
    constexpr double kEyeHeight = 1.25;
    SetCameraPosition({position.x, kEyeHeight, position.y});
    SetPitch(m_follow.firstPersonPitch, false, false);

    vec3i fine = m_camera.GetPositionFixed();
    fine.y = ToFine(kEyeHeight);
    const auto getRest = [](double units) {
        return static_cast<float>(std::clamp(units * kFineUnits - ToFine(units), -0.5, 0.5));
    };
    m_camera.SetPositionFixed(fine, {getRest(position.x), 0, getRest(position.y)}, false);
}

// ---- While an animation runs

// The vehicle has moved on since the flight to it began.
void CMapController::AimFlightAt(const vec2d& position, float heading) {
    TCameraPose& to = *m_run->to;
    const vec3d point(position.x, to.position.y, position.y);
    const double turned = GetFollowHeading(point.y, heading);
    if (m_scene.IsFirstPerson()) {
        to = Limited({point, {ToRadians(m_follow.firstPersonPitch), turned + ToRadians(m_follow.headingOffset)}});
    } else {
        to = FindPose(point, GetCursorPoint(), {to.angles.pitch, turned});
    }
    m_animation.FlyTo(m_run->from, to.GetCopyNear(m_run->from));
}

// The animation gives only the pitch and the altitude. Place and heading are those of the vehicle.
void CMapController::TakeStepWhileFollowing(const TCameraPose& pose) {
    const TVehicleMotion vehicle = m_scene.GetVehicleMotion();
    if (!IsViewSwitchActive()) {
        const vec2d target = m_follow.target.value_or(FindGround(GetCursorPoint()));
        Show({target.x, pose.position.y, target.y}, GetCursorPoint(),
             {pose.angles.pitch, GetFollowHeading(pose.position.y, vehicle.heading)});
        return;
    }
    const TAnchor anchor = MakeAnchor();
    SetAngles({pose.angles.pitch, GetCameraAngles().heading});
    if (!m_follow.autoZoomArmed) {
        SetHeight(LimitAltitude(pose.position.y));
    } else if (vehicle.speed > kStandstill) {
        SetHeight(LimitAltitude(GetAltitudeForSpeed(vehicle.speed)));
    }
    RestoreAnchor(anchor);
}
