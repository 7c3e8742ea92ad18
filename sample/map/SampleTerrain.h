// The hills around the sample town. The town itself lies on a plain, just above the sea.
#pragma once

#include <string>

#include "Platform/Geometry/Vector2.h"

// In metres, at a place in map units.
int16_t GetSampleHeight(const vec2d& place);
// Puts them among the resources of a storage card, on all levels on which they can be seen.
bool WriteSampleTerrain(const std::string& folder);
