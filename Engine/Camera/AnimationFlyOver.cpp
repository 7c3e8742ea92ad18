// How does the camera fly along a route?
#include "Engine/Camera/Animation.h"
#include "Platform/Geometry/Geometry3D.h"
#include "Platform/Geometry/Polyline2D.h"

namespace {

using TPoints = z48std::vector<vec2d>;

double GetGroundDistance(const vec2d& a, const vec2d& b, double longitudeScale) {
    return std::hypot((b.x - a.x) * longitudeScale, b.y - a.y);
}

void AppendSimplified(std::span<const vec2d> points, double tolerance, TPoints& to) {
    z48std::vector<uint32_t> kept;
    z48PGeometry2D::SimplifyPolyline(points, tolerance, kept);
    for (const uint32_t index : kept) to.push_back(points[index]);
}

// Without the bends that samples so far apart could not show. Unless it is to be simple, the route is smoothed much
// more than that, but its last tenth is followed closely.
TPoints Simplify(std::span<const vec2d> points, double spacing, bool simple) {
    TPoints smooth;
    const size_t first = points.size() * 9 / 10;
    if (simple || first < 2) {
        AppendSimplified(points, spacing * 0.15, smooth);
    } else {
        AppendSimplified(points.first(first), spacing * 0.8, smooth);
        AppendSimplified(points.subspan(first - 1), spacing * 0.08, smooth);
    }
    return smooth;
}

// So many points at even distances along the route, from its first point to its last one.
TPoints ResampleRoute(const TRouteFlyOver& route, int32_t count, bool simple, double longitudeScale) {
    const TPoints line = Simplify(route.points, route.length / (count - 1), simple);
    const auto getLength = [&](size_t end) { return GetGroundDistance(line[end - 1], line[end], longitudeScale); };
    double length = 0;
    for (size_t end = 1; end < line.size(); ++end) length += getLength(end);

    TPoints samples = {line.front()};
    size_t end = 1;
    double passed = 0;  // up to the start of the segment
    for (int32_t sample = 1; sample + 1 < count; ++sample) {
        const double wanted = length * sample / (count - 1);
        while (end + 1 < line.size() && passed + getLength(end) < wanted) passed += getLength(end++);
        samples.push_back(
            z48PGeometry2D::GetPointAtFraction(line[end - 1], line[end], wanted - passed, getLength(end)));
    }
    samples.push_back(line.back());
    return samples;
}

// What a flight over so many altitudes' worth of way takes, and a second more for each factor 16 in altitude.
double GetTravelTime(const TRouteFlyOver& route, double way) {
    const double meanAltitude = (route.startAltitude + route.endAltitude) / 2;
    const double change = std::abs(route.startAltitude - route.endAltitude) / route.endAltitude;
    return std::pow(way / meanAltitude, 0.6) * 120 + std::log(std::max(change, 1.0)) / std::log(16) * 1000;
}

// The camera rises on its way if the ground would rush by too fast below it.
bool NeedsArc(const TRouteFlyOver& route, double way, int32_t duration) {
    constexpr double kShortWay = 1200, kTimeForOneAltitude = 3000;
    const double meanAltitude = (route.startAltitude + route.endAltitude) / 2;
    return way >= kShortWay && route.length >= duration / kTimeForOneAltitude * meanAltitude &&
           route.length >= std::abs(route.startAltitude - route.endAltitude) / 2;
}

double GetArcAltitude(const TRouteFlyOver& route, double way, double t) {
    const auto getRise = [way](const TCameraAngles& angles) {
        return 0.6 * way * std::max(std::sin(angles.pitch), 0.25);
    };
    const vec3d start(0, route.startAltitude, 0), end(0, route.endAltitude, 0);
    const std::array curve = {start, start + vec3d(0, getRise(route.startAngles), 0),
                              end + vec3d(0, getRise(route.endAngles), 0), end};
    return z48PGeometry3D::GetCubicBezierPoint(curve, t).y;
}

double Ease(EAnimationEase ease, double share) {
    switch (ease) {
        case eEaseAccelerate:
            return share * share;
        case eEaseDecelerate:
            return std::sqrt(share);
        case eEaseOutSmooth:
            return std::pow(share, std::pow(1.17 * (1 - share), 2));
        case eEaseNone:
        case eEaseGeometricAltitude:
            break;
    }
    return share;
}

}  // namespace

bool CCameraAnimation::FlyOverRoute(const TRouteFlyOver& route) {
    constexpr int32_t kLongestFrame = 400;
    if (!Z48_ASSERT_AS(route.points.size() >= 2, "pRoutePoints && nRoutePoints >= 2")) return false;

    // Between the way of a bird and that of the road.
    const double way =
        (route.length + GetGroundDistance(route.points.front(), route.points.back(), m_longitudeScale)) / 2;
    const int32_t duration =
        std::min(z48Saturate<int32_t>(m_settings.minDuration + GetTravelTime(route, way)), m_settings.maxDuration);
    LayCurves(route, duration);
    m_settings.minFrames = std::max(m_settings.minFrames, duration / kLongestFrame);
    m_flyOver = true;

    const bool arc = NeedsArc(route, way, duration);
    const auto first = TCameraAngles{route.startAngles.pitch}.GetOrientation();
    const auto last = TCameraAngles{route.endAngles.pitch}.GetOrientation();
    const std::span keys = BeginKeys(duration);
    for (size_t i = 0; i < keys.size(); ++i) {
        const double t = Ease(m_settings.ease, static_cast<double>(i) / static_cast<double>(keys.size() - 1));
        const double altitude =
            arc ? GetArcAltitude(route, way, t) : std::lerp(route.startAltitude, route.endAltitude, t);
        keys[i] = {{t, altitude, 0}, z48PQuaternion<float>::Lerp(t, first, last, true)};
    }
    return true;
}

void CCameraAnimation::LayCurves(const TRouteFlyOver& route, int32_t duration) {
    constexpr int32_t kTrackInterval = 150, kHeadingInterval = 2000, kFewSamples = 14;
    const auto lay = [&](CCardinalSpline& curve, int32_t samples, bool simple) {
        curve.SetPoints(ResampleRoute(route, std::max(samples, 2), simple, m_longitudeScale), m_longitudeScale,
                        route.startAngles.heading, route.endAngles.heading);
    };
    const int32_t trackSamples = (duration + kTrackInterval / 2) / kTrackInterval + 1;
    lay(m_groundTrack, trackSamples, trackSamples <= kFewSamples);
    lay(m_headingCurve, duration / kHeadingInterval, true);
    m_endHeading = route.endAngles.heading;
}

// Behind the point of the track, looking the way that the heading curve goes.
TCameraPose CCameraAnimation::GetPoseOverRoute(const vec3d& key, double pitch, double longitudeScale) const {
    const double t = key.x, moment = 1.0 / std::max(m_duration, 1);
    const vec2d way = m_headingCurve.Evaluate(t + moment) - m_headingCurve.Evaluate(t - moment);
    const bool moving = t < 1 && way != vec2d();
    const TCameraAngles angles = {pitch, moving ? std::atan2(way.x * longitudeScale, way.y) : m_endHeading};

    const vec2d place = m_groundTrack.Evaluate(t);
    TCameraPose pose =
        TCameraPose::LookingAt({place.x, 0, place.y}, key.y / angles.GetDescent(), angles, longitudeScale);
    pose.position.y = key.y;
    return pose;
}
