#include "SearchSys/src/Navigation/GpsAndNav.h"

#include <numbers>

#include "Platform/Geometry/LongitudeScale.h"
#include "SearchSys/src/Common/SearchSys.h"

namespace {

constexpr int64_t kSecond = 1'000'000;                               // microseconds
constexpr float kUsualViewDistance = 680, kRoughViewDistance = 600;  // metres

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

std::unique_ptr<IGpsAndNav> IGpsAndNav::Create() {
    try {
        std::unique_ptr<z48GpsAndNav> core(new z48GpsAndNav);
        if (core && core->Create()) return core;
    } catch (const std::bad_alloc&) {
    }
    return nullptr;
}

z48GpsAndNav::z48GpsAndNav()
    : m_prompts(m_context),
      m_traffic(m_context),
      m_recalculation(m_context, m_prompts, m_traffic),
      m_information(m_context, m_prompts, m_traffic, m_recalculation),
      m_state(m_context, m_prompts, m_traffic, m_recalculation, m_information),
      m_viewDistance(kUsualViewDistance) {
    m_context.preferences = &CSearchSys::GetInstance()->GetDefaultPreferences();
    m_snapshot.candidates.reserve(kGPS_NUM_MATCH_LINKS);
    m_information.ResetNavInfo();
    m_context.info.hasNoRoute = true;
}

z48GpsAndNav::~z48GpsAndNav() {
    if (m_context.routing && m_context.routing->GetMatcher() == this) m_context.routing->SetMatcher(nullptr);
    m_context.traffic.reset();
    m_context.smoother.reset();
}

bool z48GpsAndNav::Create() {
    m_context.smoother.reset(new CSmoother);
    m_context.traffic.reset(new CTmc);
    return m_context.smoother && m_context.traffic;
}

// --- Whom it works with

bool z48GpsAndNav::BindMap(IReader* reader, IUIString* strings) {
    const uint32_t mapId = reader ? reader->GetMapId() : CRoutingEngine::kNoMap;
    const std::unique_ptr<C3DFile> old = std::exchange(m_context.map, std::unique_ptr<C3DFile>(new C3DFile(mapId)));
    BindSmoother();  // it has the old one
    if (!m_context.map || !Z48_LOG_UNLESS(m_context.map->Init(reader, strings), "Error initialization db reader!")) {
        RestartMatching();
        return false;
    }
    if (reader) m_information.GetTracker().ReserveFor(reader->GetMapBaseValues());
    return true;
}

void z48GpsAndNav::BindSmoother() {
    m_context.smoother->Init({.info = &m_context.gps,
                              .map = m_context.map.get(),
                              .engine = m_context.routing,
                              .preferences = m_context.preferences});
}

bool z48GpsAndNav::Init(const TPartners& partners) {
    if (!BindMap(partners.reader, partners.strings)) return false;
    m_context.guidance = partners.guidance;
    m_context.prompt = partners.prompt;
    if (partners.engine) BindEngine(partners.engine);
    m_recalculation.SetRequested(false);
    if (partners.reader) {
        Reset(false);
    } else {
        ResetGpsInfo(false);
        m_information.ResetNavInfo();
        m_context.smoother->ResetMatching();
    }
    return true;
}

bool z48GpsAndNav::InitTraffic(IReader* reader, IUIString* strings) {
    return Z48_LOG_UNLESS(m_context.traffic->Init(this, reader, strings), "Error initialization tmc object!");
}

uint32_t z48GpsAndNav::GetMapId() const {
    return m_context.HasMap() ? m_context.map->GetReader()->GetMapId() : CRoutingEngine::kNoMap;
}

void z48GpsAndNav::BindEngine(CRoutingEngine* engine) {
    m_recalculation.StopTurnAroundPrompt();  // of the old one
    if (m_context.routing) AttachRoutingEngine(*m_context.routing);
    m_context.routing = engine;
    m_context.preferences = engine ? &engine->GetPreferences() : &CSearchSys::GetInstance()->GetDefaultPreferences();
    if (engine) engine->SetMatcher(this);
    BindSmoother();
}

void z48GpsAndNav::SetRoutingEngine(CRoutingEngine* engine) {
    BindEngine(engine);
    m_context.fix = {};
    ResetGpsInfo(false);
    m_information.ResetNavInfo();
}

void z48GpsAndNav::SetFollowingRoute(bool follows) {
    m_context.isFollowingRoute = follows;
    if (follows) return;
    if (m_context.routing) {
        // Its thread would go on with what is cleared here. The request to cancel would stop a later calculation, too.
        if (m_context.routing->IsComputing()) m_context.routing->CancelAndWait();
        m_context.routing->ClearPath(true, true);
    }
    m_recalculation.ResetRouteProgress(true);
    ClearMatchLinks();
}

void z48GpsAndNav::ResetTraffic() {
    constexpr uint8_t kTrafficFlag = 9;
    m_context.traffic->ClearUserRoadBlocks();
    m_context.preferences->SetFlag(kTrafficFlag);
}

void z48GpsAndNav::SetLookAheadTime(int32_t milliseconds) {
    m_context.lookAheadMs = milliseconds;
    m_context.smoother->SetLookAheadTime(milliseconds);
}

// --- Beginning anew

void z48GpsAndNav::ForgetPlace() {
    m_context.corridor = TNavContext().corridor;
    m_viewDistance = kUsualViewDistance;
    m_context.isNoRoad = m_context.isPositionKnown = false;
    m_knownTime = 0;
}

void z48GpsAndNav::Reset(bool reportsTunnel) {
    if (reportsTunnel && std::exchange(m_isTunnelTold, false)) {
        if (m_context.guidance) m_context.guidance->NotifyTunnelLeft();
    } else {
        m_isTunnelTold = m_context.gps.road.isTunnel;
    }
    m_tunnelTime = 0;
    ResetGpsInfo(true);
    m_information.ResetNavInfo();
    m_context.fix = {};
    ForgetPlace();
    m_context.smoother->Reset();
    m_lastTick = z48PClock::Steady();
}

void z48GpsAndNav::RestartMatching() {
    ResetGpsInfo(false);
    m_information.ResetNavInfo();
    m_context.smoother->ResetMatching();
}

void z48GpsAndNav::ResetGpsInfo(bool full) {
    m_context.isGpsLost = m_isLossTold = m_isStandingStill = false;
    m_state.Reset();
    m_recalculation.ResetRouteProgress(full);
    ResetMatch(full);
    m_traffic.Reset();
    m_information.OnRouteChanged();
    m_context.gps.motion.minimumSpeed = CGPSInfo::TMotion().minimumSpeed;
}

void z48GpsAndNav::ResetMatch(bool full) {
    CGPSInfo& gps = m_context.gps;
    gps.match.current = {};
    m_context.ForgetPathLink();
    m_recalculation.OnMatchReset();
    TRoutePosition& place = m_context.place;
    place.classAfter = UINT8_MAX;
    place.isRampAfter = place.isControlledAfter = place.isTurnOff = place.isFollowingTurnOff = false;
    if (!full) return;
    const bool isHeadingKnown = gps.motion.isHeadingKnown;
    gps.motion = {};
    gps.motion.isHeadingKnown = isHeadingKnown;
    gps.road.traits = {};
    gps.road.roadClass = UINT8_MAX;
    gps.road.isTunnel = gps.road.forbidsTurnAround = false;
    place.linkFlags = 0;
}

void z48GpsAndNav::ClearMatchLinks() {
    m_context.smoother->ResetMatching();
    m_context.gps.match.links.clear();
    m_context.gps.match.best = CGPSInfo::kNoMatch;
    m_context.ForgetPathLink();
}

void z48GpsAndNav::ResetSmoothing(bool keepsValid, bool clearsView) {
    m_context.smoother->RestartFromLastOutput(keepsValid);
    if (!clearsView) return;
    ForgetPlace();
    ClearMatchLinks();
}

// --- The fix

bool z48GpsAndNav::OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) {
    TakeOldTotals();
    NoticeRoute();
    TGpsPositionEx smoothed;
    const EFix how = SmoothFix(smoothed, fix);
    if (how == EFix::Ignored) return false;
    changed |= SetFix(smoothed, fix, how);

    bool hasNews = true;
    if (how == EFix::Unprocessed) {
        m_context.corridor = m_context.fix.GetPlace();
        m_context.isPositionKnown = true;
        m_context.smoother->UpdateFixRate();
        m_context.smoother->StartViewDistanceRamp(m_viewDistance, kRoughViewDistance);
    } else {
        hasNews = ProcessPosition(how == EFix::New);
    }
    TakeSnapshot();
    if (!changed && !m_prompts.OnUnchangedFix() && !hasNews) return false;
    if (!m_context.guidance) return true;
    const bool isPlaced = m_context.isPositionKnown && !m_context.gps.motion.headings.IsEmpty();
    if (!m_context.guidance->Is3DView() || (how != EFix::Unprocessed && isPlaced))
        m_context.guidance->UpdateNavigationView();
    return true;
}

// A calculation ends between two fixes. Before anything is said about the vehicle and the new route, the smoother has
// to look for it there.
void z48GpsAndNav::NoticeRoute() {
    const bool hasRoute = m_context.HasRoute(true);
    if (std::exchange(m_context.isRouteMatched, hasRoute) == hasRoute) return;
    m_information.OnRouteChanged();
    m_context.info.isOfRoute = false;
    if (hasRoute) m_context.smoother->ResetMatching();
}

// A network's position is used where no satellites have been heard of for some seconds. Before, an estimate is better.
z48GpsAndNav::EFix z48GpsAndNav::SmoothFix(TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix) {
    constexpr int64_t kTrusted = 5 * kSecond, kLost = 30 * kSecond, kTick = 1'000'999;
    const int64_t now = z48PClock::Steady();
    CSmoother& smoother = *m_context.smoother;
    TGpsPositionEx working(fix);
    if (fix.isValid && HasPosition(fix) && m_context.map) {
        m_context.map->SetLatitudeFactor(GetLongitudeScale(fix.latitude));
    }
    const bool isOfNetwork = IsOfNetwork(fix.kind);
    const int64_t elapsed = m_lastSatelliteFix ? now - *m_lastSatelliteFix : INT64_MAX;
    m_isSubstituted = isOfNetwork && (smoother.IsExtrapolating() || elapsed < kTrusted);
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

    bool isNew = smoother.Process(smoothed, working);
    if (smoother.IsExtrapolating() && smoothed.isValid) m_lastSatelliteFix = now;
    CopyPosition(fix, smoothed);
    if (m_isSubstituted && !smoothed.isValid) {
        if (elapsed < kLost) return EFix::Ignored;
        if (smoother.IsExtrapolating()) smoother.Reset();
    }
    if (!isNew && (smoother.IsExtrapolating() || !smoothed.isValid) && now - m_lastTick > kTick) {
        m_lastTick = now;
        isNew = true;
    }
    return isNew ? EFix::New : EFix::Unchanged;
}

// While the vehicle stands, the receiver's course means nothing.
void z48GpsAndNav::ChooseHeading(TGpsPositionEx& fix) {
    constexpr double kSamePlace = 49;  // map units
    CGPSInfo::TMotion& motion = m_context.gps.motion;
    if (motion.isHeadingStable || fix.speed * kKmhPerMs > motion.minimumSpeed ||
        fix.kind == Z48::TAdvancedLocation::EKind::Emulator) {
        motion.isHeadingKnown = true;
    } else if (fix.compass[0] != Z48::TAdvancedLocation::kNoCompass) {
        motion.isHeadingKnown = true;
        fix.course = static_cast<float>(fix.compass[0]);
    } else if (!motion.isHeadingKnown && fix.isValid && HasPosition(fix) && m_context.guidance) {
        const std::optional<double> course = m_context.guidance->GetGpsValue();
        const std::optional<vec2i> place = m_context.guidance->GetLastValidPosition();
        if (!course || !place) return;
        if ((vec2d(*place) - vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree).GetLength() > kSamePlace) return;
        motion.isHeadingKnown = true;
        fix.course = static_cast<float>(*course);
    }
}

int32_t z48GpsAndNav::GetMinimumSpeed(const TGpsPositionEx& smoothed, EFix how) const {
    constexpr int32_t kStanding = 5;  // km/h
    const bool isDriven = m_context.IsDriven() && !m_context.fix.IsSimulated() && how != EFix::Unprocessed;
    return isDriven && !smoothed.isOnSpline ? kStanding : 0;
}

bool z48GpsAndNav::SetFix(const TGpsPositionEx& smoothed, Z48::TAdvancedLocation& fix, EFix how) {
    const TNavFix last = m_context.fix;
    int32_t& minimumSpeed = m_context.gps.motion.minimumSpeed;
    minimumSpeed = GetMinimumSpeed(smoothed, how);
    const bool stands = smoothed.speed * kKmhPerMs <= minimumSpeed;
    if (stands) fix.speed = 0;

    // The phone's accuracy is that of another place.
    const float accuracy = smoothed.kind == TNavFix::EKind::Emulator ? -1 : smoothed.horizontalAccuracy;
    const bool usesCompass = m_context.guidance && m_context.guidance->IsInHand() &&
                             last.kind <= TNavFix::EKind::NetworkWifi &&
                             fix.compass[0] != Z48::TAdvancedLocation::kNoCompass;
    m_context.fix = {.latitude = smoothed.latitude,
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
    return last.compassHeading != m_context.fix.compassHeading;
}

// Whether there is something new to show.
bool z48GpsAndNav::ProcessPosition(bool isNew) {
    CGPSInfo& gps = m_context.gps;
    const bool isFast = m_context.fix.speed >= gps.motion.minimumSpeed;
    if (!isNew) return StandStill(isFast);
    NoteMotion();
    const bool changed = NotePosition();
    if (!m_context.fix.HasSignal()) {
        HandleLostGps();
        return changed;
    }
    const bool moves = HandleMotion(isFast);
    if (!m_context.isGpsLost || (gps.motion.IsOnRoad() && m_context.fix.isValid)) {
        m_information.FillNavInfo();
        m_state.UpdateNavigationState();
    }
    TellTunnel();
    return moves || changed;
}

// Between two fixes.
bool z48GpsAndNav::StandStill(bool isFast) {
    const bool isRamping = m_context.smoother->IsViewDistanceRampRunning();
    if (isFast || isRamping) {
        m_isStandingStill = false;
        return UpdateHeadingHistory(false, isFast) || isRamping;
    }
    if (m_isStandingStill) return false;
    m_isStandingStill = m_context.gps.motion.speeds.GetLast() == 0.0;
    return true;
}

void z48GpsAndNav::NoteMotion() {
    const TNavFix& fix = m_context.fix;
    CGPSInfo::TMotion& motion = m_context.gps.motion;
    if (fix.speed > 0 || fix.isValid || fix.dimension != TNavFix::EDimension::None) motion.speeds.Push(fix.speed);
    if (motion.IsFast()) motion.headings.Push(fix.heading);
}

// Whether the position has become known or unknown.
bool z48GpsAndNav::NotePosition() {
    constexpr int64_t kMemory = 10 * kSecond;
    const int64_t now = z48PClock::Steady();
    if (m_context.fix.isValid && !m_context.isGpsLost) {
        m_knownTime = now;
        return !std::exchange(m_context.isPositionKnown, true);
    }
    return now - m_knownTime > kMemory && std::exchange(m_context.isPositionKnown, false);
}

void z48GpsAndNav::HandleLostGps() {
    ResetMatch(false);
    m_information.FillSignal();
    if (!m_context.isGpsLost && m_context.gps.state == ENavigationState::OnRoute) {
        m_context.isGpsLost = true;
    } else if (m_context.gps.state == ENavigationState::Idle) {
        m_information.FillNavInfo();
    } else if (m_context.isGpsLost && !std::exchange(m_isLossTold, true)) {
        if (m_context.IsShownToDriver()) AnnounceGuidance();
        m_recalculation.ResetRouteProgress(false);
    }
}

bool z48GpsAndNav::HandleMotion(bool isFast) {
    const CGPSInfo& gps = m_context.gps;
    if (isFast || m_context.isGpsLost) {
        m_isStandingStill = false;
        const bool isGuided = gps.state < ENavigationState::OffRoute || gps.state == ENavigationState::OnRoute;
        if (gps.motion.IsOnRoad() && gps.motion.isHeadingStable && m_context.fix.isValid && isGuided) {
            if (m_context.isGpsLost) m_prompts.ForgetNewManoeuvre();
            m_context.isGpsLost = m_isLossTold = false;
        }
        return UpdateHeadingHistory(true, true);
    }
    const bool moves = UpdateHeadingHistory(true, !m_context.IsDriven());
    return !std::exchange(m_isStandingStill, true) || moves || m_context.smoother->IsViewDistanceRampRunning();
}

bool z48GpsAndNav::UpdateHeadingHistory(bool isNew, bool moves) {
    constexpr double kNoticed = 50;  // metres
    CGPSInfo::TMotion& motion = m_context.gps.motion;
    const TNavFix& fix = m_context.fix;
    if (moves || !m_context.HasCorridor()) {
        MoveCorridor();
    } else if (isNew && m_context.map) {
        const vec2d place = fix.GetPlace();
        if (m_context.map->GetDistances().GetApproxDistMFromWGS84D(m_context.corridor, place) > kNoticed) {
            motion.headings.Push(fix.heading);
            moves = true;
            MoveCorridor();
        }
    }
    if (motion.IsFast()) motion.headings.Push(fix.heading);
    motion.isHeadingStable |= motion.AgreesWithHeadings(fix.heading);
    if (m_context.isGpsLost) return false;
    if (isNew && m_context.guidance && m_context.guidance->GetMapServiceOption()) RampViewDistance();
    return moves;
}

void z48GpsAndNav::MoveCorridor() {
    constexpr int32_t kNear = 5000;  // map units
    const TNavFix& fix = m_context.fix;
    m_context.corridor = fix.GetPlace();
    m_context.smoother->StoreSplinePosition();
    const TLinkMapMatchInfo& match = m_context.gps.match.current;
    m_context.isNoRoad = false;
    if (match.link.IsValid() && !match.nValid) return;
    const vec2i place(m_context.corridor);
    const auto hasTile = [&](const vec2i& way) { return m_context.map->IsPointTileAvailable(place + way); };
    m_context.isNoRoad = !m_context.HasMap() || !(hasTile({0, 0}) || hasTile({kNear, 0}) || hasTile({-kNear, 0}) ||
                                                  hasTile({0, kNear}) || hasTile({0, -kNear}));
}

// The faster, the more of the road is shown.
void z48GpsAndNav::RampViewDistance() {
    struct TStep {
        double speed;  // km/h
        double metres;
    };
    constexpr TStep kSteps[] = {{0, 600}, {30, 680}, {70, 800}, {120, 1000}};
    constexpr double kOnFoot = 250;
    const double speed = m_context.fix.speed;
    double target = speed < 0 ? kSteps[0].metres : std::end(kSteps)[-1].metres;
    for (size_t i = 1; i < std::size(kSteps); ++i) {
        const TStep &from = kSteps[i - 1], &to = kSteps[i];
        if (speed < from.speed || speed > to.speed) continue;
        target = from.metres + (to.metres - from.metres) * (speed - from.speed) / (to.speed - from.speed);
        break;
    }
    if (m_context.IsWalking()) target = kOnFoot;
    if (m_viewDistance == 0) m_viewDistance = static_cast<float>(target);
    m_context.smoother->StartViewDistanceRamp(m_viewDistance, static_cast<float>(target));
}

void z48GpsAndNav::TellTunnel() {
    constexpr int64_t kPause = 5 * kSecond;
    const bool isInside = m_context.gps.road.isTunnel;
    const int64_t now = z48PClock::Steady();
    if (isInside == m_isTunnelTold || !m_context.guidance || (m_tunnelTime != 0 && now - m_tunnelTime <= kPause))
        return;
    m_isTunnelTold = isInside;
    m_tunnelTime = now;
    isInside ? m_context.guidance->NotifyTunnelEntered() : m_context.guidance->NotifyTunnelLeft();
}

void z48GpsAndNav::AnnounceGuidance() {
    if (m_context.routing && m_context.prompt) m_prompts.AnnounceGuidance(m_traffic);
}

// --- Questions

std::optional<double> z48GpsAndNav::GetHeading(bool prefersCompass) const {
    const CGPSInfo::TMotion& motion = m_context.gps.motion;
    std::optional<double> degrees = prefersCompass ? m_context.fix.compassHeading : std::nullopt;
    if (!degrees) degrees = motion.headings.GetLast();
    if (!degrees && motion.isHeadingKnown) degrees = m_context.fix.heading;
    if (!degrees) return std::nullopt;
    return *degrees * std::numbers::pi / 180;
}

// Not that of a road which the vehicle has left behind, nor that of a footpath. It is none for those who walk.
std::optional<int32_t> z48GpsAndNav::GetSpeedLimit() const {
    constexpr uint8_t kLastRoad = 10;
    const TLinkMapMatchInfo& match = m_context.gps.match.current;
    if (m_context.IsWalking() || !m_context.smoother->IsOnRoad() || IsOfNetwork(m_context.fix.kind)) {
        return std::nullopt;
    }
    if (match.nRoadClass == kPathClass) return std::nullopt;
    if (!match.link.IsValid() || match.nRoadClass > kLastRoad || match.speedLimit == UINT8_MAX) return std::nullopt;
    return match.speedLimit;
}

const TLinkMapMatchInfo* z48GpsAndNav::GetMatchedLink() const {
    const CGPSInfo::TMatches& match = m_context.gps.match;
    const auto best = static_cast<size_t>(match.best);
    return match.best >= 0 && best < match.links.size() ? &match.links[best] : nullptr;
}

bool z48GpsAndNav::IsOnRoute() const {
    return m_context.gps.state == ENavigationState::OnRoute && GetPathLink() != TNavContext::kNoPathLink &&
           m_context.HasRoute(true);
}

int32_t z48GpsAndNav::GetNextTurnSegment() const {
    return std::max(m_context.gps.isTurnPassed ? m_context.place.passedTurn : m_context.place.nextTurn, 0);
}

std::optional<ITmcGuidance::TPlace> z48GpsAndNav::GetPlaceOnRoute() const {
    if (GetPathLink() == TNavContext::kNoPathLink) return std::nullopt;
    return TPlace{GetPathLink(), m_context.place.leftOnLink};
}

// --- For the thread of a calculation

void z48GpsAndNav::TakeSnapshot() {
    const CGPSInfo& gps = m_context.gps;
    z48PMutexLock lock(m_snapshotLock);
    m_snapshot.match = {.isGuiding = m_context.routing && m_context.routing->GetRoutingInfo().bGPSMode,
                        .pathLink = GetPathLink(),
                        .position = gps.match.current.ptProjection,
                        .roadClass = gps.road.roadClass};
    // A new request clears the matches, which the calculation still needs.
    if (gps.match.links.empty()) return;
    m_snapshot.candidates.clear();
    for (const TLinkMapMatchInfo& match : gps.match.links) {
        if (m_snapshot.candidates.empty() || m_snapshot.candidates.back() != match.link) {
            m_snapshot.candidates.push_back(match.link);
        }
    }
}

IRouteMatcher::TMatch z48GpsAndNav::GetMatch() const {
    z48PMutexLock lock(m_snapshotLock);
    return m_snapshot.match;
}

bool z48GpsAndNav::IsCandidate(const TLinkRef& link) const {
    z48PMutexLock lock(m_snapshotLock);
    return std::ranges::count(m_snapshot.candidates, link) != 0;
}

void z48GpsAndNav::SetOldTotals(const TTotals& totals) {
    z48PMutexLock lock(m_snapshotLock);
    m_snapshot.oldTotals = totals;
}

std::optional<IRouteMatcher::TTotals> z48GpsAndNav::GetOldTotals() const {
    const std::optional<TNavInfo::TLeft> totals = m_recalculation.GetOldTotals();
    if (!totals) return std::nullopt;
    return TTotals{static_cast<uint32_t>(totals->distance), static_cast<uint32_t>(totals->time)};
}

void z48GpsAndNav::TakeOldTotals() {
    z48PMutexLock lock(m_snapshotLock);
    if (!m_snapshot.oldTotals) return;
    m_recalculation.SetOldTotals(
        {static_cast<int32_t>(m_snapshot.oldTotals->distance), static_cast<int32_t>(m_snapshot.oldTotals->time)});
    m_snapshot.oldTotals.reset();
}
