/*
 * Receives the engine's guidance events and hands them to Java and to the managers concerned. An
 * instruction is read into m_next, compared with m_told, which holds what Java heard last, and
 * passed on only if TakeNews finds something to tell. A new route clears m_toldFix, so its first
 * instruction always gets through. Sounds go straight to the prompt player, which decides whether
 * they are played.
 */
#include "native/Routing/NavigationListener.h"

#include "Engine/Api/Instruction.h"
#include "Engine/Api/MapService.h"
#include "Engine/Api/Route.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/LogTick.h"
#include "native/Positions/PositionManager.h"
#include "native/Routing/AnimationManager.h"
#include "native/Routing/RoutingManager.h"

using namespace z48Api;
using Velmor::CLogTick;

void CNavigationListener::NavigationInstructionUpdated(const INavigationInstruction& instruction) {
    m_engine.GetPositionManager().GetPosition().SetForceRepeatLastPosition(false);
    // Done before the news check, so the landmark alarms get the current delay even if Java is not
    // told of this instruction. Without a traffic event the delay is unknown, which the alarms
    // report as -1.
    m_engine.GetRoutingManager().GetAlarms().SetTrafficDelay(
        instruction.HasTrafficEvent() ? std::optional(instruction.GetTrafficDelay()) : std::nullopt);
    if (!TakeNews(instruction)) return;
    const CLogTick log("RoutingManager::CNavigationListener::NavigationInstructionUpdated", CLogTick::Timed);
    // TakeNews has swapped the values by now, so m_told holds the new instruction.
    const int32_t index = GetRouteListIndex(m_told.leg, m_told.instruction);
    // Java may end guidance when it hears this.
    m_engine.updateNavigationInstruction(m_told, index,
                                         instruction.HasLaneInfo() ? &instruction.GetLaneInfo() : nullptr);
}

bool CNavigationListener::TakeNews(const INavigationInstruction& instruction) {
    const int64_t fix = m_engine.GetPositionManager().GetPosition().GetFixCount();
    m_next.Read(instruction);
    // Both must match for Java to be spared the call. If fix 7 has been told, the same values at
    // fix 7 are dropped, while other values at fix 7, or any values at fix 8, go out. An empty
    // m_toldFix equals no fix, so it always lets the values through.
    if (m_toldFix == fix && m_next == m_told) return false;
    m_toldFix = fix;
    // Leaves the old values in m_next, where the next Read works.
    std::swap(m_told, m_next);
    return true;
}

// Among all instructions of the routes on the map, as Java lists them: those of the followed one come first.
int32_t CNavigationListener::GetRouteListIndex(int32_t leg, int32_t instruction) const {
    const std::string name = CLogTick::ToBString("RoutingManager::CNavigationListener::GetRouteListIndex (%d, %d)",
                                                 leg + 1, instruction + 1);
    const CLogTick log(name.c_str());
    const IRoutesCollection* const routes = m_engine.GetRoutingManager().GetMapRoutes();
    const auto legs = ProduceValue<IList<IRouteSegment>>();
    const auto turns = ProduceValue<IList<IRouteInstruction>>();
    const IRoute* const route = routes ? routes->GetRoute(0) : nullptr;
    if (!route || route->GetSegments(*legs) != KNoError) {
        log.LogW("IRoutesCollections GetItem 0 return NULL");
        return 0;
    }
    // The list is not emptied between legs: the sum relies on GetInstructions appending to it.
    // With legs of 5 and 8 instructions, leg 1 and instruction 3 give 5 + 3 = 8.
    for (int32_t before = 0; before < std::min(leg, legs->GetCount()); ++before) {
        ThrowIfOutOfMemory(legs->Get(before)->GetInstructions(*turns));
    }
    // A leg outside the route adds no instruction of its own, and a negative sum, as from leg 0
    // and instruction -1, is raised to 0 below.
    const int32_t total = turns->GetCount() + (leg >= 0 && leg < legs->GetCount() ? instruction : 0);
    log.LogD("return %d", total);
    return std::max(total, 0);
}

void CNavigationListener::RouteUpdated() {
    const CLogTick log("RoutingManager::CNavigationListener::RouteUpdated", CLogTick::Timed);
    // Comes before the early return, so the next instruction is told even if the route can't be
    // fetched and nothing else happens here.
    m_toldFix.reset();
    RoutingManager& routing = m_engine.GetRoutingManager();
    const auto route = ProduceValue<IRoute>();
    if (const int32_t result = routing.GetCurrentRoute(*route)) {
        log.LogE("GetNavigationRoute failed nResult = %d", result);
        return;
    }
    routing.OnRouteFollowed(*route);
    routing.ResetMapRoutes();
    m_engine.routeUpdated();
    // Asked only after Java has returned, since that call may have changed what the engine still
    // has.
    if (m_engine.HasManagers()) m_engine.GetMapService().RenderFrame();
}

void CNavigationListener::WaypointReached(const ILandmark&) {
    const CLogTick log("RoutingManager::CNavigationListener::WaypointReached", CLogTick::Timed);
}

// Java may have asked for the next route when it heard of the end.
void CNavigationListener::DestinationReached(const ILandmark&) {
    const CLogTick log("RoutingManager::CNavigationListener::DestinationReached", CLogTick::Timed);
    RoutingManager& routing = m_engine.GetRoutingManager();
    m_engine.destinationReach();
    // Guidance is forgotten only if Java has started neither guidance nor a calculation in the
    // call above; otherwise the state of the new route would be lost.
    if (!routing.IsNavigationActive() && !routing.IsCalculateRouteRunning()) routing.ForgetGuidance();
}

void CNavigationListener::NavigationError(int32_t code) {
    const CLogTick log("RoutingManager::CNavigationListener::NavigationError", CLogTick::Timed);
    log.LogD("error = %d", code);
    // This code is not passed to Java as an error; the routes are copied to the map instead.
    if (code == KNothingToDo) {
        m_engine.GetAnimationManager().CopyRoutesToMap();
    } else {
        m_engine.navigationError(code);
    }
}

bool CNavigationListener::CanPlayNavigationSound() {
    return m_engine.GetRoutingManager().GetPrompts().CanPlayNavigationSound();
}

void CNavigationListener::NavigationSound(const ISound& sound) {
    m_engine.GetRoutingManager().GetPrompts().NavigationSound(sound);
}
