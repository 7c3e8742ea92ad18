// What follows from the match: the position lies on its road, the heading is that of the road, and the core learns what
// road it is.
#include <cmath>

#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Navigation/Matching/MapPlace.h"
#include "SearchSys/src/Navigation/Matching/Smoother.h"
#include "SearchSys/src/Routing/PRRouting.h"

void CSmoother::ApplyMatch(double heading) {
    C3DFile& map = *m_partners.map;
    CGPSInfo& info = *m_partners.info;
    if (!map.GetReader()) return;
    if (info.match.best == CGPSInfo::kNoMatch) {
        m_names.UpdateWithoutRoad(GetRoundedPlace(m_motion.current, map), map, info.road);
        info.road.traits = {};
        info.road.isTunnel = m_isInTunnel = false;
        return;
    }
    const bool isMatched = m_matcher.IsMatched();
    info.match.current.isOffRoad = !isMatched;
    DescribeRoad();
    if (isMatched) {
        SnapToRoad();
        SettleHeading(heading);
    }
    if (!m_names.Update(info.match.current, isMatched, map, info.road)) return;
    CRoutingEngine* const engine = m_partners.engine;
    if (engine && !engine->IsComputing() && !IsSimulated()) engine->SetFirstSegmentFromMatch();
}

void CSmoother::DescribeRoad() {
    constexpr int64_t kAlongRouteMs = 10000;
    CGPSInfo::TRoad& road = m_partners.info->road;
    TLinkMapMatchInfo& match = m_partners.info->match.current;
    const bool isMatched = m_matcher.IsMatched();
    const TRoadTraits traits{match.traits};
    m_isInTunnel = isMatched && traits.IsCarTunnel();
    // Nobody turns around in a tunnel.
    if (m_isInTunnel && match.alongRoute) {
        m_lastAlongRoute = z48PClock::Steady();
    } else if (m_isInTunnel && GetMsSince(m_lastAlongRoute) < kAlongRouteMs) {
        match.alongRoute = true;
    }
    if (IsSimulated()) match.alongRoute = true;

    road.roadClass = match.roadClass;
    road.traits = isMatched ? traits : TRoadTraits();
    road.isTunnel = m_isInTunnel;
    if (!isMatched) return;
    const bool isForbidden = match.alongLink ? match.noTurnAroundAlong : match.noTurnAroundAgainst;
    road.forbidsTurnAround =
        !m_motion.isWalking && (isForbidden || traits.IsOneWay() || traits.IsRamp() || m_isInTunnel);
}

void CSmoother::SnapToRoad() {
    const C3DFile& map = *m_partners.map;
    const TLinkMapMatchInfo& match = m_partners.info->match.current;
    TGpsPositionEx& position = m_motion.current;
    const vec2d place = GetPlace(position, map);
    m_matcher.NoteOffset(match.projection - vec2i(place));
    if (m_motion.isWalking) return;
    const auto scale = [&](const vec2d& point) { return vec2d(point.x * GetXScale(), point.y); };
    const vec2d foot =
        z48PGeometry2D::GetNearestPointOnSegment(scale(vec2d(match.start)), scale(vec2d(match.end)), scale(place));
    SetPlace(position, {foot.x / GetXScale(), foot.y}, map);
}

void CSmoother::SettleHeading(double heading) {
    constexpr double kTurning = 3, kFast = 30, kSameDirection = 30;
    const double ofRoad = m_partners.info->match.current.heading;
    if (!m_storedHeading) m_storedHeading = ofRoad;
    const bool isGood = m_motion.HasGoodSignal(), isEstimated = m_bridge.IsOn() || IsSimulated();
    const double rate = std::abs(m_lastOutput.headingRate);
    double course = m_motion.current.course;
    if (m_motion.isWalking) {
        if (std::abs(FoldHeading(heading - ofRoad)) < kSameDirection) course = ofRoad;
    } else if (m_motion.IsMoving()) {
        // Someone who turns is about to leave the road. At speed it is the road that turns.
        const bool isTurning = isGood && rate >= kTurning && !isEstimated;
        if (!isTurning || m_lastOutput.speed * kKmhPerMs > kFast) course = ofRoad;
    } else {
        if (isEstimated) course = ofRoad;
        if (!isGood || rate < kTurning) course = *m_storedHeading;
    }
    m_motion.current.course = static_cast<float>(course);

    constexpr double kMoving = 2;
    CGPSInfo::TMotion& motion = m_partners.info->motion;
    if (m_motion.IsMoving(kMoving) && motion.AgreesWithHeadings(course)) {
        motion.isHeadingStable = true;
        m_storedHeading = course;
    }
}
