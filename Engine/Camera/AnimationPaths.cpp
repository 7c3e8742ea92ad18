// Which way does the camera take from one pose to another, and how long?
#include <algorithm>
#include <numeric>

#include "Engine/Camera/Animation.h"
#include "Platform/Geometry/Geometry3D.h"

namespace {

using TQuaternion = z48PQuaternion<float>;

constexpr double kTurn = 2 * std::numbers::pi;

vec3d Normalized(vec3d way) {
    way.Normalize();
    return way;
}

// How far along its way the camera is at each key, from 0 to 1.
class CEase {
public:
    CEase(EAnimationEase ease, size_t keys) {
        const auto steps = static_cast<double>(keys - 1);
        double step = 1;
        for (size_t key = 1; key < keys; ++key) {
            m_way[key] = m_way[key - 1] + step;
            step *= GetGrowth(ease, static_cast<double>(key), steps);
        }
        for (size_t key = 1; key < keys; ++key) m_way[key] /= m_way[keys - 1];
    }

    double operator[](size_t key) const { return m_way[key]; }

private:
    // Of the step after a key, against the one before it.
    static double GetGrowth(EAnimationEase ease, double key, double steps) {
        switch (ease) {
            case eEaseOutSmooth:
                return steps > 1 ? 1 - key * (key + 1) / 2 / (steps * (steps - 1)) : 1;
            case eEaseAccelerate:
                return 1.11;
            case eEaseDecelerate:
                return CCameraAnimation::kDeceleration;
            case eEaseNone:
            case eEaseGeometricAltitude:
                break;
        }
        return 1;
    }

    std::array<double, CCameraAnimation::kMaxKeys> m_way{};
};

// A curve as the user sees it: the same step is the longer the lower the camera is. Spread evenly over that way, a
// flight leaves the street as calmly as it comes down into the next one.
class CSeenWay {
public:
    using TCurve = std::array<vec3d, 4>;

    explicit CSeenWay(const TCurve& curve) {
        vec3d last = curve.front();
        for (size_t i = 1; i <= kSteps; ++i) {
            const vec3d next = z48PGeometry3D::GetCubicBezierPoint(curve, GetRatioAt(static_cast<double>(i)));
            m_way[i] = m_way[i - 1] + last.Distance(next) / std::max((last.y + next.y) / 2, 1.0);
            last = next;
        }
    }

    // Where on the curve the camera is after that share of the time. It sets out and arrives at half of its speed.
    double GetRatio(double share) const {
        const double way = std::midpoint(share, (1 - std::cos(std::numbers::pi * share)) / 2) * m_way.back();
        const auto after = std::upper_bound(m_way.begin() + 1, m_way.end() - 1, way);
        const double length = *after - after[-1];
        const auto step = static_cast<double>(after - m_way.begin() - 1);
        return GetRatioAt(step + (length > 0 ? (way - after[-1]) / length : 0));
    }

private:
    static constexpr size_t kSteps = 256;

    // Steps are the shorter the nearer they are to an end.
    static double GetRatioAt(double step) { return (1 - std::cos(std::numbers::pi * step / kSteps)) / 2; }

    std::array<double, kSteps + 1> m_way{};
};

// Whether the camera keeps looking at a place that moves straight from its first target to its last one. It is calmer
// than turning evenly, but needs the ground in view at both ends.
bool LooksAlong(const TCameraPose& from, const TCameraPose& to) {
    const double flatter = std::min(from.angles.pitch, to.angles.pitch);
    return flatter > ToRadians(15) && flatter <= ToRadians(89) && from.angles != to.angles &&
           from.position != to.position;
}

// Nearly straight down the line of sight tells little about the heading, so the one given is kept.
TCameraAngles LookAlong(const vec3d& sight, double heading) {
    constexpr double kSteep = -0.99;
    if (sight.y >= kSteep) heading = std::atan2(sight.x, sight.z);
    const double ahead = sight.x * std::sin(heading) + sight.z * std::cos(heading);
    return {std::atan2(-sight.y, ahead), heading};
}

}  // namespace

std::span<CCameraAnimation::TAnimationKey> CCameraAnimation::BeginKeys(double duration) {
    m_duration = std::max(z48Saturate<int32_t>(duration), 0);
    m_keyCount = static_cast<size_t>(std::clamp<int32_t>(m_settings.keyCount, 2, kMaxKeys));
    return {m_keys.data(), m_keyCount};
}

void CCameraAnimation::BuildTimer() {
    m_duration = std::max(m_settings.minDuration, 0);
    m_keyCount = 0;
}

// ---- Flights

// A fifth of the time is for turning, the rest for the way.
double CCameraAnimation::GetFlightDuration(const TCameraPose& from, const TCameraPose& to) const {
    constexpr double kTurningShare = 0.2, kLongestWay = 1000000, kNothing = 1e-5;
    const double min = m_settings.minDuration, max = m_settings.maxDuration;
    const auto getTime = [&](double amount, double most) {
        return amount <= kNothing ? 0 : std::lerp(min, max, std::min(amount / most, 1.0));
    };
    const double turn =
        std::hypot(to.angles.pitch - from.angles.pitch, std::remainder(to.angles.heading - from.angles.heading, kTurn));
    const double duration = std::lerp(getTime(from.position.Distance(to.position), kLongestWay),
                                      getTime(turn, std::numbers::pi), kTurningShare);
    return std::min(std::max(duration, min), max);
}

void CCameraAnimation::BuildFlight(const TCameraPose& from, const vec3d& leaving, const TCameraPose& to,
                                   const vec3d& arriving) {
    constexpr double kHandleShare = 0.6;
    const double handle = kHandleShare * from.position.Distance(to.position);
    const CSeenWay::TCurve curve = {from.position, from.position + leaving * handle, to.position + arriving * handle,
                                    to.position};
    const TQuaternion first = from.angles.GetOrientation(), last = to.angles.GetOrientation();
    const vec3d firstTarget = from.GetTarget(m_longitudeScale), lastTarget = to.GetTarget(m_longitudeScale);

    const std::span keys = BeginKeys(GetFlightDuration(from, to));
    const CEase way(m_settings.ease, keys.size());
    const std::optional<CSeenWay> seen =
        m_settings.flags & TAnimationSettings::kCurvedPathFlag ? std::optional<CSeenWay>(curve) : std::nullopt;
    const auto getShare = [&](size_t i) {
        if (seen) return seen->GetRatio(static_cast<double>(i) / static_cast<double>(keys.size() - 1));
        if (m_settings.ease != eEaseGeometricAltitude) return way[i];
        return GetGeometricShare(from.position.y, to.position.y, way[i]);
    };
    for (size_t i = 0; i + 1 < keys.size(); ++i) {
        const double t = getShare(i);
        TAnimationKey& key = keys[i];
        key.position = seen ? z48PGeometry3D::GetCubicBezierPoint(curve, t)
                            : z48PGeometry3D::GetPointAtRatio(from.position, to.position, t);
        key.orientation = TQuaternion::Lerp(t, first, last, true);
        if (!LooksAlong(from, to)) continue;

        vec3d sight = z48PGeometry3D::GetPointAtRatio(firstTarget, lastTarget, t) - key.position;
        sight.x *= m_longitudeScale;
        const double heading = TCameraAngles::FromOrientation(key.orientation).heading;
        key.orientation = LookAlong(Normalized(sight), heading).GetOrientation();
    }
    keys.back() = {to.position, last};
}

// The full arc suits a way over the map. One that mostly climbs, sinks or follows the line of sight gets a flatter
// start or no arc at all. Answers the direction in which to leave.
vec3d CCameraAnimation::ChooseCurve(const TCameraPose& from, const TCameraPose& to) {
    constexpr double kLevelSlope = 0.08, kAlong = 0.75, kPartlyAlong = 0.5;
    constexpr double kAnyLongitudeScale = 0.8;
    const vec3d backward = -from.angles.GetForward(), way = to.position - from.position, direction = Normalized(way);

    if (m_settings.kind == EAnimationKind::RectFlight && from.position.y >= m_settings.altitudeLimit && way.y < 0) {
        return Normalized({direction.x, -0.01, direction.z});
    }
    const double overGround = std::hypot(kAnyLongitudeScale * way.x, way.z);
    if (overGround > 0 && std::abs(way.y) <= kLevelSlope * overGround) return backward;

    const bool steep = std::abs(direction.y) > kAlong;
    const double along = std::max(std::abs(direction.Dot(backward)), std::abs(direction.Dot(to.angles.GetForward())));
    if (steep) m_settings.maxDuration = m_settings.minDuration;
    if (steep || along > kAlong) {
        m_settings.flags &= ~TAnimationSettings::kCurvedPathFlag;
        m_settings.ease = eEaseGeometricAltitude;
    }
    return along > kPartlyAlong ? Normalized({direction.x, 0.2 * direction.y, direction.z}) : backward;
}

void CCameraAnimation::FlyTo(const TCameraPose& from, const TCameraPose& to) {
    const bool mayChoose = (m_settings.flags & TAnimationSettings::kCurvedPathFlag) &&
                           !(m_settings.flags & TAnimationSettings::kKeepCurveFlag);
    BuildFlight(from, mayChoose ? ChooseCurve(from, to) : -from.angles.GetForward(), to, -to.angles.GetForward());
}

void CCameraAnimation::FlyFromAbove(const TCameraPose& from, const TCameraPose& to) {
    BuildFlight(from, -vec3d::UnitY(), to, -to.angles.GetForward());
}

void CCameraAnimation::MoveTo(const TCameraPose& from, const TCameraPose& to) {
    m_settings.flags &= ~TAnimationSettings::kCurvedPathFlag;
    BuildFlight(from, {}, to, {});
}

void CCameraAnimation::ZoomTo(const TCameraPose& from, const TCameraPose& to) {
    constexpr double kFactorInShortestTime = 3;
    const double factor = std::max(from.position.y / to.position.y, to.position.y / from.position.y);
    const int32_t wanted = z48Saturate<int32_t>(factor / kFactorInShortestTime * m_settings.minDuration);
    m_settings.maxDuration = std::min(std::max(wanted, m_settings.minDuration), m_settings.maxDuration);
    m_settings.minDuration = m_settings.maxDuration;
    MoveTo(from, to);
}

// ---- Round the target

CCameraAnimation::TAnimationKey CCameraAnimation::TurnAroundTarget(const TCameraPose& from,
                                                                   const TCameraAngles& angles) const {
    const double distance = from.position.y / from.angles.GetDescent();
    return {TCameraPose::LookingAt(from.GetTarget(m_longitudeScale), distance, angles, m_longitudeScale).position,
            angles.GetOrientation()};
}

void CCameraAnimation::Orbit(const TCameraPose& from, double angle, bool ease) {
    constexpr double kTimeOfTurn = 8000;
    const std::span keys = BeginKeys(std::abs(angle / kTurn) * kTimeOfTurn);
    const CEase way(ease ? eEaseOutSmooth : eEaseNone, keys.size());
    for (size_t i = 0; i < keys.size(); ++i) {
        keys[i] = TurnAroundTarget(from, {from.angles.pitch, from.angles.heading + angle * way[i]});
    }
}

void CCameraAnimation::RotateAroundTarget(const TCameraPose& from, const TCameraAngles& to) {
    // A radian or more of tilting takes the longest time.
    const double tilt = std::min(std::abs(to.pitch - from.angles.pitch), 1.0);
    const std::span keys = BeginKeys(std::lerp(m_settings.minDuration, m_settings.maxDuration, tilt));
    const CEase way(eEaseNone, keys.size());
    for (size_t i = 0; i + 1 < keys.size(); ++i) {
        const TQuaternion turned = TQuaternion::Lerp(way[i], from.angles.GetOrientation(), to.GetOrientation(), true);
        keys[i] = TurnAroundTarget(from, TCameraAngles::FromOrientation(turned));
    }
    keys.back() = TurnAroundTarget(from, to);
}
