#include "SearchSys/src/Navigation/NavigationState.h"

#include "SearchSys/src/Navigation/PromptSounds.h"

using enum ENavigationState;

namespace {

constexpr int32_t kPatience = 30;  // steps

}  // namespace

void CNavigationState::UpdateNavigationState() {
    if (!m_context.routing || !m_context.prompt || !m_context.guidance) return;
    if (!m_context.isFollowingRoute && m_context.routing->GetRouteComplete()) return;
    if (m_context.gps.state == WrongWay && !LeaveWrongWay()) return;

    m_context.prompt->Clear();
    m_hasSpoken = false;
    ENext next = HasCalculationFailed() ? HandleFailure(m_context.routing->GetComputeResult()) : CheckRoadNearby();
    if (next == ENext::Start && m_context.isPositionKnown && m_context.gps.state < AwaitingRoute &&
        !m_recalculation.StartRouteComputing()) {
        next = ENext::Stop;
    }
    if (next == ENext::Stop) return;
    if (m_context.HasMatchedRoute() && m_context.HasSegments() && !HandleRoute()) return;

    const bool isGuided = m_context.gps.state == OnRoute && (m_context.gps.motion.isHeadingStable ||
                                                             m_context.fix.speed > m_context.gps.motion.minimumSpeed);
    if (!m_hasSpoken && !m_context.isGpsLost && m_context.IsShownToDriver() && (isGuided || m_prompts.IsStartDue())) {
        m_prompts.AnnounceGuidance(m_traffic);
    }
}

// Whether there is more to do in this step.
bool CNavigationState::LeaveWrongWay() {
    if (m_recalculation.GetTicks() < kPatience && !m_context.AvoidsTurnArounds()) {
        m_recalculation.SetRepeatsQuickly(true);
        m_context.gps.state = OffRoute;
        return true;
    }
    if (m_context.routing->IsComputing()) return false;
    if (m_context.HasRoute(true)) {
        m_context.routing->ClearRoutingInfo();
        return false;
    }
    m_context.routing->GetRoutingInfo().result = TAlgErrors::NoRoute;
    m_context.gps.state = Rejoining;
    return true;
}

void CNavigationState::PlayQueue() {
    if (m_context.prompt->GetCount() == 0) return;
    m_context.prompt->Play();
    m_hasSpoken = true;
}

// --- A calculation without a route

bool CNavigationState::HasCalculationFailed() const {
    const ENavigationState state = m_context.gps.state;
    if (state < AwaitingRoute || state == WrongWay || m_context.routing->IsComputing()) return false;
    const TAlgErrors result = m_context.routing->GetComputeResult();
    return result != TAlgErrors::None && result != TAlgErrors::Cancelled && result != TAlgErrors::TileMissing;
}

CNavigationState::ENext CNavigationState::HandleFailure(TAlgErrors result) {
    if (result == TAlgErrors::NoRoute) {
        HandleNoRoute();
    } else if (result == TAlgErrors::LongSearchTooLarge) {
        m_context.gps.state = Failed;
    } else {
        if (result == TAlgErrors::NoConnection) m_context.prompt->AddSound(Sound::kNoRoute);
        m_context.prompt->AddSound(Sound::kNoRoute);
    }
    const bool isOver = m_context.prompt->GetCount() != 0 && m_context.prompt->GetId(0) == Sound::kNoRoute;
    return isOver ? GiveUp(result) : m_context.isNoRoad ? ENext::Route : ENext::Start;
}

// There may be a way from where the driver gets to next.
void CNavigationState::HandleNoRoute() {
    constexpr int32_t kEnough = 10;
    ENavigationState& state = m_context.gps.state;
    const bool mayTurnAround = !m_context.gps.road.forbidsTurnAround;
    const int32_t ticks = m_recalculation.GetTicks();
    const auto giveUp = [this] {
        m_context.prompt->AddSound(Sound::kNoRoute);
        m_context.prompt->AddSound(Sound::kWait);
    };
    if (state == AwaitingRoute && !m_hasTakenRoute) {
        if (mayTurnAround || ticks >= kPatience) return giveUp();
        return m_recalculation.SetTicks(ticks + 1);
    }
    if (ticks < kPatience && state != AwaitingRoute && mayTurnAround && m_context.IsShownToDriver()) {
        if (m_context.IsPromptBusy()) return;
        if (ticks % 10 == 0) {
            m_recalculation.StartTurnAroundPrompt();
            PlayQueue();
            m_context.prompt->Clear();
        }
        m_recalculation.SetTicks(ticks + 1);
    } else if (ticks < kEnough) {
        m_recalculation.SetTicks(kEnough);
        giveUp();
    }
    if (mayTurnAround) state = Failed;
}

CNavigationState::ENext CNavigationState::GiveUp(TAlgErrors result) {
    m_context.routing->ClearRoutingInfo();
    m_context.routing->GetWaypoints().SetChanged(false);
    PlayQueue();
    m_context.gps.state = Idle;
    if (result != TAlgErrors::NoConnection) m_context.guidance->WaypointReached(INavigationEng::kNoRoute);
    return m_context.routing && !m_context.isNoRoad ? ENext::Start : ENext::Route;
}

CNavigationState::ENext CNavigationState::CheckRoadNearby() {
    if (!m_context.isNoRoad) return ENext::Start;
    if (m_context.gps.state != Idle || !m_context.routing->CanStartRouteComputing({.oneSuffices = true})) {
        return ENext::Route;
    }
    m_context.prompt->AddSound(Sound::kWait);
    m_context.routing->ClearRoutingInfo();
    m_context.routing->GetWaypoints().SetChanged(false);
    PlayQueue();
    m_context.guidance->WaypointReached(INavigationEng::kNoRoadNear);
    return ENext::Stop;
}

// --- The route

// Whether guidance goes on.
bool CNavigationState::HandleRoute() {
    ENavigationState& state = m_context.gps.state;
    m_hasTakenRoute = true;
    m_recalculation.NoteTotals();
    if (state == Rejoining || state == OnRoute) {
        if (m_prompts.GetStart() == CVoicePrompts::EStart::None) m_prompts.SetStart(CVoicePrompts::EStart::Due);
        const bool wasFollowing = m_context.isFollowingRoute;
        const CRoutingEngine* const engine = m_context.routing;
        if (m_recalculation.HandleWaypointReached()) {
            m_information.OnRouteChanged();
            m_context.prompt->Clear();
            m_hasSpoken = true;
        }
        if (m_context.routing != engine || (wasFollowing && !m_context.isFollowingRoute)) return false;
    }
    if (state == AwaitingRoute) TakeArrivedRoute();
    if (state == RouteArrived) {
        m_recalculation.ResetRouteProgress(false);
        if (m_recalculation.CheckRouteProgress()) {
            m_information.OnRouteChanged();
            m_information.FillNavInfo();
        } else {
            m_recalculation.HandleRouteRecalculation();
        }
        return true;
    }
    if (state == OnRoute) {
        if (m_recalculation.TakeDestinationNote()) m_context.prompt->AddSound(Sound::kRestricted);
        PlayQueue();
        return true;
    }
    AskToTurnAround();
    PlayQueue();
    m_recalculation.HandleRouteRecalculation();
    m_context.prompt->Clear();
    return true;
}

void CNavigationState::TakeArrivedRoute() {
    const bool isSimulated = m_context.fix.IsSimulated();
    m_context.prompt->AddSound(Sound::kRouteFound);
    if (m_recalculation.TakeDestinationNote()) m_context.prompt->AddSound(Sound::kRestricted);
    PlayQueue();
    m_context.prompt->Clear();
    if (!m_context.IsWalking() && !isSimulated) m_recalculation.SetStartDirection();
    const bool hasDirection = m_context.routing->GetRoutingInfo().startDirection != TRoutingInfo::EDirection::Either;
    m_context.gps.state = hasDirection && !isSimulated ? RecalculationDue : RouteArrived;
}

void CNavigationState::AskToTurnAround() {
    if (m_context.gps.state != OffRoute || !m_context.IsShownToDriver() || m_prompts.IsStartDue()) return;
    if (m_context.IsPromptBusy()) return;
    const int32_t ticks = m_recalculation.GetTicks();
    if (ticks % m_recalculation.GetPromptInterval() == 0) {
        m_recalculation.StartTurnAroundPrompt();
        m_context.smoother->ResetMatching();
    }
    m_recalculation.SetTicks(ticks + 1);
}
