// Which of the map's points of interest does a finger mean?
#pragma once

#include <optional>

#include "Engine/Api/Forward.h"
#include "Platform/Geometry/Envelope.h"

class CSceneMgr;

struct TPoiPick {
    vec2i place;     // under the cursor
    recti area;      // around it
    recti fineArea;  // the same in 1/32 map units
    int32_t selectionId = -1;
};

// Adds the nearest one whose symbol the active view has drawn, and behind it all that the symbol stands for. Their
// labels get the id of the selection. False without a current map, and when memory runs out.
bool CollectPoisInRect(CSceneMgr& scene, const TPoiPick& pick, z48Api::ILandmarkList& landmarks);

// The first of those landmarks tells in its texts which layer its symbol belongs to. None for any other.
std::optional<uint32_t> GetPickedPoiLayer(const z48Api::ILandmark& landmark);
