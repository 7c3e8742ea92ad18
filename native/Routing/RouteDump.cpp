/*
 * Writes routes to the log as plain text. Both DumpRoutes walk their collection by index and hand
 * each route they get to DumpOneOfMany, which writes its name and calls DumpRoute; that one goes
 * through the segments and their instructions, one log line for each turn. The public dumps each
 * ask IsWanted first and return before they fetch anything. DumpLaneDetail only builds a string
 * and doesn't look at the log level.
 */
#include "native/Routing/RouteDump.h"

#include "Engine/Api/Instruction.h"
#include "Engine/Api/List.h"
#include "native/ApiValues.h"
#include "native/Jni/TString.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace RouteDump {
namespace {

// A long route has many texts to be put together, which nobody would read otherwise.
bool IsWanted() {
    // The test is for equality, so a setting that maps to any level other than D leaves the dump
    // off.
    return CLogTick::KvoLogLevelToClogTickLogLevel(KvoLogSettings::getLogLevel()) == CLogTick::D;
}

// Serves routes and route segments alike, as both write their name into a string given to them.
template <class Named>
std::string GetNameOf(const Named& named) {
    TString name;
    named.GetName(name);
    return ToUtf8(name);
}

void DumpInstruction(const CLogTick& log, int32_t index, const IRouteInstruction& turn) {
    const ICoordinates& at = turn.GetTurnCoordinates();
    const ISpecialIconRef& icon = turn.GetTurnIconRef();
    // The sign brings its own separator, so a turn without a signpost ends after the road and
    // leaves no loose dash.
    const std::string sign = turn.HasSignpost() ? " - " + ToUtf8(turn.GetSignpostText()) : "";
    // The strings that ToUtf8 returns live until the end of this statement, so their c_str()
    // pointers hold for the whole call.
    log.LogD("%3d (%3.6f, %3.6f) %2d,%2d %6.0f %3s - %s - %s%s", index, at.GetLatitude(), at.GetLongitude(),
             static_cast<int>(icon.GetKind()), icon.GetIndex(), turn.GetDistanceToTurn(),
             ToUtf8(turn.GetCurrentRoad()).c_str(), ToUtf8(turn.GetName()).c_str(), ToUtf8(turn.GetRoad(0)).c_str(),
             sign.c_str());
    if (turn.HasLaneInfo()) log.LogD("     Lanes: %s", DumpLaneDetail(turn.GetLaneInfo()).c_str());
}

void DumpOneOfMany(const CLogTick& log, int32_t index, const IRoute& route) {
    log.LogD("Route %d - %s", index, GetNameOf(route).c_str());
    DumpRoute(route);
}

// Writes the count and a space, then each lane in brackets. A group of one lane with the
// directions 1,0 and 1,9 gives "1 (1,0 1,9) ": the space stands before each direction but the
// first. An empty group gives "0 ".
std::string DumpLanes(const Lane::IList& lanes) {
    std::string text = CLogTick::ToBString("%d ", lanes.GetCount());
    for (int32_t i = 0; i < lanes.GetCount(); ++i) {
        const Lane::IItem& lane = *lanes.Get(i);
        text += "(";
        for (int32_t k = 0; k < lane.GetCount(); ++k) {
            const Lane::TDirection& way = *lane.Get(k);
            text += CLogTick::ToBString("%s%d,%d", k > 0 ? " " : "", static_cast<int>(way.suggestion), way.shape);
        }
        text += ") ";
    }
    return text;
}

}  // namespace

void DumpRoutes(const IRoutesCollection& routes) {
    if (!IsWanted()) return;
    const CLogTick log("RoutingManager::DumpRoutes(IRoutesCollection)", CLogTick::Timed);
    log.LogD("DumpRoutes %d", routes.GetCount());
    for (int32_t i = 0; i < routes.GetCount(); ++i) {
        // A missing route costs one line, and the loop goes on with the next index.
        if (const IRoute* route = routes.GetRoute(i)) {
            DumpOneOfMany(log, i, *route);
        } else {
            log.LogD("rIRoutesCollection.GetItem %d return null", i);
        }
    }
}

void DumpRoutes(const IRouteList& routes) {
    if (!IsWanted()) return;
    const CLogTick log("RoutingManager::DumpRoutes(IRouteList)", CLogTick::Timed);
    log.LogD("DumpRoutes %d", routes.GetCount());
    for (int32_t i = 0; i < routes.GetCount(); ++i) {
        if (const IRoute* route = routes.Get(i)) {
            DumpOneOfMany(log, i, *route);
        } else {
            // Get returns only a pointer and no code, so the line always names KNotFound.
            log.LogD("rIRouteList.GetItem nResult = %d", KNotFound);
        }
    }
}

void DumpRoute(const IRoute& route) {
    if (!IsWanted()) return;
    const CLogTick log("RoutingManager::DumpRoute", CLogTick::Timed);
    // The list is made here and filled by the route. After a failure the code is logged, and the
    // loop below still runs over whatever the list holds.
    const auto legs = ProduceValue<IList<IRouteSegment>>();
    if (const EApiResult code = route.GetSegments(*legs)) {
        log.LogD("z48Api::IRouteSegmentList GetItem nResult = %d", code);
    }
    int32_t legIndex = 0;
    for (const IRouteSegment& leg : *legs) {
        log.LogD("RouteSegment %d - %s", legIndex++, GetNameOf(leg).c_str());
        const auto turns = ProduceValue<IList<IRouteInstruction>>();
        if (const EApiResult code = leg.GetInstructions(*turns)) {
            log.LogD("z48Api::IRouteIntrustionList GetItem nResult = %d", code);
        }
        // Turns are numbered from 0 again in each segment, so a turn is named by its segment and
        // its index together.
        int32_t index = 0;
        for (const IRouteInstruction& turn : *turns) DumpInstruction(log, index++, turn);
    }
}

std::string DumpLaneDetail(const Lane::IInfo& lanes) {
    return DumpLanes(lanes.GetLeftExtendedLanes()) + "| " + DumpLanes(lanes.GetNormalLanes()) + "| " +
           DumpLanes(lanes.GetRightExtendedLanes());
}

}  // namespace RouteDump
