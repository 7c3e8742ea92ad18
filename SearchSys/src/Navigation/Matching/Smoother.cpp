/*
 * Turns the fixes of a receiver into the position that is shown. Process marks bad fixes as
 * invalid, lets BridgeGap replace missing ones, and hands the result to ProcessNewFix, which
 * updates m_motion and matches it to a road. PredictPosition then derives the output from
 * m_motion, and ApplyLookAhead moves it a little farther. m_motion holds what is measured and
 * matched, m_lastOutput what was predicted, and after a gap the former restarts from the latter.
 * Init has to supply the partners first; until then Process passes fixes on unchanged.
 */
#include "SearchSys/src/Navigation/Matching/Smoother.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Api/RoutePreferences.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"
#include "SearchSys/inc/Common/Preferences.h"
#include "SearchSys/src/Navigation/Matching/MapPlace.h"
#include "SearchSys/src/Routing/PRRouting.h"

bool CSmoother::Init(const TPartners& partners) {
    m_partners = partners;
    if (IsReady()) m_matcher.Init(*partners.info, *partners.map, partners.engine);
    // Links and names from the former map mean nothing in another one, so both are forgotten even
    // when the smoother is not ready.
    m_matcher.Restart();
    m_names.Reset();
    return IsReady();
}

void CSmoother::Reset() {
    if (!IsReady()) return;
    constexpr float kLikelySpeed = 10;
    m_matcher.Reset();
    m_motion.isWalking = false;
    m_motion.lastWeakFix = z48PClock::Steady();
    m_storedHeading.reset();
    m_frozenFixes.Reset();
    m_walkingFilter.Reset();
    m_bridge.Reset();
    // Used until a good fix has told a speed: a gap that comes earlier is bridged at 10 m/s, or 36
    // km/h.
    m_lastGoodSpeed = kLikelySpeed;
    m_isInTunnel = false;
    m_prediction.ClearGlides();
    m_lookAheadDistance = 0;
    m_lookAhead.Reset();
    m_followCar.Reset();
}

void CSmoother::ResetMatching() {
    if (!IsReady()) return;
    m_matcher.Restart();
    // Lets MatchAgain match the fix already taken, instead of waiting for a new one.
    m_isMatchDue = true;
    m_lastAlongRoute = z48PClock::Steady();
    const CGPSInfo::TMatches& matches = m_partners.info->match;
    if (!matches.HasCurrent()) return;
    m_motion.current.headingRate = 0;
    m_motion.current.course = static_cast<float>(matches.current.heading);
    m_storedHeading = matches.current.heading;
    m_prediction.ClearGlides();
    m_followCar.Reset();
    m_lookAheadDistance = 0;
}

// Makes the last predicted position the measured one, standing still from now on, so that the
// motion continues from there. Unless keepValid is set, it is only a place to start from and does
// not count as a fix.
void CSmoother::RestartFromLastOutput(bool keepValid) {
    TGpsPositionEx& current = m_motion.current;
    current = m_lastOutput;
    current.speed = current.trackAcceleration = 0;
    current.satellitesUsed = 0;
    current.fixTime = z48PTime::GetCurrentTime();
    current.steadyTime = z48PClock::Steady();
    if (!keepValid) {
        current.isValid = false;
        current.dimension = TGpsPositionEx::EDimension::None;
    }
    m_prediction.ClearGlides();
    m_followCar.Reset();
    m_slowMotion.Clear();
}

// --- A fix

bool CSmoother::Process(TGpsPositionEx& out, TGpsPositionEx& in, const TGuidanceNow& guidance) {
    constexpr int32_t kFewestSatellites = 3;
    constexpr uint8_t kNotInUse = 200;
    UpdateFixRate();
    if (!IsReady()) {
        out = in;
        return true;
    }
    if (in.satellitesUsed < kFewestSatellites) in.isValid = false;
    // Comes before the search for frozen fixes, whose patience depends on the interval noted here.
    m_interval.Note(in, IsWalkWanted());
    if (m_frozenFixes.IsFrozen(in, m_interval.GetPatienceMs())) in.isValid = false;
    // Kept before BridgeGap may overwrite the fix, so that its marker shows the receiver's own
    // position.
    m_lastInput = in;
    BridgeGap(in, guidance);
    // While a gap is bridged, fixes are made up about once a second, however seldom the receiver's
    // are.
    m_partners.info->motion.fixSeconds = m_bridge.IsOn() ? 1 : m_interval.GetSeconds();
    const bool isNew = ProcessNewFix(in, guidance);
    PredictPosition(out, isNew);
    // Taken before the look-ahead. Otherwise RestartFromLastOutput would start from a place that
    // the vehicle has not reached yet.
    m_lastOutput = out;

    out.satellites = in.satellites;
    for (TGpsPositionEx::TSatellite& satellite : out.satellites) {
        if (satellite.signal >= kNotInUse) satellite.signal = TGpsPositionEx::kNoSatellite;
    }
    if (in.isValid && !m_bridge.IsOn()) {
        out.fixTime = in.fixTime;
        out.satelliteTime = in.satelliteTime;
    }
    if (in.isValid) {
        out.satellitesUsed = std::max(out.satellitesUsed, in.satellitesUsed);
        out.isValid = true;
    }
    ApplyLookAhead(out);
    return isNew;
}

bool CSmoother::ProcessNewFix(const TGpsPositionEx& fix, const TGuidanceNow& guidance) {
    constexpr int32_t kWeak = 3;
    TGpsPositionEx& current = m_motion.current;
    if (!fix.isValid || (m_isInTunnel && !fix.hasSpeed)) {
        // A walker's gap is not bridged, so the motion falls back to the last output here. current
        // is invalid afterwards, which keeps the restart from being repeated with each further bad
        // fix.
        if (m_motion.isWalking && current.isValid) RestartFromLastOutput(false);
        return false;
    }
    if (fix.satellitesUsed == kWeak) m_motion.lastWeakFix = z48PClock::Steady();
    // Weak, bridged or tunnel fixes must not alter this speed, because BridgeGap relies on it when
    // the signal is lost.
    if (m_motion.HasGoodSignal() && fix.satellitesUsed > kWeak && !m_bridge.IsOn() && !m_isInTunnel) {
        m_lastGoodSpeed = fix.speed;
    }
    // A repeated fix must not enter the histories twice. At most, a match that is still due is
    // made up for.
    if (fix.satelliteTime == current.satelliteTime) return MatchAgain(guidance);

    const bool isSimulated = fix.kind == TGpsPositionEx::EKind::Emulator;
    if (isSimulated && !m_motion.IsKnown()) {
        m_storedHeading = fix.course;
        if (current.isValid) current.course = fix.course;
    }
    NoteSlowMotion(fix);
    m_motion.Take(fix);
    m_matcher.GetTolerance().Update(fix.horizontalAccuracy, m_motion.isWalking, m_partners.info->motion);
    if (!isSimulated && !IsWalkWanted()) {
        if (const std::optional<double> heading = m_slowMotion.GetMeanHeading()) {
            // The mean of the last headings replaces the single course, so one stray fix turns the
            // vehicle less.
            current.course = static_cast<float>(*heading);
        }
        constexpr double kDriving = 5;
        // After driving, a standstill has to be proven by new slow fixes.
        if (m_motion.IsMoving(kDriving)) m_slowMotion.ClearPlaces();
    }
    // The walking filter changes m_motion.current, so it has to run after Take and before Match.
    UpdateWalking();

    Match(guidance);
    return true;
}

void CSmoother::Match(const TGuidanceNow& guidance) {
    const double heading = GetMatchingHeading();
    const CMapMatcher::TVehicle vehicle{m_motion, guidance, heading, m_bridge.IsOn(), IsMotionReliable()};
    m_matcher.Match(vehicle, CMapMatcher::EMode::Full);
    ApplyMatch(heading);
    m_lastOutput = m_motion.current;
    m_isMatchDue = false;
}

// Where fixes are seldom, a route that has come does not wait for the next one.
bool CSmoother::MatchAgain(const TGuidanceNow& guidance) {
    const bool isSeldom = m_interval.GetSeconds() > 1;
    if (!isSeldom || !m_isMatchDue || !m_partners.engine || !m_partners.engine->HasRoute(true)) return false;
    CGPSInfo::TMotion& motion = m_partners.info->motion;
    // A second score of the same fix would weigh twice when the tolerance is updated.
    const auto scores = motion.scores;
    Match(guidance);
    motion.scores = scores;  // the fix is among them
    return true;
}

void CSmoother::NoteSlowMotion(const TGpsPositionEx& fix) {
    if (IsWalkWanted() || fix.kind == TGpsPositionEx::EKind::Emulator) {
        m_slowMotion.Clear();
    } else {
        m_slowMotion.Add(fix.speed * kKmhPerMs, fix.course, GetRoundedPlace(fix, *m_partners.map),
                         m_partners.info->motion.fixSeconds);
    }
}

bool CSmoother::IsWalkWanted() const {
    const z48Api::IRoutePreferences* choices = m_partners.preferences ? m_partners.preferences->GetChoices() : nullptr;
    return choices && choices->GetTransportMode() == z48Api::IRoutePreferences::Walking;
}

void CSmoother::UpdateWalking() {
    const bool isWalking = IsWalkWanted();
    if (isWalking && !m_motion.isWalking) {
        m_walkingFilter.Reset();
        m_lastAlongRoute = z48PClock::Steady();
    }
    m_motion.isWalking = isWalking;
    if (isWalking && !IsSimulated() && z48Platform::GetEdition().smoothsWalks)
        m_walkingFilter.Apply(m_motion.current, *m_partners.map);
}

double CSmoother::GetXScale() const {
    return m_partners.map->GetDistances().GetLatitudeFactor();
}

double CSmoother::GetMatchingHeading() const {
    // A slow vehicle keeps the stored heading, since the course of a fix wanders when it hardly
    // moves. Walkers are matched by their course regardless.
    return m_motion.isWalking || m_motion.IsMoving() || !m_storedHeading ? m_motion.current.course : *m_storedHeading;
}

// --- Without fixes

void CSmoother::BridgeGap(TGpsPositionEx& fix, const TGuidanceNow& guidance) {
    if (m_motion.isWalking) return;
    constexpr float kNextFixes = 2;
    const CGPSInfo& info = *m_partners.info;
    const bool isGood = fix.isValid && fix.hasSpeed;
    const bool isOnRoute =
        m_partners.engine && m_partners.engine->HasRoute(true) && guidance.state == ENavigationState::OnRoute;
    // Asked before Update, because only the change from off to on sets the speeds below.
    const bool wasOn = m_bridge.IsOn();
    // A bridge may begin only while moving on a road with a steady heading. A turn counts as near
    // when it is less than two seconds away: at 15 m/s, within 30 metres.
    const bool goesOn = m_bridge.Update({
        .isGood = isGood,
        .satellites = fix.satellitesUsed,
        .lastFixTime = m_motion.current.steadyTime,
        .patienceMs = m_interval.GetPatienceMs(),
        .canStart = m_motion.IsMoving() && info.motion.IsOnRoad() && info.motion.isHeadingStable &&
                    (!fix.isValid || m_isInTunnel),
        .isInTunnel = m_isInTunnel,
        .isOnRoute = isOnRoute,
        .isAtTurn = isOnRoute && static_cast<float>(guidance.distanceToTurn) < kNextFixes * m_motion.current.speed,
    });
    if (!goesOn) RestartFromLastOutput(false);
    if (!wasOn && m_bridge.IsOn()) {
        // Both positions get the same speed and no acceleration, so that the motion goes on evenly
        // at the last good speed.
        for (TGpsPositionEx* position : {&m_motion.previous, &m_motion.current}) {
            position->speed = m_lastGoodSpeed;
            position->trackAcceleration = 0;
        }
    }
    if (m_bridge.GetState() == CGapBridge::EState::Running) MakeEGPSFix(fix);
}

void CSmoother::MakeEGPSFix(TGpsPositionEx& fix) {
    constexpr int64_t kEveryMs = 1000;
    constexpr int32_t kSatellites = 5;
    // Without a matched road there is nothing to follow, and the fix stays as it came.
    if (!m_matcher.IsMatched() || GetMsSince(m_motion.current.steadyTime) <= kEveryMs) return;
    fix.dimension = TGpsPositionEx::EDimension::Three;
    fix.isValid = true;
    fix.satellitesUsed = kSatellites;
    fix.isExtrapolated = true;
    // Below -0.5, which CMatchTolerance takes as no accuracy at all, so a made-up fix adds nothing
    // to the accuracies.
    fix.horizontalAccuracy = -1;
    // The shown position moves on by itself.
    CDisplayPrediction(m_prediction).PredictPosition(fix, m_motion, false, GetSpline(), GetXScale(), false);
    fix.hasSpeed = true;
    fix.speed = m_motion.current.speed;
    fix.trackAcceleration = 0;
}

// --- What it thinks of the matches

bool CSmoother::IsExtrapolating() const {
    return m_bridge.IsOn();
}

bool CSmoother::IsMotionReliable() const {
    constexpr double kDriving = 5;
    // Driving and standing are both clear cases. Creeping, which is neither, leaves the heading
    // uncertain.
    return m_motion.IsMoving(kDriving) || m_slowMotion.IsStandingStill();
}

bool CSmoother::IsMatchDoubtful() const {
    if (!IsReady()) return true;
    return !IsSimulated() && (!IsMotionReliable() || m_matcher.IsDoubtful(m_motion.isWalking));
}

bool CSmoother::TakeJumpFlag() {
    return m_matcher.TakeJumpFlag();
}

// --- The smoothed route

bool CSmoother::HasRouteSpline() const {
    return GetSpline().HasSpline();
}

bool CSmoother::TakeSplineUpdated() {
    return GetSpline().TakeSplineUpdated();
}

bool CSmoother::IsRouteStraightAhead(uint32_t metres) const {
    return GetSpline().IsRouteStraightAhead(metres);
}

bool CSmoother::StoreSplinePosition() {
    return GetSpline().StoreSplinePositionContext();
}

void CSmoother::ComputeFollowCarInfo(TFollowCar& follow) {
    if (!HasRouteSpline()) {
        follow = {.isByDistance = true};
        m_followCar.Reset();
        return;
    }
    constexpr double kRadian = std::numbers::pi / 180;
    const TGpsPositionEx& current = m_motion.current;
    double metres = follow.ahead;
    // Seconds become metres by v * t + a * t * t / 2: 2 seconds at 10 m/s with an acceleration of
    // 1 give 2 * (10 + 1) = 22.
    if (!follow.isByDistance) metres *= current.speed + metres * current.trackAcceleration / 2;
    metres += GetSpline().GetDistanceOnSpline(CRouteSplineProcessor::Estimated);
    // The minimum wins if the bounds cross, and the offset comes on top of them.
    metres = std::max(std::min(metres, follow.maximum), follow.minimum) + follow.offset;
    // The look-ahead is already smoothed, so it is added outside m_followCar; otherwise it would
    // lag twice.
    metres = m_lookAheadDistance + m_followCar.Update(static_cast<float>(metres));
    if (const auto estimate = GetSpline().GetEstimatedGPSPointOnSpline(metres, false, true)) {
        follow.position = estimate->position;
        follow.splineHeading = estimate->heading * kRadian;
    } else {
        Z48_LOG(Warning, "ComputeFollowCarInfo - GetEstimatedGPSPointOnSpline(%.3f) failed!", metres);
    }
    follow.carHeading = m_lastOutput.course * kRadian;
    follow.speed = current.speed;
    follow.acceleration = current.trackAcceleration;
}

// --- The shown position

void CSmoother::PredictPosition(TGpsPositionEx& out, bool isNewFix) {
    out = m_motion.current;
    m_prediction.PredictPosition(out, m_motion, isNewFix, GetSpline(), GetXScale(), true);
}

void CSmoother::SetLookAheadTime(int32_t milliseconds) {
    m_lookAheadMs = milliseconds;
}

void CSmoother::ApplyLookAhead(TGpsPositionEx& out) {
    // Cleared first, because ComputeFollowCarInfo adds it and must add nothing while the
    // look-ahead is off.
    m_lookAheadDistance = 0;
    if (m_lookAheadMs == 0) return;
    // 15 m/s and 400 ms make 6 metres. Smoothed, so that a sudden change of speed does not make
    // the position jump.
    m_lookAheadDistance = m_lookAhead.Update(static_cast<float>(out.speed * m_lookAheadMs / 1000));
    const auto estimate =
        HasRouteSpline() ? GetSpline().GetEstimatedGPSPointOnSpline(m_lookAheadDistance, false, true) : std::nullopt;
    // Without a spline, or where it yields no point, the position goes straight on along its
    // course.
    if (!estimate) return MoveAlongCourse(out, m_lookAheadDistance, GetXScale());
    out.longitude = estimate->position.x;
    out.latitude = estimate->position.y;
    out.course = static_cast<float>(estimate->heading);
}

bool CSmoother::HasDisplayedHeadingChanged() {
    constexpr double kDriving = 5;
    constexpr int32_t kNoticeable = 9, kMoved = 15;
    if (!IsReady()) return false;
    if (!m_lastOutput.isValid && m_motion.current.speed * kKmhPerMs >= kDriving) return false;
    if (m_lastReported.isValid) {
        const vec2i place = GetRoundedPlace(m_lastOutput, *m_partners.map);
        const vec2i reported = GetRoundedPlace(m_lastReported, *m_partners.map);
        const bool hasMoved = m_partners.map->GetDistances().GetApproxDistM(place, reported) > kMoved;
        const double turn = std::abs(FoldHeading(m_lastOutput.course - m_lastReported.course));
        // Beyond 15 metres the reference moves along without a report, so what is reported are
        // turns on the spot.
        if (hasMoved) m_lastReported = m_lastOutput;
        // After a small turn the reference stays, so turns add up: three of 4 degrees reach 12 and
        // are reported.
        if (hasMoved || z48Round<int32_t>(turn) < kNoticeable) return false;
    }
    m_lastReported = m_lastOutput;
    return true;
}

void CSmoother::UpdateFixRate() {
    m_viewDistance.UpdateFixRate();
}

void CSmoother::StartViewDistanceRamp(float from, float to) {
    m_viewDistance.Start(from, to);
}

float CSmoother::StepViewDistanceRamp() {
    return m_viewDistance.Step();
}

bool CSmoother::IsViewDistanceRampRunning() const {
    return m_viewDistance.IsRunning();
}

// --- ISmootherVisualInfo

uint32_t CSmoother::GetChainCount(TChainType type) const {
    // The marker types have to stay next to each other in the enumeration, between these two.
    return type >= TChainType::eChainLastInput && type <= TChainType::eChainDisplay ? 1
                                                                                    : GetSpline().GetChainCount(type);
}

std::optional<CSmoother::TBuffPoints> CSmoother::GetChainPts(TChainType type, uint32_t chain) {
    if (!IsReady()) return std::nullopt;
    switch (type) {
        case TChainType::eChainRoute:
        case TChainType::eChainSpline:
            return GetSpline().GetChainPts(type, chain);
        case TChainType::eChainLastInput:
            // The three markers share the points in m_marker, so a result holds until the next one
            // is built. The chain number plays no part for them.
            return m_marker.Build(m_lastInput, *m_partners.map);
        case TChainType::eChainCurrent:
            return m_marker.Build(m_motion.current, *m_partners.map);
        case TChainType::eChainDisplay:
            return m_marker.Build(m_lastOutput, *m_partners.map);
    }
    return std::nullopt;
}

std::optional<CSmoother::TBuffPoints> CSmoother::GetSplinePts(uint32_t pathLink, const TReach& reach) {
    return GetSpline().GetSplinePts(pathLink, reach);
}

bool CSmoother::IsPathLinkInSplineChain(uint32_t pathLink) const {
    return GetSpline().IsPathLinkInSplineChain(pathLink);
}

uint32_t CSmoother::GetSplineState() const {
    return GetSpline().GetSplineState();
}
