// Which waypoints of a route get a flag, and which one?
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"

class CRouteDrawingData;

void CollectWaypointLabels(const CRouteDrawingData& route, CLabelCandidates& candidates);
