#include "SearchSys/src/Navigation/Matching/MapMatcher.h"

#include <algorithm>
#include <functional>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Navigation/Matching/MapPlace.h"
#include "SearchSys/src/Routing/PRRouting.h"

void CMapMatcher::Init(CGPSInfo& info, C3DFile& map, CRoutingEngine* engine) {
    m_info = &info;
    m_map = &map;
    m_engine = engine;
    m_spline.Init(engine, &map);
}

void CMapMatcher::Reset() {
    m_offsets.Clear();
    m_tolerance.Reset();
    ForgetCandidates();
    m_info->match.links.clear();
    m_info->match.best = CGPSInfo::kNoMatch;
    m_isMatched = m_hasJumped = false;
}

void CMapMatcher::Restart() {
    ForgetCandidates();
    m_spline.Reset(true);
}

void CMapMatcher::ForgetCandidates() {
    m_searchedPlace.reset();
    m_isFromRoute = false;
    m_besideRamp.Clear();
}

bool CMapMatcher::IsDoubtful(bool isWalking) const {
    return m_info->match.current.score > m_tolerance.GetLimit(isWalking);
}

bool CMapMatcher::Match(const TVehicle& vehicle, EMode mode) {
    constexpr int32_t kSearchEvery = 100, kJump = 1000;
    const TGpsPositionEx& fix = vehicle.motion.current;
    if (!fix.isValid || !m_map->GetReader()) return false;
    const vec2d exactPlace = GetPlace(fix, *m_map);
    const vec2i place(exactPlace);
    const int32_t moved = m_searchedPlace ? m_map->GetDistances().GetApproxDistM(*m_searchedPlace, place) : INT32_MAX;
    if (moved > kSearchEvery || HasPassedWaypoint()) {
        if (!FindCandidates(vehicle, mode, place)) return false;
        m_hasJumped |= m_searchedPlace && moved > kJump;
        m_searchedPlace = place;
    }
    MeasureCandidates(exactPlace);
    const int32_t score = ChooseBest(vehicle, place);
    return mode != EMode::Full || ProcessSplinedRoute(vehicle, score);
}

bool CMapMatcher::HasPassedWaypoint() const {
    return m_isFromRoute && m_engine->HasRoute(true) && m_engine->GetWaypoints().GetCount() != m_waypointCount;
}

bool CMapMatcher::FindCandidates(const TVehicle& vehicle, EMode mode, const vec2i& place) {
    const TGpsPositionEx& fix = vehicle.motion.current;
    z48std::vector<TLinkMapMatchInfo>& links = m_info->match.links;
    if (mode == EMode::Full && fix.kind != TGpsPositionEx::EKind::Emulator) DeleteBehindStreets(vehicle);
    links.clear();
    m_info->match.best = CGPSInfo::kNoMatch;
    if (mode != EMode::RoadsOnly && m_engine && m_engine->HasRoute(true)) {
        if (!m_spline.FindNearestRoutesSegments(place, m_info->match.current.pathLink, links)) {
            Z48_LOG(Error, "Match(): Function FindNearestRoutesSegments(...) failed!");
            return false;
        }
        m_isFromRoute = true;
        m_waypointCount = m_engine->GetWaypoints().GetCount();
    }
    if (!links.empty()) return true;
    const auto speed = z48Saturate<uint32_t>(fix.speed * kKmhPerMs);
    if (!m_map->FindNearestLinksForNavigation(place, speed, vehicle.motion.isWalking, links)) {
        Z48_LOG(Error, "Match(): Function FindNearestLinksForNavigation(...) failed!");
        return false;
    }
    m_isFromRoute = false;
    return true;
}

void CMapMatcher::MeasureCandidates(const vec2d& place) {
    const CWGS84Utils& distances = m_map->GetDistances();
    const vec2d fix = distances.ConvertMapToMeters(place);
    for (TLinkMapMatchInfo& match : m_info->match.links) {
        const vec2d foot = z48PGeometry2D::GetNearestPointOnSegment(
            distances.ConvertMapToMeters(vec2d(match.start)), distances.ConvertMapToMeters(vec2d(match.end)), fix);
        const vec2d projection = distances.ConvertMetersToMap(foot);
        match.projection = {z48Round<int32_t>(projection.x), z48Round<int32_t>(projection.y)};
        match.distance = z48Round<int32_t>(foot.GetDistance(fix) * distances.GetDistanceFactor());
        match.score = INT32_MAX;
    }
}

// Answers the score of the best one.
int32_t CMapMatcher::ChooseBest(const TVehicle& vehicle, const vec2i& place) {
    constexpr double kMoving = 5, kFast = 70;
    constexpr int32_t kNear = 100, kMatched = 100, kMatchedWalk = 200;
    const TFixMotion& motion = vehicle.motion;
    const bool isSimulated = motion.current.kind == TGpsPositionEx::EKind::Emulator;
    const bool hasRoute = m_engine && m_engine->HasRoute(false);
    const int32_t whenPoor = m_tolerance.IsPoor() ? 2 : 1;
    CGPSInfo::TMatches& matches = m_info->match;
    const TMatchSituation now{
        .place = place,
        .heading = vehicle.heading,
        .isMoving = motion.IsMoving(kMoving),
        .judgesHeading = m_info->motion.isHeadingKnown || (isSimulated && !hasRoute),
        .isFast = !isSimulated && motion.current.speed * kKmhPerMs >= kFast,
        .isWalking = motion.isWalking,
        .isBoundToRoute = (vehicle.isExtrapolated || isSimulated) && hasRoute && HasRoute(vehicle.guidance.state),
        .fixSeconds = m_info->motion.fixSeconds,
        .previous = matches.current,
        .path = hasRoute ? std::span<const TLinkPathData>(m_engine->GetPathLinks()) : std::span<const TLinkPathData>(),
    };

    matches.best = CGPSInfo::kNoMatch;
    for (int32_t i = 0; i < std::ssize(matches.links); ++i) {
        TLinkMapMatchInfo& match = matches.links[i];
        if (match.distance >= kNear * whenPoor) continue;
        const std::optional<int32_t> score = GetMatchScore(match, now, m_offsets, m_map->GetDistances());
        if (!score) continue;
        match.score = *score;
        // Of equally good ones the one farther away, and of the two directions of a road the one that fits better.
        const auto getRank = [&](const TLinkMapMatchInfo& other) {
            return std::tuple(other.score, -other.distance, now.GetTurn(other));
        };
        const bool isBetter =
            matches.best == CGPSInfo::kNoMatch || getRank(match) < getRank(matches.links[matches.best]);
        if (isBetter) matches.best = i;
    }
    if (matches.best == CGPSInfo::kNoMatch) {
        m_isMatched = false;
        return INT32_MAX;
    }
    matches.current = matches.links[matches.best];
    const int32_t best = matches.current.score;
    m_isMatched = best < (motion.isWalking ? kMatchedWalk : kMatched) * whenPoor;
    m_info->motion.scores.Push(best, m_info->motion.fixSeconds);
    return best;
}

bool CMapMatcher::ProcessSplinedRoute(const TVehicle& vehicle, int32_t score) {
    if (!m_isFromRoute) return true;
    const bool isWalking = vehicle.motion.isWalking;
    const int32_t limit = m_tolerance.GetLimit(isWalking);
    const bool isOff = score > limit && vehicle.isMotionReliable &&
                       m_info->motion.scores.AreAll([limit](double other) { return other >= limit; });
    const bool hasMissedRamp = HasMissedRamp(vehicle);
    if ((score == INT32_MAX || isOff || hasMissedRamp) && !ReconsiderRoute(vehicle)) {
        m_spline.Reset(true);
        return true;
    }
    if (isWalking) {
        m_spline.ResetPositions();
        return true;
    }
    if (!m_spline.UpdateSpline(m_info->match.current)) {
        Z48_LOG(Error, "Match() - UpdateSpline failed!");
        return false;
    }
    if (!m_spline.MatchOnSpline(m_info->match.current, GetPlace(vehicle.motion.current, *m_map))) {
        Z48_LOG(Error, "Match() - MatchOnSpline failed!");
        return false;
    }
    return true;
}

// A ramp leaves its motorway so slowly that the score stays good for long. But whoever has missed it is beside it from
// fix to fix.
bool CMapMatcher::HasMissedRamp(const TVehicle& vehicle) {
    constexpr double kDriving = 50;                 // km/h
    constexpr float kBeside = 12, kAccuracy = 2.5;  // metres, and times the accuracy of the fix
    const TLinkMapMatchInfo& match = m_info->match.current;
    const float accuracy = vehicle.motion.current.horizontalAccuracy;
    const bool isBeside = accuracy >= 0 && vehicle.motion.IsFasterThan(kDriving) &&
                          static_cast<float>(match.distance) >= std::max(kBeside, kAccuracy * accuracy);
    const auto isRamp = [&](const CPathLinkArray& links) {
        return match.pathLink < links.size() && links[match.pathLink].flags & TLinkPathData::Ramp;
    };
    m_besideRamp.Push(isBeside && m_engine->HasRoute(false) && isRamp(m_engine->GetPathLinks()),
                      m_info->motion.fixSeconds);
    return m_besideRamp.AreAll(std::identity());
}

bool CMapMatcher::ReconsiderRoute(const TVehicle& vehicle) {
    constexpr int32_t kSamePlace = 2;
    const CGPSInfo::TMatches& matches = m_info->match;
    m_info->motion.headings.Clear();
    ForgetCandidates();
    const TLinkMapMatchInfo onRoute = matches.current;
    const bool isSamePlace = Match(vehicle, EMode::RoadsOnly) && matches.best != CGPSInfo::kNoMatch &&
                             matches.current.link == onRoute.link &&
                             std::abs(matches.current.segment - onRoute.segment) <= kSamePlace;
    if (!isSamePlace) return false;
    // Then it is the fixes that are off.
    ForgetCandidates();
    if (m_spline.HasRefreshedWaypoints()) m_spline.Reset(true);
    m_tolerance.Widen();
    return Match(vehicle, EMode::WithoutSpline) && m_isFromRoute && matches.best != CGPSInfo::kNoMatch;
}

// What lies well behind the vehicle is no longer part of the route.
void CMapMatcher::DeleteBehindStreets(const TVehicle& vehicle) {
    constexpr int32_t kKept = 3;
    if (!m_engine || !m_engine->HasRoute(true) || vehicle.isExtrapolated) return;
    if (vehicle.guidance.state != ENavigationState::OnRoute || vehicle.guidance.isTurnPassed) return;
    const uint32_t current = m_info->match.current.pathLink;
    if (current == TLinkMapMatchInfo::kNoPathLink) return;
    const int64_t behind = std::ssize(m_engine->GetPathLinks()) - 1 - int64_t{current};
    if (behind <= kKept) return;
    m_engine->DropPassedLinks(static_cast<int32_t>(behind) - kKept);
    Z48_LOG(Info, "CSmoother::DeleteBehindStreets() - %d links", static_cast<int32_t>(behind) - kKept);
}
