#include "SearchSys/src/Navigation/Matching/DisplayPrediction.h"

#include <cmath>
#include <numbers>

#include "SearchSys/src/Navigation/Spline/RouteSplineProcessor.h"

namespace {

constexpr int64_t kPositionGlideMs = 1000;
constexpr int64_t kHeadingGlideMs = 2000;

// After a longer one the phone has slept, and nobody knows how the vehicle has moved meanwhile.
constexpr int64_t kLongestPauseMs = 3000;

// Metres between two moments after the fix, which are told in milliseconds. Who brakes stops, and does not roll back.
double GetTravel(const TGpsPositionEx& fix, int64_t from, int64_t to) {
    if (IsStandstill(fix)) return 0;
    double begin = static_cast<double>(from) / 1000, end = static_cast<double>(to) / 1000;
    if (fix.trackAcceleration < 0) {
        const double halt = -fix.speed / fix.trackAcceleration;
        begin = std::min(begin, halt);
        end = std::min(end, halt);
    }
    return (end - begin) * (fix.speed + fix.trackAcceleration * (begin + end) / 2);
}

}  // namespace

void MoveAlongCourse(Z48::TAdvancedLocation& fix, double metres, double xScale) {
    constexpr double kEarthRadius = 6378137, kDegree = 180 / std::numbers::pi;
    const double arc = metres / kEarthRadius * kDegree, course = fix.course / kDegree;
    fix.latitude += arc * std::cos(course);
    fix.longitude += arc * std::sin(course) / xScale;
}

void CDisplayPrediction::ClearGlides() {
    m_offset = {};
    m_positionMs = m_headingMs = 0;
    m_splineGlide = {};
}

void CDisplayPrediction::PredictPosition(TGpsPositionEx& out, TFixMotion& motion, bool isNewFix,
                                         CRouteSplineProcessor& spline, double xScale, bool save) {
    using Fix = TGpsPositionEx;
    m_now = z48PClock::Steady();
    const Fix& current = motion.current;
    m_hasSlept |= GetMsSince(m_last, m_now) > kLongestPauseMs;
    const bool isRealFix = isNewFix && !current.isExtrapolated;
    const bool isAtRest = current.kind == Fix::EKind::Emulator && current.dimension == Fix::EDimension::None;
    if (!motion.IsKnown() || motion.isWalking || isAtRest) {
        out = current;
        m_last = m_now;
        if (isRealFix) m_hasSlept = false;
        return;
    }
    if (m_hasSlept) ClearGlides();
    if (m_hasSlept && !isNewFix) {
        motion.current.speed = motion.current.trackAcceleration = motion.current.headingRate = 0;
    }
    if (isNewFix) MeasureMotion(motion, spline.HasSpline());
    std::optional<TPose> pose;
    if (spline.HasSpline()) pose = PredictOnSpline(motion, isNewFix, spline, save);
    out.isOnSpline = pose.has_value();
    if (!pose) pose = PredictFreely(motion, isNewFix, xScale);

    const double age = static_cast<double>(GetMsSince(current.steadyTime, m_now)) / 1000;
    out.longitude = pose->position.x;
    out.latitude = pose->position.y;
    out.course = static_cast<float>(pose->heading);
    // The place runs ahead of the fix, but nobody is said to be faster than he was measured.
    const double braking = std::min(current.trackAcceleration, 0.0f);
    out.speed = static_cast<float>(std::max(current.speed + braking * age, 0.0));
    out.trackAcceleration = current.trackAcceleration;
    out.headingRate = current.headingRate;
    out.fixTime = out.satelliteTime = z48PTime::GetCurrentTime();
    out.steadyTime = m_now;
    m_last = m_now;
    if (isRealFix) m_hasSlept = false;
}

// The smoothed route has headings of its own.
void CDisplayPrediction::MeasureMotion(TFixMotion& motion, bool isOnSpline) {
    constexpr int64_t kShortestMs = 250;
    TGpsPositionEx& current = motion.current;
    const int64_t interval = std::max(GetMsSince(motion.previous.steadyTime, current.steadyTime), kShortestMs);
    const double seconds = static_cast<double>(interval) / 1000;
    const bool isMeasurable = motion.HasGoodSignal() && motion.IsMoving() && !IsStandstill(current);
    current.trackAcceleration =
        isMeasurable ? static_cast<float>((current.speed - motion.previous.speed) / seconds) : 0;
    current.headingRate = isMeasurable && !isOnSpline ? static_cast<float>(GetHeadingRate(motion, seconds)) : 0;
}

double CDisplayPrediction::GetHeadingRate(const TFixMotion& motion, double seconds) {
    constexpr double kTurnedAround = 45, kDamping = 0.15, kDampingOfSimulation = 0.5;
    const double turn = FoldHeading(motion.current.course - motion.previous.course);
    if (std::abs(turn) >= kTurnedAround) return 0;
    const bool isSimulated = motion.current.kind == TGpsPositionEx::EKind::Emulator;
    return turn * (isSimulated ? kDampingOfSimulation : kDamping) / seconds;
}

std::optional<CDisplayPrediction::TPose> CDisplayPrediction::PredictOnSpline(const TFixMotion& motion, bool isNewFix,
                                                                             CRouteSplineProcessor& spline, bool save) {
    constexpr double kGlideMs = 2000, kNoticeable = 0.1;  // metres
    const auto getTravel = [this](const TGpsPositionEx& fix, int64_t duration) {
        const int64_t age = GetMsSince(fix.steadyTime, m_now);
        return GetTravel(fix, age - duration, age);
    };
    const double sinceFix = getTravel(motion.current, GetMsSince(motion.current.steadyTime, m_now));
    const int64_t elapsed = GetMsSince(m_last, m_now);
    // The first match has put the position where the fix was. Otherwise the vehicle has been taken to move as it did
    // before, and what the fix corrects is given out little by little.
    const bool isPlaced = isNewFix && !spline.IsContextValid(CRouteSplineProcessor::Previous);
    double metres = sinceFix;
    if (isNewFix && !isPlaced && m_hasSlept) {
        metres += spline.GetDistanceOnSpline(CRouteSplineProcessor::Current);
    } else if (!isPlaced) {
        metres = getTravel(isNewFix ? motion.previous : motion.current, elapsed) + m_splineGlide.Step();
    }
    const auto estimate = spline.GetEstimatedGPSPointOnSpline(std::max(metres, 0.0), save, false);
    if (!estimate) return std::nullopt;
    if (isNewFix && !isPlaced) {
        const double correction = spline.GetDistanceOnSpline(CRouteSplineProcessor::Current) + sinceFix;
        m_splineGlide.Set(std::abs(correction) < kNoticeable ? 0 : correction, kGlideMs);
    }
    return TPose{estimate->position, estimate->heading};
}

CDisplayPrediction::TPose CDisplayPrediction::Extrapolate(const TGpsPositionEx& fix, int64_t milliseconds,
                                                          double xScale) {
    TGpsPositionEx moved = fix;
    MoveAlongCourse(moved, GetTravel(fix, 0, milliseconds), xScale);
    return {{moved.longitude, moved.latitude}, fix.course + fix.headingRate * static_cast<double>(milliseconds) / 1000};
}

void CDisplayPrediction::Glide(TPose& pose, int64_t milliseconds) {
    m_positionMs += milliseconds;
    m_headingMs += milliseconds;
    const auto getRest = [](int64_t passed, int64_t all) {
        return std::max(1 - static_cast<double>(passed) / static_cast<double>(all), 0.0);
    };
    pose.position -= m_offset.position * getRest(m_positionMs, kPositionGlideMs);
    pose.heading -= m_offset.heading * getRest(m_headingMs, kHeadingGlideMs);
}

CDisplayPrediction::TPose CDisplayPrediction::PredictFreely(TFixMotion& motion, bool isNewFix, double xScale) {
    constexpr int64_t kOvershootMs = 800;
    constexpr double kLongestGlide = 0.01;  // degrees
    const int64_t elapsed = GetMsSince(m_last, m_now);
    TGpsPositionEx& current = motion.current;
    TPose pose = Extrapolate(current, GetMsSince(current.steadyTime, m_now), xScale);
    if (isNewFix && !m_hasSlept) {
        TPose shown = Extrapolate(motion.previous, GetMsSince(motion.previous.steadyTime, m_now), xScale);
        Glide(shown, elapsed);
        m_offset = {pose.position - shown.position, FoldHeading(pose.heading - shown.heading)};
        if (m_offset.position.GetLength() > kLongestGlide) m_offset = {};
        m_positionMs = m_headingMs = 0;
    }
    Glide(pose, isNewFix ? 0 : elapsed);

    // A turn that has ended meanwhile is not carried on.
    const double beyond = FoldHeading(pose.heading - current.course);
    if (m_headingMs > kOvershootMs && m_headingMs < kHeadingGlideMs && m_offset.heading * beyond > 0) {
        m_offset.heading = 0;
        current.headingRate = 0;
        pose.heading = current.course;
    }
    pose.heading = ToCircle(pose.heading);
    return pose;
}
