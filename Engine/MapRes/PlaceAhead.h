#pragma once

#include "Platform/Geometry/Vector2.h"

// A place that the vehicle will come past.
struct TPlaceAhead {
    int32_t distance = 0;  // metres
    vec2i approach;        // the way by which it gets there at last, in map units
};
