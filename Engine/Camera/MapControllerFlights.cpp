// Which animation takes the camera there, and how fast?
#include "Engine/Camera/MapController.h"

// As far as the camera can go, and no farther than twice round the world.
TCameraPose CMapController::Limited(const TCameraPose& pose) {
    constexpr C3DCamera::TBounds kBounds;
    vec3d position = pose.position;
    position.Clamp({2.0 * kWorldWidth, kBounds.max.y, kWorldWidth / 2.0});
    position.y = std::max(position.y, kBounds.min.y);
    return {position, pose.angles.Normalized()};
}

void CMapController::SetRectFlight(bool on, const recti& rect, const vec2i& pixel) {
    m_rectFlight = on ? std::optional(TRectFlight{rect, pixel}) : std::nullopt;
}

// From there the camera sees enough of its way without rising.
double CMapController::GetOverviewAltitude(const vec3d& from, const vec3d& to) const {
    const recti way(vec2i(vec2d(from.x, from.z)), vec2i(vec2d(to.x, to.z)));
    return std::max(GetAltitudeForRect(way) * 0.5, 1.6 * to.y);
}

bool CMapController::FlyTo(const TCameraPose& to, bool follows, bool curve) {
    constexpr int32_t kShort = 1200, kLong = 2400, kLongest = 8000;
    if (!IsFinite(to.position) || !to.angles.IsFinite()) return false;
    const TCameraPose from = GetCameraPose(), end = Limited(to).GetCopyNear(from);

    TAnimationSettings settings = {.ease = eEaseOutSmooth, .keyCount = 40};
    if (m_rectFlight) {
        settings.kind = EAnimationKind::RectFlight;
        if (!m_rectFlight->rect.IsEmpty()) settings.altitudeLimit = GetOverviewAltitude(from.position, end.position);
    }
    if (curve) settings.flags |= TAnimationSettings::kCurvedPathFlag;
    if (follows || (m_rectFlight && from.position.y < settings.altitudeLimit)) {
        settings.flags |= TAnimationSettings::kKeepCurveFlag;
    }
    settings.minDuration = follows || m_rectFlight ? kLong : kShort;
    settings.maxDuration = IsAtGlobeAltitude() ? settings.minDuration : kLongest;

    CCameraAnimation* animation = PrepareAnimation(settings);
    if (!animation) return false;
    animation->FlyTo(from, end);
    OnAnimationStarted({.to = end, .follows = follows});
    return true;
}

bool CMapController::StartUpFlight(const vec3d& from, const vec3d& to) {
    constexpr int32_t kDuration = 6000;
    if (IsAnimationActive() || !IsFinite(to)) return false;
    if (!Centre(from, GetSceneCursor(), EMoveMode::Jump, GetCameraAngles())) return false;
    CCameraAnimation* animation = PrepareAnimation({.kind = EAnimationKind::StartUp,
                                                    .ease = eEaseOutSmooth,
                                                    .flags = TAnimationSettings::kCurvedPathFlag,
                                                    .keyCount = 40,
                                                    .minFrames = 10,
                                                    .minDuration = kDuration,
                                                    .maxDuration = kDuration});
    const TCameraPose end = Limited({to, {}});
    animation->FlyFromAbove(Limited({from, {}}), end);
    OnAnimationStarted({.to = end});
    return true;
}

bool CMapController::StartRouteFlyOver(std::span<const vec2d> points, int32_t length, float endAltitude,
                                       const TCameraAngles& endAngles) {
    const auto isOnMap = [](const vec2d& point) {
        return std::abs(point.x) <= kWorldWidth && std::abs(point.y) <= kWorldWidth;
    };
    if (points.size() < 2 || !std::all_of(points.begin(), points.end(), isOnMap)) return false;
    if (std::isnan(endAltitude) || !endAngles.IsFinite()) return false;
    CCameraAnimation* animation = PrepareAnimation(
        {.ease = eEaseOutSmooth, .keyCount = 40, .minFrames = 5, .minDuration = 1800, .maxDuration = 10000});
    if (!animation) return false;

    const TCameraPose end = {{points.back().x, LimitAltitude(endAltitude), points.back().y}, endAngles.Normalized()};
    animation->FlyOverRoute({.points = points,
                             .length = std::max<double>(length, 0),
                             .startAltitude = m_camera.GetHeight(),
                             .endAltitude = end.position.y,
                             .startAngles = GetCameraAngles(),
                             .endAngles = end.angles});
    OnAnimationStarted({.to = end});
    return true;
}

bool CMapController::StartRouteAnimation(int32_t id, int32_t duration, int32_t minFrames) {
    CCameraAnimation* animation =
        PrepareAnimation({.kind = EAnimationKind::Route, .minFrames = minFrames, .minDuration = duration});
    if (!animation) return false;
    animation->BuildTimer();
    animation->Start();
    m_run = {.from = GetCameraPose(), .routeId = id};
    return true;
}
