// Chinese and Japanese characters do not turn with their road. They stand upright in cells along it, from left to right
// or, on a steep road, from top to bottom.
#pragma once

#include "Engine/Managers/Labels/Streets/StraightNames.h"

EPlacement DrawUprightName(CLabelFrame& frame, const CLabel& source, z48PWTextRef name, TStraightPlace place);
