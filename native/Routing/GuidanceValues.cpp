/*
 * Copies one instruction of the engine into plain values that can be compared with the last ones.
 * Read overwrites every field, so nothing of the previous fix stays, and flattens the lanes into
 * one vector with marks between them.
 */
#include "native/Routing/GuidanceValues.h"

#include "Engine/Api/Position.h"

using namespace z48Api;

namespace {

// Two lanes with the directions a, b and c give a, b, -1, c, -1, -2; an empty list gives -2 alone.
void AddLanes(std::vector<Lane::TDirection>& directions, const Lane::IList& lanes) {
    constexpr Lane::TDirection kEndOfLane{.shape = -1}, kEndOfList{.shape = -2};
    for (int32_t i = 0; i < lanes.GetCount(); ++i) {
        const Lane::IItem& lane = *lanes.Get(i);
        for (int32_t j = 0; j < lane.GetCount(); ++j) directions.push_back(*lane.Get(j));
        directions.push_back(kEndOfLane);
    }
    directions.push_back(kEndOfList);
}

}  // namespace

void TGuidanceValues::Read(const INavigationInstruction& from) {
    const IPosition& position = from.GetPosition();
    speed = position.IsValid() && position.HasSpeed() ? position.GetSpeed() : 0;
    leg = from.GetLegIndex();
    instruction = from.GetInstructionIndex();
    hasPosition = from.GetPositionStatus() == 0;
    ThrowIfOutOfMemory(nextRoad.Assign(from.GetNextRoad()));
    ThrowIfOutOfMemory(turnText.Assign(from.HasTurnIcon() ? from.GetNextStreet(0).GetData() : u"", 0));
    turnFamily = static_cast<int32_t>(from.GetTurnIconRef().GetKind());
    turnIcon = from.GetTurnIconRef().GetIndex();
    toTurn = from.GetDistanceToTurn();
    toDestination = from.GetDistanceToDestination();
    travelled = from.GetTripDistance();
    secondsToDestination = from.GetTimeToDestination();
    ThrowIfOutOfMemory(currentStreet.Assign(from.GetCurrentStreet()));
    // clear() keeps the vector's memory for the next fix. Without lane info it stays empty, while
    // info with three empty lists still gives three end marks.
    lanes.clear();
    if (!from.HasLaneInfo()) return;
    const Lane::IInfo& info = from.GetLaneInfo();
    for (const auto* list : {&info.GetLeftExtendedLanes(), &info.GetNormalLanes(), &info.GetRightExtendedLanes()}) {
        AddLanes(lanes, *list);
    }
}
