/*
 * Copies the state of navigation into the instruction, one group of fields after the other.
 * ShowWayAhead runs the helpers for turns, lanes, signpost, traffic and the way left; ShowRoad
 * stands apart and has to be called on its own. FindInstruction is independent of both and turns a
 * running turn index into a leg and an index within that leg.
 */
#include "Engine/Navigation/Instruction/WayAhead.h"

#include "Engine/QTMap/MapPainter.h"
#include "SearchSys/src/Routing/Route.h"

namespace {

void ShowTurns(CNavigationInstruction& instruction, const TNavInfo& info) {
    // Otherwise the arrival is that at the destination.
    const bool hasWaypoint = info.toDestination.distance != info.toWaypoint.distance;
    // Equal distances mean that the next waypoint is the destination itself. With 5000 to the
    // destination and 1200 to the waypoint, a start or arrival is shown as a waypoint; with 1200
    // for both, it is not.
    const auto isWaypoint = [&](EManoeuvre kind) {
        return hasWaypoint && (kind == EManoeuvre::Start || kind == EManoeuvre::Arrival);
    };
    instruction.SetNextExitNumber(info.next.exitNumber);
    instruction.SetTurnIcon(info.next.kind, info.next.sameTurns, isWaypoint(info.next.kind));
    instruction.SetDistanceToTurn(info.next.distance);
    instruction.SetFollowingExitNumber(info.following.exitNumber);
    instruction.SetFollowingTurnIcon(info.following.kind, info.following.sameTurns, isWaypoint(info.following.kind));
    instruction.SetDistanceToFollowingTurn(info.following.distance);
    instruction.SetTurnText(info.turnText);
}

void ShowLanes(CNavigationInstruction& instruction, const TNavInfo& info, const CLayerMgr* layers) {
    // A negative distance would turn into a huge one in the unsigned type.
    const auto metres = static_cast<uint32_t>(std::max(info.following.distance, 0));
    const TEvaluatedLanes lanes = EvaluateLanes(info.lanes, info.following.kind, metres);
    // Compared before BuildLaneInfo hands over the new lanes, so the colours are looked up when
    // the lanes change and not at each call.
    if (layers && lanes != instruction.GetLanes()) instruction.GetLaneIcon().SetColors(*layers);
    instruction.BuildLaneInfo(lanes);
    instruction.SetLaneText(info.laneText);
}

void ShowSignpost(CNavigationInstruction& instruction, const TNavInfo& info) {
    instruction.SetSignpostRoadClass(static_cast<int8_t>(info.signRoadClass));
    instruction.SetSignpost(info.signs);
    instruction.SetSignpostText(info.signLine);
}

void ShowTraffic(CNavigationInstruction& instruction, const TNavInfo::TTraffic& traffic, const CLayerMgr* layers) {
    constexpr int32_t kNone = TTrafficEvent::kNoClass;
    instruction.SetTrafficIcon(traffic.icon);
    instruction.SetTrafficText(traffic.text);
    instruction.SetDistanceToTraffic(traffic.distance);
    instruction.SetTrafficCoordinates(traffic.position);
    instruction.SetTrafficLength(traffic.length);
    instruction.SetTrafficDelay(traffic.delay);
    // A class outside the known range counts as none, which also keeps it from being used to look
    // up a colour; the colour is then 0.
    const int32_t level = traffic.trafficClass >= 0 && traffic.trafficClass < kNone ? traffic.trafficClass : kNone;
    instruction.SetTrafficLevel(level);
    instruction.SetTrafficColour(layers && level != kNone ? GetRoadBlockColor(*layers, level) : 0);
    instruction.SetTrafficMessage(traffic.message);
}

void ShowWayLeft(CNavigationInstruction& instruction, const TNavInfo& info) {
    instruction.SetTimeToDestination(info.toDestination.time);
    instruction.SetTimeToNextWaypoint(info.toWaypoint.time);
    instruction.SetDistanceToDestination(info.toDestination.distance);
    instruction.SetDistanceToNextWaypoint(info.toWaypoint.distance);
}

}  // namespace

void ShowRoad(CNavigationInstruction& instruction, const TNavInfo& info) {
    instruction.SetCurrentStreet(info.street);
    instruction.SetCurrentRoadClass(info.roadClass);
}

void ShowWayAhead(CNavigationInstruction& instruction, const TNavInfo& info, bool isWalking, const CLayerMgr* layers) {
    instruction.SetCountry(info.country);
    instruction.SetNextRoad(info.nextRoad);
    instruction.SetNextRoadClass(static_cast<int8_t>(info.nextRoadClass));
    ShowTurns(instruction, info);
    if (isWalking || info.lanes.count == 0) {
        // Empty lanes take the place of those from an earlier call, which would otherwise stay in
        // view.
        instruction.BuildLaneInfo({});
    } else {
        ShowLanes(instruction, info, layers);
    }
    ShowSignpost(instruction, info);
    ShowTraffic(instruction, info.traffic, layers);
    ShowWayLeft(instruction, info);
}

// Say segments 0 to 3 have nextWaypoint 3 and segments 4 to 7 have 7. For nextTurn 6, current is
// 5: the first leg ends at 4, the second at 8, so the place is leg 1, instruction 1. For nextTurn
// 5, current is 4, which isn't past the end of the first leg, and the place is leg 0, instruction
// 4.
TInstructionPlace FindInstruction(const CPathSegmentArray& segments, int32_t nextTurn) {
    TInstructionPlace place;
    const int32_t current = nextTurn - 1;
    int32_t begin = 0, end = 0;  // of the leg; the next one begins there
    // Beyond the last segment it answers its own argument, so end equals begin and the loop stops.
    const auto findEnd = [&](int32_t from) {
        return from < std::ssize(segments) ? segments[static_cast<size_t>(from)].nextWaypoint + 1 : from;
    };
    // The indices also come from the server: they might not grow.
    for (end = findEnd(0); end < current && end > begin; end = findEnd(begin)) {
        begin = end;
        ++place.leg;
    }
    place.instruction = current - begin;
    return place;
}
