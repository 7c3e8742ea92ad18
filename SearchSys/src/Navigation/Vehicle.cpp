#include "SearchSys/src/Navigation/Vehicle.h"

#include <numbers>

#include "Platform/Geometry/LongitudeScale.h"

namespace {

constexpr int64_t kSecond = 1'000'000;  // microseconds

void CopyPosition(Z48::TAdvancedLocation& to, const TGpsPositionEx& from) {
    const Z48::TAdvancedLocation sensors = to;
    to = from;
    to.compass = sensors.compass;
    to.acceleration = sensors.acceleration;
    to.accelerationTime = sensors.accelerationTime;
    to.horizontalAccuracy = sensors.horizontalAccuracy;
    to.verticalAccuracy = sensors.verticalAccuracy;
}

// Such a position is too rough to tell on which road it is.
bool IsOfNetwork(TNavFix::EKind kind) {
    return kind == TNavFix::EKind::NetworkCell || kind == TNavFix::EKind::NetworkWifi;
}

bool HasPosition(const Z48::TAdvancedLocation& fix) {
    return fix.latitude != Z48::TAdvancedLocation::kUndefined && fix.longitude != Z48::TAdvancedLocation::kUndefined;
}

}  // namespace

void CVehicle::Bind() {
    m_smoother.Init({.info = &m_info,
                     .map = m_partners.map.get(),
                     .engine = m_partners.routing,
                     .preferences = m_partners.preferences});
}

// --- Beginning anew

void CVehicle::Restart(ERestart extent) {
    if (Includes(extent, ERestart::Road)) m_info.match.current = {};
    if (Includes(extent, ERestart::Matching)) {
        m_isLost = m_isStandingStill = false;
        m_info.motion.minimumSpeed = CGPSInfo::TMotion().minimumSpeed;
        if (extent == ERestart::Matching) m_smoother.ResetMatching();
    }
    if (!Includes(extent, ERestart::Vehicle)) return;
    const bool isHeadingKnown = m_info.motion.isHeadingKnown;
    m_info.motion = {};
    m_info.motion.isHeadingKnown = isHeadingKnown;
    m_info.road.traits = {};
    m_info.road.roadClass = UINT8_MAX;
    m_info.road.isTunnel = m_info.road.forbidsTurnAround = false;
    m_fix = {};
    ForgetPlace();
    m_smoother.Reset();
    m_lastTick = z48PClock::Steady();
}

void CVehicle::SearchRoadsAnew() {
    m_smoother.ResetMatching();
}

void CVehicle::ForgetMatches() {
    SearchRoadsAnew();
    m_info.match.links.clear();
    m_info.match.best = CGPSInfo::kNoMatch;
    ForgetPathLink();
}

void CVehicle::ForgetPlace() {
    m_corridor = {Z48::TAdvancedLocation::kUndefined, Z48::TAdvancedLocation::kUndefined};
    m_viewDistance = kUsualViewDistance;
    m_isNoRoad = m_isPositionKnown = false;
    m_knownTime = 0;
}

void CVehicle::ResetSmoothing(bool keepsValid, bool clearsView) {
    m_smoother.RestartFromLastOutput(keepsValid);
    if (!clearsView) return;
    ForgetPlace();
    ForgetMatches();
}

void CVehicle::SetLookAheadTime(int32_t milliseconds) {
    m_lookAheadMs = milliseconds;
    m_smoother.SetLookAheadTime(milliseconds);
}

// --- The fix

CVehicle::TNews CVehicle::Take(Z48::TAdvancedLocation& fix, const TGuidanceNow& guidance) {
    TGpsPositionEx smoothed;
    TNews news{.fix = Smooth(smoothed, fix, guidance)};
    if (news.fix == EFix::Ignored) return news;
    news.isElsewhere = SetFix(smoothed, fix, news.fix);
    if (news.fix == EFix::Unprocessed) {
        TakeRoughFix();
        news.hasMoved = true;
        return news;
    }
    const bool isFast = m_fix.speed >= m_info.motion.minimumSpeed;
    if (news.fix == EFix::Unchanged) {
        news.hasMoved = MovesViewAtRest(isFast);
        return news;
    }
    NoteMotion();
    news.hasMoved = NotePosition();
    if (m_fix.HasSignal()) {
        news.hasMoved |= Move(isFast, news, guidance.state);
        return news;
    }
    news.fix = EFix::WithoutSignal;
    m_info.match.current = {};
    if (guidance.state == ENavigationState::OnRoute) news.isLost = !std::exchange(m_isLost, true);
    return news;
}

// A network's position is used where no satellites have been heard of for some seconds. Before, an estimate is better.
CVehicle::EFix CVehicle::Smooth(TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, const TGuidanceNow& guidance) {
    constexpr int64_t kTrusted = 5 * kSecond, kLost = 30 * kSecond, kTick = 1'000'999;
    const int64_t now = z48PClock::Steady();
    TGpsPositionEx working(fix);
    if (fix.isValid && HasPosition(fix)) {
        m_ownPlace = vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree;
        if (m_partners.map) m_partners.map->SetLatitudeFactor(GetLongitudeScale(fix.latitude));
    }
    const bool isOfNetwork = IsOfNetwork(fix.kind);
    const int64_t elapsed = m_lastSatelliteFix ? now - *m_lastSatelliteFix : INT64_MAX;
    const int64_t trusted = std::max(kTrusted, 2 * m_info.motion.fixSeconds * kSecond);
    m_isSubstituted = isOfNetwork && (m_smoother.IsExtrapolating() || elapsed < trusted);
    if (m_isSubstituted) {
        working.kind = TNavFix::EKind::Satellite;
        working.isValid = false;
    } else if (isOfNetwork) {
        smoothed = working;
        return EFix::Unprocessed;
    } else {
        if (fix.isValid) m_lastSatelliteFix = now;
        ChooseHeading(working);
    }

    bool isNew = m_smoother.Process(smoothed, working, guidance);
    if (m_smoother.IsExtrapolating() && smoothed.isValid) m_lastSatelliteFix = now;
    CopyPosition(fix, smoothed);
    if (m_isSubstituted && !smoothed.isValid) {
        if (elapsed < kLost) return EFix::Ignored;
        if (m_smoother.IsExtrapolating()) m_smoother.Reset();
    }
    if (!isNew && (m_smoother.IsExtrapolating() || !smoothed.isValid) && now - m_lastTick > kTick) {
        m_lastTick = now;
        isNew = true;
    }
    return isNew ? EFix::New : EFix::Unchanged;
}

// While the vehicle stands, the receiver's course means nothing.
void CVehicle::ChooseHeading(TGpsPositionEx& fix) {
    constexpr double kSamePlace = 49;  // map units
    CGPSInfo::TMotion& motion = m_info.motion;
    if (motion.isHeadingStable || fix.speed * kKmhPerMs > motion.minimumSpeed ||
        fix.kind == Z48::TAdvancedLocation::EKind::Emulator) {
        motion.isHeadingKnown = true;
    } else if (fix.compass[0] != Z48::TAdvancedLocation::kNoCompass) {
        motion.isHeadingKnown = true;
        fix.course = static_cast<float>(fix.compass[0]);
    } else if (!motion.isHeadingKnown && fix.isValid && HasPosition(fix) && m_partners.guidance) {
        const std::optional<double> course = m_partners.guidance->GetGpsValue();
        const std::optional<vec2i> place = m_partners.guidance->GetLastValidPosition();
        if (!course || !place) return;
        if ((vec2d(*place) - vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree).GetLength() > kSamePlace) return;
        motion.isHeadingKnown = true;
        fix.course = static_cast<float>(*course);
    }
}

int32_t CVehicle::GetMinimumSpeed(const TGpsPositionEx& smoothed, EFix how) const {
    constexpr int32_t kStanding = 5;  // km/h
    const bool isDriven = m_partners.IsDriven() && !m_fix.IsSimulated() && how != EFix::Unprocessed;
    return isDriven && !smoothed.isOnSpline ? kStanding : 0;
}

// Whether the compass shows another heading, or the position comes from elsewhere.
bool CVehicle::SetFix(const TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, EFix how) {
    const TNavFix last = m_fix;
    int32_t& minimumSpeed = m_info.motion.minimumSpeed;
    minimumSpeed = GetMinimumSpeed(smoothed, how);
    const bool stands = smoothed.speed * kKmhPerMs <= minimumSpeed;
    constexpr float kWalking = 0.5f;  // metres per second; a receiver at rest tells less
    m_isCreeping = stands && smoothed.speed > kWalking;
    if (stands) fix.speed = 0;

    // The phone's accuracy is that of another place.
    const float accuracy = smoothed.kind == TNavFix::EKind::Emulator ? -1 : smoothed.horizontalAccuracy;
    const bool usesCompass = m_partners.guidance && m_partners.guidance->IsInHand() &&
                             last.kind <= TNavFix::EKind::NetworkWifi &&
                             fix.compass[0] != Z48::TAdvancedLocation::kNoCompass;
    m_fix = {.latitude = smoothed.latitude,
             .longitude = smoothed.longitude,
             .isValid = smoothed.isValid,
             .dimension = smoothed.dimension,
             .satellites = smoothed.satellitesUsed,
             .kind = smoothed.kind,
             .heading = smoothed.course,
             .compassHeading = usesCompass ? std::optional(fix.compass[0]) : std::nullopt,
             .speed = stands ? 0 : smoothed.speed * kKmhPerMs,
             .accuracy = accuracy,
             .compassAccuracy = fix.compass[1]};
    if (!m_isSubstituted && last.kind != smoothed.kind) {
        ForgetPlace();
        return true;
    }
    return last.compassHeading != m_fix.compassHeading;
}

void CVehicle::TakeRoughFix() {
    constexpr float kRoughViewDistance = 600;  // metres
    m_corridor = m_fix.GetPlace();
    m_isPositionKnown = true;
    m_smoother.UpdateFixRate();
    m_smoother.StartViewDistanceRamp(m_viewDistance, kRoughViewDistance);
}

// --- The motion

// Between two fixes.
bool CVehicle::MovesViewAtRest(bool isFast) {
    const bool isRamping = m_smoother.IsViewDistanceRampRunning();
    if (isFast || isRamping) {
        m_isStandingStill = false;
        return MoveView(false, isFast) || isRamping;
    }
    if (m_isStandingStill) return false;
    m_isStandingStill = m_info.motion.speeds.GetLast() == 0.0;
    return true;
}

void CVehicle::NoteMotion() {
    CGPSInfo::TMotion& motion = m_info.motion;
    if (m_fix.speed > 0 || m_fix.isValid || m_fix.dimension != TNavFix::EDimension::None) {
        motion.speeds.Push(m_fix.speed);
    }
    if (motion.IsUnderWay()) motion.headings.Push(m_fix.heading);
}

// Whether the position has become known or unknown.
bool CVehicle::NotePosition() {
    constexpr int64_t kMemory = 10 * kSecond;
    const int64_t now = z48PClock::Steady();
    if (m_fix.isValid && !m_isLost) {
        m_knownTime = now;
        return !std::exchange(m_isPositionKnown, true);
    }
    return now - m_knownTime > kMemory && std::exchange(m_isPositionKnown, false);
}

bool CVehicle::Move(bool isFast, TNews& news, ENavigationState state) {
    if (isFast || m_isLost) {
        m_isStandingStill = false;
        const bool isGuided = !HasRoute(state) || state == ENavigationState::OnRoute;
        if (m_info.motion.IsOnRoad() && m_info.motion.isHeadingStable && m_fix.isValid && isGuided) {
            news.isFoundAgain = std::exchange(m_isLost, false);
        }
        return MoveView(true, true);
    }
    const bool moves = MoveView(true, !m_partners.IsDriven());
    return !std::exchange(m_isStandingStill, true) || moves || m_smoother.IsViewDistanceRampRunning();
}

// How far from its place a vehicle that seems to stand has to be to have moved, in metres: the fixes of one that does
// stand wander, in cities farther than the receiver says.
double CVehicle::GetNoticedDistance() const {
    constexpr double kLeast = 15, kMost = 50;
    return m_isCreeping && m_fix.accuracy > 0 ? std::clamp(2.0 * m_fix.accuracy, kLeast, kMost) : kMost;
}

bool CVehicle::MoveView(bool isNew, bool moves) {
    CGPSInfo::TMotion& motion = m_info.motion;
    const bool isFirst = !HasCorridor();
    if (moves || isFirst) {
        MoveCorridor();
    } else if (isNew && m_partners.map) {
        const CWGS84Utils& distances = m_partners.map->GetDistances();
        if (distances.GetApproxDistMFromWGS84D(m_corridor, m_fix.GetPlace()) > GetNoticedDistance()) {
            motion.headings.Push(m_fix.heading);
            moves = true;
            MoveCorridor();
        }
    }
    // Not in each picture: off the coast it takes long to tell.
    if (isFirst || (isNew && (moves || m_isNoRoad))) m_isNoRoad = !MayHaveRoad();
    if (motion.IsUnderWay()) motion.headings.Push(m_fix.heading);
    motion.isHeadingStable |= motion.AgreesWithHeadings(m_fix.heading);
    if (m_isLost) return false;
    if (isNew && m_partners.guidance && m_partners.guidance->GetMapServiceOption()) RampViewDistance();
    return moves;
}

void CVehicle::MoveCorridor() {
    m_corridor = m_fix.GetPlace();
    m_smoother.StoreSplinePosition();
}

// Tiles may still come from the map server, which knows the way without them.
bool CVehicle::MayHaveRoad() const {
    constexpr int32_t kNear = 5000;  // map units
    constexpr vec2i kWays[] = {{0, 0}, {kNear, 0}, {-kNear, 0}, {0, kNear}, {0, -kNear}};
    if (GetMatch().link.IsValid() && !GetMatch().isOffRoad) return true;
    if (!m_partners.HasMap()) return false;
    const vec2i place(m_corridor);
    const C3DFile& map = *m_partners.map;
    return std::ranges::any_of(kWays, [&](const vec2i& way) { return map.IsPointTileAvailable(place + way); }) ||
           map.GetReader()->IsPositionInMap(place);
}

// The faster, the more of the road is shown.
void CVehicle::RampViewDistance() {
    struct TStep {
        double speed;  // km/h
        double metres;
    };
    constexpr TStep kSteps[] = {{0, 600}, {30, 680}, {70, 800}, {120, 1000}};
    constexpr double kOnFoot = 250;
    const double speed = m_fix.speed;
    double target = speed < 0 ? kSteps[0].metres : std::end(kSteps)[-1].metres;
    for (size_t i = 1; i < std::size(kSteps); ++i) {
        const TStep &from = kSteps[i - 1], &to = kSteps[i];
        if (speed < from.speed || speed > to.speed) continue;
        target = from.metres + (to.metres - from.metres) * (speed - from.speed) / (to.speed - from.speed);
        break;
    }
    if (m_partners.IsWalking()) target = kOnFoot;
    if (m_viewDistance == 0) m_viewDistance = static_cast<float>(target);
    m_smoother.StartViewDistanceRamp(m_viewDistance, static_cast<float>(target));
}

void CVehicle::AssumeHeadingOfRoad() {
    CGPSInfo::TMotion& motion = m_info.motion;
    if (!motion.IsUnderWay() && motion.headings.IsEmpty()) motion.headings.Push(GetMatch().heading);
}

// --- Questions

bool CVehicle::IsFirmlyOnRoad() const {
    return m_smoother.IsMotionReliable() && m_info.motion.IsOnRoad() &&
           (m_fix.isValid || m_fix.dimension != TNavFix::EDimension::None);
}

double CVehicle::GetDecidedDistance() const {
    constexpr double kFast = 50;  // km/h
    const int32_t seconds = m_fix.speed < kFast && !m_info.road.traits.IsControlled() ? 2 : 5;
    return m_fix.speed / kKmhPerMs * seconds;
}

std::optional<double> CVehicle::GetHeading(bool prefersCompass) const {
    std::optional<double> degrees = prefersCompass ? m_fix.compassHeading : std::nullopt;
    if (!degrees) degrees = m_info.motion.headings.GetLast();
    if (!degrees && m_info.motion.isHeadingKnown) degrees = m_fix.heading;
    if (!degrees) return std::nullopt;
    return *degrees * std::numbers::pi / 180;
}

// Not that of a road which the vehicle has left behind, nor that of a footpath. It is none for those who walk or are on
// board a ferry.
std::optional<int32_t> CVehicle::GetSpeedLimit() const {
    const TLinkMapMatchInfo& match = GetMatch();
    if (m_partners.IsWalking() || !m_smoother.IsOnRoad() || IsOfNetwork(m_fix.kind)) return std::nullopt;
    if (match.roadClass == kPathClass || match.roadClass > kPedestrianClass) return std::nullopt;
    if (!match.link.IsValid() || match.speedLimit == UINT8_MAX) return std::nullopt;
    return match.speedLimit;
}
