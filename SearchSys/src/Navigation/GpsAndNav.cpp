/*
 * Connects a map, a routing engine, guidance and traffic to the vehicle and its route guidance,
 * and drives these with each fix. A fix goes first to the vehicle, which matches it, then to the
 * route guidance, and last into a snapshot behind a lock, from which calculations read the match
 * and the candidates. Totals of an old route travel the other way: a calculation leaves them in
 * the snapshot, and the next call of OnGpsPosition collects them. Changing the map or the engine
 * binds the vehicle again, as it works with both.
 */
#include "SearchSys/src/Navigation/GpsAndNav.h"

#include "Platform/Core/TryStep.h"
#include "SearchSys/src/Common/SearchSys.h"

std::unique_ptr<IGpsAndNav> IGpsAndNav::Create() {
    return std::make_unique<z48GpsAndNav>();
}

z48GpsAndNav::z48GpsAndNav() {
    // Preferences are used without a check for null, so there must be some before the first engine
    // is bound.
    m_partners.preferences = &CSearchSys::GetInstance()->GetDefaultPreferences();
    m_partners.traffic = std::make_unique<CTmc>();
    m_snapshot.candidates.reserve(kGPS_NUM_MATCH_LINKS);
}

z48GpsAndNav::~z48GpsAndNav() {
    // The engine may have been given another matcher since, which must stay.
    if (m_partners.routing && m_partners.routing->GetMatcher() == this) m_partners.routing->SetMatcher(nullptr);
    // InitTraffic gave it this object to ask. As a part of m_partners it would otherwise outlive
    // m_guidance and m_vehicle, which the answers come from.
    m_partners.traffic.reset();
}

// --- Whom it works with

bool z48GpsAndNav::BindMap(IReader* reader, IUIString* strings) {
    const uint32_t mapId = reader ? reader->GetMapId() : CRoutingEngine::kNoMap;
    std::unique_ptr<C3DFile> map;  // none without memory: the one before may read a map that closes
    z48PTryStep([&] { map = std::make_unique<C3DFile>(mapId); });
    // The old map is kept until the method returns, because the vehicle uses it up to the call of
    // Bind.
    const std::unique_ptr<C3DFile> old = std::exchange(m_partners.map, std::move(map));
    m_vehicle.Bind();  // it has the old one
    if (!m_partners.map || !Z48_LOG_UNLESS(m_partners.map->Init(reader, strings), "Error initialization db reader!")) {
        RestartMatching();
        return false;
    }
    if (reader) m_guidance.OnMapChanged(reader->GetMapBaseValues());
    return true;
}

bool z48GpsAndNav::Init(const TPartners& partners) {
    // Comes first, so that a failure leaves the guidance, the prompt and the engine of before in
    // place.
    if (!BindMap(partners.reader, partners.strings)) return false;
    m_partners.guidance = partners.guidance;
    m_partners.prompt = partners.prompt;
    if (partners.engine) BindEngine(partners.engine);
    m_guidance.StopWaiting();
    // Without a map only the matching begins anew; the tunnel state stays as it is.
    partners.reader ? Reset(false) : RestartMatching();
    return true;
}

bool z48GpsAndNav::InitTraffic(IReader* reader, IUIString* strings) {
    return Z48_LOG_UNLESS(m_partners.traffic->Init(this, reader, strings), "Error initialization tmc object!");
}

uint32_t z48GpsAndNav::GetMapId() const {
    return m_partners.HasMap() ? m_partners.map->GetReader()->GetMapId() : CRoutingEngine::kNoMap;
}

void z48GpsAndNav::BindEngine(CRoutingEngine* engine) {
    m_guidance.StopTurnAroundPrompt();  // of the old one
    // The old engine gets the bystander before the new one gets this core. In the other order,
    // binding the same engine twice would leave it with the bystander.
    if (m_partners.routing) AttachRoutingEngine(*m_partners.routing);
    m_partners.routing = engine;
    m_partners.preferences = engine ? &engine->GetPreferences() : &CSearchSys::GetInstance()->GetDefaultPreferences();
    if (engine) engine->SetMatcher(this);
    m_vehicle.Bind();
}

// Changes the engine alone; the map, the guidance and the prompt stay as Init has set them.
void z48GpsAndNav::SetRoutingEngine(CRoutingEngine* engine) {
    BindEngine(engine);
    m_vehicle.ForgetFix();
    RestartMatching();
}

void z48GpsAndNav::ResetTraffic() {
    m_partners.traffic->ClearUserRoadBlocks();
    m_partners.preferences->SetFlag(RestartFlag::kTrafficReset);
}

void z48GpsAndNav::Reset(bool reportsTunnel) {
    // Clears the flag even if nobody can be told. If no tunnel had been told, the other branch
    // runs, although a report was asked for.
    if (reportsTunnel && std::exchange(m_isTunnelTold, false)) {
        if (m_partners.guidance) m_partners.guidance->NotifyTunnelLeft();
    } else {
        // Takes over the state of the road silently, so the next fix tells only a change from it.
        m_isTunnelTold = m_vehicle.GetRoad().isTunnel;
    }
    // With 0 the next change is told without waiting for the pause.
    m_tunnelTime = 0;
    Restart(ERestart::Vehicle);
}

void z48GpsAndNav::Restart(ERestart extent) {
    m_vehicle.Restart(extent);
    m_guidance.Restart(extent);
}

// --- The fix

bool z48GpsAndNav::OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) {
    using enum CVehicle::EFix;
    // Must run in each call, also for a fix that is ignored below, so that the totals of a
    // calculation do not lie waiting.
    TakeOldTotals();
    m_guidance.NoticeRoute();
    const CVehicle::TNews news = m_vehicle.Take(fix, m_guidance.GetNow());
    // Returns false even if the caller has set the flag, and leaves the snapshot as it was.
    if (news.fix == Ignored) return false;
    changed |= news.isElsewhere;
    if (news.fix == New || news.fix == WithoutSignal) m_guidance.OnFix(news);
    if (news.fix == New) TellTunnel();
    // Follows the matching and the guidance, so that calculations see the result of this fix.
    TakeSnapshot();
    // OnQuietFrame is called only if nothing has changed, and the movement counts only if that
    // call finds no news either.
    if (!changed && !m_guidance.OnQuietFrame() && !news.hasMoved) return false;
    if (!m_partners.guidance) return true;
    const bool isPlaced = m_vehicle.IsPositionKnown() && !m_vehicle.GetMotion().headings.IsEmpty();
    // A flat view is updated for any news. The 3D view also needs a processed fix, a known
    // position and at least one heading.
    if (!m_partners.guidance->Is3DView() || (news.fix != Unprocessed && isPlaced)) {
        m_partners.guidance->UpdateNavigationView();
    }
    return true;
}

void z48GpsAndNav::TellTunnel() {
    // Five seconds in the microseconds of the clock. If an entry is told at 100 s and the vehicle
    // is outside at 103 s, nothing is said; the first new fix after 105 s tells it, unless the
    // vehicle is inside again by then.
    constexpr int64_t kPause = 5'000'000;
    const bool isInside = m_vehicle.GetRoad().isTunnel;
    const int64_t now = z48PClock::Steady();
    // Without guidance the flag stays unchanged, so the tunnel can still be told once there is
    // some.
    if (isInside == m_isTunnelTold || !m_partners.guidance) return;
    if (m_tunnelTime != 0 && now - m_tunnelTime <= kPause) return;
    m_isTunnelTold = isInside;
    m_tunnelTime = now;
    isInside ? m_partners.guidance->NotifyTunnelEntered() : m_partners.guidance->NotifyTunnelLeft();
}

// --- Questions

const TLinkMapMatchInfo* z48GpsAndNav::GetMatchedLink() const {
    const CGPSInfo::TMatches& match = m_vehicle.GetMatches();
    const auto best = static_cast<size_t>(match.best);
    // Without a match, best is INT32_MAX, which lies beyond the end of the list and so gives null.
    return match.best >= 0 && best < match.links.size() ? &match.links[best] : nullptr;
}

int32_t z48GpsAndNav::GetNextTurnSegment() const {
    const TRoutePosition& place = m_guidance.GetPosition();
    // A negative segment, which stands for no turn, becomes 0.
    return std::max(place.isTurnPassed ? place.passedTurn : place.nextTurn, 0);
}

std::optional<ITmcGuidance::TPlace> z48GpsAndNav::GetPlaceOnRoute() const {
    if (GetPathLink() == TRoutePosition::kNoPathLink) return std::nullopt;
    return TPlace{GetPathLink(), m_guidance.GetPosition().leftOnLink};
}

// --- For the thread of a calculation

void z48GpsAndNav::TakeSnapshot() {
    const z48std::vector<TLinkMapMatchInfo>& matches = m_vehicle.GetMatches().links;
    z48PMutexLock lock(m_snapshotLock);
    // Replaced each time, even when the candidates below are kept from an earlier fix.
    m_snapshot.match = {.pathLink = GetPathLink(),
                        .position = m_vehicle.GetMatch().projection,
                        .roadClass = m_vehicle.GetRoad().roadClass};
    // A new request clears the matches, which the calculation still needs.
    if (matches.empty()) return;
    m_snapshot.candidates.clear();
    for (const TLinkMapMatchInfo& match : matches) {
        // Drops only repeats that follow each other: A, A, B, A becomes A, B, A. That is enough
        // for IsCandidate, which asks only whether a link occurs at all.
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

// Reads what guidance has already taken over, so totals from SetOldTotals appear here only after
// the next OnGpsPosition.
std::optional<IRouteMatcher::TTotals> z48GpsAndNav::GetOldTotals() const {
    const std::optional<TNavInfo::TLeft> totals = m_guidance.GetComparison().GetOldTotals();
    if (!totals) return std::nullopt;
    return TTotals{static_cast<uint32_t>(totals->distance), static_cast<uint32_t>(totals->time)};
}

void z48GpsAndNav::TakeOldTotals() {
    z48PMutexLock lock(m_snapshotLock);
    if (!m_snapshot.oldTotals) return;
    m_guidance.GetComparison().SetOldTotals(
        {static_cast<int32_t>(m_snapshot.oldTotals->distance), static_cast<int32_t>(m_snapshot.oldTotals->time)});
    // Handed over once only. Otherwise each frame would bring back the totals that OnOldTotalsSent
    // has made guidance forget.
    m_snapshot.oldTotals.reset();
}
