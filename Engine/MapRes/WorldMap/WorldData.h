// The flat map of the world.
#pragma once

#include "Platform/Unbuilt.h"
#include "Platform/Vector2.h"

class CWorldData {
public:
    // By its row in the country table; -1 when there is none within the tolerance, in map units.
    int32_t GetCountryAtPoint(const vec2i&, int32_t /*tolerance*/) { Z48_UNBUILT(-1); }
};
