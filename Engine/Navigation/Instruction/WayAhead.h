// Puts what the navigation core knows of the way ahead into the instruction that the host reads. Engine thread only.
#pragma once

#include "Engine/Navigation/Instruction/NavigationInstruction.h"
#include "SearchSys/src/Navigation/NavInfo.h"

// The road that the vehicle is on, with a route or without.
void ShowRoad(CNavigationInstruction& instruction, const TNavInfo& info);

// All that a route has to tell. The layers have the colours of lanes and road blocks, and may be null.
void ShowWayAhead(CNavigationInstruction& instruction, const TNavInfo& info, bool isWalking, const CLayerMgr* layers);

// Where in the route the vehicle is: the leg between two waypoints, and the instruction of that leg which comes next.
struct TInstructionPlace {
    int32_t leg = 0;
    int32_t instruction = 0;  // negative when the next turn is that at which the leg begins
};
TInstructionPlace FindInstruction(const CPathSegmentArray& segments, int32_t nextTurn);
